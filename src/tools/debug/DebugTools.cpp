/*
 * Builds the debug panel and its sections at the start. The event goes out last, so its listeners
 * find both in place.
 */
#include "tools/debug/DebugTools.h"

#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "platform/debug/DebugPanel.h"

void OpenDebugPanel() {
    DebugPanel::Create()->SetEnabled(true);
    World::Current().KeepAcrossScenes(Clone(*FindTemplate("DebugSections")));
    EventRouter::Global().RoutePersistentEvent(BootCodes::BOOT_DebugPanelInitialized);
}
