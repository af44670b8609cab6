/*
 * Holds the COMPONENT lines of two sections whose methods are all inline.
 */
#include "game/track/obstacles/SeeSawSection.h"

#include "game/track/obstacles/PowerPulleySection.h"

COMPONENT(SeeSawSection)
COMPONENT(PowerPulleySection)
