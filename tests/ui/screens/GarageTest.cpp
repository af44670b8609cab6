// Chooses, tunes and dresses trucks as a player does, in the whole game.
#include "engine/render/Graphics.h"
#include "engine/render/Material.h"
#include "engine/render/Renderer.h"
#include "engine/ui/UISelectable.h"
#include "game/presentation/RenderTextureArea.h"
#include "game/progression/UnlockCriterion.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/shell/Save.h"
#include "game/vehicle/TruckLibrary.h"
#include "phone/Phone.h"
#include "phone/RemoteValues.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "ui/screens/PlayedRace.h"

namespace {

// Opens the garage of a played race and lends its tests short ways to a truck, a purse and the
// truck on show. The tests press buttons by name, let game time pass, and then compare the screen
// with what the game has stored. What decides how the garage behaves, such as the onboarding step,
// a balance or a goal, is read when it opens, so tests that change it afterwards call Open again.
// Most end by looking at the list of errors, which Open has emptied.
struct Garage : PlayedRace {
    // The step is set before the garage opens, so that the lesson for newcomers doesn't stand in
    // the way. Tests about newcomers set it back themselves.
    Garage() {
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        Open();
    }
    void Open() {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::VehicleSelect);
        player.Wait(1.5);
        // The exchange empties the list while its old content is reported, so errors from opening
        // fail the test here and are not counted again by its own check at the end. ADD_FAILURE
        // doesn't stop the test, so every error is shown.
        for (const std::string& error : std::exchange(errors, {})) ADD_FAILURE() << error;
    }
    // The word class is needed because the inherited method Truck() hides the type of that name.
    // The result is dereferenced unchecked, so the name must be one that the library knows.
    class Truck& Named(const std::string& name) const {
        return *Game::TruckLibrary()->GetTruck(name);
    }
    void Give(std::string_view currency, int amount) const { Game::Currency()->SetBalance(currency, amount); }
    // This is the truck on the plinth, which may be a locked one that is only looked at. The truck
    // that will race is asked of Game::Player() instead.
    const std::string& Shown() const { return Game::RenderTextureArea()->VehicleTruckController()->GetObject().Name(); }
};

TEST(Garage, CostsARaceNothingBeforeItIsFirstOpened) {
    // A bare PlayedRace, since the constructor of Garage would already open the screen.
    PlayedRace race;
    ASSERT_TRUE(Game::ScreenManager()->FindScreen(ScreenNames::VehicleSelect)) << "made ahead of time";
    EXPECT_FALSE(Game::RenderTextureArea()->IsShowing());
}

TEST(Garage, TheTruckThatIsChosenRaces) {
    Garage garage;
    // For a locked truck the same race button would offer a purchase instead of leaving for the
    // race.
    garage.Named("Buggy").Unlock();
    garage.player.Press("VehicleButton0/button");
    garage.player.Wait(1);
    const int buggy = Game::TruckLibrary()->GetTruckID("Buggy");
    // The cards are numbered by truck ID and not by their place in the test, so the number is
    // looked up by name.
    garage.player.Press("VehicleButton" + std::to_string(buggy) + "/button");
    garage.player.Wait(1);
    EXPECT_EQ(garage.Shown(), "Buggy");
    garage.player.Press("raceButton");
    EXPECT_TRUE(garage.Waits(5, [&] { return garage.IsOn(ScreenNames::MainScreen); }));
    EXPECT_EQ(Game::Player()->LoadedTruck()->Name(), "Buggy");
    EXPECT_FALSE(Game::RenderTextureArea()->IsShowing()) << "it must cost nothing while nobody sees it";
    EXPECT_EQ(garage.errors, std::vector<std::string>());
}

