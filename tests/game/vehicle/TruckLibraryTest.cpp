// The catalogue of trucks, what the player bought for them, and prestige.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/render/Material.h"
#include "engine/render/Model.h"
#include "engine/render/Sprite.h"
#include "engine/scene/Template.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

namespace {

using testing::ElementsAre;

// Every test starts with a reset save and a freshly initialised library. The members are built in
// the order they stand: the phone first, then the world, and both before the constructor's body,
// which creates objects in that world. They go in reverse, so the world is gone before the phone
// it may use.
class Trucks : public testing::Test {
protected:
    Trucks() {
        VorlaPlayerPrefs::Get();
        VorlaSaveManager::Create<SaveManager>();
        SaveManager::ResetLocal("save", false);
        Object& game = Object::Create("Game");
        // The Game component is looked up by its name and made the instance by hand, before the
        // libraries join it on the same object. The stages are added before the library of trucks
        // is initialised.
        static_cast<Game&>(game.Add(*ComponentType::Find("Game"), {}, false)).SetInstance();
        m_stages = &game.Add<SetLibrary>();
        m_library = &game.Add<TruckLibrary>();
        m_library->Init();
    }
    Truck& Get(const char* name) const { return *m_library->GetTruck(name); }
    // Selects the prestige first and then replaces the list that goes with it: 0 writes
    // m_upgradeLevels, 1 m_gtUpgradeLevels and anything else m_sxUpgradeLevels. The numbers go
    // into the record unchecked and nothing is applied, so a test can plant impossible levels and
    // must call ApplyUpgrades itself if it wants to drive with them.
    static void Levels(Truck& truck, int prestige, std::vector<int32_t> levels) {
        truck.SetSelectedPrestigeLevel(prestige);
        TruckSaveData& save = *truck.Save();
        (prestige == 0   ? save.m_upgradeLevels
         : prestige == 1 ? save.m_gtUpgradeLevels
                         : save.m_sxUpgradeLevels) = std::move(levels);
    }

