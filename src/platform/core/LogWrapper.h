#pragma once

#include "foundation/VorlaSingleton.h"

// The debug log of web requests, switched by its template. It writes nothing:
// what requests have to say about themselves would include their secrets.
class LogWrapper : public VorlaSingleton<LogWrapper> {
public:
    bool m_enableDebugPrints = false;
    FIELDS_AFTER(Component, m_enableDebugPrints)

    bool EnableDebugPrints() const { return m_enableDebugPrints; }
    static void Log(const std::string& /*component*/, const std::string& /*message*/) {}
};
