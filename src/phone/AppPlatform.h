#pragma once

#include <functional>

#include "engine/base/Enum.h"

ENUM(DependencyStatus, Available, Missing, Outdated, Disabled, Unknown)
ENUM(AppLogLevel, Normal, Verbose)

// The platform behind analytics, crash reports, push messages and remote
// configuration.
class AppPlatform {
public:
    virtual ~AppPlatform() = default;
    // Looks whether the phone has what the platform needs, and mends what it can.
    // Answers on the main thread. The game starts on this answer.
    virtual void CheckDependencies(std::function<void(DependencyStatus)> onAnswer) = 0;
    // Verbose: what its analytics hear stands on the console, too.
    virtual void SetLogLevel(AppLogLevel level) = 0;
    virtual AppLogLevel LogLevel() const = 0;
};
