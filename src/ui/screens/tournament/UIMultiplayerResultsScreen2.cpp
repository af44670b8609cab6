/*
 * Tells how a tournament race went, replays it as two trucks driving along bars, and leads on to
 * the tournament screen or into another try. A refresh takes the client's result from the manager
 * and sets the texts; DriveLanes then moves the bars and triggers the animation that shows the
 * score. RacedTournament is null without a race, so the ways in test it, and helpers such as
 * MakeLane rely on that. Keys wait until no finger is down, and those for another try also until
 * SetNotAnimating. Continuing posts the result, compares it with the server's and only then
 * leaves.
 */
#include "ui/screens/tournament/UIMultiplayerResultsScreen2.h"

#include <algorithm>
#include <cmath>

#include "engine/animation/Animator.h"
#include "engine/input/Input.h"
#include "engine/render/Sprite.h"
#include "engine/scene/World.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIImage.h"
#include "game/ghosts/Leaderboard.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/StageInfo.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/recording/RecordingManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/store/VorlaCurrency.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaAnimatedUI.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"
#include "ui/screens/race/UIRaceScreen.h"
#include "ui/screens/tournament/Faces.h"

COMPONENT(UIMultiplayerResultsScreen2)

namespace {

constexpr float k_desiredRaceBarAnimSeconds = 1;
constexpr double k_postRaceBarAnimPauseSeconds = 0.2;

MultiplayerManager* RacedTournament() {  // null while there is no race to tell of
    MultiplayerManager* manager = Game::MultiplayerManager();
    return manager && manager->IsEnabled() && Game::Level() && Level::PlayerTruck() ? manager : nullptr;
}

bool IsAdvertReady() { return Game::AdsManager() && Game::AdsManager()->IsRewardedAdReadyToPlay(); }

// Cut to a whole number, as the distances driven are, so that both compare alike: on a stage of
// 999.6, a run of 999 has finished.
int StageDistance() { return static_cast<int>(Game::Level()->GetLevelDistance()); }

// A finished run is told by its time, any other by its distance and the unit.
void ShowRun(VorlaText& text, VorlaText& unit, float time, int distance) {
    const bool hasFinished = distance >= StageDistance();
    text.SetText(hasFinished ? UIRaceScreen::TimeAsString(time) : std::to_string(distance));
    unit.SetText(hasFinished ? "" : Player::GetDistanceCharacterString());
    SetShown(&unit, !hasFinished);
}

Leaderboard* RanksOfStage() {
    const StageInfo* stage = Game::Level() ? Game::Level()->StageInfo() : nullptr;
    return stage ? stage->Leaderboard() : nullptr;
}

std::string Plus(int number) { return "+" + std::to_string(number); }

}  // namespace

// --- What it shows

void UIMultiplayerResultsScreen2::RefreshContent(const Value& payload) {
    VorlaScreenBase::RefreshContent(payload);
    if (!RacedTournament()) return;
    m_won = RacedTournament()->PlayerWonLevel();
    // Kept for the whole visit: the win streak tabs and the comparison with the server read it
    // later.
    m_clientResult = RacedTournament()->GetResults(false);
    m_statusText->SetText(VorlaCore::Localise(m_won ? "RESULT_YOU_WIN" : "RESULT_YOU_LOSE"));
    ShowRivals();
    ShowScore();
    ShowMultipliers();
    ShowPremium();
    ShowOvertaken();

    SetShown(m_retryButton, !m_won);
    // ShowAdvert only ever turns this key on, so a refresh has to turn it off first.
    SetShown(m_adRetryButton, false);
    ShowAdvert();
    m_retryCostText->SetText(std::to_string(RacedTournament()->m_retryCost));
    // Only a lost race puts a streak at stake, and only if there was one.
    m_winStreakSaving->SetActive(!m_won && RacedTournament()->m_winStreak > 0);
}

