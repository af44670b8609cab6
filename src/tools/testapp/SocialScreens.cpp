// Signing in, leaderboards and achievements, for one social service at a time.
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "engine/ui/UIImage.h"
#include "platform/core/VorlaCore.h"
#include "platform/notifications/PushNotificationHandler.h"
#include "platform/social/GPGSProvider.h"
#include "platform/social/SocialConfig.h"
#include "platform/social/VorlaSocial.h"
#include "tools/testapp/TestApp.h"
#include "ui/framework/VorlaButton.h"

namespace VorlaPlatform::Testing {

namespace {

// Runs the test screens for social services: signing in, leaderboards, achievements and the
// display of who is signed in. A tester picks its provider in AddProvider, clones a button for
// each entry of its SocialTestObjects, and the buttons call operations of BaseSocialTester by
// name. Those go to VorlaSocial, whose login events come back to the testers and to LoginStatus,
// which update their displays. VorlaSocial must therefore exist before a tester wakes. Results go
// to a tester's own console, to the shared test console through SocialMessageCompiler, or to both.
std::string ClassName(const ISocialProvider& provider) {
    switch (provider.GetProviderType()) {
        case ESocialProvider::k_eGooglePlayGameServices: return "GPGSProvider";
        case ESocialProvider::k_eFacebook: return "FacebookProvider";
        // Other types share this name, so k_eApple gives "BaseSocialProvider" too.
        default: return "BaseSocialProvider";
    }
}

// Asks VorlaSocial at each call, so the text is as fresh as the call and nothing has to be kept in
// step.
std::string StateOf(ESocialProvider provider) { return VorlaSocial::IsLoggedIn(provider) ? "Logged In" : "Logged Out"; }

// "00:01:02.50"; no time at all when it can't be read.
TimeSpan ReadSpan(std::string_view text) {
    // Each part is worth sixty times the next: "00:01:02.50" goes from 0 to 1 to 1 * 60 + 2.5 =
    // 62.5 seconds. Fewer parts work as well, so "90" is 90 seconds.
    double seconds = 0;
    // The <= lets the last part be read even if it is empty, as after a closing colon or in an
    // empty text. With no colon left, end is the text's size and at moves past it, which ends the
    // loop.
    for (size_t at = 0; at <= text.size();) {
        const size_t end = std::min(text.find(':', at), text.size());
        const auto part = ParseDouble(text.substr(at, end - at));
        // One unreadable or negative part discards the whole time, not just that part.
        if (!part || *part < 0) return {};
        seconds = seconds * 60 + *part;
        at = end + 1;
    }
    // Rounded rather than cut off, as a decimal fraction of a second may lie just below its exact
    // value in a double.
    return {std::llround(seconds * TimeSpan::k_ticksPerSecond)};
}

}  // namespace

// Creates VorlaSocial. The testers' AddProvider uses it in their own OnWake, so it has to be there
// by then.
class Social : public Component {
public:
    void OnWake() override { VorlaSocial::Create(); }
    FIELDS_AFTER(Component)
};

// What a press came to, for the console below.
struct SocialMessageCompiler {
    using TestResult = DebugMessaging::TestResult;
    // Asks for action instead of passing, since a person still has to compare the tokens on show.
    static void LoginSuccess(const std::string& provider) {
        Log(provider, TestResult::RequiresAction,
            "User has successfully logged into the selected provider, please verify tokens found in the field shown "
            "are "
            "correct");
    }
    static void LogInFailure(const std::string& provider) {
        Log(provider, TestResult::Fail,
            "User has failed to log into the selected provider. Please verify that only an integrated provider has "
            "been "
            "selected and try again");
    }
    static void LogoutSuccess(const std::string& provider) {
        Log(provider, TestResult::RequiresAction,
            "User has successfully logged out, please verify social token in the list is no longer visible");
    }
    static void NotImplementedProvider(const std::string& provider) {
        Log(provider, TestResult::Fail, "Provider does not exist or has not been implemented");
    }

private:
    // Puts the provider's name on a line above the text, so that results of several providers can
    // be told apart in the shared console.
    static void Log(const std::string& provider, TestResult result, const std::string& text) {
        DebugMessaging::Log("\nProvider: " + provider + "\n" + text, result);
    }
};

// --- Pieces of a tester

class SocialTestButton : public VorlaButton {
public:
    void OnStart() override {
        m_inputMark->SetActive(m_hasInput);
        // A button without a test item is labelled with the name of the object that its first call
        // targets. One filled in by SetupTestButtons has its item by now and keeps that label.
        if (m_nameText && m_testItem.empty() && !m_customEvents.Calls().empty())
            m_nameText->SetText(m_customEvents.Calls().front().m_target->GetObject().Name());
    }
    bool HasInput() const { return m_hasInput; }
    // Changes the flag and the mark together; OnStart sets the mark again from the flag, so
    // setting only the mark wouldn't last.
    void SetHasInput(bool hasInput) {
        m_hasInput = hasInput;
        m_inputMark->SetActive(hasInput);
    }
    const std::string& TestItem() const { return m_testItem; }
    void SetTestItem(const std::string& item) {
        m_testItem = item;
        m_nameText->SetText(item);
    }
    void SetTextColor(Colour colour) { m_nameText->SetColour(colour); }

