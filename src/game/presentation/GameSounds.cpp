/*
 * Plays the sounds of menus, pick-ups, music and collisions from small components. Those driven by
 * events answer a code by starting a source or by setting a wanted volume, which OnFrame then
 * approaches in real time. AudioTrigger2D and ImpactAudio react to physics instead, drop touches
 * that merely last, and space their sounds by game time. Components that fade read the authored
 * volume before they first silence the source.
 */
#include "game/presentation/GameSounds.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/audio/AudioSource.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/scene/World.h"
#include "foundation/CurveUtils.h"
#include "foundation/PerRun.h"
#include "game/shell/Player.h"
#include "game/vehicle/TruckController.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(FrontEndAudio)
COMPONENT(InGameAudio)
COMPONENT(AudioLoop)
COMPONENT(StreamedMusicFixer)
COMPONENT(AudioFadeIn)
COMPONENT(AudioTrigger2D)
COMPONENT(ImpactAudio)
COMPONENT(EmergencyAudioListener)
COMPONENT(AnimAudioEventRouter)

namespace {

// A source left unset is skipped, so a scene need not fill every field.
void Play(const Ref<AudioSource>& source) {
    if (source) source->Play();
}

constexpr double k_impactPause = 0.1;                  // s
// Shared by all ImpactAudio components: a hit heard on one holds back the others too.
constexpr PerRun<double, ImpactAudio> g_nextImpact{};  // game time

// Stops at `to` instead of passing it: from 0.2 towards 1 by 0.1 gives 0.3. The step must not be
// negative, or the clamp's bounds cross.
float MovedTowards(float from, float to, float step) { return from + std::clamp(to - from, -step, step); }

}  // namespace

// --- Events

void FrontEndAudio::Subscribe() {
    using Code = AudioEventCode;
    SubscribeTo(Code::GiftOpens, [this] { Play(collectGiftStart); });
    SubscribeTo(Code::GiftContentsAppear, [this] { Play(collectGift); });
    SubscribeTo(Code::GiftTruck, [this] { Play(collectTruck); });
    SubscribeTo(Code::GiftCoins, [this] { Play(collectCoins); });
    SubscribeTo(Code::RaceWon, [this] { Play(raceWon); });
    SubscribeTo(Code::RaceLost, [this] { Play(raceLost); });
    SubscribeTo(Code::UIEngineRev, [this] { RevEngine(); });
}

// Quick revs climb; each second of rest takes the next one down again.
void FrontEndAudio::RevEngine() {
    const double now = GetWorld().Time().real;
    // With 1.25 stored, a rev 0.2 s after the last sounds at 1.15, and one after a second or
    // longer at 0.75.
    const float pitch = std::clamp(m_nextRevPitch - 0.5f * static_cast<float>(now - m_lastRev), 0.75f, 1.5f);
    m_nextRevPitch = std::min(1.25f, pitch + m_nextRevPitch);
    m_lastRev = now;
    if (!engineRev) return;
    engineRev->SetPitch(pitch);
    engineRev->Play();
}

void InGameAudio::Subscribe() {
    using Code = AudioEventCode;
    SubscribeTo(Code::BombTimer, [this] { Play(m_bombTimer); });
    SubscribeTo(Code::RunOutOfFuel, [this] { Play(m_runOutOfFuel); });
    SubscribeTo(Code::SuccessStunt, [this] { Play(m_successStunt); });
    SubscribeTo(Code::SuccessWheelie, [this] { Play(m_successWheelie); });
    SubscribeTo(Code::SuccessBigAir, [this] { Play(m_successBigAir); });
    SubscribeTo(Code::FuelCollected, [this] { Play(m_fuelPickup); });
    SubscribeTo(Code::HawkCry, [this] { Play(m_hawkCry); });
}

// Animations hold the code as a plain number, so renumbering AudioEventCode changes what they set
// off.
void AnimAudioEventRouter::RouteAudioEvent(int eventCode) {
    EventRouter::Global().RouteEvent(static_cast<AudioEventCode>(eventCode));
}

// --- AudioLoop

void AudioLoop::OnStart() {
    m_source = Find<AudioSource>();
    m_source->SetLooping(true);
    // Has to be read before the volume goes to 0, as it is the ceiling for every later swell.
    m_maxVolume = m_source->Volume();
    m_source->SetVolume(0);
    m_source->Stop();
    if (m_eventCode == AudioEventCode::None) {
        VorlaLoggingController::LogError("No event trigger set for audio loop " + GetObject().Name() + "!");
        return;
    }
    SubscribeTo(m_eventCode, [this](const EnumValue&, const Value& parameter) { Swell(parameter); });
}

void AudioLoop::Swell(const Value& parameter) {
    if (!m_source->IsPlaying()) {
        m_source->SetVolume(0);
        m_source->Play();
    }
    // The floor keeps an event right at the listener from dividing by zero. With a gain of 100,
    // one 20 m off brings 400 and adds 0.25.
    const float distance = std::max(parameter.AsFloat(1), 0.001f);
    // What exceeds m_maxVolume is not heard but buys time: 0.5 above it at a fade rate of 1 delays
    // the ebb by half a second.
    m_targetVolume = std::min(m_targetVolume + m_gain / distance, m_maxVolume + m_volumeOverflow);
}

