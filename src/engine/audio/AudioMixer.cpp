#include "engine/audio/AudioMixer.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"

namespace {

// dB. The worst moment of a race, a bomb beside a tank at full volume, then just fits.
constexpr float k_headroom = -6;

constexpr AudioGroup k_parents[] = {AudioGroup::Master, AudioGroup::Master, AudioGroup::Master, AudioGroup::Sfx,
                                    AudioGroup::Sfx};

float GainOf(float decibels) { return decibels <= AudioMixer::k_silence ? 0 : std::pow(10.0f, decibels / 20); }

// OpenAL's filter is a shelf around 5 kHz that falls by 12 dB an octave: the
// deeper it goes, the lower it begins. Below 900 Hz it can't reach.
float TrebleGainOf(float cutOff) {
    const float octavesBelow = std::max(0.0f, std::log2(5000 / cutOff));
    return GainOf(std::max(-60.0f, -24 * octavesBelow));
}

}  // namespace

AudioMixer::AudioMixer()
    : m_from(LevelsOf(m_target)),
      m_now(m_from),
      m_parameters{{"MusicVolume", AudioGroup::Music}, {"SfxVolume", AudioGroup::Sfx}, {"SFXVolume", AudioGroup::Sfx}} {
    ComputeTones();
}

const AudioMixer::Levels& AudioMixer::LevelsOf(AudioSnapshot snapshot) {
    //                               Master         Music       Sfx  World         Ui
    static const Levels inGame{{{k_headroom}, {}, {}, {}, {}}};
    static const Levels menu{{{k_headroom}, {}, {}, {-12, 1200}, {}}};            // the race goes on behind a door
    static const Levels airTime{{{k_headroom}, {-3, 2500}, {}, {-2, 1500}, {}}};  // ears full of wind
    switch (snapshot) {
        case AudioSnapshot::Menu: return menu;
        case AudioSnapshot::AirTime: return airTime;
        default: return inGame;
    }
}

void AudioMixer::TransitionTo(AudioSnapshot snapshot, double seconds) {
    m_target = snapshot;
    m_from = m_now;
    m_blend = 0;
    m_blendSeconds = seconds;
    Update(0);
}

void AudioMixer::Update(double realSeconds) {
    if (m_blend >= 1) return;
    m_blend = m_blendSeconds > 0 ? std::min(1.0, m_blend + realSeconds / m_blendSeconds) : 1;
    const Levels& to = LevelsOf(m_target);
    const auto share = static_cast<float>(m_blend);
    for (size_t i = 0; i < k_groups; ++i) {
        m_now[i].decibels = std::lerp(m_from[i].decibels, to[i].decibels, share);
        m_now[i].cutOff = m_from[i].cutOff * std::pow(to[i].cutOff / m_from[i].cutOff, share);  // even to the ear
    }
    ComputeTones();
}

bool AudioMixer::SetParameter(std::string_view name, float decibels) {
    const auto found = std::ranges::find(m_parameters, name, &Attenuator::name);
    if (found == m_parameters.end()) {
        LogError("The mixer has no parameter '" + std::string(name) + "'");
        return false;
    }
    found->decibels = decibels;
    ComputeTones();
    return true;
}

float AudioMixer::Parameter(std::string_view name) const {
    const auto found = std::ranges::find(m_parameters, name, &Attenuator::name);
    return found == m_parameters.end() ? 0 : found->decibels;
}

void AudioMixer::ComputeTones() {
    std::array<float, k_groups> cutOffs;
    for (size_t i = 0; i < k_groups; ++i) {  // parents come first
        float gain = GainOf(m_now[i].decibels);
        for (const Attenuator& parameter : m_parameters) {
            if (static_cast<size_t>(parameter.group) == i) gain *= GainOf(parameter.decibels);
        }
        const auto parent = static_cast<size_t>(k_parents[i]);
        cutOffs[i] = i ? std::min(m_now[i].cutOff, cutOffs[parent]) : m_now[i].cutOff;
        m_tones[i] = {i ? gain * m_tones[parent].gain : gain, TrebleGainOf(cutOffs[i])};
    }
}
