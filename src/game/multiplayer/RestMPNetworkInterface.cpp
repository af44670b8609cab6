/*
 * Sends the tournament calls to the server and copies each answer into the caller's map. The
 * public methods differ in path, payload and error text, and go through Call, which gives the
 * request an id, hands it to m_line or AskServer and waits frame by frame. A failure arrives in
 * the same map, as "errorCode" and "errormessage". m_unanswered and m_givenUp outlive a single
 * call, so that a repeated request keeps its id and abandoned ids are reported.
 */
#include "game/multiplayer/RestMPNetworkInterface.h"

#include "engine/base/Json.h"
#include "engine/device/Ids.h"
#include "game/shell/Game.h"
#include "platform/backend/LoginManager.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/logging/VorlaLoggingController.h"

namespace {

void AskServer(const RestMPNetworkInterface::Request& request, const RestMPNetworkInterface::Success& onSuccess,
               const RestMPNetworkInterface::Failure& onFailure) {
    if (!VorlaBackend::IsLoggedIn()) return onFailure(0, "nobody is logged in");
    const Value payload = request.payload ? Value(*request.payload) : Value();
    // Holds a copy of onSuccess, since the answer may come after this function has returned.
    const auto succeed = [onSuccess](const Value& answer) { onSuccess(*answer.Map()); };
    if (!Game::NetworkRequest(request.path, payload, succeed, onFailure, false, request.retries, request.headers))
        onFailure(0, "the game has no server");
}

// Then the server's answer reaches nobody, and a dialog in the next menu tells why.
bool IsGameTooOld() {
    const LoginManager* login = Game::LoginManager();
    return login && login->m_upgradeRequired;
}

}  // namespace

// The request is taken by value because the routine outlives the calling expression. The response
// is a reference, so the caller must keep it alive until the routine ends.
Routine RestMPNetworkInterface::Call(Request request, std::string errorPrefix, ValueMap& response) {
    // A race or a prize counts once, and whatever costs money is paid once, also when the player
    // asks again because no answer came. Asking something else, he gives it up.
    const Value payload = request.payload ? Value(*request.payload) : Value();
    // Path and payload together tell whether this is the same question; another payload on the
    // same path makes it a different one.
    const std::string asked = request.path + ToJson(payload);
    std::string id = payload["raceToken"].AsText() + payload["claimId"].AsText();
    const bool isPaid = request.payload && id.empty();  // others only look, or have an id for ever
    // Emptied at once, so that only a call that ends without an answer fills it again.
    const Asked lost = std::exchange(m_unanswered, {});
    if (lost.request == asked)
        id = lost.id;
    else if (!lost.id.empty())
        m_givenUp += lost.id + " ";
    if (id.empty()) id = NewId();
    // A copy of what this call reports, as m_givenUp may grow while it waits.
    const std::string givenUp = m_givenUp;
    request.headers[k_callHeader] = id;
    if (!givenUp.empty()) request.headers[k_givenUpHeader] = givenUp;

    // Shared, for an answer may come when nobody waits for it any more.
    struct Answer {
        bool submitting = true;
        ValueMap content;
    };
    const auto answer = std::make_shared<Answer>();
    const Failure onFailure = [answer, errorPrefix](int32_t code, const std::string& message) {
        VorlaLoggingController::LogError(errorPrefix + std::to_string(code) + ": " + message);
        answer->content = {{"errorCode", code}, {"errormessage", message}};
        answer->submitting = false;
    };
    const Success onSuccess = [answer, onFailure, mustHave = request.mustHave](const ValueMap& content) {
        // What is no JSON comes as an empty answer, such as the log-in page of a hotel.
        if (!mustHave.empty() && !content.Has(mustHave)) return onFailure(0, "the answer has no " + mustHave);
        answer->content = content;
        answer->submitting = false;
    };
    // The answer may come before this returns, and then the loop below doesn't wait at all.
    m_line ? m_line(request, onSuccess, onFailure) : AskServer(request, onSuccess, onFailure);
    while (answer->submitting && !IsGameTooOld()) co_await NextFrame();
    // Still submitting here means that the loop ended over the game's age, so the failure is
    // filled in by hand.
    if (answer->submitting) onFailure(0, "the server wants a newer game");
    // A refusal counts as an answer: the service has decided, so the id need not be kept for
    // another try.
    const bool isAnswered = !answer->content.Has("errorCode") || IsRefused(answer->content);
    // Cuts off only what was sent. If "a " was sent and "b " was added meanwhile, "b " stays for
    // the next call.
    if (isAnswered && m_givenUp.starts_with(givenUp)) m_givenUp.erase(0, givenUp.size());  // once, of two at a time
    if (!isAnswered && isPaid) m_unanswered = {asked, id};
    // Copied key by key, so entries that the caller already had stay unless the answer has the
    // same key.
    for (const auto& [key, value] : answer->content) response[key] = value;
    co_await NextFrame();
}

Routine RestMPNetworkInterface::sync(ValueMap& response) {
    return Call({"api/tournament/sync", {}, 1}, "Error syncing to server ", response);
}
Routine RestMPNetworkInterface::refreshOpponent(ValueMap args, ValueMap& response) {
    return Call({"api/game/tournament/refreshopponent", std::move(args), 1}, "Error refreshing opponent from server ",
                response);
}
Routine RestMPNetworkInterface::startRace(ValueMap args, ValueMap& response) {
    // An answer without a "raceToken" is turned into a failure by Call.
    return Call({"api/game/tournament/startrace", std::move(args), 1, "raceToken"}, "Error starting race on server ",
                response);
}
Routine RestMPNetworkInterface::endRace(ValueMap args, ValueMap& response) {
    return Call({"api/game/tournament/endRace", std::move(args), 1}, "Error ending race on server ", response);
}
Routine RestMPNetworkInterface::claimReward(ValueMap args, ValueMap& response) {
    return Call({"api/game/tournament/claimReward", std::move(args), 1}, "Error claiming reward from server ",
                response);
}
Routine RestMPNetworkInterface::removeVehicleCooldown(ValueMap args, ValueMap& response) {
    return Call({"api/game/tournament/removevehiclecooldown", std::move(args), 1},
                "Error removing vehicle cooldown on server ", response);
}
Routine RestMPNetworkInterface::claimFreeStamina(ValueMap& response) {
    // An empty map and not a missing payload, so that Call takes it as one that counts and keeps
    // its id when no answer comes.
    return Call({"api/game/tournament/claimFreeStamina", ValueMap(), 1}, "Error claiming free stamina on server ",
                response);
}
Routine RestMPNetworkInterface::syncStatus(ValueMap& response) {
    return Call({"api/tournament/tournamentStatus", {}, 0}, "Error syncing multiplayer status from server ", response);
}
