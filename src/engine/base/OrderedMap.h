/*
 * Keeps pairs in a vector and finds a key by comparing one entry after another. Has, At and
 * operator[] all go through Find, and a key stays unique because operator[] appends only when Find
 * comes back empty. Pointers, references and iterators into the map hold only until an entry is
 * added or removed, since the vector then moves its entries.
 */
#pragma once

#include <cassert>
#include <cstddef>
#include <initializer_list>
#include <utility>
#include <vector>

// A map that keeps the order of insertion, in which prizes are paid out and
// files are written. Looking up walks the list: meant for dozens of entries.
template <class K, class V>
class OrderedMap {
public:
    using Entry = std::pair<K, V>;

    OrderedMap() = default;
    // Keys aren't checked here; of two equal ones Find would see only the first.
    OrderedMap(std::initializer_list<Entry> entries) : m_entries(entries) {}
    explicit OrderedMap(std::vector<Entry> entries) : m_entries(std::move(entries)) {}  // no key twice

    // The key may be of any type that compares with K, so a std::string key can be found by a
    // string_view without a copy.
    template <class Q>
    V* Find(const Q& key) {
        for (Entry& entry : m_entries) {
            if (entry.first == key) return &entry.second;
        }
        return nullptr;
    }
    template <class Q>
    const V* Find(const Q& key) const {
        // Casting const away is harmless: the other Find changes nothing, and its result leaves
        // here as const.
        return const_cast<OrderedMap*>(this)->Find(key);
    }
    template <class Q>
    bool Has(const Q& key) const {
        return Find(key) != nullptr;
    }

    // A missing key is added at the end with a value-initialised V, so even reading through this
    // can make the map grow.
    V& operator[](const K& key) {
        if (V* value = Find(key)) return *value;
        return m_entries.emplace_back(key, V()).second;
    }
    // The key must be there; use Find when it may not be.
    template <class Q>
    const V& At(const Q& key) const {
        const V* value = Find(key);
        assert(value && "no such key");
        return *value;
    }
    template <class Q>
    bool Remove(const Q& key) {
        for (auto it = m_entries.begin(); it != m_entries.end(); ++it) {
            if (it->first == key) {
                // Erasing moves the later entries up and keeps their order. It also invalidates
                // `it`, hence the return at once.
                m_entries.erase(it);
                return true;
            }
        }
        return false;
    }

    void Clear() { m_entries.clear(); }
    size_t Size() const { return m_entries.size(); }
    bool IsEmpty() const { return m_entries.empty(); }
    auto begin() { return m_entries.begin(); }
    auto end() { return m_entries.end(); }
    auto begin() const { return m_entries.begin(); }
    auto end() const { return m_entries.end(); }
    // Order counts: the same entries in another order are not equal.
    bool operator==(const OrderedMap&) const = default;

private:
    std::vector<Entry> m_entries;
};
