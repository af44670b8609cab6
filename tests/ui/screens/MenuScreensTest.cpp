// The road between two races, as players walk it.
#include <gmock/gmock.h>

#include "engine/device/Device.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UIText.h"
#include "game/progression/StageInfo.h"
#include "game/shell/OtherSave.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/vehicle/TruckLibrary.h"
#include "phone/PhoneWindow.h"
#include "platform/analytics/RemoteConfiguration.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/screens/PlayedRace.h"
#include "ui/screens/race/UIRaceScreen.h"

using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Each test gets its own world, phone and player from PlayedRace. Errors gather in `errors` while
// it runs, so a test that provokes some on purpose has to remove them before it ends.
class MenuScreens : public testing::Test, protected PlayedRace {
protected:
    // Runs after the test body but before PlayedRace is torn down, so the list can still be read.
    // It has to be EXPECT, since the ASSERT macros return from the function and can't be used in a
    // destructor.
    ~MenuScreens() override { EXPECT_THAT(errors, IsEmpty()); }

    // Skips the onboarding and returns only when the gas pedal is visible, which is later than the
    // moment the screen becomes current. Tests that need the gap before the pedals come call
    // GoToScreen instead. A failed ASSERT in here leaves only this helper; the test itself goes
    // on.
    void GoHome() {
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        GoToScreen(ScreenNames::MainScreen);
        ASSERT_TRUE(Waits(3, [&] { return player.IsSeen("gasPedalButton"); }));
    }
    // Asks for the screen by event, waits until it is the current one and then 0.5 more for it to
    // settle. It doesn't wait for any particular control to appear.
    void GoToScreen(ScreenNames screen) {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, screen);
        ASSERT_TRUE(Waits(2, [&] { return IsOn(screen); }));
        player.Wait(0.5);
    }
};

// The safe area is given in fractions of the screen: 0.05 to 0.95 of 1600 leaves 80 to 1520. The
// pedals keep 31 from its edges, so gas ends at 1489 and brake begins at 111.
TEST_F(MenuScreens, NothingLiesUnderANotch) {
    UISystem& screen = world.Service<UISystem>();
    screen.SetScreenSize({1600, 720});
    screen.SetSafeArea({0.05f, 0}, {0.95f, 1});
    GoHome();
    player.Wait(0.1);
    EXPECT_FLOAT_EQ(RectOf(player.Find("gasPedalButton")).ScreenRect().Max().x, 1520 - 31);
    EXPECT_FLOAT_EQ(RectOf(player.Find("brakePedalButton")).ScreenRect().x, 80 + 31);
    screen.SetSafeArea({0, 0}, {0.9f, 1});  // turned round
    player.Wait(0.1);
    EXPECT_FLOAT_EQ(RectOf(player.Find("gasPedalButton")).ScreenRect().Max().x, 1440 - 31);
    EXPECT_FLOAT_EQ(RectOf(player.Find("brakePedalButton")).ScreenRect().x, 31);
    // No safe area is set after the new size, and the old one must not linger: 0.9 of 1280 would
    // put the pedal's edge at 1121, but the whole width is expected, so 1249.
    screen.SetScreenSize({1280, 720});
    player.Wait(0.1);
    EXPECT_FLOAT_EQ(RectOf(player.Find("gasPedalButton")).ScreenRect().Max().x, 1280 - 31);
}

