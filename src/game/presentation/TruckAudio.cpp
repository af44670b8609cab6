/*
 * Turns the state of the truck into sound. Each frame the pedals and the ground contact choose
 * curves, the curve players are advanced and summed into m_volume and m_pitch, and the engine
 * loops are set from those sums, so these steps must keep their order. Ground and flames read the
 * truck controller directly, while impacts and the explosion start on calls from the truck.
 * OnStart must run before the first frame and again after StopAudio, which ends the loops and
 * disables the component.
 */
#include "game/presentation/TruckAudio.h"

#include <algorithm>
#include <utility>

#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/scene/World.h"
#include "foundation/CurveUtils.h"
#include "foundation/EventRouter.h"
#include "game/presentation/EngineAudio.h"
#include "game/presentation/SoundEvents.h"
#include "game/shell/Player.h"
#include "game/vehicle/TruckController.h"

COMPONENT(TruckAudio)

namespace {

void PlaySilently(AudioSource& loop) {
    loop.SetVolume(0);
    loop.Play();
}

}  // namespace

// --- Called by the truck

void TruckAudio::OnStart() {
    SetEnabled(true);
    const Object* parent = GetObject().Parent();
    if (parent && parent->Parent()) m_truckController = parent->Parent()->Find<TruckController>();
    if (m_truckController && !m_truckController->IsPlayer()) {
        m_basePitchMultiplier = 0.75f;  // a ghost is a duller, softer truck
        m_baseVolumeMultiplier = 0.65f;
        // Out of sight, it would pass for the engine of the player's wreck.
        constexpr float k_reach = 40;  // m
        for (AudioSource* source : GetObject().FindAllInChildren<AudioSource>()) source->m_reach = k_reach;
    }

    // A new player holds the silent curve, not null, so the first CrossFade after a reset fades in
    // from silence.
    m_mainCurvePlayer = {};
    m_inUseFxPlayers.clear();
    m_inUseFxPlayers.reserve(k_fxPlayers);
    m_idleLoop->Play();
    PlaySilently(*m_engineLoop);
    PlaySilently(*m_waterEngineLoop);
    // A negative amount makes the next PlayGround start the four ground loops again, which
    // StopAudio may have stopped.
    m_gravelAmount = m_tyreSkidAmount = -1;
    m_lineFade = 1;
    // Once: later it may be faded, and would stay silent from then on.
    if (m_flameLoop && !m_flameLoopMaxVolume) m_flameLoopMaxVolume = m_flameLoop->Volume();
}

// The clips must not be empty. The upper bound of Int is exclusive, so four clips give an index
// from 0 to 3.
void TruckAudio::PlayRandom(AudioSource* source, const Clips& clips, float volume) {
    source->SetPitch(m_random.Float(0.9f, 1.1f));
    source->PlayOneShot(clips[static_cast<size_t>(m_random.Int(0, static_cast<int32_t>(clips.size())))], volume);
}

// Tries the sizes from big to small and stops at the first threshold exceeded. With thresholds of
// 10, 50 and 100, a squared speed of 60 is medium and exactly 50 is still small. If that size has
// no clips, no smaller one is tried.
void TruckAudio::Impact(float squaredSpeed) {
    const Clips* const bySize[] = {&m_smallImpactClips, &m_mediumImpactClips, &m_bigImpactClips};
    for (size_t size = 3; size-- > 0;) {
        if (squaredSpeed <= m_impactThresholds[size]) continue;
        if (!bySize[size]->empty() && !m_shellImpact->IsPlaying()) PlayRandom(m_shellImpact.Get(), *bySize[size]);
        return;
    }
}

void TruckAudio::WheelImpact(float squaredSpeed) {
    const TruckController& truck = *m_truckController;
    if (!truck.IsInView()) return;
    // Each surface is checked by itself, so one landing can sound on several. With a threshold of
    // 50, a squared speed of 50 plays at volume 0.5, 75 at 0.75, and 100 or more at 1.
    const auto land = [&](bool hasLanded, const Clips& clips, const Ref<AudioSource>& source, float threshold) {
        if (!hasLanded || clips.empty() || squaredSpeed < threshold) return;
        PlayRandom(source.Get(), clips, std::min(1.0f, squaredSpeed / (2 * threshold)));
    };
    land(truck.LandedInMud(), m_mudLandClips, m_mudLand, m_mudImpactMagnitude);
    land(truck.LandedInSand(), m_sandLandClips, m_sandLand, m_sandImpactMagnitude);
    land(truck.LandedInSnow(), m_snowLandClips, m_snowLand, m_snowImpactMagnitude);
}

