// Messages, presents and help, as players meet them on the main menu. All come over real HTTP.
#include <gmock/gmock.h>
#include <unistd.h>

#include "engine/base/Json.h"
#include "engine/render/Texture.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UIImage.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/shell/GamePlatform.h"
#include "game/shell/Save.h"
#include "phone/Phone.h"
#include "platform/campaigns/VorlaCampaigns.h"
#include "platform/localisation/Language.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/support/VorlaSupport.h"
#include "ui/screens/Letters.h"
#include "ui/screens/PlayedRace.h"
#include "ui/screens/inbox/CampaignViews.h"

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Every test starts on the main screen with onboarding done and an empty error list, and its end
// demands that the list is still empty. Tests therefore run in three beats: Serve puts letters on
// the server and waits until the game has them, OpenInbox and Leave go in and out as a player
// would, and the checks read what is on screen. A test that provokes an error itself must clear
// the list before it ends.
class Inbox : public testing::Test, protected PlayedRace {
protected:
    // Onboarding has to be complete before the event that leads to the main screen. Whatever was
    // reported during the start is dropped last, so that the destructor judges the test alone.
    Inbox() {
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
        EXPECT_TRUE(HearsFromServer([&] { return player.IsSeen("gasPedalButton"); }));
        errors.clear();
    }
    ~Inbox() override { EXPECT_THAT(errors, IsEmpty()); }

    // Game time and real time both have to pass here, because answers travel over a real
    // connection while the game only moves by frames. Up to 2000 frames give about 33 seconds of
    // game time and at least 2 seconds of real time. The condition is asked once more at the end,
    // so an answer in the very last frame still counts.
    bool HearsFromServer(const std::function<bool()>& isOver) {
        for (int i = 0; i < 2000 && !isOver(); ++i) {
            world.Frame(1 / 60.0);
            usleep(1000);
        }
        return isOver();
    }
    void Serve(const ValueList& messages) {
        ValueMap values;
        // Each of these campaign values is set to "None", so that a test deals with the letters it
        // hands over and with no others.
        for (const char* key : {"Welcome", "CardRoad", "Looks", "SnowWeek", "Ghosts", "Parents", "Sorry", "Birthday"})
            values["QNCampaign" + std::string(key)] = "None";
        SendLetters(phone, messages, std::move(values));
        bool hasCome = false;
        // Listening begins before the refresh is asked for, or a quick answer could be missed. The
        // listener writes to a local variable and so has to be removed before the method returns.
        const int id = VorlaCampaigns::Get()->CampaignsUpdated.Add([&](const CampaignList&) { hasCome = true; });
        // One single frame of 400 seconds, which is more than the 300 for which fetched values
        // stay good.
        world.Frame(400);  // the values of the last five minutes would do
        VorlaCampaigns::Get()->ForceRefresh();
        EXPECT_TRUE(HearsFromServer([&] { return hasCome; }));
        VorlaCampaigns::Get()->CampaignsUpdated.Remove(id);
    }
    static Value Message(const std::string& id, int day, int gems, ValueMap more = {}) {
        ValueMap message = Letter(id, day, gems);
        message["assetUrl"] = "Welcome.png";
        message["thumbnailUrl"] = "WelcomeSmall.png";
        // The extra fields go in last, so they win over the defaults: a test can give its own
        // thumbnailUrl or add an intent.
        for (const auto& [key, value] : more) message[key] = value;
        return message;
    }
    void Look(const std::string& name) { player.Picture(name); }
    // The waits around the press let the screen come to rest, before the key is looked for and
    // before anybody reads the panel. Opening also marks the letter shown as read and pays its
    // present, so a test has to note the gems beforehand.
    void OpenInbox() {
        player.Wait(0.5);
        player.Press("campaignbutton");
        ASSERT_TRUE(Waits(1, [&] { return player.IsSeen("UICampaignOverlay/frame"); }));
        player.Wait(0.5);
    }
    // Waits until the frame has gone and checks that the main screen is underneath, since the next
    // OpenInbox needs its button.
    void Leave() {
        player.Strike(Key::Escape);
        ASSERT_TRUE(Waits(1, [&] { return !player.IsSeen("UICampaignOverlay/frame"); }));
        EXPECT_TRUE(IsOn(ScreenNames::MainScreen));
        player.Wait(0.5);
    }
};

