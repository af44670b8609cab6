/*
 * Lays out texts in boxes of known size and checks the lines, the width, the shown font size and
 * the mesh that come of it. The fixture puts a canvas into a world, Make hangs a text under it,
 * and LinesOf turns the line ranges back into strings that can be compared. A test changes one
 * property of a text at a time and asks again, so the layout has to follow each change. Upper case
 * is checked apart, without a world.
 */
#include <gmock/gmock.h>

#include "engine/base/Text.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UISystem.h"
#include "engine/ui/UIText.h"

using testing::ElementsAre;

namespace {

struct Words : testing::Test {
    World world;
    Object& canvas = Object::Create("Canvas");
    Words() { canvas.Add<Canvas>(); }
    UIText& Make(const std::string& text, Vec2 size, float fontSize = 30) {
        Object& object = Object::Create("Text", {.parent = &canvas});
        object.Add<RectTransform>().SetSize(size);
        UIText& made = object.Add<UIText>();
        made.SetText(text);
        made.SetFontSize(fontSize);
        return made;
    }
    // A line is a range of bytes in the text and may take in the space or line break it ended at,
    // which is trimmed here. The dots aren't part of the text, so they are added from the flag.
    static std::vector<std::string> LinesOf(const UIText& text) {
        std::vector<std::string> lines;
        for (const UIText::Line& line : text.Lines()) {
            std::string shown = text.GetText().substr(line.start, line.end - line.start);
            while (!shown.empty() && (shown.back() == ' ' || shown.back() == '\n')) shown.pop_back();
            lines.push_back(shown + (line.hasDots ? "…" : ""));
        }
        return lines;
    }
};

TEST_F(Words, BreakIntoAsFewLinesAsWillDoAllAboutAsLong) {
    UIText& text = Make("one two three four five six", {300, 100});
    EXPECT_THAT(LinesOf(text), ElementsAre("one two three", "four five six"));
    // With the default alignment six words were split three and three. Here the first line takes
    // as many as fit and leaves one for the second.
    text.SetAlignment(TextAlignment::MiddleLeft);  // a paragraph fills its lines
    EXPECT_THAT(LinesOf(text), ElementsAre("one two three four five", "six"));
    text.SetText("one\n\ntwo");
    EXPECT_THAT(LinesOf(text), ElementsAre("one", "", "two"));
}

TEST_F(Words, AreCutOrShrunkToTheirBox) {
    UIText& text = Make("Avalanche Hall", {120, 40});
    text.SetWrap(TextWrap::Ellipsis);
    // The dots need room too: seven letters and the dots here, eight letters when the text is just
    // cut off below.
    EXPECT_THAT(LinesOf(text), ElementsAre("Avalanc…"));
    EXPECT_LE(text.Lines()[0].width, 120);
    text.SetWrap(TextWrap::Truncate);
    EXPECT_THAT(LinesOf(text), ElementsAre("Avalanch"));
    text.GetRectTransform().SetSize({5, 40});  // narrower than the dots
    text.SetWrap(TextWrap::Ellipsis);
    EXPECT_THAT(LinesOf(text), ElementsAre(""));

    UIText& fitted = Make("Avalanche Hall", {140, 30}, 40);
    // Lets the text shrink down to 12. It has to end below 30 to fit a box 30 high, though it asks
    // for 40.
    fitted.m_smallestSize = 12;
    EXPECT_THAT(LinesOf(fitted), ElementsAre("Avalanche Hall"));
    EXPECT_LT(fitted.ShownSize(), 30);
    EXPECT_LE(fitted.Lines()[0].width, 140.1f);
}

TEST_F(Words, HaveOneQuadForEachCharacterInTwoScripts) {
    for (const char* words : {"a b", "Ёж!", "AV"}) {
        UIText& text = Make(words, {400, 40});
        size_t count = 0;
        // Moves on by whole characters, not bytes: "Ёж!" has 5 bytes and 3 characters. The space
        // in "a b" counts as well, so it must have a quad of its own.
        for (size_t at = 0; at < text.GetText().size(); ++count) NextCharacter(text.GetText(), at);
        EXPECT_EQ(text.GetMesh().QuadCount(), count) << words;
    }
    // Letters that the font lacks come from another one, as tall as its own.
    const auto heightOf = [&](const char* letter) {
        const UIMesh& mesh = Make(letter, {400, 100}, 60).GetMesh();
        // The first two corners of a quad lie one above the other, so their distance is the height
        // of the letter.
        return mesh.vertices[1].position.y - mesh.vertices[0].position.y;
    };
    // The two letters look alike, but the first is Latin and the second Cyrillic.
    EXPECT_NEAR(heightOf("H"), heightOf("Н"), 2);
}

TEST_F(Words, TheirMeasuresAreThoseOfTheTextAloneWhateverTheScreen) {
    UIText& text = Make("Hello", {400, 100});
    const Vec2 preferred = text.PreferredSize();
    // The tightest box there is: a measure only slightly too small would break the word or push it
    // onto a second line.
    text.GetRectTransform().SetSize(preferred);
    EXPECT_EQ(text.Lines().size(), 1u) << "a text fits into its own size";
    world.Service<UISystem>().SetScreenSize({2560, 1440});
    EXPECT_EQ(text.PreferredSize(), preferred);
    world.Service<UISystem>().SetScreenSize({1280, 720});
}

TEST(UpperCase, KnowsMoreThanAscii) {
    // "ß" has no single capital here and becomes two letters, so the result can have more
    // characters than the text.
    EXPECT_EQ(UpperCase("Größe, łódź, Ёлки-мопед, œuf, ÿ"), "GRÖSSE, ŁÓDŹ, ЁЛКИ-МОПЕД, ŒUF, Ÿ");
}

}  // namespace
