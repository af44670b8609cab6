// After a tournament race: what it brought, and another try.

#include <algorithm>

#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "foundation/ResponseHelper.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/multiplayer/IMPNetworkInterface.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "platform/ads/VorlaAds.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/store/VorlaStore.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"

// Holds one race as JSON from KeepRace until TellRace learns that the service accepted or refused
// it.
static constexpr const char* k_keptRaceKey = "TournamentRace";
static constexpr std::string_view k_gemPacks[] = {"beta_gems", "gem_pack_"};  // what their ids contain

// --- Who won

// The truck's own, unless a recorded run was watched instead of driven.
MultiplayerManager::Run MultiplayerManager::PlayerRun(bool onlyFinishedReplay) const {
    // The level must exist; both callers check that first.
    const Level& level = *Game::Level();
    const RaceRecorder* recorder = level.PlayerRaceRecorder();
    // An unfinished replay counts for GetResults, but PlayerWonLevel asks for finished ones only
    // and then falls back to the truck. Without a truck the distance is 0.
    if (recorder && recorder->Replay() && (recorder->IsFinished() || !onlyFinishedReplay)) {
        return {recorder->RaceTime(), recorder->RaceDistance()};
    }
    const Truck* truck = Level::PlayerTruck();
    return {level.RaceTime(), truck ? static_cast<int>(truck->CourseDistance()) : 0};
}

bool MultiplayerManager::PlayerWonLevel() const {
    const Level* level = Game::Level();
    // Before the start there is no winner, and comparing times would mean nothing.
    if (!level || !level->HasRaceStarted()) return false;
    const Run run = PlayerRun(true);
    // The level's length is cut to whole metres like the stored distance, so 1000 m finishes a
    // level of 1000.7 m.
    const bool hasOpponentFinished = m_opponentDistance >= static_cast<int>(level->GetLevelDistance());
    return RaceResultCalculator::HasPlayerWonLevel(ToHundredths(run.time), run.distance, level->PlayerHasFinished(),
                                                   ToHundredths(m_opponentTime), m_opponentDistance,
                                                   hasOpponentFinished);
}

// Works out the result on the spot, without the service. Unlike PlayerWonLevel it leaves it to the
// calculator to judge from the distance whether the player finished. Without a level the result is
// all defaults.
RaceResult MultiplayerManager::GetResults(bool getOpponentResults) const {
    const Level* level = Game::Level();
    if (!level) return {};
    const Run run = PlayerRun(false);
    const Truck* truck = Level::PlayerTruck();
    // Without a truck there are no looks to count, and both modifiers become 0.
    const CustomisationManager* looks = truck ? Game::CustomisationManager() : nullptr;
    RaceResultCalculator::Race race{
        .playerTime = ToHundredths(run.time),
        .playerDistance = run.distance,
        .opponentTime = ToHundredths(m_opponentTime),
        .opponentDistance = m_opponentDistance,
        .vehicleScoreModifier = looks ? looks->GetMultiplierTotal(*truck, false) : 0,
        .baseModifier = looks ? looks->GetSetCompletionMultiplier(*truck, false) : 0,
        .coinCount = level->NormalCurrencyCollected(),
        .winStreak = m_winStreak,
        .levelDistance = static_cast<int>(level->GetLevelDistance()),
    };
    if (getOpponentResults) {
        // The same formulas seen from the other side: times and distances change places, while
        // modifiers, coins and streak stay the player's.
        std::swap(race.playerTime, race.opponentTime);
        std::swap(race.playerDistance, race.opponentDistance);
    }
    // The order must match Weights, where coins come before completion. The first four are all
    // floats, so a mix-up would still compile.
    return RaceResultCalculator({m_timeBonusModifier, m_distanceBonusModifier, m_coinBonusModifier,
                                 m_completionBonusModifier, m_maxWinStreak})
        .CalculateRaceResult(race);
}

// --- Telling the service

