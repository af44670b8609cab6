// Opens and closes every screen, popup and overlay that has a file, as the game
// does, and wants no error in the log.
#include <gtest/gtest.h>

#include <set>

#include "engine/base/Xml.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/ScreenDriver.h"
#include "platform/TestPhone.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/framework/VorlaText.h"

namespace {

TEST(EveryScreen, OpensAndCloses) {
    TestPhone phone;
    World world;
    ScreenDriver player(world);
    std::vector<std::string> errors;
    // Listens before the manager is cloned and refers to the list above, which therefore has to be
    // declared first and outlive it.
    const LogListener listener([&](const LogLine& line) {
        if (line.kind >= LogKind::Error) errors.push_back(line.text);
    });
    auto* manager = Clone(*FindTemplate("screens")).Find<VorlaScreenManager>();
    // Guards the loop below, which would pass quietly over a table that lost entries. Whoever adds
    // or removes a screen changes this number.
    ASSERT_EQ(manager->m_screens.size() + manager->m_popups.size() + manager->m_overlays.size(), 98u);
    player.Wait(1);
    errors.clear();  // of what is made ahead of time and has no file yet

    // One index runs through screens, popups and overlays alike, and None marks its end. The value
    // carries its enum's type, which tells them apart.
    for (int index = 0; VorlaScreenManager::ResourceIndexToEnum(index) != ScreenNames::None; ++index) {
        const EnumValue name = VorlaScreenManager::ResourceIndexToEnum(index);
        const std::string text = name.type->TextOf(name.number);
        // Names in the table that have no file yet are passed over.
        if (FindAssetFile(text, ".xml").empty()) continue;
        if (text.starts_with("FTUE")) {  // tutorials explain what they find there
            const bool isAtHome = text.starts_with("FTUE_HTW");
            EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen,
                                             isAtHome ? ScreenNames::MainScreen : ScreenNames::VehicleSelect);
            player.Wait(2);
            // Errors from going to the screen behind are dropped, so that they aren't blamed on
            // the tutorial.
            errors.clear();
        }
        // Compares addresses, which works because each enum has a single type description.
        const bool isScreen = name.type == &EnumTypeOf(ScreenNames{});
        const bool isPopup = name.type == &EnumTypeOf(PopupNames{});
        EventRouter::Global().RouteEvent(isScreen  ? VorlaUIEventCode::GoToScreen
                                         : isPopup ? VorlaUIEventCode::OpenPopup
                                                   : VorlaUIEventCode::OpenOverlay,
                                         name);
        player.Wait(3);  // all that flies in has arrived
        const VorlaScreenBase* screen = manager->FindScreen(name);
        // Asks whether it was ever open, not whether it still is, so one that closes by itself
        // within the 3 s passes too.
        EXPECT_TRUE(screen && screen->WasEverOpen()) << text;
        // A screen gives way to the next one, but popups and overlays would stay open over those
        // that follow.
        if (!isScreen)
            EventRouter::Global().RouteEvent(isPopup ? VorlaUIEventCode::ClosePopup : VorlaUIEventCode::CloseOverlay,
                                             name);
        player.Wait(1);
        // Taking the errors empties the list for the next name. ADD_FAILURE doesn't stop the test,
        // so one run reports them for all names.
        for (const std::string& error : std::exchange(errors, {})) ADD_FAILURE() << text << ": " << error;
    }
}

TEST(EveryScreen, SpeaksAllLanguages) {
    TestPhone phone;
    World world;
    for (const char* language : {"EN", "DE", "ES", "FR", "PT-BR", "RU"}) {
        const std::string file = FindAssetFile("languages/" + std::string(language) + "_Main", ".xml");
        std::set<std::string> known;
        for (const XmlElement& entry : ParseXml(ReadText(file), file).children) known.insert(entry.Get("name"));
        // A file that was read wrongly or is nearly empty stops the test here, instead of failing
        // once for each text.
        ASSERT_GT(known.size(), 800u) << language;
        for (int index = 0; VorlaScreenManager::ResourceIndexToEnum(index) != ScreenNames::None; ++index) {
            const EnumValue name = VorlaScreenManager::ResourceIndexToEnum(index);
            const std::string screen = name.type->TextOf(name.number);
            if (FindAssetFile(screen, ".xml").empty()) continue;
            // Looks at the templates without opening them. Inactive texts are included, since they
            // may be shown later.
            for (const VorlaText* text : FindTemplate(screen)->FindAllInChildren<VorlaText>(Inactive::Include)) {
                const LocalisationKeys key = text->m_localisationKey;
                if (!text->m_isLocalised) continue;
                // A custom key is spelled out in the text itself; for the others the enum's name
                // is the key in the language file.
                const std::string words = key == LocalisationKeys::Custom ? text->m_customKey : EnumName(key);
                EXPECT_TRUE(known.contains(words)) << screen << " has no words in " << language << " for " << words;
            }
        }
    }
}

}  // namespace
