#include "game/progression/adverts/AdsManager.h"

COMPONENT(AdsManager)
