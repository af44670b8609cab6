/*
 * Checks the platform core and the helpers around it, from device ids, ratings and logs to
 * dialogs, haptics and store reviews. Tests set the host's values, create the core or component,
 * act, and then step frames by hand until the effect shows in the phone's log, a file or a list
 * filled by callbacks. Reading the phone's log also empties it, so some tests read it once just to
 * drop what setting up has written.
 */
#include <gmock/gmock.h>

#include <thread>

#include "engine/device/Device.h"
#include "engine/ui/ScreenDriver.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/core/FeedbackManager.h"
#include "platform/core/GooglePlayReview.h"
#include "platform/core/StringExtensions.h"
#include "platform/core/UserDetails.h"
#include "platform/core/VorlaCore.h"
#include "platform/core/VorlaSystem.h"
#include "platform/logging/VorlaLog.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

class VorlaCoreTest : public testing::Test {
protected:
    TestPhone m_phone;
    World m_world;
};

TEST_F(VorlaCoreTest, TheDeviceIdIsTheFirstVendorIdForAsLongAsItsFileLasts) {
    const std::string id = "4032af8d61035123906e58e067140cc5";
    EXPECT_EQ(VorlaCore::DeviceIdentifier(), id);
    EXPECT_EQ(m_phone.Read("deviceid.dat"), id);
    // From here on the host offers another id, so getting the old one below means that it was kept
    // and not asked for again.
    TheHost().androidId = "changed";
    VorlaCore::Destroy();
    m_world.Frame(0.02);
    VorlaCore::Create();
    EXPECT_EQ(VorlaCore::DeviceIdentifier(), id);
    EXPECT_NE(VorlaCore::VendorIdentifier(), id);
}

TEST_F(VorlaCoreTest, ReadsTheSystemsVersionOutOfItsName) {
    // The first number in the name counts, cut after its second part: 8.1.0 becomes 8.1, while
    // API-27 and 3.5 are passed over.
    const std::pair<const char*, float> cases[] = {{"Android OS 8.1.0 / API-27 (build/3.5)", 8.1f},
                                                   {"Android OS 9 / API-28", 9},
                                                   {"iOS 14.4", 14.4f},
                                                   {"Windows", 0}};
    for (const auto& [name, version] : cases) EXPECT_EQ(VorlaCore::ParseOSVersion(name), version) << name;
}

struct PowerCase {
    const char* maker;
    int cores, memory;
    const char *gpu, *model;
    int power;
};
class PowerIndex : public testing::TestWithParam<PowerCase> {};

TEST_P(PowerIndex, RatesTheDevice) {
    const PowerCase& c = GetParam();
    const TestPhone phone;
    HostInfo& host = TheHost();
    host.maker = c.maker;
    host.cores = c.cores;
    host.memory = c.memory;
    host.gpu = c.gpu;
    host.model = c.model;
    const World world;
    VorlaCore& core = *VorlaCore::Create();
    // The position in each list is the rating its entries give: Mali-4 stands for 0 and Pixel for
    // 2. The match ignores case, as mali-450 falls under Mali-4.
    core.m_gpuQualityCategories = {{{"Mali-4"}}, {}};
    core.m_deviceQualityCategories = {{}, {}, {{"Pixel"}}};
    EXPECT_EQ(VorlaCore::GetDevicePowerIndex(), c.power);
}

// The first two rows sit on either side of the memory limit: 3072 gives 2 and 3071 gives 1. A
// single core gives 0 in spite of 8192 of memory. The last row is rated 1 with the very chip that
// brings another maker down to 0.
INSTANTIATE_TEST_SUITE_P(VorlaCore, PowerIndex,
                         testing::Values(PowerCase{"Maker", 4, 3072, "Adreno", "X", 2},
                                         PowerCase{"Maker", 4, 3071, "Adreno", "X", 1},
                                         PowerCase{"Maker", 1, 8192, "Adreno", "X", 0},
                                         PowerCase{"Maker", 8, 8192, "mali-450", "X", 0},      // a slow chip
                                         PowerCase{"Maker", 8, 8192, "mali-450", "Pixel", 2},  // the model knows better
                                         PowerCase{"Amazon", 8, 4096, "mali-450", "X", 1}));

TEST_F(VorlaCoreTest, ActionsOfOtherThreadsRunInOrderAtTheEndOfAFrame) {
    VorlaCore::Create();
    std::vector<std::string> ran;
    std::thread([&] {
        VorlaCore::ExecuteOnMainThread([&] {
            EXPECT_TRUE(VorlaSystem::IsMainThread());
            ran.push_back("first");
            // Queued while the queue is being worked off, so it has to wait for the next frame;
            // otherwise an action that queues itself again would never let the frame end.
            VorlaCore::ExecuteOnMainThread([&] { ran.push_back("from first"); });
        });
        // Stands between two others to show that an exception ends only its own action.
        VorlaCore::ExecuteOnMainThread([] { throw std::runtime_error("no"); });
        VorlaCore::ExecuteOnMainThread([&] { ran.push_back("last"); });
        EXPECT_FALSE(VorlaSystem::IsMainThread());
    }).join();
    m_world.OnPhase(Phase::Draw, 0, [&] { ran.push_back("drawn"); });
    m_world.Frame(0.02);
    EXPECT_THAT(ran, ElementsAre("drawn", "first", "last"));
    m_world.Frame(0.02);
    EXPECT_THAT(ran, ElementsAre("drawn", "first", "last", "drawn", "from first"));
}

