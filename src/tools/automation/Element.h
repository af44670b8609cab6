#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Rect.h"
#include "engine/scene/Object.h"

// What the automation server calls an element: a component, or an object,
// which answers to the type name "Transform".
namespace RXW {

using Element = Tracked;

// --- Ids. An object with a Sticky has "RXW-GUID:Type", others the instance id.
std::string ConstructElementId(const Element& element);
std::string ObjectPart(std::string_view id);
std::string ComponentPart(std::string_view id);  // "Transform" when there is none
bool IsSticky(std::string_view id);
inline bool HasComponentPart(std::string_view id) { return id.find(':') != id.npos; }
Element& GetElementById(const std::string& id);  // throws when nothing matches
// Makes the id mean this element for as long as it lives: copies of one template share their Sticky's.
void RegisterElement(const std::string& id, Element& element);

// --- Looking around
Object& ObjectOf(const Element& element);
std::vector<Object*> AllObjects();  // inactive ones too; live ones first, then templates
// The object itself for "Transform", else its component of that class or of one derived from it; null when it has none.
Element* FindOn(Object& object, std::string_view typeName);

// --- What an element tells
std::string ConstructXPath(const Element& element);  // "/Canvas/Play:Button"
Rect ConstructScreenRect(const Element& element);    // pixels, y counted from the top
std::string GetName(const Element& element);         // of its class
std::string GetClassName(const Element& element);
bool DetermineDisplayed(const Element& element);
bool GetEnabled(const Element& element);
bool GetSelected(const Element& element);
bool IsObjectClickable(const Object& object);
bool HandlesPointer(const Object& object);

// Registered properties and methods by name, as text. What goes wrong is the answer.
std::string ReflectProperty(Element& element, const std::string& name);
std::string ReflectMethod(Element& element, const std::string& name, const std::optional<std::string>& argument);

// --- Pages
std::string PageSource();  // XML of all that can be pressed
std::string FormatXMLNodeName(std::string name);

}  // namespace RXW
