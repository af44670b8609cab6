/*
 * Turns text into a repeatable 32-bit number and uses that number to give each log section a fixed
 * console colour.
 */
#include "platform/logging/StringHash.h"

#include <cstdlib>

#include "engine/base/Text.h"

int32_t StringHash(std::string_view text) {
    uint32_t lanes[2] = {5381, 5381};
    int next = 0;
    const auto add = [&](uint32_t unit) {
        lanes[next] = (lanes[next] * 33) ^ unit;
        next ^= 1;
    };
    for (size_t at = 0; at < text.size();) {
        const char32_t character = NextCharacter(text, at);
        if (character == 0) break;
        if (character < 0x10000) {
            add(character);
        } else {
            // Beyond 0xFFFF a character counts as two UTF-16 units: 0x1F600 leaves 0xF600, which
            // gives 0xD83D and then 0xDE00.
            add(0xD800 + ((character - 0x10000) >> 10));
            add(0xDC00 + ((character - 0x10000) & 0x3FF));
        }
    }
    return static_cast<int32_t>(lanes[0] + lanes[1] * 1566083941u);
}

std::string FormatColour(std::string_view section, std::string_view logMessage) {
    static constexpr const char* kLogColours[20] = {
        "ff0000", "ffff00", "ff8800", "FFD400", "66ff00", "00ff00", "32CD32", "4F8F23", "00ffff", "00EAFF",
        "0095FF", "2242FF", "FF00AA", "CCAAFF", "8F6A23", "B9EDE0", "EDB9B9", "E7E9B9", "B9D7ED", "DCB9ED"};
    if (section.empty()) return std::string(logMessage);
    std::string line = "<color=#";
    // The hash may be negative, so the remainder runs from -19 to 19 and abs brings it into the
    // table. Taking abs first would overflow for the lowest int32_t.
    line += kLogColours[std::abs(StringHash(section) % 20)];
    return line.append(">[").append(section).append("]</color> ").append(logMessage);
}
