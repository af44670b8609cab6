/*
 * Gives the language system small sheets in a folder of the test phone and checks how it picks a
 * language, switches, looks up texts and falls back when something is lacking. The language is
 * chosen at the first use, not when the world is made, so a test can still change the host or the
 * sheets before it asks for anything. The last test leaves the fixture aside and compares the
 * game's own sheets.
 */
#include <gmock/gmock.h>

#include <optional>
#include <regex>
#include <set>

#include "engine/device/HostInfo.h"
#include "platform/TestPhone.h"
#include "platform/core/VorlaCore.h"
#include "platform/localisation/Language.h"
#include "platform/prefs/EnginePrefs.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Looks the text up while being told, which shows that the new language is in place before the
// announcement goes out.
struct Sign : Component {
    std::vector<std::string> m_heard;
    METHODS(ChangedLanguage)
    void ChangedLanguage(const std::string& code) { m_heard.push_back(code + " " + Language::Get("HELLO")); }
};
COMPONENT(Sign)

class LanguageTest : public testing::Test {
protected:
    LanguageTest() {
        SetHost("en", "US");
        WriteSettings(R"({ "sheetTitles": ["Main", "Extra"] })");
        WriteSheet("EN_Main", R"(<entry name="HELLO">Hello</entry>)");
        WriteSheet("EN_Extra", R"(<entry name="BYE">Bye</entry>)");
        WriteSheet("DE_Main", R"(<entry name="HELLO">Hallo</entry>)");
        WriteSheet("DE_Extra", R"(<entry name="BYE"/>)");
    }
    ~LanguageTest() override { SetAssetFolder(m_usualAssets); }

    static void SetHost(const char* language, const char* country) {
        TheHost().language = language;
        TheHost().country = country;
    }
    void WriteSettings(const std::string& json) { m_phone.Write("assets/languages/LocalizationSettings.json", json); }
    void WriteSheet(const std::string& name, const std::string& entries) {
        m_phone.Write("assets/languages/" + name + ".xml", "<entries>" + entries + "</entries>");
        SetAssetFolder(m_phone.File("assets"));
    }
    // Gives the languages that the game ships, in this order.
    void Ship(const std::vector<std::string>& codes) {
        std::string list;
        for (const std::string& code : codes) {
            list += (list.empty() ? "\"" : ", \"") + code + "\"";
            WriteSheet(code + "_Main", R"(<entry name="HELLO">)" + code + "</entry>");
        }
        WriteSettings(R"({ "sheetTitles": ["Main"], "availableLanguages": [)" + list + "] }");
    }

    // Remembered before the constructor's body points the global folder at the test's files; the
    // destructor puts it back for the tests that follow.
    const std::string m_usualAssets = AssetFolder();
    TestPhone m_phone;
    std::optional<World> m_world{std::in_place};
};

TEST_F(LanguageTest, StartsInTheDevicesLanguageAndSwitchesWithAnAnnouncement) {
    SetHost("de", "AT");
    // Has to exist before the first lookup, since loading the starting language is announced too.
    Sign& sign = Object::Create("sign").Add<Sign>();
    EXPECT_EQ(Language::Get("HELLO"), "Hallo");
    EXPECT_THAT(Language::GetLanguages(), ElementsAre("DE", "EN"));
    EXPECT_TRUE(Language::SwitchLanguage("en"));
    EXPECT_EQ(Language::CurrentLanguage(), LanguageCode::EN);
    EXPECT_EQ(VorlaCore::Localise("BYE", "Extra"), "Bye");
    EXPECT_THAT(sign.m_heard, ElementsAre("DE Hallo", "EN Hello"));
    EXPECT_EQ(EnginePrefs::Get().GetString("Tovk_lastLanguage"), "EN");

    m_phone.Logged();
    EXPECT_FALSE(Language::SwitchLanguage(LanguageCode::SV));
    EXPECT_THAT(m_phone.Logged(), ElementsAre("Could not switch from language EN to SV"));
    EXPECT_EQ(Language::Get("HELLO"), "Hello");
}

TEST_F(LanguageTest, ShowsAKeyWithoutTextAsItIs) {
    // Makes the language load now, so that anything it logs is gone before the checks.
    Language::CurrentLanguage();
    m_phone.Logged();
    EXPECT_EQ(Language::Get("NOBODY"), "NOBODY");
    EXPECT_EQ(Language::Get("HELLO", "Missing"), "HELLO");
    EXPECT_THAT(m_phone.Logged(), ElementsAre("Language key NOBODY does not exist in the sheet Main",
                                              "The sheet with title \"Missing\" does not exist!"));
    EXPECT_FALSE(Language::KeyExists("HELLO", "Missing"));
    EXPECT_TRUE(Language::KeyExists("HELLO"));
    EXPECT_EQ(VorlaCore::LocaliseFormat("HELLO", {1}), "Hello");
}

