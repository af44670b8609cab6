#include "game/progression/quests/QuestManager.h"

COMPONENT(QuestManager)
