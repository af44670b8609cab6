/*
 * Checks that real-money purchases give the player exactly what was paid for, whatever interrupts
 * them. Most tests script the simulated store's next answers, let a run of the game go on for some
 * seconds and then compare gems, trucks, messages and events. The last pair goes further: one test
 * buys at random in a process of its own, the other kills that process at a random moment, starts
 * the game again on the same files and compares the player's goods with the phone's own record of
 * orders.
 */
#include <gmock/gmock.h>

#include <random>

#include "engine/base/Json.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/store/StoreRun.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/campaigns/VorlaCampaigns.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/PaidPurchases.h"
#include "platform/save/VorlaSaveManager.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using testing::StartsWith;

// Holds just the phone. Runs of the game are made in the tests, so one can end and the next begin
// with the same files.
struct Purchases : testing::Test {
    TestPhone phone;
};

TEST_F(Purchases, OneAtATimeAndEachEndLeavesTheStoreUsable) {
    StoreRun run;
    IAPManager& manager = *Game::IAPManager();
    // Collects how each purchase ended, in order. Orders that wait for a parent add nothing until
    // they are approved.
    std::vector<std::string> heard;
    manager.PurchaseSucceeded.Add([&](const std::string& id) { heard.push_back("bought " + id); });
    manager.PurchaseFailed.Add([&](const std::string& id) { heard.push_back("failed " + id); });
    manager.PurchaseCancelled.Add([&](const std::string& id) { heard.push_back("cancelled " + id); });
    EXPECT_FALSE(manager.IsPayingCustomer());
    const int gems = run.Gems();

    EXPECT_FALSE(manager.StartPurchase("gems.ocean")) << "which nobody sells";
    EXPECT_TRUE(run.Buy("gems.pocket", "cancel"));
    EXPECT_TRUE(run.Buy("gems.pocket", "fail PaymentDeclined"));
    EXPECT_FALSE(run.HasAlert()) << "the phone says that itself";
    // The store never answers. Within the 32 seconds the game gives up by itself, reports a
    // failure and shows an alert, so the next purchase can start.
    EXPECT_TRUE(run.Buy("gems.pocket", "silent", 32));
    EXPECT_TRUE(run.HasAlert());
    EXPECT_TRUE(run.Buy("gems.pocket", "fail AskParent"));
    EXPECT_FALSE(manager.IsPayingCustomer());
    EXPECT_EQ(run.Gems(), gems);
    EXPECT_FALSE(manager.StartPurchase("gems.pocket")) << "while a parent thinks about it";

    // The call returns while the order is still open, which leaves time to try a second purchase
    // before the answer comes after five seconds.
    EXPECT_TRUE(run.Buy("gems.bag", "after 5 succeed"));
    EXPECT_FALSE(manager.StartPurchase("gems.box")) << "while another purchase runs";
    run.Wait(5);
    // The two failures are the declined payment and the silent store. The order waiting for a
    // parent is neither bought nor failed.
    EXPECT_THAT(heard,
                ElementsAre("cancelled gems.pocket", "failed gems.pocket", "failed gems.pocket", "bought gems.bag"));
    EXPECT_EQ(run.Gems(), gems + 7000);
    EXPECT_EQ(manager.NumProductsPurchased(), 1);
    EXPECT_TRUE(manager.IsPayingCustomer());
    run.Wait(60);  // the parent has said yes
    // The 7000 of the bag and the 2000 of the approved pocket. With that order closed, the same
    // product can be bought again.
    EXPECT_EQ(run.Gems(), gems + 9000);
    EXPECT_TRUE(run.Buy("gems.pocket"));
}

