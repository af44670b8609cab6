/*
 * Turns receipts that the store announces into purchase records for VorlaAnalytics. While the
 * component is enabled, Report hears of each receipt, looks up its product and joins the two into
 * one PurchaseData. Which records reach the providers is decided later, in
 * VorlaAnalytics::LogPurchaseAttempt.
 */
#include "platform/analytics/LogStorePurchaseAttempt.h"

#include "engine/base/TextForms.h"
#include "platform/analytics/VorlaAnalytics.h"

COMPONENT(LogStorePurchaseAttempt)

namespace {

void Report(const VorlaStore::Receipt& receipt) {
    const VorlaStore::Product* product = VorlaStore::GetProduct(receipt.m_sProductID);
    if (!product || receipt.m_sData.empty() || receipt.m_sProductID.empty()) return;
    PurchaseData purchase;
    purchase.ProductID = receipt.m_sProductID;
    purchase.GameItem = product->m_sGameItem;
    // Prices arrive as text; one that can't be read counts as 0, and the purchase is still
    // reported.
    purchase.LocalPrice = ParseDouble(product->m_sPrice).value_or(0);
    purchase.ReferencePrice = ParseDouble(product->m_sReferencePrice).value_or(0);
    purchase.ReferenceCurrencyCode = VorlaStore::Get()->ReferenceCurrencyCode;
    purchase.LocalCurrencyCode = product->m_sCurrencyCode;
    purchase.TransactionID = receipt.m_sTransactionID;
    purchase.Base64Receipt = receipt.m_sData;
    purchase.TransactionReceipt = receipt.m_rawData;
    purchase.Signature = receipt.m_sSignature;
    purchase.IsActualSale = receipt.m_bActualPurchase;
    purchase.Successful = receipt.m_bSuccessful;
    VorlaAnalytics::LogPurchaseAttempt(purchase);
}

}  // namespace

void LogStorePurchaseAttempt::OnEnable() {
    // OnDisable needs this number to take the listener off again.
    if (VorlaStore* store = VorlaStore::Get()) m_subscription = store->PurchaseReceiptReceived.Add(this, &Report);
}
void LogStorePurchaseAttempt::OnDisable() {
    if (VorlaStore::Exists()) VorlaStore::Get()->PurchaseReceiptReceived.Remove(m_subscription);
}
