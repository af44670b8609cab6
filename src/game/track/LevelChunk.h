#pragma once

#include "game/track/Level.h"

// A small piece of track from which random stages are put together. Its file is
// a stage file with two keys more.
class LevelChunk : public Level {
public:
    MEMBER_ENUM(Difficulty, A, B, C, D, E, F, G, H)

    bool m_isStartChunk = false;  // can open a stage; all others follow
    Difficulty m_difficulty = Difficulty::A;
    FIELDS_AFTER(Level, m_isStartChunk, m_difficulty)
};
