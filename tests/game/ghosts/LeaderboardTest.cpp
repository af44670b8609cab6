/*
 * Checks how a stage's leaderboard sorts its rows, which rows survive a save, and how it merges
 * the player's new results, new ghost times and the server's list of friends. Each test fills the
 * fixture's board with rows from Row, changes it through one of these ways and compares the order
 * of the names. The file tests go through the test phone's storage, where the board of this stage
 * lies under "Leaderboards/Beach3". The last test follows a friend's ghost from the server's
 * answer into a second replay manager.
 */
#include <gmock/gmock.h>

#include "engine/base/Bytes.h"
#include "engine/scene/World.h"
#include "game/ghosts/Leaderboard.h"
#include "game/ghosts/RaceData.h"
#include "game/ghosts/ReplayManager.h"
#include "game/shell/Game.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/TestPhone.h"

namespace {

using Entry = Leaderboard::LeaderboardEntry;
using testing::ElementsAre;

class Ranks : public testing::Test {
protected:
    Ranks() {
        m_game.Add(*ComponentType::Find("Game"), {}, false);
        m_trucks = &m_game.Add<TruckLibrary>();
        // Name and id together make the file's name, "Beach3". The board below already holds the
        // stage at this point, so it has to look them up later, when it saves or loads.
        m_stage.m_name = "Beach";
        m_stage.m_id = 3;
    }
    // The name decides the kind of row: "You" is the player, "Pip" the game's own ghost with index
    // 0, and other names are friends with index -1. A time of 0 means that the run was not
    // finished.
    Entry Row(const std::string& name, float time, int distance, int prestige = 0, const char* truck = "Micro") {
        return Entry({.name = name,
                      .distance = distance,
                      .isPlayer = name == "You",
                      .vorlaGhostIndex = name == "Pip" ? 0 : -1,
                      .isFinished = time > 0,
                      .truck = m_trucks->GetTruck(truck),
                      .timeInSeconds = time,
                      .prestigeLevel = prestige});
    }
    static std::vector<std::string> Names(const Leaderboard& ranks) {
        std::vector<std::string> names;
        for (int i = 0; i < ranks.NumEntries(); ++i) names.push_back(ranks.GetEntry(i).m_name);
        return names;
    }

