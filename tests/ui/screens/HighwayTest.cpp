// Plays the card road as a player does, in the whole game.
#include <algorithm>
#include <array>
#include <cmath>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/Random.h"
#include "engine/base/TextForms.h"
#include "engine/physics/Body.h"
#include "engine/ui/UIControls.h"
#include "game/progression/StageInfo.h"
#include "game/progression/highway/HighwayCalculator.h"
#include "game/progression/highway/HighwayEventCode.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/highway/HighwayScene.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/shell/Save.h"
#include "game/vehicle/TruckLibrary.h"
#include "phone/Phone.h"
#include "phone/RemoteValues.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/screens/PlayedRace.h"

namespace {

using Rules = HighwayCalculator;

// Plays the card road by its buttons: Enter goes there from the main screen, Pick uncovers a card
// and Continue leads to the next mile. What a mile holds is drawn from the clock, which the tests
// own, so MakeNextMile can look for a moment with the wanted outcome. The screens and the bare
// rules share one stored run, kept as text under k_stateKey. Rulebook below builds on this and
// works with that text and the rules directly, without pressing cards.
struct Highway : PlayedRace {
    TestClock clock;  // decides what is drawn

    // The road opens only when its stage has been driven, so the first stages are marked as
    // completed before the main screen is shown with its button.
    Highway() {
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        for (const auto& stage : Game::SetLibrary()->Stages()) {
            if (stage->m_id <= 2) stage->DebugSetCompleted(true);
        }
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
        player.Wait(1);
    }
    HighwayManager& Manager() const { return *Game::HighwayManager(); }
    const HighwayManager::HighwayState& Run() const { return Manager().CurrentState(); }
    int Nuts() const { return Game::Currency()->GetBalance(Currency::k_workshop); }

    // Expects the main screen and a help popup on entering. A failed ASSERT leaves only this
    // helper, not the test that called it.
    void Enter() {
        player.Press("highwayButton");
        ASSERT_TRUE(Waits(3, [&] { return IsOpen(PopupNames::HighwayHelpPopup); }));
        player.Wait(0.5);
        player.Press("HighwayHelpPopup/frame/confirmButton");
    }
    // The first card speaks for all: it can be pressed only when the cards have been dealt.
    bool IsDealt() const { return player.Find("card1/button").Find<UISelectable>()->Interactable(); }
    // Cards count from 1 to 4. The wait afterwards leaves time for the card to be uncovered, so
    // callers can look at the result or press on at once.
    void Pick(int card) {
        ASSERT_TRUE(Waits(10, [&] { return IsDealt(); })) << "mile " << Run().currentStep;
        player.Wait(0.3);
        player.Press("card" + std::to_string(card) + "/button");
        player.Wait(2.3);
    }
    void Continue() { player.Press("continueButton"); }

