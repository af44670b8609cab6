/*
 * Sends events through the global router and checks who hears them, in what order and when.
 * Handlers can be added for single values, for a whole enum type, for strings or for everything,
 * and most tests let them write into one list that Heard returns and empties. The later tests
 * cover what is built on the router: subscriptions that end with their owner, persistent events
 * replayed in the next frame, a buffer that sends late in a frame, a waiter for routines and the
 * sounds. World::Frame drives whatever doesn't happen at once.
 */
#include <gmock/gmock.h>

#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class EventRouterTest : public testing::Test {
protected:
    // The name is captured by value. The handler takes no arguments, so it hears enum events and
    // strings alike.
    auto Note(std::string what) {
        return [this, what] { m_heard.push_back(what); };
    }
    std::vector<std::string> Heard() { return std::exchange(m_heard, {}); }

    World m_world;
    EventRouter& m_router = EventRouter::Global();
    std::vector<std::string> m_heard;
};

TEST_F(EventRouterTest, CallsTheValuesHandlersThenThoseOfTheTypeThenTheCatchAll) {
    // Added in the reverse of the expected order, so the order heard comes from the kind of
    // handler and not from the time of adding.
    m_router.AddHandlerForAll(Note("all"));
    m_router.AddHandlerForType(Note("type"), EnumTypeOf(GameEventCode{}));
    m_router.AddHandlerForValues(Note("value"), {GameEventCode::Checkpoint_Reached});
    m_router.RouteEvent(GameEventCode::Checkpoint_Reached);
    EXPECT_THAT(Heard(), ElementsAre("value", "type", "all"));

    // Handlers are found by type and number together: the same number in another enum reaches
    // neither the value's handler nor that of the type.
    m_router.RouteEvent(FeedbackEventCode::VehicleSelect);  // also number 2
    EXPECT_THAT(Heard(), ElementsAre("all"));
    // A string spelled like an enum value is still another event.
    m_router.RouteEvent("Checkpoint_Reached");
    EXPECT_THAT(Heard(), ElementsAre("all"));
}

TEST_F(EventRouterTest, AHandlerHearsOnlyTheKindOfEventThatItTakes) {
    // The parameter list of a handler decides what it hears: this one gets enum events, the next
    // one strings. Neither is called for the other kind, though both are added for all.
    m_router.AddHandlerForAll([&](const EnumValue& event, const Value& parameter) {
        m_heard.push_back(Value(event).AsText() + "=" + parameter.AsText());
    });
    m_router.AddHandlerForAll([&](const std::string& event, const Value& parameter) {
        m_heard.push_back("'" + event + "'=" + parameter.AsText());
    });
    m_router.RouteEvent(GameEventCode::Level_Reset, 3);
    m_router.RouteEvent("reset", "now");
    EXPECT_THAT(Heard(), ElementsAre(Value(GameEventCode::Level_Reset).AsText() + "=3", "'reset'=now"));
}

// Counts its calls, and in other tests serves as an owner for subscriptions and routines.
struct Listener : Component {
    void OnReset() { ++m_resets; }
    int m_resets = 0;
};
COMPONENT(Listener)

TEST_F(EventRouterTest, HandlersForTheSameMethodAreEqualAndOneRemovalTakesOneAway) {
    Listener& listener = Object::Create("listener").Add<Listener>();
    m_router.AddHandlerForValues({&listener, &Listener::OnReset}, {GameEventCode::Level_Reset});
    m_router.AddHandlerForValues({&listener, &Listener::OnReset}, {GameEventCode::Level_Reset});
    m_router.RouteEvent(GameEventCode::Level_Reset);
    EXPECT_EQ(listener.m_resets, 2);
    // The handler given here is a new one, found because object and method are the same. One of
    // the two entries stays, so the next event brings the count from 2 to 3.
    m_router.RemoveHandlerForValues({&listener, &Listener::OnReset}, {GameEventCode::Level_Reset});
    m_router.RouteEvent(GameEventCode::Level_Reset);
    EXPECT_EQ(listener.m_resets, 3);
}

TEST_F(EventRouterTest, ChangesDuringADispatchCountFromTheNextEventOn) {
    // Declared ahead of the handlers, which refer to them. By the time an event comes they have
    // been filled.
    RouterSubscription first, second, late;
    first = RouterSubscription(m_router,
                               [&] {
                                   m_heard.push_back("first");
                                   // The first handler removes itself and the second, and adds a
                                   // third, while the list is being gone through. The second still
                                   // hears this event and the late one doesn't; from the next
                                   // event on it is the other way round.
                                   first.Dispose();
                                   second.Dispose();
                                   late = RouterSubscription(m_router, Note("late"), {GameEventCode::Level_Quit});
                               },
                               {GameEventCode::Level_Quit});
    second = RouterSubscription(m_router, Note("second"), {GameEventCode::Level_Quit});
    m_router.RouteEvent(GameEventCode::Level_Quit);
    EXPECT_THAT(Heard(), ElementsAre("first", "second"));
    m_router.RouteEvent(GameEventCode::Level_Quit);
    EXPECT_THAT(Heard(), ElementsAre("late"));
}

