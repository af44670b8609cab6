#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "engine/base/Guard.h"
#include "engine/base/Ref.h"

// A list of callbacks that one class offers to all others, called in the order
// in which they were added. With an owner, a callback ends with it. What one of
// them throws is logged, and the others still hear.
//
//   Multicast<bool> AsyncLoadComplete;
//   AsyncLoadComplete.Add(this, [this](bool succeeded) { … });
template <class... A>
class Multicast {
public:
    using Callback = std::function<void(A...)>;
    using Id = int;  // 0 is none

    Id Add(Callback callback) { return Add(nullptr, std::move(callback)); }
    Id Add(const Tracked* owner, Callback callback) {
        m_entries.push_back(
            {m_nextId, owner ? owner->GetHandle() : Tracked::Handle(), owner != nullptr, std::move(callback)});
        return m_nextId++;
    }
    void Remove(Id id) {
        std::erase_if(m_entries, [&](const Entry& entry) { return entry.id == id; });
    }
    void Clear() { m_entries.clear(); }
    bool IsEmpty() const {
        for (const Entry& entry : m_entries) {
            if (!entry.IsOver()) return false;
        }
        return true;
    }

    void operator()(A... arguments) {
        Each([&](const Callback& callback) { Guarded("a listener", nullptr, [&] { callback(arguments...); }); });
    }
    // For callers who must know: the first that throws ends the call.
    void CallOrThrow(A... arguments) {
        Each([&](const Callback& callback) { callback(arguments...); });
    }

private:
    struct Entry {
        Id id;
        Tracked::Handle owner;
        bool hasOwner;
        Callback callback;
        bool IsOver() const { return hasOwner && !Tracked::IsAlive(owner); }
    };
    template <class F>
    void Each(const F& call) {
        std::erase_if(m_entries, [](const Entry& entry) { return entry.IsOver(); });
        const auto entries = m_entries;  // callbacks may add and remove
        for (const Entry& entry : entries) {
            if (!entry.IsOver()) call(entry.callback);
        }
    }
    std::vector<Entry> m_entries;
    Id m_nextId = 1;
};
