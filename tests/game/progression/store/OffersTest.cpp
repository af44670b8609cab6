/*
 * Plays the life of special offers inside a simulated run of the game: when they appear, how long
 * they last, how they are claimed and what their receipts remember. Tests move a fake clock, let
 * the game run on for a moment and then look at the list of available offers, at events and at
 * balances. Several tests end one run and start another on the same phone, so that only what was
 * stored carries over. The last ones feed in damaged receipts and let a pretended server answer in
 * place of local storage.
 */
#include <gmock/gmock.h>

#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "game/progression/offers/OfferRequests.h"
#include "game/progression/store/StoreRun.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/framework/ScreenNames.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::UnorderedElementsAre;

constexpr double k_day = 86400;

// Offers on top of the game's own, as the remote service could send them.
constexpr const char* k_moreOffers = R"({"OffersConfig": {"offers": [
    {"id": "11111111-1111-1111-1111-111111111111", "name": "Chest", "type": 1, "duration": 60, "maxClaims": 1, "priority": 9,
     "startDate": "2026-01-01T00:00:00.000Z", "expiryDate": "2099-01-01T00:00:00.000Z", "iap": "offer.looks", "hardCurrency1Cost": 50},
    {"id": "22222222-2222-2222-2222-222222222222", "name": "Box", "type": 0, "maxClaims": 1, "priority": 20,
     "startDate": "2026-01-01T00:00:00.000Z", "expiryDate": "2026-07-08T00:00:00.000Z", "iap": "offer.season.winter"},
    {"id": "no id at all", "iap": "offer.boat"},
    {"id": "33333333-3333-3333-3333-333333333333", "startDate": "tomorrow", "iap": "offer.boat"}]}})";

// The runs are made inside the tests, so phone and clock outlive them and a second run finds the
// files and the time that the first one left.
struct Offers : testing::Test {
    TestPhone phone;
    TestClock clock;

    // Lets the clocks of game, device and phone's server run.
    void Pass(StoreRun& run, double seconds) {
        // The device's clock moves first, then the game is told the same time as a server's
        // answer, and the wait gives it frames in which to react. Negative seconds turn time back.
        clock.m_utc = clock.m_utc + TimeSpan::FromSeconds(seconds);
        Game::Get()->ParseResponseForServerTime(ValueMap{{"serverTime", FormatServerDate(clock.m_utc)}});
        run.Wait(1.2);
    }
    // Keeps the order in which the offers are listed, so a test can check the priority as well as
    // the content.
    static std::vector<std::string> Shown() {
        std::vector<std::string> products;
        for (const auto& offer : StoreRun::Offers().AvailableOffers()) products.push_back(offer->m_productId);
        return products;
    }
    static void HaveRunOn(int stage) { SaveManager::Current()->GetDataForStage(stage)->m_totalRuns = 1; }
};

