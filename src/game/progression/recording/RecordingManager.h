#pragma once

#include <functional>

#include "engine/scene/Component.h"

// Films of races. This platform can't take any.
class RecordingManager : public Component {
public:
    MEMBER_ENUM(StopRecordingAction, None, Preview, Clear)
    using Completion = std::function<void(bool success)>;
    static RecordingManager* Current();  // the player's; none without a player
    bool m_recordingEnabled = false, m_broadcastingEnabled = false;
    bool IsBroadcasting() const { return false; }
    bool IsBroadcastingAvailable() const { return false; }
    bool IsMicrophoneEnabled() const { return false; }
    void StartRecording(const Completion& onDone) { onDone(false); }
    void StartBroadcast(const Completion& onDone) { onDone(false); }
    void StopRecording(StopRecordingAction, const Completion& onDone) { onDone(false); }
    void DiscardRecording() {}
};
