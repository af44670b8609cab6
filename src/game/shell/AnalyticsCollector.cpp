#include "game/shell/AnalyticsCollector.h"

COMPONENT(AnalyticsCollector)

void AnalyticsCollector::OnWake() {}
void AnalyticsCollector::OnFrame() {}
void AnalyticsCollector::OnPause(bool) {}
void AnalyticsCollector::OnQuit() {}
void AnalyticsCollector::OnDestroy() {}

void AnalyticsCollector::ControlsInverted(bool) {}