void TruckAudio::FuelRefill() { EventRouter::Global().RouteEvent(AudioEventCode::FuelCollected); }

void TruckAudio::Explode() {
    if (!m_explosion.empty()) {
        // One index picks both the explosion and its debris. With three explosions and two
        // clusters, index 2 uses cluster 1.
        const auto index = static_cast<size_t>(m_random.Int(0, static_cast<int32_t>(m_explosion.size())));
        m_explosion[index]->Play();
        if (!m_debrisClusters.empty()) {
            const Object& cluster = *m_debrisClusters[std::min(index, m_debrisClusters.size() - 1)];
            for (AudioSource* debris : cluster.FindAllInChildren<AudioSource>()) {
                debris->PlayDelayed(m_random.Float(m_debrisMinSpacing, m_debrisMaxSpacing));
            }
        }
    }
    StopAudio();
}

void TruckAudio::StopAudio() {
    // Stopping the loops is not enough: FollowPedals would start the idle loop again on a living
    // truck with fuel.
    SetEnabled(false);
    for (const auto& loop : {m_engineLoop, m_waterEngineLoop, m_idleLoop, m_gravelLoop, m_tyreSkidLoop, m_mudSkidLoop,
                             m_snowSkidLoop, m_suspensionLoop, m_flameLoop}) {
        if (loop) loop->Stop();
    }
    if (m_engineAudioModule) m_engineAudioModule->m_volume = 0;
}

void TruckAudio::TransitionToMainSnapshot() { GetWorld().Service<Audio>().Mixer().TransitionTo(m_mainSnapshot, 0.5); }

Object* TruckAudio::TruckObject() const { return m_truckController ? &m_truckController->GetObject() : nullptr; }

// --- Each frame

void TruckAudio::OnFrame() {
    if (!m_truckController) return;
    const auto seconds = static_cast<float>(GetWorld().Time().delta);
    FollowPedals();
    AdvanceCurves(seconds);
    PlayEngine(seconds);
    PlayGround(seconds);
    PlayFlames(seconds);
}

// Which curves play depends on two things: a pedal is held, and the wheels have something to push.
void TruckAudio::FollowPedals() {
    const TruckController& truck = *m_truckController;
    const bool wasRevving = m_isRevving, wasUnderLoad = m_isUnderLoad;
    const bool isOff = truck.IsDead() || truck.FuelLevel() <= 0;  // a held pedal is still seen between two steps
    m_isRevving = !isOff && (truck.RightInput() || truck.LeftInput());
    m_isUnderLoad = truck.AreWheelsGrounded();

    if (isOff)
        m_idleLoop->Stop();
    else if (!m_idleLoop->IsPlaying())
        m_idleLoop->Play();

    if (m_isRevving != wasRevving) {
        if (m_isRevving && m_isUnderLoad) {
            m_mainCurvePlayer.CrossFade(m_revUnderLoad);
            RemoveFXCurve(m_inAirLoop);
            // Null plays nothing itself. Its player counts as finished, so AdvanceCurves drops it
            // in the same frame, after it has made room if all five were taken.
            TriggerFxCurve(nullptr);
        } else if (m_isRevving) {
            m_mainCurvePlayer.PlayFromClosestVolume(m_revNoLoad);
            TriggerFxCurve(&m_inAirLoop);
            TriggerFxCurve(nullptr);
        } else {
            const auto falloff = static_cast<size_t>(m_random.Int(0, static_cast<int32_t>(m_falloffs.size())));
            m_mainCurvePlayer.CrossFade(m_falloffs[falloff]);
            if (m_isUnderLoad) TriggerFxCurve(&m_sputter);
            RemoveFXCurve(m_inAirLoop);
        }
    }
    // Pedal and ground can change in the same frame, and then both blocks run. A curve already
    // playing is not triggered twice, and removing an absent one does nothing.
    if (m_isUnderLoad == wasUnderLoad) return;
    if (m_isRevving && m_isUnderLoad)
        RemoveFXCurve(m_inAirLoop);
    else if (m_isRevving)
        TriggerFxCurve(&m_inAirLoop);
    else
        TriggerFxCurve(m_isUnderLoad ? &m_sputter : nullptr);
}

