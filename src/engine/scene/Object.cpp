/*
 * Builds and changes the tree of objects, keeps their poses, passes hooks and messages on to
 * components, and copies whole trees. An object owns its children and components through plain
 * pointers and is itself listed by its parent or, at the top, by the world; in a template the
 * world is null, and nothing wakes. Poses are stored relative to the parent, and the world matrix
 * is worked out when asked for. A change of pose first marks the tree below as stale and then
 * tells the components that listen. Waking and sleeping are left to the world, after pose and
 * fields are set.
 */
#include "engine/scene/Object.h"

#include <algorithm>
#include <cassert>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>
#include <unordered_map>

#include "engine/scene/Layers.h"
#include "engine/scene/World.h"
#include "engine/scene/inside/Hook.h"

namespace {

// Below a mirrored object turns run the other way.
Quat Mirror(const Quat& turn, Vec3 scale) {
    // Only the signs count. With scale (-1, 1, 1) the x part stays and y and z change sign; with
    // two negative axes the part of the third one stays. Doing it twice gives the first turn back,
    // which ToLocal relies on.
    return Quat(turn.w, scale.y * scale.z < 0 ? -turn.x : turn.x, scale.x * scale.z < 0 ? -turn.y : turn.y,
                scale.x * scale.y < 0 ? -turn.z : turn.z);
}

// Most of what has something below it is neither turned nor scaled, and then the way through its frame is short.
bool IsOnlyMoved(const Object& object) {
    return object.LocalRotation() == Quat(1, 0, 0, 0) && object.LocalScale() == Vec3(1);
}

}  // namespace

Object& Object::Create(std::string name, const ObjectOptions& options) {
    auto* object = new Object(std::move(name));
    World& world = World::Current();
    object->m_world = &world;
    object->m_isActive = options.isActive;
    object->m_parent = options.parent;
    assert(!options.parent || !options.parent->IsTemplate());
    (options.parent ? options.parent->m_children : world.m_roots).push_back(object);
    // There are no components to wake yet, so setting the flag is enough; Add looks at it later
    // and wakes what it adds.
    if (options.isActive && (!options.parent || options.parent->m_isActiveInHierarchy)) {
        object->m_isActiveInHierarchy = true;
    }
    // Nothing may go on living below a parent that is gone. The reference is returned all the
    // same.
    if (options.parent && options.parent->IsGone()) Destroy(object);
    return *object;
}

Object& Object::CreateInTemplate(std::string name, Object* parent) {
    auto* object = new Object(std::move(name));
    object->m_parent = parent;
    if (parent) parent->m_children.push_back(object);
    return *object;
}

// Doesn't take the object out of its parent's list or the world's: whoever deletes the top of a
// tree has to see to that. Children rely on it too, since this loop runs over the very list they
// are in.
Object::~Object() {
    for (Object* child : m_children) delete child;
    for (Component* component : m_components) delete component;
}

World& Object::GetWorld() const {
    assert(m_world && "templates are not in the world");
    return *m_world;
}

void Object::SetLayer(int layer) {
    assert(layer >= 0 && layer < k_layerCount);
    if (m_layer == layer) return;
    m_layer = layer;
    for (Component* component : m_components) {
        // Components that haven't woken hear nothing; they find the new layer when they wake.
        if (component->m_hasWoken) RunHook(*component, "OnLayerChanged", [&] { component->OnLayerChanged(); });
    }
}

void Object::SetLayerOfTree(int layer) {
    EachInTree(Inactive::Include, [&](Object& object) {
        object.SetLayer(layer);
        return true;
    });
}

std::string Object::Path() const { return m_parent ? m_parent->Path() + "/" + m_name : m_name; }

// --- Hierarchy

Object* Object::FindChild(std::string_view name) const {
    for (Object* child : m_children) {
        if (child->m_name == name) return child;
    }
    return nullptr;
}

