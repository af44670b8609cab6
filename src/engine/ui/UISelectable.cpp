/*
 * Turns pointer, selection and navigation events into one state and shows it. The handlers set a
 * flag and call RefreshState, which works out the state and passes it to OnStateChange only if it
 * differs from the one shown or the change is instant. The EventSystem holds which object is
 * selected, and Select asks it instead of setting the flag here. FindFirst and FindNeighbour
 * search the controls for where keys and gamepad go.
 */
#include "engine/ui/UISelectable.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/animation/Animator.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIGraphic.h"

COMPONENT(UISelectable)

void UISelectable::SetInteractable(bool interactable) {
    if (m_interactable == interactable) return;
    m_interactable = interactable;
    RefreshState();
}

bool UISelectable::IsInteractable() const {
    if (!m_interactable) return false;
    // Goes up from the object itself; one running group that forbids it is enough. A group that
    // ignores its parents ends the climb, but only after its own answer has counted.
    for (const Object* object = &GetObject(); object; object = object->Parent()) {
        const CanvasGroup* group = object->Find<CanvasGroup>();
        if (!group || !group->IsRunning()) continue;
        if (!group->IsInteractable()) return false;
        if (group->m_ignoreParentGroups) break;
    }
    return true;
}

SelectableState UISelectable::State() const {
    // The order is the ranking: a control that is off looks disabled even while pressed, and
    // pressed hides selected.
    if (!IsInteractable()) return SelectableState::Disabled;
    if (m_isPressed) return SelectableState::Pressed;
    if (m_isSelected) return SelectableState::Selected;
    return m_isInside ? SelectableState::Highlighted : SelectableState::Normal;
}

void UISelectable::RefreshState(bool isInstant) {
    // Flags still change while it isn't running; OnEnable shows the state afterwards.
    if (!IsRunning()) return;
    const EventSystem* events = EventSystem::Current();
    // Set before the early return below, since keys may take or lose the lead while the state
    // stays the same.
    if (m_focus) m_focus->SetActive(m_isSelected && events && events->IsLedByKeys());
    const SelectableState state = State();
    if (state == m_shown && !isInstant) return;
    m_shown = state;
    OnStateChange(state, isInstant);
}

void UISelectable::OnStateChange(SelectableState state, bool) {
    if (m_transition == SelectableTransition::Animation) {
        if (Animator* animator = Find<Animator>()) animator->SetTrigger(EnumName(state));
    } else if (m_transition == SelectableTransition::ColorTint) {
        // Indexed by the state, so the order must be that of SelectableState.
        const Colour colours[] = {m_colors.m_normal, m_colors.m_highlighted, m_colors.m_pressed, m_colors.m_selected,
                                  m_colors.m_disabled};
        if (UIGraphic* graphic = Find<UIGraphic>()) graphic->SetColour(colours[static_cast<size_t>(state)]);
    }
}

void UISelectable::Select() {
    if (EventSystem* events = EventSystem::Current()) events->Select(&GetObject());
}

void UISelectable::OnPointerDown(PointerEvent&) {
    if (IsInteractable() && m_navigation.m_mode != NavigationMode::None) Select();
    // Set even when it isn't interactable; State still answers Disabled then.
    m_isPressed = true;
    RefreshState();
}
void UISelectable::OnPointerUp(PointerEvent&) {
    m_isPressed = false;
    RefreshState();
}
void UISelectable::OnPointerEnter(PointerEvent&) {
    m_isInside = true;
    RefreshState();
}
void UISelectable::OnPointerExit(PointerEvent&) {
    m_isInside = false;
    RefreshState();
}
void UISelectable::OnSelect() {
    m_isSelected = true;
    RefreshState();
}
void UISelectable::OnDeselect() {
    m_isSelected = false;
    RefreshState();
}

void UISelectable::OnMove(MoveEvent& event) {
    if (UISelectable* next = FindNeighbour(event.direction)) next->Select();
}

