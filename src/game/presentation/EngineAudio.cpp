/*
 * Plays an engine as a row of recordings, one for each band of rpm, and fades between neighbours.
 * SetUp gathers the voices from the children of up to three roots, and the children's order gives
 * the band. Each frame EngineAudio works out the load and a delayed ambient rpm where those voices
 * exist, then hands out volumes and pitch factors. DampedAudioSource moves its AudioSource towards
 * that volume at its own pace and sleeps while nothing changes.
 */
#include "game/presentation/EngineAudio.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/AudioSource.h"
#include "engine/base/Numbers.h"
#include "engine/scene/World.h"
#include "foundation/CurveUtils.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(DampedAudioSource)
COMPONENT(EngineAudio)

namespace {
constexpr float k_loadScale = 4.757f;                            // of a change in rpm to load
constexpr float k_loadSmoothing = 0.25f;                         // how far the load tips the mix
constexpr float k_rpmSmoothing = 2.5f, k_ambSmoothing = 0.125f;  // s

}  // namespace

// --- DampedAudioSource

void DampedAudioSource::OnWake() {
    m_audioSource = Find<AudioSource>();
    SetEnabled(false);
}

void DampedAudioSource::SetVolume(float volume) {
    const float target = m_volume * volume;
    // The same target must not wake it, or the calls EngineAudio makes each frame would keep all
    // voices running.
    if (target == m_targetVolume) return;
    m_targetVolume = target;
    SetEnabled(true);
    m_audioSource->SetEnabled(true);
}

void DampedAudioSource::OnFrame() {
    AudioSource& source = *m_audioSource;
    const float away = m_targetVolume - source.Volume();
    // m_damping is the seconds for a full sweep from 0 to 1: with 0.5 and a frame of 0.02 s a step
    // is 0.04. The lower bound avoids a division by zero, and a damping of 0 then acts at once.
    const float step = static_cast<float>(GetWorld().Time().delta) / std::max(m_damping, 1e-6f);
    source.SetVolume(std::abs(away) <= step ? m_targetVolume : source.Volume() + std::copysign(step, away));
    // The distance was measured before the step, so it takes one more frame at the target before
    // this sleeps.
    if (away == 0) SetEnabled(false);

    if (source.Volume() <= 0) {
        source.Pause();
        source.SetEnabled(false);
    } else if (!source.IsPlaying()) {
        source.Play();
    }
}

void DampedAudioSource::SetMinPitch(float pitch) {
    m_startPitch = pitch;
    SetPitchFactor(m_pitchFactor);
}

void DampedAudioSource::SetMaxPitch(float pitch) {
    m_stopPitch = pitch;
    SetPitchFactor(m_pitchFactor);
}

void DampedAudioSource::SetPitchFactor(float factor) {
    m_pitchFactor = factor;
    if (m_audioSource) m_audioSource->SetPitch(std::lerp(m_startPitch, m_stopPitch, CurveUtils::Clamp01(factor)));
}

// --- EngineAudio

void EngineAudio::SetRpm(float rpm) { m_rpm = CurveUtils::Clamp01(rpm); }

void EngineAudio::SetSpeed(float speed) {
    m_speed = CurveUtils::Clamp01(speed);
    SetRpm(m_gearing.At(m_speed));
}

void EngineAudio::OnStart() { SetUp(); }
void EngineAudio::OnEnable() {
    if (m_isSetup) SetUp();
}

void EngineAudio::SetUp() {
    const auto voicesOf = [](const Object& root) {
        Voices voices;
        for (const Object* child : root.Children()) {
            auto* voice = child->Find<DampedAudioSource>();
            if (voice && child->IsActive()) voices.emplace_back(voice);
        }
        return voices;
    };
    const auto fitsBands = [this](const Voices& voices, const char* error, const char* name) {
        // The three lists share one index in OnFrame, so a set of another length is left out, and
        // an empty one without an error. m_onSources must therefore be filled first.
        if (voices.size() == m_onSources.size()) return true;
        if (!voices.empty()) {
            VorlaLoggingController::LogError(std::string("ERROR! ") + error + " Disabled! On and " + name +
                                             " clip count must be the same! " + std::to_string(m_onSources.size()) +
                                             " != " + std::to_string(voices.size()));
        }
        return false;
    };

    m_onSources = voicesOf(*m_onRoot);
    if (m_offRoot && m_offRoot->IsActive()) {
        m_offSources = voicesOf(*m_offRoot);
        m_hasOffload = fitsBands(m_offSources, "Offload", "off");
    }
    if (const Object* root = m_ambientModule.m_ambRoot.Get(); root && root->IsActiveInHierarchy()) {
        m_ambSources = voicesOf(*root);
        m_hasAmbient = fitsBands(m_ambSources, "Ambient", "ambient");
    }
    // Four voices make bands 0.25 wide; the bound keeps an empty list from dividing by zero.
    m_rpmThresh = 1 / static_cast<float>(std::max<size_t>(m_onSources.size(), 1));
    if (m_hasAmbient) {
        m_sampleDelta = std::max(static_cast<float>(k_bufferSize) / m_ambientModule.m_ambDelay, 0.033333335f);
    }
    m_isSetup = true;
}

