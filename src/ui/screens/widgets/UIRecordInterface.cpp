/*
 * Turns each on or off state it is told into a pair of icons, of which at most one is shown. What
 * the recorder can do and whether the race has started are asked anew in each call and not stored,
 * so a change there shows when the setter is called again.
 */
#include "ui/screens/widgets/UIRecordInterface.h"

#include "engine/ui/UIImage.h"
#include "game/progression/recording/RecordingManager.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"

COMPONENT(UIRecordInterface)

namespace {

// An icon that a template leaves out is skipped.
void Show(const Ref<UIImage>& image, bool isShown) {
    if (image) image->SetEnabled(isShown);
}

bool HasMicrophone() {
    const RecordingManager* recorder = RecordingManager::Current();
    return recorder && recorder->IsMicrophoneEnabled();
}
bool CanBroadcast() {
    const RecordingManager* recorder = RecordingManager::Current();
    return recorder && recorder->IsBroadcastingAvailable();
}
// True without a level, before the start, or with the microphone on.
bool MayDistract() { return !Game::Level() || !Game::Level()->HasRaceStarted() || HasMicrophone(); }

}  // namespace

// Who can broadcast does that in place of recording.
void UIRecordInterface::SetRecording(bool isRecording) {
    Show(m_recordImageOn, isRecording && !CanBroadcast());
    Show(m_recordImageOff, !isRecording && !CanBroadcast() && MayDistract());
}

void UIRecordInterface::SetMicrophoneEnabled(bool isEnabled) {
    // Without an enabled microphone both icons are hidden, whatever the caller passes.
    Show(m_microphoneImageOn, isEnabled && HasMicrophone());
    Show(m_microphoneImageOff, !isEnabled && HasMicrophone());
}

void UIRecordInterface::SetBroadcasting(bool isBroadcasting) {
    Show(m_broadcastImageOn, isBroadcasting && CanBroadcast());
    Show(m_broadcastImageOff, !isBroadcasting && CanBroadcast() && MayDistract());
}