TEST_F(Offers, AppearCountDownAndEndAlsoAcrossRestarts) {
    // Kept as text outside the block, because the expiry is heard in the second run, after the
    // first run and its offers are gone.
    std::string starter;
    {
        StoreRun run;
        PlayerOffers& offers = run.Offers();
        ASSERT_TRUE(offers.StarterOfferAvailable());
        starter = offers.StarterOffer()->m_productId;
        EXPECT_FALSE(offers.IsAnyOfferTriggered()) << "its time doesn't run yet";
        EXPECT_FALSE(offers.TriggerAnyNewOffers());
        // Before this the trigger answers false. With six completed runs it answers true once and
        // starts the seven days of the starter offer.
        AnalyticsCollector::SetIntStat("RunsComplete", 6, false);
        EXPECT_TRUE(offers.TriggerAnyNewOffers());
        EXPECT_FALSE(offers.TriggerAnyNewOffers()) << "once is enough";
        EXPECT_EQ(offers.MostRecentOffer(), offers.StarterOffer());
        // The tolerance of 0.01 days is about 14 minutes, far more than the seconds the run itself
        // uses up.
        EXPECT_NEAR(offers.TimeLeft(*offers.StarterOffer()).TotalDays(), 7, 0.01);
        Pass(run, 2 * k_day);
        EXPECT_NEAR(offers.TimeLeft(*offers.StarterOffer()).TotalDays(), 5, 0.01);
    }
    // These three days pass with no game running. The new run must take them off what was stored:
    // 7 - 2 - 3 leaves 2.
    clock.Advance(3 * k_day);
    StoreRun run;
    PlayerOffers& offers = run.Offers();
    EXPECT_NEAR(offers.TimeLeft(*offers.StarterOffer()).TotalDays(), 2, 0.01);
    EXPECT_EQ(offers.MostRecentOffer(), offers.StarterOffer());
    std::vector<std::string> expired;
    const auto heard = Subscribe(
        EventRouter::Global(),
        [&](const EnumValue&, const Value& offer) {
            expired.push_back(offer.AsRecord<PlayerOffers::OfferData>()->m_productId);
        },
        std::vector<EnumValue>{GameEventCode::PlayerOffers_OfferExpired});
    // Two days were left, so this goes about 86 seconds past the end.
    Pass(run, 2.001 * k_day);
    EXPECT_THAT(expired, ElementsAre(starter));
    EXPECT_THAT(Shown(), IsEmpty());
    EXPECT_FALSE(offers.IsAnyOfferTriggered());

    // Five days later something new comes, and not a second earlier.
    Pass(run, 4.99 * k_day);
    // The offer ended 0.001 days before this step began, so 4.991 days have passed since. The next
    // step makes it 5.011, and the pause of five days is over.
    offers.TriggerAnyNewOffers();
    EXPECT_THAT(Shown(), IsEmpty());
    Pass(run, 0.02 * k_day);
    EXPECT_TRUE(offers.TriggerAnyNewOffers());
    EXPECT_THAT(Shown(), ElementsAre("offer.welcomeback"));
}

TEST_F(Offers, ComeWithStagesSeasonsAndLeagues) {
    // Set before the run starts, so the offers are loaded in a December in which the winter offer
    // is valid.
    clock.m_utc = DateTime::From({.year = 2026, .month = 12, .day = 24}, DateTime::Kind::Utc);
    StoreRun run;
    PlayerOffers& offers = run.Offers();
    const std::string starter = offers.StarterOffer()->m_productId;
    EXPECT_THAT(Shown(), ElementsAre(starter));
    SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
    HaveRunOn(3);
    // Nothing is triggered by hand here. The finished onboarding and one run on stage 3 are enough
    // for two more offers to be listed after the wait.
    run.Wait(1.1);
    EXPECT_THAT(Shown(), ElementsAre(starter, "offer.season.winter", "offer.tank.early")) << "by priority";

    HaveRunOn(8);
    // Of the leagues 0, 3 and 9 just the middle one adds a league offer. The other two calls must
    // pass without a trace.
    offers.TriggerLeagueOffer(0);
    offers.TriggerLeagueOffer(3);
    offers.TriggerLeagueOffer(9);
    offers.TriggerAnyNewOffers();
    EXPECT_THAT(Shown(), UnorderedElementsAre(starter, "offer.season.winter", "offer.tank.early", "offer.looks",
                                              "offer.pvpleague.3"));
    Game::TruckLibrary()->GetTruck("Tank")->Unlock();
    run.Wait(1.1);
    EXPECT_THAT(Shown(), Not(testing::Contains("offer.tank.early"))) << "who has it needs none";
}

