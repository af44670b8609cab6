// What the player dresses a truck in, and the dust that its wheels throw up.
// Everything is found by name: see SetPaintJob, SetHubs, SetMascot and LoadWheelEffects.
#include <algorithm>

#include "engine/render/Material.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Layers.h"
#include "foundation/ResourceManager.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/shell/Game.h"
#include "game/vehicle/AntennaSection.h"
#include "game/vehicle/GroundDetector.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "game/vehicle/TruckParts.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"

namespace {

constexpr const char* k_default = "Default";

// Gives None both when there is no library yet and when the name is unknown, so callers need no
// null checks of their own. SetPaintJob turns None down with an error.
VehicleType TypeOfTruck(const std::string& name) {
    const TruckLibrary* library = Game::TruckLibrary();
    const Truck* truck = library ? library->GetTruck(name) : nullptr;
    return truck ? truck->Type() : VehicleType::None;
}

}  // namespace

// The type matters to paint jobs alone. With an unknown vehicle name, mascots and hubs are still
// fitted, while a paint job is refused.
void TruckController::EquipItem(const std::string& vehicleName, const CustomisationItem& item) {
    EquipItem(TypeOfTruck(vehicleName), item);
}

void TruckController::EquipItem(VehicleType vehicleType, const CustomisationItem& item) {
    switch (item.m_category) {
        case CustomisationItem::Category::Mascots: return SetMascot(item.m_assetID);
        case CustomisationItem::Category::PaintJobs: return SetPaintJob(vehicleType, item.m_assetID);
        case CustomisationItem::Category::Hubs: return SetHubs(item.m_assetID);
        case CustomisationItem::Category::None: return;
    }
}

// --- Paint: the materials MicroShellTigerMat and MicroAccessoriesTigerMat

void TruckController::SetPaintJob(const std::string& vehicleName, std::string setID) {
    SetPaintJob(TypeOfTruck(vehicleName), std::move(setID));
}

// Looks up both materials first, then walks the art shell and swaps them in. A set that lacks one
// of the two still applies the other, because each falls back to the truck's own material
// separately.
void TruckController::SetPaintJob(VehicleType vehicleType, std::string setID) {
    if (vehicleType == VehicleType::None || vehicleType == VehicleType::NumVehicleTypes) {
        VorlaLoggingController::LogError("Tried to equip a paintjob to an invalid vehicle type (" +
                                         EnumName(vehicleType) + ")");
        return;
    }
    if (setID.empty()) {
        VorlaLoggingController::LogWarning("Passed a null or empty SetID string into SetPaintJob");
        // An empty ID means the truck's own paint, so taking a set off and choosing the default
        // end in the same place.
        setID = k_default;
    }
    // Builds the resource name from type, part and set: Micro, Shell and Tiger give
    // MicroShellTigerMat. The default set never reaches the resource lookup, since its materials
    // come with the truck's customisation data.
    const auto find = [&](const char* part, const std::shared_ptr<Material>& own) {
        if (setID == k_default) return own;
        const std::string name = EnumName(vehicleType) + part + setID + "Mat";
        const auto stored = ResourceManager::LoadResource<Material>(name);
        if (!stored) {
            VorlaLoggingController::LogWarning(
                name + " paintjob material not found in resources folder, reverting to " + k_default);
        }
        return stored ? stored : own;
    };
    const auto shell = find("Shell", m_customization.m_shellMaterial);
    const auto accessories = find("Accessories", m_customization.m_accessoriesMaterial);
    if (!m_artShell) return;
    for (const Object* child : m_artShell->Children()) {
        for (MeshRenderer* renderer : child->FindAllInChildren<MeshRenderer>(Inactive::Include)) {
            const auto paint = renderer->SharedMaterial();
            // The shader tells body paint from other materials under the shell, such as ones that
            // must keep their look. A paint material therefore has to use this shader and carry
            // Shell or Accessories in its name, or the next SetPaintJob will pass its renderer by.
            if (!paint || paint->GetShader() != m_vehicleShellShader) continue;
            const auto isOn = [&](const char* part) { return paint->GetName().find(part) != std::string::npos; };
            if (isOn("Shell")) {
                // With neither a stored nor an own material, the renderer keeps what it has
                // instead of being given null.
                if (shell) renderer->SetSharedMaterial(shell);
            } else if (isOn("Accessories") && accessories) {
                renderer->SetSharedMaterial(accessories);
            }
        }
    }
}

// --- Hubs: the object HubTiger at every HubSpawnPoint