// Newcomers go from the garage straight to the start line, after a race with the old truck.
TEST(Garage, ANewcomersNextRaceIsWithTheNewTruck) {
    Garage garage;
    // Set only after the garage has opened as for an experienced player. With this step the race
    // button leads to RaceScreen, while in the test above it led to MainScreen.
    SaveManager::Current()->m_onboardingStep = OnBoardingStep::Start;
    garage.player.Press("raceButton");
    ASSERT_TRUE(garage.Waits(5, [&] { return garage.IsOn(ScreenNames::RaceScreen); }));
    // The old race must really be running, or the last check, that the new one has not started,
    // would hold without any change of truck.
    garage.Stage().StartRace();
    garage.Open();
    garage.Named("Buggy").Unlock();
    EventRouter::Global().RouteEvent(UIEventCode::SelectVehicle, Value(&garage.Named("Buggy")));
    garage.player.Wait(1);
    garage.player.Press("raceButton");
    ASSERT_TRUE(garage.Waits(5, [&] { return garage.IsOn(ScreenNames::RaceScreen); }));
    // Comparing the controllers shows that the stage itself has taken the new truck, not just that
    // the garage displays it.
    EXPECT_EQ(garage.Stage().PlayerTruckController(), garage.Named("Buggy").TruckController());
    EXPECT_FALSE(garage.Stage().HasRaceStarted());
}

TEST(Garage, ALockedTruckCanBeLookedAtAndBought) {
    Garage garage;
    const class Truck& monster = garage.Named("Monster");
    garage.player.Press("VehicleButton" + std::to_string(Game::TruckLibrary()->GetTruckID("Monster")) + "/button");
    garage.player.Wait(1);
    EXPECT_EQ(garage.Shown(), "Monster");
    // Seven gems more than the price: if exactly m_cost is taken once, 7 remain below. A wrong
    // price or a second payment would leave another number.
    garage.Give(Currency::k_premium, monster.m_cost + 7);
    garage.player.Press("raceButton");
    garage.player.Wait(0.5);
    garage.player.Press("confirmButton");
    garage.player.Wait(1);
    EXPECT_TRUE(monster.IsUnlocked());
    EXPECT_EQ(garage.Gems(), 7);
    EXPECT_TRUE(garage.IsOpen(PopupNames::UnlockPopUp));
    EXPECT_EQ(Game::Player()->LastValidSelectedTruck(), &monster);
}

TEST(Garage, AnUpgradeIsPaidAndFelt) {
    Garage garage;
    const class Truck& micro = garage.Named("Micro");
    // The first upgrade takes 50 of these 60 coins, which leaves the 10 that are checked below,
    // too few for the second one.
    garage.Give(micro.CurrencyName(), 60);
    // Copied before the purchase, because Live() has to give a higher speed afterwards. That shows
    // that the upgrade reaches the values the truck drives with and not only its level.
    const float speed = micro.Live().m_forwardSpeed;
    garage.player.Press("upgradesPanel/upgradeUIs/button");
    garage.player.Wait(0.5);
    garage.player.Press("confirmButton");
    garage.player.Wait(0.5);
    EXPECT_EQ(micro.CurrentUpgradeLevel(UpgradePart::Speed), 1);
    EXPECT_GT(micro.Live().m_forwardSpeed, speed);
    EXPECT_EQ(Game::Currency()->GetBalance(micro.CurrencyName()), 10);
    // Coins and gems together don't reach for the next: nothing is spent.
    garage.player.Press("upgradesPanel/upgradeUIs/button");
    garage.player.Wait(0.5);
    garage.player.Press("confirmButton");
    garage.player.Wait(0.5);
    EXPECT_TRUE(garage.IsOpen(PopupNames::NotEnoughPopup));
    // The level must still be 1 although the question was answered with yes: the popup about
    // missing money takes the place of the upgrade.
    EXPECT_EQ(micro.CurrentUpgradeLevel(UpgradePart::Speed), 1);
    EXPECT_EQ(garage.errors, std::vector<std::string>());
}