TEST_F(VorlaCoreTest, OnlyErrorsAndExceptionsAreWritten) {
    VorlaCore::LogError("too early");
    VorlaCore::Create();
    m_phone.Logged();
    VorlaCore::Log("info");
    VorlaCore::LogWarning("warning");
    VorlaCore::LogError("error");
    VorlaCore::LogException(std::runtime_error("exception"));
    const auto logged = m_phone.Logged();
    ASSERT_EQ(logged.size(), 2u);
    EXPECT_THAT(logged[0], testing::AllOf(StartsWith("<color=#"), HasSubstr(">[LogError: ]</color> error")));
    EXPECT_EQ(logged[1], "exception");
}

TEST_F(VorlaCoreTest, ItsTemplateKnowsDevicesAndLanguages) {
    const VorlaCore& core = *VorlaCore::Create();
    EXPECT_FALSE(core.m_gpuQualityCategories.at(0).m_gpus.empty());
    EXPECT_THAT(core.m_languageGroupings.at(1).m_sLanguages, ElementsAre("PT_BR", "PT_PT"));
    EXPECT_TRUE(VorlaCore::IsAnyLogChannelActive({"System"}));
    VorlaCore::SetLogChannelStatus("System", false);
    EXPECT_FALSE(VorlaCore::IsAnyLogChannelActive({"System"}));
    // System is off by now, so the answer comes from New: a channel whose status nobody has set
    // counts as active, and one active channel in the list is enough.
    EXPECT_TRUE(VorlaCore::IsAnyLogChannelActive({"System", "New"}));
}

TEST_F(VorlaCoreTest, StackTracesNameTheFunctions) {
    // Test.Run is the test framework's own function that calls this body, so it has to be on the
    // stack.
    EXPECT_THAT(VorlaCore::GetStackTrace("Here:", false),
                testing::AllOf(StartsWith("Here:"), HasSubstr(":::testing::Test.Run:::"), testing::EndsWith(":::")));
}

TEST_F(VorlaCoreTest, TheMemoryLogBeginsWithTheLargest) {
    VorlaCore::Create();
    VorlaLog::Get()->UpdateAllProviderLoggingThresholds(LoggingThreshold::Info);
    m_phone.Logged();
    VorlaCore::MemLog("menu", true);
    const auto logged = m_phone.Logged();
    ASSERT_GT(logged.size(), 5u);
    EXPECT_THAT(logged[0], testing::MatchesRegex("MEMLOG menu mem=[0-9]+kb"));
    // Three lines are not about a single object, two of them at the head, so ten lines in all
    // would mean objects=7.
    EXPECT_THAT(logged[1], testing::EndsWith("MEMLOG objects=" + std::to_string(logged.size() - 3)));
    EXPECT_THAT(logged[2], HasSubstr("MEMLOG object 0 name=VorlaCore"));
}

TEST_F(VorlaCoreTest, OneDialogAtATimeIsAnsweredOnce) {
    ScreenDriver player(m_world);
    std::vector<std::string> answers;
    const auto ask = [&](const std::string& question, const std::string& yes, const std::string& no) {
        VorlaCore::ShowSystemDialog(question, "", yes, no, [&, question](bool isYes) {
            answers.push_back(question + (isYes ? " yes" : " no"));
        });
    };
    // Waits for the dialog to arrive, acts, waits again for the answer, then hands the answers
    // over and leaves the list empty, so each check sees just what its own action brought.
    const auto answer = [&](const std::function<void()>& act) {
        player.Wait(0.6);  // it has arrived
        act();
        player.Wait(0.6);
        return std::exchange(answers, {});
    };
    const auto press = [&](const std::string& key) { return answer([&] { player.Press(key); }); };
    const auto strike = [&](Key key) { return answer([&] { player.Strike(key); }); };

    ask("first", "Yes", "No");
    // Asked while the first is still up, so it is dropped and not kept for later: once the first
    // is answered no alert is seen, and no answer to this one ever comes.
    ask("second", "Yes", "No");
    EXPECT_THAT(strike(Key::Return), IsEmpty()) << "who has chosen nothing";
    EXPECT_THAT(press("yesButton"), ElementsAre("first yes"));
    EXPECT_FALSE(player.IsSeen("PhoneAlert"));
    ask("third", "Yes", "No");
    player.Wait(0.1);
    EXPECT_LT(player.MiddleOf("yesButton").x, player.MiddleOf("noButton").x);
    EXPECT_THAT(press("noButton"), ElementsAre("third no"));
    // With a single button Return takes it, unlike above, where two were offered and neither was
    // chosen. Escape means no even when there is no button for it.
    ask("fourth", "OK", "");
    EXPECT_THAT(strike(Key::Return), ElementsAre("fourth yes"));
    ask("fifth", "OK", "");
    EXPECT_THAT(strike(Key::Escape), ElementsAre("fifth no"));
    ask("sixth", "", "");
    EXPECT_THAT(strike(Key::Escape), ElementsAre("sixth yes")) << "without a word for it, any answer is";
}

