/*
 * Serves values from a file, runs the analytics facade against them and checks what the game then
 * reads. A TestRun is one start of the game: it scripts the fetch, hooks the events and calls
 * Init, after which frames must pass before the values arrive. Several runs in one test share the
 * phone's folder, so what an earlier run stored is there for the next. The last part writes values
 * into fields of a small component, or sends them to it as messages.
 */
#include <gmock/gmock.h>

#include "engine/base/Json.h"
#include "engine/scene/World.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/analytics/RemoteConfiguration.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Tuned : public Component {
public:
    float m_speed = 1;
    bool m_isOn = false;
    std::string m_name = "old";
    std::vector<std::string> m_messages;
    // These fields and SetAttribute are what the values below reach by name. m_messages is left
    // out, as it is just the record of what SetAttribute was sent.
    FIELDS_AFTER(Component, m_speed, m_isOn, m_name)
    METHODS(SetAttribute)
    void SetAttribute(std::string text) { m_messages.push_back(text); }
};
COMPONENT(Tuned)

struct TestRun {
    World world;
    std::vector<std::string> events;

    // The outcome and the handlers must be in place before Init, which starts the fetch.
    explicit TestRun(const char* outcome = "succeed") {
        VorlaCore::Create();
        world.Service<Phone>().SetNext("RemoteValues.Fetch", outcome);
        auto& analytics = *VorlaAnalytics::Create();
        analytics.ABTestDataFinished.Add([this] { events.push_back("finished"); });
        analytics.ABTestDataReceived.Add([this] { events.push_back("received"); });
        analytics.ABTestDataPrepare.Add([this] { events.push_back("prepare"); });
        RemoteConfiguration::Get().OnFirebaseRemoteConfigReceived.Add(
            [this](const auto& data) { events.push_back(data ? "fetched again" : "fetched"); });
        analytics.Init({});
    }
    void Wait(double seconds) {
        for (int i = 0; i < seconds * 50; ++i) world.Frame(0.02);
    }
};

class RemoteValuesTest : public testing::Test {
protected:
    // Call it before the run that is to fetch the values.
    void Serve(const char* values) { m_phone.Write("phone/remote-values.json", values); }
    TestPhone m_phone;
};

TEST_F(RemoteValuesTest, AreFetchedThenActiveAndThereAtTheNextStart) {
    Serve(R"({"UpgradeCostMultiplier": 0.5, "PlayerCohort": "lemons"})");
    {
        // The inner block ends the first run before the second starts on the same folder.
        TestRun run;
        EXPECT_EQ(VorlaAnalytics::GetABTestAttributeString("PlayerCohort", "none"), "none");
        run.Wait(0.2);
        EXPECT_FALSE(VorlaAnalytics::HasReceivedABTestData());
        run.Wait(0.5);
        EXPECT_TRUE(VorlaAnalytics::HasReceivedABTestData());
        EXPECT_THAT(run.events, ElementsAre("fetched", "prepare", "received", "finished"));
        EXPECT_EQ(VorlaAnalytics::GetABTestAttributeFloat("UpgradeCostMultiplier", 0), 0.5f);
        // This key wasn't served. The 6 shows that the game's own economy value goes before the
        // fallback 2 of the caller.
        EXPECT_EQ(VorlaAnalytics::GetABTestAttributeInt("SessionsBeforeFirstAd", 2), 6) << "as economy.json has it";
        EXPECT_EQ(
            ParseJson(VorlaAnalytics::GetABTestAttributeString("GiftManagerConfig", ""))["GiftRewardAmount"].AsInt(),
            250);
    }
    Serve(R"({"PlayerCohort": "limes"})");
    TestRun run("silent");
    // Read before a frame has passed and with a fetch that stays silent, so "lemons" can only come
    // from what the first run stored. The newly served "limes" must not show.
    EXPECT_EQ(VorlaAnalytics::GetABTestAttributeString("PlayerCohort", "none"), "lemons");
    run.Wait(1);
    EXPECT_THAT(run.events, IsEmpty());
}

TEST_F(RemoteValuesTest, AFailedFetchChangesNothingAndTellsTheGameNothing) {
    TestRun run("fail");
    run.Wait(1);
    // This event tells that the fetch is over, not that it went well; the three events about
    // received data are missing.
    EXPECT_THAT(run.events, ElementsAre("fetched"));
    EXPECT_FALSE(VorlaAnalytics::HasReceivedABTestData());
    // The scripted failure is used up, so this fetch succeeds. The second call comes while it is
    // still under way and adds no further "fetched".
    RemoteConfiguration::Get().Refresh();
    RemoteConfiguration::Get().Refresh();  // one at a time
    run.Wait(1);
    EXPECT_THAT(run.events, ElementsAre("fetched", "fetched", "prepare", "received", "finished"));
}

struct ReadCase {
    const char *name, *text;
    int32_t asInt;  // with the fallback 5
    bool asBool;    // with the fallback false
    float asFloat;  // with the fallback 0.25
};
class RemoteValue : public RemoteValuesTest, public testing::WithParamInterface<ReadCase> {};

