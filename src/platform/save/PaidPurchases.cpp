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

// With an account: the one to which its player has changed on this phone, keeping his copy. What he has paid for
// and ordered follows him until somebody signs in with the first one again.
constexpr const char* k_movedTo = "MovedTo_";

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

// Whoever is signed in pays. Whose copy it is, is another matter: he may have signed in just now.
std::string PayingAccount() {
    const CloudStore& cloud = World::Current().Service<Phone>().Get<CloudStore>();
    return cloud.IsAvailable() ? cloud.ActiveUser()->id : "";
}

// The player's own copy.
struct OwnLists {
    // None before the copy has met a cloud. Another player may sign in until then, so each order names its payer.
    std::string settledAccount = VorlaPlayerPrefs::GetString(PaidPurchases::k_account, "", false);
    std::string account = settledAccount.empty() ? PayingAccount() : settledAccount;
    Orders given = Read(VorlaPlayerPrefs::GetString(PaidPurchases::k_given), account);
    Orders heardOf = Read(VorlaPlayerPrefs::GetString(PaidPurchases::k_heardOf), account);

    // Has the owner of this copy paid, perhaps with an account that he had before? A child who went on with a
    // parent's copy looks the same, and may be given what she buys later, too: rather twice than never.
    bool HasPaid(const std::string& payer) const {
        if (payer == account) return true;
        const std::string next = EnginePrefs::Get().GetString(k_movedTo + payer);
        return !next.empty() && HasPaid(next);
    }

    // Another player may have signed in since it was ordered, and taken his own copy.
    bool IsOurs(const PaidPurchases::Purchase& purchase) const {
        return purchase.account.empty() || account.empty() || HasPaid(purchase.account);
    }

    void Keep() const {
        Set(PaidPurchases::k_given, Write(given, settledAccount));
        Set(PaidPurchases::k_heardOf, Write(heardOf, settledAccount));
    }

private:
    static void Set(const char* key, const std::string& text) {
        if (VorlaPlayerPrefs::GetString(key) != text) VorlaPlayerPrefs::SetString(key, text);
    }
};

}  // namespace

std::string PaidPurchases::Account() { return OwnLists().account; }

bool PaidPurchases::Has(const std::string& transaction) { return OwnLists().given.contains(transaction); }

bool PaidPurchases::IsOurs(const Purchase& purchase) { return OwnLists().IsOurs(purchase); }

void PaidPurchases::Add(const Purchase& purchase) {
    OwnLists own;
    own.heardOf.erase(purchase.transaction);
    own.given[purchase.transaction] = {purchase.product, purchase.account.empty() ? own.account : purchase.account};
    own.Keep();
}

bool PaidPurchases::IsOnDisk(const std::string& transaction) {
    FinishWriting();
    return Read(Prefs("user", false).GetString(k_given), "").contains(transaction);
}

std::vector<PaidPurchases::Purchase> PaidPurchases::Owed() {
    const OwnLists own;
    std::vector<Purchase> owed;
    for (const auto& [transaction, order] : own.heardOf) {
        if (own.HasPaid(order.account)) owed.push_back({transaction, order.product, order.account});
    }
    return owed;
}

std::string PaidPurchases::OfOthers() {
    OwnLists own;
    own.heardOf.merge(own.given);
    std::erase_if(own.heardOf, [&](const auto& order) { return order.second.account == own.account; });
    return Write(own.heardOf, "");
}

bool PaidPurchases::IsSomebodyElses() {
    const std::string paying = PayingAccount();
    return !paying.empty() && OwnLists().account != paying;
}

void PaidPurchases::HearOfStore(const std::vector<Purchase>& closed) {
    constexpr const char* k_settled = "SettledPurchases";
    EnginePrefs& phone = EnginePrefs::Get();
    OwnLists own;
    const Orders settled = Read(phone.GetString(k_settled), own.account);
    Orders news;
    for (const Purchase& each : closed) {
        const std::string& transaction = each.transaction;
        const bool isKnown =
            own.given.contains(transaction) || own.heardOf.contains(transaction) || settled.contains(transaction);
        if (!isKnown) news[transaction] = {each.product, own.IsOurs(each) ? own.account : each.account};
    }
    if (!phone.HasKey(k_settled)) return phone.SetString(k_settled, Write(news, own.account));
    own.heardOf.merge(news);
    own.Keep();
}

std::string PaidPurchases::AllOf(const std::string& given, const std::string& heardOf, const std::string& account) {
    Orders all = Read(given, account);
    all.merge(Read(heardOf, account));
    return Write(all, "");
}

void PaidPurchases::Hear(Prefs& copy, const std::string& known, const std::string& account) {
    const std::string before = copy.GetString(k_account);
    const Orders given = Read(copy.GetString(k_given), before);
    Orders heardOf = Read(copy.GetString(k_heardOf), before);
    for (const auto& order : Read(known, account)) {
        if (!given.contains(order.first)) heardOf.insert(order);
    }
    for (const auto& [key, text] :
         {std::pair(k_given, Write(given, account)), {k_heardOf, Write(heardOf, account)}, {k_account, account}}) {
        if (copy.GetString(key) != text) copy.SetString(key, text);
    }
    EnginePrefs& phone = EnginePrefs::Get();
    if (!before.empty() && before != account) phone.SetString(k_movedTo + before, account);
    phone.DeleteKey(k_movedTo + account);
}
