// What is paid and what is got lie in two files. Here the program is killed
// between any two instructions, and the player looks at what he has left.

#include <gtest/gtest.h>

#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Save.h"
#include "platform/TestPhone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

namespace {

constexpr int k_price = 10, k_funds = 2'000'000'000;

// One run of the game, as far as money goes.
class Shop {
public:
    Shop() {
        VorlaPlayerPrefs::Get();
        VorlaSaveManager::Create<SaveManager>();
        VorlaSaveManager::LoadSave("save");
        m_currency = &Object::Create("Game").Add<Currency>();
        m_currency->AddCurrency("MicroCoins");
        EventRouter::Global().RoutePersistentEvent(BootCodes::BOOT_PlatformInitialized);
        m_world.Frame(0.02);  // those who came later hear it
        m_world.Frame(0.02);
    }
    int Upgrades() const { return Truck().m_upgradeLevels[0]; }
    int LooksOwned() const { return VorlaPlayerPrefs::GetInt("Looks"); }
    int Money() const { return m_currency->GetBalance("MicroCoins"); }

    void Buy() {
        m_currency->Buy({"MicroCoins", k_price}, Currency::PurchaseType::Upgrade, "Speed", [this] {
            ++Truck().m_upgradeLevels[0];
            VorlaSaveManager::SaveLocal();  // many things save by themselves when they are given
            VorlaPlayerPrefs::SetInt("Looks", LooksOwned() + 1);
            VorlaPlayerPrefs::CloudSync();
        });
    }

    World m_world;
    Currency* m_currency;

private:
    static TruckSaveData& Truck() { return *SaveManager::Current()->GetDataForTruck(VehicleType::Micro); }
};

void KillInPurchases(int times) {
    const TestPhone phone;
    {
        Shop shop;
        VorlaCurrency::Get()->SetBalance("MicroCoins", k_funds);
        VorlaSaveManager::SaveLocal();
    }
    int before = 0;
    for (int i = 0; i < times; ++i) {
        KillDuring(i * 53 % 4000, [] {
            static Shop shop;
            shop.Buy();
            shop.m_world.Frame(0.02);
        });
        const Shop shop;
        ASSERT_GT(shop.Upgrades(), before) << "bought things are gone after " << i;
        ASSERT_EQ(shop.Money(), k_funds - k_price * shop.Upgrades()) << "after " << i;
        ASSERT_EQ(shop.LooksOwned(), shop.Upgrades()) << "after " << i;
        before = shop.Upgrades();
    }
}

TEST(Purchase, IsPaidAndGotOrNeitherWheneverTheProgramEnds) { KillInPurchases(25); }
TEST(Purchase, DISABLED_IsPaidAndGotOrNeitherTwoHundredTimes) { KillInPurchases(200); }

TEST(Purchase, DoesNothingWithoutTheMoney) {
    const TestPhone phone;
    Shop shop;
    shop.Buy();
    EXPECT_EQ(shop.Money(), 0);
    EXPECT_EQ(shop.Upgrades(), 0);
}

TEST(Purchase, MoneyOutlivesDamagedPreferences) {
    const TestPhone phone;
    {
        Shop shop;
        shop.m_currency->SetBalance("MicroCoins", 250);
        VorlaSaveManager::SaveLocal();
    }
    std::string text = phone.Read("user.dat");
    text[text.size() / 2] ^= 1;
    phone.Write("user.dat", text);
    EXPECT_EQ(Shop().Money(), 250);
    // But what was thrown away on purpose stays away.
    {
        Shop shop;
        SavedAsOne together;
        VorlaSaveManager::ResetLocal("save", false);
        VorlaPlayerPrefs::DeleteAll();
    }
    EXPECT_EQ(Shop().Money(), 0);
}

}  // namespace
