#pragma once

#include <memory>
#include <string>
#include <vector>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

class IBroadcastProvider;

// Films of the screen, and the screen live to others. A provider does the work; this phone has none,
// so every question is answered with no. Providers tell through the events how it went.
class VorlaBroadcast : public VorlaSingleton<VorlaBroadcast> {
public:
    MEMBER_ENUM(EBroadcastProvider, k_eNone = 0, k_eReplayKit = 1, k_eEveryPlay = 2, k_eAll = 268435455)  // a mask
    MEMBER_ENUM(RecordError, None = 0, Unknown = -5800, UserDeclined = -5801, Disabled = -5802, FailedToStart = -5803,
                Failed = -5804, InsufficientStorage = -5805, Interrupted = -5806, ContentResize = -5807,
                BroadcastInvalidSession = -5808, SystemDormancy = -5809)

    struct Events {
        Multicast<bool, RecordError> OnRecordingStarted, OnRecordingStopped;
        Multicast<bool> OnShowPreview;
        Multicast<const std::vector<std::string>&> OnPreviewFinished;  // what the player did with the film
        Multicast<bool, RecordError> OnBroadcastUIComplete, OnBroadcastStarted, OnBroadcastStopped;
    };
    static Events& Tells();

    static void AddProvider(std::shared_ptr<IBroadcastProvider> provider);  // one that is none or inactive is ignored

    // Whether one of these providers does or can.
    static bool IsAvailable(EBroadcastProvider providers);
    static bool IsMicrophoneEnabled(EBroadcastProvider providers);
    static bool IsRecording(EBroadcastProvider providers);
    static bool IsBroadcastingAvailable(EBroadcastProvider providers);
    static bool IsBroadcasting(EBroadcastProvider providers);
    static bool IsPaused(EBroadcastProvider providers);

    static void StartRecording(bool enableMic, EBroadcastProvider providers);
    static void StopRecording(bool previewImmediately, EBroadcastProvider providers);
    static void DiscardRecording(EBroadcastProvider providers);
    static void PreviewRecording(EBroadcastProvider providers);
    static void ShowBroadcastUI(bool autoStart, EBroadcastProvider providers);
    static void StartBroadcast(EBroadcastProvider providers);
    static void StopBroadcast(EBroadcastProvider providers);
    static void PauseBroadcast(EBroadcastProvider providers);
    static void ResumeBroadcast(EBroadcastProvider providers);

    void OnFocus(bool hasFocus) override;
    void OnDestroy() override;

private:
    template <class F>
    static void Each(EBroadcastProvider providers, const F& call);
    static bool Any(EBroadcastProvider providers, bool (IBroadcastProvider::*answer)() const);

    std::vector<std::shared_ptr<IBroadcastProvider>> m_broadcastProviders;  // one for each id
};

class IBroadcastProvider {
public:
    virtual ~IBroadcastProvider() = default;

    virtual VorlaBroadcast::EBroadcastProvider Id() const = 0;
    virtual bool IsActive() const = 0;
    virtual void Wake() = 0;
    virtual void Shutdown() = 0;
    virtual void FocusChanged(bool focused) = 0;

    virtual bool IsAvailable() const = 0;
    virtual bool IsMicrophoneEnabled() const = 0;
    virtual bool IsRecording() const = 0;
    virtual bool IsBroadcastingAvailable() const = 0;
    virtual bool IsBroadcasting() const = 0;
    virtual bool IsPaused() const = 0;

    virtual void StartRecording(bool enableMic) = 0;
    virtual void StopRecording(bool previewImmediately) = 0;
    virtual void DiscardRecording() = 0;
    virtual void PreviewRecording() = 0;
    virtual void ShowBroadcastUI(bool autoStart) = 0;  // the phone's own question; it may start the broadcast itself
    virtual void StartBroadcast() = 0;
    virtual void StopBroadcast() = 0;
    virtual void PauseBroadcast() = 0;
    virtual void ResumeBroadcast() = 0;
};
