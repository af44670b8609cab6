/*
 * Turns touches, the mouse and keys or a pad into events for UI objects. Process goes through
 * touches, mouse and keys in turn; a pointer keeps its state in m_pointers and passes through
 * MovePointer, Press, Drag and Release in that order. What lies under a pixel comes from a search
 * through the canvases in drawing order, whose last hit is on top. Keys act on the one selected
 * object, provided it can still be reached. Handlers may end objects or switch the system off, so
 * references are tested again between sends.
 */
#include "engine/ui/EventSystem.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/input/Input.h"
#include "engine/render/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Masks.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIGraphic.h"
#include "engine/ui/UISelectable.h"
#include "engine/ui/UISystem.h"

COMPONENT(EventSystem)

namespace {

constexpr double k_firstRepeat = 0.5, k_nextRepeat = 0.1;  // s, of a held direction

// A stencil mask counts here with its whole rectangle, whatever the shape of its picture.
bool IsMaskedOut(const Object& object, const ElementParts& parts, Vec3 point) {
    return (parts.rectMask || parts.stencilMask) && !RectOf(object).Contains(point);
}

// What groups and masks further up say about a canvas that stands in another.
bool IsOpenToRays(const Object* above, Vec3 point) {
    for (bool doGroupsCount = true; above; above = above->Parent()) {
        const ElementParts parts = ElementParts::Of(*above);
        if (IsMaskedOut(*above, parts, point)) return false;
        if (!parts.group || !doGroupsCount) continue;
        if (!parts.group->BlocksRays()) return false;
        // From here up groups may no longer count, but the loop goes on, because masks further up
        // still cut.
        doGroupsCount = !parts.group->m_ignoreParentGroups;
    }
    return true;
}

// Where the main camera sees the plane of a canvas that stands in the world under a pixel.
bool FindOnPlane(const Object& plane, Vec2 pixel, Vec3& point) {
    const Camera* camera = Camera::Main();
    if (!camera) return false;
    const Vec3 from = camera->ScreenToWorld({pixel, 0}), way = camera->ScreenToWorld({pixel, 1}) - from;
    const float towards = glm::dot(way, plane.Forward());
    if (std::abs(towards) < 1e-6f) return false;
    // Measured in lengths of way: a plane 10 units ahead, with way 2 units long and straight at
    // it, gives 10 / 2 = 5. At 0 or below, the plane does not lie ahead and there is no hit.
    const float distance = glm::dot(plane.Position() - from, plane.Forward()) / towards;
    point = from + way * distance;
    return distance > 0;
}

// Visits in the order of drawing, an element before its children, so a later hit lies over an
// earlier one.
struct HitSearch {
    Vec3 point;
    Canvas& canvas;
    std::vector<UIHit>& hits;
    int depth = 0;

    void Visit(Object& object, bool takesRays) {
        if (!object.IsActive()) return;
        const ElementParts parts = ElementParts::Of(object);
        if (parts.canvas && parts.canvas != &canvas) return;  // has a search of its own
        // A group that ignores its parents can open a branch that one above has closed, but its
        // own BlocksRays must still allow it.
        if (parts.group) takesRays = parts.group->BlocksRays() && (takesRays || parts.group->m_ignoreParentGroups);
        // Goes up with each element visited and never down, so it numbers the hits in drawing
        // order and does not tell how deeply one is nested.
        ++depth;
        if (takesRays && parts.graphic && parts.graphic->m_raycastTarget && RectOf(object).Contains(point)) {
            hits.push_back({&object, &canvas, canvas.SortingOrder(), depth});
        }
        if (IsMaskedOut(object, parts, point)) return;
        for (Object* child : object.Children()) Visit(*child, takesRays);
    }
};

}  // namespace

EventSystem* EventSystem::Current() {
    if (!World::Exists()) return nullptr;
    // The front one is in charge; TakeAll puts itself there, OnEnable at the back.
    const auto& running = World::Current().Service<UISystem>().m_eventSystems;
    return running.empty() ? nullptr : running.front();
}

std::vector<UIHit> EventSystem::RaycastAll(Vec2 pixel) {
    std::vector<UIHit> hits;
    Search(pixel, hits);
    std::ranges::reverse(hits);
    return hits;
}