    Ref<Object> m_inputMark;
    Ref<UIText> m_nameText;
    bool m_hasInput = false;
    std::string m_testItem;
    FIELDS_AFTER(VorlaButton, m_inputMark, m_nameText, m_hasInput, m_testItem)
};

// One line about a signed-in user. It remembers the provider type it was last filled for, so that
// RemoveUser can tell whether the line is meant.
class SocialTestUserDisplay : public Component {
public:
    void SetUser(const ISocialProvider& provider, const std::shared_ptr<Texture>& texture = nullptr) {
        m_socialProvider = provider.GetProviderType();
        SetUserImage(texture);
        const VorlaUserRef user = provider.GetUser();
        // Without a user the name and id columns stay blank, but the provider's class name and
        // login state are still shown.
        SetUserInfo(FormatText("{0}\t\t{1}\t\t{2}\t\t{3}",
                               {ClassName(provider), user ? user->Name : "", user ? user->SocialID : "",
                                VorlaSocial::IsLoggedIn(m_socialProvider)}));
    }
    // Destroys the whole object that carries this component, not only its text, so the line can't
    // be used afterwards. Another provider's line is left alone.
    void RemoveUser(const ISocialProvider& provider) {
        if (provider.GetProviderType() == m_socialProvider) Destroy(&GetObject());
    }
    void SetUserImage(const std::shared_ptr<Texture>& texture) {
        // Without a picture the image is hidden, so a picture set earlier doesn't stay on show for
        // the next user.
        m_userImage->GetObject().SetActive(texture != nullptr);
        if (texture) m_userImage->SetTexture(texture);
    }
    void SetUserInfo(const std::string& info) { m_userInfo->SetText(info); }

    Ref<UIRawImage> m_userImage;
    Ref<UIText> m_userInfo;
    FIELDS_AFTER(Component, m_userImage, m_userInfo)

private:
    ESocialProvider m_socialProvider = ESocialProvider::k_eNone;
};

// --- The testers

// The keys of a tester, in the file beside it, each with the operation that it calls.
class SocialTestObjects : public Component {
public:
    MEMBER_ENUM(ButtonColor, White, Yellow, Blue, Green)
    struct TestObject {
        // customEvent is the name of the operation to call, so it must match one of the tester's
        // methods to the letter, for example "ReportScoreInteger".
        std::string testItemName, customEvent;
        bool hasInput = false;  // reads the field
        ButtonColor buttonColor = ButtonColor::White;
        FIELDS(testItemName, customEvent, hasInput, buttonColor)
    };
    std::vector<TestObject> m_testObjects;
    FIELDS_AFTER(Component, m_testObjects)
};

// The operations shared by the testers, with their console. A subclass supplies the provider;
// nearly all else goes through Type(), so an operation acts on that provider without knowing which
// it is. Apart from signing in and clearing the console, the operations first ask CanGoOn(), and
// many take their argument from the one input field.
class BaseSocialTester : public Component {
public:
    using ButtonColor = SocialTestObjects::ButtonColor;
    // Sets the colour of a console line, and whether it also goes to the core's log.
    enum class LogLevel { Log, Error, Warn };

