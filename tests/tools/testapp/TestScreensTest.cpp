// Uses the test screens as a tester does, with the services of a simulated phone.
#include <gmock/gmock.h>
#include <unistd.h>

#include <algorithm>
#include <ranges>

#include "engine/base/Json.h"
#include "engine/scene/Template.h"
#include "engine/ui/ScreenDriver.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UIImage.h"
#include "phone/Phone.h"
#include "phone/PhoneWindow.h"
#include "platform/TestPhone.h"
#include "platform/ads/VorlaAds.h"
#include "platform/campaigns/VorlaCampaigns.h"
#include "tools/automation/GameFacts.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Boots the test app on a simulated phone and works it by the names of its objects. A test mostly
// calls Start to leave the first screen, Open to show a test screen, then Press, Type and Choose,
// and reads the outcome from the texts on show or from what the phone has logged.
class TestScreens : public testing::Test {
protected:
    TestScreens() {
        // Made before the scene, so that the phone is there when the scene's objects start to ask
        // for it.
        m_world.Service<Phone>();
        LoadSceneFile("VorlaPlatformBoot");
        // Two frames without any time passing let the scene's objects start before the driver
        // looks for them.
        m_world.Frame(0);
        m_world.Frame(0);
        m_player = std::make_unique<ScreenDriver>(m_world);
        m_player->Wait(0.5);
    }

    void Press(std::string_view name) {
        m_player->Press(name);
        m_player->Wait(0.3);  // the gate keeps presses apart
    }
    void Start() {
        Press("startButton");
        m_player->Wait(1);
    }
    // Relies on the naming of the keys: "PushTest" is opened by "PushTestButton".
    void Open(const std::string& screen) { Press(screen + "Button"); }
    // Replaces the whole text instead of adding to it, so an empty string clears the field.
    void Type(std::string_view field, std::string text) {
        m_player->Find(field).Find<UIInputField>()->SetText(std::move(text));
    }
    // Options count from 0. The value is set directly, without opening the list and without
    // waiting afterwards.
    void Choose(std::string_view dropdown, int option) {
        m_player->Find(dropdown).Find<UIDropdown>()->SetValue(option);
    }
    std::string Result() const { return m_player->TextOf("debugText"); }
    // Hands over the errors and leaves the list empty, so each call tells of the time since the
    // one before.
    std::vector<std::string> Problems() { return std::exchange(m_problems, {}); }
    // One line of JSON for each entry, so that a test can search names, values and their quotes as
    // plain text.
    std::string LogOf(const std::string& service) {
        std::string all;
        for (const Value& line : m_world.Service<Phone>().Logged(service)) all += ToJson(line) + "\n";
        return all;
    }

    TestPhone m_phone;
    std::vector<std::string> m_problems;  // errors since the last look
    // Stands before the world, so it hears the errors of booting and also those of taking the
    // world down, and after the list that it fills.
    LogListener m_listener{[this](const LogLine& line) {
        if (line.kind >= LogKind::Error) m_problems.push_back(line.text);
    }};
    World m_world;
    // A pointer, because the driver is made only after the scene has been loaded and its first
    // frames have run.
    std::unique_ptr<ScreenDriver> m_player;
};

// --- The shell

TEST_F(TestScreens, ListsAllScreensAndShowsOneAtATime) {
    Start();
    std::vector<std::string> names;
    for (const Object* screen : m_player->Find("screenViewport").Children()) names.push_back(screen->Name());
    EXPECT_THAT(names, ElementsAre("AdsTest", "AnalyticsTest", "CampaignsTest", "CoreTest", "LogTest",
                                   "NotificationsTest", "PushTest", "SocialTest", "StoreTest", "SupportTest"));
    Open("PushTest");
    // The second screen has to take the place of the first, not lie over it.
    Open("SupportTest");
    EXPECT_FALSE(m_player->IsSeen("PushTest"));
    EXPECT_TRUE(m_player->IsSeen("SupportTest"));
}

TEST_F(TestScreens, AttributionCanBeStartedByHand) {
    EXPECT_FALSE(m_player->IsSeen("startAttribution"));
    // The key that starts attribution is out of sight until this toggle has been pressed.
    Press("enableAutoAttribution");
    Press("startAttribution");
    m_player->Wait(1);
    Open("AnalyticsTest");
    Press("attributionTab");
    m_player->Wait(2);
    EXPECT_THAT(m_player->TextOf("conversionData"), HasSubstr("successful: True. Data: \naf_status: Organic\n"));
}

