#include "tools/tournaments/TournamentService.h"

#include <algorithm>
#include <functional>
#include <sstream>
#include <stdexcept>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/TextForms.h"
#include "engine/net/Http.h"
#include "engine/scene/Resources.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "game/ghosts/RaceData.h"
#include "game/ghosts/ReplayManager.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/multiplayer/RaceResultCalculator.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/vehicle/TruckLibrary.h"
#include "phone/Phone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"

COMPONENT(TournamentService)

namespace {

const PhoneEvent k_seasonEnds{"Tournament.SeasonEnds"};

constexpr const char* k_address = "http://phone/";
constexpr const char* k_ghostPath = "api/cloudsave/loadbinaryindex/ghosts/";
constexpr double k_timeout = 7, k_ghostTimeout = 4;  // s; without his ghost, another one races
constexpr const char* k_stateKey = "Tournaments";
constexpr int k_rivals = 14, k_fastStart = 600;  // points that some of them have on the first day
constexpr int k_rivalsRaces = 8;                 // in a season; who drives more, or better, passes the best of them
constexpr float k_worstForm = -0.5f, k_bestForm = 0.8f;
constexpr float k_catchUp = 0.4f;  // the part of their distance to the player's score that a race makes good
constexpr int k_firstRace = 600;   // points; the least that counts as usual

struct Refusal : std::runtime_error {
    int status;
    Refusal(int itsStatus, const std::string& reason) : std::runtime_error(reason), status(itsStatus) {}
};

void Charge(std::string_view currency, int32_t quantity, Currency::PurchaseType type, const std::string& item) {
    const Currency::Amount cost(currency, quantity);
    if (!Game::Currency()->Buy(
            cost, type, item, [] {}, false))
        throw Refusal(402, "that costs " + cost.AsString() + " " + cost.Name());
}

}  // namespace

void OpenTournaments(World& world) {
    Object& object = Object::Create("Tournaments");
    world.KeepAcrossScenes(object);
    object.Add<TournamentService>();
}

void TournamentService::Subscribe() {
    SubscribeTo(BootCodes::BOOT_GameInitialized, [this] { Begin(); });
}

void TournamentService::Begin() {
    const std::string settings = FindAssetFile("tournaments/season", ".json");
    ReadContentJson(TypeOf<Settings>(), &m_settings, ReadText(settings), settings);
    const std::string people = FindAssetFile("people/people", ".json");
    const Value list = ParseContentJson(ReadText(people), people);
    for (size_t i = 0; i < list.Size(); ++i) m_people.push_back({list[i]["id"].AsText(), list[i]["name"].AsText()});

    m_phone = &GetWorld().Service<Phone>();
    Guarded("the stored tournament", this, [this] {
        if (const std::string text = VorlaPlayerPrefs::GetString(k_stateKey); !text.empty())
            m_state = FromJson<State>(text);
    });
    m_phone->On(k_seasonEnds, [this](const Outcome&) {
        m_state.seasonEnd = UtcNow();
        Game::MultiplayerManager()->SyncStatus({});
    });

    On("api/tournament/tournamentStatus", [this](const Value&) { return Status(); });
    On("api/tournament/sync", [this](const Value&) { return Sync(); });
    On("api/game/tournament/refreshopponent", [this](const Value& asked) { return RefreshOpponent(asked); });
    On("api/game/tournament/startrace", [this](const Value& asked) { return StartRace(asked); });
    On("api/game/tournament/endRace", [this](const Value& asked) { return EndRace(asked); });
    On("api/game/tournament/claimReward", [this](const Value& asked) { return ClaimReward(asked); });
    On("api/game/tournament/removevehiclecooldown", [this](const Value& asked) { return RemoveCooldown(asked); });
    On("api/game/tournament/claimFreeStamina", [this](const Value&) { return ClaimFreeFuel(); });
    m_phone->Server().Answer("/" + std::string(k_ghostPath),
                             [this](const Request& request) { return Ghost(request.path); });

    Game::Currency()->AddCurrency(Currency::k_stamina);
    Game::MultiplayerManager()->Open(std::make_unique<RestMPNetworkInterface>(
        [this](const auto& request, const auto& onSuccess, const auto& onFailure) {
            StartRoutine(Send(request, onSuccess, onFailure));
        }));
    Game::ReplayManager()->m_ghostSource = [this](const std::string& path, const auto& onGhost, const auto& onFailure) {
        StartRoutine(Fetch(path, onGhost, onFailure));
    };
}

