/*
 * Takes a simulated shop through buying, waiting for a parent, restoring, restarting and changing
 * accounts, and checks both the events heard and the gems that end up in the balance. A Shop is
 * one run of the game: its constructor creates the managers and loads the save, and the end of its
 * scope closes the game, while the fixture's TestPhone keeps files and orders for the next run.
 * Outcomes are queued on the phone before the purchase they are meant for. Short waits step
 * frames, and hours pass by advancing a TestClock.
 */
#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/device/Device.h"
#include "phone/CloudStore.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/DeletedAccount.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/PaidPurchases.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/store/EditorStoreStrategy.h"
#include "platform/store/VorlaCurrency.h"
#include "platform/store/VorlaGiftCodes.h"
#include "platform/store/VorlaStore.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// A save with no fields beyond those of the root. HasProgress and ConflictCheck give fixed
// answers, so the contents of a copy have no say in either.
struct Progress : VorlaSaveRoot {
    FIELDS_AFTER(VorlaSaveRoot)
    bool HasProgress() const { return true; }
    static bool ConflictCheck(Progress&, const Progress&) { return false; }
};
class ProgressManager : public VorlaSaveManagerOf<Progress> {};
COMPONENT(ProgressManager)

// A run of a small game that sells gems and a key.
struct Shop {
    World world;
    std::vector<std::string> heard;

    explicit Shop(const std::string& country = "AT") {
        TheHost().country = country;
        VorlaCore::Create();
        VorlaPlayerPrefs::Create();
        VorlaSaveManager::Create<ProgressManager>();
        // Each run loads the same name, which is how a later Shop finds what an earlier one
        // stored.
        VorlaSaveManager::LoadSave("save");
        VorlaStore& store = *VorlaStore::Create();
        const auto gems = std::make_shared<VorlaCurrency::Currency>();
        gems->m_sName = "Premium";
        VorlaCurrency::Get()->AddCurrency(gems);
        // The handlers below copy this lambda and with it the pointer to the Shop, so a Shop must
        // stay at its address while the store can raise events.
        const auto hear = [this](const std::string& what) { heard.push_back(what); };
        store.PurchaseStart.Add([=](const std::string& id) { hear("start " + id); });
        store.PurchaseComplete.Add(
            [=](const std::string& id, bool isSale) { hear((isSale ? "sold " : "restored ") + id); });
        // The product is read from the answer and not from the id, so a wrong or missing productId
        // shows up in the expectations. The id is used only when the answer is empty.
        store.PurchaseConfirmed.Add([=](const std::string& id, bool, const std::string& answer) {
            hear("confirmed " + ParseJson(answer)["productId"].AsText() + (answer.empty() ? id : ""));
        });
        store.PurchaseDeferred.Add([=](const std::string& id) { hear("deferred " + id); });
        store.PurchaseIsCancelled.Add([=] { hear("cancelled"); });
        store.PurchaseHasFailed.Add([=] { hear("failed"); });
        store.PurchaseRefused.Add(
            [=](const std::string& id, bool, const std::string& answer, int) { hear("refused " + id + " " + answer); });
        store.RestoreStarted.Add([=] { hear("restoring"); });
        store.RestoreFinished.Add([=] { hear("brought back"); });
        store.RestoreFailed.Add([=] { hear("not brought back"); });
        store.StoreSetup.Add([=] { hear("set up"); });
        store.StoreSetupFailed.Add([=] { hear("not set up"); });
        AddProduct("gems.pocket", 2000, "Premium", true);
        AddProduct("noads", 1, "NoAds", false);
    }
    void AddProduct(const std::string& id, int quantity, const std::string& item, bool isConsumable) const {
        VorlaStore::Product product;
        product.m_sProductIdentifier = id;
        product.m_nQuantity = quantity;
        product.m_sGameItem = item;
        product.m_bIsConsumable = isConsumable;
        VorlaStore::AddProduct(product);
    }
    // Returns what was heard and empties the list, so the next expectation sees only newer events.
    // Callers that ignore the result drop those events on purpose.
    std::vector<std::string> Wait(double seconds) {
        for (int i = 0; i < seconds * 20; ++i) world.Frame(0.05);
        return std::exchange(heard, {});
    }
    // The wait swallows "set up", so tests that check the events of setting up call
    // RequestProductList themselves. A failed ASSERT leaves only this helper, and the test goes
    // on.
    void Open() {
        VorlaStore::RequestProductList(false);
        Wait(1);
        ASSERT_TRUE(VorlaStore::IsStoreSetup());
    }
    // StartPurchase must return true here even for purchases that are refused later, such as a
    // second "noads"; those refusals are seen only in the events.
    std::vector<std::string> Buy(const std::string& id, const std::string& outcome, double seconds = 2) {
        world.Service<Phone>().SetNext("Store.Buy", outcome);
        EXPECT_TRUE(VorlaStore::StartPurchaseStoreProduct(id));
        return Wait(seconds);
    }
    int Gems() const { return VorlaCurrency::Get()->GetBalance("Premium"); }
};

