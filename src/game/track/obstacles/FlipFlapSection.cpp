/*
 * Plays a sound when a flap comes back near its rest angle. The sources and the flags run parallel
 * to the remembered flaps, by index, and enabling restores the flaps and arms every flag.
 */
#include "game/track/obstacles/FlipFlapSection.h"

#include "engine/audio/AudioSource.h"

COMPONENT(FlipFlapSection)

void FlipFlapSection::OnWake() {
    m_flipFlaps.RememberHinges(GetObject());
    for (const Ref<Object>& flap : m_flipFlaps.m_parts) m_audioSources.push_back(flap->FindInChildren<AudioSource>());
}

void FlipFlapSection::OnEnable() {
    m_flipFlaps.Restore();
    m_canPlayAudio.assign(m_flipFlaps.m_parts.size(), true);
}

void FlipFlapSection::OnStep() {
    for (size_t i = 0; i < m_canPlayAudio.size(); ++i) {
        const Object* flap = m_flipFlaps.m_parts[i].Get();
        AudioSource* source = m_audioSources[i].Get();
        if (!flap || !source) continue;
        const float angle = flap->LocalAngles().z;  // 0 to 360
        // The gap between the thresholds stops a trembling flap from repeating its sound: played
        // at 1 degree, it is armed again only above 6. A flap slightly below 0 reads as 359, hence
        // the second test.
        if (!m_canPlayAudio[i]) {
            m_canPlayAudio[i] = angle > m_audioResetThreshold && angle < 180;
        } else if (!source->IsPlaying() && (angle < m_audioAngleThreshold || angle > 360 - m_audioAngleThreshold)) {
            source->Play();
            m_canPlayAudio[i] = false;
        }
    }
}
