/*
 * Signs the player in with Apple and keeps id, token and code for the next run. Initialise loads
 * them into the members; LogIn then has a kept id checked, or asks for a new sign-in when there is
 * none. The service's answers are passed to the main thread, where they change stores and members
 * before VorlaSocial's events tell the rest of the game.
 */
#include "platform/social/AppleSignInProvider.h"

#include "engine/base/Log.h"
#include "engine/device/CredentialStore.h"
#include "phone/AppleSignIn.h"
#include "phone/Phone.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/social/VorlaSocial.h"

namespace {

constexpr const char* k_id = "AppleId";
constexpr const char* k_token = "AppleAuthToken";
constexpr const char* k_code = "AppleAuthCode";

AppleSignIn& AppleService() { return World::Current().Service<Phone>().Get<AppleSignIn>(); }

// The old entry is deleted with the reading, so a value is moved once and a later start can't put
// it over a newer one.
std::string TakeFromPrefs(const std::string& key) {
    EnginePrefs& prefs = EnginePrefs::Get();
    std::string value = prefs.GetString(key);
    prefs.DeleteKey(key);
    return value;
}

void Tell(Multicast<ESocialProvider> VorlaSocial::*event) {
    // An answer may come when VorlaSocial is already gone; then nobody is told.
    if (VorlaSocial::Exists()) (VorlaSocial::Get()->*event)(ESocialProvider::k_eApple);
}

}  // namespace

void AppleSignInProvider::Initialise() {
    BaseSocialProvider::Initialise();
    // Older versions had other names, and kept the secrets among the preferences.
    if (const std::string id = TakeFromPrefs("AppleUserId"); !id.empty()) EnginePrefs::Get().SetString(k_id, id);
    // Goes from the oldest name to the newest, so where both token names are still among the
    // preferences the newer one wins.
    for (const auto& [old, key] : {std::pair("AppleIdentityToken", k_token), {k_token, k_token}, {k_code, k_code}}) {
        if (const std::string value = TakeFromPrefs(old); !value.empty()) CredentialStore::Set(key, value);
    }
    m_user->SocialID = EnginePrefs::Get().GetString(k_id);
    m_authToken = CredentialStore::Get(k_token);
    m_authCode = CredentialStore::Get(k_code);
}

bool AppleSignInProvider::IsLoggedIn() const {
    // Asks the stores and not the members; id and token must both be there, the code needn't.
    return !EnginePrefs::Get().GetString(k_id).empty() && !CredentialStore::Get(k_token).empty();
}

// Writes the stores alone. Three empty strings mean that nobody is signed in.
void AppleSignInProvider::Keep(const std::string& userId, const std::string& identityToken,
                               const std::string& authorizationCode) {
    EnginePrefs::Get().SetString(k_id, userId);
    CredentialStore::Set(k_token, identityToken);
    CredentialStore::Set(k_code, authorizationCode);
}

void AppleSignInProvider::LogIn() {
    const std::string id = EnginePrefs::Get().GetString(k_id);
    VorlaCore::Log("VorlaSocial[Apple] - AppleLogIn");
    VorlaCore::Log("AppleId is " + id);
    VorlaCore::Log(id.empty() ? "Apple ID Not present, Calling login"
                              : "Apple ID Present, Calling Get CredentialState");
    if (id.empty()) return AskForLogIn();
    // The answer comes on any thread.
    AppleService().GetCredentialState(id, [self = Ref<AppleSignInProvider>(this)](AppleCredentialState state) {
        VorlaCore::ExecuteOnMainThread([self, state] {
            // The provider may have gone while the answer was on its way.
            if (!self) return;
            LogInfo("VorlaSocial[Apple] Credential Check Completed, state = " + EnumName(state));
            // The token and code that Initialise loaded stay in use; no new ones are fetched.
            if (state == AppleCredentialState::Authorized) return self->TellOfLogIn();
            LogInfo("VorlaSocial[Apple] Credentials revoked or non existent");
            self->m_user->SocialID = self->m_authToken = self->m_authCode = "";
            LogInfo("VorlaSocial[Apple] HandleNoCredentials");
            // Emptied before asking again, so that IsLoggedIn stays false if the new sign-in
            // fails.
            self->Keep("", "", "");
            self->AskForLogIn();
        });
    });
}

void AppleSignInProvider::AskForLogIn() {
    AppleService().LogIn([self = Ref<AppleSignInProvider>(this)](const AppleSignIn::Answer& answer) {
        VorlaCore::ExecuteOnMainThread([self, answer] {
            if (!self) return;
            // Set for each answer and before the event, so listeners can tell a player who
            // cancelled from another failure.
            self->m_wasLogInRefused = answer.error == "Cancelled";
            if (!answer.error.empty()) {
                LogInfo("VorlaSocial[Apple] Login Failed for user. Message = " + answer.error);
                return Tell(&VorlaSocial::NetworkLogInFail);
            }
            LogInfo("VorlaSocial[Apple] Login complete for user " + answer.userId);
            // Stores and members are filled before TellOfLogIn, as its listeners may ask for the
            // token at once.
            self->Keep(answer.userId, answer.identityToken, answer.authorizationCode);
            self->m_user->SocialID = answer.userId;
            self->m_authToken = answer.identityToken;
            self->m_authCode = answer.authorizationCode;
            self->TellOfLogIn();
        });
    });
}

void AppleSignInProvider::TellOfLogIn() {
    VorlaCore::Log("VorlaSocial[Apple] - Setup User");
    SetupUser(m_user);
    Tell(&VorlaSocial::NetworkLogInSuccess);
}

bool AppleSignInProvider::TryAppleReauthenticate(bool isAssociated) {
    VorlaCore::Log("VorlaSocial[Apple] - TryAppleReauthenticate");
    if (isAssociated)
        AskForLogIn();
    else
        VorlaCore::Log("VorlaSocial[Apple] Could not reauthenticate as user is not logged in with Apple");
    // Tells whether a sign-in was asked for, not whether it succeeded; that comes with the events.
    return isAssociated;
}

void AppleSignInProvider::Logout() {
    VorlaCore::Log("VorlaSocial[Apple] - Logout");
    VorlaCore::Log("VorlaSocial[Apple] - Reset Save Data");
    // Comes before the event, so whoever hears of the log-out finds IsLoggedIn false.
    Keep("", "", "");
    VorlaCore::ExecuteOnMainThread([] { Tell(&VorlaSocial::NetworkLogOut); });
}