TEST_F(MenuScreens, EveryKeyOfEveryMenuIsFreeOfANotch) {
    UISystem& screen = world.Service<UISystem>();
    screen.SetScreenSize({1600, 720});
    screen.SetSafeArea({0.05f, 0}, {0.95f, 1});
    GoHome();
    // The menus are opened one after another in the same world, straight by event, whatever state
    // the game is in.
    for (const ScreenNames menu : {ScreenNames::MainScreen, ScreenNames::LevelSelect, ScreenNames::VehicleSelect,
                                   ScreenNames::ResultsSP2, ScreenNames::HighwayScreen, ScreenNames::Options}) {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, menu);
        player.Wait(4);
        for (const UIButton* key : world.FindAll<UIButton>()) {
            const Rect place = key->GetRectTransform().ScreenRect();
            // Hidden buttons don't count, nor do those in a scrolling list, whose place depends on
            // how far it is scrolled.
            if (!player.IsSeen(key->GetObject()) || key->GetObject().FindInParents<VorlaScrollRect>()) continue;
            // The bounds are 0.05 and 0.95 of the 1600 set above. Each offender is reported with
            // its menu and path and the loop goes on, so one run lists them all.
            if (place.Min().x < 80 || place.Max().x > 1520)
                ADD_FAILURE() << EnumName(menu) << ": " << key->GetObject().Path();
        }
        // Sent after each menu, whether or not the popup is open, so that it can't stay over the
        // next one.
        EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, PopupNames::HighwayHelpPopup);
    }
    errors.clear();  // the road and the results were opened without a run
}

TEST_F(MenuScreens, NobodyStaysABeginnerForEver) {
    SaveManager::Current()->m_onboardingStep =
        OnBoardingStep::Pedals3Pending;  // his mascot has never touched the ground
    // Not GoHome, which would set the step to Complete by itself and prove nothing.
    GoToScreen(ScreenNames::MainScreen);
    EXPECT_FALSE(Player::IsOnboardingComplete());
    GoToScreen(ScreenNames::LevelSelect);
    // Five runs are put straight into the save while another screen is open. The onboarding is
    // then complete after the main screen is entered again, although the step was never changed
    // here.
    SaveManager::Current()->GetDataForStage(1)->m_totalRuns = 5;
    GoToScreen(ScreenNames::MainScreen);
    EXPECT_TRUE(Player::IsOnboardingComplete());
}

// One touch has to serve twice: it lands on the menu's pedal, and the race that opens must take it
// over, as the finger isn't lifted until the truck has gone more than 10.
TEST_F(MenuScreens, ThePressOnTheGasIsTheStartOfTheRace) {
    Drive(1);
    GoHome();
    EXPECT_FALSE(Stage().HasRaceStarted());
    const int finger = player.Hold("gasPedalButton");
    ASSERT_TRUE(Waits(3, [&] { return Truck().CourseDistance() > 10; }));
    EXPECT_TRUE(IsOn(ScreenNames::RaceScreen));
    player.Release(finger);
    player.Wait(0.1);
    // The finger went down on the menu's pedal but is lifted on the race screen. The truck must
    // notice, or it would go on accelerating with nobody touching it.
    EXPECT_FALSE(Truck().RightInput());
}

// The finger stays down throughout. The hint holds the start back while it is open, and the race
// must then begin without a second press.
TEST_F(MenuScreens, WhoHoldsTheGasPastAHintDrivesOffOnceItIsRead) {
    GoTo("Tropical03");
    GoHome();
    const int finger = player.Hold("gasPedalButton");
    ASSERT_TRUE(Waits(3, [&] { return Game::ScreenManager()->IsOverlayOpen(OverlayNames::HudFtueOverlay); }));
    player.Wait(0.5);
    EXPECT_FALSE(Stage().HasRaceStarted());
    EXPECT_TRUE(Waits(2, [&] { return Stage().HasRaceStarted(); }));
    player.Release(finger);
}

TEST_F(MenuScreens, AThumbOnAPedalOfTheMenuThatIsLeftStartsNoRace) {
    Drive(1);
    GoHome();
    // Sent without GoToScreen's waiting, so that the finger comes down while the main screen is
    // still on its way out and its pedal can still be found.
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::LevelSelect);
    const int finger = player.Hold("gasPedalButton");
    player.Wait(3);
    EXPECT_TRUE(IsOn(ScreenNames::LevelSelect));
    player.Release(finger);
}

