#include "game/progression/gifts/GiftManager.h"

COMPONENT(GiftManager)
