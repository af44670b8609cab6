#pragma once

#include "engine/animation/AnimationController.h"
#include "engine/input/Input.h"
#include "engine/ui/UIControls.h"
#include "ui/framework/ScreenNames.h"

class CanvasGroup;
class ScreenEventCollector;
class VorlaAnimatedUI;

// Forwards events as its template says, those of a press only past the gate.
class VorlaEventTrigger : public UIEventTrigger {
public:
    struct UIAdvancedBlock {
        bool m_allowMultitouch = true;
        FIELDS(m_allowMultitouch)
    };
    UIAdvancedBlock m_advanced;
    FIELDS_AFTER(UIEventTrigger, m_advanced)

protected:
    void Forward(UIEventKind kind, PointerEvent& event) override;
};

ENUM(RapidActionButtonState, Normal, Pressed, Disabled, Cooldown)

// A button that is held: pedals, turbo, whatever repeats. Tells its screen by
// RapidActionStart, RapidAction, RapidActionPressure and RapidActionEnd.
//
//   <use part="pedal" id="gas" at="br -31 25 142 206" text="GAS" rapid="Gas" keys="Right, D"/>
//
// A pedal belongs to the finger that pressed it, wherever that slides, until it
// lifts; so two fingers hold two pedals. Other held buttons let go when the
// finger leaves them and are pressed by one that slides onto them.
class VorlaRapidActionButton : public VorlaEventTrigger {
public:
    bool Interactable() const { return m_interactable; }
    void SetEnable(bool enable, float alpha);
    bool IsPressed() const { return m_isPressed; }
    bool IsPedal() const;
    void SendEvent(std::string event);
    class CanvasGroup* CanvasGroup();

    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;

    void OnWake() override;
    void OnEnable() override;
    void OnFrame() override;
    void OnParentChanged() override;

    FIELDS_AFTER(VorlaEventTrigger, m_interactable, m_actionType, m_cooldownTime, m_useCooldownState,
                 m_useCooldownGauge, m_cooldownGauge, m_animationType, m_customController, m_buttonDownSound,
                 m_buttonUpSound, m_triggerSound, m_disabledSound, m_customActionString, m_isPressureSensitive,
                 m_useBlendTree, m_minPressure, m_maxPressure, m_sampleTime, m_targetScreen, m_targetPopup,
                 m_keyMappings, m_padMappings)
    METHODS(SendEvent)

    bool m_interactable = true;
    RapidActionTypeClass m_actionType;
    float m_cooldownTime = 0.5f;  // s of game time between two actions while it is held
    bool m_useCooldownState = false, m_useCooldownGauge = false;
    Ref<UIImage> m_cooldownGauge;
    ButtonAnimationNamesClass m_animationType = ButtonAnimationNames::Default;
    std::shared_ptr<AnimationController> m_customController;
    SoundClipNamesClass m_buttonDownSound, m_buttonUpSound, m_triggerSound, m_disabledSound;
    std::string m_customActionString = "custom1";
    bool m_isPressureSensitive = false;
    bool m_useBlendTree = true;  // its animation follows "Pressure"
    float m_minPressure = 0, m_maxPressure = 2;
    float m_sampleTime = 0.016f;  // s between two looks at the pressure
    ScreenNamesClass m_targetScreen;
    PopupNamesClass m_targetPopup;
    std::vector<Key> m_keyMappings;
    std::vector<PadButton> m_padMappings;

protected:
    virtual void OnStateChange(RapidActionButtonState state);
    virtual bool ActionRequiresParentScreen() const { return m_actionType.Value() != RapidActionType::None; }
    virtual bool ActionHasCooldown() const;  // repeats while it is held

private:
    static constexpr int k_noTouch = -1000;  // the mouse is -1

    void FindRelay();
    void SetPressed(bool isPressed);
    void LetGo();
    void Repeat();
    void HearWaitingThumb();
    void FollowCooldown();
    void FollowKeys();
    void FollowPressure();
    void ShowState();
    const std::string& CustomName() const;

    Ref<ScreenEventCollector> m_parentScreen;
    Ref<VorlaAnimatedUI> m_animManager;
    Ref<class CanvasGroup> m_canvasGroup;
    bool m_isCoolingDown = false, m_isPressed = false, m_isKeyPressed = false;
    double m_nextTrigger = 0;         // game time
    double m_nextPressureUpdate = 0;  // real time, as the next two
    double m_enableTime = 0;
    double m_noStateChangeUntil = 0;
    std::optional<RapidActionButtonState> m_currentState;
    int m_touchID = k_noTouch;
};
