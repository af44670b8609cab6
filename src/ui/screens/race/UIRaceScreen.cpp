/*
 * Runs the driver's view of a race: it turns pedals into truck input, shows fuel, time, distance,
 * turbo and ghost, and opens hints, tutorials and the pause. Pedal presses only set flags; OnFrame
 * hands these to the truck once a frame, and the first press starts the race. A recording can take
 * the place of the pedals by filling the same flags before they are handed on. Which of them
 * drives is held outside the screen in g_input, so it can be chosen before the screen opens;
 * closing an opened screen sets it back to the player.
 */
#include "ui/screens/race/UIRaceScreen.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "engine/animation/Animator.h"
#include "engine/base/Random.h"
#include "engine/physics/Body.h"
#include "engine/render/Texture.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/UIImage.h"
#include "foundation/PerRun.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "platform/ads/VorlaAds.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaAnimatedUI.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/race/UIGhostLabel.h"

COMPONENT(UIRaceScreen)

namespace {

// Player: the pedals drive. Recorded: they drive and each change is noted as well. Played: the
// pedals are ignored and the recording drives.
enum class InputMode { Player, Recorded, Played };
// Shared by the static switches and the screen, since RecordInput and PlaybackInput may set it
// before a race screen is open.
constexpr PerRun<InputMode, UIRaceScreen> g_input{};

void GoToRace() {
    const MultiplayerManager* tournaments = Game::MultiplayerManager();
    const bool isInChallenge = tournaments && tournaments->IsInChallenge();
    Route(VorlaUIEventCode::GoToScreen, isInChallenge ? ScreenNames::HUDPvP : ScreenNames::RaceScreen);
}

// Without a save, as in a preview, nobody needs to learn anything.
OnBoardingStep Onboarding() {
    const Save* save = SaveManager::Current();
    return save ? save->m_onboardingStep : OnBoardingStep::Complete;
}
// Needs a save. Its callers have just seen a step other than Complete, and without a save
// Onboarding gives nothing but Complete.
void SetOnboarding(OnBoardingStep step) { SaveManager::Current()->m_onboardingStep = step; }

// What the pedals do in the air: in the first race, again after a crash, and where a leap first asks for it.
// Before the second and third race a window tells of one pedal, which is enough at once.
bool WantsPedalHint(OnBoardingStep step) {
    // Relies on the order of the steps: the comparison takes in everything up to Upgrade. Later on
    // a stage can still ask for the hint, but only until its first run.
    if (step <= OnBoardingStep::Upgrade || step == OnBoardingStep::Pedals3) return true;
    const StageInfo* stage = Game::Level() ? Game::Level()->StageInfo() : nullptr;
    return stage && stage->m_wantsPedalHint && stage->Runs() == 0;
}

AmbientClipNames AmbienceOf(EnvironmentType environment) {
    switch (environment) {
        case EnvironmentType::Tropical:
        case EnvironmentType::TropicalNight:
        case EnvironmentType::TropicalSunset: return AmbientClipNames::AtmosphereBeach;
        case EnvironmentType::Canyon:
        case EnvironmentType::CanyonNight: return AmbientClipNames::AtmosphereCity;
        case EnvironmentType::Snow:
        case EnvironmentType::SnowNight:
        case EnvironmentType::SnowSunset: return AmbientClipNames::AtmosphereMountain;
    }
    return AmbientClipNames::None;
}

// What only menus showed leaves its memory to the race.
Routine PackMenus() {
    Texture::PackUnseen();
    co_await Seconds(1);
    Texture::PackUnseen();
}

}  // namespace

// 83.25 gives "1:23.25" and 5.5 gives "0:05.50": the seconds are padded to five characters, point
// included.
std::string UIRaceScreen::TimeAsString(float seconds) {
    char text[32];  // wanted anew in each frame, so it shouldn't ask for memory
    std::snprintf(text, sizeof text, "%d:%05.2f", static_cast<int32_t>(seconds) / 60, std::fmod(seconds, 60.0f));
    return text;
}

// --- Opening and closing

