#pragma once

#include "platform/localisation/LanguageCode.h"
#include "ui/framework/VorlaScreenBase.h"

class UIText;

// Asks the player to accept the terms, and shows the way to both pages. There is
// no way around it.
class UITermsOfServicePopup : public VorlaScreenBase {
public:
    void Confirm(Object* source) override;
    void OnBackButton() override {}
    void OnTermsOfServiceClicked();
    void OnPrivacyClicked();

    std::string m_termsOfServiceURL, m_privacyPolicyURL;  // none: those of the settings
    bool TermsOfServiceURLClicked = false, PrivacyPolicyURLClicked = false;
    FIELDS_AFTER(VorlaScreenBase, m_termsOfServiceURL, m_privacyPolicyURL)
    METHODS(OnTermsOfServiceClicked, OnPrivacyClicked)
};

// The same question for a place without the game's screens: it brings its words
// along in each language, and whoever shows it takes it away.
class UITermsOfServicePopupNoCore : public Component {
public:
    struct TermsOfServiceLanguageEntry {
        LanguageCode m_termsOfServiceLanguageCode = LanguageCode::EN;
        std::string m_termsOfServiceLanguageText;
        FIELDS(m_termsOfServiceLanguageCode, m_termsOfServiceLanguageText)
    };

    void OnWake() override;
    void Confirm();
    void OnTermsOfServiceClicked();
    void OnPrivacyClicked();

    std::string m_termsOfServiceURL, m_privacyPolicyURL;
    Ref<UIText> m_termsOfServiceText;
    std::vector<TermsOfServiceLanguageEntry> m_termsOfServiceTextList;
    bool TermsOfServiceURLClicked = false, PrivacyPolicyURLClicked = false, m_TermsOfServiceAccepted = false;
    FIELDS_AFTER(Component, m_termsOfServiceURL, m_privacyPolicyURL, m_termsOfServiceText, m_termsOfServiceTextList)
    METHODS(Confirm, OnTermsOfServiceClicked, OnPrivacyClicked)
};
