#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

// Random numbers that come out the same on every machine for the same seed.
// Not for secrets.
class Random {
public:
    explicit Random(int32_t seed = 0) { Seed(seed); }
    static Random Unforeseen();  // another one each time
    void Seed(int32_t seed);

    float Float();                           // 0 to 1, both included
    float Float(float low, float high);      // both included
    int32_t Int(int32_t low, int32_t high);  // without `high`; `low` when there is nothing between
    template <class List>
    void Shuffle(List& list) {
        using std::swap;
        for (size_t left = list.size(); left > 1; --left) {
            swap(list[left - 1], list[static_cast<size_t>(Int(0, static_cast<int32_t>(left)))]);
        }
    }

private:
    uint32_t Next();
    uint64_t m_state = 0;
};

// The game's own source. Stages seed it before they are built, so every draw counts.
Random& TheRandom();
