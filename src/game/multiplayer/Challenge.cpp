// The way into a race: the challenge, the rival, his ghost, the stage. And the
// way back into the game alone.

#include <algorithm>

#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "foundation/EventRouter.h"
#include "foundation/ResponseHelper.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/ghosts/ReplayManager.h"
#include "game/multiplayer/IMPNetworkInterface.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/StageLoading.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "platform/backend/ICloudProfileManager.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"

namespace {

// Brings a player from the tournament hub into a race against a rival and back to his own stage.
// The rival's ghost is fetched from the service or taken from those stored for the stage; then the
// service is told that a race starts, and on its consent truck and stage are loaded and the HUD is
// opened. Requests go through Ask, whose three parts send, read the answer into a TournamentRecord
// and report success. Steps that need the service first pass IsConnected, which gets the step
// itself for another try and a way out. Leaving clears the mode's flags before the single player
// stage is loaded.
constexpr double k_ghostPatience = 15;  // s of real time; then one that came with the game races

void GoTo(ScreenNames screen) { EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, screen); }

}  // namespace

void MultiplayerManager::GoToHub() { GoTo(ScreenNames::Pvp); }

// --- The challenge

void MultiplayerManager::Sync(Done onComplete) {
    // Serves both checks below, so a caller who is turned away there hears false through the same
    // callback as after a failed request.
    const Action cancel = [onComplete] { onComplete(false); };
    if (!IsConnected([=, this] { Sync(onComplete); }, cancel) || CheckTournamentHasEnded(cancel)) return;
    m_leaderboard.Clear();
    ShowLoadingOverlay(true);
    Ask([this](ValueMap& response) { return TellKeptRaceAndSync(response); },
        [this](const ResponseHelper& answer) { Take([&](TournamentRecord& next) { next.ReadSync(answer); }); },
        [=, this](bool success) {
            // onComplete is not called here when the tournament has ended: the check was handed
            // cancel, and calling it here as well could answer the caller twice.
            if (!success && CheckTournamentHasEnded(cancel)) return;
            if (!success) SayProblem(LocalisationKeys::PVP_SERVER_UNAVAILABLE);
            // Stays null after a failure or without a player, so an offer is triggered only on a
            // successful sync.
            PlayerOffers* offers = success && Game::Player() ? Game::Player()->PlayerOffers() : nullptr;
            if (offers) offers->TriggerLeagueOffer(static_cast<int>(m_league));
            onComplete(success);
        });
}

// Without an opponent the stored name is returned as it is and no alias is looked up. While the
// weak GetFriendAlias is the one linked, both branches give the same text.
std::string MultiplayerManager::OpponentAliasName() const {
    return HasOpponent() ? Player::GetFriendAlias(m_opponentName) : m_opponentName;
}