TEST_F(EventRouterTest, ANestedEventAppliesTheRemovalsThatOuterHandlersAskedFor) {
    RouterSubscription victim(m_router, Note("victim"), {GameEventCode::Level_Reset});
    m_router.AddHandlerForValues(
        [&] {
            // The removal is only queued, because Level_Finished is still being sent. Had the
            // handler not sent Level_Quit in between, the queue would have waited, and the victim
            // would still have been in the list for Level_Reset.
            victim.Dispose();
            m_router.RouteEvent(GameEventCode::Level_Quit);   // its list's end empties the queue
            m_router.RouteEvent(GameEventCode::Level_Reset);  // so this one finds nobody
        },
        {GameEventCode::Level_Finished});
    m_router.AddHandlerForValues(Note("quit"), {GameEventCode::Level_Quit});
    m_router.RouteEvent(GameEventCode::Level_Finished);
    EXPECT_THAT(Heard(), ElementsAre("quit"));
}

TEST_F(EventRouterTest, AFailingHandlerStopsNobody) {
    SetLogConsole(false);
    std::vector<LogKind> logged;
    // The failure must not get lost: it is logged once, as an exception, and RouteEvent itself
    // doesn't throw.
    const LogListener log([&](const LogLine& line) { logged.push_back(line.kind); });
    m_router.AddHandlerForValues([]() { throw std::runtime_error("no such stage"); }, {GameEventCode::Level_Quit});
    m_router.AddHandlerForValues(Note("next"), {GameEventCode::Level_Quit});
    m_router.RouteEvent(GameEventCode::Level_Quit);
    EXPECT_THAT(Heard(), ElementsAre("next"));
    EXPECT_THAT(logged, ElementsAre(LogKind::Exception));
    SetLogConsole(true);
}

TEST_F(EventRouterTest, PersistentEventsReachLateSubscribersOneFrameLater) {
    m_world.Frame(0.02);
    m_router.RoutePersistentEvent(BootCodes::BOOT_PlatformInitialized, 7);
    m_router.RoutePersistentEvent(BootCodes::BOOT_GameInitialized);
    // Both events are already past. They are kept for this subscriber and come in the order of its
    // own list, not in the order of sending: number 2 first, then number 1 with its parameter 7.
    const RouterSubscription late(m_router,
                                  [&](const EnumValue& event, const Value& parameter) {
                                      m_heard.push_back(std::to_string(event.number) + ":" + parameter.AsText("none"));
                                  },
                                  {BootCodes::BOOT_GameInitialized, BootCodes::BOOT_PlatformInitialized});
    // Handlers for a type get no replay: "type" is never heard below.
    m_router.AddHandlerForType(Note("type"), EnumTypeOf(BootCodes{}));
    EXPECT_THAT(Heard(), IsEmpty());
    m_world.Frame(0.02);
    EXPECT_THAT(Heard(), ElementsAre("2:none", "1:7"));
    // A replay comes once, not in every frame.
    m_world.Frame(0.02);
    EXPECT_THAT(Heard(), IsEmpty());

    // A persistent event can be sent once. The second attempt throws before a handler is called,
    // though two would fit by now.
    EXPECT_THROW(m_router.RoutePersistentEvent(BootCodes::BOOT_GameInitialized), std::logic_error);
    EXPECT_THAT(Heard(), IsEmpty());
}

TEST_F(EventRouterTest, TheReplayForADestroyedOwnerIsDropped) {
    m_router.RoutePersistentEvent(BootCodes::BOOT_GameStarted);
    Listener& listener = Object::Create("listener").Add<Listener>();
    SubscribeTo(listener, BootCodes::BOOT_GameStarted, Note("destroyed"));
    Listener& alive = Object::Create("alive").Add<Listener>();
    SubscribeTo(alive, BootCodes::BOOT_GameStarted, Note("alive"));
    // The replay is already on its way for the next frame. It must look whether the owner still
    // exists, or it would call into a destroyed one.
    DestroyNow(&listener.GetObject());
    m_world.Frame(0.02);
    EXPECT_THAT(Heard(), ElementsAre("alive"));
    // Unlike DestroyNow this waits for the frame to run. The event after it is an ordinary one,
    // and the subscription has ended with its owner.
    Destroy(&alive.GetObject());
    m_world.Frame(0.02);
    m_router.RouteEvent(BootCodes::BOOT_GameStarted);
    EXPECT_THAT(Heard(), IsEmpty());
}

