#include "game/multiplayer/RestMPNetworkInterface.h"

#include "game/shell/Game.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/logging/VorlaLoggingController.h"

namespace {

void AskServer(const RestMPNetworkInterface::Request& request, const RestMPNetworkInterface::Success& onSuccess,
               const RestMPNetworkInterface::Failure& onFailure) {
    if (!VorlaBackend::IsLoggedIn()) return onFailure(0, "nobody is logged in");
    const Value payload = request.payload ? Value(*request.payload) : Value();
    const auto succeed = [onSuccess](const Value& answer) { onSuccess(*answer.Map()); };
    if (!Game::NetworkRequest(request.path, payload, succeed, onFailure, false, request.retries))
        onFailure(0, "the game has no server");
}

}  // namespace

Routine RestMPNetworkInterface::Call(Request request, std::string errorPrefix, ValueMap& response) const {
    // Shared, for an answer may come when nobody waits for it any more.
    struct Answer {
        bool submitting = true;
        ValueMap content;
    };
    const auto answer = std::make_shared<Answer>();
    const Success onSuccess = [answer](const ValueMap& content) {
        answer->content = content;
        answer->submitting = false;
    };
    const Failure onFailure = [answer, errorPrefix](int32_t code, const std::string& message) {
        VorlaLoggingController::LogError(errorPrefix + std::to_string(code) + ": " + message);
        answer->content = {{"errorCode", code}, {"errormessage", message}};
        answer->submitting = false;
    };
    m_line ? m_line(request, onSuccess, onFailure) : AskServer(request, onSuccess, onFailure);
    while (answer->submitting) co_await NextFrame();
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
    return Call({"api/game/tournament/startrace", std::move(args), 1}, "Error starting race on server ", response);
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
    return Call({"api/game/tournament/claimFreeStamina", ValueMap(), 1}, "Error claiming free stamina on server ",
                response);
}
Routine RestMPNetworkInterface::syncStatus(ValueMap& response) {
    return Call({"api/tournament/tournamentStatus", {}, 0}, "Error syncing multiplayer status from server ", response);
}