// --- The game's end of the wire

Routine TournamentService::Send(RestMPNetworkInterface::Request request, RestMPNetworkInterface::Success onSuccess,
                                RestMPNetworkInterface::Failure onFailure) {
    HttpRequest http{.url = k_address + request.path, .headers = request.headers, .timeout = k_timeout};
    if (request.payload) {
        const HttpBody body = JsonBody(*request.payload);
        http.headers["Content-Type"] = body.contentType;
        http.body = body.bytes;
    }
    int status = 0;
    std::string error;
    for (int attempt = 0; attempt <= request.retries; ++attempt) {
        const auto call = GetWorld().Service<Http>().Send(http);
        while (!call->IsDone()) co_await NextFrame();
        status = call->Status();
        error = call->Error();
        if (status == 0) break;  // nobody is there
        if (!error.empty()) continue;
        Value answer;
        if (Guarded(request.path, nullptr, [&] { answer = ParseJson(call->Body()); }) && answer.IsMap()) {
            onSuccess(*answer.Map());
            co_return;
        }
        error = "the answer is no JSON object";
    }
    onFailure(status, error);
}

Routine TournamentService::Fetch(std::string path, std::function<void(const std::string&)> onGhost,
                                 std::function<void()> onFailure) {
    const auto call = GetWorld().Service<Http>().Send({.url = k_address + path, .timeout = k_ghostTimeout});
    while (!call->IsDone()) co_await NextFrame();
    if (call->Error().empty())
        onGhost(call->Body());
    else
        onFailure();
}

// --- The service's end

void TournamentService::On(const std::string& path, Answer answer) {
    m_phone->Server().Answer("/" + path, [this, answer](const Request& request) {
        const std::string call = request.header(RestMPNetworkInterface::k_callHeader);
        if (const Response* known = FindAnswer(call)) return *known;
        const SavedAsOne together;  // a prize and that it was given, a truck and what its rest cost
        std::istringstream givenUp(request.header(RestMPNetworkInterface::k_givenUpHeader));
        for (std::string lost; givenUp >> lost;) GiveUp(lost);
        LookAtClock();
        m_call = call;
        Response response;
        try {
            response.body = ToJson(answer(request.body.empty() ? Value() : ParseJson(request.body)));
        } catch (const Refusal& refusal) {
            response = {refusal.status, ToJson(ValueMap{{"error", refusal.what()}})};
        }
        Save();
        Remember(call, response);
        return response;
    });
}

const TournamentService::Response* TournamentService::FindAnswer(const std::string& call) const {
    const auto found = std::ranges::find(m_answers, call, &std::pair<std::string, Response>::first);
    return found == m_answers.end() ? nullptr : &found->second;
}

void TournamentService::Remember(const std::string& call, const Response& answer) {
    constexpr size_t k_most = 30;  // more than a game asks for while one of its calls is late
    if (call.empty()) return;
    m_answers.emplace_back(call, answer);
    if (m_answers.size() > k_most) m_answers.pop_front();
}

void TournamentService::GiveUp(const std::string& call) {
    if (!FindAnswer(call)) Remember(call, {410});  // it is still on its way
    const auto lost = std::ranges::find(m_state.tries, call, &Try::call);
    if (lost == m_state.tries.end() || lost->gems == 0) return;
    m_state.retryCost = lost->gems;
    GiveBackTries(static_cast<size_t>(lost - m_state.tries.begin()));
}