// The menu's pedals come late, but nobody has to let go and press again.
TEST_F(MenuScreens, WhoeverHoldsThumbOrArrowBeforeThePedalsComeDrivesOff) {
    // Being on the race screen isn't enough: the truck must also have moved, which shows that the
    // input held since the menu reaches it.
    const auto drivesOff = [&] {
        return Waits(3, [&] { return IsOn(ScreenNames::RaceScreen) && Truck().CourseDistance() > 10; });
    };
    Drive(1);
    GoHome();
    // The place is measured while the pedal is visible, because the touch further down comes
    // before the pedal does and so has to go to a point, not to a named control.
    const Vec2 gas = RectOf(player.Find("gasPedalButton")).ScreenRect().Centre();
    GoToScreen(ScreenNames::LevelSelect);
    GoToScreen(ScreenNames::MainScreen);
    // Makes sure that the case is the intended one: if the pedals were already there, the test
    // would pass without showing anything.
    ASSERT_FALSE(player.IsSeen("gasPedalButton"));
    const int finger = player.Hands().HoldTouch(gas);
    EXPECT_TRUE(drivesOff());
    player.Release(finger);

    GoHome();
    GoToScreen(ScreenNames::LevelSelect);
    player.Strike(Key::Up);  // from here on keys lead, and each screen chooses one
    GoToScreen(ScreenNames::MainScreen);
    ASSERT_FALSE(player.IsSeen("gasPedalButton"));
    player.Hands().Press(Key::Right);
    EXPECT_TRUE(drivesOff());
    player.Hands().Release(Key::Right);

    GoHome();
    GoToScreen(ScreenNames::LevelSelect);
    player.Strike(Key::Up);
    // GoHome this time, so the pedals are already visible when the arrow goes down, while keys
    // still lead.
    GoHome();
    player.Hands().Press(Key::Right);
    EXPECT_TRUE(drivesOff()) << "nothing is chosen there yet";
    player.Hands().Release(Key::Right);
}

TEST_F(MenuScreens, BackLeadsOutOfEachScreen) {
    GoHome();
    player.Press("optionsButton");
    ASSERT_TRUE(Waits(1, [&] { return IsOn(ScreenNames::Options); }));
    player.Wait(0.5);
    player.Press("privacyButton");
    ASSERT_TRUE(Waits(1, [&] { return IsOn(ScreenNames::PrivacySettings); }));
    // From the privacy settings the first Escape leads to the options and the second home. The
    // third is pressed on the main screen itself and must leave the player there.
    for (const ScreenNames back : {ScreenNames::Options, ScreenNames::MainScreen, ScreenNames::MainScreen}) {
        player.Wait(0.5);
        player.Strike(Key::Escape);
        EXPECT_TRUE(Waits(1, [&] { return IsOn(back); })) << EnumName(back);
    }
    for (const ScreenNames screen :
         {ScreenNames::LevelSelect, ScreenNames::RaceScreen}) {  // here still on the start line
        GoToScreen(screen);
        player.Strike(Key::Escape);
        EXPECT_TRUE(Waits(1, [&] { return IsOn(ScreenNames::MainScreen); })) << EnumName(screen);
        GoToScreen(screen);
        // The button is held for 0.1 so that at least one frame sees it down before it is
        // released.
        player.Hands().Press(PadButton::B);
        player.Wait(0.1);
        player.Hands().Release(PadButton::B);
        EXPECT_TRUE(Waits(1, [&] { return IsOn(ScreenNames::MainScreen); })) << EnumName(screen) << " by gamepad";
    }
}