ValueMap MultiplayerManager::RaceArguments() const {
    // Needs both a level and the player's truck. The numbers are those of this moment, so a later
    // call may give others.
    const Level& level = *Game::Level();
    const Truck& truck = *Level::PlayerTruck();
    const RaceRecorder* opponent = level.OpponentRaceRecorder();
    ValueMap arguments = SeasonArguments();
    arguments["raceToken"] = m_raceToken.ToString();
    arguments["vehicleName"] = EnumName(truck.Type());
    arguments["distance"] = static_cast<int>(truck.CourseDistance());
    // Times go out in hundredths of a second, so 42.5 s is sent as 4250.
    arguments["time"] = ToHundredths(level.RaceTime());
    arguments["opponentDistance"] = m_opponentDistance;
    arguments["opponentTime"] = ToHundredths(m_opponentTime);
    arguments["coinCount"] = level.NormalCurrencyCollected();
    arguments["removeFromPvP"] = opponent && opponent->IsGlitched();
    return arguments;
}

// There is room for one race only; keeping another overwrites the one before.
void MultiplayerManager::KeepRace() {
    VorlaPlayerPrefs::SetString(k_keptRaceKey, ToJson(RaceArguments()));
    VorlaPlayerPrefs::LocalPrefs()->Save(true);  // at once, for nothing is written while he drives
}

Routine MultiplayerManager::TellKeptRace(ValueMap& response) {
    const std::string race = VorlaPlayerPrefs::GetString(k_keptRaceKey);
    if (race.empty()) co_return;
    // A separate map, so that the caller's response stays empty unless the race is still untold.
    ValueMap answer;
    co_await TellRace(*ParseJson(race).Map(), answer);
    // TellRace deletes the key on success and on refusal. If it is still there, the race didn't
    // get through, and the caller must see the error.
    if (VorlaPlayerPrefs::HasKey(k_keptRaceKey)) response = answer;
}

Routine MultiplayerManager::TellKeptRaceAndSync(ValueMap& response) {
    co_await TellKeptRace(response);
    // With no race kept, or once it is settled, the response has no error and the sync goes ahead.
    // Otherwise the error from telling the race is the answer.
    if (!response.Has("errorCode")) co_await m_MPNetworkInterface->sync(response);
}

// The race is taken by value, since the routine must own it while it waits.
Routine MultiplayerManager::TellRace(ValueMap race, ValueMap& response) {
    co_await m_MPNetworkInterface->endRace(std::move(race), response);
    // A refused race is dropped as well. If it were kept, each later TellKeptRace would send it
    // again and its error would hold up the sync.
    if (!response.Has("errorCode") || IMPNetworkInterface::IsRefused(response))
        VorlaPlayerPrefs::DeleteKey(k_keptRaceKey);
}

// Reports the race just driven and takes over the score that the service gives it. Without a
// level, a truck, a connection or a valid client version, onComplete gets false at once and
// nothing is sent.
void MultiplayerManager::PostResultToServer(Done onComplete) {
    const Level* level = Game::Level();
    const Truck* truck = Level::PlayerTruck();
    if (!level || !truck || !VorlaCore::IsInternetAvailable() || !Game::ValidClientVersion()) return onComplete(false);
    if (RaceRecorder* recorder = level->PlayerRaceRecorder()) {
        // Puts the time and distance that are sent below into the recording too, so that both
        // agree.
        recorder->SetRaceTime(level->RaceTime());
        recorder->SetRaceDistance(static_cast<int>(truck->CourseDistance()));
    }
    ShowLoadingOverlay(true);
    // The arguments are gathered once, when the lambda is made, so each use of it tells the same
    // race even if the truck has moved on.
    Ask([this, race = RaceArguments()](ValueMap& response) { return TellRace(race, response); },
        [this](const ResponseHelper& answer) {
            const ResponseHelper race(answer.GetDictionary("raceResult"));
            RaceResult result;
            // Who won is decided here; the numbers below come from the answer, each 0 if missing.
            result.playerWon = PlayerWonLevel();
            result.score = race.GetInt("score", 0);
            result.coinBonus = race.GetInt("coinBonus", 0);
            result.winStreak = race.GetInt("winStreak", 0);
            result.vehicleScoreModifier = race.GetInt("vehicleScoreModifier", 0);
            result.baseModifier = race.GetInt("baseModifier", 0);
            result.total = race.GetInt("total", 0);
            // This "score" stands beside "raceResult" and goes to m_score; the one inside it
            // belongs to this race alone.
            const int score = answer.GetInt("score", 0);
            m_raceResult = result;
            m_score = score;
            m_winStreak = result.winStreak;
        },
        onComplete);
}