// The first part may be anywhere in the tree, the others must be direct children in turn. For
// "Arm/Hand/Finger" the slash is at 3 and the next at 8, so 8 - 3 - 1 = 4 letters give "Hand";
// then no slash follows and the rest is "Finger".
Object* Object::FindInTree(std::string_view nameOrPath) const {
    const size_t slash = nameOrPath.find('/');
    const std::string_view first = nameOrPath.substr(0, slash);
    Object* found = nullptr;
    EachInTree(Inactive::Include, [&](Object& object) {
        if (object.m_name != first) return true;
        found = &object;
        for (size_t at = slash; found && at != nameOrPath.npos;) {
            const size_t next = nameOrPath.find('/', at + 1);
            found = found->FindChild(nameOrPath.substr(at + 1, next == nameOrPath.npos ? next : next - at - 1));
            at = next;
        }
        // True goes on searching: where the path breaks off below one "Arm", another "Arm" may
        // still have it.
        return !found;
    });
    return found;
}

// Leaves m_parent as it was, so the caller must set it and list the object again. The root of a
// template is in no list.
void Object::Detach() {
    if (!m_parent && !m_world) return;
    auto& siblings = m_parent ? m_parent->m_children : m_world->m_roots;
    std::erase(siblings, this);
}

void Object::SetParent(Object* parent, bool keepWorldPose) {
    assert(!parent || !parent->IsInTreeOf(*this));
    assert(!parent || parent->m_world == m_world);
    if (IsGone()) return;
    if (parent && parent->IsGone()) return Destroy(this);
    // The world pose has to be read before m_parent changes, because it is worked out through the
    // old parents.
    const Vec3 position = Position();
    const Quat rotation = Rotation();
    const Vec3 scale = Scale();
    Detach();
    const bool isNewParent = parent != m_parent;
    m_parent = parent;
    if (parent)
        parent->m_children.push_back(this);
    else if (m_world)
        m_world->m_roots.push_back(this);
    // With the same parent the object has just become the last of its siblings; its pose and
    // activity stay.
    if (!isNewParent) return;
    m_keptWorldPose = keepWorldPose;

    // The new parents may not know yet that something below them listens.
    if (m_hearsMoves) HearMoves();
    if (keepWorldPose) {
        const Vec3 above = parent ? parent->Scale() : Vec3(1);
        // World scale 6 below a parent of scale 3 becomes 2. Where the parent's scale is 0 nothing
        // can be divided, and the world scale is taken as it is.
        m_scale = {above.x ? scale.x / above.x : scale.x, above.y ? scale.y / above.y : scale.y,
                   above.z ? scale.z / above.z : scale.z};
        // ToLocal goes by m_parent, which is the new parent by now.
        m_rotation = ToLocal(rotation);
        m_position = parent ? parent->PointToLocal(position) : position;
    }
    Moved();
    if (!m_world) return;
    // Its own switch may be on while a parent's is off, so a move between parents can wake or
    // silence the tree. This comes after the pose is set, so that hooks find the object in its new
    // place.
    const bool isActive = m_isActive && (!parent || parent->m_isActiveInHierarchy);
    if (isActive && !m_isActiveInHierarchy)
        m_world->Activate(*this);
    else if (!isActive && m_isActiveInHierarchy)
        m_world->Deactivate(*this);
    ParentChanged();
}

void Object::ParentChanged() {
    std::vector<Ref<Component>> listeners;  // they may change the tree
    EachInTree(Inactive::Include, [&](Object& object) {
        for (Component* component : object.m_components) {
            if (component->m_hasWoken) listeners.push_back(component);
        }
        return true;
    });
    for (const Ref<Component>& component : listeners) {
        // An earlier hook may have destroyed this one, and its Ref is then null.
        if (component) RunHook(*component, "OnParentChanged", [&] { component->OnParentChanged(); });
    }
}

// The index counts after removal, so it is the place the object ends up in: moving A in A B C D to
// 2 gives B C A D. Anything beyond the end means last. Needs a parent or a world, as the root of a
// template has no siblings.
void Object::SetChildIndex(size_t index) {
    auto& siblings = m_parent ? m_parent->m_children : m_world->m_roots;
    std::erase(siblings, this);
    siblings.insert(siblings.begin() + static_cast<std::ptrdiff_t>(std::min(index, siblings.size())), this);
}