void UIRaceScreen::Open() {
    VorlaScreenBase::Open();
    StartRoutine(TakeHeldPedals());
    StartRoutine(PackMenus());
    const OnBoardingStep step = Onboarding();
    if (WantsPedalHint(step)) {
        StartRoutine(WaitForRelease());
        OpenOverlay(Player::IsInCombinedPedalTutorialCohort() ? OverlayNames::HUD_FTUE_Overlay_ABTest
                                                              : OverlayNames::HudFtueOverlay,
                    false);
        // In the intro the hint stands alone, without HUD_Overlay.
        if (step == OnBoardingStep::Intro) return;
    }
    OpenOverlay(OverlayNames::HUD_Overlay, false);
    if (step == OnBoardingStep::Upgrade) AnalyticsCollector::Get()->Report("Flow.Home");
}

void UIRaceScreen::RefreshContent(const Value& payload) {
    const Player* player = Game::Player();
    // Level1 loads the first stage and moves the step on at once, so it isn't loaded again at the
    // next opening. The step it leaves decides what OnWillTransitionIn does: Pedals1 brings the
    // gas popup, Upgrade brings none.
    if (Onboarding() == OnBoardingStep::Level1 && Game::Exists()) {
        Game::Get()->LoadStage(Game::SetLibrary()->Stages().front().Get(), true, false);
        SetOnboarding(Player::IsInCombinedPedalTutorialCohort() ? OnBoardingStep::Upgrade : OnBoardingStep::Pedals1);
    }
    const bool isIntro = Onboarding() == OnBoardingStep::Intro;
    SetShown(m_ghostLabel, isIntro);
    SetShown(m_testDriveLabel, isIntro);

    const Truck* truck = player ? player->LoadedTruck() : nullptr;
    m_numBoostsAllowed = truck ? truck->SelectedPrestigeLevel() : 0;
    m_isBoosting = false;
    if (m_turboAnimator) {
        // A trigger left over from the last run could otherwise still fire after the reset.
        for (const char* trigger : {"Pressed", "TimerEnded", "BoostUsed"}) m_turboAnimator->ResetTrigger(trigger);
        m_turboAnimator->SetTrigger("Reset");
    }
    ShowBoost(truck ? truck->TruckController() : nullptr);
    m_hasRunOutOfFuel = false;
    // Zero stands for a race that hasn't started, which SecondsSinceStart and the saving of
    // recordings rely on.
    m_raceStartTime = 0;
    LoadRecording();
    VorlaScreenBase::RefreshContent(payload);
}

void UIRaceScreen::OnWillTransitionIn() {
    if (Level* level = Game::Level()) {
        // A run that was begun or ended in a wreck is cleared away here, with a full tank, so the
        // screen opens on a fresh start.
        if (level->HasRaceStarted() || level->PlayerIsDead()) {
            level->PlayerTruckController()->RefillFuel();
            level->Reset(false);
        } else if (!Player::IsOnboardingCompleteExceptReminder()) {
            level->SetupRace();
        }
    }
    // One popup for each opening: the step moves from Pedals1 to Pedals2 now and to Pedals3Pending
    // next time. The else matters, since Onboarding reads the step anew and would find Pedals2
    // right after it was set.
    if (Onboarding() == OnBoardingStep::Pedals1) {
        VorlaScreenManager::OpenPopup(PopupNames::TutorialGasPopup);
        SetOnboarding(OnBoardingStep::Pedals2);
        AnalyticsCollector::Get()->Report("Flow.GasTip");
    } else if (Onboarding() == OnBoardingStep::Pedals2) {
        VorlaScreenManager::OpenPopup(PopupNames::TutorialBrakePopup);
        SetOnboarding(OnBoardingStep::Pedals3Pending);
        AnalyticsCollector::Get()->Report("Flow.BrakeTip");
    }
    ShowGhost();
    VorlaScreenBase::OnWillTransitionIn();
}

void UIRaceScreen::ShowGhost() {
    if (!m_ghostLabel) return;
    // In a tournament a ghost that came with the game stands for a rival who isn't there.
    const MultiplayerManager* tournaments = Game::MultiplayerManager();
    const bool isStandIn = tournaments && tournaments->IsInChallenge() && tournaments->IsVorlaGhost();
    const bool hasGhost = Game::Level() && Game::Level()->OpponentTruck() && !isStandIn;
    SetShown(m_ghostLabel, hasGhost);
    if (hasGhost) m_ghostLabel->SetupData();
}

