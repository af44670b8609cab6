/*
 * Passes events to handlers kept in shared lists, keyed by enumeration value, enumeration type or
 * text, plus one catch-all list. RouteEvent gives the matching lists to CallHandlers one after
 * another, which walks a snapshot, so handlers may subscribe, unsubscribe and send further events
 * while they run. Removals that come meanwhile wait in m_removalList for as long as
 * m_handlingDepth says that a list is being called. Persistent events are stored as well, and
 * AddWithReplay brings them a frame later to handlers of values and texts; those of a type or the
 * catch-all ones get no replay.
 */
#include "foundation/EventRouter.h"

#include <algorithm>
#include <stdexcept>

#include "engine/scene/World.h"
#include "foundation/NextFrame.h"
#include "platform/core/VorlaCore.h"

// Copies share m_call, so the first test settles them, and two empty handlers are equal too.
// Handlers made separately from the same target and method have different m_call pointers, so the
// target, the method's type and its raw bytes decide. Unused bytes stay zero, which lets the whole
// array be compared.
bool EventHandler::operator==(const EventHandler& other) const {
    if (m_call == other.m_call) return true;
    return m_target && m_target == other.m_target && m_method == other.m_method &&
           std::memcmp(m_methodBytes, other.m_methodBytes, sizeof(m_methodBytes)) == 0;
}

std::vector<EventHandler>& EventRouter::HandlerList::ToChange() {
    // A count above one means that somebody, such as CallHandlers, still holds the vector from
    // Now, so the change goes to a copy. If A and B are being called and A adds C, the walk goes
    // on over A and B, and C is there from the next walk on.
    if (m_handlers.use_count() > 1) m_handlers = std::make_shared<std::vector<EventHandler>>(*m_handlers);
    return *m_handlers;
}

void EventRouter::HandlerList::Remove(const EventHandler& handler) {
    std::vector<EventHandler>& handlers = ToChange();
    // Takes away the first equal entry only: a handler added twice needs two removals. One that
    // isn't in the list is passed over.
    if (const auto found = std::ranges::find(handlers, handler); found != handlers.end()) handlers.erase(found);
}

EventRouter& EventRouter::Global() { return World::Current().Service<EventRouter>(); }

// m_life is declared last and so destroyed first. A subscription captured by a handler that dies
// with the lists then finds the router expired and leaves the maps alone.
EventRouter::EventRouter()
    : m_everythingHandler(std::make_shared<HandlerList>()), m_life(std::make_shared<EventRouter*>(this)) {}

// --- Registration

void EventRouter::AddHandlerForAll(const EventHandler& handler) { m_everythingHandler->Add(handler); }

void EventRouter::AddHandlerForType(const EventHandler& handler, const EnumType& type) {
    // The key is the address of the type, so a removal must name the same EnumType object, and
    // events find the list through their type pointer.
    SharedList& list = m_typeHandlers[&type];
    if (!list) list = std::make_shared<HandlerList>();
    list->Add(handler);
}

namespace {

// The same for values and texts: add to each event's list, and replay what
// became persistent before. The replay looks everything up when its frame comes.
template <class Handlers, class Persistent, class Event>
void AddWithReplay(const std::weak_ptr<EventRouter*>& life, Handlers& handlers, const Persistent& persistent,
                   const EventHandler& handler, const std::vector<Event>& events,
                   void (*call)(const EventHandler&, const Value&, const Value&)) {
    for (const Event& event : events) {
        auto& list = handlers[event];
        if (!list) list = std::make_shared<typename Handlers::mapped_type::element_type>();
        list->Add(handler);
        if (!persistent.contains(event)) continue;

        // The lambda refers to a map inside the router, so life must be checked before persistent
        // is touched. Entries are never erased from that map, so what contains saw a frame ago is
        // still there for at.
        OnNextFrame([life, list, handler, event, call, &persistent] {
            if (life.expired() || handler.IsOwnerGone()) return;
            // Nobody knows whether a handler without an owner may still be
            // called, except by its registration.
            if (!handler.HasOwner() && std::ranges::count(*list->Now(), handler) == 0) return;
            call(handler, Value(event), persistent.at(event));
        });
    }
}

}  // namespace

void EventRouter::AddHandlerForValues(const EventHandler& handler, const std::vector<EnumValue>& values) {
    // CallHandler is private to the router, so the free function gets it as a pointer. Replays
    // thereby pass the same checks and the same catch as routed events.
    AddWithReplay(m_life, m_valueHandlers, m_persistentValues, handler, values, &CallHandler);
}

void EventRouter::AddHandlerForStrings(const EventHandler& handler, const std::vector<std::string>& strings) {
    AddWithReplay(m_life, m_stringHandlers, m_persistentStrings, handler, strings, &CallHandler);
}

// --- Removal

void EventRouter::RemoveHandlerForAll(const EventHandler& handler) {
    if (handler.GetShape() == EventHandler::Shape::HandlerString2) {
        m_everythingHandler->Remove(handler);
    } else {
        RemoveDelegate(m_everythingHandler, handler);
    }
}

