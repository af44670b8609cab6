#pragma once

#include "platform/backend/VorlaBackend_KWS.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

// Asks a child for a parent's e-mail address, twice, and has the parent asked
// whether it may play the card road.
class UIParentalVerificationPopup : public VorlaPopupBase<> {
public:
    using Data = VorlaPopupData;

    void OnStart() override;
    void OnWillTransitionIn() override;
    void OnEmailConfirm();

    bool IsValidEmail(const std::string& address);
    bool IsMatchedEmail(const std::string& a, const std::string& b);
    void SetErrorMessage(LocalisationKeys message);

    Ref<VorlaInputField> m_emailInputField, m_emailInputConfirmField;
    Ref<VorlaText> m_emailErrorMessage;
    Ref<VorlaButton> m_confirmButton;
    FIELDS_AFTER(VorlaPopupBase, m_emailInputField, m_emailInputConfirmField, m_emailErrorMessage, m_confirmButton)
    METHODS(OnEmailConfirm)

private:
    void OnKwsProcessFinished(KwsState state);
    void SendParentEmail();
    void SetEditable(bool isEditable);

    std::string m_email, m_lastEmail;  // being sent; sent last from here
    std::string m_emailDomain;         // as name servers know it
};
