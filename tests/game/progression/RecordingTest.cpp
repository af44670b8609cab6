/*
 * Plays both sides of recording and broadcasting: the game, which asks RecordingManager to start,
 * stop or show, and the phone, whose answers are raised by hand through the events of
 * VorlaBroadcast. Completions and button events are written into one list, so a test checks their
 * order as well as their number. A test broadcaster notes what the phone was asked to do. The last
 * test puts the manager into a real race to see when a broadcast is offered again.
 */
#include <gmock/gmock.h>

#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/TestRace.h"
#include "game/progression/recording/RecordingManager.h"
#include "platform/broadcast/TestBroadcaster.h"
#include "ui/framework/ScreenNames.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Action = RecordingManager::StopRecordingAction;
using Error = VorlaBroadcast::RecordError;

class RecordingTest : public testing::Test {
protected:
    // Makes a completion that notes its name, with "failed" added when it is told false. A
    // completion that is called twice shows up twice in the list.
    RecordingManager::Completion Tell(std::string what) {
        return [this, what = std::move(what)](bool success) { m_heard.push_back(what + (success ? "" : " failed")); };
    }
    // Hands out the list and empties it, so each check sees just what came since the last one.
    std::vector<std::string> Heard() { return std::exchange(m_heard, {}); }
    void PlugIn() {
        VorlaBroadcast::AddProvider(m_phone);
        // Asked() also clears what it returns, so requests made while plugging in don't turn up in
        // a test's own list.
        m_phone->Asked();
    }

    TestPhone m_folder;
    World m_world;
    RecordingManager& m_recorder = Object::Create("player").Add<RecordingManager>();
    const std::shared_ptr<TestBroadcaster> m_phone = std::make_shared<TestBroadcaster>();
    VorlaBroadcast::Events& m_events = VorlaBroadcast::Tells();
    std::vector<std::string> m_heard;
    // Declared after m_heard and so destroyed before it: the subscription ends while the list it
    // writes to still exists.
    RouterSubscription m_buttons = Subscribe(
        EventRouter::Global(),
        [this](const EnumValue& event, const Value&) { m_heard.push_back(event.type->TextOf(event.number)); },
        std::vector<EnumValue>{UIEventCode::ToggleRecordButton, UIEventCode::ToggleBroadcastButton});
};

TEST_F(RecordingTest, APhoneThatCannotRefusesAtOnce) {
    EXPECT_FALSE(m_recorder.StartRecording(Tell("record")));
    EXPECT_FALSE(m_recorder.StopRecording(Action::None, Tell("stop")));
    EXPECT_FALSE(m_recorder.StartBroadcast(Tell("live")));
    // An empty completion is allowed; the refusal then shows in the return value alone.
    EXPECT_FALSE(m_recorder.StopBroadcasting({}));
    m_recorder.DiscardRecording();
    m_recorder.m_broadcastingEnabled = true;
    // Starting the game and coming back from a pause would be moments to offer a broadcast. The
    // list below holds no button event, so without a provider nothing is offered even though
    // broadcasting is enabled.
    EventRouter::Global().RouteEvent(BootCodes::BOOT_GameStarted);
    m_world.Pause(false);
    EXPECT_FALSE(m_recorder.IsMicrophoneEnabled());
    EXPECT_THAT(Heard(), ElementsAre("record failed", "stop failed", "live failed"));
}