TEST_F(TestScreens, StartWithoutAnyService) {
    // The toggles are on at first, so one press switches each off. It has to happen before Start.
    for (const char* toggle : {"enableAmplitude", "enableAppsflyerAnalytics", "enableFirebaseAnalytics",
                               "enableFirebaseCrashlytics", "enableVorlaSupport", "enableAppsflyerAttribution"})
        Press(toggle);
    Start();
    Open("AnalyticsTest");
    EXPECT_EQ(m_player->Find("providerHolder").Children().size(), 1u);  // the template
    EXPECT_THAT(Problems(), IsEmpty());
}

// Every key of every screen does its work without an error, but for those whose work it is.
TEST_F(TestScreens, EveryKeyCanBePressed) {
    // From the name of a key to a piece of the error it must log. Further errors beside that one
    // are let pass, while a key that is not listed here must log none.
    const std::map<std::string, std::string> expected = {
        {"invalidOperation", "Uncaught exception created from UI."},
        {"threadException", "Exception on a thread"},
        {"logError", "This is a test log error sent from the test app"},
        {"logException", "This is a test log Exception sent from the test app"},
        {"nonFatal", "Test Exception"},
        {"nullReference", "The reference is none"},
        {"logEvent", "Empty event name!"},
        {"getValue", "Invalid parameter name."},
        {"ReportAchievementPercentage", "There is no progress rate"},
        {"RequestScores", "RequestScores"},
        {"RequestScoresAllLeaderboards", "RequestScores"},
        {"RequestScoresFromOneLeaderboard", "RequestScores"},
        {"ResetAllAchievements", "ResetAllAchievements"},
        {"SyncAchievement", "SyncAchievement"},
    };
    Start();
    std::vector<std::string> screens;
    for (const Object* screen : m_player->Find("screenViewport").Children()) screens.push_back(screen->Name());
    size_t presses = 0;
    for (const std::string& screen : screens) {
        Open(screen);
        m_player->Wait(1);
        EXPECT_THAT(Problems(), IsEmpty()) << screen;
        // Holds names and paths side by side: these three are left out by name wherever they are,
        // while the keys pressed later are added by path, since different screens may use the same
        // name.
        std::vector<std::string> pressed = {"accessViolation", "campaignsButton", "Logout"};  // they end it: see below
        // Searches afresh after each press, because a press can show, hide or remove keys. That is
        // also why it returns a path and not a pointer. An empty path means that no key is left.
        const auto next = [&]() -> std::string {
            const auto keys = m_player->Find(screen).FindAllInChildren<UIClickable>();
            for (const UIClickable* key : keys | std::views::reverse) {  // those of a panel before the next tab
                // Dropdowns have their own test, EveryChoiceCanBeMade.
                if (dynamic_cast<const UIDropdown*>(key)) continue;
                const std::string path = key->GetObject().Path();
                if (!std::ranges::count(pressed, key->GetObject().Name()) && !std::ranges::count(pressed, path))
                    return path;
            }
            return {};
        };
        // The other keys of this screen need a player who is logged in, and with "Logout" left out
        // the login lasts.
        if (screen == "SocialTest") Press("Login");
        for (std::string path = next(); !path.empty(); path = next()) {
            // Noted before the press, so that a key that vanishes and returns under the same path
            // is not pressed again and the loop ends.
            pressed.push_back(path);
            if (m_player->IsSeen("closeResults")) Press("closeResults");  // they may lie over it
            Press(path);
            m_player->Wait(screen == "AdsTest" ? 8 : 2);  // until the next advert is there
            // A press may have opened a window of the phone, which would still be there at the
            // next press.
            for (PhoneWindow* window : m_world.FindAll<PhoneWindow>()) window->Close("cancel");
            m_player->Wait(1);
            ++presses;
            // Takes what follows the last slash. Without a slash, rfind gives npos, and npos + 1
            // is 0, so the whole path is looked up.
            const auto known = expected.find(path.substr(path.rfind('/') + 1));
            if (known == expected.end())
                EXPECT_THAT(Problems(), IsEmpty()) << path;
            else
                EXPECT_THAT(Problems(), Contains(HasSubstr(known->second))) << path;
        }
    }
    // Without this, a search that finds no keys would pass unnoticed.
    EXPECT_GT(presses, 60u);
}

