#include "ui/screens/highway/UIHighwayButton.h"

#include "engine/base/TextForms.h"
#include "game/progression/highway/HighwayEventCode.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/shell/Game.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/backend/VorlaBackend_KWS.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/UITooltip.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UIHighwayButton)

// It leaves nothing else to press.
static void CloseIntroduction() { EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::FTUE_HTW); }

void UIHighwayButton::OnWake() {
    VorlaButton::OnWake();
    m_actionType = m_disabledActionType = ButtonActionType::Custom;
    m_customEvents.Add([this] { OnClicked(); });
    m_disabledCustomEvents.Add([this] { OnClickedDisabled(); });
}

void UIHighwayButton::OnEnable() {
    VorlaButton::OnEnable();
    SubscribeToEvent(Events::SelectHighwayButton, [this] {
        if (Interactable())
            OnClicked();
        else
            OnClickedDisabled();
    });
    SubscribeToEvent(HighwayEventCode::QueryReady_State, [this] { Setup(); });
    SubscribeToEvent(GameEventCode::Network_BootSyncComplete, [this] { Setup(); });
}

void UIHighwayButton::Setup() {
    HighwayManager* highway = Game::HighwayManager();
    if (!highway) return;
    if (highway->m_isFuseLocked)
        SetInteractable(false);
    else
        UpdateStatus();
}

void UIHighwayButton::UpdateStatus() {
    HighwayManager* highway = Game::HighwayManager();
    if (!highway) return;
    if (m_noConnectionObject) m_noConnectionObject->SetActive(false);
    const TimeSpan left = highway->IsUnlocked() ? highway->TimeToNextH2W() : TimeSpan();
    const bool isWaiting = left > TimeSpan();
    SetInteractable(highway->IsUnlocked() && !isWaiting);
    m_timerObject->SetActive(isWaiting);
    const auto part = [](int number) { return FormatNumber(number, "00"); };
    if (isWaiting) m_timerText->SetText(part(left.Hours()) + ":" + part(left.Minutes()) + ":" + part(left.Seconds()));
}

void UIHighwayButton::OnClicked() {
    CloseIntroduction();
    HighwayManager& highway = *Game::HighwayManager();
    if (highway.IsEnded()) highway.ResetAndGetState();  // a new run, now that it is due
    if (highway.CurrentState().ended) {  // the table of the miles has never come
        if (highway.TimeToNextH2W() <= TimeSpan()) VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork);
        return;
    }
    if (!highway.IsUnderAge()) return highway.GoToHighway();
    const bool needsAnswer = !highway.HasParentalPermission();
    if (needsAnswer && !Game::CheckConnection(true, UINoNetworkPopupData::k_defaultTimeout, [self = Ref<UIHighwayButton>(this)] {
            if (self) self->OnClicked();
        }, {})) return;
    UILoadingOverlay::Show();
    VorlaBackend_KWS::CheckKwsPermissions(false);
}

void UIHighwayButton::OnClickedDisabled() {
    CloseIntroduction();
    if (!VorlaCore::IsInternetAvailable() || !VorlaBackend::IsConnected())
        VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork);
    else if (!Game::HighwayManager()->IsUnlocked())
        VorlaScreenManager::OpenPopup(PopupNames::PopupHtWUnlockCriteria);
    else if (auto* tip = m_timerObject->FindInChildren<UITooltipComponent>())
        tip->TriggerTooltip();  // it opens again by itself
}
