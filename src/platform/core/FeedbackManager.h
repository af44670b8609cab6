#pragma once

#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"

// Turns events of the game into taps that the player feels.
class FeedbackManager : public EventSubscriber {
public:
    void Feedback(HapticFeedbackType type);

protected:
    void Subscribe() override;
};
