// The tabs of the garage: upgrades with the way to the crown, paint, hubs and mascots.
#include "engine/base/Random.h"
#include "engine/ui/UIImage.h"
#include "game/presentation/RenderTextureArea.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UIConfirmPopup.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"
#include "ui/screens/garage/Garage.h"
#include "ui/screens/garage/GarageItems.h"
#include "ui/screens/garage/GaragePopups.h"
#include "ui/screens/garage/UIUpgrade.h"
#include "ui/screens/garage/UIVehicleSelectScreen.h"
#include "ui/screens/menu/CurrencyOverlays.h"

namespace {

using Category = CustomisationItem::Category;
constexpr float k_customisationPurchaseTimeout = 5;  // s for a way back to the net

}  // namespace

// Gives null for None, which has no list of looks; callers that may pass None have to test for it.
UICustomisationPanel* UIVehicleSelectScreen::PanelOf(Category category) const {
    switch (category) {
        case Category::Hubs: return m_hubsPanel.Get();
        case Category::Mascots: return m_mascotsPanel.Get();
        case Category::PaintJobs: return m_paintjobsPanel.Get();
        case Category::None: break;
    }
    return nullptr;
}

// Unlike PanelOf it has an answer for None too: the default tab.
VorlaTab* UIVehicleSelectScreen::TabOf(Category category) const {
    switch (category) {
        case Category::Hubs: return m_hubsTab.Get();
        case Category::Mascots: return m_mascotsTab.Get();
        case Category::PaintJobs: return m_paintsTab.Get();
        case Category::None: break;
    }
    return m_defaultTab.Get();
}

Category UIVehicleSelectScreen::ActiveCategory() const {
    for (const Category category : {Category::Hubs, Category::Mascots, Category::PaintJobs}) {
        // A panel counts only if its parents are active as well. With none showing, as on the
        // upgrades tab, the answer is None.
        if (PanelOf(category)->GetObject().IsActiveInHierarchy()) return category;
    }
    return Category::None;
}

// --- Changing tabs

void UIVehicleSelectScreen::OnUpgradesTab(bool isOn) {
    // The tab being left reports too, with isOn false; only the one switched on does the work.
    if (!isOn || !Looks()) return;
    if (RenderTextureArea* plinth = Game::RenderTextureArea(); plinth && plinth->IsShowing()) plinth->ResetCamera();
    // Must run before m_lastCategory is cleared, because that is how it knows which category was
    // being tried on.
    PutBackWhatIsNotOwned();
    m_lastCategory = Category::None;
    UpdateLockedPanel(nullptr);
    UpdateMultipliers();
}

void UIVehicleSelectScreen::OnPaintsTab(bool isOn) { OnCustomisationTab(isOn, Category::PaintJobs); }
void UIVehicleSelectScreen::OnHubsTab(bool isOn) { OnCustomisationTab(isOn, Category::Hubs); }
void UIVehicleSelectScreen::OnMascotsTab(bool isOn) { OnCustomisationTab(isOn, Category::Mascots); }

void UIVehicleSelectScreen::OnCustomisationTab(bool isOn, Category category) {
    if (!isOn || !Looks()) return;
    // Opening the tab counts as having seen its news, for this truck only; the sign on the tab
    // goes off along with the stored mark.
    if (const Truck* truck = Previewed()) Looks()->SaveCategoryHasNewItems(category, truck->Name(), false);
    if (const Ref<Object>& signPost = TabOf(category)->m_signPost)
        signPost->SetActive(false);
    else
        VorlaLoggingController::LogError("Vehicle Select Screen failed to set " +
                                         std::string(category == Category::PaintJobs ? "paints"
                                                     : category == Category::Hubs    ? "hubs"
                                                                                     : "mascots") +
                                         " signpost");
    EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::FTUE_TryUpgrading);
    SwitchCustomisationCategory(category);
}

