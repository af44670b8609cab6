/*
 * Holds only the COMPONENT line for PlatformSettingsModelBehaviour.
 */
#include "platform/core/ToolSettings.h"

COMPONENT(PlatformSettingsModelBehaviour)