void UIMultiplayerResultsScreen2::ShowRivals() {
    const MultiplayerManager& manager = *RacedTournament();
    const Truck& truck = *Level::PlayerTruck();
    m_playerNameText->SetText(VorlaCore::Localise("MP_YOU"));
    m_playerTruckIcon->SetSprite(truck.GetThumbnail(truck.SelectedPrestigeLevel()));
    ShowRun(*m_playerTimeText, *m_playerDistanceUnit, Game::Level()->RaceTime(),
            static_cast<int>(truck.CourseDistance()));
    ShowFace(m_playerAvatar, OwnSocialId());

    const Truck* rival = Game::TruckLibrary()->GetTruck(manager.m_opponentVehicle);
    m_opponentNameText->SetText(manager.OpponentAliasName());
    m_opponentTruckIcon->SetSprite(rival->GetThumbnail(manager.m_opponentPrestigeLevel));
    ShowRun(*m_opponentTimeText, *m_opponentDistanceUnit, manager.m_opponentTime, manager.m_opponentDistance);
    ShowFace(m_opponentAvatar, manager.m_opponentFBId);
    for (const bool isPlayers : {true, false}) {
        const Lane lane = MakeLane(isPlayers);
        lane.truck->Play("Drive");  // it may still lie on its roof
        SetBar(lane, 0);
    }
}

void UIMultiplayerResultsScreen2::ShowScore() {
    const RaceResult& result = m_clientResult;
    // Both bonuses build on score plus coins. With 1000 and 200 that is 1200; modifiers of 2 and 1
    // add 3600, and a streak of 3 adds 2400. The total is taken from the result and not summed up
    // here.
    const int earned = result.score + result.coinBonus;
    ShowIntroScore(true);
    m_playerIntroScoreHeader->SetText(VorlaCore::Localise("UI_SCORE") + " :");
    m_playerIntroScoreText->SetText(std::to_string(result.score));
    m_baseScoreText->SetText(std::to_string(result.score));
    m_coinBonusText->SetText(std::to_string(result.coinBonus));
    m_customisationBonusText->SetText(Plus(earned * (result.vehicleScoreModifier + result.baseModifier)));
    // The first win of a streak earns nothing extra, and without the lower bound a streak of 0
    // would give a negative bonus.
    m_winStreakBonusText->SetText(Plus(earned * std::max(result.winStreak - 1, 0)));
    m_totalText->SetText(std::to_string(result.total));
}

void UIMultiplayerResultsScreen2::ShowIntroScore(bool isShown) {
    SetShown(m_playerIntroScoreHeader, isShown);
    SetShown(m_playerIntroScoreText, isShown);
}

void UIMultiplayerResultsScreen2::ShowMultipliers() {
    const Truck& truck = *Level::PlayerTruck();
    const CustomisationManager& looks = *Game::CustomisationManager();
    m_hubMultiplierText->SetText(Plus(looks.GetHubMultiplier(truck, true, true)));
    m_mascotMultiplierText->SetText(Plus(looks.GetMascotMultiplier(truck, true, true)));
    m_paintJobMultiplierText->SetText(Plus(looks.GetPaintJobMultiplier(truck, true, true)));
    m_setMultiplierText->SetText(Plus(looks.GetSetCompletionMultiplier(truck, true)));
    const int total = looks.GetMultiplierTotalPreview(truck);
    // No multiplier at all reads as dashes, not as x0.
    m_totalMultiplierText->SetText(total == 0 ? "––" : "x" + std::to_string(total));
}

void UIMultiplayerResultsScreen2::ShowPremium() {
    m_premiumText->SetText(std::to_string(Game::Currency()->GetBalance(Currency::k_premium)));
}

void UIMultiplayerResultsScreen2::ShowOvertaken() {
    const Leaderboard* ranks = RanksOfStage();
    // Without a stage or its leaderboard nothing is owed. This only shows the gems;
    // PayForOvertaken issues them.
    const int gems = ranks ? ranks->OwedGems() : 0;
    m_overtaken->SetActive(gems > 0);
    m_overtakenGemsText->SetText(Plus(gems));
}

// Called when the animation has ended and again on the way out, because the player may continue
// before it ends.
void UIMultiplayerResultsScreen2::PayForOvertaken() {
    if (Leaderboard* ranks = RanksOfStage()) ranks->IssueAllRewards();
}

// --- Coming and going

