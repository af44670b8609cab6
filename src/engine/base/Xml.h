#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// A content file that can't be used: "assets/trucks/MicroTruck.xml:12: no field 'weels'".
struct ContentError : std::runtime_error {
    ContentError(const std::string& file, int line, const std::string& message)
        : std::runtime_error(file + (line > 0 ? ":" + std::to_string(line) : "") + ": " + message) {}
};

// One element of an XML file, with the line it starts on.
struct XmlElement {
    std::string name;
    int line = 0;
    std::vector<std::pair<std::string, std::string>> attributes;  // as written
    std::vector<XmlElement> children;
    std::string text;  // directly inside, blanks at both ends cut

    const std::string* Find(std::string_view attribute) const;
    std::string Get(std::string_view attribute, std::string_view fallback = {}) const;
};

XmlElement ParseXml(std::string_view text, const std::string& file);  // the root; throws ContentError
std::string FormatXml(const XmlElement& root);                        // indented, with a declaration
