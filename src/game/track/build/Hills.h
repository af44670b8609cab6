#pragma once

#include <array>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "engine/base/Ref.h"
#include "game/track/Level.h"
#include "game/track/build/GroundMesh.h"
#include "game/track/build/Roadside.h"
#include "game/track/build/TrackPool.h"

class AreaEffector;
class EdgeCollider;
class MeshRenderer;
struct PhysicsMaterial;

// The hills: for each a mesh, a line to drive on for either truck, and over
// sand, snow and mud a second line that slows what crosses it.
//
// More than three slots where hills are short: ground must never appear in sight.
class Hills : public TrackPool {
public:
    using TrackPool::TrackPool;

    bool Takes(const LevelSection& section) const override;
    void LoadSurfaces();  // before Build
    void Build() override;
    void Unload() override;
    void UpdatePhysics();  // after another truck was loaded

    // Of the start line and other ground: the player's friction depends on his truck.
    const std::shared_ptr<PhysicsMaterial>& SurfaceMaterial(LevelSection::SurfaceType surface, bool isPlayers) const;

    Level::Window Shown() const;                // from where to where there is ground
    static constexpr float k_asleepAtEnds = 5;  // metres of it; no prop wakes there

    // The line to drive on, in the world.
    std::vector<Vec2> GroundLine(int section) const;

private:
    struct Slot {
        int section = -1;
        Ref<MeshRenderer> mesh, roadside;
        // First for props and the ghost, then for the player's truck.
        std::array<Ref<EdgeCollider>, 2> ground, layer;
        std::array<Ref<AreaEffector>, 2> drag;
    };
    Slot MakeSlot() const;
    int StreamedSlots() const override { return m_needed; }
    int CountNeeded() const;
    int FirstFor(int current) const override;
    void Place(int slot, int section) override;
    void Rotate(int slots) override;
    void Placed() override { UpdatePhysics(); }

    void Draw(const Slot& slot);
    const std::shared_ptr<Material>& MaterialOf(int section);
    void FindColumns(int section);
    void LayLines(const Slot& slot);
    void Raise(std::vector<Vec2>& line, int section) const;  // by the thickness of its layer

    std::vector<Slot> m_slots;
    Roadside m_roadside;
    int m_needed = 3;
    std::vector<GroundColumn> m_columns;  // both kept for their memory
    std::vector<float> m_billboards;      // x of those beside the hill that is drawn
    std::map<std::pair<LevelSection::SurfaceType, int>, std::shared_ptr<Material>>
        m_materials;  // with the surface before
    static constexpr size_t k_surfaces = 5;
    std::array<std::shared_ptr<PhysicsMaterial>, k_surfaces> m_surfaces, m_playersSurfaces;
    bool m_isOnSnow = false;  // the player's truck drives on top of it
};
