// What each age, and each answer to the consent dialog, lets the advert networks know.
#include <gtest/gtest.h>

#include "engine/scene/World.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/consent/ConsentManager.h"
#include "platform/consent/PrivacyConsent.h"
#include "platform/core/VorlaCore.h"

namespace {

using Types = PrivacyConsent::ConsentTypes;

// One player and what must hold after the consent flow. The start column comes last and has a
// default, so just the row about a failed start has to give it.
struct ConsentCase {
    const char* name;
    int age;             // group as stored
    const char* answer;  // to the dialog
    bool isCoppa, isFullPrivacy;
    std::optional<bool> isUntracked, isUntrackedByHyprMX;  // none: nobody has set that switch
    bool wasAsked;
    const char* start = "succeed";  // of the consent platform
};

class Consent : public testing::TestWithParam<ConsentCase> {
protected:
    // Takes the first entry of this type. Without one the result is empty, which the tests keep
    // apart from a switch that is set to false.
    static std::optional<bool> Switch(const std::string& network, Types type) {
        for (const auto& state : PrivacyConsent::GetStatusesForDps(network)) {
            if (state.Consent == type) return state.Allow;
        }
        return std::nullopt;
    }
    TestPhone m_phone;
};

TEST_P(Consent, SetsTheSwitches) {
    const ConsentCase& c = GetParam();
    // The age group is stored before the world starts, so the flow can find it without asking.
    m_phone.Write("engine.json", "{\"PlayerAgeGroup\": " + std::to_string(c.age) + "}");
    World world;
    world.Service<Phone>().SetNext("ConsentPlatform.Start", c.start);
    world.Service<Phone>().SetNext("ConsentPlatform.Ask", c.answer);
    // This gate does all it can to be shown: it wants to appear and says no age was chosen. The
    // stored age must be enough to keep it closed, since Show fails the test.
    class Gate final : public IAgeGate {  // for who was asked in an earlier run
        bool ShouldShowAgeGate() const override { return true; }
        bool HasSelectedAge() const override { return false; }
        AgeGroup GetAgeGroup() const override { return AgeGroup::None; }
        void Dismiss() override {}
        void Show() override { ADD_FAILURE() << "asked again"; }
        const char* Name() const override { return "Gate"; }
    } gate;
    VorlaCore::Create();
    ConsentManager& manager = *ConsentManager::Create();
    manager.Initialize({.AgeGate = &gate, .Age = std::make_unique<AgeLocalStorageStrategy>(), .IsCmpRequired = true});
    bool isDone = false;
    manager.StartRoutine(manager.StartConsentFlow([&] { isDone = true; }));
    // Up to 15 seconds of game time, in frames of 0.05.
    for (int i = 0; i < 300 && !isDone; ++i) world.Frame(0.05);
    ASSERT_TRUE(isDone);

    // An unset switch equals neither true nor false here, so these two must really have been set.
    EXPECT_EQ(Switch("AppLovin", Types::COPPA), c.isCoppa);
    EXPECT_EQ(Switch("AppLovin", Types::FullPrivacy), c.isFullPrivacy);
    EXPECT_EQ(Switch("AppLovin", Types::NoTracking), c.isUntracked);
    EXPECT_EQ(Switch("HyprMX", Types::NoTracking), c.isUntrackedByHyprMX);
    EXPECT_EQ(manager.CanResurfaceCMP(), c.wasAsked);
    // The id must be hidden exactly when HyprMX is untracked. With one refusal, AppLovin may track
    // and the id is hidden all the same.
    EXPECT_EQ(VorlaCore::AdvertisingIdentifier() == "00000000-0000-0000-0000-000000000000", c.isUntrackedByHyprMX)
        << "one no is enough to hide the phone's id";
}

// An unknown group is treated like a child. Group 1 is no child by these switches, but is
// untracked and not asked. If the platform fails to start or to ask, a grown-up gets the same
// strict switches as a child.
INSTANTIATE_TEST_SUITE_P(
    Of, Consent,
    testing::Values(
        ConsentCase{"AChild", 0, "succeed", true, true, true, true, false},
        ConsentCase{"AnAgeNobodyHas", 7, "succeed", true, true, true, true, false},
        ConsentCase{"AYoungTeenager", 1, "succeed", false, false, true, true, false},
        ConsentCase{"AnOlderTeenager", 2, "succeed", false, false, false, false, true},
        ConsentCase{"AGrownUpWhoRefusesOne", 3, R"(succeed {"HyprMX": false})", false, false, false, true, true},
        ConsentCase{"AGrownUpWhoRefusesAll", 3, "succeed none", false, false, true, true, true},
        ConsentCase{"AGrownUpWhomNobodyCouldAsk", 3, "succeed", true, true, true, true, false, "fail offline"},
        ConsentCase{"AGrownUpWhoseQuestionFailed", 3, "fail", true, true, true, true, false}),
    [](const auto& row) { return row.param.name; });

}  // namespace
