#pragma once

#include <string>
#include <string_view>
#include <vector>

class Value;
template <class T>
struct TextForm;

// A keyframed curve: cubic Hermite between neighbouring keys, the end values
// held before the first and after the last. Slopes are value per unit of time;
// an infinite one makes a step.
class Curve {
public:
    struct Key {
        float time = 0;
        float value = 0;
        float in = 0;   // slope where the curve arrives
        float out = 0;  // slope where it leaves
        bool operator==(const Key&) const = default;
    };

    Curve() = default;
    explicit Curve(std::vector<Key> keys);  // in any order
    static Curve Constant(float value);
    static Curve Straight(float time0, float value0, float time1, float value1);
    static Curve EaseInOut(float time0, float value0, float time1, float value1);  // flat at both ends

    float At(float time) const;  // 0 without keys

    const std::vector<Key>& Keys() const { return m_keys; }
    size_t Add(const Key& key);              // in time order, behind keys of the same time; gives its index
    void Set(size_t index, const Key& key);  // must stay between its neighbours
    void Remove(size_t index);
    // Gives a key one slope on both sides: weight 0 is the mean of the slopes to its neighbours, 1
    // that to the next one, -1 that to the one before.
    void Smooth(size_t index, float weight = 0);

    bool operator==(const Curve&) const = default;

private:
    std::vector<Key> m_keys;
};

// "0,1 0.95,1 1,0": keys of time,value are joined by straight lines; keys of
// time,value,in,out have their own slopes. In JSON each key is a list.
template <>
struct TextForm<Curve> {
    static std::string Format(const Curve& curve);
    static Curve Parse(std::string_view text);
    static Value Read(const Curve& curve);
    static Curve Write(const Value& value);
};
