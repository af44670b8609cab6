#pragma once

#include <stdexcept>
#include <string>

// A file or text that can't be used: "assets/trucks/MicroTruck.xml:12: no field 'weels'".
// Texts that come from no file begin with "line 12: ".
struct ContentError : std::runtime_error {
    ContentError(const std::string& file, int line, const std::string& problem)
        : std::runtime_error(
              (file.empty() ? "line " + std::to_string(line) : file + (line > 0 ? ":" + std::to_string(line) : "")) +
              ": " + problem),
          file(file),
          line(line) {}
    std::string file;
    int line;
};
