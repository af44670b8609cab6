#pragma once

#include "engine/base/Value.h"
#include "engine/scene/Routine.h"

// The tournament service, as the game calls it. Each call is a routine that
// fills `response`, an empty map that must outlive it. A call that failed leaves
// "errorCode" and "errormessage" there; whatever else there is, succeeded.
//
// docs/tournaments.md lists what goes over the wire.
class IMPNetworkInterface {
public:
    virtual ~IMPNetworkInterface() = default;
    virtual Routine sync(ValueMap& response) = 0;  // season, challenge, table
    virtual Routine refreshOpponent(ValueMap args, ValueMap& response) = 0;
    virtual Routine startRace(ValueMap args, ValueMap& response) = 0;
    virtual Routine endRace(ValueMap args, ValueMap& response) = 0;
    virtual Routine claimReward(ValueMap args, ValueMap& response) = 0;
    virtual Routine removeVehicleCooldown(ValueMap args, ValueMap& response) = 0;
    virtual Routine claimFreeStamina(ValueMap& response) = 0;
    virtual Routine syncStatus(ValueMap& response) = 0;  // whether there is a season at all

    // Whether no other try will help. One does when the service was busy, or the log-in had run out.
    static bool IsRefused(const ValueMap& response) {
        const int32_t error = Value(response)["errorCode"].AsInt();
        return error >= 400 && error < 500 && error != 401 && error != 408 && error != 429;
    }
};
