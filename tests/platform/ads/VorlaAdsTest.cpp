/*
 * Drives the advert facade through a scripted phone and checks which events it raises, in which
 * order. Start hooks handlers that turn each event into a line of text in `told`, then initialises
 * the facade and runs the world for two seconds so that a first load can finish. Answers come in
 * later frames, so tests call Show, let time pass with Run, and read the lines with Told, which
 * also empties them. Outcomes come from Script or from a file written before Start.
 */
#include <gmock/gmock.h>

#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/ads/VorlaAds.h"
#include "platform/core/VorlaCore.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pointwise;

namespace {

using AdType = VorlaAds::AdType;
using Types = PrivacyConsent::ConsentTypes;

// Pointwise hands over a pair of measured and expected. The measuring loop steps by whole seconds,
// so a wait of 4 may be seen as 3 or 5.
MATCHER(NearOneSecond, "") { return std::abs(std::get<0>(arg) - std::get<1>(arg)) <= 1; }

struct Adverts : testing::Test {
    TestPhone phone;
    World world;
    std::vector<std::string> told;  // by the facade, in order

    // Handlers are added before Initialize so that an error of the very first load is heard too.
    void Start(bool isForChildren = false) {
        VorlaCore::Create();
        VorlaAds& ads = *VorlaAds::Create();
        ads.IncentivePerformed.Add([this](const std::string& reward, int) { told.push_back("paid " + reward); });
        ads.AdClosed.Add([this] { told.emplace_back("closed"); });
        ads.InterstitialClosed.Add([this] { told.emplace_back("interstitial closed"); });
        ads.ErrorOccured.Add([this](VorlaAds::ShowAdResult result, const VorlaAds::ErrorDescription& error) {
            told.push_back(EnumName(result) + " " + error.ErrorName);
        });
        ads.Initialize(false, isForChildren);
        Run(2);
    }
    void Run(double seconds) {
        // The half frame taken off guards against rounding: two seconds give a limit of 39.5, so i
        // runs from 0 to 39 and exactly 40 frames of 0.05 s pass.
        for (double i = 0; i < seconds * 20 - 0.5; ++i) world.Frame(0.05);
    }
    void Script(const std::string& operation, const std::string& outcome) {
        world.Service<Phone>().SetNext("AdvertMediation." + operation, outcome);
    }
    std::vector<std::string> Told() { return std::exchange(told, {}); }
};

TEST_F(Adverts, AFilmPaysForThePlaceThatAskedAndTheNextOneIsLoaded) {
    Start();
    ASSERT_TRUE(VorlaAds::ShowRewardedVideo("GiftDoubler"));
    EXPECT_TRUE(VorlaAds::IsShowingAd());
    EXPECT_FALSE(VorlaAds::IsRewardedVideoAvailable());
    EXPECT_THAT(Told(), IsEmpty()) << "never inside the call";
    Run(6);
    EXPECT_THAT(Told(), ElementsAre("paid GiftDoubler", "closed"));
    EXPECT_FALSE(VorlaAds::IsShowingAd());
    Run(2);
    EXPECT_TRUE(VorlaAds::IsRewardedVideoAvailable());
    ASSERT_TRUE(VorlaAds::ShowInterstitial("AfterRace"));
    Run(6);
    // An interstitial raises the general closing event first and then its own, and pays nothing.
    EXPECT_THAT(Told(), ElementsAre("closed", "interstitial closed"));
}

struct Ending {
    const char *name, *outcome, *told;
};
struct Unwatched : Adverts, testing::WithParamInterface<Ending> {};

// ElementsAre with a single matcher is what proves "once": a second event, or a payment, would be
// an extra line. Twelve seconds also leave room for the silent service to run into its timeout and
// for the next film to load.
TEST_P(Unwatched, PaysNothingAndEndsOnce) {
    Start();
    Script("ShowRewarded", GetParam().outcome);
    ASSERT_TRUE(VorlaAds::ShowRewardedVideo("Checkpoint"));
    Run(12);
    EXPECT_THAT(Told(), ElementsAre(GetParam().told));
    EXPECT_FALSE(VorlaAds::IsShowingAd());
    EXPECT_TRUE(VorlaAds::IsRewardedVideoAvailable());
}

INSTANTIATE_TEST_SUITE_P(Film, Unwatched,
                         testing::Values(Ending{"ClosedEarly", "cancel", "closed"},
                                         Ending{"Failed", "fail DisplayFailed", "AdProviderError DisplayFailed"},
                                         Ending{"Silent", "silent", "AdProviderError Timeout"}),
                         [](const auto& row) { return row.param.name; });

TEST_F(Adverts, WaitsLongerAfterEachFailedLoadAndComplainsOnce) {
    // This one entry has to serve eight failed loads in a row.
    phone.Write("phone/outcomes.json", R"({"AdvertMediation.LoadRewarded": "after 0 fail NoFill"})");
    Start();
    std::vector<int> waits;  // s between two failures
    // `waited` counts seconds since the last failure. A failure sets it to 0, and the step after
    // Run(1) makes it 1, so one that comes two seconds later is noted as 2. The limit of 70 lies
    // above the longest wait of 64 and ends the loop if loading stops.
    for (int waited = 0; waits.size() < 8; ++waited) {
        ASSERT_LT(waited, 70);
        for (const std::string& line : phone.Logged()) {
            if (line.starts_with("Rewarded ad failed to load")) waits.push_back(std::exchange(waited, 0));
        }
        Run(1);
    }
    // The first entry is the time from Start to the first failure, not a wait between two.
    waits.erase(waits.begin());
    EXPECT_THAT(waits, Pointwise(NearOneSecond(), {2, 4, 8, 16, 32, 64, 64}));
    EXPECT_THAT(Told(), ElementsAre("AdProviderError NoFill"));
}

TEST_F(Adverts, WhatCantBeShownIsRefusedWithTheReason) {
    Start();
    EXPECT_FALSE(VorlaAds::ShowInterstitial("Checkpoint")) << "that is a place for films";
    EXPECT_FALSE(VorlaAds::ShowRewardedVideo("Nowhere"));
    EXPECT_FALSE(VorlaAds::ShowAd(99));
    // No frame runs before this, so refusals are told inside the call. There are three refusals
    // but two lines: one of them is reported by the return value alone.
    EXPECT_THAT(Told(), ElementsAre("ZoneNotCorrect ZoneNotCorrect", "ZoneNotCorrect ZoneNotCorrect"));
}

TEST_F(Adverts, ChildrenSeeNone) {
    Start(true);
    EXPECT_FALSE(VorlaAds::IsRewardedVideoAvailable());
    EXPECT_FALSE(VorlaAds::IsBannerAvailable());
    EXPECT_FALSE(VorlaAds::ShowRewardedVideo("Checkpoint"));
    EXPECT_THAT(Told(), ElementsAre("NoCachedAd NoCachedAd"));
    EXPECT_THAT(world.Service<Phone>().Logged("AdvertMediation"), IsEmpty()) << "no service hears of them";
}

TEST_F(Adverts, OneYesDoesNotOutweighTheNoOfAnotherNetwork) {
    Start();
    for (const Types type : {Types::GDPR, Types::FullPrivacy, Types::NoTracking}) {
        SCOPED_TRACE(EnumName(type));
        PrivacyConsent::SetConsentStateFor("AppLovin", type, true);
        PrivacyConsent::SetConsentStateFor("FacebookAudienceNetwork", type, false);
        // True at one network is enough to keep the answer from Given, and the general call below
        // doesn't change that. With false at both it is Given, which is also where the next type
        // starts.
        EXPECT_NE(VorlaAds::GetGDPRConsent(), VorlaAds::GDPRConsent::Given);
        VorlaAds::OptOutOfPersonalizedAds(false);
        EXPECT_NE(VorlaAds::GetGDPRConsent(), VorlaAds::GDPRConsent::Given);
        PrivacyConsent::SetConsentStateFor("AppLovin", type, false);
        EXPECT_EQ(VorlaAds::GetGDPRConsent(), VorlaAds::GDPRConsent::Given);
    }
}

TEST_F(Adverts, WaitsForAFilmAsLongAsItWasTold) {
    // The first load takes 5 s, of which Start uses 2, so an ask that waits up to 10 s gets its
    // film. The next load takes 9 s, too long for the ask that waits 2.
    phone.Write("phone/outcomes.json", R"({"AdvertMediation.LoadRewarded": ["after 5 succeed", "after 9 succeed"]})");
    Start();
    const auto ask = [&](double seconds) {
        const auto tell = [this](const char* what) { return [this, what] { told.emplace_back(what); }; };
        VorlaAds::Get()->ShowAd("Quest", seconds, tell("shown"), tell("complete"), tell("error"));
    };
    ask(10);
    Run(10);
    EXPECT_THAT(Told(), ElementsAre("shown", "paid Quest", "closed", "complete"));
    ask(2);
    Run(4);
    EXPECT_THAT(Told(), ElementsAre("error"));
}

}  // namespace