UIHit EventSystem::Raycast(Vec2 pixel) {
    static std::vector<UIHit> hits;  // asked for every frame
    hits.clear();
    Search(pixel, hits);
    return hits.empty() ? UIHit() : hits.back();
}

bool EventSystem::IsInReach(const Object& selectable) {
    const auto* place = selectable.Find<RectTransform>();
    // Asks what a click on its middle would meet: if a popup covers that point, the hit leads to
    // another handler or none, and the element counts as out of reach.
    return place && FindHandler<SelectHandler>(Raycast(place->ScreenRect().Centre()).object.Get()) == &selectable;
}

void EventSystem::Search(Vec2 pixel, std::vector<UIHit>& hits) {
    UISystem& system = World::Current().Service<UISystem>();
    system.Sort();
    for (Canvas* canvas : system.Canvases()) {
        // For a canvas that is not in World mode the pixel itself is the point; the others get the
        // point on their plane.
        Vec3 point(pixel, 0);
        if (canvas->GetMode() == Canvas::Mode::World && !FindOnPlane(canvas->GetObject(), pixel, point)) continue;
        if (!canvas->IsShown() || !IsOpenToRays(canvas->GetObject().Parent(), point)) continue;
        HitSearch{point, *canvas, hits}.Visit(canvas->GetObject(), true);
    }
}

void EventSystem::Select(Object* object) {
    if (m_isSelecting || m_selected == object) return;
    m_isSelecting = true;  // a handler may not select in its turn
    const Ref<Object> old = m_selected;
    // Set before the handlers run, so OnDeselect already sees the new choice; if it ends that
    // object, the test below skips OnSelect.
    m_selected = object;
    if (old) Send(*old, &DeselectHandler::OnDeselect);
    if (m_selected) Send(*m_selected, &SelectHandler::OnSelect);
    m_isSelecting = false;
}

bool EventSystem::Send(Object& object, UIEventKind kind, PointerEvent& event) {
    MoveEvent move;
    switch (kind) {
        case UIEventKind::PointerEnter: return Send(object, &PointerEnterHandler::OnPointerEnter, event);
        case UIEventKind::PointerExit: return Send(object, &PointerExitHandler::OnPointerExit, event);
        case UIEventKind::PointerDown: return Send(object, &PointerDownHandler::OnPointerDown, event);
        case UIEventKind::PointerUp: return Send(object, &PointerUpHandler::OnPointerUp, event);
        case UIEventKind::PointerClick: return Send(object, &PointerClickHandler::OnPointerClick, event);
        case UIEventKind::PotentialDrag: return Send(object, &PotentialDragHandler::OnPotentialDrag, event);
        case UIEventKind::BeginDrag: return Send(object, &BeginDragHandler::OnBeginDrag, event);
        case UIEventKind::Drag: return Send(object, &DragHandler::OnDrag, event);
        case UIEventKind::EndDrag: return Send(object, &EndDragHandler::OnEndDrag, event);
        case UIEventKind::Drop: return Send(object, &DropHandler::OnDrop, event);
        case UIEventKind::Scroll: return Send(object, &ScrollHandler::OnScroll, event);
        case UIEventKind::Select: return Send(object, &SelectHandler::OnSelect);
        case UIEventKind::Deselect: return Send(object, &DeselectHandler::OnDeselect);
        case UIEventKind::UpdateSelected: return Send(object, &UpdateSelectedHandler::OnUpdateSelected);
        case UIEventKind::Move: return Send(object, &MoveHandler::OnMove, move);
        case UIEventKind::Submit: return Send(object, &SubmitHandler::OnSubmit);
        case UIEventKind::Cancel: return Send(object, &CancelHandler::OnCancel);
    }
    return false;
}

PointerEvent EventSystem::MakeEvent(Vec2 position, int pointerId) {
    PointerEvent event;
    event.pointerId = pointerId;
    event.position = event.pressPosition = position;
    event.hit = event.pressHit = Raycast(position);
    return event;
}

