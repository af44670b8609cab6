/*
 * Checks how screens, popups and overlays load, open, close and follow one another. The fixture
 * gives small markup files to the manager, and the tests then send it routed events or press
 * buttons. Screens, panel and game host write their callbacks into one shared list, which Heard
 * hands out and empties, so the order between different objects can be compared too. Loading and
 * animation take time, so most tests wait before they look; those that look at once check what
 * must already hold then.
 */
#include <gmock/gmock.h>

#include "engine/scene/Template.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/ScreenTransitionListener.h"
#include "ui/framework/TestScreens.h"
#include "ui/framework/VorlaText.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

COMPONENT(HeardScreen)

namespace {

// Hears its screen from its very first opening.
class HeardPanel : public ScreenTransitionListener {
public:
    void RefreshContent(const Value& payload) override { g_heard.push_back("panel Refresh " + payload.AsText()); }
    void OnWillTransitionIn() override {
        ScreenTransitionListener::OnWillTransitionIn();
        g_heard.push_back("panel WillIn");
    }
    FIELDS_AFTER(ScreenTransitionListener)
};
COMPONENT(HeardPanel)

// Needs an element for its answer, and may have one for a hint.
class QuestionPopup : public VorlaPopupBase<> {
public:
    // The ids looked for in the file are the field names without "m_". The YesNoPopup file below
    // offers only "answr", so "answer" is reported as missing, while "hint" is not, because of its
    // mark.
    Ref<VorlaText> m_answer, m_hint;
    FIELDS_AFTER(VorlaPopupBase, m_answer, m_hint)
    MARKS({"m_hint", FieldMark::Optional})
};
COMPONENT(QuestionPopup)

class HeardGame : public IGameHost {
public:
    void ShowGame(bool isShown) override { g_heard.push_back(isShown ? "game runs" : "game stops"); }
    bool IsShowingAdvert() const override { return isShowingAdvert; }
    // Set by a test to act as if an advert were on the screen.
    bool isShowingAdvert = false;
};

// Starts each test with the same few files and a running manager, but with no screen open yet.
// Names that get no file here, such as LosePopup and HUDPvP_1, serve as the missing ones.
class ScreensTest : public testing::Test, protected TestScreens {
protected:
    // The members are initialised before this body runs, so game already exists when it is handed
    // over, although it is declared further down. Files and host are all in place before Start.
    ScreensTest() {
        Add("MainScreen", R"xml(<screen class="HeardScreen" order="0" overlays="TopBar" anim="Fade">
            <image at="fill" color="blue"/>
            <use part="lime" id="playButton" at="br -23 22 440 97" text="PLAY" do="GoToScreen(LevelSelect)"/>
            <use part="navy" id="pauseButton" at="tl 23 -19 68 71" icon="pause" do="OpenPopup(PausePopup)"/>
            <group id="panel" class="HeardPanel"/></screen>)xml");
        // disableGameRendering is why "game stops" is heard when this screen opens. MainScreen and
        // Options lack it, so the game runs behind them.
        Add("LevelSelect",
            R"xml(<screen class="HeardScreen" order="10" overlays="BottomBar" disableGameRendering="true">
            <image at="fill" color="navy"/><canvas order="+3"/>
            <use part="coral" id="backButton" at="tl 23 -19 68 71" icon="back"/></screen>)xml");
        Add("Options",
            R"xml(<screen class="HeardScreen" order="20" back="None" overlays=""><image at="fill"/></screen>)xml");
        Add("TopBar", R"xml(<screen class="HeardScreen" order="200"/>)xml");
        Add("BottomBar", R"xml(<screen class="HeardScreen" order="210"/>)xml");
        Add("PausePopup", R"xml(<screen class="HeardScreen" order="300" anim="Popup"><image at="fill" color="ink/0.62"/>
            <use part="frame" at="560 444" text="@GAME_PAUSED">
              <text id="titleText" at="t 0 -100 500 60" style="ink40" text="Paused"/>
              <text id="bodyText" at="t 0 -160 500 60" style="ink30" text="And now?"/>
              <use part="lime" id="resumeButton" at="b 0 40 500 108" text="Resume" icon="play" do="Confirm"/>
            </use></screen>)xml");
        // This file and the next two each have a different mistake for the Broken tests. They do
        // no harm to other tests, since a mistake is only met when its popup is asked for.
        Add("QuitPopup", R"xml(<screen class="NoSuchClass"/>)xml");
        Add("YesNoPopup", R"xml(<screen class="QuestionPopup"><text id="answr"/></screen>)xml");
        Add("WinPopup", R"xml(<screen/>)xml");
        SetGameHost(game);
        Start();
    }

