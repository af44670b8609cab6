#pragma once

#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "game/progression/SetLibrary.h"

class LevelChunk;
class LevelSection;

// The pieces of which random stages consist: stage files in assets/stages,
// named by the template "LevelChunkLibrary".
class LevelChunkLibrary : public Component {
public:
    std::vector<std::string> m_chunks;
    FIELDS_AFTER(Component, m_chunks)
    MARKS({"m_chunks", FieldMark::Required})

    std::vector<const LevelChunk*> Load() const;  // what is missing or broken is logged and left out
};

// Picks pieces for a stage: of a difficulty from 1 to 8, with nothing in them
// that the stage's set forbids.
class ChunkPicker {
public:
    ChunkPicker(std::vector<const LevelChunk*> chunks, const SetLibrary::Set& set)
        : m_chunks(std::move(chunks)), m_set(set) {}

    bool HasBothKinds() const;  // one to open a stage, one to go on
    // `random` is 0 to below 1. Easier ones stand in for missing ones, then harder ones.
    const LevelChunk* Pick(float random, int difficulty, bool startChunk, const LevelChunk* exclude) const;

private:
    using Chunks = std::vector<const LevelChunk*>;
    Chunks Candidates(int difficulty, bool startChunk, const LevelChunk* exclude) const;
    bool Allows(const LevelChunk& chunk) const;
    bool Allows(const LevelSection& section) const;

    Chunks m_chunks;
    const SetLibrary::Set& m_set;
};
