#pragma once

#include "ui/framework/VorlaScreenBase.h"

// Leads from one race into the next while there is no screen to choose stages
// and trucks: onto the stage that was just earned, else the same one again.
class UINextRace : public VorlaScreenBase {
public:
    void OnHasTransitionedIn() override;
    FIELDS_AFTER(VorlaScreenBase)

private:
    void StartRace();
    int m_onLoaded = 0;
};
