/*
 * Turns XML into trees of objects and keeps one tree per template file, so that later requests get
 * the same root. A TemplateBuilder works in two walks: the first creates objects and components
 * and fills plain fields; the second, with m_isPointing set, revisits the recorded component
 * elements and fills reference fields, since their targets exist by then. Text travels from
 * FillRecord through SetField or FillItem to SetText, which goes by the type's kind. A use element
 * or a bare name in a reference field calls FindTemplate, so one file can load another while it is
 * being built.
 */
#include "engine/scene/Template.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <map>
#include <set>
#include <sstream>

#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Resources.h"

namespace {

// Made on the first call, so RegisterTag also works from static initialisers of other files, in
// whatever order they run.
std::map<std::string, TagBuilder, std::less<>>& Tags() {
    static std::map<std::string, TagBuilder, std::less<>> tags;
    return tags;
}

std::vector<std::string> Words(const std::string& text) {
    std::istringstream in(text);
    return {std::istream_iterator<std::string>(in), {}};
}

// Decides which of the two walks fills a value. A list of optional references counts as holding
// references; a map or a record does not, since FillItem asks again for what lies inside it.
bool HoldsReferences(const Type& type) {
    const bool isAround = type.kind == Type::Kind::List || type.kind == Type::Kind::Optional;
    return type.kind == Type::Kind::Ref || (isAround && HoldsReferences(type.element()));
}

// The templates of one world, each made from its file when first asked for.
class TemplateStore {
public:
    explicit TemplateStore(World&) {}

    Object* Find(std::string_view name) {
        const std::string file = FindAssetFile(name, ".xml");
        const auto known = m_roots.find(file);
        if (known != m_roots.end()) return known->second.get();
        if (file.empty()) {
            LogWarning("There is no template '" + std::string(name) + "'");
            return nullptr;
        }
        // A file that uses itself, directly or through others, would load without end. If A uses B
        // and B uses A, the second request for A throws here; B is then stored as null, and A
        // fails in turn because it finds no template B.
        if (!m_loading.insert(file).second) throw TypeError("'" + std::string(name) + "' leads back to itself");
        std::unique_ptr<Object> root;
        try {
            root = ParseTemplate(ReadText(file), file);
        } catch (const std::exception& error) {
            LogError(error.what());
        }
        // Runs after a failure too, and a null root is stored as well, so a broken file is read
        // and reported once and not at each request.
        m_loading.erase(file);
        return (m_roots[file] = std::move(root)).get();
    }

    std::vector<Object*> All() const {
        std::vector<Object*> all;
        for (const auto& [file, root] : m_roots) {
            if (root) all.push_back(root.get());
        }
        return all;
    }

private:
    std::map<std::string, std::unique_ptr<Object>> m_roots;  // none where the file is broken
    std::set<std::string> m_loading;
};

}  // namespace

Object* FindTemplate(std::string_view name) { return World::Current().Service<TemplateStore>().Find(name); }

std::vector<Object*> LoadedTemplates() { return World::Current().Service<TemplateStore>().All(); }

std::unique_ptr<Object> ParseTemplate(std::string_view xml, const std::string& file) {
    // The builder keeps pointers into this element tree until BuildRoot returns, so the tree has
    // to outlive it.
    const XmlElement element = ParseXml(xml, file);
    return std::unique_ptr<Object>(&TemplateBuilder(file).BuildRoot(element));
}

std::shared_ptr<World::SceneLoad> LoadSceneFile(std::string_view name, bool isAdditive) {
    // The reader runs later, when the world swaps scenes, so it carries its own copy of the name;
    // the view may be dangling by then. It bypasses the template store: a scene is parsed anew for
    // each load.
    return World::Current().LoadScene(std::string(name), isAdditive, [name = std::string(name)] {
        const std::string file = FindAssetFile("scenes/" + name, ".xml");
        if (file.empty()) throw std::runtime_error("there is no such scene");
        return ParseTemplate(ReadText(file), file);
    });
}

void RegisterTag(std::string tag, TagBuilder build) { Tags()[std::move(tag)] = std::move(build); }

void TemplateBuilder::Fail(const XmlElement& element, const std::string& message) const {
    throw ContentError(element.file.empty() ? m_file : element.file, element.line, message);
}

template <class F>
void TemplateBuilder::Checked(const XmlElement& element, const std::string& what, const F& work) const {
    try {
        work();
    } catch (const std::exception& error) {
        Fail(element, what + ": " + error.what());
    }
}

