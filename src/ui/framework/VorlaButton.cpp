/*
 * Turns a click into the action its template chose. OnPointerClick asks the gesture gate, starts
 * sound and animation, then runs ExecuteAction at once or after a delay through ExecuteLater.
 * Actions on a screen or item go to the collectors around the button, which FindRelays looks up on
 * waking and after a change of parent; without a screen, going to a screen, opening a popup and
 * going back are sent over the global event router instead. Event subscriptions last until
 * OnDisable.
 */
#include "ui/framework/VorlaButton.h"

#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/ScreenEvents.h"
#include "ui/framework/VorlaAnimatedUI.h"

COMPONENT(VorlaButton)

void PlaySound(SoundClipNames clip) {
    if (clip != SoundClipNames::None) EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, clip);
}

void VorlaButton::OnWake() {
    UIButton::OnWake();
    FindRelays();
    m_animManager = Find<VorlaAnimatedUI>();
    if (m_animManager) m_animManager->UseStyle(m_animationType.Value(), m_customController);
}

void VorlaButton::OnDisable() {
    UIButton::OnDisable();
    m_eventSubscriptions.clear();
}

void VorlaButton::OnParentChanged() {
    UIButton::OnParentChanged();
    // Before waking there is nothing to renew, since OnWake does the first search.
    if (HasWoken()) FindRelays();
}

void VorlaButton::FindRelays() {
    // Both actions count, as which one runs is decided only when it is executed.
    const auto needs = [this](auto test) { return test(m_actionType.Value()) || test(m_disabledActionType.Value()); };
    const bool needsScreen = needs([](ButtonActionType action) {
        // The comparison relies on the enum's order: whatever stands from GoToScreen to Next is
        // taken to need a screen.
        return (action >= ButtonActionType::GoToScreen && action <= ButtonActionType::Next) ||
               action == ButtonActionType::ToggleSelected;
    });
    const bool needsItem = needs([](ButtonActionType action) {
        return action == ButtonActionType::ToggleExpanded || action == ButtonActionType::ToggleSelected;
    });
    m_parentScreen = needsScreen ? GetObject().FindInParents<ScreenEventCollector>() : nullptr;
    m_parentItem = needsItem ? GetObject().FindInParents<ItemEventCollector>() : nullptr;
}

CanvasGroup* VorlaButton::CanvasGroup() {
    // Looked up on first use; while none is found, each call searches again.
    if (!m_canvasGroup) m_canvasGroup = Find<class CanvasGroup>();
    return m_canvasGroup.Get();
}

void VorlaButton::SetEnable(bool enable, float alpha) {
    SetInteractable(enable);
    if (auto* group = CanvasGroup()) group->SetAlpha(alpha);
}

void VorlaButton::SendEvent(std::string event) { EventRouter::Global().RouteEvent(event); }

void VorlaButton::SubscribeToEvent(EnumValue event, EventHandler handler) {
    m_eventSubscriptions.push_back(Subscribe(EventRouter::Global(), std::move(handler), std::vector{event}));
}
void VorlaButton::SubscribeToEvent(const std::string& event, EventHandler handler) {
    if (event.empty()) return;
    m_eventSubscriptions.push_back(Subscribe(EventRouter::Global(), std::move(handler), std::vector{event}));
}

// --- From finger to action

void VorlaButton::OnPointerDown(PointerEvent& event) {
    UIButton::OnPointerDown(event);
    // Sent when the finger comes down, before the click asks the gate, and also for a button that
    // isn't interactable.
    if (m_hapticFeedback != HapticFeedbackType::None)
        EventRouter::Global().RouteEvent(VorlaUIEventCode::HapticFeedback, m_hapticFeedback);
}

void VorlaButton::OnStateChange(SelectableState state, bool isInstant) {
    // Woken before the base class changes the state, so that the animator is running when the
    // transition reaches it.
    if (m_animManager && m_transition == SelectableTransition::Animation) m_animManager->WakeAnimator();
    UIButton::OnStateChange(state, isInstant);
}