TEST_F(Offers, WhatIsBoughtIsGivenOnceWhateverTheClockSays) {
    StoreRun run;
    PlayerOffers& offers = run.Offers();
    AnalyticsCollector::SetIntStat("RunsComplete", 6, false);
    offers.TriggerAnyNewOffers();
    const auto starter = offers.StarterOffer();
    // The size of the gift isn't written down here. It is measured as a difference, and the same
    // sum is compared again at the end to show that nothing came twice.
    const int gems = run.Gems();
    int numClaimed = 0;
    const auto heard = Subscribe(
        EventRouter::Global(), [&] { ++numClaimed; }, std::vector<EnumValue>{GameEventCode::PlayerOffers_OfferClaimed});
    const auto claim = [&] {
        // The second value names the currency to pay with. Left empty, the offer is bought for
        // real money through the store, which is why the cash total grows by 1.99.
        EventRouter::Global().RouteEvent(UIEventCode::Offer_Claim, ValueList{RecordAsValue(starter), Value()});
        run.Wait(2);
    };
    claim();
    const int bought = run.Gems() - gems;
    EXPECT_GT(bought, 0);
    EXPECT_EQ(numClaimed, 1);
    EXPECT_FLOAT_EQ(AnalyticsCollector::GetFloatStat("CashSpentTotal"), 1.99F);
    EXPECT_EQ(AnalyticsCollector::GetIntStat("HardCurrencyBought"), 0) << "they are a gift of the offer";
    EXPECT_FALSE(offers.StarterOfferAvailable());

    // Now it is long before the offer was triggered. A claimed offer must not come back, and its
    // time left must not grow beyond the original seven days, as plain subtraction would make it
    // do.
    Pass(run, -30 * k_day);
    EXPECT_FALSE(offers.StarterOfferAvailable());
    EXPECT_FALSE(offers.TriggerOfferIfNew(starter));
    EXPECT_LE(offers.TimeLeft(*starter).TotalDays(), 7);
    EXPECT_EQ(run.Gems(), gems + bought);
}

TEST_F(Offers, APaymentIsGoodAlsoWhenItsOfferIsOver) {
    {
        StoreRun run;
        // The parent's consent takes 900000 seconds, a little under 10.5 days. The 11 days below
        // carry the clock past it while no game is running.
        run.world.Service<Phone>().SetNext("Store.AskParent", "after 900000 succeed");
        HaveRunOn(11);
        run.Offers().TriggerAnyNewOffers();
        EXPECT_THAT(Shown(), testing::Contains("offer.amphibian"));
        // The failure here means that the order waits for consent, not that it was refused.
        run.Buy("offer.amphibian", "fail AskParent");
    }
    clock.Advance(11 * k_day);
    // The offers arrive four seconds late, so the approved order is handed over before they are
    // known.
    phone.Write("phone/outcomes.json", R"({"RemoteValues.Fetch": "after 4 succeed"})");
    StoreRun run;  // the store is faster than the offers
    EXPECT_THAT(Shown(), Not(testing::Contains("offer.amphibian")));
    EXPECT_TRUE(Game::TruckLibrary()->GetTruck("Amphibian")->IsUnlocked());
}

TEST_F(Offers, WhatWaitsForAParentIsNotOnSaleAndWorthItsMoneyWhateverHappensMeanwhile) {
    StoreRun run;
    HaveRunOn(11);
    run.Offers().TriggerAnyNewOffers();
    run.world.Service<Phone>().SetNext("Store.AskParent", "after 10 succeed");
    run.Buy("offer.amphibian", "fail AskParent", 2);
    EXPECT_THAT(Shown(), Not(testing::Contains("offer.amphibian")));
    class Truck& truck = *Game::TruckLibrary()->GetTruck("Amphibian");
    // The truck is unlocked while its order still waits, so the order can't deliver it any more.
    truck.Unlock();  // won by driving
    const int gems = run.Gems();
    clock.Advance(10);
    run.Wait(11);
    // In place of the truck the player gets its cost in gems, on top of the 2000 gems that belong
    // to the offer.
    EXPECT_EQ(run.Gems(), gems + truck.m_cost + 2000);
}

