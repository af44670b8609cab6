/*
 * Draws the developer panel for purchases: a row that changes the count of purchases made, then a
 * row for each product in the store's list. Tapping a product's id starts its purchase at the
 * store directly, without going through IAPManager::StartPurchase.
 */
#include "engine/base/TextForms.h"
#include "game/progression/purchases/IAPManager.h"
#include "platform/debug/DebugPanel.h"

static void RenderPurchasesDebug(IAPManager& manager);
DEBUG_SECTION(IAPManager, "IAP", 90, RenderPurchasesDebug)

static void RenderPurchasesDebug(IAPManager& manager) {
    auto& gui = manager.GetWorld().Service<DebugGui>();
    const int count = manager.NumProductsPurchased();
    gui.BeginRow();
    gui.Label("Number Purchases Made: ");
    // At zero the button is still drawn but has no effect, so this row can't bring the count below
    // zero.
    if (gui.Button("-") && count > 0) manager.SetNumProductsPurchased(count - 1);
    gui.Label(std::to_string(count));
    if (gui.Button("+")) manager.SetNumProductsPurchased(count + 1);
    gui.EndRow();

    constexpr float k_ids = 260;
    gui.Label("All IAPs:");
    const VorlaStore::Catalogue products = VorlaStore::GetProductList();  // a purchase may change it
    for (const auto& [id, product] : products) {
        gui.BeginRow();
        if (gui.Button(id, {.width = k_ids})) VorlaStore::StartPurchaseStoreProduct(id);
        // A reference price of "1.99" shows as "$1.99", but only while the store has given no
        // formatted price.
        const std::string price =
            product->m_sFormattedPrice.empty() ? "$" + product->m_sReferencePrice : product->m_sFormattedPrice;
        gui.Label(FormatText("=> {0:N0} x {1} for {2} {3}", {product->m_nQuantity, product->m_sGameItem, price,
                                                             product->m_bIsConsumable       ? "[consumable]"
                                                             : product->m_bHasBeenPurchased ? "[OWNED]"
                                                                                            : "[not owned]"}));
        gui.EndRow();
    }
}
