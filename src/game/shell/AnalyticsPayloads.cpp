// What the reports of the collector hold. Keys are those that the analytics
// services know, misspelt ones included.

#include "engine/base/Clock.h"
#include "engine/base/Numbers.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "game/ghosts/Leaderboard.h"
#include "game/ghosts/ReplayDescription.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/StageInfo.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/LoginManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/debug/Diagnostics.h"
#include "platform/social/VorlaSocial.h"
#include "ui/framework/VorlaScreenManager.h"

// Splits the time from the largest unit down, each step leaving its rest to the next. 3725.5 s
// give 0 days, 1 hour (rest 125.5), 2 minutes (rest 5.5), 5 seconds (rest 0.5) and 50 hundredths.
// The format picks from these by index, {0} for days to {4} for hundredths; a part it does not
// name is dropped, not added to a smaller one.
std::string AnalyticsCollector::MakeTimeString(float seconds, std::string_view format) {
    // Works on the parameter itself: each call cuts the number down to whole units and takes them
    // off the seconds that remain.
    const auto take = [&](float unit) {
        const auto whole = static_cast<int32_t>(seconds / unit);
        seconds -= static_cast<float>(whole) * unit;
        return whole;
    };
    // The order of these calls is what makes the result right. Declarators in one declaration are
    // evaluated from left to right, so days are taken before hours; as arguments of one function
    // call they would have no such order.
    const int32_t days = take(86400), hours = take(3600), minutes = take(60), whole = take(1);
    return FormatText(format, {days, hours, minutes, whole, static_cast<int32_t>(seconds * 100)});
}

void AnalyticsCollector::Add(const Payload& more, Payload& to) {
    // A key that is already there gets the new text, so what is added later wins.
    for (const auto& [key, text] : more) to[key] = text;
}

AnalyticsCollector::Payload AnalyticsCollector::StandardPayload() {
    // Read from the statistics at the time of the call, so a count raised before the report is
    // already included. The game time is days, hours and minutes: 93780 s give "1:02:03".
    return {{"NumSessions", std::to_string(NumSessions())},
            {"GameTime", MakeTimeString(TotalGameTime(), "{0}:{1:00}:{2:00}")},
            {"UIABGroup", EnumName(VorlaScreenManager::ABTestingGroup())},
            {"TotalDaysActive", std::to_string(NumDaysActive())},
            {"TotalRuns", std::to_string(RunsComplete())}};
}

AnalyticsCollector::Payload AnalyticsCollector::PurchasePayload(const VorlaStore::Product& product) {
    const TruckLibrary* trucks = Game::TruckLibrary();
    // NumPurchases is sent as it stands, so whether it includes this purchase depends on whether
    // the caller has raised the count yet.
    return {{"IAPType", product.m_sGameItem},
            {"IAPItem", std::to_string(product.m_nQuantity)},
            {"NumPurchases", std::to_string(NumPurchases())},
            {"NumberVehiclesOwned", std::to_string(trucks ? trucks->NumOwnedVehicles() : 0)}};
}

