/*
 * Recognises a picture's address by its last four characters in any case; "a.PNG" is one,
 * "a.png?x=1" isn't.
 */
#include "platform/core/StringExtensions.h"

#include <algorithm>
#include <cctype>
#include <string>

bool StringExtensions::IsImageURL(std::string_view str) {
    // For empty text both sides are the largest size_t, so it passes here and matches no extension
    // below.
    if (str.find('\n') < str.size() - 1) return false;  // one line, whose break at the end doesn't count
    if (str.ends_with('\n')) str.remove_suffix(1);
    std::string end(str.substr(str.size() - std::min<size_t>(str.size(), 4)));
    std::ranges::transform(end, end.begin(), [](unsigned char c) { return std::tolower(c); });
    for (const char* extension : {".jpg", ".gif", ".png", ".tga", ".bmp"}) {
        if (end == extension) return true;
    }
    return false;
}