TEST_F(TestScreens, EveryChoiceCanBeMade) {
    Start();
    size_t choices = 0;
    for (const Object* screen : m_player->Find("screenViewport").Children()) {
        Open(screen->Name());
        m_player->Wait(1);
        // Includes the dropdowns on tabs that are not open, since their values are set without
        // pressing anything.
        for (UIDropdown* choice : screen->FindAllInChildren<UIDropdown>(Inactive::Include)) {
            for (int i = 0; i < static_cast<int>(choice->Options().size()); ++i, ++choices) {
                choice->SetValue(i);
                m_player->Wait(0.3);
                EXPECT_THAT(Problems(), IsEmpty())
                    << choice->GetObject().Path() << ": " << choice->Options()[static_cast<size_t>(i)];
            }
        }
    }
    EXPECT_GT(choices, 20u);
}

TEST_F(TestScreens, TheCrashKeyCrashes) {
    Start();
    Open("AnalyticsTest");
    Press("crashTab");
    // A forked child keeps only the thread that called, so writing is finished before EXPECT_DEATH
    // makes one.
    FinishWriting();
    EXPECT_DEATH(Press("accessViolation"), "");
}

TEST_F(TestScreens, TheFirstScreenCanBeUsedAgain) {
    Start();
    Open("CampaignsTest");
    // Leads back to the first screen. The second Start must go by the toggles as they are now,
    // without the provider that was there before.
    Press("campaignsButton");
    m_player->Wait(0.5);
    Press("enableAmplitude");
    Start();
    Open("AnalyticsTest");
    EXPECT_FALSE(m_player->IsSeen("providerAmplitude"));
    EXPECT_TRUE(m_player->IsSeen("providerFirebase"));
    EXPECT_THAT(Problems(), IsEmpty());
}

// --- One by one

TEST_F(TestScreens, AProviderWritesFromTheChosenThresholdOn) {
    // The first call takes away what was logged earlier, so the second returns only what this
    // press has written.
    const auto logged = [&](const char* key) {
        m_phone.Logged();
        Press(key);
        return m_phone.Logged();
    };
    Start();
    Open("LogTest");
    EXPECT_THAT(logged("logWarning"), IsEmpty());
    // From here on warnings get through, while plain messages still do not.
    Choose("threshold", 2);
    EXPECT_THAT(logged("logWarning"), Contains(HasSubstr("This is a test log warning sent from the test app")));
    EXPECT_THAT(logged("log"), IsEmpty());
    Choose("provider", 1);  // the standard output
    EXPECT_THAT(logged("logWarning"), IsEmpty());
    EXPECT_THAT(m_player->TextOf("details"), HasSubstr("v1.0, Development, Android"));
}

TEST_F(TestScreens, EventsGoToTheChosenServices) {
    Start();
    Open("AnalyticsTest");
    Type("eventName", "Hello");
    Type("eventPropertyKey", "colour");
    Type("eventPropertyValue", "red");
    // The provider is chosen at first, so this press takes it out, and the event must reach the
    // other service alone.
    Press("providerAmplitude");
    Press("logEvent");
    EXPECT_THAT(LogOf("AppAnalytics"), AllOf(HasSubstr("Hello"), HasSubstr("red")));
    EXPECT_THAT(LogOf("ProductAnalytics"), Not(HasSubstr("Hello")));
}

TEST_F(TestScreens, RemoteValuesAreReadByType) {
    Start();
    Open("AnalyticsTest");
    Press("remoteTab");
    // No value is set under this name, so the answer is the fallback, read as the chosen type.
    // Type 0 refuses "abc" and the output keeps its 42, while type 2 takes the same text as it is.
    Type("parameterName", "NobodyKnowsThis");
    const auto read = [&](int type, const char* fallback) {
        Choose("parameterType", type);
        Type("defaultValue", fallback);
        Press("getValue");
        return m_player->TextOf("output");
    };
    EXPECT_EQ(read(0, "42"), "42");
    EXPECT_EQ(read(0, "abc"), "42");  // changes nothing
    EXPECT_EQ(read(1, "1.5"), "1.5");
    EXPECT_EQ(read(3, "true"), "True");
    EXPECT_EQ(read(2, "abc"), "abc");
}

