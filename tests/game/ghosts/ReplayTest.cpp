/*
 * Checks how ghosts are stored, how one is chosen as the opponent, and what is still there after a
 * restart. Ghost and Replay build short runs with a given distance and time. The first tests look
 * at the bytes of a single replay and at a server's answer, the middle ones let the manager pick
 * among filled slots, and the last ones drop the manager and load a new one from the test phone's
 * files.
 */
#include <gtest/gtest.h>

#include "engine/base/Bytes.h"
#include "engine/scene/World.h"
#include "foundation/ResponseHelper.h"
#include "game/ghosts/RaceData.h"
#include "game/ghosts/ReplayManager.h"
#include "game/progression/StageInfo.h"
#include "platform/TestPhone.h"

namespace {

// Marks a run that did not reach the finish; its distance alone counts.
constexpr float k_notFinished = StageInfo::k_noBestTimeValue;

std::string Ghost(int distance, float time) {
    RaceData race;
    race.m_distance = distance;
    race.m_time = time;
    race.m_samples.resize(5);
    for (int i = 1; i <= 3; ++i) race.AddSample({i * 10, i * 20, 0, 0, 0});
    return race.Write();
}

std::shared_ptr<ReplayDescription> Replay(int distance, float time) {
    auto replay = std::make_shared<ReplayDescription>();
    replay->SetGhostData(Ghost(distance, time));
    return replay;
}

TEST(ReplayFile, KeepsItsBytes) {
    ReplayDescription replay;
    replay.m_distanceCovered = 300;
    replay.m_timeTaken = 12.5f;
    replay.m_displayName = "PB";
    replay.m_replayType = ReplayType::Best;
    replay.m_trackVersion = 4;
    replay.m_ghostData = "abc";
    // Low byte first: 0x2712 is the format's number 10002, 0x012C is 300 and 0x41480000 is 12.5 as
    // a float. Texts have one byte of length in front, the ghost four. The length is given because
    // of the zeros inside.
    const std::string expected(
        "\x12\x27\0\0"
        "\x2C\x01\0\0"
        "\0\0\x48\x41"
        "\x02PB"
        "\x04NONE"
        "\x02\0\0\0"
        "\x04\0\0\0"
        "\x03\0\0\0"
        "abc",
        35);
    EXPECT_EQ(replay.Write(), expected);

    ReplayDescription read;
    ASSERT_TRUE(read.Deserialise(expected));
    EXPECT_EQ(read.Write(), expected);
    std::string older = expected;
    older[0] = '\x11';
    // 12 bytes of numbers, 3 for "PB", 5 for "NONE" and 4 for the type come first, so the track
    // version starts at 24. Format 10001 lacks it and reads as 0.
    older.erase(24, 4);  // no track version yet
    ASSERT_TRUE(read.Deserialise(older));
    EXPECT_EQ(read.m_trackVersion, 0);
    EXPECT_EQ(read.m_ghostData, "abc");
}

TEST(ReplayFile, DamagedOnesAreRefused) {
    TestPhone phone;
    const std::string good = Replay(300, 12.5f)->Write();
    // Where the ghost's own bytes begin. A file that is cut before this point is refused.
    const size_t ghost = good.size() - Ghost(300, 12.5f).size();
    for (size_t length = 0; length < ghost; ++length) {
        EXPECT_FALSE(ReplayDescription().Deserialise(std::string_view(good).substr(0, length))) << length;
    }
    std::string unknown = good;
    unknown[0] = '\x13';
    EXPECT_FALSE(ReplayDescription().Deserialise(unknown));
    std::string endless = good;
    // The four bytes before the ghost are its length. One that is larger than what follows is
    // still accepted here; a negative one is not.
    endless.replace(ghost - 4, 4, "\xFF\xFF\xFF\x7F");  // a ghost of 2 GB
    EXPECT_TRUE(ReplayDescription().Deserialise(endless));
    endless.replace(ghost - 4, 4, "\xFF\xFF\xFF\xFF");
    EXPECT_FALSE(ReplayDescription().Deserialise(endless));
}

TEST(ReplayDescription, TakesNameAndAvatarFromAnAnswer) {
    TestPhone phone;
    World world;
    ValueMap answer;
    answer["distanceCovered"] = 500;
    answer["timeTaken"] = 31.5;
    answer["displayName"] = "Ada";
    answer["gpid"] = "77";
    ReplayDescription replay;
    EXPECT_FALSE(replay.ParseFromResponse(ResponseHelper(answer), ReplayType::Replay)) << "there is no ghost";
    // The address makes the difference: without it the same answer is refused, although name and
    // result are there.
    answer["downloadUrl"] = "somewhere";
    ASSERT_TRUE(replay.ParseFromResponse(ResponseHelper(answer), ReplayType::Replay));
    EXPECT_EQ(replay.m_displayName, "Ada");
    EXPECT_EQ(replay.m_avatarInfo, "GP:77");
    // With both ids in the answer, this one wins over "gpid". It may be a number as well as a
    // text.
    answer["fbid"] = 5;
    ASSERT_TRUE(replay.ParseFromResponse(ResponseHelper(answer), ReplayType::Replay));
    EXPECT_EQ(replay.m_avatarInfo, "FB:5");
}

// --- Whom to race

struct Result {
    int distance;
    float time = k_notFinished;
};
// Place 0 in the list is the friend, places 1 to 3 are the game's own ghosts. A result without a
// time is an unfinished run.
struct ChoiceCase {
    const char* name;
    Result player;
    std::vector<Result> friendAndGhosts;  // a distance of 0: none there
    int chosen;                           // place in that list; -1: the player's own best
};
class GhostChoice : public testing::TestWithParam<ChoiceCase> {};

TEST_P(GhostChoice, TakesTheNextBetterOneInReach) {
    TestPhone phone;
    World world;
    ReplayManager& manager = Object::Create("Game").Add<ReplayManager>();
    ReplayManager::TrackReplays& replays = manager.GetTrackReplaysForTrack(1);
    replays.m_bestReplayDesc = Replay(GetParam().player.distance, GetParam().player.time);
    // Pointers into the manager's own record, so filling a slot changes what it can choose from.
    const std::array slots{&replays.m_socialReplayDesc, &replays.m_VorlaReplayDesc[0], &replays.m_VorlaReplayDesc[1],
                           &replays.m_VorlaReplayDesc[2]};
    for (size_t i = 0; i < GetParam().friendAndGhosts.size(); ++i) {
        const Result& run = GetParam().friendAndGhosts[i];
        if (run.distance) *slots[i] = Replay(run.distance, run.time);
    }
    const auto chosen = manager.GetNextReplay(1, GetParam().player.distance, GetParam().player.time, ReplayType::Social,
                                              PlayerType::Opponent, false);
    const int expected = GetParam().chosen;
    // Compares pointers, so it must be the very same replay and not an equal one.
    EXPECT_EQ(chosen, expected < 0 ? replays.m_bestReplayDesc : *slots[static_cast<size_t>(expected)]);
}

// The smallest step ahead is taken: from 500 m, a ghost at 700 goes before a friend at 900. The
// friend comes first when both reached 600. Between 60 and 70 s, a player with 80 meets the 70.
// When the others are no better, the player's own best remains.
INSTANTIATE_TEST_SUITE_P(Ghosts, GhostChoice,
                         testing::Values(ChoiceCase{"OthersAreTooFarAhead", {500}, {{0}, {600}, {1300}, {2000, 95}}, 1},
                                         ChoiceCase{"OneIsTooFast", {2000, 80}, {{0}, {2000, 60}, {2000, 70}}, 2},
                                         ChoiceCase{"EqualIsNotBetter", {2000, 80}, {{0}, {2000, 80}}, -1},
                                         ChoiceCase{"FriendsComeFirst", {500}, {{600}, {600}}, 0},
                                         ChoiceCase{"NearestWins", {500}, {{900}, {800}, {700}, {1000}}, 2}),
                         [](const auto& row) { return std::string(row.param.name); });

TEST(ReplayManager, NewPlayersMeetTheEasiestGhost) {
    TestPhone phone;
    World world;
    ReplayManager& manager = Object::Create("Game").Add<ReplayManager>();
    auto& replays = manager.GetTrackReplaysForTrack(1);
    // The player has no run at all, neither a distance nor a best replay to fall back on.
    replays.m_VorlaReplayDesc[0] = Replay(1500, 60);  // out of reach, but there is nobody else
    EXPECT_EQ(manager.GetNextReplay(1, 0, k_notFinished, ReplayType::Social, PlayerType::Opponent, false),
              replays.m_VorlaReplayDesc[0]);
}

// Distance outweighs any time: 101 m unfinished rank above 100 m in no time. At equal distance the
// faster run ranks higher, even by 0.02 s. Distances stop counting at 8191, so 9000 ranks the
// same.
TEST(ReplayManager, RanksByDistanceThenTime) {
    EXPECT_EQ(ReplayManager::GetReplaySortRank(0, k_notFinished), 0u);
    EXPECT_EQ(ReplayManager::GetReplaySortRank(9000, 10), ReplayManager::GetReplaySortRank(8191, 10));
    EXPECT_GT(ReplayManager::GetReplaySortRank(100, 20), ReplayManager::GetReplaySortRank(100, 20.02f));
    EXPECT_GT(ReplayManager::GetReplaySortRank(101, k_notFinished), ReplayManager::GetReplaySortRank(100, 0));
}

// --- What is kept

class StoredReplays : public testing::Test {
protected:
    // Destroys the old manager and loads stage 7 into a new one, so just what was written to files
    // remains. A reference from an earlier call is invalid afterwards.
    ReplayManager& Restart() {
        if (m_object) DestroyNow(m_object);
        m_object = &Object::Create("Game");
        ReplayManager& manager = m_object->Add<ReplayManager>();
        manager.LoadReplays(7);
        return manager;
    }

