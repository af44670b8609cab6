/*
 * Drives a button that acts while it is held, by pointer or key. Pointer events, which FollowKeys
 * also makes out of held keys, lead to SetPressed, and that tells the parent screen of start,
 * action and end, or opens a popup or screen. OnFrame follows cooldown, lost touches, pressure and
 * keys, and shows the resulting state last, so that it reflects the same frame. m_touchID names
 * the pointer that came down and m_isPressed tells whether the press was accepted; a pedal may
 * have the first without the second.
 */
#include "ui/framework/VorlaRapidActionButton.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UILayout.h"
#include "ui/framework/GameHost.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/ScreenEvents.h"
#include "ui/framework/UIMotion.h"
#include "ui/framework/VorlaAnimatedUI.h"
#include "ui/framework/VorlaButton.h"

COMPONENT(VorlaEventTrigger)
COMPONENT(VorlaRapidActionButton)

namespace {

constexpr int k_keys = -999;  // holds it as a finger would

// An arrow that holds a pedal leads through the menu as well, so it doesn't delay the Return after it.
bool IsHeard(const PointerEvent& event, bool allowMultitouch) {
    return event.pointerId == k_keys ? GestureController::AcceptsPresses(allowMultitouch)
                                     : GestureController::CanPressButton(0, allowMultitouch);
}

}  // namespace

void VorlaEventTrigger::Forward(UIEventKind kind, PointerEvent& event) {
    // Only events that begin something ask the gate. Releases, exits and the like pass, so that a
    // press that was let in can also end.
    const bool isPress = kind == UIEventKind::PointerDown || kind == UIEventKind::PointerClick ||
                         kind == UIEventKind::PotentialDrag || kind == UIEventKind::BeginDrag ||
                         kind == UIEventKind::Select || kind == UIEventKind::Submit;
    if (!isPress || IsHeard(event, m_advanced.m_allowMultitouch)) UIEventTrigger::Forward(kind, event);
}

// --- Life

void VorlaRapidActionButton::OnWake() {
    VorlaEventTrigger::OnWake();
    FindRelay();
    m_animManager = Find<VorlaAnimatedUI>();
    if (m_animManager) m_animManager->UseStyle(m_animationType.Value(), m_customController);
    if (auto* sleep = Find<UISleepUpdate>()) sleep->m_target = this;
}

void VorlaRapidActionButton::OnEnable() {
    VorlaEventTrigger::OnEnable();
    m_enableTime = GetWorld().Time().real;
}

void VorlaRapidActionButton::OnParentChanged() {
    VorlaEventTrigger::OnParentChanged();
    if (HasWoken()) FindRelay();
}

void VorlaRapidActionButton::FindRelay() {
    m_parentScreen = ActionRequiresParentScreen() ? GetObject().FindInParents<ScreenEventCollector>() : nullptr;
}

CanvasGroup* VorlaRapidActionButton::CanvasGroup() {
    if (!m_canvasGroup) m_canvasGroup = Find<class CanvasGroup>();
    return m_canvasGroup.Get();
}

void VorlaRapidActionButton::SetEnable(bool enable, float alpha) {
    m_interactable = enable;
    if (auto* group = CanvasGroup()) group->SetAlpha(alpha);
}

void VorlaRapidActionButton::SendEvent(std::string event) { EventRouter::Global().RouteEvent(event); }

// These actions repeat while held if m_cooldownTime is above 0; the others are sent once for each
// press.
bool VorlaRapidActionButton::ActionHasCooldown() const {
    const RapidActionType action = m_actionType;
    return action == RapidActionType::Primary || action == RapidActionType::Secondary ||
           action == RapidActionType::Jump || action == RapidActionType::Custom;
}

// Pedals keep their finger when it slides off. Without the host's multitouch setting, gas and
// brake behave like the other buttons.
bool VorlaRapidActionButton::IsPedal() const {
    const RapidActionType action = m_actionType;
    return (action == RapidActionType::Gas || action == RapidActionType::Brake) &&
           TheGameHost().MultitouchGasAndBrake();
}

const std::string& VorlaRapidActionButton::CustomName() const {
    static const std::string none;
    return m_actionType.Value() == RapidActionType::Custom ? m_customActionString : none;
}

// --- Press and release

