/*
 * Gives VorlaScreenManager a debug section whose callback has an empty body.
 */
#include "platform/debug/DebugPanel.h"
#include "ui/framework/VorlaScreenManager.h"

DEBUG_SECTION(VorlaScreenManager, "VorlaUI", 90, [](VorlaScreenManager&) {})
