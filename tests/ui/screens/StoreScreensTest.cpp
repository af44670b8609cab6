// The shop, as players use it: look, pay, change one's mind.
#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/progression/purchases/AnnuityManager.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Save.h"
#include "game/vehicle/TruckLibrary.h"
#include "phone/Phone.h"
#include "platform/store/VorlaStore.h"
#include "ui/screens/PlayedRace.h"
#include "ui/screens/store/AnnuityItems.h"

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Before the game starts: prices are German, and it is no season for presents.
struct SummerInGermany {
    // The member below is initialised before this body runs, so it holds the former country by the
    // time DE is written, and the destructor can put that back.
    SummerInGermany() { TheHost().country = "DE"; }
    ~SummerInGermany() { TheHost().country = country; }
    const std::string country = TheHost().country;
    TestClock clock;
};

// Bases are built from left to right, so the country and the clock are in place before PlayedRace
// is set up. They are torn down in reverse, so the old country returns only after PlayedRace is
// gone.
class StoreScreens : public testing::Test, SummerInGermany, protected PlayedRace {
protected:
    // Brings each test to the main screen with onboarding complete. The result of the wait is
    // dropped here, so a shop that never gets ready shows up only in the checks of the test
    // itself.
    StoreScreens() {
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
        Waits(3, [&] { return player.IsSeen("TopBar/bar/shopButton") && VorlaStore::IsStoreSetup(); });
        Offers().SetHasShownOfferThisSession(true);  // or it comes up by itself
        player.Wait(1);
    }
    // Every test also fails on errors that were collected while it ran. One that expects an error
    // has to take it out of the list before it ends, as the test of the offers does.
    ~StoreScreens() override { EXPECT_THAT(errors, IsEmpty()); }

    PlayerOffers& Offers() const { return *Game::Player()->PlayerOffers(); }
    // A failed assertion leaves only this helper, not the test that called it, so the presses that
    // follow would still be tried. The extra 0.6 passes after the popup counts as open and before
    // the caller touches it.
    void OpenStore() {
        player.Press("TopBar/bar/shopButton");
        ASSERT_TRUE(Waits(1, [&] { return IsOpen(PopupNames::Store); }));
        player.Wait(0.6);
    }
    // Fixes how the phone answers the next call of an operation. It holds for one call: after a
    // "cancel", the next purchase goes through without another SetNext.
    void SetNext(const char* operation, const char* outcome) { world.Service<Phone>().SetNext(operation, outcome); }
    // The loading overlay is the sign used throughout for a purchase or a claim that is still
    // under way.
    bool IsBusy() const { return Game::ScreenManager()->IsOverlayOpen(OverlayNames::LoadingOverlay); }
    // What stands under that name in the store, or in one of its boxes.
    std::string Says(const char* where, const char* name) const {
        // The text is looked for below the named element, so a button can be named and its label
        // is what comes back.
        return player.Find(where).FindInTree(name)->FindInChildren<UIText>()->GetText();
    }
};

TEST_F(StoreScreens, GemsAreThereOnceThePhoneHasTakenTheMoney) {
    OpenStore();
    player.Picture("store");
    EXPECT_TRUE(player.IsSeen("noads/noAdsText"));
    const int gems = Gems();
    // With "ask" the purchase stops at the phone's buy sheet, which leaves time to see the overlay
    // while the player has not yet decided.
    SetNext("Store.Buy", "ask");
    player.Press("gems.pocket/buyButton");
    player.Wait(1);
    EXPECT_TRUE(IsBusy());
    player.Picture("buysheet");
    player.Press("PhoneBuySheet/sheet/payButton");
    ASSERT_TRUE(Waits(2, [&] { return !IsBusy(); }));
    EXPECT_EQ(Gems(), gems + 2000);
    player.Wait(0.3);
    // The label is compared with the balance itself, so it has to follow the purchase while the
    // store stays open.
    EXPECT_EQ(Says("Store", "premiumText"), std::to_string(Gems()));
    EXPECT_FALSE(player.IsSeen("noads/noAdsText")) << "who pays is spared anyway";

    player.Strike(Key::Escape);
    EXPECT_TRUE(Waits(1, [&] { return !IsOpen(PopupNames::Store); }));
}