    // Turns the clock to a moment at which the next mile ends so.
    void MakeNextMile(bool isLost) {
        const std::string run = VorlaPlayerPrefs::GetString(Rules::k_stateKey);
        for (int i = 0; i < 1000; ++i) {
            clock.Advance(0.001);
            Rules trial;
            const bool isRight = trial.Continue()["state"]["currentStepLost"].AsBool() == isLost;
            // The trial has stored its own next mile, so the run is put back before anything else,
            // also after the trial that fits. Otherwise each try would start one mile further on.
            VorlaPlayerPrefs::SetString(Rules::k_stateKey, run);
            if (isRight) return;
        }
        FAIL() << "no such mile";
    }
};

TEST(Highway, APrizeIsWonBankedAndPaidOnce) {
    Highway road;
    Game::SetLibrary()->Stages()[2]->SetIsUnlocked(true);  // the road leads back to the last one
    road.Enter();
    road.Pick(2);
    // A copy, since the current prize belongs to the next mile as soon as the run continues.
    const HighwayManager::HighwayPrize won = road.Run().currentPrize;
    EXPECT_TRUE(road.player.IsSeen("continueButton"));
    road.MakeNextMile(false);
    road.Continue();
    EXPECT_EQ(road.Run().currentStep, 2);
    EXPECT_EQ(road.Run().cumulativePreviousPrizes.m_prizeAmounts, won.m_prizeAmounts);
    // This card is uncovered but not banked: claiming now pays the prizes of the miles before,
    // that is, only the first card.
    road.Pick(1);

    road.player.Press("claimButton");
    road.player.Wait(0.7);
    road.player.Press("ConfirmPopup/frame/titleText/answers/confirmButton");
    ASSERT_TRUE(road.Waits(2, [&] { return road.IsOpen(PopupNames::HighwayRewardPopup); }));
    // The purses start empty here, so each balance has to equal the prize itself.
    for (const auto& [currency, amount] : won.m_prizeAmounts)
        EXPECT_EQ(Game::Currency()->GetBalance(currency), amount) << currency << ", without the second mile's card";
    // Sends the event that pays the prizes a second time, as a quick second press would.
    EventRouter::Global().RouteEvent(HighwayEventCode::AwardAllPrizes);
    for (const auto& [currency, amount] : won.m_prizeAmounts)
        EXPECT_EQ(Game::Currency()->GetBalance(currency), amount) << "a second press pays nothing";

    road.player.Wait(0.7);
    road.player.Press("HighwayRewardPopup/frame/confirmButton");
    ASSERT_TRUE(road.Waits(10, [&] { return road.IsOn(ScreenNames::MainScreen); }));
    road.player.Wait(1.2);
    // The road nearly stops time while cards are chosen, and the way back has to undo this, or the
    // next race would stand still.
    EXPECT_EQ(road.world.TimeScale(), 1);
    EXPECT_TRUE(Game::Player()->LoadedTruck()->TruckController()->GetObject().IsActive());
    EXPECT_EQ(road.player.TextOf("levelNumber"), "3");
    EXPECT_TRUE(road.player.IsSeen("highwayButton/timerObject"));
    // The 24 hours count from the start of the run, so a little less than a whole day is left by
    // now.
    EXPECT_EQ(road.player.TextOf("timerText").substr(0, 3), "23:");
    EXPECT_FALSE(road.player.Find("highwayButton").Find<UISelectable>()->Interactable());
    EXPECT_EQ(road.errors, std::vector<std::string>());
}

TEST(Highway, ARoadblockIsBoughtOffOrEndsTheRun) {
    Highway road;
    // Enough for the free roadblock and the one for 200, which leaves 50, but not for the third at
    // 1000.
    Game::Currency()->SetBalance(Currency::k_premium, 250);
    road.Enter();
    road.Pick(1);
    // The outcome is settled when the mile is dealt, not when a card is picked. That is why card 3
    // here and card 2 further down both uncover the roadblock.
    road.MakeNextMile(true);
    road.Continue();
    const int bank = road.Run().cumulativePreviousPrizes.Amount(Currency::k_premium);

    // The first one of a player's life is free, and the mile is dealt again without it.
    road.Pick(3);
    EXPECT_EQ(road.player.TextOf("selectedCards/button/animPanel/amount"), "Roadblock");
    EXPECT_FALSE(road.player.Find("claimButton").Find<UISelectable>()->Interactable());
    road.Continue();
    road.player.Wait(0.7);
    EXPECT_EQ(road.player.TextOf("payButton/value"), "0");
    EXPECT_TRUE(Game::ScreenManager()->IsOverlayOpen(OverlayNames::FTUE_HTW_Bomb));
    road.player.Press("payButton");
    EXPECT_EQ(road.Gems(), 250);
    EXPECT_FALSE(road.Run().currentStepIsRoadblock);
    // Without the roadblock three cards remain: the one that will be won and these two.
    EXPECT_EQ(road.Run().lostPrizesThisStep.size(), 2u);
    road.Pick(3);
    EXPECT_NE(road.player.TextOf("selectedCards/button/animPanel/amount"), "Roadblock");

    // The second costs, and the third more than there is.
    for (const auto& [price, isPaid] : {std::pair(200, true), {1000, false}}) {
        road.MakeNextMile(true);
        road.Continue();
        road.Pick(2);
        road.Continue();
        road.player.Wait(0.7);
        EXPECT_EQ(road.player.TextOf("payButton/value"), std::to_string(price));
        road.player.Press("payButton");
        EXPECT_EQ(road.Gems(), 50);
        EXPECT_EQ(road.Run().currentStepIsRoadblock, !isPaid);
        // After paying, the mile is dealt again and needs a card before the road goes on. After
        // the refusal the store opens instead.
        if (isPaid) road.Pick(1);
    }
    road.player.Wait(0.7);
    EXPECT_TRUE(road.IsOpen(PopupNames::Store)) << "where there are gems";
    road.player.Strike(Key::Escape);
    road.player.Wait(0.7);
    // Visiting the store must not touch the bank. It may have grown since it was noted, as further
    // miles were won, but it can't be smaller.
    EXPECT_GE(road.Run().cumulativePreviousPrizes.Amount(Currency::k_premium), bank);
    road.player.Press("loseButton");
    road.player.Wait(0.7);
    road.player.Press("ConfirmPopup/frame/titleText/answers/confirmButton");
    EXPECT_TRUE(road.Run().ended);
    ASSERT_TRUE(road.Waits(12, [&] { return road.IsOn(ScreenNames::MainScreen); })) << "once the truck has landed";
    EXPECT_EQ(road.Gems(), 50) << "the bank is lost";
    EXPECT_EQ(road.errors, std::vector<std::string>());
}

TEST(Highway, EachMileHasItsCheckpoint) {
    Highway road;
    road.Enter();
    const auto xOf = [&](const char* gate) { return road.player.Find(gate).Position().x; };
    float last = 0;
    for (int mile = 1; mile <= 6; ++mile) {
        // The remainder visits all four places: miles 1 to 6 pick cards 2, 3, 4, 1, 2 and 3.
        const std::string card = "card" + std::to_string(1 + mile % 4);
        road.Pick(1 + mile % 4);
        // A picked card rises 12 units straight above its own place, whichever of the four it was.
        const Vec3 fromItsPlace = road.player.Find("picked").Position() - road.player.Find(card).Position();
        EXPECT_NEAR(fromItsPlace.x, 0, 1) << card << " of mile " << mile;
        EXPECT_NEAR(fromItsPlace.y, 12, 1) << card << " of mile " << mile;
        const auto* scene = road.world.Find<HighwaySceneManager>();
        const float truck = scene->m_truck->RigidBodyNear()->Position().x;
        const char* gate = mile == 5 ? "GateJackpot" : mile == 1 || mile == 3 || mile == 6 ? "GateA" : "GateB";
        EXPECT_LT(std::abs(xOf(gate) - truck), 6) << gate << " of mile " << mile;
        // The distance is measured from where the truck stopped the last time, and for the first
        // mile from 0.
        EXPECT_GT(truck - last, 40);
        EXPECT_LT(truck - last, 110) << "a mile must not drag";
        EXPECT_LT(road.world.TimeScale(), 0.01);
        last = truck;
        // A roadblock would open the question about paying instead of driving on to the next gate.
        road.MakeNextMile(false);
        road.Continue();
    }
    EXPECT_EQ(road.errors, std::vector<std::string>());
}

TEST(Highway, IsClosedUntilItsStageIsDriven) {
    Highway road;
    // Takes back what the constructor has marked, so that the road is closed again.
    for (const auto& stage : Game::SetLibrary()->Stages()) stage->DebugSetCompleted(false);
    road.player.Wait(1.2);
    road.player.Press("highwayButton");
    EXPECT_TRUE(road.Waits(1, [&] { return road.IsOpen(PopupNames::PopupHtWUnlockCriteria); }));
}

TEST(Highway, WhoHearsOfItIsLedThere) {
    Highway road;
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup, ValueList{PopupNames::HighwayUnlockPopup, Value(false)});
    road.player.Wait(0.7);
    road.player.Press("HighwayUnlockPopup/frame/closeButton");
    EXPECT_TRUE(road.Waits(1, [&] { return !road.IsOpen(PopupNames::HighwayUnlockPopup); }));
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::VehicleSelect);  // whose bar doesn't lead there
    road.player.Wait(1);
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup, ValueList{PopupNames::HighwayUnlockPopup, Value(false)});
    road.player.Wait(0.7);
    EXPECT_TRUE(road.player.IsSeen("HighwayUnlockPopup/frame/bodyText")) << "the second time, too";
    road.player.Press("HighwayUnlockPopup/frame/confirmButton");
    road.player.Wait(1.5);
    // The button leads out of the garage to where the overlay points at the way in. Enter then
    // presses the highway button as the player would, and the overlay has to close on arrival.
    EXPECT_TRUE(Game::ScreenManager()->IsOverlayOpen(OverlayNames::FTUE_HTW));
    road.Enter();
    EXPECT_TRUE(road.IsOn(ScreenNames::HighwayScreen));
    EXPECT_FALSE(Game::ScreenManager()->IsOverlayOpen(OverlayNames::FTUE_HTW));
    EXPECT_EQ(road.errors, std::vector<std::string>());
}

