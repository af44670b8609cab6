/*
 * Two popups for accepting the terms share OpenPage, which shows a page and notes that its link
 * was pressed. The notes stay in the popup until Confirm hands them to the game, which so learns
 * which pages were opened before the player accepted.
 */
#include "ui/screens/account/TermsOfService.h"

#include "engine/ui/UIText.h"
#include "game/shell/Game.h"
#include "platform/core/AppSettings.h"
#include "platform/core/VorlaCore.h"

COMPONENT(UITermsOfServicePopup)
COMPONENT(UITermsOfServicePopupNoCore)

namespace {

void OpenPage(const std::string& own, const std::string& usual, bool& isClicked) {
    // The popup's own address wins over the usual one. Without either, the press does nothing and
    // isn't noted.
    const std::string& url = own.empty() ? usual : own;
    if (url.empty()) return;
    isClicked = true;
    VorlaCore::ShowWebPage(url);
}

}  // namespace

void UITermsOfServicePopup::OnTermsOfServiceClicked() {
    OpenPage(m_termsOfServiceURL, AppSettings::Get().m_termsPage, TermsOfServiceURLClicked);
}
void UITermsOfServicePopup::OnPrivacyClicked() {
    OpenPage(m_privacyPolicyURL, AppSettings::Get().m_privacyPage, PrivacyPolicyURLClicked);
}
void UITermsOfServicePopup::Confirm(Object* source) {
    Game::Get()->AcceptTermsOfService(TermsOfServiceURLClicked, PrivacyPolicyURLClicked, "");
    VorlaScreenBase::Confirm(source);
}

void UITermsOfServicePopupNoCore::OnWake() {
    for (const TermsOfServiceLanguageEntry& entry : m_termsOfServiceTextList) {
        // With no matching entry the text stays as it was; with two, the later one wins.
        if (entry.m_termsOfServiceLanguageCode == Language::CurrentLanguage())
            m_termsOfServiceText->SetText(entry.m_termsOfServiceLanguageText);
    }
}
void UITermsOfServicePopupNoCore::OnTermsOfServiceClicked() {
    OpenPage(m_termsOfServiceURL, "", TermsOfServiceURLClicked);
}
void UITermsOfServicePopupNoCore::OnPrivacyClicked() { OpenPage(m_privacyPolicyURL, "", PrivacyPolicyURLClicked); }
void UITermsOfServicePopupNoCore::Confirm() {
    // Nothing closes the popup here; the flag shows its owner that the answer has come.
    m_TermsOfServiceAccepted = true;
    Game::Get()->AcceptTermsOfService(TermsOfServiceURLClicked, PrivacyPolicyURLClicked,
                                      m_termsOfServiceText->GetText());
}