void UIRaceScreen::OnHasTransitionedIn() {
    VorlaScreenBase::OnHasTransitionedIn();
    SubscribeToEvent(GameEventCode::Checkpoint_Reached, [this] { m_checkpointUIAnimator->SetTrigger("Checkpoint"); });
    SubscribeToEvent("BoostUsed", [this] { OnBoostUsed(); });
    SubscribeToEvent(GameEventCode::Level_Reset, [this] { ShowGhost(); });  // another one, perhaps
    Level* level = Game::Level();
    if (!level) return;
    level->SetIsInRace(true);
    if (level->StageInfo()) Route(VorlaAudioEventCode::PlayAmbient, AmbienceOf(level->StageInfo()->m_environmentType));
}

void UIRaceScreen::OnWillTransitionOut() {
    // Has to come before the mode is set back below. If the race never started, nothing is saved,
    // and an earlier recording of that name stays as it is.
    if (*g_input == InputMode::Recorded && m_raceStartTime > 0) m_recording.Save(InputRecording::CurrentName());
    // A screen made ahead of time passes through here too, and mustn't wipe out a mode that was
    // chosen for the race to come.
    if (WasEverOpen()) g_input = InputMode::Player;
    m_gasButton = m_brakeButton = false;
    VorlaScreenBase::OnWillTransitionOut();
    if (!WasEverOpen()) return;  // made ahead of time: nothing to leave
    VorlaAds::HideBanner();      // it would lie over the keys of menus
    if (Level* level = Game::Level()) level->SetIsInRace(false);
    Route(VorlaUIEventCode::CloseOverlay, OverlayNames::OutOfFuel);
    Route(VorlaAudioEventCode::StopAmbient);
}

// --- Driving

void UIRaceScreen::OnFrame() {
    Level* level = Game::Level();
    TruckController* truck = level ? level->PlayerTruckController() : nullptr;
    if (!truck) return;
    ShowBoost(truck);
    // Before PassInputOn, so that the recorded pedals reach the truck in the same frame.
    if (*g_input == InputMode::Played) PlayRecording(*truck);
    PassInputOn(*level, *truck);
    ShowPedals(!truck->IsDead());
    ShowFuel(*truck);
    UpdateText(*level);
}

bool UIRaceScreen::RapidActionStart(RapidActionType action, const std::string& custom, Object* source) {
    // During playback the player's own pedals and turbo change nothing, or the run would differ
    // from the recorded one.
    if (*g_input != InputMode::Played) {
        if (action == RapidActionType::Turbo) {
            // Turbo acts at once and is noted here; gas and brake are noted in NoteInput, when
            // they reach the truck.
            if (*g_input == InputMode::Recorded) m_recording.Note(action, true, SecondsSinceStart());
            UseTurbo();
        }
        Hold(action, true);
    }
    return VorlaScreenBase::RapidActionStart(action, custom, source);
}

void UIRaceScreen::RapidActionEnd(RapidActionType action, const std::string& custom, Object* source) {
    if (*g_input != InputMode::Played) Hold(action, false);
    VorlaScreenBase::RapidActionEnd(action, custom, source);
}

void UIRaceScreen::Hold(RapidActionType action, bool isHeld) {
    if (action == RapidActionType::Gas) m_gasButton = isHeld;
    if (action == RapidActionType::Brake) m_brakeButton = isHeld;
}

// Whoever comes from the menu has his thumb on a pedal, and it lies in the same place.
Routine UIRaceScreen::TakeHeldPedals() {
    co_await NextFrame();
    for (const Ref<VorlaRapidActionButton>& pedal : {m_gas, m_brake}) {
        if (pedal && EventSystem::Current()) EventSystem::Current()->TakeOver(pedal->GetObject());
    }
}

// Or it would drive past the hint. Who goes on holding wants to drive, and has read it by then.
Routine UIRaceScreen::WaitForRelease() {
    constexpr double k_reading = 1.5;  // seconds
    // While this is set, PassInputOn sends nothing to the truck and so can't start the race
    // either. Playback is exempt.
    m_waitsForRelease = true;
    for (int i = 0; i < 2; ++i) co_await NextFrame();  // by then held pedals are noticed
    const double read = GetWorld().Time().real + k_reading;
    co_await Until([this, read] { return (!m_gasButton && !m_brakeButton) || GetWorld().Time().real > read; });
    m_waitsForRelease = false;
}

