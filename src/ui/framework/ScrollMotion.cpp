// What moves a list: a hand, its own weight, the wheel and AutoScroll. All of it
// runs on real time. Distances are canvas units, to the right or upwards.

#include <algorithm>
#include <cmath>

#include "engine/input/Input.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/UIGraphic.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/VorlaScrollRect.h"

namespace {

// Beyond that, floats are too coarse for smooth scrolling.
constexpr float k_rezeroThreshold = 32768;

constexpr int k_mouse = PointerEvent::k_mouseLeft;

// A finger that ended in this frame, or that the input no longer knows, counts as let go.
bool IsHeld(const Input& input, int pointer) {
    if (pointer == k_mouse) return input.IsDown(MouseButton::Left);
    const Touch* finger = input.FindTouch(pointer);
    return finger && finger->phase != TouchPhase::Ended && finger->phase != TouchPhase::Canceled;
}

Vec2 PlaceOf(const Input& input, int pointer) {
    const Touch* finger = input.FindTouch(pointer);
    return finger ? finger->position : input.MousePosition();
}

}  // namespace

bool VorlaScrollRect::IsLive() const {
    return m_isBuilt && !m_isShort && m_graphic && m_graphic->FindCanvas() && !m_itemList.empty();
}

void VorlaScrollRect::OnFrame() {
    // The steps below use the canvas and the front of m_itemList unchecked and rely on this test.
    if (!IsLive()) return;
    if (m_isDragging && !GestureController::CanDrag()) StopDrag();
    FollowHand();
    FollowChoice();
    if (m_isAutoScrolling) FollowTarget();
    ApplyInertia();
    // Wrapping follows everything that moves the content, and CheckBounds follows wrapping, since
    // it measures the first and last items as they are then.
    if (ContentAt() != m_movedFrom) CheckWrapping();
    KeepExpandingInView();
    CheckBounds();
    // Taken after CheckBounds, so that its corrections, and a shift by k_rezeroThreshold, don't
    // pass for motion in the next frame.
    m_movedFrom = ContentAt();
}

void VorlaScrollRect::Drag(float distance) {
    if (distance != 0) SetContentAt(ContentAt() + distance);
}

bool VorlaScrollRect::TakesPresses() const { return m_group && m_group->BlocksRays(); }
void VorlaScrollRect::SetTakesPresses(bool takes) {
    if (m_group) m_group->SetBlocksRays(takes);
}

// --- Hand and wheel

bool VorlaScrollRect::IsInHitZone(Vec2 pixel) const {
    const RectTransform* zone = m_advanced.m_overrideHitZone.Get();
    return (zone ? zone : m_components.m_viewport.Get())->ScreenRect().Contains(pixel);
}

// What lies over the list, such as a popup, keeps its drags to itself.
bool VorlaScrollRect::MayDragFrom(Vec2 pixel) const {
    if (!EventSystem::Current() || !IsInHitZone(pixel)) return false;
    const UIHit hit = EventSystem::Raycast(pixel);
    return !hit.object || hit.canvasOrder == m_graphic->FindCanvas()->SortingOrder();
}

void VorlaScrollRect::StartDrag(int pointer, Vec2 pixel) {
    // One pointer at a time: a second finger can't take over a running drag, and an autoscroll
    // can't be caught by hand.
    if (m_isDragging || m_isAutoScrolling || !MayDragFrom(pixel)) return;
    m_totalDrag = 0;
    m_pointer = pointer;
    m_lastPlace = pixel;
    m_isDragging = true;
    // Gives the ends their own m_movementType back; movement by keys is always clamped.
    m_isFocusMovement = false;
}

void VorlaScrollRect::StopDrag() {
    // FollowHand calls this in each frame without a held pointer, so presses come back even if no
    // drag ran. An autoscroll keeps them off until StopAutoScroll.
    if ((m_isDragging || !TakesPresses()) && !m_isAutoScrolling) SetTakesPresses(true);
    m_isDragging = false;
}

