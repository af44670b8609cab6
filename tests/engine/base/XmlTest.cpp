/*
 * Reads small XML texts and checks the tree that comes out, with the line each element starts on.
 * Broken texts must raise a ContentError that names the right line.
 */
#include <gmock/gmock.h>

#include "engine/base/Xml.h"

namespace {

TEST(Xml, GivesElementsAttributesAndLines) {
    const XmlElement truck = ParseXml(
        "<?xml version=\"1.0\"?>\n<!-- small -->\n<object name=\"Micro &amp; co\">\n"
        "  <Body\n    mass=\"1\"/> <Wheel/>\n  hi <![CDATA[<there>]]>\n  <Body mass=\"2\"/>\n</object>\n");
    EXPECT_EQ(truck.line, 3);
    EXPECT_EQ(*truck.Find("name"), "Micro & co");
    EXPECT_EQ(truck.Find("tag"), nullptr);
    ASSERT_EQ(truck.children.size(), 3u);
    EXPECT_EQ(truck.children[1].line, 5);
    EXPECT_EQ(truck.children[2].line, 7);
    EXPECT_EQ(truck.children[0].Get("mass"), "1");
    // Blanks around the text are dropped, and the CDATA part is joined on with its brackets taken
    // literally.
    EXPECT_EQ(truck.text, "hi<there>");
    // Compares formatted texts and not trees, since formatting may move elements to other lines.
    EXPECT_EQ(FormatXml(ParseXml(FormatXml(truck))), FormatXml(truck));
}

struct BrokenXml {
    const char* name;
    std::string text;
    int line;
};
class XmlErrors : public testing::TestWithParam<BrokenXml> {};

TEST_P(XmlErrors, NameTheLine) {
    try {
        ParseXml(GetParam().text);
        ADD_FAILURE() << "was read";
    } catch (const ContentError& error) {
        EXPECT_EQ(error.line, GetParam().line) << error.what();
    }
}

std::string Deep(int levels) {
    std::string text;
    for (int i = 0; i < levels; ++i) text += "<a>";
    for (int i = 0; i < levels; ++i) text += "</a>";
    return text;
}

INSTANTIATE_TEST_SUITE_P(Broken, XmlErrors,
                         testing::Values(BrokenXml{"NotClosed", "<a>\n<b>\n</a>", 3}, BrokenXml{"Empty", "", 1},
                                         BrokenXml{"AttributeTwice", "<a>\n<b x='1' x='2'/></a>", 2},
                                         BrokenXml{"TwoRoots", "<a/>\n\n<b/>", 3}, BrokenXml{"TooDeep", Deep(5000), 1}),
                         [](const auto& row) { return row.param.name; });

}  // namespace