size_t Object::ChildIndex() const {
    const auto& siblings = m_parent ? m_parent->m_children : m_world->m_roots;
    return static_cast<size_t>(std::ranges::find(siblings, this) - siblings.begin());
}

// An object is in its own tree, so SetParent's assertion also catches an object made its own
// parent.
bool Object::IsInTreeOf(const Object& ancestor) const {
    for (const Object* object = this; object; object = object->m_parent) {
        if (object == &ancestor) return true;
    }
    return false;
}

// --- Life

void Object::SetActive(bool active) {
    if (m_isActive == active) return;
    m_isActive = active;
    // The switch is remembered even so: copies of a template take it over, and Clone goes by it.
    if (!m_world || IsGone()) return;
    if (!active)
        m_world->Deactivate(*this);
    else if (!m_parent || m_parent->m_isActiveInHierarchy)
        m_world->Activate(*this);
}

Component& Object::Add(const ComponentType& type, const std::function<void(Component&)>& prepare, bool isEnabled) {
    assert(type.create && "an abstract component can't be added");
    Component* component = type.create().release();
    component->m_object = this;
    component->m_type = &type;
    component->m_isEnabled = isEnabled;
    m_components.push_back(component);
    if (IsGone()) component->Forget();
    if (type.hasMoved) HearMoves();
    // Runs before waking, so that OnWake finds the fields already filled. On an inactive object or
    // in a template the component isn't woken here.
    if (prepare) prepare(*component);
    if (m_world && m_isActiveInHierarchy) {
        m_world->Wake(*component);
        m_world->Refresh(*component);
    }
    return *component;
}

bool Object::Send(std::string_view method, const Value& argument) {
    bool hasOne = false;
    // Goes through a copy of the list, because a called method may add components and so move the
    // original.
    for (Component* component : std::vector<Component*>(m_components)) {
        const Method* found = component->m_type->record->FindMethod(method);
        if (!found || component->IsGone()) continue;
        hasOne = true;
        RunHook(*component, found->name, [&] { found->call(component, argument); });
    }
    // True says that some component has the method, whatever came of the call.
    return hasOne;
}

bool Object::SendToTree(std::string_view method, const Value& argument) {
    // Collected first, since a method may change the tree; objects that end on the way are passed
    // over.
    std::vector<Ref<Object>> objects;
    EachInTree(Inactive::Skip, [&](Object& object) {
        objects.push_back(&object);
        return true;
    });
    bool hasOne = false;
    for (const Ref<Object>& object : objects) {
        if (object && object->Send(method, argument)) hasOne = true;
    }
    return hasOne;
}

// --- Place

Vec3 Object::LocalAngles() const { return ToEuler(m_rotation); }
Vec3 Object::Angles() const { return ToEuler(Rotation()); }

void Object::SetLocalPosition(Vec3 position) {
    // Setting the same value again costs no walk through the tree and calls no OnMoved.
    if (position == m_position) return;
    m_position = position;
    Moved();
}
void Object::SetLocalRotation(const Quat& rotation) {
    if (rotation == m_rotation) return;
    m_rotation = rotation;
    Moved();
}
void Object::SetLocalScale(Vec3 scale) {
    if (scale == m_scale) return;
    m_scale = scale;
    Moved();
}
void Object::SetLocalAngles(Vec3 degrees) { SetLocalRotation(FromEuler(degrees)); }

Vec3 Object::Position() const { return m_parent ? m_parent->PointToWorld(m_position) : m_position; }
// Climbs from the object to the root and mirrors by each parent's scale, not by its own. A child
// turned 30 degrees about y, below an unturned parent of scale (-1, 1, 1), is turned -30 degrees
// in the world.
Quat Object::Rotation() const {
    Quat rotation = m_rotation;
    for (const Object* above = m_parent; above; above = above->m_parent) {
        rotation = above->m_rotation * Mirror(rotation, above->m_scale);
    }
    return rotation;
}
// Multiplies axis by axis and leaves turns out: a child turned below an unevenly scaled parent
// gets no exact scale from this.
Vec3 Object::Scale() const { return m_parent ? m_parent->Scale() * m_scale : m_scale; }