    // The provider is chosen here, by the subclass, so m_provider is set before a button can be
    // pressed.
    void OnWake() override { AddProvider(); }
    virtual void AddProvider() = 0;

    // --- Signing in
    void Login() { VorlaSocial::LogIn(Type()); }
    void Logout() {
        if (CanGoOn()) VorlaSocial::LogOut(Type());
    }

    // --- Leaderboards
    void ShowNativeLeaderboardUI() {
        if (CanGoOn()) VorlaSocial::ShowNativeLeaderboardUI(Type());
    }
    // The name is passed along for the message shown when the input is empty; the format is the
    // real difference from the elapsed one.
    void AddLeaderboardInt() { AddLeaderboard("AddLeaderboardInt", EScoreFormatType::k_eInteger); }
    void AddLeaderboardElapsed() { AddLeaderboard("AddLeaderboardElapsed", EScoreFormatType::k_eElapsedTimeSec); }
    void RequestScoresAllLeaderboards() {
        if (CanGoOn()) VorlaSocial::RequestScores(Type());
    }
    void RequestScoresFromOneLeaderboard() {
        // The text of the field is passed on as the leaderboard, without a test for an empty one.
        if (CanGoOn()) VorlaSocial::RequestScores(Input(), Type());
    }
    void ReportScoreInteger() {
        if (!CanGoOn()) return;
        if (Input().empty()) {
            ConsoleLog("Please enter a value");
            return ConsoleLog("[ReportScoreInteger] Please input an integer score", LogLevel::Warn);
        }
        // Text that can't be read as an integer counts as 0, and that 0 is reported like another
        // score.
        const int64_t score = ParseInt64(Input()).value_or(0);
        // Play Games has leaderboard ids of its own, so the id depends on the provider.
        const std::string& board = IsPlayGames() ? m_gpgsIntLeaderboardID : m_intLeaderboardID;
        Report(board, score);
        ConsoleLog(FormatText("[ReportScoreInteger] leaderboard: {0}, Score: {1}, provider: {2}",
                              {board, score, ClassName(*m_provider)}));
    }
    void ReportScoreElapsedTimeToHundredthOfSecond() {
        if (!CanGoOn()) return;
        if (Input().empty())
            return ConsoleLog(
                "[ReportScoreElapsedTimeToHundredthOfSecond] Please input your time in format 00:00:00.00",
                LogLevel::Warn);
        // A time that can't be read comes back as zero and is reported as such.
        const TimeSpan time = ReadSpan(Input());
        const std::string& board = IsPlayGames() ? m_gpgsTimeLeaderboardID : m_elapsedLeaderboardID;
        // Scores are whole numbers, so the time is sent in hundredths of a second: "00:01:02.50"
        // is 62.5 seconds and is sent as 6250.
        Report(board, time.ticks / (TimeSpan::k_ticksPerSecond / 100));
        ConsoleLog(FormatText("[ReportScore] leaderboard: {0}, Time: {1}, provider: {2}",
                              {board, FormatSpan(time), ClassName(*m_provider)}));
    }
    void RequestScores() {
        if (!CanGoOn()) return;
        VorlaSocial::RequestScores(m_intLeaderboardID, Type());
        std::string rows;
        // Shows what VorlaSocial holds right after the request. Without such a leaderboard, four
        // made-up rows from Tester0 to Tester3 take its place.
        if (const VorlaLeaderboard* board = VorlaSocial::GetLeaderboard(Type(), m_intLeaderboardID)) {
            for (const VorlaScore& score : board->m_scores)
                rows += FormatText("{0}\t\t{1}\n", {score.m_nVorlaUserID, score.m_nValue});
        } else {
            rows = "Leaderboard [" + m_intLeaderboardID + "] not exist, add some debug testing under\n\n";
            for (int i = 0; i < 4; ++i) rows += FormatText("Tester{0}\t\tScore{1}\n", {i, i});
        }
        // Goes past ConsoleLog, so the rows get no colour tags and have to bring their own line
        // ends.
        Append(rows);
    }

