/*
 * Turns XML text into a tree of XmlElement and back, with pugixml doing the parsing and the
 * printing. ParseXml lets pugixml build its document, then Reader copies that into elements,
 * calling itself for the children; what it refuses goes out as a ContentError with file and line.
 * FormatXml goes the other way through Write. The tree owns its strings, so it outlives both the
 * source text and the pugixml document.
 */
#include "engine/base/Xml.h"

#include <algorithm>
#include <pugixml.hpp>
#include <sstream>

namespace {

// Deeper files are broken or made to break us: reading them calls itself.
constexpr int k_deepestElement = 200;

class Reader {
public:
    Reader(std::string_view text, const std::string& file) : m_file(file) {
        for (size_t i = 0; i < text.size(); ++i) {
            if (text[i] == '\n') m_lineEnds.push_back(static_cast<std::ptrdiff_t>(i));
        }
    }

    int LineAt(std::ptrdiff_t offset) const {
        return static_cast<int>(std::ranges::lower_bound(m_lineEnds, offset) - m_lineEnds.begin()) + 1;
    }
    [[noreturn]] void Refuse(int line, const std::string& problem) const { throw ContentError(m_file, line, problem); }

    void Read(const pugi::xml_node& node, XmlElement& element, int depth) const {
        element.name = node.name();
        element.line = LineAt(node.offset_debug());
        // The root has depth 0, so depth 200 still passes and 201 is refused. The line is set
        // before this, as the message needs it.
        if (depth > k_deepestElement) Refuse(element.line, "elements are nested too deeply");
        for (const pugi::xml_attribute& attribute : node.attributes()) {
            // pugixml lets a repeated attribute through. Find returns the first match, so a second
            // one would go unnoticed.
            if (element.Find(attribute.name())) {
                Refuse(element.line, "<" + element.name + "> has " + attribute.name() + " twice");
            }
            element.attributes.emplace_back(attribute.name(), attribute.value());
        }
        // Lists of texts hold thousands, and moving them again and again took longest.
        element.children.reserve(static_cast<size_t>(std::ranges::count_if(
            node.children(), [](const pugi::xml_node& child) { return child.type() == pugi::node_element; })));
        for (const pugi::xml_node& child : node.children()) {
            if (child.type() == pugi::node_element) {
                // The reference stays valid during the call, which adds only to the child's own
                // lists.
                Read(child, element.children.emplace_back(), depth + 1);
            } else if (child.type() == pugi::node_pcdata || child.type() == pugi::node_cdata) {
                // Pieces are joined with nothing between them: "a<b/>c" gives "ac". CDATA keeps
                // its blanks, as the trimming covers plain text only.
                element.text += child.value();
            }
        }
    }

private:
    // Only a reference: the name must outlive the Reader.
    const std::string& m_file;
    // Ascending, because the constructor scans forward; the binary search in LineAt needs that.
    std::vector<std::ptrdiff_t> m_lineEnds;
};

void Write(const XmlElement& element, pugi::xml_node parent) {
    pugi::xml_node node = parent.append_child(element.name.c_str());
    for (const auto& [name, value] : element.attributes) node.append_attribute(name.c_str()) = value.c_str();
    // Text goes before the children, since XmlElement doesn't keep where it stood among them.
    if (!element.text.empty()) node.append_child(pugi::node_pcdata).set_value(element.text.c_str());
    for (const XmlElement& child : element.children) Write(child, node);
}

}  // namespace

// The pointer leads into attributes and lasts until that list changes.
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
    // Cut before Reader and pugixml see the text, so that both count offsets from the same byte.
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    const Reader reader(text, file);
    pugi::xml_document document;
    const pugi::xml_parse_result result = document.load_buffer(
        text.data(), text.size(), pugi::parse_default | pugi::parse_trim_pcdata, pugi::encoding_utf8);
    // A text without any element fails here too, so there is a root below.
    if (!result) reader.Refuse(reader.LineAt(result.offset), result.description());
    const pugi::xml_node root = document.document_element();
    if (const pugi::xml_node second = root.next_sibling()) {
        reader.Refuse(reader.LineAt(second.offset_debug()), "only one element may stand at the top");
    }
    XmlElement element;
    reader.Read(root, element, 0);
    return element;
}

std::string FormatXml(const XmlElement& root, XmlLayout layout) {
    pugi::xml_document document;
    Write(root, document);
    std::ostringstream text;
    document.save(text, "  ", layout == XmlLayout::OneLine ? pugi::format_raw : pugi::format_default);
    return text.str();
}