// Hands a pointer that is held down to an object that now lies under it: the old one gets
// OnPointerUp without a click, then the new one OnPointerDown, so that a later release can click
// it.
void EventSystem::TakeOver(Object& object) {
    const bool isMouseDown = GetWorld().Service<Input>().IsDown(MouseButton::Left);
    for (auto& [id, pointer] : m_pointers) {
        // Touches have an entry only while the finger is down; the mouse keeps its entry between
        // clicks, so its button is asked for.
        const bool isDown = id != PointerEvent::k_mouseLeft || isMouseDown;
        if (!isDown || pointer.pressed == &object) continue;
        if (FindHandler<PointerDownHandler>(Raycast(pointer.position).object.Get()) != &object) continue;
        if (pointer.pressed) Send(*pointer.pressed, &PointerUpHandler::OnPointerUp, pointer);
        pointer.pressed = &object;
        Send(object, &PointerDownHandler::OnPointerDown, pointer);
    }
}

bool EventSystem::IsHolding(const Object& object) const {
    return std::ranges::any_of(m_pointers, [&](const auto& entry) {
        const PointerEvent& pointer = entry.second;
        return pointer.pressed == &object &&
               std::ranges::any_of(pointer.hovered, [&](const Ref<Object>& under) { return under == &object; });
    });
}

// --- A frame

void EventSystem::Process(Input& input) {
    // Tells LetGo to keep the entries of m_pointers, since the steps below hold references to
    // them.
    m_isProcessing = true;
    ProcessTouches(input);
    if (IsRunning()) ProcessMouse(input);
    if (IsRunning()) ProcessKeys(input);
    m_isProcessing = false;
    if (!IsRunning()) m_pointers.clear();  // a handler has switched it off
}

void EventSystem::ProcessTouches(Input& input) {
    for (size_t i = 0; i < input.Touches().size(); ++i) {
        const Touch touch = input.Touches()[i];
        PointerEvent& pointer = m_pointers[touch.id];
        pointer.pointerId = touch.id;
        // A new entry starts at the finger, so its first delta is 0 and not a jump from the
        // default position.
        if (touch.phase == TouchPhase::Began) pointer.position = touch.position;
        MovePointer(pointer, touch.position);
        if (touch.phase == TouchPhase::Began)
            Press(pointer);
        else
            Drag(pointer);
        if (touch.phase != TouchPhase::Ended && touch.phase != TouchPhase::Canceled) continue;
        Release(pointer, touch.phase == TouchPhase::Canceled);
        // The finger is gone, so what it hovered over gets its exit before the entry is erased.
        Hover(pointer, nullptr);
        m_pointers.erase(touch.id);
    }
}

void EventSystem::ProcessMouse(Input& input) {
    constexpr int id = PointerEvent::k_mouseLeft;
    const bool isUsed = input.MouseDelta() != Vec2(0) || input.Wheel() != Vec2(0) || input.IsDown(MouseButton::Left) ||
                        input.WasReleased(MouseButton::Left);
    // Once the mouse has an entry it is looked at even when it rests, so hovering also follows
    // elements that move under it.
    if (!isUsed && !m_pointers.contains(id)) return;  // a phone has none

    PointerEvent& pointer = m_pointers[id];
    MovePointer(pointer, input.MousePosition());
    if (input.WasPressed(MouseButton::Left)) Press(pointer);
    Drag(pointer);
    if (input.WasReleased(MouseButton::Left)) Release(pointer);
    if (input.Wheel() != Vec2(0)) {
        pointer.scroll = input.Wheel();
        SendUp(pointer.hit.object.Get(), &ScrollHandler::OnScroll, pointer);
        pointer.scroll = Vec2(0);
    }
}

void EventSystem::MovePointer(PointerEvent& pointer, Vec2 position) {
    pointer.delta = position - pointer.position;
    pointer.position = position;
    pointer.hit = Raycast(position);
    Hover(pointer, pointer.hit.object.Get());
}