    // --- Achievements
    void ShowNativeAchievementUI() {
        if (!CanGoOn()) return;
        VorlaSocial::ShowNativeAchievementUI(Type());
        ConsoleLog("[ShowNativeAchievementUI] Show Achievements, provider: " + EnumName(Type()));
    }
    void ReportAchievementCompleted() {
        if (!CanGoOn()) return;
        if (Input().empty())
            return ConsoleLog("[ReportAchievementCompleted] Please input the achievement ID, or use \"test\"",
                              LogLevel::Warn);
        // 100 is the percentage, so the achievement counts as complete.
        VorlaSocial::ReportAchievement(Input(), 100, Type());
        ConsoleLog(FormatText("[ReportAchievementCompleted] achievement: {0}, percentage: 100, provider: {1}",
                              {Input(), ClassName(*m_provider)}));
    }
    void ReportAchievementPercentage() {
        if (!CanGoOn()) return;
        if (Input().empty())
            ConsoleLog("[ReportAchievementPercentage] Input required, format: [Achievement ID] [Progress rate]",
                       LogLevel::Warn);
        try {
            // Splits at the first blank: "first 50" gives the id "first" and the rest "50".
            const size_t blank = Input().find(' ');
            // Thrown only to reach the handler below, which reports input without a blank in the
            // same way as other failures.
            if (blank == std::string::npos) throw std::out_of_range("There is no progress rate");
            const std::string id = Input().substr(0, blank), rest = Input().substr(blank + 1);
            // Takes the rest up to its next blank, or all of it if there is none, so "50 extra"
            // still gives 50. A rate that can't be read counts as 0.
            const auto percentage = static_cast<float>(ParseDouble(rest.substr(0, rest.find(' '))).value_or(0));
            VorlaSocial::ReportAchievement(id, percentage, Type());
            ConsoleLog(FormatText("[ReportAchievementPercentage] achievement: {0}, percentage: {1}, provider: {2}",
                                  {id, percentage, ClassName(*m_provider)}));
        } catch (const std::exception& error) {
            VorlaCore::LogException(error);
            ConsoleLog(
                "[ReportAchievementPercentage] Please check the format, format: [Achievement ID] [Progress rate]",
                LogLevel::Error);
            // Passed on after the message, so the caller still learns of the failure.
            throw;
        }
    }
    void ResetAllAchievements() {
        if (!CanGoOn()) return;
        // CanGoOn() asks only this tester's provider, but the reset is requested for k_eAll.
        VorlaSocial::ResetAllAchievements(ESocialProvider::k_eAll);
        ConsoleLog("[ResetAllAchievements] All Achievements have been reset");
    }
    void SyncAchievement() {
        // As with the reset, the request names k_eAll, and the input field gives the achievement.
        if (CanGoOn()) VorlaSocial::SyncAchievement(ESocialProvider::k_eAll, Input());
    }

    void CleanConsole() {
        // m_log has to be emptied together with the label, or the next Append would bring the old
        // text back.
        if (m_console) m_console->SetText(m_log = "");
    }

