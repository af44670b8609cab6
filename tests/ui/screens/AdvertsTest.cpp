// Every place that offers a video, from its key to what it pays. However the
// video ends, the player gets his screen, his sounds and his time back.
#include <gtest/gtest.h>

#include "engine/ui/UIControls.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Save.h"
#include "phone/Phone.h"
#include "platform/ads/VorlaAds.h"
#include "ui/screens/PlayedRace.h"
#include "ui/screens/garage/UIUpgrade.h"

namespace {

struct Adverts : testing::Test, PlayedRace {
    // PlayedRace is a base, so it is complete by now, and the current save has to exist at this
    // point.
    Adverts() { SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete; }

    void GoHome() {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
        player.Wait(2);
    }
    void Finish() {
        // One unit past the level's distance ends the race without driving there.
        Truck().ResetPosition(false, {Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
        ASSERT_TRUE(Waits(6, [&] { return IsOn(ScreenNames::ResultsSP2); }));
        player.Wait(2);
    }
    void Decide(const std::string& kind, const std::string& outcome) {
        // The kind completes the name of the call: "Rewarded" sets the outcome of
        // AdvertMediation.ShowRewarded. It holds for the next showing.
        world.Service<Phone>().SetNext("AdvertMediation.Show" + kind, outcome);
    }
    // Each way in which a video comes to nothing, and then one that is watched.
    void Watch(const std::string& key, const std::function<int()>& earned, int reward) {
        // The function is called again after each video, so it must read the live value and not a
        // copy.
        const int before = earned();
        const double timeScale = world.TimeScale();  // the garage stops the race behind it
        for (const char* ending : {"fail DisplayFailed", "cancel", "silent"}) {
            SCOPED_TRACE(ending);
            Decide("Rewarded", ending);
            player.Press(key);
            // No time has passed since the press: the sound has to be off at once, not when the
            // video appears.
            EXPECT_TRUE(Game::Settings()->IsSoundMuted());
            player.Wait(13);  // the phone is patient for 10 s; then it loads the next one
            EXPECT_EQ(earned(), before);
            EXPECT_FALSE(Game::Settings()->IsSoundMuted());
            EXPECT_EQ(world.TimeScale(), timeScale);
            // A player who cancels knows why nothing was paid, so no message comes. After a
            // failure or silence the popup has to be answered before the key can be pressed again.
            if (std::string_view(ending) != "cancel") {
                EXPECT_EQ(player.TextOf("ConfirmPopup/frame/titleText/bodyText"),
                          "No advert is ready right now. Please try again later.");
                player.Press("ConfirmPopup/frame/titleText/answers/confirmButton");
                player.Wait(1);
            }
            ASSERT_TRUE(player.IsSeen(key));
        }
        // No outcome is set here, so the phone does what it does by itself, which is to show the
        // video to its end.
        player.Press(key);
        player.Wait(7);
        // An exact sum, so a reward paid twice fails as well as one not paid.
        EXPECT_EQ(earned(), before + reward);
        EXPECT_FALSE(Game::Settings()->IsSoundMuted());
        EXPECT_EQ(world.TimeScale(), timeScale);
    }
};

TEST_F(Adverts, AFilmPaysForGoingOnBehindACheckpoint) {
    GoTo("Tropical02");
    Drive(1);
    PassCheckpoint();
    // Leaves the player dead, so the function below starts at 0 and becomes 1 once the film has
    // brought him back.
    Truck().ForceAntennaBreak(0);
    player.Wait(2);
    Watch(
        "adRespawnButton", [&] { return Stage().PlayerIsDead() ? 0 : 1; }, 1);
    EXPECT_TRUE(Stage().IsWaitingForRespawnStart());
}

TEST_F(Adverts, AFilmDoublesTheGift) {
    GoHome();
    player.Press("giftButton");
    player.Wait(1);
    // The gems are first counted with the gift already open, so 500 is what the film alone must
    // add.
    Watch(
        "doubleButton", [&] { return Gems(); }, 500);
}

TEST_F(Adverts, GemsForAFilmPauseAfterSoMany) {
    GoHome();
    AdsManager& ads = *Game::AdsManager();
    const int reward = ads.m_w2eReward;
    Watch(
        "BottomBar/bar/adButton", [&] { return Gems(); }, reward);
    // Starts at 1 because Watch has already seen one film through; the three that came to nothing
    // don't count. With a limit of 5, four more follow.
    for (int films = 1; films < ads.m_w2eNumberOfAdsBeforeCooldown; ++films) {
        // Answers the popup left by the film before, which would otherwise stand in front of the
        // key.
        player.Press("ConfirmPopup/frame/titleText/answers/confirmButton");
        player.Wait(2);
        EXPECT_TRUE(ads.IsW2EAvailable());
        player.Press("BottomBar/bar/adButton");
        player.Wait(7);
    }
    // The tolerance of 0.1 hours, or 6 minutes, covers the time that has passed since the last
    // film.
    EXPECT_NEAR(ads.TimeToNextAd().TotalHours(), ads.m_w2eCooldownTime, 0.1);
    const int before = Gems();
    player.Press("ConfirmPopup/frame/titleText/answers/confirmButton");
    player.Wait(2);
    // The key may still be there during the pause; what matters is that pressing it pays nothing.
    player.Press("BottomBar/bar/adButton");
    player.Wait(7);
    EXPECT_EQ(Gems(), before);
    ads.ParseABTestData();  // remote values that come later don't forget the pause
    EXPECT_FALSE(ads.IsW2EAvailable());
}

TEST(AdvertsForChildren, HaveNoKeys) {
    // The process number keeps test runs that go on at the same time out of each other's files.
    const std::string files = testing::TempDir() + "child" + std::to_string(getpid());
    std::filesystem::create_directories(files);
    // Has to be written before PlayedRace is made from this folder, which is why this test doesn't
    // use the fixture.
    WriteFile(files + "/engine.json", R"({"PlayerAgeGroup": 0})");
    PlayedRace race(files);
    race.player.Press("TermsOfServicePopup/frame/frame/confirmButton");
    for (const auto& [screen, key] : {std::pair(ScreenNames::MainScreen, "BottomBar/bar/adButton"),
                                      {ScreenNames::VehicleSelect, "VehicleSelect/adButton"}}) {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, screen);
        race.player.Wait(2);
        EXPECT_FALSE(race.player.IsSeen(key)) << key;
    }
    std::filesystem::remove_all(files);
}

TEST_F(Adverts, AFilmPaysForAnUpgrade) {
    Drive(0.5);
    // The word class is needed because the fixture's Truck() hides the type of the same name.
    class Truck& truck = *Game::Player()->LoadedTruck();
    truck.IncrementUpgradeLevel(UpgradePart::Speed);  // while all parts are new, chance says whether one is offered
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::VehicleSelect);
    player.Wait(2);
    for (UIUpgrade* panel : world.FindAll<UIUpgrade>()) {
        // The first panel with an offer is enough: the test returns after it, and reaching the end
        // of the loop means that there was none.
        if (!panel->WatchToEarnActive()) continue;
        panel->OnUpgradeClicked();
        player.Wait(1);
        const UpgradePart part = panel->m_upgradePart;
        Watch(
            "watchAdToUpgradeButton", [&] { return truck.CurrentUpgradeLevel(part); }, 1);
        return;
    }
    FAIL() << "no upgrade is offered for a film";
}

// --- After a race

struct AfterRace : Adverts {
    // With these limits an advert is due after the very first race. The short drive at the end
    // leaves each test in a race that Finish can end.
    AfterRace() {
        AdsManager& ads = *Game::AdsManager();
        ads.m_numSessionsBeforeFirstInterstitial = 1;
        ads.m_numRacesBetweenInterstitial = 1;
        ads.m_timeBetweenInterstitial = 0;
        Drive(0.5);
    }
    bool IsOnWayToRace() const { return IsOn(ScreenNames::LevelSelect) || IsOn(ScreenNames::VehicleSelect); }
    void OfferCrates() {
        AdsManager& ads = *Game::AdsManager();
        // Puts the adverts that come by themselves out of reach, as one of them could take the
        // crate's place. Callers still have to check that the popup is open.
        ads.m_numSessionsBeforeFirstInterstitial = 99;
        ads.m_rewardPopupEnabled = true;
        ads.m_minLevelForRewardedPopups = 0;
        ads.m_numRacesBetweenRewardPopups = 1;
        ads.m_gemsAwarded = 80;
        AnalyticsCollector::SetIntStat("NumSessions", 2, false);
        Finish();
        Game::Player()->PlayerOffers()->SetHasShownOfferThisSession(true);  // it would come first
        player.Press("continueButton");
        player.Wait(1);
    }
};

struct Ending {
    const char *name, *outcome;
    // Whether the showing counts as seen. One closed early does; one that failed or stayed silent
    // does not.
    bool isSeen;
};
struct ByItself : AfterRace, testing::WithParamInterface<Ending> {};

TEST_P(ByItself, LeadsOnAndComesAgainAfterMoreRaces) {
    Finish();
    Decide("Interstitial", GetParam().outcome);
    ASSERT_TRUE(Game::AdsManager()->ShouldShowInterstitial());
    player.Press("continueButton");
    // Checked before any time passes: the way to the next race must wait for the advert.
    EXPECT_FALSE(IsOnWayToRace());
    EXPECT_TRUE(Game::Settings()->IsSoundMuted());
    player.Wait(13);
    EXPECT_TRUE(IsOnWayToRace());
    EXPECT_FALSE(Game::Settings()->IsSoundMuted());
    // A seen advert starts the count of races again, while one that never appeared remains due.
    EXPECT_EQ(Game::AdsManager()->ShouldShowInterstitial(), !GetParam().isSeen);
    // One race between adverts is the limit set in AfterRace, so a single start makes the next one
    // due.
    AnalyticsCollector::Get()->RaceStarted();
    EXPECT_TRUE(Game::AdsManager()->ShouldShowInterstitial());
}

INSTANTIATE_TEST_SUITE_P(Advert, ByItself,
                         testing::Values(Ending{"Watched", "succeed", true}, Ending{"ClosedEarly", "cancel", true},
                                         Ending{"Failed", "fail DisplayFailed", false},
                                         Ending{"Silent", "silent", false}),
                         [](const auto& row) { return row.param.name; });

TEST_F(AfterRace, AVideoThatCannotBeLoadedMeanwhileDisturbsNoAdvert) {
    Finish();
    player.Press("continueButton");
    player.Wait(1);
    ASSERT_TRUE(AdsManager::IsAdShowing());
    // Reports an error from outside while another advert is on. The screen must neither move on
    // early nor get stuck, and the advert must still count.
    VorlaAds::Get()->ErrorOccured(VorlaAds::ShowAdResult::AdProviderError, {});
    player.Wait(1);
    EXPECT_FALSE(IsOnWayToRace());
    EXPECT_TRUE(Waits(13, [&] { return IsOnWayToRace(); }));
    EXPECT_FALSE(Game::AdsManager()->ShouldShowInterstitial()) << "it was seen";
}

TEST_F(Adverts, TheBannerBelongsToRacesOfThoseWhoNeverPaid) {
    const auto isBannerSeen = [&] { return player.IsSeen("PhoneBanner"); };
    Game::Player()->PlayerOffers()->SetHasShownOfferThisSession(true);  // or it comes up by itself
    GoHome();
    player.Press("gasPedalButton");
    ASSERT_TRUE(Waits(2, [&] { return IsOn(ScreenNames::RaceScreen); }));
    player.Wait(0.5);
    ASSERT_TRUE(isBannerSeen());
    player.Strike(Key::Escape);  // from the start line back home
    ASSERT_TRUE(Waits(2, [&] { return IsOn(ScreenNames::MainScreen); }));
    EXPECT_FALSE(isBannerSeen());

    player.Wait(2);
    player.Press("gasPedalButton");
    ASSERT_TRUE(Waits(2, [&] { return isBannerSeen(); }));
    // Bought in the middle of a race, so the banner has to go without a change of screen.
    Game::IAPManager()->StartPurchase("noads");
    EXPECT_TRUE(Waits(2, [&] { return !isBannerSeen(); }));
}

TEST_F(AfterRace, ACrateIsOfferedAndPaysForAFilm) {
    OfferCrates();
    ASSERT_TRUE(IsOpen(PopupNames::TimedOfferPopup));
    player.Picture("crate");
    const std::string coins = Game::Player()->LoadedTruck()->CurrencyName();
    const int gemsBefore = Gems(), coinsBefore = Game::Currency()->GetBalance(coins);
    // Read from the popup, so the sum paid is held against the sum shown. stoi stops at the first
    // character that is no digit: "1,200" would give 1 and fail the check below.
    const int offered = std::stoi(player.TextOf("vehicleCurrencyText"));
    EXPECT_GE(offered, 200);
    player.Press("watchButton");
    EXPECT_TRUE(Waits(7, [&] { return !IsOpen(PopupNames::TimedOfferPopup); }));
    // The 80 is the m_gemsAwarded set in OfferCrates; change them together.
    EXPECT_EQ(Gems(), gemsBefore + 80);
    EXPECT_EQ(Game::Currency()->GetBalance(coins), coinsBefore + offered);
    player.Wait(1);
    EXPECT_TRUE(IsOnWayToRace());
    EXPECT_FALSE(Game::Settings()->IsSoundMuted());
    EXPECT_EQ(Game::AdsManager()->m_numRewardPopupsShown, 1);
}

TEST_F(AfterRace, ReturnLeadsPastTheCrate) {
    OfferCrates();
    ASSERT_TRUE(IsOpen(PopupNames::TimedOfferPopup));
    player.Strike(Key::Return);
    EXPECT_TRUE(Waits(2, [&] { return IsOnWayToRace(); }));
}

TEST_F(AfterRace, WhoWantsCratesAgainAfterAllGoesOnGettingThem) {
    OfferCrates();
    player.Find("disableAdsToggle").Find<UIToggle>()->SetIsOn(true);
    // The toggle is still on as the popup closes, and the setting is checked after that.
    Game::ScreenManager()->FindScreen(PopupNames::TimedOfferPopup)->Close();
    player.Wait(1);
    ASSERT_TRUE(Game::Settings()->DisableRewardPopup());
    Game::Settings()->SetDisableRewardPopup(false);  // in the options
    VorlaScreenManager::OpenPopup(PopupNames::TimedOfferPopup);
    player.Wait(1);
    // Nobody touches the toggle this time. Had it kept its old state, closing would switch the
    // crates off again.
    Game::ScreenManager()->FindScreen(PopupNames::TimedOfferPopup)->Close();
    EXPECT_FALSE(Game::Settings()->DisableRewardPopup());
}

TEST_F(AfterRace, TheCrateLeavesByItselfButNotDuringItsFilm) {
    OfferCrates();
    ASSERT_TRUE(IsOpen(PopupNames::TimedOfferPopup));
    player.Wait(25);
    // The film ends 8 s after the press. The popup must still be there at 7 s, with the film
    // running, and be gone at 13 s.
    Decide("Rewarded", "after 8 cancel");
    player.Press("watchButton");
    player.Wait(7);
    EXPECT_TRUE(IsOpen(PopupNames::TimedOfferPopup));
    player.Wait(6);
    EXPECT_FALSE(IsOpen(PopupNames::TimedOfferPopup));
    EXPECT_TRUE(IsOnWayToRace());
    // The film and the popup's end both belong to one showing, which must be counted once.
    EXPECT_EQ(Game::AdsManager()->m_numRewardPopupsShown, 1);
    EXPECT_FALSE(Game::AdsManager()->CanShowTimeRewardPopup()) << "one a race";
}

}  // namespace