void EventSystem::Hover(PointerEvent& pointer, Object* object) {
    // hovered starts with the hit object and goes on with its parents, so the front alone tells
    // whether anything changed.
    if (pointer.hovered.empty() ? !object : pointer.hovered.front() == object) return;
    const std::vector<Ref<Object>> before = std::move(pointer.hovered);
    pointer.hovered.clear();
    for (Object* each = object; each; each = each->Parent()) pointer.hovered.push_back(each);
    const std::vector<Ref<Object>> now = pointer.hovered;  // handlers may end objects, and so hover anew
    // Only the difference is told: from button A to button B in the same panel, A gets an exit and
    // B an enter, the panel nothing.
    for (const Ref<Object>& left : before) {
        if (left && std::ranges::find(now, left) == now.end()) Send(*left, &PointerExitHandler::OnPointerExit, pointer);
    }
    for (const Ref<Object>& entered : now) {
        if (entered && std::ranges::find(before, entered) == before.end()) {
            Send(*entered, &PointerEnterHandler::OnPointerEnter, pointer);
        }
    }
}

void EventSystem::Press(PointerEvent& pointer) {
    Object* top = pointer.hit.object.Get();
    pointer.pressPosition = pointer.position;
    pointer.pressHit = pointer.hit;
    pointer.isDragging = false;
    pointer.delta = Vec2(0);
    m_isLedByKeys = false;

    // Pressing elsewhere, or on nothing that can be selected, drops the old choice before
    // OnPointerDown is sent.
    if (FindHandler<SelectHandler>(top) != Selected()) Select(nullptr);
    const Ref<Object> dragged = FindHandler<DragHandler>(top);
    const Ref<Object> clicked = FindHandler<PointerClickHandler>(top);
    const Ref<Object> pressed = SendUp(top, &PointerDownHandler::OnPointerDown, pointer);
    // Something with a click handler alone counts as pressed too, or Release would not click it.
    pointer.pressed = pressed ? pressed : clicked;
    pointer.dragged = dragged;

    if (pointer.dragged) Send(*pointer.dragged, &PotentialDragHandler::OnPotentialDrag, pointer);
}

void EventSystem::Drag(PointerEvent& pointer) {
    if (!pointer.dragged || pointer.delta == Vec2(0)) return;
    if (!pointer.isDragging) {
        // With a threshold of 10, a move of 6 across and 8 down is 10 away and starts the drag;
        // anything less still counts as a click.
        if (glm::distance(pointer.position, pointer.pressPosition) < m_dragThreshold) return;
        pointer.isDragging = true;
        Send(*pointer.dragged, &BeginDragHandler::OnBeginDrag, pointer);
        // A list dragged by a button in it takes the press away, so letting go does not click that
        // button. Where both are the same object, the press stays.
        if (pointer.pressed != pointer.dragged) {
            if (pointer.pressed) Send(*pointer.pressed, &PointerUpHandler::OnPointerUp, pointer);
            pointer.pressed = nullptr;
        }
    }
    if (pointer.dragged) Send(*pointer.dragged, &DragHandler::OnDrag, pointer);
}

// Cancelled, what was pressed and dragged is let go, but neither clicked nor dropped.
void EventSystem::Release(PointerEvent& pointer, bool isCancelled) {
    if (pointer.pressed) Send(*pointer.pressed, &PointerUpHandler::OnPointerUp, pointer);
    Object* under = isCancelled ? nullptr : pointer.hit.object.Get();
    // A click needs the release over the same handler as the press, and it excludes a drop.
    if (pointer.pressed && FindHandler<PointerClickHandler>(under) == pointer.pressed.Get()) {
        Send(*pointer.pressed, &PointerClickHandler::OnPointerClick, pointer);
    } else if (pointer.dragged && pointer.isDragging) {
        SendUp(under, &DropHandler::OnDrop, pointer);
    }
    if (pointer.dragged && pointer.isDragging) Send(*pointer.dragged, &EndDragHandler::OnEndDrag, pointer);
    pointer.pressed = nullptr;
    pointer.dragged = nullptr;
    pointer.isDragging = false;
}