TEST_F(Offers, APaymentIsGoodAlsoWhenNobodyKnowsTheOffers) {
    {
        StoreRun run;
        run.world.Service<Phone>().SetNext("Store.AskParent", "after 3600 succeed");
        run.Buy("offer.amphibian", "fail AskParent");
    }
    clock.Advance(3600);
    // In this run the remote values can't be fetched at all, and the order approved after an hour
    // must unlock the truck nevertheless.
    phone.Write("phone/outcomes.json", R"({"RemoteValues.Fetch": "fail"})");
    StoreRun run(false);
    run.Wait(10);
    EXPECT_TRUE(Game::TruckLibrary()->GetTruck("Amphibian")->IsUnlocked());
}

TEST_F(Offers, ALockBoxOpensAfterItsTimeAndCostsWhatItSays) {
    phone.Write("phone/remote-values.json", k_moreOffers);
    StoreRun run;
    PlayerOffers& offers = run.Offers();
    const auto chest = offers.GetOffer(GUID("11111111-1111-1111-1111-111111111111"));
    ASSERT_TRUE(chest);
    // Its start date can't be read, so this entry is dropped. The chest from the same list is
    // there all the same.
    EXPECT_EQ(offers.GetOffer(GUID("33333333-3333-3333-3333-333333333333")), nullptr);
    // Triggering starts the waiting time. The chest can't be claimed at once, but it can after
    // 3600 seconds, when its duration of 60 is over.
    EXPECT_TRUE(offers.TriggerOfferIfNew(chest));
    EXPECT_FALSE(offers.CanOfferBeClaimed(*chest));
    Pass(run, 3600);
    EXPECT_TRUE(offers.CanOfferBeClaimed(*chest));
    EXPECT_THAT(Shown(), testing::Contains("offer.looks"));

    std::vector<std::string> events;
    const auto heard = Subscribe(
        EventRouter::Global(),
        [&](const EnumValue& event, const Value&) { events.push_back(event.type->TextOf(event.number)); },
        std::vector<EnumValue>{GameEventCode::PlayerOffers_OfferClaimed, GameEventCode::PlayerOffers_OfferExpired,
                               GameEventCode::PlayerOffers_OfferClaimFailed});
    const auto claim = [&] {
        EventRouter::Global().RouteEvent(UIEventCode::Offer_Claim, ValueList{RecordAsValue(chest), "Premium"});
    };
    // The chest costs 50. With 49 the claim fails, with 60 it succeeds and leaves 10, and the
    // third fails because one claim is the maximum. That failure must not take gems either, so 10
    // are still there below.
    Game::Currency()->SetBalance(Currency::k_premium, 49);
    claim();
    Game::Currency()->SetBalance(Currency::k_premium, 60);
    claim();
    claim();
    // The successful claim raises two events, and the expiry comes before the claim because the
    // last permitted claim also ends the offer.
    EXPECT_THAT(events, ElementsAre("PlayerOffers_OfferClaimFailed", "PlayerOffers_OfferExpired",
                                    "PlayerOffers_OfferClaimed", "PlayerOffers_OfferClaimFailed"));
    EXPECT_EQ(run.Gems(), 10);
    EXPECT_EQ(run.Balance(Currency::k_workshop), 900);

    // One that anybody can buy has no receipt before it is bought.
    const auto box = offers.GetOffer(GUID("22222222-2222-2222-2222-222222222222"));
    // This offer has no time to start, so triggering it is refused, yet it can be bought. Its 2000
    // gems join the 10 left over, and the purchase counts as its one claim.
    EXPECT_FALSE(offers.TriggerOfferIfNew(box));
    run.Buy(box->m_productId);
    EXPECT_EQ(run.Gems(), 2010);
    EXPECT_TRUE(offers.HasOfferBeenMaxClaimed(*box));
}