    // Defaults that the screen's data can replace, as they are listed in FIELDS_AFTER. The two
    // gpgs ids are used when reporting to Play Games, the others for other providers.
    std::string m_intLeaderboardID = "testLeaderboard", m_gpgsIntLeaderboardID = "Test",
                m_gpgsTimeLeaderboardID = "TestTime", m_elapsedLeaderboardID = "elapsed1";
    Ref<UIInputField> m_input;
    Ref<Object> m_userConsole, m_providerPanel;
    Ref<SocialTestUserDisplay> m_userTemplate;
    Ref<TaggedText> m_console;
    Ref<SocialTestButton> m_buttonTemplate;
    FIELDS_AFTER(Component, m_intLeaderboardID, m_gpgsIntLeaderboardID, m_gpgsTimeLeaderboardID, m_elapsedLeaderboardID,
                 m_input, m_userConsole, m_providerPanel, m_userTemplate, m_console, m_buttonTemplate)
    METHODS(Login, Logout, ShowNativeLeaderboardUI, AddLeaderboardInt, AddLeaderboardElapsed,
            RequestScoresAllLeaderboards, RequestScoresFromOneLeaderboard, ReportScoreInteger,
            ReportScoreElapsedTimeToHundredthOfSecond, RequestScores, ShowNativeAchievementUI,
            ReportAchievementCompleted, ReportAchievementPercentage, ResetAllAchievements, SyncAchievement,
            CleanConsole)

protected:
    void SetupTestButtons() {
        // The list must sit where Find can reach it from the tester; its result is used without a
        // null test.
        for (const auto& test : Find<SocialTestObjects>()->m_testObjects) {
            Object& made = Clone(m_buttonTemplate->GetObject(), {.parent = m_providerPanel.Get()});
            // Named after the operation, which makes a button easy to find by what it calls.
            made.SetName(test.customEvent);
            made.SetActive(true);
            auto& button = *made.Find<SocialTestButton>();
            button.SetHasInput(test.hasInput);
            button.SetTestItem(test.testItemName);
            // Ties the press to this tester by the operation's name, so new buttons for existing
            // operations need only data, no code.
            button.m_customEvents.AddCall(this, test.customEvent);
            button.Find<UIImage>()->SetColour(ColourOf(test.buttonColor));
            // Blue buttons get white text; the other colours keep the template's.
            if (test.buttonColor == ButtonColor::Blue) button.SetTextColor({1, 1, 1, 1});
        }
    }

    // The event fires for whichever provider signed in, so others are turned away first. The user
    // line is made at the first login and reused for later ones.
    void OnLogInSuccess(ESocialProvider provider) {
        if (provider != Type()) return;
        if (m_userConsole) {
            // After a logout has destroyed the line, this test leads to a new one. It relies on
            // the Ref reading as empty once its object is gone.
            if (!m_userInfoDisplay) {
                Object& line = Clone(m_userTemplate->GetObject(), {.parent = m_userConsole.Get()});
                line.SetActive(true);
                m_userInfoDisplay = line.Find<SocialTestUserDisplay>();
            }
            // No texture is given, so the picture is hidden.
            m_userInfoDisplay->SetUser(*VorlaSocial::GetProvider(provider));
        }
        ConsoleLog(EnumName(provider) + " log in");
        SocialMessageCompiler::LoginSuccess(ClassName(*m_provider));
    }
    void OnLogInFail(ESocialProvider provider) {
        if (provider == Type()) SocialMessageCompiler::LogInFailure(ClassName(*m_provider));
    }
    void OnLogOut(ESocialProvider provider) {
        if (provider != Type()) return;
        // There is no line if nobody has signed in since this screen woke, or if the screen has no
        // user console.
        if (m_userInfoDisplay) m_userInfoDisplay->RemoveUser(*m_provider);
        ConsoleLog(EnumName(provider) + " log out");
        SocialMessageCompiler::LogoutSuccess(ClassName(*m_provider));
    }

    // AddProvider has to set it before an operation runs, since Type() and CanGoOn() use it
    // without a null test.
    ISocialProvider* m_provider = nullptr;  // VorlaSocial's, which outlives all screens

private:
    ESocialProvider Type() const { return m_provider->GetProviderType(); }
    bool IsPlayGames() const { return Type() == ESocialProvider::k_eGooglePlayGameServices; }
    const std::string& Input() const { return m_input->GetText(); }

