// The list of stages, what opens them, and the tracks that are there.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/scene/Resources.h"
#include "engine/ui/DebugGui.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/track/StageFile.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "platform/TestPhone.h"
#include "platform/localisation/Language.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

namespace {

using testing::ElementsAre;
using CriterionType = UnlockCriterion::CriterionType;

// Checks the stage list without booting the game: a bare Game object carries the library, and a
// freshly reset save stands behind it. Tests write records straight into that save through Drive,
// then ask the library or a stage what follows from them. Changes to what the list is built from,
// such as the cohort or old record keys, are followed by a Reset before the checks. The last test
// compares the list with the track files.
class Stages : public testing::Test {
protected:
    Stages() {
        // Called for its effect alone. Preferences, save manager and an empty save are set up in
        // this order before the library is initialised on top of them.
        VorlaPlayerPrefs::Get();
        VorlaSaveManager::Create<SaveManager>();
        SaveManager::ResetLocal("save", false);
        Object& game = Object::Create("Game");
        game.Add(*ComponentType::Find("Game"), {}, false);
        m_library = &game.Add<SetLibrary>();
        m_library->Init();
    }
    // The result is used unchecked, so the name must be one that the library finds.
    StageInfo& Stage(const char* name) const { return *m_library->FindStageByName(name); }
    // Stores a record as if the race had been run. The best vehicle is overwritten without a
    // comparison, so the last call wins even with a slower time.
    static void Drive(StageInfo& stage, VehicleType truck, int prestige, int distance, float time) {
        auto record = std::make_shared<StageInfo::VehicleRecord>();
        record->m_distance = distance;
        record->m_time = time;
        const auto save = SaveManager::Current()->GetDataForStage(stage.m_id);
        // The key is the truck's name, with the prestige level only if it isn't 0: "Monster" for
        // level 0, "Monster1" for level 1.
        save->m_records[EnumName(truck) + (prestige ? std::to_string(prestige) : "")] = record;
        save->m_bestVehicle = truck;
        save->m_bestVehiclePrestigeLevel = prestige;
    }