TEST_F(StoreScreens, HoweverAPurchaseEndsThePlayerGoesOn) {
    OpenStore();
    // The order matters: "fail AskParent" comes last because it leaves the pocket of gems waiting
    // for a parent, and the presses after the loop build on that.
    for (const char* outcome : {"cancel", "fail PaymentDeclined", "silent", "fail AskParent"}) {
        SetNext("Store.Buy", outcome);
        player.Press("gems.pocket/buyButton");
        player.Wait(0.2);
        EXPECT_TRUE(IsBusy()) << outcome;
        // 33 is only the upper limit, since the wait ends as soon as the overlay is gone. What
        // counts is that no outcome leaves the player locked behind it.
        EXPECT_TRUE(Waits(33, [&] { return !IsBusy(); })) << outcome;
        player.Wait(0.7);
        // Only "silent" brings up an alert that has to be dismissed before the next round can
        // press the button again. The string_view makes this compare the characters and not two
        // pointers.
        if (std::string_view(outcome) != "silent") continue;
        player.Press("PhoneAlert/sheet/keys/yesButton");  // the phone has said that there is no store
        player.Wait(0.7);
    }
    // The same product again, while its first purchase still waits: the player gets a message
    // instead of a second purchase, and no overlay.
    player.Press("gems.pocket/buyButton");
    player.Wait(0.6);
    player.Picture("parentasked");
    EXPECT_THAT(player.Texts(), Contains(HasSubstr("waiting for a parent")));
    EXPECT_FALSE(IsBusy());
    player.Strike(Key::Return);
    player.Wait(1);
    // Started past the store's own button, so the store shows no overlay for it. If the press on
    // the box were accepted, the overlay would appear and give it away.
    Game::IAPManager()->StartPurchase("gems.bag");
    player.Press("gems.box/buyButton");  // refused while that one runs
    player.Wait(0.2);
    EXPECT_FALSE(IsBusy());

    // Gives the purchase of the bag time to end, so that the next press meets the missing network
    // and not a purchase still running.
    player.Wait(2);
    world.Service<Device>().SetReachability(Reachability::None);
    player.Press("gems.pocket/buyButton");
    EXPECT_TRUE(Waits(1, [&] { return IsOpen(PopupNames::Popup_NoNetwork); }));
}

// A parent agrees at last while the player is about to pay for something else.
TEST_F(StoreScreens, AnEarlierPaymentDisturbsNoLaterOne) {
    OpenStore();
    // The parent's answer is due after 3 and the chest is paid after 6, so the approval arrives
    // while the purchase of the chest is still open.
    SetNext("Store.AskParent", "after 3 succeed");
    SetNext("Store.Buy", "fail AskParent");
    player.Press("gems.pocket/buyButton");
    player.Wait(1);
    EXPECT_FALSE(IsBusy());
    const int gems = Gems();
    SetNext("Store.Buy", "after 6 succeed");
    player.Press("gems.chest/buyButton");
    // The 2000 of the pocket come first. The overlay belongs to the chest and has to outlast them.
    ASSERT_TRUE(Waits(5, [&] { return Gems() == gems + 2000; }));
    EXPECT_FALSE(player.IsSeen("noads/noAdsText")) << "who pays is spared, so all move up";
    EXPECT_TRUE(IsBusy());
    EXPECT_TRUE(Waits(5, [&] { return !IsBusy(); }));
    // Counted from before either payment: 2000 for the pocket and 30000 for the chest make 32000.
    EXPECT_EQ(Gems(), gems + 32000);
}