TEST_F(RecordingTest, AFilmIsKeptUntilItWasShownOrThrownAway) {
    PlugIn();
    m_recorder.m_recordingEnabled = true;
    // Records and asks for the stop, but leaves the phone's answer to the stop open. Each use
    // below goes on with a different answer.
    const auto film = [&] {
        // The manager goes by the phone's state, so the test has to move this flag along with the
        // events it raises.
        m_phone->isRecording = false;
        EXPECT_TRUE(m_recorder.StartRecording(Tell("record")));
        m_phone->isRecording = true;
        m_events.OnRecordingStarted(true, Error::None);
        m_events.OnRecordingStarted(true, Error::None);  // nobody waits any more
        EXPECT_FALSE(m_recorder.IsRecordingPreviewAvailable());
        EXPECT_FALSE(m_recorder.StartRecording({}));
        EXPECT_TRUE(m_recorder.StopRecording(Action::None, Tell("stop")));
        m_phone->isRecording = false;
    };
    film();
    m_events.OnRecordingStopped(true, Error::None);
    EXPECT_THAT(Heard(), ElementsAre("record", "stop"));
    EXPECT_TRUE(m_recorder.IsRecordingPreviewAvailable());
    m_recorder.PreviewRecording(Tell("show"));
    m_events.OnShowPreview(true);
    // The film was used up by the first showing. This call neither reaches the phone nor calls its
    // completion, as the two checks below confirm.
    m_recorder.PreviewRecording(Tell("show"));  // only once
    EXPECT_THAT(Heard(), ElementsAre("show"));
    EXPECT_EQ(m_phone->Asked(), "record with sound, stop, show");

    film();
    // Here the preview ends although the stop was not answered; the film counts as seen and is
    // discarded at the phone.
    m_events.OnPreviewFinished({});
    EXPECT_FALSE(m_recorder.IsRecordingPreviewAvailable());
    EXPECT_EQ(m_phone->Asked(), "record with sound, stop, discard");
    Heard();

    film();
    m_events.OnRecordingStopped(false, Error::Failed);
    EXPECT_FALSE(m_recorder.IsRecordingPreviewAvailable());
    // After a failed stop the button is switched back first, and then the caller is told.
    EXPECT_THAT(Heard(), ElementsAre("record", "ToggleRecordButton", "stop failed"));

    m_phone->isRecording = true;
    m_phone->Asked();
    m_recorder.StopRecording(Action::Preview, {});
    m_recorder.StopRecording(Action::Clear, {});
    // Preview is a single request to the phone, while Clear takes two: stop, then discard.
    EXPECT_EQ(m_phone->Asked(), "stop and show, stop, discard");
}

TEST_F(RecordingTest, WhoSaysNoIsNotRecorded) {
    PlugIn();
    m_recorder.m_recordingEnabled = m_recorder.m_broadcastingEnabled = true;
    m_recorder.StartRecording(Tell("record"));
    m_events.OnRecordingStarted(false, Error::UserDeclined);
    EXPECT_THAT(Heard(), ElementsAre("ToggleRecordButton", "record failed"));

    EXPECT_TRUE(m_recorder.StartBroadcast(Tell("live")));
    // A broadcast is answered in two stages, the phone's dialogue and then the start. Both say no
    // here, yet the button and the completion must each be heard just once.
    m_events.OnBroadcastUIComplete(false, Error::UserDeclined);
    m_events.OnBroadcastStarted(false, Error::UserDeclined);
    EXPECT_THAT(Heard(), ElementsAre("ToggleBroadcastButton", "live failed"));

    m_recorder.StartBroadcast(Tell("live"));
    m_events.OnBroadcastUIComplete(true, Error::None);
    // Set before the start is reported, because the stop below is accepted only for a broadcast
    // that is running.
    m_phone->isBroadcasting = true;
    m_events.OnBroadcastStarted(true, Error::None);
    EXPECT_TRUE(m_recorder.StopBroadcasting(Tell("end")));
    m_events.OnBroadcastStopped(true, Error::None);
    EXPECT_THAT(Heard(), ElementsAre("live", "end"));
    EXPECT_EQ(m_phone->Asked(), "record with sound, ask and start, ask and start, end live");
}

TEST(RecordingInARace, ABroadcastThatThePhoneEndedIsOfferedAgainInTheMenusOnly) {
    TestPhone folder;
    TestRace race("Tropical01", "Micro");
    VorlaBroadcast::AddProvider(std::make_shared<TestBroadcaster>());
    RecordingManager& recorder = Object::Create("recorder").Add<RecordingManager>();
    recorder.m_broadcastingEnabled = true;
    EventRouter::Global().RouteEvent(BootCodes::BOOT_GameStarted);
    int offers = 0;
    // Subscribed after the game's start was announced, so an offer made at that moment isn't
    // counted.
    const auto hear = Subscribe(
        EventRouter::Global(), [&] { ++offers; }, std::vector<EnumValue>{UIEventCode::ToggleBroadcastButton});
    // A pause and its end stand for leaving the game and coming back. Returns the offers made
    // meanwhile and sets the count to 0 for the next call.
    const auto comeBack = [&] {
        race.GetWorld().Pause(true);
        race.GetWorld().Pause(false);
        return std::exchange(offers, 0);
    };
    EXPECT_EQ(comeBack(), 1);
    race.GetLevel().SetIsInRace(true);
    EXPECT_EQ(comeBack(), 1);  // on the start line
    race.GetLevel().StartRace();
    // Being in a race isn't enough to hold the offer back, as the check before shows; the race
    // must have started.
    EXPECT_EQ(comeBack(), 0);
}

}  // namespace
