#pragma once

#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaText.h"

// The way onto the card road, on the bar of the main menu. While the next run
// isn't due yet it counts down; closed it says why.
class UIHighwayButton : public VorlaButton {
public:
    MEMBER_ENUM(Events, SelectHighwayButton)  // presses it from elsewhere

    void Setup();  // every second, by its bar
    void UpdateStatus();

    void OnWake() override;
    void OnEnable() override;

    Ref<Object> m_timerObject, m_noConnectionObject;
    Ref<VorlaText> m_timerText;
    FIELDS_AFTER(VorlaButton, m_timerObject, m_timerText, m_noConnectionObject)
    MARKS({"m_noConnectionObject", FieldMark::Optional})

private:
    void OnSelected();
    bool CheckConnection();
    void OnClicked();
    void OnClickedDisabled();
};
