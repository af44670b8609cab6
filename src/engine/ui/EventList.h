#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/scene/Component.h"

// Who is called when a control is used: the handlers that its template names,
// then those added while the game runs.
//
// A template calls a registered method by name, with an argument of its own or
// with the control's value.
class EventList {
public:
    struct Call {
        Ref<Component> m_target;
        std::string m_method;
        Value m_argument;  // none: the control's value
        FIELDS(m_target, m_method, m_argument)
    };
    using Listener = std::function<void(const Value& value)>;
    using ListenerId = int;

    EventList() = default;
    EventList(const EventList& other) : m_calls(other.m_calls) {}  // listeners stay with the live control
    EventList& operator=(const EventList& other) {
        m_calls = other.m_calls;
        return *this;
    }

    ListenerId Add(Listener listener);
    ListenerId Add(std::function<void()> listener);
    void Remove(ListenerId id);
    void RemoveListeners();  // those of the template stay
    void AddCall(Component* target, std::string method, Value argument = {});
    const std::vector<Call>& Calls() const { return m_calls; }
    bool IsEmpty() const { return m_calls.empty() && m_listeners.empty(); }

    void Invoke(const Value& value = {}) const;  // in order; what one throws is logged and the next goes on

    FIELDS(m_calls)

private:
    struct Entry {
        ListenerId id;
        Listener listener;
    };
    std::vector<Call> m_calls;
    std::vector<Entry> m_listeners;
    ListenerId m_nextId = 1;
};