// Every frame, so that letting go reaches the truck too.
void UIRaceScreen::PassInputOn(Level& level, TruckController& truck) {
    if (!IsOpen() || GetWorld().Time().real <= static_cast<double>(m_raceCanStart)) return;
    if (m_waitsForRelease && *g_input != InputMode::Played) return;
    // Before the start the time is 0, so the press that starts the race is noted at 0 and comes
    // back right at the start in playback.
    if (*g_input == InputMode::Recorded) NoteInput();
    truck.SetRightInput(m_gasButton);
    truck.SetLeftInput(m_brakeButton);
    // That both pedals are up has been passed on by now. Turbo alone is enough to start the race
    // or to go on after a crash.
    if (!m_gasButton && !m_brakeButton && !m_isBoosting) return;
    if (!level.HasRaceStarted())
        StartRace();
    else if (level.IsWaitingForRespawnStart())
        level.RespawnStart();
}

// Nothing hides the wreck and its driver. The pedals still hear when they are let go.
void UIRaceScreen::ShowPedals(bool areShown) {
    for (const Ref<VorlaRapidActionButton>& pedal : {m_gas, m_brake}) {
        if (auto* group = pedal ? pedal->CanvasGroup() : nullptr) group->SetAlpha(areShown ? 1 : 0);
    }
}

void UIRaceScreen::StartRace() {
    // Open shows one or the other by the player's cohort; closing both saves asking again.
    Route(VorlaUIEventCode::CloseOverlay, OverlayNames::HudFtueOverlay);
    Route(VorlaUIEventCode::CloseOverlay, OverlayNames::HUD_FTUE_Overlay_ABTest);
    m_hasRunOutOfFuel = false;
    TruckController* truck = Game::Level()->PlayerTruckController();
    if (truck && *g_input != InputMode::Player) {  // only what starts alike ends alike, and Zest swings while he waits
        // Recording and playback both pass through here, so both draw the same random numbers from
        // the start on.
        TheRandom().Seed(1);
        truck->ResetPosition(false, truck->RigidBodyNear()->Position(), 0, {0, 0}, 0);
        // The pedals are set again after the reset, so that the run begins with those held in this
        // frame.
        truck->SetRightInput(m_gasButton);
        truck->SetLeftInput(m_brakeButton);
    }
    Game::Level()->StartRace();
    // Game time, so that a pause doesn't move the recorded inputs.
    m_raceStartTime = GetWorld().Time().game;
}

void UIRaceScreen::ShowFuel(const TruckController& truck) {
    const float level = truck.FuelLevel();
    if (m_fuelBar) {
        m_fuelBar->SetFillAmount(level);
        // With red (1, 0, 0) for empty and green (0, 1, 0) for full, half a tank gives 2 * 0.5 in
        // both channels: (1, 1, 0).
        const float full = std::clamp(level, 0.0f, 1.0f);
        // Twice as bright as authored, and cut where it is drawn: half a tank is yellow, not olive.
        const auto mix = [full](float from, float to) { return 2 * (from + (to - from) * full); };
        const Colour &empty = m_fuelEmptyColour, &top = m_fuelFullColour;
        m_fuelBar->SetColour({mix(empty.r, top.r), mix(empty.g, top.g), mix(empty.b, top.b), mix(empty.a, top.a)});
    }
    const bool isStranded = level <= 0 && !Game::Level()->PlayerHasFinished();
    // m_hasRunOutOfFuel makes this happen once each time the tank runs dry, not in each frame. It
    // also bars the pause and lets the back button end the run.
    if (isStranded && !m_hasRunOutOfFuel) {
        m_hasRunOutOfFuel = true;
        Route(VorlaUIEventCode::OpenOverlay, OverlayNames::OutOfFuel);
        PlaySound(SoundClipNames::OutOfFuel);
    } else if (!isStranded && m_hasRunOutOfFuel) {  // rolled to a can, or over the line
        m_hasRunOutOfFuel = false;
        Route(VorlaUIEventCode::CloseOverlay, OverlayNames::OutOfFuel);
    }
}

void UIRaceScreen::UpdateText(const Level& level) {
    if (!level.StageInfo()) return;
    // Cut, not rounded: 99.9 shows as 99.
    const int32_t distance = static_cast<int32_t>(Game::Player()->LoadedTruck()->CourseDistance());
    m_distanceText->SetText(std::to_string(distance) + Player::GetDistanceCharacterString());
    m_timeText->SetText(TimeAsString(level.RaceTime()));
    if (!m_pbScoreText) return;
    m_pbScoreText->SetText(level.StageInfo()->PbAsString());
    SetShown(m_pbScoreText, level.StageInfo()->BestDistance() > 0);  // not before the first run
}