void UIMultiplayerResultsScreen2::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    // Both flags are set back for each visit, and before EnableButtons, which reads the first of
    // them.
    m_isStillAnimating = true;
    m_allowScreenProgression = false;
    EnableButtons(false);
    if (!RacedTournament()) return;
    SubscribeToEvent(VorlaCurrency::Get()->CurrencyBalanceChanged,
                     [this](const std::string&, int32_t, int32_t) { ShowPremium(); });
    if (RecordingManager* recorder = RecordingManager::Active())
        recorder->StopRecording(RecordingManager::StopRecordingAction::None, {});
    if (m_won) PlaySound(SoundClipNames::ResultsFanfare);
    StartRoutine(LookForAdverts());
}

void UIMultiplayerResultsScreen2::OnWillTransitionOut() {
    // Takes the restart handler off the manager, as it points to this screen.
    StopWaiting();
    // Also what ends LookForAdverts, which loops forever.
    StopAllRoutines();
    // A screen that goes without ever having been open neither pays nor touches the recording.
    if (WasEverOpen()) PayForOvertaken();
    if (RecordingManager* recorder = WasEverOpen() ? RecordingManager::Active() : nullptr) {
        recorder->DiscardRecording();
        EventRouter::Global().RouteEvent(UIEventCode::ToggleRecordButton);
    }
    VorlaScreenBase::OnWillTransitionOut();
}

// The thumb still lies where the gas was, and now a key is there.
void UIMultiplayerResultsScreen2::OnFrame() {
    const Input& input = GetWorld().Service<Input>();
    // Opens the way once a visit, in the first frame in which the screen is open and nothing is
    // pressed. CompleteRace and Restart refuse to work before that.
    if (m_allowScreenProgression || !IsOpen() || input.IsAnyPointerDown()) return;
    m_allowScreenProgression = true;
    EnableButtons(true);
}

void UIMultiplayerResultsScreen2::EnableButtons(bool areEnabled) {
    // Remembered because ShowAdvert also runs once a second from its routine and must not enable a
    // key that is locked.
    m_areButtonsEnabled = areEnabled;
    m_continueButton->SetEnable(areEnabled, 1);
    // Another try waits for the animation too, while continuing doesn't.
    m_retryButton->SetEnable(areEnabled && !m_isStillAnimating, 1);
    ShowAdvert();
}

// The first one may take a while to arrive, and so does the next.
Routine UIMultiplayerResultsScreen2::LookForAdverts() {
    while (true) {
        co_await RealSeconds(1);
        ShowAdvert();
    }
}

void UIMultiplayerResultsScreen2::ShowAdvert() {
    const bool isReady = IsAdvertReady();
    const bool isOffered = !m_won && RacedTournament() && RacedTournament()->m_hasWatchToEarnRetry;
    // Once shown, the key stays. If the advert is no longer ready, it is only disabled below.
    if (isOffered && isReady) SetShown(m_adRetryButton, true);
    m_adRetryButton->SetEnable(isReady && m_areButtonsEnabled && !m_isStillAnimating, 1);
}

// --- The race once more

UIMultiplayerResultsScreen2::Lane UIMultiplayerResultsScreen2::MakeLane(bool isPlayers) const {
    const MultiplayerManager& manager = *RacedTournament();
    const float driven =
        isPlayers ? Level::PlayerTruck()->CourseDistance() : static_cast<float>(manager.m_opponentDistance);
    // Floored like the distances on show, so a lane is full just when the run counts as finished:
    // 750.8 on a stage of 1000 gives 0.75. The inner bound avoids dividing by 0, the outer one
    // stops a truck that went beyond the flag.
    const float part = std::min(std::floor(driven) / std::max(static_cast<float>(StageDistance()), 1.0f), 1.0f);
    const TruckController* truck = Game::Level()->PlayerTruckController();
    // The name of the cause serves as the animator's trigger, so the two must match. Only the
    // player's cause is looked up; a rival who fell short always explodes.
    const std::string death = isPlayers && truck ? EnumName(truck->CauseOfDeath()) : "Exploded";
    return {.bar = isPlayers ? m_playerRaceBar : m_opponentRaceBar,
            .baseline = isPlayers ? m_playerBaseline : m_opponentBaseline,
            .truck = isPlayers ? m_playerTruckAnim : m_opponentTruckAnim,
            .target = part,
            .end = part < 1 ? death : ""};
}

