#include "game/progression/offers/PlayerOffers.h"

COMPONENT(PlayerOffers)
