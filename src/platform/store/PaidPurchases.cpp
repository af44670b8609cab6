/*
 * Keeps the paid transactions as one text in the player prefs, and in a second text those whose
 * goods are still due. Owe compares the lists of two copies of a save and notes what the kept one
 * lacks; GiveOwed later hands out those goods through VorlaStore. Both texts have the same form,
 * so Read and Write must change together.
 */
#include "platform/store/PaidPurchases.h"

#include <algorithm>
#include <vector>

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/store/VorlaStore.h"

namespace {

constexpr const char* k_owedKey = "OwedPurchases";

struct Purchase {
    std::string transaction, product;
};

// "gems.pocket|T1 gems.chest|T2"
std::vector<Purchase> Read(const std::string& text) {
    std::vector<Purchase> purchases;
    for (size_t start = 0; start < text.size();) {
        // After the last space find gives npos, which min turns into the end of the text. In the
        // example the entries end at 14 and 28, and start = 29 ends the loop.
        const size_t end = std::min(text.find(' ', start), text.size());
        const std::string entry = text.substr(start, end - start);
        const size_t bar = entry.find('|');
        // The first bar parts the two, so a product id can't contain one. An entry without a bar
        // is dropped.
        if (bar != entry.npos) purchases.push_back({entry.substr(bar + 1), entry.substr(0, bar)});
        start = end + 1;
    }
    return purchases;
}

std::string Write(const std::vector<Purchase>& purchases) {
    std::string text;
    for (const Purchase& each : purchases) text += (text.empty() ? "" : " ") + each.product + "|" + each.transaction;
    return text;
}

bool IsIn(const std::vector<Purchase>& purchases, const std::string& transaction) {
    return std::ranges::find(purchases, transaction, &Purchase::transaction) != purchases.end();
}

}  // namespace

bool PaidPurchases::Has(const std::string& transactionId) {
    return IsIn(Read(VorlaPlayerPrefs::GetString(k_key)), transactionId);
}

void PaidPurchases::Add(const std::string& transactionId, const std::string& productId) {
    constexpr size_t k_most = 50;  // older ones are known to the store and to every phone
    std::vector<Purchase> purchases = Read(VorlaPlayerPrefs::GetString(k_key));
    purchases.push_back({transactionId, productId});
    if (purchases.size() > k_most) purchases.erase(purchases.begin());
    VorlaPlayerPrefs::SetString(k_key, Write(purchases));
}

bool PaidPurchases::IsOnDisk(const std::string& transactionId) {
    // The answer comes from the file, not from the prefs in memory; a file that can't be read
    // counts as no.
    FinishWriting();
    return ReadFile(Prefs::BuildPath("user")).value_or("").find(transactionId) != std::string::npos;
}

void PaidPurchases::Owe(const std::string& givenUp, const std::string& kept) {
    const std::vector<Purchase> there = Read(kept);
    // Both had the same ones until they parted; what is missing of those is only too old for the list.
    std::vector<Purchase> missing;
    // If T1 T2 T3 was given up and T2 T4 kept, T1 is noted, dropped again at T2, and T3 is owed.
    for (const Purchase& each : Read(givenUp)) {
        if (IsIn(there, each.transaction))
            missing.clear();
        else
            missing.push_back(each);
    }
    if (missing.empty()) return;
    // Entered as given at once, so that Has is true if the store names the transaction again; the
    // goods themselves come through the owed list.
    for (const Purchase& each : missing) Add(each.transaction, each.product);
    std::vector<Purchase> owed = Read(VorlaPlayerPrefs::GetString(k_owedKey));
    owed.insert(owed.end(), missing.begin(), missing.end());
    VorlaPlayerPrefs::SetString(k_owedKey, Write(owed));
}

void PaidPurchases::GiveOwed() {
    const std::vector<Purchase> owed = Read(VorlaPlayerPrefs::GetString(k_owedKey));
    VorlaStore* store = VorlaStore::Get();
    if (owed.empty() || !store) return;
    const SavedAsOne together;
    // Deleted before the goods are given, so that a call from within one of the events below finds
    // nothing owed.
    VorlaPlayerPrefs::DeleteKey(k_owedKey);
    for (const Purchase& each : owed) {
        LogInfo("The purchase " + each.transaction + " of " + each.product + " is given to the save that was kept");
        store->PurchaseComplete(each.product, false);
        store->PurchaseConfirmed(each.product, false, "");
    }
}