void VorlaScrollRect::FollowHand() {
    const Input& input = GetWorld().Service<Input>();
    for (const Touch& touch : input.Touches()) {
        if (touch.phase == TouchPhase::Began) StartDrag(touch.id, touch.position);
    }
    if (input.WasPressed(MouseButton::Left)) StartDrag(k_mouse, input.MousePosition());

    const float wheel = input.Axis("Mouse ScrollWheel");
    // A list that still runs takes the wheel even when the pointer is outside its hit zone.
    if (wheel != 0 && !m_isAutoScrolling && (std::abs(m_speed) > 1 || IsInHitZone(input.PointerPosition()))) {
        // For 0.1 s ApplyInertia slows the speed without moving the content, and FollowChoice
        // gives up its way, so neither works against the wheel.
        m_wheelUntil = GetWorld().Time().real + 0.1;
        Drag((IsHorizontal() ? wheel : -wheel) * m_advanced.m_scrollWheelSensitivity);
    }

    // Clicks are sent before this, so the item under a finished drag has heard none.
    if (!IsHeld(input, m_pointer)) StopDrag();
    if (!m_isDragging) return;
    const Vec2 place = PlaceOf(input, m_pointer);
    // Pixels become canvas units: at scale 2 and sensitivity 1, a move of 30 pixels is 15 units.
    const Vec2 moved = (place - m_lastPlace) * (m_advanced.m_scrollSensitivity / m_graphic->FindCanvas()->Scale());
    const float delta = IsHorizontal() ? moved.x : moved.y;
    const auto seconds = static_cast<float>(GetWorld().Time().realDelta);
    m_lastPlace = place;
    // The speed of the latest frame is what inertia goes on with after release: 15 units in 0.02 s
    // give 750 a second. A finger that rests before it lifts leaves 0.
    m_speed = seconds > 0 ? delta / seconds : 0;
    // Counts the way travelled, not the distance from the start: 6 units there and 6 back make 12.
    m_totalDrag += std::abs(delta);
    // From here on it is a drag, and the item under the finger won't be clicked.
    if (m_totalDrag > m_advanced.m_dragDisableThreshold && TakesPresses()) SetTakesPresses(false);
    Drag(delta);
}

void VorlaScrollRect::ApplyInertia() {
    // The elastic pull passes through here too, so without m_inertia this method doesn't apply it
    // either.
    if (!m_advanced.m_inertia || m_isDragging || (std::abs(m_speed) <= 1 && std::abs(m_elasticForce) <= 1)) return;
    // The factor applies per frame, not per second: a rate of 0.2 gives 0.95, so 1000 falls to
    // 950, then 902.5. From a rate of 4 it stays at 0 instead of turning the direction round.
    m_speed *= std::max(0.0f, 1 - m_advanced.m_decelerationRate * 0.25f);
    const FrameTime& time = GetWorld().Time();
    if (time.real > m_wheelUntil) Drag((m_speed + m_elasticForce) * static_cast<float>(time.realDelta));
}

// --- Keys

// Who plays with them sees what he has chosen, and reaches what comes next.
void VorlaScrollRect::FollowChoice() {
    constexpr float k_haste = 15;  // of the rest of the way, in a second
    const EventSystem* events = EventSystem::Current();
    Object* chosen = events && events->IsLedByKeys() ? events->Selected() : nullptr;
    if (chosen != m_chosen) {
        // Stored before the early return, so the way is worked out once per choice. Afterwards the
        // list can be scrolled away from the chosen item without being pulled back.
        m_chosen = chosen;
        m_toChoice = 0;
        const auto* item = chosen ? chosen->FindInParents<VorlaScrollerItem>() : nullptr;
        if (std::ranges::find(m_itemList, item) == m_itemList.end()) return;
        const float toEnd = IsHorizontal() ? 1.0f : -1.0f;
        const float near = toEnd * NearEdge(*item), far = toEnd * FarEdge(*item);
        const float next = std::min(far - near, (m_viewportLength - far + near) / 2);  // so much of the neighbours
        // In a viewport of 600, an item from 500 to 700 has next = 200, so the way is 600 - 700 -
        // 200 = -300 and the item ends at 200 to 400. An item longer than the viewport makes next
        // negative and ends up centred.
        m_toChoice = toEnd * (std::max(next - near, 0.0f) + std::min(m_viewportLength - far - next, 0.0f));
    }
    if (m_isDragging || m_isAutoScrolling || GetWorld().Time().real < m_wheelUntil) m_toChoice = 0;
    if (m_toChoice == 0) return;
    m_isFocusMovement = true;
    // At 0.02 s a frame this is 0.3 of the rest: 300 units give steps of 90, then 63. Below 1 unit
    // the rest is dropped, or the approach would never end.
    const float step = m_toChoice * std::min(k_haste * static_cast<float>(GetWorld().Time().realDelta), 1.0f);
    m_toChoice = std::abs(m_toChoice) < 1 ? 0 : m_toChoice - step;
    Drag(step);
}

