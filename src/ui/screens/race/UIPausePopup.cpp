/*
 * Stops the race while the pause menu is open and carries out what the player picks there. Opening
 * and closing set a fade, which OnFrame turns into the world's time scale; the ends of the
 * transitions then set exactly 0 or 1. Resume, restart and quit all pass through ResumeGame, which
 * tells the opener, announces the end of the pause and closes the popup. The buttons are switched
 * off before such a choice is carried out, so a second press can't start another. In a tournament
 * restart is barred, a film may earn a retry instead, and quitting asks first.
 */
#include "ui/screens/race/UIPausePopup.h"

#include <algorithm>

#include "engine/audio/Audio.h"
#include "engine/scene/World.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/recording/RecordingManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(UIPausePopup)

namespace {

MultiplayerManager* Challenge() {  // null in a race of the game alone
    MultiplayerManager* tournaments = Game::MultiplayerManager();
    return tournaments && tournaments->IsInChallenge() ? tournaments : nullptr;
}

}  // namespace

void UIPausePopup::RefreshContent(const Value& payload) {
    if (const GameSettings* settings = Game::Settings()) {
        m_ignoreToggles = true;  // showing the settings must not write them back
        m_musicToggle->SetIsOn(settings->MusicVolume() > 0);
        m_sfxToggle->SetIsOn(settings->SfxVolume() > 0);
        m_ignoreToggles = false;
    }
    VorlaPopupBase::RefreshContent(payload);
    EnableButtons(true);
}

// --- The race's time follows the popup's opening and closing

void UIPausePopup::StartFade(Fade fade) {
    if (!WasEverOpen()) return;  // made ahead of time: the race goes on
    m_fade = fade;
    // Real time, because the fade itself slows game time down to nothing.
    m_fadeStart = GetWorld().Time().real;
    // Sounds don't stop with the race's time: the engine would howl on.
    const AudioSnapshot mood = fade == Fade::In ? AudioSnapshot::Menu : AudioSnapshot::InGame;
    GetWorld().Service<Audio>().Mixer().TransitionTo(mood, m_fadeDuration);
}

void UIPausePopup::OnFrame() {
    if (m_fade == Fade::None) return;
    // A tenth of a second into a fade of 0.25 s, part is 0.4: the race runs at 0.6 when opening
    // and at 0.4 when closing. The clamp holds the end value if the transition takes longer than
    // the fade.
    const double part =
        std::clamp((GetWorld().Time().real - m_fadeStart) / static_cast<double>(m_fadeDuration), 0.0, 1.0);
    GetWorld().SetTimeScale(m_fade == Fade::In ? 1 - part : part);
}

void UIPausePopup::OnWillTransitionIn() {
    StartFade(Fade::In);
    VorlaPopupBase::OnWillTransitionIn();
    // Whatever leads away from the race ends its pause, such as the season's end after a film.
    SubscribeToEvent(VorlaUIEventCode::GoToScreen, [this] { Close(); });
    if (!Challenge()) return;
    // The answer to OnWatchToEarnRetry, which left the buttons off: a failure gives them back for
    // another choice.
    SubscribeToEvent(Challenge()->OnRestartComplete, [this](bool success) {  // why not, has been said
        success ? ResumeGame() : EnableButtons(true);
    });
}

void UIPausePopup::OnHasTransitionedIn() {
    // With the fade over, OnFrame leaves the scale alone. Otherwise it could lift it above 0 again
    // if the fade is longer than the transition.
    m_fade = Fade::None;
    GetWorld().SetTimeScale(0);
    VorlaPopupBase::OnHasTransitionedIn();
}

void UIPausePopup::OnWillTransitionOut() {
    StartFade(Fade::Out);
    VorlaPopupBase::OnWillTransitionOut();
}

void UIPausePopup::OnHasTransitionedOut() {
    // A screen that stops the game may have opened meanwhile, after "Quit".
    const VorlaScreenBase* screen = Game::ScreenManager() ? Game::ScreenManager()->CurrentScreen() : nullptr;
    const bool isStopped = screen && screen->DisableGameRendering();
    // StartFade sets Out only for a popup that was open, so one made ahead of time doesn't touch
    // the race's speed.
    if (m_fade == Fade::Out && !isStopped) GetWorld().SetTimeScale(1);
    m_fade = Fade::None;
    VorlaPopupBase::OnHasTransitionedOut();
}

