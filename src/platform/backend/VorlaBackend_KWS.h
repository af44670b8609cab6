#pragma once

#include <functional>
#include <string>

#include "engine/net/Http.h"
#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

ENUM(KwsState, NONE, SUCCESS, EMAIL_NOT_MATCH_ERROR, INVALID_EMAIL_ERROR, EMAIL_USED_ERROR, PARENT_VERIFIED_ERROR,
     NOT_SENT_ERROR)

// What the client below asks of the game, and tells it.
class IKwsPlayer {
public:
    virtual ~IKwsPlayer() = default;
    virtual std::string KwsUserId() const = 0;  // that the service gave to the player; kept by the game
    virtual void SetKwsUserId(const std::string& id) = 0;
    virtual std::string KwsParentEmail() const = 0;
    virtual void SetKwsParentEmail(const std::string& email) = 0;
    virtual bool MayPlayWithoutPermission() const = 0;
    virtual bool HasParentalPermission() const = 0;  // from an earlier answer
    virtual void OnPermissionGranted() = 0;
    virtual void OnPermissionRequired() = 0;
    virtual void GoToHighway() = 0;
};

// Children play the card road only when a parent allows it. An age-verification
// service asks the parent, by e-mail, and says here what came of it.
//
// Neither the token nor a parent's whole address gets into the log.
class VorlaBackend_KWS : public VorlaSingleton<VorlaBackend_KWS> {
public:
    static void SetPlayer(IKwsPlayer* player);  // who lives as long as the game

    Multicast<KwsState> OnKwsProcessFinished;  // what came of SendEmail

    // At the start only a yes that is new is told. Else the player wants to drive: he does, or hears what is missing.
    static void CheckKwsPermissions(bool isOnBoot);
    static void SendEmail(const std::string& parentEmail);

private:
    using Success = std::function<void(const Value& answer)>;                   // a map, else none
    using Failure = std::function<void(int status, const std::string& error)>;  // status 0: no answer of use

    void Check(bool isOnBoot);
    void Register(const std::string& parentEmail);
    void UpdateParentEmail(const std::string& parentEmail);
    void RequestPermissions(const std::string& parentEmail);
    void AskParentUnlessFree();
    void ForgetTokenAfter(int status, const std::string& error);

    // A body makes it a POST.
    Routine Send(std::string path, Value body, Success onSuccess, Failure onFailure);
    Routine FetchToken(const std::string& forUrl);

    std::string m_token;
    DateTime m_tokenCreationTime;
};
