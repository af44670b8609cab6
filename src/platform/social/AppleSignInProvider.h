// Nothing in the game uses this yet: for a release on Apple's devices.
#pragma once

#include "platform/social/SocialProvider.h"

// Who has signed in stays so from run to run: the id stands in the engine's
// preferences, token and code where the phone keeps its secrets.
class AppleSignInProvider final : public BaseSocialProvider, public Tracked {
public:
    ESocialProvider GetProviderType() const override { return ESocialProvider::k_eApple; }
    void Initialise() override;
    bool IsLoggedIn() const override;
    void LogIn() override;
    bool TryAppleReauthenticate(bool isAssociated);
    void Logout() override;
    std::string AccessToken() override { return m_authToken; }
    void Awake_Users() override { GetAddUser("AppleSignInPlayer"); }

private:
    void AskForLogIn();
    void TellOfLogIn();
    void Keep(const std::string& userId, const std::string& identityToken, const std::string& authorizationCode);
};