TEST_F(MenuScreens, ATruckTipLeadsToTheGarageWithTheStageThatWasJustWon) {
    GoHome();
    GoToScreen(ScreenNames::LevelSelect);
    // Only the selected stage is set, not the one to load. The popup's confirm button has to carry
    // it over, which the last check looks at.
    StageInfo* won = Game::SetLibrary()->Stages()[1].Get();
    won->SetIsUnlocked(true);
    Game::Player()->SetSelectedStage(won);
    // The word `class` is needed because the fixture's function Truck() hides the type of the same
    // name.
    class Truck* buggy = Game::TruckLibrary()->GetTruck("Buggy");
    // The payload is a list with the popup's name first and its data second.
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup,
                                     ValueList{PopupNames::VehicleSignPostPopup, Value(buggy)});
    ASSERT_TRUE(Waits(1, [&] { return IsOpen(PopupNames::VehicleSignPostPopup); }));
    player.Wait(0.5);
    player.Press("confirmButton");
    ASSERT_TRUE(Waits(1, [&] { return IsOn(ScreenNames::VehicleSelect); }));
    EXPECT_EQ(Game::Player()->LastPreviewedTruck(), buggy);
    EXPECT_EQ(Game::Player()->StageToLoad(), won);
}

TEST_F(MenuScreens, AnAccountIsDeletedOnlyAfterTheRightNumber) {
    GoHome();
    GoToScreen(ScreenNames::Options);
    player.Press("accountManagementButton");
    ASSERT_TRUE(Waits(1, [&] { return IsOn(ScreenNames::AccountScreen); }));
    player.Wait(0.5);
    player.Press("deleteButton");
    ASSERT_TRUE(Waits(1, [&] { return IsOpen(PopupNames::ConfirmPopup); }));
    player.Wait(0.5);
    player.Press("confirmButton");
    ASSERT_TRUE(Waits(2, [&] { return IsOpen(PopupNames::AccountDeletionCodePopup); }));
    player.Wait(0.5);
    UIInputField& field = *world.FindObject("AccountDeletionCodePopup")->FindInChildren<UIInputField>();
    const std::string number =
        world.FindObject("AccountDeletionCodePopup")->FindInTree("generatedCodeText")->Find<UIText>()->GetText();
    // A wrong number first, then the one read from the popup. The check at the top of the second
    // pass is what shows that the wrong one was turned down, since the popup must still be open
    // then.
    for (const std::string& typed : {std::string("12345"), number}) {
        EXPECT_TRUE(IsOpen(PopupNames::AccountDeletionCodePopup));
        field.SetText(typed);
        player.Press("confirmButton");
        player.Wait(1);
    }
    ASSERT_TRUE(IsOpen(PopupNames::AccountDeletionConfirmPopup));
    EXPECT_FALSE(world.IsQuitAsked());
    // The connection is cut only now, so that the request behind the last confirmation is the one
    // that fails. Without an answer the game must not quit as if the account were gone.
    world.Service<Device>().SetReachability(Reachability::None);
    player.Press("confirmButton");
    ASSERT_TRUE(Waits(20, [&] { return IsOpen(PopupNames::Popup_NoNetwork); }));
    player.Wait(1);
    player.Picture("deletion-offline");
    EXPECT_TRUE(player.IsSeen("bodyText") && player.IsSeen("cancelButton"));
    EXPECT_FALSE(world.IsQuitAsked());
    world.Service<Device>().SetReachability(Reachability::Wifi);
    player.Press("retryButton");
    // Retry leads back to the question and doesn't delete at once, so it has to be confirmed a
    // second time before the game asks to quit.
    ASSERT_TRUE(Waits(2, [&] { return IsOpen(PopupNames::AccountDeletionConfirmPopup); }));
    player.Wait(1);
    player.Press("confirmButton");
    EXPECT_TRUE(Waits(5, [&] { return world.IsQuitAsked(); }));
}

