/*
 * Evaluates and edits a curve given by keys, and converts it to and from text and Value lists. At
 * and Add rely on m_keys being ordered by time: the constructor sorts, Add inserts at the right
 * place, and Set demands it of the caller. Both readers collect plain numbers for each key and
 * leave it to FromNumbers to check them and fill in slopes that weren't written. Both writers put
 * out all four numbers, so slopes aren't worked out afresh on reading.
 */
#include "engine/base/Curve.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "engine/base/TextForms.h"
#include "engine/base/Types.h"

namespace {

float SlopeBetween(const Curve::Key& a, const Curve::Key& b) {
    // Two keys at the same time form a jump, which has no slope; 0 avoids the division by zero.
    return b.time > a.time ? (b.value - a.value) / (b.time - a.time) : 0;
}

// Numbers per key, as written: {0, 1} or {0, 1, in, out}.
Curve FromNumbers(const std::vector<std::vector<float>>& written) {
    std::vector<Curve::Key> keys;
    for (const auto& numbers : written) {
        if (numbers.size() != 2 && numbers.size() != 4)
            throw TypeError("a curve's key is time,value or time,value,in,out");
        keys.push_back({numbers[0], numbers[1], 0, 0});
        // Equal times are allowed and make a jump. The negated >= also refuses a NaN time, because
        // NaN compares false with its neighbour.
        if (keys.size() > 1 && !(keys.back().time >= keys[keys.size() - 2].time)) {
            throw TypeError("a curve's keys must stand in order of time");
        }
    }
    // This takes a second pass because a key's outgoing slope needs the key after it. In "0,1
    // 0.95,1 1,0" the middle key gets in = 0 and out = (0 - 1) / 0.05, about -20.
    for (size_t i = 0; i < keys.size(); ++i) {
        const bool straight = written[i].size() == 2;
        const float before = i > 0 ? SlopeBetween(keys[i - 1], keys[i]) : 0;
        const float after = i + 1 < keys.size() ? SlopeBetween(keys[i], keys[i + 1]) : 0;
        keys[i].in = straight ? before : written[i][2];
        keys[i].out = straight ? after : written[i][3];
    }
    return Curve(std::move(keys));
}

}  // namespace

Curve::Curve(std::vector<Key> keys) : m_keys(std::move(keys)) {
    // The sort is stable so that keys of the same time keep their given order, which decides the
    // values on the two sides of a jump.
    std::ranges::stable_sort(m_keys, std::less(), &Key::time);
}

Curve Curve::Constant(float value) { return Curve({{0, value, 0, 0}}); }

Curve Curve::Straight(float time0, float value0, float time1, float value1) {
    const float slope = SlopeBetween({time0, value0}, {time1, value1});
    return Curve({{time0, value0, slope, slope}, {time1, value1, slope, slope}});
}

Curve Curve::EaseInOut(float time0, float value0, float time1, float value1) {
    return Curve({{time0, value0, 0, 0}, {time1, value1, 0, 0}});
}

float Curve::At(float time) const {
    if (m_keys.empty()) return 0;
    // This finds the first key later than `time`, so among several keys at exactly this time the
    // last one counts.
    const auto next = std::ranges::upper_bound(m_keys, time, std::less(), &Key::time);
    if (next == m_keys.begin()) return next->value;
    const Key& a = *std::prev(next);
    if (next == m_keys.end()) return a.value;
    const Key& b = *next;
    // A step holds the earlier value until the time of b. Leaving here also keeps infinity out of
    // the sum below, where infinity times zero would give NaN.
    if (std::isinf(a.out) || std::isinf(b.in)) return a.value;

    // Here a.time <= time < b.time, so the length is above zero even when the curve has keys at
    // equal times.
    const float length = b.time - a.time;
    const float t = (time - a.time) / length;
    const float t2 = t * t;
    const float t3 = t2 * t;
    // Slopes are per unit of time but t spans the whole gap, hence the factor `length`. From key
    // 0,0 to key 2,4 with flat slopes, time 1 gives t = 0.5, both values weigh 0.5, and the result
    // is 2.
    return (2 * t3 - 3 * t2 + 1) * a.value + (t3 - 2 * t2 + t) * length * a.out + (3 * t2 - 2 * t3) * b.value +
           (t3 - t2) * length * b.in;
}