// Presses whatever can be seen, several times at once, too. Each run pays once, and the way home is never shut.
TEST(Highway, NoOrderOfPressesLosesMoneyOrTheWay) {
    Highway road;
    // A fixed seed, so that a failure comes back with the same presses.
    Random dice(3);
    Game::Currency()->SetBalance(Currency::k_premium, 1500);
    int banks = 0, abandoned = 0, retries = 0, gems = road.Gems();
    bool isBanked = false;
    // The end of a run doesn't tell whether it was banked or given up. This event comes with
    // banking only, so the flag set here decides which of the two is counted and whether gems are
    // due.
    const RouterSubscription onBank(EventRouter::Global(), [&] { isBanked = true; },
                                    std::vector<EnumValue>{HighwayEventCode::QueryReady_Bank});
    HighwayManager::HighwayState before = road.Run();
    // Keeps its own account of the gems and compares it with the game's before each frame. Even a
    // wait of 0 seconds runs once, so every group of presses is checked. The ASSERT leaves only
    // this lambda, which is why the loop below asks for a fatal failure itself.
    const auto wait = [&](double seconds) {
        for (double time = 0; time <= seconds; time += 1 / 30.0) {
            const HighwayManager::HighwayState& run = road.Run();
            if (!before.ended && run.ended) {
                ++(isBanked ? banks : abandoned);
                if (std::exchange(isBanked, false)) gems += run.cumulativePreviousPrizes.Amount(Currency::k_premium);
            } else if (before.currentStepIsRoadblock && !run.currentStepIsRoadblock && !run.ended && !before.ended) {
                ++retries;
                gems -= before.nextRetryCost;
            }
            ASSERT_EQ(road.Gems(), gems) << "mile " << run.currentStep;
            before = run;
            road.world.Frame(1 / 30.0);
        }
    };
    for (int i = 0; i < 400 && !testing::Test::HasFatalFailure(); ++i) {
        if (road.IsOn(ScreenNames::MainScreen)) {
            // Just over the 24 hours that a run makes the player wait, so the road is open again
            // for the next one.
            const DateTime tomorrow = Game::ServerTime() + TimeSpan::FromHours(24.01);
            if (road.Run().ended)
                Game::Get()->ParseResponseForServerTime(ValueMap{{"serverTime", FormatServerDate(tomorrow)}});
            wait(1.2);
            road.player.Press("highwayButton");
        } else if (road.IsOpen(PopupNames::Store) || dice.Int(0, 20) == 0) {
            road.player.Strike(Key::Escape);
        } else {
            std::vector<Object*> keys;
            for (UISelectable* key : road.world.FindAll<UISelectable>()) {
                Object& object = key->GetObject();
                if (key->IsRunning() && key->Interactable() && ScreenDriver::IsSeen(object) &&
                    object.Name() != "helpButton" && object.Name() != "backButton")
                    keys.push_back(&object);
            }
            // With no key to be seen, max makes the range hold the single index 0, which is the
            // card added on the next line.
            const int chosen = dice.Int(0, std::max(1, static_cast<int>(keys.size())));
            if (keys.empty()) keys.push_back(&road.player.Find("card1"));
            const Vec2 place = RectOf(*keys[static_cast<size_t>(chosen)]).ScreenRect().Centre();
            // The place was worked out once, so repeated taps fall on the same spot even if the
            // first one has opened something else there.
            for (int times = dice.Int(1, 4); times > 0; --times) road.player.Tap(place);
        }
        wait(dice.Int(0, 90) / 30.0);
    }
    // Proves that the random presses really came through each of the three outcomes. Without it, a
    // walk that got stuck early would pass as well.
    EXPECT_GT(banks, 0);
    EXPECT_GT(abandoned, 0);
    EXPECT_GT(retries, 0);
    for (int i = 0; i < 20 && !road.IsOn(ScreenNames::MainScreen); ++i) {
        road.player.Strike(Key::Escape);
        wait(2);
    }
    EXPECT_TRUE(road.IsOn(ScreenNames::MainScreen));
    EXPECT_EQ(road.world.TimeScale(), 1);
    EXPECT_EQ(road.errors, std::vector<std::string>());
}