// The balance is followed through all that can happen to one letter: 30 for the first unpacking,
// nothing for a repeat, a correction or a cleared reading list, 50 more when it returns on another
// day, and 50 again once the record of payments is gone. That makes gems + 30, + 80 and + 130.
TEST_F(Inbox, APresentIsPaidOnceWhateverHappensToItsMessage) {
    Serve({Message("present", 1, 30), Message("news", 2, 0)});
    EXPECT_TRUE(player.IsSeen("messageNotification"));
    const int gems = Gems();
    OpenInbox();
    EXPECT_EQ(player.TextOf("campaignPanel/titleText"), "About present");
    EXPECT_EQ(Gems(), gems + 30);
    // The second row is the news, as the present of day 1 stands first. Reading it leaves nothing
    // unread, so the mark on the main screen has to go out.
    player.Tap(RectOf(world.Find<CampaignScrollRect>()->Items()[1]->GetObject()).ScreenRect().Centre());
    player.Wait(0.3);
    EXPECT_EQ(player.TextOf("campaignPanel/titleText"), "About news");
    EXPECT_FALSE(player.IsSeen("messageNotification"));
    Leave();

    OpenInbox();  // what was unpacked is gone
    EXPECT_EQ(player.TextOf("campaignPanel/titleText"), "About news");
    EXPECT_THAT(player.Texts(), Not(Contains("About present")));
    Leave();

    // The next answer of the server fails on purpose. The error this leaves behind is why the list
    // is cleared at the end of the test.
    world.Service<Phone>().SetNext("Server.Answer", "fail 503");
    Serve({Message("present", 1, 30)});
    OpenInbox();
    EXPECT_TRUE(player.IsSeen("noCampaignsContainer"));
    Leave();
    // Version 2 of the same letter is shown again although version 1 was unpacked, but its 50 gems
    // are not paid: the balance is still gems + 30 further down.
    Serve({Message("present", 1, 50, {{"campaignVersion", 2}})});  // a corrected one
    OpenInbox();
    EXPECT_EQ(player.TextOf("campaignPanel/titleText"), "About present");
    Leave();
    // Forgetting what was read must not bring the money back, so payment has to be remembered
    // apart from reading.
    VorlaCampaigns::Get()->ClearSeenCampaigns();
    OpenInbox();
    Leave();
    EXPECT_EQ(Gems(), gems + 30);
    // For one round the present is missing from the server's list, then it is back with day 340
    // instead of day 1. This time it counts as a new one and pays its 50.
    Serve({Message("news", 2, 0)});
    Serve({Message("present", 340, 50)});  // it comes back each year
    OpenInbox();
    EXPECT_EQ(Gems(), gems + 80);
    Leave();
    VorlaPlayerPrefs::DeleteKey("PaidCampaigns");  // with the save of another phone, where it was never unpacked
    OpenInbox();
    EXPECT_EQ(Gems(), gems + 130);
    errors.clear();  // of the lost request
}

// Letters are replaced several times while the overlay stays open, and it has to follow without
// being reopened. A letter with the intent "Interstitial" is served along with the others to show
// that it never takes a row or hides the notice of an empty inbox.
TEST_F(Inbox, WhatComesWhileItIsOpenIsShownAsAtAnyOtherTime) {
    Serve({Message("loud", 1, 0, {{"intent", "Interstitial"}})});
    OpenInbox();
    EXPECT_TRUE(player.IsSeen("noCampaignsContainer"));
    Serve({Message("loud", 1, 0, {{"intent", "Interstitial"}}), Message("present", 2, 30)});
    player.Wait(0.5);
    EXPECT_EQ(player.TextOf("campaignPanel/present/presentText"), "+30");
    EXPECT_FALSE(player.IsSeen("messageNotification")) << "the only one has been read";
    const auto* list = world.Find<CampaignScrollRect>();
    EXPECT_EQ(list->Campaigns().size(), 1u) << "without the one for the whole screen";

    // Looks the row up afresh at each call, because a new list may have changed the rows since the
    // last one.
    const auto picture = [&] {
        return world.Find<CampaignScrollRectItem>()->m_thumbnailImage->GetTexture()->GetName();
    };
    Serve({Message("seen", 1, 0)});
    EXPECT_TRUE(HearsFromServer([&] { return picture() == "CampaignThumb_seen"; }));
    // Only the thumbnail address is broken here. The row must then give up the picture of the
    // letter "seen", which it showed a moment ago.
    Serve({Message("blind", 1, 0, {{"thumbnailUrl", "Nowhere.png"}}),
           Message("loud", 1, 0, {{"intent", "Interstitial"}})});
    EXPECT_EQ(list->Campaigns().size(), 1u);
    // A picture that wrongly stayed or came late needs time to show itself, so the check waits
    // first.
    player.Wait(1);
    EXPECT_NE(picture(), "CampaignThumb_seen") << "that is another letter's";
    Leave();
    errors.clear();  // of the picture that isn't there
}

