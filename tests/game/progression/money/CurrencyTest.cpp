/*
 * Drives the currency component and the stored balances beneath it through grants, spending,
 * restarts and gifts sent with notifications. The fixture registers three currencies and writes
 * down balance changes as text, so a test can compare the order of events as well as the final
 * balances.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "game/progression/money/Currency.h"
#include "platform/TestPhone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

namespace {

using testing::ElementsAre;

class Money : public testing::Test {
protected:
    Money() {
        VorlaPlayerPrefs::Get();
        m_currency = &Object::Create("Game").Add<Currency>();
        for (const char* name : {"Premium", "Workshop", "MicroCoins"}) m_currency->AddCurrency(name);
        // Subscribed after the currencies are added, so events from adding them are not recorded.
        // An entry holds name, new balance and signed change, as in "MicroCoins 25 -15".
        VorlaCurrency::Get()->CurrencyBalanceChanged.Add([this](const std::string& name, int balance, int change) {
            m_changes.push_back(name + " " + std::to_string(balance) + " " + std::to_string(change));
        });
    }
    int Earnings() const { return VorlaPlayerPrefs::GetInt("LifetimeEarnings"); }

    // Members are built in this order and destroyed in reverse, so the phone outlives the world.
    TestPhone m_phone;
    World m_world;
    Currency* m_currency;
    std::vector<std::string> m_changes;
};

TEST_F(Money, GrantsStopAtTheLimit) {
    m_currency->SetBalance("Premium", m_currency->m_maxCurrency - 10);
    // Ten below the limit, a grant of 50 is cut to 10. The call writes the granted part back into
    // the amount and keeps the 50 as its original.
    Currency::Amount gems("Premium", 50);
    EXPECT_TRUE(m_currency->AddToBalance(gems));
    EXPECT_EQ(m_currency->GetBalance("Premium"), m_currency->m_maxCurrency);
    EXPECT_EQ(gems.Quantity(), 10);
    EXPECT_EQ(gems.OriginalQuantity(), 50);

    VorlaCurrency::Get()->SetBalance("Premium", 20'000'000);  // the store's own grants know no limit
    // Above the limit a grant gives 0, but the balance isn't cut back either.
    gems = {"Premium", 1};
    m_currency->AddToBalance(gems);
    EXPECT_EQ(gems.Quantity(), 0);
    EXPECT_EQ(m_currency->GetBalance("Premium"), 20'000'000);
}

TEST_F(Money, OnlyCoinsOfTrucksCountAsEarnings) {
    m_currency->AddToBalance({"Premium", 7});
    m_currency->AddToBalance({"MicroCoins", 40});
    m_currency->RemoveFromBalance({"MicroCoins", 15}, Currency::PurchaseType::Upgrade, "Speed");
    EXPECT_EQ(Earnings(), 40);
    EXPECT_THAT(m_changes, ElementsAre("Premium 7 7", "MicroCoins 40 40", "MicroCoins 25 -15"));
}

TEST_F(Money, NobodySpendsWhatHeLacks) {
    m_currency->SetBalance("Premium", 10);
    // Setting the balance was itself a change. Without clearing, the refused purchase couldn't be
    // shown to raise none.
    m_changes.clear();
    EXPECT_FALSE(m_currency->RemoveFromBalance({"Premium", 11}, Currency::PurchaseType::Respawn, ""));
    EXPECT_TRUE(m_changes.empty());
    EXPECT_TRUE(m_currency->CanAfford({"Premium", 10}));
    EXPECT_FALSE(m_currency->CanAfford({"Premium", 11}));
    EXPECT_TRUE(m_currency->CanAfford({"Free", 1000}));
    EXPECT_FALSE(m_currency->CanAfford({"Prestige", 0}));  // not in this game
    EXPECT_TRUE(m_currency->RemoveFromBalance({"Premium", 10}, Currency::PurchaseType::Respawn, ""));
    EXPECT_EQ(m_currency->GetBalance("Premium"), 0);
}

TEST_F(Money, BalancesOutliveTheRunAndFollowTheCloud) {
    m_currency->SetBalance("Premium", 250);
    auto again = std::make_shared<VorlaCurrency::Currency>();
    again->m_sName = "Premium";
    EXPECT_FALSE(VorlaCurrency::Get()->AddCurrency(again));  // there already, but it has read its balance
    EXPECT_EQ(again->Balance(), 250);

    m_changes.clear();
    // The stored number changes behind the currency's back. The event makes it read again and
    // report the difference, 270 - 250 = 20.
    VorlaPlayerPrefs::SetInt("Premium", 270);
    VorlaPlayerPrefs::Get()->PrefsUpdatedEvent();
    EXPECT_THAT(m_changes, ElementsAre("Premium 270 20"));
}

TEST_F(Money, RemindersMayCarryAPresent) {
    EventRouter::Global().RoutePersistentEvent(BootCodes::BOOT_PlatformInitialized);
    VorlaNotifications::Get()->NotificationReceived({{"Premium", "25"}, {"Bananas", "3"}, {"Workshop", "many"}});
    VorlaNotifications::Get()->NotificationReceived({{"Premium", "-20"}});
    VorlaNotifications::Get()->NotificationReceived({{"Premium", "99999999999"}});
    VorlaNotifications::Get()->NotificationReceived({{"Premium", "7"}});
    // Unknown names, words and negative numbers leave no event. The huge gift is cut to 10000000 -
    // 25 = 9999975, and the last one still reports a change of 0.
    EXPECT_THAT(m_changes, ElementsAre("Premium 25 25", "Premium 10000000 9999975", "Premium 10000000 0"))
        << "it takes nothing, and no gift is beyond the limit";
}

TEST(Amount, PartsOfItRoundUp) {
    EXPECT_EQ((Currency::Amount("Premium", 3) * 1.5f).Quantity(), 5);
    EXPECT_EQ((Currency::Amount("Premium", 3) * 2).Quantity(), 6);
}

}  // namespace
