#pragma once

#include <cstddef>
#include <string>

std::string HexOf(const unsigned char* bytes, size_t count);  // lower case
std::string NewId();                                          // a random GUID, "0b5c…-…-4…-…-…"

// The id kept in a file: made once, the same ever after.
std::string KeptId(const std::string& file);
