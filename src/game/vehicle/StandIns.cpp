// Stands in for what trucks call in every race and others are still building.
// Weak: the real bodies replace these as they arrive. To be deleted then.
#include "game/shell/Game.h"

__attribute__((weak)) std::string Game::GetFallbackPath(const std::string& path, bool) { return path; }