TEST_F(LanguageTest, ABrokenFileLeavesTheLanguageAsItWas) {
    EXPECT_EQ(Language::Get("HELLO"), "Hello");
    // DE_Main can still be read, so Hallo would turn up if the sheets were taken over one by one.
    WriteSheet("DE_Extra", "<entry");
    EXPECT_FALSE(Language::SwitchLanguage(LanguageCode::DE));
    EXPECT_EQ(Language::Get("HELLO"), "Hello");
    EXPECT_EQ(Language::CurrentLanguage(), LanguageCode::EN);
}

TEST_F(LanguageTest, TextsAreTrimmedAndUnescapedOnce) {
    // Reading the XML takes away one layer of escaping and the lookup one more, so the first word,
    // wrapped in three layers, comes out with one left. Unescaping until nothing changes would
    // give a bare less-than sign.
    WriteSheet("EN_Main", R"(<entry name="HELLO"> &amp;amp;lt; {0} &amp;quot;x&amp;quot; </entry>)");
    EXPECT_EQ(Language::Get("HELLO"), "&lt; {0} \"x\"");
    EXPECT_EQ(VorlaCore::LocaliseFormat("HELLO", {5}), "&lt; 5 \"x\"");
    m_phone.Logged();
    EXPECT_EQ(VorlaCore::LocaliseFormat("HELLO", {}), "&lt; {0} \"x\"");
    EXPECT_EQ(m_phone.Logged().size(), 1u);
}

struct ChoiceCase {
    std::vector<std::string> shipped;
    const char *language, *country, *script;
    LanguageCode chosen;
};
TEST_F(LanguageTest, PicksTheNearestLanguageThatTheGameHas) {
    for (const ChoiceCase& c : {
             // Country and script narrow the choice where they can. es with MX finds ES-MX, or
             // plain ES where that is not shipped; es alone takes the first Spanish one in shipped
             // order, ES-MX; sv has no relative here and falls back to EN.
             ChoiceCase{{"EN", "ES", "ES-MX"}, "es", "MX", "", LanguageCode::ES_MX},
             {{"EN", "ES"}, "es", "MX", "", LanguageCode::ES},
             {{"EN", "PT-PT"}, "pt", "BR", "", LanguageCode::PT_PT},  // stands in by the grouping
             {{"EN", "ZH-CN", "ZH-TW"}, "zh", "", "Hant", LanguageCode::ZH_TW},
             {{"EN", "ES-MX", "ES-419"}, "es", "", "", LanguageCode::ES_MX},
             {{"EN", "DE"}, "sv", "SE", "", LanguageCode::EN},
             {{"EN"}, "", "", "", LanguageCode::N},
         }) {
        Ship(c.shipped);
        m_world.reset();  // languages are looked for once a run
        m_world.emplace();
        VorlaCore::Create()->m_languageGroupings = {{"Portuguese", {"PT_BR", "PT_PT"}}};
        EXPECT_EQ(VorlaCore::GetBestAvailableLanguageCode(c.language, c.country, c.script), c.chosen)
            << c.language << " " << c.country << " " << c.script;
    }
}

// --- The game's own texts

std::set<std::string> PlacesIn(const std::string& text) {
    // A set ignores order and repeats: "{1} of {0}" matches "{0} of {1}", but "{0}" alone does
    // not.
    static const std::regex k_place("\\{[^}]*\\}");
    return {std::sregex_token_iterator(text.begin(), text.end(), k_place), {}};
}

TEST(LanguageFiles, EveryLanguageHasEveryTextWithTheSamePlaces) {
    const TestPhone phone;
    const World world;
    ASSERT_TRUE(Language::SwitchLanguage(LanguageCode::EN));
    // Kept as a value of its own, because the loop below switches the language away from English.
    const Language::Table english = Language::GetSheetEntries("Main");
    EXPECT_GT(english.size(), 800u);
    for (const std::string& code : Language::GetLanguages()) {
        ASSERT_TRUE(Language::SwitchLanguage(code)) << code;
        const Language::Table texts = Language::GetSheetEntries("Main");
        // Equal sizes, together with every English key being found, mean that no language has a
        // key too many.
        EXPECT_EQ(texts.size(), english.size()) << code;
        for (const auto& [key, text] : english) {
            const auto own = texts.find(key);
            // Stops the test here, as the lines after it read through the iterator.
            ASSERT_NE(own, texts.end()) << code << " lacks " << key;
            EXPECT_FALSE(own->second.empty()) << code << " " << key;
            EXPECT_EQ(PlacesIn(own->second), PlacesIn(text)) << code << " " << key;
        }
    }
}

}  // namespace
