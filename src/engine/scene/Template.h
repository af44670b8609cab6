#pragma once

#include <functional>
#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Xml.h"
#include "engine/scene/World.h"

// Templates are trees of objects written in XML:
//
//   <object name="MicroTruck">
//     <TruckController forwardSpeed="1600" nearPhysicsShell="#NearShell">
//       <axles wheelRadius="0.55"/>                       one item of the list m_axles
//     </TruckController>
//     <object name="NearShell" tag="TruckCollider" layer="Player Near" at="0 0 -0.55"> <Body mass="1"/> </object>
//     <use template="Wheel" name="WheelFL" at="1.2 -0.5 0"> <CircleCollider radius="0.6"/> </use>
//   </object>
//
// A small-letter tag makes an object, a capital one adds a component whose
// attributes are its fields without m_. `#name` refers to another object of the
// file or a component on it, a bare name in a reference field to another
// template. Inside <use>, components and objects that the used template has are
// changed, not added. Whatever is wrong is refused with file and line.

// Kept for the life of the world. Null, with the error in the log, when it is
// missing or broken.
Object* FindTemplate(std::string_view name);
template <class T>
T* FindTemplate(std::string_view name) {  // the component on its root
    Object* root = FindTemplate(name);
    return root ? root->Find<T>() : nullptr;
}

std::vector<Object*> LoadedTemplates();  // the roots of all that were asked for so far

// A template from a text; throws ContentError.
std::unique_ptr<Object> ParseTemplate(std::string_view xml, const std::string& file);

// The scene file's objects, live in a later frame. See World::LoadScene.
std::shared_ptr<World::SceneLoad> LoadSceneFile(std::string_view name, bool isAdditive = false);

// Builds objects and fills fields; the tags of higher floors use it too.
class TemplateBuilder {
public:
    explicit TemplateBuilder(std::string file) : m_file(std::move(file)) {}

    // A whole tree: build, then resolve its references and check required fields.
    Object& BuildRoot(const XmlElement& element);

    Object& Build(const XmlElement& element, Object* parent);  // by the element's tag
    // The attributes every object takes: name, tag, layer, at, angles, scale, active. False when it is another one.
    bool SetObjectAttribute(Object& object, const XmlElement& element, const std::string& name,
                            const std::string& value);
    void BuildInside(const XmlElement& element, Object& object);           // its components and objects
    Component& BuildComponent(const XmlElement& element, Object& object);  // or changes the one that it has
    // Fields by attribute, items and records by child element.
    void FillRecord(const RecordType& record, void* at, const XmlElement& element);
    // Other work that needs the whole tree: runs after all is built.
    void Later(std::function<void(Object& root)> run) { m_later.push_back(std::move(run)); }
    // For elements that a tag makes itself: kept until all is built.
    const XmlElement& Keep(XmlElement element) { return m_kept.emplace_back(std::move(element)); }
    [[noreturn]] void Fail(const XmlElement& element, const std::string& message) const;
    const std::string& File() const { return m_file; }

private:
    // Puts the element's place in front of whatever the work throws.
    template <class F>
    void Checked(const XmlElement& element, const std::string& what, const F& work) const;
    void SetField(const Field& field, void* record, const XmlElement& element, const std::string& text);
    void SetText(const Type& type, void* at, const std::string& text);
    void FillItem(const Type& type, void* at, const XmlElement& element);
    void Point(const Type& type, void* at, const std::string& text);

    std::string m_file;
    std::vector<Object*> m_made;  // by <object>
    std::vector<std::pair<Component*, const XmlElement*>> m_components;
    std::vector<std::function<void(Object&)>> m_later;
    std::list<XmlElement> m_kept;
    // References are set in a second walk over the same elements, when every object stands.
    Object* m_root = nullptr;
    bool m_isPointing = false;
    const RecordType* m_switchable = nullptr;  // the component being filled, which also takes `enabled`
};

// A floor that knows other kinds of objects adds its own small-letter tags.
using TagBuilder = std::function<Object&(TemplateBuilder& builder, const XmlElement& element, Object* parent)>;
void RegisterTag(std::string tag, TagBuilder build);