TEST_F(Purchases, WhoHasPaidIsKnownOnHisNextPhone) {
    {
        StoreRun run;
        run.Buy("noads");
        run.Buy("offer.boat");
        run.Buy("offer.tank.early");
        run.Buy("gems.pocket");
    }
    // The game starts on a new phone whose store still knows the orders. That somebody has paid is
    // known at once, but the boat comes back only when the player asks for it.
    phone.Replace();
    const auto hasBoat = [] { return Game::TruckLibrary()->GetTruck("Boat")->IsUnlocked(); };
    {
        StoreRun run;
        EXPECT_TRUE(Game::IAPManager()->IsPayingCustomer());
        EXPECT_FALSE(hasBoat());
        const int gems = run.Gems();
        Game::IAPManager()->RestorePurchases();
        run.Wait(1);
        EXPECT_TRUE(hasBoat());
        // Gems are used up, so restoring must not hand them out again, unlike the boat.
        EXPECT_EQ(run.Gems(), gems) << "those were given";
        EXPECT_THAT(run.told, Contains("Your purchases are back."));
    }
    StoreRun run;
    EXPECT_TRUE(hasBoat());
    const int gems = run.Gems();
    // The cloud knows two orders. The boat is there because of the first, the tank because of another one.
    PaidPurchases::Hear(*VorlaPlayerPrefs::LocalPrefs(), "offer.boat|T1 offer.tank.late|T2", "");
    VorlaStore::GiveOwed();
    // Both orders bring their 2000 gems. The boat's order accounts for the boat that is there,
    // while the tank's order finds a tank from another purchase and pays its cost instead.
    EXPECT_EQ(run.Gems(), gems + 2000 + 2000 + Game::TruckLibrary()->GetTruck("Tank")->m_cost);
}

TEST_F(Purchases, RestoringAlwaysSaysHowItEnds) {
    StoreRun run;
    Game::IAPManager()->RestorePurchases();
    run.Wait(1);
    EXPECT_THAT(run.told, Contains(StartsWith("There is nothing to bring back.")));
    // Now the connection for the restore fails. The player must get an alert, and the store must
    // stay set up as it was.
    run.world.Service<Phone>().SetNext("Store.Connect", "fail PurchasingUnavailable");
    Game::IAPManager()->RestorePurchases();
    EXPECT_TRUE(run.Waits(1, [&] { return run.HasAlert(); }));
    EXPECT_TRUE(VorlaStore::IsStoreSetup()) << "it sells on";
}

TEST_F(Purchases, WhatWasBrokenOffIsLookedForAgain) {
    StoreRun run;
    int numRestores = 0;
    VorlaStore::Get()->RestoreFinished.Add([&] { ++numRestores; });
    run.Buy("gems.pocket", "fail PaymentDeclined");
    EXPECT_EQ(numRestores, 0);
    // The network fails one second into the purchase, so it is unclear whether the payment went
    // through. The game then looks for lost orders by itself, which a plainly declined payment
    // doesn't cause.
    run.world.Service<Phone>().SetNext("Store.Buy", "after 1 fail NetworkUnavailable");
    Game::IAPManager()->StartPurchase("gems.pocket");
    Game::IAPManager()->OnFocus(false);
    run.Wait(3);
    EXPECT_EQ(numRestores, 1);
    EXPECT_THAT(run.told, Not(Contains(StartsWith("There is nothing")))) << "nobody has asked";
}

TEST_F(Purchases, AfterAStartWithoutANetworkTheGameIsWholeOnceThereIsOne) {
    // The first connection fails and the second comes after 35 seconds, so the game has to start
    // without a network.
    phone.Write("phone/outcomes.json", R"({"Network.Connect": ["fail", "after 35 succeed"]})");
    World world;
    // Runs frames of a thirtieth of a second until the condition holds or the time is up, and
    // tells which it was. With a condition that is never true it simply lets time pass.
    const auto waits = [&](double seconds, const std::function<bool()>& isOver) {
        for (double time = 0; time < seconds && !isOver(); time += 1 / 30.0) world.Frame(1 / 30.0);
        return isOver();
    };
    LoadSceneFile("Boot");
    waits(10, [] { return false; });
    // The gift and the advert reward must be there without a network, while the store can't be.
    EXPECT_TRUE(Game::Player()->GiftManager()->CurrentGift());
    EXPECT_GT(Game::AdsManager()->m_w2eReward, 0);
    EXPECT_FALSE(VorlaStore::IsStoreSetup());
    // With the ten seconds above, these thirty reach to forty and so past the 35 of the second
    // connection.
    EXPECT_TRUE(waits(30, [] {
        return VorlaStore::IsStoreSetup() && StoreRun::Offers().HasAnyAvailableOffers() &&
               VorlaCampaigns::Get()->HasAnyInboxCampaigns() && AdsManager::IsRewardedAdReadyToPlay();
    }));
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
    // The real products are taken out first, so the lists below hold nothing but the four added
    // here.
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
    // At 0.49 the gems are left out and at 0.99 they stay. A price that is no number doesn't hide
    // a product, and freedom from adverts is listed even at 0.49.
    EXPECT_THAT(ids("Premium"), ElementsAre("gems", "gift"));
    EXPECT_THAT(ids("NoAds"), ElementsAre("quiet"));
}