    // The gate of the operations that need a signed-in user. It asks the provider afresh each time
    // and explains a refusal in the console, so callers can simply return.
    bool CanGoOn() {
        if (m_provider->IsLoggedIn()) return true;
        ConsoleLog("You are not logged in, please login first", LogLevel::Warn);
        return false;
    }
    // The input is the new leaderboard's name, and the operation's name only serves the warning.
    // Both public variants come here and differ in their score format.
    void AddLeaderboard(const std::string& operation, EScoreFormatType format) {
        if (!CanGoOn()) return;
        if (Input().empty())
            return ConsoleLog("[" + operation + "] Please input the leaderboard name.", LogLevel::Warn);
        VorlaSocial::AddLeaderboard(Input(), UserScope::FriendsOnly, TimeScope::AllTime, 0, 100, format,
                                    EScoreSortOrder::k_eHighToLow, Type());
    }
    // The score is handed over before the sync of the same leaderboard is asked for, so the sync
    // comes after there is something new.
    void Report(const std::string& leaderboard, int64_t score) const {
        VorlaSocial::ReportScore(leaderboard, score, Type());
        VorlaSocial::SyncScore(leaderboard, Type());
    }

    // Wraps the text in a colour tag and ends the line. Warnings and errors also go to the core's
    // log, without the tags; plain messages stay on screen.
    void ConsoleLog(const std::string& text, LogLevel level = LogLevel::Log) {
        const char* colour = level == LogLevel::Error  ? "#ff0000ff"
                             : level == LogLevel::Warn ? "#ffff00ff"
                                                       : "#ffffffff";
        Append(std::string("<color=") + colour + ">" + text + "</color>\n");
        if (level == LogLevel::Error) VorlaCore::LogError(text);
        if (level == LogLevel::Warn) VorlaCore::LogWarning(text);
    }
    // The label is set to the whole history each time, which keeps growing until CleanConsole
    // empties it.
    void Append(const std::string& text) {
        m_log += text;
        m_console->SetText(m_log);
    }

    // Turns channels of 0 to 255 into 0 to 1. The f makes the division a float one; as integers,
    // 211 / 255 would be 0. White has no case of its own and takes the default, a light grey.
    static Colour ColourOf(ButtonColor colour) {
        switch (colour) {
            case ButtonColor::Yellow: return {1, 211 / 255.0f, 105 / 255.0f, 1};
            case ButtonColor::Blue: return {99 / 255.0f, 122 / 255.0f, 159 / 255.0f, 1};
            case ButtonColor::Green: return {142 / 255.0f, 195 / 255.0f, 176 / 255.0f, 1};
            default: return {238 / 255.0f, 238 / 255.0f, 238 / 255.0f, 1};
        }
    }