// Subscribes in both ways that are offered, with a lambda and with a method of its own. Neither is
// removed by hand.
struct Announcer : EventSubscriber {
    int m_count = 0;
    void Subscribe() override {
        SubscribeTo(GameEventCode::Level_Reset, [this] { ++m_count; });
        SubscribeTo(GameEventCode::Level_Quit, {this, &Announcer::OnQuitLevel});
    }
    // Adds the parameter instead of 1, so the count tells which handler ran: one reset and a quit
    // with 10 make 11.
    void OnQuitLevel(const EnumValue&, const Value& parameter) { m_count += parameter.AsInt(); }
};
COMPONENT(Announcer)

TEST_F(EventRouterTest, AManagerHearsItsEventsUntilItIsDestroyed) {
    Announcer& announcer = Object::Create("announcer").Add<Announcer>();
    m_router.RouteEvent(GameEventCode::Level_Reset);
    m_router.RouteEvent(GameEventCode::Level_Quit, 10);
    EXPECT_EQ(announcer.m_count, 11);
    // Destroys the component alone, not its object: that is enough to end its subscriptions.
    DestroyNow(&announcer);
    m_router.RouteEvent(GameEventCode::Level_Reset);
    EXPECT_EQ(announcer.m_count, 11);  // its memory lasts until the frame ends
}

TEST_F(EventRouterTest, ABufferSendsInOrderInTheLatePhaseWithWhatHandlersAdd) {
    EventBuffer& buffer = Object::Create("buffer").Add<EventBuffer>();
    // Sends something into the buffer while the buffer is being emptied. It goes to the end of the
    // line, behind "second", but still leaves in the same frame.
    m_router.AddHandlerForStrings([&] { buffer.BufferEvent(GameEventCode::Level_Quit); }, {"first"});
    m_router.AddHandlerForAll([&](const EnumValue&) { m_heard.push_back("event"); });
    m_router.AddHandlerForAll([&](const std::string& name) { m_heard.push_back(name); });
    buffer.BufferEvent("first");
    buffer.BufferEvent("second");
    EXPECT_THAT(Heard(), IsEmpty());
    m_world.Frame(0.02);
    EXPECT_THAT(Heard(), ElementsAre("first", "second", "event"));
}

TEST_F(EventRouterTest, ARoutineWaitsForEitherOfTwoEvents) {
    Listener& owner = Object::Create("owner").Add<Listener>();
    EventWaiter waiter;
    // Takes the waiter as a parameter and captures nothing, so the routine doesn't depend on the
    // lambda object.
    const auto story = [](EventWaiter& events) -> Routine {
        // A local of the routine, kept in its frame, so the list lives as long as the wait does.
        const std::vector<EnumValue> ends{GameEventCode::Level_Quit, GameEventCode::Level_Reset};
        co_await events.WaitForValues(ends);
    };
    const RoutineId wait = owner.StartRoutine(story(waiter));
    m_world.Frame(0.02);
    EXPECT_TRUE(owner.IsRoutineRunning(wait));
    // Both events come before the routine gets its turn in the next frame. The later one replaces
    // the earlier, in the result as well as in the parameter.
    m_router.RouteEvent(GameEventCode::Level_Quit, 1);
    m_router.RouteEvent(GameEventCode::Level_Reset, 2);
    m_world.Frame(0.02);
    EXPECT_FALSE(owner.IsRoutineRunning(wait));
    EXPECT_EQ(waiter.Result(), GameEventCode::Level_Reset);
    EXPECT_EQ(waiter.Parameter().AsInt(), 2);
}

TEST_F(EventRouterTest, SoundsArePlayedByTheirExactName) {
    AudioEventRouter& router = Object::Create("sounds").Add<AudioEventRouter>();
    // The router passes a played sound on as an event, with the clip as an enum value in the
    // parameter. Listening for it shows what would be heard.
    m_router.AddHandlerForValues(
        [&](const EnumValue&, const Value& clip) { m_heard.push_back(EnumName(clip.AsEnum<SoundClipNames>())); },
        {VorlaAudioEventCode::PlayOneShotSound});
    SetLogConsole(false);
    std::vector<std::string> logged;
    const LogListener log([&](const LogLine& line) { logged.push_back(line.text); });
    router.PlayOneShotSound("CoinPickup");
    // Upper and lower case matter: the name isn't found, so no event is sent and one line is
    // logged.
    router.PlayOneShotSound("coinpickup");
    router.PlayOneShotSound("");
    EXPECT_THAT(Heard(), ElementsAre("CoinPickup"));
    EXPECT_THAT(logged, ElementsAre("Sound not found: coinpickup"));
    SetLogConsole(true);
}

}  // namespace