void TruckController::SetHubs(std::string setID) {
    // The default hub is the fallback for every other one, so without it nothing is changed, even
    // if the requested set exists.
    if (!m_defaultHub) {
        VorlaLoggingController::LogError("Default hub for " + GetObject().Name() +
                                         " controller is not assigned, please assign it in the editor");
        return;
    }
    if (setID.empty()) setID = k_default;
    const Object* hub = setID == k_default ? m_defaultHub.Get() : ResourceManager::LoadResource<Object>("Hub" + setID);
    if (!hub) {
        VorlaLoggingController::LogWarning("There is no hub 'Hub" + setID + "'; the truck's own stays");
        hub = m_defaultHub.Get();
    }
    // The old hubs go at once, not at some later point, because UpdateWheelMeshRenderers below
    // searches the same wheels and must not pick up renderers of hubs that are on their way out.
    for (const Ref<Object>& old : m_hubs) DestroyNow(old.Get());
    m_hubs.clear();

    for (const Axle& axle : m_axles) {
        for (const Ref<Object>& wheel : {axle.m_wheelRight, axle.m_wheelLeft}) {
            if (!wheel) continue;
            for (const HubSpawnPoint* point : wheel->FindAllInChildren<HubSpawnPoint>()) {
                Object& at = point->GetObject();
                Object& made = Clone(*hub, {.parent = &at, .position = at.Position(), .rotation = at.Rotation()});
                // A local scale of 1 makes the hub take the spawn point's scale, including a
                // mirrored one. WheelHubController reads the sign of that scale to know which way
                // the hub faces.
                made.SetLocalScale(Vec3(1));
                m_hubs.push_back(&made);
                if (m_previewMode) ShowInPreview(made);
                // The controller needs the axle if it is to hold the hub upright; without one it
                // only shows and hides the hub.
                if (auto* controller = made.Find<WheelHubController>()) controller->SetAxle(axle.m_axleTransform.Get());
            }
        }
    }
    // The hubs just made bring renderers of their own, so the lists kept for each axle are out of
    // date until this runs.
    UpdateWheelMeshRenderers();
}

// The garage's camera sees only the interface's layer.
void TruckController::ShowInPreview(Object& part) {
    // Only these three layers are moved. Parts on other layers stay where they are, so a layer
    // given to a part on purpose survives. Inactive renderers are included because they may be
    // switched on later.
    for (const MeshRenderer* renderer : part.FindAllInChildren<MeshRenderer>(Inactive::Include)) {
        const std::string& layer = LayerName(renderer->GetObject().Layer());
        if (layer == "Projected Shadow Caster" || layer == "Antenna Player" || layer == "Wheel Mesh") {
            renderer->GetObject().SetLayer(LayerNumber("UI 3D"));
        }
    }
}

// Rebuilds the lists from scratch, so it can be called any number of times without duplicates. It
// has to run again whenever objects under a wheel are added or destroyed.
void TruckController::UpdateWheelMeshRenderers() {
    for (Axle& axle : m_axles) {
        axle.m_wheelMeshRenderers.clear();
        for (const Ref<Object>& wheel : {axle.m_wheelLeft, axle.m_wheelRight}) {
            if (!wheel) continue;
            for (MeshRenderer* renderer : wheel->FindAllInChildren<MeshRenderer>(Inactive::Include)) {
                axle.m_wheelMeshRenderers.push_back(renderer);
            }
        }
    }
}

// --- Mascot, prestige, boost

void TruckController::SetMascot(const std::string& setID) {
    // An empty ID gives MascotDefault. Each antenna section gets the finished resource name, not
    // the bare set ID.
    const std::string mascot = "Mascot" + (setID.empty() ? k_default : setID);
    for (const auto& section : m_antennaSections) {
        if (section) section->SetMascot(mascot, m_previewMode);
    }
}

// The level is stored before the meshes are switched, since SetPrestigeMeshes reads it from the
// field. Supercharged antenna parts are loaded only for level 1 and up, and never for a preview.
void TruckController::SetPrestigeLevel(int level) {
    m_prestigeLevel = level;
    SetPrestigeMeshes();
    if (level <= 0 || m_previewMode) return;  // no boost
    for (const auto& section : m_antennaSections) {
        if (section) section->LoadSupercharged();
    }
}

// Shows one accessory set by position: A for level 0, B for 1, C for 2. The counter also moves
// past an unassigned set, so the others keep their levels. Any other level hides all three.
void TruckController::SetPrestigeMeshes() {
    int level = 0;
    for (const Ref<Object>& accessories : {m_accessoriesA, m_accessoriesB, m_accessoriesC}) {
        if (accessories) accessories->SetActive(level == m_prestigeLevel);
        ++level;
    }
}

void TruckController::SetSupercharged(bool supercharged) {
    m_supercharged = supercharged;
    SetSuperchargedState(supercharged);
}

// Passes the state on to flames and antennas but leaves m_supercharged alone, so the look can
// differ from the recorded state. SetSupercharged changes both.
void TruckController::SetSuperchargedState(bool supercharged) {
    for (const auto& flame : m_exhaustFlameControllers) {
        if (flame) flame->SetUseBoost(supercharged);
    }
    for (const auto& section : m_antennaSections) {
        if (section) section->SetSupercharged(supercharged);
    }
}