void TournamentService::Save() const { VorlaPlayerPrefs::SetString(k_stateKey, ToJson(ToValue(m_state))); }

// --- Seasons

void TournamentService::LookAtClock() {
    const auto shorten = [](DateTime& end, double minutes) {
        Game::EndOfPause(end, UtcNow() + TimeSpan::FromSeconds(minutes * 60), [&](DateTime latest) { end = latest; });
    };
    shorten(m_state.seasonEnd, m_settings.seasonMinutes);
    for (Resting& truck : m_state.resting) shorten(truck.until, m_settings.cooldownMinutes);
    RaceRivals();
    if (m_state.season > 0 && UtcNow() < m_state.seasonEnd + TimeSpan::FromSeconds(m_settings.awardingSeconds)) return;
    if (m_state.season > 0) EndSeason();
    BeginSeason();
}

void TournamentService::BeginSeason() {
    GiveBackTries(0);
    const int32_t unused = std::exchange(m_state.unusedGems, 0);
    if (unused > 0) Game::Currency()->AddToBalance({Currency::k_premium, unused}, false);
    ++m_state.season;
    m_state.seasonId = GUID::Generate();
    m_state.seasonEnd = UtcNow() + TimeSpan::FromSeconds(m_settings.seasonMinutes * 60);
    m_state.score = m_state.winStreak = m_state.races = m_state.rival = 0;
    m_state.freeFuel = m_settings.freeFuel;
    m_state.resting.clear();
    m_state.rivals = m_people;
    TheRandom().Shuffle(m_state.rivals);
    m_state.rivals.resize(std::min<size_t>(m_state.rivals.size(), k_rivals));
    const auto count = static_cast<float>(m_state.rivals.size());
    float place = 0;
    for (Player& rival : m_state.rivals) {
        rival.score = TheRandom().Int(0, k_fastStart);
        rival.form = k_worstForm + (k_bestForm - k_worstForm) * ++place / count;
    }
    m_state.rivalsRace = UtcNow() + RivalsPause();
}

TimeSpan TournamentService::RivalsPause() const {
    return TimeSpan::FromSeconds(m_settings.seasonMinutes * 60 / k_rivalsRaces);
}

// They race all through the season, for about as much as the player's races bring. Whoever trails him drives better,
// whoever leads takes it easy: so one or two races decide on the last day, too.
void TournamentService::RaceRivals() {
    if (m_state.season == 0) return;
    const DateTime now = std::min(UtcNow(), m_state.seasonEnd);
    const auto usual = static_cast<float>(std::max(m_state.score / std::max(m_state.races, 1), k_firstRace));
    const TimeSpan pause = RivalsPause();
    m_state.rivalsRace = std::min(m_state.rivalsRace, UtcNow() + pause);  // the clock may have been set back
    for (; m_state.rivalsRace < now; m_state.rivalsRace = m_state.rivalsRace + pause) {
        for (Player& rival : m_state.rivals) {
            const float race = usual * rival.form + k_catchUp * static_cast<float>(m_state.score - rival.score);
            rival.score += static_cast<int32_t>(std::max(race, 0.0f) * TheRandom().Float(0.5f, 1.5f));
        }
    }
}

