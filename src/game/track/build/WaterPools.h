#pragma once

#include <memory>
#include <vector>

#include "engine/base/Ref.h"
#include "game/track/build/TrackPool.h"

class BuoyancyEffector;
class Material;
class Mesh;
class MeshRenderer;
class Object;

// Pools in the dips of hills: water from shore to shore, and what lets loose
// things, the player's truck and antennas float in it.
class WaterPools : public TrackPool {
public:
    using TrackPool::TrackPool;
    bool Takes(const LevelSection& section) const override;
    void Build() override;
    void Unload() override;
    void UpdateBuoyancy();  // as the player's truck wants it

private:
    struct Slot {
        Ref<Object> instance;
        Ref<MeshRenderer> surface;
        Ref<BuoyancyEffector> truck, antenna;
    };
    void Place(int slot, int section) override;
    void Rotate(int slots) override;
    void FillSurface(Mesh& mesh, const LevelSection& section) const;

    std::vector<Slot> m_slots;
    std::shared_ptr<Material> m_water, m_mudWater;
};
