/*
 * Keeps the colours, styles and parts that screens share, and expands a part for one use. The two
 * lists are read when the object is made; a part that isn't in them is loaded from its own file
 * when first asked for, and templates built from parts are kept by name. PartFiller works on a
 * copy, so a stored part can be used any number of times: it fills placeholders and notes which
 * attributes they consumed, then gives the remaining ones to the outermost element.
 */
#include "engine/ui/ScreenParts.h"

#include <algorithm>
#include <set>

#include "engine/base/Log.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"

namespace {

// Parts end up inside the trees of other files, so each element has to carry its own file for
// error messages.
void Mark(XmlElement& element, const std::string& file) {
    element.file = file;
    for (XmlElement& child : element.children) Mark(child, file);
}

XmlElement ReadParts(const std::string& file) {
    XmlElement root = ParseXml(ReadText(file), file);
    Mark(root, file);
    return root;
}

class PartFiller {
public:
    PartFiller(const XmlElement& use, const std::string& usedAt) : m_use(use), m_usedAt(usedAt) {}

    // Copy has to run first: it finds out which attributes the part has a place for, and the loop
    // below hands on the rest.
    XmlElement Fill(const XmlElement& part) {
        XmlElement made = Copy(part);
        made.name = part.Get("as", "group");
        // "as" and "name" describe the part and not the element made from it.
        std::erase_if(made.attributes, [](const auto& one) { return one.first == "as" || one.first == "name"; });
        for (const auto& [name, value] : m_use.attributes) {
            if (name == "part" || m_used.contains(name)) continue;
            const auto own = std::ranges::find(made.attributes, name, [](const auto& one) { return one.first; });
            // The classes of the use come first, and so are asked first for an attribute. Any
            // other attribute of the use replaces the part's.
            if (own == made.attributes.end())
                made.attributes.emplace_back(name, value);
            else
                own->second = name == "class" ? value + " " + own->second : value;  // classes add up
        }
        // One without an id is called like its part, for animations to find it: "frame".
        if (!made.Find("id") && !made.Find("name")) made.attributes.emplace_back("name", part.Get("name"));
        return made;
    }

private:
    XmlElement Copy(const XmlElement& from) {
        XmlElement made;
        made.name = from.name;
        made.line = from.line;
        // Names both places, as in "Main.xml:12: parts.xml".
        made.file = m_usedAt.empty() ? from.file : m_usedAt + ": " + from.file;
        made.text = from.text;
        for (const auto& [name, value] : from.attributes) {
            std::string filled = value;
            // An attribute with a placeholder that nothing fills is left out whole, so the
            // component keeps its default.
            if (name != "if" && FillIn(filled)) made.attributes.emplace_back(name, filled);
        }
        for (const XmlElement& child : from.children) {
            const std::string wanted = child.Get("if");
            const bool isUnwanted = wanted.starts_with('!');
            // "icon" without an icon compares false with false, "!icon" with one compares true
            // with true; both mean that the child is skipped.
            if (!wanted.empty() && IsGiven(wanted.substr(isUnwanted)) == isUnwanted) continue;
            made.children.push_back(Copy(child));
        }
        return made;
    }
    bool IsGiven(const std::string& name) {
        // Noted even when it isn't given. An empty value counts as not given here, whereas FillIn
        // accepts it and inserts nothing.
        m_used.insert(name);
        return !m_use.Get(name).empty();
    }
    // "{icon}" and "{icon|coin}"; false when nothing is given for one.
    bool FillIn(std::string& text) {
        for (size_t start = text.find('{'); start != text.npos; start = text.find('{', start)) {
            const size_t end = text.find('}', start);
            // A brace that is never closed is plain text.
            if (end == text.npos) return true;
            const std::string inside = text.substr(start + 1, end - start - 1);
            const size_t bar = inside.find('|');
            const std::string name = inside.substr(0, bar);
            m_used.insert(name);
            const std::string* value = m_use.Find(name);
            // Without a value a default after the bar is used, even an empty one; with neither,
            // the caller drops the attribute.
            if (!value && bar == inside.npos) return false;
            const std::string with = value ? *value : inside.substr(bar + 1);
            text.replace(start, end - start + 1, with);
            // Goes on behind the inserted text, so braces in a value aren't filled again.
            // "icon-{icon}" with "flag" becomes "icon-flag" and the search continues at 9.
            start += with.size();
        }
        return true;
    }