// The age-verification service is the phone's, over HTTP; its parents say yes after a while.
TEST(Highway, ChildrenNeedAParentsYes) {
    Highway road;
    SetClock(nullptr);
    road.Manager().SetIsUnderAge(true);
    road.player.Press("highwayButton");
    ASSERT_TRUE(road.Waits(30, [&] { return road.IsOpen(PopupNames::ParentalVerificationPopup); }));
    road.player.Wait(0.7);
    const auto type = [&](const char* field, const char* text) {
        road.player.Find(field).Find<UIInputField>()->SetText(text);
    };
    struct Case {
        const char *first, *second, *error;
    };
    // No at sign, a blank, and a domain without a dot are refused as addresses. The last pair is
    // valid twice but differs in a capital letter, so the complaint is about the two not being the
    // same.
    for (const Case& c : {Case{"anna", "anna", "That email address"}, Case{"a b@example.com", "a b@example.com", "That email address"},
                          Case{"anna@example", "anna@example", "That email address"},
                          Case{"anna@example.com", "Anna@example.com", "The two addresses"}}) {
        type("emailInputField", c.first);
        type("emailInputConfirmField", c.second);
        road.player.Press("ParentalVerificationPopup/frame/confirmButton");
        // Only the beginning is compared, as long as the expected text is.
        EXPECT_EQ(road.player.TextOf("emailErrorMessage").substr(0, std::string(c.error).size()), c.error) << c.first;
        road.player.Wait(0.3);
    }
    // A domain with a letter outside ASCII has to be accepted.
    type("emailInputField", "anna@m\u00FCll.example");
    type("emailInputConfirmField", "anna@m\u00FCll.example");
    road.player.Press("ParentalVerificationPopup/frame/confirmButton");
    // Frames alone pass faster than real time, so each one is followed by a real millisecond. That
    // gives the server at least two seconds in all.
    const auto waitForServer = [&](const std::function<bool()>& isOver) {  // which has threads of its own
        for (int i = 0; i < 2000 && !isOver(); ++i) {
            road.world.Frame(1 / 30.0);
            usleep(1000);
        }
        return isOver();
    };
    ASSERT_TRUE(waitForServer([&] { return !road.IsOpen(PopupNames::ParentalVerificationPopup); }));
    EXPECT_FALSE(Player::KwsUserId().empty());

    road.player.Wait(6);
    // The permission arrives after the first popup has closed, so it takes a second press on the
    // button to learn of it.
    road.player.Press("highwayButton");
    ASSERT_TRUE(waitForServer([&] { return road.IsOpen(PopupNames::HighwayParentalUnlockPopup); }));
    EXPECT_TRUE(road.Manager().HasParentalPermission());
    road.player.Wait(0.7);
    road.player.Press("HighwayParentalUnlockPopup/frame/confirmButton");
    EXPECT_TRUE(road.Waits(3, [&] { return road.IsOn(ScreenNames::HighwayScreen); }));
}

