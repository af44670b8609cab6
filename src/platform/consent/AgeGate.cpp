/*
 * Dresses the age question in its theme when it starts, and records the chosen group once it is
 * dismissed.
 */
#include "platform/consent/AgeGate.h"

#include "engine/ui/UIControls.h"
#include "platform/core/VorlaCore.h"

COMPONENT(BasicAgeGateStrategy)

void BasicAgeGateStrategy::AgeGroupSelected(AgeGroup group) {
    Dismiss();
    m_ageGroup = group;
    // Set after the group, so whoever sees the flag finds the answer there.
    m_hasSelectedAge = true;
}

void BasicAgeGateStrategy::OnStart() {
    // Without a theme everything stays as laid out.
    if (!m_theme) return;
    if (m_logo && m_theme->logoImage)
        m_logo->SetSprite(m_theme->logoImage);
    else if (m_logo)
        m_logo->GetObject().SetActive(false);
    if (m_background && m_theme->backgroundImage) {
        m_background->SetSprite(m_theme->backgroundImage);
        m_background->SetColour(m_theme->backgroundColor);
    }
    for (const Ref<UIButton>& button : m_buttons) m_theme->Dress(button->GetObject());
    if (!m_titleText) return;
    if (m_theme->buttonTextFont) m_titleText->SetFont(m_theme->buttonTextFont);
    // A missing translation leaves the title's present text.
    if (VorlaCore::LocaliseKeyExists(m_theme->titleLocalizationKey))
        m_titleText->SetText(VorlaCore::Localise(m_theme->titleLocalizationKey));
}
