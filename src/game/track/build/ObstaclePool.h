#pragma once

#include <optional>
#include <vector>

#include "engine/base/Ref.h"
#include "game/track/LevelSection.h"
#include "game/track/build/TrackPool.h"

class Object;

// What sets one kind of obstacle apart; all the rest is alike. The table is in the .cpp.
struct ObstacleKind {
    LevelSection::LevelSectionType type;
    const char* thing;    // end of the template's name: "TropicalSeeSaw"
    const char* missing;  // logged with that name when there is none
    // Hands the section's settings to the instance, which is asleep meanwhile.
    void (*setUp)(Level& level, Object& instance, const LevelSection& section, int index) = nullptr;
    std::optional<LevelSection::LoopType> loop = {};
    std::optional<LevelSection::BridgeType> bridge = {};
    bool isSingle = false;  // one stands for all, on the first of them
};

// The instances of one kind of obstacle. Each wakes in its starting state
// whenever it is activated, so moving one also resets it.
class ObstaclePool : public TrackPool {
public:
    ObstaclePool(Level& level, const ObstacleKind& kind) : TrackPool(level), m_kind(kind) {}
    static const std::vector<ObstacleKind>& Kinds();  // in building order

    const ObstacleKind& Kind() const { return m_kind; }
    const std::vector<Ref<Object>>& Instances() const { return m_instances; }  // in track order

    bool Takes(const LevelSection& section) const override;
    void Build() override;
    void Unload() override;
    void Restart() override;

private:
    void Place(int slot, int section) override;
    void Rotate(int slots) override;

    const ObstacleKind& m_kind;
    std::vector<Ref<Object>> m_instances;
};
