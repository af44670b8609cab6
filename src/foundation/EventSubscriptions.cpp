/*
 * Ties registrations on the router to the lifetime of a token, a component or a wait.
 * RouterSubscription registers in its constructor and remembers what it registered for, so that
 * Dispose can undo exactly that; the other helpers store such tokens. EventBuffer instead queues
 * outgoing events and sends them from its frame callbacks. EventWaiter turns an event into
 * something a routine can await, by storing it in a handler and looking once a frame.
 */
#include "foundation/EventSubscriptions.h"

#include "engine/scene/Object.h"
#include "foundation/EventCodes.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(EventBuffer)
COMPONENT(AudioEventRouter)

// --- RouterSubscription

RouterSubscription::RouterSubscription(EventRouter& router, EventHandler handler)
    : m_router(router.Life()), m_handler(std::move(handler)) {
    // Registers a copy of the stored handler. The two share one call object, which is how the
    // removal later recognises a lambda.
    router.AddHandlerForAll(m_handler);
}

RouterSubscription::RouterSubscription(EventRouter& router, EventHandler handler, const EnumType& type)
    : m_subscriptionType(SubscriptionType::Type),
      m_router(router.Life()),
      m_handler(std::move(handler)),
      m_type(&type) {
    router.AddHandlerForType(m_handler, type);
}

RouterSubscription::RouterSubscription(EventRouter& router, EventHandler handler, std::vector<EnumValue> values)
    : m_subscriptionType(SubscriptionType::Values),
      m_router(router.Life()),
      m_handler(std::move(handler)),
      m_values(std::move(values)) {
    // Reads the member, because the parameter has been moved from by now.
    router.AddHandlerForValues(m_handler, m_values);
}

RouterSubscription::RouterSubscription(EventRouter& router, EventHandler handler, std::vector<std::string> strings)
    : m_subscriptionType(SubscriptionType::String),
      m_router(router.Life()),
      m_handler(std::move(handler)),
      m_strings(std::move(strings)) {
    router.AddHandlerForStrings(m_handler, m_strings);
}

RouterSubscription& RouterSubscription::operator=(RouterSubscription&& other) noexcept {
    if (this == &other) return *this;
    // Gives up the registration held so far before its handler and keys are overwritten, as the
    // removal needs them. Emptying the other's m_router then leaves this token as the only one to
    // unsubscribe. The move constructor comes through here too, with nothing to dispose of.
    Dispose();
    m_subscriptionType = other.m_subscriptionType;
    m_router = std::exchange(other.m_router, {});
    m_handler = std::move(other.m_handler);
    m_type = other.m_type;
    m_values = std::move(other.m_values);
    m_strings = std::move(other.m_strings);
    return *this;
}

void RouterSubscription::Dispose() {
    // Empties m_router first, so a second call, or the destructor after an explicit Dispose, finds
    // nothing to do. The lock also fails when the router is already gone, and its lists with it.
    const auto life = std::exchange(m_router, {}).lock();
    if (!life) return;
    EventRouter& router = **life;
    switch (m_subscriptionType) {
        // Goes straight to RemoveDelegate, since RemoveHandlerForAll would take out a
        // HandlerString2 at once even while events are being handled.
        case SubscriptionType::All: router.RemoveDelegate(router.m_everythingHandler, m_handler); break;
        case SubscriptionType::Type: router.RemoveHandlerForType(m_handler, *m_type); break;
        case SubscriptionType::Values: router.RemoveHandlerForValues(m_handler, m_values); break;
        case SubscriptionType::String: router.RemoveHandlerForStrings(m_handler, m_strings); break;
    }
}

// --- Tied to a component

namespace {

// Sits on the object for whose life its subscriptions last.
class SubscriptionHolder : public Component {
public:
    // One holder serves all components of its object, so tokens stay here until the object goes,
    // even if a subscribing component goes earlier.
    std::vector<RouterSubscription> m_subscriptions;
    void OnDestroy() override { m_subscriptions.clear(); }
};
COMPONENT(SubscriptionHolder)

}  // namespace

