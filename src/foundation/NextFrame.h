#pragma once

#include <functional>

// Runs `call` once, in the update of the next frame, after every OnFrame.
// Calls asked for in one frame run in the order in which they were asked for.
void OnNextFrame(std::function<void()> call);
