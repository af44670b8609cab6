/*
 * Checks which boards along a stage carry posters, and when a poster counts as seen or makes room
 * for the next. The stage is loaded anew after each change to the advert library, since a board is
 * a poster or a plain one from loading on. Time passes just by the frames that a test asks for, so
 * the seconds don't depend on the machine.
 */
#include "game/track/Billboards.h"
#include "game/track/TrackRace.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/ads/VorlaBillboards.h"

namespace {

// One board, two that are too close, and those of start, checkpoint and finish.
constexpr const char* k_stage = R"({ "sections": [
    { "hill": [[0,0],[120,0]], "billboards": [4, 60, 64] },
    { "type": "Checkpoint" }, { "hill": [[0,0],[60,0]] }, { "type": "FinishLine" } ] })";

class BillboardTest : public testing::Test {
protected:
    // The news that the level is loaded is sent by hand after the stage was set up, as the boards
    // have to be there first.
    void LoadStage() {
        m_race.Play(k_stage);
        Game::OnLevelLoaded()(true);
    }
    // The channels of all boards that stand, from start to finish.
    std::vector<std::string> Channels() {
        std::vector<InGameAdPlacement*> places = m_race.GetWorld().FindAll<InGameAdPlacement>();
        // Sorted by place along the track, so that the tests can compare whole lists without
        // relying on the order of the search.
        std::ranges::sort(places, {}, [](const InGameAdPlacement* one) { return one->GetObject().Position().x; });
        std::vector<std::string> channels;
        for (const InGameAdPlacement* one : places) channels.push_back(one->m_channelName);
        return channels;
    }
    std::vector<Value> Logged() { return m_race.GetWorld().Service<Phone>().Logged("Billboards"); }
    void Wait(float seconds) {
        for (float time = 0; time < seconds; time += 0.05f) m_race.GetWorld().Frame(0.05);
    }

    TestPhone m_phone;
    // Declared after m_phone and so built after it and destroyed before it: the race runs on that
    // phone.
    TrackRace m_race{k_stage, "Micro"};
};

}  // namespace

TEST_F(BillboardTest, StagesHavePostersOrPlainBoards) {
    LoadStage();
    EXPECT_EQ(Channels(), std::vector<std::string>());  // the library doesn't run yet
    EXPECT_NE(m_race.GetWorld().FindObject("BillboardPlain"), nullptr);

    VorlaBillboards::Create()->Initialize(false);
    LoadStage();
    // The three places in the stage give a single Roadside, and the stage's own three boards
    // follow.
    EXPECT_EQ(Channels(), (std::vector<std::string>{"Roadside", "Startline", "Checkpoint", "FinishLine"}));

    VorlaBillboards::Get()->SetAnzuState(false);
    // One frame for the library to shut down before its state is read.
    m_race.GetWorld().Frame(0.02);
    EXPECT_FALSE(VorlaBillboards::Get()->AnzuIsInitialized());
    LoadStage();
    EXPECT_EQ(Channels(), std::vector<std::string>());
}

TEST_F(BillboardTest, APosterIsCountedOnceItWasSeenAndMakesRoomForTheNext) {
    VorlaBillboards& billboards = *VorlaBillboards::Create();
    billboards.Initialize(true);
    int seen = 0, over = 0;
    billboards.ImpressionReceived.Add([&] { ++seen; });
    billboards.PlaybackComplete.Add([&] { ++over; });
    LoadStage();
    // Too short a look to be counted; the two seconds further down are enough.
    Wait(0.6f);
    EXPECT_EQ(seen, 0);
    const auto poster = [&] {
        for (const auto* board : m_race.GetWorld().FindAll<BillboardPicture>()) {
            if (board->m_channel == "Roadside") return board->Poster();
        }
        return std::string();
    };
    const std::string first = poster();
    EXPECT_NE(first, "");
    Wait(2);
    EXPECT_GE(seen, 1);
    // Remembered because the first poster may be counted more than once. What the next one adds is
    // measured from here.
    const int seenAtFirst = seen;
    billboards.SetMenuMode(true);
    // Longer than the 12 seconds that end a poster's time outside a menu, so it is the menu that
    // holds it.
    Wait(20);
    EXPECT_EQ(over, 0);  // in a menu, what hangs stays
    billboards.SetMenuMode(false);
    Wait(12);
    EXPECT_GE(over, 1);
    EXPECT_GT(seen, seenAtFirst);
    EXPECT_NE(poster(), first);
}

TEST_F(BillboardTest, SwitchingItOnTellsTheBoardsAlsoWhenItCantRun) {
    VorlaBillboards& billboards = *VorlaBillboards::Create();
    int told = 0;
    billboards.AnzuReinitialized.Add([&] { ++told; });
    // Not remembered for later: the mode can be set once the library runs.
    billboards.SetMenuMode(true);
    EXPECT_FALSE(billboards.GetMenuMode());  // nothing runs yet
    billboards.SetAnzuState(true);
    EXPECT_TRUE(billboards.AnzuIsInitialized());
    billboards.SetAnzuState(true);
    // The second call finds it running already, and the listeners are not told again.
    EXPECT_EQ(told, 1);
}