// --- The rules alone

struct Rulebook : Highway {
    // Forgets any run that the game has already begun, so that a test's Rules start with a first
    // mile of their own.
    Rulebook() { VorlaPlayerPrefs::DeleteKey(Rules::k_stateKey); }
    // Plays the remote service: the values become the answer to the next fetch and are activated
    // when it has arrived. The second of waiting gives both steps the time to finish.
    void Serve(ValueMap values) {
        auto& remote = world.Service<Phone>().Get<RemoteValues>();
        world.Service<Phone>().SetNext("RemoteValues.Fetch", "succeed " + ToJson(std::move(values)));
        remote.Fetch([&](bool) { remote.Activate([] {}); });
        player.Wait(1);
    }
    // The clock decides the draw, so it has to move before each mile; otherwise miles would be
    // drawn from the same moment.
    Value NextWith(Rules& rules) {
        clock.Advance(0.0137);
        return rules.Continue();
    }
};

TEST(HighwayRules, AStoredMileIsDealtAgainTheSame) {
    Rulebook book;
    Rules rules;
    rules.GetState();
    for (int i = 0; i < 12; ++i) book.NextWith(rules);
    const Value before = rules.StoredState();
    // At another moment a new draw would come out differently. Equal states therefore mean that
    // the run was read back and not dealt anew.
    book.clock.Advance(500);
    Rules later;
    EXPECT_EQ(later.StoredState(), before);
    EXPECT_EQ(later.GetState(), before);
}

