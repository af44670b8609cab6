/*
 * Checks sign-in, scores, profile pictures, sharing and the step down to a device login against a
 * simulated phone. A test can queue an outcome for a named phone operation with Next, then starts
 * a request through VorlaSocial or a provider and calls Wait, because answers may arrive only
 * while the world steps its frames. The fixture's handlers write login and share results to heard,
 * so expectations on it check order as well as outcome.
 */
#include <gmock/gmock.h>

#include "engine/base/Json.h"
#include "engine/device/CredentialStore.h"
#include "engine/net/Http.h"
#include "engine/scene/Resources.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "foundation/NotImplemented.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/backend/LoginManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/social/AppleSignInProvider.h"
#include "platform/social/GPGSProvider.h"
#include "platform/social/VorlaSocial.h"

using testing::ElementsAre;

namespace {

constexpr auto k_playGames = ESocialProvider::k_eGooglePlayGameServices;

class Social : public testing::Test {
protected:
    TestPhone phone;
    World world;
    std::vector<std::string> heard;

    Social() {
        VorlaCore::Create();
        VorlaPlayerPrefs::Create();
        VorlaSocial& social = *VorlaSocial::Create();
        // The first element names std::pair so that the list's type can be deduced; the bare
        // braces after it convert to that type. The handlers keep this, so they must not run once
        // the fixture is gone.
        for (const auto& [event, name] : {std::pair(&social.NetworkLogInSuccess, "in"),
                                          {&social.NetworkLogInFail, "failed"},
                                          {&social.PostSuccess, "shared"},
                                          {&social.PostFail, "not shared"}})
            event->Add([this, name = std::string(name)](ESocialProvider) { heard.push_back(name); });
    }
    // Steps simulated time, about twenty frames to the second. Rounding in the summed doubles can
    // shift the count by one, so don't rely on an exact number of frames.
    void Wait(double seconds) {
        for (double time = 0; time < seconds; time += 0.05) world.Frame(0.05);
    }
    void Next(const char* operation, const char* outcome) { world.Service<Phone>().SetNext(operation, outcome); }
};

TEST_F(Social, SigningInMayFailAndWorksLaterWithAFreshCodeEachTime) {
    Next("PlayGames.SignIn", "fail");
    VorlaSocial::LogIn(k_playGames);
    Wait(1);
    EXPECT_FALSE(VorlaSocial::IsLoggedIn(k_playGames));
    VorlaSocial::LogIn(k_playGames);
    Wait(1);
    const std::string code = VorlaSocial::AccessToken(k_playGames);
    EXPECT_FALSE(code.empty());
    EXPECT_FALSE(VorlaSocial::PlayerUser()->SocialID.empty());
    // No frame passes after this call, so a player who is already signed in must get the success
    // event and lose the old code at once.
    VorlaSocial::LogIn(k_playGames);
    EXPECT_NE(VorlaSocial::AccessToken(k_playGames), code);
    EXPECT_THAT(heard, ElementsAre("failed", "in", "in"));
    for (const std::string& line : phone.Logged()) EXPECT_EQ(line.find(code), line.npos);
}

TEST_F(Social, TheFastestLeadAndOnlyAPlayersBestCounts) {
    GPGSProvider& service = *VorlaSocial::GPGS();
    const char* board = "stage_01";
    // Each pair is user and time, while InsertScore takes the time first. User 1 improves from
    // 1200 to 1050 and the 1300 between is ignored, which leaves 1050, 1100 and 1200 for users 1,
    // 2 and 3. Index 3 is past the end and gives -1.
    for (const auto& [user, time] : {std::pair(1, 1200), {2, 1100}, {3, 1200}, {1, 1300}, {1, 1050}})
        service.InsertScore(board, time, user);
    EXPECT_EQ(service.GetScore(board, 0), 1050);
    EXPECT_EQ(service.GetUserScoreIndex(board, 2), 1);
    EXPECT_EQ(service.GetUserScoreIndex(board, 3), 2);
    EXPECT_EQ(service.GetScore(board, 3), -1);
    EXPECT_EQ(service.GetScore("unknown", 0), -1);

    VorlaSocial::LogIn(k_playGames);
    Wait(1);
    // The score is in hundredths of a second and the phone's file holds milliseconds, so 1050
    // becomes 10500.
    VorlaSocial::ReportScore(board, 1050, k_playGames);
    Wait(1);
    EXPECT_NE(phone.Read("phone/play-games.json").find("10500"), std::string::npos) << "in milliseconds";
}

TEST_F(Social, PlayGamesIsAskedForWhatTheSettingsSay) {
    VorlaSocial::LogIn(k_playGames);
    Wait(1);
    EXPECT_EQ(ToJson(world.Service<Phone>().Logged("PlayGames").at(0)["scopes"]), R"(["openid","profile","games"])");
}

TEST_F(Social, APlayersPictureComesFromTheNetOrNotAtAll) {
    Http& http = world.Service<Http>();
    http.AnswerAll([](const HttpRequest& request) {
        return Http::Answer{.body = request.url.ends_with("png")
                                        ? ReadFile(AssetFolder() + "/pictures/effects/EffectStar.png").value()
                                        : "?"};
    });
    VorlaUser& user = *VorlaSocial::GPGS()->GetUser();
    // The check at the start of the second pass shows that the "?" sent for the first file left no
    // picture behind.
    for (const char* file : {"broken", "me.png"}) {
        EXPECT_FALSE(user.ProfilePicture);
        user.WWWProfilePicture = http.Send({.url = std::string("https://example.org/") + file});
        Wait(0.2);
    }
    EXPECT_TRUE(user.ProfilePicture);
}

TEST_F(Social, OtherPlayersHaveRecordsOfTheirOwn) {
    VorlaSocial::LogIn(k_playGames);
    Wait(1);
    const std::string own = VorlaSocial::PlayerUser()->SocialID;
    VorlaSocial::GPGS()->RequestUserData({"player-01", "player-02"});
    Wait(1);
    EXPECT_EQ(VorlaSocial::GPGS()->FindUser("player-01")->Name, "Ava Cado");
    EXPECT_EQ(VorlaSocial::PlayerUser()->SocialID, own);
}

TEST_F(Social, SharingIsSeenOrNot) {
    VorlaSocial::Post("Beat that", "", ESocialProvider::k_eShare);
    Wait(1);
    Next("ShareSheet.Share", "fail");
    VorlaSocial::Post("Beat that", "", ESocialProvider::k_eShare);
    Wait(6);
    EXPECT_THAT(heard, ElementsAre("shared", "not shared"));
}

// Queries about an absent service answer with false, null or empty text, but asking for its
// leaderboard throws.
TEST_F(Social, ServicesThatThisPhoneNeverHasAnswerSo) {
    EXPECT_FALSE(VorlaSocial::IsLoggedIn(ESocialProvider::k_eFacebook));
    EXPECT_EQ(VorlaSocial::PlayerUser(ESocialProvider::k_eFacebook), nullptr);
    EXPECT_EQ(VorlaSocial::AccessToken(ESocialProvider::k_eApple), "");
    EXPECT_THROW(VorlaSocial::ShowNativeLeaderboardUI(ESocialProvider::k_eFacebook), NotImplemented);
}

TEST_F(Social, AppleKeepsSecretsApartAndAsksAgainOnceRevoked) {
    // These must be set before Initialise, which takes up the old login, moves the token to
    // CredentialStore under another key and deletes the plain entry.
    EnginePrefs::Get().SetString("AppleUserId", "old");
    EnginePrefs::Get().SetString("AppleIdentityToken", "secret");
    AppleSignInProvider apple;
    apple.Initialise();
    EXPECT_TRUE(apple.IsLoggedIn());
    EXPECT_FALSE(EnginePrefs::Get().HasKey("AppleIdentityToken"));
    EXPECT_EQ(CredentialStore::Get("AppleAuthToken"), "secret");
    Next("AppleSignIn.GetCredentialState", "fail Revoked");
    apple.LogIn();
    Wait(2);
    EXPECT_TRUE(apple.IsLoggedIn());
    EXPECT_NE(apple.GetUser()->SocialID, "old");
    // There is only one "in": taking up the stored login raises no event, while the new sign-in
    // after the revoked state does.
    EXPECT_THAT(heard, ElementsAre("in"));
}

TEST_F(Social, TheLogInStepsDownToTheDevice) {
    Object::Create("Game").Add<Brakkon2LoginManager>();
    auto& login = *world.Find<Brakkon2LoginManager>();
    LoginManager::SetServerLoginMethod(LoginManager::LoginMethod::Facebook);
    Wait(1);  // the phone tells its ids
    // The silent attempt gets no answer, so only a time limit can end it, and the next one is
    // cancelled. The 70 seconds below must outlast both before the device id takes over.
    Next("PlayGames.SignIn", "silent");
    Next("PlayGames.SignIn", "cancel");
    EventRouter::Global().RoutePersistentEvent(BootCodes::BOOT_PlatformInitialized);
    login.StartLogin();
    Wait(70);
    EXPECT_EQ(LoginManager::ServerLoginMethod(), LoginManager::LoginMethod::DeviceId);
    EXPECT_EQ(LoginManager::IsSocialEnabled(), false);
    EXPECT_FALSE(login.UserId().empty());
}

}  // namespace
