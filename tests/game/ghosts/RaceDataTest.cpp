/*
 * Pins down the byte format of a recorded race and what reading makes of it. Most tests build a
 * race with Recording, write it to bytes, perhaps change some of them, and look at the samples
 * that come back or at the refusal, a null pointer. Times count in hundredths of a second and
 * positions in twentieths of a metre. Reading also moves the samples after a respawn and rejects
 * races that no stage or truck could have produced.
 */
#include <gmock/gmock.h>

#include "engine/base/Bytes.h"
#include "engine/base/Random.h"
#include "game/ghosts/RaceData.h"

namespace {

using Sample = RaceData::Sample;

// A recording of `count` samples, a tenth of a second and `step` position steps apart.
RaceData Recording(int count, int step = 20, int rise = 1) {
    RaceData race;
    race.m_vehicleId = 3;
    // Room has to be made first: tests store events by index and raise the count themselves, which
    // would write past the end of an empty container.
    race.m_samples.resize(100);
    race.m_inputEvents.resize(10);
    race.m_restartEvents.resize(10);
    for (int i = 1; i <= count; ++i) race.AddSample({i * 10, i * step, i * rise, 1, i * 3});
    return race;
}

// Samples at 10 to 50 go in. The one at 50 is lost, and a copy of the first is put in front at
// time 0, so there are five again.
TEST(RaceData, ARecordingLosesItsLastSampleAndStartsAtItsFirst) {
    const auto read = RaceData::Read(Recording(5).Write(), true);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->m_truckModel, "Monster");
    EXPECT_EQ(read->m_numSamples, 5);
    EXPECT_EQ(read->m_samples[0], (Sample{0, 20, 1, 1, 3}));
    EXPECT_EQ(read->m_samples[1], (Sample{10, 20, 1, 1, 3}));
    EXPECT_EQ(read->m_samples[4], (Sample{40, 80, 4, 1, 12}));
}

TEST(RaceData, BytesStandWhereTheyAlwaysDid) {
    RaceData race = Recording(2);
    race.m_mascotId = "Tiger";
    race.m_prestigeLevel = 2;
    race.m_distance = 250;
    race.m_time = 12.5f;
    race.m_inputEvents[race.m_numInputEvents++] = {0, RaceData::InputEvent::Type::LeftInputChanged};
    // The length is given because of the zeros inside. 0xFA is the distance 250 and 0x41480000 is
    // 12.5 as a float. Two samples were added, yet just one step follows the starting values: 0x14
    // is 20 in x, then 1 in height, and 3 at the end for the rotation.
    const std::string expected(
        "\x09\0\0\0"
        "\0\0\0\0"
        "\x03\0\0\0"
        "\x05Tiger"
        "\0"
        "\0"
        "\x02"
        "\xFA\0\0\0"
        "\0\0\x48\x41"
        "\0\0\0\0"
        "\x02\0\0\0"
        "\0\0\0\0"
        "\0\0\0\0"
        "\0\0\0\0"
        "\0"
        "\x14\0"
        "\x01\0"
        "\x01"
        "\x03"
        "\x01\0\0\0"
        "\0\0\0\x80"
        "\0\0\0\0"
        "\0\0\0\0",
        72);
    EXPECT_EQ(race.Write(), expected);
    const auto read = RaceData::Read(expected, true);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->m_inputEvents[0].m_type, RaceData::InputEvent::Type::LeftInputChanged);
}

// The respawn at 0.3 s replaces the third step: x stays at 40 instead of reaching 60. Then 50 m
// become 1000, plus one step of 20. The rotation starts from zero again as well, so it is 3 and
// not 12.
TEST(RaceData, AfterARespawnTheGhostGoesOnFromThere) {
    RaceData race = Recording(6);
    race.m_restartEvents[race.m_numRestarts++] = {0.3f, {50, 10}};
    const auto read = RaceData::Read(race.Write(), true);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->m_samples[3].m_quantizedNearPosX, 40);  // stands still for one sample
    EXPECT_EQ(read->m_samples[4].m_quantizedNearPosX, 1000 + 20);
    EXPECT_EQ(read->m_samples[4].m_quantizedRotation, 3);
}

TEST(RaceData, ALongPauseIsSpreadOverTheNextSteps) {
    RaceData race = Recording(0);
    // 300 hundredths lie between the first two samples. By index 4 the recording has caught up
    // with its own time, 330; the sample at 340 is the last and is lost.
    for (const int time : {10, 310, 320, 330, 340}) race.AddSample({time, 0, 0, 0, 0});
    const auto read = RaceData::Read(race.Write(), true);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->m_samples[4].m_quantizedTime, 330);
}

