#include "game/progression/looks/CustomisationManager.h"

COMPONENT(CustomisationManager)
