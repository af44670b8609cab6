// What trucks are dressed in.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/render/Material.h"
#include "engine/render/Renderer.h"
#include "game/TestRace.h"
#include "game/vehicle/Drive.h"
#include "platform/TestPhone.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class TruckLooks : public testing::Test {
protected:
    // Reads the material the renderer shares, by name, so a test can tell which paint a part wears
    // without drawing it.
    std::string PaintOf(const char* part) {
        return m_drive.Truck().m_artShell->FindChild(part)->Find<MeshRenderer>()->SharedMaterial()->GetName();
    }
    // Lists every child of the four hub mounts, wheel by wheel. A hub that was left on when the
    // next was put on would show as a fifth name.
    std::vector<std::string> Hubs() {
        std::vector<std::string> hubs;
        for (const char* wheel : {"FR", "FL", "BR", "BL"}) {
            for (const Object* hub : m_drive.Truck().GetObject().FindInTree("Hub" + std::string(wheel))->Children()) hubs.push_back(hub->Name());
        }
        return hubs;
    }
    TestPhone m_phone;
    Drive m_drive{"Micro"};
};

TEST_F(TruckLooks, PaintFallsBackToTheTrucksOwn) {
    TruckController& truck = m_drive.Truck();
    const std::string own = PaintOf("Shell");
    // Takes away what was logged while the truck was made, so that the checks below see just the
    // messages of painting.
    m_phone.Logged();
    truck.SetPaintJob(VehicleType::Micro, "Tiger");
    EXPECT_EQ(PaintOf("Shell"), "MicroShellTigerMat");
    EXPECT_EQ(PaintOf("AccessoriesB"), "MicroAccessoriesTigerMat");  // hidden parts, too
    truck.SetPaintJob(VehicleType::Micro, "Default");
    EXPECT_EQ(PaintOf("Shell"), own);
    EXPECT_THAT(m_phone.Logged(), IsEmpty());
    // An unknown paint leaves the truck in its own and logs one message for each of the two
    // materials it looked for. "Default" above ends in the same look but is a proper choice, so it
    // logs nothing.
    truck.SetPaintJob(VehicleType::Micro, "Plaid");
    EXPECT_EQ(PaintOf("Shell"), own);
    EXPECT_THAT(m_phone.Logged(), ElementsAre(HasSubstr("MicroShellPlaidMat"), HasSubstr("MicroAccessoriesPlaidMat")));
}

TEST_F(TruckLooks, EachWheelWearsOneHub) {
    m_drive.Truck().SetHubs("Tiger");
    m_drive.Truck().SetHubs("Gold");
    EXPECT_THAT(Hubs(), ElementsAre("HubGold", "HubGold", "HubGold", "HubGold"));
    // Hubs that do not exist give the plain ones, not those worn before and not bare wheels.
    m_drive.Truck().SetHubs("Square");
    EXPECT_THAT(Hubs(), ElementsAre("HubPlain", "HubPlain", "HubPlain", "HubPlain"));
}

TEST_F(TruckLooks, PrestigeShowsItsOwnParts) {
    // Level 0 comes last, to show that the parts of a prestige are put away again and not merely
    // absent at the start.
    for (const int level : {1, 2, 0}) {
        m_drive.Truck().SetPrestigeLevel(level);
        EXPECT_EQ(m_drive.Truck().m_accessoriesB->IsActive(), level == 1);
        EXPECT_EQ(m_drive.Truck().m_accessoriesC->IsActive(), level == 2);
    }
}

// --- In the game

TEST(TruckInTheGame, KeepsWhatItsPlayerBoughtWhileAnotherIsDriven) {
    TestPhone phone;
    TestRace race("Tropical01", "Micro");
    Truck& micro = *Game::TruckLibrary()->GetTruck("Micro");
    micro.SetEquippedPaintJobID("Tiger");
    Game::Player()->LoadTruck("Buggy", false);
    // Micro gets a controller of its own beside the Buggy that the player drives. Dressing it must
    // read Micro's paint and must not write that of the driven truck into its record.
    micro.LoadController("Micro", true);  // to be looked at
    micro.ApplyCustomizations();
    EXPECT_EQ(micro.EquippedPaintJobID(), "Tiger");
    micro.DestroyController();
}

// Seconds for the 20 m of the pool in Tropical05.
TEST(TruckInTheGame, BoatsCrossWaterFasterThanTrucksWadeThroughIt) {
    std::map<std::string, float> speed;
    for (const char* truck : {"Boat", "Amphibian", "Micro"}) {
        TestPhone phone;
        // Phone and race are made anew for each truck and end with the turn of the loop, so no
        // race inherits anything from the one before.
        TestRace race("Tropical05", truck);
        float sum = 0, count = 0;
        race.m_eachStep = [&] {
            // Samples are taken only between x = 99 and 105, well inside the water, so the run-up
            // does not count. What is compared is the mean forward speed there, and larger is
            // faster.
            if (race.Position().x < 99 || race.Position().x > 105) return;
            EXPECT_TRUE(race.Truck().IsInWater());
            sum += race.Truck().RigidBodyNear()->Velocity().x;
            ++count;
        };
        race.Drive(13);
        // A truck that never got that far would lead to a division by zero; the message tells how
        // its race ended.
        ASSERT_GT(count, 0) << race.HowItEnded();
        speed[truck] = sum / count;
    }
    EXPECT_GT(speed["Boat"], speed["Amphibian"]);
    EXPECT_GT(speed["Amphibian"], speed["Micro"]);
}

}  // namespace
