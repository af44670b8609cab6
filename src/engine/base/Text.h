#pragma once

#include <string>
#include <string_view>

// Texts are UTF-8 throughout. Broken bytes read as U+FFFD, one each.

// The character at `at`, which moves behind it. `at` must be inside the text.
char32_t NextCharacter(std::string_view text, size_t& at);
void AppendCharacter(std::string& text, char32_t character);
std::string UpperCase(std::string_view text);  // Latin, Greek and Cyrillic letters