void TournamentService::EndSeason() {
    if (m_state.hasPrize) Give(m_state.prize);  // nobody came for it
    const auto better =
        std::ranges::count_if(m_state.rivals, [this](const Player& rival) { return rival.score > m_state.score; });
    const auto place = static_cast<int32_t>(better);
    const auto count = static_cast<int32_t>(m_state.rivals.size()) + 1;
    const bool isPromoted = place < m_settings.promotionSlots, isDemoted = place >= count - m_settings.demotionSlots;
    const int32_t league = static_cast<int32_t>(m_state.league) + isPromoted - isDemoted;

    TournamentReward& prize = m_state.prize = {};
    prize.m_claimId = GUID::Generate();
    prize.SetRank(place + 1);
    if (static_cast<size_t>(place) < m_settings.prizes.size()) {
        const Settings::Prize& won = m_settings.prizes[static_cast<size_t>(place)];
        prize.m_premiumCurrency = won.premium;
        prize.m_workshopCurrency = won.workshop;
        prize.m_prestigeCurrency = won.prestige;
    }
    prize.m_oldLeague = m_state.league;
    prize.m_newLeague = m_state.league =
        static_cast<League>(std::clamp(league, 0, static_cast<int32_t>(League::Diamond)));
    m_state.hasPrize = true;
}

void TournamentService::Give(const TournamentReward& prize) {
    Currency& currency = *Game::Currency();
    currency.AddToBalance({Currency::k_premium, prize.m_premiumCurrency}, false);
    currency.AddToBalance({Currency::k_workshop, prize.m_workshopCurrency}, false);
    currency.AddToBalance({Currency::k_prestige, prize.m_prestigeCurrency}, false);
    m_state.goldMedals += prize.m_medal == Medals::Gold;
    m_state.silverMedals += prize.m_medal == Medals::Silver;
    m_state.bronzeMedals += prize.m_medal == Medals::Bronze;
    m_state.hasPrize = false;
}

ValueMap TournamentService::Status() {
    constexpr int k_awarding = 1, k_running = 3;
    const DateTime next = m_state.seasonEnd + TimeSpan::FromSeconds(m_settings.awardingSeconds);
    ValueMap status{{"currentSeason", ValueMap{{"status", UtcNow() < m_state.seasonEnd ? k_running : k_awarding},
                                               {"seasonId", m_state.seasonId.ToString()},
                                               {"endTime", FormatServerDate(m_state.seasonEnd)}}},
                    {"nextSeason", ValueMap{{"seasonId", GUID().ToString()}, {"startTime", FormatServerDate(next)}}},
                    {"unlockMultiplayerIndex", m_settings.unlockStage}};
    if (m_state.hasPrize) {
        const TournamentReward& prize = m_state.prize;
        status["prizes"] = ValueMap{{"claimId", prize.m_claimId.ToString()},
                                    {"rank", prize.m_rank},
                                    {"premiumCurrency", prize.m_premiumCurrency},
                                    {"workshopCurrency", prize.m_workshopCurrency},
                                    {"prestigeCurrency", prize.m_prestigeCurrency},
                                    {"oldLeague", static_cast<int32_t>(prize.m_oldLeague)},
                                    {"newLeague", static_cast<int32_t>(prize.m_newLeague)}};
    }
    return status;
}

// Any other prize has been given already: claimed before, or left until the next season ended.
ValueMap TournamentService::ClaimReward(const Value& asked) {
    if (m_state.hasPrize && asked["claimId"].AsText() == m_state.prize.m_claimId.ToString()) Give(m_state.prize);
    return {};
}

// --- Challenges

// Nobody pays for what a season that has ended can't give him any more.
void TournamentService::RefuseIfOver(const Value& asked) const {
    if (UtcNow() >= m_state.seasonEnd || asked["seasonId"].AsText() != m_state.seasonId.ToString())
        throw Refusal(410, "the season is over");
}

const StageInfo& TournamentService::Stage(int ahead) const {
    std::vector<const StageInfo*> open;
    for (const StageInfo* stage : Game::SetLibrary()->AvailableStages()) {
        if (stage->m_isMultiplayerLevel && stage->IsUnlocked()) open.push_back(stage);
    }
    if (open.empty()) return *Game::SetLibrary()->Stages().front();
    return *open[static_cast<size_t>(m_state.round + ahead) % open.size()];
}

