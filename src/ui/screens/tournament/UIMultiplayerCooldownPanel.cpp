#include "ui/screens/tournament/UIMultiplayerCooldownPanel.h"

#include <algorithm>

#include "engine/ui/UIImage.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "platform/store/VorlaCurrency.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UIMultiplayerCooldownPanel)

namespace {

const Truck* Previewed() { return Game::Player() ? Game::Player()->LastPreviewedTruck() : nullptr; }

}  // namespace

bool UIMultiplayerCooldownPanel::IsResting(const Truck& truck) {
    const MultiplayerManager* manager = Game::MultiplayerManager();
    return manager && manager->IsInMultiplayer() &&
           manager->HasCooldown(EnumName(truck.Type()), truck.SelectedPrestigeLevel());
}

void UIMultiplayerCooldownPanel::RefreshContent(const Value& payload) {
    ScreenTransitionListener::RefreshContent(payload);
    RebuildPanel();
}

void UIMultiplayerCooldownPanel::OnWillTransitionIn() {
    ScreenTransitionListener::OnWillTransitionIn();
    if (m_onBalance) return;
    m_onBalance = VorlaCurrency::Get()->CurrencyBalanceChanged.Add(
        this, [this](const std::string&, int32_t, int32_t) { RebuildPanel(); });
}
void UIMultiplayerCooldownPanel::OnHasTransitionedOut() {
    VorlaCurrency::Get()->CurrencyBalanceChanged.Remove(std::exchange(m_onBalance, 0));
    ScreenTransitionListener::OnHasTransitionedOut();
}

void UIMultiplayerCooldownPanel::RebuildPanel() {
    const MultiplayerManager* manager = Game::MultiplayerManager();
    const Truck* truck = Previewed();
    if (!manager || !manager->IsEnabled() || !truck) return;
    const int fuel = std::max(Game::Currency()->GetBalance(Currency::k_stamina), 0);
    m_availableFuelText->SetText(std::to_string(fuel));
    m_staminaButton->SetEnable(fuel > 0, fuel > 0 ? 1 : 0.5f);
    const int cost = manager->GetCooldownPremiumCost(EnumName(truck->Type()), truck->SelectedPrestigeLevel());
    m_premiumCostText->SetText(std::to_string(cost));
    if (m_askFriendsButton) m_askFriendsButton->GetObject().SetActive(manager->m_enableFriendSupport);
}

void UIMultiplayerCooldownPanel::OnFrame() {
    const MultiplayerManager* manager = Game::MultiplayerManager();
    const Truck* truck = Previewed();
    if (!manager || !truck || !IsResting(*truck)) return;
    const std::string name = EnumName(truck->Type());
    const int prestige = truck->SelectedPrestigeLevel();
    const auto hours = static_cast<float>(manager->GetCooldown(name, prestige).TotalHours());
    const float fill = 1 - hours / (manager->m_baseVehicleCooldownTime / 60);
    m_fuelBar->SetFillAmount(fill);
    // Twice as bright as authored, like the fuel bar of a race.
    const float full = std::clamp(fill, 0.0f, 1.0f);
    const auto mix = [full](float from, float to) { return 2 * (from + (to - from) * full); };
    const Colour &empty = m_fuelEmptyColour, &top = m_fuelFullColour;
    m_fuelBar->SetColour({mix(empty.r, top.r), mix(empty.g, top.g), mix(empty.b, top.b), mix(empty.a, top.a)});
    m_premiumCostText->SetText(std::to_string(manager->GetCooldownPremiumCost(name, prestige)));
    SetTimer(manager->GetCooldownAsString(name, prestige));
}

void UIMultiplayerCooldownPanel::OnSpendStamina() { Wake(false); }
void UIMultiplayerCooldownPanel::OnSpendPremium() { Wake(true); }

// The garage looks each frame whether the truck still rests.
void UIMultiplayerCooldownPanel::Wake(bool withGems) {
    const Truck* truck = Previewed();
    if (!truck || !Game::MultiplayerManager()) return;
    using Type = MultiplayerManager::RemoveCooldownType;
    Game::MultiplayerManager()->RemoveVehicleCooldown(EnumName(truck->Type()), truck->SelectedPrestigeLevel(),
                                                      withGems ? Type::Premium : Type::Stamina,
                                                      [](bool, bool) { UILoadingOverlay::Hide(); });
}
