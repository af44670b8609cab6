/*
 * Turns small pieces of screen markup into templates, clones them into a world and checks what
 * came out. Elements with an id must land in the fields of the screen's class, attributes must set
 * its values, and calls must reach the copy. Markup that doesn't fit must throw a ContentError
 * that names file and line. Places written in an "at" attribute are compared with the pixels they
 * give. All the tests go through Parse, which wraps the markup in a screen of class
 * FileTestScreen, so that class's required title has to be there unless its absence is the point.
 */
#include <gmock/gmock.h>

#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/ScreenFile.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UISystem.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// BUTTON_OK is accepted as an attribute value below, and the near miss BUTTON_K must be refused.
ENUM(FileTestKeys, None, BUTTON_OK)

struct FileTestScreen : UIComponent {
    struct Tuning {
        float m_force = 1;
        FIELDS(m_force)
    };
    Ref<UIText> m_title;
    Ref<UIImage> m_bar;
    // A list takes all elements with its id, in the order of the file: two buttons called "tabs"
    // give two entries.
    std::vector<Ref<UIButton>> m_tabs;
    Ref<Object> m_badge;
    // Reached from markup with a dotted attribute: advanced.force sets m_force in here.
    Tuning m_advanced;
    FileTestKeys m_key = FileTestKeys::None;
    // Starts at a value that no tab passes, so a call that never came can't look like tab 0.
    int m_shown = -1;
    void OnTabSelected(int index) { m_shown = index; }
    FIELDS_AFTER(UIComponent, m_title, m_bar, m_tabs, m_badge, m_advanced, m_key)
    METHODS(OnTabSelected)
    MARKS({"m_title", FieldMark::Required})
};
COMPONENT(FileTestScreen)

struct ScreenFile : testing::Test {
    World world;
    ScreenFile() { world.Service<UISystem>().SetScreenSize({1280, 720}); }
    static std::unique_ptr<Object> Parse(const std::string& inside, const std::string& attributes = "") {
        return ParseTemplate("<screen class='FileTestScreen'" + attributes + ">\n" + inside + "</screen>", "test.xml");
    }
};

// An id that matches no field, like noField, is no error: the element is made all the same and can
// be found by its name.
TEST_F(ScreenFile, IdsFillTheFieldsOfTheClassAbove) {
    const auto file = Parse(R"x(<text id="title"/><use part="bar" id="bar"/><use part="badge" id="badge"/>
        <group><button id="tabs" call="OnTabSelected(0)"/><button id="tabs" call="OnTabSelected(1)"/></group>
        <image id="noField" name="other"/>)x",
                            " advanced.force='40' key='BUTTON_OK' order='12'");
    Object& object = Clone(*file);
    const auto& screen = *object.Find<FileTestScreen>();
    EXPECT_EQ(object.Name(), "test") << "a screen is called like its file";
    EXPECT_EQ(screen.m_title->GetObject().Name(), "title");
    EXPECT_EQ(screen.m_bar->m_fill, ImageFill::Row) << "the filling of the bar, not its trough";
    EXPECT_EQ(screen.m_badge->Name(), "badge");
    EXPECT_EQ(screen.m_advanced.m_force, 40);
    EXPECT_EQ(screen.m_key, FileTestKeys::BUTTON_OK);
    EXPECT_EQ(object.Find<Canvas>()->SortingOrder(), 12);
    EXPECT_TRUE(object.FindInTree("other"));

    ASSERT_EQ(screen.m_tabs.size(), 2u);
    // The handler was named in the template, yet it has to change the m_shown of the cloned
    // screen. The second tab is used because its argument differs from that of the first.
    screen.m_tabs[1]->m_onClick.Invoke();
    EXPECT_EQ(screen.m_shown, 1) << "and it calls the copy, not the template";
}

TEST_F(ScreenFile, RefusesWhatIsUnknownOrMissingWithFileAndLine) {
    struct Case {
        const char *inside, *message;
    };
    for (const Case& c :
         {Case{"<image/>", "test.xml:1: FileTestScreen: m_title: must not be empty"},
          Case{"<text id='title' colour='red'/>", "test.xml:2: <text> has no 'colour'"},
          Case{"<text id='title'/>\n<button call='OnTabSelect(1)'/>",
               "test.xml:3: there is no method 'OnTabSelect(1)'"},
          Case{"<text id='title'/><image sprite='limme'/>", "test.xml:2: UIImage.m_sprite: no picture 'limme'"},
          Case{"<text id='title'/><group class='FileTestScreen' key='BUTTON_K'/>", "\"BUTTON_K\" is no FileTestKeys"},
          Case{"<text id='title' style='inkk30'/>", "there is no style 'inkk30'"},
          Case{"<text id='title'/><use part='lim'/>", "test.xml:2: there is no part 'lim'"},
          Case{"<text id='title'/><use part='lime' txt='a'/>", "has no 'txt'"},
          Case{"<text id='title'/><use part='lime' call='Nope'/>", "there is no method 'Nope'"},
          Case{"<text id='title'>Hello</text>", "text=\"Hello\""},
          Case{"<text id='title' color='nvy'/>", "there is no colour 'nvy'"},
          Case{"<text id='title' at='tl 4 5 6'/>", "test.xml:2: at=\"tl 4 5 6\" can't be read"},
          Case{"<image id='title'/>", "'title' has nothing that fits FileTestScreen.m_title"},
          Case{"<text id='title'><anim><state name='A'><event call='Nope'/></state></anim></text>",
               "its animation calls 'Nope'"}}) {
        // Parse must throw. If it returns, the case is reported with its markup and the loop goes
        // on to the next one. The message has to begin with the file even where the expected piece
        // doesn't show it.
        try {
            Parse(c.inside);
            ADD_FAILURE() << "accepted: " << c.inside;
        } catch (const ContentError& error) {
            EXPECT_THAT(error.what(), AllOf(StartsWith("test.xml:"), HasSubstr(c.message)))
                << "also for faults in parts";
        }
    }
}

// Pixels count from the lower left corner with y upwards. "tl 40 -24 260 48" has its top at 720 -
// 24 = 696 and so its bottom at 648. "br -23 22 440 97" starts at 1280 - 23 - 440 = 817. Two
// numbers alone are a size in the middle: (1280 - 560) / 2 = 360. After "fill" come the margins
// left, bottom, right and top: 1280 - 8 - 10 = 1262 wide and 720 - 9 - 11 = 700 high.
TEST_F(ScreenFile, PlacesAreReadAsTheyAreWritten) {
    struct Case {
        const char* at;
        Rect pixels;  // on 1280 x 720
    };
    for (const Case& c : {Case{"tl 40 -24 260 48", {40, 648, 260, 48}}, Case{"br -23 22 440 97", {817, 22, 440, 97}},
                          Case{"c 10 0 200 20", {550, 350, 200, 20}}, Case{"560 444", {360, 138, 560, 444}},
                          Case{"fill 8 9 10 11", {8, 9, 1262, 700}}, Case{"fill", {0, 0, 1280, 720}},
                          Case{"bottom 90 200", {0, 90, 1280, 200}}, Case{"top 90 200", {0, 430, 1280, 200}},
                          Case{"right 10 50", {1220, 0, 50, 720}}}) {
        // The template dies at the end of this statement and the copy lives on in the world. The
        // search stays inside this copy, because earlier ones with an "it" of their own are still
        // there.
        Object& object = Clone(*Parse("<text id='title'/><image name='it' at='" + std::string(c.at) + "'/>"));
        EXPECT_EQ(RectOf(*object.FindInTree("it")).ScreenRect(), c.pixels) << c.at;
    }
}

}  // namespace