    const XmlElement& m_use;
    const std::string& m_usedAt;
    std::set<std::string> m_used;  // the attributes that the part has a place for
};

}  // namespace

ScreenParts::ScreenParts(World&) {
    for (const char* name : {"styles", "parts"}) {
        const std::string file = FindAssetFile(name, ".xml");
        if (file.empty()) continue;
        // A broken list is logged and doesn't stop the other one; entries read before the error
        // stay in use.
        try {
            Read(ReadParts(file), file);
        } catch (const std::exception& error) {
            LogError(error.what());
        }
    }
}

// Takes the tree by value so that entries can be moved out of it. A name that comes twice keeps
// the later entry.
void ScreenParts::Read(XmlElement root, const std::string& file) {
    for (XmlElement& child : root.children) {
        const std::string name = child.Get("name");
        if (name.empty()) throw ContentError(file, child.line, "<" + child.name + "> needs a name");
        if (child.name == "color")
            m_colours[name] = child.Get("value");
        else if (child.name == "style")
            m_styles[name] = std::move(child);
        else if (child.name == "part")
            m_parts[name] = std::move(child);
        else
            throw ContentError(file, child.line, "<" + root.name + "> holds no <" + child.name + ">");
    }
}

const std::string* ScreenParts::FindColour(std::string_view name) const {
    const auto found = m_colours.find(name);
    return found == m_colours.end() ? nullptr : &found->second;
}

bool ScreenParts::AddStyle(std::string_view name, XmlElement& element) const {
    auto style = m_styles.find(name);
    if (style == m_styles.end()) {
        // "white40" has its last non-digit at 4, so the style is "white" and the size "40". The
        // full name was tried before, so a style whose own name ends in digits is found as it is.
        // For a name of digits alone the sum wraps to 0 and the empty name finds nothing.
        const size_t digits = name.find_last_not_of("0123456789") + 1;
        style = m_styles.find(name.substr(0, digits));
        if (digits == name.size() || style == m_styles.end()) return false;
        // Added before the style's attributes, so the number wins over a fontSize in the style,
        // but not over one that the element already has.
        if (!element.Find("fontSize")) element.attributes.emplace_back("fontSize", name.substr(digits));
    }
    for (const auto& [attribute, value] : style->second.attributes) {
        if (attribute != "name" && !element.Find(attribute)) element.attributes.emplace_back(attribute, value);
    }
    return true;
}

const XmlElement* ScreenParts::FindPart(std::string_view name) {
    const auto known = m_parts.find(name);
    if (known != m_parts.end()) return &known->second;
    const std::string file = FindAssetFile(name, ".xml");
    if (file.empty()) return nullptr;
    XmlElement part = ReadParts(file);
    // A file whose root is something else is no part, and nothing is stored for it.
    return part.name == "part" ? &(m_parts[std::string(name)] = std::move(part)) : nullptr;
}

Object* ScreenParts::FindTemplate(std::string_view name) {
    const auto known = m_templates.find(name);
    if (known != m_templates.end()) return known->second.get();
    const XmlElement* part = FindPart(name);
    if (!part) {
        LogWarning("There is no part '" + std::string(name) + "'");
        return nullptr;
    }
    std::unique_ptr<Object> made;
    try {
        made.reset(&TemplateBuilder(part->file).BuildRoot(*part));
    } catch (const std::exception& error) {
        LogError(error.what());
    }
    // After a failure null is stored as well, so a broken part is reported once and not built
    // again at each request.
    return (m_templates[std::string(name)] = std::move(made)).get();
}

XmlElement ScreenParts::Fill(const XmlElement& part, const XmlElement& use, const std::string& usedAt) {
    return PartFiller(use, usedAt).Fill(part);
}
