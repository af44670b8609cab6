#include "game/track/Level.h"

void Level::AppendMarathonLevels() {}
void Level::BuildRandomisedLevel() {}