TEST(HighwayRules, TheNextRunWaits24HoursFromTheStartOfTheLast) {
    Rulebook book;
    Rules rules;
    rules.GetState();
    const DateTime start = Game::ServerTime();
    const Value ended = rules.FinishRun();
    // An ended run is returned as it is until its day is over; asking for the state must not start
    // the next one early.
    EXPECT_EQ(rules.GetState(), ended);
    EXPECT_FALSE(rules.NeedsReset());
    // A hundredth of an hour is 36 seconds of tolerance. The server time set below lies just as
    // far beyond the 24 hours.
    EXPECT_NEAR((rules.ResetTime() - start).TotalHours(), 24, 0.01);
    Game::Get()->ParseResponseForServerTime(
        ValueMap{{"serverTime", FormatServerDate(start + TimeSpan::FromHours(24.01))}});
    EXPECT_TRUE(rules.NeedsReset());
    const Value fresh = rules.GetState();
    EXPECT_FALSE(fresh["state"]["ended"].AsBool());
    EXPECT_EQ(fresh["state"]["step"].AsInt(), 1);
}

TEST(HighwayRules, RetriesGetDearer) {
    Rulebook book;
    Rules rules;
    // The first entry is the price before any retry, and the ten retries add one each, which makes
    // eleven. From the ninth entry on the price stays at 85000.
    std::vector<int> prices{rules.GetState()["retryPrice"]["hardCurrency1"].AsInt()};
    for (int i = 0; i < 10; ++i) prices.push_back(rules.Retry()["retryPrice"]["hardCurrency1"].AsInt());
    EXPECT_EQ(prices, (std::vector{0, 200, 1000, 4000, 6500, 12000, 28000, 60000, 85000, 85000, 85000}));
}

TEST(HighwayRules, WhatIsOwnedBecomesNuts) {
    Rulebook book;
    // When everything is owned, no card may offer a look any more; each one drawn has to be
    // exchanged.
    Game::CustomisationManager()->SetOwnershipAll(true);
    Rules rules;
    rules.GetState();
    int exchanged = 0;
    for (int mile = 2; mile <= Rules::k_lastMile; ++mile) {
        const Value state = book.NextWith(rules)["state"];
        // A copy of the cards that were not won, to which the won one is added, so the whole deal
        // of the mile is examined.
        ValueList cards = *state["lostPrizes"].List();
        cards.push_back(state["currentPrize"]);
        for (const Value& card : cards) {
            EXPECT_TRUE(card["customisations"].IsNone()) << "mile " << mile;
            if (card["exchanged"].IsNone()) continue;
            ++exchanged;
            const auto item = Game::CustomisationManager()->Data().GetItem(card["exchanged"].AsText());
            // The second currency is the nuts, and the card must pay exactly what the item itself
            // is worth on sale.
            EXPECT_EQ(card["hardCurrency2"].AsInt(), item->m_saleValue);
        }
    }
    // Cards without an exchange are skipped above, so this makes sure that the comparison took
    // place often enough.
    EXPECT_GT(exchanged, 10);
}

