// Coins, fuel cans and props are made once with each track and only moved while
// the race runs.

#include "game/track/Level.h"

void Level::LoadCoins() {}
void Level::LoadFuel() {}
void Level::LoadProps() {}
