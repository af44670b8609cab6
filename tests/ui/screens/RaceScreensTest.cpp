// What players do with the screens of a race: in order, too fast, and with two fingers.
#include <gmock/gmock.h>
#include <unistd.h>

#include <deque>
#include <random>

#include "engine/base/Files.h"
#include "engine/base/SlowDisk.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIControls.h"
#include "game/ghosts/Leaderboard.h"
#include "game/progression/StageInfo.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/PopupData.h"
#include "ui/screens/PlayedRace.h"

using testing::AllOf;
using testing::Contains;
using testing::IsEmpty;
using testing::Not;

namespace {

// Each test gets a game of its own, booted by the base. It ends with a check of the error list, so
// a test that provokes errors on purpose must clear or filter them before it returns.
class RaceScreens : public testing::Test, protected PlayedRace {
protected:
    ~RaceScreens() override { EXPECT_THAT(errors, IsEmpty()); }

    // Returns when time stands still, since the press alone doesn't promise that. A failed ASSERT
    // leaves this helper but not the test that called it.
    void Pause() {
        player.Press("pauseButton");
        ASSERT_TRUE(Waits(1, [&] { return world.TimeScale() == 0; }));
    }
    bool IsEmptyTankShown() const { return Game::ScreenManager()->IsOverlayOpen(OverlayNames::OutOfFuel); }
    void Finish() {
        // One past the length of the level, so the line is crossed without driving the stage. Six
        // seconds leave room for the three of game time that pass before the results.
        Truck().ResetPosition(false, {Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
        ASSERT_TRUE(Waits(6, [&] { return IsOn(ScreenNames::ResultsSP2); }));
        player.Wait(2);
    }
};

// --- Pausing

TEST_F(RaceScreens, PausingStopsTheRaceUntilItGoesOn) {
    Drive(1);
    Pause();  // at once, with the thumb that was on the gas
    // Read after time has stopped, so it can be compared exactly: the two seconds that follow run
    // frames, but may not add a single step to it.
    const float time = Stage().RaceTime();
    player.Wait(2);
    EXPECT_EQ(Stage().RaceTime(), time);

    player.Press("PausePopup/frame/resumeButton");
    player.Press("PausePopup/frame/restartButton");  // too late: it is closing
    player.Wait(1);
    EXPECT_EQ(world.TimeScale(), 1);
    EXPECT_GT(Stage().RaceTime(), time);
}

TEST_F(RaceScreens, BackOpensAndClosesThePauseWhateverTheHaste) {
    Drive(1);
    for (int i = 0; i < 9; ++i) player.Strike(Key::Escape);
    player.Wait(1);
    // How many of the nine strikes count is left open. What must hold is the pair: time stands
    // still exactly when the window is open.
    const bool isPaused = IsOpen(PopupNames::PausePopup);
    EXPECT_EQ(world.TimeScale(), isPaused ? 0 : 1);
}

TEST_F(RaceScreens, SwitchesOfThePauseShowTheSettingsAndKeepTheVolumes) {
    GameSettings& settings = *Game::Settings();
    // A volume of 0 shows as off and 0.4 as on. Switched on, the music has no volume to return to
    // and gets 0.7; the sounds go from 0.4 to 0 and back to 0.4, so their old volume is kept while
    // they are off.
    settings.SetMusicVolume(0);
    settings.SetSfxVolume(0.4f);
    Drive(0.5);
    Pause();
    EXPECT_FALSE(player.Find("musicToggle").Find<UIToggle>()->IsOn());
    EXPECT_TRUE(player.Find("sfxToggle").Find<UIToggle>()->IsOn());
    EXPECT_FLOAT_EQ(settings.SfxVolume(), 0.4f);
    player.Press("musicToggle");
    player.Press("sfxToggle");
    EXPECT_FLOAT_EQ(settings.MusicVolume(), 0.7f) << "as in a first run";
    EXPECT_EQ(settings.SfxVolume(), 0);
    player.Press("sfxToggle");
    EXPECT_FLOAT_EQ(settings.SfxVolume(), 0.4f);
}

TEST_F(RaceScreens, CrossingTheFinishLineWaitsForNoDisk) {
    Drive(1);
    SlowDisk disk;
    // This write hangs until GoOn. If the finish waited for a write of its own, Waits would not
    // come back; GoOn must come before FinishWriting for the same reason.
    WriteLater("slow", [&] { disk.Wait(); });
    Truck().ResetPosition(false, {Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
    EXPECT_TRUE(Waits(0.2, [&] { return Truck().HasFinished(); }));
    disk.GoOn();
    FinishWriting();
}

TEST_F(RaceScreens, WhoPausesOnTheFinishLineMayStartAgain) {
    Drive(1);
    player.Press("pauseButton");
    Truck().ResetPosition(false, {Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
    ASSERT_TRUE(Waits(1, [&] { return world.TimeScale() == 0; }));
    EXPECT_TRUE(Truck().HasFinished());

    player.Press("PausePopup/frame/restartButton");
    // Longer than the three seconds after which the results come: a restart that left them pending
    // would end on their screen.
    player.Wait(5);
    EXPECT_TRUE(IsOn(ScreenNames::RaceScreen));
    EXPECT_FALSE(Stage().HasRaceStarted());
    EXPECT_TRUE(player.IsSeen("pauseButton"));
    EXPECT_TRUE(player.IsSeen("ghostLabel"));
}

TEST_F(RaceScreens, ResultsComeThreeSecondsOfGameTimeAfterTheFinish) {
    Drive(1);
    Truck().ResetPosition(false, {Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
    // Results are due after 3 seconds of game time. 2.8 have passed here, the next second stands
    // still and adds nothing, so 0.2 are left, well within the 0.5 allowed at the end.
    player.Wait(2.8);
    world.SetTimeScale(0);
    player.Wait(1);
    EXPECT_TRUE(IsOn(ScreenNames::RaceScreen));
    world.SetTimeScale(1);
    EXPECT_TRUE(Waits(0.5, [&] { return IsOn(ScreenNames::ResultsSP2); }));
}

TEST_F(RaceScreens, AThumbThatStaysOnTheGasStartsAgain) {
    // Held through the pause and the restart without being lifted: the press has to count for the
    // new run, too, and its release has to reach the truck.
    const int thumb = player.Hold("RaceScreen/gas");
    player.Wait(1);
    Pause();
    player.Press("PausePopup/frame/restartButton");
    player.Wait(1);
    EXPECT_TRUE(Stage().HasRaceStarted());
    player.Release(thumb);
    EXPECT_FALSE(Truck().RightInput());
}

TEST_F(RaceScreens, TheGhostsNameMakesWayForThePlayersTruck) {
    Drive(0.5);
    const CanvasGroup& name = *player.Find("ghostLabel/card").Find<CanvasGroup>();
    EXPECT_EQ(name.Alpha(), 1);
    const TruckController& ghost = *Stage().OpponentTruckController();
    Truck().ResetPosition(false, {ghost.PlayerPosition(), ghost.PlayerHeight() + 3.5f}, 0, {0, 0}, 0);
    player.Wait(0.05);
    EXPECT_EQ(name.Alpha(), 0);
}

// --- After a crash behind a checkpoint

TEST_F(RaceScreens, GoingOnCostsMoreEachTimeAndIsPaidOnce) {
    Game::Currency()->SetBalance(Currency::k_premium, 100);
    DieBehindCheckpoint();
    EXPECT_EQ(player.TextOf("purchaseRespawnButton/value"), "20");
    // Two fingers on one key and a further press are three chances to pay. The price may be taken
    // once: 100 - 20 = 80.
    const int first = player.Hold("purchaseRespawnButton");
    const int second = player.Hold("purchaseRespawnButton");
    player.Release(first);
    player.Release(second);
    player.Press("purchaseRespawnButton");
    player.Wait(1);
    EXPECT_EQ(Gems(), 80);
    EXPECT_FALSE(Stage().PlayerIsDead());
    EXPECT_TRUE(Stage().IsWaitingForRespawnStart());
    Drive(0.5);
    EXPECT_FALSE(Stage().IsWaitingForRespawnStart());

    DieAgain();
    EXPECT_EQ(player.TextOf("purchaseRespawnButton/value"), "40");
    errors.clear();  // each purchase is offered to a server that isn't there
}

// What the next start finds when the program ends with these files.
int GemsAfterStartWith(const std::string& folder) {
    // Needs a phone and a world of its own, so the caller's game must be gone before. It presses
    // nothing and stops at the first level, after at most 600 frames or 20 seconds, so the balance
    // is what the files gave.
    const TestPhone phone;
    std::filesystem::copy(folder, TheHost().dataFolder,
                          std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
    World world;
    LoadSceneFile("Boot");
    for (int i = 0; i < 600 && !Game::Level(); ++i) world.Frame(1 / 30.0);
    return Game::Currency()->GetBalance(Currency::k_premium);
}

TEST(Respawn, IsPaidForWithTheRestOfTheRunOrNotAtAll) {
    const std::string folder = testing::TempDir() + "respawn" + std::to_string(getpid());
    std::filesystem::create_directories(folder);
    const auto keepFiles = [&](const char* moment) {
        // Writes may still be waiting; copied without them, the folder would show an earlier
        // moment than the one meant.
        FinishWriting();
        std::filesystem::copy(TheHost().dataFolder, folder + moment, std::filesystem::copy_options::recursive);
    };
    {
        // Three copies are compared. In /paid the run was still open, so a start from it undoes
        // the 20 gems: 100. In /over the run has ended and the price stays paid: 80. In /coins the
        // run is open, but a save in its middle has stored the payment together with the coins:
        // 80.
        PlayedRace race;
        Game::Currency()->SetBalance(Currency::k_premium, 100);
        race.DieBehindCheckpoint();
        race.player.Press("purchaseRespawnButton");
        race.player.Wait(1);
        EXPECT_EQ(race.Gems(), 80);
        keepFiles("/paid");
        race.DieAgain();
        // After one respawn in the run the window is Respawn_Popup_I, where the first crash opens
        // Respawn_Popup_C.
        race.player.Press("Respawn_Popup_I/frame/closeButton");
        race.player.Wait(1);
        keepFiles("/over");
    }
    {
        PlayedRace race;
        Game::Currency()->SetBalance(Currency::k_premium, 100);
        race.DieBehindCheckpoint();
        race.player.Press("purchaseRespawnButton");
        race.player.Wait(1);
        Game::Currency()->AddToBalance({"MicroCoins", 5});
        race.world.Pause(true);  // saves the coins
        keepFiles("/coins");
    }
    EXPECT_EQ(GemsAfterStartWith(folder + "/paid"), 100) << "the run is lost";
    EXPECT_EQ(GemsAfterStartWith(folder + "/over"), 80);
    EXPECT_EQ(GemsAfterStartWith(folder + "/coins"), 80) << "which he keeps";
    std::filesystem::remove_all(folder);
}

TEST_F(RaceScreens, TheFurthestPlaceCountsWhereverOneGoesOn) {
    Game::Currency()->SetBalance(Currency::k_premium, 100);
    GoTo("Tropical02");
    Drive(1);
    PassCheckpoint();
    // Twenty metres past the checkpoint, so that a respawn there is a clear step back. The check
    // for more than 10 metres proves that step; without it an unchanged distance would show
    // nothing.
    Beam(Truck().PlayerPosition() + 20);
    DieAgain();
    const float furthest = Truck().CourseDistance();
    player.Press("purchaseRespawnButton");
    player.Wait(1);
    ASSERT_LT(Truck().PlayerPosition(), furthest - 10);
    EXPECT_EQ(Truck().CourseDistance(), furthest);
    Stage().Reset(false);
    EXPECT_EQ(Truck().CourseDistance(), 0);
    errors.clear();  // each purchase is offered to a server that isn't there
}

TEST_F(RaceScreens, WhoLacksGemsIsToldHowMany) {
    // The price is 20. With 5 gems 15 are missing; 10 more leave 5 missing, and the text must
    // follow without a wait; the last 5 make the 20 full, and the window closes by itself onto the
    // question that lay under it.
    Game::Currency()->SetBalance(Currency::k_premium, 5);
    DieBehindCheckpoint();
    player.Press("purchaseRespawnButton");
    player.Wait(0.5);
    EXPECT_EQ(player.TextOf("amount"), "15");
    EXPECT_FALSE(player.IsSeen("confirmButton/value")) << "the way to the store has no price";
    Game::Currency()->AddToBalance({Currency::k_premium, 10});
    EXPECT_EQ(player.TextOf("amount"), "5");
    Game::Currency()->AddToBalance({Currency::k_premium, 5});
    player.Wait(0.5);
    EXPECT_FALSE(IsOpen(PopupNames::NotEnoughPopup));
    EXPECT_TRUE(IsOpen(PopupNames::Respawn_Popup_C));
}

TEST_F(RaceScreens, NothingHidesAWreck) {
    GoTo("Tropical02");
    Drive(1);
    PassCheckpoint();
    EXPECT_TRUE(player.IsSeen("RaceScreen/gas"));
    Truck().ForceAntennaBreak(0);
    player.Wait(0.1);
    EXPECT_FALSE(player.IsSeen("RaceScreen/gas"));
    EXPECT_FALSE(player.IsSeen("RaceScreen/brake"));
    // 1.1 seconds after the crash the keys must still be missing; the tests that wait for 2
    // seconds find them.
    player.Wait(1);
    EXPECT_FALSE(player.IsSeen("purchaseRespawnButton"));  // first one sees what happened
    Stage().Reset(true);
    player.Wait(0.1);
    EXPECT_TRUE(player.IsSeen("RaceScreen/gas"));
}

TEST_F(RaceScreens, WhoCrashedIsToldOfTheAirAndWhoRanDryIsNot) {
    GoTo("Tropical02");
    Drive(1);
    PassCheckpoint();
    const int thumb = player.Hold("RaceScreen/gas");
    player.Frames(2);
    Truck().ForceAntennaBreak(0);
    Waits(1, [&] { return Truck().IsDead(); });
    player.Release(thumb);  // the window may take a moment to load
    player.Wait(2);
    EXPECT_TRUE(player.IsSeen("pedalHint"));
    EXPECT_EQ(player.TextOf("pedalHint"), VorlaCore::Localise("POPUP_TILT_REMINDER_BODY"));
    // Brings the truck back without paying and closes the window by hand, so that the second death
    // can be of another kind.
    Stage().Reset(true);
    Game::ScreenManager()->FindScreen(PopupNames::Respawn_Popup_C)->Close();
    player.Wait(0.5);
    Truck().TriggerOutOfFuelDeath();
    player.Wait(2);
    // An ASSERT, since a missing hint says nothing unless the window itself has come up.
    ASSERT_TRUE(player.IsSeen("purchaseRespawnButton"));
    EXPECT_FALSE(player.IsSeen("pedalHint"));
}

TEST_F(RaceScreens, WhoCrashesWhilePausingIsOnlyAskedWhetherToGoOn) {
    GoTo("Tropical02");
    Drive(1);
    PassCheckpoint();
    // The pause is asked for, and the crash comes right behind it. One window must win: if the
    // pause opened as well, or left time at 0 behind it, the question of the respawn would stand
    // in a stopped game.
    player.Press("pauseButton");
    Truck().ForceAntennaBreak(0);
    player.Wait(2);
    EXPECT_TRUE(IsOpen(PopupNames::Respawn_Popup_C));
    EXPECT_FALSE(IsOpen(PopupNames::PausePopup));
    EXPECT_EQ(world.TimeScale(), 1);
}

// Its window waits until one has seen the crash, and angry thumbs don't.
TEST_F(RaceScreens, NobodyPaysForARespawnBeforeHeSeesItsKeys) {
    GoTo("Tropical02");
    Game::Currency()->SetBalance(Currency::k_premium, 1000);
    Drive(1);
    PassCheckpoint();
    Truck().ForceAntennaBreak(0);
    // The window exists some time before its keys can be seen, and the presses below fall into
    // that gap.
    ASSERT_TRUE(Waits(1, [&] { return Game::ScreenManager()->FindScreen(PopupNames::Respawn_Popup_C); }));
    const char* keys[] = {"purchaseRespawnButton", "adRespawnButton", "Respawn_Popup_C/frame/closeButton"};
    // Goes through the three keys in turn, with Return after each, until the first of them is
    // seen. 1000 gems are plenty for the price, so an unchanged balance can't come from an empty
    // purse.
    for (int i = 0; !player.IsSeen(keys[0]); ++i) {
        player.Press(keys[i % 3]);
        player.Strike(Key::Return);
    }
    player.Wait(0.5);
    EXPECT_EQ(Gems(), 1000);
    EXPECT_TRUE(Truck().IsDead());
    player.Press("purchaseRespawnButton");
    player.Wait(0.5);
    EXPECT_FALSE(Truck().IsDead());
}

TEST(Respawn, LeadsNoChildToTheStore) {
    const std::string installation = testing::TempDir() + "child" + std::to_string(getpid());
    WriteFile(installation + "/engine.json", R"({"PlayerAgeGroup": 0})");
    PlayedRace race(installation);
    // The constructor has copied the files, so the folder may go. A start from files also leaves
    // the terms to the test, which accepts them next.
    std::filesystem::remove_all(installation);
    race.player.Press("TermsOfServicePopup/frame/frame/confirmButton");
    race.player.Wait(1);
    Game::Currency()->SetBalance(Currency::k_premium, 5);
    race.DieBehindCheckpoint();
    race.player.Press("purchaseRespawnButton");
    race.player.Wait(0.5);
    race.player.Picture("child");
    EXPECT_EQ(race.player.TextOf("amount"), "15");
    EXPECT_FALSE(race.player.IsSeen("NotEnoughPopup/frame/keys/confirmButton"));
    // With no confirm button to lead on, Return has to close the window and leave the question of
    // the respawn open.
    race.player.Strike(Key::Return);
    race.player.Wait(0.5);
    EXPECT_FALSE(race.IsOpen(PopupNames::Store));
    EXPECT_FALSE(race.IsOpen(PopupNames::NotEnoughPopup));
    EXPECT_TRUE(race.IsOpen(PopupNames::Respawn_Popup_C));

    // The same window reached another way: the truck costs 300 and 5 gems are there, so 295 are
    // missing, again without the key to the store.
    const UIConfirmPurchasePopupData truck(std::string("Truck"), std::string("Yours?"), 300, {}, {});
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPurchasePopup, truck);
    race.player.Wait(0.5);
    race.player.Press("ConfirmPurchasePopup/frame/titleText/group/confirmButton");
    race.player.Wait(0.5);
    EXPECT_EQ(race.player.TextOf("amount"), "295");
    EXPECT_FALSE(race.player.IsSeen("NotEnoughPopup/frame/keys/confirmButton"));
}

TEST_F(RaceScreens, GivingUpCountsAsOneRun) {
    DieBehindCheckpoint();
    // Read with the window already open, so the one run must be counted when he gives up, however
    // many strikes come on the way.
    const int runs = Stage().StageInfo()->Runs();
    for (int i = 0; i < 30; ++i) player.Strike(Key::Escape);
    player.Press("Respawn_Popup_C/frame/closeButton");
    ASSERT_TRUE(Waits(5, [&] { return IsOn(ScreenNames::ResultsSP2); }));
    EXPECT_EQ(Stage().StageInfo()->Runs(), runs + 1);
    EXPECT_EQ(world.TimeScale(), 1);
}

// Who wants to try again presses what he sees, and each press counts.
TEST_F(RaceScreens, TheNextTryComesSoonAfterACrash) {
    SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
    SaveManager::Current()->m_seenMascotWarning = true;
    GoTo("Tropical02");
    Drive(2);
    Truck().ForceAntennaBreak(0);
    ASSERT_TRUE(Waits(1, [&] { return Truck().IsDead(); }));
    const double crash = world.Time().real;
    // Each key gets one touch of 0.1 seconds, 0.3 after it is seen, and no second try, so a lost
    // touch fails the test. These waits take 1.2 of the 7 seconds; the rest is what the game may
    // use. An offer that turns up is closed, as it could cover the key.
    for (const char* key : {"ResultsSP2/continueButton", "go/raceButton", "QuickStart/gasPedalButton"}) {
        ASSERT_TRUE(Waits(5, [&] { return player.IsSeen(key); })) << key;
        player.Wait(0.3);
        if (IsOpen(PopupNames::SpecialOffer_Popup))
            Game::ScreenManager()->FindScreen(PopupNames::SpecialOffer_Popup)->Close();
        const int thumb = player.Hold(key);
        player.Wait(0.1);
        player.Release(thumb);
    }
    EXPECT_TRUE(Waits(1, [&] { return Stage().HasRaceStarted(); }));
    EXPECT_LT(world.Time().real - crash, 7);
}

TEST_F(RaceScreens, AThumbThatIsThereBeforeTheScreenDrives) {
    GestureController::SetWaitingForScreens(true);
    const int thumb = player.Hold("RaceScreen/gas");
    player.Wait(0.2);
    EXPECT_FALSE(Truck().RightInput());
    // The thumb has not moved since: when the waiting ends, a touch that began during it must
    // count. The switch belongs to the class and not to this game, so it has to be off again
    // before the test ends.
    GestureController::SetWaitingForScreens(false);
    player.Wait(0.2);
    EXPECT_TRUE(Truck().RightInput());
    player.Release(thumb);
    player.Wait(0.1);
    EXPECT_FALSE(Truck().RightInput());
}

// The advice waits for the next crash.
TEST_F(RaceScreens, QuickHandsMeetNoAdviceOnTheStartLine) {
    SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
    SaveManager::Current()->m_seenMascotWarning = true;
    GoTo("Canyon10");
    // Crashes, waits for the results and leaves them. The advice is due both times, so what
    // differs is the time given to it: 0.25 seconds before the race button is pressed, but 1.25
    // after the second crash.
    const auto crash = [&] {
        Drive(1);
        Truck().ForceAntennaBreak(0);
        Waits(6, [&] { return IsOn(ScreenNames::ResultsSP2); });
        EXPECT_TRUE(Stage().StageInfo()->ShouldShowVehicleSignpost());
        player.Wait(0.3);
        player.Press("ResultsSP2/continueButton");
        player.Wait(0.25);
    };
    crash();
    player.Press("go/raceButton");
    player.Wait(2);
    ASSERT_TRUE(IsOn(ScreenNames::MainScreen));
    EXPECT_FALSE(IsOpen(PopupNames::VehicleSignPostPopup));
    player.Press("QuickStart/gasPedalButton");
    player.Wait(1);
    crash();
    player.Wait(1);
    EXPECT_TRUE(IsOpen(PopupNames::VehicleSignPostPopup));
}

// --- What is told on the way

TEST_F(RaceScreens, AStuntOfTheLastRunIsForgottenInTheNext) {
    Drive(0.5);
    EventRouter::Global().RouteEvent(UIEventCode::StuntStart, "StuntWheelie");
    player.Wait(0.3);
    ASSERT_TRUE(player.IsSeen("stuntText"));
    // No event ends the stunt, so the new run itself has to take the text away, within one frame.
    Stage().Reset(false);
    player.Frames(1);
    EXPECT_FALSE(player.IsSeen("stuntText"));
}

TEST_F(RaceScreens, TheStartLineSpeaksOfWhatThePlayerUses) {
    EXPECT_TRUE(player.IsSeen("forFingers"));
    EXPECT_FALSE(player.IsSeen("forKeys"));
    player.Strike(Key::Down);
    player.Frames(2);
    EXPECT_TRUE(player.IsSeen("forKeys"));
    EXPECT_FALSE(player.IsSeen("forFingers"));
}

// Who never crashed learns it before the first leap that asks for it, whatever his thumb holds.
TEST_F(RaceScreens, WhatThePedalsDoInTheAirIsToldWhereItIsNeeded) {
    SaveManager::Current()->m_onboardingStep = OnBoardingStep::Pedals3Pending;
    const auto isTold = [] { return Game::ScreenManager()->IsOverlayOpen(OverlayNames::HudFtueOverlay); };
    GoTo("Tropical02");
    EXPECT_FALSE(isTold());
    // The thumb is down before the new stage loads. The lesson must still appear and hold the race
    // back, and a fresh press after the release both starts the race and ends the lesson.
    const int thumb = player.Hold("RaceScreen/gas");
    GoTo("Tropical03");
    EXPECT_TRUE(isTold());
    EXPECT_FALSE(Stage().HasRaceStarted());
    player.Release(thumb);
    Drive(1);
    EXPECT_TRUE(Stage().HasRaceStarted());
    EXPECT_FALSE(isTold());
    Finish();
    GoTo("Tropical03");
    EXPECT_FALSE(isTold());
}

// --- Without fuel

TEST_F(RaceScreens, AnEmptyTankAsksWhetherToGiveUp) {
    Drive(0.5);
    // A tank of 0.1, filled to the brim, is empty within half a second of gas; this reaches the
    // question without a long drive.
    Truck().m_maxFuel = 0.1f;
    Truck().RefillFuel();
    Drive(0.5);
    player.Wait(0.5);
    ASSERT_TRUE(player.IsSeen("OutOfFuel"));
    Truck().m_maxFuel = 50;
    Truck().RefillFuel();  // rolled to a can
    player.Wait(0.5);
    EXPECT_FALSE(player.IsSeen("OutOfFuel"));

    Truck().m_maxFuel = 0.1f;
    Truck().RefillFuel();
    Drive(0.5);
    player.Wait(0.5);
    player.Press("OutOfFuel/dark/confirmButton");
    player.Wait(0.5);
    EXPECT_EQ(Truck().CauseOfDeath(), Player::CauseOfDeath::NoFuel);
}

TEST_F(RaceScreens, AWinnerIsNotAskedWhetherToGiveUp) {
    Drive(0.5);
    Truck().m_maxFuel = 0.1f;
    Truck().RefillFuel();
    Drive(0.5);
    ASSERT_TRUE(IsEmptyTankShown());
    Truck().ResetPosition(false, {Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
    EXPECT_TRUE(Waits(0.5, [&] { return Truck().HasFinished() && !IsEmptyTankShown(); }));
    // Here a timeout is the success: for a whole second the question may not come back, not even
    // for one frame.
    EXPECT_FALSE(Waits(1, [&] { return IsEmptyTankShown(); }));
}

// The garage may have shown another truck last.
TEST_F(RaceScreens, TheCounterShowsTheCoinsThatAreCollected) {
    Game::Player()->SetLastPreviewedTruck(Game::TruckLibrary()->GetTruck("Monster"));
    Game::Currency()->SetBalance("MicroCoins", 123);
    EXPECT_EQ(player.TextOf("truckAnim/coinText"), "123");
}

// --- Boosts

TEST_F(RaceScreens, ABoostIsUsedUpWhenItHasRun) {
    Game::Player()->SetIsTurboEnabled(true);
    Game::Player()->LoadedTruck()->SetUnlockedPrestigeLevel(2);
    Game::Player()->LoadedTruck()->SetSelectedPrestigeLevel(2);
    // Sets the race up again after the turbo and the prestige level are changed, so that the new
    // run starts with two boosts.
    Stage().Reset(false);
    player.Wait(0.5);
    EXPECT_EQ(player.TextOf("turbo"), "x2");

    // The second press comes while the first boost runs and must not spend another: the counter
    // stays at x2 until the boost is over, then shows x1, with one boost used.
    player.Press("turbo");  // starts the race, too
    player.Press("turbo");
    EXPECT_TRUE(Stage().HasRaceStarted());
    EXPECT_TRUE(Truck().IsBoosting());
    EXPECT_EQ(player.TextOf("turbo"), "x2");
    const auto isOnAntenna = [&](const char* mascot) { return Truck().GetObject().FindInTree(mascot)->IsActive(); };
    ASSERT_TRUE(Waits(0.1, [&] { return isOnAntenna("MascotSupercharged"); }));
    EXPECT_FALSE(isOnAntenna("MascotDefault"));
    ASSERT_TRUE(Waits(20, [&] { return !Truck().IsBoosting(); }));
    player.Wait(1);
    EXPECT_FALSE(isOnAntenna("MascotSupercharged"));
    EXPECT_TRUE(isOnAntenna("MascotDefault"));
    EXPECT_EQ(player.TextOf("turbo"), "x1");
    EXPECT_EQ(Stage().NumBoostsUsed(), 1);
}

// --- Results

TEST_F(RaceScreens, OvertakingAGhostPaysOnce) {
    Drive(1);
    Finish();
    const int before = Gems();
    EXPECT_EQ(player.TextOf("pbText"), "0:01");
    // However the rewards are taken, by a press, by themselves or by leaving in haste, the sum
    // must be 30 + 60 + 120 = 210. A second finish on the same stage adds nothing.
    player.Press("rewardButton");  // one now, the others come by themselves
    player.Press("rewardButton");
    EXPECT_GT(Gems(), before);
    player.Wait(0.3);
    player.Press("continueButton");
    player.Press("continueButton");
    const int rewards = 30 + 60 + 120;
    ASSERT_TRUE(GoesOnToRace());
    EXPECT_EQ(Gems(), before + rewards);

    GoTo("Tropical01");
    Drive(1);
    Finish();
    ASSERT_TRUE(GoesOnToRace());
    EXPECT_EQ(Gems(), before + rewards);
}

TEST_F(RaceScreens, OvertakingAGhostPaysWhoeverLeavesTheGameNow) {
    Drive(1);
    const int before = Gems();
    Truck().ResetPosition(false, {Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
    ASSERT_TRUE(Waits(1, [&] { return Truck().HasFinished(); }));
    // Leaving the game right after the line, before the results, has to pay at once; the results
    // that follow must not pay again.
    world.Pause(true);
    const int after = Gems();
    EXPECT_GT(after, before);
    world.Pause(false);
    ASSERT_TRUE(Waits(6, [&] { return IsOn(ScreenNames::ResultsSP2); }));
    ASSERT_TRUE(GoesOnToRace());
    EXPECT_EQ(Gems(), after);
}

TEST(KilledOnTheResults, OvertakingAGhostHasPaidOnce) {
    const std::string disk = testing::TempDir() + "killed" + std::to_string(getpid());
    int before = 0;
    const auto finish = [](PlayedRace& race) {
        race.Drive(1);
        race.Truck().ResetPosition(false, {race.Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
        // Handed back as a bool, because an ASSERT can't stand in a lambda that returns a value.
        const bool isDone = race.Waits(6, [&] { return race.IsOn(ScreenNames::ResultsSP2); });
        race.player.Wait(2);
        return isDone;
    };
    {
        PlayedRace race;
        race.Stage().StageInfo()->Leaderboard()->IssueAllRewards();  // its file knows only ranks of before the race
        before = race.Gems();
        ASSERT_TRUE(finish(race));
        // The copy is what a phone would hold if the game were killed while the results are shown:
        // the writes are done, but nobody has pressed a key.
        FinishWriting();
        std::filesystem::copy(TheHost().dataFolder, disk, std::filesystem::copy_options::recursive);
    }
    const int rewards = 30 + 60 + 120;
    PlayedRace next(disk);
    std::filesystem::remove_all(disk);
    EXPECT_EQ(next.Gems(), before + rewards);
    EXPECT_TRUE(next.IsOn(ScreenNames::LevelSelect)) << "where the next stage opens";
    ASSERT_TRUE(next.GoesOnToRace());
    next.GoTo("Tropical01");
    ASSERT_TRUE(finish(next));
    ASSERT_TRUE(next.GoesOnToRace());
    EXPECT_EQ(next.Gems(), before + rewards);
}

TEST_F(RaceScreens, ReturnLeadsOnWhoeverDroveWithKeys) {
    player.Hands().Press(Key::Right);
    player.Wait(1);
    player.Hands().Release(Key::Right);
    Finish();
    player.Strike(Key::Return);
    EXPECT_TRUE(Waits(2, [&] { return IsOn(ScreenNames::LevelSelect); }));
}

TEST_F(RaceScreens, ReturnLeadsOnWhoeverStillHoldsTheGas) {
    player.Hands().Press(Key::Right);
    player.Wait(1);
    Stage().SetNormalCurrencyCollected(57);
    Finish();
    EXPECT_EQ(player.TextOf("coinsText"), "+57");
    player.Strike(Key::Return);
    EXPECT_TRUE(Waits(2, [&] { return IsOn(ScreenNames::LevelSelect); }));
    player.Hands().Release(Key::Right);
}

TEST_F(RaceScreens, ReturnLeadsOnAfterTheMouse) {
    // Pressed before the finish, the key may not skip the results; it counts once it has been let
    // go and struck anew, even when the last touch was a tap on an empty place.
    player.Hands().Press(Key::Return);
    Drive(1);
    Finish();
    EXPECT_TRUE(IsOn(ScreenNames::ResultsSP2)) << "the key was down before";
    player.Hands().Release(Key::Return);
    player.Tap({5, 5});  // where nothing is
    player.Strike(Key::Return);
    EXPECT_TRUE(Waits(2, [&] { return IsOn(ScreenNames::LevelSelect); }));
}

TEST_F(RaceScreens, HammeringOnTheGasSkipsNoResults) {
    Drive(1);
    // Taken while the pedal is there, since the taps go on at the same point after it is gone,
    // where keys of the results may lie.
    const Vec2 gas = player.MiddleOf("RaceScreen/gas");
    Truck().ResetPosition(false, {Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
    for (int i = 0; i < 300 && !IsOn(ScreenNames::ResultsSP2); ++i) player.Tap(gas);
    // At 30 frames a second, 12 taps in 0.8 seconds are two frames a tap; the 300 above are thus
    // at most 20 seconds, ample for results due after three.
    for (int i = 0; i < 12; ++i) player.Tap(gas);  // for 0.8 s more
    EXPECT_TRUE(IsOn(ScreenNames::ResultsSP2));
}

TEST_F(RaceScreens, ResultsCountTheCoinsOfTheTruckThatWasDriven) {
    for (const char* truck : {"Monster", "Buggy"}) {
        Game::Player()->LoadTruck(truck, false);
        GoTo("Tropical01");
        Drive(1);
        Stage().SetNormalCurrencyCollected(5);
        Finish();
        const UIImage* coin = player.Find("ResultsSP2/coinsPanel/image").Find<UIImage>();
        EXPECT_EQ(coin->SharedMaterial()->GetColour("_Color"), Game::Player()->LoadedTruck()->GetColour()) << truck;
        ASSERT_TRUE(GoesOnToRace());
    }
}

TEST_F(RaceScreens, ResultsTellWhatOpensTheNextStage) {
    DieBehindCheckpoint();
    player.Press("Respawn_Popup_C/frame/closeButton");
    ASSERT_TRUE(Waits(5, [&] { return IsOn(ScreenNames::ResultsSP2); }));
    const char* goal = "ResultsSP2/goalPanel/goalText";
    EXPECT_EQ(player.TextOf(goal), "Finish this level to unlock LEVEL 3 Coconut Bridge");
    // Unlocked by hand, so finishing the first stage has nothing left to open, and the goal speaks
    // of the stage after.
    Game::SetLibrary()->FindStageByName("Tropical02")->SetIsUnlocked(true);
    GoTo("Tropical01");
    Drive(1);
    Finish();
    EXPECT_EQ(player.TextOf(goal), "LEVEL 3 Coconut Bridge: Finish LEVEL 2 Crate Bay") << "nothing is left to win here";
}

TEST_F(RaceScreens, AGoodRunLeadsToTheNextStage) {
    Drive(1);
    Finish();
    EXPECT_FALSE(player.IsSeen("ResultsSP2/goalPanel")) << "the next stage waits already";
    player.Press("leaderboardTab2");
    player.Wait(0.3);
    EXPECT_THAT(player.Texts(), AllOf(Contains("Peanut"), Contains("Sand Flea"), Not(Contains("Pip"))));
    player.Press("continueButton");
    player.Wait(1);
    ASSERT_TRUE(IsOn(ScreenNames::LevelSelect));
    EXPECT_EQ(player.TextOf("levelNumberText"), "2");
    EXPECT_EQ(Game::LastLoadedStage()->m_name, "Tropical02") << "who ends the game here starts there";
    ASSERT_TRUE(GoesOnToRace());
    EXPECT_EQ(Stage().StageInfo()->m_name, "Tropical02");
    EXPECT_TRUE(Stage().StageInfo()->IsUnlocked());
}

// --- Whatever happens

// Three fingers anywhere, keys, calls that come in, crashes and finishes: the
// gems add up, and afterwards one finds back to the road.
TEST_F(RaceScreens, ASmallChildDoesNoHarm) {
    // A fixed seed gives the same rolls again, so a failure can be repeated.
    std::mt19937 dice(1);
    const auto isRolled = [&](uint32_t sides) { return dice() % sides == 0; };
    Input& hands = player.Hands();
    std::deque<int> fingers;
    GoTo("Tropical02");
    Game::Currency()->SetBalance(Currency::k_premium, 100);
    for (int i = 0; i < 4000; ++i) {
        // The limit of three holds for touches at random places; a thumb on the gas comes on top
        // of it. The oldest finger is lifted first.
        if (isRolled(8) && fingers.size() < 3)
            fingers.push_back(hands.HoldTouch({static_cast<float>(dice() % 1280), static_cast<float>(dice() % 720)}));
        if (isRolled(14)) fingers.push_back(hands.HoldTouch(player.MiddleOf("RaceScreen/gas")));
        if (isRolled(6) && !fingers.empty()) {
            hands.ReleaseTouch(fingers.front());
            fingers.pop_front();
        }
        if (isRolled(100)) player.Strike(Key::Escape);
        if (isRolled(100)) world.Focus(false), world.Frame(0), world.Focus(true);
        // Asked anew in each round, with the level and the truck tested for null first, because a
        // stage may be changing at that moment.
        const bool isRacing = Game::Level() && Stage().PlayerTruckController() && Stage().HasRaceStarted() &&
                              !Stage().PlayerIsDead() && !Truck().HasFinished();
        if (isRacing && isRolled(200))
            PassCheckpoint();
        else if (isRacing && isRolled(200))
            Truck().ForceAntennaBreak(0);
        else if (isRacing && isRolled(400))
            Truck().ResetPosition(false, {Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
        // About one frame in 50 lasts 0.3 seconds, nine times the usual, as when the phone
        // stutters.
        world.Frame(isRolled(50) ? 0.3 : 1 / 30.0);
        // The balance in use and the stored one must agree after each frame; an ASSERT, so the
        // test stops at the first difference.
        ASSERT_EQ(Gems(), VorlaPlayerPrefs::GetInt("Premium"));
    }
    // Fingers left down would go on pressing while the driver looks for the way back.
    for (const int finger : fingers) hands.ReleaseTouch(finger);

    // Closes whatever is open, goes on to a race and calls it a success if 1.5 seconds of gas move
    // the truck by more than 2 metres.
    const auto drives = [&] {
        for (const char* way : {"cancelButton", "resumeButton", "closeButton", "confirmButton", "continueButton"}) {
            if (player.IsSeen(way)) player.Press(way);
            player.Wait(0.3);
        }
        if (!GoesOnToRace()) return false;
        const float from = Truck().PlayerPosition();
        Drive(1.5);
        return Truck().PlayerPosition() > from + 2;
    };
    // Only the frames between the tries count towards the one second, so there are about 30 tries
    // at most. After a try that succeeds Waits asks once more, so the truck must drive twice.
    EXPECT_TRUE(Waits(1, drives));
    // Takes out the one error that purchases without a server leave behind; the check at the end
    // still sees the others.
    std::erase_if(errors, [](const std::string& error) { return error.find("spendofflinecurrency") != error.npos; });
}

}  // namespace