    // Needs a Restart before it, as there is no manager until then.
    void Store(int distance, float time) {
        const auto best = Replay(distance, time);
        best->m_replayType = ReplayType::Best;
        m_object->Find<ReplayManager>()->SetTrackReplay(7, "Micro", best, PlayerType::Player);
    }

    TestPhone m_phone;
    World m_world;
    Object* m_object = nullptr;
};

TEST_F(StoredReplays, TheBestRunIsThereAgainNextTime) {
    Restart();
    Store(400, 33.5f);
    const auto best = Restart().GetBestLocalReplay(7);
    ASSERT_TRUE(best);
    EXPECT_EQ(best->m_timeTaken, 33.5f);

    // Reading the description alone would accept a ghost that is shorter than its stated length,
    // so loading has to check the ghost itself too.
    m_phone.Write("ReplayManager/7/Best", best->Write().substr(0, 60));
    EXPECT_FALSE(Restart().GetBestLocalReplay(7)) << "its ghost is cut";
}

TEST_F(StoredReplays, AFullDiskKeepsTheOldRun) {
    Restart();
    Store(400, 33.5f);
    const std::string before = m_phone.Read("ReplayManager/7/Best");
    {
        // The new run is the longer one, so it is the failed write and not its rank that keeps the
        // old file. The braces end the shortage before the file is read back.
        SmallDisk disk(20);
        Store(500, 30);
    }
    EXPECT_EQ(m_phone.Read("ReplayManager/7/Best"), before);
}

TEST_F(StoredReplays, WhatIsNoGhostTakesNobodysPlace) {
    ReplayManager& manager = Restart();
    EXPECT_TRUE(manager.TakeExternalReplay(7, ReplayType::Social, Ghost(400, 33.5f)));
    // A download may bring an error page instead of a ghost. It is refused before it can replace
    // the friend's run, in memory or on the phone.
    EXPECT_FALSE(manager.TakeExternalReplay(7, ReplayType::Social, "<html>Not found</html>"));
    EXPECT_EQ(Restart().GetSocialReplay(7)->m_distanceCovered, 400);
    // Cleared in one manager and looked for in the next, so the file has to be gone too.
    Restart().ClearReplays();
    EXPECT_FALSE(Restart().GetSocialReplay(7));
}

}  // namespace
