#pragma once

#include "engine/base/Types.h"

// For what a newer version may have written: leaves out the keys and the members of enumerations that
// this one doesn't know and the numbers that are too large for it, and gives them back. AddUnknown puts
// them into what is written next, except where something else stands by then.
ValueMap WriteKnown(const Type& type, void* at, const Value& value);
void AddUnknown(const Type& type, Value& written, const ValueMap& unknown);
