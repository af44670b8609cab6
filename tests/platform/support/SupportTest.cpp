/*
 * Checks which support settings win for a phone, what the phone's support desk is told, and which
 * calls end in a logged complaint. The fixture creates the core and then the support object with
 * its provider, before a test calls the static functions. What those send is read back from the
 * log that the Phone service keeps for the support desk, so the tests judge what arrives there.
 */
#include <gmock/gmock.h>

#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "phone/Phone.h"
#include "phone/SupportDesk.h"
#include "platform/TestPhone.h"
#include "platform/core/UserDetails.h"
#include "platform/core/VorlaCore.h"
#include "platform/support/SupportProviders.h"
#include "platform/support/VorlaSupport.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

using Settings = SupportProviderConfiguration;

TEST(SupportSettings, TheMostSpecialOnesForThisPhoneCount) {
    const TestPhone phone;
    const auto make = [](Settings::PlatformType platform, Settings::BuildType build, const char* name) {
        HelpShiftSupportConfiguration settings;
        settings.Platform = platform;
        settings.BuildConfiguration = build;
        settings.ProviderName = name;
        return settings;
    };
    const auto other = make(Settings::PlatformType::Android, Settings::BuildType::Release, "Other"),
               any = make(Settings::PlatformType::Any, Settings::BuildType::Any, "Desk"),
               android = make(Settings::PlatformType::Android, Settings::BuildType::Any, "Desk"),
               release = make(Settings::PlatformType::Android, Settings::BuildType::Release, "Desk");
    // The entry called release names both platform and build, android only the platform, any
    // neither, so taking the best one away moves the choice one step down. The provider name of
    // other doesn't match, which leaves null when it is alone. The result is compared by address:
    // it is one of the pointers passed in, not a copy.
    EXPECT_EQ(ChooseSupportSettings({&other, &any, &android, &release}, "Desk"), &release);
    EXPECT_EQ(ChooseSupportSettings({&other, &any, &android}, "Desk"), &android);
    EXPECT_EQ(ChooseSupportSettings({&other, &any}, "Desk"), &any);
    EXPECT_EQ(ChooseSupportSettings({&other}, "Desk"), nullptr);
}

class SupportTest : public testing::Test {
protected:
    SupportTest() {
        VorlaCore::Create();
        VorlaSupport::Create()->Initialize(
            {.SupportProvider = std::make_shared<SupportProvider>(HelpShiftSupportProvider())});
    }
    Value Told(const char* key) {  // the last line about that
        Value told;
        // Goes through the whole log, so later lines overwrite earlier ones. Lines without the key
        // are passed over, and the result is none only if no line has a value for it.
        for (const Value& line : m_world.Service<Phone>().Logged(SupportDeskWindow::k_log)) {
            if (!line[key].IsNone()) told = line[key];
        }
        return told;
    }
    TestPhone m_phone;
    World m_world;
};

TEST_F(SupportTest, TheDeskLearnsWhoAsksAndNoSecrets) {
    EXPECT_EQ(VorlaSupport::GetActiveProviderName(), "HelpShift");
    VorlaSupport::Get()->InitializeProvider(DefaultSupportProvider());
    EXPECT_EQ(VorlaSupport::GetActiveProviderName(), "HelpShift") << "the first one stays";
    EXPECT_EQ(Told("installed").AsText(), "hold-on-zest");
    EXPECT_EQ(Told("configuration")["enableInAppNotification"].AsText(), "yes");
    EXPECT_TRUE(Told("configuration")["fullPrivacy"].IsNone());

    UserDetails::SetId("zest");
    EXPECT_EQ(Told("login")["userId"].AsText(), "zest");
    VorlaSupport::OnTokenReceived("0123456789abcdef");
    EXPECT_EQ(Told("pushToken").AsText(), "…cdef");
    // Takes out what was logged up to here: the list below must match exactly and has room for
    // just three complaints.
    m_phone.Logged();
    VorlaSupport::Login("zest", "", "a@b.example");
    VorlaSupport::ShowFAQQuestion("");
    VorlaSupport::ShowPrefillConversation("");
    EXPECT_THAT(m_phone.Logged(),
                ElementsAre(HasSubstr("Missing login credentials"), HasSubstr("without providing a question"),
                            HasSubstr("without providing a Prefilled Conversation")));
}

TEST_F(SupportTest, WhatElseItShallKnowIsAskedForEachTime) {
    int count = 0;
    HelpshiftSupportStrategy::UpdateMetadata().Add([&](ValueMap& metadata, std::vector<std::string>& tags) {
        // The second call adds nothing. If the tags of the first were kept, the last check would
        // still find one.
        if (++count == 2) return;
        metadata["truck"] = "Micro";
        tags.push_back("driver");
    });
    VorlaSupport::LeaveBreadcrumb("Race.Finished");
    VorlaSupport::ShowConversation();
    EXPECT_EQ(Told("configuration")["customMetadata"]["truck"].AsText(), "Micro");
    EXPECT_EQ(Told("configuration")["tags"][0].AsText(), "driver");
    EXPECT_EQ(Told("breadcrumbs")[0].AsText(), "Race.Finished");
    VorlaSupport::ShowConversation();
    EXPECT_TRUE(Told("configuration")["tags"].IsNone());
}

}  // namespace
