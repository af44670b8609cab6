#pragma once

#include <functional>
#include <string>

// The store's "rate this app".
class StoreReview {
public:
    virtual ~StoreReview() = default;
    // An empty error is success: it was shown, whether or not the player left a review.
    virtual void Request(std::function<void(const std::string& error)> onAnswer) = 0;
};