// Whoever plays with keys is asked before each purchase, says yes on purpose, and finds the same upgrade chosen
// afterwards.
TEST(Garage, UpgradesCanBeBoughtWithKeys) {
    Garage garage;
    const class Truck& micro = garage.Named("Micro");
    garage.Give(micro.CurrencyName(), 100000);
    garage.player.Strike(Key::Right);
    // Selected only once, before the loop. The second and third rounds strike Return without
    // selecting again, so they succeed only if the choice returns to this button when the question
    // closes.
    garage.player.Find("upgradesPanel/upgradeUIs/button").Find<UISelectable>()->Select();
    for (int level = 1; level <= 3; ++level) {
        garage.player.Strike(Key::Return);  // opens the question
        garage.player.Wait(0.7);
        // Return alone must not buy. In the second round, for instance, the level is still 1 here
        // and becomes 2 only after Down and another Return.
        EXPECT_EQ(micro.CurrentUpgradeLevel(UpgradePart::Speed), level - 1);
        garage.player.Strike(Key::Down);
        garage.player.Strike(Key::Return);  // says yes
        garage.player.Wait(0.7);
        EXPECT_EQ(micro.CurrentUpgradeLevel(UpgradePart::Speed), level);
    }
}

TEST(Garage, PaintIsTriedOnBoughtAndWorn) {
    Garage garage;
    const class Truck& micro = garage.Named("Micro");
    // The paint costs 16 of these 20 nuts, so 4 are left at the end.
    garage.Give(Currency::k_workshop, 20);
    garage.player.Press("paintsTab");
    garage.player.Wait(1);
    garage.player.Press("PaintJobsTigerBtn2");
    garage.player.Wait(0.5);
    EXPECT_EQ(garage.player.TextOf("lockedPanelItemName"), "Tiger");
    EXPECT_EQ(micro.EquippedPaintJobID(), "Default") << "only tried on";
    garage.player.Press("defaultTab");
    garage.player.Wait(0.5);
    // The selected item follows what is being tried on, while the equipped one changes only with
    // ownership. Leaving the tab has to take the selection back to what is worn.
    EXPECT_EQ(Game::CustomisationManager()->GetSelectedItem(CustomisationItem::Category::PaintJobs)->m_assetID,
              "Default");

    // Trying on ended with the change of tab, so the paint has to be chosen anew before the button
    // of the locked panel can buy it.
    garage.player.Press("paintsTab");
    garage.player.Wait(1);
    garage.player.Press("PaintJobsTigerBtn2");
    garage.player.Wait(0.5);
    garage.player.Press("lockedPanelButton");
    garage.player.Wait(0.5);
    garage.player.Press("confirmButton");
    garage.player.Wait(0.5);
    EXPECT_EQ(micro.EquippedPaintJobID(), "Tiger");
    EXPECT_FALSE(garage.player.IsSeen("PaintJobsTigerBtn2/signPost")) << "what is worn is no news";
    EXPECT_EQ(Game::Currency()->GetBalance(Currency::k_workshop), 4);
    EXPECT_EQ(Game::CustomisationManager()->GetMultiplierTotal(micro, true), 2);
    EXPECT_EQ(garage.errors, std::vector<std::string>());
}

// Back means that he is done there, not that he has changed his mind; so does putting the phone away.
TEST(Garage, AChosenLookStays) {
    // Both ways out are tried, each with a garage of its own, so that the second round can't
    // profit from what the first one has chosen.
    for (const bool isPutAway : {false, true}) {
        Garage garage;
        CustomisationManager& looks = *Game::CustomisationManager();
        // The paint is owned from the start, so pressing its card wears it at once, with no
        // purchase to confirm. It is also new to the player, which the signpost shows until the
        // card is pressed.
        looks.UnlockItem(looks.ListOf(garage.Named("Micro"))->GetSet("Tiger")->GetPaintJob());
        garage.player.Press("paintsTab");
        garage.player.Wait(1);
        EXPECT_TRUE(garage.player.IsSeen("PaintJobsTigerBtn2/signPost")) << "it is new";
        garage.player.Press("PaintJobsTigerBtn2");
        garage.player.Wait(0.5);
        EXPECT_FALSE(garage.player.IsSeen("PaintJobsTigerBtn2/signPost"));
        if (isPutAway) {
            // The game is paused while the garage is still open, so the look has to be stored
            // without any change of screen.
            garage.world.Pause(true);
        } else {
            garage.player.Press("backButton");
            ASSERT_TRUE(garage.Waits(2, [&] { return garage.IsOn(ScreenNames::MainScreen); }));
        }
        EXPECT_EQ(garage.Named("Micro").EquippedPaintJobID(), "Tiger");
        // The file is read only after this, so that a write still under way can't make the check
        // fail by chance.
        FinishWriting();
        EXPECT_NE(garage.phone.Read("save.dat").find("Tiger"), std::string::npos) << "also when the game is killed now";
    }
}