// --- Turbo: one boost a run for each prestige level

void UIRaceScreen::UseTurbo() {
    Level* level = Game::Level();
    TruckController* truck = level ? level->PlayerTruckController() : nullptr;
    // m_isBoosting is set here and cleared in OnBoostUsed, so a second press in between is refused
    // even if the truck reports no boost.
    if (!truck || m_isBoosting || m_numBoostsAllowed <= 0 || truck->IsBoosting()) return;
    truck->Boost();
    level->SetNumBoostsUsed(level->NumBoostsUsed() + 1);
    m_isBoosting = true;
    m_turboAnimator->SetTrigger("Pressed");
    ShowBoost(truck);
}

void UIRaceScreen::OnBoostUsed() {
    m_isBoosting = false;
    // The count falls here rather than at the press: with two boosts the text reads x2 until the
    // event comes, then x1.
    --m_numBoostsAllowed;
    const Level* level = Game::Level();
    ShowBoost(level ? level->PlayerTruckController() : nullptr);
    m_turboAnimator->SetTrigger("BoostUsed");
}

void UIRaceScreen::ShowBoost(const TruckController* truck) {
    if (!m_turbo) return;
    const Player* player = Game::Player();
    // A truck without prestige has no boosts, so the button isn't there at all.
    const bool isShown = truck && player && player->IsTurboEnabled() && player->LoadedTruck() &&
                         player->LoadedTruck()->SelectedPrestigeLevel() > 0;
    SetShown(m_turbo, isShown);
    if (!isShown) return;

    const bool isTruckBoosting = truck->IsBoosting();
    const bool isUsable = m_numBoostsAllowed > 0 && !isTruckBoosting && !m_isBoosting;
    if (isUsable) m_turbo->SetEnabled(true);
    m_turbo->SetEnable(isUsable, 1);
    m_turboCountText->SetText("x" + std::to_string(m_numBoostsAllowed));
    if (m_turboAnimator) {
        m_turboAnimator->SetInt("NumBoosts", m_numBoostsAllowed);
        // 1 for the last boost or none left, 0 for two and more.
        m_turboAnimator->SetFloat("Blend", m_numBoostsAllowed < 2 ? 1 : 0);
        m_turboAnimator->SetBool("Boosting", isTruckBoosting);
    }
    if (isTruckBoosting && m_turboBar) m_turboBar->SetFillAmount(truck->BoostLevel());
}

// --- Runs that are recorded and driven again

UIRaceScreen* UIRaceScreen::Current() {
    // Null unless a race screen is the current one and already open; RecordInput and PlaybackInput
    // then lead to the race instead.
    VorlaScreenBase* screen = Game::ScreenManager() ? Game::ScreenManager()->CurrentScreen() : nullptr;
    return screen && screen->IsOpen() ? dynamic_cast<UIRaceScreen*>(screen) : nullptr;
}

float UIRaceScreen::SecondsSinceStart() const {
    return m_raceStartTime > 0 ? static_cast<float>(GetWorld().Time().game - m_raceStartTime) : 0;
}

bool UIRaceScreen::IsRecordingInput() { return g_input == InputMode::Recorded; }
bool UIRaceScreen::IsPlayingInput() { return g_input == InputMode::Played; }

bool UIRaceScreen::RecordInput(bool isOn) {
    // A recording has to hold the whole run from its start. Switching off is allowed at any time.
    if (isOn && Game::Level() && Game::Level()->HasRaceStarted()) {
        LogError("Can't record input because the race has already started!");
        return false;
    }
    // Set first, because LoadRecording reads it, either right now or from RefreshContent when
    // GoToRace brings the screen.
    g_input = isOn ? InputMode::Recorded : InputMode::Player;
    if (UIRaceScreen* screen = Current())
        screen->LoadRecording();
    else
        GoToRace();
    return true;
}

