#pragma once

#include "engine/scene/Component.h"

// The gift that comes back every few hours. There is none yet.
class GiftManager : public Component {
public:
    bool IsGiftAvailable() const { return false; }
};
