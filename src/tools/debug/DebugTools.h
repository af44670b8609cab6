#pragma once

// What `./play --debug-panel` does: makes the panel with all its sections.
void OpenDebugPanel();