// --- Another try

UIConfirmPopupData MultiplayerManager::ProblemWithQuit(LocalisationKeys title, LocalisationKeys body,
                                                       const Action& confirm, const Action& quit) const {
    // Builds a popup with a confirm button and, if the player may quit, a second one that runs
    // quit and then goes to the hub. If he may not, there is one button and no cancel action.
    UIConfirmPopupData data(title, body, confirm);
    data.m_isOneButton = !m_allowUserToQuit;
    if (!m_allowUserToQuit) return data;
    data.m_cancelButtonText = LocalisationKeys::PAUSE_QUIT;
    // Captured by copy, as the popup calls this long after the function has returned. An empty
    // quit is allowed.
    data.CancelAction = [quit] {
        if (quit) quit();
        GoToHub();
    };
    return data;
}

// Starts another try, either paid for with premium currency or earned by an advert. Without a
// connection it hands itself over as the action to repeat, with the same fromAdvert, so an earned
// try isn't charged later.
void MultiplayerManager::RestartLevel(bool fromAdvert) {
    const Action cancel = [this] { OnRestartComplete(false); };
    if (!IsConnected([=, this] { RestartLevel(fromAdvert); }, cancel)) return;
    ShowLoadingOverlay(false);
    // The advert was the price, so balance and purchase popup are skipped.
    if (fromAdvert) return OnUseRetry(RetryType::WatchToEarnRetry);

    // With a cost of 500 and a balance of 320, 180 are missing. A balance equal to the cost is
    // enough.
    const int missing = m_retryCost - Game::Currency()->GetBalance(Currency::k_premium);
    if (missing > 0) {
        NotEnoughPopupData data(LocalisationKeys::POPUP_YOU_NEED, LocalisationKeys::None, true, missing, {}, cancel);
        data.m_confirmationButtonText = LocalisationKeys::BUTTON_GOTO_STORE;
        data.m_goToStore = true;
        VorlaScreenManager::OpenPopup(PopupNames::NotEnoughPopup, data);
    } else {
        UIConfirmPopupData data(
            LocalisationKeys::POPUP_PVP_PURCHASE_RETRY_TITLE,
            FormatText(Game::Localise("POPUP_PVP_PURCHASE_RETRY_BODY"), {m_retryCost}),
            [this] { OnUseRetry(RetryType::PremiumRetry); }, cancel);
        data.m_confirmButtonText = LocalisationKeys::BUTTON_RETRY;
        data.m_isOnPurpose = true;
        VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
    }
}

// Buys the first pack in the catalogue's order that covers a retry by itself; the player's balance
// isn't counted in.
void MultiplayerManager::OnStoreSetup() {
    const auto paysRetry = [this](const auto& product) {
        const bool isPack = std::ranges::any_of(
            k_gemPacks, [&](std::string_view name) { return product.first.find(name) != std::string::npos; });
        // For a cost of 500, a pack of 300 is passed over and one of 500 will do.
        return isPack && product.second->m_nQuantity >= m_retryCost;
    };
    const VorlaStore::Catalogue& products = VorlaStore::GetProductList();
    const auto pack = std::ranges::find_if(products, paysRetry);
    if (pack != products.end()) Game::IAPManager()->StartPurchase(pack->first);
    // Only a purchase was started, if that, so this attempt to restart ends as not done.
    OnRestartComplete(false);
}