// --- AutoScroll

void VorlaScrollRect::AutoScroll(float focus) {
    // Comes first because the call may arrive before the list has been built; the tests after it
    // need the item count.
    Build();
    if (!m_isBuilt || m_numberOfItems == 0 || m_isShort) return;
    m_targetFocus = std::clamp(focus, 0.0f, static_cast<float>(m_numberOfItems - 1));
    m_isDragging = m_isFocusMovement = false;
    m_targetItem = nullptr;
    m_isAutoScrolling = true;
    SetTakesPresses(false);
}

void VorlaScrollRect::StopAutoScroll() {
    m_isDragging = m_isFocusMovement = m_isAutoScrolling = false;
    m_targetItem = nullptr;
    m_speed = 0;
    SetTakesPresses(true);
}

void VorlaScrollRect::FollowTarget() {
    const AutoscrollBlock& tuning = m_advanced.m_autoscroll;
    const auto seconds = static_cast<float>(GetWorld().Time().realDelta);
    const int target = static_cast<int>(std::floor(m_targetFocus));
    const int first = m_itemList.front()->Index();
    const int last = m_itemList[static_cast<size_t>(m_itemCount - 1)]->Index();
    const float toStart = IsHorizontal() ? 1.0f : -1.0f;  // the way of the content that shows earlier items
    float direction = 0, thrust = tuning.m_autoscrollForce;
    bool hasArrived = false;

    // False also when the shown items run across the seam of a looped list, say 8, 9, 0, 1, where
    // first is above last; the target is then looked for among the items themselves.
    if (first < last && (target < first || target > last)) {
        const bool isBefore = target < first;
        const int reference = isBefore ? first : last;
        // Of 20 items with 2 to 6 shown, target 18 is 6 + 20 - 18 = 8 away round the seam but 18 -
        // 2 = 16 straight on, so a looped list turns round and goes past item 0.
        const bool isShorterAround = isBefore ? target + m_numberOfItems - last < last - target
                                              : last + m_numberOfItems - target < target - last;
        direction = isBefore ? toStart : -toStart;
        if (m_isLooped && isShorterAround) direction = -direction;
        // A threshold below 1 turns the jump off. With 10, going from item 6 to 18 is 12 items and
        // snaps at once; the count runs straight along the list even if the way round is shorter.
        if (tuning.m_autoscrollTeleportThresh >= 1 && std::abs(static_cast<float>(reference) - m_targetFocus) >
                                                          static_cast<float>(tuning.m_autoscrollTeleportThresh)) {
            const float focus = m_targetFocus;
            StopAutoScroll();
            Snap(focus);
            return;
        }
    } else {
        // The item found earlier may stand for another index by now, so its index is compared
        // again in each frame.
        if (!m_targetItem || m_targetItem->Index() != target) {
            const auto end = m_itemList.begin() + m_itemCount;
            const auto shown =
                std::find_if(m_itemList.begin(), end, [&](auto* item) { return item->Index() == target; });
            m_targetItem = shown == end ? nullptr : *shown;
        }
        if (m_targetItem) {
            const float centre = (NearEdge(*m_targetItem) + FarEdge(*m_targetItem)) / 2;
            const float distance = (IsHorizontal() ? m_viewportLength : -m_viewportLength) / 2 - centre;
            // Far off, part is 1: full thrust, no damping. With a near limit of 200 and 50 units
            // to go it is 0.25, which leaves a quarter of the thrust and applies 0.75 of the near
            // damping, so the list settles instead of swinging past the centre.
            const float part = std::min(std::abs(distance) / tuning.m_autoscrollNearLimit, 1.0f);
            direction = distance >= 0 ? 1.0f : -1.0f;
            thrust *= part;
            m_speed -= m_speed * tuning.m_autoscrollNearDamping * (1 - part);
            hasArrived = std::abs(distance) < 1 && std::abs(m_speed) < 1;
        } else if (m_isLooped) {
            // The target is hidden and the shown items cross the seam, so its half of the list
            // decides: with 8 to 1 of 10 shown, 7 lies towards earlier items and 3 towards later
            // ones.
            direction = target > m_numberOfItems / 2 ? toStart : -toStart;
        } else {
            LogError("Unable to reach autoscroll target!", this);
            StopAutoScroll();
            return;
        }
    }

    m_speed += thrust * direction * seconds;
    const bool isToStart = direction == toStart;
    // An item close to an end can't reach the centre, so hitting the end on the way there counts
    // as arrival. The flags come from the previous frame's CheckBounds.
    if (isToStart ? m_hasHitMin : m_hasHitMax) hasArrived = true;
    Drag(m_speed * seconds);
    if (hasArrived) StopAutoScroll();
}