void EventSystem::ProcessKeys(Input& input) {
    if (m_selected) Send(*m_selected, &UpdateSelectedHandler::OnUpdateSelected);

    const Vec2 way(input.Axis("Horizontal"), input.Axis("Vertical"));
    MoveDirection direction = MoveDirection::None;
    // Up to 0.6 a stick counts as at rest. The longer axis wins: (0.8, 0.7) is Right, while equal
    // values go to the vertical one.
    if (std::max(std::abs(way.x), std::abs(way.y)) > 0.6f) {
        if (std::abs(way.x) > std::abs(way.y))
            direction = way.x > 0 ? MoveDirection::Right : MoveDirection::Left;
        else
            direction = way.y > 0 ? MoveDirection::Up : MoveDirection::Down;
    }
    const bool wasLedByKeys = m_isLedByKeys;
    const auto isPressed = [&](const auto& button) { return input.WasPressed(static_cast<PadButton>(button.second)); };
    if (std::ranges::any_of(EnumTypeOf(PadButton{}).Members(), isPressed)) m_isLedByKeys = true;

    const double now = GetWorld().Time().real;
    const auto isReached = [](const Ref<Object>& key) { return key && IsInReach(*key); };
    // A direction equal to m_oldMove is not a move until it has changed once, even to None.
    if (direction != m_oldMove) m_oldMove = MoveDirection::None;
    const bool isMove = direction != MoveDirection::None && direction != m_oldMove;
    if (isMove && (direction != m_heldMove || now >= m_nextMove)) {
        m_isLedByKeys = true;
        // Held from 0 s on, a direction acts at 0, 0.5, 0.6 and 0.7 s, or in the first frame after
        // each.
        m_nextMove = now + (direction == m_heldMove ? k_nextRepeat : k_firstRepeat);
        MoveEvent move{direction};
        if (isReached(m_selected)) {
            Send(*m_selected, &MoveHandler::OnMove, move);
        } else if (isReached(m_mainKey)) {
            // Finding something to select takes a fresh push; the repeat of a held direction is
            // not enough.
            if (direction != m_heldMove) Select(m_mainKey.Get());
        } else if (UISelectable* first = direction != m_heldMove ? UISelectable::FindFirst() : nullptr) {
            first->Select();
        }
    }
    m_heldMove = direction;

    if (input.WasPressed("Submit")) {
        // Nobody sees what a click has left chosen, so it may cost nothing.
        const auto* clicked = m_selected && !wasLedByKeys ? m_selected->Find<UISelectable>() : nullptr;
        if (clicked && clicked->m_isOnPurpose) Select(nullptr);
        if (!isReached(m_selected) && isReached(m_mainKey)) {
            m_isLedByKeys = true;
            // Selected here, the main key also gets the OnSubmit below in this same frame, as long
            // as it is in reach.
            Select(m_mainKey.Get());
        }
    }

    // What a click has left chosen gets its frame with the first key.
    auto* chosen = m_selected && m_isLedByKeys && !wasLedByKeys ? m_selected->Find<UISelectable>() : nullptr;
    if (chosen) chosen->RefreshState();

    // Selected stays what was pressed last, though its popup may have closed or another lie over it.
    const auto isMeant = [&](const char* button) { return input.WasPressed(button) && isReached(m_selected); };
    if (isMeant("Submit")) Send(*m_selected, &SubmitHandler::OnSubmit);
    if (isMeant("Cancel")) Send(*m_selected, &CancelHandler::OnCancel);
    if (m_onBack && input.WasPressed("Cancel")) m_onBack();
}

void EventSystem::TakeAll() {
    auto& running = GetWorld().Service<UISystem>().m_eventSystems;
    if (!running.empty() && running.front() != this) running.front()->LetGo();
    std::erase(running, this);
    running.insert(running.begin(), this);
    m_takesAll = true;
}

void EventSystem::LetGo() {
    for (auto& [id, pointer] : m_pointers) {
        Release(pointer, true);
        Hover(pointer, nullptr);
    }
    // Inside Process the entries must stay, for its steps still use them; it clears them at the
    // end if the system is off.
    if (!m_isProcessing) m_pointers.clear();
}

void EventSystem::OnEnable() {
    GetWorld().Service<UISystem>().m_eventSystems.push_back(this);
    if (m_firstSelected) Select(m_firstSelected.Get());
}

void EventSystem::OnDisable() {
    // Off the list first, so that handlers called by LetGo no longer find this one through
    // Current.
    std::erase(GetWorld().Service<UISystem>().m_eventSystems, this);
    LetGo();
}