    // The order of these members matters: the stage is added to the game object, which is created
    // while the world exists, and the board takes the stage.
    TestPhone m_phone;
    World m_world;
    Object& m_game = Object::Create("Game");
    TruckLibrary* m_trucks;
    StageInfo& m_stage = m_game.AddDisabled<StageInfo>();
    Leaderboard m_ranks{m_stage};
};

// Plain and Gilded tie at 90 s and 1500 m, so the lower prestige level decides. Far and Near have
// no time, and the longer distance goes first.
TEST_F(Ranks, FinishedThenFastThenFarThenModest) {
    for (const Entry& row : {Row("Near", 0, 800), Row("Far", 0, 900), Row("Late", 95, 1500), Row("Gilded", 90, 1500, 1),
                             Row("Plain", 90, 1500)}) {
        m_ranks.AddEntry(row);
    }
    m_ranks.SortEntries();
    EXPECT_THAT(Names(m_ranks), ElementsAre("Plain", "Gilded", "Late", "Far", "Near"));
    // Ranks count from 1, entries from 0.
    EXPECT_EQ(m_ranks.GetEntry(3).m_rank, 4);
}

TEST_F(Ranks, WhomThePlayerPassedIsPaidFor) {
    for (const Entry& row : {Row("Ann", 50, 900), Row("Pip", 60, 900), Row("Ben", 70, 900)}) m_ranks.AddEntry(row);
    // 80 s puts the player behind Ben, so nobody has been passed.
    m_ranks.UpdatePlayerEntry(Row("You", 80, 900), true);
    EXPECT_FALSE(m_ranks.GetEntry(2).m_wasOvertaken) << "the player came last";
    // The new result replaces the old row instead of adding a second one. Going from 80 to 55 s
    // passes Pip at 60 and Ben at 70, but not Ann at 50.
    m_ranks.UpdatePlayerEntry(Row("You", 55, 900), true);
    EXPECT_THAT(Names(m_ranks), ElementsAre("Ann", "You", "Pip", "Ben"));
    std::vector<bool> overtaken;
    for (int i = 0; i < 4; ++i) overtaken.push_back(m_ranks.GetEntry(i).m_wasOvertaken);
    EXPECT_THAT(overtaken, ElementsAre(false, false, true, true));
    EXPECT_FALSE(m_ranks.PlayerBeatsAllFriends());
}

// The row without a name is left out of the file: three rows go in, the count in the second number
// is 2, and the player moves up from index 2 to 1.
TEST_F(Ranks, ComeBackFromTheirFile) {
    for (const Entry& row : {Row("Ann", 50, 900, 2, "Tank"), Row("", 55, 900), Row("You", 60, 900)})
        m_ranks.AddEntry(row);
    m_ranks.SortEntries();
    m_ranks.Save();
    const std::string file = m_phone.Read("Leaderboards/Beach3");
    // Numbers stand low byte first: 0x42480000 is 50.0 as a float and 0x0384 is 900. "\x03" and
    // "Ann" are separate literals because A would be read as another hex digit. The length is
    // given since a plain literal would end at its first zero.
    const std::string ann(
        "\x02\0\0\0"
        "\x02\0\0\0"
        "\x01\0\0\0"
        "\x03"
        "Ann"
        "\0\0\x48\x42"
        "\x84\x03\0\0"
        "\0"
        "\xFF\xFF\xFF\xFF"
        "\x01"
        "\0"
        "\x04Tank"
        "\x02\0\0\0",
        39);
    EXPECT_EQ(file.substr(0, ann.size()), ann);

    Leaderboard read(m_stage);
    ASSERT_TRUE(read.Load());
    EXPECT_THAT(Names(read), ElementsAre("Ann", "You"));
    EXPECT_EQ(read.GetEntry(0).m_item->Name(), "Tank");
    EXPECT_EQ(read.PlayerIndex(), 1);
    EXPECT_EQ(read.NumFriends(), 1);
    EXPECT_FALSE(read.PlayerBeatsAllFriends());
}

// Pip's 60 s give way to the new 80 s, and Lou, who was not on the board, comes in with 40 s. Each
// ghost gets its name by its place in the list.
TEST_F(Ranks, GhostsThatWereRecordedAnewReplaceThoseOfTheFile) {
    Game::Get()->m_vorlaGhostNames = {"Pip", "Lou"};
    for (const Entry& row : {Row("Ann", 50, 900), Row("Pip", 60, 900), Row("You", 70, 900)}) m_ranks.AddEntry(row);
    StageInfo::Ghost pip, lou;
    pip.m_time = 80;
    lou.m_time = 40;
    pip.m_completedStage = lou.m_completedStage = true;
    m_ranks.RankGhosts({pip, lou});
    EXPECT_THAT(Names(m_ranks), ElementsAre("Lou", "Ann", "You", "Pip"));
    EXPECT_EQ(m_ranks.PlayerIndex(), 2);
}

TEST_F(Ranks, DamagedFilesDoNoHarm) {
    m_ranks.AddEntry(Row("Ann", 50, 900));
    m_ranks.AddEntry(Row("You", 60, 900));
    m_ranks.Save();
    const std::string good = m_phone.Read("Leaderboards/Beach3");
    // Gives the number of rows, or -1 when the file is refused. The player's row is updated even
    // after a failed load, so whatever was read by then must still bear sorting.
    const auto load = [&](const std::string& bytes) {
        m_phone.Write("Leaderboards/Beach3", bytes);
        Leaderboard read(m_stage);
        const bool isLoaded = read.Load();
        read.UpdatePlayerEntry(Row("You", 40, 900), true);  // sorts rows without name, time or truck
        return isLoaded ? read.NumEntries() : -1;
    };
    // The good file has two rows; a cut one may add the player's row to those, but no more.
    for (size_t length = 0; length < good.size(); ++length) EXPECT_LE(load(good.substr(0, length)), 3) << length;
    std::string bad = good;
    // Bytes 4 to 7 hold the number of rows. Reading stops where the bytes end, so Ann and You are
    // still found.
    bad.replace(4, 4, "\xFF\xFF\xFF\x7F");  // two thousand million rows
    EXPECT_EQ(load(bad), 2);
    // A count of -1 gives no rows; the one that remains is the player's, added by the update.
    bad.replace(4, 4, "\xFF\xFF\xFF\xFF");
    EXPECT_EQ(load(bad), 1);
    bad[0] = 3;
    EXPECT_EQ(load(bad), -1) << "a later version";
}

// Gone is missing from the server's list and is dropped in spite of the best time. Pip is missing
// too but stays, being a ghost of the game, and does not count as a friend.
TEST_F(Ranks, FriendsComeAndGoWithTheServersList) {
    m_ranks.AddEntry(Row("Pip", 60, 900));
    m_ranks.AddEntry(Row("Gone", 10, 900));
    m_ranks.AddEntry(Row("You", 50, 900));
    ValueMap fast, slow;
    fast["socialDisplayName"] = "Fast";
    // The server's times are in hundredths of a second: 4050 is 40.5 s. Slow has no time and so
    // has not finished.
    fast["time"] = 4050;
    slow["socialDisplayName"] = "Slow";
    slow["distance"] = 300;
    m_ranks.ParseServerResponse({fast, slow});
    EXPECT_THAT(Names(m_ranks), ElementsAre("Fast", "You", "Pip", "Slow"));
    EXPECT_FLOAT_EQ(m_ranks.GetEntry(0).m_timeInSeconds, 40.5f);
    EXPECT_FALSE(m_ranks.GetEntry(3).m_isFinished);
    EXPECT_EQ(m_ranks.NumFriends(), 2);
}

TEST_F(Ranks, AFriendsGhostHasItsNameAtTheNextStart) {
    RaceData run;
    run.m_samples.resize(5);
    for (int i = 1; i <= 3; ++i) run.AddSample({i * 10, i * 20, 0, 0, 0});
    // Answers a request for a ghost at once, with the bytes of the short run above.
    m_game.Add<ReplayManager>().m_ghostSource = [&](const std::string&, const auto& onGhost, const auto&) {
        onGhost(run.Write());
    };
    m_ranks.AddEntry(Row("You", 50, 900));
    ValueMap faster;
    faster["socialDisplayName"] = "Ada";
    faster["socialId"] = "77";
    faster["time"] = 4050;
    m_ranks.ParseServerResponse({faster});

    // A second manager shares no memory with the first, so what it finds comes from the phone's
    // files.
    ReplayManager& atNextStart = Object::Create("Game").Add<ReplayManager>();
    atNextStart.LoadReplays(m_stage.m_id);
    const auto ghost = atNextStart.GetSocialReplay(m_stage.m_id);
    ASSERT_TRUE(ghost);
    EXPECT_EQ(ghost->m_displayName, "Ada");
    EXPECT_EQ(ghost->m_avatarInfo, "FB:77");
}

}  // namespace