// Counts the race, too.
void AnalyticsCollector::AddRaceFinishedPayload(Payload& payload, CauseOfDeath causeOfDeath) {
    const Level* level = Game::Level();
    const Truck* truck = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    const StageInfo* stage = level ? level->StageInfo() : nullptr;
    const bool isCompleted = level && level->PlayerHasFinished();
    // The key holds the stage's name, so each stage has its own count, and a renamed stage would
    // start from 0. Raised before the payload is built, so that CompletedRuns includes this run.
    if (isCompleted && stage) IncrementIntStat(stage->m_name + "Complete", 1, true);
    // Rises for a race that ended in any way, not just for a completed one. It stands above the
    // return because adverts and offers are paced by it, even when there is nothing to describe.
    IncrementIntStat("RunsComplete", 1, true);
    // The payload is then left as it came. Past this line the level is there too, since the stage
    // was taken from it.
    if (!truck || !stage) return;

    const auto replay = level->OpponentReplayDesc();
    const bool hasBeatenGhost = replay && replay->wasBeaten;
    // A beaten ghost sets the count to 0; any other race adds one, also a race without an
    // opponent's replay: 3 becomes 4. It must be stored before RunsSinceLastGhost is read below.
    SetIntStat("RunsSinceBeatGhost", hasBeatenGhost ? 0 : GetIntStat("RunsSinceBeatGhost") + 1, true);

    const float average = FrameRateSinceLevelStart();
    // 0 means that the first five seconds were not measured, as in a race that ended sooner; the
    // average since the start then stands in.
    const float rate = m_frameRateFirst5Seconds != 0 ? m_frameRateFirst5Seconds : average;
    const TruckController* controller = truck->TruckController();
    const GameSettings* settings = Game::Settings();
    const Leaderboard* leaderboard = stage->Leaderboard();
    // 0 friends also covers a missing leaderboard. LeaderboardWinner relies on this: it uses the
    // pointer only when there are friends, and says "None" otherwise.
    const int friends = leaderboard ? leaderboard->NumFriends() : 0;
    // The distance is cut to a whole number, while the time is rounded. BeatGhost is "NA" unless
    // there was a replay with ghost data, so that "False" means a ghost was raced and not beaten.
    Add(
        {
            {"TrackName", stage->m_name},
            {"VehicleType", truck->NameForPrestigeLevel(truck->SelectedPrestigeLevel())},
            {"LevelNumber", std::to_string(stage->LevelIndex())},
            {"CarUprades", truck->UpgradeString()},
            {"CurrencyCollected", std::to_string(level->NormalCurrencyCollected())},
            {"PremiumCollected", std::to_string(level->PremiumCurrencyCollected())},
            {"RunNumber", std::to_string(stage->Runs())},
            {"CompletedRuns", std::to_string(GetIntStat(stage->m_name + "Complete"))},
            {"FurthestDistance", std::to_string(static_cast<int>(truck->CourseDistance()))},
            {"Time", std::to_string(RoundToInt(level->RaceTime()))},
            {"BestTime", FormatNumber(stage->BestTime(), "#,##0.00")},
            {"Completed", YesNo(isCompleted)},
            {"CauseOfDeath", EnumName(causeOfDeath)},
            {"FrameRate", FormatNumber(rate, "0")},
            {"FrameRateAverage", FormatNumber(average, "0")},
            {"UsedBrake", YesNo(controller && controller->UsedBrake())},
            {"InverseControls", YesNo(settings && settings->InvertedControls())},
            {"HotStatesUsed", std::to_string(level->NumRespawns())},
            {"BoostsUsed", std::to_string(level->NumBoostsUsed())},
            {"NewRecord", YesNo(controller && controller->HasSetNewRecord())},
            {"LeaderboardFriends", std::to_string(friends)},
            {"LeaderboardWinner", friends == 0 ? "None" : YesNo(leaderboard->PlayerBeatsAllFriends())},
            {"BeatGhost", replay && !replay->m_ghostData.empty() ? YesNo(hasBeatenGhost) : "NA"},
            {"RunsSinceLastGhost", std::to_string(GetIntStat("RunsSinceBeatGhost"))},
        },
        payload);
    // Without diagnostics the two keys are missing, not zero.
    if (!Diagnostics::Exists()) return;
    const Diagnostics& diagnostics = *Diagnostics::Get();
    Add({{"FrameRateMin", std::to_string(diagnostics.MinFps())},
         {"FrameRateMax", std::to_string(diagnostics.MaxFps())}},
        payload);
}

AnalyticsCollector::Payload& AnalyticsCollector::AddPVPRaceStartedPayload(Payload& payload) {
    const MultiplayerManager* tournament = Game::MultiplayerManager();
    // Outside a tournament manager's reach the payload comes back unchanged; the caller gets the
    // same object in both cases and can go on adding to it.
    if (!tournament) return payload;
    Add({{"CurrentScore", std::to_string(tournament->CurrentScore())},
         {"League", EnumName(tournament->m_league)},
         {"Opponent", tournament->m_opponentId},
         {"Position", std::to_string(tournament->LeaderboardPosition())}},
        payload);
    return payload;
}

// --- The player as a whole

