#include "game/track/build/ObstaclePool.h"

#include <algorithm>

#include "game/track/Environments.h"
#include "game/track/Level.h"

namespace {

using Section = LevelSection;
using SectionType = LevelSection::LevelSectionType;
using LoopType = LevelSection::LoopType;

}  // namespace

const std::vector<ObstacleKind>& ObstaclePool::Kinds() {
    static const std::vector<ObstacleKind> kinds{
        {.type = SectionType::FinishLine, .thing = "FinishLine", .warning = "No finish line found with name ", .isSingle = true},
        {SectionType::Loop, "Loop", "No loop found with name ", nullptr, LoopType::Standard},
        {SectionType::Loop, "LoopSplit", "No loop found with name ", nullptr, LoopType::Split},
        {SectionType::Loop, "LoopDouble", "No loop found with name ", nullptr, LoopType::Double},
        {SectionType::Booster, "Booster", "No booster found with name "},
        {SectionType::FlipFlaps, "FlipFlaps", "No flip flaps found with name "},
        {SectionType::Switchback, "Switchback", "No switchback found with name "},
        {SectionType::SeeSaw, "SeeSaw", "No see saw found with name "},
        {SectionType::PowerPulley, "PowerPulley", "No Power Pulley found with name "},
        {SectionType::BoulderBash, "BoulderBash", "No Boulder Bash found with name "},
        {SectionType::SeeSawSmash, "SeeSawSmash", "No See Saw Smash found with name "},
        {SectionType::WreckingBall, "WreckingBall", "No Wrecking Ball found with name "},
        {SectionType::DoorDrop, "DoorDrop", "No Door Drop found with name "},
        {SectionType::Catapult, "Catapult", "No Catapult found with name "},
        {SectionType::Checkpoint, "Checkpoint", "No Checkpoint found with name "},
    };
    return kinds;
}

bool ObstaclePool::Takes(const LevelSection& section) const {
    return section.m_type == m_kind.type && (!m_kind.loop || section.m_loopType == *m_kind.loop);
}

void ObstaclePool::Build() {
    const Object* model = LoadOfEnvironment<Object>(m_level.m_environmentType, m_kind.thing);
    if (!model) return m_level.GiveUp(m_kind.warning + EnumName(m_level.m_environmentType) + m_kind.thing + ".");
    for (int i = 0; i < (m_kind.isSingle ? 1 : SlotCount()); ++i) {
        Object& made = Clone(*model, {.position = Vec3(0)});
        made.SetTag("LevelAsset");
        m_instances.push_back(&made);
    }
    if (!IsStreamed()) PlaceAll();
}

void ObstaclePool::Unload() {
    for (const Ref<Object>& instance : m_instances) DestroyNow(instance.Get());
    m_instances.clear();
    PlaceAnew();
}

void ObstaclePool::Restart() {
    for (const Ref<Object>& instance : m_instances) {
        instance->SetActive(false);
        instance->SetActive(true);
    }
}

void ObstaclePool::Place(int slot, int index) {
    if (static_cast<size_t>(slot) >= m_instances.size()) return;  // further finish lines
    Object& instance = *m_instances[static_cast<size_t>(slot)];
    const LevelSection& section = *m_level.FindSection(index);
    instance.SetActive(false);
    if (m_kind.setUp) m_kind.setUp(m_level, instance, section, index);
    instance.SetPosition(section.m_startPos);
    instance.SetActive(true);
}

void ObstaclePool::Rotate(int slots) {
    std::rotate(m_instances.begin(), slots > 0 ? m_instances.begin() + slots : m_instances.end() + slots, m_instances.end());
}
