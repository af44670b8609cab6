/*
 * Drives the analytics collector without loading the game and reads back what the phone logged for
 * one service. The fixture creates the core, the analytics with their modules and the collector,
 * in this order. Each test then calls reporting methods on that collector and compares names and
 * properties as logged text, so "3" and "False" are part of what is expected. Counters of the
 * collector are checked beside the log, because a report and the count behind it can change at
 * different moments.
 */
#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/analytics/AnalyticsProviders.h"
#include "platform/core/VorlaCore.h"

using testing::ElementsAre;

namespace {

class AnalyticsEvents : public testing::Test {
protected:
    AnalyticsEvents() {
        VorlaCore::Create();
        VorlaAnalytics::Create()->Init({.Modules = AnalyticsModules()});
        AnalyticsCollector::Create();
    }
    // The events since the start, as the product analytics have them.
    std::vector<Value> Events() {
        std::vector<Value> events;
        // Lines without an "event" are dropped, so exact lists and indexes such as events[0] count
        // events alone, whatever else the service was told.
        for (const Value& line : m_world.Service<Phone>().Logged("ProductAnalytics")) {
            if (!line["event"].IsNone()) events.push_back(line);
        }
        return events;
    }
    // Stands before the world, so it is built first and destroyed last. Both exist before the
    // constructor's body creates the platform's objects.
    TestPhone m_phone;
    World m_world;
};

TEST_F(AnalyticsEvents, TheFirstRaceIsCountedAfterItsReportBegins) {
    AnalyticsCollector& collector = *AnalyticsCollector::Get();
    collector.RaceFinished(CauseOfDeath::Restart);
    collector.RaceFinished(CauseOfDeath::Fell);
    std::vector<std::string> heard;
    // The first finish gives two events and the second gives one. TotalRuns is 0 in both events of
    // the first and 1 in the last, so the count goes up only after a report has taken its values.
    for (const Value& event : Events())
        heard.push_back(event["event"].AsText() + " " + event["properties"]["TotalRuns"].AsText());
    EXPECT_THAT(heard, ElementsAre("Flow.LevelFinished 0", "Race.Finished 0", "Race.Finished 1"));
}

TEST_F(AnalyticsEvents, AnOfferTellsWhatIsInItAndHowLongItLasts) {
    AnalyticsCollector& collector = *AnalyticsCollector::Get();
    AnalyticsCollector::Offer offer{.productId = "offer.season.starter",
                                    .expiry = UtcNow() + TimeSpan::FromHours(2.5),
                                    .bundle = "Box",
                                    .bonus = "+20%",
                                    .items = {{"Premium", 500, "Currency"}, {"Tiger", 1, "Customisation"}},
                                    .timesClaimed = 1};
    collector.OfferShown(offer);
    collector.OfferBought(offer);
    const std::vector<Value> events = Events();
    // An assertion that ends the test, since the next line indexes both events.
    ASSERT_EQ(events.size(), 2u);
    const Value &shown = events[0]["properties"], &bought = events[1]["properties"];
    EXPECT_EQ(shown["OfferType"].AsText(), "Starter");
    // The offer has 2.5 hours left and "3" is reported, so the hours are whole and not cut down to
    // 2.
    EXPECT_EQ(shown["TimeRemaining"].AsText(), "3");
    EXPECT_EQ(shown["Item2Type"].AsText(), "Customisation");
    EXPECT_EQ(shown["NumberOfTimesAnyOfferViewed"].AsText(), "1");
    EXPECT_EQ(shown["ViewLocation"].AsText(), "Unknown");
    EXPECT_EQ(bought["TimesClaimed"].AsText(), "1");
    // Views belong to the report of showing alone; the purchase leaves the property out instead of
    // sending 0.
    EXPECT_TRUE(bought["NumberOfTimesAnyOfferViewed"].IsNone());
    EXPECT_EQ(AnalyticsCollector::NumOfferPurchases(), 1);
}

TEST_F(AnalyticsEvents, CountsStandInTheReportThatRaisesThem) {
    AnalyticsCollector& collector = *AnalyticsCollector::Get();
    // Raises its count without an event of its own: the list expected below begins with the
    // upsell.
    AnalyticsCollector::ViewStore();
    EXPECT_EQ(AnalyticsCollector::NumStoreViews(), 1);
    const AnalyticsCollector::Upsell tank{
        .type = "Tank", .carType = "Tank", .price = "4.99", .timeRemaining = 1.5, .purchaseLocation = "Store"};
    collector.UpsellShown(tank, false);
    collector.UpsellBought(tank);
    collector.GiftCollected(250, "Micro", 10);
    collector.InviteFriend("Results", "Sent");
    collector.InviteFriend("Results", "Cancelled");
    collector.SocialInvitesSent("Results", 3);
    collector.AddedFriend();
    collector.AllowAppTracking(AppTrackingAuthorization::Status::Authorized, true, false);
    collector.ChannelEmpty("Beach");
    std::vector<std::string> heard;
    for (const Value& event : Events()) {
        std::string all;
        for (const auto& [key, value] : *event["properties"].Map()) {
            // What every event carries is skipped by key, so the text holds only what this event
            // adds, in the order of the map.
            if (!AnalyticsCollector::StandardPayload().Has(key)) all += " " + value.AsText();
        }
        heard.push_back(event["event"].AsText() + all);
    }
    // The invitations read 1 and 2, so each count already includes the one being reported, unlike
    // TotalRuns in the first test. An upsell's 1.5 also stays as it is, where an offer's hours
    // become whole.
    EXPECT_THAT(heard, ElementsAre("UpsellShown No Tank Tank 4.99 0 1.5 Store False 1",
                                   "Upsell.Bought No Tank Tank 4.99 0 1.5 Store", "Gift.Collect 1 250 Micro 10",
                                   "InviteFriend 1 Results Sent", "InviteFriend 2 Results Cancelled",
                                   "Social.InviteComplete 3", "AddedFriend 1",
                                   "IDFA.Choice True opt in ATTrackingManagerAuthorizationStatusAuthorized AttFirst",
                                   "video.AdvertError true Empty Channel on Beach"));
}

TEST_F(AnalyticsEvents, ThePrizeOfTheCardRoadEndsItsClock) {
    AnalyticsCollector::SetFloatStat("HtwTime", 3723, true);
    CustomisationItem tiger;
    tiger.m_name = "Tiger";
    tiger.m_category = CustomisationItem::Category::PaintJobs;
    AnalyticsCollector& collector = *AnalyticsCollector::Get();
    collector.ClaimHighwayPrize(true, {.round = 4, .premium = 60, .customisations = {&tiger}});
    collector.ClaimHighwayPrize(false, {});
    const std::vector<Value> events = Events();
    ASSERT_EQ(events.size(), 2u);
    // 3723 seconds are 1 * 3600 + 2 * 60 + 3, hence 01:02:03. The first claim ends the clock, so
    // the second has no TimeElapsed.
    EXPECT_EQ(events[0]["properties"]["TimeElapsed"].AsText(), "01:02:03");
    EXPECT_EQ(events[0]["properties"]["PrizeCustomisation"].AsText(), ".Tiger.PaintJobs,");
    EXPECT_TRUE(events[1]["properties"]["TimeElapsed"].IsNone());
    EXPECT_EQ(events[1]["properties"]["ClaimedPrize"].AsText(), "False");
    // The prize that was not claimed counts as well.
    EXPECT_EQ(AnalyticsCollector::NumHtwPrizes(), 2);
}

}  // namespace