TEST_F(StoreScreens, WithoutANetworkItOpensWithTheNextTry) {
    world.Service<Device>().SetReachability(Reachability::None);
    player.Press("TopBar/bar/shopButton");
    ASSERT_TRUE(Waits(1, [&] { return IsOpen(PopupNames::Popup_NoNetwork); }));
    player.Wait(0.6);
    player.Picture("nonetwork");
    EXPECT_THAT(player.TextOf("Popup_NoNetwork/frame/bodyText"), Not(IsEmpty()));
    // The network has to be back before the retry, which then both opens the store and takes the
    // popup away.
    world.Service<Device>().SetReachability(Reachability::Wifi);
    player.Press("Popup_NoNetwork/frame/retryButton");
    EXPECT_TRUE(Waits(2, [&] { return IsOpen(PopupNames::Store); }));
    EXPECT_FALSE(IsOpen(PopupNames::Popup_NoNetwork));
}

TEST_F(StoreScreens, OffersSayWhatIsInThemAndHowLongTheyLast) {
    OpenStore();
    EXPECT_TRUE(player.IsSeen("tabRoot")) << "also for the offer that has just begun";
    player.Strike(Key::Escape);
    player.Wait(1);
    // A run on each of these stages is written straight into the save, with the store closed,
    // before the offers are triggered again and the store is opened anew.
    for (const int stage : {3, 8}) SaveManager::Current()->GetDataForStage(stage)->m_totalRuns = 1;
    player.Wait(1.2);
    Offers().TriggerAnyNewOffers();
    OpenStore();
    ASSERT_TRUE(player.IsSeen("tabRoot"));
    player.Press("offersTab");
    player.Wait(0.5);
    player.Picture("offers");
    EXPECT_EQ(player.Find("offer.starter.gems").FindInTree("item1")->FindInTree("title")->Find<UIText>()->GetText(),
              "6000");
    // An offer of seven days reads 6d 23h as soon as a moment of it has passed.
    EXPECT_THAT(Says("offer.starter.gems", "offerEnds"), HasSubstr("6d 23h"));
    // The comma comes from the German prices that the fixture asks for.
    EXPECT_THAT(Says("offer.starter.gems", "buyButton"), HasSubstr("1,99"));
    EXPECT_EQ(Says("offer.looks", "title"), "Special pack") << "and not what its panel showed before";

    const int gems = Gems();
    SetNext("Store.Buy", "cancel");
    player.Press("offer.starter.gems/buyButton");
    player.Wait(1);
    player.Press("offer.starter.gems/buyButton");  // whoever has cancelled is still there
    ASSERT_TRUE(Waits(3, [&] { return Gems() == gems + 6000; }));
    EXPECT_TRUE(Waits(1, [&] { return !IsBusy(); }));
    player.Wait(0.5);
    EXPECT_FALSE(player.IsSeen("offer.starter.gems")) << "once is enough";

    // A truck leads straight to the garage.
    player.Press("offer.tank.early/buyButton");
    ASSERT_TRUE(Waits(4, [&] { return IsOn(ScreenNames::VehicleSelect); }));
    EXPECT_TRUE(Game::TruckLibrary()->GetTruck("Tank")->IsUnlocked());
    EXPECT_TRUE(Waits(1, [&] { return !IsOpen(PopupNames::Store); })) << "or nobody sees it";
    // The fixture's destructor wants an empty list, so the errors about analytics events are taken
    // out here. Any other error still fails the test.
    std::erase_if(errors, [](const std::string& error) { return error.find("analytics event") != error.npos; });
}

