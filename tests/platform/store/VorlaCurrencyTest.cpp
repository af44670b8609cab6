/*
 * Checks that a completed purchase raises a currency's balance by the quantity its product holds
 * and announces the change, and that an unknown product changes nothing.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/scene/World.h"
#include "platform/TestPhone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/store/VorlaCurrency.h"

namespace {

using testing::ElementsAre;

TEST(VorlaCurrency, PurchasesGrantWhatTheProductHolds) {
    TestPhone phone;
    World world;
    VorlaPlayerPrefs::Get();
    auto gems = std::make_shared<VorlaCurrency::Currency>();
    gems->m_sName = "Premium";
    gems->m_products.resize(1);
    gems->m_products[0].m_sProductIdentifier = "gems.pocket";
    gems->m_products[0].m_nQuantity = 500;
    VorlaCurrency::Get()->AddCurrency(gems);
    std::vector<std::string> changes;
    VorlaCurrency::Get()->CurrencyBalanceChanged.Add([&](const std::string& name, int balance, int change) {
        changes.push_back(name + " " + std::to_string(balance) + " " + std::to_string(change));
    });

    VorlaStore::Get()->PurchaseComplete("gems.pocket", true);
    VorlaStore::Get()->PurchaseComplete("gems.unheard.of", true);
    // The balance starts at 0, so 500 is both the new balance and the change. The single entry
    // also shows that the unknown id raised no event.
    EXPECT_THAT(changes, ElementsAre("Premium 500 500"));
}

}  // namespace