    TestPhone m_phone;
    World m_world;
    SetLibrary* m_stages;
    TruckLibrary* m_library;
};

// --- What is written in two places must agree, and what is named must be there

TEST_F(Trucks, AreComplete) {
    ASSERT_EQ(m_library->Trucks().size(), 10u);
    EXPECT_EQ(m_library->DefaultTruck()->Name(), "Micro");
    for (const Ref<Truck>& truck : m_library->Trucks()) {
        SCOPED_TRACE(truck->Name());
        EXPECT_EQ(m_library->GetTruckByType(truck->Type()), truck.Get());
        EXPECT_EQ(EnumName(truck->Type()), truck->Name());
        EXPECT_TRUE(truck->IsAvailableInCurrentGameState());
        EXPECT_EQ(truck->FirstUnlockCriterion() == nullptr, truck->Name() == "Micro");
        if (truck->FirstUnlockCriterion()) {  // an unknown name would find the first stage
            EXPECT_EQ(m_stages->FindStageByName(truck->m_requiredStageName)->m_name, truck->m_requiredStageName);
        }
        // An assertion rather than an expectation, since the loop below follows this pointer.
        ASSERT_TRUE(truck->m_upgradeData);
        for (int part = 0; part < Truck::k_numParts; ++part) {
            const UpgradeList& list = truck->m_upgradeData->m_upgradeLists.at(static_cast<size_t>(part));
            EXPECT_EQ(list.m_upgradePart, static_cast<UpgradePart>(part));
            // Each part needs a row for every level of the highest prestige, even though lower
            // prestiges stop earlier in the same list.
            EXPECT_EQ(list.m_items.size(), size_t(Truck::k_sxMaxLevels));
        }
        const auto* ghost = FindTemplate<Truck>(truck->Name());
        EXPECT_TRUE(ghost && ghost->m_name == truck->Name());
    }
}

// The tuning stands both in the template of the controller and in the truck's base numbers. The
// base is turned into a map of named values, and each is compared with the controller's field of
// the same name. A field that only the controller has is not noticed here.
TEST_F(Trucks, GhostsDriveAsTrucksAreBuilt) {
    for (const Ref<Truck>& truck : m_library->Trucks()) {
        SCOPED_TRACE(truck->Name());
        const auto* ghost = FindTemplate<TruckController>(truck->Name() + "Truck");
        ASSERT_TRUE(ghost);
        // The centre of mass is compared as one offset. The base numbers that make it up start
        // with m_centreOfMass and are passed over in the loop, since they are covered by this
        // line.
        EXPECT_EQ(ghost->m_centreOfMassOffset, truck->m_base.CentreOfMassOffset());
        const Value built = ToValue(truck->m_base);
        for (const auto& [name, value] : *built.Map()) {
            if (name.starts_with("m_centreOfMass")) continue;
            const Field* field = ghost->GetType().record->FindField(name);
            ASSERT_TRUE(field) << name;
            EXPECT_EQ(ReadValue(field->type(), field->In(static_cast<const void*>(ghost))), value) << name;
        }
    }
}

// Or the results would show a player before that ghost, and what he has won by it would stay locked.
TEST_F(Trucks, AndStagesAreWonInTheTimeOfTheSecondGhost) {
    const auto check = [](const UnlockCriterion* goal, const std::string& prize) {
        if (!goal || goal->Type() != UnlockCriterion::CriterionType::Time) return;
        // A failed assertion leaves just this lambda, so the loops below still check the remaining
        // trucks and stages.
        ASSERT_TRUE(goal->Stage()) << prize;
        // Ghosts count from 0, so at(1) is the second; with fewer than two it throws instead of
        // reading past the end.
        EXPECT_EQ(goal->m_targetValue, goal->Stage()->m_ghosts.at(1).m_time) << prize;
    };
    for (const Ref<Truck>& truck : m_library->Trucks()) check(truck->FirstUnlockCriterion(), truck->Name());
    for (const Ref<StageInfo>& stage : m_stages->Stages()) check(stage->FirstUnlockCriterion(), stage->m_name);
}

// --- Upgrades

TEST_F(Trucks, DriveWithOneRowOfEachPart) {
    Truck& micro = Get("Micro");
    micro.ApplyUpgrades();
    // With all levels at 0 the live numbers equal the base, so the first row of each part must add
    // nothing to this truck.
    EXPECT_EQ(ToValue(micro.Live()), ToValue(micro.m_base));
    // Speed goes to level 2 and Grip to level 1. The expectations take row 2 of list 0 and row 1
    // of list 1 alone: the rows of a part are not summed on the way up, and the index of a list is
    // the number of its part. No call to ApplyUpgrades follows, so raising a level must refresh
    // the live numbers by itself.
    for (int i = 0; i < 2; ++i) micro.IncrementUpgradeLevel(UpgradePart::Speed);
    micro.IncrementUpgradeLevel(UpgradePart::Grip);
    const auto& lists = micro.m_upgradeData->m_upgradeLists;
    EXPECT_FLOAT_EQ(micro.Live().m_forwardSpeed, micro.m_base.m_forwardSpeed + lists[0].m_items[2].m_forwardSpeed);
    EXPECT_FLOAT_EQ(micro.Live().m_wheelFriction, 1 + lists[1].m_items[1].m_wheelFriction);

    // Levels outside the list are held to its ends: 1000 drives with the last row of Speed, and -5
    // with the first row of Grip, which leaves the friction at 1.
    Levels(micro, 0, {1000, -5, 0, 0, 0});  // from a damaged save
    micro.ApplyUpgrades();
    EXPECT_FLOAT_EQ(micro.Live().m_forwardSpeed, micro.m_base.m_forwardSpeed + lists[0].m_items.back().m_forwardSpeed);
    EXPECT_FLOAT_EQ(micro.Live().m_wheelFriction, 1);
}

TEST_F(Trucks, UseNumbersFromAfarOnlyIfTheyCanDriveWithThem) {
    m_phone.Write("phone/remote-active.json",
                  R"({"Micro.TopSpeed": "1e30", "Micro.WheelMass": "1e9", "Micro.ComY": "-400",
        "Micro.MaxTorque": "nan", "Micro.ThrottleTime": "0", "Micro.MidAirTorque": "8"})");
    // The phone is asked for once its file is written, and the upgrades are applied after that, so
    // that the numbers are there to be used.
    m_world.Service<Phone>();
    Truck& micro = Get("Micro");
    micro.ApplyUpgrades();
    // Each number is judged by itself. The five that are too large, too low, zero or not a number
    // leave the base value standing, while the torque of 8 beside them is still taken.
    TruckTuning wanted = micro.m_base;
    wanted.m_midAirTorque = 8;
    EXPECT_EQ(ToValue(micro.Live()), ToValue(wanted));
}

