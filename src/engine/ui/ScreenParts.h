#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "engine/base/Xml.h"
#include "engine/scene/World.h"

// What the screens of one world share: the colours and styles of styles.xml, and
// the parts of parts.xml or of files of their own. ScreenFile.h tells their form.
class ScreenParts {
public:
    explicit ScreenParts(World& world);

    const std::string* FindColour(std::string_view name) const;  // null when there is none, as below
    // "white40": the style "white40", else "white" in size 40. Gives the element what it
    // doesn't say itself. False when there is no such style.
    bool AddStyle(std::string_view name, XmlElement& element) const;
    const XmlElement* FindPart(std::string_view name);
    Object* FindTemplate(std::string_view name);

    // The part as an element of its own, with what a <use> gives it. Errors in it tell both
    // places, that of the <use> first: "Store.xml:12: parts.xml:4: …"
    static XmlElement Fill(const XmlElement& part, const XmlElement& use, const std::string& usedAt);

private:
    void Read(XmlElement root, const std::string& file);

    std::map<std::string, std::string, std::less<>> m_colours;
    std::map<std::string, XmlElement, std::less<>> m_styles, m_parts;
    std::map<std::string, std::unique_ptr<Object>, std::less<>> m_templates;
};
