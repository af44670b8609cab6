/*
 * Records the screen and broadcasts it live through VorlaBroadcast, one request of each kind at a
 * time. A start or stop stores the caller's completion, subscribes to the matching event and then
 * calls the platform; the event's handler hands the result to the completion. A failed start first
 * goes through OnError, which may hold the completion back until the player has closed a message.
 * A recording stopped with the action None is kept for a preview until it is shown, discarded or
 * replaced by a new recording.
 */
#include "game/progression/recording/RecordingManager.h"

#include <utility>

#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(RecordingManager)

using Provider = VorlaBroadcast::EBroadcastProvider;

namespace {

// Empties the field before the call, so a completion runs once, and one that starts the next
// request can store a new completion without having it wiped afterwards.
void Finish(RecordingManager::Completion& completion, bool success) {
    if (const auto call = std::exchange(completion, {})) call(success);
}

// The caller hears false from the completion before the refused method itself returns false.
bool Refuse(const RecordingManager::Completion& completion) {
    if (completion) completion(false);
    return false;
}

void Toggle(UIEventCode button) { EventRouter::Global().RouteEvent(button); }

LocalisationKeys ReasonFor(VorlaBroadcast::RecordError error) {
    using Error = VorlaBroadcast::RecordError;
    switch (error) {
        case Error::SystemDormancy: return LocalisationKeys::RECORD_FAILED_SYSTEM_DORMANCY;
        case Error::BroadcastInvalidSession: return LocalisationKeys::RECORD_FAILED_BROADCAST_INVALID_SESSION;
        case Error::ContentResize: return LocalisationKeys::RECORD_FAILED_CONTENT_RESIZED;
        case Error::Interrupted: return LocalisationKeys::RECORD_FAILED_INTERRUPTED;
        case Error::InsufficientStorage: return LocalisationKeys::RECORD_FAILED_INSUFFICIENT_STORAGE;
        case Error::Failed: return LocalisationKeys::RECORD_FAILED_FAILED;
        case Error::FailedToStart: return LocalisationKeys::RECORD_FAILED_FAILED_TO_START;
        case Error::Disabled: return LocalisationKeys::RECORD_FAILED_DISABLED;
        default: return LocalisationKeys::RECORD_FAILED_UNKNOWN;
    }
}

}  // namespace

// Null while there is no player, so callers have to check.
RecordingManager* RecordingManager::Current() { return Game::Player() ? Game::Player()->RecordingManager() : nullptr; }
// Narrower than Current: also null while recording is switched off.
RecordingManager* RecordingManager::Active() {
    RecordingManager* recorder = Current();
    return recorder && recorder->m_recordingEnabled ? recorder : nullptr;
}

bool RecordingManager::IsRecordingAvailable() const { return VorlaBroadcast::IsAvailable(Provider::k_eReplayKit); }
bool RecordingManager::IsRecording() const { return VorlaBroadcast::IsRecording(Provider::k_eReplayKit); }
bool RecordingManager::IsBroadcastingAvailable() const {
    return VorlaBroadcast::IsBroadcastingAvailable(Provider::k_eReplayKit);
}
bool RecordingManager::IsBroadcasting() const { return VorlaBroadcast::IsBroadcasting(Provider::k_eReplayKit); }
bool RecordingManager::IsMicrophoneEnabled() const {
    // Needs both the wish kept here and the provider's own state; StartRecording passes on the
    // wish alone.
    return m_enableMicrophone && VorlaBroadcast::IsMicrophoneEnabled(Provider::k_eReplayKit);
}

// Subscribes a handler for one occurrence of the event. Removing the previous listener first keeps
// a repeated request from being answered twice. The event and the listener's id are captured by
// reference, so both must live as long as the subscription does.
template <class... A>
void RecordingManager::HearOnce(Multicast<A...>& event, int& listener, void (RecordingManager::*handler)(A...)) {
    event.Remove(listener);
    listener = event.Add(this, [this, &event, &listener, handler](A... arguments) {
        event.Remove(listener);
        (this->*handler)(arguments...);
    });
}

// --- Recording

