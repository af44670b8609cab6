#pragma once

#include <array>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/scene/Component.h"

class AudioSource;

// A voice that never jumps: its volume walks to where it is sent. Silent ones pause.
class DampedAudioSource : public Component {
public:
    float m_damping = 1;                            // s from silent to full
    float m_startPitch = 0.9f, m_stopPitch = 1.1f;  // at factor 0 and 1
    float m_volume = 1;
    FIELDS_AFTER(Component, m_damping, m_startPitch, m_stopPitch, m_volume)

    float Volume() const { return m_targetVolume; }
    void SetVolume(float volume);
    float MinPitch() const { return m_startPitch; }
    float MaxPitch() const { return m_stopPitch; }
    void SetMinPitch(float pitch);
    void SetMaxPitch(float pitch);
    void SetPitchFactor(float factor);
    AudioSource* Source() const { return m_audioSource.Get(); }

    static constexpr int k_frameOrder = 200;  // after the engine
    void OnWake() override;
    void OnFrame() override;

private:
    Ref<AudioSource> m_audioSource;
    float m_targetVolume = 0, m_pitchFactor = 0;
};

// An engine from recorded loops, one a band of its speed, each in up to three
// layers: pulling, coasting, and an echo that lags behind.
class EngineAudio : public Component {
public:
    struct AmbientModule {
        Ref<Object> m_ambRoot;
        float m_ambDelay = 2;  // s
        Curve m_ambRpmVolume = Curve::Constant(1), m_ambLoadVolume = Curve::Constant(1);
        FIELDS(m_ambRoot, m_ambDelay, m_ambRpmVolume, m_ambLoadVolume)
    };
    Ref<Object> m_onRoot, m_offRoot;  // their children are the voices, lowest band first
    AmbientModule m_ambientModule;
    Curve m_gearing = Curve::Straight(0, 0, 1, 1);  // speed to rpm, both 0 to 1
    float m_volume = 1, m_wetFactor = 1;
    FIELDS_AFTER(Component, m_onRoot, m_offRoot, m_ambientModule, m_gearing, m_volume, m_wetFactor)

    float Rpm() const { return m_rpm; }
    void SetRpm(float rpm);
    float Speed() const { return m_speed; }
    void SetSpeed(float speed);
    float EngineLoad() const { return m_load; }  // 0.5 while the speed holds

    static constexpr int k_frameOrder = 100;  // after the truck's audio
    void OnEnable() override;
    void OnStart() override;
    void OnFrame() override;

private:
    using Voices = std::vector<Ref<DampedAudioSource>>;
    static constexpr int k_bufferSize = 25;
    void SetUp();
    void BalanceLoad(float seconds);
    void FollowAmbient(float seconds);

    float m_rpm = 0, m_speed = 0;
    Voices m_onSources, m_offSources, m_ambSources;
    bool m_hasOffload = false, m_hasAmbient = false, m_isSetup = false;
    float m_rpmThresh = 1;  // width of a band
    float m_volumeOn = 1, m_volumeOff = 0, m_load = 0.5f, m_dampedRpm = 0;
    std::array<float, k_bufferSize> m_buffer{};  // rpm of the last frames
    int m_bufferIndex = 0;
    float m_sampleDelta = 0.1f, m_ambRpm = 0;
};
