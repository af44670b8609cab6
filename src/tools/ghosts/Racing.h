#pragma once

#include <string>
#include <vector>

#include "engine/base/Ref.h"
#include "engine/scene/World.h"

class Level;
class Player;
class SetLibrary;
class StageInfo;
class TruckController;
class TruckLibrary;

// A game with just what a race needs, and nothing of the player's: for drivers
// that are scripts. It runs as fast as the machine can, and each run is the same.
class Racing {
public:
    Racing();  // throws when trucks or stages can't be read
    Racing(const Racing&) = delete;
    Racing& operator=(const Racing&) = delete;

    std::vector<Ref<StageInfo>> Stages() const;  // the variants of the first one too
    // `track` is the stage file, if it isn't the record's own. False, with the error in the log, when it is broken.
    bool Load(StageInfo& stage, const std::string& truck, const std::string& track = {});
    void PutOnTheLine(int upgrades);  // the level of each part
    void Step();                      // throws when the program is asked to end

    World& GetWorld() { return m_world; }
    Object& GetGame() { return m_game; }
    Level& GetLevel() { return *m_level; }
    TruckController& Truck();

private:
    struct DataFolder {
        DataFolder();
        ~DataFolder();
    } m_folder;  // before the world, which saves until its end
    World m_world;
    Object& m_game;
    TruckLibrary* m_trucks;
    SetLibrary* m_stages;
    Player* m_player;
    Ref<Level> m_level;
};
