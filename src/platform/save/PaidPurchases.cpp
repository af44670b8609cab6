#include "platform/save/PaidPurchases.h"

#include <algorithm>
#include <map>
#include <sstream>

#include "engine/base/Files.h"
#include "engine/scene/World.h"
#include "phone/CloudStore.h"
#include "phone/Phone.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

namespace {

struct Order {
    std::string product, account;
};
using Orders = std::map<std::string, Order>;  // by transaction

Orders Read(const std::string& text, const std::string& ownAccount) {
    Orders orders;
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        const size_t first = word.find('|'), second = std::min(word.find('|', first + 1), word.size());
        if (first == word.npos) continue;
        const std::string account = second < word.size() ? word.substr(second + 1) : ownAccount;
        orders[word.substr(first + 1, second - first - 1)] = {word.substr(0, first), account};
    }
    return orders;
}

std::string Write(const Orders& orders, const std::string& ownAccount) {
    std::string text;
    for (const auto& [transaction, order] : orders) {
        text += (text.empty() ? "" : " ") + order.product + "|" + transaction;
        if (!order.account.empty() && order.account != ownAccount) text += "|" + order.account;
    }
    return text;
}

// Older versions kept the last ones alone, in the order of time. What such a list lacks may just be too old for it.
bool IsCut(const std::string& text) {
    constexpr size_t k_mostOnce = 50;
    const Orders orders = Read(text, "");
    return orders.size() == k_mostOnce && Write(orders, "") != text;
}

// Whoever is signed in pays. Whose copy it is, is another matter: he may have signed in just now.
std::string PayingAccount() {
    const CloudStore& cloud = World::Current().Service<Phone>().Get<CloudStore>();
    return cloud.IsAvailable() ? cloud.ActiveUser()->id : "";
}
std::string OwnAccount() {
    const std::string own = VorlaPlayerPrefs::GetString(PaidPurchases::k_account);
    return own.empty() ? PayingAccount() : own;
}

void Set(const char* key, const std::string& text) {
    if (VorlaPlayerPrefs::GetString(key) != text) VorlaPlayerPrefs::SetString(key, text);
}

}  // namespace

bool PaidPurchases::Has(const std::string& transaction) {
    return Read(VorlaPlayerPrefs::GetString(k_given), "").contains(transaction);
}

void PaidPurchases::Add(const Purchase& purchase) {
    const std::string own = OwnAccount();
    Orders given = Read(VorlaPlayerPrefs::GetString(k_given), own);
    Orders heardOf = Read(VorlaPlayerPrefs::GetString(k_heardOf), own);
    const auto known = heardOf.extract(purchase.transaction);
    given[purchase.transaction] = known ? known.mapped() : Order{purchase.product, PayingAccount()};
    Set(k_given, Write(given, own));
    Set(k_heardOf, Write(heardOf, own));
}

bool PaidPurchases::IsOnDisk(const std::string& transaction) {
    FinishWriting();
    return ReadFile(Prefs::BuildPath("user")).value_or("").find(transaction) != std::string::npos;
}

std::vector<PaidPurchases::Purchase> PaidPurchases::Owed() {
    std::vector<Purchase> owed;
    const std::string own = OwnAccount();
    for (const auto& [transaction, order] : Read(VorlaPlayerPrefs::GetString(k_heardOf), own)) {
        if (order.account == own) owed.push_back({transaction, order.product});
    }
    return owed;
}

void PaidPurchases::HearOfStore(const std::vector<Purchase>& closed) {
    constexpr const char* k_settled = "SettledPurchases";
    EnginePrefs& phone = EnginePrefs::Get();
    const std::string own = OwnAccount();
    Orders given = Read(VorlaPlayerPrefs::GetString(k_given), own);
    Orders heardOf = Read(VorlaPlayerPrefs::GetString(k_heardOf), own);
    const Orders settled = Read(phone.GetString(k_settled), own);
    Orders news;
    for (const auto& [transaction, product] : closed) {
        const bool isKnown =
            given.contains(transaction) || heardOf.contains(transaction) || settled.contains(transaction);
        if (!isKnown) news[transaction] = {product, own};
    }
    if (phone.HasKey(k_settled)) {
        heardOf.merge(news);
    } else {
        phone.SetString(k_settled, Write(news, own));
        if (IsCut(VorlaPlayerPrefs::GetString(k_given))) given.merge(news);
    }
    Set(k_given, Write(given, own));
    Set(k_heardOf, Write(heardOf, own));
}

std::string PaidPurchases::AllOf(const std::string& given, const std::string& heardOf, const std::string& account) {
    Orders all = Read(given, account);
    all.merge(Read(heardOf, account));
    return Write(all, "");
}

void PaidPurchases::Hear(Prefs& copy, const std::string& known, const std::string& account) {
    const std::string before = copy.GetString(k_account);
    Orders given = Read(copy.GetString(k_given), before), heardOf = Read(copy.GetString(k_heardOf), before);
    const bool isCut = IsCut(copy.GetString(k_given));
    const size_t numGiven = given.size();
    for (const auto& [transaction, order] : Read(known, account)) {
        if (!given.contains(transaction)) (isCut ? given : heardOf).emplace(transaction, order);
    }
    const auto set = [&](const char* key, const std::string& text) {
        if (copy.GetString(key) != text) copy.SetString(key, text);
    };
    if (!isCut || given.size() > numGiven) set(k_given, Write(given, account));  // else it must still be known as cut
    set(k_heardOf, Write(heardOf, account));
    set(k_account, account);
}
