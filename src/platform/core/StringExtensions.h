// Nothing in the game uses this yet: for adverts for our other games.
#pragma once

#include <string_view>

// What a cross-promotion's address leads to. Everything that is no picture counts as a film.
struct StringExtensions {
    static bool IsImageURL(std::string_view str);
    static bool IsYoutubeURL(std::string_view str) { return !IsImageURL(str); }
};
