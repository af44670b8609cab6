/*
 * Places lamps evenly on a flat circle and sets each one's remaining life from the clock, so no
 * state carries over between frames.
 */
#include "game/presentation/LampRing.h"

#include <cmath>

#include "engine/render/Texture.h"
#include "engine/scene/World.h"

COMPONENT(LampRing)

void LampRing::OnFrame() {
    const double rounds = GetWorld().Time().real / m_period;
    std::vector<Particle>& lamps = Particles();
    lamps.resize(static_cast<size_t>(m_lamps));
    for (int i = 0; i < m_lamps; ++i) {
        const float turn = 2 * k_pi * static_cast<float>(i) / static_cast<float>(m_lamps);
        // With a wave of 4, lamps 0 and 4 match; floor also keeps negative ages within a round.
        const double age = rounds - static_cast<double>(i) / m_wave;
        Particle& lamp = lamps[static_cast<size_t>(i)];
        lamp.position = Vec3(std::cos(turn), 0, std::sin(turn)) * m_ringRadius;
        lamp.size = m_size.high;
        lamp.remaining = 1 - static_cast<float>(age - std::floor(age));
    }
}
