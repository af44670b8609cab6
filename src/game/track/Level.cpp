#include "game/track/Level.h"

#include "engine/render/Material.h"
#include "game/progression/StageInfo.h"
#include "game/track/LevelChunk.h"
#include "game/track/build/Hills.h"
#include "game/track/build/ObstaclePool.h"

COMPONENT(Level)
COMPONENT(LevelChunk)

Level::Level() = default;
Level::~Level() = default;

void Level::SetStageInfo(class StageInfo* stage) { m_stageInfo = stage; }

// Asleep until the start tasks are through.
void Level::OnWake() {
    SetEnabled(false);
    m_hills = std::make_unique<Hills>(*this);
    for (const ObstacleKind& kind : ObstaclePool::Kinds()) m_pools.push_back(std::make_unique<ObstaclePool>(*this, kind));
}

DelayableScheduler::TaskQueue Level::CreateInitializeTasks() {
    DelayableScheduler::TaskQueue tasks;
    tasks.AppendTask([this] {
        m_render = true;
        m_rendering = false;
        if (m_levelType == LevelType::Randomised) BuildRandomisedLevel();
        else AppendMarathonLevels();
    });
    tasks.AppendTask([this] {
        UpdateLevelSectionPositions();
        UpdateWaterPoolValues();
        BuildCombinedHillCurve();
        m_previousEnvironmentType = m_environmentType;
    });
    tasks.AppendTask([this] { OnFrame(); });  // which has the track built next
    return tasks;
}

DelayableScheduler::TaskQueue Level::CreateStartTasks() {
    DelayableScheduler::TaskQueue tasks;
    tasks.AppendTask([this] {
        m_initiated = true;
        SetEnabled(true);
    });
    return tasks;
}

void Level::AppendMarathonLevels() {}
void Level::BuildRandomisedLevel() {}

void Level::OnFrame() {
    if (m_environmentType != m_previousEnvironmentType) {
        m_rendering = false;  // everything looks different now
        m_previousEnvironmentType = m_environmentType;
    }
    if (!m_render || m_levelSections.empty()) return;
    if (!m_rendering) {
        if (m_levelReloading) return;
        m_levelReloading = true;
        CreateLoadSectionsTasks().ExecuteNow();
        return;
    }
    StreamTrack();
    m_forceRefresh = false;
}

void Level::OnStep() {}
void Level::OnDestroy() {}
