#pragma once

#include <string>

#include "engine/base/Value.h"

// The app platform's analytics. Simulated, it writes log/AppAnalytics.log in the phone's folder.
class AppAnalytics {
public:
    virtual ~AppAnalytics() = default;
    virtual void SetCollectionEnabled(bool isEnabled) = 0;
    virtual void LogEvent(const std::string& name, const ValueMap& parameters) = 0;
    virtual void SetUserProperty(const std::string& name, const std::string& value) = 0;
    virtual void SetUserId(const std::string& id) = 0;
    virtual void SetForChild(bool isForChild) = 0;  // the laws for children apply to what it hears
};
