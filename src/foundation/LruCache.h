/*
 * A linked list holds the entries in their order of use, and a hash map leads from each key to its
 * list node, so finding, moving and dropping an entry don't need a walk through the list. Both
 * must hold the same keys after every change. With room for two, adding a and b, reading a with At
 * and then adding c pushes out b.
 */
#pragma once

#include <cassert>
#include <iterator>
#include <list>
#include <stdexcept>
#include <unordered_map>
#include <vector>

#include "foundation/Multicast.h"

// Keeps the entries used last, up to a fixed number. Reading with `At` and
// adding count as use; looking (TryGetValue, ContainsKey) doesn't. Iterates
// from the newest to the oldest.
template <class TKey, class TValue>
class LruCache {
public:
    using Pair = std::pair<TKey, TValue>;
    using value_type = Pair;
    using const_iterator = typename std::list<Pair>::const_iterator;

    explicit LruCache(int capacity) : m_capacity(static_cast<size_t>(capacity)) {
        // A negative capacity has already become a huge size_t here, so this must throw before
        // anything is reserved.
        if (capacity < 1) throw std::invalid_argument("an LruCache needs room for one entry at least");
        m_dict.reserve(m_capacity);
    }

    // Called for each entry that a new one pushes out, while it is still there.
    Multicast<const TKey&, const TValue&> Evicted;

    void Add(const TKey& key, TValue value);  // or replaces
    const TValue& At(const TKey& key) {       // throws std::out_of_range
        const auto node = m_dict.at(key);
        MoveToFront(node);
        return node->second;
    }
    const TValue* TryGetValue(const TKey& key) const {  // null when missing
        const auto found = m_dict.find(key);
        // The value lives in the list node, so the pointer outlasts moves to the front. After
        // Remove or Clear it dangles; after an eviction it shows the new entry, because Add reuses
        // the node.
        return found == m_dict.end() ? nullptr : &found->second->second;
    }
    bool ContainsKey(const TKey& key) const { return m_dict.contains(key); }
    bool Contains(const Pair& pair) const {
        const TValue* value = TryGetValue(pair.first);
        return value && *value == pair.second;
    }
    bool Remove(const TKey& key);
    // Removes only if the value matches too; a key with another value stays.
    bool Remove(const Pair& pair) { return Contains(pair) && Remove(pair.first); }
    // Neither this nor Remove calls Evicted: that is only for entries pushed out by Add.
    void Clear() {
        m_list.clear();
        m_dict.clear();
    }

    int Count() const { return static_cast<int>(m_dict.size()); }
    int Capacity() const { return static_cast<int>(m_capacity); }
    static constexpr bool IsReadOnly = false;
    const TKey& OldestKey() const { return Oldest().first; }
    const TValue& OldestValue() const { return Oldest().second; }
    const TKey& NewestKey() const { return Newest().first; }
    const TValue& NewestValue() const { return Newest().second; }

    std::vector<TKey> Keys() const;      // in no order
    std::vector<TValue> Values() const;  // in the order of Keys
    const_iterator begin() const { return m_list.begin(); }
    const_iterator end() const { return m_list.end(); }

private:
    using Node = typename std::list<Pair>::iterator;
    // Splicing relinks the node without copying it, so the iterators kept in m_dict stay valid.
    void MoveToFront(Node node) { m_list.splice(m_list.begin(), m_list, node); }
    const Pair& Oldest() const {
        assert(!m_list.empty() && "an empty cache has no oldest entry");
        return m_list.back();
    }
    const Pair& Newest() const {
        assert(!m_list.empty() && "an empty cache has no newest entry");
        return m_list.front();
    }

    std::list<Pair> m_list;  // newest first
    // Each iterator points into m_list, so a node that is erased there must lose its entry here as
    // well.
    std::unordered_map<TKey, Node> m_dict;
    size_t m_capacity;
};

template <class TKey, class TValue>
void LruCache<TKey, TValue>::Add(const TKey& key, TValue value) {
    // A known key keeps its node and pushes nothing out, even when the cache is full.
    if (const auto found = m_dict.find(key); found != m_dict.end()) {
        MoveToFront(found->second);
        found->second->second = std::move(value);
        return;
    }
    if (m_dict.size() < m_capacity) {
        m_list.emplace_front(key, std::move(value));
    } else {
        // There is a last node, since the capacity is at least 1 and the cache is full.
        const Node oldest = std::prev(m_list.end());
        Evicted.CallOrThrow(oldest->first, oldest->second);  // if a listener throws, nothing has changed yet
        // The old key must leave the map before the node is overwritten, as it is read from that
        // node.
        m_dict.erase(oldest->first);
        *oldest = {key, std::move(value)};
        MoveToFront(oldest);
    }
    m_dict[key] = m_list.begin();
}

template <class TKey, class TValue>
bool LruCache<TKey, TValue>::Remove(const TKey& key) {
    const auto found = m_dict.find(key);
    if (found == m_dict.end()) return false;
    // `key` may refer into this very node, as with Remove(OldestKey()). It isn't used after this;
    // the map entry goes by iterator.
    m_list.erase(found->second);
    m_dict.erase(found);
    return true;
}

template <class TKey, class TValue>
std::vector<TKey> LruCache<TKey, TValue>::Keys() const {
    std::vector<TKey> keys;
    for (const auto& entry : m_dict) keys.push_back(entry.first);
    return keys;
}

template <class TKey, class TValue>
std::vector<TValue> LruCache<TKey, TValue>::Values() const {
    // Walks m_dict as Keys does, so the two lists match by index as long as the cache isn't
    // changed between the calls.
    std::vector<TValue> values;
    for (const auto& entry : m_dict) values.push_back(entry.second->second);
    return values;
}