void VorlaButton::OnPointerClick(PointerEvent&) {
    if (!GestureController::CanPressButton(m_delayActionBy, m_allowMultitouch)) return;
    // Read once so that sound and animation agree; ExecuteAction reads it anew.
    const bool isInteractable = IsInteractable();
    PlaySound(isInteractable ? m_onClickSound : m_disabledSound);
    if (m_animManager) m_animManager->SetTrigger(isInteractable ? "OnClick" : "OnDisabledClick");
    if (m_delayActionBy <= 0) {
        ExecuteAction();
        return;
    }
    // With a delay of 0.5 s, accepted clicks at 0 and 0.3 s act once, at 0.8 s, because the second
    // restarts the wait.
    StopRoutine(m_delayed);
    m_delayed = StartRoutine(ExecuteLater());
}

Routine VorlaButton::ExecuteLater() {
    co_await RealSeconds(m_delayActionBy);
    ExecuteAction();
}

// Whether it is interactable counts now, not when it was pressed.
void VorlaButton::ExecuteAction() {
    const bool isOn = IsInteractable();
    const ScreenNames screen = isOn ? m_targetScreen : m_disabledTargetScreen;
    const PopupNames popup = isOn ? m_targetPopup : m_disabledTargetPopup;
    // May be null: GoToScreen, OpenPopup and OnBackButton then fall back to the router, while the
    // actions from Close to Next do nothing.
    ScreenEventCollector* parent = m_parentScreen.Get();
    Object* self = &GetObject();
    EventRouter& bus = EventRouter::Global();

    switch (isOn ? m_actionType.Value() : m_disabledActionType.Value()) {
        case ButtonActionType::None: break;
        case ButtonActionType::GoToScreen:
            if (parent)
                parent->GoToScreen(screen, self);
            else
                bus.RouteEvent(VorlaUIEventCode::GoToScreen, Payload(EventPayloadGoToScreen{screen, {}, true}));
            break;
        case ButtonActionType::OpenPopup:
            if (parent)
                parent->OpenPopup(popup, self);
            else
                bus.RouteEvent(VorlaUIEventCode::OpenPopup, popup);
            break;
        case ButtonActionType::OnBackButton:
            if (parent)
                parent->OnBackButton();
            else
                bus.RouteEvent(VorlaUIEventCode::RaycastAndBack);
            break;
        case ButtonActionType::Close:
            if (parent) parent->Close();
            break;
        case ButtonActionType::Confirm:
            if (parent) parent->Confirm(self);
            break;
        case ButtonActionType::Cancel:
            if (parent) parent->Cancel(self);
            break;
        case ButtonActionType::Prev:
            if (parent) parent->Prev(self);
            break;
        case ButtonActionType::Next:
            if (parent) parent->Next(self);
            break;
        case ButtonActionType::ToggleExpanded:
            if (m_parentItem) m_parentItem->ToggleExpanded();
            break;
        case ButtonActionType::ToggleSelected: {
            ItemEventCollector* item = m_parentItem.Get();
            if (!item) break;
            // Toggled first, so the test below sees the new state: an item that was selected is
            // now reported to the screen as deselected.
            item->ToggleSelected();
            if (!parent) break;
            if (item->IsSelected())
                parent->Select(item->Index(), &item->GetObject());
            else
                parent->Deselect(item->Index(), &item->GetObject());
            break;
        }
        case ButtonActionType::QuitApp: GetWorld().AskToQuit(); break;
        case ButtonActionType::Custom:
            if (IsRunning() && isOn) {
                m_customEvents.Invoke();
                // In this class a click reaches m_onClick only through the Custom action, since
                // OnPointerClick doesn't call the base class.
                m_onClick.Invoke();
            } else {
                m_disabledCustomEvents.Invoke();
            }
            break;
    }
}
