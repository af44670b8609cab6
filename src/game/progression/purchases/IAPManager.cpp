#include "game/progression/purchases/IAPManager.h"

COMPONENT(IAPManager)