// Newcomers are led to their first upgrade, and then on to the race. Nothing else
// can be pressed, so each step must be open to them, however poor they are.
TEST(Garage, TheFirstLessonLeadsThroughAnUpgradeToTheRace) {
    // The first round is a newcomer with Micro, the second one who has already won Buggy. The
    // upgraded truck is the one last selected, so the lesson has to work for both.
    for (const bool hasWonATruck : {false, true}) {
        Garage garage;
        // The constructor has opened the garage without the lesson. It is left, prepared and
        // opened again, so that the lesson starts from the state set here.
        garage.player.Press("backButton");
        garage.player.Wait(1);
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Upgrade;
        class Truck& truck = garage.Named(hasWonATruck ? "Buggy" : "Micro");
        truck.Unlock();
        Game::Player()->SetLastValidSelectedTruck(&truck);
        // With both purses at zero the first upgrade must still go through. A lesson that asked
        // for money would lock the player in, as the race and back buttons are closed to him
        // meanwhile.
        garage.Give(truck.CurrencyName(), 0);
        garage.Give(Currency::k_premium, 0);
        garage.Open();
        garage.player.Picture("lesson");
        // Neither of these two presses may have an effect before the upgrade is bought, which the
        // check of the screen below confirms.
        garage.player.Press("raceButton");
        garage.player.Press("backButton");
        garage.player.Wait(1);
        ASSERT_TRUE(garage.IsOn(ScreenNames::VehicleSelect)) << "it can't be left";
        garage.player.Press("upgradesPanel/upgradeUIs/button");
        garage.player.Wait(0.5);
        garage.player.Press("UpgradePopup/frame/title/confirmButton");
        garage.player.Wait(1);
        EXPECT_EQ(truck.CurrentUpgradeLevel(UpgradePart::Speed), 1);
        // The overlay stays after the purchase, since its second half points to the race. It
        // closes when the race button has led out of the garage.
        EXPECT_TRUE(Game::ScreenManager()->IsOverlayOpen(OverlayNames::FTUE));
        garage.player.Picture("lesson-race");
        garage.player.Press("raceButton");
        EXPECT_TRUE(garage.Waits(5, [&] { return !garage.IsOn(ScreenNames::VehicleSelect); }));
        EXPECT_FALSE(Game::ScreenManager()->IsOverlayOpen(OverlayNames::FTUE));
        EXPECT_EQ(garage.errors, std::vector<std::string>());
    }
}

TEST(Garage, WhoForgetsHisCoinsIsRemindedOnce) {
    Garage garage;
    garage.Give(garage.Named("Micro").CurrencyName(), 9000);
    // Three races without an upgrade and a full purse together bring the reminder. The first press
    // on the race button then opens it and stays in the garage; the second press goes on to the
    // main screen.
    SaveManager::Current()->m_racesWithoutUpgrading = 3;
    garage.player.Press("raceButton");
    garage.player.Wait(1);
    EXPECT_TRUE(Game::ScreenManager()->IsOverlayOpen(OverlayNames::FTUE_TryUpgrading));
    garage.player.Picture("reminder");
    garage.player.Press("raceButton");
    EXPECT_TRUE(garage.Waits(5, [&] { return garage.IsOn(ScreenNames::MainScreen); }));
}

