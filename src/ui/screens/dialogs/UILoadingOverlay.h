#pragma once

#include "ui/framework/VorlaScreenBase.h"

// Covers everything and takes no press while something loads.
class UILoadingOverlay : public VorlaScreenBase {
public:
    static void Show();
    static void Hide();
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;
    FIELDS_AFTER(VorlaScreenBase)
};