size_t Curve::Add(const Key& key) {
    const auto at = std::ranges::upper_bound(m_keys, key.time, std::less(), &Key::time);
    const auto added = m_keys.insert(at, key);
    return static_cast<size_t>(added - m_keys.begin());
}

void Curve::Set(size_t index, const Key& key) {
    assert(index < m_keys.size());
    // The key is replaced in place without sorting, and the binary search in At needs the order
    // kept. Equal times are allowed.
    assert((index == 0 || m_keys[index - 1].time <= key.time) && "the key would overtake its neighbour");
    assert((index + 1 == m_keys.size() || key.time <= m_keys[index + 1].time) &&
           "the key would overtake its neighbour");
    m_keys[index] = key;
}

void Curve::Remove(size_t index) { m_keys.erase(m_keys.begin() + static_cast<std::ptrdiff_t>(index)); }

void Curve::Smooth(size_t index, float weight) {
    assert(index < m_keys.size());
    Key& key = m_keys[index];
    const bool first = index == 0;
    const bool last = index + 1 == m_keys.size();
    if (first && last) {
        key.in = key.out = 0;
        return;
    }
    // An end has one neighbour and takes the slope to it.
    const float before = first ? SlopeBetween(key, m_keys[index + 1]) : SlopeBetween(m_keys[index - 1], key);
    const float after = last ? before : SlopeBetween(key, m_keys[index + 1]);
    // The two weights add up to 1. With slopes 2 before and 4 after, weight 0.5 gives 2 * 0.25 + 4
    // * 0.75 = 3.5. At an end both slopes are the same, so the weight has no effect.
    key.in = key.out = before * (1 - weight) / 2 + after * (1 + weight) / 2;
}

std::string TextForm<Curve>::Format(const Curve& curve) {
    std::string text;
    for (const Curve::Key& key : curve.Keys()) {
        if (!text.empty()) text += ' ';
        text += FormatFloat(key.time) + ',' + FormatFloat(key.value) + ',' + FormatFloat(key.in) + ',' +
                FormatFloat(key.out);
    }
    return text;
}

Curve TextForm<Curve>::Parse(std::string_view text) {
    std::vector<std::vector<float>> keys;
    size_t at = 0;
    while ((at = text.find_first_not_of(" \t\r\n", at)) != text.npos) {
        const size_t end = std::min(text.find_first_of(" \t\r\n", at), text.size());
        std::vector<float>& key = keys.emplace_back();
        // `end` itself is included, so a trailing comma leaves an empty last number to be parsed
        // instead of being dropped.
        while (at <= end) {
            const size_t comma = std::min(text.find(',', at), end);
            const auto number = ParseDouble(text.substr(at, comma - at));
            if (!number) throw TypeError("expected a curve like \"0,1 1,0\", found \"" + std::string(text) + "\"");
            key.push_back(static_cast<float>(*number));
            at = comma + 1;
        }
        at = end;
    }
    return FromNumbers(keys);
}

Value TextForm<Curve>::Read(const Curve& curve) {
    ValueList keys;
    for (const Curve::Key& key : curve.Keys()) keys.push_back(ValueList{key.time, key.value, key.in, key.out});
    return keys;
}

Curve TextForm<Curve>::Write(const Value& value) {
    if (const std::string* text = value.Text()) return Parse(*text);
    const ValueList* list = value.List();
    if (!list) throw TypeError("expected a list of curve keys");
    std::vector<std::vector<float>> keys;
    for (const Value& written : *list) {
        std::vector<float>& key = keys.emplace_back();
        for (size_t i = 0; i < written.Size(); ++i) {
            if (!written[i].IsNumber()) throw TypeError("a curve's key is a list of numbers");
            key.push_back(written[i].AsFloat());
        }
    }
    return FromNumbers(keys);
}
