#include "game/vehicle/TruckLibrary.h"

#include <algorithm>

#include "engine/ui/DebugGui.h"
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
        if (truck->IsAvailableInCurrentGameState()) count += std::max(truck->UnlockedPrestigeLevel() + 1, 0);
    }
    return count;
}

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
        truck->SetUnlockedPrestigeLevel((second & bit) == bit ? 2 : (first & bit) == bit ? 1 : 0);
    }
}

// --- For developers

namespace {

// "Speed  - 3 +": the number after a press.
int Stepper(DebugGui& gui, const std::string& name, int value, int low, int high) {
    gui.BeginRow();
    gui.Label(name + " " + std::to_string(value));
    if (gui.Button("-")) --value;
    if (gui.Button("+")) ++value;
    gui.EndRow();
    return std::clamp(value, low, high);
}

}  // namespace

void TruckLibrary::RenderDebug() {
    auto& gui = GetWorld().Service<DebugGui>();
    const auto refresh = [] {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::RefreshContent,
                                         ValueList{ScreenNames::VehicleSelect, Value()});
    };
    const std::string state = EnumName(Game::State());
    for (const Ref<Truck>& reference : m_trucks) {
        Truck& truck = *reference;
        if (gui.Button(truck.Name())) truck.m_expandDebug = !truck.m_expandDebug;
        if (!truck.m_expandDebug) continue;

        if (gui.Button(truck.IsUnlocked() ? "Lock" : "Unlock")) {
            if (truck.IsUnlocked())
                truck.Lock();
            else
                truck.Unlock();
            refresh();
        }
        if (gui.Button((truck.IsAvailableInCurrentGameState() ? "Set Not Available in " : "Set Available in ") +
                       state)) {
            truck.m_availableGameStates ^= static_cast<int>(Game::State());
            refresh();
        }
        if (!truck.m_upgradeData) return gui.Label("No upgrade data for this truck.");
        for (int i = 0; i < Truck::k_numParts; ++i) {
            const auto part = static_cast<UpgradePart>(i);
            const int level = truck.CurrentUpgradeLevel(part) + 1;
            const int wanted = Stepper(gui, EnumName(part), level, 1, truck.MaxUpgradeLevel());
            if (wanted != level) truck.DebugSetUpgradeLevel(part, wanted - 1);
        }
        truck.SetUnlockedPrestigeLevel(
            Stepper(gui, "Unlocked Prestige Level", truck.UnlockedPrestigeLevel(), 0, k_numberPrestigeLevels));
        const int selected =
            Stepper(gui, "Selected Prestige Level", truck.SelectedPrestigeLevel(), 0, k_numberPrestigeLevels);
        if (selected != truck.SelectedPrestigeLevel()) truck.SetSelectedPrestigeLevel(selected);
    }
}