void Object::SetPosition(Vec3 position) { SetLocalPosition(m_parent ? m_parent->PointToLocal(position) : position); }
// The reverse of Rotation: takes off the parents' turn, then mirrors by the sign of their combined
// scale. Parents that are only moved affect neither, so the climb skips them up to the first that
// matters; if there is none, world and local turn are the same.
Quat Object::ToLocal(const Quat& rotation) const {
    const Object* frame = m_parent;
    while (frame && IsOnlyMoved(*frame)) frame = frame->m_parent;
    return frame ? Mirror(glm::inverse(frame->Rotation()) * rotation, frame->Scale()) : rotation;
}
void Object::SetRotation(const Quat& rotation) { SetLocalRotation(ToLocal(rotation)); }
void Object::SetAngles(Vec3 degrees) { SetRotation(FromEuler(degrees)); }
// Sets both before calling Moved, so that listeners are told once and don't see the new position
// with the old turn.
void Object::SetPose(Vec3 position, const Quat& rotation) {
    const Vec3 at = m_parent ? m_parent->PointToLocal(position) : position;
    const Quat turned = ToLocal(rotation);
    if (at == m_position && turned == m_rotation) return;
    m_position = at;
    m_rotation = turned;
    Moved();
}
void Object::LookAt(Vec3 target, Vec3 up) {
    const Vec3 way = target - Position();
    // A target at the object's own position gives no direction, and the turn stays as it was.
    if (glm::dot(way, way) > 0) SetRotation(LookRotation(way, up));
}

const Mat4& Object::ToWorld() const {
    // Asks the parent first, which brings stale matrices above up to date as well. A point is
    // scaled, then turned, then moved. The reference returned is to the stored matrix, which later
    // moves change; copy it to keep a pose.
    if (m_isToWorldStale) {
        m_toWorld = glm::translate(m_parent ? m_parent->ToWorld() : Mat4(1), m_position) * glm::mat4_cast(m_rotation);
        m_toWorld = glm::scale(m_toWorld, m_scale);
        m_isToWorldStale = false;
    }
    return m_toWorld;
}
Vec3 Object::PointToWorld(Vec3 point) const { return Vec3(ToWorld() * Vec4(point, 1)); }
// Undoes ToWorld from the root downwards, each level in reverse: move, turn, scale. At position 10
// with scale 2 and no turn, world x 14 becomes 4 and then 2.
Vec3 Object::PointToLocal(Vec3 point) const {
    if (m_parent) point = m_parent->PointToLocal(point);
    if (IsOnlyMoved(*this)) return point - m_position;
    point = Rotate(glm::inverse(m_rotation), point - m_position);
    for (int i = 0; i < 3; ++i) point[i] = m_scale[i] ? point[i] / m_scale[i] : 0;  // flat things have no depth
    return point;
}

// The whole tree is marked before anyone is told, so a hook that asks for any pose below gets the
// new one.
void Object::Moved() {
    MarkMoved();
    if (m_hearsMoves) TellMoved();
}

void Object::MarkMoved() {
    // A leaf that is marked already has nothing more to do. With children the walk goes on, since
    // the object's own flags are not taken as proof of theirs.
    if (m_isToWorldStale && m_hasMoved && m_children.empty()) return;
    m_isToWorldStale = true;
    m_hasMoved = true;
    for (Object* child : m_children) child->MarkMoved();
}

void Object::TellMoved() {
    // Counts by index and reads the size anew each time, because a hook may add components, which
    // can move the list. The same goes for the children below.
    for (size_t i = 0; i < m_components.size(); ++i) {
        Component* component = m_components[i];
        if (!component->m_type->hasMoved || !component->m_hasWoken || component->IsGone()) continue;
        RunHook(*component, "OnMoved", [&] { component->OnMoved(); });
    }
    for (size_t i = 0; i < m_children.size(); ++i) {
        if (m_children[i]->m_hearsMoves) m_children[i]->TellMoved();
    }
}

