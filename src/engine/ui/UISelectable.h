#pragma once

#include "engine/ui/PointerEvents.h"
#include "engine/ui/UIComponent.h"

ENUM(SelectableState, Normal, Highlighted, Pressed, Selected, Disabled)
ENUM(NavigationMode, None, Automatic, Explicit)
ENUM(SelectableTransition, None, ColorTint, Animation)

// Something to press or set: what buttons, toggles, sliders and fields share.
// Switched off, it still hears presses; what it does with them is its own affair.
class UISelectable : public UIComponent,
                     public PointerDownHandler,
                     public PointerUpHandler,
                     public PointerEnterHandler,
                     public PointerExitHandler,
                     public SelectHandler,
                     public DeselectHandler,
                     public MoveHandler {
public:
    struct Navigation {
        NavigationMode m_mode = NavigationMode::Automatic;
        Ref<UISelectable> m_up, m_down, m_left, m_right;  // Explicit only
        FIELDS(m_mode, m_up, m_down, m_left, m_right)
    };
    struct Colours {
        Colour m_normal, m_highlighted, m_pressed{0.8f, 0.8f, 0.8f, 1}, m_selected, m_disabled{0.8f, 0.8f, 0.8f, 0.5f};
        FIELDS(m_normal, m_highlighted, m_pressed, m_selected, m_disabled)
    };

    bool Interactable() const { return m_interactable; }
    void SetInteractable(bool interactable);
    bool IsInteractable() const;  // and allowed by every canvas group above
    SelectableState State() const;
    void RefreshState(bool isInstant = false);

    void Select();                                               // takes keys and gamepad
    UISelectable* FindNeighbour(MoveDirection direction) const;  // by its navigation; null when there is none
    // Where keys and gamepad begin on a screen without a main key: the largest in reach.
    static UISelectable* FindFirst();

    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override;
    void OnMove(MoveEvent& event) override;
    void OnEnable() override;
    void OnDisable() override;
    void OnCanvasChanged() override { RefreshState(true); }

    FIELDS_AFTER(UIComponent, m_interactable, m_navigation, m_transition, m_colors, m_focus, m_isOnPurpose)
    METHODS(SetInteractable)

    Navigation m_navigation;
    SelectableTransition m_transition = SelectableTransition::None;
    Colours m_colors;
    Ref<Object> m_focus;  // there while keys or a gamepad have chosen it
    // It spends or ends something: keys press it only after the player has chosen it himself.
    bool m_isOnPurpose = false;

protected:
    // Its look for a state. The base tints the graphic on its object, or sets
    // the trigger of the state's name on its machine, as m_transition says.
    virtual void OnStateChange(SelectableState state, bool isInstant);
    bool MayBeChosen() const;  // by keys

private:
    bool m_interactable = true;
    bool m_isPressed = false, m_isInside = false, m_isSelected = false;
    SelectableState m_shown = SelectableState::Normal;
};
