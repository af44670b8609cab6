// Nothing in the game uses this yet: the name under which a test app would be installed.
#pragma once

#include "platform/core/AppSettings.h"

// What the platform's own test app is called.
struct VorlaBundleInfo {
    static constexpr const char* productName = "Platform Test";
    static constexpr const char* version = "0.00.01";
    static const std::string& identifier() { return AppSettings::Get().m_testAppIdentifier; }
};