// Local and cloud saves differ in both distance and gems, 12 and 90 against 3456 and 30090, so a
// mix-up of the two columns would show in the texts.
TEST_F(MenuScreens, WhoHasTwoSavesChoosesWithBothInView) {
    SaveManager::Current()->m_metresTravelled = 12;
    SaveManager::Current()->m_currencyBalances["Premium"] = 90;
    GoHome();
    VorlaSaveManager::SettleConflict(ConflictResolution::Prompt,
                                     R"({"m_metresTravelled": 3456, "m_currencyBalances": {"Premium": 30090}})");
    ASSERT_TRUE(Waits(2, [&] { return IsOpen(PopupNames::Cloud_Save_Popup); }));
    player.Wait(0.5);
    player.Strike(Key::Escape);
    player.Wait(0.5);
    ASSERT_TRUE(IsOpen(PopupNames::Cloud_Save_Popup)) << "there is no way around it";
    EXPECT_EQ(player.Find("localGemsText").Find<UIText>()->GetText(), "90");
    EXPECT_EQ(player.Find("cloudGemsText").Find<UIText>()->GetText(), "30090");
    player.Press("useCloud");
    ASSERT_TRUE(Waits(2, [&] { return OtherSave::StartsAnew(); }));
    // The save file is read only after quitting, to see that the chosen cloud save is what ends up
    // on the phone and that the old one isn't written over it.
    world.Quit();
    EXPECT_THAT(phone.Read("save.dat"), HasSubstr("\"m_metresTravelled\":3456"));
}

TEST_F(MenuScreens, NewTermsAndVersionsLetHimFinishHisRace) {
    Drive(1);
    // Sets the answer to the next fetch before Refresh asks for it. It raises both the terms and
    // the minimum version, so two popups are due, but none may open during the race.
    world.Service<Phone>().SetNext("RemoteValues.Fetch",
                                   R"(succeed {"TermsOfServiceVersion": 2, "MinimumAppVersion": "99.0"})");
    RemoteConfiguration::Get().Refresh();
    Drive(3);
    EXPECT_FALSE(Game::ScreenManager()->IsAnyPopupOpen());

    GoHome();
    ASSERT_TRUE(Waits(2, [&] { return IsOpen(PopupNames::TermsOfServicePopup); }));
    player.Wait(0.7);
    // The full path is given because the popup that follows has a confirmButton too. Accepting the
    // terms leads on to the question about the version.
    player.Press("TermsOfServicePopup/frame/frame/confirmButton");
    ASSERT_TRUE(Waits(2, [&] { return IsOpen(PopupNames::ConfirmPopup); }));
    // The second pass shows that the popup not only stays after the store is closed but that its
    // button works again.
    for (int i = 0; i < 2; ++i) {  // the store opens, and there is no way around it
        player.Wait(0.7);
        player.Press("ConfirmPopup/frame/titleText/answers/confirmButton");
        ASSERT_TRUE(Waits(2, [&] { return player.IsSeen("PhonePage/sheet"); }));
        player.Strike(Key::Escape);
        ASSERT_TRUE(Waits(2, [&] { return !player.IsSeen("PhonePage/sheet"); }));
        EXPECT_TRUE(IsOpen(PopupNames::ConfirmPopup));
    }
}

TEST_F(MenuScreens, NewTermsAreAskedForOnceAlsoWhenRemoteValuesComeLate) {
    // The version is placed in the stored preferences and no remote values are sent, so the
    // question must arise from the stored number alone, and accepting must settle it.
    VorlaPlayerPrefs::SetInt("TermsOfServiceVersionKey", 2);  // known from an earlier run
    GoHome();
    EXPECT_TRUE(Game::Get()->ShouldShowTermsOfServicePopup());
    Game::Get()->AcceptTermsOfService(false, false, "");
    EXPECT_FALSE(Game::Get()->ShouldShowTermsOfServicePopup());
}

