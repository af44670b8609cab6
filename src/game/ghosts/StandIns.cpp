// Neutral answers for what ghosts ask of parts that are still being built. They
// are weak: the real bodies replace them as they arrive. To be deleted then.
#include "game/shell/Player.h"

#define STAND_IN __attribute__((weak))

STAND_IN std::string Player::GetFriendAlias(const std::string& name) { return name; }
STAND_IN std::string Player::TruckName() const { return {}; }