void AnalyticsCollector::UserUpdateEvent() {
    const Player* player = Game::Player();
    const TruckLibrary* trucks = Game::TruckLibrary();
    const Currency* currency = Game::Currency();
    const Save* save = SaveManager::Current();
    const AdsManager* ads = Game::AdsManager();
    // Nothing is sent unless all five are there, which is why they are used unchecked from here
    // on.
    if (!player || !trucks || !currency || !save || !ads) return;

    // Days since 1970 in UTC, with a fraction. On day 19725.6, an InstallDate of 19720 gives 5
    // days since the first run, and a LastPlayDate of 19724 gives 1 since the last.
    const double days = UtcNow().ToUnixSeconds() / 86400;
    const LedgerSums ledger = SumLedgerPurchases();
    std::string balances, owned;
    for (const auto& one : currency->Currencies()) {
        balances += (balances.empty() ? "" : ",") + one->m_sName + " " + std::to_string(one->Balance());
    }
    // Lists locked trucks as well: the name is followed by 1 if it is unlocked and by 0 if not, as
    // in "Tank 1, Bus 0".
    for (const Ref<Truck>& truck : trucks->Trucks()) {
        owned += (owned.empty() ? "" : ", ") + truck->Name() + (truck->IsUnlocked() ? " 1" : " 0");
    }
    const std::string userId = VorlaBackend::UserId();
    // May be null; the offer's test group is then reported as "False".
    const PlayerOffers* offers = player->PlayerOffers();

    // This goes straight to LogUserUpdate and not through Report, so the standard entries have to
    // be put in here.
    Payload payload = StandardPayload();
    Add(
        {
            {"TotalPremium", std::to_string(currency->GetBalance(Currency::k_premium))},
            {"TotalExp", balances},
            {"NumberOfPurchases", std::to_string(NumPurchases())},
            {"TotalSpend", FormatFloat(CashSpent())},
            {"Spend30", FormatNumber(ledger.spend30, "0.00")},
            {"Spend7", FormatNumber(ledger.spend7, "0.00")},
            {"DaysSinceFirstRun", std::to_string(static_cast<int>(days - GetIntStat("InstallDate")))},
            {"DaysActiveToDate", std::to_string(NumDaysActive())},
            {"DaysPlayingToDate", std::to_string(GetIntStat("DaysPlaying"))},
            {"TotalRaces", std::to_string(RunsComplete())},
            {"DaysSinceLastRun", std::to_string(static_cast<int>(days) - GetIntStat("LastPlayDate"))},
            {"CumulativeRunsToday", std::to_string(RunsToday())},
            {"NumberOfVehiclesOwned", std::to_string(trucks->NumOwnedVehicles())},
            {"NumberOfFriends", std::to_string(player->NumFriends())},
            {"VehiclesOwned", owned},
            {"UserId", userId.empty() ? "None" : userId},
            {"AdvertiserID", VorlaCore::AdvertisingIdentifierWithFallback()},
            {"CohortLevel1", std::to_string(save->m_firstLevelCohort)},
            {"HighestCustomMultiplier", std::to_string(player->HighestTruckCustomisationMultiplayer())},
            {"IronSourceABTestGroup", save->m_ironsourceABGroup.value_or("")},
            {"UpgradeCostMultiplier", FormatFloat(Game::UpgradeCostMultiplyer())},
            {"SessionsBeforeFirstAd", std::to_string(ads->m_numSessionsBeforeFirstInterstitial)},
            {"RacesBeforeFirstAd", std::to_string(ads->m_numRacesBetweenInterstitial)},
            {"SecondsBetweenInterstitials", FormatFloat(ads->m_timeBetweenInterstitial)},
            {"MinimumIAPUSDPrice", FormatFloat(Game::MinimumIAPUSDPrice())},
            {"TankOfferLevel30ABTestGroup", YesNo(offers && offers->m_30StageTankOffer)},
            {"DeviceModel", TheHost().model},
            {"DevicePowerLevel", std::to_string(VorlaCore::GetDevicePowerIndex())},
            {"PredictedToChurn", YesNo(Game::PredictedToChurn())},
        },
        payload);
    // An empty cohort gets no key at all, whereas an empty user id is sent as "None".
    const auto addCohort = [&](const char* key, const std::string& cohort) {
        if (!cohort.empty()) payload[key] = cohort;
    };
    addCohort("SplitTestCohort", player->PlayerCohort());
    addCohort("SplitTestCohort2", player->PlayerCohort2());
    addCohort("SplitTestCohort3", player->PlayerCohort3());
    VorlaAnalytics::LogUserUpdate(payload);
}

void AnalyticsCollector::GetSupportUserProperties(ValueMap& map) const {
    // Unlike UserUpdateEvent, this fills the map even when currency or trucks are missing; their
    // values are then 0.
    const Currency* currency = Game::Currency();
    const TruckLibrary* trucks = Game::TruckLibrary();
    const LedgerSums ledger = SumLedgerPurchases();
    const auto balance = [&](std::string_view name) { return currency ? currency->GetBalance(name) : 0; };
    map["version"] = VorlaCore::GetBundleVersion();
    // In hours, with the fraction: 5400 s become 1.5.
    map["playtime"] = TotalGameTime() / 3600;
    map["cashspent"] = CashSpent();
    map["TotalPurchases"] = NumPurchases();
    map["TotalOffersShown"] = NumOfferViews();
    map["TotalOffersPurchased"] = NumOfferPurchases();
    map["TotalVehicles"] = trucks ? trucks->NumOwnedVehicles() : 0;
    map["TotalLevels"] = NumStagesUnlocked();
    map["TotalW2E"] = NumW2ESeen();
    // Includes prizes that were left behind, as ClaimHighwayPrize counts those too.
    map["TotalH2W"] = NumHtwPrizes();
    map["Facebook"] = VorlaSocial::IsLoggedIn(ESocialProvider::k_eFacebook) ? "YES" : "NO";
    map["CurrentGems"] = balance(Currency::k_premium);
    map["CurrentPrestige"] = balance(Currency::k_prestige);
    map["CurrentWorkshop"] = balance(Currency::k_workshop);
    // The two values for the last 7 days come from the ledger, whereas "cashspent" and
    // "TotalPurchases" are running totals from the statistics.
    map["PurchasesLast7Days"] = ledger.purchases;
    map["SpendLast7Days"] = ledger.spend7;
    map["TotalDaysActive"] = NumDaysActive();
    map["TotalRuns"] = RunsComplete();
    map["VIP"] = Game::Get() ? Game::Get()->GetUserVIPCategory() : 0;
}
