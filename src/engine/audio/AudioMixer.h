#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Enum.h"

// Master <- Music, Sfx <- World, Ui: what a sound passes on its way out.
ENUM(AudioGroup, Master, Music, Sfx, World, Ui)

// How the groups are set while the game is in a certain mood.
ENUM(AudioSnapshot, InGame, Menu, AirTime)

// Loudness and dullness of the groups. Snapshots blend them; parameters are
// attenuators in series that snapshots never touch, so that pausing can't undo
// the volume a player chose.
class AudioMixer {
public:
    AudioMixer();

    // From how things sound now, over unscaled seconds; 0 is at once.
    void TransitionTo(AudioSnapshot snapshot, double seconds);
    AudioSnapshot Snapshot() const { return m_target; }  // the one reached or on the way

    // "MusicVolume", "SfxVolume", "SFXVolume" in dB; -80 is silence. False when there is no such parameter.
    bool SetParameter(std::string_view name, float decibels);
    float Parameter(std::string_view name) const;

    void Update(double realSeconds);

    struct Tone {
        float gain = 1;
        float trebleGain = 1;  // of what lies above 5 kHz
        bool operator==(const Tone&) const = default;
    };
    const Tone& ToneOf(AudioGroup group) const { return m_tones[static_cast<size_t>(group)]; }

    static constexpr float k_silence = -80;  // dB

private:
    static constexpr size_t k_groups = 5;
    struct Level {
        float decibels = 0;
        float cutOff = 20000;  // Hz
    };
    using Levels = std::array<Level, k_groups>;
    struct Attenuator {
        std::string name;
        AudioGroup group;
        float decibels = 0;
    };

    static const Levels& LevelsOf(AudioSnapshot snapshot);
    void ComputeTones();

    AudioSnapshot m_target = AudioSnapshot::InGame;
    Levels m_from, m_now;
    double m_blend = 1, m_blendSeconds = 0;
    std::vector<Attenuator> m_parameters;
    std::array<Tone, k_groups> m_tones;
};
