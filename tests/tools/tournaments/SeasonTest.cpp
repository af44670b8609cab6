// A season as a player lives it, through the game's own screens, with the service
// at the other end of real HTTP.
#include <gmock/gmock.h>

#include <chrono>
#include <cmath>
#include <thread>

#include "engine/base/Clock.h"
#include "engine/base/TextForms.h"
#include "engine/scene/Template.h"
#include "engine/ui/ScreenDriver.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/StageInfo.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "tools/tournaments/TournamentService.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/VorlaScreenManager.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// A game in a test world, brought past boot and terms of service, with helpers that press real
// buttons and wait for what follows. The order of the members matters: the driver is built on the
// world, and the listener writes into the errors, so it comes after them and goes before them.
struct PlayedSeason : testing::Test {
    TestPhone phone;
    TestClock clock;
    World world;
    ScreenDriver player{world};
    std::vector<std::string> errors;
    LogListener onLog{[this](const LogLine& line) {
        if (line.kind >= LogKind::Error) errors.push_back(line.text);
    }};

    // Arguments and save file have to be in place before the Boot scene loads, since booting is
    // what reads the game in. The wait for the main screen is an EXPECT because a constructor
    // can't use ASSERT, which returns from its function.
    PlayedSeason() {
        TheHost().arguments = {"-skiptutorial", "-unlockAll"};
        phone.Write("save.dat", "{}");
        OpenTournaments(world);
        LoadSceneFile("Boot");
        EXPECT_TRUE(Waits(20, [&] { return IsOn(ScreenNames::MainScreen); }));
        Pass(2);
        Game::Get()->AcceptTermsOfService(false, false, "");
        EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, PopupNames::TermsOfServicePopup);
        Pass(1);
        // A known balance lets the tests name sums: one more try costs 20, so 1000 becomes 980.
        // What was logged as an error during boot is dropped right after, so that a test can
        // compare the list with an empty one.
        Game::Currency()->SetBalance(Currency::k_premium, 1000);
        errors.clear();
    }

    // The clock of the wall goes with the frames; the service answers from threads that need some time, too.
    void Frame() {
        // World and clock must take the same step, or the game's time and the time of day drift
        // apart. Each frame is a thirtieth of a second for the game but may take little more than
        // the millisecond of real sleep, which is what the service's threads get to answer in.
        world.Frame(1 / 30.0);
        clock.Advance(1 / 30.0);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // The seconds are those of the game, so 10 means about 300 frames. The condition is asked
    // before each frame, so one that holds already costs no time, and once more at the end. It is
    // therefore called many times and must change nothing.
    bool Waits(double seconds, const std::function<bool()>& isOver) {
        for (double time = 0; time < seconds && !isOver(); time += 1 / 30.0) Frame();
        return isOver();
    }
    // Jumps the clock without running a frame, so nothing that happens per frame takes place in
    // between. The game then gets the new time as if the server had sent it. Skip(0) only hands
    // over the time.
    void Skip(double seconds) {  // the game asks the server for the time when it comes back
        clock.Advance(seconds);
        Game::Get()->ParseResponseForServerTime(ValueMap{{"serverTime", FormatServerDate(UtcNow())}});
    }
    // The condition never holds, so the full time goes by in frames. Use it where something must
    // settle, or where a test wants to show that nothing happens.
    void Pass(double seconds) {
        Waits(seconds, [] { return false; });
    }
    bool IsOpen(PopupNames popup) const {
        const VorlaScreenBase* screen = Game::ScreenManager()->FindScreen(popup);
        return screen && screen->IsOpen();
    }
    // During boot there may be no screen manager yet, and the constructor asks already then, so
    // null counts as not being there. The screen must be the current one and open as well.
    bool IsOn(ScreenNames screen) const {
        const VorlaScreenBase* current = Game::ScreenManager() ? Game::ScreenManager()->CurrentScreen() : nullptr;
        return current && current->ScreenName() == screen && current->IsOpen();
    }
    // What a screen holds, however deep: Find(ScreenNames::Pvp, "raceButton")
    std::string Find(EnumValue screen, const std::string& name) const {
        const VorlaScreenBase* shown = Game::ScreenManager()->FindScreen(screen);
        const Object* found = shown ? shown->GetObject().FindInTree(name) : nullptr;
        return found ? found->Path() : name;
    }
    bool IsSeen(EnumValue screen, const std::string& name) const { return player.IsSeen(Find(screen, name)); }
    std::string TextOf(EnumValue screen, const std::string& name) const { return player.TextOf(Find(screen, name)); }
    // Waits until the element is seen and the gate for presses is open, because a press that comes
    // too soon after another is refused. The path is looked up again after the pause, right before
    // the press. A failed wait ends this helper, not the test that called it.
    void Press(EnumValue screen, const std::string& name) {
        ASSERT_TRUE(Waits(20, [&] { return IsSeen(screen, name) && GestureController::AcceptsPresses(); }))
            << name << " isn't there; on the screen: " << testing::PrintToString(player.Texts())
            << "\nErrors: " << testing::PrintToString(errors);
        Pass(0.5);
        player.Press(Find(screen, name));
    }
    // Confirms a popup and tells whether it has closed. It returns a value, so it can't use ASSERT
    // and adds its failure by hand; callers wrap it in ASSERT_TRUE to stop there. Two calls in a
    // row answer two popups of the same name one after the other.
    bool Answer(PopupNames popup) {
        if (!Waits(10, [&] { return IsOpen(popup); })) {
            ADD_FAILURE() << EnumName(popup)
                          << " doesn't open; on the screen: " << testing::PrintToString(player.Texts());
            return false;
        }
        Press(popup, "confirmButton");
        return Waits(5, [&] { return !IsOpen(popup); });
    }

    MultiplayerManager& Manager() { return *Game::MultiplayerManager(); }
    int Balance(std::string_view name) { return Game::Currency()->GetBalance(name); }
    // Being on the screen isn't enough: the hub can be the current screen while it still loads.
    // The race button is the sign that it can be used.
    bool IsHubReady() { return IsOn(ScreenNames::Pvp) && IsSeen(ScreenNames::Pvp, "raceButton"); }
    void GoToHub() {
        Press(ScreenNames::MainScreen, "key");
        ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    }
    // Goes from the hub through the vehicle selection to the start line. The truck must not be
    // resting, or the second button leads nowhere. The race itself begins later, with the gas.
    void StartRace() {
        Press(ScreenNames::Pvp, "raceButton");
        Press(ScreenNames::VehicleSelect, "raceButton");
        ASSERT_TRUE(Waits(30, [&] { return IsOn(ScreenNames::HUDPvP); }));
        Pass(1);
    }
    void WakeTruckAndStartRace() {  // for gems, since it rests
        Press(ScreenNames::Pvp, "raceButton");
        Press(ScreenNames::VehicleSelect, "staminaButton");
        ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
        // The panel goes some time after the popup has closed. Until then the truck still rests
        // and the race button would do nothing.
        ASSERT_TRUE(Waits(10, [&] { return !IsSeen(ScreenNames::VehicleSelect, "cooldownPanel"); }));
        Press(ScreenNames::VehicleSelect, "raceButton");
        ASSERT_TRUE(Waits(30, [&] { return IsOn(ScreenNames::HUDPvP); }));
        Pass(1);
    }
    // Loses a race from its start line. The gas comes first, so that the race has begun and some
    // way is driven; then the fuel death is triggered directly, which saves driving until the tank
    // is empty.
    void Crash() {
        const int finger = player.Hold(Find(ScreenNames::HUDPvP, "gas"));
        Pass(2);
        player.Release(finger);
        Game::Level()->PlayerTruckController()->TriggerOutOfFuelDeath();
        ASSERT_TRUE(Waits(10, [&] { return IsOn(ScreenNames::ResultsPvP2); }));
    }
    // The finger stays on the gas until the results are shown, since the truck still has to drive
    // the rest of the way after the move. The wait is an EXPECT, so that the finger is released
    // even if it fails.
    void Win() {
        const int finger = player.Hold(Find(ScreenNames::HUDPvP, "gas"));
        Pass(1);
        Game::Level()->MovePlayer(1000);  // to the last section
        EXPECT_TRUE(Waits(20, [&] { return IsOn(ScreenNames::ResultsPvP2); }));
        player.Release(finger);
    }
};

