/*
 * Draws debug controls for the library's trucks and applies edits straight to the live objects. A
 * control is fed the truck's current value, returns what the user picked in the same call, and the
 * result goes back through the truck's own methods or fields. Changes to the lock and to
 * availability also send a refresh event naming the vehicle selection screen; changes to upgrade
 * and prestige levels don't.
 */
#include <cmath>

#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/shell/Game.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/debug/DebugPanel.h"
#include "ui/framework/ScreenNames.h"

DEBUG_SECTION(TruckLibrary, "Trucks", 90, &TruckLibrary::RenderDebug)

namespace {

constexpr float k_column = 100;

// The slider works in floats, so its answer is rounded to the nearest whole number: 2.6 becomes 3.
// Callers compare the result with the value they passed in to tell whether the user moved it.
int Chosen(DebugGui& gui, const std::string& name, int value, int low, int high) {
    gui.BeginRow();
    gui.Label(name, k_column);
    const float slid =
        gui.Slider(name, static_cast<float>(value), static_cast<float>(low), static_cast<float>(high), k_column);
    const int chosen = static_cast<int>(std::nearbyint(slid));
    gui.Label(std::to_string(chosen));
    gui.EndRow();
    return chosen;
}

}  // namespace

void TruckLibrary::RenderDebug() {
    auto& gui = GetWorld().Service<DebugGui>();
    const auto refresh = [] {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::RefreshContent,
                                         ValueList{ScreenNames::VehicleSelect, Value()});
    };
    for (const Ref<Truck>& reference : m_trucks) {
        Truck& truck = *reference;
        if (!DebugPanel::BeginEntry(gui, truck.Name(), truck.m_expandDebug)) continue;

        const bool isUnlocked = truck.IsUnlocked();
        if (gui.Button(isUnlocked ? "Lock" : "Unlock")) {
            if (isUnlocked)
                truck.Lock();
            else
                truck.Unlock();
            refresh();
        }
        const bool isAvailable = truck.IsAvailableInCurrentGameState();
        if (gui.Button((isAvailable ? "Set Not Available in " : "Set Available in ") + EnumName(Game::State()))) {
            // Flips the current state's bit and leaves the others alone: 0101 with state 0100
            // becomes 0001, and a second press brings it back.
            truck.m_availableGameStates ^= static_cast<int>(Game::State());
            refresh();
        }
        if (!truck.m_upgradeData) {
            gui.Label("No upgrade data for this truck.");
            return gui.End();
        }
        for (int i = 0; i < Truck::k_numParts; ++i) {
            const auto part = static_cast<UpgradePart>(i);
            // Levels count from 0 in the truck but from 1 on the slider: a stored 2 shows as 3,
            // and picking 4 stores 3.
            const int level = truck.CurrentUpgradeLevel(part) + 1;
            const int wanted = Chosen(gui, EnumName(part), level, 1, truck.MaxUpgradeLevel());
            if (wanted != level) truck.DebugSetUpgradeLevel(part, wanted - 1);
        }
        const auto prestige = [&](const char* name, int level) {
            return Chosen(gui, name, level, 0, k_numberPrestigeLevels);
        };
        truck.SetUnlockedPrestigeLevel(prestige("Unlocked Prestige Level", truck.UnlockedPrestigeLevel()));
        const int selected = prestige("Selected Prestige Level", truck.SelectedPrestigeLevel());
        if (selected != truck.SelectedPrestigeLevel()) truck.SetSelectedPrestigeLevel(selected);
        gui.End();
    }
}