void UIMultiplayerResultsScreen2::SetBar(const Lane& lane, float part) {
    constexpr float k_room = 50;  // beyond the flag
    // The bar ends in the middle of the truck. With a baseline of 650 and an icon of 100 the way
    // is 500, so a part of 0.5 makes the bar 50 + 250 = 300 wide, and a part of 0 leaves half an
    // icon.
    const float icon = RectOf(lane.truck->GetObject()).Size().x;
    const float way = RectOf(*lane.baseline).Size().x - icon - k_room;
    RectTransform& bar = RectOf(*lane.bar);
    bar.SetSizeDelta({icon / 2 + part * way, bar.SizeDelta().y});
}

void UIMultiplayerResultsScreen2::RunAnimationSequence() { StartRoutine(DriveLanes()); }

Routine UIMultiplayerResultsScreen2::DriveLanes() {
    co_await FrameEnd();  // only then has the layout sizes
    if (RacedTournament()) {
        std::vector<Lane> lanes;
        for (const bool isPlayers : {true, false}) lanes.push_back(MakeLane(isPlayers));
        PlaySound(SoundClipNames::ResultsWhoosh);
        // Time runs from 0 to 1 and is also the part of the way, so both trucks go equally fast
        // and the one that got less far stops earlier. At 0.5 a truck with a target of 0.3 already
        // stands.
        for (float time = 0; time < 1;) {
            co_await NextFrame();
            time = std::min(time + static_cast<float>(GetWorld().Time().realDelta) / k_desiredRaceBarAnimSeconds, 1.0f);
            for (Lane& lane : lanes) {
                // A lane that has arrived is left alone, so its sound and its trigger come only
                // once.
                if (lane.reached >= lane.target) continue;
                lane.reached = std::min(time, lane.target);
                SetBar(lane, lane.reached);
                // Taking the smaller value makes the part exactly equal to the target on arrival,
                // so comparing the floats is enough.
                if (lane.reached < lane.target) continue;
                PlaySound(SoundClipNames::ResultsLand);
                if (!lane.end.empty()) lane.truck->SetTrigger(lane.end);
            }
        }
        co_await RealSeconds(k_postRaceBarAnimPauseSeconds);
        ShowIntroScore(false);  // a truck may have come to rest there, and the score has its place below
    }
    // Outside the test for a race, so the results appear even when there was nothing to drive.
    if (auto* animation = Find<VorlaAnimatedUI>()) animation->SetTrigger("ShowResults");
}

void UIMultiplayerResultsScreen2::InitWinStreakTabs() {
    // After a win the new streak already counts: with 3, tabs 0 to 2 are on, and ShowNewWinStreak
    // then rewards tab 2. After a loss the tabs show the streak from before the race.
    const int before = m_won ? m_clientResult.winStreak : m_clientResult.previousWinStreak;
    for (size_t i = 0; i < m_winStreakTabs.size(); ++i) {
        m_winStreakTabs[i]->SetTrigger(static_cast<int>(i) < before ? "On" : "Off");
    }
}

void UIMultiplayerResultsScreen2::ShowNewWinStreak() {
    // A streak of 1 belongs to tab 0. One longer than the row of tabs rewards none.
    const auto tab = static_cast<size_t>(std::max(m_clientResult.winStreak - 1, 0));
    if (m_won && tab < m_winStreakTabs.size()) m_winStreakTabs[tab]->SetTrigger("Reward");
}

void UIMultiplayerResultsScreen2::SetNotAnimating() {
    // Has to come before EnableButtons, which keeps the keys for another try locked while this is
    // set. If a finger is still down, all keys stay locked and OnFrame enables them later.
    m_isStillAnimating = false;
    EnableButtons(m_allowScreenProgression);
    PayForOvertaken();
}

void UIMultiplayerResultsScreen2::OnScoreShown() { PlaySound(SoundClipNames::ResultsWhoosh); }
void UIMultiplayerResultsScreen2::OnScoreLanded() { PlaySound(SoundClipNames::ResultsLand); }

// --- On to the hub

void UIMultiplayerResultsScreen2::CompleteRace() {
    if (!RacedTournament() || !m_allowScreenProgression) return;
    // A new attempt starts over from the top, and giving up is treated like a failed post.
    if (!Game::CheckConnection(
            true, 10, [this] { CompleteRace(); }, [this] { OnPosted(false); }))
        return;
    // Locks the keys while the answer is pending, so that a second press can't post the result
    // again.
    EnableButtons(false);
    RacedTournament()->PostResultToServer([self = Ref<UIMultiplayerResultsScreen2>(this)](bool success) {
        if (self && self->IsOpen()) self->OnPosted(success);
    });
}