    // Kept here as well as given to the manager, so that a test can change isShowingAdvert while
    // everything runs.
    const std::shared_ptr<HeardGame> game = std::make_shared<HeardGame>();
};

// One index runs through all three lists in the order screens, popups, overlays. With 98 entries
// the last overlay has index 97, and a popup's index counts all the screens before it.
TEST_F(ScreensTest, TheTableHoldsEveryName) {
    const auto idAt = [](int index) {
        const EnumValue name = VorlaScreenManager::ResourceIndexToEnum(index);
        return name.type->TextOf(name.number);
    };
    std::vector<std::string> listed;
    for (const auto* kind : {&manager->m_screens, &manager->m_popups, &manager->m_overlays}) {
        for (const ScreenResource& resource : *kind) listed.push_back(resource.m_id);
    }
    // Must hold before the loop, which would otherwise read past the end of a shorter list.
    ASSERT_EQ(listed.size(), 98u);
    for (int i = 0; i < 98; ++i) EXPECT_EQ(listed[static_cast<size_t>(i)], idAt(i));
    EXPECT_EQ(VorlaScreenManager::EnumToResourceIndex(PopupNames::YesNoPopup), 14);
    EXPECT_EQ(VorlaScreenManager::EnumToResourceIndex(OverlayNames::UICampaignOverlay), 97);
}

TEST_F(ScreensTest, GoThereAndBack) {
    Route(VorlaUIEventCode::GoToScreen, ValueList{ScreenNames::MainScreen, "hello"});
    // Read without waiting: the contents are refreshed, the panel before its screen, and the game
    // is switched before anything starts to move in. The bar and both HasIn follow only with time.
    EXPECT_THAT(Heard(), ElementsAre("panel Refresh hello", "MainScreen Refresh hello", "game runs", "panel WillIn",
                                     "MainScreen WillIn"));
    EXPECT_THAT(Heard(1), ElementsAre("TopBar Refresh", "TopBar WillIn", "TopBar HasIn", "MainScreen HasIn"));
    EXPECT_TRUE(manager->IsOverlayOpen(OverlayNames::TopBar));

    // The old screen is closing before the new one comes, and its bar goes.
    player.Press("playButton");
    // The two screens overlap: MainScreen has its WillOut first but its HasOut last, after
    // LevelSelect is fully in. The bars are exchanged between these, the old one leaving before
    // the new one is refreshed.
    EXPECT_THAT(Heard(1), ElementsAre("MainScreen WillOut", "LevelSelect Refresh", "game stops", "LevelSelect WillIn",
                                      "LevelSelect HasIn", "TopBar WillOut", "TopBar HasOut", "BottomBar Refresh",
                                      "BottomBar WillIn", "BottomBar HasIn", "MainScreen HasOut"));
    EXPECT_FALSE(player.IsSeen("playButton"));

    player.Press("LevelSelect/backButton");
    // The manager names the new screen as current without waiting for its animation.
    EXPECT_EQ(manager->CurrentScreen()->ScreenName(), ScreenNames::MainScreen);
    EXPECT_THAT(Heard(1), Contains("MainScreen HasIn"));

    player.Strike(Key::Escape);  // from here there is no way back
    EXPECT_THAT(Heard(1), IsEmpty());
    EXPECT_THAT(Phone().Logged(), IsEmpty());
}

TEST_F(ScreensTest, APopupLiesAboveWhatIsShownAndBackClosesIt) {
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::LevelSelect);
    player.Wait(1);
    // The record has a title but no body. "Wait" takes the place of "Paused", and the body text is
    // hidden instead of keeping the words of the file.
    VorlaScreenManager::OpenPopup(PopupNames::PausePopup, VorlaPopupData("Wait", LocalisationKeys::None));
    EXPECT_TRUE(manager->IsPopupOpen(PopupNames::PausePopup));  // already while it loads
    player.Wait(1);
    EXPECT_EQ(manager->FindScreen(PopupNames::PausePopup)->GetLowestSortingOrder(), 300);
    EXPECT_EQ(player.TextOf("titleText"), "Wait");
    EXPECT_FALSE(player.IsSeen("bodyText"));

    // Back goes to the popup first: it closes, and LevelSelect below stays the current screen.
    player.Strike(Key::Escape);
    player.Wait(1);
    EXPECT_FALSE(manager->IsAnyPopupOpen());
    EXPECT_EQ(manager->CurrentScreen()->ScreenName(), ScreenNames::LevelSelect);