void Object::HearMoves() {
    // Above a marked object the others are marked too, so the climb can stop there. It still
    // starts from an object that is marked itself: after a new parent or a copy, those above may
    // not be.
    for (Object* object = this; object && (!object->m_hearsMoves || object == this); object = object->m_parent) {
        object->m_hearsMoves = true;
    }
}

// --- Clones

// Copies the tree with all listed fields, and turns references inside it to
// the copy. Nothing wakes yet.
Object* Object::CopyTree(const Object& source, Object* parent, World* world) {
    std::unordered_map<uint32_t, Tracked*> copies;  // slot of the original -> its copy
    std::vector<std::pair<const Component*, Component*>> components;
    const std::function<Object*(const Object&, Object*)> copy = [&](const Object& from, Object* above) {
        auto* to = new Object(from.m_name);
        to->m_tag = from.m_tag;
        to->m_layer = from.m_layer;
        to->m_world = world;
        to->m_parent = above;
        to->m_isActive = from.m_isActive;
        to->m_position = from.m_position;
        to->m_rotation = from.m_rotation;
        to->m_scale = from.m_scale;
        to->m_hearsMoves = from.m_hearsMoves;
        copies[from.GetHandle().slot] = to;
        for (const Component* original : from.m_components) {
            Component* made = original->m_type->create().release();
            made->m_object = to;
            made->m_type = original->m_type;
            made->m_isEnabled = original->m_isEnabled;
            to->m_components.push_back(made);
            copies[original->GetHandle().slot] = made;
            components.emplace_back(original, made);
        }
        for (const Object* child : from.m_children) to->m_children.push_back(copy(*child, to));
        return to;
    };
    Object* root = copy(source, parent);
    // Fields wait until the whole tree is copied, because a reference may point to something that
    // comes later in it.
    for (const auto& [original, made] : components) {
        for (const Field& field : original->m_type->record->fields) {
            void* at = field.In(static_cast<void*>(made));
            CopyValue(field.type(), at, field.In(static_cast<const void*>(original)));
            EachRef(field.type(), at, [&](const Type& ref, void* refAt) {
                const Tracked* target = ref.target(refAt);
                if (!target) return;
                const auto found = copies.find(target->GetHandle().slot);
                // CopyValue leaves the reference at the original. A wheel's reference to its own
                // car turns to the copied car; one to something outside the tree stays.
                if (found != copies.end()) ref.point(refAt, found->second);
            });
        }
    }
    // Listed last: if the parent lies inside the source, the copy would otherwise become part of
    // what is being copied.
    if (parent)
        parent->m_children.push_back(root);
    else if (world)
        world->m_roots.push_back(root);
    // Inside the copy the marks came along; this is for the parents above it.
    if (root->m_hearsMoves) root->HearMoves();
    return root;
}

Object& Object::CopyIntoTemplate(const Object& source, Object* parent) { return *CopyTree(source, parent, nullptr); }

Object& Clone(const Object& source, const CloneOptions& options) {
    World& world = World::Current();
    assert(!options.parent || !options.parent->IsTemplate());
    Object* clone = Object::CopyTree(source, options.parent, &world);
    if (options.parent && options.parent->IsGone()) Destroy(clone);
    if (!options.name.empty()) clone->m_name = options.name;
    // Position and rotation are the world's, and the rotation counts only with a position. Without
    // one the clone keeps the source's local pose, below whatever parent it gets.
    if (options.position) clone->SetPose(*options.position, options.rotation);
    if (options.prepare) options.prepare(*clone);
    // Comes last, so that OnWake finds name, pose and prepared fields in place. Below an inactive
    // parent the clone isn't activated here.
    if (clone->m_isActive && (!options.parent || options.parent->m_isActiveInHierarchy)) world.Activate(*clone);
    return *clone;
}
