#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "phone/AppPlatform.h"
#include "phone/Phone.h"

using testing::ElementsAre;

namespace {

class PhoneTest : public testing::Test {
protected:
    PhoneTest() {
        TheHost().phoneFolder = testing::TempDir() + "phone" + std::to_string(getpid());
        SetLogConsole(false);
    }
    ~PhoneTest() override {
        std::filesystem::remove_all(TheHost().phoneFolder);
        SetLogConsole(true);
    }

    // What the check answered within a second.
    std::vector<std::string> Check(World& world, double timeout = 0) {
        std::vector<std::string> answers;
        auto& phone = world.Service<Phone>();
        std::function<void(const DependencyStatus&)> onAnswer = [&](DependencyStatus status) {
            answers.push_back(EnumName(status));
        };
        if (timeout > 0) onAnswer = WithTimeout(phone, timeout, DependencyStatus::Unknown, onAnswer);
        phone.GetAppPlatform().CheckDependencies(onAnswer);
        EXPECT_TRUE(answers.empty());  // never inside the call
        for (int i = 0; i < 50; ++i) world.Frame(0.02);
        return answers;
    }
};

TEST_F(PhoneTest, TheScriptDecidesInTurnAndThenAllIsWell) {
    WriteFile(TheHost().phoneFolder + "/outcomes.json",
              R"({ "AppPlatform.CheckDependencies": ["fail Outdated", "silent"] } // test)");
    World world;
    world.SetTimeScale(0);
    EXPECT_THAT(Check(world), ElementsAre("Outdated"));
    EXPECT_THAT(Check(world), ElementsAre());
    EXPECT_THAT(Check(world), ElementsAre("Available"));
    world.Service<Phone>().SetNext("AppPlatform.CheckDependencies", "cancel");
    EXPECT_THAT(Check(world), ElementsAre("Unknown"));
}

TEST_F(PhoneTest, ATimeoutEndsInOneAnswerWhateverThePhoneDoes) {
    World world;
    EXPECT_THAT(Check(world, 0.5), ElementsAre("Available"));
    world.Service<Phone>().SetNext("AppPlatform.CheckDependencies", "silent");
    EXPECT_THAT(Check(world, 0.5), ElementsAre("Unknown"));
}

TEST_F(PhoneTest, ABrokenScriptIsAnErrorInTheLogAndThePhoneWorks) {
    WriteFile(TheHost().phoneFolder + "/outcomes.json", R"({ "AppPlatform.CheckDependencies": "explode" })");
    std::vector<std::string> errors;
    const LogListener listener([&](const LogLine& line) { errors.push_back(line.text); });
    World world;
    EXPECT_THAT(Check(world), ElementsAre("Available"));
    EXPECT_THAT(errors, ElementsAre(testing::HasSubstr("'explode' is no outcome")));
}

TEST_F(PhoneTest, ServicesRememberFromRunToRun) {
    {
        World world;
        EXPECT_TRUE(world.Service<Phone>().Save("store", {{"receipts", ValueList{"a", "b"}}}));
    }
    World world;
    EXPECT_EQ(world.Service<Phone>().Load("store").At("receipts").Size(), 2u);
    EXPECT_TRUE(world.Service<Phone>().Load("other").IsEmpty());
}

}  // namespace
