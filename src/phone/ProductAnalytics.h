#pragma once

#include <string>

#include "engine/base/Value.h"

// Tells the game's makers how it is played. Simulated, it writes
// log/ProductAnalytics.log in the phone's folder. "ProductAnalytics.Create" may
// fail: then there is none in this run.
class ProductAnalytics {
public:
    struct Revenue {
        std::string productId;
        int quantity = 1;
        double price = 0;
        std::string receipt, signature;
    };
    virtual ~ProductAnalytics() = default;
    virtual bool IsThere() = 0;  // asked for once, before anything else
    virtual void Initialize(const std::string& apiKey, bool isLogging) = 0;
    virtual void StartSession() = 0;
    virtual void EndSession() = 0;
    virtual void LogEvent(const std::string& name, const ValueMap& properties = {}) = 0;
    virtual void SetUserId(const std::string& id) = 0;
    virtual void SetForChild(bool isForChild) = 0;  // the laws for children apply to what it hears
    virtual void SetUserProperties(const ValueMap& properties) = 0;
    virtual void LogRevenue(const Revenue& revenue) = 0;
};
