#pragma once

#include "ui/framework/VorlaText.h"

class Animator;

// Calls out each stunt as it succeeds: "BACKFLIP!"
class UIStuntLabel : public UIComponent {
public:
    Ref<VorlaText> m_stuntText;
    FIELDS_AFTER(UIComponent, m_stuntText)
    MARKS({"m_stuntText", FieldMark::Required})

    void OnWake() override;

private:
    void Show(const std::string& words, const char* state);
    Ref<Animator> m_animator;
};