// Null ends the longest running one, if all players are busy.
void TruckAudio::TriggerFxCurve(const TruckAudioCurve* curve) {
    // Curves are told apart by address, so callers must pass the member itself, not a copy.
    if (std::ranges::find(m_inUseFxPlayers, curve, &TruckAudioCurvePlayer::MainCurve) != m_inUseFxPlayers.end()) return;
    if (m_inUseFxPlayers.size() == k_fxPlayers) {
        m_inUseFxPlayers.erase(std::ranges::max_element(m_inUseFxPlayers, {}, &TruckAudioCurvePlayer::CurveTime));
    }
    TruckAudioCurvePlayer& player = m_inUseFxPlayers.emplace_back();
    if (curve && curve->m_loop)
        player.PlayFromRandomPoint(*curve, m_random);
    else
        player.Play(curve);
}

void TruckAudio::RemoveFXCurve(const TruckAudioCurve& curve) {
    const auto found = std::ranges::find(m_inUseFxPlayers, &curve, &TruckAudioCurvePlayer::MainCurve);
    if (found != m_inUseFxPlayers.end()) m_inUseFxPlayers.erase(found);
}

void TruckAudio::AdvanceCurves(float seconds) {
    m_mainCurvePlayer.Advance(seconds);
    for (TruckAudioCurvePlayer& player : m_inUseFxPlayers) player.Advance(seconds);
    // Finished effects go before the sum is taken. The main player is never dropped, even past the
    // length of its curve.
    std::erase_if(m_inUseFxPlayers, [](const TruckAudioCurvePlayer& player) { return player.IsFinished(); });

    m_volume = m_mainCurvePlayer.Volume();
    m_pitch = m_mainCurvePlayer.Pitch();
    for (const TruckAudioCurvePlayer& player : m_inUseFxPlayers) {
        m_volume += player.Volume();
        m_pitch += player.Pitch();
    }
}

void TruckAudio::PlayEngine(float seconds) {
    constexpr float k_behindLine = 0.33f, k_fadeTime = 0.3f;  // part of its volume, s: there the fanfare is heard
    // Falls by 1/0.3 a second: from 1 to 0.67 after 0.1 s, and to its floor of 0.33 after about
    // 0.2 s. OnStart sets it back to 1.
    if (m_truckController->HasFinished()) m_lineFade = std::max(m_lineFade - seconds / k_fadeTime, k_behindLine);
    const float softness = m_lineFade * m_baseVolumeMultiplier;
    const bool isInWater = m_truckController->IsInWater();
    // The mapped value is an offset from normal pitch: 0.3 gives 1.3, which the 0.75 of a ghost
    // lowers to 0.975.
    const float pitch = m_basePitchMultiplier * (m_pitchMapping.At(m_pitch) + 1);
    const float volume = m_volumeMapping.At(m_volume);

    m_waterEngineLoop->SetVolume(isInWater ? m_waterVolumeMapping.At(m_volume) * softness : 0);
    if (isInWater) m_waterEngineLoop->SetPitch(pitch);
    m_engineLoop->SetVolume((isInWater ? 0.5f : 1) * volume * softness);
    m_engineLoop->SetPitch(pitch);

    if (m_engineAudioModule) {
        m_engineAudioModule->SetRpm(pitch);
        // Reads back the volume set just above, so water, finish and ghost already count. At the
        // default 0.25, a pitch of 1.3 gives 0.55 of that volume.
        m_engineAudioModule->m_volume = m_engineLoop->Volume() * (m_engineAudioVolume + CurveUtils::Clamp01(pitch - 1));
    }
    m_idleLoop->SetVolume(m_volumeMapping.At(m_idleLevel.GetVolume(m_volume)));
    m_idleLoop->SetPitch(1 + m_idleLevel.GetPitch(m_volume));
}

