/*
 * Fills the rows of the garage: trucks in their scroller, and looks of the previewed truck on the
 * tabs. A row is told its index, fetches the matching record from the truck library or from
 * LooksOfPreviewed, and draws it. Pressing a look goes through OnToggled to the enclosing
 * UIVehicleSelectScreen, which equips it, and then to the panel, which has its buttons show the
 * new selection. Buttons and panel ask the same CustomisationManager; the panel adds its own set
 * of items that are to be marked as new.
 */
#include "ui/screens/garage/GarageItems.h"

#include "engine/ui/UIImage.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/screens/garage/UIVehicleSelectScreen.h"

COMPONENT(UIVehicleScrollerItem)
COMPONENT(UICustomisationButton)
COMPONENT(UICustomisationPanel)

namespace {
const CustomisationList* LooksOfPreviewed() {
    const Truck* truck = Game::Player() ? Game::Player()->LastPreviewedTruck() : nullptr;
    return truck ? Game::CustomisationManager()->ListOf(*truck) : nullptr;
}
}  // namespace

// --- A truck

void UIVehicleScrollerItem::OnIndexChanged(int index) {
    VorlaScrollerItem::OnIndexChanged(index);
    const TruckLibrary* library = Game::TruckLibrary();
    // An index outside the library leaves the row as it was, with its former truck still drawn.
    if (!library || index < 0 || index >= library->NumberTrucksAvailable()) return;
    int prestige = 0;
    // The call also fills in prestige: a crowned truck has several indices, and name, picture and
    // badge below depend on which one this is.
    const Truck& truck = *library->GetAvailableTruckByIndex(index, prestige);
    m_itemText->SetText(truck.LocalisedNameForPrestigeLevel(prestige));
    m_thumbnail->SetSprite(truck.GetThumbnail(prestige));
    m_thumbnail->SetAlpha(truck.IsUnlocked() ? 1 : 0.75f);
    m_lock->SetActive(!truck.IsUnlocked());
    GetObject().SetName("VehicleButton" + std::to_string(index));
    m_prestigeObject->SetActive(prestige > 0);
    m_prestigeText->SetText(prestige == 1 ? "GT" : prestige == 2 ? "SX" : "");
}

void UIVehicleScrollerItem::Select(bool isSelected, bool fromScrollRect) {
    VorlaScrollerItem::Select(isSelected, fromScrollRect);
    // Asked after the base class has taken in the change, so the selected truck can't be pressed
    // again.
    m_button->SetInteractable(!IsSelected());
}

// --- Something to wear

void UICustomisationButton::OnWake() {
    RowItem::OnWake();
    m_toggle = Find<VorlaToggle>();
    m_toggle->OnToggled = [this](bool isOn) { OnToggled(isOn); };
}

void UICustomisationButton::OnIndexChanged(int index) {
    m_index = index;
    const CustomisationList* list = LooksOfPreviewed();
    const bool isThere = list && index >= 0 && index < static_cast<int>(list->m_items.size());
    // Rows past the end of the list, or without a truck, get no item, and UpdateButton then hides
    // them.
    SetItem(isThere ? std::optional(list->m_items[static_cast<size_t>(index)].GetItem(m_category)) : std::nullopt);
    ShowSelection();
}

void UICustomisationButton::SetItem(std::optional<CustomisationItem> item) {
    m_item = std::move(item);
    UpdateButton();
}

void UICustomisationButton::ShowSelection() {
    if (!m_item || !m_toggle) return;
    // SetIsOn can call OnToggled; the flag keeps a mere redraw from equipping the item as if the
    // player had pressed it.
    m_ignoreToggle = true;
    m_toggle->SetIsOn(Game::CustomisationManager()->GetSelectedItemIndex(m_category) == m_index);
    m_ignoreToggle = false;
}

