#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The hash that picks a section's colour on the console and tells repeats of a
// remote log line apart. Counts UTF-16 units up to the first zero.
int32_t StringHash(std::string_view text);

// "<color=#66ff00>[Game]</color> message"; the message alone without a section.
std::string FormatColour(std::string_view section, std::string_view logMessage);