Object& TemplateBuilder::BuildRoot(const XmlElement& element) {
    // Held by a root of our own until it is whole, so that a failure leaves nothing behind.
    const std::unique_ptr<Object> holder(&Object::CreateInTemplate("", nullptr));
    Object& root = Build(element, holder.get());
    m_root = &root;
    m_isPointing = true;
    // A component is checked right after its own references are set, so its required reference
    // fields are judged with their final content. Components further down the list may still lack
    // theirs at that moment.
    for (const auto& [component, from] : m_components) {
        m_switchable = component->GetType().record;
        FillRecord(*m_switchable, component, *from);
        Checked(*from, from->name, [&] {
            RefuseEmptyFields(*m_switchable, component);
            component->CheckFields();
        });
    }
    for (size_t i = 0; i < m_later.size(); ++i) m_later[i](root);
    // Taken from the holder before that dies at the end of this function, or the caller would get
    // a destroyed tree.
    root.SetParent(nullptr, false);
    return root;
}

Object& TemplateBuilder::Build(const XmlElement& element, Object* parent) {
    Object* object = nullptr;
    const std::string name = element.Get("name");
    if (element.name == "object" || element.name == "scene") {
        // What <use> brought along under this name is changed; a second one of the same file is a new one.
        object = parent && !name.empty() ? parent->FindChild(name) : nullptr;
        // m_made lists the objects created here, so two sibling elements with the same name give
        // two objects, while an object copied in by a use element is not listed and gets changed.
        if (!object || std::ranges::count(m_made, object)) {
            object = m_made.emplace_back(&Object::CreateInTemplate(name, parent));
        }
    } else if (element.name == "use" && !element.Find("part")) {
        const std::string* source = element.Find("template");
        if (!source) Fail(element, "<use> needs a template");
        const Object* used = nullptr;
        Checked(element, "template", [&] { used = FindTemplate(*source); });
        if (!used) Fail(element, "there is no template '" + *source + "'");
        // The copy is entered in neither m_made nor m_components; that is how the elements inside
        // this one recognise what they may change.
        object = &Object::CopyIntoTemplate(*used, parent);
    } else {
        const auto tag = Tags().find(element.name);
        if (tag == Tags().end()) Fail(element, "there is no kind of object called <" + element.name + ">");
        // The tag's builder takes over the whole element: attributes and children are not handled
        // below for it. A use element with a part attribute is looked up here too.
        return tag->second(*this, element, parent);
    }
    for (const auto& [attribute, value] : element.attributes) {
        if (element.name == "use" && attribute == "template") continue;
        if (!SetObjectAttribute(*object, element, attribute, value)) {
            Fail(element, "<" + element.name + "> has no '" + attribute + "'");
        }
    }
    BuildInside(element, *object);
    return *object;
}

void TemplateBuilder::BuildInside(const XmlElement& element, Object& object) {
    for (const XmlElement& child : element.children) {
        if (std::isupper(static_cast<unsigned char>(child.name[0])))
            BuildComponent(child, object);
        else
            Build(child, &object);
    }
}

bool TemplateBuilder::SetObjectAttribute(Object& object, const XmlElement& element, const std::string& name,
                                         const std::string& value) {
    const auto read = [&]<class T>(T fallback) {
        Checked(element, name, [&] { TypeOf<T>().parse(&fallback, value); });
        return fallback;
    };
    if (name == "name")
        object.SetName(value);
    else if (name == "tag")
        object.SetTag(value);
    else if (name == "at")
        object.SetLocalPosition(read(Vec3()));
    else if (name == "angles")
        object.SetLocalAngles(read(Vec3()));
    else if (name == "scale")
        object.SetLocalScale(read(Vec3()));
    else if (name == "active")
        object.SetActive(read(true));
    else if (name == "layer") {
        const int layer = LayerNumber(value);
        if (layer < 0) Fail(element, "there is no layer '" + value + "'");
        object.SetLayer(layer);
    } else {
        return false;
    }
    return true;
}

Component& TemplateBuilder::BuildComponent(const XmlElement& element, Object& object) {
    const ComponentType* type = ComponentType::Find(element.name);
    if (!type || !type->create) Fail(element, "there is no component class '" + element.name + "'");
    // Changes what <use> brought along; a second one of the same file is a new one.
    Component* component = nullptr;
    for (Component* existing : object.Components()) {
        const bool isFromHere =
            std::ranges::any_of(m_components, [&](const auto& built) { return built.first == existing; });
        // There is no break, so the last match wins. With one Body from a used template, the first
        // Body element changes it and records it in m_components, and a second Body element adds a
        // new one.
        if (&existing->GetType() == type && !isFromHere) component = existing;
    }
    if (!component) component = &object.Add(*type);
    // The element's address is kept for the second walk, so an element that a tag makes itself
    // must come from Keep and not from a local variable.
    m_components.emplace_back(component, &element);
    if (const std::string* enabled = element.Find("enabled"); enabled && !type->record->FindField("enabled")) {
        const auto isOn = ParseBool(*enabled);
        if (!isOn) Fail(element, element.name + ".enabled: expected true or false, found \"" + *enabled + "\"");
        component->SetEnabled(*isOn);
    }
    m_switchable = type->record;
    FillRecord(*type->record, component, element);
    return *component;
}