TEST(HighwayRules, DamagedRunsAndTablesDoNoHarm) {
    Rulebook book;
    // Broken JSON, a list, a run without a state, an empty state and an impossible step. Each has
    // to count as no run at all and be replaced by a new one at mile 1.
    for (const char* text : {"{", "[]", R"({"retryPrice":{"hardCurrency1":5}})", R"({"state":null})", R"({"state":{"step":-3}})"}) {
        VorlaPlayerPrefs::SetString(Rules::k_stateKey, text);
        Rules rules;
        EXPECT_FALSE(rules.HasCurrentState()) << text;
        EXPECT_EQ(rules.GetState()["state"]["step"].AsInt(), 1) << text;
    }

    using Miles = std::vector<Rules::HighwayStepConfig>;
    const auto table = FromJson<Miles>(VorlaAnalytics::GetABTestAttributeString("HighwayConfig", ""));
    const std::pair<const char*, std::function<void(Miles&)>> faults[] = {
        {"too short", [](Miles& miles) { miles.pop_back(); }},
        {"three cards", [](Miles& miles) { miles[6].cards.pop_back(); }},
        {"an unknown card", [](Miles& miles) { miles[6].cards[0] = "Joker"; }},
        {"a roadblock in front", [](Miles& miles) { std::swap(miles[6].cards[0], miles[6].cards[3]); }},
        {"a roadblock where none is announced", [](Miles& miles) { miles[9].cards[3] = "Roadblock"; }},
        {"a weight without a prize", [](Miles& miles) { miles[6].wildcardPrizes.pop_back(); }},
        {"one prize for two cards", [](Miles& miles) { miles[0].currencyPrizes[0] = 1; }},
        {"a prize that takes away", [](Miles& miles) { miles[6].bigHCValue = -5; }},
    };
    for (const auto& [name, spoil] : faults) {
        // Each fault is applied to a fresh copy, so a refusal can only come from this one change.
        Miles miles = table;
        spoil(miles);
        book.Serve({{"HighwayConfig", ToValue(miles)}});
        Rules rules;
        const Value run = rules.StoredState();
        // A bad table yields no next mile, and the stored run stays as it was, so the player can
        // go on once a good table arrives.
        EXPECT_TRUE(rules.Continue().IsNone()) << name;
        EXPECT_EQ(rules.StoredState(), run) << name;
    }
    // The counter-check: with the unspoiled table the same call succeeds, so it was the faults
    // that were refused.
    book.Serve({{"HighwayConfig", ToValue(table)}});
    EXPECT_FALSE(Rules().Continue().IsNone());
}

// Gems, nuts, crowns, looks, and how rare these are.
using Winnings = std::array<double, 5>;

// What the card at this place of a mile gives on average.
Winnings Promised(const Rules::HighwayStepConfig& mile, size_t card) {
    // Small and big pack of each currency stand side by side, so half the index gives the place in
    // Winnings: packs 0 and 1 are gems, 2 and 3 nuts, 4 and 5 crowns.
    const std::array packs{mile.smallHCValue, mile.bigHCValue,   mile.smallWCValue,
                           mile.bigWCValue,   mile.smallPCValue, mile.bigPCValue};
    const std::string& kind = mile.cards[card];
    Winnings mean{};
    if (kind == "Customisation") {
        mean[3] = 1;
        for (size_t tier = 0; tier < 7; ++tier)
            mean[4] += mile.customisationProbabilities[tier] / 100.0 * (tier == 6 ? 10 : static_cast<double>(tier) + 1);
        return mean;
    }
    // Of two currency cards the second has the tier's second pack.
    const bool isCurrency = kind == "Currency";
    // Counts the currency cards in front of this one: 0 for the first, 1 for the second.
    const auto only = std::count(mile.cards.begin(), mile.cards.begin() + static_cast<ptrdiff_t>(card), "Currency");
    const auto& weights = isCurrency ? mile.currencyPrizeProbabilities : mile.wildcardPrizeProbabilities;
    const auto& prizes = isCurrency ? mile.currencyPrizes : mile.wildcardPrizes;
    for (size_t tier = 0; tier < weights.size(); ++tier) {
        int place = 0;
        for (size_t pack = 0; pack < packs.size(); ++pack) {
            // Each prize is a set of bits, one for each pack. With the value 5, bits 0 and 2 are
            // set: the first currency card gets the small pack of gems, the second the small pack
            // of nuts. Any other card gets all the packs that are set.
            if (!(prizes[tier] >> pack & 1)) continue;
            if (!isCurrency || place++ == only) mean[pack / 2] += weights[tier] / 100.0 * packs[pack];
        }
    }
    return mean;
}

