/*
 * Turns the requests a broadcast provider receives into words in one comma-separated log, so that
 * a test can compare a whole sequence with a single string. What the provider says about itself
 * comes from public flags that the test sets. The two sides are not connected: a request is noted
 * but moves no flag, so after StartRecording the provider still reports isRecording as false until
 * the test changes it. Asked hands the log over and starts an empty one.
 */
#pragma once

#include <string>
#include <utility>

#include "platform/broadcast/VorlaBroadcast.h"

// Does as it is told, and answers when the test says so.
class TestBroadcaster : public IBroadcastProvider {
public:
    using RecordError = VorlaBroadcast::RecordError;

    bool isActive = true, isAvailable = true, isRecording = false, isBroadcasting = false, isPaused = false;
    std::string Asked() { return std::exchange(m_asked, {}); }  // since the last call

    // The id is fixed, so requests aimed at another provider should leave no trace in the log.
    VorlaBroadcast::EBroadcastProvider Id() const override { return VorlaBroadcast::EBroadcastProvider::k_eReplayKit; }
    bool IsActive() const override { return isActive; }
    void Wake() override { Note("wake"); }
    void Shutdown() override { Note("shutdown"); }
    void FocusChanged(bool focused) override { Note(focused ? "focus" : "no focus"); }
    bool IsAvailable() const override { return isAvailable; }
    bool IsMicrophoneEnabled() const override { return isAvailable; }
    bool IsRecording() const override { return isRecording; }
    bool IsBroadcastingAvailable() const override { return isAvailable; }
    bool IsBroadcasting() const override { return isBroadcasting; }
    bool IsPaused() const override { return isPaused; }
    void StartRecording(bool enableMic) override { Note(enableMic ? "record with sound" : "record"); }
    void StopRecording(bool previewImmediately) override { Note(previewImmediately ? "stop and show" : "stop"); }
    void DiscardRecording() override { Note("discard"); }
    void PreviewRecording() override { Note("show"); }
    void ShowBroadcastUI(bool autoStart) override { Note(autoStart ? "ask and start" : "ask"); }
    void StartBroadcast() override { Note("go live"); }
    void StopBroadcast() override { Note("end live"); }
    void PauseBroadcast() override { Note("pause"); }
    void ResumeBroadcast() override { Note("resume"); }

private:
    // The separator goes in only when something is there already: "wake" and then "pause" give
    // "wake, pause".
    void Note(const std::string& what) { m_asked += (m_asked.empty() ? "" : ", ") + what; }
    std::string m_asked;
};
