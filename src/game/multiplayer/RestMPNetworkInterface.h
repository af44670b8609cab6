#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/net/Http.h"
#include "game/multiplayer/IMPNetworkInterface.h"

// The service over the game's server. The game ships without one: then nobody is
// ever logged in, and every call fails.
// Given a line of its own, it asks there instead.
class RestMPNetworkInterface : public IMPNetworkInterface {
public:
    using Success = std::function<void(const ValueMap& answer)>;
    using Failure = std::function<void(int32_t code, const std::string& message)>;
    struct Request {
        std::string path;
        std::optional<ValueMap> payload;
        int retries = 0;
        std::string mustHave = {};  // what an answer can't do without
        HttpHeaders headers = {};
    };
    // Calls exactly one of the two, now or later.
    using Line = std::function<void(const Request& request, const Success& onSuccess, const Failure& onFailure)>;

    static constexpr const char* k_callHeader = "X-Call";
    static constexpr const char* k_givenUpHeader = "X-Given-Up";  // ids of the calls that the game no longer waits for

    explicit RestMPNetworkInterface(Line line = {}) : m_line(std::move(line)) {}

    Routine sync(ValueMap& response) override;
    Routine refreshOpponent(ValueMap args, ValueMap& response) override;
    Routine startRace(ValueMap args, ValueMap& response) override;
    Routine endRace(ValueMap args, ValueMap& response) override;
    Routine claimReward(ValueMap args, ValueMap& response) override;
    Routine removeVehicleCooldown(ValueMap args, ValueMap& response) override;
    Routine claimFreeStamina(ValueMap& response) override;
    Routine syncStatus(ValueMap& response) override;

private:
    Routine Call(Request request, std::string errorPrefix, ValueMap& response);
    Line m_line;
    struct Asked {
        std::string request, id;
    };
    Asked m_unanswered;     // the last call to be paid, while the player may ask it again
    std::string m_givenUp;  // ids of those before it, while no answer shows that the service knows
};
