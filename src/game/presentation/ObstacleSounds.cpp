/*
 * Gives moving obstacles their sounds, judged in each physics step by the speed of the Body beside
 * them. Loops start silent, swell while the motion is fast enough and ebb once it slows; knocks
 * and hits play once and then wait out a pause in game time. Where a loop is used, OnStart has to
 * run before the first OnStep, because it reads the authored volume that sets the ceiling.
 */
#include "game/presentation/ObstacleSounds.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/audio/AudioSource.h"
#include "engine/physics/Body.h"
#include "engine/physics/Physics.h"

COMPONENT(BoulderAudio)
COMPONENT(PowerPulleyAudio)
COMPONENT(SeeSawAudio)
COMPONENT(SeeSawSmashAudio)
COMPONENT(WreckingballAudio)

namespace {

constexpr auto k_step = static_cast<float>(World::k_step);

double Now() { return World::Current().Time().game; }

// Takes a loop's authored volume, from which it then swells and ebbs.
float Silence(AudioSource& loop) {
    // Call it once for each loop: a second call would read back the 0 and leave the loop mute for
    // good.
    const float volume = loop.Volume();
    loop.SetVolume(0);
    return volume;
}

void Start(AudioSource& loop) {
    loop.SetVolume(0);
    loop.Play();
}

// Rates are per second but applied per physics step, so this and Ebb belong in OnStep, once a
// step. A rate of 0.5 takes 2 s from silence to 1.
void Swell(AudioSource& loop, float rate, float most) { loop.SetVolume(std::min(loop.Volume() + rate * k_step, most)); }

// True once it is silent.
bool Ebb(AudioSource& loop, float rate) {
    loop.SetVolume(loop.Volume() - rate * k_step);
    return loop.Volume() <= 0;
}

// Something that moved was stopped, or thrown back: slow now, and by a jolt against its way.
bool IsStopped(float speed, float speedBefore) {
    constexpr float k_rollingSpeedThresh = 1, k_impactThresh = 10;
    const float jolt = (speed - speedBefore) / k_step;
    return std::abs(speed) < k_rollingSpeedThresh && std::abs(jolt) > k_impactThresh && jolt * speed < 0;
}

}  // namespace

// --- Boulder

void BoulderAudio::CheckFields() const {
    // OnStep uses the Body without a check, so an object that lacks one is refused here.
    if (!Find<Body>()) throw TypeError("needs a Body beside it");
}

void BoulderAudio::OnStart() { m_loopMaxVolume = Silence(*m_rollingLoopAudio); }

void BoulderAudio::OnStep() {
    constexpr float k_rollingSpeedThresh = 1;
    constexpr double k_groundContactThresh = 0.5;
    AudioSource& loop = *m_rollingLoopAudio;
    // Ground touched within the last half second still counts, so short hops don't interrupt the
    // rolling.
    const bool isRolling = std::abs(Find<Body>()->Velocity().x) > k_rollingSpeedThresh &&
                           Now() - m_lastGroundContact < k_groundContactThresh;
    if (isRolling) {
        // No need to reset the volume: OnStart silenced the loop, and it is paused only after it
        // has ebbed to nothing.
        if (!loop.IsPlaying()) loop.Play();
        Swell(loop, m_loopFadeRate, m_loopMaxVolume);
    } else if (loop.IsPlaying() && Ebb(loop, m_loopFadeRate)) {
        loop.Pause();
    }
}

void BoulderAudio::OnContact(const Contact& contact) {
    constexpr float k_groundNormalThresh = 0.75f, k_impactThresh = 10;
    constexpr double k_groundImpactThresh = 1;
    const double now = Now();
    if (contact.normal.y > k_groundNormalThresh) {
        // Compared before the time is refreshed below: the thud needs more than a second without
        // ground, so rolling on doesn't repeat it.
        if (now - m_lastGroundContact > k_groundImpactThresh && now > m_nextGroundImpact) {
            m_groundImpactAudio->Play();
            m_nextGroundImpact = now + m_impactDeltaTime;
        }
        m_lastGroundContact = now;
    }
    // Has to stay below the ground test. Lasting contacts return here, yet they must keep
    // refreshing m_lastGroundContact, or the rolling loop would fade on level ground.
    if (!m_entries.IsNew(contact.other)) return;
    if (std::abs(contact.relativeVelocity.x) <= k_impactThresh || now <= m_nextTruckImpact) return;
    m_truckImpactAudio->Play();
    m_nextTruckImpact = now + m_impactDeltaTime;
}

// --- Pulley and see-saws

