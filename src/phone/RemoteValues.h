#pragma once

#include <functional>
#include <string>

#include "engine/base/OrderedMap.h"

// Values that the game's makers change from afar. Fetching brings them to the
// phone, activating makes them count; the active ones are kept for the next
// start. Here they are `remoteConfiguration` of assets/data/economy.json, which
// the game brings along for the time before its first fetch, and a file
// remote-values.json in the phone's folder replaces single ones:
//
//   { "UpgradeCostMultiplier": 0.1, "Buggy.TopSpeed": 2100 }
class RemoteValues {
public:
    using Texts = OrderedMap<std::string, std::string>;  // by key

    virtual ~RemoteValues() = default;
    // Values that were fetched less than `cacheExpiry` seconds ago are good enough, and stay.
    virtual void Fetch(std::function<void(bool isDone)> onEnd, double cacheExpiry = 0) = 0;
    virtual void Activate(std::function<void()> onEnd) = 0;
    virtual const Texts& Active() = 0;
};
