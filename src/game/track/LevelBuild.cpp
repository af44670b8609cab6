// From the records of a stage to the things on its track. Everything made here
// is tagged "LevelAsset" and goes with the next build.

#include <algorithm>
#include <limits>

#include "engine/physics/Collider.h"
#include "engine/render/Material.h"
#include "game/track/Environments.h"
#include "game/track/Level.h"
#include "game/track/build/Bridges.h"
#include "game/track/build/EachObstacle.h"
#include "game/track/build/Hills.h"
#include "game/track/obstacles/CarCrushController.h"
#include "game/track/obstacles/FinishLineSection.h"
#include "game/track/obstacles/LoopSection.h"
#include "game/track/obstacles/StartlineSection.h"
#include "game/track/pickups/CoinObject.h"
#include "game/track/pickups/FuelObject.h"
#include "game/track/props/PropObject.h"
#include "platform/logging/VorlaLoggingController.h"

namespace {
constexpr float k_anywhere = std::numeric_limits<float>::infinity();
}

// Lists the steps of a build, which rely on their order: the old track goes first, the layout is
// settled before hills and obstacles are made, and pickups come last. GiveUp doesn't stop the
// queue but only clears m_render. The steps for background, pools and pickups check it, and the
// last one takes down what has been made so far.
DelayableScheduler::TaskQueue Level::CreateLoadSectionsTasks() {
    m_levelReloading = true;
    DelayableScheduler::TaskQueue tasks;
    tasks.AppendTask([this] {
        m_preBuildTrackOn = m_preBuildTrack;
        UnloadSections();
    });
    tasks.AppendTask([this] {
        Object* lighting = ResourceManager::LoadResource<Object>(GetObject().Name() + "Lighting");  // the stage's own
        if (!lighting) lighting = LoadOfEnvironment<Object>(m_environmentType, "Lighting");
        if (lighting) Clone(*lighting, {.position = Vec3(0)}).SetTag("LevelAsset");
    });
    tasks.AppendTask([this] {
        UpdateLayout();
        RefuseUnknownObstacles();
        for (LevelSection& section : m_levelSections) section.CalculateEqualiseCurve();
        // Never above 0: ground that sinks to -7 gives -7, ground that stays above 3 gives 0.
        // BackgroundHeight is worked out from this, so the background can only be placed in a
        // later task.
        m_lowestPointInLevel = std::min(LowestGround({-k_anywhere, k_anywhere}), 0.0f);
    });
    tasks.AppendTask([this] {
        UpdateSurfaceTypesCapsAndBlends();
        m_hills->LoadSurfaces();
        m_hills->Build();
    });
    tasks.AppendTask([this] { BuildBackgroundAndStartline(); });
    tasks.AppendTask([this] { PlaceBoards(); });
    for (const auto& pool : m_pools) {
        // The pool is held by a plain pointer, as m_pools goes on owning it; the queue must not
        // outlive the level. Both conditions are tested when the task runs, so an earlier task can
        // still call the build off.
        tasks.AppendTask([this, made = pool.get()] {
            if (m_render && !made->m_sections.empty()) made->Build();
        });
    }
    tasks.AppendTask([this] {
        if (!m_render) return UnloadSections();  // something is missing, and the log says what
        LoadLoot();
        // Set only after the pickups are there, so that OnFrame never streams a half-built track.
        m_rendering = true;
        m_levelReloading = false;
    });
    return tasks;
}

// Each would be a hole in the road.
void Level::RefuseUnknownObstacles() {
    for (const LevelSection& section : m_levelSections) {
        const auto isBuiltBy = [&](const auto& pool) { return pool->Takes(section); };
        if (isBuiltBy(m_hills) || std::ranges::any_of(m_pools, isBuiltBy)) continue;
        // The loop goes on after this, so one build logs every section that nothing takes.
        GiveUp("Nothing builds the obstacle " + EnumName(section.m_type) +
               ": ObstaclePool::Kinds() has no row for it.");
    }
}

// Needs the obstacles to stand already: it collects those that are looked after each frame, then
// has the trucks' measures applied to them.
void Level::LoadLoot() {
    UnloadLoot();
    LoadCoins();
    LoadFuel();
    LoadProps();
    m_allLoopSections.clear();
    EachObstacle<LoopSection>([&](LoopSection& loop) { m_allLoopSections.push_back(&loop); });
    m_carCrushingControllers.clear();
    EachObstacle<CarCrushController>([&](CarCrushController& car) {
        car.m_useDistanceOptimisation = true;
        // StreamTrack gives the cars in this list the positions of both trucks each frame.
        m_carCrushingControllers.push_back(&car);
    });
    EachObstacle<FinishLineSection>([&](FinishLineSection& line) { m_finishLineSection = &line; });
    UpdatePerTruckDrawbridgeValues();
    UpdatePerTruckBoosterValues();
    UpdatePerTruckSeeSawSmashValues();
    UpdatePerTruckDoorDropValues();
    UpdatePerTruckCatapultValues();
    UpdateLauncherForceScale();
    // Positions noted on the former track mean nothing to the new pickups.
    m_playerPositionStepped = m_opponentPositionStepped = std::nullopt;
}