void VorlaRapidActionButton::SetPressed(bool isPressed) {
    m_isPressed = isPressed;
    const RapidActionType action = m_actionType;
    ScreenEventCollector* screen = m_parentScreen.Get();
    if (!isPressed) {
        if (!m_interactable) return;
        PlaySound(m_buttonUpSound);
        if (screen) screen->RapidActionEnd(action, CustomName(), &GetObject());
        return;
    }

    PlaySound(m_buttonDownSound);
    // Opening something holds the shown state for 0.25 s: after a press at 12.0, ShowState does
    // nothing until 12.25. A target of None freezes nothing.
    const double frozenUntil = GetWorld().Time().real + 0.25;
    if (action == RapidActionType::OpenPopup) {
        if (m_targetPopup.Value() == PopupNames::None) return;
        m_noStateChangeUntil = frozenUntil;
        EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup, m_targetPopup.Value());
    } else if (action == RapidActionType::GoToScreen) {
        if (m_targetScreen.Value() == ScreenNames::None) return;
        m_noStateChangeUntil = frozenUntil;
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, m_targetScreen.Value());
    } else if (screen && screen->RapidActionStart(action, CustomName(), &GetObject())) {
        if (ActionHasCooldown())
            Repeat();
        else
            screen->RapidAction(action, CustomName(), &GetObject());
    }
}

void VorlaRapidActionButton::Repeat() {
    const double now = GetWorld().Time().game;
    // With a cooldown of 0.5, a trigger at 10.0 sets 10.5, and the next needs a time above that.
    // It counts game time, so it stands still whenever that does.
    if (now <= m_nextTrigger) return;
    m_nextTrigger = now + static_cast<double>(m_cooldownTime);
    PlaySound(m_triggerSound);
    if (m_parentScreen) m_parentScreen->RapidAction(m_actionType, CustomName(), &GetObject());
}

void VorlaRapidActionButton::OnPointerDown(PointerEvent& event) {
    if (!m_interactable) {
        PlaySound(m_disabledSound);
        if (m_animManager) m_animManager->SetTrigger("OnDisabledClick");
    } else if (m_touchID == k_keys && m_isPressed) {
        m_touchID = event.pointerId;  // and keeps it when the key is let go
    } else if (m_touchID == k_noTouch) {
        const bool isHeard = IsHeard(event, m_advanced.m_allowMultitouch);
        // A pedal remembers a finger even while the gate is shut, and HearWaitingThumb presses it
        // once the gate opens. A second finger changes nothing, as m_touchID is taken.
        const bool mayWait = IsPedal() && event.pointerId != k_keys;  // a held key asks again in each frame
        if (isHeard || mayWait) m_touchID = event.pointerId;
        if (isHeard) SetPressed(true);
    }
    VorlaEventTrigger::OnPointerDown(event);
}

void VorlaRapidActionButton::LetGo() {
    // Cleared even without a press, which also forgets a thumb that was still waiting.
    m_touchID = k_noTouch;
    if (m_isPressed) SetPressed(false);
}

void VorlaRapidActionButton::OnPointerUp(PointerEvent& event) {
    // With finger 1 on the gas, lifting finger 2 doesn't release it; a button that isn't a pedal
    // is let go by whichever pointer rises.
    if (event.pointerId == m_touchID || !IsPedal()) LetGo();
    VorlaEventTrigger::OnPointerUp(event);
}

void VorlaRapidActionButton::OnPointerExit(PointerEvent& event) {
    if (!IsPedal()) SetPressed(false);
    VorlaEventTrigger::OnPointerExit(event);
}

// A finger that has just come down enters too, and is pressed by OnPointerDown.
void VorlaRapidActionButton::OnPointerEnter(PointerEvent& event) {
    const Input& input = GetWorld().Service<Input>();
    const Touch* finger = input.FindTouch(event.pointerId);
    const bool isNew = finger ? finger->phase == TouchPhase::Began : input.WasPressed(MouseButton::Left);
    // Sliding onto a button presses it if dragging is allowed. m_touchID is left alone, as the
    // release of a button that isn't a pedal doesn't depend on it.
    if (m_interactable && !IsPedal() && !isNew && input.IsAnyPointerDown() && GestureController::CanDrag())
        SetPressed(true);
    VorlaEventTrigger::OnPointerEnter(event);
}

// --- Each frame

void VorlaRapidActionButton::OnFrame() {
    if (ActionHasCooldown()) FollowCooldown();
    // Touches can be lost, to a call or a notification; the truck mustn't drive on.
    if (!m_isKeyPressed && !GetWorld().Service<Input>().IsAnyPointerDown()) LetGo();
    if (m_touchID != k_noTouch && !m_isPressed) HearWaitingThumb();
    if ((m_isPressed || m_isKeyPressed) && m_isPressureSensitive) FollowPressure();
    FollowKeys();
    ShowState();
}

// One that came down on a pedal while screens changed counts as soon as they are there, unless the pedal has gone.
void VorlaRapidActionButton::HearWaitingThumb() {
    const EventSystem* events = EventSystem::Current();
    const bool isThere = m_interactable && IsPedal() && events && events->IsHolding(GetObject());
    if (isThere && GestureController::CanPressButton(0, m_advanced.m_allowMultitouch)) SetPressed(true);
}

