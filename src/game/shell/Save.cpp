/*
 * Gives a new save its starting values, makes stage and truck records on demand, derives progress
 * from them and compares a local copy with the server's by version and device.
 */
#include "game/shell/Save.h"

#include "engine/base/Random.h"

COMPONENT(SaveManager)

Save::Save()
    : m_offerExpiry(DateTime::From(
          {.year = 9999, .month = 12, .day = 31, .hour = 23, .minute = 59, .second = 59, .fraction = 9'999'999})),
      m_uiCohort(TheRandom().Int(1, 10)),
      m_ironsourceABGroup(TheRandom().Int(0, 2) ? "ABgroup1" : "ABgroup0") {}

namespace {

template <class Map, class Key>
auto FindOrMake(Map& map, Key key) {
    // A reference into the map: a missing key gets an empty pointer here, and the new record
    // assigned to it stays in the map.
    auto& record = map[key];
    if (!record) record = std::make_shared<typename Map::mapped_type::element_type>();
    return record;
}

}  // namespace

std::shared_ptr<StageSaveData> Save::GetDataForStage(int32_t stageId) { return FindOrMake(m_stageData, stageId); }

std::shared_ptr<TruckSaveData> Save::GetDataForTruck(VehicleType type) { return FindOrMake(m_truckData, type); }

int32_t Save::CountNumLevelsUnlocked() const {
    int32_t count = 0;
    for (const auto& [id, stage] : m_stageData) count += stage && stage->m_isUnlocked;
    return count;
}

int32_t Save::CountNumTrucksUnlocked() const {
    int32_t count = 0;
    for (const auto& [type, truck] : m_truckData) {
        // A truck unlocked up to prestige 2 counts as 3: its base form and two prestige levels.
        if (truck && truck->m_isUnlocked) count += truck->m_unlockedPrestige + 1;
    }
    return count;
}

bool Save::HasProgress() const {
    return m_metresTravelled > 0 || m_numProductsPurchased > 0 || CountNumTrucksUnlocked() > 1;
}

bool Save::ConflictCheck(Save& local, const Save& server) {
    // Equal versions agree. With local 7, server 8 from this device only raises local to 8; server
    // 8 from another device, or server 9, is a conflict.
    if (server._version != local._version + 1) return server._version != local._version;
    if (server._deviceId != local._deviceId) return true;
    ++local._version;
    return false;
}
