#pragma once

#include <string_view>

// Records the ghosts that come with the game. On each stage a scripted driver
// races until he meets the marks that assets/data/stages.json sets. The runs go
// to assets/ghosts; where a mark can't be met, the stage's record follows the run.
//
// Run it again whenever stages or trucks drive differently. The name is that
// of a stage or of one ghost; an empty one means all. False when somebody couldn't
// finish.
bool BakeGhosts(std::string_view name);
