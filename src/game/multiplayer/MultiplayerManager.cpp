/*
 * Sends requests to the tournament service and answers questions about the season from what they
 * brought back. A request goes through Ask to Exchange, which calls the client, hands a good
 * answer to a reader and then reports the outcome. A new status is written through Take, so one
 * that can't be read leaves the old one in place. Time left and table rows come from that record,
 * the marks for popups already seen from the save.
 */
#include "game/multiplayer/MultiplayerManager.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/Numbers.h"
#include "engine/render/Sprite.h"
#include "foundation/EventRouter.h"
#include "foundation/ResponseHelper.h"
#include "game/multiplayer/RestMPNetworkInterface.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/vehicle/Truck.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(MultiplayerManager)

Truck* RacingTruck() {
    const Player* player = Game::Player();
    if (!player) return nullptr;
    return player->LastValidSelectedTruck() ? player->LastValidSelectedTruck() : player->LoadedTruck();
}

int32_t ToHundredths(float seconds) { return RoundToInt(static_cast<double>(seconds * 100.0f)); }

MultiplayerManager::MultiplayerManager() : m_MPNetworkInterface(std::make_unique<RestMPNetworkInterface>()) {}
// Defined here and not in the header, where IMPNetworkInterface is just a declared name and the
// unique_ptr couldn't delete it.
MultiplayerManager::~MultiplayerManager() = default;

// No request may be under way when this is called, since the former client is destroyed by the
// assignment.
void MultiplayerManager::Open(std::unique_ptr<IMPNetworkInterface> service) {
    m_MPNetworkInterface = std::move(service);
    m_enable = true;
}

MultiplayerManager::SaveData* MultiplayerManager::Saved() const {
    Save* save = SaveManager::Current();
    return save ? &save->m_multiplayerSave : nullptr;
}

void MultiplayerManager::Init() {
    // Puts the next status check 300 s ahead. This also runs when a status is asked for and when
    // one has been read.
    if (SaveData* saved = Saved()) {
        saved->m_updateMultiplayerStatusTimer = UtcNow() + TimeSpan::FromSeconds(k_statusRefreshTimeSeconds);
    }
}

// --- Talking to the service

bool MultiplayerManager::IsConnected(Action retry, Action cancel) {
    constexpr float k_timeout = 10;  // s
    return Game::CheckConnection(true, k_timeout, std::move(retry), std::move(cancel));
}

void MultiplayerManager::SayProblem(LocalisationKeys body) {
    ShowLoadingOverlay(false);  // it would cover the message
    ShowMessage({LocalisationKeys::CONNECTION_ERROR_TITLE, body});
}

// The functions are taken by value and the response is local, so all of them live in the coroutine
// across the wait.
Routine MultiplayerManager::Exchange(Call call, Reader read, Done onComplete) {
    ValueMap response;
    bool success = false;
    try {
        co_await call(response);
        success = !response.Has("errorCode");
        if (success && read) read(ResponseHelper(response));
    } catch (const std::exception& problem) {
        VorlaLoggingController::LogError(std::string("[MultiplayerManager] - The service's answer can't be read: ") +
                                         problem.what());
        // Needed because `success` is already true when it is the reader that throws.
        success = false;
    }
    if (onComplete) onComplete(success);
}

void MultiplayerManager::Take(const std::function<void(TournamentRecord&)>& read) {
    // Copies just the TournamentRecord part of the manager and, below, assigns just that; a throw
    // from `read` comes before the assignment and changes nothing.
    TournamentRecord next = *this;
    read(next);
    static_cast<TournamentRecord&>(*this) = std::move(next);
}

ValueMap MultiplayerManager::SeasonArguments() const { return {{"seasonId", m_status.m_currentSeasonGUID.ToString()}}; }

// --- The season

void MultiplayerManager::SyncStatus(Done onComplete) {
    OnBeginSyncStatus();
    // Moved ahead before the answer is there, so after a failed request, too, CanRefreshStatus
    // says no for 300 s.
    Init();
    Ask([this](ValueMap& response) { return m_MPNetworkInterface->syncStatus(response); },
        [this](const ResponseHelper& answer) { SetStatusFromServer(answer); },
        [this, onComplete](bool success) {
            // Success was already announced by SetStatusFromServer.
            if (!success) OnStatusUpdated(false);
            if (onComplete) onComplete(success);
        });
}

const MultiplayerStatus& MultiplayerManager::SetStatusFromServer(const ResponseHelper& answer) {
    Take([&](TournamentRecord& next) { next.m_status.SetData(answer); });
    Init();
    OnStatusUpdated(true);
    return m_status;
}

const MultiplayerStatus& MultiplayerManager::SetStateFromServer(const ResponseHelper& answer) {
    return SetStatusFromServer(ResponseHelper(answer.GetDictionary("tournamentStatus")));
}

