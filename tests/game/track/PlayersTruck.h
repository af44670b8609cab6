/*
 * Builds a small world in which a test can move the player's truck and listen to the game's
 * events. The constructor sets up the saves, the game, the ground and the truck in that order and
 * lets a second pass. A test then places the truck with PutTruckAt and lets time run with Wait,
 * which steps m_world. What Hear subscribes to gathers in m_events in the order in which it
 * arrives.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/base/Clock.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Material.h"
#include "engine/render/Sprite.h"
#include "engine/scene/Layers.h"
#include "foundation/EventSubscriptions.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/stunts/StuntTracker.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/TestPhone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

// The player's Micro on a plain, with as much of the game as it takes.
class PlayersTruckScene : public testing::Test {
protected:
    PlayersTruckScene() {
        VorlaPlayerPrefs::Get();
        VorlaSaveManager::Create<SaveManager>();
        SaveManager::ResetLocal("save", false);
        m_game = &Object::Create("Game");
        m_game->AddDisabled<Game>().m_coinValues = {5, 10, 20};
        m_game->Add<TruckLibrary>().Init();
        m_tracker = &m_game->Add<StuntTracker>();
        m_player = &m_game->AddDisabled<Player>();
        Object& ground = Object::Create("Ground");
        ground.SetLayer(LayerNumber("Hill Player"));
        ground.Add<EdgeCollider>([](EdgeCollider& line) { line.SetPoints({{-50, 0}, {500, 0}}); });
        m_player->LoadTruck("Micro", true);
        // Truck() goes through the player's loaded truck, so this has to come after LoadTruck.
        m_tracker->SetTruckController(&Truck());
        PutTruckAt(10);
        Wait(1);
    }
    TruckController& Truck() { return *m_player->LoadedTruck()->TruckController(); }
    void PutTruckAt(float x) { Truck().ResetPosition(false, {x, 1.1f}, 0, {0, 0}, 0); }
    // Runs whole steps, so a time that ends between two steps is rounded up.
    void Wait(double seconds) {
        for (double time = 0; time < seconds; time += World::k_step) m_world.Frame(World::k_step);
    }
    // Keeps the events of one enumeration: its text, or the event's own name.
    void Hear(const EnumType& type) {
        m_hearing.push_back(RouterSubscription(
            EventRouter::Global(),
            [this](const EnumValue& event, const Value& parameter) {
                m_events.push_back(parameter.IsText() ? parameter.AsText() : event.type->TextOf(event.number));
            },
            type));
    }

    TestPhone m_phone;
    TestClock m_clock;
    World m_world;
    Object* m_game;
    Player* m_player;
    StuntTracker* m_tracker;
    std::vector<std::string> m_events;
    // Stays below m_events: members are destroyed from the last to the first, so the callbacks go
    // before the list that they fill.
    std::vector<RouterSubscription> m_hearing;
};
