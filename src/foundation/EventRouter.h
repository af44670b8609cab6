#pragma once

#include <cstring>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "engine/base/Ref.h"
#include "engine/base/Value.h"

class World;

// What is called when an event comes. A handler takes nothing, the event, or
// the event and its parameter; what it takes decides which events reach it:
//
//   [this] { … }                                             every kind of event
//   [this](EnumValue event, const Value& parameter) { … }    enumeration events
//   [this](const std::string& name) { … }                    text events
//   {this, &AudioManager::OnEvent}                           the same, by method
//
// Two handlers for the same method of the same target are equal; one made from
// a lambda equals only its copies. With an owner, the handler falls silent when
// that is destroyed.
class EventHandler {
public:
    enum class Shape : uint8_t { Handler0, Handler1, Handler2, HandlerString1, HandlerString2 };

    EventHandler() = default;  // none: skipped
    EventHandler(std::nullptr_t) {}
    template <class F>
    requires(!std::is_same_v<std::remove_cvref_t<F>, EventHandler> &&
             !std::is_same_v<std::remove_cvref_t<F>, std::nullptr_t>) EventHandler(F&& call)
        : m_shape(ShapeOf<std::remove_cvref_t<F>>()) {
        Store(std::forward<F>(call));
    }
    template <class T, class Base, class... A>
    EventHandler(T* target, void (Base::*method)(A...)) : m_target(target), m_method(typeid(method)) {
        static_assert(sizeof(method) <= sizeof(m_methodBytes));
        std::memcpy(m_methodBytes, &method, sizeof(method));
        if constexpr (std::is_base_of_v<Tracked, T>) OwnedBy(*target);
        auto call = [target, method](A... arguments) { (target->*method)(arguments...); };
        m_shape = ShapeOf<decltype(call)>();
        Store(std::move(call));
    }

    EventHandler& OwnedBy(const Tracked& owner) {
        m_owner = owner.GetHandle();
        m_hasOwner = true;
        return *this;
    }

    explicit operator bool() const { return m_call != nullptr; }
    Shape GetShape() const { return m_shape; }
    bool HasOwner() const { return m_hasOwner; }
    bool IsOwnerGone() const { return m_hasOwner && !Tracked::IsAlive(m_owner); }
    bool operator==(const EventHandler& other) const;
    void Call(const Value& event, const Value& parameter) const { (*m_call)(event, parameter); }

private:
    using Stored = std::function<void(const Value& event, const Value& parameter)>;

    template <class F>
    static constexpr Shape ShapeOf() {
        if constexpr (std::is_invocable_v<F&>)
            return Shape::Handler0;
        else if constexpr (std::is_invocable_v<F&, const EnumValue&>)
            return Shape::Handler1;
        else if constexpr (std::is_invocable_v<F&, const EnumValue&, const Value&>)
            return Shape::Handler2;
        else if constexpr (std::is_invocable_v<F&, const std::string&>)
            return Shape::HandlerString1;
        else {
            static_assert(std::is_invocable_v<F&, const std::string&, const Value&>, "no event fits this handler");
            return Shape::HandlerString2;
        }
    }
    template <class F>
    void Store(F&& call) {
        using Callable = std::remove_cvref_t<F>;
        constexpr Shape shape = ShapeOf<Callable>();
        m_call =
            std::make_shared<Stored>([call = std::forward<F>(call)]([[maybe_unused]] const Value& event,
                                                                    [[maybe_unused]] const Value& parameter) mutable {
                if constexpr (shape == Shape::Handler0)
                    call();
                else if constexpr (shape == Shape::Handler1)
                    call(*event.Enumeration());
                else if constexpr (shape == Shape::Handler2)
                    call(*event.Enumeration(), parameter);
                else if constexpr (shape == Shape::HandlerString1)
                    call(*event.Text());
                else
                    call(*event.Text(), parameter);
            });
    }

    Shape m_shape = Shape::Handler0;
    bool m_hasOwner = false;
    Tracked::Handle m_owner;
    const void* m_target = nullptr;
    std::type_index m_method = typeid(void);
    char m_methodBytes[16] = {};
    std::shared_ptr<Stored> m_call;
};

