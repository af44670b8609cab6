/*
 * Registers one logging provider and checks, by what it was asked, how requests are sorted by
 * provider id and by whether the provider is active.
 */
#include <gtest/gtest.h>

#include "engine/scene/World.h"
#include "platform/broadcast/TestBroadcaster.h"

using Providers = VorlaBroadcast::EBroadcastProvider;

namespace {

TEST(VorlaBroadcastTest, EveryRequestReachesTheProvidersThatAreMeant) {
    World world;
    const auto provider = std::make_shared<TestBroadcaster>();
    provider->isActive = false;
    VorlaBroadcast::AddProvider(provider);
    // A null provider has to be taken without harm to the calls that follow.
    VorlaBroadcast::AddProvider(nullptr);
    VorlaBroadcast::StartRecording(true, Providers::k_eAll);
    EXPECT_FALSE(VorlaBroadcast::IsAvailable(Providers::k_eAll));
    EXPECT_EQ(provider->Asked(), "");

    provider->isActive = true;
    // Added once more now that it is active: the first attempt left no "wake" in the log, this one
    // does.
    VorlaBroadcast::AddProvider(provider);
    EXPECT_TRUE(VorlaBroadcast::IsAvailable(Providers::k_eAll));
    EXPECT_FALSE(VorlaBroadcast::IsAvailable(Providers::k_eEveryPlay));
    EXPECT_FALSE(VorlaBroadcast::IsPaused(Providers::k_eAll));
    // The id does not match, so "go live" appears once, from the next line.
    VorlaBroadcast::StartBroadcast(Providers::k_eEveryPlay);
    VorlaBroadcast::StartBroadcast(Providers::k_eReplayKit);
    VorlaBroadcast::PauseBroadcast(Providers::k_eReplayKit);
    VorlaBroadcast::ResumeBroadcast(Providers::k_eAll);
    world.Focus(false);
    VorlaBroadcast::Destroy();
    world.Frame(0.02);
    EXPECT_EQ(provider->Asked(), "wake, go live, pause, resume, no focus, shutdown");
}

}  // namespace
