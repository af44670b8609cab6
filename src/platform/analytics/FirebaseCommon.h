#pragma once

#include <functional>

#include "phone/AppPlatform.h"

// The shared start of what stands on the app platform: analytics, remote
// values, crash reports. The platform is checked once; everybody is told,
// whatever came of it, in the order in which they asked.
class FirebaseCommon {
public:
    using Callback = std::function<void(bool succeeded)>;
    static void Initialize(Callback callback);
    static void DependencyCheckComplete(bool success);
    static void SetLogLevel(AppLogLevel level);
};
