#include "game/track/Level.h"

#include "game/track/LevelChunk.h"

COMPONENT(Level)
COMPONENT(LevelChunk)

Level::Level() = default;
Level::~Level() = default;
void Level::OnWake() {}
void Level::OnFrame() {}
void Level::OnStep() {}
void Level::OnDestroy() {}
