#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/device/DeviceBridge.h"
#include "engine/device/HostInfo.h"

class World;

ENUM(Reachability, None, Wifi, Carrier)

// The phone around the game: `world.Service<Device>()`. What never changes
// during a run stands in TheHost().
class Device {
public:
    explicit Device(World& world);
    Device(const Device&) = delete;
    Device& operator=(const Device&) = delete;

    // --- The system. A machine without a display gets the headless bridge.
    DeviceBridge& Bridge();
    void SetBridge(std::unique_ptr<DeviceBridge> bridge) { m_bridge = std::move(bridge); }

    // Runs it in a later frame, on the main thread.
    void Later(std::function<void()> action) { m_later.push_back(std::move(action)); }

    // --- The network, as phone/Network.h tells it
    Reachability GetReachability() const { return m_reachability; }
    bool IsOnline() const { return m_reachability != Reachability::None; }
    void SetReachability(Reachability reachability) { m_reachability = reachability; }
    // For what has failed without one: runs it as soon as there is a network, at the earliest in the next frame.
    void OnceOnline(std::function<void()> action) { m_onceOnline.push_back(std::move(action)); }

    bool HasDisplay() const;  // somebody can look and press

    // --- Figures, in bytes; 0 when the machine doesn't tell
    uint64_t FreeMemory() const;
    uint64_t ProcessMemory() const;
    uint64_t FreeStorage() const;
    uint64_t TotalStorage() const;

    // --- Ids, made once per install
    std::string AdvertisingId() const;  // all zeros when the player limits tracking
    std::string AppSetId() const;
    bool m_isTrackingLimited = false;
    bool m_areNotificationsAllowed = true;

private:
    void Update();

    std::unique_ptr<DeviceBridge> m_bridge;
    std::vector<std::function<void()>> m_later, m_onceOnline;
    Reachability m_reachability = Reachability::Wifi;
};