void UIMultiplayerResultsScreen2::OnPosted(bool success) {
    UILoadingOverlay::Hide();
    if (success) {
        // Must come before LeaveFor, which clears the race from the manager.
        CompareWithServer();
        return LeaveFor(ScreenNames::Pvp);
    }
    // If the season has ended meanwhile, the manager takes the player away and there is nothing
    // left to ask.
    if (RacedTournament()->LeaveIfEnded()) return;
    // Confirming only enables the keys, so the player can press continue again; cancelling leaves
    // without a posted result.
    UIConfirmPopupData data(
        LocalisationKeys::CONNECTION_ERROR_TITLE, LocalisationKeys::CONNECTION_TO_SERVER_FAILED,
        [this] { EnableButtons(true); }, [this] { LeaveFor(ScreenNames::Pvp); });
    data.m_cancelButtonText = LocalisationKeys::PAUSE_QUIT;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

// The service's word counts. A difference means that one of the two counts wrongly.
void UIMultiplayerResultsScreen2::CompareWithServer() const {
    const RaceResult& client = m_clientResult;
    // Read without a check, so this may be called only after a successful post. Differences are
    // logged and change nothing on the screen.
    const RaceResult& server = *RacedTournament()->PostedResult();
    const auto compare = [](const std::string& what, const auto& ours, const auto& theirs) {
        if (ours == theirs) return;
        VorlaLoggingController::LogError("[UIMultiplayerResultsScreen] - Race " + what +
                                         " don't match after calculation. Client = '" + Value(ours).AsText() +
                                         "', Server = '" + Value(theirs).AsText() + "'.");
    };
    compare("player results", client.playerWon, server.playerWon);
    compare("scores", client.score, server.score);
    compare("coin bonuses", client.coinBonus, server.coinBonus);
    compare("win streaks", client.winStreak, server.winStreak);
    compare("vehicle modifiers", client.vehicleScoreModifier, server.vehicleScoreModifier);
    compare("base modifiers", client.baseModifier, server.baseModifier);
    compare("totals", client.total, server.total);
}

void UIMultiplayerResultsScreen2::LeaveFor(ScreenNames screen) {
    UILoadingOverlay::Hide();
    if (Level* level = Game::Level()) level->Reset(false);
    // Taken from Game and not from RacedTournament, which would be null without a level.
    Game::MultiplayerManager()->ClearMultiplayerInfo();
    GoToScreen(screen, nullptr);
}

// --- Another try

void UIMultiplayerResultsScreen2::RestartRace() {
    Restart([] { RacedTournament()->RestartLevel(false); });
}
void UIMultiplayerResultsScreen2::OnWatchToEarnRestart() {
    Restart([] { RacedTournament()->WatchToEarnRetry(); });
}

// The checks and the waiting are the same for both kinds of retry; only the request differs and is
// passed in.
void UIMultiplayerResultsScreen2::Restart(const std::function<void()>& ask) {
    if (!RacedTournament() || !m_allowScreenProgression) return;
    EnableButtons(false);
    MultiplayerManager& manager = *RacedTournament();
    if (manager.LeaveIfEnded()) return;
    // Removes the handler of an earlier try, so that one answer isn't handled twice. It also
    // forbids quitting, which is why that is allowed again only further down.
    StopWaiting();
    // Added before the request goes out, so even an immediate answer is heard. Success needs
    // nothing here; a failure gives the keys back.
    m_onRestart = manager.OnRestartComplete.Add(this, [this](bool success) {  // why not, has been said
        if (!success) EnableButtons(true);
    });
    manager.m_allowUserToQuit = true;
    ask();
}

void UIMultiplayerResultsScreen2::StopWaiting() {
    // Asks Game directly, since the handler must also come off when the level has already gone.
    MultiplayerManager* manager = Game::MultiplayerManager();
    if (!manager) return;
    // The exchange leaves 0 behind, so a second call doesn't remove the same handler again.
    manager->OnRestartComplete.Remove(std::exchange(m_onRestart, 0));
    manager->m_allowUserToQuit = false;
}
