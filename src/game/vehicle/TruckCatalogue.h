#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Value.h"

class Truck;
class World;

// assets/data/trucks.json, read once: how each truck of the game is built, what
// it costs and what its upgrades add. `World::Service<TruckCatalogue>()`.
class TruckCatalogue {
public:
    explicit TruckCatalogue(World& world);

    const std::vector<std::string>& Names() const { return m_names; }  // in the order of the carousel
    bool Has(std::string_view name) const;
    void Describe(Truck& truck) const;  // fills in the one that its name means

private:
    std::vector<std::string> m_names;
    ValueList m_trucks;
};