void TemplateBuilder::FillRecord(const RecordType& record, void* at, const XmlElement& element) {
    std::vector<const Field*> asAttributes;
    for (const auto& [attribute, value] : element.attributes) {
        const Field* field = record.FindField(attribute);
        if (!field && attribute == "enabled" && &record == m_switchable) continue;
        if (!field) Fail(element, element.name + " has no field '" + attribute + "'");
        SetField(*field, at, element, value);
        asAttributes.push_back(field);
    }
    std::map<const Field*, size_t> counts;  // items seen of each list
    for (const XmlElement& child : element.children) {
        const Field* field = record.FindField(child.name);
        if (!field) Fail(child, element.name + " has no field '" + child.name + "'");
        if (std::ranges::count(asAttributes, field)) Fail(child, element.name + " has '" + child.name + "' twice");
        const Type& type = field->type();
        void* value = field->In(at);
        const size_t index = counts[field]++;
        if (type.kind == Type::Kind::List) {
            // Grows by one for each element, so the list ends with as many items as there are
            // elements: two elements over a used list of three leave two. The second walk must not
            // resize, since shrinking to 1 at the first item would drop the others with their
            // values.
            if (!m_isPointing) Checked(child, child.name, [&] { type.resize(value, index + 1); });
            FillItem(type.element(), type.item(value, index), child);
        } else if (type.kind == Type::Kind::Map) {
            const std::string* key = child.Find("key");
            if (!key) Fail(child, "an entry of '" + child.name + "' needs a key");
            XmlElement entry = child;
            std::erase_if(entry.attributes, [](const auto& attribute) { return attribute.first == "key"; });
            void* item = nullptr;
            // Runs in both walks with the same key, so insert must give back the existing entry
            // the second time, or what the first walk filled would be lost.
            Checked(child, child.name, [&] { item = type.insert(value, *key); });
            FillItem(type.element(), item, entry);
        } else {
            FillItem(type, value, child);
        }
    }
}

// A child element is a record with fields, or holds one value as text.
void TemplateBuilder::FillItem(const Type& type, void* at, const XmlElement& element) {
    if (type.kind == Type::Kind::Record) return FillRecord(type.record(), at, element);
    if (type.kind == Type::Kind::Optional || type.kind == Type::Kind::Shared) {
        if (!m_isPointing) type.resize(at, 1);
        return FillItem(type.element(), type.item(at, 0), element);
    }
    const std::string text = element.Get("value", element.text);
    // True in exactly one of the walks: plain text is written in the first, references in the
    // second.
    if (HoldsReferences(type) == m_isPointing) Checked(element, element.name, [&] { SetText(type, at, text); });
}

void TemplateBuilder::SetField(const Field& field, void* record, const XmlElement& element, const std::string& text) {
    const Type& type = field.type();
    if (HoldsReferences(type) != m_isPointing) return;
    Checked(element, element.name + "." + field.name, [&] {
        // "@trucks/mud" reads data/trucks/mud.json. Text that begins with @ is taken as a file
        // name whatever the type of the field.
        if (!text.starts_with('@')) return SetText(type, field.In(record), text);
        const std::string file = FindAssetFile("data/" + text.substr(1), ".json");
        if (file.empty()) throw TypeError("there is no data file '" + text.substr(1) + "'");
        ReadContentJson(type, field.In(record), ReadText(file), file);
    });
}

void TemplateBuilder::SetText(const Type& type, void* at, const std::string& text) {
    switch (type.kind) {
        case Type::Kind::Plain: type.parse(at, text); return;
        case Type::Kind::Ref: Point(type, at, text); return;
        case Type::Kind::Optional:
            type.resize(at, 1);
            SetText(type.element(), type.item(at, 0), text);
            return;
        case Type::Kind::List: {
            if (!HoldsReferences(type)) {
                ParseValue(type, at, text);
                return;
            }
            const std::vector<std::string> words = Words(text);
            type.resize(at, words.size());
            for (size_t i = 0; i < words.size(); ++i) SetText(type.element(), type.item(at, i), words[i]);
            return;
        }
        default: throw TypeError("can't be written as one text; use child elements");
    }
}

void TemplateBuilder::Point(const Type& type, void* at, const std::string& text) {
    // Empty text leaves the reference as it was; it does not clear one that a used template has
    // set.
    if (text.empty()) return;
    const bool isHere = text.starts_with('#');
    Object* target = isHere ? m_root->FindInTree(text.substr(1)) : FindTemplate(text);
    if (!target) throw TypeError("there is no " + std::string(isHere ? "object" : "template") + " '" + text + "'");
    // The object itself is tried first, then its components in order, and the first one that fits
    // is taken.
    if (type.point(at, target)) return;
    for (Component* component : target->Components()) {
        if (type.point(at, component)) return;
    }
    throw TypeError("'" + text + "' has nothing that fits a " + type.name);
}
