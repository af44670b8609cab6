// How a run ends for the player's truck, and what the game hears of it.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/render/Material.h"
#include "engine/render/Model.h"
#include "engine/render/Sprite.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/Drive.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/TestPhone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/framework/ScreenNames.h"

namespace {

using testing::ElementsAre;

// The player sits in a Micro on a plain.
class PlayersTruck : public testing::Test {
protected:
    // Builds the little of the game that a player's truck needs, in order: saved data, the game
    // object with its library, player and level, then the ground, and only then the truck that
    // stands on it.
    PlayersTruck() {
        VorlaPlayerPrefs::Get();
        VorlaSaveManager::Create<SaveManager>();
        SaveManager::ResetLocal("save", false);
        Object& game = Object::Create("Game");
        static_cast<Game&>(game.Add(*ComponentType::Find("Game"), {}, false)).SetInstance();
        game.Add<TruckLibrary>().Init();
        m_player = &game.AddDisabled<Player>();
        Game::SetLevel(&game.AddDisabled<Level>());
        MakeGround({{-50, 0}, {2000, 0}}, 1);
        m_player->LoadTruck("Micro", false);
        m_truck = m_player->LoadedTruck()->TruckController();
        m_truck->ResetPosition(false, {0, m_truck->m_spawnHeight}, 0, {0, 0}, 0);
        Step(0.5);
        // Listening starts after the truck has been loaded and has settled, so m_heard holds
        // nothing from the setup. An event becomes its name, followed by its parameter only if
        // that is an enumeration, as in "GoToScreen ResultsSP2".
        for (const EnumType* type :
             {&EnumTypeOf(GameEventCode{}), &EnumTypeOf(VorlaUIEventCode{}), &EnumTypeOf(FeedbackEventCode{})}) {
            m_hearing.push_back(RouterSubscription(
                EventRouter::Global(),
                [this](const EnumValue& event, const Value& parameter) {
                    m_heard.push_back(event.type->TextOf(event.number) +
                                      (parameter.Enumeration() ? " " + parameter.AsText() : ""));
                },
                *type));
        }
    }
    void Step(double seconds) {
        // The small margin keeps rounding in the summed time from adding one frame too many.
        for (double time = 0; time < seconds - 1e-6; time += World::k_step) m_world.Frame(World::k_step);
    }
    // An invisible area around the truck.
    void Surround(const char* tag) const {
        Object& area = Object::Create("Area");
        area.SetTag(tag);
        area.SetPosition(Vec3(m_truck->RigidBodyNear()->Position(), -3.9f));
        // A trigger only reports the truck and doesn't push it, so the tag alone decides what
        // happens.
        area.Add<BoxCollider>([](BoxCollider& box) {
            box.SetSize({8, 8});
            box.SetTrigger(true);
        });
    }
    float DriversWay() const {  // metres from his seat
        // Measured in the plane of the road, without depth: small while he sits in the truck,
        // larger once he has been thrown out.
        const Object& torso = *m_truck->m_character->FindInTree("Torso");
        return glm::distance(Vec2(torso.Position()), Vec2(m_truck->TransformNear()->Position()));
    }