void EventRouter::RemoveHandlerForType(const EventHandler& handler, const EnumType& type) {
    if (const auto found = m_typeHandlers.find(&type); found != m_typeHandlers.end()) {
        RemoveDelegate(found->second, handler);
    }
}

void EventRouter::RemoveHandlerForValues(const EventHandler& handler, const std::vector<EnumValue>& values) {
    for (const EnumValue& value : values) {
        const auto found = m_valueHandlers.find(value);
        if (found == m_valueHandlers.end()) continue;
        RemoveDelegate(found->second, handler);
        // Drops the list only if the removal took effect at once. One that waits leaves the list
        // in the map, even when it is emptied later, and CallHandlers returns early on it.
        if (found->second->IsEmpty()) m_valueHandlers.erase(found);
    }
}

void EventRouter::RemoveHandlerForStrings(const EventHandler& handler, const std::vector<std::string>& strings) {
    for (const std::string& text : strings) {
        if (const auto found = m_stringHandlers.find(text); found != m_stringHandlers.end()) {
            RemoveDelegate(found->second, handler);
        }
    }
}

void EventRouter::RemoveDelegate(const SharedList& list, const EventHandler& handler) {
    // The queued entry shares ownership of the list, so the removal still has its target if the
    // map drops the list before then.
    if (m_handlingDepth > 0)
        m_removalList.push_back({handler, list});
    else
        list->Remove(handler);
}

void EventRouter::EmptyRemovalList() {
    while (!m_removalList.empty()) {
        // Taken off the queue before it is applied: destroying a handler can destroy subscriptions
        // it captured, and their Dispose may append to this same queue.
        const RemovalData removal = std::move(m_removalList.front());
        m_removalList.pop_front();
        removal.delegateList->Remove(removal.handlerToRemove);
    }
}

// --- Routing

void EventRouter::RouteEvent(EnumValue eventType, const Value& parameter) {
    const Value event = eventType;
    // Each list is looked up when its turn comes, so a handler that
    // the value's handlers add to the type is already called.
    if (const auto found = m_valueHandlers.find(eventType); found != m_valueHandlers.end()) {
        CallHandlers(*found->second, event, parameter);
    }
    if (const auto found = m_typeHandlers.find(eventType.type); found != m_typeHandlers.end()) {
        CallHandlers(*found->second, event, parameter);
    }
    CallHandlers(*m_everythingHandler, event, parameter);
}

void EventRouter::RouteEvent(std::string_view eventString, const Value& parameter) {
    const Value event = eventString;
    if (const auto found = m_stringHandlers.find(*event.Text()); found != m_stringHandlers.end()) {
        CallHandlers(*found->second, event, parameter);
    }
    CallHandlers(*m_everythingHandler, event, parameter);
}

void EventRouter::RoutePersistentEvent(EnumValue eventType, const Value& parameter) {
    // Stored before routing, so a handler that subscribes to this value while the event is being
    // routed finds it and gets the replay. A second call for the same value fails here, before any
    // handler hears it.
    if (!m_persistentValues.emplace(eventType, parameter).second) {
        throw std::logic_error("the event " + Value(eventType).AsText() + " is persistent already");
    }
    RouteEvent(eventType, parameter);
}

void EventRouter::RoutePersistentEvent(std::string_view eventString, const Value& parameter) {
    if (!m_persistentStrings.emplace(eventString, parameter).second) {
        throw std::logic_error("the event '" + std::string(eventString) + "' is persistent already");
    }
    RouteEvent(eventString, parameter);
}

void EventRouter::CallHandlers(const HandlerList& list, const Value& event, const Value& parameter) {
    if (list.IsEmpty()) return;
    ++m_handlingDepth;
    // Holds the vector for the whole walk. The list itself isn't read after this, since a handler
    // may cause it to be changed or dropped from its map.
    const auto handlers = list.Now();
    for (const EventHandler& handler : *handlers) CallHandler(handler, event, parameter);
    --m_handlingDepth;
    EmptyRemovalList();  // at any depth: a nested event applies what outer handlers asked for
}

void EventRouter::CallHandler(const EventHandler& handler, const Value& event, const Value& parameter) {
    if (!handler || handler.IsOwnerGone()) return;
    // Relies on the order of Shape, with the text shapes last. The stored call dereferences the
    // enumeration or text unchecked, so a Handler2 must not get a text event, nor a HandlerString1
    // an enumeration; Handler0 reads neither and takes both.
    const bool isForText = handler.GetShape() >= EventHandler::Shape::HandlerString1;
    if (handler.GetShape() != EventHandler::Shape::Handler0 && isForText != event.IsText()) return;
    try {
        handler.Call(event, parameter);
    } catch (const std::exception& error) {
        VorlaCore::LogException(error);
    } catch (...) {
        VorlaCore::LogException(std::runtime_error("an event handler threw something that is no exception"));
    }
}