bool MultiplayerManager::CanRefreshStatus() const {
    const SaveData* saved = m_enable ? Saved() : nullptr;
    return saved && saved->m_updateMultiplayerStatusTimer.value_or(DateTime()) <= UtcNow();
}

TimeSpan MultiplayerManager::TimeRemaining() const {
    // Without an end the rest is zero, which HasTimeRemaining counts as none left, so
    // HasTournamentEnded says yes then. Past the end it is negative.
    return m_status.m_currentSeasonEndTime ? *m_status.m_currentSeasonEndTime - Game::ServerTime() : TimeSpan();
}

bool MultiplayerManager::HasTournamentEnded() const {
    return CurrentStatus() == Status::Seeding || CurrentStatus() == Status::Awarding || HasEndOfTournamentRewards() ||
           !HasTimeRemaining();
}

bool MultiplayerManager::CheckTournamentHasEnded(const Action& onEnded) {
    if (!HasTournamentEnded()) return false;
    // A race that ended in time still counts, but not for long.
    Ask([this](ValueMap& response) { return TellKeptRace(response); }, {}, {});
    ShowLoadingOverlay(false);  // it would cover the popup
    for (const PopupNames step :
         {PopupNames::Popup_NoNetwork, PopupNames::NotEnoughPopup, PopupNames::PopupFreeStamina})
        EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, step);  // there is nothing to go on with
    ShowMessage({LocalisationKeys::PVP_POPUP_TOURNAMENT_ENDED_TITLE, LocalisationKeys::PVP_POPUP_TOURNAMENT_ENDED_BODY,
                 onEnded, onEnded});
    // `onEnded` runs later, from the message, so a caller that gets true should go no further with
    // its step.
    return true;
}

bool MultiplayerManager::LeaveIfEnded() {
    return CheckTournamentHasEnded([this] { ReturnToMainScreen(true); });
}

int MultiplayerManager::NumLeaderboardEntries() const {
    return std::min(m_leaderboard.NumEntries(), k_maxLeaderboardEntries);
}

std::optional<MultiplayerLeaderboard::Entry> MultiplayerManager::GetLeaderboardEntry(int index) const {
    const int count = NumLeaderboardEntries();
    if (count == 0) return std::nullopt;
    // Zero rows had to be turned away first, as clamp needs an upper bound no lower than the
    // other. Of 15 rows, index -3 gives the first and 40 the last.
    return m_leaderboard.GetEntry(std::clamp(index, 0, count - 1));
}

std::shared_ptr<Sprite> MultiplayerManager::GetMedalSprite(Medals medal) {
    return medal < Medals::Gold || medal > Medals::Bronze ? nullptr : Sprite::Find("Medal" + EnumName(medal));
}
std::shared_ptr<Sprite> MultiplayerManager::GetLeagueSprite(League league) {
    return league < League::Wood || league > League::Diamond ? nullptr : Sprite::Find("League" + EnumName(league));
}

// --- What the player knows

bool MultiplayerManager::IsUnlocked() const {
    if (Game::Player() && Game::Player()->HasProfileFlag(Player::ProfileFlags::TournamentsUnlocked)) return true;
    return std::ranges::all_of(Game::SetLibrary()->Stages(), [this](const Ref<StageInfo>& stage) {
        // Stage 1 is not asked for. With an index of 4, stages 2, 3 and 4 must be unlocked and
        // completed; below 2 no stage is wanted and the mode is open.
        const bool isWanted = stage->m_id >= 2 && stage->m_id <= m_status.m_unlockedMultiplayerLevelIndex;
        return !isWanted || (stage->IsUnlocked() && stage->IsCompleted());
    });
}

bool MultiplayerManager::ShowPVPUnlocked() const {
    const SaveData* saved = m_enable ? Saved() : nullptr;
    return saved && m_allowUnlockedPopup && !saved->m_unlockedPopupShown && IsUnlocked();
}
void MultiplayerManager::SetShowPVPUnlocked(bool isShown) {
    if (!Saved() || !IsUnlocked()) return;
    // `isShown` means that the popup is still to be shown, hence the opposite goes into the save.
    // False leaves m_allowUnlockedPopup as it was.
    Saved()->m_unlockedPopupShown = !isShown;
    if (isShown) m_allowUnlockedPopup = true;
}

bool MultiplayerManager::ShowTutorial() const {
    const SaveData* saved = m_enable ? Saved() : nullptr;
    return saved && m_allowTutorial && !saved->m_tutorialShown && IsAvailable() && IsUnlocked();
}
void MultiplayerManager::SetShowTutorial(bool isShown) {
    if (!Saved() || !IsAvailable() || !IsUnlocked()) return;
    // Unlike m_allowUnlockedPopup above, this permission follows the argument both ways.
    m_allowTutorial = isShown;
    Saved()->m_tutorialShown = !isShown;
}
