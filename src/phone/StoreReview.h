#pragma once

#include <functional>
#include <string>

// The store's "rate this app". It first gives a ticket, then shows its window for it.
class StoreReview {
public:
    struct Answer {
        std::string error;   // empty: all went well, whether or not the player left a review
        std::string ticket;  // of a request
    };
    using OnAnswer = std::function<void(const Answer&)>;

    virtual ~StoreReview() = default;
    virtual void Request(OnAnswer onAnswer) = 0;
    virtual void Launch(const std::string& ticket, OnAnswer onAnswer) = 0;
};
