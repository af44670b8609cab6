#pragma once

#include <string>

std::string NewId();  // a random GUID, "0b5c…-…-4…-…-…"

// The id kept in a file: made once, the same ever after.
std::string KeptId(const std::string& file);