TEST(Garage, TheFirstNutsBringATourOfTheLooks) {
    Garage garage;
    // The garage was first opened without nuts, so it is left and entered again for the tour to
    // begin with the 5 that are given here.
    garage.player.Press("backButton");
    garage.player.Wait(1);
    garage.Give(Currency::k_workshop, 5);
    garage.Open();
    // The order of the list is the order of the tour: each press on the speech bubble moves on to
    // the next panel, and the fourth one closes the overlay.
    for (const char* panel : {"upgradesPanel", "paintjobsPanel", "mascotsPanel", "hubsPanel"}) {
        EXPECT_TRUE(garage.player.IsSeen(panel)) << panel;
        garage.player.Picture("tour-" + std::string(panel));
        garage.player.Press("FTUE_Customisation/speech/button");
        garage.player.Wait(1);
    }
    EXPECT_FALSE(Game::ScreenManager()->IsOverlayOpen(OverlayNames::FTUE_Customisation));
    EXPECT_TRUE(SaveManager::Current()->m_hasSeenCustomisationFtue);
    EXPECT_EQ(garage.errors, std::vector<std::string>());
}

// A server's list replaces the phone's, but an answer without one takes nothing away.
TEST(Garage, TheServerKnowsWhatIsOwnedAndWorn) {
    Garage garage;
    CustomisationManager& looks = *Game::CustomisationManager();
    const class Truck& micro = garage.Named("Micro");
    const CustomisationSet &tiger = *looks.ListOf(micro)->GetSet("Tiger"), &gold = *looks.ListOf(micro)->GetSet("Gold");
    // Something the server's later list doesn't contain: it has to survive the answer with the
    // error and disappear with the real list.
    looks.UnlockItem(tiger.GetHub());
    EXPECT_FALSE(looks.SetCustomisationStateFromServer(ValueMap{{"error", "busy"}}));
    EXPECT_TRUE(looks.IsItemUnlocked(tiger.GetHub()));
    // What the refused answer may have reported was provoked on purpose, so it is dropped before
    // the final check of the errors.
    garage.errors.clear();

    // Type 2 stands for the paint and type 3 for the hub, as the checks below show: the truck then
    // wears Gold paint and the Default hub.
    const ValueMap worn{
        {"vehicleId", "Micro"}, {"customisationType2", gold.m_paintJobGUID}, {"customisationType3", ""}};
    EXPECT_TRUE(looks.SetCustomisationStateFromServer(
        ValueMap{{"customisationIds", ValueList{gold.m_paintJobGUID}}, {"equipped", ValueList{worn}}}));
    EXPECT_FALSE(looks.IsItemUnlocked(tiger.GetHub()));
    EXPECT_TRUE(looks.IsItemUnlocked(gold.GetPaintJob()));
    EXPECT_EQ(micro.EquippedPaintJobID(), "Gold");
    EXPECT_EQ(micro.EquippedHubID(), "Default");
    EXPECT_EQ(garage.errors, std::vector<std::string>());
}