int TournamentService::GhostIndex() const {
    constexpr int k_ghosts = static_cast<int>(ReplayManager::k_numVorlaGhosts);
    return (std::min(m_state.winStreak, k_ghosts - 1) + m_state.rival * (k_ghosts - 1)) % k_ghosts;
}

std::string TournamentService::RivalsRun() const {
    const auto& replays = Game::ReplayManager()->GetTrackReplaysForTrack(Stage().m_id).m_VorlaReplayDesc;
    const auto& replay = replays[static_cast<size_t>(GhostIndex())];
    return replay ? replay->m_ghostData : std::string();
}

ValueMap TournamentService::Sync() {
    if (UtcNow() >= m_state.seasonEnd) throw Refusal(410, "the season is over");
    WithdrawRace();
    std::erase_if(m_state.resting, [](const Resting& truck) { return truck.until <= UtcNow(); });
    ValueList resting, prizes, players;
    for (const Resting& truck : m_state.resting) {
        resting.push_back(ValueMap{{"vehicleName", truck.vehicleName},
                                   {"prestigeLevel", truck.prestigeLevel},
                                   {"cooldown", FormatServerDate(truck.until)}});
    }
    for (size_t place = 0; place <= m_state.rivals.size(); ++place) {
        const Settings::Prize prize = place < m_settings.prizes.size() ? m_settings.prizes[place] : Settings::Prize();
        prizes.push_back(ValueMap{{"rank", static_cast<int32_t>(place)},
                                  {"premiumReward", prize.premium},
                                  {"workshopReward", prize.workshop},
                                  {"prestigeReward", prize.prestige}});
    }
    std::vector<Player> table = m_state.rivals;
    table.push_back({.score = m_state.score});
    std::ranges::stable_sort(table, std::greater(), &Player::score);
    for (const Player& player : table) {
        players.push_back(ValueMap{
            {"name", player.name}, {"score", player.score}, {"socialId", player.id}, {"isPlayer", player.id.empty()}});
    }

    return {
        {"seasonId", m_state.seasonId.ToString()},
        {"seasonCount", m_state.season},
        {"tournamentConfiguration", ValueMap{{"baseVehicleCooldownTime", m_settings.cooldownMinutes},
                                             {"baseVehicleCooldownPremiumCost", m_settings.cooldownCost},
                                             {"vehicleCooldownPremiumCostRoundUpValue", m_settings.cooldownCostStep}}},
        {"playerMultiplayerStatus", ValueMap{{"league", static_cast<int32_t>(m_state.league)},
                                             {"goldMedals", m_state.goldMedals},
                                             {"silverMedals", m_state.silverMedals},
                                             {"bronzeMedals", m_state.bronzeMedals},
                                             {"winStreak", m_state.winStreak},
                                             {"freeStamina", m_state.freeFuel}}},
        {"score", m_state.score},
        {"roundStatus",
         ValueMap{{"stageId", Stage().m_id}, {"previewStageId1", Stage(1).m_id}, {"previewStageId2", Stage(2).m_id}}},
        {"opponent", Opponent()},
        {"vehicleCooldowns", resting},
        {"leaderboard", ValueMap{{"promotionSlots", m_settings.promotionSlots},
                                 {"demotionSlots", m_settings.demotionSlots},
                                 {"rewards", prizes},
                                 {"players", players}}}};
}

