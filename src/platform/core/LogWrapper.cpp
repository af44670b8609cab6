/*
 * Holds only the COMPONENT line for LogWrapper, whose code is inline.
 */
#include "platform/core/LogWrapper.h"

COMPONENT(LogWrapper)