// --- Buttons

void UIPausePopup::EnableButtons(bool areEnabled) {
    for (const Ref<VorlaButton>& button : {m_resumeButton, m_restartButton, m_watchToEarnButton, m_quitButton}) {
        button->SetEnable(areEnabled, 1);
    }
    // Film and restart take turns: exactly one of the two is shown.
    const bool hasFilm = Challenge() && Challenge()->m_hasWatchToEarnRetry && AdsManager::IsRewardedAdReadyToPlay();
    SetShown(m_watchToEarnButton, hasFilm);
    SetShown(m_restartButton, !hasFilm);
    // Has to follow the loop above, which would otherwise switch the button on again in a
    // tournament.
    if (Challenge()) m_restartButton->SetEnable(false, 0.5f);  // a retry has its price
}

// Who records himself is asked by the phone first, and drives on with its answer.
void UIPausePopup::OnResumeClicked() {
    EnableButtons(false);
    // The answer itself doesn't matter: whatever it is, the race goes on. The popup may be gone by
    // then, hence the Ref.
    const auto resume = [self = Ref<UIPausePopup>(this)](bool) {
        if (self) self->ResumeGame();
    };
    RecordingManager* recorder = RecordingManager::Current();
    if (recorder && recorder->m_recordingEnabled)
        recorder->StartRecording(resume);
    else if (recorder && recorder->m_broadcastingEnabled)
        recorder->StartBroadcast(resume);
    else
        ResumeGame();
}

void UIPausePopup::LeaveRecording() {
    RecordingManager* recorder = RecordingManager::Current();
    if (!recorder) return;
    if (recorder->m_recordingEnabled) EventRouter::Global().RouteEvent(UIEventCode::ToggleRecordButton);
    // A broadcast that was only wished for is dropped; one that is already running goes on.
    if (recorder->m_broadcastingEnabled && !recorder->IsBroadcasting()) recorder->m_broadcastingEnabled = false;
}

void UIPausePopup::ResumeGame() {
    if (m_data && m_data->OnResume) m_data->OnResume();
    EventRouter::Global().RouteEvent(GameEventCode::Level_UnPaused);
    Close();
}

void UIPausePopup::OnRestartClicked() {
    EnableButtons(false);
    LeaveRecording();
    ResumeGame();
    Game::IncNumRacesThisSession();
    AnalyticsCollector::Get()->RaceFinished(CauseOfDeath::Restart);
    if (Level* level = Game::Level()) level->Reset(false);
}

void UIPausePopup::OnWatchToEarnRetry() {
    if (!Challenge()) return;
    EnableButtons(false);
    // Nothing is resumed here: the buttons stay off until OnRestartComplete reports back.
    Challenge()->WatchToEarnRetry();
}

void UIPausePopup::OnQuitClicked() {
    if (!Challenge()) return QuitGame();
    // The buttons stay usable meanwhile, so whoever declines can still choose something else.
    UIConfirmPopupData data(LocalisationKeys::ARE_YOU_SURE, VorlaCore::Localise("PVP_QUIT_BODY"),
                            [this] { QuitGame(); });
    data.m_confirmButtonText = LocalisationKeys::PAUSE_QUIT;
    data.m_isOnPurpose = true;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

void UIPausePopup::QuitGame() {
    EnableButtons(false);
    LeaveRecording();
    ResumeGame();
    if (Level* level = Game::Level()) level->QuitRace();
}

void UIPausePopup::ToggleMusic(bool isOn) {
    if (m_ignoreToggles) return;
    Game::Settings()->SwitchMusic(isOn);
    if (isOn) EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayMusic, MusicClipNames::FrontendMusic);
}

void UIPausePopup::ToggleSFX(bool isOn) {
    if (!m_ignoreToggles) Game::Settings()->SwitchSfx(isOn);
}
