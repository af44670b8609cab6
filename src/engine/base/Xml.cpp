#include "engine/base/Xml.h"

#include <algorithm>
#include <pugixml.hpp>
#include <sstream>

namespace {

class LineCounter {
public:
    explicit LineCounter(std::string_view text) {
        for (size_t i = 0; i < text.size(); ++i) {
            if (text[i] == '\n') m_ends.push_back(i);
        }
    }
    int At(std::ptrdiff_t offset) const {
        const auto end = std::ranges::lower_bound(m_ends, static_cast<size_t>(std::max<std::ptrdiff_t>(offset, 0)));
        return static_cast<int>(end - m_ends.begin()) + 1;
    }

private:
    std::vector<size_t> m_ends;
};

XmlElement Convert(const pugi::xml_node& node, const LineCounter& lines) {
    XmlElement element;
    element.name = node.name();
    element.line = lines.At(node.offset_debug());
    for (const pugi::xml_attribute& attribute : node.attributes()) {
        element.attributes.emplace_back(attribute.name(), attribute.value());
    }
    for (const pugi::xml_node& child : node.children()) {
        if (child.type() == pugi::node_element) element.children.push_back(Convert(child, lines));
        else if (child.type() == pugi::node_pcdata || child.type() == pugi::node_cdata) element.text += child.value();
    }
    const auto first = element.text.find_first_not_of(" \t\r\n");
    element.text = first == std::string::npos
                       ? std::string()
                       : element.text.substr(first, element.text.find_last_not_of(" \t\r\n") - first + 1);
    return element;
}

void Write(pugi::xml_node parent, const XmlElement& element) {
    pugi::xml_node node = parent.append_child(element.name.c_str());
    for (const auto& [name, value] : element.attributes) node.append_attribute(name.c_str()) = value.c_str();
    if (!element.text.empty()) node.append_child(pugi::node_pcdata).set_value(element.text.c_str());
    for (const XmlElement& child : element.children) Write(node, child);
}

}  // namespace

const std::string* XmlElement::Find(std::string_view attribute) const {
    for (const auto& [name, value] : attributes) {
        if (name == attribute) return &value;
    }
    return nullptr;
}

std::string XmlElement::Get(std::string_view attribute, std::string_view fallback) const {
    const std::string* value = Find(attribute);
    return value ? *value : std::string(fallback);
}

XmlElement ParseXml(std::string_view text, const std::string& file) {
    const LineCounter lines(text);
    pugi::xml_document document;
    const pugi::xml_parse_result result = document.load_buffer(text.data(), text.size());
    if (!result) throw ContentError(file, lines.At(result.offset), result.description());
    return Convert(document.document_element(), lines);
}

std::string FormatXml(const XmlElement& root) {
    pugi::xml_document document;
    Write(document, root);
    std::ostringstream out;
    document.save(out, "  ");
    return out.str();
}