    VorlaScreenManager::OpenPopup(PopupNames::PausePopup);
    player.Wait(1);
    // Forgets the first opening and closing, so that the exact list below begins with the button.
    Heard();
    player.Press("resumeButton");
    EXPECT_THAT(Heard(1), ElementsAre("PausePopup Confirm", "PausePopup WillOut", "PausePopup HasOut"));
}

TEST_F(ScreensTest, WhatThePlayerDidntAskForWaitsForAMenu) {
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::Options);  // the game runs behind it, as behind a race's
    player.Wait(1);
    for (const char* question : {"First?", "Second?"}) {
        // question is captured by value because the action runs long after this loop has ended.
        // Both actions are only put in line here, as Options is no menu.
        VorlaScreenManager::WhenInMenu([question] {
            VorlaScreenManager::OpenPopup(PopupNames::PausePopup, VorlaPopupData(question, LocalisationKeys::None));
        });
    }
    player.Wait(5);
    EXPECT_FALSE(manager->IsAnyPopupOpen());

    // Nor does it come behind an advert that was opened there, or the game might start anew before it pays.
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::LevelSelect);
    game->isShowingAdvert = true;
    player.Wait(2);
    EXPECT_FALSE(manager->IsAnyPopupOpen());

    game->isShowingAdvert = false;
    // One action is carried out at a time and in the order given: "Second?" isn't shown until
    // "First?" has been answered.
    for (const char* question : {"First?", "Second?"}) {
        player.Wait(2);
        ASSERT_TRUE(manager->IsPopupOpen(PopupNames::PausePopup)) << question;
        EXPECT_EQ(player.TextOf("titleText"), question);
        player.Press("resumeButton");
    }
    player.Wait(2);
    EXPECT_FALSE(manager->IsAnyPopupOpen());
}

TEST_F(ScreensTest, APopupWithoutARecordSaysWhatItsFileSays) {
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
    const auto open = [&](const Value& record) {
        Route(VorlaUIEventCode::OpenPopup, ValueList{PopupNames::PausePopup, record});
        player.Wait(1);
        const std::string words = player.TextOf("titleText") + "/" + player.TextOf("bodyText");
        Route(VorlaUIEventCode::ClosePopup, PopupNames::PausePopup);
        player.Wait(1);
        return words;
    };
    // An empty record counts as none, so this gives the words of the file, against which the
    // record of a wrong kind is compared later.
    const std::string own = open({});
    EXPECT_EQ(open(Payload(VorlaPopupData("Wait", "Here"))), "Wait/Here");
    // Covers both openings so far, so it has to stand before the wrong record is sent.
    EXPECT_THAT(Phone().Logged(), IsEmpty());
    EXPECT_EQ(open(Payload(EventPayloadGoToScreen{})), own);
    EXPECT_THAT(Phone().Logged(), Contains(HasSubstr("opened with a record that is no VorlaPopupData")));
}

// The subscription ends as soon as the screen begins to close. There is no wait before service(2),
// so an ending that came only with HasOut would let the 2 through.
TEST_F(ScreensTest, WhatAServiceSaysIsHeardWhileTheScreenIsOpen) {
    Multicast<int> service;
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
    player.Wait(1);
    // The cast is right because the MainScreen file names HeardScreen as its class.
    auto& screen = static_cast<HeardScreen&>(*manager->CurrentScreen());
    std::vector<int> heard;
    screen.SubscribeToEvent(service, [&](int what) { heard.push_back(what); });
    service(1);
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::LevelSelect);
    service(2);
    EXPECT_THAT(heard, ElementsAre(1));
}

TEST_F(ScreensTest, AClosedOneThatWasStillLoadingStaysClosed) {
    // Opened and closed with no frame between, so the file can't have finished loading when the
    // close arrives.
    VorlaScreenManager::OpenPopup(PopupNames::PausePopup);
    Route(VorlaUIEventCode::ClosePopup, PopupNames::PausePopup);
    player.Wait(1);
    // Proves that the loading did end, so the popup is closed and not merely absent.
    ASSERT_TRUE(manager->FindScreen(PopupNames::PausePopup));
    EXPECT_FALSE(manager->IsPopupOpen(PopupNames::PausePopup));
}

