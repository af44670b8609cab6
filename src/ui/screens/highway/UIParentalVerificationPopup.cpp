/*
 * Takes a parent's address typed twice, checks it and hands it to the KWS backend, then turns the
 * backend's answer into an error line, a message in the menu or a closed popup. A press goes
 * through its checks in a fixed order: connection, form, equality, domain lookup, sending. The
 * form check also leaves the domain in m_emailDomain for the lookup, so it has to come first. The
 * answer comes back as an event, which may find the popup closed.
 */
#include "ui/screens/highway/UIParentalVerificationPopup.h"

#include <algorithm>

#include "engine/base/HostName.h"
#include "engine/scene/World.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "phone/Network.h"
#include "phone/Phone.h"
#include "platform/consent/ConsentManager.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(UIParentalVerificationPopup)

void UIParentalVerificationPopup::OnStart() {
    VorlaPopupBase::OnStart();
    VorlaBackend_KWS::Get()->OnKwsProcessFinished.Add(this, [this](KwsState state) { OnKwsProcessFinished(state); });
}

void UIParentalVerificationPopup::OnWillTransitionIn() {
    VorlaPopupBase::OnWillTransitionIn();
    m_emailErrorMessage->GetObject().SetActive(false);
    m_confirmButton->SetInteractable(true);
    // PARENT_VERIFIED_ERROR locks the fields, so the next opening has to unlock them.
    SetEditable(true);
    LogInfo("KWS User ID: " + Player::KwsUserId());
}

void UIParentalVerificationPopup::SetEditable(bool isEditable) {
    for (VorlaInputField* field : {m_emailInputField.Get(), m_emailInputConfirmField.Get()}) {
        field->SetInteractable(isEditable);
        field->m_isReadOnly = !isEditable;
    }
}

void UIParentalVerificationPopup::SetErrorMessage(LocalisationKeys message) {
    m_emailErrorMessage->SetLocalisationKey(message);
    m_emailErrorMessage->GetObject().SetActive(true);
}

// --- What is typed

void UIParentalVerificationPopup::OnEmailConfirm() {
    // Without a connection the press ends here. The callback runs the whole method again, so it
    // reads the fields as they are by then, and it tests its Ref because the popup may be gone.
    if (!Game::CheckConnection(true, UINoNetworkPopupData::k_defaultTimeout,
                               [self = Ref<UIParentalVerificationPopup>(this)] {
                                   if (self) self->OnEmailConfirm();
                               },
                               {}))
        return;
    m_emailErrorMessage->GetObject().SetActive(false);
    const std::string address = m_emailInputField->GetText();
    // The first check that fails sets its message and the second is skipped: a malformed address
    // is reported as invalid even if the two fields differ as well.
    if (!IsValidEmail(address) || !IsMatchedEmail(address, m_emailInputConfirmField->GetText())) return;
    LogInfo("KWS button click");
    // Off while the request runs, so that a second press can't start another.
    m_confirmButton->SetInteractable(false);
    m_email = address;
    if (GetWorld().Service<Phone>().Get<Network>().FindsDomain(m_emailDomain)) {
        SendParentEmail();
        return LogInfo("while running");
    }
    SetErrorMessage(LocalisationKeys::H2W_LOCK_INVALID_EMAIL);
    m_confirmButton->SetInteractable(true);
}

// Something before the one @, and after it a host with a dot inside.
bool UIParentalVerificationPopup::IsValidEmail(const std::string& address) {
    const size_t at = address.find('@');
    // isspace is undefined for negative values, which a plain char can have in UTF-8 text, hence
    // the unsigned char.
    const bool hasBlank = std::ranges::any_of(address, [](unsigned char letter) { return std::isspace(letter); });
    if (at != address.npos && at > 0 && !hasBlank && address.find('@', at + 1) == address.npos) {
        const auto domain = ToAsciiHostName(address.substr(at + 1));
        const size_t dot = domain ? domain->find('.', 1) : std::string::npos;
        if (dot != std::string::npos && dot + 1 < domain->size()) {
            m_emailDomain = *domain;
            return true;
        }
    }
    SetErrorMessage(LocalisationKeys::H2W_LOCK_INVALID_EMAIL);
    return false;
}

bool UIParentalVerificationPopup::IsMatchedEmail(const std::string& a, const std::string& b) {
    if (a != b) SetErrorMessage(LocalisationKeys::HW_LOCK_CONFIRM_EMAIL_ERROR);
    return a == b;
}

void UIParentalVerificationPopup::SendParentEmail() {
    // An address is refused as a repeat only if a KWS user ID exists and it equals the last one
    // sent from this popup. m_lastEmail starts empty, so the first send gets through.
    if (!Player::KwsUserId().empty() && m_email == m_lastEmail) {
        SetErrorMessage(LocalisationKeys::KWS_SAME_EMAIL);
        m_confirmButton->SetInteractable(true);
        return;
    }
    LogInfo("### KWS Send Email");
    VorlaBackend_KWS::SendEmail(m_email);
    if (auto* collector = AnalyticsCollector::Get())
        collector->HighwayPermissionRequested(EnumName(ConsentManager::Get()->Age().GetAgeGroup()));
    m_lastEmail = m_email;
}

// --- What comes of it

void UIParentalVerificationPopup::OnKwsProcessFinished(KwsState state) {
    // The inner lambda copies both keys, so it doesn't depend on this call's locals whenever it
    // runs.
    const auto tellInMenu = [](LocalisationKeys title, LocalisationKeys body) {
        VorlaScreenManager::WhenInMenu([=] { ShowMessage({title, body}); });
    };
    // Success is told whether the popup is open or not; an open one then also closes through the
    // default case below.
    if (state == KwsState::SUCCESS)
        tellInMenu(LocalisationKeys::H2W_LOCK_HEADER, LocalisationKeys::KWS_CONFIRMATION_EMAIL_BODY);
    // A failed send is told once: in the menu if the popup is closed, otherwise on its error line.
    if (state == KwsState::NOT_SENT_ERROR && !IsOpen())
        tellInMenu(LocalisationKeys::CONNECTION_ERROR_TITLE, LocalisationKeys::CONNECTION_TO_SERVER_FAILED);
    if (!IsOpen()) return;
    switch (state) {
        case KwsState::EMAIL_NOT_MATCH_ERROR: return SetErrorMessage(LocalisationKeys::HW_LOCK_CONFIRM_EMAIL_ERROR);
        case KwsState::INVALID_EMAIL_ERROR: return SetErrorMessage(LocalisationKeys::H2W_LOCK_INVALID_EMAIL);
        case KwsState::EMAIL_USED_ERROR:
            m_confirmButton->SetInteractable(true);
            return SetErrorMessage(LocalisationKeys::KWS_SAME_EMAIL);
        // Both fields get the linked address, so they match if the button is pressed again, and
        // they can't be edited until the next opening.
        case KwsState::PARENT_VERIFIED_ERROR:
            for (VorlaInputField* field : {m_emailInputField.Get(), m_emailInputConfirmField.Get()})
                field->SetText(Player::KwsParentEmail());
            SetEditable(false);
            m_confirmButton->SetInteractable(true);
            return SetErrorMessage(LocalisationKeys::KWS_ACCOUNT_ALREADY_LINKED);
        case KwsState::NOT_SENT_ERROR:
            // Forgotten, or SendParentEmail could refuse a second try with the same address as a
            // repeat.
            m_lastEmail.clear();
            m_confirmButton->SetInteractable(true);
            return SetErrorMessage(LocalisationKeys::CONNECTION_TO_SERVER_FAILED);
        default: Close();
    }
}