TEST(HighwayRules, TenThousandRunsPayWhatTheTablePromises) {
    constexpr int k_runs = 10000, k_miles = 6;
    Rulebook book;
    const auto table = FromJson<std::vector<Rules::HighwayStepConfig>>(
        VorlaAnalytics::GetABTestAttributeString("HighwayConfig", ""));
    Winnings promised{}, won{}, squares{};
    double promisedLost = 0;
    for (size_t mile = 0; mile < k_miles; ++mile) {
        const bool hasRoadblock = table[mile].cards[3] == "Roadblock";  // whose share falls on the others
        // One card of four is the roadblock, so such a mile is lost in a quarter of the runs.
        promisedLost += hasRoadblock ? 0.25 : 0;
        for (size_t card = 0; card < (hasRoadblock ? 3u : 4u); ++card) {
            const Winnings mean = Promised(table[mile], card);
            // Every place is equally likely, so each card adds a fourth of its mean to the sum, or
            // a third where only three cards hold prizes.
            for (size_t i = 0; i < mean.size(); ++i) promised[i] += mean[i] / (hasRoadblock ? 3 : 4);
        }
    }

    int lost = 0;
    Rules rules;
    for (int run = 0; run < k_runs; ++run) {
        rules.Reset();
        book.clock.Advance(0.0137);
        Winnings sum{};
        for (int mile = 1; mile <= k_miles; ++mile) {
            // The first mile comes with the new run; only the later ones are dealt by Continue.
            const Value state = (mile == 1 ? rules.GetState() : book.NextWith(rules))["state"];
            const Value& prize = state["currentPrize"];
            lost += state["currentStepLost"].AsBool();
            const ValueMap* looks = prize["customisations"].Map();
            // A look that is owned already arrives as an exchange. It is still counted as a look
            // and not as nuts, because the table promises looks and knows nothing of what is
            // owned.
            const std::string look = looks ? looks->begin()->first : prize["exchanged"].AsText();
            if (look.empty()) {
                for (size_t i = 0; i < 3; ++i) sum[i] += prize["hardCurrency" + std::to_string(i + 1)].AsInt();
            } else {
                sum[3] += 1;
                sum[4] += Game::CustomisationManager()->Data().GetItem(look)->m_multiplier;
            }
        }
        for (size_t i = 0; i < sum.size(); ++i) {
            won[i] += sum[i];
            // The sum of the squares is all that is needed to work out the spread afterwards,
            // without keeping every run.
            squares[i] += sum[i] * sum[i];
        }
    }
    for (size_t i = 0; i < won.size(); ++i) {
        // The variance of one run is the mean of the squares less the square of the mean; divided
        // by the number of runs it is that of the average. Four such deviations leave room for
        // chance but not for a wrong weight.
        const double mean = won[i] / k_runs, deviation = std::sqrt((squares[i] / k_runs - mean * mean) / k_runs);
        EXPECT_NEAR(mean, promised[i], 4 * deviation) << "number " << i;
        RecordProperty("won" + std::to_string(i), std::to_string(mean) + " of " + std::to_string(promised[i]));
    }
    // Each mile with a roadblock adds 0.25 times 0.75 to the variance, which sums up to
    // promisedLost times 0.75. With four such miles, for example, one loss per run is expected,
    // and the average may be off by about 0.035.
    const double deviation = std::sqrt(promisedLost * 0.75 / k_runs);
    EXPECT_NEAR(lost / double(k_runs), promisedLost, 4 * deviation);
    RecordProperty("lost", std::to_string(lost / double(k_runs)) + " of " + std::to_string(promisedLost));
}

}  // namespace
