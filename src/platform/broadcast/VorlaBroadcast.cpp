/*
 * Hands each question and order to the registered providers that the caller's mask picks. As long
 * as there is no singleton, or nobody in its list, orders have no effect and questions are
 * answered with no. Orders return nothing: what came of them is told through the events of
 * Tells(). A change of focus takes the same way through Each, while the shutdown goes straight
 * over the list.
 */
#include "platform/broadcast/VorlaBroadcast.h"

#include <algorithm>

#include "foundation/PerRun.h"

COMPONENT(VorlaBroadcast)

using Providers = VorlaBroadcast::EBroadcastProvider;

VorlaBroadcast::Events& VorlaBroadcast::Tells() {
    static constexpr PerRun<Events, VorlaBroadcast> g_events{};
    return *g_events;
}

void VorlaBroadcast::AddProvider(std::shared_ptr<IBroadcastProvider> provider) {
    // IsActive is asked only here, so a provider that becomes active later has to be added again.
    if (!provider || !provider->IsActive()) return;
    auto& all = Create()->m_broadcastProviders;
    const auto hasItsId = [&](const auto& other) { return other->Id() == provider->Id(); };
    // The first of an id stays; a second one is dropped without a Wake.
    if (std::ranges::any_of(all, hasItsId)) return;
    // Into the list before Wake, so that a question asked from there already reaches it.
    all.push_back(provider);
    provider->Wake();
}

void VorlaBroadcast::OnFocus(bool hasFocus) {
    Each(Providers::k_eAll, [&](IBroadcastProvider& provider) { provider.FocusChanged(hasFocus); });
}
void VorlaBroadcast::OnDestroy() {
    for (const auto& provider : m_broadcastProviders) provider->Shutdown();
}

template <class F>
void VorlaBroadcast::Each(Providers providers, const F& call) {
    if (!Exists()) return;
    // The copy keeps the loop valid when AddProvider makes the vector grow, and keeps the
    // providers alive meanwhile. One that is added now isn't part of this round.
    const auto all = Get()->m_broadcastProviders;  // an answer may add one
    for (const auto& provider : all) {
        // One common bit is enough: a mask of 3 picks ReplayKit (1) and EveryPlay (2), as 3 & 2 is
        // 2. k_eAll has the lower 28 bits set, so an id above them would be missed, and k_eNone
        // picks nobody.
        if (static_cast<int32_t>(provider->Id()) & static_cast<int32_t>(providers)) call(*provider);
    }
}
bool VorlaBroadcast::Any(Providers providers, bool (IBroadcastProvider::*answer)() const) {
    bool any = false;
    // No early end: each chosen provider is asked, even after a yes.
    Each(providers, [&](const IBroadcastProvider& provider) { any |= (provider.*answer)(); });
    return any;
}

bool VorlaBroadcast::IsAvailable(Providers providers) { return Any(providers, &IBroadcastProvider::IsAvailable); }
bool VorlaBroadcast::IsMicrophoneEnabled(Providers providers) {
    return Any(providers, &IBroadcastProvider::IsMicrophoneEnabled);
}
bool VorlaBroadcast::IsRecording(Providers providers) { return Any(providers, &IBroadcastProvider::IsRecording); }
bool VorlaBroadcast::IsBroadcastingAvailable(Providers providers) {
    return Any(providers, &IBroadcastProvider::IsBroadcastingAvailable);
}
bool VorlaBroadcast::IsBroadcasting(Providers providers) { return Any(providers, &IBroadcastProvider::IsBroadcasting); }
bool VorlaBroadcast::IsPaused(Providers providers) { return Any(providers, &IBroadcastProvider::IsPaused); }

void VorlaBroadcast::StartRecording(bool enableMic, Providers providers) {
    Each(providers, [=](IBroadcastProvider& provider) { provider.StartRecording(enableMic); });
}
void VorlaBroadcast::StopRecording(bool previewImmediately, Providers providers) {
    Each(providers, [=](IBroadcastProvider& provider) { provider.StopRecording(previewImmediately); });
}
void VorlaBroadcast::DiscardRecording(Providers providers) {
    Each(providers, [](IBroadcastProvider& provider) { provider.DiscardRecording(); });
}
void VorlaBroadcast::PreviewRecording(Providers providers) {
    Each(providers, [](IBroadcastProvider& provider) { provider.PreviewRecording(); });
}
void VorlaBroadcast::ShowBroadcastUI(bool autoStart, Providers providers) {
    Each(providers, [=](IBroadcastProvider& provider) { provider.ShowBroadcastUI(autoStart); });
}
void VorlaBroadcast::StartBroadcast(Providers providers) {
    Each(providers, [](IBroadcastProvider& provider) { provider.StartBroadcast(); });
}
void VorlaBroadcast::StopBroadcast(Providers providers) {
    Each(providers, [](IBroadcastProvider& provider) { provider.StopBroadcast(); });
}
void VorlaBroadcast::PauseBroadcast(Providers providers) {
    Each(providers, [](IBroadcastProvider& provider) { provider.PauseBroadcast(); });
}
void VorlaBroadcast::ResumeBroadcast(Providers providers) {
    Each(providers, [](IBroadcastProvider& provider) { provider.ResumeBroadcast(); });
}