// A plain TEST, because every case needs a fresh game: a conflict found in one would still be open
// in the next. The check of `errors` in MenuScreens doesn't apply here.
TEST(CloudNews, AreHeardBeforeAnythingIsPlayedOrBought) {
    struct Case {
        const char* name;
        std::function<void(PlayedRace&)> trigger;
    };
    const auto goTo = [](ScreenNames screen) {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, screen);
    };
    for (const Case& c :
         {Case{"at home", [&](PlayedRace&) { goTo(ScreenNames::MainScreen); }},
          Case{"back from a pause",
               [](PlayedRace& game) {
                   game.world.Pause(true);
                   game.world.Pause(false);
               }},
          Case{"online again",
               [](PlayedRace& game) {
                   game.world.Service<Device>().SetReachability(Reachability::None);
                   // A frame has to pass while offline; otherwise the connection would be back
                   // before the game could see that it was gone.
                   game.player.Wait(0.1);
                   game.world.Service<Device>().SetReachability(Reachability::Wifi);
               }},
          Case{"in the store", [](PlayedRace&) { VorlaScreenManager::OpenPopup(PopupNames::Store); }}}) {
        PlayedRace game;
        SaveManager::Current()->m_metresTravelled = 12;
        // Starts on the options screen because coming to the main screen is itself one of the
        // triggers.
        goTo(ScreenNames::Options);
        game.player.Wait(1);
        FinishWriting();
        // The save is a JSON text inside a JSON string, hence the escaped quotes. Its 3456 against
        // the local 12 makes the two differ.
        WriteFile(TheHost().phoneFolder + "/cloud.json",
                  R"({"dat": "{\"m_metresTravelled\": 3456}"})");  // another phone
        game.player.Wait(1);
        // The changed file alone must not be noticed. Without this check the popup could have come
        // from something other than the trigger.
        EXPECT_FALSE(VorlaPlayerPrefs::ConflictInProgress()) << c.name;
        c.trigger(game);
        EXPECT_TRUE(game.Waits(2, [&] { return game.IsOpen(PopupNames::Cloud_Save_Popup); })) << c.name;
    }
}

TEST_F(MenuScreens, ArrowKeysDriveUntilTheyHaveChosenSomething) {
    GoHome();
    const auto drives = [&] {
        // Right means two things on this screen: it drives if nothing is chosen, and moves the
        // choice along if something is. A short strike tells which it was.
        player.Strike(Key::Right);
        return Waits(0.5, [&] { return IsOn(ScreenNames::RaceScreen); });
    };
    player.Strike(Key::Up);
    player.Wait(0.3);
    EXPECT_FALSE(drives());
    player.Strike(Key::Escape);  // chooses nothing any more
    player.Wait(0.3);
    EXPECT_TRUE(drives());

    GoHome();
    player.Strike(Key::Up);
    player.Wait(0.3);
    // With something chosen, a held arrow first moves along the bar, so after 1 the menu must
    // still be there. Held on, it has to turn into driving within another 3.
    player.Hands().Press(Key::Right);
    player.Wait(1);
    EXPECT_TRUE(IsOn(ScreenNames::MainScreen)) << "on the way along the bar";
    EXPECT_TRUE(Waits(3, [&] { return Truck().CourseDistance() > 10; })) << "who goes on holding wants to drive";
    player.Hands().Release(Key::Right);
}

TEST_F(MenuScreens, ReturnCountsRightAfterAnArrow) {
    GoHome();
    player.Strike(Key::Up);
    player.Wait(0.5);
    player.Strike(Key::Left);
    // No wait after Left on purpose: Return has to act on the button that the arrow has just
    // reached, not on the one chosen before it.
    player.Strike(Key::Return);
    EXPECT_TRUE(Waits(1, [&] { return IsOn(ScreenNames::Options); }));
}

TEST_F(MenuScreens, ReturnAnswersAPopupThatCameUnderAWindowOfThePhone) {
    GoHome();
    PhoneWindow* window = PhoneWindow::Open({.window = "PhoneReview"}, [](const Outcome&) {});
    player.Wait(0.5);
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup, PopupNames::NotEnoughPopup);
    player.Wait(1);
    // The popup opened while the phone's window lay on top. Once that closes, the popup must
    // receive the keys without the player choosing anything first.
    window->Close("cancel");
    player.Wait(1);
    const VorlaScreenBase& popup = *Game::ScreenManager()->FindScreen(PopupNames::NotEnoughPopup);
    ASSERT_TRUE(popup.IsOpen());
    player.Strike(Key::Return);
    player.Wait(0.5);
    EXPECT_FALSE(popup.IsOpen());
}

