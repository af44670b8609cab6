#pragma once

#include "engine/render/ParticleSystem.h"

// The glow of lamps that stand in a ring. Light runs round it: each lamp goes
// through `m_colours`, a little later than the one before.
class LampRing : public ParticleSystem {
public:
    int m_lamps = 24;
    float m_ringRadius = 2.6f;  // metres
    int m_wave = 4;             // lamps from one bright one to the next
    float m_period = 1.6f;      // seconds of real time for all colours
    FIELDS_AFTER(ParticleSystem, m_lamps, m_ringRadius, m_wave, m_period)
    void OnFrame() override;
};
