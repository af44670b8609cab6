#pragma once

#include <functional>

#include "game/shell/Player.h"
#include "platform/broadcast/VorlaBroadcast.h"

// Films of races, and races live to others, as far as the phone can: what it can't is refused at once.
// Each request tells once how it went.
class RecordingManager : public PlayerComponent {
public:
    MEMBER_ENUM(StopRecordingAction, None, Preview, Clear)  // keep the film for later, show it, throw it away
    using Completion = std::function<void(bool success)>;
    static RecordingManager* Current();  // the player's; none without a player
    static RecordingManager* Active();   // none when he doesn't record himself, either

    bool m_enableMicrophone = true;
    bool m_autoStartBroadcast = true;  // once the player has agreed to the phone's question
    FIELDS_AFTER(Component, m_enableMicrophone, m_autoStartBroadcast)

    bool m_recordingEnabled = false, m_broadcastingEnabled = false;  // what the player wants

    bool IsRecordingAvailable() const;
    bool IsRecording() const;
    bool IsBroadcastingAvailable() const;
    bool IsBroadcasting() const;
    bool IsMicrophoneEnabled() const;
    bool IsRecordingPreviewAvailable() const { return m_recordingPreviewAvailable; }

    bool StartRecording(Completion onDone);
    bool StopRecording(StopRecordingAction action, Completion onDone);
    void PreviewRecording(Completion onDone);  // what was kept
    void DiscardRecording();
    bool StartBroadcast(Completion onDone);  // the phone asks first
    bool StopBroadcasting(Completion onDone);

    void LoadFromPrefs() override {}
    void ClearFromPrefs() override {}
    void OnWake() override;
    void OnPause(bool isPaused) override;

private:
    using RecordError = VorlaBroadcast::RecordError;
    template <class... A>
    void HearOnce(Multicast<A...>& event, int& listener, void (RecordingManager::*handler)(A...));
    void OnRecordingStarted(bool success, RecordError error);
    void OnRecordingStopped(bool success, RecordError error);
    void OnPreviewShowed(bool success);
    void OnPreviewFinished();
    void OnBroadcastUIComplete(bool success, RecordError error);
    void OnBroadcastStarted(bool success, RecordError error);
    void OnBroadcastStopped(bool success, RecordError error);
    static void OnError(RecordError error, std::function<void()> completion);

    Completion OnStartRecording, OnStopRecording, OnShowPreview, OnStartBroadcasting, OnStopBroadcasting;
    bool m_isRequestingRecording = false, m_isRequestingBroadcast = false;
    bool m_recordingPreviewAvailable = false;
    bool m_hasGameStarted = false;
    struct {
        int recordingStarted = 0, recordingStopped = 0, previewShowed = 0, previewFinished = 0, broadcastUI = 0,
            broadcastStarted = 0, broadcastStopped = 0;
    } m_listeners;
};
