#pragma once

#include <functional>
#include <string>

#include "engine/scene/Component.h"

// Asks the store for its "rate this app" and shows it.
class GooglePlayReview : public Component {
public:
    // Called once: true when it was shown without error, whether or not the player left a review.
    void ShowGoogleInAppReview(std::function<void(bool succeeded)> onComplete);

private:
    Routine Show(std::function<void(bool succeeded)> onComplete);
};