TEST_P(RemoteValue, ReadsAsItsTypeOrIsTheFallback) {
    // The value is served as a JSON string, so even a number has to be read out of text.
    Serve(ToJson(ValueMap{{"key", GetParam().text}}).c_str());
    TestRun run;
    run.Wait(1);
    EXPECT_EQ(VorlaAnalytics::GetABTestAttributeInt("key", 5), GetParam().asInt);
    EXPECT_EQ(VorlaAnalytics::GetABTestAttributeBool("key", false), GetParam().asBool);
    EXPECT_EQ(VorlaAnalytics::GetABTestAttributeFloat("key", 0.25f), GetParam().asFloat);
}

// Spaces around a number are ignored and TRUE counts in capitals. 1.5 is not cut to 1 for an
// integer but gives the fallback 5. 9999999999 is above the int32 limit of 2147483647, so it too
// gives 5, while a float can hold it, rounded.
INSTANTIATE_TEST_SUITE_P(Text, RemoteValue,
                         testing::Values(ReadCase{"Seven", " 7 ", 7, false, 7}, ReadCase{"Empty", "", 5, false, 0.25f},
                                         ReadCase{"Word", "many", 5, false, 0.25f},
                                         ReadCase{"Capitals", "TRUE", 5, true, 0.25f},
                                         ReadCase{"Fraction", "1.5", 5, false, 1.5f},
                                         ReadCase{"TooLarge", "9999999999", 5, false, 9999999999.f}),
                         [](const auto& row) { return std::string(row.param.name); });

TEST_F(RemoteValuesTest, WhatCannotBeMeantLeavesTheGamesOwn) {
    struct Case {
        const char *key, *value, *used;
    };
    // The game's own gift settings. Case keeps bare pointers, so this string and the next must
    // outlive the loop.
    const std::string gift = R"({"GiftRewardAmount":250,"ConsecutiveGiftRewardAmount":60,"ConsecutiveGiftCooldown":4})";
    const std::string other =
        R"({"GiftRewardAmount":300,"ConsecutiveGiftRewardAmount":60,"ConsecutiveGiftCooldown":6})";
    // The first pass stores a gift of 300, yet the refused ones after it must give 250: a bad
    // value falls back to the game's own and not to the last good one. One bad field is enough to
    // refuse the whole object. 2147483653 is 2^31 + 5 and doesn't fit an int32. For the multiplier
    // -0.1 is still taken, but -1000 and NaN give 0. The last key isn't taken at all, so the
    // caller's "none" comes back.
    for (const Case& c :
         {Case{"GiftManagerConfig", other.c_str(), other.c_str()},
          Case{"GiftManagerConfig", R"({"GiftRewardAmount":-500})", gift.c_str()},
          Case{"GiftManagerConfig", R"({"GiftRewardAmount":2147483653})", gift.c_str()},
          Case{"GiftManagerConfig", R"({"GiftRewardAmount":"x"})", gift.c_str()},
          Case{"GiftManagerConfig", R"({"GiftRewardAmount":250)", gift.c_str()},
          Case{"QuestManagerConfig", R"({"quests":[{"reward":{"hardCurrency1":5}}]})",
               R"({"quests":[{"reward":{"hardCurrency1":5}}]})"},
          Case{"UpgradeCostMultiplier", "-0.1", "-0.1"}, Case{"UpgradeCostMultiplier", "-1000", "0"},
          Case{"UpgradeCostMultiplier", "NaN", "0"}, Case{"Game.Currency.m_maxCurrency", "5", "none"}}) {
        Serve(ToJson(ValueMap{{c.key, c.value}}).c_str());
        TestRun run;
        run.Wait(1);
        EXPECT_EQ(VorlaAnalytics::GetABTestAttributeString(c.key, "none"), c.used) << c.key << " = " << c.value;
    }
}

TEST_F(RemoteValuesTest, ReachFieldsOfLivingObjects) {
    // A key names object, component and field. What follows the field, as in ".more", is ignored,
    // and an object that doesn't exist does no harm.
    Serve(R"({"Lorry.Tuned.m_speed": 3.5, "Lorry.Tuned.m_isOn.more": "True", "Lorry.Tuned.m_name": "new",
              "Tuned.m_speed": "fast", "Nobody.Tuned.m_speed": 4})");
    TestRun run;
    auto& lorry = Object::Create("Lorry").Add<Tuned>();
    auto& own = Object::Create("Tuned").Add<Tuned>();
    run.Wait(1);
    VorlaAnalytics::AutoApplyABTestAttributes();
    EXPECT_EQ(lorry.m_speed, 3.5f);
    EXPECT_TRUE(lorry.m_isOn);
    EXPECT_EQ(lorry.m_name, "old") << "texts are never set this way";
    EXPECT_EQ(own.m_speed, 1) << "'fast' is no number";
    VorlaAnalytics::ApplyABTestAttributes("Lorry");
    // Messages carry field and value as text, so here the name does arrive, and "True" keeps its
    // spelling. Just the object that was named gets them.
    EXPECT_THAT(lorry.m_messages, ElementsAre("m_speed.3.5", "m_isOn.True", "m_name.new"));
    EXPECT_THAT(own.m_messages, IsEmpty());
}

}  // namespace