// The levels stand in the order of the parts, with Boost last. levelsOfAPart counts level 0 as
// well, so 10 means that 9 is the highest. The text has one hexadecimal digit for each part.
struct UpgradeCase {
    int prestige;
    std::vector<int32_t> levels;
    int total, mostTotal, levelsOfAPart;
    bool isAtMax;
    const char* text;
};

TEST_F(Trucks, CountTheirLevelsByPrestige) {
    Truck& truck = Get("Monster");
    // The most a truck can reach is 4 * 9 = 36 without prestige, where Boost is left out, then 5 *
    // 11 = 55 and 5 * 13 = 65. In the last row 0 + 3 + 10 + 12 + 13 gives 38, and 10, 12 and 13
    // are written A, C and D.
    for (const UpgradeCase& c : {UpgradeCase{0, {9, 9, 9, 8, 0}, 35, 36, 10, false, "99980"},
                                 UpgradeCase{0, {9, 9, 9, 9, 0}, 36, 36, 10, true, "99990"},  // without boosts
                                 UpgradeCase{1, {11, 0, 0, 0, 0}, 11, 55, 12, false, "B0000"},
                                 UpgradeCase{2, {0, 3, 10, 12, 13}, 38, 65, 14, false, "03ACD"}}) {
        SCOPED_TRACE(c.text);
        Levels(truck, c.prestige, c.levels);
        EXPECT_EQ(truck.TotalUpgradeLevel(), c.total);
        EXPECT_EQ(truck.MaxTotalUpgradeLevel(), c.mostTotal);
        EXPECT_EQ(truck.MaxUpgradeLevel(), c.levelsOfAPart);
        EXPECT_EQ(truck.IsAtMaxUpgrades(), c.isAtMax);
        EXPECT_EQ(truck.UpgradeString(), c.text);
        EXPECT_TRUE(std::ranges::equal(Truck::ParseUpgradeString(c.text), c.levels));
    }
    // The truck still has the levels of the last row, at prestige 2. Boost stands at 13 of 13, so
    // another step costs 0 and changes nothing.
    EXPECT_EQ(truck.UpgradeStringCommaSeparated(), "0,3,10,12,13");
    EXPECT_EQ(truck.GetCostOfNextUpgrade(UpgradePart::Boost), 0);  // it is at its last
    truck.IncrementUpgradeLevel(UpgradePart::Boost);
    EXPECT_EQ(truck.CurrentUpgradeLevel(UpgradePart::Boost), 13);
}

// --- The saved record

TEST_F(Trucks, GrowOldRecords) {
    // A record with three parts is filled up with zeros to five, and the levels it had keep their
    // places. The change is made in the save itself, so the library has to be reset before the
    // truck is asked for it.
    SaveManager::Current()->GetDataForTruck(VehicleType::Tank)->m_upgradeLevels = {2, 1, 4};
    m_library->Reset();
    EXPECT_THAT(Get("Tank").Save()->m_upgradeLevels, ElementsAre(2, 1, 4, 0, 0));
}

