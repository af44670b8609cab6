/*
 * Adds a debug panel section with two buttons that each report an event and then fail on purpose,
 * one by raising SIGSEGV, the other by throwing; the report has to come first.
 */
#include <csignal>
#include <stdexcept>

#include "game/shell/AnalyticsCollector.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/debug/DebugPanel.h"

DEBUG_SECTION(AnalyticsCollector, "Analytics", 90, &AnalyticsCollector::RenderDebug)

// Both are meant for the crash reports.
void AnalyticsCollector::RenderDebug() {
    if (!VorlaAnalytics::Exists()) return;
    auto& gui = GetWorld().Service<DebugGui>();
    if (gui.Button("Access Violation")) {
        Report("AccessViolation");
        std::raise(SIGSEGV);
    }
    if (gui.Button("Non-fatal Exception")) {
        Report("Non-fatal");
        throw std::runtime_error("Test Exception");
    }
}
