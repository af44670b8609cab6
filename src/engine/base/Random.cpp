/*
 * Steps a 64-bit state by multiplying and adding, and scrambles the old state into 32 bits, from
 * which the floats and integers are made. A number takes one draw, except an Int with an empty
 * range, so the count and order of calls decide all that follows.
 */
#include "engine/base/Random.h"

#include <random>

// PCG-XSH-RR: 64 bits of state, 32 bits out.
uint32_t Random::Next() {
    const uint64_t state = m_state;
    m_state = state * 6'364'136'223'846'793'005u + 1'442'695'040'888'963'407u;
    const uint32_t mixed = static_cast<uint32_t>(((state >> 18) ^ state) >> 27);
    const uint32_t turn = static_cast<uint32_t>(state >> 59);
    // Rotates right by `turn`. The mask turns a left shift by 32, which is undefined, into one by
    // 0 when `turn` is 0.
    return mixed >> turn | mixed << (-turn & 31);
}

void Random::Seed(int32_t seed) {
    m_state = static_cast<uint32_t>(seed);
    Next();  // neighbouring seeds start alike otherwise
    Next();
}

Random Random::Unforeseen() { return Random(static_cast<int32_t>(std::random_device()())); }

// 24 bits fit a float exactly, and dividing by 2^24 - 1 lets the largest draw reach 1.
float Random::Float() { return static_cast<float>(Next() >> 8) / 16'777'215.0f; }

float Random::Float(float low, float high) {
    const float t = Float();
    // Rounding in the sum could miss `high`, so it is returned as it is.
    return t == 1 ? high : low + (high - low) * t;
}

int32_t Random::Int(int32_t low, int32_t high) {
    // Takes no draw, so the sequence doesn't move on.
    if (high <= low) return low;
    const uint64_t range = static_cast<uint64_t>(static_cast<int64_t>(high) - low);
    // Scales the draw by the range and keeps the upper half: with a range of 10, a draw of
    // 0x80000000 gives 5.
    return static_cast<int32_t>(low + static_cast<int64_t>(Next() * range >> 32));
}

Random& TheRandom() {
    static Random random;
    return random;
}