TEST_F(PlayedSeason, EndsInTimeThoughItBeganWithTheClockAYearAhead) {
    // The second step undoes the first: the clock goes a year ahead and then back to where it was.
    // Each time the remaining time must be worked out anew from the server's time and not carried
    // over from the other clock.
    for (const double days : {365, -365}) {
        clock.m_utc = clock.m_utc + TimeSpan::FromDays(days);
        Skip(0);
        Manager().SyncStatus({});
        Pass(2);
        // A new season has 20 minutes left, which is why other tests skip 21 * 60 seconds to get
        // past its end. The tolerance of 0.1 minutes is 6 seconds, more than the 2 that have just
        // passed.
        EXPECT_NEAR(Manager().TimeRemaining().TotalMinutes(), 20, 0.1) << days;
    }
}

TEST_F(PlayedSeason, FromTheFirstChallengeToThePrize) {
    GoToHub();
    ASSERT_TRUE(Answer(PopupNames::PopupFreeStamina));
    ASSERT_TRUE(Waits(5, [&] { return Balance(Currency::k_stamina) == 2; }));

    // A race against a ghost that really drives, and a lost one.
    StartRace();
    // The reference is used again after the crash, while the results are shown and the level is
    // still there. It isn't used after the retry.
    const Level& level = *Game::Level();
    // What the level has loaded must agree with what the manager has announced: stage, rival's
    // truck, distance and name.
    EXPECT_EQ(level.StageInfo()->m_id, Manager().m_stageId);
    ASSERT_TRUE(level.OpponentTruck());
    EXPECT_EQ(level.OpponentTruck()->Name(), Manager().m_opponentVehicle);
    EXPECT_EQ(level.OpponentRaceRecorder()->RaceDistance(), Manager().m_opponentDistance);
    EXPECT_EQ(TextOf(ScreenNames::HUDPvP, "name"), Manager().m_opponentName);
    Crash();
    // The gas was held for 2 seconds. A ghost that merely stood at the start would not have come
    // this far along the course.
    EXPECT_GT(level.OpponentTruck()->CourseDistance(), 3);
    EXPECT_FALSE(Manager().PlayerWonLevel());

    // Once more, for gems, and won.
    Press(ScreenNames::ResultsPvP2, "retryButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    ASSERT_TRUE(Waits(20, [&] { return IsOn(ScreenNames::HUDPvP); }));
    EXPECT_EQ(Balance(Currency::k_premium), 980);
    Pass(1);
    Win();
    EXPECT_TRUE(Manager().PlayerWonLevel());
    Press(ScreenNames::ResultsPvP2, "continueButton");
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_EQ(Manager().m_winStreak, 1);
    EXPECT_GT(Manager().CurrentScore(), 0);

    // The truck rests. A can of fuel wakes it, and the streak grows.
    Press(ScreenNames::Pvp, "raceButton");
    ASSERT_TRUE(Waits(10, [&] { return IsSeen(ScreenNames::VehicleSelect, "cooldownPanel"); }));
    Press(ScreenNames::VehicleSelect, "raceButton");
    // A second in which a race that wrongly started would have left this screen.
    Pass(1);
    EXPECT_TRUE(IsOn(ScreenNames::VehicleSelect)) << "it still rests";
    Press(ScreenNames::VehicleSelect, "staminaButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    ASSERT_TRUE(Waits(10, [&] { return !IsSeen(ScreenNames::VehicleSelect, "cooldownPanel"); }));
    // Two cans came with the first popup, and waking the truck has used one.
    EXPECT_EQ(Balance(Currency::k_stamina), 1);
    Press(ScreenNames::VehicleSelect, "raceButton");
    ASSERT_TRUE(Waits(30, [&] { return IsOn(ScreenNames::HUDPvP); }));
    Pass(1);
    Win();
    Press(ScreenNames::ResultsPvP2, "continueButton");
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_EQ(Manager().m_winStreak, 2);

    // The season ends while he looks at the table. Later there is a prize, and a new season.
    const int gems = Balance(Currency::k_premium);
    // Place and gems are noted before the season ends, because the prize is worked out from the
    // place at its end. The place has to be asserted first, since it becomes an index: place 2
    // reads k_prizes[1], which is 300, and a place beyond 3 would read past the array.
    const int place = Manager().LeaderboardPosition();  // the others race, too
    ASSERT_LE(place, 3);
    constexpr int k_prizes[] = {500, 300, 200};
    // Ends the season at once, without moving the clock.
    world.Service<Phone>().SetNext("Tournament.SeasonEnds", "succeed");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    ASSERT_TRUE(Waits(20, [&] { return IsOn(ScreenNames::MainScreen); }));
    EXPECT_FALSE(Manager().IsInMultiplayer());
    EXPECT_EQ(Game::Level()->StageInfo()->m_id, 1) << "where he was before";
    EXPECT_EQ(TextOf(OverlayNames::TopBar, "levelNumber"), "1");
    Skip(60);
    Press(ScreenNames::MainScreen, "key");
    ASSERT_TRUE(Waits(20, [&] { return IsOpen(PopupNames::Popup_TournamentEnd); }));
    EXPECT_EQ(TextOf(PopupNames::Popup_TournamentEnd, "placeText"), "#" + std::to_string(place));
    ASSERT_TRUE(Answer(PopupNames::Popup_TournamentEnd));
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_EQ(Balance(Currency::k_premium), gems + k_prizes[place - 1]);
    EXPECT_EQ(Manager().m_season, 2);
    EXPECT_EQ(Manager().m_league, League::Stone);
    // Whichever of the three places it was, it brings exactly one medal, so the sum is checked and
    // not the kind.
    EXPECT_EQ(Manager().m_goldMedals + Manager().m_silverMedals + Manager().m_bronzeMedals, 1);
    EXPECT_EQ(errors, std::vector<std::string>()) << "game and service count alike";
}

TEST_F(PlayedSeason, IsOpenUntilItsLastDay) {
    GoToHub();
    ASSERT_TRUE(Answer(PopupNames::PopupFreeStamina));

    // From the start line the pause key leads back, and nothing has happened.
    const int stage = Manager().m_stageId;
    // No gas is given, so the race never begins. That is why Escape leads straight to the hub
    // without a question, and why the truck isn't resting and can start again right below.
    StartRace();
    player.Strike(Key::Escape);
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_EQ(Manager().m_stageId, stage);
    EXPECT_FALSE(Manager().HasAnyVehiclesInCooldown());

    // One won race leads the table, but not for good.
    StartRace();
    Win();
    Press(ScreenNames::ResultsPvP2, "continueButton");
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_EQ(Manager().m_winStreak, 1);
    EXPECT_EQ(Manager().LeaderboardPosition(), 1);

    // For money comes another rival, with another run.
    const float time = Manager().m_opponentTime;
    const std::string name = Manager().m_opponentName;
    Press(ScreenNames::Pvp, "refreshOpponentButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    ASSERT_TRUE(Waits(10, [&] { return Manager().m_opponentName != name; }));
    EXPECT_GT(std::abs(Manager().m_opponentTime - time), 0.02f);

    // Whoever quits a race has lost it, and is asked first. A film pays for another try.
    WakeTruckAndStartRace();
    // The gas is what makes the difference: once the race has begun, Escape opens the pause popup,
    // while on the start line it would lead back to the hub.
    const auto driveAndPause = [&] {
        const int finger = player.Hold(Find(ScreenNames::HUDPvP, "gas"));
        Pass(1);
        player.Release(finger);
        Pass(0.5);
        player.Strike(Key::Escape);
    };
    driveAndPause();
    Press(PopupNames::PausePopup, "watchToEarnButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup)) << "he is thanked";
    // Both must have happened before the next drive: the race is back on its start line and the
    // popup has gone. Then game time has to run at its normal rate again, or the truck would not
    // move.
    ASSERT_TRUE(Waits(20, [&] { return !Game::Level()->HasRaceStarted() && !IsOpen(PopupNames::PausePopup); }));
    Pass(1);
    EXPECT_EQ(world.TimeScale(), 1);
    driveAndPause();
    Press(PopupNames::PausePopup, "quitButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    // Fifteen of the season's 20 minutes: long enough for the others to overtake him, short enough
    // that the season is still open and the hub can be reached.
    Skip(15 * 60);
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_EQ(Manager().m_winStreak, 0);
    EXPECT_GT(Manager().LeaderboardPosition(), 1) << "the others have raced on";
    EXPECT_EQ(errors, std::vector<std::string>());
}

TEST_F(PlayedSeason, EachPopupLeadsOnWithoutAConnectionToo) {
    // The second of frames after the change gives the game time to notice it before the next
    // press.
    const auto connect = [&](const char* outcome) {
        world.Service<Phone>().SetNext("Network.Connect", outcome);
        Pass(1);
    };
    // The counterpart to Answer: it leaves a popup by its cancel button and waits until it has
    // closed.
    const auto giveUp = [&](PopupNames popup) {
        ASSERT_TRUE(Waits(10, [&] { return IsOpen(popup); }));
        Press(popup, "cancelButton");
        ASSERT_TRUE(Waits(5, [&] { return !IsOpen(popup); }));
    };
    GoToHub();
    // The popup must be open before the connection goes, since the hub needs the connection to get
    // this far.
    ASSERT_TRUE(Waits(10, [&] { return IsOpen(PopupNames::PopupFreeStamina); }));
    connect("fail");
    ASSERT_TRUE(Answer(PopupNames::PopupFreeStamina));
    giveUp(PopupNames::Popup_NoNetwork);
    giveUp(PopupNames::ConfirmPopup);
    ASSERT_TRUE(Waits(20, [&] { return IsOn(ScreenNames::MainScreen); }));
    connect("succeed");

    // The season ends while the hub still loads.
    for (const char* answer : {"succeed", "after 5 succeed"}) world.Service<Phone>().SetNext("Server.Answer", answer);
    Press(ScreenNames::MainScreen, "key");
    ASSERT_TRUE(Waits(10, [&] { return IsOn(ScreenNames::Pvp); }));
    Pass(1);
    Skip(21 * 60);
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    ASSERT_TRUE(Waits(20, [&] { return IsOn(ScreenNames::MainScreen); }));

    // The prize waits until there is a connection again.
    Press(ScreenNames::MainScreen, "key");
    ASSERT_TRUE(Waits(20, [&] { return IsOpen(PopupNames::Popup_TournamentEnd); }));
    connect("fail");
    // Pressed without Answer, because this popup doesn't close by itself: the one about the
    // missing network comes first, and both are gone only after that is cancelled.
    Press(PopupNames::Popup_TournamentEnd, "confirmButton");
    giveUp(PopupNames::Popup_NoNetwork);
    ASSERT_TRUE(Waits(5, [&] { return !IsOpen(PopupNames::Popup_TournamentEnd); }));
    connect("succeed");
    Press(ScreenNames::MainScreen, "key");
    ASSERT_TRUE(Answer(PopupNames::Popup_TournamentEnd));
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
}

// Whatever was open when it ended closes with it, and nobody pays for what it can't give any more.
TEST_F(PlayedSeason, EndsBeneathAnyPopup) {
    Phone& services = world.Service<Phone>();
    // Each round ends the same way: the message about the end is confirmed, the main screen comes,
    // and no popup is left over from before.
    const auto leave = [&] {
        ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
        ASSERT_TRUE(Waits(20, [&] { return IsOn(ScreenNames::MainScreen); }));
        Pass(1);
        EXPECT_FALSE(Game::ScreenManager()->IsAnyPopupOpen());
    };
    const auto end = [&] {
        services.SetNext("Tournament.SeasonEnds", "succeed");
        Pass(1);
    };
    // Opens the prize popup but leaves it unanswered, so that the caller can look at its words or
    // let more time pass.
    const auto claim = [&] {
        Skip(15);
        Press(ScreenNames::MainScreen, "key");
        ASSERT_TRUE(Waits(20, [&] { return IsOpen(PopupNames::Popup_TournamentEnd); }));
        Pass(1);
    };
    GoToHub();
    ASSERT_TRUE(Waits(10, [&] { return IsOpen(PopupNames::PopupFreeStamina); }));
    end();
    leave();

    claim();
    EXPECT_THAT(player.Texts(), AllOf(Contains("Continue"), Not(Contains("Claim")))) << "he hasn't won anything";
    ASSERT_TRUE(Answer(PopupNames::Popup_TournamentEnd));
    ASSERT_TRUE(Answer(PopupNames::PopupFreeStamina));
    // The second round: the popup beneath is the one about the network, and the season runs out by
    // the clock. The connection must be back before the next claim, which needs the service.
    services.SetNext("Network.Connect", "fail");
    Pass(1);
    Press(ScreenNames::Pvp, "refreshOpponentButton");
    ASSERT_TRUE(Waits(10, [&] { return IsOpen(PopupNames::Popup_NoNetwork); }));
    Skip(21 * 60);
    leave();
    services.SetNext("Network.Connect", "succeed");
    Pass(1);

    claim();
    ASSERT_TRUE(Answer(PopupNames::Popup_TournamentEnd));
    ASSERT_TRUE(Answer(PopupNames::PopupFreeStamina));
    StartRace();
    Win();
    Press(ScreenNames::ResultsPvP2, "continueButton");
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    // The won race has left the truck resting, so the price on this screen leads to a question
    // whether to pay. The gems are noted while that question is open.
    Press(ScreenNames::Pvp, "raceButton");
    Press(ScreenNames::VehicleSelect, "premiumCostText");
    ASSERT_TRUE(Waits(10, [&] { return IsOpen(PopupNames::ConfirmPopup); }));
    const int gems = Balance(Currency::k_premium);
    end();
    // The press meets the popup of a season that is already over. Nothing may be taken for it, and
    // the message about the end still has to come, which leave() answers.
    Press(PopupNames::ConfirmPopup, "confirmButton");  // to pay for a truck that rests no longer
    Pass(1);
    leave();
    EXPECT_EQ(Balance(Currency::k_premium), gems);

    // The next one ends while he looks at his prize, which he gets all the same, and once.
    claim();
    EXPECT_THAT(player.Texts(), Contains("Claim"));
    Skip(21 * 60);
    // Pressed directly through the driver, without the waits of Press; claim() has already given
    // the popup a second to settle. The sum must be the first prize of 500 exactly, so a prize
    // paid twice would show.
    player.Press(Find(PopupNames::Popup_TournamentEnd, "confirmButton"));
    EXPECT_TRUE(Waits(10, [&] { return !IsOpen(PopupNames::Popup_TournamentEnd); }));
    EXPECT_EQ(Balance(Currency::k_premium), gems + 500);
}

TEST_F(PlayedSeason, IsToldOnceOfARaceThatComesTooLate) {
    GoToHub();
    ASSERT_TRUE(Answer(PopupNames::PopupFreeStamina));
    StartRace();
    Crash();
    // The race is over, but its result goes out with the continue button, and by then 21 minutes
    // have passed. The service answers 409, HTTP's Conflict.
    Skip(21 * 60);
    Press(ScreenNames::ResultsPvP2, "continueButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    Press(ScreenNames::MainScreen, "key");
    ASSERT_TRUE(Answer(PopupNames::Popup_TournamentEnd));
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    // Matches a list of exactly one error, so a second attempt to send the same result would fail
    // the test.
    EXPECT_THAT(errors, ElementsAre(HasSubstr("Error ending race on server 409")));
}

TEST_F(PlayedSeason, CountsARaceThatEndedInTimeAlsoForWhoWantsToTryAgain) {
    GoToHub();
    ASSERT_TRUE(Answer(PopupNames::PopupFreeStamina));
    StartRace();
    Crash();
    // The season ends while the results are on the screen. Unlike in the test before, no error may
    // follow: a result sent after the end would be refused and show up in the list.
    world.Service<Phone>().SetNext("Tournament.SeasonEnds", "succeed");
    Pass(1);
    Press(ScreenNames::ResultsPvP2, "retryButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    Skip(20);
    Press(ScreenNames::MainScreen, "key");
    ASSERT_TRUE(Answer(PopupNames::Popup_TournamentEnd));
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_EQ(errors, std::vector<std::string>()) << "told too late, it is refused";
}

// Gems for a rival, a rest or another try are there again when the season ends before a race has made use of them.
TEST_F(PlayedSeason, GivesBackWhatNoRaceHasUsed) {
    GoToHub();
    ASSERT_TRUE(Answer(PopupNames::PopupFreeStamina));
    const int gems = Balance(Currency::k_premium);
    Press(ScreenNames::Pvp, "refreshOpponentButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    // The price is taken some time after the popup has closed. The test waits for that, or the sum
    // noted below might miss it.
    ASSERT_TRUE(Waits(5, [&] { return Balance(Currency::k_premium) < gems; }));
    StartRace();
    Crash();
    // What the rival alone has cost, so that the next check can show that the retry was charged on
    // top of it.
    const int paid = gems - Balance(Currency::k_premium);
    Press(ScreenNames::ResultsPvP2, "retryButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    ASSERT_TRUE(Waits(20, [&] { return IsOn(ScreenNames::HUDPvP); }));
    EXPECT_GT(gems - Balance(Currency::k_premium), paid);
    Crash();
    Skip(21 * 60);
    Press(ScreenNames::ResultsPvP2, "continueButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    // The balance must be exactly what it was before both payments. The gems may come back a
    // little after the popup has closed, so the test waits for them.
    EXPECT_TRUE(Waits(5, [&] { return Balance(Currency::k_premium) == gems; })) << Balance(Currency::k_premium);
}

// Another try is paid when it was driven to its end: not when it is left on its start line, or on the way.
TEST_F(PlayedSeason, TakesGemsOnlyForTriesThatWereDriven) {
    GoToHub();
    ASSERT_TRUE(Answer(PopupNames::PopupFreeStamina));
    const int gems = Balance(Currency::k_premium);
    // Loses the race at hand, pays for another try and stops on its start line. Each round expects
    // gems - 20 and not a falling sum, because the 20 of the round before must have come back by
    // then. That also means that waking the truck in between takes none of these gems.
    const auto loseAndPay = [&] {
        Crash();
        Press(ScreenNames::ResultsPvP2, "retryButton");
        ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
        ASSERT_TRUE(Waits(20, [&] { return IsOn(ScreenNames::HUDPvP); }));
        Pass(1);
        EXPECT_EQ(Balance(Currency::k_premium), gems - 20);
    };
    StartRace();
    loseAndPay();
    player.Strike(Key::Escape);
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_EQ(Balance(Currency::k_premium), gems);
    EXPECT_GT(Manager().CurrentScore(), 0) << "the race before it counts";

    WakeTruckAndStartRace();
    loseAndPay();
    // Here the try has begun, so Escape asks first and quitting goes through the pause popup. The
    // 20 come back all the same.
    const int finger = player.Hold(Find(ScreenNames::HUDPvP, "gas"));
    Pass(1);
    player.Release(finger);
    Pass(0.5);
    player.Strike(Key::Escape);
    Press(PopupNames::PausePopup, "quitButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_EQ(Balance(Currency::k_premium), gems);

    WakeTruckAndStartRace();
    loseAndPay();
    // This try is driven to its end, so its price stays paid: 1000 would end as 980.
    Crash();
    Press(ScreenNames::ResultsPvP2, "continueButton");
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_EQ(Balance(Currency::k_premium), gems - 20);
}

// Whatever the service does, the player can try again or leave.
TEST_F(PlayedSeason, SurvivesAServiceThatFails) {
    Phone& services = world.Service<Phone>();
    // Queues that many refusals, one for each of the next requests. HTTP's 503 means that the
    // service is unavailable. The numbers used below follow how many requests a step makes, so
    // they depend on how the game repeats them.
    const auto fail = [&](int times) {
        for (int i = 0; i < times; ++i) services.SetNext("Server.Answer", "fail 503");
    };
    fail(1);
    Press(ScreenNames::MainScreen, "key");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup)) << "the tournaments can't be reached";
    fail(0);
    Press(ScreenNames::MainScreen, "key");
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    ASSERT_TRUE(Answer(PopupNames::PopupFreeStamina));
    Pass(1);

    // His ghost is lost on the way, and so is the start. Then he comes; then another one races for him.
    const auto isTheOneToBeat = [&] {
        return std::abs(Game::Level()->OpponentRaceRecorder()->RaceTime() - Manager().m_opponentTime) < 0.02f;
    };
    Press(ScreenNames::Pvp, "raceButton");
    // Lets the screen finish opening, so that the queued failures meet the requests of the next
    // press.
    Pass(1);
    fail(3);
    Press(ScreenNames::VehicleSelect, "raceButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    // Taken after the failed start, to show that the second press still brings the same rival.
    const float time = Manager().m_opponentTime;
    Press(ScreenNames::VehicleSelect, "raceButton");
    ASSERT_TRUE(Waits(30, [&] { return IsOn(ScreenNames::HUDPvP); }));
    Pass(1);
    EXPECT_TRUE(isTheOneToBeat());
    EXPECT_NEAR(Manager().m_opponentTime, time, 0.02);
    player.Strike(Key::Escape);
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    Press(ScreenNames::Pvp, "raceButton");
    Pass(1);
    // One failure costs the ghost but not the start. The race begins with a replacement, whose
    // time must differ from the first one's by more than the tolerance.
    fail(1);
    Press(ScreenNames::VehicleSelect, "raceButton");
    ASSERT_TRUE(Waits(30, [&] { return IsOn(ScreenNames::HUDPvP); }));
    ASSERT_TRUE(Game::Level()->OpponentTruck());
    EXPECT_TRUE(isTheOneToBeat());
    EXPECT_GT(std::abs(Manager().m_opponentTime - time), 0.02f);
    Pass(1);

    // An advert pays for another try, also when that doesn't start at first. He is thanked before he drives.
    Crash();
    fail(2);
    Press(ScreenNames::ResultsPvP2, "adRetryButton");
    // Two popups of the same name follow each other: thanks for the advert, then the message that
    // the race couldn't start. He is still on the results and can press again.
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup)) << "the race hasn't started";
    Press(ScreenNames::ResultsPvP2, "adRetryButton");
    ASSERT_TRUE(Waits(10, [&] { return IsOpen(PopupNames::ConfirmPopup); }));
    // The popup is left open for a second to show that the race waits for his answer.
    Pass(1);
    EXPECT_TRUE(IsOn(ScreenNames::ResultsPvP2));
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    ASSERT_TRUE(Waits(20, [&] { return IsOn(ScreenNames::HUDPvP); }));
    Pass(1);

    // The result doesn't arrive at first.
    Crash();
    Pass(4);
    // Without gems the retry can't be paid, so the popup about that must come instead of a race.
    Game::Currency()->SetBalance(Currency::k_premium, 0);
    Press(ScreenNames::ResultsPvP2, "retryButton");
    ASSERT_TRUE(Waits(5, [&] { return IsOpen(PopupNames::NotEnoughPopup); }));
    Pass(0.5);
    player.Strike(Key::Escape);  // the other keys work again
    Pass(0.5);
    fail(2);
    Press(ScreenNames::ResultsPvP2, "continueButton");
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    Press(ScreenNames::ResultsPvP2, "continueButton");
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
    EXPECT_GT(Manager().CurrentScore(), 0);

    // He leaves a prize that can't be claimed, and finds it again.
    Skip(21 * 60);
    ASSERT_TRUE(Answer(PopupNames::ConfirmPopup));
    Press(ScreenNames::MainScreen, "key");
    ASSERT_TRUE(Waits(20, [&] { return IsOpen(PopupNames::Popup_TournamentEnd); }));
    fail(2);
    // The claim fails, and its message is left by the cancel button. That must close the prize
    // popup too and make the manager drop the prize. The service still has it, so the next press
    // on the key brings it back.
    Press(PopupNames::Popup_TournamentEnd, "confirmButton");
    ASSERT_TRUE(Waits(10, [&] { return IsOpen(PopupNames::ConfirmPopup); }));
    Press(PopupNames::ConfirmPopup, "cancelButton");
    ASSERT_TRUE(Waits(10, [&] { return !IsOpen(PopupNames::Popup_TournamentEnd); }));
    EXPECT_FALSE(Manager().HasEndOfTournamentRewards())
        << "or a service that has forgotten it would bar the way for ever";
    Press(ScreenNames::MainScreen, "key");
    ASSERT_TRUE(Answer(PopupNames::Popup_TournamentEnd));
    ASSERT_TRUE(Waits(20, [&] { return IsHubReady(); }));
}

}  // namespace