TEST_F(Inbox, TheFirstUnreadMessageIsShown) {
    Serve({Message("old", 1, 0), Message("new", 2, 0), Message("newer", 3, 0)});
    // With day 1 marked as read, the choice falls on day 2. Neither the first in the list nor the
    // newest would pass.
    VorlaCampaigns::Get()->AddSeenCampaign("old", 1);
    OpenInbox();
    EXPECT_EQ(player.TextOf("campaignPanel/titleText"), "About new");
    Leave();
}

TEST_F(Inbox, OpensWhenTheNetworkComesToAPlayerWhoWaitsAtHome) {
    // Sets how the next attempt to connect ends, then lets 1.5 seconds pass so that the game makes
    // that attempt by itself.
    const auto connect = [&](const char* outcome) {
        world.Service<Phone>().SetNext("Network.Connect", outcome);
        player.Wait(1.5);
    };
    connect("fail");
    player.Press("campaignbutton");
    player.Wait(0.5);
    EXPECT_FALSE(player.IsSeen("UICampaignOverlay/frame"));
    // The player hasn't left the main screen since the failure, so the button has to come alive
    // where he stands.
    connect("succeed");
    OpenInbox();
}

TEST_F(Inbox, APressedReminderOpensWhatItSpeaksOf) {
    // Both kinds of toast are told to ask, so that either stays until it is pressed. This has to
    // be set before the message arrives.
    const auto arrives = [&](const char* event, const char* message) {
        for (const char* toast : {"Push.Show", "Notifications.Show"}) world.Service<Phone>().SetNext(toast, "ask");
        world.Service<Phone>().SetNext(event, message);
        player.Wait(1);
        player.Press("PhoneToast/toast");
        player.Wait(2);
    };
    bool isAllowed = false;
    // Reminders must be allowed before one can arrive. The callback writes to a local variable, so
    // the test goes on only once it has been called.
    VorlaNotifications::OpenDeviceSettings([&](bool areEnabled) { isAllowed = areEnabled; });
    ASSERT_TRUE(Waits(2, [&] { return isAllowed; }));
    arrives("Push.Arrive", "succeed support");
    EXPECT_TRUE(player.IsSeen("PhoneSupport/sheet/chat"));
    EXPECT_THAT(player.Texts(), Contains(HasSubstr("The spanner was under the seat")));
    player.Press("PhoneSupport/sheet/doneButton");
    player.Wait(0.5);
    // From here the reminder finds the player on the options screen, so it has to lead him to its
    // target from elsewhere.
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::Options);
    player.Wait(0.5);
    PlayerOffers& offers = *Game::Player()->PlayerOffers();
    // An offer is made ready to pop up at the same time as the gift. The gift the player pressed
    // for goes first, and the offer follows when it is closed.
    offers.TriggerLeagueOffer(1);
    offers.SetHasShownOfferThisSession(false);
    arrives("Notifications.Arrive", R"(succeed {"title": "Your gift", "body": "", "data": {"opens": "Gift"}})");
    EXPECT_TRUE(IsOpen(PopupNames::GiftPopup));
    EXPECT_FALSE(IsOpen(PopupNames::SpecialOffer_Popup));
    player.Strike(Key::Escape);
    EXPECT_TRUE(Waits(3, [&] { return IsOpen(PopupNames::SpecialOffer_Popup); })) << "afterwards";
    player.Wait(1);
    player.Strike(Key::Escape);
    player.Wait(1);
    // Completes the stages up to 2 and resets the others, so the progress is the same whatever was
    // there before.
    for (const auto& stage : Game::SetLibrary()->Stages()) stage->DebugSetCompleted(stage->m_id <= 2);
    arrives("Notifications.Arrive", R"(succeed {"title": "Card Road", "body": "", "data": {"opens": "CardRoad"}})");
    EXPECT_TRUE(IsOn(ScreenNames::HighwayScreen));
}

TEST_F(Inbox, RemindersOnceRefusedComeBackWithTheirSwitch) {
    world.Service<Phone>().SetNext("Notifications.Ask", "fail Denied");
    GamePlatform::AskForNotifications();
    ASSERT_TRUE(Waits(2, [] { return !VorlaNotifications::IsDeviceNotificationsEnabled(); }));
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::Options);
    player.Wait(1);
    const auto isOn = [&] { return player.Find("notificationsToggle").Find<UIToggle>()->IsOn(); };
    EXPECT_FALSE(isOn());
    // Refusing comes first, as the switch is off and has to stay off. Allowing then turns it on.
    // The phone's answer is set in each round because it holds for the next question only.
    for (const char* answer : {"refuseButton", "allowButton"}) {
        world.Service<Phone>().SetNext("Notifications.Settings", "ask");
        player.Press("notificationsToggle");
        player.Wait(1);
        player.Press(std::string("PhonePermission/sheet/") + answer);
        player.Wait(1);
        EXPECT_EQ(isOn(), answer == std::string("allowButton"));
        EXPECT_EQ(VorlaNotifications::IsDeviceNotificationsEnabled(), isOn());
    }
}

