#pragma once

#include <functional>
#include <memory>
#include <string>

#include "foundation/Multicast.h"
#include "platform/backend/VorlaBackend.h"

class Texture;

ENUM(AssociationError, Unknown, NoResponse, SameAccount, AlreadyAssociated)

// Logs the player in and links accounts. With the offline backend there is
// nothing to log in to.
class LoginManager : public Component {
public:
    Multicast<ESocialProvider, const Value&> AssociateSuccess;
    Multicast<ESocialProvider, AssociationError> AssociateFail;
    Multicast<const Value&> ServerLoginSuccess;
    Multicast<> ServerLoginFail;
    bool m_loginSucceeded = false;

    std::string Host() const { return {}; }
    std::string UserId() const { return VorlaBackend::UserId(); }
    void StartLogin() {}
    void Associate(ESocialProvider, const std::string& /*accessToken*/) {}
    bool IsAssociated(ESocialProvider) const { return false; }
    void FetchFacebookProfilePicture(const std::string& /*id*/,
                                     const std::function<void(std::shared_ptr<Texture>)>& onComplete) {
        onComplete(nullptr);
    }
};

class Brakkon2LoginManager : public LoginManager {
public:
    bool HasSynced() const { return true; }
    void SyncServer() {}
};
