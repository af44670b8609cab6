/*
 * Matches the configured annuities with the store's products and with what a server says the
 * player owns. Setup links the products, SetStateFromServer fills in ownership and dates, and
 * Claim reports its outcome only through AnnuityEvent.
 */
#include "game/progression/purchases/AnnuityManager.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/TextForms.h"
#include "foundation/EventRouter.h"
#include "foundation/ResponseHelper.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/Game.h"
#include "platform/backend/LoginManager.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(AnnuityManager)

namespace {
constexpr std::string_view k_gameItem = "Annuity";
}  // namespace

// With 2 days and 5 hours to go this gives 2. It isn't clamped, so callers must expect other than
// positive values once the date has passed.
int AnnuityManager::Annuity::GetDaysLeft() const { return (expiryDate - UtcNow()).Days(); }

// The pointers belong to IAPManager's products and must not outlive them. GetProductsForItem
// leaves out products below the minimum price, so storeProduct can be null even where
// CheckAnnuitiesValid, which ignores prices, has no complaint.
void AnnuityManager::Setup() {
    const auto products = Game::IAPManager()->GetProductsForItem(k_gameItem);
    for (Annuity& annuity : m_annuities) {
        const auto found = std::ranges::find(products, annuity.iapName, &VorlaStore::Product::m_sProductIdentifier);
        annuity.storeProduct = found == products.end() ? nullptr : *found;
    }
}

const AnnuityManager::Annuity* AnnuityManager::GetAnnuityFromAnnuityType(AnnuityType type) const {
    const auto found = std::ranges::find(m_annuities, type, &Annuity::annuityType);
    return found == m_annuities.end() ? nullptr : &*found;
}

std::string AnnuityManager::CheckAnnuitiesValid() const {
    const auto unknown = std::ranges::find_if(
        m_annuities, [](const Annuity& annuity) { return !Game::IAPManager()->HasProduct(annuity.iapName); });
    return unknown == m_annuities.end() ? "" : unknown->iapName;
}

// An answer without "annuities" is logged and leaves the earlier state as it was.
void AnnuityManager::SetStateFromServer(const Value& answer) {
    if (answer["annuities"].IsNone())
        return VorlaLoggingController::LogError("[AnnuityManager] Annuities data not found in sync!");
    const ResponseHelper state(answer["annuities"]);
    m_nextClaimDate = state.GetDateTime("nextClaimTime", DateTime());
    for (Annuity& annuity : m_annuities) {
        // Cleared first, so that a pass which the server no longer lists stops being owned; its
        // old expiryDate stays.
        annuity.isOwned = false;
        for (const Value& entry : state.GetList<Value>("annuityList")) {
            if (entry["iapName"].AsText() != annuity.iapName) continue;
            annuity.isOwned = true;
            // A date that can't be read leaves the previous one in place, though the pass counts
            // as owned.
            if (const auto date = ParseDate(entry["expiryDate"].AsText())) annuity.expiryDate = *date;
        }
    }
}

// The answer's content isn't read, so m_nextClaimDate changes only with the next
// SetStateFromServer.
void AnnuityManager::Claim() {
    VorlaBackend::Execute(
        "api/user/claimannuities", ValueMap(),
        [](const Value&) { EventRouter::Global().RouteEvent(AnnuityEvent::ClaimSuccess); },
        [](int, const std::string&) { EventRouter::Global().RouteEvent(AnnuityEvent::ClaimFail); },
        VorlaBackend::k_maxRetries);
}

void AnnuityManager::OnDebugSuccess(const Value&) {
    if (Brakkon2LoginManager* login = Game::LoginManager()) login->SyncServer();
}