// --- Ends

void VorlaScrollRect::CheckBounds() {
    m_hasHitMin = m_hasHitMax = false;
    m_elasticForce = 0;
    const MovementType movement = m_isFocusMovement ? MovementType::Clamped : m_advanced.m_movementType;
    if (!m_isLooped && movement != MovementType::Unrestricted) {
        float over = 0;  // what brings the content back to its end
        const VorlaScrollerItem& first = *m_itemList.front();
        const VorlaScrollerItem& last = *m_itemList[static_cast<size_t>(std::min(m_itemCount, m_numberOfItems) - 1)];
        if (m_itemCount > m_numberOfItems + m_advanced.m_itemBuffer) {
            // The content is pinned to its start, and as both ends count as hit, an autoscroll
            // stops at its next step.
            m_hasHitMin = m_hasHitMax = true;
            SetContentAt(IsHorizontal() ? m_padding : -m_padding);
            m_speed = 0;
            return;
        }
        const float near = NearEdge(first), far = FarEdge(last), length = m_viewportLength;
        // With a padding of 10, a first item at 40 gives over = -30, which pulls the content back
        // left. Vertical lists run downwards, so the signs are reversed.
        if (first.Index() <= 0 && (IsHorizontal() ? near > m_padding : near < -m_padding)) {
            m_hasHitMin = true;
            over = (IsHorizontal() ? m_padding : -m_padding) - near;
        } else if (last.Index() >= m_numberOfItems - 1 &&
                   (IsHorizontal() ? far < length - m_padding : far > m_padding - length)) {
            m_hasHitMax = true;
            over = (IsHorizontal() ? length - m_padding : m_padding - length) - far;
        }
        if (over != 0 && movement == MovementType::Clamped) {
            Drag(over);
            m_speed = 0;
        } else if (over != 0) {
            // Beyond the end the force grows with the distance, and ApplyInertia uses it in the
            // next frame. The buffer is the farthest stretch, even under a finger: with 100, an
            // over of -130 is cut by 30 at once.
            m_elasticForce = over * m_advanced.m_elasticConstant;
            const float buffer = m_advanced.m_elasticBuffer;
            if (std::abs(over) > buffer) {
                Drag(over - std::copysign(buffer, over));
                m_speed = 0;
            }
        }
    }

    if (m_isAutoScrolling || std::abs(ContentAt()) <= k_rezeroThreshold) return;
    // Content and items shift by opposite amounts, so nothing moves on screen: content at -32800
    // goes to -32 while the items move by -32768. It waits while an autoscroll runs.
    const float step = std::copysign(k_rezeroThreshold, ContentAt());
    SetContentAt(ContentAt() - step);
    for (VorlaScrollerItem* item : m_itemList) Place(*item, PositionOf(*item) + step);
}