    TestPhone m_phone;
    World m_world;
    Player* m_player;
    TruckController* m_truck;
    std::vector<std::string> m_heard;
    // Declared last and so destroyed first: the subscriptions write into m_heard through this
    // object and must end before it does.
    std::vector<RouterSubscription> m_hearing;
};

struct DeathCase {
    const char* name;
    Player::CauseOfDeath cause;
    bool explodes;
    // Counted from the moment the death has been noticed, with a tenth of a second of play before
    // it.
    double secondsToResults;
};
class Death : public PlayersTruck, public testing::WithParamInterface<DeathCase> {};

TEST_P(Death, ThrowsTheDriverAndLeadsToTheResults) {
    const DeathCase& c = GetParam();
    using Cause = Player::CauseOfDeath;
    // A lost mascot and an empty tank are ordered from the truck directly. The other two deaths
    // come from an area that appears around it, as they would from one it drives into.
    switch (c.cause) {
        case Cause::Mascot: m_truck->ForceAntennaBreak(0); break;
        case Cause::NoFuel: m_truck->TriggerOutOfFuelDeath(); break;
        case Cause::Exploded: Surround("ExplosionDeathTrigger"); break;
        default: Surround("RavineDeathTrigger");
    }
    Step(0.06);
    ASSERT_TRUE(m_truck->IsDead());
    EXPECT_EQ(m_truck->CauseOfDeath(), c.cause);
    // The whole list is compared, so order counts and no further event may have been heard. A fall
    // into a ravine has no explosion, and the first entry goes.
    std::vector<std::string> wanted{"VehicleExplode", "Level_Finished"};
    if (!c.explodes) wanted.erase(wanted.begin());
    EXPECT_EQ(m_heard, wanted);

    // Closes in on the moment from both sides: for 2.3 the results must not be the last event
    // after 2.2 seconds, and must be after 2.32.
    Step(c.secondsToResults - 0.1);
    EXPECT_NE(m_heard.back(), "GoToScreen ResultsSP2");
    Step(0.12);
    EXPECT_EQ(m_heard.back(), "GoToScreen ResultsSP2");
    EXPECT_GT(DriversWay(), 1.5f);
    // The loose bonnet and the fire belong to an explosion only, so after a ravine both have to
    // stay hidden.
    const Object *bonnet = m_truck->GetObject().FindInTree("Debris/Bonnet"),
                 *fire = m_truck->m_artShell->FindChild("WreckFire");
    EXPECT_EQ(bonnet->IsActive(), c.explodes);
    EXPECT_EQ(fire->IsActive(), c.explodes);

    // A reset has to undo everything at once, without a step in between: the death, the driver's
    // flight and the visible wreck.
    m_truck->ResetPosition(false, {0, m_truck->m_spawnHeight}, 0, {0, 0}, 0);
    EXPECT_FALSE(m_truck->IsDead());
    EXPECT_LT(DriversWay(), 0.5f);
    EXPECT_FALSE(bonnet->IsActive() || fire->IsActive());
}

INSTANTIATE_TEST_SUITE_P(By, Death,
                         testing::Values(DeathCase{"Mascot", Player::CauseOfDeath::Mascot, true, 3.5},
                                         DeathCase{"EmptyTank", Player::CauseOfDeath::NoFuel, true, 2.3},
                                         DeathCase{"Explosion", Player::CauseOfDeath::Exploded, true, 2.3},
                                         DeathCase{"Ravine", Player::CauseOfDeath::Fell, false, 2.3}),
                         [](const auto& row) { return std::string(row.param.name); });

// Lays the truck on its roof and measures the time between the warning event and the death.
TEST_F(PlayersTruck, OnItsBackLosesTheMascotHalfASecondAfterItTouches) {
    m_truck->ResetPosition(false, {0, 1.5f}, 180, {0, 0}, 0);
    m_heard.clear();
    double primed = -1, dead = -1;
    for (double time = 0; time < 3 && dead < 0; time += World::k_step) {
        m_world.Frame(World::k_step);
        // Only the first warning is noted, since the list keeps it and would match again in every
        // later frame.
        if (primed < 0 && std::ranges::count(m_heard, "MascotTrigger")) primed = time;
        if (m_truck->IsDead()) dead = time;
    }
    // Without a warning the difference below would be meaningless. A death that never comes needs
    // no check of its own: dead stays -1 and the difference is far from 0.5.
    ASSERT_GE(primed, 0);
    EXPECT_NEAR(dead - primed, 0.5, 0.07);
    EXPECT_EQ(m_truck->CauseOfDeath(), Player::CauseOfDeath::Mascot);
}

// The reset comes while the break is still pending, before any step could carry it out.
TEST_F(PlayersTruck, AResetForgetsABreakThatWasOnItsWay) {
    m_truck->ForceAntennaBreak(10);
    m_truck->ResetPosition(false, {0, m_truck->m_spawnHeight}, 0, {0, 0}, 0);
    Step(1);
    EXPECT_FALSE(m_truck->IsDead());
}

// Resets half a second after the death, well before the results are due at 3.5 seconds. The 4
// seconds that follow reach past that moment, so a results screen left over from the first run
// would be heard.
TEST_F(PlayersTruck, ANewRunIsNotEndedByTheLastDeath) {
    m_truck->ForceAntennaBreak(0);
    Step(0.5);
    m_truck->ResetPosition(false, {0, m_truck->m_spawnHeight}, 0, {0, 0}, 0);
    Step(4);
    EXPECT_EQ(std::ranges::count(m_heard, "GoToScreen ResultsSP2"), 0);
}

}  // namespace
