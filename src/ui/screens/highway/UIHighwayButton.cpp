/*
 * Decides what a press on the way to the card road does, and shows whether the road is open. Setup
 * and UpdateStatus turn the manager's state into an enabled key, a countdown or a plain disabled
 * key. A press, or the SelectHighwayButton event, then ends in OnClicked or OnClickedDisabled
 * according to that state.
 */
#include "ui/screens/highway/UIHighwayButton.h"

#include "engine/base/TextForms.h"
#include "game/progression/highway/HighwayEventCode.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/shell/Game.h"
#include "platform/backend/VorlaBackend_KWS.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/UITooltip.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UIHighwayButton)

// It leaves nothing else to press.
static void CloseIntroduction() {
    EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::FTUE_HTW);
}

void UIHighwayButton::OnWake() {
    VorlaButton::OnWake();
    // Both action types are Custom so that a disabled key still answers a press and can say why it
    // is closed.
    m_actionType = m_disabledActionType = ButtonActionType::Custom;
    m_customEvents.Add([this] { OnClicked(); });
    m_disabledCustomEvents.Add([this] { OnClickedDisabled(); });
}

void UIHighwayButton::OnEnable() {
    VorlaButton::OnEnable();
    SubscribeToEvent(Events::SelectHighwayButton, [this] { OnSelected(); });
    SubscribeToEvent(HighwayEventCode::QueryReady_State, [this] { Setup(); });
    SubscribeToEvent(GameEventCode::Network_BootSyncComplete, [this] { Setup(); });
}

void UIHighwayButton::Setup() {
    HighwayManager* highway = Game::HighwayManager();
    if (!highway) return;
    // While the fuse is locked the key is only disabled. The timer and the no-connection sign keep
    // their last state.
    if (highway->m_isFuseLocked)
        SetInteractable(false);
    else
        UpdateStatus();
}

void UIHighwayButton::UpdateStatus() {
    HighwayManager* highway = Game::HighwayManager();
    if (!highway) return;
    if (m_noConnectionObject) m_noConnectionObject->SetActive(false);
    // A locked road counts as no time left, so it shows no countdown, though the key is disabled
    // all the same. With 1 hour, 5 minutes and 9 seconds to go the text is "01:05:09".
    const TimeSpan left = highway->IsUnlocked() ? highway->TimeToNextH2W() : TimeSpan();
    const bool isWaiting = left > TimeSpan();
    SetInteractable(highway->IsUnlocked() && !isWaiting);
    m_timerObject->SetActive(isWaiting);
    const auto part = [](int number) { return FormatNumber(number, "00"); };
    if (isWaiting) m_timerText->SetText(part(left.Hours()) + ":" + part(left.Minutes()) + ":" + part(left.Seconds()));
}

void UIHighwayButton::OnSelected() {
    if (Interactable())
        OnClicked();
    else
        OnClickedDisabled();
}

// If not, the player may try again, which presses the key once more.
bool UIHighwayButton::CheckConnection() {
    return Game::CheckConnection(true, UINoNetworkPopupData::k_defaultTimeout,
                                 [self = Ref<UIHighwayButton>(this)] {
                                     if (self) self->OnSelected();
                                 },
                                 {});
}

void UIHighwayButton::OnClicked() {
    CloseIntroduction();
    HighwayManager& highway = *Game::HighwayManager();
    const bool needsAnswer = highway.IsUnderAge() && !highway.HasParentalPermission();
    // Who may not play yet begins no run, which would count as progress.
    const bool mayPlay = !needsAnswer || highway.MayPlayWithoutPermission();
    // HasRunToPlay is asked only of those who may play, as the && stops before it for the others.
    // For them a missing run ends the press here.
    if (mayPlay && !highway.HasRunToPlay()) return;
    if (!highway.IsUnderAge()) return highway.GoToHighway();
    // Only adults have left by now. A child without permission needs a connection first; one who
    // has it goes straight to the permission check, which runs behind the loading overlay.
    if (needsAnswer && !CheckConnection()) return;
    UILoadingOverlay::Show();
    VorlaBackend_KWS::CheckKwsPermissions(false);
}

void UIHighwayButton::OnClickedDisabled() {
    CloseIntroduction();
    // The reasons are tried in order: no connection, then a road that is still closed, and last a
    // run that isn't due yet, which the tooltip on the timer explains.
    if (!CheckConnection()) return;
    if (!Game::HighwayManager()->IsUnlocked()) return VorlaScreenManager::OpenPopup(PopupNames::PopupHtWUnlockCriteria);
    if (auto* tip = m_timerObject->FindInChildren<UITooltipComponent>())
        tip->TriggerTooltip();  // it opens again by itself
}
