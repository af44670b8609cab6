#pragma once

#include <string>
#include <vector>

class Prefs;

// What was paid for with real money is there once, whichever copy of the player's money counts later.
//
// Each copy lists the orders whose goods it was given, in the same file as the balances that they went
// into, and apart from them the ones that it has only heard of. Where two copies meet, the one that is kept
// hears of all that the other knows. What it lacks it is owed, if its own account has paid for it. So
// neither how often copies meet matters nor in which order, and no list is ever cut.
namespace PaidPurchases {

// "gems.pocket|T1 gems.chest|T2|anna": the account that paid, unless it is the copy's own.
constexpr const char *k_given = "StoreTransactions", *k_heardOf = "OwedPurchases", *k_account = "userId";

struct Purchase {
    std::string transaction, product;
    std::string account = {};  // whose copy stood here when it was ordered, if that is known
};

// --- The player's own copy
std::string Account();  // whose it is, if that is known
bool Has(const std::string& transaction);
bool IsOurs(const Purchase& purchase);  // or another player's, who has signed out since
void Add(const Purchase& purchase);     // was just given
bool IsOnDisk(const std::string& transaction);
std::vector<Purchase> Owed();
std::string OfOthers();  // all that is known here of what other players have paid for
// Whoever has signed in here still has somebody else's copy before him: until his own cloud answers, what he
// bought would go in there, and be given to him once more in his own.
bool IsSomebodyElses();
// What the store has closed, perhaps after this copy was put aside as a backup. What was closed before this
// phone first asked stays so: who begins anew gets nothing again. A store may leave out any of it.
void HearOfStore(const std::vector<Purchase>& closed);

// --- Any
std::string AllOf(const std::string& given, const std::string& heardOf, const std::string& account);
template <class Copy>
std::string KnownTo(const Copy& copy) {
    return AllOf(copy.GetString(k_given), copy.GetString(k_heardOf), copy.GetString(k_account));
}
void Hear(Prefs& copy, const std::string& known, const std::string& account);  // whose copy it is from now on

}  // namespace PaidPurchases
