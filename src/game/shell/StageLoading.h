#pragma once

#include <functional>

class StageInfo;

// Loads a stage behind the loading screen, then goes on; `isNew` is false when it was there already.
// One that can't be loaded leads to the main menu and the stage before instead, without a word to `goOn`.
void LoadStageThen(StageInfo* stage, bool saveAsLastLoadedStage, bool forceLoad, std::function<void(bool isNew)> goOn);