void UIVehicleSelectScreen::SwitchCustomisationCategory(Category category) {
    // Choosing the same category again only turns the camera to it, so a look being tried on and
    // the place in the list are kept.
    if (category != m_lastCategory) {
        // Still works on the category being left, so it has to come before m_lastCategory takes
        // the new one.
        PutBackWhatIsNotOwned();
        m_lastCategory = category;
        Looks()->UpdatedSelectedItem(category);
        PanelOf(category)->Reset();
        UpdateLockedPanel(nullptr);
        UpdateMultipliers();
    }
    if (RenderTextureArea* plinth = Game::RenderTextureArea()) plinth->FocusOn(category, false, false, false);
}

void UIVehicleSelectScreen::PutBackWhatIsNotOwned() {
    // None means no look was being tried on. Otherwise an item not owned gives way to the one
    // really equipped, so that nothing unpaid stays on the truck.
    if (m_lastCategory == Category::None || Looks()->IsSelectedItemUnlocked(m_lastCategory)) return;
    Looks()->SelectEquippedItem(m_lastCategory);
}

void UIVehicleSelectScreen::SwitchTab(Category category) {
    // Pressing the tab runs its handler, if it reports; the reset below also brings the list to
    // its start when the tab was already on.
    TabOf(category)->SetIsOn(true);
    if (UICustomisationPanel* panel = PanelOf(category); panel && Looks()) panel->Reset();
}

void UIVehicleSelectScreen::UpdateSignPosts() {
    for (const Category category : {Category::PaintJobs, Category::Hubs, Category::Mascots}) {
        const Ref<Object>& signPost = TabOf(category)->m_signPost;
        if (signPost && Looks()) signPost->SetActive(Looks()->CategoryHasNewItems(category));
    }
}

// --- Trying on and buying

void UIVehicleSelectScreen::OnSelectedItem(const CustomisationItem& item) {
    // Equipped even if it isn't owned: this is the trying on, which PutBackWhatIsNotOwned undoes.
    // It comes first because the multipliers below are a preview of what the truck wears.
    Looks()->EquipItem(item);
    UpdateLockedPanel(&item);
    UpdateMultipliers();
}

void UIVehicleSelectScreen::UpdateLockedPanel(const CustomisationItem* item) {
    // No item, or one already owned, closes the panel; so null is the way to hide it.
    const bool isForSale = item && !Looks()->IsItemUnlocked(*item);
    m_lockedPanelObject->SetActive(isForSale);
    if (!isForSale) return;
    m_lockedPanelButtonPrice->SetText(std::to_string(item->m_price));
    const bool canPay = Game::Currency()->CanAfford({Currency::k_workshop, item->m_price});
    // Button and help are opposites: whoever can't pay gets the help in place of a button that
    // works.
    m_lockedPanelButton->SetInteractable(canPay);
    m_lockedPanelHelp->SetActive(!canPay);
    m_lockedPanelItemIcon->SetSprite(item->Thumbnail());
    m_lockedPanelItemName->SetText(item->LocalisedName());
}

void UIVehicleSelectScreen::BuySelectedCustomisationItem() {
    const Ref<UIVehicleSelectScreen> self(this);
    // Passed to the connection check so that the purchase can be begun again from the top, with
    // the checks made anew; self is tested because the screen may be gone by then.
    const auto again = [self] {
        if (self) self->BuySelectedCustomisationItem();
    };
    if (!Game::CheckConnection(true, k_customisationPurchaseTimeout, again, {})) return;
    if (Previewed() != Game::Player()->LastValidSelectedTruck()) return;  // a locked truck gets no clothes
    // The item comes from the tab that is showing, so without an active panel there is no category
    // to buy from.
    const CustomisationItem* item = Looks()->GetSelectedItem(ActiveCategory());
    if (!item) return;

    const std::string price = std::to_string(item->m_price);
    UIConfirmBuyPopupData data(
        Currency::Amount(Currency::k_workshop, item->m_price), LocalisationKeys::POPUP_CONFIRMATION_CUSTOMISATION_TITLE,
        VorlaText::Localise(LocalisationKeys::POPUP_CONFIRMATION_CUSTOMISATION_BODY, price), [self] {
            if (self) self->BuyItem();
        });
    data.m_closeIfNoConnection = true;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmBuyPopup, data);
}