TEST_F(Inbox, AMessageForTheWholeScreenComesOnce) {
    // The later letter stands first in the list, so the order of appearance can only come from the
    // days.
    Serve({Message("second", 2, 0, {{"intent", "Interstitial"}}),
           Message("first", 1, 0, {{"intent", "Interstitial"}, {"ctaType", "Helpshift"}, {"helpshiftID", "517"}})});
    // A message for the whole screen appears on arrival at the main screen, so each look for one
    // needs a way out and back.
    const auto comeHome = [&] {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::Options);
        player.Wait(0.5);
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
        player.Wait(1);
    };
    comeHome();
    ASSERT_TRUE(IsOpen(PopupNames::CampaignInterstitial));
    EXPECT_EQ(player.TextOf("CampaignInterstitial/frame/title"), "About first");
    EXPECT_TRUE(HearsFromServer([&] { return player.IsSeen("CampaignInterstitial/frame/image/imageMain"); }));
    Look("CampaignInterstitial");
    // The button closes the popup and opens the help article that the letter names by its
    // helpshiftID.
    player.Press("CampaignInterstitial/frame/ctaButton");
    player.Wait(1);
    EXPECT_FALSE(IsOpen(PopupNames::CampaignInterstitial));
    EXPECT_EQ(player.TextOf("PhoneSupport/sheet/article/articleTitle"), "What do crowns do?");
    player.Press("PhoneSupport/sheet/doneButton");
    player.Wait(0.5);
    comeHome();
    EXPECT_EQ(player.TextOf("CampaignInterstitial/frame/title"), "About second");
    // Closing without pressing the button counts as seen too: the third return home brings
    // nothing.
    player.Strike(Key::Escape);
    player.Wait(0.5);
    comeHome();
    EXPECT_FALSE(IsOpen(PopupNames::CampaignInterstitial));
}

TEST_F(Inbox, TheDeskFindsArticlesAndAnswersWhatIsWritten) {
    VorlaSupport::ShowFAQ();
    player.Wait(0.5);
    Look("SupportTopics");
    EXPECT_THAT(player.Texts(), Contains("Which keys do I press?"));
    // The capitals are there to show that case doesn't matter, and "sound" isn't in the title of
    // the article that is found.
    player.Find("search").Find<UIInputField>()->SetText("no SOUND");
    player.Wait(0.1);
    EXPECT_THAT(player.Texts(), Contains("I hear nothing"));
    EXPECT_THAT(player.Texts(), Not(Contains(HasSubstr("Nothing found"))));
    player.Press("PhoneSupport/sheet/list/topics");
    EXPECT_THAT(player.TextOf("articleText"), HasSubstr("muted"));
    Look("SupportArticle");

    player.Press("writeButton");
    player.Wait(2);
    EXPECT_THAT(player.Texts(), Contains(HasSubstr("I’m Kim")));
    player.Find("writing").Find<UIInputField>()->SetText("Who gets a crown?");
    player.Press("sendButton");
    player.Wait(3);
    EXPECT_THAT(player.Texts(), Contains("Who gets a crown?"));
    EXPECT_THAT(player.Texts(), Contains(HasSubstr("Have a look: What do crowns do?")));
    Look("SupportTalk");
    // The answer carries its article as something to press. Having followed it doesn't settle the
    // question, as the reopened talk below still offers the same group.
    player.Press("PhoneSupport/sheet/chat/group/answers");
    EXPECT_EQ(player.TextOf("articleTitle"), "What do crowns do?");
    player.Strike(Key::Escape);
    player.Wait(0.5);
    EXPECT_FALSE(player.IsSeen("PhoneSupport/sheet"));

    VorlaSupport::ShowConversation();
    player.Wait(2);
    EXPECT_THAT(player.Texts(), Contains("Who gets a crown?")) << "the desk remembers";
    EXPECT_TRUE(player.IsSeen("PhoneSupport/sheet/chat/group/answers")) << "and still wants to know whether it helped";
    Look("SupportTalkAgain");
}

}  // namespace
