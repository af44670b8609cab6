#include "game/track/build/WaterPools.h"

#include <algorithm>

#include "engine/physics/Collider.h"
#include "engine/physics/Effector.h"
#include "game/track/Environments.h"
#include "game/track/Level.h"
#include "game/track/obstacles/WaterPoolSection.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

namespace {

constexpr float k_waterPoolDensity = 0.6f, k_waterPoolDrag = 0.3f;  // without a truck
constexpr float k_waterPoolAntennaScale = 0.05f;  // antennas weigh next to nothing

BuoyancyEffector& AddWater(Object& pool, const char* name, const char* layers) {
    Object& water = Object::Create(name, {.parent = &pool, .isActive = false});
    water.SetLocalPosition(Vec3(0));
    water.SetTag("Water");
    water.Add<BoxCollider>([](BoxCollider& box) {  // a metre wide, stretched with the pool, and deep
        box.SetSize({1, 100});
        box.SetOffset({0.5f, -50});
        box.SetTrigger(true);
    });
    BuoyancyEffector& effector = water.Add<BuoyancyEffector>();
    effector.SetLayers(TextForm<LayerSet>::Parse(layers).mask);
    effector.m_density = k_waterPoolDensity;
    effector.m_linearDrag = effector.m_angularDrag = k_waterPoolDrag;
    return effector;
}

}  // namespace

bool WaterPools::Takes(const LevelSection& section) const {
    return section.m_type == LevelSection::LevelSectionType::Hill && section.m_waterPool;
}

void WaterPools::Build() {
    const Object* model = LoadOfEnvironment<Object>(m_level.m_environmentType, "WaterPool");
    if (!model) return m_level.GiveUp("No Water Pool found with name " + EnumName(m_level.m_environmentType) + "WaterPool.");
    for (int i = 0; i < SlotCount(); ++i) {
        Slot& slot = m_slots.emplace_back();
        slot.instance = &Clone(*model, {.position = Vec3(0)});
        slot.instance->SetTag("LevelAsset");
        BuoyancyEffector& props = AddWater(*slot.instance, "WaterPoolColliderProps",
                                           "Player Only, Opponent Near, Opponent Far, Opponent Only, Debris");
        slot.truck = &AddWater(*slot.instance, "WaterPoolColliderPlayer", "Player Near, Player Far");
        slot.antenna = &AddWater(*slot.instance, "WaterPoolColliderAntenna", "Antenna Player, Antenna Opponent");
        for (Object* splashing : {&props.GetObject(), &slot.truck->GetObject()}) splashing->Add<WaterPoolSection>();
        for (Object* water : slot.instance->Children()) water->SetActive(true);
    }
    if (!IsStreamed()) PlaceFrom(0);
    UpdateBuoyancy();
}

void WaterPools::Unload() {
    for (const Slot& slot : m_slots) DestroyNow(slot.instance.Get());
    m_slots.clear();
    PlaceAnew();
}

void WaterPools::Rotate(int slots) {
    std::rotate(m_slots.begin(), slots > 0 ? m_slots.begin() + slots : m_slots.end() + slots, m_slots.end());
}

void WaterPools::Place(int at, int index) {
    const LevelSection& section = *m_level.FindSection(index);
    Object& pool = *m_slots[static_cast<size_t>(at)].instance;
    pool.SetActive(false);
    if (section.m_waterPoolLength <= 0) return;  // the ground never dips below the water, or never leaves it
    pool.SetPosition(section.m_startPos + Vec3(section.m_waterPoolStartX, section.m_waterPoolHeight, 0));
    pool.SetLocalScale({section.m_waterPoolLength, 1, 1});
    pool.SetActive(true);
}

void WaterPools::UpdateBuoyancy() {
    const Truck* loaded = Level::PlayerTruck();
    const TruckController* truck = loaded ? loaded->TruckController() : nullptr;
    for (const Slot& slot : m_slots) {
        for (BuoyancyEffector* water : {slot.truck.Get(), slot.antenna.Get()}) {
            const float scale = water == slot.antenna.Get() ? k_waterPoolAntennaScale : 1;
            water->m_density = scale * (truck ? truck->m_waterPoolBuoyancy : k_waterPoolDensity);
            water->m_linearDrag = scale * (truck ? truck->m_waterPoolLinearDrag : k_waterPoolDrag);
            water->m_angularDrag = scale * (truck ? truck->m_waterPoolAngularDrag : k_waterPoolDrag);
        }
    }
}