// One run may win both: first the stage is celebrated, then the truck, which is ready to go.
TEST(Garage, ATruckIsWonRightAfterItsStage) {
    PlayedRace race;
    SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
    class Truck& buggy = *Game::TruckLibrary()->GetTruck("Buggy");
    // The goal is rewritten to the completion of a stage, and that stage is marked as completed
    // before the drive. So the truck is already earned when this run ends and can follow the
    // stage's own celebration.
    buggy.m_unlockCriterion->m_criterionType = UnlockCriterion::CriterionType::Completed;
    buggy.m_unlockCriterion->m_vehicle = VehicleType::None;
    buggy.m_unlockCriterion->Stage()->DebugSetCompleted(true);
    race.Drive(1);
    // Puts the truck one unit beyond the length of the stage and gives it some speed, so that it
    // finishes without driving the whole course.
    race.Truck().ResetPosition(false, {race.Stage().GetLevelDistance() + 1, 3}, 0, {5, 0}, 0);
    ASSERT_TRUE(race.Waits(6, [&] { return race.IsOn(ScreenNames::ResultsSP2); }));
    race.player.Wait(2);
    race.player.Press("continueButton");
    ASSERT_TRUE(race.Waits(2, [&] { return race.IsOpen(PopupNames::LevelUnlockPopUp); }));
    race.player.Wait(1.5);
    EXPECT_FALSE(race.IsOpen(PopupNames::UnlockPopUp));
    // Measured once, while the stage's popup is open. The second tap falls 0.3 seconds later on
    // the same spot, where the truck's popup may already be, and must not close that one unseen.
    const Vec2 key = race.player.MiddleOf("LevelUnlockPopUp/frame/okButton");
    for (int tap = 0; tap < 2; ++tap) {  // a happy child taps twice
        race.player.Tap(key);
        race.player.Wait(0.3);
    }
    ASSERT_TRUE(race.IsOpen(PopupNames::UnlockPopUp));
    race.player.Wait(1.5);
    race.player.Picture("truck-after-stage");
    EXPECT_TRUE(buggy.IsUnlocked());
    race.player.Press("UnlockPopUp/frame/okButton");
    EXPECT_TRUE(race.Waits(2, [&] { return !race.IsOpen(PopupNames::UnlockPopUp); }));
    // Closing the popup loads the new truck at once, without a visit to the garage.
    EXPECT_EQ(Game::Player()->LoadedTruck(), &buggy) << "hop in!";
    EXPECT_EQ(race.errors, std::vector<std::string>());
}

// An earned truck is given at the next visit, without a gem.
TEST(Garage, AnEarnedTruckWaitsThere) {
    Garage garage;
    garage.player.Press("backButton");
    garage.player.Wait(1);
    class Truck& buggy = garage.Named("Buggy");
    UnlockCriterion& goal = *buggy.m_unlockCriterion;
    goal.m_criterionType = UnlockCriterion::CriterionType::Completed;
    goal.m_vehicle = VehicleType::None;
    // The goal is met while the garage is closed, so opening it has to notice this, unlock the
    // truck, celebrate it and put it on the plinth, all without a press.
    goal.Stage()->DebugSetCompleted(true);
    garage.Open();
    EXPECT_TRUE(buggy.IsUnlocked());
    EXPECT_TRUE(garage.IsOpen(PopupNames::UnlockPopUp));
    EXPECT_EQ(garage.Shown(), "Buggy");
}

TEST(Garage, APriceThatChangesFromAfarIsTheOneThatIsPaid) {
    Garage garage;
    const class Truck& micro = garage.Named("Micro");
    garage.Give(micro.CurrencyName(), 1000);
    const std::string before = garage.player.TextOf("upgradesPanel/upgradeUIs/button");
    // Prepares the answer to the next fetch only; nothing changes until the values are fetched and
    // activated below.
    garage.world.Service<Phone>().SetNext("RemoteValues.Fetch", R"(succeed {"UpgradeCostMultiplier": 3})");
    auto& remote = garage.world.Service<Phone>().Get<RemoteValues>();
    // The order matters: values are activated once they are fetched, and the game is told only
    // when they are active. Told earlier, it would still read the old multiplier.
    remote.Fetch([&](bool) { remote.Activate([] { VorlaAnalytics::Get()->ABTestDataReceived(); }); });
    ASSERT_TRUE(garage.Waits(3, [&] { return garage.player.TextOf("upgradesPanel/upgradeUIs/button") != before; }));
    // The price is read from the button after it has changed, so the test needs no table of its
    // own. If the button says 150, exactly 850 of the 1000 coins must remain.
    const int price = std::stoi(garage.player.TextOf("upgradesPanel/upgradeUIs/button"));
    garage.player.Press("upgradesPanel/upgradeUIs/button");
    garage.player.Wait(0.5);
    garage.player.Press("confirmButton");
    garage.player.Wait(0.5);
    EXPECT_EQ(Game::Currency()->GetBalance(micro.CurrencyName()), 1000 - price);
}

