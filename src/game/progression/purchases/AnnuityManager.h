#pragma once

#include "engine/scene/Component.h"

// Purchases that pay out day by day. There are none yet.
class AnnuityManager : public Component {};
