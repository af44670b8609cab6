#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "engine/scene/Component.h"
#include "game/vehicle/VehicleType.h"

class StageInfo;
class Truck;

// All trucks of the game, in the order of the carousel: `Game::TruckLibrary()`.
class TruckLibrary : public Component {
public:
    static constexpr int k_numberPrestigeLevels = 2;

    std::vector<Ref<Truck>> m_trucks;  // those of trucks.json, unless a template gives others
    FIELDS_AFTER(Component, m_trucks)

    void Init();   // once the save is there
    void Reset();  // after another save took the place of the old one

    const std::vector<Ref<Truck>>& Trucks() const { return m_trucks; }
    Truck* DefaultTruck() const { return m_trucks.front().Get(); }
    Truck* GetTruck(std::string_view name) const;  // Micro when none bears it
    Truck* GetTruckByType(VehicleType vehicleType) const;
    Truck* GetTruckById(VehicleType id) const { return GetTruckByType(id); }
    int GetTruckID(std::string_view name) const;  // its place in the library; -1: none
    int NumberPrestigeLevels() const { return k_numberPrestigeLevels; }

    int NumOwnedVehicles() const;
    std::vector<Truck*> GetOwnedTrucks() const;  // all of them while none is owned
    Truck* GetPendingTruckUnlock() const;        // earned, but still locked; null when there is none

    // The carousel shows each available truck once for every prestige level reached.
    int NumberTrucksAvailable() const;
    Truck* GetAvailableTruckByIndex(int index, int& prestigeLevel) const;

    void PerformPrestigeUpgrade(VehicleType vehicleType, int prestigeLevelTarget);
    void SetStateFromServer(const Value& response);
    void RenderDebug();

    void OnWake() override;

private:
    std::array<Ref<Truck>, 11> m_truckLookup;  // by type
};

// Marks where a wheel carries its hub.
class HubSpawnPoint : public Component {};

// A list of stages, for templates.
class StageLibrary : public Component {
public:
    std::vector<Ref<StageInfo>> m_stages;
    FIELDS_AFTER(Component, m_stages)
};
