/*
 * Carries a stage from waking to its end. Waking creates the builders of the track, the initialise
 * tasks prepare sections, ground curve and trucks, and the start tasks put the player's truck in
 * place and switch the level on. Each frame then updates the race before it builds, streams or
 * unloads the track, depending on whether the track is wanted and whether it stands.
 */
#include "game/track/Level.h"

#include "engine/render/Material.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/ghosts/Leaderboard.h"
#include "game/presentation/TouchLook.h"
#include "game/progression/StageInfo.h"
#include "game/track/LevelChunk.h"
#include "game/track/build/Bridges.h"
#include "game/track/build/Hills.h"
#include "game/track/build/ObstaclePool.h"
#include "game/track/build/WaterPools.h"

COMPONENT(Level)
COMPONENT(LevelChunk)

Level::Level() = default;
// Defined here because the header only declares Hills and TrackPool, while their unique_ptrs need
// the whole types to delete them.
Level::~Level() = default;

// Inside Level the plain name StageInfo means the getter, so the type has to be written with
// "class".
void Level::SetStageInfo(class StageInfo* stage) { m_stageInfo = stage; }

// Asleep until the start tasks are through.
void Level::OnWake() {
    SetEnabled(false);
    m_hills = std::make_unique<Hills>(*this);
    m_pools.push_back(std::make_unique<Ravines>(*this));
    m_pools.push_back(std::make_unique<RopeBridges>(*this));
    m_pools.push_back(std::make_unique<CrumbleBridges>(*this));
    for (const ObstacleKind& kind : ObstaclePool::Kinds())
        m_pools.push_back(std::make_unique<ObstaclePool>(*this, kind));
    // The order of this list is the order in which the pools are later built, streamed and
    // unloaded.
    m_pools.push_back(std::make_unique<WaterPools>(*this));
}

DelayableScheduler::TaskQueue Level::CreateInitializeTasks() {
    DelayableScheduler::TaskQueue tasks;
    tasks.AppendTask([this] {
        m_render = true;
        // Wanted but not standing: this pair sends the OnFrame call of the last task into the
        // branch that builds.
        m_rendering = false;
        if (m_levelType == LevelType::Randomised)
            BuildRandomisedLevel();
        else
            AppendMarathonLevels();
    });
    tasks.AppendTask([this] {
        UpdateLayout();
        BuildCombinedHillCurve();
        if (TouchLook* camera = FollowCamera()) camera->SetCombinedHillCurve(m_hillCurveCombined);
    });
    tasks.AppendTask([this] { SetTrucks(); });
    tasks.AppendTask([this] {
        ForgetCollected(false);
        OnFrame();  // which has the track built next
    });
    return tasks;
}

DelayableScheduler::TaskQueue Level::CreateStartTasks() {
    DelayableScheduler::TaskQueue tasks;
    tasks.AppendTask([this] {
        PutTruckOnStart();
        m_initiated = true;
    });
    tasks.AppendTask([this] { SetEnabled(true); });
    return tasks;
}

void Level::OnFrame() {
    if (m_environmentType != m_previousEnvironmentType) {
        m_rendering = false;  // everything looks different now
        m_previousEnvironmentType = m_environmentType;
        TellTrucksTheEnvironment();
    }
    UpdateRace();
    // Must come before StreamTrack, which passes the same flag on to hills and pools. The flag is
    // cleared only at the end of the frame, when all have seen it.
    if (m_forceRefresh) UpdateLayout();
    if (m_render && !m_levelSections.empty()) {
        if (m_rendering)
            StreamTrack();
        else if (!m_levelReloading)
            CreateLoadSectionsTasks().ExecuteNow();
    } else if (m_rendering) {
        UnloadSections();
        UnloadLoot();
        m_rendering = false;
    }
    m_forceRefresh = false;
}

// A phone may end a paused game without another word, and who ends it on the
// results has earned what they would have paid as they closed.
void Level::OnPause(bool isPaused) {
    if (isPaused && m_stageInfo && m_stageInfo->HasLeaderboard()) m_stageInfo->Leaderboard()->IssueAllRewards();
}

void Level::OnDestroy() {
    BlockSaving(false);  // destroyed in the middle of a race
    EventRouter::Global().RouteEvent(VorlaAudioEventCode::StopAmbient);
}
