#include "platform/backend/LoginManager.h"
#include "platform/debug/DebugPanel.h"

// Room for what somebody may want to see.
DEBUG_SECTION(LoginManager, "Network Manager", 90, [](LoginManager&) {})
DEBUG_SECTION(LoginManager, "Social Manager", 90, [](LoginManager&) {})
