/*
 * Turns ids into live objects and components of the scene and back, and tells a client about them
 * as text, screen rectangles and an XML page. An id goes through GetElementById, which asks the
 * world's TouchedElements first and searches AllObjects only when nothing alive is known there,
 * then remembers the hit. The rest takes an Element and splits it with AsComponent and ObjectOf
 * into the component, if it is one, and the object that carries it. Failures are thrown as
 * std::runtime_error, except in the Reflect functions, which make them the answer.
 */
#include "tools/automation/Element.h"

#include <algorithm>
#include <cctype>
#include <map>

#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/base/Xml.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UISystem.h"
#include "ui/framework/Sticky.h"

namespace RXW {

namespace {

// ComponentPart falls back on this name, FindOn answers it with the object itself and GetName
// gives it out. The three must agree, or an id built here would not lead back to its object.
constexpr std::string_view k_transform = "Transform";

// One per world, shared by RegisterElement and GetElementById. A Ref turns false once its element
// is gone, so an entry may outlive its element without dangling.
struct TouchedElements {
    explicit TouchedElements(World&) {}
    std::map<std::string, Ref<Element>> byId;
};

// Null means that the element is an object: this is how the functions below tell the two kinds
// apart.
const Component* AsComponent(const Element& element) { return dynamic_cast<const Component*>(&element); }
// A RectTransform is a component, yet it counts as the object here: its XPath gets no ":Type" and
// its enabled state is that of the object.
bool IsTransform(const Element& element) {
    return !AsComponent(element) || dynamic_cast<const RectTransform*>(&element);
}

Vec2 ScreenSize() { return World::Current().Service<UISystem>().ScreenSize(); }

// Everything an id can mean, without making a list of it.
template <class F>
Element* FindElement(const F& isMeant) {
    // An object is tested before its own components, and the first hit ends the search.
    for (Object* object : AllObjects()) {
        if (isMeant(*object)) return object;
        for (Component* component : object->Components()) {
            if (isMeant(*component)) return component;
        }
    }
    return nullptr;
}

// A value of kind None throws, so within Reflect a member that gives nothing is answered with
// "Error: the answer is nothing".
std::string AsText(const Value& value) {
    switch (value.GetKind()) {
        case Value::Kind::None: throw std::runtime_error("the answer is nothing");
        case Value::Kind::List:
        case Value::Kind::Map:
        case Value::Kind::Record: return ToJson(value);
        // An element becomes an id that the client can send back in its next command; without an
        // element the text is empty.
        case Value::Kind::Object: {
            const auto* object = value.AsObject<Element>();
            return object ? ConstructElementId(*object) : std::string();
        }
        default: return value.AsText();
    }
}

// Catches what the callback throws and what AsText throws. The command itself then still succeeds,
// and a client can tell a failure only by the leading "Error: ". The element is looked up before
// this, so an unknown id does fail the command.
template <class F>
std::string Reflect(const F& reflect) {
    try {
        return AsText(reflect());
    } catch (const std::exception& error) {
        return std::string("Error: ") + error.what();
    }
}

// The record lists the members that can be reached by name. Throws for an object, so call it
// within Reflect, where that becomes the answer.
const RecordType& RecordOf(const Element& element) {
    const Component* component = AsComponent(element);
    if (!component) throw std::runtime_error("an object has no members of its own; ask one of its components");
    return *component->GetType().record;
}

}  // namespace

// --- Ids

std::string ConstructElementId(const Element& element) {
    // The Sticky sits on the object, so all components of one object share its first part and
    // differ in the type name. Without a Sticky the number is the element's own, and a component
    // has another one than its object.
    const Sticky* sticky = ObjectOf(element).Find<Sticky>();
    return sticky ? sticky->Id() + ":" + GetName(element) : std::to_string(element.InstanceId());
}

// Leading colons are skipped, then all up to the next colon is taken: "Play:Button" gives "Play"
// and ":Button" gives "Button". Without a second colon the count is huge and substr cuts it at the
// end. Empty text or nothing but colons gives empty text.
std::string ObjectPart(std::string_view id) {
    const size_t start = id.find_first_not_of(':');
    if (start == id.npos) return {};
    return std::string(id.substr(start, id.find(':', start) - start));
}

// Takes what follows the last colon, without anything from a "[" on: "Play:Button[0]" gives
// "Button". Nothing after the colon means a component named like its object, so "Button:" gives
// "Button".
std::string ComponentPart(std::string_view id) {
    const size_t colon = id.rfind(':');
    if (colon == id.npos) return std::string(k_transform);
    const std::string_view part = id.substr(colon + 1);
    const std::string_view name = part.substr(0, part.find('['));
    return name.empty() ? ObjectPart(id) : std::string(name);
}

// The search starts at the second character, because an instance id may be negative: "-42" is a
// number, while "RXW-GUID:Type" has its dash further on.
bool IsSticky(std::string_view id) { return id.find('-', 1) != id.npos; }

void RegisterElement(const std::string& id, Element& element) {
    auto& known = World::Current().Service<TouchedElements>().byId;
    // Each registration sweeps out the entries of elements that are gone, so the map doesn't grow
    // with every scene that is loaded.
    std::erase_if(known, [](const auto& one) { return !one.second; });
    // Replaces an older meaning of the same id: the element found last is the one meant.
    known[id] = &element;
}

Element& GetElementById(const std::string& id) {
    const auto& known = World::Current().Service<TouchedElements>().byId;
    // This must come before the search. If a client found the second of two copies with one
    // Sticky, the search would hand it the first. An entry whose element is gone is passed over
    // and the id is searched anew.
    if (const auto touched = known.find(id); touched != known.end() && touched->second) return *touched->second;
    Element* found = nullptr;
    if (IsSticky(id)) {
        const std::string wanted = ObjectPart(id);
        for (Object* object : AllObjects()) {
            const Sticky* sticky = object->Find<Sticky>();
            if (!sticky || sticky->Id() != wanted) continue;
            // The first object with this Sticky decides. If it lacks the component, no other copy
            // is tried and the lookup throws below.
            found = FindOn(*object, ComponentPart(id));
            break;
        }
    } else {
        // Whatever has no dash after its first character must be a whole number.
        const auto number = ParseInt64(id);
        if (!number) throw std::runtime_error("\"" + id + "\" is no element id");
        found = FindElement([&](const Element& element) { return element.InstanceId() == *number; });
    }
    if (!found) throw std::runtime_error("There is no element \"" + id + "\"");
    // Later calls skip the search and stay with this element, even if another with the same Sticky
    // turns up ahead of it.
    RegisterElement(id, *found);
    return *found;
}

// --- Looking around

Object& ObjectOf(const Element& element) {
    if (const Component* component = AsComponent(element)) return component->GetObject();
    // The cast to a reference throws std::bad_cast for anything that is neither component nor
    // object. Constness is dropped so that the same function serves both reading and sending
    // events.
    return const_cast<Object&>(dynamic_cast<const Object&>(element));
}

// Built anew at each call from plain pointers, so use it up before the scene changes. As live
// objects come first, a caller that takes the first match gets a template only when nothing live
// fits.
std::vector<Object*> AllObjects() {
    std::vector<Object*> all;
    const auto add = [&](const Object* root) {
        root->EachInTree(Inactive::Include, [&](Object& object) {
            all.push_back(&object);
            // True means go on; false would end the walk through this tree.
            return true;
        });
    };
    std::ranges::for_each(World::Current().Roots(), add);
    std::ranges::for_each(LoadedTemplates(), add);
    return all;
}

// Looks twice, so that an exact match wins over a derived one wherever they stand: with a derived
// component first and one of the class itself second, the second is given.
Element* FindOn(Object& object, std::string_view typeName) {
    if (typeName == k_transform) return &object;
    const auto& components = object.Components();
    // A component answers to the name of its type and to that of its record.
    const auto exact = std::ranges::find_if(components, [&](const Component* component) {
        return component->GetType().name == typeName || component->GetType().record->name == typeName;
    });
    if (exact != components.end()) return *exact;
    // Climbs from each component's record through its bases until the name fits or there is no
    // base left.
    const auto derived = std::ranges::find_if(components, [&](const Component* component) {
        const RecordType* record = component->GetType().record;
        while (record && record->name != typeName) record = record->base;
        return record != nullptr;
    });
    return derived == components.end() ? nullptr : *derived;
}

// --- What an element tells

std::string ConstructXPath(const Element& element) {
    const Object& object = ObjectOf(element);
    const std::string path = "/" + object.Path();
    if (IsTransform(element)) return path;
    // A component named like its object leaves only the colon: Button on "/Canvas/Button" gives
    // "/Canvas/Button:".
    const std::string name = GetName(element);
    return path + ":" + (name == object.Name() ? "" : name);
}

Rect ConstructScreenRect(const Element& element) {
    const Object& object = ObjectOf(element);
    // With neither RectTransform nor Renderer both corners stay at the object's position, which
    // gives a rectangle without size.
    Vec3 topLeft = object.Position(), bottomRight = topLeft;
    const Camera* camera = nullptr;
    if (const auto* rect = object.Find<RectTransform>()) {
        const Canvas* canvas = object.FindInParents<Canvas>();
        // Reaches the callers too: one pressable object of this kind ends a whole PageSource.
        if (!canvas) throw std::runtime_error("'" + object.Path() + "' stands in no canvas");
        // Two opposite corners are enough for the rectangle.
        const auto corners = rect->WorldCorners();
        topLeft = corners[1];
        bottomRight = corners[3];
        camera = canvas->GetCamera();
    } else if (const auto* renderer = object.Find<Renderer>()) {
        const Bounds bounds = renderer->WorldBounds();
        topLeft = bounds.Min();
        bottomRight = bounds.Max();
    }
    // Without a camera x and y are taken for pixels as they are, and z is dropped.
    const auto toScreen = [&](Vec3 point) { return camera ? Vec2(camera->WorldToScreen(point)) : Vec2(point); };
    const float height = ScreenSize().y;
    const Vec2 from = toScreen(topLeft), to = toScreen(bottomRight);
    // The scene counts y from the bottom, the client from the top: on a screen 720 high, 700
    // becomes 20.
    return Rect::Between({from.x, height - from.y}, {to.x, height - to.y});
}

std::string GetName(const Element& element) {
    const Component* component = AsComponent(element);
    return component ? component->GetType().name : std::string(k_transform);
}

// The record's name may differ from the type's name that GetName gives; FindOn accepts either.
std::string GetClassName(const Element& element) {
    const Component* component = AsComponent(element);
    return component ? component->GetType().record->name : std::string(k_transform);
}

// The rectangle comes first, so this throws for a RectTransform outside a canvas even when the
// object is inactive. Whether something else covers the element isn't looked at.
bool DetermineDisplayed(const Element& element) {
    const Rect rect = ConstructScreenRect(element);
    const Vec2 screen = ScreenSize();
    // The whole rectangle must be on the screen, its border included. On a width of 1280, x 1200
    // with width 100 ends at 1300 and counts as not displayed.
    if (rect.x < 0 || rect.y < 0 || rect.Max().x > screen.x || rect.Max().y > screen.y) return false;
    return ObjectOf(element).IsActiveInHierarchy();
}

// A component tells only its own switch, so it can be enabled on an inactive object.
bool GetEnabled(const Element& element) {
    return IsTransform(element) ? ObjectOf(element).IsActiveInHierarchy() : AsComponent(element)->IsEnabled();
}

// Selection belongs to objects, so each component of the selected object counts as selected.
// Without an event system nothing is.
bool GetSelected(const Element& element) {
    const EventSystem* events = EventSystem::Current();
    return events && events->Selected() == &ObjectOf(element);
}

// Looks only at the object's own components, and a disabled one counts as well.
bool HandlesPointer(const Object& object) {
    return std::ranges::any_of(object.Components(), [](const Component* component) {
        return dynamic_cast<const PointerClickHandler*>(component) ||
               dynamic_cast<const PointerDownHandler*>(component) || dynamic_cast<const PointerUpHandler*>(component) ||
               dynamic_cast<const BeginDragHandler*>(component) || dynamic_cast<const DragHandler*>(component) ||
               dynamic_cast<const EndDragHandler*>(component) || dynamic_cast<const DropHandler*>(component);
    });
}

bool IsObjectClickable(const Object& object) { return object.IsActiveInHierarchy() && HandlesPointer(object); }

std::string ReflectProperty(Element& element, const std::string& name) {
    return Reflect([&]() -> Value {
        const RecordType& record = RecordOf(element);
        // Readers take an untyped pointer, so it must be made from the Component: with several
        // bases the address of the Element may be another one.
        void* self = dynamic_cast<Component*>(&element);
        // A property wins over a field of the same name.
        if (const Property* property = record.FindProperty(name)) return property->read(self);
        const Field* field = record.FindField(name);
        if (!field) throw std::runtime_error(GetName(element) + " has no property '" + name + "'");
        return ReadValue(field->type(), field->In(self));
    });
}

std::string ReflectMethod(Element& element, const std::string& name, const std::optional<std::string>& argument) {
    return Reflect([&]() -> Value {
        const Method* method = RecordOf(element).FindMethod(name);
        // The method must want an argument exactly when one is given: SetPhoneOutcome asked for
        // without one is refused just like an unknown name.
        if (!method || (method->argument != nullptr) != argument.has_value()) {
            throw std::runtime_error(GetName(element) + " has no method '" + name + "' " +
                                     (argument ? "that takes one argument" : "without arguments"));
        }
        return method->call(dynamic_cast<Component*>(&element), argument ? Value(*argument) : Value());
    });
}

// --- Pages

std::string FormatXMLNodeName(std::string name) {
    // "Play (2)" becomes "Play..2.". The letter is taken as unsigned because std::isspace is
    // undefined for negative values.
    std::ranges::replace_if(
        name, [](unsigned char letter) { return letter == '(' || letter == ')' || std::isspace(letter); }, '.');
    return name;
}

namespace {

// The second pair is the size, not the far corner: x 10.9, y 20, width 100 and height 50 give
// "[10,20][100,50]", with fractions cut off.
std::string BoundsOf(const Object& object) {
    const Rect rect = ConstructScreenRect(object);
    const auto whole = [](float value) { return std::to_string(static_cast<int>(value)); };
    return "[" + whole(rect.x) + "," + whole(rect.y) + "][" + whole(rect.width) + "," + whole(rect.height) + "]";
}

// Bytes from 0x80 on count as letters, so names in UTF-8 pass. "2x" is refused for its first
// letter, "_2x" is not.
bool IsXmlName(std::string_view name) {
    const auto isStart = [](unsigned char letter) { return std::isalpha(letter) || letter == '_' || letter >= 0x80; };
    return !name.empty() && isStart(static_cast<unsigned char>(name[0])) && std::ranges::all_of(name, [&](char letter) {
        return isStart(static_cast<unsigned char>(letter)) || std::isdigit(static_cast<unsigned char>(letter)) ||
               letter == '.' || letter == '-';
    });
}

// What can be pressed hangs below its nearest ancestor that can be pressed.
void AddToPage(const Object& object, size_t index, XmlElement& parent) {
    // Where the entries of the children go: to the parent, unless this object gets an entry of its
    // own below.
    XmlElement* children = &parent;
    if (IsObjectClickable(object)) {
        const Sticky* sticky = object.Find<Sticky>();
        // Compares the type itself, so a class derived from UIToggle doesn't count as checkable.
        const bool isToggle = std::ranges::any_of(object.Components(), [](const Component* component) {
            return &component->GetType() == &ComponentTypeOf<UIToggle>();
        });
        XmlElement entry;
        entry.name = FormatXMLNodeName(object.Name());
        if (!IsXmlName(entry.name)) {
            throw std::runtime_error("'" + object.Path() + "' can't be the name of an XML element");
        }
        entry.attributes = {{"class", "Object"},
                            {"package", "Object"},
                            {"isRXW", "true"},
                            {"name", object.Name()},
                            {"xpath", ConstructXPath(object)},
                            {"index", std::to_string(index)},
                            {"resource-id", sticky ? sticky->Id() : ""},
                            {"enabled", "true"},
                            {"displayed", "true"},
                            {"bounds", BoundsOf(object)},
                            {"clickable", "true"},
                            {"checkable", isToggle ? "true" : "false"}};
        // The reference would be lost if the parent's list grew, but until this call returns
        // entries are added only below the new one.
        children = &parent.children.emplace_back(std::move(entry));
    }
    // The callback gives false at the first find, which ends the walk. Inactive objects are passed
    // over, and so is what hangs below them.
    const auto holdsPressable = [](const Object& tree) {
        bool holds = false;
        tree.EachInTree(Inactive::Skip, [&](const Object& below) { return !(holds = HandlesPointer(below)); });
        return holds;
    };
    // Branches without anything to press are left out, but they still count: if only the third
    // child can be pressed, its index is 2.
    for (size_t i = 0; i < object.Children().size(); ++i) {
        if (holdsPressable(*object.Children()[i])) AddToPage(*object.Children()[i], i, *children);
    }
}

}  // namespace

std::string PageSource() {
    XmlElement page;
    page.name = "hierarchy";
    // Counts active roots only, unlike the index of children, which counts their skipped siblings
    // too.
    size_t index = 0;
    for (const Object* root : World::Current().Roots()) {
        if (root->IsActive()) AddToPage(*root, index++, page);
    }
    return FormatXml(page, XmlLayout::OneLine);
}

}  // namespace RXW