void AudioLoop::OnFrame() {
    if (!m_source->IsPlaying()) return;
    const float step = m_fadeRate * static_cast<float>(GetWorld().Time().realDelta);
    const float wanted = std::min(m_maxVolume, m_targetVolume);
    // The volume climbs by steps but is never above the target, which sinks by the same step. From
    // silence, a single event that lifts the target to 1 is thus heard at about 0.5 at most, where
    // the two meet.
    m_source->SetVolume(std::clamp(MovedTowards(m_source->Volume(), wanted, step), 0.0f, wanted));
    m_targetVolume = std::max(m_targetVolume - step, 0.0f);
    if (m_targetVolume == 0 && m_source->Volume() == 0) m_source->Pause();
}

// --- StreamedMusicFixer

void StreamedMusicFixer::OnStart() {
    m_source = Find<AudioSource>();
    m_volume = m_source->Volume();
}

void StreamedMusicFixer::Subscribe() {
    SubscribeTo(AudioEventCode::SetMusicVolumeMultiplier,
                [this](const EnumValue&, const Value& parameter) { SetMultiplier(parameter); });
}

void StreamedMusicFixer::SetMultiplier(const Value& parameter) {
    // The event brings either the multiplier alone or a list with the multiplier first and the
    // rate second.
    const Value& multiplier = parameter.IsList() ? parameter[0] : parameter;
    m_volumeMultiplier = std::max(multiplier.AsFloat(1), 0.0f);
    m_duckRate = parameter[1].AsFloat(k_defaultDuckRate);
}

void StreamedMusicFixer::OnPause(bool isPaused) {
    // The source is found in OnStart, and a pause may come before that.
    if (!m_source) return;
    m_source->SetVolume(0);
    m_fadeStart = GetWorld().Time().real;
    m_isFadingIn = !isPaused;
}

void StreamedMusicFixer::OnFrame() {
    const FrameTime& time = GetWorld().Time();
    const float wanted = m_volume * m_volumeMultiplier;
    if (!m_isFadingIn) {
        m_source->SetVolume(MovedTowards(m_source->Volume(), wanted, m_duckRate * static_cast<float>(time.realDelta)));
        return;
    }
    // Negative during the dead time, which the clamp below turns into silence; 0.75 s after the
    // return it is 0.5. A multiplier that changes meanwhile acts at once, since the duck rate
    // counts only outside this fade.
    const float progress = (static_cast<float>(time.real - m_fadeStart) - k_deadTime) / k_fadeTime;
    m_source->SetVolume(wanted * CurveUtils::SineInOut(std::clamp(progress, 0.0f, 1.0f)));
    m_isFadingIn = progress < 1;
}

// --- AudioFadeIn

void AudioFadeIn::OnWake() {
    m_source = Find<AudioSource>();
    m_maxVolume = m_source->Volume();  // once: switched on again in the middle of a fade, it would stay that soft
}

void AudioFadeIn::OnEnable() {
    m_fadeTime = std::max(m_fadeTime, 0.01f);
    m_source->SetVolume(0);
    m_isFadingIn = m_firstFrame = true;
}

void AudioFadeIn::OnFrame() {
    if (!m_isFadingIn) return;
    const double now = GetWorld().Time().real;
    // The clock starts with the first frame, not in OnEnable, so that time spent between the two
    // doesn't eat into the fade.
    if (std::exchange(m_firstFrame, false)) m_startTime = now;
    const float progress = (static_cast<float>(now - m_startTime) - m_deadTime) / m_fadeTime;
    m_source->SetVolume(m_maxVolume * CurveUtils::SineInOut(std::clamp(progress, 0.0f, 1.0f)));
    m_isFadingIn = progress < 1;
}

// --- Collisions

void AudioTrigger2D::OnTrigger(const Trigger& trigger) {
    // Asked before anything else, so that a touch refused below is still remembered and doesn't
    // sound later while it lasts.
    if (!m_entries.IsNew(trigger.other)) return;
    double* next = &m_nextTrigger;
    if (m_triggeredOnlyByTrucks) {
        const auto* truck = trigger.other.GetObject().FindInParents<TruckController>();
        if (!truck || truck->IsDead()) return;
        // The player and the opponents have separate waits, but all opponents share one. With a
        // wait of 2 s, a player heard at 10 s is mute up to 12 s, while an opponent at 11 s still
        // plays.
        next = truck->IsPlayer() ? &m_nextPlayerTrigger : &m_nextOpponentTrigger;
    }
    const double now = GetWorld().Time().game;
    if (*next >= now) return;
    m_nextTrigger = *next = now + m_triggerDeltaTime;
    Play(Find<AudioSource>());
}

void ImpactAudio::OnContact(const Contact& contact) {
    if (!m_entries.IsNew(contact.other) || !m_clip) return;
    AudioSource& source = *Find<AudioSource>();
    // Speed beyond the threshold sets the volume: 5 m/s with a threshold of 2 and a scale of 0.1
    // gives 0.3. Slower hits come out at 0 or less and are dropped without starting the pause.
    const float volume = m_volumeScale * (glm::length(contact.relativeVelocity) - m_threshold);
    const double now = GetWorld().Time().game;
    if (volume <= 0 || now < *g_nextImpact || source.Nearness() <= 0) return;  // a ghost's, far ahead, silences none
    g_nextImpact = now + k_impactPause;
    source.PlayOneShot(m_clip, volume);
}

void EmergencyAudioListener::OnFrame() {
    // Only listeners beside a camera count, so the one added below doesn't pass for a camera's
    // when its object has no camera.
    const bool isHeard = std::ranges::any_of(Camera::All(), [](const Camera* camera) {
        const auto* ears = camera->Find<AudioListener>();
        return ears && ears->IsRunning();
    });
    if (isHeard && m_listener)
        Destroy(m_listener.Get());
    else if (!isHeard && !m_listener)
        m_listener = &GetObject().Add<AudioListener>();
}
