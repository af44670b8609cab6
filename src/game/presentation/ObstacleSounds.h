#pragma once

#include "engine/scene/Component.h"
#include "game/presentation/Entries.h"

class AudioSource;
class Body;

// What the big moving obstacles sound like. Each sits beside the obstacle's Body
// and, but for the boulder, beside the source of its own loop or knock.

class BoulderAudio : public Component {
public:
    Ref<AudioSource> m_truckImpactAudio, m_groundImpactAudio, m_rollingLoopAudio;
    float m_impactDeltaTime = 7;  // s between two impacts of a kind
    float m_loopFadeRate = 0.5f;  // of the volume, a second
    FIELDS_AFTER(Component, m_truckImpactAudio, m_groundImpactAudio, m_rollingLoopAudio, m_impactDeltaTime,
                 m_loopFadeRate)
    MARKS({"m_truckImpactAudio", FieldMark::Required}, {"m_groundImpactAudio", FieldMark::Required},
          {"m_rollingLoopAudio", FieldMark::Required})
    void CheckFields() const override;

    void OnStart() override;
    void OnStep() override;
    void OnContact(const Contact& contact) override;

private:
    Entries m_entries;
    float m_loopMaxVolume = 1;
    double m_nextTruckImpact = 0, m_nextGroundImpact = 0, m_lastGroundContact = -1000;  // game time
};

// The sound beside it tells how the body beside it moves.
class MotionAudio : public Component {
public:
    void CheckFields() const override;
};

// A loop while it moves, a knock where it is stopped.
class PowerPulleyAudio : public MotionAudio {
public:
    Ref<AudioSource> m_impactAudio;
    float m_sigmaV = 0.01f;    // m/s that count as moving
    float m_fadeRate = 0.25f;  // of the volume, a second
    FIELDS_AFTER(Component, m_impactAudio, m_sigmaV, m_fadeRate)
    void OnStart() override;
    void OnStep() override;

private:
    float m_maxVolume = 1, m_lastV = 0;
    double m_nextImpact = 0;
};

class SeeSawAudio : public MotionAudio {
public:
    void OnStep() override;

private:
    float m_lastV = 0;
    double m_nextImpact = 0;
};

class SeeSawSmashAudio : public MotionAudio {
public:
    float m_sigmaV = 0.1f;      // degrees/s that count as moving
    float m_fadeRate = 0.25f;   // of the volume, a second
    float m_triggerDelta = 12;  // s, unless it came to rest meanwhile
    FIELDS_AFTER(Component, m_sigmaV, m_fadeRate, m_triggerDelta)
    void OnStart() override;
    void OnStep() override;

private:
    float m_maxVolume = 1;
    double m_nextTrigger = 0;
};

// One swoosh each way it swings, and a smash.
class WreckingballAudio : public MotionAudio {
public:
    Ref<AudioSource> m_truckImpactAudio;
    FIELDS_AFTER(Component, m_truckImpactAudio)
    void OnStart() override;
    void OnStep() override;
    void OnContact(const Contact& contact) override;

private:
    Entries m_entries;
    float m_maxVolume = 1, m_pitch = 1, m_lastVSign = 0;
    double m_nextSmashAudio = 0;
};
