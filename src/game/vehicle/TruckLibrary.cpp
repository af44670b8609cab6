/*
 * Keeps one Truck object per vehicle and finds them by name, type or place in the carousel. OnWake
 * fills the list, and Init then builds the table by type, so lookups by type find nothing before
 * Init. A truck's index in the list is also its ID, so the order must not change after that.
 * Ownership and prestige are asked of the trucks themselves, and the server's answer overwrites
 * their prestige levels.
 */
#include "game/vehicle/TruckLibrary.h"

#include <algorithm>

#include "foundation/EventRouter.h"
#include "foundation/ResourceManager.h"
#include "foundation/ResponseHelper.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckCatalogue.h"
#include "game/vehicle/TruckController.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/ScreenNames.h"

COMPONENT(TruckLibrary)
COMPONENT(HubSpawnPoint)
COMPONENT(StageLibrary)

void TruckLibrary::OnWake() {
    // A list that a template has already filled is kept as it is.
    if (!m_trucks.empty()) return;
    for (const std::string& name : GetWorld().Service<TruckCatalogue>().Names()) {
        Object& object = Object::Create(name, {.parent = &GetObject()});
        m_trucks.push_back(&object.Add<Truck>([&](Truck& truck) { truck.m_name = name; }));
    }
}

void TruckLibrary::Init() {
    m_truckLookup = {};
    for (size_t i = 0; i < m_trucks.size(); ++i) {
        Truck& truck = *m_trucks[i];
        const auto type = static_cast<size_t>(truck.Type());
        // A type outside the table is left out; a negative one turns into a huge number and fails
        // the same test. If two trucks share a type, the later one wins.
        if (type < m_truckLookup.size()) m_truckLookup[type] = &truck;
        truck.Init(static_cast<int>(i));
        ResourceManager::LoadResource<TruckController>(truck.Name() + "Truck",
                                                       true);  // so that the first race starts at once
    }
}

void TruckLibrary::Reset() {
    for (const Ref<Truck>& truck : m_trucks) truck->Reset();
}

// --- Finding one

Truck* TruckLibrary::GetTruck(std::string_view name) const {
    int place = GetTruckID(name);
    if (place < 0) {
        VorlaCore::LogWarning("Truck not found in library: " + std::string(name));
        // An unknown name falls back to the default truck, so null comes back only if that one is
        // missing too.
        place = GetTruckID(Truck::k_defaultTruckType);
    }
    return place < 0 ? nullptr : m_trucks[static_cast<size_t>(place)].Get();
}

int TruckLibrary::GetTruckID(std::string_view name) const {
    const auto found = std::ranges::find_if(m_trucks, [&](const Ref<Truck>& truck) { return truck->Name() == name; });
    return found == m_trucks.end() ? -1 : static_cast<int>(found - m_trucks.begin());
}

Truck* TruckLibrary::GetTruckByType(VehicleType vehicleType) const {
    const auto type = static_cast<size_t>(vehicleType);
    return type < m_truckLookup.size() ? m_truckLookup[type].Get() : nullptr;
}

// --- What the player owns

int TruckLibrary::NumOwnedVehicles() const {
    return static_cast<int>(
        std::ranges::count_if(m_trucks, [](const Ref<Truck>& truck) { return truck->IsUnlocked(); }));
}

std::vector<Truck*> TruckLibrary::GetOwnedTrucks() const {
    const bool ownsAny = NumOwnedVehicles() > 0;
    std::vector<Truck*> owned;
    for (const Ref<Truck>& truck : m_trucks) {
        if (!ownsAny || truck->IsUnlocked()) owned.push_back(truck.Get());
    }
    return owned;
}

Truck* TruckLibrary::GetPendingTruckUnlock() const {
    const auto found =
        std::ranges::find_if(m_trucks, [](const auto& truck) { return !truck->IsUnlocked() && truck->CanUnlock(); });
    return found == m_trucks.end() ? nullptr : found->Get();
}

int TruckLibrary::NumberTrucksAvailable() const {
    int count = 0;
    for (const Ref<Truck>& truck : m_trucks) {
        // Level 2 counts three times, for levels 0, 1 and 2. A level of -1 counts as nothing.
        if (truck->IsAvailableInCurrentGameState()) count += std::max(truck->UnlockedPrestigeLevel() + 1, 0);
    }
    return count;
}

// Must walk the trucks just as NumberTrucksAvailable counts them. If the first truck has level 2
// and the second level 0, indices 0 to 2 are the first truck; index 3 becomes 0 after taking off 3
// and gives the second. A negative index gives the first available truck at level 0, one past the
// end gives null.
Truck* TruckLibrary::GetAvailableTruckByIndex(int index, int& prestigeLevel) const {
    prestigeLevel = 0;
    for (const Ref<Truck>& truck : m_trucks) {
        if (!truck->IsAvailableInCurrentGameState()) continue;
        if (index < 0) return truck.Get();
        if (index <= truck->UnlockedPrestigeLevel()) {
            prestigeLevel = index;
            return truck.Get();
        }
        index -= std::max(truck->UnlockedPrestigeLevel() + 1, 0);
    }
    return nullptr;
}

void TruckLibrary::PerformPrestigeUpgrade(VehicleType vehicleType, int prestigeLevelTarget) {
    for (const Ref<Truck>& truck : m_trucks) {
        if (truck->Type() == vehicleType) truck->SetUnlockedPrestigeLevel(prestigeLevelTarget);
    }
}

void TruckLibrary::SetStateFromServer(const Value& response) {
    const ResponseHelper user(ResponseHelper(response).GetDictionary("user"));
    const int first = user.GetInt("vehiclesPrestiged1", 0), second = user.GetInt("vehiclesPrestiged2", 0);
    for (const Ref<Truck>& truck : m_trucks) {
        const int bit = truck->UnlockID();
        // Each truck has its bit in both masks, and the higher level is tested first. With bit 4,
        // masks of 6 and 2 give level 1. A truck in neither mask falls back to 0, even if it had
        // more before.
        truck->SetUnlockedPrestigeLevel((second & bit) == bit ? 2 : (first & bit) == bit ? 1 : 0);
    }
}
