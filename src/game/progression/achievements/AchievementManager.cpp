#include "game/progression/achievements/AchievementManager.h"

COMPONENT(AchievementManager)