float Level::BackgroundHeight() const {
    constexpr float k_groundLevel = 2;  // the slope behind the track ends this far below the lowest ground
    // With the lowest ground at -7 and an offset of 1.5 this is -7 - 2 + 1.5 = -7.5. GroundStrip
    // takes its foot from here as well.
    return m_lowestPointInLevel - k_groundLevel + m_backgroundHeightOffset;
}

void Level::BuildBackgroundAndStartline() {
    if (!m_render) return;
    if (Object* background = LoadOfEnvironment<Object>(m_environmentType, "Background")) {
        Clone(*background, {.position = Vec3(SceneryShift(), BackgroundHeight(), 0)}).SetTag("LevelAsset");
        Globals::Set("_BackgroundHeightOffset", BackgroundHeight());
    }
    Object* startline = LoadOfEnvironment<Object>(m_environmentType, m_useLauncher ? "Launcher" : "Startline");
    if (!startline) return;
    Object& made = Clone(*startline, {.position = Vec3(0)});
    made.SetTag("LevelAsset");
    if (auto* section = made.Find<StartlineSection>())
        section->SetSurfaceType(static_cast<int>(m_startlineSurfaceType));
    m_startlineCollider = made.Find<Collider>();
    // The material comes from m_hills, whose surfaces were loaded one task earlier.
    if (m_startlineCollider) m_startlineCollider->SetMaterial(GetHillPhysicsMaterial(m_startlineSurfaceType, true));
}

// On the shoulder behind both lanes, before the palms.
void Level::PlaceBoards() {
    // The list is passed as a pointer to a member, so that billboards and leap signs share one
    // walk over the sections.
    const auto place = [this](std::vector<float> LevelSection::*places, const char* thing, float depth) {
        Object* board = nullptr;
        for (const LevelSection& section : m_levelSections) {
            for (const float x : section.*places) {
                // Loaded at the first place that needs it, so a stage without such boards asks for
                // no template. If there is none, only this kind of board is left out.
                if (!board) board = LoadOfEnvironment<Object>(m_environmentType, thing);
                if (!board) return;
                // The places are given in the section's own x. The height is read from its hill
                // curve there, and only then is the point turned into world coordinates.
                const Vec3 ground = section.ToWorld({x, section.HillCurve().At(x), 0});
                Clone(*board, {.position = ground + Vec3(0, 0, depth)}).SetTag("LevelAsset");
            }
        }
    };
    place(&LevelSection::m_billboards, "Billboard", 7);
    place(&LevelSection::m_leapSigns, "LeapSign", 6.4f);
}

// Takes nothing down itself. During a build the last task does that; with a track that already
// stands, the next OnFrame does.
void Level::GiveUp(const std::string& reason) {
    VorlaLoggingController::LogError(reason);
    m_render = false;
}

void Level::UnloadSections() {
    m_hills->Unload();
    for (const auto& pool : m_pools) pool->Unload();
    // Inactive things are included, or a board that was switched off would outlast its track. New
    // things get the same tag, so this has to run before the first of them is made.
    for (Object* asset : GetWorld().FindByTag("LevelAsset", Inactive::Include)) DestroyNow(asset);
}

void Level::UnloadLoot() {
    const auto unload = [](auto& list) {
        for (const auto& thing : list) {
            // An entry may be empty by now. Otherwise the whole object goes, not just its
            // component.
            if (thing) DestroyNow(&thing->GetObject());
        }
        list.clear();
    };
    unload(m_coins);
    unload(m_fuel);
    unload(m_props);
}

const std::shared_ptr<PhysicsMaterial>& Level::GetHillPhysicsMaterial(LevelSection::SurfaceType surface,
                                                                      bool getPlayerMaterial) const {
    return m_hills->SurfaceMaterial(surface, getPlayerMaterial);
}

// Runs once a frame while the track stands. Hills and pools stream first, then the windows for
// pickups and props are updated, and Relax comes last, when every pool has streamed.
void Level::StreamTrack() {
    m_hills->Stream(m_forceRefresh);
    for (const auto& pool : m_pools) pool->Stream(m_forceRefresh);
    for (const Ref<CarCrushController>& car : m_carCrushingControllers) {
        car->m_playerPosition = m_playerPosition;
        car->m_opponentPosition = m_opponentPosition;
    }
    // Holds in each frame after either truck has finished, so the effect is asked for again and
    // again, not once.
    if (m_finishLineSection && (PlayerHasFinished() || OpponentHasFinished())) m_finishLineSection->PlaySuccessEffect();
    UpdateWindows();
    for (const auto& pool : m_pools) pool->Relax();
}