TEST_F(MenuScreens, AStageIsBoughtOnceAndForItsPrice) {
    GoHome();
    Game::Currency()->SetBalance(Currency::k_premium, 1000);
    GoToScreen(ScreenNames::LevelSelect);
    // The number in the button's name is the index in Stages(), so this is the stage looked up as
    // [3] further down.
    player.Press("LevelButton3");
    player.Wait(0.5);
    std::shared_ptr<UIConfirmPurchasePopupData> question;
    // Listens for the popup being opened and keeps its data, the second entry of the payload. That
    // gives the test the price asked and the action behind the answer.
    const auto heard = Subscribe(
        EventRouter::Global(),
        [&](const EnumValue&, const Value& popup) { question = PayloadAs<UIConfirmPurchasePopupData>(popup[1]); },
        std::vector<EnumValue>{VorlaUIEventCode::OpenPopup});
    player.Press("LevelSelect/go/continueButton");
    // Checked with no wait, so the event has to be routed by the time Press returns.
    ASSERT_TRUE(question);
    StageInfo& stage = *Game::SetLibrary()->Stages()[3];
    EXPECT_EQ(question->m_cost, stage.m_cost);
    EXPECT_FALSE(stage.IsUnlocked());
    // Calls the popup's action directly instead of pressing its button. Until then the stage must
    // still be locked; afterwards exactly its cost is gone from the 1000.
    question->ConfirmAction();
    EXPECT_TRUE(stage.IsUnlocked());
    EXPECT_EQ(Gems(), 1000 - stage.m_cost);
    player.Wait(0.5);
    EXPECT_FALSE(player.IsSeen("lockedPanel"));
    // Removes only the errors that name this call. Any other stays in the list and fails the test
    // at the end.
    std::erase_if(errors, [](const std::string& error) { return error.find("spendofflinecurrency") != error.npos; });
}

TEST_F(MenuScreens, AfterAStageThatFailsToLoadThePlayerDrivesOn) {
    GoHome();
    StageInfo* before = Stage().StageInfo();
    StageInfo& broken = *Game::SetLibrary()->Stages()[1];
    // A level name that can't be loaded stands in for a broken stage. The real one is kept, as it
    // is needed again at the end.
    const std::string sound = std::exchange(broken.m_levelName, "Nowhere");
    broken.SetIsUnlocked(true);
    Game::Player()->SetStageToLoad(&broken);
    GoToScreen(ScreenNames::VehicleSelect);
    const auto race = [&] {
        player.Press("VehicleSelect/go/raceButton");
        player.Wait(0.5);
        // Waits for the main screen with its pedals, not the race: after the failure the game has
        // to load the earlier stage again and offer it.
        return Waits(10, [&] { return IsOn(ScreenNames::MainScreen) && player.IsSeen("gasPedalButton"); });
    };
    ASSERT_TRUE(race());
    EXPECT_EQ(Stage().StageInfo(), before);

    // Not even that one can be loaded: the menu is empty until another try.
    const std::string soundBefore = std::exchange(before->m_levelName, "Nowhere");
    GoToScreen(ScreenNames::LevelSelect);
    Game::Get()->LoadStage(&broken, false, true);
    // With both names spoiled there is nothing to fall back on, so no level is left. Stage()
    // mustn't be relied on until one has loaded again.
    ASSERT_TRUE(Waits(3, [] { return !Game::Level(); }));
    player.Wait(3);
    EXPECT_TRUE(IsOn(ScreenNames::MainScreen));
    EXPECT_FALSE(player.IsSeen("gasPedalButton"));
    errors.clear();  // which tell of it
    // Both names go back before the last try, which must bring the menu and its pedals back
    // without a restart.
    broken.m_levelName = sound;
    before->m_levelName = soundBefore;
    GoToScreen(ScreenNames::VehicleSelect);
    ASSERT_TRUE(race());
    EXPECT_EQ(Stage().StageInfo(), before);
}