struct Store : testing::Test {
    TestPhone phone;
};

TEST_F(Store, SaysWhatThingsCostWhereThePlayerLives) {
    struct Case {
        const char *country, *price, *symbol, *currency, *payer;
    };
    // The symbol keeps its space and its side of the number: "€ " in front for AT, " €" behind for
    // DE. The payer's country goes with the currency and not the host: PA is charged in USD and so
    // counts as US.
    for (const Case& c : {Case{"AT", "€ 0,99", "€ ", "EUR", "AT"},
                          {"DE", "0,99 €", " €", "EUR", "DE"},
                          {"PA", "US$ 0.99", "US$ ", "USD", "US"},
                          {"BR", "R$ 5,90", "R$ ", "BRL", "BR"},
                          {"JP", "$0.99", "$", "USD", "US"}}) {
        Shop shop(c.country);
        shop.Open();
        const VorlaStore::Product& gems = *VorlaStore::GetProduct("gems.pocket");
        EXPECT_EQ(gems.m_sFormattedPrice, c.price);
        EXPECT_EQ(gems.m_sCurrencySymbol, c.symbol);
        EXPECT_EQ(VorlaStore::CurrencyCode(), c.currency);
        EXPECT_EQ(VorlaStore::Get()->CountryCode(), c.payer) << c.country;
        EXPECT_TRUE(VorlaStore::IsProductAvailableInStore("gems.pocket"));
        EXPECT_NE(gems.m_sTitle, "STORE_ITEM_POCKET_TITLE") << "in words, not as a key";
    }
}

TEST_F(Store, EachPurchaseEndsInOneWay) {
    Shop shop;
    EXPECT_FALSE(VorlaStore::StartPurchaseStoreProduct("gems.pocket")) << "before it is set up";
    shop.Open();
    EXPECT_THAT(shop.Buy("gems.pocket", "succeed"),
                ElementsAre("start gems.pocket", "sold gems.pocket", "confirmed gems.pocket"));
    EXPECT_EQ(shop.Gems(), 2000);
    EXPECT_THAT(shop.Buy("gems.pocket", "cancel"), ElementsAre("start gems.pocket", "cancelled"));
    EXPECT_THAT(shop.Buy("gems.pocket", "fail PaymentDeclined"),
                ElementsAre("start gems.pocket", "failed", "refused gems.pocket PaymentDeclined"));
    // A product the shop doesn't list is turned down by the return value alone, with no event at
    // all, unlike an owned one, which starts and is then refused.
    EXPECT_FALSE(VorlaStore::StartPurchaseStoreProduct("gems.ocean"));
    EXPECT_THAT(shop.Wait(1), IsEmpty());

    shop.Buy("noads", "succeed");
    EXPECT_TRUE(VorlaStore::GetProduct("noads")->m_bHasBeenPurchased);
    EXPECT_THAT(shop.Buy("noads", "succeed"), ElementsAre("start noads", "failed", "refused noads AlreadyOwned"));
    EXPECT_EQ(shop.Gems(), 2000);
}

