// From the records of a stage to the things on its track. Everything made here
// is tagged "LevelAsset" and goes with the next build.

#include "engine/physics/Collider.h"
#include "engine/render/Material.h"
#include "game/track/Environments.h"
#include "game/track/Level.h"
#include "game/track/build/Hills.h"
#include "platform/logging/VorlaLoggingController.h"

DelayableScheduler::TaskQueue Level::CreateLoadSectionsTasks() {
    DelayableScheduler::TaskQueue tasks;
    tasks.AppendTask([this] {
        m_preBuildTrackOn = m_preBuildTrack;
        UnloadSections();
    });
    tasks.AppendTask([this] {
        if (Object* lighting = LoadOfEnvironment<Object>(m_environmentType, "Lighting")) {
            Clone(*lighting, {.position = Vec3(0)}).SetTag("LevelAsset");
        }
    });
    tasks.AppendTask([this] {
        UpdateLevelSectionFilters();
        UpdateLevelSectionPositions();
        UpdateWaterPoolValues();
        for (LevelSection& section : m_levelSections) section.CalculateEqualiseCurve();
        m_lowestPointInLevel = GetBackgroundHeightOffset();
    });
    tasks.AppendTask([this] {
        UpdateSurfaceTypesCapsAndBlends();
        m_hills->LoadSurfaces();
        m_hills->Build();
    });
    tasks.AppendTask([this] { BuildBackgroundAndStartline(); });
    for (const auto& pool : m_pools) {
        tasks.AppendTask([this, made = pool.get()] {
            if (m_render && !made->m_sections.empty()) made->Build();
        });
    }
    tasks.AppendTask([this] {
        if (!m_render) return UnloadSections();  // something is missing, and the log says what
        UnloadLoot();
        LoadCoins();
        LoadFuel();
        LoadProps();
        m_rendering = true;
        m_levelReloading = false;
    });
    return tasks;
}

float Level::BackgroundHeight() const {
    constexpr float k_groundLevel = 2;  // the slope behind the track ends this far below the lowest ground
    return m_lowestPointInLevel - k_groundLevel + m_backgroundHeightOffset;
}

void Level::BuildBackgroundAndStartline() {
    if (!m_render) return;
    if (Object* background = LoadOfEnvironment<Object>(m_environmentType, "Background")) {
        Clone(*background, {.position = Vec3(0, BackgroundHeight(), 0)}).SetTag("LevelAsset");
        Globals::Set("_BackgroundHeightOffset", BackgroundHeight());
    }
    Object* startline = LoadOfEnvironment<Object>(m_environmentType, m_useLauncher ? "Launcher" : "Startline");
    if (!startline) return;
    Object& made = Clone(*startline, {.position = Vec3(0)});
    made.SetTag("LevelAsset");
    m_startlineCollider = made.Find<Collider>();
    if (m_startlineCollider) m_startlineCollider->SetMaterial(GetHillPhysicsMaterial(m_startlineSurfaceType, true));
}

void Level::GiveUp(const std::string& warning) {
    VorlaLoggingController::LogWarning(warning);
    m_render = false;
}

void Level::UnloadSections() {
    m_hills->Unload();
    for (const auto& pool : m_pools) pool->Unload();
    for (Object* asset : GetWorld().FindByTag("LevelAsset", Inactive::Include)) DestroyNow(asset);
}

void Level::UnloadLoot() {
    m_coins.clear();
    m_fuel.clear();
    m_props.clear();
}

const std::shared_ptr<PhysicsMaterial>& Level::GetHillPhysicsMaterial(LevelSection::SurfaceType surface,
                                                                      bool getPlayerMaterial) const {
    return m_hills->SurfaceMaterial(surface, getPlayerMaterial);
}

void Level::UpdateHillPhysics() { m_hills->UpdatePhysics(); }

void Level::StreamTrack() {
    m_hills->Stream(m_forceRefresh);
    for (const auto& pool : m_pools) pool->Stream(m_forceRefresh);
}
