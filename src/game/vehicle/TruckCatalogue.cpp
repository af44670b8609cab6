/*
 * Loads the truck list in the constructor, tries every entry out on a throwaway Truck, and keeps
 * the raw values with a list of names in the same order. Describe looks a name up and writes the
 * value at that index into the caller's truck. Errors thrown while loading are logged and go no
 * further, so the program runs on with no known names.
 */
#include "game/vehicle/TruckCatalogue.h"

#include <algorithm>

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/scene/Resources.h"
#include "game/progression/StageInfo.h"
#include "game/progression/UnlockCriterion.h"
#include "game/vehicle/Truck.h"

// A part without its rows would be sold and change nothing.
static void CheckUpgrades(const std::string& file, const Value& truck) {
    const Value& lists = truck["upgradeData"]["upgradeLists"];
    // The position in upgradeLists counts as much as the name: list 0 must carry the name of part
    // 0 and exactly 14 rows. A mismatch is only logged, and the truck stays in the catalogue.
    for (int part = 0; part < Truck::k_numParts; ++part) {
        const std::string name = EnumName(static_cast<UpgradePart>(part));
        const Value& list = lists[static_cast<size_t>(part)];
        if (list["upgradePart"].AsText() == name && list["items"].Size() == Truck::k_sxMaxLevels) continue;
        LogError(file + ": " + truck["name"].AsText() + " needs " + std::to_string(Truck::k_sxMaxLevels) +
                 " upgrades of " + name + " as number " + std::to_string(part + 1) + " of its upgradeLists");
    }
}

TruckCatalogue::TruckCatalogue(World&) {
    const std::string file = FindAssetFile("data/trucks", ".json");
    try {
        const std::string text = ReadText(file);
        const Value read = ParseContentJson(text, file);
        if (const ValueList* trucks = read["trucks"].List()) m_trucks = *trucks;
        WithLines(text, file, [&] {
            for (size_t i = 0; i < m_trucks.size(); ++i) {
                Within("trucks[" + std::to_string(i) + "]", [&] {
                    RefuseUnknownKeys(TypeOf<Truck>(), m_trucks[i]);
                    Truck truck;
                    FromValue(truck, m_trucks[i]);
                    if (FindAssetFile(truck.m_name + "Truck", ".xml").empty())
                        throw TypeError("name", "there is no " + truck.m_name + "Truck.xml");
                });
            }
        });
        // Names are filled only after every entry has passed, so one bad entry leaves Has false
        // for all trucks.
        for (const Value& truck : m_trucks) {
            CheckUpgrades(file, truck);
            m_names.push_back(truck["name"].AsText());
        }
    } catch (const std::exception& error) {
        LogError(error.what());
    }
}

bool TruckCatalogue::Has(std::string_view name) const { return std::ranges::find(m_names, name) != m_names.end(); }

void TruckCatalogue::Describe(Truck& truck) const {
    const auto found = std::ranges::find(m_names, truck.m_name);
    if (found == m_names.end()) return LogWarning("trucks.json has no truck '" + truck.m_name + "'");
    FromValue(truck, m_trucks[static_cast<size_t>(found - m_names.begin())]);
}