TEST_F(Store, SilenceEndsAndALatePaymentStillCounts) {
    Shop shop;
    shop.Open();
    // The payment takes 40 seconds. After 29 the store still waits, by 33 it has given up and
    // reported a failure, and by 43 the late success is granted all the same. The waits thus place
    // the time limit between 29 and 33 seconds.
    EXPECT_THAT(shop.Buy("gems.pocket", "after 40 succeed", 29), ElementsAre("start gems.pocket"));
    EXPECT_THAT(shop.Wait(4), ElementsAre("failed", "refused gems.pocket Unknown"));
    EXPECT_THAT(shop.Wait(10), ElementsAre("sold gems.pocket", "confirmed gems.pocket"));
    EXPECT_EQ(shop.Gems(), 2000);
}

TEST_F(Store, WhoIsStillReadingTheBuySheetIsNotHurried) {
    Shop shop;
    shop.Open();
    // Sixty seconds is well past the limit that ends a silent purchase, so an open buy sheet must
    // not be timed.
    EXPECT_THAT(shop.Buy("gems.pocket", "ask", 60), ElementsAre("start gems.pocket"));
    // Whoever waits meanwhile can't open a second one.
    EXPECT_THAT(shop.Buy("gems.pocket", "succeed"),
                ElementsAre("start gems.pocket", "failed", "refused gems.pocket AlreadyBuying"));
}

TEST_F(Store, AParentMayAnswerWhileTheGameIsClosed) {
    TestClock clock;
    {
        Shop shop;
        shop.Open();
        // The outcomes are used in order: the first request is allowed after an hour, the second
        // refused after a minute. Both can wait together because gems are consumable. Half an hour
        // later nothing is granted, and after the full hour only the first gives its 2000.
        shop.world.Service<Phone>().SetNext("Store.AskParent", "after 3600 succeed");
        shop.world.Service<Phone>().SetNext("Store.AskParent", "after 60 fail");
        EXPECT_THAT(shop.Buy("gems.pocket", "fail AskParent"),
                    ElementsAre("start gems.pocket", "deferred gems.pocket"));
        shop.Buy("gems.pocket", "fail AskParent");
        EXPECT_EQ(shop.Gems(), 0);
    }
    clock.Advance(1800);
    {
        Shop shop;
        shop.Open();
        EXPECT_EQ(shop.Gems(), 0) << "nobody has answered yet";
    }
    clock.Advance(1800);
    Shop shop;
    VorlaStore::RequestProductList(false);
    EXPECT_THAT(shop.Wait(1), ElementsAre("set up", "sold gems.pocket", "confirmed gems.pocket"));
    EXPECT_EQ(shop.Gems(), 2000);
}

// A parent allows it after an hour.
void Order(Shop& shop) {
    // Must be queued before Buy, as "fail AskParent" is what leads on to the parent's question.
    shop.world.Service<Phone>().SetNext("Store.AskParent", "after 3600 succeed");
    shop.Buy("gems.pocket", "fail AskParent");
}
void SignIn(const std::string& account, bool takesOwnCopy) {
    Prefs& copy = *VorlaPlayerPrefs::LocalPrefs();
    // Read before Clear, which would wipe the account this copy knew; Hear needs both the old and
    // the new one.
    const std::string known = PaidPurchases::KnownTo(copy);
    if (takesOwnCopy) copy.Clear();
    PaidPurchases::Hear(copy, known, account);
    copy.Save();
}
std::string WhoPays(Shop& shop) { return shop.world.Service<Phone>().Get<CloudStore>().ActiveUser()->id; }

TEST_F(Store, WhatWasBoughtBeforeTheCloudHasAnsweredIsHisWhoPaid) {
    TestClock clock;
    std::string anna;
    {
        Shop shop;
        shop.Open();
        anna = WhoPays(shop);
        shop.Buy("gems.pocket", "succeed");
        Order(shop);
        // Both the finished purchase and the open order belong to the payer, so the copy begun
        // here must stay at 0. Once the payer is back, the two make 2000 + 2000 = 4000.
        SignIn("ben", true);
    }
    clock.Advance(3600);
    {
        Shop shop;
        shop.Open();
        EXPECT_EQ(shop.Gems(), 0) << "Ben hasn't bought anything";
        SignIn(anna, true);
    }
    Shop shop;
    shop.Open();
    EXPECT_EQ(shop.Gems(), 4000);
}