void UIVehicleSelectScreen::BuyItem() {
    // Asked anew, because the confirm popup lay between the press and this call.
    const CustomisationItem* selected = Looks()->GetSelectedItem(ActiveCategory());
    if (!selected) return;
    // A copy, since the pointer belongs to the manager, whose selection may change during the
    // purchase.
    const CustomisationItem item = *selected;
    UILoadingOverlay::Show();
    // Off until the answer comes, so that a second press can't start another purchase.
    m_lockedPanelButton->SetInteractable(false);
    Looks()->BuyItem(item, Previewed()->Name(), [this](bool success) {
        // Overlay and button are released before the result is looked at, so a failure doesn't
        // leave the screen blocked.
        UILoadingOverlay::Hide();
        m_lockedPanelButton->SetInteractable(true);
        if (!success) {
            VorlaLoggingController::LogError("[UIVehicleSelectScreen] - Customisation purchase failed");
            return ShowMessage(
                {LocalisationKeys::CONNECTION_ERROR_TITLE, LocalisationKeys::CONNECTION_TO_SERVER_FAILED});
        }
        UpdateLockedPanel(nullptr);
        UpdateMultipliers();
        for (const auto& panel : {m_paintjobsPanel, m_hubsPanel, m_mascotsPanel}) {
            // Only the visible list is redrawn; the others do it themselves in OnEnable when their
            // tab is opened.
            if (panel->GetObject().IsActiveInHierarchy()) panel->UpdateButtons();
        }
    });
}

void UIVehicleSelectScreen::UpdateMultipliers() {
    const Truck* truck = Previewed();
    if (!truck || !Looks()) return;
    const auto show = [](const Ref<VorlaText>& text, const std::string& words) {
        // Labels may be missing from the layout; those are passed over.
        if (text) text->SetText(words);
    };
    show(m_multiplierHub, "+" + std::to_string(Looks()->GetHubMultiplier(*truck, true, true)));
    show(m_multiplierMascot, "+" + std::to_string(Looks()->GetMascotMultiplier(*truck, true, true)));
    show(m_multiplierPaintJob, "+" + std::to_string(Looks()->GetPaintJobMultiplier(*truck, true, true)));
    show(m_multiplierSet, "+" + std::to_string(Looks()->GetSetCompletionMultiplier(*truck, true)));
    const int total = Looks()->GetMultiplierTotalPreview(*truck);
    // A total of 3 reads "x3"; a total of 0 shows dashes.
    show(m_multiplierTotal, total ? "x" + std::to_string(total) : "––");
}

// --- One upgrade for a film

void UIVehicleSelectScreen::OfferUpgradeOn(int panel) {
    for (int i = 0; i < static_cast<int>(m_upgradeUIs.size()); ++i) {
        // At most one part carries the offer. An index that matches none, such as -1, takes it off
        // all of them.
        m_upgradeUIs[static_cast<size_t>(i)]->SetWatchToEarnActive(i == panel);
    }
}

