#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/ContentError.h"

// One element of an XML file with everything in it. Comments are gone.
struct XmlElement {
    std::string name;
    std::vector<std::pair<std::string, std::string>> attributes;  // as written; no name twice
    std::vector<XmlElement> children;
    std::string text;  // what stands between its children, without the blanks around it
    int line = 0;
    std::string file = {};  // set where elements of several files come together

    const std::string* Find(std::string_view attribute) const;  // null when there is none
    std::string Get(std::string_view attribute, std::string_view fallback = {}) const;
};

// The root element. Throws ContentError; `file` is only for its message.
XmlElement ParseXml(std::string_view text, const std::string& file = {});
enum class XmlLayout { Indented, OneLine };
std::string FormatXml(const XmlElement& root, XmlLayout layout = XmlLayout::Indented);  // with a declaration
