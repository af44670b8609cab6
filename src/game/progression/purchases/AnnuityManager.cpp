#include "game/progression/purchases/AnnuityManager.h"

COMPONENT(AnnuityManager)