bool RecordingManager::StartRecording(Completion onDone) {
    if (!IsRecordingAvailable() || IsRecording()) return Refuse(onDone);
    // Listener, completion and the requesting flag are set before the platform is called, so they
    // are in place even if the answer comes during that call.
    HearOnce(VorlaBroadcast::Tells().OnRecordingStarted, m_listeners.recordingStarted,
             &RecordingManager::OnRecordingStarted);
    OnStartRecording = std::move(onDone);
    m_isRequestingRecording = true;
    VorlaBroadcast::StartRecording(m_enableMicrophone, Provider::k_eAll);
    m_recordingPreviewAvailable = false;
    return true;
}

void RecordingManager::OnRecordingStarted(bool success, RecordError error) {
    // OnError may run this much later, when the message is closed, and the manager may be gone by
    // then; hence the Ref and its check. Until it runs, the request still counts as pending, which
    // OnPause takes into account.
    const auto finish = [self = Ref<RecordingManager>(this), success] {
        if (!self) return;
        if (!success && self->m_recordingEnabled) Toggle(UIEventCode::ToggleRecordButton);
        Finish(self->OnStartRecording, success);
        self->m_isRequestingRecording = false;
    };
    if (success)
        finish();
    else
        OnError(error, finish);
}

bool RecordingManager::StopRecording(StopRecordingAction action, Completion onDone) {
    if (!IsRecordingAvailable() || !IsRecording()) return Refuse(onDone);
    auto& events = VorlaBroadcast::Tells();
    HearOnce(events.OnRecordingStopped, m_listeners.recordingStopped, &RecordingManager::OnRecordingStopped);
    OnStopRecording = std::move(onDone);
    // With None the recording is kept for a later PreviewRecording. The flag is set before the
    // stop is confirmed, and OnRecordingStopped takes it back if stopping fails while recording is
    // enabled.
    if (action == StopRecordingAction::None) {
        events.OnPreviewFinished.Remove(m_listeners.previewFinished);
        m_listeners.previewFinished = events.OnPreviewFinished.Add(this, [this](const auto&) { OnPreviewFinished(); });
        m_recordingPreviewAvailable = true;
    }
    VorlaBroadcast::StopRecording(action == StopRecordingAction::Preview, Provider::k_eAll);
    // Goes to the platform directly: this class's own DiscardRecording acts only on a recording
    // kept for preview, and would also remove the listener that reports this stop.
    if (action == StopRecordingAction::Clear) VorlaBroadcast::DiscardRecording(Provider::k_eAll);
    return true;
}

void RecordingManager::OnRecordingStopped(bool success, RecordError) {
    if (!success && m_recordingEnabled) {
        m_recordingPreviewAvailable = false;
        VorlaBroadcast::Tells().OnPreviewFinished.Remove(m_listeners.previewFinished);
        Toggle(UIEventCode::ToggleRecordButton);
    }
    Finish(OnStopRecording, success);
}

// Has an effect only after a stop with None; otherwise it returns without calling onDone.
void RecordingManager::PreviewRecording(Completion onDone) {
    if (!m_recordingPreviewAvailable) return;
    OnShowPreview = std::move(onDone);
    HearOnce(VorlaBroadcast::Tells().OnShowPreview, m_listeners.previewShowed, &RecordingManager::OnPreviewShowed);
    VorlaBroadcast::PreviewRecording(Provider::k_eReplayKit);
}

void RecordingManager::OnPreviewShowed(bool success) {
    // The preview is offered once, whether or not showing it succeeded.
    m_recordingPreviewAvailable = false;
    Finish(OnShowPreview, success);
}

void RecordingManager::OnPreviewFinished() {
    if (!m_recordingEnabled) return;
    VorlaBroadcast::Tells().OnPreviewFinished.Remove(m_listeners.previewFinished);
    DiscardRecording();
}

void RecordingManager::DiscardRecording() {
    // The flag is cleared as it is read, so a second call does nothing. Both listeners go before
    // the platform discards, so what it reports about that no longer reaches this class.
    if (std::exchange(m_recordingPreviewAvailable, false)) {
        VorlaBroadcast::Tells().OnRecordingStopped.Remove(m_listeners.recordingStopped);
        VorlaBroadcast::Tells().OnPreviewFinished.Remove(m_listeners.previewFinished);
        VorlaBroadcast::DiscardRecording(Provider::k_eAll);
    }
}

// --- Live to others