// Until a parent answers, another player may sign in and take his own copy, or the same one change his account.
TEST_F(Store, AnOrderIsGivenToWhoMadeIt) {
    TestClock clock;
    std::string anna;
    {
        Shop shop;
        shop.Open();
        anna = WhoPays(shop);
        SignIn(anna, false);
        // Leaves a copy that has known both accounts. The order placed after anna returns must
        // still bring ben nothing.
        SignIn("ben", false);  // he was new then, and went on with her copy
        SignIn(anna, true);
        Order(shop);
        SignIn("ben", true);
    }
    clock.Advance(3600);
    {
        Shop shop;
        shop.Open();
        EXPECT_EQ(shop.Gems(), 0) << "Ben hasn't ordered anything";
    }
    DeletedAccount::Mark();  // by Ben, and with it all that his copy knew
    DeletedAccount::Finish();
    {
        Shop shop;
        SignIn(anna, true);
    }
    {
        Shop shop;
        shop.Open();
        EXPECT_EQ(shop.Gems(), 2000);
        Order(shop);
        // Passing false keeps the copy, so the open order follows the player to the new account:
        // 2000 + 2000 = 4000.
        SignIn("anna2", false);
    }
    clock.Advance(3600);
    {
        Shop shop;
        shop.Open();
        EXPECT_EQ(shop.Gems(), 4000) << "she has only changed her account";
        SignIn(anna, true);
    }
    Shop shop;
    shop.Open();
    EXPECT_EQ(shop.Gems(), 4000) << "that was another player, and she has paid for both";
}

TEST_F(Store, WhatCanBeOwnedOnceIsOrderedOnce) {
    TestClock clock;
    const auto isPending = [] { return VorlaStore::GetProduct("noads")->m_bIsPaymentPending; };
    {
        Shop shop;
        shop.Open();
        shop.world.Service<Phone>().SetNext("Store.AskParent", "after 3600 fail");
        EXPECT_THAT(shop.Buy("noads", "fail AskParent"), ElementsAre("start noads", "deferred noads"));
        EXPECT_TRUE(isPending());
        // Unlike gems, an item that can be owned once takes no second order while the first awaits
        // an answer.
        EXPECT_THAT(shop.Buy("noads", "succeed"), ElementsAre("start noads", "failed", "refused noads AlreadyBuying"));
    }
    {
        Shop shop;
        shop.Open();
        EXPECT_TRUE(isPending()) << "also after a restart";
        // No frame follows in this run, so the refusal is noticed only by the next one.
        clock.Advance(3600);
    }
    Shop shop;
    shop.Open();
    EXPECT_FALSE(isPending()) << "the parent has said no";
    // Two orders at once, the first of which takes its time.
    shop.world.Service<Phone>().SetNext("Store.Buy", "after 3 succeed");
    // Started without a wait, so that the next purchase begins while this one is under way. Five
    // seconds cover the three it needs, and the second attempt must not add a third order.
    VorlaStore::StartPurchaseStoreProduct("noads");
    shop.Buy("noads", "succeed", 5);
    EXPECT_EQ(ParseJson(phone.Read("phone/Store.json"))["orders"].Size(), 2u) << "the refused one and the one paid";
}

TEST_F(Store, ANewPhoneGetsBackWhatIsOwned) {
    {
        Shop shop;
        shop.Open();
        shop.Buy("noads", "succeed");
        shop.Buy("gems.pocket", "succeed");
    }
    phone.Replace();
    Shop shop;
    shop.world.Service<Device>().SetReachability(Reachability::None);
    VorlaStore::RestorePurchases();
    // Restoring sets up the store by itself, so no Open is needed, and without a connection both
    // steps report failure. On success no "restored noads" is heard; ownership shows in
    // m_bHasBeenPurchased.
    EXPECT_THAT(shop.Wait(1), ElementsAre("restoring", "not set up", "not brought back"));
    shop.world.Service<Device>().SetReachability(Reachability::Wifi);
    VorlaStore::RestorePurchases();
    EXPECT_THAT(shop.Wait(1), ElementsAre("restoring", "set up", "brought back"));
    EXPECT_TRUE(VorlaStore::GetProduct("noads")->m_bHasBeenPurchased);
    VorlaStore::RestorePurchases();  // once more
    EXPECT_THAT(shop.Wait(1), ElementsAre("restoring", "set up", "brought back"));
    EXPECT_EQ(shop.Gems(), 0) << "those were given";
}