TEST_F(Offers, ADamagedReceiptCostsNoOther) {
    const std::string good = "f147b997-196f-5055-8ab9-f9bb38145e87", last = "c22638d3-f6c1-5458-aaff-64723cbff6e5";
    StoreRun run;
    // Between two good receipts stand one with an unreadable id and a bare number. The first good
    // one has its count as text, the last has no date.
    VorlaPlayerPrefs::SetString("OfferReceipts",
                                R"({"offerReceipts":[{"offerId":")" + good +
                                    R"(","triggeredDate":"7/1/2026 9:05:00 AM","numTimesClaimed":"1"},)"
                                    R"({"offerId":"?"}, 7, {"offerId":")" +
                                    last + R"(","triggeredDate":null,"numTimesClaimed":0}]})");
    // The text was written behind the back of the running game, so the receipts must be read
    // again.
    run.Offers().RefreshOffersAndReceipts();
    run.Wait(0.1);
    ASSERT_TRUE(run.Offers().GetOfferReceipt(GUID(good)));
    EXPECT_EQ(run.Offers().GetOfferReceipt(GUID(good))->m_numTimesClaimed, 1);
    ASSERT_TRUE(run.Offers().GetOfferReceipt(GUID(last)));
    EXPECT_FALSE(run.Offers().GetOfferReceipt(GUID(last))->m_isTriggered);
    // The receipts are stored anew in clean form: the count that came as "1" in quotes is now a
    // number, and the receipt behind the damaged ones is kept.
    EXPECT_THAT(VorlaPlayerPrefs::GetString("OfferReceipts"),
                testing::AllOf(HasSubstr(good + R"(","triggeredDate":"7/1/2026 9:05:00 AM","numTimesClaimed":1})"),
                               HasSubstr(last)));
}

TEST_F(Offers, AServerMayKeepThemInstead) {
    StoreRun run;
    PlayerOffers& offers = run.Offers();
    std::vector<NetworkPlayerOfferRequests::Request> sent;
    // Requests are collected instead of sent. Returning true tells the caller that the request is
    // on its way, and the test decides when the answer comes.
    offers.SetRequests(std::make_unique<NetworkPlayerOfferRequests>(offers, [&](const auto& request) {
        sent.push_back(request);
        return true;
    }));
    // Empties the list before it answers the newest request, so whatever the answer causes to be
    // sent lands in a fresh list and can be counted alone.
    const auto answer = [&](const std::string& text) { std::exchange(sent, {}).back().onSuccess(ParseJson(text)); };
    offers.RefreshOffersAndReceipts();
    ASSERT_EQ(sent.size(), 2u);
    // The refresh asks for the offers first and the receipts second. The first is answered in
    // place, since the helper answers just the last and drops the rest.
    sent.front().onSuccess(ParseJson(k_moreOffers)["OffersConfig"]);
    answer(R"({"offerReceipts": []})");
    run.Wait(0.1);

    const auto chest = offers.GetOffer(GUID("11111111-1111-1111-1111-111111111111"));
    // True means here that the request went out. The offer counts as triggered once the server's
    // receipt arrives, and a second try before that is refused.
    EXPECT_TRUE(offers.TriggerOfferIfNew(chest));
    EXPECT_FALSE(offers.TriggerOfferIfNew(chest)) << "while the server thinks";
    answer(
        R"({"offerReceipt": {"offerId": "11111111-1111-1111-1111-111111111111", "triggeredDate": "7/1/2026", "numTimesClaimed": 0}})");
    EXPECT_THAT(Shown(), testing::Contains("offer.looks"));
    EventRouter::Global().RouteEvent(UIEventCode::Offer_Claim, ValueList{RecordAsValue(chest), "Premium"});
    ASSERT_EQ(sent.size(), 1u);
    // The server is told which offer is meant and nothing else. The 900 are looked for after its
    // receipt shows one claim.
    EXPECT_EQ(ToJson(sent[0].payload), R"({"offerId":"11111111-1111-1111-1111-111111111111"})");
    answer(
        R"({"offerReceipt": {"offerId": "11111111-1111-1111-1111-111111111111", "triggeredDate": "7/1/2026", "numTimesClaimed": 1}})");
    EXPECT_EQ(run.Balance(Currency::k_workshop), 900);
}

}  // namespace
