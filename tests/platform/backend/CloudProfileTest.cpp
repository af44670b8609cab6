/*
 * Lets a phone with 11 Premium in its prefs meet a server whose profile comes from another device
 * and holds 70. The sync must report a conflict with both amounts; taking the cloud's side must
 * end it and leave 70 in the prefs.
 */
#include <gtest/gtest.h>

#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "platform/TestPhone.h"
#include "platform/backend/CloudProfileManager.h"
#include "platform/backend/IBackend.h"
#include "platform/core/VorlaCore.h"

namespace {

// Has one profile, written on another phone.
class ProfileServer final : public VorlaBackend::IBackend {
public:
    void Init(VorlaBackend&) override {}
    // Answers within the call and whatever the path, so the conflict can be looked at right after
    // Sync() without running a frame.
    void Execute(const std::string&, const Value&, const VorlaBackend::Success& onSuccess, const VorlaBackend::Failure&,
                 int, const HttpHeaders&) override {
        const ValueMap profile{{"version", 5.0}, {"iPremium", 70.0}, {"device", "another"}};
        onSuccess(ValueMap{{"userProfile", profile}});
    }
};

TEST(CloudProfile, InAConflictBothSidesMoneyIsKnownAndTheChosenOneIsKept) {
    const TestPhone phone;
    World world;
    VorlaCore::Create();
    VorlaPlayerPrefs::Create();
    VorlaPlayerPrefs::SetInt("Premium", 11, false);
    VorlaBackend::Create()->Init(std::make_unique<ProfileServer>());
    auto& profile = Object::Create("Profile").Add<CloudProfileManager>();
    EventRouter::Global().RoutePersistentEvent(BootCodes::BOOT_GameInitialized);

    profile.Sync();
    EXPECT_TRUE(VorlaPlayerPrefs::ConflictInProgress());
    EXPECT_EQ(profile.ConflictInfo().m_localPremium, 11);
    EXPECT_EQ(profile.ConflictInfo().m_cloudPremium, 70);
    profile.ResolveConflictTakeCloudPrefs();
    EXPECT_FALSE(VorlaPlayerPrefs::ConflictInProgress());
    EXPECT_EQ(VorlaPlayerPrefs::GetInt("Premium", 0, false), 70);
}

}  // namespace
