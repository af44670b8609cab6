#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "engine/base/Text.h"

namespace {

TEST(Text, CountsAndCutsWholeCharacters) {
    const std::string_view text = "aЖ😀b";  // 1, 2, 4 and 1 bytes; 1, 1, 2 and 1 units
    EXPECT_EQ(Utf16Length(text), 5u);
    EXPECT_EQ(CutToUtf16(text, 3), "aЖ");
    EXPECT_EQ(CutToUtf16(text, 4), "aЖ😀");
    EXPECT_EQ(CutToUtf16(text, 99), text);
    EXPECT_EQ(CutToBytes(text, 2), "a");
    EXPECT_EQ(CutToBytes(text, 6), "aЖ");
    EXPECT_EQ(CutToBytes(text, 7), "aЖ😀");
    EXPECT_EQ(CutToBytes(text, 0), "");
}

TEST(Text, ReadsBrokenBytesOneByOne) {
    std::string read;
    const std::string_view broken = "a\xC3(\xED\xA0\x80\xF0\x9F\x98";  // cut, a lone surrogate, cut at the end
    for (size_t at = 0; at < broken.size();) AppendCharacter(read, NextCharacter(broken, at));
    EXPECT_EQ(read, "a\uFFFD(\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD");
}

TEST(Text, ChangesCaseInEveryScript) {
    EXPECT_EQ(UpperCase("micro größe çé жук ωμέγα"), "MICRO GRÖSSE ÇÉ ЖУК ΩΜΈΓΑ");
    EXPECT_EQ(LowerCase("ÀЖİ1"), "àжi1");
    EXPECT_TRUE(EqualIgnoringCase("Жук", "жУК"));
    for (const char32_t c : {U'a', U'Z', U'7', U'é', U'Ж', U'中', U'あ'}) EXPECT_TRUE(IsLetterOrDigit(c));
    for (const char32_t c : {U' ', U'_', U'-', U'…', U'😀', U'\u00A0'}) EXPECT_FALSE(IsLetterOrDigit(c));
}

TEST(Text, SortsAsPeopleDo) {
    const std::vector<std::string> wanted = {"", "_x", "10", "9", "ab", "Ab", "äb", "abc", "Ac", "b", "ж", "Ж"};
    std::vector<std::string> names(wanted.rbegin(), wanted.rend());
    std::ranges::sort(names, PeoplesOrder());
    EXPECT_EQ(names, wanted);
}

}  // namespace