void VorlaRapidActionButton::FollowCooldown() {
    const double now = GetWorld().Time().game;
    // Taken before Repeat moves m_nextTrigger, so a trigger sent from here shows as cooling down
    // from the next frame.
    m_isCoolingDown = now <= m_nextTrigger;
    // Without a cooldown time a held button doesn't repeat.
    if (m_parentScreen && m_isPressed && m_cooldownTime > 0) Repeat();
    if (!m_cooldownGauge || !m_useCooldownGauge) return;
    // The gauge runs from 1 to 0: with 0.5 s left of a cooldown of 2 s it is a quarter full.
    if (m_isCoolingDown) m_cooldownGauge->SetFillAmount(static_cast<float>(m_nextTrigger - now) / m_cooldownTime);
    m_cooldownGauge->SetEnabled(m_isCoolingDown);
}

void VorlaRapidActionButton::FollowKeys() {
    if (!m_interactable) {
        m_isKeyPressed = false;
        return;
    }
    const Input& input = GetWorld().Service<Input>();
    const auto isHeld = [&](auto key) { return input.IsDown(key); };
    const bool isDown = std::ranges::any_of(m_keyMappings, isHeld) || std::ranges::any_of(m_padMappings, isHeld);
    // Goes on when the key has changed, and in each frame while a held key hasn't led to a press,
    // so that one refused by the gate is tried again.
    if (isDown == m_isKeyPressed && (!isDown || m_isPressed)) return;
    m_isKeyPressed = isDown;
    if (!EventSystem::Current()) return;

    const Rect place = GetRectTransform().ScreenRect();
    const Vec2 pivot = place.Min() + place.Size() * GetRectTransform().Pivot();
    PointerEvent event = EventSystem::MakeEvent(pivot, k_keys);
    if (!isDown) {
        // A finger may have taken over the button meanwhile, and then letting go of the key must
        // not release it.
        if (m_touchID == k_keys) OnPointerUp(event);
        return;
    }
    // A key is no way around what covers the button.
    const auto isFree = [&](Vec2 point) {
        const Object* top = EventSystem::Raycast(point).object.Get();
        return top && (top == &GetObject() || top->Parent() == &GetObject());
    };
    // One free point is enough, so a button whose pivot is covered can still be pressed at its
    // centre.
    if (isFree(pivot) || isFree(place.Centre())) OnPointerDown(event);
}

void VorlaRapidActionButton::FollowPressure() {
    const double now = GetWorld().Time().real;
    if (now < m_nextPressureUpdate) return;
    m_nextPressureUpdate = now + static_cast<double>(m_sampleTime);

    const Input& input = GetWorld().Service<Input>();
    float pressure = 1;
    if (input.HasTouchPressure() && !input.Touches().empty()) {
        const Vec2 here = GetRectTransform().ScreenRect().Centre();
        const auto distance = [&](const Touch& touch) {
            return glm::dot(touch.position - here, touch.position - here);
        };
        // The touch nearest the centre is taken as the one on the button. Squared distances give
        // the same order without a root, and the check for touches keeps min_element from
        // returning an end that can't be read.
        pressure = std::ranges::min_element(input.Touches(), {}, distance)->pressure;
    }
    // With limits 1 and 5, a pressure of 3 gives 0.5. The screen below gets the pressure as it was
    // measured.
    if (m_useBlendTree && m_animManager)
        m_animManager->SetFloat("Pressure",
                                std::clamp((pressure - m_minPressure) / (m_maxPressure - m_minPressure), 0.0f, 1.0f));
    if (m_parentScreen) m_parentScreen->RapidActionPressure(m_actionType, pressure, m_customActionString, &GetObject());
}

void VorlaRapidActionButton::ShowState() {
    if (GetWorld().Time().real < m_noStateChangeUntil) return;
    using State = RapidActionButtonState;
    // The order is the priority: a pressed button that cools down shows Cooldown if it uses that
    // state, and a disabled one shows Disabled whatever else holds.
    const State state = !m_interactable                         ? State::Disabled
                        : m_isCoolingDown && m_useCooldownState ? State::Cooldown
                        : m_isPressed                           ? State::Pressed
                                                                : State::Normal;
    if (state == m_currentState) return;
    OnStateChange(state);
    m_currentState = state;
}

// Each state's name is its trigger, so the controller must know them under the names of the enum.
void VorlaRapidActionButton::OnStateChange(RapidActionButtonState state) {
    if (auto* key = Find<UIKey>()) key->m_isHeld = state == RapidActionButtonState::Pressed;
    if (!m_animManager) return;
    // A press that the animator hasn't taken up yet could otherwise play after the release.
    if (state == RapidActionButtonState::Normal) m_animManager->ResetTrigger("Pressed");
    // Enabled at 5.0 and pressed at 5.1, it jumps to the end of the pressed state; from 5.25 on it
    // plays the animation.
    const bool isJustEnabled = GetWorld().Time().real - m_enableTime < 0.25;
    if (state == RapidActionButtonState::Pressed && isJustEnabled)
        m_animManager->FastForward("Pressed");
    else
        m_animManager->SetTrigger(EnumName(state));
}