// The offer keeps its place on a truck until it is taken or no longer allowed.
void UIVehicleSelectScreen::SetW2EUpgradeUI() {
    if (!Previewed()) return;
    const auto forget = [this] {
        // Truck and index belong together: the index is used only while the truck is set, so both
        // are cleared at once.
        m_truckWithW2EActive = nullptr;
        m_upgradeIndexWithW2EActive = -1;
        OfferUpgradeOn(-1);
    };
    const auto cooldown = Game::Player()->W2UpgradeCooldownTime();
    // While the cooldown runs, even an offer already made is dropped, and a new part is chosen
    // afterwards.
    if (cooldown && *cooldown > Game::ServerTime()) return forget();
    const bool isFilmReady = Game::AdsManager() && Game::AdsManager()->IsRewardedAdReadyToPlay();
    if (m_truckWithW2EActive) {
        // The offer belongs to another truck: it is hidden here but remembered, and comes back
        // with that truck.
        if (m_truckWithW2EActive.Get() != Previewed()) return OfferUpgradeOn(-1);
        const UIUpgrade& panel = *m_upgradeUIs[static_cast<size_t>(m_upgradeIndexWithW2EActive)];
        if (!panel.IsEligibleForWatchToEarn()) return forget();
        // With no film ready the offer is only hidden; it returns on the same part, without a new
        // draw.
        return OfferUpgradeOn(isFilmReady ? m_upgradeIndexWithW2EActive : -1);
    }

    int best = 0, chosen = -1;  // the part that is furthest on; a draw is drawn for
    for (int i = 0; i < static_cast<int>(m_upgradeUIs.size()); ++i) {
        const UIUpgrade& panel = *m_upgradeUIs[static_cast<size_t>(i)];
        if (!panel.GetObject().IsActive() || !panel.IsEligibleForWatchToEarn()) continue;
        const int level = Previewed()->CurrentUpgradeLevel(panel.m_upgradePart);
        // Of levels 3, 5 and 5 the first 5 beats the 3, and the second takes its place only if the
        // draw is above 0.5. A lower level is passed over.
        if (level < best || (level == best && TheRandom().Float() <= 0.5f)) continue;
        best = level;
        chosen = i;
    }
    // Nothing is remembered unless a film is ready, so the choice is made again next time.
    if (chosen < 0 || !isFilmReady) return OfferUpgradeOn(-1);
    m_truckWithW2EActive = Previewed();
    m_upgradeIndexWithW2EActive = chosen;
    OfferUpgradeOn(chosen);
}

// --- The way to the crown

void UIVehicleSelectScreen::UpdateImportUI() {
    const Truck& truck = *Previewed();
    const int total = truck.TotalUpgradeLevel(), most = truck.MaxTotalUpgradeLevel();
    m_importText->SetText(std::to_string(total) + " / " + std::to_string(most));
    const Vec2 whole = m_importBarBackground->Size();
    // At 15 of 30 the fill is half as wide as its background and keeps its height; the max avoids
    // dividing by zero.
    m_importBarFill->SetSize({whole.x * static_cast<float>(total) / static_cast<float>(std::max(most, 1)), whole.y});
    // The sign needs both, all upgrades and enough to pay for the next crown.
    m_importNotification->SetActive(total >= most &&
                                    Game::Currency()->GetBalance(Currency::k_prestige) >= truck.NextPrestigeCost());
}

void UIVehicleSelectScreen::OnImport() {
    const Ref<UIVehicleSelectScreen> self(this);
    UIPrestigePopupData data;
    // Called by the popup after a successful crown only; closing it otherwise changes nothing
    // here.
    data.OnPrestigeComplete = [self] {
        if (self) self->OnPrestiged();
    };
    VorlaScreenManager::OpenPopup(PopupNames::PrestigePopupNew, data);
}

void UIVehicleSelectScreen::OnPrestiged() {
    // Moves the selection up to the new crown before the refresh, so that the screen is drawn with
    // it.
    Previewed()->SetSelectedPrestigeLevel(Previewed()->UnlockedPrestigeLevel());
    RefreshContent({});
    // The crown has reset the truck's own currency, so the display of it has to be told.
    EventRouter::Global().RouteEvent(UICurrencyOverlay::Events::ChangeTruckCurrency);
}

void UIVehicleSelectScreen::OnUpgradeComplete() {
    if (Previewed()->CanBeImported()) UpdateImportUI();
    // The upgrade just bought may have ended the part's right to an offer, so it is checked again.
    SetW2EUpgradeUI();
}