// Checks the price and asks the player; the request itself is left to AskForOpponent, and no
// balance is changed here. Both popups share one cancel, so turning down the shop and turning down
// the purchase end alike.
void MultiplayerManager::RefreshOpponent() {
    if (!IsConnected([this] { RefreshOpponent(); }, [this] { ReturnToMainScreen(); })) return;
    const Action cancel = [this] { OnRefreshOpponentCancelled(); };
    // With a cost of 5 and a balance of 3, 2 are missing and the shop is offered; with a balance
    // of 5 it is 0, and the confirmation follows.
    const int missing = m_refreshOpponentCost - Game::Currency()->GetBalance(Currency::k_premium);
    if (missing > 0) {
        NotEnoughPopupData data(
            LocalisationKeys::POPUP_YOU_NEED, LocalisationKeys::None, true, missing,
            [] { VorlaScreenManager::OpenPopup(PopupNames::Store); }, cancel);
        data.m_confirmationButtonText = LocalisationKeys::BUTTON_BUY;
        return VorlaScreenManager::OpenPopup(PopupNames::NotEnoughPopup, data);
    }
    UIConfirmPopupData data(
        LocalisationKeys::POPUP_PVP_PURCHASE_REFRESH_TITLE,
        FormatText(Game::Localise("POPUP_PVP_PURCHASE_REFRESH_BODY"), {m_refreshOpponentCost}),
        [this] { AskForOpponent(); }, cancel);
    data.m_confirmButtonText = LocalisationKeys::BUTTON_REFRESH;
    data.m_isOnPurpose = true;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

void MultiplayerManager::AskForOpponent() {
    // Asked again although RefreshOpponent did so, because the popup may have stood open for long
    // in between.
    if (!IsConnected([this] { AskForOpponent(); }, [this] { ReturnToMainScreen(); })) return;
    ShowLoadingOverlay(true);
    Ask([this](ValueMap& response) { return m_MPNetworkInterface->refreshOpponent(SeasonArguments(), response); },
        [this](const ResponseHelper& answer) {
            // The rival lies in a dictionary of his own within the answer. ParseOpponent also gets
            // m_stageId, so the stage is passed on together with him.
            const ResponseHelper opponent(answer.GetDictionary("opponent"));
            Take([&](TournamentRecord& next) { next.ParseOpponent(opponent, m_stageId); });
        },
        [this](bool success) {
            if (!IsInMultiplayer()) return;  // the season has ended meanwhile, and he has left
            ShowLoadingOverlay(false);
            // LeaveIfEnded is reached only after a failure, and the problem is told only if the
            // season still runs. OnRefreshOpponentComplete follows in either case.
            if (!success && !LeaveIfEnded()) SayProblem(LocalisationKeys::FAIL_TO_REFRESH_OPPONENT);
            OnRefreshOpponentComplete(success);
        });
}

// --- The rival's ghost

void MultiplayerManager::UpdateChallengeReplays(int stageId, Action onUpdated) {
    // Both ways end alike: a ghost is set up, onUpdated runs, then the first attempt is announced.
    // With a Vorla ghost onUpdated runs before this method returns; otherwise it waits for
    // FetchGhost, frames later.
    ShowLoadingOverlay(true);
    if (!IsVorlaGhost()) {
        StartRoutine(FetchGhost(stageId, onUpdated));
        return;
    }
    SetupFromLocalGhost(stageId);
    if (onUpdated) onUpdated();
    StartFirstAttempt();
}

// A coroutine, so stageId and onUpdated are taken by value: its frame keeps them alive over the
// waiting, when the caller's own are long gone.
Routine MultiplayerManager::FetchGhost(int stageId, Action onUpdated) {
    // Empty means no answer yet, false a failed one, true a ghost that came. It is shared with the
    // callback because an answer may arrive after the patience has run out and this routine has
    // finished; it then writes into memory that still exists.
    const auto hasCome = std::make_shared<std::optional<bool>>();
    Game::ReplayManager()->UpdateExternalReplay(m_opponentId, stageId, m_opponentSlotIndex, m_opponentRegion,
                                                ReplayType::Replay, [hasCome](bool success) { *hasCome = success; });
    // Started at 100 s, the wait ends at 115 s at the latest. A failure reported at 102 s ends it
    // at once, since the loop waits for an answer and not for a good one.
    const double end = GetWorld().Time().real + k_ghostPatience;
    while (!hasCome->has_value() && GetWorld().Time().real < end) co_await NextFrame();
    // No answer and a failed one are treated alike: a stored ghost takes the place, so the race
    // can start in both cases.
    if (!hasCome->value_or(false)) SetupFromLocalGhost(stageId);
    if (onUpdated) onUpdated();
    StartFirstAttempt();
}

void MultiplayerManager::StartFirstAttempt() {
    // The cost that UseRetry reports is dropped and isRetry is false, so a first attempt neither
    // raises m_retryCount nor books gems as spent.
    UseRetry(RetryType::FirstAttempt, [this](bool success, int) { OnSetupChallenge(success, false, 0); });
}

// Puts a stored ghost on the stage under the rival's name. The stage is read without a check, so
// stageId must be one the library knows.
void MultiplayerManager::SetupFromLocalGhost(int stageId) {
    const StageInfo* stage = Game::SetLibrary()->FindStageById(stageId);
    ReplayManager& replays = *Game::ReplayManager();
    constexpr int k_hardest = static_cast<int>(ReplayManager::k_numVorlaGhosts) - 1;
    // The size is made an int before 1 is taken off, so a stage without ghosts gives -1 instead of
    // a huge unsigned number. With 3 ghosts listed and 5 known kinds it is min(2, 4) = 2. At -1
    // the default truck stays and the search below is skipped.
    const int chosen = std::min(static_cast<int>(stage->m_ghosts.size()) - 1, k_hardest);
    StageInfo::Ghost ghost;
    ghost.m_truckType = Truck::k_defaultTruckType;
    if (chosen >= 0) ghost = stage->m_ghosts[static_cast<size_t>(chosen)];

    auto rival = std::make_shared<ReplayDescription>();
    rival->m_distanceCovered = ghost.m_distance;
    rival->m_timeTaken = ghost.m_time;
    // Goes down from the chosen ghost until one has data: from 2 over 1 to 0. A recording of
    // another stage version is passed over. The description is copied, so the renaming below
    // leaves the stored one as it was.
    for (int i = chosen; i >= 0 && rival->m_ghostData.empty(); --i) {
        const auto stored = replays.GetTrackReplaysForTrack(stageId).GetReplayDescription(
            stage->m_version, ReplayType::Vorla, i, PlayerType::Opponent);
        if (stored && stored->m_trackVersion == stage->m_version) *rival = *stored;
    }
    // With nothing usable stored, a blank race for the chosen truck is put in, and the distance
    // and time to beat still come from the stage's own list.
    if (rival->m_ghostData.empty()) rival->m_ghostData = RaceRecorder::CreateBlankRace(ghost.m_truckType);
    // These are set after the search, because copying a stored description would overwrite them.
    rival->m_displayName = m_opponentName;
    rival->m_replayType = ReplayType::Replay;
    rival->m_trackVersion = stage->m_version;
    replays.SetTrackReplay(stageId, ghost.m_truckType, rival, PlayerType::Opponent);
}

// --- The start

void MultiplayerManager::UseRetry(RetryType type, std::function<void(bool, int)> onComplete) {
    // The cost is passed on to the callback, not charged here. It is also reported when the client
    // version is refused.
    const int cost = type == RetryType::WatchToEarnRetry ? 0 : m_retryCost;
    if (!Game::ValidClientVersion()) return onComplete(false, cost);
    StartRace(type, [=](bool success) { onComplete(success, cost); });
}

void MultiplayerManager::StartRace(RetryType type, Done onComplete) {
    if (!IsConnected([=, this] { StartRace(type, onComplete); }, [=] { onComplete(false); })) return;
    const Truck* truck = RacingTruck();
    ValueMap arguments = SeasonArguments();
    // Without a racing truck the service gets an empty name and prestige level 0.
    arguments["vehicleName"] = truck ? EnumName(truck->Type()) : "";
    arguments["retryType"] = static_cast<int32_t>(type);
    arguments["prestigeLevel"] = truck ? truck->SelectedPrestigeLevel() : 0;
    ShowLoadingOverlay(true);
    Ask([=, this](ValueMap& response) { return m_MPNetworkInterface->startRace(arguments, response); },
        [this](const ResponseHelper& answer) { Take([&](TournamentRecord& next) { next.ReadRaceStart(answer); }); },
        [=](bool success) {
            // After a failure the overlay stays up, and onComplete has to take it down, as
            // OnSetupChallenge does first thing.
            if (success) ShowLoadingOverlay(false);
            onComplete(success);
        });
}

void MultiplayerManager::OnSetupChallenge(bool success, bool isRetry, int cost) {
    if (!success) {
        ShowLoadingOverlay(false);
        if (LeaveIfEnded()) return;
        // Handed over for both buttons, so the popup ends in OnSetupChallengeFailed whichever is
        // pressed.
        const Action fail = [this] { OnSetupChallengeFailed(); };
        return VorlaScreenManager::OpenPopup(
            PopupNames::ConfirmPopup, ProblemWithQuit(LocalisationKeys::CONNECTION_ERROR_TITLE,
                                                      LocalisationKeys::CONNECTION_TO_SERVER_FAILED, fail, fail));
    }
    if (const Truck* truck = RacingTruck()) Game::Player()->LoadTruck(truck->Name(), false);
    // Counted here and not when the player asks, so a retry that the service refused costs no
    // count. A retry earned by watching arrives with cost 0.
    if (isRetry) {
        ++m_retryCount;
        AnalyticsCollector::Spend spend;
        spend.purchaseType = EnumName(Currency::PurchaseType::PVPLife);
        spend.gems = cost;
        if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->CurrencySpent(spend);
    }
    LoadStageThen(Game::SetLibrary()->FindStageById(m_stageId), false, false, [this](bool isNew) {
        m_isInChallenge = true;
        // A stage that was already loaded still holds the last run and is reset; a new one needs
        // none.
        if (!isNew) Game::Level()->Reset(false);
        // Has to follow the loading, since it reads the recorder of the level, and comes before
        // the success handler and the HUD take over.
        TakeRivalFromTrack();
        OnSetupChallengeSuccess();
        GoTo(ScreenNames::HUDPvP);
    });
}

// Whoever is on the track is the one to beat. It may be another than the service named, whose ghost got lost.
void MultiplayerManager::TakeRivalFromTrack() {
    const RaceRecorder* ghost = Game::Level()->OpponentRaceRecorder();
    // Without recorded data the rival's fields keep the values they had.
    if (!ghost || !ghost->HasData()) return;
    m_opponentVehicle = ghost->TruckModel();
    m_opponentPrestigeLevel = ghost->PrestigeLevel();
    m_opponentDistance = ghost->RaceDistance();
    m_opponentTime = ghost->RaceTime();
}

// --- Out of the mode

void MultiplayerManager::SetLastPlayedSinglePlayerLevel(StageInfo* stage) { m_lastPlayedSinglePlayerLevel = stage; }

void MultiplayerManager::ClearMultiplayerInfo() {
    m_isInMultiplayer = m_isInChallenge = false;
    m_retryCount = 0;
    m_playerLeaderboardIndex = 0;
}

void MultiplayerManager::ReturnToMainScreen(bool clearStatus) {
    ClearMultiplayerInfo();  // first, or the stage would be set up for a tournament again
    Game::ReplayManager()->ClearChallengeReplays(m_stageId, false);
    if (clearStatus) ClearStatus();
    StageInfo* last = m_lastPlayedSinglePlayerLevel.Get();
    // Nothing is loaded if no stage was remembered, no level exists or the remembered stage is the
    // current one. LeaveMode(false) then resets whatever level there is.
    if (!last || !Game::Level() || last == Game::Level()->StageInfo()) return LeaveMode(false);
    LoadStageThen(last, false, false, [this](bool isNew) { LeaveMode(isNew); });
}

void MultiplayerManager::LeaveMode(bool isNewStage) {
    ShowLoadingOverlay(false);
    // May be null, as ReturnToMainScreen also comes here without a level; the rest of the way out
    // still has to happen.
    if (Level* level = Game::Level()) {
        Game::Player()->SetSelectedStage(level->StageInfo());
        if (!isNewStage) level->Reset(false);
    }
    // Forgotten once used, so a later return without a new one stays on the current stage.
    m_lastPlayedSinglePlayerLevel = nullptr;
    if (ICloudProfileManager::Exists()) ICloudProfileManager::Get()->m_paused = false;
    GoTo(ScreenNames::MainScreen);
}