struct VersionCase {
    int32_t version;
    bool isRead;
};
// Writes a race by hand in the layout of each version, since Write produces the newest one alone.
class GhostVersion : public testing::TestWithParam<VersionCase> {};

TEST_P(GhostVersion, IsReadAsFarAsItGoes) {
    const int32_t version = GetParam().version;
    ByteWriter out;
    for (const int32_t number : {version, 0, 1}) out.I32(number);
    // Version 8 brought three names, of which the last is the paint job; older races read it as
    // empty. Version 9 added one byte here and two numbers at the end.
    if (version >= 8)
        for (const char* id : {"a", "b", "c"}) out.Text(id);
    if (version >= 9) out.U8(1);
    out.I32(100);
    out.Float(9);
    for (const int32_t number : {0, 1, 5, 6, 7, 0}) out.I32(number);  // no restart, one sample, no input
    if (version >= 9)
        for (int i = 0; i < 2; ++i) out.I32(0);
    const auto read = RaceData::Read(out.Bytes(), true);
    ASSERT_EQ(read != nullptr, GetParam().isRead);
    if (!read) return;
    EXPECT_EQ(read->m_paintJobId, version >= 8 ? "c" : "");
    EXPECT_EQ(read->m_samples[0], (Sample{0, 5, 6, 0, 7}));
}

INSTANTIATE_TEST_SUITE_P(Ghosts, GhostVersion,
                         testing::Values(VersionCase{5, false}, VersionCase{6, true}, VersionCase{7, true},
                                         VersionCase{8, true}, VersionCase{9, true}, VersionCase{10, false}),
                         [](const auto& row) { return "Version" + std::to_string(row.param.version); });

// 200 steps are exactly 10 m, which is still allowed. One step of height makes the jump a little
// longer, so the height counts too.
TEST(RaceData, AJumpOfOverTenMetresAtTheEndIsAGlitch) {
    EXPECT_FALSE(RaceData::Read(Recording(4, 200, 0).Write(), true)->IsGlitched());
    EXPECT_TRUE(RaceData::Read(Recording(4, 200, 1).Write(), true)->IsGlitched());
}

TEST(RaceData, WhoWasWhereNoStageIsIsNoGhost) {
    // 9000 m on either side lies outside what is accepted. The last value is far too large to be
    // counted in position steps as a 32-bit number.
    for (const float x : {-9000.0f, 9000.0f, 1e9f}) {
        RaceData race = Recording(4);
        race.m_restartEvents[race.m_numRestarts++] = {0.2f, {x, 10}};
        EXPECT_FALSE(RaceData::Read(race.Write(), true)) << x;
    }
    std::string far = Recording(4).Write();
    // This comes to 32. The three names are empty and take one length byte each. Setting the
    // highest of the four bytes makes x 16777216 steps, over 800 km.
    const size_t firstX = 3 * 4 + 3 + 1 + 2 * 4 + 2 * 4;  // version, flags, truck; looks; crown; result; counts
    far[firstX + 3] = 1;
    EXPECT_FALSE(RaceData::Read(far, true));
}

TEST(RaceData, WhoDrivesNoTruckIsNoGhost) {
    std::string race = Recording(4).Write();
    constexpr size_t k_truck = 2 * 4;
    // A 1 in the third byte adds 65536 to the truck's number 3.
    race[k_truck + 2] = 1;
    EXPECT_FALSE(RaceData::Read(race, true)) << "or nobody drives beside the player";
}

TEST(RaceData, DamagedBytesNeverDoHarm) {
    RaceData race = Recording(20);
    race.m_restartEvents[race.m_numRestarts++] = {0.3f, {50, 10}};
    const std::string good = race.Write();
    // Each shorter piece is refused, even one that lacks just the last byte.
    for (size_t length = 0; length < good.size(); ++length) {
        EXPECT_FALSE(RaceData::Read(std::string_view(good).substr(0, length), true)) << length;
    }
    // A fixed seed, so a failure comes back on the next run.
    Random random(7);
    for (int i = 0; i < 20000; ++i) {
        std::string bad = good;
        for (int change = 0; change < 3; ++change) {
            bad[static_cast<size_t>(random.Int(0, static_cast<int>(bad.size())))] =
                static_cast<char>(random.Int(0, 256));
        }
        const auto read = RaceData::Read(bad, true);
        if (read) {
            // A changed race may still be readable, but a forged count must not make it claim more
            // samples than it has bytes.
            EXPECT_LE(read->m_samples.size(), good.size());
        }
    }
}

}  // namespace
