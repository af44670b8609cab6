#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

enum class Inactive : bool { Skip, Include };

class Object;

struct ObjectOptions {
    Object* parent = nullptr;
    bool isActive = true;
};

struct CloneOptions {
    Object* parent = nullptr;
    std::optional<Vec3> position = {};          // in the world; without one the source's local pose stays
    Quat rotation{1, 0, 0, 0};                  // with `position`
    std::string name = {};                      // the source's when empty
    std::function<void(Object&)> prepare = {};  // before anything wakes
};

// A name, a tag, a layer, a place in the world, children and components.
//
// An object lives in the World, or it is part of a template: a tree that never
// wakes and is only read and cloned. Making, cloning, activating and adding
// run the hooks inside the call; the caller's next line may rely on them.
class Object final : public Tracked {
public:
    static Object& Create(std::string name, const ObjectOptions& options = {});
    static Object& CreateInTemplate(std::string name, Object* parent);  // null: a new template's root
    static Object& CopyIntoTemplate(const Object& source, Object* parent);
    ~Object() override;

    // --- Names
    const std::string& Name() const { return m_name; }
    void SetName(std::string name) { m_name = std::move(name); }
    const std::string& Tag() const { return m_tag; }
    void SetTag(std::string tag) { m_tag = std::move(tag); }
    int Layer() const { return m_layer; }  // 0 to 31, see Layers.h
    void SetLayer(int layer);
    void SetLayerOfTree(int layer);
    std::string Path() const;  // "Truck/NearShell/WheelFL"

    // --- Hierarchy. The order of children carries meaning.
    Object* Parent() const { return m_parent; }
    const std::vector<Object*>& Children() const { return m_children; }
    Object* FindChild(std::string_view name) const;             // a direct child
    Object* FindInTree(std::string_view nameOrPath) const;      // at any depth, inactive ones too
    void SetParent(Object* parent, bool keepWorldPose = true);  // becomes the last child
    bool KeptWorldPose() const { return m_keptWorldPose; }      // in the last SetParent; for OnParentChanged
    void SetChildIndex(size_t index);                           // among its siblings
    size_t ChildIndex() const;
    bool IsInTreeOf(const Object& ancestor) const;  // itself included

    // --- Life
    bool IsActive() const { return m_isActive; }                        // its own switch
    bool IsActiveInHierarchy() const { return m_isActiveInHierarchy; }  // and every parent's
    void SetActive(bool active);
    bool IsTemplate() const { return m_world == nullptr; }
    World& GetWorld() const;

    // --- Components. `prepare` sets fields before the component wakes.
    template <class T>
    T& Add(const std::function<void(T&)>& prepare = {}) {
        return static_cast<T&>(Add(ComponentTypeOf<T>(), [&](Component& made) {
            if (prepare) prepare(static_cast<T&>(made));
        }));
    }
    template <class T>
    T& AddDisabled() {  // wakes, nothing more
        return static_cast<T&>(Add(ComponentTypeOf<T>(), {}, false));
    }
    Component& Add(const ComponentType& type, const std::function<void(Component&)>& prepare = {},
                   bool isEnabled = true);
    const std::vector<Component*>& Components() const { return m_components; }  // in the order they were added

    // Searches take a class, a base class or an interface. Trees: self first, depth first.
    template <class T>
    T* Find() const;
    template <class T>
    std::vector<T*> FindAll() const;
    template <class T>
    T* FindInChildren(Inactive inactive = Inactive::Skip) const;
    template <class T>
    std::vector<T*> FindAllInChildren(Inactive inactive = Inactive::Skip) const;
    template <class T>
    T* FindInParents() const;  // nearest first, self included

    // Calls a registered method by name on every component that has it; true if one had.
    bool Send(std::string_view method, const Value& argument = {});
    bool SendToTree(std::string_view method, const Value& argument = {});  // active objects below, too

    // Visits the tree, self first, depth first. `visit` returns false to stop, and
    // so does this then. It may add objects, but take none out.
    template <class F>
    bool EachInTree(Inactive inactive, const F& visit) const;

    // --- Place. Angles are degrees about z, then x, then y.
    Vec3 LocalPosition() const { return m_position; }
    Quat LocalRotation() const { return m_rotation; }
    Vec3 LocalScale() const { return m_scale; }
    Vec3 LocalAngles() const;
    void SetLocalPosition(Vec3 position);
    void SetLocalRotation(const Quat& rotation);
    void SetLocalScale(Vec3 scale);
    void SetLocalAngles(Vec3 degrees);