void MultiplayerManager::OnStoreSetupFailed() {
    ShowLoadingOverlay(false);
    ShowStoreFailedPopup({});
    OnRestartComplete(false);
}

void MultiplayerManager::ShowStoreFailedPopup(const Action& confirm) const {
    VorlaScreenManager::OpenPopup(
        PopupNames::ConfirmPopup,
        ProblemWithQuit(LocalisationKeys::POPUP_SORRY, LocalisationKeys::PLAY_STORE_UNAVAILABLE_BODY, confirm, {}));
}

// Both ways to a retry meet here. UseRetry answers through the callback, which sets up the
// challenge on success or explains the failure in a popup.
void MultiplayerManager::OnUseRetry(RetryType type) {
    if (LeaveIfEnded()) return;
    UseRetry(type, [=, this](bool success, int cost) {
        if (success) {
            OnSetupChallenge(true, true, cost);
        } else {
            ShowLoadingOverlay(false);
            // Asked a second time, because the state may have changed while the retry was under
            // way; then the error popup is left out.
            if (!LeaveIfEnded()) {
                VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup,
                                              ProblemWithQuit(LocalisationKeys::CONNECTION_ERROR_TITLE,
                                                              LocalisationKeys::FAIL_TO_RESTART_CHALLENGE, {}, {}));
            }
        }
        // Comes last on both paths, after the challenge is set up or the popup opened.
        OnRestartComplete(success);
    });
}

void MultiplayerManager::WatchToEarnRetry() {
    const bool isOnline = VorlaCore::IsInternetAvailable();
    // Offline, the advert isn't even asked for, and the popup below names the missing connection
    // instead of the missing advert.
    if (isOnline && Game::AdsManager()->ShowAdIfRequired(AdsManager::ZoneType::PVPRetry, true)) {
        VorlaAds& ads = *VorlaAds::Get();
        // Three events can end the advert, and each leads to EndAdvert. The handles are kept so
        // that it can remove all three listeners.
        m_onRewarded = ads.IncentivePerformed.Add(this, [this](const std::string&, int) { EndAdvert(true); });
        m_onAdClosed = ads.AdClosed.Add(this, [this] { EndAdvert(false); });
        m_onAdError = ads.ErrorOccured.Add(
            this, [this](VorlaAds::ShowAdResult, const VorlaAds::ErrorDescription&) { EndAdvert(false); });
        return;
    }
    ShowLoadingOverlay(false);
    VorlaScreenManager::OpenPopup(
        PopupNames::ConfirmPopup,
        ProblemWithQuit(LocalisationKeys::POPUP_SORRY,
                        isOnline ? LocalisationKeys::AD_UNAVAILABLE : LocalisationKeys::INTERNET_UNAVAILABLE,
                        [this] { OnRestartComplete(false); }, {}));
}

// The reward is told before the advert closes, or never.
void MultiplayerManager::EndAdvert(bool isEarned) {
    // All three listeners go first. Otherwise the closing that follows a reward would come back
    // here and report a failed restart.
    VorlaAds& ads = *VorlaAds::Get();
    ads.IncentivePerformed.Remove(m_onRewarded);
    ads.AdClosed.Remove(m_onAdClosed);
    ads.ErrorOccured.Remove(m_onAdError);
    if (!isEarned) return OnRestartComplete(false);
    StartRoutine(RestartAfterAdvert());
}

Routine MultiplayerManager::RestartAfterAdvert() {
    co_await NextFrame();  // by then a popup thanks him
    // Without the frame above, this could look before the popup is open, pass at once and restart
    // behind it.
    co_await Until([] { return !Game::ScreenManager()->IsPopupOpen(PopupNames::ConfirmPopup); });
    RestartLevel(true);
}
