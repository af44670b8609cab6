/*
 * Boots the game on a test phone and moves it on frame by frame, so that a test can press, wait
 * and look as a player does. The constructor loads the Boot scene and returns when the game can be
 * played, or throws. From there Waits steps the world until a condition holds, and the shortcuts
 * for driving, crashing and changing the stage build on it and on the waits of the screen driver.
 * Stage and Truck look up the loaded level at each call, so they follow a change of stage.
 */
#pragma once

#include "engine/scene/Template.h"
#include "engine/ui/ScreenDriver.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "platform/TestPhone.h"
#include "ui/framework/VorlaScreenManager.h"

// The whole game, from a fresh install on the start line of its first race,
// used through its screens:
//
//   PlayedRace race;
//   race.Drive(2);
//   race.player.Press("pauseButton");
//   EXPECT_TRUE(race.Waits(1, [&] { return race.IsOpen(PopupNames::PausePopup); }));
struct PlayedRace {
    // The order matters: the driver takes the world by reference, and the listener writes into
    // errors, so each is declared after what it uses and goes before it.
    TestPhone phone;
    World world;
    ScreenDriver player{world};
    std::vector<std::string> errors;  // since the start line
    LogListener onLog{[this](const LogLine& line) {
        if (line.kind >= LogKind::Error) errors.push_back(line.text);
    }};

    // Or from the files that an earlier run has left, wherever that leads.
    explicit PlayedRace(const std::string& files = {}) {
        if (!files.empty()) {
            std::filesystem::copy(
                files, TheHost().dataFolder,
                std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
        }
        LoadSceneFile("Boot");
        const auto isThere = [&] {
            const bool isInRace = Game::Level() && Game::Level()->IsInRace();
            return isInRace || (!files.empty() && Game::ScreenManager() && IsOn(ScreenNames::LevelSelect));
        };
        if (!Waits(20, isThere)) throw std::runtime_error("no race");
        player.Wait(1.5);  // the splash screen fades away
        // A start from files ends here: the terms stay open if they are asked for, and errors of
        // the start stay in the list.
        if (!files.empty()) return;
        player.Press("TermsOfServicePopup/frame/frame/confirmButton");
        if (!Waits(2, [&] { return !IsOpen(PopupNames::TermsOfServicePopup); })) throw std::runtime_error("no terms");
        errors.clear();
    }

    // The condition is asked before each frame and once more at the end. One that holds already
    // costs no frame, and one that comes true in the loop is asked again at once, so a condition
    // that presses keys must bear a second call. One second is about 30 frames.
    bool Waits(double seconds, const std::function<bool()>& isOver) {
        for (double time = 0; time < seconds && !isOver(); time += 1 / 30.0) world.Frame(1 / 30.0);
        return isOver();
    }
    bool IsOpen(PopupNames popup) const { return Game::ScreenManager()->IsPopupOpen(popup); }
    bool IsOn(ScreenNames screen) const {
        const VorlaScreenBase* current = Game::ScreenManager()->CurrentScreen();
        return current && current->ScreenName() == screen;
    }
    Level& Stage() const { return *Game::Level(); }
    TruckController& Truck() const { return *Stage().PlayerTruckController(); }
    int Gems() const { return Game::Currency()->GetBalance(Currency::k_premium); }

    void Drive(double seconds) {
        const int finger = player.Hold("RaceScreen/gas");
        player.Wait(seconds);
        player.Release(finger);
    }
    // From the results through all that lies between, onto the next start line.
    bool GoesOnToRace() {
        // The condition does the pressing itself. While the lesson or the upgrade window is open
        // it touches no other key; the screen is asked anew before each key, since one press may
        // already have led to the race.
        return Waits(10, [&] {
            const bool isLesson = Game::ScreenManager()->IsOverlayOpen(OverlayNames::FTUE_TryUpgradeSpeed);
            if (IsOpen(PopupNames::UpgradePopup)) player.Press("UpgradePopup/frame/title/confirmButton");
            if (isLesson) player.Press("upgradesPanel/upgradeUIs/button");
            if (isLesson || IsOpen(PopupNames::UpgradePopup)) return false;
            for (const char* way : {"okButton", "continueButton", "raceButton", "gasPedalButton"}) {
                if (!IsOn(ScreenNames::RaceScreen) && player.IsSeen(way)) player.Press(way);
            }
            return IsOn(ScreenNames::RaceScreen);
        });
    }
    // On any stage, on the start line.
    void GoTo(const std::string& stage) {
        bool isLoaded = false;
        const int id = Game::OnLevelLoaded().Add([&](bool) { isLoaded = true; });
        Game::ScreenManager()->CurrentScreen()->Close();
        Game::Get()->LoadStage(Game::SetLibrary()->FindStageByName(stage), false, true);
        Waits(10, [&] { return isLoaded; });
        // The handler writes to a local variable, so it must be gone before this method returns.
        Game::OnLevelLoaded().Remove(id);
        Stage().SetupRace();
        Game::ScreenManager()->CurrentScreen()->RefreshContent({});
        Game::ScreenManager()->CurrentScreen()->Open();
        player.Wait(1);
    }
    // To that many metres, as if he had driven there.
    void Beam(float metres) {
        // Three above the hill at that place, so the truck drops onto the road and does not start
        // inside it.
        Truck().ResetPosition(false, {metres, Stage().HillCurveCombined().At(metres) + 3}, 0, {0, 0}, 0);
        player.Wait(0.5);
    }
    void PassCheckpoint() {
        for (const LevelSection& section : Stage().m_levelSections) {
            if (section.m_type != LevelSection::LevelSectionType::Checkpoint) continue;
            return Beam((section.m_startPos.x + section.m_endPos.x) / 2);
        }
        throw std::runtime_error("this stage has no checkpoint");
    }
    void DieBehindCheckpoint() {
        GoTo("Tropical02");
        Drive(1);
        PassCheckpoint();
        DieAgain();
    }
    void DieAgain() {
        Truck().ForceAntennaBreak(0);
        player.Wait(2);  // one sees the crash first
    }
};