// The new level itself is ignored. The left wheel of the first axle stands for all wheels: if it
// isn't at 2, every wheel is raised to 2 and the effects are built anew, otherwise that costly
// step is skipped.
void TruckController::OnQualityLevelChanged(int) {
    if (m_previewMode) return;
    if (m_axles.empty() || m_axles.front().m_wheelLeftParticleQuality != 2) {
        VorlaCore::Log("Truck wheel particles turned up to high quality by VorlaLiveTune.");
        for (Axle& axle : m_axles) axle.m_wheelLeftParticleQuality = axle.m_wheelRightParticleQuality = 2;
        LoadWheelEffects();
    }
    if (m_character && !m_character->IsActiveInHierarchy()) {
        m_character->SetActive(true);
        // Detached and attached again after being activated, so that the attachment is made afresh
        // with the character active.
        AttachCharacter(false, {0, 0});
        AttachCharacter(true, {0, 0});
    }
}

// --- Dust: the objects TropicalWheelEffectSand, and …SandLow for wheels that need less

void TruckController::LoadWheelEffects() {
    if (m_previewMode) return;
    // Unloading first keeps a second call from leaving two sets of effects on the wheels. The
    // surfaces are then taken from the enum's own members, so a new surface type needs only its
    // resources.
    UnloadWheelEffects();
    m_previousEnvironmentType = m_environmentType;
    if (m_axles.empty()) return;
    for (const auto& [surface, number] : EnumTypeOf(LevelSection::SurfaceType{}).Members())
        LoadWheelEffectsForSurfaceType(surface);
}

// The instances belong to this controller through m_wheelSlipInstances, while the ground detectors
// only refer to them. Both sides are cleared together, for every surface, so that no detector goes
// on using a destroyed effect.
void TruckController::UnloadWheelEffects() {
    if (m_previewMode) return;
    for (const Ref<Object>& instance : m_wheelSlipInstances) Destroy(instance.Get());
    m_wheelSlipInstances.clear();
    for (const Axle& axle : m_axles) {
        for (const auto& sensor : {axle.m_groundDetectorLeft, axle.m_groundDetectorRight}) {
            if (!sensor) continue;
            for (const auto& [surface, number] : EnumTypeOf(LevelSection::SurfaceType{}).Members()) {
                sensor->SetWheelSlipInstance(surface, nullptr);
                sensor->SetWheelSlipParticles(surface, {});
            }
        }
    }
}

void TruckController::LoadWheelEffectsForSurfaceType(const std::string& surfaceType) {
    const std::string name = m_environmentType + "WheelEffect" + surfaceType;
    const auto load = [](const std::string& effect) {
        return ResourceManager::LoadResource<Object>(effect, false, Game::GetFallbackPath(effect, false),
                                                     Game::GetFallbackPath(effect, true));
    };
    const Object *full = load(name), *low = load(name + "Low");
    // Both versions must exist. If either is missing the surface gets no effect on any wheel,
    // whatever quality the wheels ask for.
    if (!full || !low) return;

    for (const Axle& axle : m_axles) {
        // Drawn in the order in which the wheels stand from the camera.
        const bool isFront = axle.m_groundDetectorLeft && axle.m_groundDetectorLeft->GetObject().LocalPosition().x > 0;
        // Gives each wheel its own step. For the player, rear right gets 0, front right 1000, rear
        // left 2000 and front left 3000; other trucks get the same plus 5000, so the two ranges
        // never overlap. An axle without a left detector counts as rear.
        const float bias = (isFront ? 1000.0f : 0.0f) + (IsPlayer() ? 0 : 5000);
        const auto add = [&](GroundDetector* sensor, int quality, float sortingBias) {
            // Quality 0 or less means no effect, 1 the low version, and anything higher the full
            // one.
            if (!sensor || quality <= 0) return;
            const Object& at = sensor->GetObject();
            Object& instance =
                Clone(quality == 1 ? *low : *full, {.position = at.Position(), .rotation = at.Rotation()});
            instance.SetTag("TruckAsset");
            // The instance has no parent and outlives a scene change, so it goes away only when
            // UnloadWheelEffects destroys it. That is why it must be added to m_wheelSlipInstances
            // below.
            GetWorld().KeepAcrossScenes(instance);
            std::vector<Ref<ParticleSystem>> systems;
            for (ParticleSystem* system : instance.FindAllInChildren<ParticleSystem>(Inactive::Include)) {
                // Added to the bias the effect already has, so the layers within one effect keep
                // their order among themselves.
                system->m_sortingBias += sortingBias;
                systems.push_back(system);
            }
            sensor->SetWheelSlipInstance(surfaceType, &instance);
            sensor->SetWheelSlipParticles(surfaceType, std::move(systems));
            m_wheelSlipInstances.push_back(&instance);
        };
        add(axle.m_groundDetectorLeft.Get(), axle.m_wheelLeftParticleQuality, bias + 2000);
        add(axle.m_groundDetectorRight.Get(), axle.m_wheelRightParticleQuality, bias);
    }
}
