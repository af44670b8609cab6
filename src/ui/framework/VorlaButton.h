#pragma once

#include "engine/animation/AnimationController.h"
#include "engine/ui/UIControls.h"
#include "foundation/EventSubscriptions.h"
#include "ui/framework/ScreenNames.h"

class CanvasGroup;
class ItemEventCollector;
class ScreenEventCollector;
class VorlaAnimatedUI;

// The button of every screen. Its template says what a click does:
//
//   <use part="lime" do="Confirm"/>                    asks its screen, which overrides Confirm
//   <use part="lime" do="GoToScreen(LevelSelect)"/>    or OpenPopup(PausePopup), OnBackButton, Close, ToggleSelected …
//   <use part="lime" call="OnContinue"/>               a registered method of the screen or of a panel around it
//   … off="OpenPopup(NotEnoughPopup)" sound="StoreOpen" disabledSound="LockedButton" haptic="ImpactLight"
//
// `off` is what it does while it isn't interactable: a disabled button still
// hears clicks. Without a `do`, one called closeButton or backButton does what
// back does. Every click asks the gate (GestureController) first.
class VorlaButton : public UIButton {
public:
    void Enable() { SetEnable(true, 1); }
    void Disable(float alpha) { SetEnable(false, alpha); }
    void SetEnable(bool enable, float alpha);
    void SendEvent(std::string event);  // a text event without a parameter, on the bus
    class CanvasGroup* CanvasGroup();

    void OnPointerDown(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;

    // Until the button is disabled.
    void SubscribeToEvent(EnumValue event, EventHandler handler);
    void SubscribeToEvent(const std::string& event, EventHandler handler);

    void OnWake() override;
    void OnDisable() override;
    void OnParentChanged() override;

    FIELDS_AFTER(UIButton, m_actionType, m_disabledActionType, m_targetScreen, m_disabledTargetScreen, m_targetPopup,
                 m_disabledTargetPopup, m_delayActionBy, m_onClickSound, m_disabledSound, m_animationType,
                 m_hapticFeedback, m_customEvents, m_disabledCustomEvents, m_customController, m_allowMultitouch)
    METHODS(SendEvent)

    ButtonActionTypeClass m_actionType, m_disabledActionType;
    ScreenNamesClass m_targetScreen, m_disabledTargetScreen;
    PopupNamesClass m_targetPopup, m_disabledTargetPopup;
    float m_delayActionBy = 0;  // s of real time
    SoundClipNamesClass m_onClickSound, m_disabledSound;
    ButtonAnimationNamesClass m_animationType = ButtonAnimationNames::Default;
    HapticFeedbackType m_hapticFeedback = HapticFeedbackType::None;
    EventList m_customEvents, m_disabledCustomEvents;
    std::shared_ptr<AnimationController> m_customController;
    bool m_allowMultitouch = false;

protected:
    void OnStateChange(SelectableState state, bool isInstant) override;

private:
    void FindRelays();
    void ExecuteAction();
    Routine ExecuteLater();

    Ref<ScreenEventCollector> m_parentScreen;
    Ref<ItemEventCollector> m_parentItem;
    Ref<VorlaAnimatedUI> m_animManager;
    Ref<class CanvasGroup> m_canvasGroup;
    std::vector<RouterSubscription> m_eventSubscriptions;
    RoutineId m_delayed = 0;
};

// Asks the audio for one sound; None is silent.
void PlaySound(SoundClipNames clip);
