#include "game/track/TestRace.h"

class Stages2 : public testing::TestWithParam<const char*> {};

static const double k_longest = std::getenv("LONGEST") ? atof(std::getenv("LONGEST")) : 400;
TEST_P(Stages2, AreFinishedByTwoTrucks) {
    TestRace race;
    for (const char* truck : {"Micro", "Buggy"}) {
        race.Load(GetParam(), truck);
        int deaths = 0;
        double seconds = 0;
        for (; seconds < k_longest && !race.Level().PlayerHasFinished(); seconds += World::k_step) {
            race.Drive();
            if (race.Level().PlayerIsDead()) {
                printf("%s %s died at %.0f after %.0f s: %s on %s\n", GetParam(), truck, race.X(), seconds, EnumName(race.Truck().CauseOfDeath()).c_str(),
                   EnumName(race.Level().FindSection(race.Level().GetCurrentSection(race.X()))->m_type).c_str());
                ++deaths;
                race.Level().Reset(race.Level().CanRespawn());
            }
        }
        printf("%s %s: %s at %.0f of %.0f m, %.1f s, %d deaths\n", GetParam(), truck, race.Level().PlayerHasFinished() ? "finished" : "NOT finished",
               race.X(), race.Level().GetLevelDistance(), race.Level().RaceTime(), deaths);
        EXPECT_TRUE(race.Level().PlayerHasFinished());
    }
}
INSTANTIATE_TEST_SUITE_P(Track, Stages2, testing::Values("Tropical01", "Tropical02", "Tropical03", "Tropical04", "Tropical05", "Tropical06", "Tropical07", "Playground"),
                         [](const auto& row) { return row.param; });