// As Main.xml opens it with one word.
TEST(Garage, ALaterReleaseCrownsATruckThatHasAllUpgrades) {
    Garage garage;
    // Takes the picture first and then lets a little time pass, so each name shows the state right
    // after the step before it.
    const auto take = [&](const char* name) {
        garage.player.Picture(name);
        garage.player.Wait(0.1);
    };
    garage.player.Press("backButton");
    garage.player.Wait(1);
    // Set while the garage is closed, so that it is built as in the later release when Open leads
    // there again.
    Game::Get()->m_gameState = Game::GameState::PL2;
    class Truck& micro = garage.Named("Micro");
    // Four parts at level 9 make the 36 of 36 that the bar shows. Only with all of them does the
    // bar lead to the crown.
    for (const UpgradePart part : {UpgradePart::Speed, UpgradePart::Grip, UpgradePart::Stability, UpgradePart::Terrain})
        micro.DebugSetUpgradeLevel(part, 9);
    // The crown takes 500 of these 600 and leaves 100. The 70 coins and all upgrade levels go as
    // well, so the bar starts again at 0, now with 55 as its goal.
    garage.Give(Currency::k_prestige, 600);
    garage.Give(micro.CurrencyName(), 70);
    garage.Open();
    EXPECT_EQ(garage.player.TextOf("importText"), "36 / 36");
    take("crown-garage");
    garage.player.Press("importBar");
    garage.player.Wait(1);
    take("crown-popup");
    garage.player.Press("animator/button");
    garage.player.Wait(0.7);
    take("crown-question");
    garage.player.Press("ConfirmPopup/frame/titleText/answers/confirmButton");
    garage.player.Wait(1);
    EXPECT_EQ(micro.UnlockedPrestigeLevel(), 1);
    EXPECT_EQ(micro.SelectedPrestigeLevel(), 1);
    EXPECT_EQ(micro.TotalUpgradeLevel(), 0);
    EXPECT_EQ(Game::Currency()->GetBalance(Currency::k_prestige), 100);
    EXPECT_EQ(Game::Currency()->GetBalance(micro.CurrencyName()), 0);
    EXPECT_EQ(garage.player.TextOf("importText"), "0 / 55");
    take("crown-done");
    garage.player.Press("raceButton");
    ASSERT_TRUE(garage.Waits(5, [&] { return garage.player.IsSeen("gasPedalButton"); }));
    // The finger stays down while the boost is awaited, and its number is kept because the release
    // has to name it.
    const int finger = garage.player.Hold("gasPedalButton");
    EXPECT_TRUE(garage.Waits(3, [&] { return garage.player.IsSeen("turbo"); })) << "it has a boost now";
    garage.player.Release(finger);
    EXPECT_EQ(garage.errors, std::vector<std::string>());
}

// In the garage of a later release, all cards stand before the truck that the player has just dressed.
TEST(Garage, APictureOfAnotherTruckUndressesNobody) {
    Garage garage;
    garage.player.Press("paintsTab");
    garage.player.Wait(1);
    garage.player.Press("PaintJobsTigerBtn2");
    garage.player.Wait(0.5);
    // Looks for any renderer, active or not, whose shared material has Tiger in its name. Parts
    // without a material are passed over.
    const auto paint = [&] {
        const TruckController* shown = Game::RenderTextureArea()->VehicleTruckController();
        for (const auto* part : shown->GetObject().FindAllInChildren<MeshRenderer>(Inactive::Include)) {
            if (part->SharedMaterial() && part->SharedMaterial()->GetName().find("Tiger") != std::string::npos)
                return true;
        }
        return false;
    };
    ASSERT_TRUE(paint());
    // Asks for the truck that is on show without naming Tiger. The answer must not change the
    // paint on the plinth.
    Game::RenderTextureArea()->ShowVehicle("Micro", 0, "", "", "", true, RenderTextureArea::RenderTarget::Player);
    EXPECT_TRUE(paint());
}