void TruckAudio::PlayGround(float seconds) {
    const TruckController& truck = *m_truckController;
    // Below 0 means not started, so m_slipToGravelVolume must not return negative values, or the
    // loops would start over.
    if (m_gravelAmount < 0) {
        m_gravelAmount = m_tyreSkidAmount = 0;
        for (const auto& loop : {m_gravelLoop, m_tyreSkidLoop, m_mudSkidLoop, m_snowSkidLoop}) PlaySilently(*loop);
    }
    const float slip = truck.AverageWheelSlip();
    // Rises at once with the slip but falls over time. The falloff is the seconds from 1 to 0: at
    // 0.5, an amount of 1 is 0.8 after 0.1 s. Only the output is clamped, so 1.5 stays at full
    // volume for another 0.25 s.
    m_gravelAmount = std::max(m_slipToGravelVolume.At(slip), m_gravelAmount - seconds / m_gravelFalloffSpeed);
    m_gravelScale = CurveUtils::Clamp01(m_gravelScale + seconds / m_gravelRecoverSpeed);
    m_gravelLoop->SetVolume(m_gravelScale * CurveUtils::Clamp01(m_gravelAmount));

    m_tyreSkidAmount = std::max(m_slipToTyreSkidVolume.At(slip), m_tyreSkidAmount - seconds / m_tyreSkidFalloffSpeed);
    m_tyreSkidScale = CurveUtils::Clamp01(m_tyreSkidScale + seconds / m_tyreSkidRecoverSpeed);
    const float skid = CurveUtils::Clamp01(m_tyreSkidAmount) * m_tyreSkidScale;
    m_tyreSkidLoop->SetVolume(truck.IsInMud() || truck.IsInSnow() ? 0 : skid);
    m_mudSkidLoop->SetVolume(truck.IsInMud() ? skid : 0);
    m_snowSkidLoop->SetVolume(truck.IsInSnow() ? skid : 0);

    // It holds until the next physics step, which may be frames away.
    const bool hadLanded = std::exchange(m_hasLandedInWater, truck.LandedInWater());
    // The flag is updated out of view as well, so a splash nobody saw is not played late when the
    // truck comes back.
    if (m_hasLandedInWater && !hadLanded && truck.IsInView() && !m_waterLandClips.empty())
        PlayRandom(m_waterLand.Get(), m_waterLandClips);
}

void TruckAudio::PlayFlames(float seconds) {
    const double now = GetWorld().Time().game;
    AudioSource* loop = m_flameLoop.Get();
    if (m_truckController->ExhaustFlamesPlaying()) {
        // m_flamesPlaying stays set while the loop fades out, so flames that return during the
        // fade raise the loop again without a new one-shot.
        if (!m_flamesPlaying && now > m_nextFlameOneShot) {
            m_nextFlameOneShot = now + m_flameDeltaTime;
            if (m_flameOneShot) m_flameOneShot->Play();
        }
        m_flamesPlaying = true;
        if (loop && loop->IsPlaying())
            loop->SetVolume(std::min(loop->Volume() + m_flameLoopFadeRate * seconds, *m_flameLoopMaxVolume));
        else if (loop)
            PlaySilently(*loop);
        return;
    }
    if (!loop || !loop->IsPlaying()) {
        m_flamesPlaying = false;
        return;
    }
    loop->SetVolume(loop->Volume() - m_flameLoopFadeRate * seconds);
    if (loop->Volume() > 0) return;
    if (now > m_nextBackfire && !m_backfireCluster.empty() && m_random.Float() < m_backfireProbability) Backfire();
    loop->Pause();
    m_flamesPlaying = false;
}

// Needs a cluster that is not empty, which PlayFlames checks. The delays add up, so each backfire
// is spaced from the one before.
void TruckAudio::Backfire() {
    m_nextBackfire = GetWorld().Time().game + m_backfireDeltaTime;
    const auto sources = static_cast<int>(m_backfireCluster.size());
    float delay = 0;
    for (int left = m_random.Int(1, m_maxBackfires); left > 0; --left) {
        int index = m_random.Int(0, sources - 1);
        // With four sources and 3 played last, another 3 becomes 0. The last index outlives the
        // call, so this also holds between rounds. A single source does repeat.
        if (index == m_lastBackfireIndex) index = (index + 1) % sources;  // never the same twice
        m_backfireCluster[static_cast<size_t>(index)]->PlayDelayed(delay);
        m_lastBackfireIndex = index;
        delay += m_random.Float(m_backfireMinSpacing, m_backfireMaxSpacing);
    }
}