// As after a start without a network.
TEST_F(StoreScreens, AnOfferThatComesBetweenTwoVisitsBeginsWithTheSecond) {
    const PlayerOffers::Offer starter = Offers().StarterOffer();
    // Without a type the starter offer cannot begin on the first visit. The old type is kept so
    // that it can be put back before the second.
    const auto type = std::exchange(starter->m_type, PlayerOffers::OfferData::Type::None);
    OpenStore();
    player.Strike(Key::Escape);
    player.Wait(1);
    ASSERT_FALSE(Offers().HasTriggeredStarterOffer());
    starter->m_type = type;
    player.Wait(1.2);
    OpenStore();
    player.Press("offersTab");
    player.Wait(0.5);
    // Nearly the full time is left, so the clock started with this visit and not with the first.
    EXPECT_THAT(Says("offer.starter.gems", "offerEnds"), HasSubstr("6d 23h"));
}

// The fixture has marked an offer as already shown in this session, yet one that is newly
// triggered still comes up.
TEST_F(StoreScreens, ANewOfferComesUpByItselfOnceAndEndsInFrontOfThePlayer) {
    AnalyticsCollector::SetIntStat("RunsComplete", 6, false);
    Offers().TriggerAnyNewOffers();
    ASSERT_TRUE(Waits(3, [&] { return IsOpen(PopupNames::SpecialOffer_Popup); }));
    player.Wait(0.6);
    player.Picture("specialoffer");
    // Ends the offer while its popup is open. The button has to go dead, but the popup stays until
    // the player closes it.
    Offers().MostRecentOffer()->m_duration = 0;
    player.Wait(0.2);
    EXPECT_FALSE(player.Find("SpecialOffer_Popup/frame/buyButton").Find<VorlaButton>()->IsInteractable());
    player.Strike(Key::Return);
    EXPECT_TRUE(Waits(1, [&] { return !IsOpen(PopupNames::SpecialOffer_Popup); })) << "it closes what nobody asked for";
    // As long as the popup was given to appear the first time, so a second showing would be
    // noticed.
    player.Wait(3);
    EXPECT_FALSE(IsOpen(PopupNames::SpecialOffer_Popup));
}

TEST_F(StoreScreens, AnOfferThatAParentIsAskedForLeaves) {
    AnalyticsCollector::SetIntStat("RunsComplete", 6, false);
    Offers().TriggerAnyNewOffers();
    ASSERT_TRUE(Waits(3, [&] { return IsOpen(PopupNames::SpecialOffer_Popup); }));
    player.Wait(0.6);
    // The purchase is neither paid nor refused for good, and the popup closes instead of staying
    // open for another try.
    SetNext("Store.Buy", "fail AskParent");
    player.Press("SpecialOffer_Popup/frame/buyButton");
    EXPECT_TRUE(Waits(3, [&] { return !IsOpen(PopupNames::SpecialOffer_Popup); }));
}

TEST_F(StoreScreens, AnOfferBoughtInItsPopupIsReportedFromThere) {
    AnalyticsCollector::SetIntStat("RunsComplete", 6, false);
    Offers().TriggerAnyNewOffers();
    ASSERT_TRUE(Waits(3, [&] { return IsOpen(PopupNames::SpecialOffer_Popup); }));
    player.Wait(0.6);
    player.Press("SpecialOffer_Popup/frame/buyButton");
    ASSERT_TRUE(Waits(4, [&] { return !IsOpen(PopupNames::SpecialOffer_Popup); }));
    std::vector<std::string> places;
    for (const Value& line : world.Service<Phone>().Logged("ProductAnalytics")) {
        if (line["event"].AsText() == "OfferBought") places.push_back(line["properties"]["PurchaseLocation"].AsText());
    }
    // Exactly one entry is allowed, so a purchase reported twice, or from another place as well,
    // fails too.
    EXPECT_THAT(places, testing::ElementsAre("Popup"));
}