// Instant, so the look is applied even if the state equals the last one shown.
void UISelectable::OnEnable() { RefreshState(true); }

void UISelectable::OnDisable() {
    // Cleared so that it doesn't come back pressed or highlighted when enabled again.
    m_isPressed = m_isInside = m_isSelected = false;
    EventSystem* events = EventSystem::Current();
    if (events && events->Selected() == &GetObject()) events->Select(nullptr);
}

bool UISelectable::MayBeChosen() const {
    return IsRunning() && IsInteractable() && m_navigation.m_mode != NavigationMode::None &&
           EventSystem::IsInReach(GetObject());
}

UISelectable* UISelectable::FindFirst() {
    UISelectable* largest = nullptr;
    float most = 0;
    for (UISelectable* control : World::Current().FindAll<UISelectable>()) {
        const Vec2 size = control->GetRectTransform().Size();
        // The cheap size test comes first. Controls without area are never taken, and of equals
        // the first found stays.
        if (size.x * size.y <= most || !control->MayBeChosen()) continue;
        most = size.x * size.y;
        largest = control;
    }
    return largest;
}

UISelectable* UISelectable::FindNeighbour(MoveDirection direction) const {
    if (m_navigation.m_mode == NavigationMode::None || direction == MoveDirection::None) return nullptr;
    if (m_navigation.m_mode == NavigationMode::Explicit) {
        switch (direction) {
            // Explicit neighbours are returned as they are set, without asking MayBeChosen.
            case MoveDirection::Left: return m_navigation.m_left.Get();
            case MoveDirection::Right: return m_navigation.m_right.Get();
            case MoveDirection::Up: return m_navigation.m_up.Get();
            default: return m_navigation.m_down.Get();
        }
    }
    // The nearest that lies in that direction; what lies straight ahead counts as nearer.
    const Vec2 way = direction == MoveDirection::Left    ? Vec2(-1, 0)
                     : direction == MoveDirection::Right ? Vec2(1, 0)
                     : direction == MoveDirection::Up    ? Vec2(0, 1)
                                                         : Vec2(0, -1);
    const Rect mine = GetRectTransform().ScreenRect();
    // A long button counts from its end.
    const Vec2 end = glm::max(Vec2(mine.width - mine.height, mine.height - mine.width), 0.0f) / 2.0f;
    // A button of 300 by 100 looking right starts (300 - 100) / 2 = 100 right of its centre;
    // looking up, it starts at the centre.
    const Vec2 here = mine.Centre() + way * end;
    UISelectable* best = nullptr;
    float bestScore = 0;
    for (UISelectable* other : GetWorld().FindAll<UISelectable>()) {
        const Rect theirs = other->GetRectTransform().ScreenRect();
        // What lies above or below a wide button isn't beside it.
        const Vec2 longer = glm::max(Vec2(mine.width, mine.height), Vec2(theirs.width, theirs.height));
        const float ahead = glm::dot(theirs.Centre() - mine.Centre(), way);
        // The centres must be further apart along the way than half the longer of the two. From a
        // button 300 wide, one 100 wide counts as beside it only beyond 150. This also leaves out
        // the control itself, at distance 0.
        if (ahead <= glm::dot(longer, glm::abs(way)) / 2 || !other->MayBeChosen()) continue;
        Vec2 apart = theirs.Centre() - here;
        if (way.x != 0) apart.y *= 1.25f;  // the way sideways keeps to its row
        // Distance ahead over distance squared: straight ahead this is 1 / distance, and it falls
        // off to the side. Going up, 200 straight ahead scores 0.005, as does 100 ahead and 100
        // aside. A score of 0 or less never wins, so the result may be null.
        const float score = glm::dot(apart, way) / glm::dot(apart, apart);
        if (score > bestScore) {
            bestScore = score;
            best = other;
        }
    }
    return best;
}
