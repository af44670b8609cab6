#pragma once

#include <deque>

#include "engine/scene/Component.h"
#include "foundation/EventRouter.h"

// One registration on the bus: made with the token, gone with it.
//
//   m_onReset = RouterSubscription(EventRouter::Global(), [this] { Rewind(); }, {GameEventCode::Level_Reset});
class RouterSubscription {
public:
    MEMBER_ENUM(SubscriptionType, All, Type, Values, String)

    RouterSubscription() = default;
    RouterSubscription(EventRouter& router, EventHandler handler);
    RouterSubscription(EventRouter& router, EventHandler handler, const EnumType& type);
    RouterSubscription(EventRouter& router, EventHandler handler, std::vector<EnumValue> values);
    RouterSubscription(EventRouter& router, EventHandler handler, std::vector<std::string> strings);
    RouterSubscription(RouterSubscription&& other) noexcept { *this = std::move(other); }
    RouterSubscription& operator=(RouterSubscription&& other) noexcept;
    ~RouterSubscription() { Dispose(); }

    void Dispose();  // takes the handler off the bus, once
    bool IsLive() const { return !m_router.expired(); }

private:
    SubscriptionType m_subscriptionType = SubscriptionType::All;
    std::weak_ptr<EventRouter*> m_router;
    EventHandler m_handler;
    const EnumType* m_type = nullptr;
    std::vector<EnumValue> m_values;
    std::vector<std::string> m_strings;
};

template <class... What>
[[nodiscard]] RouterSubscription Subscribe(EventRouter& router, EventHandler handler, What&&... what) {
    return RouterSubscription(router, std::move(handler), std::forward<What>(what)...);
}

// Hears one event until the component's object is destroyed:
//
//   SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] { LoadReplays(); });
void SubscribeTo(Component& component, EnumValue enumType, EventHandler callback);

// Base of managers that live on events: they take their subscriptions in
// Subscribe, and lose them when they are destroyed.
class EventSubscriber : public Component {
public:
    void OnWake() override { Subscribe(); }
    void OnDestroy() override { Unsubscribe(); }

protected:
    virtual void Subscribe() {}
    void SubscribeTo(EnumValue enumType, EventHandler callback);
    void Unsubscribe();

    std::vector<RouterSubscription> m_eventSubscriptions;
};

// Holds events back and sends them, in order, at a fixed point of the frame.
class EventBuffer : public Component {
public:
    bool m_routeOnFrame = false;
    bool m_routeOnLateFrame = true;
    FIELDS_AFTER(Component, m_routeOnFrame, m_routeOnLateFrame)

    void BufferEvent(EnumValue eventType, Value parameter = {});
    void BufferEvent(std::string_view eventType, Value parameter = {});

    void OnFrame() override;
    void OnLateFrame() override;

private:
    struct RoutedEvent {
        Value eventType;  // text or enumeration
        Value parameter;
    };
    void RouteAll();

    std::deque<RoutedEvent> m_eventQueue;
};

// Lets a routine wait for an event:
//
//   const std::vector<EnumValue> ends{GameEventCode::Level_Finished, GameEventCode::Level_Quit};
//   co_await m_waiter.WaitForValues(ends);
//   if (m_waiter.Result() == GameEventCode::Level_Quit) …
//
// When several come before the routine goes on, the last one counts.
class EventWaiter {
public:
    Routine WaitForType(const EnumType& type) { return WaitForType(EventRouter::Global(), type); }
    Routine WaitForType(EventRouter& router, const EnumType& type);
    Routine WaitForValues(std::vector<EnumValue> values) {
        return WaitForValues(EventRouter::Global(), std::move(values));
    }
    Routine WaitForValues(EventRouter& router, std::vector<EnumValue> values);

    const EnumValue& Result() const { return m_result; }  // its type is null while waiting
    const Value& Parameter() const { return m_parameter; }

private:
    EventHandler Reaction();
    Routine Wait();

    EnumValue m_result;
    Value m_parameter;
    RouterSubscription m_subscription;
};

// Plays sounds by name, for buttons and animations of templates.
class AudioEventRouter : public Component {
public:
    METHODS(PlayOneShotSound)
    void PlayOneShotSound(const std::string& soundName);
};