TEST_F(StoreScreens, NoOfferComesBetweenTheRaceKeyAndTheStartLine) {
    AnalyticsCollector::SetIntStat("RunsComplete", 6, false);
    for (const auto& [screen, key] : {std::pair(ScreenNames::VehicleSelect, "VehicleSelect/go/raceButton"),
                                      std::pair(ScreenNames::LevelSelect, "LevelSelect/go/continueButton")}) {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, screen);
        player.Wait(2);
        // Triggered away from the main screen, so the offer is already waiting when the race key
        // leads there.
        Offers().TriggerAnyNewOffers();
        player.Press(key);
        ASSERT_TRUE(Waits(5, [&] { return IsOn(ScreenNames::MainScreen); })) << key;
        player.Wait(3);
        EXPECT_FALSE(IsOpen(PopupNames::SpecialOffer_Popup)) << key;
    }
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::VehicleSelect);
    player.Wait(2);
    // This also proves the checks above: an offer was indeed waiting, and only the way home
    // decides whether it shows.
    player.Strike(Key::Escape);  // who only comes home sees it
    EXPECT_TRUE(Waits(4, [&] { return IsOpen(PopupNames::SpecialOffer_Popup); }));
}

TEST_F(StoreScreens, NoOfferComesUpOnTheWayToAScreenThatStillLoads) {
    AnalyticsCollector::SetIntStat("RunsComplete", 6, false);
    // Closed without naming a next screen, so the offer is triggered while no screen stands ready
    // to carry it.
    Game::ScreenManager()->CurrentScreen()->Close();
    Offers().TriggerAnyNewOffers();
    player.Wait(2);
    EXPECT_FALSE(IsOpen(PopupNames::SpecialOffer_Popup));
}

TEST_F(StoreScreens, APassShowsItsDaysAndPaysThem) {
    auto product = std::make_shared<VorlaStore::Product>();
    product->m_sProductIdentifier = "pass.month";
    product->m_sGameItem = "Annuity";
    product->m_sReferencePrice = "4.99";
    product->m_sFormattedPrice = "4,99 €";
    // The pass refers to its product by name, so the product has to be in the list before the
    // passes are checked and set up.
    Game::IAPManager()->m_products.push_back(product);
    AnnuityManager& annuities = *Game::AnnuityManager();
    annuities.m_annuities.resize(1);
    annuities.m_annuities[0].iapName = "pass.month";
    annuities.m_annuities[0].annuityType = AnnuityManager::AnnuityType::MONTHLY;
    EXPECT_EQ(annuities.CheckAnnuitiesValid(), "");
    annuities.Setup();
    // 36 hours are a day and a half, and the popup counts whole days only, hence the "1" further
    // down.
    const std::string end = FormatDate(UtcNow() + TimeSpan::FromHours(36));
    annuities.SetStateFromServer(ValueMap{
        {"annuities", ValueMap{{"annuityList", ValueList{ValueMap{{"iapName", "pass.month"}, {"expiryDate", end}}}}}}});

    VorlaScreenManager::OpenPopup(PopupNames::Annuity_Popup);
    ASSERT_TRUE(Waits(1, [&] { return IsOpen(PopupNames::Annuity_Popup); }));
    player.Wait(0.6);
    player.Picture("pass");
    EXPECT_TRUE(player.IsSeen("monthly/activeObject"));
    EXPECT_EQ(player.TextOf("monthly/activeObject/daysLeftString"), "1");
    player.Press("Annuity_Popup/frame/claimButton");
    EXPECT_TRUE(IsBusy());
    // The events are routed by hand in place of an answer to the claim. Failure lifts the overlay
    // but keeps the popup, while success closes it.
    EventRouter::Global().RouteEvent(AnnuityManager::AnnuityEvent::ClaimFail);
    player.Wait(0.3);
    EXPECT_FALSE(IsBusy());
    EXPECT_TRUE(IsOpen(PopupNames::Annuity_Popup)) << "for another try";
    EventRouter::Global().RouteEvent(AnnuityManager::AnnuityEvent::ClaimSuccess);
    EXPECT_TRUE(Waits(1, [&] { return !IsOpen(PopupNames::Annuity_Popup); }));
}

}  // namespace