TEST(Garage, ASinglePictureLeavesTheShowAsItWas) {
    Garage garage;
    RenderTextureArea& plinth = *Game::RenderTextureArea();
    garage.player.Drag("truckPicture", {80, 0});
    // The angle is noted only after two seconds, so that a turn still running out after the drag
    // isn't mistaken for a change made by the picture.
    garage.player.Wait(2);
    const Vec3 turned = plinth.m_cameraRoot->LocalAngles();
    // Another truck in another paint, for the opponent's picture. The plinth must afterwards show
    // Micro again, at the angle to which the player has turned it.
    plinth.ShowVehicle("Tank", 0, "Gold", "", "", true, RenderTextureArea::RenderTarget::Opponent);
    EXPECT_EQ(garage.Shown(), "Micro");
    EXPECT_TRUE(plinth.IsShowing());
    EXPECT_NEAR(plinth.m_cameraRoot->LocalAngles().y, turned.y, 0.01f);
}

TEST(Garage, ATruckSeenForTheFirstTimeWearsWhatWasAskedFor) {
    Garage garage;
    RenderTextureArea& plinth = *Game::RenderTextureArea();
    // The test is only worth something if the truck has not been made yet, since it is about the
    // looks of a truck that is created by the request itself.
    ASSERT_FALSE(plinth.m_plinth->FindInTree("Boat")) << "it stands ready";
    plinth.ShowVehicle("Boat", 1, "Tiger", "", "", false, RenderTextureArea::RenderTarget::Player);
    ASSERT_EQ(garage.Shown(), "Boat");
    const TruckController& boat = *plinth.VehicleTruckController();
    EXPECT_EQ(boat.PrestigeLevel(), 1);
    // One renderer with exactly this material is enough, as a truck has parts that no paint
    // touches.
    EXPECT_TRUE(std::ranges::any_of(boat.GetObject().FindAllInChildren<MeshRenderer>(), [](const MeshRenderer* part) {
        return part->SharedMaterial() && part->SharedMaterial()->GetName() == "BoatShellTigerMat";
    }));
}

// PICTURES=/tmp leaves the garage there, to be looked at.
TEST(Garage, LooksGood) {
    if (!std::getenv("PICTURES")) GTEST_SKIP();
    Garage garage;
    garage.Give(Currency::k_workshop, 40);
    garage.player.Picture("garage");
    // Waits a second before the picture, so that the change just made has come to rest.
    const auto take = [&](const std::string& name) {
        garage.player.Wait(1);
        garage.player.PictureIn("garage-" + name, {1280, 720});
    };
    for (const char* tab : {"paintsTab", "hubsTab", "mascotsTab"}) {
        garage.player.Press(tab);
        garage.player.Wait(1);
        // The names of the item buttons begin with the category and not with the name of the tab:
        // paintsTab, for instance, leads to PaintJobsDiscoBtn4.
        const std::string kind = tab == std::string("paintsTab") ? "PaintJobs"
                                 : tab == std::string("hubsTab") ? "Hubs"
                                                                 : "Mascots";
        garage.player.Press(kind + "DiscoBtn4");
        garage.player.Wait(1);
        garage.player.Picture("garage-" + std::string(tab));
    }
    garage.player.Press("defaultTab");
    for (const auto& truck : Game::TruckLibrary()->Trucks()) {
        // Choosing by event reaches every truck in the library, wherever its card happens to be in
        // the list.
        EventRouter::Global().RouteEvent(UIEventCode::SelectVehicle, Value(truck.Get()));
        take(truck->Name());
    }
    garage.player.Press("raceButton");
    take("buy");
    garage.world.Service<Graphics>().m_isOn = true;  // the picture of the truck is drawn once, when it is won
    garage.Give(Currency::k_premium, 9000);
    garage.player.Press("confirmButton");
    take("unlocked");
}

}  // namespace
