#pragma once

#include <string>
#include <string_view>

// By its name without extension, in the system's font folders. Empty when it isn't there.
std::string FindFontFile(std::string_view name);
