// Nothing in the game uses this yet: evens out readings that jump, such as tilt.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "engine/base/Maths.h"

// The mean of the last six samples. There is none before the second sample,
// or before the sixth where that is required.
template <class T>
class Averager {
public:
    static constexpr int32_t kNumSamples = 6;

    void AddSample(const T& sample) {
        m_samples[static_cast<size_t>(m_sampleCount % kNumSamples)] = sample;
        // Stays a multiple of six above its slot, so that it never runs over.
        if (++m_sampleCount == 3 * kNumSamples) m_sampleCount = 2 * kNumSamples;
        if (m_sampleCount >= FirstCount()) m_value = CalculateAverage(std::min(m_sampleCount, kNumSamples));
    }
    bool FirstValue() const { return m_sampleCount == FirstCount(); }  // the last sample made the first average
    void Reset() {
        m_sampleCount = 0;
        m_value = T{};
    }
    void RequiresNumSamples(bool isRequired) { m_requiresNumSamples = isRequired; }
    const T& Value() const { return m_value; }

private:
    int32_t FirstCount() const { return m_requiresNumSamples ? kNumSamples : 2; }
    T CalculateAverage(int32_t numSamples) const {
        T sum{};
        for (int32_t i = 0; i < numSamples; ++i) sum += m_samples[static_cast<size_t>(i)];
        return sum / static_cast<float>(numSamples);
    }

    std::array<T, kNumSamples> m_samples{};
    int32_t m_sampleCount = 0;
    bool m_requiresNumSamples = false;
    T m_value{};
};

using FloatAverager = Averager<float>;
using Vector2Averager = Averager<Vec2>;
using Vector3Averager = Averager<Vec3>;