// Somebody's name on a run that came with the game.
ValueMap TournamentService::Opponent() const {
    constexpr int k_aRound = 3;  // so many may be asked for before somebody comes twice
    const Player& person = m_people[static_cast<size_t>(m_state.round * k_aRound + m_state.rival) % m_people.size()];
    const auto ghost = RaceData::Read(RivalsRun(), false);
    ValueMap opponent{{"name", person.name}, {"refreshCost", m_settings.opponentCost}};
    if (!ghost) return opponent;  // the game finds one itself
    const int skill = 2 + 3 * GhostIndex();
    for (const auto& [key, value] : ValueMap{{"vehicleName", ghost->m_truckModel},
                                             {"upgradeLevel", FormatText("{0},{1},{0},{1},0", {skill, skill / 2})},
                                             {"id", person.id},
                                             {"fbid", person.id},
                                             {"prestigeLevel", static_cast<int32_t>(ghost->m_prestigeLevel)},
                                             {"equipped", ValueMap{{"customisationType1", ghost->m_mascotId},
                                                                   {"customisationType2", ghost->m_paintJobId},
                                                                   {"customisationType3", ghost->m_hubsId}}},
                                             {"distance", ghost->m_distance},
                                             {"time", ToHundredths(ghost->m_time)},
                                             {"ghostIndex", GhostIndex()},
                                             {"ghostRegion", "phone"}})
        opponent[key] = value;
    return opponent;
}

// ".../ghosts/level3/player-01/0/phone"
TournamentService::Response TournamentService::Ghost(const std::string& path) const {
    const std::string asked = path.substr(path.find(k_ghostPath) + std::string(k_ghostPath).size());
    const int64_t stage = ParseInt64(asked.substr(0, asked.find('/')).substr(std::string("level").size())).value_or(-1);
    if (stage != Stage().m_id) return {404};
    const std::string run = RivalsRun();
    return run.empty() ? Response{404} : Response{200, run, "application/octet-stream"};
}

ValueMap TournamentService::RefreshOpponent(const Value& asked) {
    RefuseIfOver(asked);
    Charge(Currency::k_premium, m_settings.opponentCost, Currency::PurchaseType::PVPOpponent, "PVPOpponent");
    m_state.unusedGems += m_settings.opponentCost;
    ++m_state.rival;
    return {{"opponent", Opponent()}};
}

// --- Races

// The game tells of each race that was driven before it asks for anything else. One that is still open now
// was left on its start line, or never heard of: its truck needs no rest.
void TournamentService::WithdrawRace() {
    if (m_state.tries.empty()) return;
    GiveBackTries(0);
    if (!m_state.resting.empty()) m_state.resting.pop_back();
}

// This one and all after it: nobody has driven them to their end.
void TournamentService::GiveBackTries(size_t first) {
    int32_t gems = 0;
    for (; m_state.tries.size() > first; m_state.tries.pop_back()) gems += m_state.tries.back().gems;
    if (gems > 0) Game::Currency()->AddToBalance({Currency::k_premium, gems}, false);
}

ValueMap TournamentService::StartRace(const Value& asked) {
    using RetryType = MultiplayerManager::RetryType;
    RefuseIfOver(asked);
    const auto type = asked["retryType"].AsEnum(RetryType::FirstAttempt);
    const std::string name = asked["vehicleName"].AsText();
    const int32_t prestige = asked["prestigeLevel"].AsInt();
    if (type == RetryType::FirstAttempt) WithdrawRace();
    const auto truck = std::ranges::find_if(m_state.resting, [&](const Resting& resting) {
        return resting.vehicleName == name && resting.prestigeLevel == prestige && resting.until > UtcNow();
    });
    DateTime restUntil = truck == m_state.resting.end() ? UtcNow() : truck->until;
    int32_t gems = 0;
    if (type == RetryType::FirstAttempt) {
        if (truck != m_state.resting.end()) throw Refusal(409, "this truck rests");
        restUntil = UtcNow() + TimeSpan::FromSeconds(m_settings.cooldownMinutes * 60);
        m_state.resting.push_back({name, prestige, restUntil});
        m_state.retryCost = m_settings.retryCost;
    } else if (m_state.tries.empty()) {
        throw Refusal(409, "there is no race to drive again");
    } else if (type == RetryType::PremiumRetry) {
        gems = m_state.retryCost;
        Charge(Currency::k_premium, gems, Currency::PurchaseType::PVPLife, "PVPLife");
        m_state.retryCost += m_settings.retryCost;
    }
    m_state.tries.push_back({GUID::Generate(), m_call, gems});
    return {{"raceToken", m_state.tries.back().raceToken.ToString()},
            {"nextRetryCost", m_state.retryCost},
            {"watchToEarnRetryAvailable", type != RetryType::WatchToEarnRetry},
            {"vehicleCooldown",
             ValueMap{{"vehicleName", name}, {"prestigeLevel", prestige}, {"cooldown", FormatServerDate(restUntil)}}}};
}

