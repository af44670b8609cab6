#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>

#include "foundation/LruCache.h"
#include "foundation/Multicast.h"
#include "platform/backend/VorlaBackend.h"

class Texture;

// Installs the backend, logs the player in and links accounts. It tries the way
// that worked last, and steps down when that fails: Apple, Facebook, Play Games,
// at the end the device itself. With the offline backend no log-in is answered.
class LoginManager : public Component {
public:
    using HostType = VorlaBackend::HostType;
    using AssociationError = VorlaBackend::AssociationError;
    MEMBER_ENUM(LoginMethod, DeviceId, GooglePlay, Facebook, Apple)

    Multicast<ESocialProvider, const Value&> AssociateSuccess;
    Multicast<ESocialProvider, AssociationError> AssociateFail;
    Multicast<const Value&> ServerLoginSuccess;
    Multicast<> ServerLoginFail;  // not even the device could
    bool m_loginSucceeded = false, m_loginFailed = false;
    bool m_upgradeRequired = false, m_regionUnsupported = false;  // the server refuses this version, this region
    std::function<DateTime()> m_serverTime;                       // none: the device's clock

    int m_dataVersion = 1;  // of what the game and its server exchange
    FIELDS_AFTER(Component, m_dataVersion)

    void StartLogin();
    // With an empty token the player signs in first, unless he has already.
    void Associate(ESocialProvider provider, const std::string& accessToken);
    bool IsAssociated(ESocialProvider provider) const;

    static LoginMethod ServerLoginMethod();
    static void SetServerLoginMethod(LoginMethod method);
    static std::optional<bool> IsSocialEnabled();  // none: the player hasn't decided yet
    static void SetIsSocialEnabled(std::optional<bool> isEnabled);

    // Leads to the store, again and again: this version is too old to play on.
    static void AskForUpgrade();

    // By whoever's id; without a picture it calls with none.
    void FetchFacebookProfilePicture(const std::string& id,
                                     const std::function<void(std::shared_ptr<Texture>)>& onComplete);
    void ClearFacebookProfilePicCache() { m_profilePicCache.Clear(); }

    std::string GetUserIdString() const;  // for the log and support
    std::string UserId() const { return VorlaBackend::UserId(); }
    std::string Host() const { return VorlaBackend::Host(); }

    void OnWake() override;
    void OnDestroy() override;

protected:
    virtual void OnServerLoginSuccess(bool isNewUser, const Value& response);
    virtual std::unique_ptr<VorlaBackend::IBackend> CreateVorlaBackend(const std::string& hostUrl);  // REST
    virtual std::unique_ptr<VorlaBackend::IBackend> CreateVorlaBackend();                            // offline

private:
    void OnPlatformInitialized();
    Routine SocialLogin(ESocialProvider provider);
    Routine DoLogin();
    Routine DoAssociate(ESocialProvider provider, std::string accessToken);
    void StepDown();

    void OnSocialLoginSuccess(ESocialProvider provider);
    void OnSocialLoginFail(ESocialProvider provider);
    void OnServerLoginFail(VorlaBackend::AuthenticationError error);
    void OnAssociateSuccess(ESocialProvider provider, const Value& response);
    void OnUpgradeRequired();
    void OnRegionUnsupported();
    void OnRegionSunsetDateReceived();

    bool m_waitingForSocialLogin = false;
    std::set<ESocialProvider> m_linked;  // in this run, whatever the server made of it
    LruCache<std::string, std::shared_ptr<Texture>> m_profilePicCache{10};
};

class Brakkon2LoginManager : public LoginManager {
public:
    bool HasSynced() const { return true; }
    void SyncServer();  // the cloud's profile, once in a run
    FIELDS_AFTER(LoginManager)

protected:
    void OnServerLoginSuccess(bool isNewUser, const Value& response) override;
    std::unique_ptr<VorlaBackend::IBackend> CreateVorlaBackend(const std::string& hostUrl) override;
    using LoginManager::CreateVorlaBackend;

private:
    bool m_isSyncing = false;
};
