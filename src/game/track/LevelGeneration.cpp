// A stage's track is more than its own file: others may follow it, and random
// ones are put together from chunks.

#include <algorithm>
#include <cmath>

#include "engine/base/Random.h"
#include "foundation/ResourceManager.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "game/track/LevelChunk.h"
#include "game/track/LevelChunkLibrary.h"
#include "game/track/StageFile.h"
#include "platform/logging/VorlaLoggingController.h"

using SectionType = LevelSection::LevelSectionType;

// Copies the sections of the named stages behind this one's own, in the order of the list. Names
// that lead to no stage are passed over.
void Level::AppendMarathonLevels() {
    for (const std::string& name : m_levelsToAppend) {
        const Object* stage = FindStage(name);
        const Level* other = stage ? stage->Find<Level>() : nullptr;
        if (other)
            m_levelSections.insert(m_levelSections.end(), other->m_levelSections.begin(), other->m_levelSections.end());
    }

    // Only the last finish stays. Each of the others leaves a fuel can where the next piece begins.
    const auto isFinish = [](const LevelSection& section) { return section.m_type == SectionType::FinishLine; };
    const auto last = std::find_if(m_levelSections.rbegin(), m_levelSections.rend(), isFinish);
    // With the last finish at index 9 this is 10, and the loop starts at 8. Without any finish it
    // is 0, and the loop does not run.
    const auto end = m_levelSections.rend() - last;  // behind it
    // Runs backwards, so that an erase shifts only sections already dealt with.
    for (auto i = end - 2; i >= 0; --i) {
        if (!isFinish(m_levelSections[static_cast<size_t>(i)])) continue;
        LevelSection& next = m_levelSections[static_cast<size_t>(i) + 1];
        const Curve::Key& first = next.HillCurve().Keys().front();
        // The can must go in before the erase, which moves the sections and makes `next` invalid.
        next.m_fuel.emplace_back().m_position = Vec3(first.time, first.value + 2.5f, 0);
        m_levelSections.erase(m_levelSections.begin() + i);
    }
}

// Every draw counts: the same seed must give the same stage.
void Level::BuildRandomisedLevel() {
    Random& random = TheRandom();
    random.Seed(m_randomSeed);
    const SetLibrary* sets = Game::SetLibrary();
    const SetLibrary::Set* set = sets ? sets->GetSetByIndex(m_selectedSet) : nullptr;
    if (!set) return;
    m_environmentType = set->m_environmentType;
    const auto* library = ResourceManager::LoadResource<LevelChunkLibrary>("LevelChunkLibrary");
    if (!library) return VorlaLoggingController::LogError("No level chunk library found.");
    const ChunkPicker picker(library->Load(), *set);
    if (!picker.HasBothKinds()) {
        return VorlaLoggingController::LogError(
            "Missing chunks. There must be at least one of each chunk type present (Start and Main).");
    }

    // Folds a value of exactly 1 back to 0, so that neither the count nor a pick can run past its
    // end.
    const auto draw = [&] {
        const float value = random.Float();
        return value - std::floor(value);
    };
    const int fewest = std::max(1, m_minChunks), most = std::max(m_maxChunks, fewest);
    // The + 1 puts the largest count within reach: from 3 to 5 chunks, a draw of 0.5 gives 3 + 1 =
    // 4 and one of 0.9 gives 3 + 2 = 5.
    const int count = fewest + static_cast<int>(draw() * static_cast<float>(most - fewest + 1));
    std::vector<const LevelChunk*> chunks;
    for (int i = 0; i < count; ++i) {
        // Runs from 0 at the first chunk to 1 at the last; a single chunk takes 0 and avoids
        // dividing by zero.
        const float progress = count > 1 ? static_cast<float>(i) / static_cast<float>(count - 1) : 0;
        // Rounds up, so 2.1 on the curve asks for difficulty 3.
        const int difficulty = std::clamp(static_cast<int>(std::ceil(m_difficultyCurve.At(progress))), 1, 8);
        // From the third chunk on the one before is excluded. The second needs no such rule, as
        // its predecessor is a start chunk and it is not.
        chunks.push_back(picker.Pick(draw(), difficulty, i == 0, i > 1 ? chunks.back() : nullptr));
    }
    m_levelSections.clear();
    for (const LevelChunk* chunk : chunks) {
        for (const LevelSection& section : chunk->m_levelSections) {
            m_levelSections.push_back(LevelSection::ForGeneratedStage(section));
        }
    }
    m_levelSections.emplace_back(SectionType::FinishLine);
    // ThinOutFuel() below measures with the positions set here.
    UpdateLayout();

    // Draws even when both ends are equal, so a range's width does not shift later draws. Swapping
    // the calls below would change the stage a seed gives.
    const auto between = [&](Vec2 range) { return range.x + (range.y - range.x) * random.Float(); };
    m_noiseFrequency = between(m_noiseFrequencyRange);
    m_noiseAmplitude = between(m_noiseAmplitudeRange);
    m_noiseSeed = between({0, 10000});
    const LevelChunk& start = *chunks.front();
    m_startAngle = between(start.m_startAngleRange);
    m_useLauncher = start.m_useLauncher;
    m_launcherForce = between(start.m_launcherForceRange);
    ThinOutFuel();
}

// Chunks bring cans of their own, more than a stage needs.
void Level::ThinOutFuel() {
    // Follows the track in straight lines from can to can and on to each section's end. A can
    // stays if more than m_fuelSpacing lies between it and the last one kept, or the start. With a
    // spacing of 100 and cans at 60, 110, 180 and 230, those at 110 and 230 stay.
    Vec3 at(0);
    float way = 0, lastCan = 0;
    const auto walkTo = [&](Vec3 point) {
        way += std::hypot(point.x - at.x, point.y - at.y);
        at = point;
    };
    for (LevelSection& section : m_levelSections) {
        // The test carries state from can to can and so depends on their stored order. Dropped
        // cans still move `at` and `way` on.
        std::erase_if(section.m_fuel, [&](const LevelSection::Fuel& can) {
            walkTo(section.m_startPos + can.m_position);
            if (way - lastCan <= m_fuelSpacing) return true;
            lastCan = way;
            return false;
        });
        walkTo(section.m_endPos);
    }
}
