/*
 * Fills the widgets that show annuities and carries out what the player does with them: claiming
 * in the popup, buying on the shelf. What they show comes from Game::AnnuityManager(), and both
 * fillers cope with there being none. The popup puts up the loading overlay before it claims, and
 * either of the manager's two answers takes it down again. A shelf item remembers the product id
 * from its last valid index and buys with that id through its PurchaseWait.
 */
#include "ui/screens/store/AnnuityItems.h"

#include "engine/render/Sprite.h"
#include "engine/ui/UIImage.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/Game.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UIAnnuityPanel)
COMPONENT(UIAnnuityPopup)
COMPONENT(UIAnnuityStoreScrollerItem)

using Annuity = AnnuityManager::Annuity;

// --- The day's gems

void UIAnnuityPanel::Setup(const Annuity* annuity) {
    GetObject().SetActive(annuity != nullptr);
    // Null has just hidden the panel, so everything below may count on an annuity.
    if (!annuity) return;
    m_activeObject->SetActive(annuity->isOwned);
    m_inactiveObject->SetActive(!annuity->isOwned);
    if (annuity->isOwned) m_daysLeftString->SetText(std::to_string(annuity->GetDaysLeft()));
    // Without a store product the price is blank. Both halves get it, whichever of them is shown.
    const std::string price = annuity->storeProduct ? annuity->storeProduct->m_sFormattedPrice : "";
    m_activeAmountText->SetText(price);
    m_inactiveAmountText->SetText(price);
}

void UIAnnuityPopup::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    SubscribeToEvent(AnnuityManager::AnnuityEvent::ClaimSuccess, [this] { ClaimFinishedSuccessfully(); });
    SubscribeToEvent(AnnuityManager::AnnuityEvent::ClaimFail, [this] { ClaimFailed(); });
    const AnnuityManager* annuities = Game::AnnuityManager();
    // The panel's own type picks its annuity, so the order of m_panels has no meaning.
    for (const auto& panel : m_panels)
        panel->Setup(annuities ? annuities->GetAnnuityFromAnnuityType(panel->annuityType) : nullptr);
}

void UIAnnuityPopup::OnClaimClick() {
    UILoadingOverlay::Show();  // before the answer, which may come inside the call
    Game::AnnuityManager()->Claim();
}
void UIAnnuityPopup::ClaimFinishedSuccessfully() {
    UILoadingOverlay::Hide();
    Close();
}
// The popup stays open, so the player can press claim again.
void UIAnnuityPopup::ClaimFailed() { UILoadingOverlay::Hide(); }

// --- On the shelf

void UIAnnuityStoreScrollerItem::OnIndexChanged(int index) {
    VorlaScrollerItem::OnIndexChanged(index);
    const AnnuityManager* annuities = Game::AnnuityManager();
    if (!annuities || index < 0 || index >= annuities->AnnuityCount()) return;
    const Annuity& annuity = annuities->Annuities()[static_cast<size_t>(index)];
    m_productId = annuity.iapName;
    // An enum name of WEEKLY gives STORE_ANNUITY_WEEKLY_TITLE and STORE_ANNUITY_WEEKLY_BODY, so a
    // new type needs both texts.
    const std::string key = "STORE_ANNUITY_" + EnumName(annuity.annuityType);
    m_title->SetText(VorlaText::Localise(key + "_TITLE"));
    m_body->SetText(VorlaText::Localise(key + "_BODY"));
    m_percentOffText->SetText(VorlaText::Localise("PERCENT_OFF", std::to_string(annuity.percentOff)));
    if (annuity.isOwned)
        m_daysLeftText->SetText(VorlaText::Localise("STORE_DAYS_LEFT_NUMBERED", std::to_string(annuity.GetDaysLeft())));
    if (annuity.storeProduct) {
        m_amountText->SetText(std::to_string(annuity.storeProduct->m_nQuantity));
        m_priceText->SetText(annuity.storeProduct->m_sFormattedPrice);
    }
    // With fewer pictures than annuities, the later items keep the picture they have.
    if (static_cast<size_t>(index) < m_imageList.size()) m_image->SetSprite(m_imageList[static_cast<size_t>(index)]);
    Find<VorlaButton>()->SetInteractable(!annuity.isOwned);
}

void UIAnnuityStoreScrollerItem::OnButtonClicked() {
    if (m_wait.IsWaiting()) return;
    // Asked before Begin, so that without a net no overlay goes up that would have to be taken
    // down.
    if (!VorlaCore::IsInternetAvailable()) return VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork);
    m_wait.Begin(m_productId, {});
    if (!Game::IAPManager()->StartPurchase(m_productId)) m_wait.End();
}