void SubscribeTo(Component& component, EnumValue enumType, EventHandler callback) {
    if (component.IsGone()) return;
    Object& object = component.GetObject();
    auto* holder = object.Find<SubscriptionHolder>();
    if (!holder) holder = &object.Add<SubscriptionHolder>();
    // The owner is the component, not the holder: once the component is destroyed, its callback
    // falls silent although the token is still held.
    holder->m_subscriptions.emplace_back(EventRouter::Global(), callback.OwnedBy(component), std::vector{enumType});
}

void EventSubscriber::SubscribeTo(EnumValue enumType, EventHandler callback) {
    m_eventSubscriptions.emplace_back(EventRouter::Global(), callback.OwnedBy(*this), std::vector{enumType});
}

void EventSubscriber::Unsubscribe() {
    // The destructors that clear runs afterwards find these tokens disposed of already and do
    // nothing.
    for (RouterSubscription& subscription : m_eventSubscriptions) subscription.Dispose();
    m_eventSubscriptions.clear();
}

// --- EventBuffer

void EventBuffer::BufferEvent(EnumValue eventType, Value parameter) {
    m_eventQueue.push_back({eventType, std::move(parameter)});
}

void EventBuffer::BufferEvent(std::string_view eventType, Value parameter) {
    m_eventQueue.push_back({eventType, std::move(parameter)});
}

void EventBuffer::OnFrame() {
    if (m_routeOnFrame) RouteAll();
}

void EventBuffer::OnLateFrame() {
    if (m_routeOnLateFrame) RouteAll();
}

void EventBuffer::RouteAll() {
    while (!m_eventQueue.empty()) {  // what handlers buffer meanwhile goes out too
        // Moved out and popped before routing, because handlers may append to the queue. A handler
        // that buffers the very event it answers would keep this loop from ending.
        const RoutedEvent event = std::move(m_eventQueue.front());
        m_eventQueue.pop_front();
        if (const std::string* text = event.eventType.Text()) {
            EventRouter::Global().RouteEvent(*text, event.parameter);
        } else {
            EventRouter::Global().RouteEvent(*event.eventType.Enumeration(), event.parameter);
        }
    }
}

// --- EventWaiter

EventHandler EventWaiter::Reaction() {
    // Captures the waiter's address and has no owner, so the waiter must not move while it waits.
    // Its m_subscription takes the handler off the bus when the waiter is destroyed.
    return [this](const EnumValue& enumValue, const Value& parameter) {
        m_result = enumValue;
        m_parameter = parameter;
    };
}

Routine EventWaiter::WaitForType(EventRouter& router, const EnumType& type) {
    m_result = {};
    m_subscription = RouterSubscription(router, Reaction(), type);
    co_await Wait();
}

Routine EventWaiter::WaitForValues(EventRouter& router, std::vector<EnumValue> values) {
    // A null type is what Wait takes for "nothing heard yet", so the result of an earlier wait
    // must go before the new one starts.
    m_result = {};
    // An event that is persistent already ends this wait through the replay. WaitForType has no
    // such replay and needs a fresh event.
    m_subscription = RouterSubscription(router, Reaction(), std::move(values));
    co_await Wait();
}

Routine EventWaiter::Wait() {
    while (!m_result.type) co_await NextFrame();
    // Ends the registration but keeps m_result and m_parameter, which the awaiting routine reads
    // next.
    m_subscription.Dispose();
}

// --- AudioEventRouter

void AudioEventRouter::PlayOneShotSound(const std::string& soundName) {
    if (soundName.empty()) return;
    // The text must name a member of SoundClipNames. Anything else is logged and sends no event,
    // while an empty name is skipped without a warning.
    const auto clip = EnumFromName<SoundClipNames>(soundName);
    if (!clip) {
        VorlaLoggingController::LogWarning("Sound not found: " + soundName);
        return;
    }
    EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, *clip);
}
