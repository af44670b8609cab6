#pragma once

#include <optional>
#include <string>
#include <string_view>

// Whole files, as the game keeps them in its data folder. What goes wrong is
// written to the log, and the game runs on without the file.

// None when it is missing (which nobody logs) or can't be read.
std::optional<std::string> ReadFile(const std::string& path);

enum class FileAccess { Everybody, OwnerOnly };

// Written beside the old file and then swapped in, so that a full disk or a
// crash leaves the old one whole. A vanished folder is made again.
bool WriteFile(const std::string& path, std::string_view content, FileAccess access = FileAccess::Everybody);
