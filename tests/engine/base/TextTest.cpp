/*
 * Holds the text helpers to strings that mix one-byte to four-byte UTF-8 characters. Cutting drops
 * a character that doesn't fit whole, broken input turns into U+FFFD instead of stopping the read,
 * and case and order reach beyond ASCII. The tests share no state.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "engine/base/Text.h"

namespace {

TEST(Text, CountsAndCutsWholeCharacters) {
    const std::string_view text = "aЖ😀b";  // 1, 2, 4 and 1 bytes; 1, 1, 2 and 1 units
    EXPECT_EQ(Utf16Length(text), 5u);
    // The emoji fills units 3 and 4, so a limit of 3 falls inside it and drops it whole.
    EXPECT_EQ(CutToUtf16(text, 3), "aЖ");
    EXPECT_EQ(CutToUtf16(text, 4), "aЖ😀");
    EXPECT_EQ(CutToUtf16(text, 99), text);
    // Ж ends at byte 3 and the emoji at byte 7: a limit of 6 still loses the emoji, 7 keeps it.
    EXPECT_EQ(CutToBytes(text, 2), "a");
    EXPECT_EQ(CutToBytes(text, 6), "aЖ");
    EXPECT_EQ(CutToBytes(text, 7), "aЖ😀");
    EXPECT_EQ(CutToBytes(text, 0), "");
}

TEST(Text, ReadsBrokenBytesOneByOne) {
    std::string read;
    const std::string_view broken = "a\xC3(\xED\xA0\x80\xF0\x9F\x98";  // cut, a lone surrogate, cut at the end
    // NextCharacter moves the position itself, on a bad byte too, or this loop would not end.
    for (size_t at = 0; at < broken.size();) AppendCharacter(read, NextCharacter(broken, at));
    EXPECT_EQ(read, "a\uFFFD(\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD");
}

TEST(Text, ReadsEveryUnicodeForm) {
    using namespace std::string_view_literals;
    for (const auto& [bytes, text] : {
             std::pair{"Ж😀"sv, "Ж😀"},
             {"\xEF\xBB\xBFЖ"sv, "Ж"},
             {"\xFF\xFE\x16\x04\x3D\xD8\x00\xDE"sv, "Ж😀"},
             {"\xFE\xFF\x04\x16\xD8\x3D\xDE\x00"sv, "Ж😀"},
             {"\xFF\xFE\0\0\x00\xF6\x01\x00"sv, "😀"},
             {"\0\0\xFE\xFF\x00\x01\xF6\x00"sv, "😀"},
             {"\xFF\xFE\x3D\xD8x"sv, "\uFFFD\uFFFD"},  // half an emoji, half a unit
             {"\xFF\xFE\0\0\xFF\xFF\xFF\xFF"sv, "\uFFFD"},
             {"\xFF\xFE"sv, ""},
         }) {
        EXPECT_EQ(FromUnicode(bytes), text);
    }
}

TEST(Text, ChangesCaseInEveryScript) {
    // One ß becomes SS, so a result can have more characters than its source.
    EXPECT_EQ(UpperCase("micro größe çé жук ωμέγα"), "MICRO GRÖSSE ÇÉ ЖУК ΩΜΈΓΑ");
    EXPECT_EQ(LowerCase("ÀЖİ1"), "àжi1");
    EXPECT_TRUE(EqualIgnoringCase("Жук", "жУК"));
    for (const char32_t c : {U'a', U'Z', U'7', U'é', U'Ж', U'中', U'あ'}) EXPECT_TRUE(IsLetterOrDigit(c));
    for (const char32_t c : {U' ', U'_', U'-', U'…', U'😀', U'\u00A0'}) EXPECT_FALSE(IsLetterOrDigit(c));
}

TEST(Text, SortsAsPeopleDo) {
    // Case and accents only break ties: Ab and äb both stand before abc. Digits go by character,
    // so 10 comes before 9.
    const std::vector<std::string> wanted = {"", "_x", "10", "9", "ab", "Ab", "äb", "abc", "Ac", "b", "ж", "Ж"};
    std::vector<std::string> names(wanted.rbegin(), wanted.rend());
    std::ranges::sort(names, PeoplesOrder());
    EXPECT_EQ(names, wanted);
}

}  // namespace