TEST_F(Store, WhoWaitsForAParentHasNotFailed) {
    for (const bool isAndroid : {true, false}) {
        TheHost().isAndroid = isAndroid;
        Shop shop;
        shop.Open();
        shop.world.Service<Phone>().SetNext("Store.AskParent", "after 3600 succeed");
        EXPECT_THAT(shop.Buy("gems.pocket", "fail AskParent", 40),
                    ElementsAre("start gems.pocket", "deferred gems.pocket"));
    }
}

TEST_F(Store, APaymentThatCannotBeSavedComesAgainAndCountsOnce) {
    {
        Shop shop;
        shop.Open();
        // The disk stays small until the end of this scope, so the purchase counts in memory but
        // can't be saved. The next run adds it without another "sold" event, and only once.
        const SmallDisk full(10);
        shop.Buy("gems.pocket", "succeed");
        EXPECT_EQ(shop.Gems(), 2000);
        EXPECT_THAT(phone.Logged(), Contains(HasSubstr("isn't saved yet")));
    }
    Shop shop;
    VorlaStore::RequestProductList(false);
    EXPECT_THAT(shop.Wait(1), ElementsAre("set up"));
    EXPECT_EQ(shop.Gems(), 2000);
}

TEST_F(Store, AnOldBackupGetsWhatWasPaidForSinceButWhoBeginsAnewDoesNot) {
    const auto gemsOf = [](const char* product) {
        Shop shop;
        shop.Open();
        if (*product) shop.Buy(product, "succeed");
        return shop.Gems();
    };
    EXPECT_EQ(gemsOf("gems.pocket"), 2000);
    // Taken at 2000 gems and put back after the second purchase. The next start makes up the
    // missing 2000, and a further start must not add them again. On a replaced phone nothing is
    // made up, so both starts give 0.
    const std::string user = phone.Read("user.dat"), save = phone.Read("save.dat");
    EXPECT_EQ(gemsOf("gems.pocket"), 4000);
    phone.Write("user.dat", user);
    phone.Write("save.dat", save);
    for (int start = 0; start < 2; ++start) EXPECT_EQ(gemsOf(""), 4000);
    phone.Replace();
    for (int start = 0; start < 2; ++start) EXPECT_EQ(gemsOf(""), 0);
}

TEST_F(Store, ComesBackWithTheNet) {
    Shop shop;
    shop.world.Service<Device>().SetReachability(Reachability::None);
    VorlaStore::RequestProductList(false);
    EXPECT_THAT(shop.Wait(1), ElementsAre("not set up"));
    shop.world.Service<Device>().SetReachability(Reachability::Wifi);
    shop.world.Service<Phone>().SetNext("Store.Connect", "silent");
    VorlaStore::RequestProductList(false);
    VorlaStore::RequestProductList(false);  // whoever is impatient makes no second connection
    // Two requests but one "not set up": the second joined the silent connection, which ends
    // within 31 seconds and leaves the store able to try again.
    EXPECT_THAT(shop.Wait(31), ElementsAre("not set up"));
    shop.Open();
}

TEST_F(Store, ABundleGivesAllThatIsInIt) {
    Shop shop;
    VorlaStore& store = *VorlaStore::Get();
    shop.AddProduct("box", 1, "Box", true);
    EXPECT_TRUE(store.AddBundle("Box"));
    EXPECT_FALSE(store.AddBundle("Box"));
    EXPECT_TRUE(store.AddBundleCurrency("Box", "Premium", 100));
    EXPECT_TRUE(store.AddBundleCurrency("Box", "Premium", 20));
    // Adding the same currency twice keeps two entries, and this changes just one of them, so the
    // bundle gives 300 + 20 = 320.
    EXPECT_TRUE(store.SetBundleCurrencyQuantity("Box", "Premium", 300));
    EXPECT_FALSE(store.SetBundleCurrencyQuantity("Box", "Sand", 1));
    store.PurchaseComplete("box", false);
    EXPECT_EQ(shop.Gems(), 320);
}