TEST_F(Trucks, StandInTheCarouselOncePerPrestige) {
    // With no game state left no truck is available, and the test lets in just two. Micro takes
    // places 0 and 1 for its prestiges 0 and 1, and Monster takes place 2. Tank adds nothing,
    // although its prestige is unlocked.
    for (const Ref<Truck>& truck : m_library->Trucks()) truck->m_availableGameStates = 0;
    Truck &micro = Get("Micro"), &tank = Get("Tank"), &monster = Get("Monster");
    micro.m_availableGameStates = monster.m_availableGameStates = 1;
    micro.SetUnlockedPrestigeLevel(1);
    tank.SetUnlockedPrestigeLevel(2);
    EXPECT_EQ(m_library->NumberTrucksAvailable(), 3);
    struct Place {
        int index;
        Truck* truck;
        int prestige;
    };
    for (const Place& place :
         {Place{0, &micro, 0}, {1, &micro, 1}, {2, &monster, 0}, {3, nullptr, 0}, {-1, &micro, 0}}) {
        // Starts at a value that no row expects, to show that the call sets it every time. Past
        // the end it answers no truck and prestige 0, while a negative index gives the first
        // place.
        int prestige = -1;
        EXPECT_EQ(m_library->GetAvailableTruckByIndex(place.index, prestige), place.truck) << place.index;
        EXPECT_EQ(prestige, place.prestige) << place.index;
    }
}

TEST_F(Trucks, TakePrestigeFromTheServer) {
    ValueMap user;
    // Each number is a set of bits, one for each truck in the order of the library. 5 is binary
    // 101, so trucks 0 and 2 have the first prestige; 4 is binary 100, so truck 2 has the second
    // as well, and the higher one counts.
    user["vehiclesPrestiged1"] = 5;
    user["vehiclesPrestiged2"] = 4;
    ValueMap response;
    response["user"] = user;
    m_library->SetStateFromServer(response);
    EXPECT_EQ(m_library->Trucks()[0]->UnlockedPrestigeLevel(), 1);
    EXPECT_EQ(m_library->Trucks()[1]->UnlockedPrestigeLevel(), 0);
    EXPECT_EQ(m_library->Trucks()[2]->UnlockedPrestigeLevel(), 2);
}

TEST_F(Trucks, AreOwnedOneByOne) {
    EXPECT_EQ(m_library->GetOwnedTrucks().size(), 10u);  // none is owned: all may be shown
    Get("Buggy").Unlock();
    EXPECT_THAT(m_library->GetOwnedTrucks(), ElementsAre(&Get("Buggy")));
    // An unknown name finds the default truck rather than null, which is why Get in the fixture
    // can follow the pointer without a check.
    EXPECT_EQ(m_library->GetTruck("Hovercraft"), &Get("Micro"));
}

// --- The truck that drives

TEST_F(Trucks, LoadWhatTheyAreAskedFor) {
    Truck& ghost = *Clone(*FindTemplate("Buggy")).Find<Truck>();
    ghost.LoadController("Buggy", false);
    TruckController* first = ghost.TruckController();
    ASSERT_TRUE(first);
    EXPECT_EQ(first->GetObject().Name(), "OpponentTruck_Buggy");
    EXPECT_GT(first->GetObject().Position().z, 0);
    // Asking again for the truck that is already loaded must keep its controller, or pointers such
    // as the one held here would dangle.
    ghost.LoadController("Buggy", false);
    EXPECT_EQ(ghost.TruckController(), first);

    // Names come from files that others made.
    ghost.LoadController("../../etc/Buggy", false);
    // A name that is not in the catalogue loads Micro, whose speed gives it away.
    EXPECT_EQ(ghost.TruckController()->m_forwardSpeed, Get("Micro").m_base.m_forwardSpeed);
}

}  // namespace