bool RecordingManager::StartBroadcast(Completion onDone) {
    if (!IsBroadcastingAvailable() || IsBroadcasting()) return Refuse(onDone);
    auto& events = VorlaBroadcast::Tells();
    // Two events answer this request: the first tells whether the broadcast really started, the
    // second how the player left the system's dialog.
    HearOnce(events.OnBroadcastStarted, m_listeners.broadcastStarted, &RecordingManager::OnBroadcastStarted);
    HearOnce(events.OnBroadcastUIComplete, m_listeners.broadcastUI, &RecordingManager::OnBroadcastUIComplete);
    OnStartBroadcasting = std::move(onDone);
    m_isRequestingBroadcast = true;
    VorlaBroadcast::ShowBroadcastUI(m_autoStartBroadcast, Provider::k_eReplayKit);
    return true;
}

void RecordingManager::OnBroadcastUIComplete(bool success, RecordError error) {
    // Leaving the dialog with success isn't a start yet, so OnBroadcastStarted is still awaited.
    // After a failure that listener is removed and the handler called by hand, so the completion
    // gets its answer exactly through that one path.
    if (success) return;
    VorlaBroadcast::Tells().OnBroadcastStarted.Remove(m_listeners.broadcastStarted);
    OnBroadcastStarted(false, error);
}

void RecordingManager::OnBroadcastStarted(bool success, RecordError error) {
    // Works as in OnRecordingStarted: run at once after a success, and after a failure when
    // OnError lets it go on.
    const auto finish = [self = Ref<RecordingManager>(this), success] {
        if (!self) return;
        if (!success && self->m_broadcastingEnabled) Toggle(UIEventCode::ToggleBroadcastButton);
        Finish(self->OnStartBroadcasting, success);
        self->m_isRequestingBroadcast = false;
    };
    if (success)
        finish();
    else
        OnError(error, finish);
}

// Refused unless a broadcast is running. The completion waits for OnBroadcastStopped and gets the
// platform's result.
bool RecordingManager::StopBroadcasting(Completion onDone) {
    if (!IsBroadcastingAvailable() || !IsBroadcasting()) return Refuse(onDone);
    HearOnce(VorlaBroadcast::Tells().OnBroadcastStopped, m_listeners.broadcastStopped,
             &RecordingManager::OnBroadcastStopped);
    OnStopBroadcasting = std::move(onDone);
    VorlaBroadcast::StopBroadcast(Provider::k_eReplayKit);
    return true;
}

void RecordingManager::OnBroadcastStopped(bool success, RecordError) { Finish(OnStopBroadcasting, success); }

// Who said no himself needs no message. Whoever waits goes on when the player has read it: a race may begin then.
void RecordingManager::OnError(RecordError error, std::function<void()> completion) {
    // Without a screen manager no message can be shown, so the completion runs at once and whoever
    // waits isn't left hanging.
    if (error == RecordError::UserDeclined || !Game::ScreenManager()) return completion();
    // The enumerator's name is itself the text key, so renaming one in LocalisationKeys also
    // changes which text is looked up.
    const std::string reason = VorlaCore::Localise(EnumName(ReasonFor(error)));
    ShowMessage(
        {LocalisationKeys::POPUP_SORRY, VorlaCore::LocaliseFormat("RECORD_FAILED", {reason}), completion, completion});
}

// --- Back in the game, the phone has ended the broadcast

void RecordingManager::OnWake() {
    SubscribeTo(*this, BootCodes::BOOT_GameStarted, [this] { m_hasGameStarted = true; });
}

void RecordingManager::OnPause(bool isPaused) {
    // Only a return to a game that has started matters, and only while broadcasting is switched
    // on.
    if (!m_hasGameStarted || isPaused || !IsBroadcastingAvailable() || !m_broadcastingEnabled) return;
    const Level* level = Game::Level();
    // A race counts once it has started, or before that while a start of recording or broadcasting
    // is pending. In a race that is still waiting to start, with no request open, the button is
    // toggled as it is outside races.
    const bool isRacing =
        level && level->IsInRace() && (level->HasRaceStarted() || m_isRequestingBroadcast || m_isRequestingRecording);
    if (!isRacing) Toggle(UIEventCode::ToggleBroadcastButton);
}
