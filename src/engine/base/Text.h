#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Texts are UTF-8 throughout. Broken bytes read as U+FFFD, one each.

// The character at `at`, which moves behind it. `at` must be inside the text.
char32_t NextCharacter(std::string_view text, size_t& at);
void AppendCharacter(std::string& text, char32_t character);

// A text from elsewhere, in the form that its byte-order mark names: UTF-8 without one.
std::string FromUnicode(std::string_view bytes);

std::string_view Trim(std::string_view text);  // without the blanks around it

// Lengths that players and servers know count UTF-16 units, where an emoji is two.
size_t Utf16Length(std::string_view text);
// The beginning of a text, at most so long; a cut never falls inside a character.
std::string_view CutToUtf16(std::string_view text, size_t units);
std::string_view CutToBytes(std::string_view text, size_t bytes);

// For every script, whatever the device's language is.
bool IsLetterOrDigit(char32_t character);
std::string UpperCase(std::string_view text);
std::string LowerCase(std::string_view text);
bool EqualIgnoringCase(std::string_view a, std::string_view b);

// The order in which people look names up: signs, digits, letters; accents and
// case only decide between words that are otherwise the same. Negative when `a`
// comes first. Everything that isn't shown compares exactly instead.
int CompareAsPeopleDo(std::string_view a, std::string_view b);
struct PeoplesOrder {
    bool operator()(std::string_view a, std::string_view b) const { return CompareAsPeopleDo(a, b) < 0; }
};