    // Phone and world are built before the constructor's body uses them, and the world is
    // destroyed before the phone.
    TestPhone m_phone;
    World m_world;
    SetLibrary* m_library;
};

TEST_F(Stages, OpenOneAfterTheOther) {
    EXPECT_EQ(m_library->GetLastUnlockedStage()->m_name, "Tropical01");
    EXPECT_EQ(m_library->GetPendingStageUnlock(), nullptr);

    const float goal = Stage("Tropical02").FirstUnlockCriterion()->m_targetValue;
    // A hundredth of a second too slow opens nothing, while the goal time itself is enough: the
    // limit is inclusive.
    Drive(Stage("Tropical01"), VehicleType::Micro, 0, 240, goal + 0.01f);
    EXPECT_EQ(m_library->GetPendingStageUnlock(), nullptr);
    Drive(Stage("Tropical01"), VehicleType::Micro, 0, 240, goal);
    ASSERT_EQ(m_library->GetPendingStageUnlock(), &Stage("Tropical02"));
    Stage("Tropical02").SetIsUnlocked(true);
    EXPECT_EQ(m_library->GetLastUnlockedStage()->m_name, "Tropical02");
    // Nothing is pending again, because the next stage needs a record of its own.
    EXPECT_EQ(m_library->GetPendingStageUnlock(), nullptr);

    // What isn't in this build stays shut, whatever the player did.
    Drive(Stage("Tropical07"), VehicleType::Buggy, 0, 520, 30);
    EXPECT_TRUE(Stage("Canyon08").FirstUnlockCriterion()->IsSatisfied());
    EXPECT_TRUE(Stage("Canyon08").CanUnlock());
    // The criterion is still met here, so only the missing game state can turn the answer round.
    Stage("Canyon08").m_availableGameStates = 0;
    EXPECT_FALSE(Stage("Canyon08").CanUnlock());
}

TEST_F(Stages, TheFirstOneHasVariants) {
    // The first pair is spelled out to give the list its type, which the bare braces then follow.
    // Cohort 0 comes last, so the way back to the plain stage is tried too.
    for (const auto& [cohort, name] : {std::pair(1, "Tropical01B"), {2, "Tropical01C"}, {0, "Tropical01"}}) {
        SaveManager::Current()->m_firstLevelCohort = cohort;
        m_library->Reset();
        EXPECT_EQ(m_library->Stages().front()->m_name, name);
        // The second stage must wait for the variant in the list, or it would ask for a record on
        // a stage that this player doesn't have.
        EXPECT_EQ(Stage("Tropical02").FirstUnlockCriterion()->Stage(), m_library->Stages().front().Get());
    }
}

TEST_F(Stages, UnknownOnesAreTheFirst) {
    // An id that no stage has yields the first stage, not null, and likewise the first set.
    EXPECT_EQ(m_library->FindStageById(4711)->m_name, "Tropical01");
    EXPECT_EQ(m_library->GetSetByStageId(4711), &m_library->Sets().front());
    // The first stage is its own predecessor, so callers get a stage here too.
    EXPECT_EQ(m_library->GetPreviousStage(Stage("Tropical01")), &Stage("Tropical01"));
    EXPECT_EQ(m_library->GetPreviousStage(Stage("Canyon08")), &Stage("Tropical07"));
}

TEST_F(Stages, RecordsOfOldSavesAreFound) {
    StageInfo& stage = Stage("Tropical03");
    auto& records = SaveManager::Current()->GetDataForStage(stage.m_id)->m_records;
    // Old keys end in "0" even without prestige. Both old entries share one record of 30 s, and
    // Drive then adds "Buggy" with 40 s under today's key.
    records["Monster0"] = std::make_shared<StageInfo::VehicleRecord>();
    records["Monster0"]->m_time = 30;
    records["Buggy0"] = records["Monster0"];
    Drive(stage, VehicleType::Buggy, 0, 200, 40);
    // Reset moves the old keys over. Three entries become two: Monster keeps its 30 s, and Buggy
    // keeps today's 40 s although the old time was faster.
    stage.Reset();
    EXPECT_EQ(stage.GetRecordForType(VehicleType::Monster, 0)->m_time, 30);
    EXPECT_EQ(stage.GetRecordForType(VehicleType::Buggy, 0)->m_time, 40) << "today's wins";
    EXPECT_EQ(records.size(), 2u);
}

TEST_F(Stages, PrestigeLevelsShareTheirSuccess) {
    StageInfo& stage = Stage("Tropical03");
    Drive(stage, VehicleType::Monster, 0, 200, StageInfo::k_noBestTimeValue);
    Drive(stage, VehicleType::Monster, 1, 360, 30);
    EXPECT_EQ(stage.GetVehicleBestTimeAnyPrestige(VehicleType::Monster), StageInfo::k_noBestTimeValue);
    // The finish at level 1 counts for the truck as a whole, though level 0 has no time.
    EXPECT_TRUE(stage.IsCompletedInVehicleAnyPrestige(VehicleType::Monster));
    EXPECT_FALSE(stage.IsCompletedInVehicleAnyPrestige(VehicleType::Buggy));
}

TEST_F(Stages, AreNamedInThePlayersLanguage) {
    EXPECT_EQ(Stage("Tropical02").LocalisedName(), "LEVEL 2 Crate Bay");
    Language::SwitchLanguage("RU");
    // The name is put together when asked for, so the same stage answers in the new language at
    // once.
    EXPECT_EQ(Stage("Tropical02").LocalisedName(), "УРОВЕНЬ 2 Ящичная бухта");
}

TEST_F(Stages, TellTheirBest) {
    StageInfo::VehicleRecord record;
    record.m_time = 65.5f;
    // 65.5 s are one minute and 5.5 s; seconds are filled up to two digits and hundredths are
    // written out.
    EXPECT_EQ(StageInfo::AsString(record), "1:05.50");
}

// "Beat 0:18.00" would send home who drives 18.10.
TEST_F(Stages, AskForATimeInHundredths) {
    EXPECT_EQ(Stage("Tropical02").FirstUnlockCriterion()->GoalString("it"), "Beat 0:18.30 to unlock it");
}

TEST_F(Stages, DevelopersOpenThemAll) {
    auto& gui = m_world.Service<DebugGui>();
    gui.OnDraw(*m_library, [this] { m_library->RenderDebug(); });
    // The panel must be drawn once before it has a button to press, and the frame after the press
    // lets it act.
    m_world.Frame(0.02);
    ASSERT_TRUE(gui.Press("Unlock all"));
    m_world.Frame(0.02);
    EXPECT_TRUE(m_library->Stages().back()->IsUnlocked());
    EXPECT_EQ(m_library->GetLastUnlockedStage(), m_library->AvailableStages().back()) << "not one of another release";
    EXPECT_EQ(m_library->GetPendingStageUnlock(), nullptr);
}

// The panel of goals shows the easiest one first.
TEST_F(Stages, GoalsAreSortedByDifficulty) {
    StageInfo& arena = Stage("Tropical04");
    std::vector<Ref<StageInfo>> goals;
    const auto add = [&](CriterionType type, float target) {
        StageInfo& goal = Object::Create("Goal").Add<StageInfo>();
        goal.m_unlockCriteria.resize(1);
        // One stage for all goals, so that only kind and target decide the order.
        goal.m_unlockCriteria[0].m_stage = &arena;
        goal.m_unlockCriteria[0].m_criterionType = type;
        goal.m_unlockCriteria[0].m_targetValue = target;
        goals.push_back(&goal);
    };
    add(CriterionType::Distance, 500);
    add(CriterionType::Completed, 0);
    add(CriterionType::Time, 90);
    add(CriterionType::Distance, 200);
    add(CriterionType::Time, 120);
    std::stable_sort(goals.begin(), goals.end(),
                     [](const auto& a, const auto& b) { return UnlockCriterion::CompareUnlockDifficulty(*a, *b) < 0; });
    std::vector<float> targets;
    for (const auto& goal : goals) targets.push_back(goal->m_unlockCriteria[0].m_targetValue);
    // Distances come first, the shorter one easier; then finishing at all; then times, where 120 s
    // comes before 90 s because less time is harder.
    EXPECT_THAT(targets, ElementsAre(200, 500, 0, 120, 90));
}

// --- The tracks

TEST_F(Stages, EveryOneOfThisBuildHasItsTrack) {
    for (const Ref<StageInfo>& stage : m_library->Stages()) {
        SCOPED_TRACE(stage->m_levelName);
        const bool isBuilt = !FindAssetFile("stages/" + stage->m_levelName, ".json").empty();
        // Only a stage with neither a track file nor a place in this build is passed over. One
        // that is available but has no track goes on and fails below.
        if (!isBuilt && !stage->IsAvailableInCurrentGameState()) continue;
        const Object* track = FindStage(stage->m_levelName);
        ASSERT_TRUE(track);
        Level& level = *track->Find<Level>();

        float finish = 0;
        std::vector<float> fuel;
        for (const LevelSection& section : level.m_levelSections) {
            // Here finish is still the start of this section. With a start at 100, a FirstTime of
            // 5 and a can at 45, the can lies at 100 + 45 - 5 = 140.
            for (const auto& can : section.m_fuel) fuel.push_back(finish + can.m_position.x - section.FirstTime());
            // The last section isn't added, so the sum ends where the finish section begins.
            if (&section != &level.m_levelSections.back()) finish += section.Span();
        }
        EXPECT_EQ(level.m_levelSections.back().m_type, LevelSection::LevelSectionType::FinishLine);
        // The fraction is cut off: 240.9 would count as 240.
        EXPECT_EQ(static_cast<int>(finish), stage->m_levelDistance);

        // The finish is the last stop, so the way from the last can is measured too. Cans at 200
        // and 500 with a finish at 850 leave gaps of 200, 300 and 350.
        fuel.push_back(finish);
        float last = 0;
        for (const float stop : fuel) {
            EXPECT_LE(stop - last, 380) << "a tank lasts 50 s, and nobody should have to hurry";
            last = stop;
        }
        for (const UnlockCriterion& goal : stage->m_unlockCriteria) {
            // Reads as an implication: if the stage is available, the one that its goal asks for
            // must be as well.
            EXPECT_TRUE(!stage->IsAvailableInCurrentGameState() || goal.Stage()->IsAvailableInCurrentGameState())
                << "opens through a stage that nobody can drive";
        }
        EXPECT_EQ(level.m_environmentType, stage->m_environmentType);
    }
}

}  // namespace