    // The source of what m_console shows; Append and CleanConsole keep the two alike.
    std::string m_log;  // with its tags
    // Made by OnLogInSuccess when first needed, and destroyed by way of RemoveUser at logout.
    Ref<SocialTestUserDisplay> m_userInfoDisplay;
};

// The Play Games tester. It also registers the leaderboards from the configuration and listens for
// logins that succeed or fail.
class GPGSTester : public BaseSocialTester {
public:
    void AddProvider() override {
        m_provider = VorlaSocial::GPGS();
        for (const GooglePlayGamesLeaderboard& board : VorlaSocial::Config().m_GPGLeaderboardIds) {
            // Goes straight to the provider rather than through the tester's own AddLeaderboard,
            // which would ask for a login and a name in the input field.
            m_provider->AddLeaderboard(board.m_sTitle, UserScope::FriendsOnly, TimeScope::AllTime, 0, 100,
                                       EScoreFormatType::k_eInteger, EScoreSortOrder::k_eHighToLow);
        }
        // Needs only the list of test objects, so the buttons appear whether or not anyone is
        // signed in.
        SetupTestButtons();
        VorlaSocial::Get()->NetworkLogInSuccess.Add(this, [this](auto provider) { OnLogInSuccess(provider); });
        VorlaSocial::Get()->NetworkLogInFail.Add(this, [this](auto provider) { OnLogInFail(provider); });
    }
    FIELDS_AFTER(BaseSocialTester)
};

// The Facebook tester. It listens for logins and logouts, and its user line goes away when the
// logout event arrives.
class FacebookTester : public BaseSocialTester {
public:
    void AddProvider() override {
        m_provider = VorlaSocial::Facebook();
        SetupTestButtons();
        VorlaSocial::Get()->NetworkLogInSuccess.Add(this, [this](auto provider) { OnLogInSuccess(provider); });
        VorlaSocial::Get()->NetworkLogOut.Add(this, [this](auto provider) { OnLogOut(provider); });
    }
    FIELDS_AFTER(BaseSocialTester)
};

// Phones of the other kind have these two.
class AppleSignInTester : public BaseSocialTester {
public:
    // Leaves m_provider null and makes no buttons, so the inherited operations, which use
    // m_provider, must not be called here.
    void AddProvider() override {}
    FIELDS_AFTER(BaseSocialTester)
};
class GameCenterTester : public BaseSocialTester {
public:
    // As above, no provider and no buttons.
    void AddProvider() override {}
    FIELDS_AFTER(BaseSocialTester)
};

// --- Who is signed in

class LoginStatus : public Component {
public:
    // The events only tell of changes, so the state at the start has to be read once here. The
    // Apple panel is not switched on.
    void OnStart() override {
        m_facebookPanel->SetActive(true);
        m_googlePanel->SetActive(true);
        UpdateFacebook();
        UpdateGoogle();
    }
    // Subscribes only if VorlaSocial already exists; otherwise the next chance is the next time
    // this is enabled. The ids are kept so that OnDisable can take back exactly these two
    // handlers.
    void OnEnable() override {
        VorlaSocial* social = VorlaSocial::Get();
        if (!social) return;
        m_logIn = social->NetworkLogInSuccess.Add(this, [this](auto provider) { OnStatusChanged(provider); });
        m_logOut = social->NetworkLogOut.Add(this, [this](auto provider) { OnStatusChanged(provider); });
    }
    void OnDisable() override {
        // VorlaSocial may be gone before this screen, and there is then nothing to unsubscribe
        // from.
        if (!VorlaSocial::Exists()) return;
        VorlaSocial::Get()->NetworkLogInSuccess.Remove(m_logIn);
        VorlaSocial::Get()->NetworkLogOut.Remove(m_logOut);
    }