// What was paid for, by the phone's own books, against what the player has.
struct Books {
    // A truck ordered twice stands in the list twice, so the test can notice a double sale.
    int numOrders = 0, gems = 0, nuts = 0;
    std::vector<std::string> trucks;
    bool hasOpenOrders = false;
};
const std::map<std::string, std::string> k_trucks = {{"offer.boat", "Boat"},
                                                     {"offer.amphibian", "Amphibian"},
                                                     {"offer.supercar", "Supercar"},
                                                     {"offer.tank.late", "Tank"}};
// The preference under this key marks a truck as won, which the unlocked truck alone wouldn't tell
// from a bought one.
std::string WonKey(const std::string& truck) { return "Won" + truck; }

Books ReadBooks() {
    constexpr int k_complete = 3;  // the last of the phone's states of an order
    Books books;
    // A missing file counts as a book without orders, as on a phone where nothing was bought yet.
    const Value orders = ParseJson(ReadFile(TheHost().phoneFolder + "/Store.json").value_or("{}"))["orders"];
    for (size_t i = 0; i < orders.Size(); ++i) {
        const std::string product = orders[i]["product"].AsText();
        ++books.numOrders;
        // The goods of an open order are added below as well. The sums match the player's goods
        // only once no order is open.
        if (orders[i]["state"].AsInt() != k_complete) books.hasOpenOrders = true;
        if (product == "gems.pocket") books.gems += 2000;
        if (product == "offer.looks") books.nuts += 900;
        if (!k_trucks.contains(product)) continue;
        books.trucks.push_back(k_trucks.at(product));
        books.gems += 2000;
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
    // One byte tells the waiting parent process that the game is up. The pipe's number comes
    // through the environment, as the descriptor stays open across exec.
    if (write(std::atoi(std::getenv(k_pipe)), "!", 1) != 1) return;
    // The process id as seed gives different children different sequences of actions.
    std::minstd_rand dice(static_cast<unsigned>(getpid()));
    for (int i = 0; i < 1000; ++i) {
        const auto& [offer, name] = *std::next(k_trucks.begin(), static_cast<int>(dice() % k_trucks.size()));
        class Truck& truck = *Game::TruckLibrary()->GetTruck(name);
        switch (dice() % 6) {
            case 0: run.Buy("gems.pocket", "after 0 succeed", 0.3); break;
            case 1: run.Buy("offer.looks", "after 0 succeed", 0.3); break;
            case 2:  // asked for twice
                // These orders wait for a parent, whose consent comes after 0.2 seconds, so the
                // goods arrive during later actions. The offer is asked for again while its first
                // order may still be open.
                for (const char* product : {offer.c_str(), "noads", "gems.pocket", offer.c_str()})
                    run.Buy(product, "after 0 fail AskParent", 0.1);
                break;
            case 3: run.Buy(offer, "after 0 succeed", 0.3); break;
            case 4:
                Game::IAPManager()->RestorePurchases();
                run.Wait(0.4);
                break;
            case 5: {  // won by driving, while it may be on order
                if (truck.IsUnlocked()) break;
                // Truck and mark must reach the disk together. A kill between them would leave an
                // unlocked truck that is neither won nor bought, and the parent's check would
                // fail.
                const SavedAsOne together;
                truck.Unlock();
                VorlaPlayerPrefs::SetBool(WonKey(name), true);
            }
        }
    }
}

// PURCHASE_KILLS=200 tries harder.
TEST_F(Purchases, KillingTheGameAtAnyMomentLosesNothingAndGivesNothingTwice) {
    const char* wanted = std::getenv("PURCHASE_KILLS");
    const int kills = wanted ? std::atoi(wanted) : 8;
    std::minstd_rand dice(static_cast<unsigned>(std::time(nullptr)));
    int gemsAtStart = 0, nutsAtStart = 0, numCutShort = 0, numOrders = 0;
    for (int i = 0; i < kills; ++i) {
        if (i % 4 == 0) {  // somebody new, to whom all can be sold
            // Counted before the phone's book is emptied below, or the orders of the previous
            // player would be lost from the total.
            numOrders += ReadBooks().numOrders;
            phone.Write("phone/Store.json", "{}");
            phone.Replace();
            phone.Write("phone/outcomes.json", R"({"Store.AskParent": "after 0.2 succeed"})");
            StoreRun run;
            // What a new player starts with. The later checks add the paid goods to these two
            // numbers.
            gemsAtStart = run.Gems();
            nutsAtStart = run.Balance(Currency::k_workshop);
        }
        int whenOpen[2];
        ASSERT_EQ(pipe(whenOpen), 0);
        // The child works in the same folder, so this process finishes its own writing before the
        // child starts.
        FinishWriting();
        const pid_t game = fork();
        if (game == 0) {
            for (const char* shard : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX", "GTEST_SHARD_STATUS_FILE"})
                unsetenv(shard);  // or it may find the test to be another program's
            setenv(k_folder, TheHost().dataFolder.c_str(), 1);
            setenv(k_pipe, std::to_string(whenOpen[1]).c_str(), 1);
            execl("/proc/self/exe", "test_game", "--gtest_filter=Purchases.DISABLED_BuyWithoutEnd",
                  "--gtest_also_run_disabled_tests", "--gtest_brief=1", nullptr);
            // Reached if exec fails. It ends the copy at once, without running the exit handlers
            // and destructors it shares with the parent.
            _exit(1);
        }
        // The parent must give up its own writing end. Otherwise the read below would wait forever
        // if the child died before sending its byte.
        close(whenOpen[1]);
        char sign;
        const bool hasOpened = i % 4 == 3 || read(whenOpen[0], &sign, 1) == 1;  // each fourth dies while it starts
        // Up to 0.4 seconds more, so the kill falls at a different point of the child's work each
        // time.
        usleep(static_cast<useconds_t>(dice() % 400'000));
        kill(game, SIGKILL);
        // Waits until the child is really gone, so nothing changes the files while they are read.
        waitpid(game, nullptr, 0);
        close(whenOpen[0]);
        // A killed process runs no destructors, so its temporary folder has to be removed from
        // here.
        std::filesystem::remove_all(testing::TempDir() + "phone" + std::to_string(game));  // its own TestPhone's
        ASSERT_TRUE(hasOpened) << "the game didn't start after kill " << i - 1;
        // Must be read before the next run, which closes the open orders. Adds 1 if the kill left
        // a paid order without its goods.
        numCutShort += ReadBooks().hasOpenOrders;

        SCOPED_TRACE("after kill " + std::to_string(i));
        StoreRun run;  // which brings what is still open
        const Books books = ReadBooks();
        ASSERT_FALSE(books.hasOpenOrders);
        int gems = gemsAtStart + books.gems;
        for (const auto& [offer, name] : k_trucks) {
            const class Truck& truck = *Game::TruckLibrary()->GetTruck(name);
            const bool isWon = VorlaPlayerPrefs::GetBool(WonKey(name));
            const auto numBought = std::ranges::count(books.trucks, name);
            ASSERT_LE(numBought, 1) << name;
            // A truck is unlocked exactly when it was won or bought. If both hold, its cost is
            // expected in gems: a boat won and bought gives the offer's 2000 and the boat's cost.
            ASSERT_EQ(truck.IsUnlocked(), isWon || numBought > 0) << name;
            if (isWon && numBought > 0) gems += truck.m_cost;
        }
        ASSERT_EQ(run.Gems(), gems);
        ASSERT_EQ(run.Balance(Currency::k_workshop), nutsAtStart + books.nuts);
        // Holds for all products, also for the freedom from adverts, which adds neither gems nor
        // trucks to the sums above.
        ASSERT_EQ(Game::IAPManager()->NumProductsPurchased(), books.numOrders);
    }
    // The orders of the last player, which no later reset has counted.
    numOrders += ReadBooks().numOrders;
    RecordProperty("orders", numOrders);
    RecordProperty("cutShort", numCutShort);
    std::printf("%d kills, %d orders, %d of the kills between payment and goods\n", kills, numOrders, numCutShort);
}

}  // namespace
