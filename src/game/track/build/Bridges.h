#pragma once

#include <array>
#include <vector>

#include "engine/base/Ref.h"
#include "game/track/Level.h"
#include "game/track/build/TrackPool.h"

class CrumbleBridgeSection;
class EdgeCollider;
class Object;
class RopeBridgeSection;

float BridgeOffset(const Level& level);  // metres between a rim and the end of a bridge

// The two rims of a ravine, and the line below them that ends a run.
class Ravines : public TrackPool {
public:
    using TrackPool::TrackPool;
    bool Takes(const LevelSection& section) const override;
    void Build() override;
    void Unload() override;

private:
    struct Slot {
        Ref<Object> near, far;
        Ref<EdgeCollider> death;
    };
    void Place(int slot, int section) override;
    void Rotate(int slots) override;
    std::vector<Slot> m_slots;
};

// Bridges of many pieces, one row for each lane. A row has as many as the
// longest of the track needs; what a shorter one leaves over sleeps.
template <class Plank>
class PlankBridges : public TrackPool {
public:
    using TrackPool::TrackPool;
    void Build() override;
    void Unload() override;
    void Restart() override;

    using Planks = std::vector<Ref<Plank>>;
    struct Row {
        int section = -1;
        std::array<Planks, 2> lanes;  // player, opponent
    };
    const std::vector<Row>& Rows() const { return m_rows; }

protected:
    virtual Object* FindModel() const = 0;  // null, and a warning, when there is no fit one
    virtual int PlanksFor(const LevelSection& section) const = 0;
    virtual void Join(Planks&) const {}
    virtual void Lay(const Planks& planks, const LevelSection& section, float z) const = 0;

private:
    void Place(int slot, int section) override;
    void Rotate(int slots) override;
    std::vector<Row> m_rows;
};

// Planks that hang between two hidden ones, hinge to hinge.
class RopeBridges : public PlankBridges<RopeBridgeSection> {
public:
    using PlankBridges::PlankBridges;
    bool Takes(const LevelSection& section) const override;
    void Relax() override;  // those that a truck comes to: they were laid stiff, or they would swing for seconds

private:
    Object* FindModel() const override;
    int PlanksFor(const LevelSection& section) const override;
    void Join(Planks& planks) const override;
    void Lay(const Planks& planks, const LevelSection& section, float z) const override;
};

// Loose pieces that fall after a truck has touched them.
class CrumbleBridges : public PlankBridges<CrumbleBridgeSection> {
public:
    using PlankBridges::PlankBridges;
    bool Takes(const LevelSection& section) const override;
    void Activate(const Level::Window& ofPlayer, const Level::Window& ofGhost) const;

private:
    Object* FindModel() const override;
    int PlanksFor(const LevelSection& section) const override;
    void Lay(const Planks& planks, const LevelSection& section, float z) const override;
};