ValueMap TournamentService::EndRace(const Value& asked) {
    const auto driven = std::ranges::find(m_state.tries, asked["raceToken"].AsText(),
                                          [](const Try& one) { return one.raceToken.ToString(); });
    if (driven == m_state.tries.end()) throw Refusal(409, "nobody has started that race");
    const bool hasEnded = asked["time"].AsInt() > 0;  // else he has left it, or the program
    GiveBackTries(static_cast<size_t>(driven - m_state.tries.begin()) + hasEnded);
    m_state.tries.clear();
    const Truck* truck = Game::TruckLibrary()->GetTruck(asked["vehicleName"].AsText());
    const CustomisationManager& looks = *Game::CustomisationManager();
    const RaceResultCalculator calculator({100, 10, 0.1f, 1.5f, 5});
    const RaceResult result =
        calculator.CalculateRaceResult({.playerTime = asked["time"].AsInt(),
                                        .playerDistance = asked["distance"].AsInt(),
                                        .opponentTime = asked["opponentTime"].AsInt(),
                                        .opponentDistance = asked["opponentDistance"].AsInt(),
                                        .vehicleScoreModifier = looks.GetMultiplierTotal(*truck, false),
                                        .baseModifier = looks.GetSetCompletionMultiplier(*truck, false),
                                        .coinCount = asked["coinCount"].AsInt(),
                                        .winStreak = m_state.winStreak,
                                        .levelDistance = Stage().m_levelDistance});
    m_state.score += std::max(result.total, 0);
    m_state.winStreak = result.winStreak;
    m_state.unusedGems = 0;
    ++m_state.races;
    ++m_state.round;
    m_state.rival = 0;
    return {{"raceResult", ValueMap{{"score", result.score},
                                    {"coinBonus", result.coinBonus},
                                    {"winStreak", result.winStreak},
                                    {"vehicleScoreModifier", result.vehicleScoreModifier},
                                    {"baseModifier", result.baseModifier},
                                    {"total", result.total}}},
            {"score", m_state.score}};
}

// --- Fuel

ValueMap TournamentService::RemoveCooldown(const Value& asked) {
    using Type = MultiplayerManager::RemoveCooldownType;
    RefuseIfOver(asked);
    const std::string name = asked["vehicleName"].AsText();
    const int32_t prestige = asked["prestigeLevel"].AsInt();
    const auto type = asked["removeType"].AsEnum(Type::ClientOnly);
    const auto isMeant = [&](const Resting& truck) {
        return truck.vehicleName == name && truck.prestigeLevel == prestige;
    };
    if (std::ranges::none_of(m_state.resting, isMeant)) return {};  // it has been woken already
    if (type == Type::Premium) {
        const int32_t price = Game::MultiplayerManager()->GetCooldownPremiumCost(name, prestige);
        Charge(Currency::k_premium, price, Currency::PurchaseType::VehicleCooldown, "VehicleCooldownPremium");
        m_state.unusedGems += price;
    } else {
        Charge(Currency::k_stamina, 1, Currency::PurchaseType::VehicleCooldown, "VehicleCooldownStamina");
    }
    std::erase_if(m_state.resting, isMeant);
    return {};
}

ValueMap TournamentService::ClaimFreeFuel() {
    Game::Currency()->AddToBalance({Currency::k_stamina, m_state.freeFuel}, false);
    m_state.freeFuel = 0;
    return {};
}