TEST_F(TestScreens, UserAndDataUseReportTheirResult) {
    Start();
    Open("CoreTest");
    Type("userId", "zest-1");
    Press("setUserId");
    EXPECT_EQ(m_player->TextOf("currentUserId"), "zest-1");
    EXPECT_THAT(Result(), HasSubstr("Result: RequiresAction\nUserID: zest-1"));
    // An empty id is refused, and the label says so instead of showing the earlier one.
    Type("userId", "");
    Press("setUserId");
    EXPECT_EQ(m_player->TextOf("currentUserId"), "Invalid user id");
    Choose("dataUse", 2);
    EXPECT_EQ(m_player->TextOf("decision"), "LimitedDataUse");
    EXPECT_THAT(Result(), HasSubstr("Result: Pass"));
    Choose("dataUse", 0);
    EXPECT_EQ(Result(), "Result: Fail\n\nUser decision does not match what is saved.");
}

TEST_F(TestScreens, TheBannerMovesAndHides) {
    Start();
    Open("AdsTest");
    m_player->Wait(2);
    // Looks the zone up at each call, so it reads the position as it is after the press. The
    // banner's zone must be there, for the result of the search is used unchecked.
    const auto position = [] {
        return std::ranges::find(VorlaAds::Get()->m_adZones, AdType::k_banner, &AdZone::m_adType)->m_bannerPosition;
    };
    Press("bannerTop");
    EXPECT_EQ(position(), BannerPosition::TopCenterShort);
    EXPECT_TRUE(m_player->IsSeen("PhoneBanner"));
    // The same key again hides the banner instead of placing it anew.
    Press("bannerTop");
    EXPECT_FALSE(m_player->IsSeen("PhoneBanner"));
    Choose("gdprConsent", 3);
    EXPECT_EQ(VorlaAds::GetGDPRConsent(), GDPRConsent::Given);
}

TEST_F(TestScreens, PurchasesAreListed) {
    Start();
    Open("StoreTest");
    m_player->Wait(2);
    // The list may hold rows already, such as a template, so the purchase is counted against this
    // number.
    const size_t before = m_player->Find("contentObject").Children().size();
    Press("buy");
    m_player->Wait(3);
    // Stops the test here if no row was added, since the texts read next belong to one.
    ASSERT_EQ(m_player->Find("contentObject").Children().size(), before + 1);
    EXPECT_NE(m_player->TextOf("nameText"), "");
    EXPECT_EQ(Object::Create("Facts").Add<GameFacts>().OnboardingStep(), "") << "this save is no player's";
}

TEST_F(TestScreens, ScoresAndAchievementsReachPlayGames) {
    Start();
    Open("SocialTest");
    Press("ReportScoreInteger");
    EXPECT_THAT(m_player->TextOf("console"), HasSubstr("You are not logged in, please login first"));
    Press("Login");
    m_player->Wait(2);
    EXPECT_THAT(m_player->TextOf("userInfo"), HasSubstr("GPGSProvider    "));
    EXPECT_THAT(Result(), HasSubstr("successfully logged into"));
    Type("input", "00:01:02.50");
    Press("ReportScoreElapsedTimeToHundredthOfSecond");
    EXPECT_THAT(m_player->TextOf("console"), HasSubstr("[ReportScore] leaderboard: TestTime, Time: 00:01:02.5"));
    // The field takes a name and a number with a space between them. The name alone, typed further
    // down, is answered with a hint about the format.
    Type("input", "Gotgas 50");
    Press("ReportAchievementPercentage");
    EXPECT_THAT(m_player->TextOf("console"), HasSubstr("achievement: Gotgas, percentage: 50, provider: GPGSProvider"));
    Type("input", "Gotgas");
    Press("ReportAchievementPercentage");
    EXPECT_THAT(m_player->TextOf("console"), HasSubstr("Please check the format"));
    Press("Logout");
    Press("statusTab");
    EXPECT_EQ(m_player->TextOf("googleStatus"), "Logged In");
    EXPECT_THAT(m_player->TextOf("googleToken"), HasSubstr("…"));  // never the whole one
}

