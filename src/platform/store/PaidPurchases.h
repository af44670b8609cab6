#pragma once

#include <string>

// What was paid for with real money: the transactions whose goods were given, the latest last. They
// stand beside the balances, so that one can't be had without the other, whichever copy of them is the
// one that counts later. What the other copy had paid for is then owed, and given once more.
namespace PaidPurchases {

constexpr const char* k_key = "StoreTransactions";

bool Has(const std::string& transactionId);
void Add(const std::string& transactionId, const std::string& productId);
bool IsOnDisk(const std::string& transactionId);

void Owe(const std::string& givenUp, const std::string& kept);  // what stands under k_key in the two copies
void GiveOwed();                                                // once the products are known

}  // namespace PaidPurchases