// At the start, the tasks load the files while the whole interface is still switched off.
TEST_F(ScreensTest, TheStartUpListPreparesScreens) {
    // The fixture's manager has to go before another is made, or both would answer the same
    // events. Until the new one is stored, manager points to a destroyed object.
    DestroyNow(&manager->GetObject());
    Object& made = Clone(*FindTemplate("screens"), {.prepare = [](Object& object) { object.SetActive(false); }});
    manager = made.Find<VorlaScreenManager>();
    const DelayableScheduler::TaskQueue tasks = manager->CreatePreloadTasks();
    EXPECT_EQ(tasks.TaskCount(), 7u);
    tasks.QueueExecution();
    player.Wait(0.5);
    // The tasks have had time to run, but the screen isn't made while its parent is switched off.
    EXPECT_FALSE(manager->FindScreen(ScreenNames::MainScreen));
    int sounds = 0;
    const std::vector<EnumValue> sound{VorlaAudioEventCode::PlayOneShotSound};
    // Must listen before SetActive, as the screens are made during that call and their sounds
    // would be missed.
    const RouterSubscription onSound(
        EventRouter::Global(), [&] { ++sounds; }, sound);
    made.SetActive(true);
    EXPECT_TRUE(manager->FindScreen(ScreenNames::MainScreen));
    EXPECT_EQ(sounds, 0) << "what is made closed isn't heard to close";
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
    EXPECT_TRUE(manager->CurrentScreen()->IsOpen());
}

struct BrokenCase {
    const char* name;
    PopupNames popup;
    // A part of the line that must appear in the log.
    const char* reason;
};
class Broken : public ScreensTest, public testing::WithParamInterface<BrokenCase> {};

// A popup that fails must also end the waiting it began. WaitingForScreens is true right after the
// request and has to be false again a second later, or input would stay held back. The press at
// the end shows that the screen below still answers.
TEST_P(Broken, IsLoggedAndBlocksNothing) {
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
    player.Wait(1);
    VorlaScreenManager::OpenPopup(GetParam().popup);
    EXPECT_TRUE(GestureController::WaitingForScreens());
    player.Wait(1);
    EXPECT_FALSE(GestureController::WaitingForScreens());
    EXPECT_FALSE(manager->IsPopupOpen(GetParam().popup));
    EXPECT_THAT(Phone().Logged(), Contains(HasSubstr(GetParam().reason)));
    Heard();
    player.Press("playButton");
    EXPECT_THAT(Heard(), Contains("MainScreen WillOut"));
}
// The failures come at different steps: no file at all, a class that is unknown, no class given,
// and a class whose required element is missing. The last one must also name file, line and id, so
// that the misspelling can be found.
INSTANTIATE_TEST_SUITE_P(Screens, Broken,
                         testing::Values(BrokenCase{"AMissingFile", PopupNames::LosePopup, "LosePopup"},
                                         BrokenCase{"AnErrorInIt", PopupNames::QuitPopup, "NoSuchClass"},
                                         BrokenCase{"NoClass", PopupNames::WinPopup, "no class of a screen"},
                                         BrokenCase{
                                             "AMisspeltId", PopupNames::YesNoPopup,
                                             "YesNoPopup.xml:1: QuestionPopup needs elements with the ids 'answer'"}),
                         [](const auto& row) { return row.param.name; });

// No file exists for the target. Leaving MainScreen must not be final until the new screen is
// there, so it has to be open and visible a second later.
TEST_F(ScreensTest, AScreenThatIsntThereLeavesThePlayerWhereHeWas) {
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
    player.Wait(1);
    Route(VorlaUIEventCode::GoToScreen, ScreenNames::HUDPvP_1);
    player.Wait(1);
    EXPECT_TRUE(manager->CurrentScreen()->IsOpen());
    EXPECT_TRUE(player.IsSeen("playButton"));
}

TEST_F(ScreensTest, ANameWithoutALineInTheTableIsToldSo) {
    DestroyNow(&manager->GetObject());
    // This manager has no lines for screens, popups or overlays, so any name is unknown to it. The
    // message is read without waiting, as the name is looked up before any file is loaded, and it
    // quotes the line to add.
    manager = Clone(*ParseTemplate(R"(<object name="screens"><VorlaScreenManager/></object>)", "Test.xml"))
                  .Find<VorlaScreenManager>();
    Route(VorlaUIEventCode::OpenPopup, PopupNames::GiftPopup);
    EXPECT_THAT(Phone().Logged(), Contains(HasSubstr(R"(needs the line <popups id="GiftPopup"/>)")));
}

}  // namespace
