#pragma once

#include "ui/framework/VorlaRapidActionButton.h"
#include "ui/framework/VorlaScreenBase.h"

// While the tank is empty: roll on to a can, or end the run.
class UIOutOfFuel : public VorlaScreenBase {
public:
    void Confirm(Object* source) override;
    void OnHasTransitionedIn() override;
    FIELDS_AFTER(VorlaScreenBase)
};

// Pedals over the main menu, a moment after it has come: the first press leads
// straight into the race.
class UIQuickStartOverlay : public VorlaScreenBase {
public:
    void RapidAction(RapidActionType action, const std::string& custom, Object* source) override;
    void OnEnable() override;
    void OnLateFrame() override;

    Ref<VorlaRapidActionButton> m_gasPedalButton, m_brakePedalButton;
    FIELDS_AFTER(VorlaScreenBase, m_gasPedalButton, m_brakePedalButton)

private:
    static bool IsChoosing();
    Routine ShowPedals();
    bool m_wasChoosing = false;  // in the last frame; the first arrow chooses something, too
};

class UIGasHint : public UIComponent {
public:
    void OnEnable() override { OnFrame(); }
    void OnFrame() override;

    Ref<Object> m_forKeys, m_forFingers;  // the first is for who used keys or a gamepad last
    FIELDS_AFTER(UIComponent, m_forKeys, m_forFingers)
};