void UICustomisationButton::UpdateButton() {
    const CustomisationManager* looks = Game::CustomisationManager();
    const bool isOwned = m_item && looks && looks->IsItemUnlocked(*m_item);
    // What is owned is shown even if it is not marked visible; what is neither owned nor visible
    // disappears from the list.
    const bool isShown = isOwned || (m_item && m_item->m_visible);
    GetObject().SetActive(isShown);
    if (!isShown) return;
    m_nameLabel->SetText(m_item->LocalisedName());
    m_priceLabel->SetText(std::to_string(m_item->m_price));
    m_thumbnail->SetSprite(m_item->Thumbnail());
    m_locked->SetActive(!isOwned);
    m_costObject->SetActive(!isOwned);
    auto* panel = GetObject().FindInParents<UICustomisationPanel>();
    // IsNew comes last on purpose: it uses up the manager's answer and needs a manager, which
    // isOwned has already proved.
    m_signPost->SetActive(isOwned && panel && panel->IsNew(*m_item));
    GetObject().SetName(EnumName(m_category) + m_item->m_assetID + "Btn" + std::to_string(m_index));
}

void UICustomisationButton::OnToggled(bool isOn) {
    if (m_ignoreToggle) return;
    if (!isOn) return ShowSelection();  // pressed again: it stays on the truck
    if (!m_item) {
        return VorlaLoggingController::LogError("Item not set on cosmetic button: " + GetObject().Name());
    }
    const CustomisationItem item = *m_item;
    if (auto* screen = GetObject().FindInParents<UIVehicleSelectScreen>()) screen->OnSelectedItem(item);
    // Only now, with the item equipped, can IsNew find it worn and drop its sign.
    UpdateButton();
    // Rows come and go, so no group could hold all of them.
    if (auto* panel = GetObject().FindInParents<UICustomisationPanel>()) panel->ShowSelection();
}

// --- Their list

template <class F>
void UICustomisationPanel::EachButton(const F& call) {
    // Inactive ones too: UpdateButton switches off its own object, and a hidden button could
    // otherwise never be brought back.
    for (auto* button : GetObject().FindAllInChildren<UICustomisationButton>(Inactive::Include)) call(*button);
}

int UICustomisationPanel::ItemCount() const {
    const CustomisationList* list = LooksOfPreviewed();
    return list ? static_cast<int>(list->m_items.size()) : 0;
}

void UICustomisationPanel::OnWillTransitionIn() {
    ScreenTransitionListener::OnWillTransitionIn();
    // Signs last for one visit, so a new opening starts with none remembered.
    m_newItems.clear();
    SetRowCount(ItemCount());
}

// Its tab was pressed: now that they are seen, they say what is new.
void UICustomisationPanel::OnEnable() {
    ScreenTransitionListener::OnEnable();
    UpdateButtons();
}

bool UICustomisationPanel::IsNew(const CustomisationItem& item) {
    const auto* garage = GetObject().FindInParents<UIVehicleSelectScreen>();
    // Nobody can see the list yet, so the manager isn't asked: its one answer would be spent on a
    // hidden tab.
    if (!GetObject().IsActiveInHierarchy() || !garage || !garage->IsOpen()) return false;
    const CustomisationManager& looks = *Game::CustomisationManager();
    if (!looks.HasItemBeenHighlighted(item)) m_newItems.insert(item.m_itemGUID);
    const CustomisationItem* worn = looks.GetSelectedItem(item.m_category);
    // Erased after the insertion above, so an item that is worn never counts as new, even when
    // first seen.
    if (worn && worn->m_itemGUID == item.m_itemGUID) m_newItems.erase(item.m_itemGUID);
    return m_newItems.contains(item.m_itemGUID);
}

void UICustomisationPanel::SetRowCount(int itemCount) { m_scrollRect->SetCellCount(itemCount); }

void UICustomisationPanel::Reset() {
    SetRowCount(ItemCount());
    m_scrollRect->RefreshContent();
    m_scrollRect->Snap(0);
}

void UICustomisationPanel::ShowSelection() {
    EachButton([](UICustomisationButton& button) { button.ShowSelection(); });
}

void UICustomisationPanel::UpdateButtons() {
    EachButton([](UICustomisationButton& button) { button.UpdateButton(); });
}
