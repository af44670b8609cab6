/*
 * Clones the environment's template for one kind of obstacle and moves the clones between the
 * sections of that kind. The table of kinds gives the template's name, which sections count, and a
 * function that hands a section's settings to a clone. Build makes the clones, and the base class
 * then decides which slot stands on which section and calls Place and Rotate. Place puts a clone
 * to sleep, moves it, sets it up and wakes it, so the new settings are there before it starts.
 */
#include "game/track/build/ObstaclePool.h"

#include <algorithm>

#include "engine/physics/Collider.h"
#include "game/track/Environments.h"
#include "game/track/Level.h"
#include "game/track/build/Bridges.h"
#include "game/track/obstacles/BoosterSection.h"
#include "game/track/obstacles/BoulderBashSection.h"
#include "game/track/obstacles/CarCrushingSection.h"
#include "game/track/obstacles/CatapultSection.h"
#include "game/track/obstacles/CheckpointSection.h"
#include "game/track/obstacles/DrawBridgeSection.h"
#include "game/track/obstacles/LoopSection.h"
#include "game/track/obstacles/PlatformBridgeSection.h"
#include "game/track/obstacles/WreckingBallSection.h"

namespace {

using SectionType = LevelSection::LevelSectionType;
using LoopType = LevelSection::LoopType;

// Serves switchbacks too, as their row in the table names this function. An instance without a
// LoopSection is left as it is.
void SetUpLoop(Level&, Object& instance, const LevelSection& section, int) {
    if (LoopSection* loop = instance.Find<LoopSection>()) {
        loop->m_startPos = section.m_startPos;
        loop->m_endPos = section.m_endPos;
    }
}

// Copies the settings to every drawbridge below the instance. Inactive ones have to be included,
// because Place has put the instance to sleep by the time this runs.
void SetUpDrawbridge(Level&, Object& instance, const LevelSection& section, int) {
    for (DrawBridgeSection* bridge : instance.FindAllInChildren<DrawBridgeSection>(Inactive::Include)) {
        bridge->m_openingTime = section.m_openingTime;
        bridge->m_openTime = section.m_openTime;
        bridge->m_closingTime = section.m_closingTime;
        bridge->m_closedTime = section.m_closedTime;
        bridge->m_length = section.m_drawbridgeLength;
        bridge->m_hingeFromRight = section.m_hingeFromRight;
        bridge->m_startOpen = section.m_startOpen;
        bridge->m_waitForTrigger = section.m_waitForTrigger;
        bridge->m_openAngle = section.m_openAngle;
        bridge->m_triggerDistance = section.m_triggerDistance;
        bridge->m_instantRotate = section.m_instantRotate;
        bridge->m_breakForce = section.m_breakForce;
        // A line across the track, as high as any jump, wakes it.
        if (EdgeCollider* trigger = bridge->Find<EdgeCollider>()) {
            // The same distance goes to the bridge and to its collider. Both points share this x,
            // which makes the line upright.
            const float x = section.m_triggerDistance;
            trigger->SetPoints({{x, 500}, {x, -500}});
        }
    }
}

void SetUpCatapult(Level&, Object& instance, const LevelSection& section, int) {
    CatapultSection* catapult = instance.Find<CatapultSection>();
    if (!catapult) return;
    catapult->m_chargeRate = section.m_catapultChargeRate;
    catapult->m_launchForceMin = section.m_catapultLaunchForceMin;
    catapult->m_launchForceMax = section.m_catapultLaunchForceMax;
    catapult->m_launchAngle = section.m_catapultLaunchAngle;
}

// Replaces the position that Place has just set, so it has to run after that. The offset is taken
// off at both ends: with an offset of 2, a ravine 20 wide gets a platform that begins 2 further on
// and is 16 long.
void SetUpPlatform(Level& level, Object& instance, const LevelSection& section, int) {
    const float offset = BridgeOffset(level);
    instance.SetPosition(section.m_startPos + Vec3(offset, section.m_platformOffset, 0));
    if (auto* platform = instance.Find<PlatformBridgeSection>())
        platform->SetLength(section.m_ravineWidth - 2 * offset);
}

}  // namespace