TEST_F(TestScreens, RemindersAreListedByName) {
    Start();
    Open("NotificationsTest");
    // Reads the rows anew at each call and leaves out the inactive ones.
    const auto rows = [&] {
        std::vector<std::string> texts;
        for (const Object* row : m_player->Find("notificationListContent").Children()) {
            if (row->IsActive()) texts.push_back(row->Find<UIText>()->GetText());
        }
        return texts;
    };
    Press("createDefault");
    const std::vector<std::string> first = rows();
    EXPECT_THAT(first, ElementsAre(HasSubstr("Default Notification - Notification Status: Scheduled")));
    Press("createDefault");
    EXPECT_EQ(rows(), first);  // the same one again
    Press("removeAll");
    EXPECT_THAT(rows(), ElementsAre(Not(HasSubstr("Scheduled"))));

    const auto* custom = m_player->Find("customNotificationButton").Find<UIButton>();
    for (const char* field : {"notificationNameInput", "notificationTitleInput", "notificationDescriptionInput"})
        Type(field, "Tea");
    // Three of the four fields are filled, and the key stays off until the channel has been typed
    // too. Emptying the channel afterwards does not switch it off again.
    EXPECT_FALSE(custom->IsInteractable());
    Type("notificationChannelInput", "0000");
    EXPECT_TRUE(custom->IsInteractable());
    Type("notificationChannelInput", "");
    EXPECT_TRUE(custom->IsInteractable());
    Type("notificationChannelInput", "0000");
    Press("customNotificationButton");
    EXPECT_THAT(rows(), Contains(HasSubstr("Tea - Notification Status: Scheduled")));
    for (const char* name : {"Coffee", "Cocoa"}) {
        Type("notificationNameInput", name);
        Press("customNotificationButton");
    }
    // The row that was left after "removeAll", and one each for Tea, Coffee and Cocoa.
    EXPECT_EQ(rows().size(), 4u) << "each once";
}

TEST_F(TestScreens, CampaignsAndPropertiesOfThePlayer) {
    Start();
    Open("CampaignsTest");
    const auto isThere = [&] { return m_player->Find("view/image").Find<UIRawImage>()->GetTexture() != nullptr; };
    // The picture is loaded in real time, which simulated frames do not bring. Each round
    // therefore sleeps for a millisecond, which gives it about 5 seconds or more in all.
    for (int i = 0; i < 5000 && !isThere(); ++i) {
        m_player->Frames();
        usleep(1000);
    }
    EXPECT_TRUE(isThere());
    EXPECT_NE(m_player->TextOf("titleLocale"), "");
    const size_t listed = m_player->Find("mask/list").Children().size();
    EXPECT_GT(listed, 2u);
    // Announces the same campaigns a second time. The list must be filled anew, not added to.
    VorlaCampaigns::Get()->CampaignsUpdated(VorlaCampaigns::Get()->AllCampaigns());
    EXPECT_EQ(m_player->Find("mask/list").Children().size(), listed) << "each once";
    // Longer than what analytics will take: the screen shows all 40 letters, while the log has 36.
    // The quotes in the search below make sure that it is exactly 36 and not the start of a longer
    // id.
    Type("userIDInput", std::string(40, 'x'));
    Type("totalRunsInput", "7");
    Press("submitButton");
    EXPECT_THAT(m_player->TextOf("results"), HasSubstr(std::string(40, 'x') + " Total Runs - 7"));
    EXPECT_THAT(LogOf("AppAnalytics"),
                AllOf(HasSubstr("CampaignsUserID"), HasSubstr("\"" + std::string(36, 'x') + "\"")));
}

TEST_F(TestScreens, PushMessagesShowTheirSender) {
    Start();
    Open("PushTest");
    m_player->Wait(2);
    EXPECT_NE(m_player->TextOf("token"), "Not received yet");
    // The message carries a title but no sender, so the name on the screen has to come from the
    // service that delivered it.
    m_world.Service<Phone>().SetNext("Push.Arrive", R"(succeed {"title": "Hello"})");
    m_player->Wait(1);
    EXPECT_EQ(m_player->TextOf("sender"), "PushService");
}

}  // namespace
