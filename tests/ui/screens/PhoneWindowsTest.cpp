// Opens every window of the phone over the game, in words of the game's languages.
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/scene/Resources.h"
#include "engine/ui/ScreenDriver.h"
#include "phone/PhoneWindow.h"
#include "platform/TestPhone.h"
#include "platform/localisation/Language.h"
#include "ui/framework/VorlaText.h"

namespace {

TEST(PhoneWindows, OpenAndClose) {
    TestPhone phone;
    World world;
    ScreenDriver player(world);
    ASSERT_TRUE(Language::SwitchLanguage(LanguageCode::DE));  // the longest words
    VorlaText::SetLocalisationSystem([](const std::string& key) { return Language::Get(key); },
                                     [](const std::string& key) { return Language::KeyExists(key); });
    int count = 0;
    // What the setup has logged is dropped here, so that the lines read after a window are blamed
    // on that window.
    phone.Logged();
    for (const std::string& file : AllAssetFiles(".xml", "phone/windows")) {
        const std::string name = std::filesystem::path(file).stem();
        if (!name.starts_with("Phone")) continue;  // a part of them
        ++count;
        // A list and not a single value: a window that answers twice, or not at all, fails the
        // comparison as well as one that gives another result.
        std::vector<PhoneResult> answers;
        PhoneWindow* window =
            PhoneWindow::Open({.window = name}, [&](const Outcome& outcome) { answers.push_back(outcome.result); });
        ASSERT_TRUE(window) << name;
        player.Wait(0.5);
        player.Picture(name);
        window->Close("cancel");
        player.Wait(0.5);
        EXPECT_EQ(answers, std::vector{PhoneResult::Cancel}) << name;
        for (const std::string& line : phone.Logged()) ADD_FAILURE() << name << ": " << line;
    }
    // Without this the test would pass if the folder held no file whose name begins with "Phone",
    // for then nothing in the loop is checked.
    EXPECT_GE(count, 3);
}

}  // namespace