// The table is built at the first call and lives until the program ends. A pool holds just a
// reference to its kind, so a row must neither move nor go away while a pool uses it.
const std::vector<ObstacleKind>& ObstaclePool::Kinds() {
    static const std::vector<ObstacleKind> kinds{
        {.type = SectionType::FinishLine,
         .thing = "FinishLine",
         .missing = "No finish line found with name ",
         .isSingle = true},
        {SectionType::CarCrushing, "CarCrushing", "No car crushing tile found with name ",
         [](Level&, Object& instance, const LevelSection& section, int) {
             if (auto* cars = instance.Find<CarCrushingSection>()) cars->SetConfiguration(section.m_configID);
         }},
        {.type = SectionType::Ravine,
         .thing = "BridgePlatform",
         .missing = "No platform bridge section found with name ",
         .setUp = SetUpPlatform,
         .bridge = LevelSection::BridgeType::Platform},
        {SectionType::Drawbridge, "Drawbridge", "No drawbridge found with name ", SetUpDrawbridge},
        {SectionType::Loop, "Loop", "No loop found with name ", SetUpLoop, LoopType::Standard},
        {SectionType::Loop, "LoopSplit", "No loop found with name ", nullptr, LoopType::Split},
        {SectionType::Loop, "LoopDouble", "No loop found with name ", SetUpLoop, LoopType::Double},
        {SectionType::Booster, "Booster", "No booster found with name ",
         [](Level&, Object& instance, const LevelSection& section, int) {
             if (auto* booster = instance.Find<BoosterSection>()) booster->SetBoostForce(section.m_boostForce);
         }},
        {SectionType::FlipFlaps, "FlipFlaps", "No flip flaps found with name "},
        {SectionType::Switchback, "Switchback", "No switchback found with name ", SetUpLoop},
        {SectionType::SeeSaw, "SeeSaw", "No see saw found with name "},
        {SectionType::PowerPulley, "PowerPulley", "No Power Pulley found with name "},
        {SectionType::BoulderBash, "BoulderBash", "No Boulder Bash found with name ",
         [](Level&, Object& instance, const LevelSection& section, int) {
             if (auto* bash = instance.Find<BoulderBashSection>())
                 bash->SetRavineWidth(section.m_boulderBashRavineWidth);
         }},
        {SectionType::SeeSawSmash, "SeeSawSmash", "No See Saw Smash found with name "},
        {SectionType::WreckingBall, "WreckingBall", "No Wrecking Ball found with name ",
         [](Level&, Object& instance, const LevelSection& section, int) {
             if (auto* ball = instance.Find<WreckingBallSection>())
                 ball->m_triggerDistance = section.m_wreckingBallTriggerDistance;
         }},
        {SectionType::DoorDrop, "DoorDrop", "No Door Drop found with name "},
        {SectionType::Catapult, "Catapult", "No Catapult found with name ", SetUpCatapult},
        {SectionType::Checkpoint, "Checkpoint", "No Checkpoint found with name ",
         [](Level& level, Object& instance, const LevelSection& section, int index) {
             // The one row that uses the index: the surface is looked up by the section's place in
             // the track.
             auto* gate = instance.Find<CheckpointSection>();
             if (gate) gate->SetSurfaceType(level.GetSurfaceTypeID(index), section.m_startCap, section.m_endCap);
         }},
    };
    return kinds;
}

// A row without a loop or bridge type takes every section of its type. The three loop rows share
// one type and are told apart by the loop type alone; the ravine row passes over ravines whose
// bridge is not a platform.
bool ObstaclePool::Takes(const LevelSection& section) const {
    return section.m_type == m_kind.type && (!m_kind.loop || section.m_loopType == *m_kind.loop) &&
           (!m_kind.bridge || section.m_bridgeType == *m_kind.bridge);
}

// Needs m_sections filled, as the number of clones comes from it. Without a template it gives up
// with a message such as "No loop found with name TropicalLoop." and makes no clones.
void ObstaclePool::Build() {
    const Object* model = LoadOfEnvironment<Object>(m_level.m_environmentType, m_kind.thing);
    if (!model) return m_level.GiveUp(m_kind.missing + EnumName(m_level.m_environmentType) + m_kind.thing + ".");
    for (int i = 0; i < (m_kind.isSingle ? 1 : SlotCount()); ++i) {
        Object& made = Clone(*model, {.position = Vec3(0)});
        made.SetTag("LevelAsset");
        m_instances.push_back(&made);
    }
    // A streamed pool isn't placed here: its first Stream does that, once it is known where the
    // player is.
    if (!IsStreamed()) PlaceFrom(0);
}

// Clones are destroyed through the list, so that has to happen before it is cleared. PlaceAnew
// makes the base forget its position; otherwise Stream could find the player where he was and
// leave newly built clones unplaced.
void ObstaclePool::Unload() {
    for (const Ref<Object>& instance : m_instances) DestroyNow(instance.Get());
    m_instances.clear();
    PlaceAnew();
}

// Switching each instance off and on brings back its starting state. Position and settings stay,
// since Place isn't involved.
void ObstaclePool::Restart() {
    for (const Ref<Object>& instance : m_instances) {
        instance->SetActive(false);
        instance->SetActive(true);
    }
}

// The index is a place in the whole track, not in m_sections.
void ObstaclePool::Place(int slot, int index) {
    if (static_cast<size_t>(slot) >= m_instances.size()) return;  // further finish lines
    Object& instance = *m_instances[static_cast<size_t>(slot)];
    const LevelSection& section = *m_level.FindSection(index);
    instance.SetActive(false);
    instance.SetPosition(section.m_startPos);
    // Comes after the move, because a set-up function may correct the position, and before waking,
    // because an obstacle starts with what it finds then.
    if (m_kind.setUp) m_kind.setUp(m_level, instance, section, index);
    instance.SetActive(true);
}

// Keeps the list in track order after the base has moved one instance to the other end. With 1, a
// b c becomes b c a; with -1 it becomes c a b.
void ObstaclePool::Rotate(int slots) {
    std::rotate(m_instances.begin(), slots > 0 ? m_instances.begin() + slots : m_instances.end() + slots,
                m_instances.end());
}