// The game's hub: who sends an event doesn't know who hears it. Handlers are
// called at once, in order: those of the value, those of its enumeration, the
// catch-all ones. A persistent event also reaches those who subscribe later,
// one frame after they did. Main thread only.
//
// Nobody registers here directly: see EventSubscriptions.h for tokens that
// unsubscribe by themselves.
class EventRouter {
public:
    using Handler0 = std::function<void()>;
    using Handler1 = std::function<void(const EnumValue& enumValue)>;
    using Handler2 = std::function<void(const EnumValue& enumValue, const Value& parameter)>;
    using HandlerString1 = std::function<void(const std::string& eventName)>;
    using HandlerString2 = std::function<void(const std::string& eventName, const Value& parameter)>;

    static EventRouter& Global();  // the one that the game uses; new with every World

    EventRouter();
    explicit EventRouter(World&) : EventRouter() {}
    EventRouter(const EventRouter&) = delete;
    EventRouter& operator=(const EventRouter&) = delete;

    void AddHandlerForAll(const EventHandler& handler);
    void AddHandlerForType(const EventHandler& handler, const EnumType& type);
    void AddHandlerForValues(const EventHandler& handler, const std::vector<EnumValue>& values);
    void AddHandlerForStrings(const EventHandler& handler, const std::vector<std::string>& strings);

    // A removal asked for while events are being handled waits until that list is done,
    // but for catch-all handlers of texts with a parameter, which go at once.
    void RemoveHandlerForAll(const EventHandler& handler);
    void RemoveHandlerForType(const EventHandler& handler, const EnumType& type);
    void RemoveHandlerForValues(const EventHandler& handler, const std::vector<EnumValue>& values);
    void RemoveHandlerForStrings(const EventHandler& handler, const std::vector<std::string>& strings);

    void RouteEvent(EnumValue eventType, const Value& parameter = {});
    void RouteEvent(std::string_view eventString, const Value& parameter = {});
    // Throws std::logic_error, and routes nothing, when the event was made persistent before.
    void RoutePersistentEvent(EnumValue eventType, const Value& parameter = {});
    void RoutePersistentEvent(std::string_view eventString, const Value& parameter = {});

    // Stays valid after the router is gone, and then reads as expired.
    std::weak_ptr<EventRouter*> Life() const { return m_life; }

private:
    struct ValueHash {
        size_t operator()(const EnumValue& value) const {
            return std::hash<const void*>()(value.type) ^ (static_cast<size_t>(value.number) * 0x9E3779B97F4A7C15u);
        }
    };
    // An event calls the handlers that were there when it came. They come and go
    // while they are called: who changes a list in use changes a copy of it.
    class HandlerList {
    public:
        std::shared_ptr<const std::vector<EventHandler>> Now() const { return m_handlers; }
        bool IsEmpty() const { return m_handlers->empty(); }
        void Add(const EventHandler& handler) { ToChange().push_back(handler); }
        void Remove(const EventHandler& handler);

    private:
        std::vector<EventHandler>& ToChange();
        std::shared_ptr<std::vector<EventHandler>> m_handlers = std::make_shared<std::vector<EventHandler>>();
    };
    using SharedList = std::shared_ptr<HandlerList>;  // pending removals point at them
    struct RemovalData {
        EventHandler handlerToRemove;
        SharedList delegateList;
    };

    friend class RouterSubscription;  // whose removals all wait
    void RemoveDelegate(const SharedList& list, const EventHandler& handler);
    void EmptyRemovalList();
    void CallHandlers(const HandlerList& list, const Value& event, const Value& parameter);
    static void CallHandler(const EventHandler& handler, const Value& event, const Value& parameter);

    std::unordered_map<EnumValue, SharedList, ValueHash> m_valueHandlers;
    std::unordered_map<const EnumType*, SharedList> m_typeHandlers;
    std::unordered_map<std::string, SharedList> m_stringHandlers;
    SharedList m_everythingHandler;
    std::unordered_map<EnumValue, Value, ValueHash> m_persistentValues;
    std::unordered_map<std::string, Value> m_persistentStrings;
    int32_t m_handlingDepth = 0;
    std::deque<RemovalData> m_removalList;
    std::shared_ptr<EventRouter*> m_life;
};