    Vec3 Position() const;
    Quat Rotation() const;
    Vec3 Angles() const;
    Vec3 Scale() const;  // the product up the tree, signs included
    void SetPosition(Vec3 position);
    void SetRotation(const Quat& rotation);
    void SetAngles(Vec3 degrees);
    void SetPose(Vec3 position, const Quat& rotation);  // one OnMoved instead of two
    void LookAt(Vec3 target, Vec3 up = {0, 1, 0});

    const Mat4& ToWorld() const;
    Vec3 PointToWorld(Vec3 point) const;
    Vec3 PointToLocal(Vec3 point) const;
    Vec3 DirectionToWorld(Vec3 direction) const { return Rotate(Rotation(), direction); }
    Vec3 Right() const { return DirectionToWorld({1, 0, 0}); }
    Vec3 Up() const { return DirectionToWorld({0, 1, 0}); }
    Vec3 Forward() const { return DirectionToWorld({0, 0, 1}); }

    // Whether the world pose changed since ResetMoved.
    bool HasMoved() const { return m_hasMoved; }
    void ResetMoved() { m_hasMoved = false; }

private:
    friend class World;
    friend Object& Clone(const Object& source, const CloneOptions& options);
    friend void Destroy(Component* component);
    friend void DestroyNow(Component* component);

    explicit Object(std::string name) : m_name(std::move(name)) {}
    static Object* CopyTree(const Object& source, Object* parent, World* world);
    Quat ToLocal(const Quat& rotation) const;  // from the world's to the parent's
    void Moved();                              // after every change of the local pose
    void MarkMoved();
    void TellMoved();
    void Detach();  // out of its parent's children or the world's roots
    void HearMoves();
    void ParentChanged();

    std::string m_name, m_tag;
    int m_layer = 0;
    World* m_world = nullptr;
    Object* m_parent = nullptr;
    std::vector<Object*> m_children;       // owned
    std::vector<Component*> m_components;  // owned
    bool m_isActive = true;
    bool m_isActiveInHierarchy = false;
    bool m_isKept = false;  // across scene loads; top-level objects only
    bool m_hasMoved = true;
    bool m_keptWorldPose = false;
    bool m_hearsMoves = false;  // it or something below overrides OnMoved

    Vec3 m_position{0}, m_scale{1};
    Quat m_rotation{1, 0, 0, 0};
    mutable Mat4 m_toWorld{1};
    mutable bool m_isToWorldStale = true;
};

// Copies a template or a live object: all listed fields, with references
// inside the tree turned to the copy. The copy is live when this returns.
Object& Clone(const Object& source, const CloneOptions& options = {});

// Destroy: it reads as none at once and gets no further call, but OnDisable and
// OnDestroy run at the end of the frame. DestroyNow runs them inside the call.
// Both take null, and things already destroyed. What is put below a destroyed
// object afterwards is destroyed too.
void Destroy(Object* object);
void Destroy(Component* component);
void DestroyNow(Object* object);
void DestroyNow(Component* component);

// --- Bodies of the templates

template <class F>
bool Object::EachInTree(Inactive inactive, const F& visit) const {
    if (inactive == Inactive::Skip && !m_isActive) return true;
    if (!visit(const_cast<Object&>(*this))) return false;
    for (size_t i = 0; i < m_children.size(); ++i) {
        if (!m_children[i]->EachInTree(inactive, visit)) return false;
    }
    return true;
}

// A search asks this of every component on its way; for a final class one look is enough.
template <class T>
T* ComponentAs(Component* component) {
    if constexpr (std::is_final_v<T>)
        return typeid(*component) == typeid(T) ? static_cast<T*>(component) : nullptr;
    else
        return dynamic_cast<T*>(component);
}

template <class T>
T* Object::Find() const {
    for (Component* component : m_components) {
        if (T* found = ComponentAs<T>(component)) return found;
    }
    return nullptr;
}

template <class T>
std::vector<T*> Object::FindAll() const {
    std::vector<T*> all;
    for (Component* component : m_components) {
        if (T* found = ComponentAs<T>(component)) all.push_back(found);
    }
    return all;
}

template <class T>
T* Object::FindInChildren(Inactive inactive) const {
    T* found = nullptr;
    EachInTree(inactive, [&](const Object& object) { return !(found = object.Find<T>()); });
    return found;
}

template <class T>
std::vector<T*> Object::FindAllInChildren(Inactive inactive) const {
    std::vector<T*> all;
    EachInTree(inactive, [&](const Object& object) {
        for (Component* component : object.m_components) {
            if (T* found = ComponentAs<T>(component)) all.push_back(found);
        }
        return true;
    });
    return all;
}

template <class T>
T* Object::FindInParents() const {
    for (const Object* object = this; object; object = object->m_parent) {
        if (T* found = object->Find<T>()) return found;
    }
    return nullptr;
}

template <class T>
T* Component::Find() const {
    return m_object->Find<T>();
}
