/*
 * COMPONENT entries for the two masks, whose behaviour is inline in the header.
 */
#include "engine/ui/Masks.h"

COMPONENT(RectMask)
COMPONENT(StencilMask)