bool UIRaceScreen::PlaybackInput(bool isOn) {
    const std::string name = InputRecording::CurrentName();
    if (!InputRecording::Exists(name)) {
        LogError("Playback does not exist for: " + name);
        return false;
    }
    // Likewise, a recording can only be followed from the start.
    if (isOn && Game::Level()->HasRaceStarted()) {
        LogError("Can't start playback because the race has already started!");
        return false;
    }
    g_input = isOn ? InputMode::Played : InputMode::Player;
    if (UIRaceScreen* screen = Current())
        screen->LoadRecording();
    else
        GoToRace();
    return true;
}

void UIRaceScreen::LoadRecording() {
    // A new recording begins empty; only playback loads one.
    m_recording.Clear();
    m_notedGas = m_notedBrake = false;
    const bool isPlaying = *g_input == InputMode::Played;
    if (isPlaying) m_recording.Load(InputRecording::CurrentName());
    // A thumb that stays on its pedal while the race starts again drives on.
    m_gasButton = !isPlaying && m_gas && m_gas->IsPressed();
    m_brakeButton = !isPlaying && m_brake && m_brake->IsPressed();
    for (const Ref<VorlaRapidActionButton>& pedal : {m_gas, m_brake}) {
        SetShown(pedal, !isPlaying);
    }
    SetShown(m_playbackText, isPlaying);
}

// Noted as it reaches the truck, so that it does so again in the same frame.
void UIRaceScreen::NoteInput() {
    // Only changes are noted: gas held from 0 to 3.2 s makes two notes, one at each end.
    const float time = SecondsSinceStart();
    if (m_gasButton != m_notedGas) m_recording.Note(RapidActionType::Gas, m_gasButton, time);
    if (m_brakeButton != m_notedBrake) m_recording.Note(RapidActionType::Brake, m_brakeButton, time);
    m_notedGas = m_gasButton;
    m_notedBrake = m_brakeButton;
}

void UIRaceScreen::PlayRecording(const TruckController& truck) {
    // No pedal is pressed to start the race, so the playback does it.
    if (!Game::Level()->HasRaceStarted()) StartRace();
    if (truck.IsDead()) return;
    // Sets the two flags that the pedals would set; PassInputOn hands them to the truck
    // afterwards.
    m_recording.Advance(SecondsSinceStart(), m_gasButton, m_brakeButton);
    if (m_recording.WantsBoost(SecondsSinceStart())) UseTurbo();
}

// --- Pausing

bool UIRaceScreen::CanPause() const {
    const Level* level = Game::Level();
    const VorlaScreenManager* screens = Game::ScreenManager();
    // Before the start the back button leads away, and with an empty tank it ends the run, so
    // neither is a case for the pause.
    if (!level || !screens || !IsOpen() || m_hasRunOutOfFuel || !level->HasRaceStarted()) return false;
    const TruckController* truck = level->PlayerTruckController();
    const bool isOver = level->PlayerIsDead() || level->PlayerHasFinished() ||
                        (truck && truck->HasFinished());  // and has rolled back over the line
    return !isOver && !screens->IsPopupOpen(PopupNames::PausePopup);
}

void UIRaceScreen::OnBackButton() {
    VorlaScreenBase::OnBackButton();
    if (CanPause()) {
        VorlaScreenManager::OpenPopup(PopupNames::PausePopup);
    } else if (m_hasRunOutOfFuel) {  // gives up the run
        Route(VorlaUIEventCode::CloseOverlay, OverlayNames::OutOfFuel);
        if (Game::Level()) Game::Level()->PlayerTruckController()->TriggerOutOfFuelDeath();
    } else if (IsOpen() && Game::Level() && !Game::Level()->HasRaceStarted()) {  // nothing to pause yet: it leads away
        const bool isAtHome = Player::IsOnboardingCompleteExceptReminder();
        // A tournament goes before the player's progress; otherwise the main screen opens after
        // the onboarding and the level choice during it.
        GoToScreen(Game::MultiplayerManager()->IsInMultiplayer() ? ScreenNames::Pvp
                   : isAtHome                                    ? ScreenNames::MainScreen
                                                                 : ScreenNames::LevelSelect,
                   nullptr);
    }
}

void UIRaceScreen::OnFocus(bool hasFocus) {
    // CanPause also keeps this from opening a second popup over the first. Getting the focus back
    // doesn't resume: the player does that himself.
    if (!hasFocus && CanPause()) VorlaScreenManager::OpenPopup(PopupNames::PausePopup);
}
