#pragma once

#include "game/progression/looks/CustomisationItem.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"

class FTUEInputBlocker;
class UIVehicleSelectScreen;

// Shows a newcomer what trucks can wear: four steps over the garage, whose tabs it turns itself.
class UIFtueCustomisationOverlay : public VorlaScreenBase {
public:
    void OnWillTransitionIn() override;
    void Close() override;

    Ref<FTUEInputBlocker> m_ftueBlocker;
    Ref<VorlaButton> m_button;
    Ref<Object> m_onboard1, m_onboard2, m_onboard3, m_onboard4;
    FIELDS_AFTER(VorlaScreenBase, m_ftueBlocker, m_button, m_onboard1, m_onboard2, m_onboard3, m_onboard4)
    METHODS(GoToNextStep)

    void GoToNextStep();

private:
    void ShowWords();
    void ShowStep(const char* spotlight, CustomisationItem::Category tab);

    int m_step = 1;
    Ref<UIVehicleSelectScreen> m_screen;
};
