/*
 * Shows how long the previewed truck still rests and asks the manager to end that rest for fuel or
 * gems. Every frame reads the cooldown anew by truck type and prestige level and sets the timer,
 * the price, the fuel and the bar from it. The panel keeps no copy, so another truck or a paid
 * cooldown shows with the next frame.
 */
#include "ui/screens/tournament/UIMultiplayerCooldownPanel.h"

#include <algorithm>

#include "engine/ui/UIImage.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"
#include "ui/screens/garage/Garage.h"

COMPONENT(UIMultiplayerCooldownPanel)

bool UIMultiplayerCooldownPanel::IsResting(const Truck& truck) {
    const MultiplayerManager* manager = Game::MultiplayerManager();
    // A rest belongs to a type at one prestige level, so the same truck at another level may be
    // ready.
    return manager && manager->IsInMultiplayer() &&
           manager->HasCooldown(EnumName(truck.Type()), truck.SelectedPrestigeLevel());
}

void UIMultiplayerCooldownPanel::OnFrame() {
    const MultiplayerManager* manager = Game::MultiplayerManager();
    const Truck* truck = Previewed();
    if (!manager || !truck || !IsResting(*truck)) return;
    const std::string name = EnumName(truck->Type());
    const int prestige = truck->SelectedPrestigeLevel();
    m_timerText->SetText(manager->GetCooldownAsString(name, prestige));
    m_premiumCostText->SetText(std::to_string(manager->GetCooldownPremiumCost(name, prestige)));
    // A balance below zero is shown as 0.
    const int fuel = std::max(Game::Currency()->GetBalance(Currency::k_stamina), 0);
    m_availableFuelText->SetText(std::to_string(fuel));
    // Set only when the state changes, not on every frame.
    if (m_staminaButton->IsInteractable() != (fuel > 0)) m_staminaButton->SetEnable(fuel > 0, fuel > 0 ? 1 : 0.5f);
    if (m_askFriendsButton) m_askFriendsButton->GetObject().SetActive(manager->m_enableFriendSupport);

    const auto hours = static_cast<float>(manager->GetCooldown(name, prestige).TotalHours());
    // Dividing the base time by 60 brings it to hours. With a base of 240 and 1 hour left it is 1
    // - 1 / 4 = 0.75, so the bar fills as the rest runs out. A rest longer than the base stays at
    // 0.
    const float fill = std::clamp(1 - hours / (manager->m_baseVehicleCooldownTime / 60), 0.0f, 1.0f);
    m_fuelBar->SetFillAmount(fill);
    // Twice as bright as authored, like the fuel bar of a race.
    const auto mix = [fill](float from, float to) { return 2 * (from + (to - from) * fill); };
    // With the default colours a fill of 0.75 gives red 0.5 and green 1.5; alpha is doubled as
    // well.
    const Colour &empty = m_fuelEmptyColour, &top = m_fuelFullColour;
    m_fuelBar->SetColour({mix(empty.r, top.r), mix(empty.g, top.g), mix(empty.b, top.b), mix(empty.a, top.a)});
}

void UIMultiplayerCooldownPanel::OnSpendStamina() { Wake(false); }
void UIMultiplayerCooldownPanel::OnSpendPremium() { Wake(true); }

// The garage looks each frame whether the truck still rests.
void UIMultiplayerCooldownPanel::Wake(bool withGems) {
    const Truck* truck = Previewed();
    if (!truck || !Game::MultiplayerManager()) return;
    using Type = MultiplayerManager::RemoveCooldownType;
    // The overlay goes whatever the answer is; the panel itself needs no update here, as it reads
    // the cooldown each frame.
    Game::MultiplayerManager()->RemoveVehicleCooldown(EnumName(truck->Type()), truck->SelectedPrestigeLevel(),
                                                      withGems ? Type::Premium : Type::Stamina,
                                                      [](bool, bool) { UILoadingOverlay::Hide(); });
}
