#include <gmock/gmock.h>

#include <random>

#include "engine/base/Json.h"
#include "game/progression/store/StoreRun.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"

namespace {

using testing::ElementsAre;

struct Purchases : testing::Test {
    TestPhone phone;
};

TEST_F(Purchases, OneAtATimeAndEachEndLeavesTheStoreUsable) {
    StoreRun run;
    IAPManager& manager = *Game::IAPManager();
    std::vector<std::string> heard;
    manager.PurchaseSucceeded.Add([&](const std::string& id) { heard.push_back("bought " + id); });
    manager.PurchaseFailed.Add([&](const std::string& id) { heard.push_back("failed " + id); });
    manager.PurchaseCancelled.Add([&](const std::string& id) { heard.push_back("cancelled " + id); });
    EXPECT_FALSE(manager.IsPayingCustomer());
    const int gems = run.Gems();

    EXPECT_FALSE(manager.StartPurchase("gems.ocean")) << "which nobody sells";
    EXPECT_TRUE(run.Buy("gems.pocket", "cancel"));
    EXPECT_TRUE(run.Buy("gems.pocket", "fail PaymentDeclined"));
    EXPECT_TRUE(run.Buy("gems.pocket", "fail AskParent"));
    EXPECT_TRUE(run.Buy("gems.pocket", "silent", 32));
    EXPECT_FALSE(manager.IsPayingCustomer());
    EXPECT_EQ(run.Gems(), gems);

    EXPECT_TRUE(run.Buy("gems.pocket", "after 5 succeed"));
    EXPECT_FALSE(manager.StartPurchase("gems.bag")) << "while another purchase runs";
    run.Wait(5);
    EXPECT_THAT(heard, ElementsAre("cancelled gems.pocket", "failed gems.pocket", "failed gems.pocket",
                                   "bought gems.pocket"));
    EXPECT_EQ(run.Gems(), gems + 2000);
    EXPECT_EQ(manager.NumProductsPurchased(), 1);
    EXPECT_TRUE(manager.IsPayingCustomer());
    run.Wait(60);  // the parent has said yes
    EXPECT_EQ(run.Gems(), gems + 4000);
}

TEST_F(Purchases, NothingCheapIsOnSaleButAFreedomFromAdverts) {
    StoreRun run;
    IAPManager& manager = *Game::IAPManager();
    const auto add = [&](const char* id, const char* item, const char* price) {
        auto product = std::make_shared<VorlaStore::Product>();
        product->m_sProductIdentifier = id;
        product->m_sGameItem = item;
        product->m_sReferencePrice = price;
        manager.m_products.push_back(product);
    };
    manager.m_products.clear();
    add("dust", "Premium", "0.49");
    add("gems", "Premium", "0.99");
    add("gift", "Premium", "free");
    add("quiet", "NoAds", "0.49");
    const auto ids = [&](const char* item) {
        std::vector<std::string> found;
        for (const auto* product : manager.GetProductsForItem(item)) found.push_back(product->m_sProductIdentifier);
        return found;
    };
    EXPECT_THAT(ids("Premium"), ElementsAre("gems", "gift"));
    EXPECT_THAT(ids("NoAds"), ElementsAre("quiet"));
}

// What was paid for, by the phone's own books, against what the player has.
struct Books {
    int numOrders = 0, gems = 0, nuts = 0;
    bool hasTank = false, hasOpenOrders = false;
};
Books ReadBooks() {
    constexpr int k_complete = 3;  // the last of the phone's states of an order
    Books books;
    const Value orders = ParseJson(ReadFile(TheHost().phoneFolder + "/Store.json").value_or("{}"))["orders"];
    for (size_t i = 0; i < orders.Size(); ++i) {
        const std::string product = orders[i]["product"].AsText();
        ++books.numOrders;
        if (orders[i]["state"].AsInt() != k_complete) books.hasOpenOrders = true;
        if (product == "gems.pocket") books.gems += 2000;
        if (product == "offer.looks") books.nuts += 900;
        if (product == "offer.tank.late") books.hasTank = true;
    }
    return books;
}

constexpr const char *k_folder = "PURCHASES_FOLDER", *k_pipe = "PURCHASES_PIPE";

// What the next test starts as a program of its own, and kills.
TEST_F(Purchases, DISABLED_BuyWithoutEnd) {
    ASSERT_TRUE(std::getenv(k_folder)) << "only for the test below";
    TheHost().dataFolder = std::getenv(k_folder);
    TheHost().phoneFolder = TheHost().dataFolder + "/phone";
    StoreRun run;
    if (write(std::atoi(std::getenv(k_pipe)), "!", 1) != 1) return;
    if (!Game::TruckLibrary()->GetTruck("Tank")->IsUnlocked()) run.Buy("offer.tank.late", "after 0 succeed", 0.5);
    for (int i = 0; i < 1000; ++i) run.Buy(i % 2 ? "gems.pocket" : "offer.looks", "after 0 succeed", 0.3);
}

// PURCHASE_KILLS=200 tries harder.
TEST_F(Purchases, KillingTheGameAtAnyMomentLosesNothingAndGivesNothingTwice) {
    const char* wanted = std::getenv("PURCHASE_KILLS");
    const int kills = wanted ? std::atoi(wanted) : 8;
    std::minstd_rand dice(static_cast<unsigned>(std::time(nullptr)));
    int gemsAtStart, nutsAtStart;
    {
        StoreRun run;
        gemsAtStart = run.Gems();
        nutsAtStart = run.Balance(Currency::k_workshop);
    }
    int numCutShort = 0;
    for (int i = 0; i < kills; ++i) {
        int whenOpen[2];
        ASSERT_EQ(pipe(whenOpen), 0);
        FinishWriting();
        const pid_t game = fork();
        if (game == 0) {
            for (const char* shard : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX", "GTEST_SHARD_STATUS_FILE"})
                unsetenv(shard);  // or it may find the test to be another program's
            setenv(k_folder, TheHost().dataFolder.c_str(), 1);
            setenv(k_pipe, std::to_string(whenOpen[1]).c_str(), 1);
            execl("/proc/self/exe", "test_game", "--gtest_filter=Purchases.DISABLED_BuyWithoutEnd",
                  "--gtest_also_run_disabled_tests", "--gtest_brief=1", nullptr);
            _exit(1);
        }
        close(whenOpen[1]);
        char sign;
        const bool hasOpened = i % 4 == 3 || read(whenOpen[0], &sign, 1) == 1;  // each fourth dies while it starts
        usleep(static_cast<useconds_t>(dice() % 400'000));
        kill(game, SIGKILL);
        waitpid(game, nullptr, 0);
        close(whenOpen[0]);
        std::filesystem::remove_all(testing::TempDir() + "phone" + std::to_string(game));  // its own TestPhone's
        ASSERT_TRUE(hasOpened) << "the game didn't start after kill " << i - 1;
        numCutShort += ReadBooks().hasOpenOrders;

        StoreRun run;  // which brings what is still open
        const Books books = ReadBooks();
        ASSERT_FALSE(books.hasOpenOrders) << "after kill " << i;
        ASSERT_EQ(run.Gems(), gemsAtStart + books.gems) << "after kill " << i;
        ASSERT_EQ(run.Balance(Currency::k_workshop), nutsAtStart + books.nuts) << "after kill " << i;
        ASSERT_EQ(Game::TruckLibrary()->GetTruck("Tank")->IsUnlocked(), books.hasTank) << "after kill " << i;
        ASSERT_EQ(Game::IAPManager()->NumProductsPurchased(), books.numOrders) << "after kill " << i;
    }
    const Books books = ReadBooks();
    RecordProperty("orders", books.numOrders);
    RecordProperty("cutShort", numCutShort);
    std::printf("%d kills, %d orders, %d of the kills between payment and goods\n", kills, books.numOrders, numCutShort);
}

}  // namespace