void EngineAudio::OnFrame() {
    const auto seconds = static_cast<float>(GetWorld().Time().delta);
    if (m_hasOffload) BalanceLoad(seconds);
    if (m_hasAmbient) FollowAmbient(seconds);

    const auto playBand = [this](Voices& voices, size_t band, float rpm, float volume) {
        // With four bands and rpm 0.55, band 1 has place 1.2 and band 2 has 0.2. Both fade by 0.7,
        // one as 1 - SineInOut(0.7) and the other as SineInOut(0.7), so their weights add up to 1.
        const float place = (rpm - m_rpmThresh * static_cast<float>(band)) / m_rpmThresh;  // 0..1 inside the band
        // Full at its middle, silent a band away; the outermost ones don't fade outwards.
        float weight = 1;
        if (place > 0.5f && band + 1 < voices.size())
            weight = 1 - CurveUtils::SineInOut(CurveUtils::Clamp01(place - 0.5f));
        if (place < 0.5f && band > 0) weight = CurveUtils::SineInOut(CurveUtils::Clamp01(place + 0.5f));
        voices[band]->SetVolume(volume * weight);
        voices[band]->SetPitchFactor(place);
    };
    const AmbientModule& ambient = m_ambientModule;
    const float ambientVolume =
        m_hasAmbient ? ambient.m_ambLoadVolume.At(m_load) * ambient.m_ambRpmVolume.At(m_ambRpm) * m_wetFactor * m_volume
                     : 0;
    for (size_t band = 0; band < m_onSources.size(); ++band) {
        playBand(m_onSources, band, m_rpm, m_volume * (m_hasOffload ? m_volumeOn : 1));
        if (m_hasOffload) playBand(m_offSources, band, m_rpm, m_volume * m_volumeOff);
        if (m_hasAmbient) playBand(m_ambSources, band, m_ambRpm, ambientVolume);
    }
}

// A rising engine pulls, a falling one coasts.
void EngineAudio::BalanceLoad(float seconds) {
    m_dampedRpm += (m_rpm - m_dampedRpm) * CurveUtils::Clamp01(seconds / k_rpmSmoothing);
    // Steady rpm gives load 0.5. An rpm 0.1 above the trailing one gives 0.1 * 4.757 + 0.5 =
    // 0.9757, and the next line eases 0.9757 * 0.25 + 0.375 = 0.619. Load can move that value only
    // between 0.375 and 0.625.
    m_load = CurveUtils::Clamp01((m_rpm - m_dampedRpm) * k_loadScale + 0.5f);
    m_volumeOn = CurveUtils::SineInOut(m_load * k_loadSmoothing + (1 - k_loadSmoothing) / 2);
    m_volumeOff = 1 - m_volumeOn;
}

void EngineAudio::FollowAmbient(float seconds) {
    m_buffer[static_cast<size_t>(m_bufferIndex)] = m_rpm;
    m_bufferIndex = (m_bufferIndex + 1) % k_bufferSize;
    const int frames = RoundToInt(m_ambientModule.m_ambDelay / m_sampleDelta);
    // The remainder of a negative number is negative in C++, so the size is added before the
    // second one: in a ring of 8, 1 - 3 = -2 becomes 6.
    const int index = ((m_bufferIndex - frames) % k_bufferSize + k_bufferSize) % k_bufferSize;
    m_ambRpm += (m_buffer[static_cast<size_t>(index)] - m_ambRpm) * CurveUtils::Clamp01(seconds / k_ambSmoothing);
}