    Ref<Object> m_facebookPanel, m_googlePanel, m_applePanel;
    Ref<UIText> m_facebookStatus, m_facebookToken, m_googleStatus, m_googleToken, m_appleStatus, m_appleToken;
    FIELDS_AFTER(Component, m_facebookPanel, m_googlePanel, m_applePanel, m_facebookStatus, m_facebookToken,
                 m_googleStatus, m_googleToken, m_appleStatus, m_appleToken)

private:
    // Refreshes only the provider that changed. One without a panel, such as k_eGameCenter or
    // another type not listed, ends in the default and is reported as a failure.
    void OnStatusChanged(ESocialProvider provider) {
        LogInfo("[LoginStatus] Login status changed for " + EnumName(provider));
        switch (provider) {
            case ESocialProvider::k_eFacebook: return UpdateFacebook();
            case ESocialProvider::k_eGooglePlayGameServices: return UpdateGoogle();
            case ESocialProvider::k_eApple: return UpdateApple();
            default:
                LogError("[LoginStatus] Unable to update provider, not implemented: " + EnumName(provider));
                SocialMessageCompiler::NotImplementedProvider(EnumName(provider));
        }
    }
    void UpdateFacebook() { Show("Facebook", ESocialProvider::k_eFacebook, *m_facebookStatus, *m_facebookToken); }
    void UpdateGoogle() { Show("GPGS", ESocialProvider::k_eGooglePlayGameServices, *m_googleStatus, *m_googleToken); }
    void UpdateApple() {
        Show("Apple Sign In", ESocialProvider::k_eApple, *m_appleStatus, *m_appleToken);
        // Has to follow Show, which fills in the token of a signed-in user.
        m_appleToken->SetText("");
    }
    // Reads the state anew instead of trusting the event, so login and logout can share it. The
    // token is shown in ForLog's form, and only while signed in.
    static void Show(const std::string& name, ESocialProvider provider, UIText& status, UIText& token) {
        LogInfo("[LoginStatus] Updating login status for " + name);
        status.SetText(StateOf(provider));
        token.SetText(VorlaSocial::IsLoggedIn(provider)
                          ? PushNotificationHandler::ForLog(VorlaSocial::AccessToken(provider))
                          : "");
    }
    int m_logIn = 0, m_logOut = 0;
};

class FacebookInfo : public Component {
public:
    void OnStart() override {
        // Emptied first, so that a second run wouldn't double the entries and shift them against
        // the dropdown.
        m_socialProviders.clear();
        // Keeps the enum's values beside the dropdown's names, so an index leads to a provider
        // even if the enum's numbers have gaps. Both lists must have the same order.
        for (const auto& [name, number] : EnumTypeOf(ESocialProvider{}).Members())
            m_socialProviders.push_back(static_cast<ESocialProvider>(number));
        m_providerList->SetOptions(NamesOf<ESocialProvider>());
        m_providerList->m_onValueChanged.Add([this](const Value& index) { OnSelect(index.AsInt()); });
        for (const std::string& permission : VorlaSocial::Config().m_sFacebookBasicPermissions) {
            Object& line = Clone(m_permissionTemplate->GetObject(), {.parent = m_permissionList.Get()});
            line.Find<UIText>()->SetText(permission);
            // Switched on after its text is set, so the template's own text doesn't show.
            line.SetActive(true);
        }
        m_appId->SetText("");  // there is none on this phone
    }
    void OnSelect(int index) {
        // The lower bound is tested first, as the index is cast to an unsigned type below and a
        // negative one would become huge.
        const bool isKnown = index >= 0 && index < static_cast<int>(m_socialProviders.size());
        m_facebookSettings->SetActive(isKnown &&
                                      m_socialProviders[static_cast<size_t>(index)] == ESocialProvider::k_eFacebook);
    }
    // Fills the fields once per call from the current user and token. It follows no login events,
    // so it has to be called again after a change.
    void PopulateOutputs() {
        const VorlaUserRef user = VorlaSocial::Facebook()->GetUser();
        const std::string token = VorlaSocial::AccessToken(ESocialProvider::k_eFacebook);
        m_accessToken->SetText(token.empty() ? "" : PushNotificationHandler::ForLog(token));
        // There is no user before a login, so the name and id are then cleared rather than left
        // from an earlier one.
        m_name->SetText(user ? user->Name : "");
        m_id->SetText(user ? user->SocialID : "");
        m_email->SetText("");  // no service tells it
    }

    Ref<UIDropdown> m_providerList;
    Ref<Object> m_facebookSettings, m_permissionList;
    Ref<UIText> m_permissionTemplate, m_appId, m_accessToken, m_name, m_id, m_email;
    FIELDS_AFTER(Component, m_providerList, m_facebookSettings, m_permissionList, m_permissionTemplate, m_appId,
                 m_accessToken, m_name, m_id, m_email)
    METHODS(PopulateOutputs)

private:
    // Provider at each position of m_providerList, filled by OnStart and read by OnSelect.
    std::vector<ESocialProvider> m_socialProviders;
};

// BaseSocialTester is not listed, as its pure virtual AddProvider means that no object of it can
// be made.
COMPONENT(Social)
COMPONENT(SocialTestButton)
COMPONENT(SocialTestUserDisplay)
COMPONENT(SocialTestObjects)
COMPONENT(GPGSTester)
COMPONENT(FacebookTester)
COMPONENT(AppleSignInTester)
COMPONENT(GameCenterTester)
COMPONENT(LoginStatus)
COMPONENT(FacebookInfo)

}  // namespace VorlaPlatform::Testing
