// Coins, fuel cans and props are made once with each track and only moved while
// the race runs.

#include "engine/scene/Object.h"
#include "foundation/ResourceManager.h"
#include "game/track/Level.h"
#include "game/track/pickups/CoinObject.h"
#include "game/track/pickups/FuelObject.h"
#include "game/track/props/PropObject.h"
#include "platform/logging/VorlaLoggingController.h"

namespace {

// Clones one template a fixed number of times. A template that is missing or lacks the component
// gives an empty pool, so callers must not count on the size they asked for.
template <class T>
std::vector<Ref<T>> MakePool(const std::string& name, int size, const char* complaint) {
    const Object* source = ResourceManager::LoadResource<Object>(name);
    if (!source) return {};
    // Checked once on the template, so that the clones need no check of their own.
    if (!source->Find<T>()) {
        VorlaLoggingController::LogWarning(complaint);
        return {};
    }
    std::vector<Ref<T>> pool;
    for (int i = 0; i < size; ++i) {
        Object& made = Clone(*source, {.position = Vec3(0)});
        made.SetTag("LevelAsset");
        // Clones wait at the origin, inactive, until they are needed.
        made.SetActive(false);
        pool.push_back(made.Find<T>());
    }
    return pool;
}

// Makes one prop for one lane. The record may be null, and then the template's own trigger and
// wind values stand.
PropObject* MakeProp(const Object& source, Vec3 position, PlayerType lane, const LevelSection::Prop* record) {
    Object& made = Clone(source, {.position = position,
                                  .rotation = FromEuler({0, 0, record ? record->m_rotation : 0}),
                                  .prepare = [](Object& object) { object.SetTag("LevelAsset"); }});
    PropObject* prop = made.Find<PropObject>();
    if (!prop) return nullptr;
    prop->SetPlayerType(lane);
    // An opponent's prop without a record is always mirrored, one with a record only if its
    // template asks for it.
    const bool isMirrored = lane == PlayerType::Opponent && (!record || prop->m_invertForOpponent);
    if (isMirrored) made.SetLocalScale({1, 1, -1});
    // Lane and record must be in place before EnableRendering below: that call runs the prop's
    // one-time set-up, which builds the trigger line, wind boxes and layers from them.
    if (record) {
        prop->m_waitForTrigger = record->m_waitForTrigger;
        prop->m_triggerDistance = record->m_triggerDistance;
        prop->m_triggerTime = record->m_triggerTime;
        prop->m_windForce = record->m_windForce;
        prop->m_windDistance = record->m_windDistance;
    }
    // Props start hidden and without physics, so a long track does not simulate them from the
    // start.
    prop->EnableRendering(false);
    prop->EnablePhysics(false, false);
    return prop;
}

}  // namespace

void Level::LoadCoins() {
    m_coins = MakePool<CoinObject>("Coin" + m_coinType, m_coinPoolSize,
                                   "Coin object does not have a CoinObject script attached.");
}

void Level::LoadFuel() {
    m_fuel = MakePool<FuelObject>("Fuel" + m_fuelType, m_fuelPoolSize,
                                  "Fuel object does not have a FuelObject script attached.");
}

void Level::LoadProps() {
    m_props.clear();
    // Failed props are left out of m_props but still returned as null, so the record's instance
    // pointer is null too.
    const auto make = [&](const Object& source, Vec3 position, PlayerType lane, const LevelSection::Prop* record) {
        PropObject* prop = MakeProp(source, position, lane, record);
        if (prop) m_props.push_back(prop);
        return prop;
    };
    for (LevelSection& section : m_levelSections) {
        for (LevelSection::Prop& record : section.m_props) {
            const std::string type = EnumName(record.m_type);
            const Object* source = ResourceManager::LoadResource<Object>("Prop" + type);
            if (!source) {
                VorlaLoggingController::LogWarning("No prop found with name Prop" + type + ".");
                continue;
            }
            // The record is relative to its section and placed by its handle, so the handle's
            // offset comes off before the change to world space.
            const Vec3 position = section.ToWorld(record.m_position - record.HandleOffset());
            // The lanes lie on either side of the track's line: the player's prop is moved by plus
            // m_playerOffset, the opponent's by minus the same.
            record.m_propInstancePlayer = make(*source, position + m_playerOffset, PlayerType::Player, &record);
            // The ghost needs what it drives on; the rest it passes by.
            if (!m_preBuildTrackOn && type.find("Platform") == type.npos) continue;
            record.m_propInstanceOpponent = make(*source, position - m_playerOffset, PlayerType::Opponent, &record);
        }
    }
    // The start line's explosives belong to no section, so they are made by hand, one for each
    // lane and without a record.
    if (const Object* source = ResourceManager::LoadResource<Object>("PropExplosiveStartline")) {
        const Vec3 behindTheStart(-18, 1, 0);
        make(*source, behindTheStart + m_playerOffset, PlayerType::Player, nullptr);
        make(*source, behindTheStart - m_playerOffset, PlayerType::Opponent, nullptr);
    }
    // Comes last, since it needs the complete list of props.
    UpdatePerTruckPropValues();
}