TEST_F(VorlaCoreTest, ADialogMayComeBackInItsOwnAnswer) {
    ScreenDriver player(m_world);
    int shown = 0;
    const std::function<void(bool)> show = [&](bool) {
        ++shown;
        VorlaCore::ShowSystemDialog("Update", "Please", "Store", "", show);
    };
    show(true);
    for (int i = 1; i <= 3; ++i) {
        player.Wait(1.2);
        EXPECT_EQ(shown, i);
        player.Press("yesButton");
    }
}

TEST_F(VorlaCoreTest, KnowsTheKindOfNetwork) {
    // The second number refines only mobile connections, where the first is 0: 13 is 4G and 1 is
    // 2G. With 1 in first place it is ignored, so 13 there is still Wifi. Numbers without an
    // entry, such as 20, give Unknown.
    EXPECT_EQ(VorlaCore::ConnectionTypeOf(0, 13), ConnectionType::Mobile4G);
    EXPECT_EQ(VorlaCore::ConnectionTypeOf(0, 1), ConnectionType::Mobile2G);
    EXPECT_EQ(VorlaCore::ConnectionTypeOf(0, 20), ConnectionType::Unknown);
    EXPECT_EQ(VorlaCore::ConnectionTypeOf(1, 13), ConnectionType::Wifi);
    EXPECT_EQ(VorlaCore::ConnectionTypeOf(9, 0), ConnectionType::Unknown);
    m_world.Service<Device>().SetReachability(Reachability::None);
    EXPECT_EQ(VorlaCore::GetConnectionType(), ConnectionType::None);
    EXPECT_FALSE(VorlaCore::IsInternetAvailable());
}

TEST_F(VorlaCoreTest, ServicesLearnThePlayersIdNowOrLater) {
    UserDetails& details = Object::Create("service").Add<UserDetails>();
    std::vector<std::string> heard;
    details.OnUserIdUpdated.Add([&](const std::string& id) { heard.push_back(id); });
    EXPECT_FALSE(UserDetails::HasUserId());
    UserDetails::SetId("abc");
    EXPECT_EQ(UserDetails::UserId(), "abc");
    details.SetEnabled(false);
    UserDetails::SetId("def");
    EXPECT_THAT(heard, ElementsAre("abc"));
}

TEST_F(VorlaCoreTest, EventsAreFelt) {
    auto bridge = std::make_unique<HeadlessBridge>();
    // The reference stays good after the move below, because moving a unique_ptr hands over the
    // bridge without relocating it. It is valid for as long as the device keeps that bridge.
    const auto& asked = bridge->m_asked;
    m_world.Service<Device>().SetBridge(std::move(bridge));
    Object::Create("haptics").Add<FeedbackManager>();
    EventRouter::Global().RouteEvent(FeedbackEventCode::VehicleExplode);
    EventRouter::Global().RouteEvent(VorlaUIEventCode::HapticFeedback, HapticFeedbackType::ImpactMedium);
    EXPECT_THAT(asked, ElementsAre("vibrate Failure", "vibrate ImpactMedium"));
}

TEST_F(VorlaCoreTest, AReviewReportsOnce) {
    std::vector<bool> answers;
    auto& review = Object::Create("player").Add<GooglePlayReview>();
    for (const char* failing : {"", "StoreReview.Request", "StoreReview.Launch"}) {
        // The prepared failure is used up by one call: the request that fails in the second round
        // works again in the third.
        if (*failing) m_world.Service<Phone>().SetNext(failing, "fail NoNetwork");
        review.ShowGoogleInAppReview([&](bool done) { answers.push_back(done); });
        for (int i = 0; i < 50; ++i) m_world.Frame(0.02);
    }
    EXPECT_THAT(answers, ElementsAre(true, false, false));
    EXPECT_EQ(m_world.Service<Phone>().Logged("StoreReview").size(), 2u) << "without a ticket nothing is shown";
}

TEST(StringExtensionsTest, TellsPicturesFromFilms) {
    // The ending decides, in capitals or not, and whatever has none of the known picture endings
    // counts as a film, even a.jpeg.
    for (const char* picture : {"http://x/a.jpg", "b.PNG", ".bmp"}) EXPECT_TRUE(StringExtensions::IsImageURL(picture));
    for (const char* film : {"a.jpeg", "watch?v=png", ""}) EXPECT_TRUE(StringExtensions::IsYoutubeURL(film));
}

}  // namespace