// Else the results would show the ranks of the stage that was only looked at.
TEST_F(MenuScreens, BackMeansTheStageThatIsLoaded) {
    GoHome();
    StageInfo* loaded = Stage().StageInfo();
    GoToScreen(ScreenNames::LevelSelect);
    player.Press("LevelButton3");
    player.Wait(0.5);
    // Makes sure that looking at another stage did change the selection; otherwise the check after
    // Escape would hold by itself.
    ASSERT_NE(Game::Player()->SelectedStage(), loaded);
    player.Strike(Key::Escape);
    ASSERT_TRUE(Waits(1, [&] { return IsOn(ScreenNames::MainScreen); }));
    EXPECT_EQ(Game::Player()->SelectedStage(), loaded);

    Game::Player()->SetStageToLoad(Game::SetLibrary()->Stages()[1].Get());  // chosen, then on to the garage
    GoToScreen(ScreenNames::VehicleSelect);
    player.Strike(Key::Escape);
    ASSERT_TRUE(Waits(1, [&] { return IsOn(ScreenNames::MainScreen); }));
    // A stage left waiting here would be loaded later although the player had turned back.
    EXPECT_EQ(Game::Player()->StageToLoad(), nullptr);
}

TEST_F(MenuScreens, ARecordedRunTakesTheSameTimeAgain) {
    // Steps the world by a fixed 1/30 a frame, so that inputs can be placed on exact frames.
    const auto frames = [&](int count) {
        for (int i = 0; i < count; ++i) world.Frame(1 / 30.0);
    };
    // Holds the key for `count` frames and leaves two without it, so hold(Key::Left, 3) takes five
    // frames in all.
    const auto hold = [&](Key key, int count) {
        player.Hands().Press(key);
        frames(count);
        player.Hands().Release(key);
        frames(2);
    };
    GoTo("Tropical01");
    ASSERT_TRUE(UIRaceScreen::RecordInput(true));
    hold(Key::Right, 40);
    // A recording can begin only before the start. By now the truck has been driven for 40 frames,
    // and the refusal must not disturb the recording under way.
    EXPECT_FALSE(UIRaceScreen::RecordInput(true)) << "in the middle of a race";
    hold(Key::Left, 3);
    hold(Key::Right, 21);
    // Right stays down until the results come, however many frames that takes, so the recording
    // covers the whole run to the finish.
    player.Hands().Press(Key::Right);
    ASSERT_TRUE(Waits(60, [&] { return IsOn(ScreenNames::ResultsSP2); }));
    player.Hands().Release(Key::Right);
    // Taken before the stage is loaded anew, as the playbacks below are measured against it.
    const float time = Stage().RaceTime();
    ASSERT_TRUE(Stage().PlayerHasFinished());

    // The playback starts 0, 1 or 5 frames after loading. The delay before it must not shift the
    // recorded inputs against the race.
    for (const int wait : {0, 1, 5}) {
        GoTo("Tropical01");
        frames(wait);
        ASSERT_TRUE(UIRaceScreen::PlaybackInput(true));
        frames(10);
        EXPECT_FALSE(player.IsSeen("RaceScreen/gas"));
        ASSERT_TRUE(Waits(60, [&] { return IsOn(ScreenNames::ResultsSP2); }));
        // Compared exactly and not with a tolerance: the same inputs on the same steps have to
        // give the very same time, and the smallest drift counts as a failure.
        EXPECT_EQ(Stage().RaceTime(), time) << wait;
    }
    errors.clear();
}

}  // namespace
