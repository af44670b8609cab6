/*
 * Parses a stage from JSON, clones its level into a world of its own and runs the initialize and
 * start tasks, so a test gets a level that is ready, without booting the game.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "engine/base/Log.h"
#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "game/track/Level.h"
#include "game/track/StageFile.h"

// A stage from a text, loaded as the game loads it.
class TestStage {
public:
    explicit TestStage(const std::string& json) : m_template(ParseStage(json, "Test.json")) {
        m_level = Clone(*m_template).Find<Level>();
        m_level->CreateInitializeTasks().ExecuteNow();
        // Queued tasks need frames to run, hence the loop, which gives them 20 at most.
        m_level->CreateStartTasks().QueueExecution();
        for (int i = 0; i < 20 && !m_level->IsInitiated(); ++i) m_world.Frame(0.02);
        EXPECT_TRUE(m_level->IsInitiated());
        m_world.Frame(0.02);
    }

    World& GetWorld() { return m_world; }
    Level& GetLevel() { return *m_level; }

private:
    World m_world;
    std::unique_ptr<Object> m_template;
    Ref<Level> m_level;
};
