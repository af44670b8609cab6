/*
 * Turns a list of stage names into chunk pointers and draws from them the pieces of one random
 * stage. Load() resolves the names, and a ChunkPicker then keeps the result together with the set
 * whose flags say what may appear. Pick() has Candidates() narrow the chunks down by kind,
 * difficulty and set, then lets a random number choose among those left. HasBothKinds() has to be
 * true before the first Pick(), because a kind without chunks leaves nothing to choose from.
 */
#include "game/track/LevelChunkLibrary.h"

#include <algorithm>
#include <iterator>

#include "engine/scene/Object.h"
#include "game/track/LevelChunk.h"
#include "game/track/StageFile.h"

COMPONENT(LevelChunkLibrary)

std::vector<const LevelChunk*> LevelChunkLibrary::Load() const {
    std::vector<const LevelChunk*> chunks;
    // Keeps the order of m_chunks. A name listed twice gives two entries and so comes up more
    // often in Pick().
    for (const std::string& name : m_chunks) {
        const Object* file = FindStage(name);
        if (const LevelChunk* chunk = file ? file->Find<LevelChunk>() : nullptr) chunks.push_back(chunk);
    }
    return chunks;
}

// False for an empty list too, since any_of finds nothing there.
bool ChunkPicker::HasBothKinds() const {
    const auto isStart = [](const LevelChunk* chunk) { return chunk->m_isStartChunk; };
    return std::ranges::any_of(m_chunks, isStart) && !std::ranges::all_of(m_chunks, isStart);
}

const LevelChunk* ChunkPicker::Pick(float random, int difficulty, bool startChunk, const LevelChunk* exclude) const {
    const Chunks candidates = Candidates(difficulty, startChunk, exclude);
    // With 5 candidates a random of 0.5 gives 2.5 and so place 2. The min below matters for a
    // random of exactly 1, where place 5 would lie behind the end.
    const auto place = static_cast<size_t>(static_cast<float>(candidates.size()) * random);
    return candidates[std::min(place, candidates.size() - 1)];
}

// For difficulty 3 the order is 3, 2, 1, then 4 up to 8. The first difficulty with a usable chunk
// wins, and chunks of different difficulties are not mixed.
ChunkPicker::Chunks ChunkPicker::Candidates(int difficulty, bool startChunk, const LevelChunk* exclude) const {
    Chunks all;
    std::ranges::copy_if(m_chunks, std::back_inserter(all),
                         [&](const LevelChunk* chunk) { return chunk->m_isStartChunk == startChunk; });
    // A lone chunk of its kind is the answer whatever its difficulty or the set; the searches
    // below would end at it as well.
    if (all.size() == 1) return all;
    const auto ofDifficulty = [&](int wanted) {
        Chunks found;
        std::ranges::copy_if(all, std::back_inserter(found), [&](const LevelChunk* chunk) {
            return static_cast<int>(chunk->m_difficulty) + 1 == wanted && chunk != exclude && Allows(*chunk);
        });
        return found;
    };
    for (int easier = difficulty; easier >= 1; --easier) {
        if (Chunks found = ofDifficulty(easier); !found.empty()) return found;
    }
    for (int harder = difficulty + 1; harder <= 8; ++harder) {
        if (Chunks found = ofDifficulty(harder); !found.empty()) return found;
    }
    // Last resort: difficulty, set and exclude are all dropped, so that Pick() still gets a chunk
    // of the right kind.
    return all;
}

// One forbidden section rules out the whole chunk.
bool ChunkPicker::Allows(const LevelChunk& chunk) const {
    return std::ranges::all_of(chunk.m_levelSections, [&](const LevelSection& section) { return Allows(section); });
}

bool ChunkPicker::Allows(const LevelSection& section) const {
    using Type = LevelSection::LevelSectionType;
    using Bridge = LevelSection::BridgeType;
    using Loop = LevelSection::LoopType;
    using Prop = LevelSection::Prop::PropType;
    // Asked for ravines alone. Bridge types without a case of their own go by the rope bridge
    // flag.
    const auto bridge = [&] {
        switch (section.m_bridgeType) {
            case Bridge::Off: return true;
            case Bridge::Crumble: return m_set.m_crumbleBridge;
            case Bridge::Platform: return m_set.m_platform;
            default: return m_set.m_ropeBridge;
        }
    };
    const auto obstacle = [&] {
        switch (section.m_type) {
            // A dry hill is allowed in every set; one with a pool needs the water flag.
            case Type::Hill: return !section.m_waterPool || m_set.m_waterPool;
            case Type::FinishLine: return true;
            case Type::CarCrushing: return m_set.m_carCrushing;
            // Needs two flags, the ravine's and its bridge's; with Bridge::Off the first is
            // enough.
            case Type::Ravine: return m_set.m_ravine && bridge();
            case Type::Drawbridge: return m_set.m_drawbridge;
            case Type::Loop:
                return section.m_loopType == Loop::Split    ? m_set.m_loopSplit
                       : section.m_loopType == Loop::Double ? m_set.m_loopDouble
                                                            : m_set.m_loopStandard;
            case Type::Booster: return m_set.m_booster;
            case Type::FlipFlaps: return m_set.m_flipFlaps;
            case Type::Switchback: return m_set.m_switchback;
            case Type::SeeSaw: return m_set.m_seeSaw;
            case Type::PowerPulley: return m_set.m_powerPulley;
            case Type::BoulderBash: return m_set.m_boulderBash;
            case Type::SeeSawSmash: return m_set.m_seeSawSmash;
            case Type::WreckingBall: return m_set.m_wreckingBall;
            case Type::DoorDrop: return m_set.m_doorDrop;
            case Type::Catapult: return m_set.m_catapult;
            case Type::Checkpoint: return m_set.m_checkpoint;
        }
        return true;
    };
    // Prop types without a flag of their own pass in every set.
    const auto prop = [&](const LevelSection::Prop& placed) {
        switch (placed.m_type) {
            case Prop::Trailer: return m_set.m_trailer;
            case Prop::TrailerB: return m_set.m_trailerB;
            case Prop::Ball: return m_set.m_ball;
            case Prop::ExplosiveIncendiary: return m_set.m_explosiveIncendiary;
            case Prop::ExplosiveShockwave: return m_set.m_explosiveShockwave;
            case Prop::Log: return m_set.m_log;
            case Prop::LogB: return m_set.m_logB;
            case Prop::Fan: return m_set.m_fan;
            case Prop::Tyre: return m_set.m_tyre;
            case Prop::Kicker: return m_set.m_kicker;
            case Prop::Boulder: return m_set.m_boulder;
            default: return true;
        }
    };
    return obstacle() && std::ranges::all_of(section.m_props, prop);
}
