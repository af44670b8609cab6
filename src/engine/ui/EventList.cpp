/*
 * Runs the handlers of a control: first the calls named by its template, each found by method name
 * when it is needed, then the functions added while the game runs. Invoke works on copies and
 * guards each handler, so one that fails or changes the lists does not disturb the round.
 */
#include "engine/ui/EventList.h"

#include <algorithm>

#include "engine/base/Guard.h"

EventList::ListenerId EventList::Add(Listener listener) {
    m_listeners.push_back({m_nextId, std::move(listener)});
    // Ids count up and are not given twice, so a late Remove cannot hit a newer listener.
    return m_nextId++;
}

EventList::ListenerId EventList::Add(std::function<void()> listener) {
    return Add([call = std::move(listener)](const Value&) { call(); });
}

void EventList::Remove(ListenerId id) {
    std::erase_if(m_listeners, [id](const Entry& entry) { return entry.id == id; });
}

void EventList::RemoveListeners() { m_listeners.clear(); }

void EventList::AddCall(Component* target, std::string method, Value argument) {
    m_calls.push_back({target, std::move(method), std::move(argument)});
}

void EventList::Invoke(const Value& value) const {
    const std::vector<Call> calls = m_calls;  // a handler may change the list, or end its owner
    const std::vector<Entry> listeners = m_listeners;
    for (const Call& call : calls) {
        Component* target = call.m_target.Get();
        // An earlier call may have ended this target.
        if (!target) continue;
        const Method* method = target->GetType().record->FindMethod(call.m_method);
        if (!method) {
            LogError(target->GetType().name + " has no method '" + call.m_method + "'", target);
            continue;
        }
        Guarded(target->GetType().name + "." + method->name, target,
                [&] { method->call(target, call.m_argument.IsNone() ? value : call.m_argument); });
    }
    for (const Entry& entry : listeners) {
        Guarded("listener", nullptr, [&] { entry.listener(value); });
    }
}