void MotionAudio::CheckFields() const {
    if (!Find<Body>() || !Find<AudioSource>()) throw TypeError("needs a Body and an AudioSource beside it");
}

void PowerPulleyAudio::OnStart() { m_maxVolume = Silence(*Find<AudioSource>()); }

void PowerPulleyAudio::OnStep() {
    AudioSource& loop = *Find<AudioSource>();
    const float speed = Find<Body>()->Velocity().y;
    if (std::abs(speed) > m_sigmaV) {
        if (!loop.IsPlaying()) Start(loop);
        Swell(loop, m_fadeRate, m_maxVolume);
    } else if (loop.IsPlaying() && Ebb(loop, m_fadeRate)) {
        loop.Stop();
    }

    // The loop is served above because these returns end the step.
    if (m_impactAudio->IsPlaying() || Now() <= m_nextImpact) return;
    if (IsStopped(speed, std::exchange(m_lastV, speed))) {
        m_impactAudio->Play();
        m_nextImpact = Now() + 1;
    }
}

void SeeSawAudio::OnStep() {
    AudioSource& knock = *Find<AudioSource>();
    if (knock.IsPlaying() || Now() <= m_nextImpact) return;
    const float speed = Find<Body>()->AngularVelocity();
    if (IsStopped(speed, std::exchange(m_lastV, speed))) {
        knock.Play();
        m_nextImpact = Now() + 1;
    }
}

void SeeSawSmashAudio::OnStart() { m_maxVolume = Silence(*Find<AudioSource>()); }

void SeeSawSmashAudio::OnStep() {
    AudioSource& loop = *Find<AudioSource>();
    if (std::abs(Find<Body>()->AngularVelocity()) > m_sigmaV) {
        // The wait counts only where the source ended before it had ebbed away; ebbing to silence
        // clears it, so the next swing can sound at once.
        if (!loop.IsPlaying() && Now() > m_nextTrigger) {
            m_nextTrigger = Now() + m_triggerDelta;
            Start(loop);
        }
        if (loop.IsPlaying()) Swell(loop, m_fadeRate, m_maxVolume);
    } else if (loop.IsPlaying() && Ebb(loop, m_fadeRate)) {
        loop.Stop();
        m_nextTrigger = 0;
    }
}

// --- Wrecking ball

void WreckingballAudio::OnStart() {
    constexpr float k_volumeMultiplier = 3;
    AudioSource& swoosh = *Find<AudioSource>();
    m_pitch = swoosh.Pitch();
    // The ceiling is three times the authored volume: a source set to 0.3 swells up to 0.9.
    m_maxVolume = Silence(swoosh) * k_volumeMultiplier;
}

void WreckingballAudio::OnStep() {
    constexpr float k_audioTrigger = 80;  // degrees/s
    constexpr float k_doppler = 0.0015f, k_dopplerMax = 0.35f, k_fadeRate = 0.5f;
    AudioSource& swoosh = *Find<AudioSource>();
    const float speed = Find<Body>()->AngularVelocity();
    if (std::abs(speed) > k_audioTrigger) {
        const float sign = std::copysign(1.0f, speed);
        // One swoosh for each direction: after it has ended, the ball must swing the other way to
        // start another.
        if (!swoosh.IsPlaying() && sign != m_lastVSign) {
            m_lastVSign = sign;
            Start(swoosh);
        }
        // The sign of the speed bends the pitch down one way and up the other. From a pitch of 1,
        // 200 degrees/s give 0.7 and -200 give 1.3; 300 would give 0.55 but is held at 0.65.
        swoosh.SetPitch(
            std::clamp(m_pitch - k_doppler * speed, m_pitch * (1 - k_dopplerMax), m_pitch * (1 + k_dopplerMax)));
        Swell(swoosh, k_fadeRate, m_maxVolume);
    } else if (swoosh.IsPlaying() && Ebb(swoosh, k_fadeRate)) {
        swoosh.Stop();
    }
}

void WreckingballAudio::OnContact(const Contact& contact) {
    constexpr float k_impactThresh = 75;  // squared speed
    constexpr double k_smashDeltaTime = 4;
    if (!m_entries.IsNew(contact.other) || Now() <= m_nextSmashAudio) return;
    // Comparing squares saves the root; 75 is a speed of about 8.7. Softer hits leave the pause
    // unstarted.
    if (glm::dot(contact.relativeVelocity, contact.relativeVelocity) <= k_impactThresh) return;
    m_truckImpactAudio->Play();
    m_nextSmashAudio = Now() + k_smashDeltaTime;
}
