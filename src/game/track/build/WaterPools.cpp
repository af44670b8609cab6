#include "game/track/build/WaterPools.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/physics/Collider.h"
#include "engine/physics/Effector.h"
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"
#include "game/track/Environments.h"
#include "game/track/Level.h"
#include "game/track/obstacles/WaterPoolSection.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

namespace {

constexpr float k_waterPoolDensity = 0.6f, k_waterPoolDrag = 0.3f;  // without a truck
constexpr float k_waterPoolAntennaScale = 0.05f;                    // antennas weigh next to nothing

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
    if (!model)
        return m_level.GiveUp("No Water Pool found with name " + EnumName(m_level.m_environmentType) + "WaterPool.");
    m_water = LoadOfEnvironment<Material>(m_level.m_environmentType, "Water");
    m_mudWater = LoadResource<Material>("MudWater");
    for (int i = 0; i < SlotCount(); ++i) {
        Slot& slot = m_slots.emplace_back();
        slot.instance = &Clone(*model, {.position = Vec3(0)});
        slot.instance->SetTag("LevelAsset");
        Object& surface = Object::Create("Surface", {.parent = slot.instance.Get()});
        surface.SetLocalPosition(Vec3(0));
        slot.surface = &surface.Add<MeshRenderer>([](MeshRenderer& made) { made.SetMesh(std::make_shared<Mesh>()); });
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
    const Slot& slot = m_slots[static_cast<size_t>(at)];
    Object& pool = *slot.instance;
    pool.SetActive(false);
    if (section.m_waterPoolLength <= 0) return;  // the ground never dips below the water, or never leaves it
    pool.SetPosition(section.m_startPos + Vec3(section.m_waterPoolStartX, section.m_waterPoolHeight, 0));
    pool.SetLocalScale({section.m_waterPoolLength, 1, 1});
    FillSurface(*slot.surface->SharedMesh(), section);
    slot.surface->SetSharedMaterial(section.m_surfaceType == LevelSection::SurfaceType::Mud ? m_mudWater : m_water);
    pool.SetActive(true);
}

// In the frame of the pool, whose scale makes metres of x. One looks at it from the front,
// where the cake is cut: there is a pane down to the ground. `uv` tells the shader in metres
// how deep the water is, and how far the bank behind is or, on the pane, the surface above.
void WaterPools::FillSurface(Mesh& mesh, const LevelSection& section) const {
    constexpr float k_columnDistance = 0.5f;    // metres
    constexpr float k_cut = -5.9f, k_bank = 6;  // z
    constexpr float k_below = 0.3f;             // metres that the pane reaches into the ground, or one sees a gap
    constexpr std::array k_depths{k_cut, -2.0f, 2.0f, k_bank, k_bank + 1};
    constexpr size_t k_corners = 2 + k_depths.size();
    const Curve& ground = m_level.HillCurveCombined();
    const Vec2 start = Vec2(section.m_startPos) + Vec2(section.m_waterPoolStartX, section.m_waterPoolHeight);
    const int columns = std::max(4, static_cast<int>(std::ceil(section.m_waterPoolLength / k_columnDistance)));

    mesh.Clear();
    const auto add = [&](Vec3 place, Vec3 normal, Vec2 uv) {
        mesh.m_positions.push_back(place);
        mesh.m_normals.push_back(normal);
        mesh.m_uvs.push_back(uv);
    };
    for (int column = 0; column <= columns; ++column) {
        const float x = static_cast<float>(column) / static_cast<float>(columns);
        const float deep = std::max(start.y - ground.At(start.x + x * section.m_waterPoolLength), 0.0f);
        const float shore =
            k_bank + deep / (deep + k_below);  // where the water meets the bank, which rises for a metre
        add({x, -deep - k_below, k_cut}, {0, 0, -1}, {deep, deep + k_below});
        add({x, 0, k_cut}, {0, 0, -1}, {deep, 0});
        for (const float z : k_depths) add({x, 0, z}, {0, 1, 0}, {deep, shore - z});
    }
    for (size_t column = 0; column < static_cast<size_t>(columns); ++column) {
        for (size_t corner = 0; corner + 1 < k_corners; ++corner) {
            if (corner == 1) continue;  // the pane's upper edge and the surface's are at one place
            const size_t a = column * k_corners + corner, b = a + k_corners;
            for (const size_t i : {a, a + 1, b, b, a + 1, b + 1}) mesh.m_indices.push_back(static_cast<uint16_t>(i));
        }
    }
    mesh.Changed();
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