TEST_F(Store, TheCountryFollowsTheMoney) {
    struct Case {
        const char *currency, *country, *language, *expected;
    };
    // A country that uses the product's currency is kept, as LI with CHF. Otherwise the currency
    // decides, so JPY makes FR into JP, and the language may choose among countries that share it:
    // EUR gives AT for "hu" but DE for "ja".
    for (const Case& c : {Case{"CHF", "LI", "de", "LI"},
                          {"CHF", "DE", "de", "US"},
                          {"EUR", "", "hu", "AT"},
                          {"EUR", "", "ja", "DE"},
                          {"JPY", "FR", "fr", "JP"},
                          {"", "FR", "fr", "FR"},
                          {"USD", "", "uk", "UA"},
                          {"XAF", "GA", "fr", "GA"},
                          {"", "", "de", "US"}}) {
        World world;
        TheHost().country = c.country;
        TheHost().language = c.language;
        VorlaStore::Product product;
        product.m_sProductIdentifier = "gems";
        product.m_sCurrencyCode = c.currency;
        VorlaStore::Create();
        VorlaStore::AddProduct(product);
        EXPECT_EQ(VorlaStore::Get()->CountryCode(), c.expected) << c.currency << " " << c.country;
    }
}

TEST_F(Store, WithoutAPhoneEverythingIsSold) {
    Shop shop;
    EditorStoreStrategy editor;
    // The strategy reports through its parent's events, which is why the shop hears it. The
    // unlisted "gems.ocean" starts and then fails, and restoring brings back only "noads", as gems
    // are consumable.
    editor.Init({.Parent = VorlaStore::Get()});
    for (const auto& [id, product] : VorlaStore::GetProductList()) editor.AddProduct(product);
    EXPECT_TRUE(editor.StartPurchase("gems.ocean"));
    EXPECT_THAT(shop.Wait(2), ElementsAre("start gems.ocean", "failed"));
    editor.RestorePurchases();
    EXPECT_THAT(shop.Wait(2), ElementsAre("restoring", "restored noads"));
    EXPECT_THROW(editor.FinishPendingTransactions(), std::logic_error);
    editor.Destroy();
}

TEST_F(Store, AGiftCodeCountsOnceAlsoAfterARestart) {
    {
        Shop shop;
        VorlaGiftCodes& codes = *VorlaGiftCodes::Create();
        std::vector<std::string> given;
        codes.GiftCodeRedeemed.Add([&](const auto& code, const auto& gift) { given.push_back(code + " " + gift); });
        EXPECT_TRUE(codes.AddGiftCode("ZESTY", "Premium=100", true));
        EXPECT_TRUE(codes.AddGiftCode("SLEEPY", "Premium=1", false));
        EXPECT_FALSE(codes.AddGiftCode("EMPTY", "", true));
        // Case doesn't matter, so "zesty" redeems ZESTY and the two later tries are repeats.
        // SLEEPY was added with false and EMPTY was turned down, so one gift is given.
        for (const char* code : {"zesty", "SLEEPY", "EMPTY", "ZESTY", "ZESTY"}) codes.RedeemGiftCode(code);
        EXPECT_THAT(given, ElementsAre("ZESTY Premium=100"));
    }
    Shop shop;
    VorlaGiftCodes& codes = *VorlaGiftCodes::Create();
    // Codes are added anew in each run, while the fact that one was redeemed outlives the restart.
    codes.AddGiftCode("ZESTY", "Premium=100", true);
    EXPECT_FALSE(codes.RedeemGiftCode("ZESTY"));
    EXPECT_EQ(VorlaGiftCodes::CalculateMD5Hash("QMRT").size(), 32u);
}

}  // namespace
