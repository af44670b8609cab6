// Stunts of the player's truck, and the bar that they fill.
#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "engine/base/Codes.h"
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
#include "ui/framework/ScreenNames.h"

using testing::ElementsAre;

namespace {

class Stunts : public testing::Test {
protected:
    Stunts() {
        VorlaPlayerPrefs::Get();
        VorlaSaveManager::Create<SaveManager>();
        SaveManager::ResetLocal("save", false);
        Object& game = Object::Create("Game");
        game.AddDisabled<Game>();
        game.Add<TruckLibrary>().Init();
        m_tracker = &game.Add<StuntTracker>();
        m_player = &game.AddDisabled<Player>();
        m_heard = Subscribe(EventRouter::Global(), [this](const EnumValue& event, const Value& parameter) {
            if (event != UIEventCode::TopBar_EnableStuntButton) m_events.push_back(parameter.IsText() ? parameter.AsText() : event.type->TextOf(event.number));
        }, EnumTypeOf(UIEventCode{}));

        Object& ground = Object::Create("Ground");
        ground.SetLayer(LayerNumber("Hill Player"));
        ground.Add<EdgeCollider>([](EdgeCollider& line) { line.SetPoints({{-50, 0}, {500, 0}}); });
        m_player->LoadTruck("Micro", true);
        m_tracker->SetTruckController(&Truck());
        Truck().ResetPosition(false, {10, 1.1f}, 0, {0, 0}, 0);
        Wait(1);
    }
    TruckController& Truck() { return *m_player->LoadedTruck()->TruckController(); }
    void Wait(double seconds) {
        for (double time = 0; time < seconds; time += World::k_step) m_world.Frame(World::k_step);
    }
    // Held in the air, turning as fast as told; no solver in between.
    void Fly(double seconds, float degrees) {
        const double steps = seconds / World::k_step;
        for (int i = 0; i < steps; ++i) {
            Truck().ResetPosition(false, {10, 60}, degrees * static_cast<float>(i / steps), {0, 0}, 0);
            m_world.Frame(World::k_step);
        }
    }
    void Land() {
        Truck().ResetPosition(false, {10, 1.1f}, 0, {0, 0}, 0);
        Wait(0.5);
    }

    TestPhone m_phone;
    TestClock m_clock;
    World m_world;
    Player* m_player;
    StuntTracker* m_tracker;
    RouterSubscription m_heard;
    std::vector<std::string> m_events;
};

TEST_F(Stunts, ALongJumpCountsFromItsStart) {
    Fly(1.3, 0);
    Land();
    EXPECT_EQ(m_tracker->LevelXP(), 0) << "too short";
    Fly(2, 0);
    Land();
    EXPECT_NEAR(m_tracker->LevelXP(), 2, 0.2f);
    EXPECT_THAT(m_events, ElementsAre("StuntAirStart", "StuntAirEnd"));
}

TEST_F(Stunts, FlipsCountInBothDirections) {
    Fly(1.2, 690);
    Land();
    EXPECT_EQ(m_tracker->FlipCount(), 2) << "at 270 and at 630 degrees";
    EXPECT_EQ(m_tracker->LevelXP(), 6);
    Fly(1.2, -300);
    Land();
    EXPECT_EQ(m_tracker->FlipCount(), 3);
    EXPECT_THAT(m_events, ElementsAre("StuntBackFlip", "StuntBackFlip", "StuntBackFlip", "StuntFlip", "StuntFlip"));
}

TEST_F(Stunts, ALockedBarOpensWhenItsTimeHasPassed) {
    m_tracker->SetXP(12);
    EXPECT_TRUE(m_tracker->IsBarFull());
    m_tracker->IssueReward();
    EXPECT_TRUE(m_tracker->IsLocked());
    Fly(2, 0);
    Land();
    EXPECT_TRUE(m_tracker->IsLocked());
    EXPECT_EQ(m_tracker->LevelXP(), 0) << "stunts fill nothing while it is locked";

    m_clock.Advance(18.5 * 3600);
    EXPECT_NEAR(m_tracker->SecondsUntilNextStuntChest(), 5.5 * 3600, 60);
    EXPECT_EQ(m_tracker->UnlockCost(), 140);
    m_clock.Advance(5.6 * 3600);
    Wait(0.1);
    EXPECT_EQ(m_tracker->XP(), 0);
}

TEST_F(Stunts, DamagedLockTimesStartANewPeriod) {
    for (const std::string& damaged : {std::string("no base64!"), ToBase64("tomorrow")}) {
        VorlaPlayerPrefs::SetString(StuntTracker::k_unlockTimeKey, damaged);
        ASSERT_TRUE(m_tracker->UnlockTime());
        EXPECT_NEAR(m_tracker->SecondsUntilNextStuntChest(), 24 * 3600, 2) << damaged;
    }
    m_tracker->UnlockNow();
    m_tracker->UnlockCost();  // starts one, too
    m_clock.Advance(60);
    EXPECT_EQ(m_tracker->UnlockCost(), 500);
}

}  // namespace
