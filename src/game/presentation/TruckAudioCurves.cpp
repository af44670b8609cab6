/*
 * Reads volume and pitch from curves over time and blends two curves during a cross-fade. The
 * starting methods only set which curve plays and from what time; Volume and Pitch change with the
 * next Advance. Players keep pointers to the curves, so a curve must outlive its player's use of
 * it.
 */
#include <algorithm>
#include <cmath>

#include "game/presentation/TruckAudio.h"
#include "game/shell/Player.h"

namespace {

const TruckAudioCurve k_silence;  // what a new player plays

// The first moment, in steps, from which on the curve leaves `wanted` again.
template <class F>
float ClosestTime(float length, float wanted, const F& valueAt) {
    // Walks until the distance to `wanted` grows, so the result lies one step past the nearest
    // point. With values 0, 0.1, 0.2, 0.3 and 0.18 wanted, the distances are 0.18, 0.08, 0.02,
    // 0.12, and 0.15 s is returned. If the distance never grows, the curve starts at 0.
    constexpr float k_step = 0.05f;  // s
    float before = std::abs(valueAt(0.0f) - wanted);
    for (int i = 1; k_step * static_cast<float>(i) < length; ++i) {
        const float time = k_step * static_cast<float>(i), away = std::abs(valueAt(time) - wanted);
        if (away > before) return time;
        before = away;
    }
    return 0;
}

}  // namespace

float TruckAudioCurve::PlaceAt(float seconds) const {
    // m_length must not be 0. At 2.5 s, a loop of 2 s is at 0.25; without looping the place is
    // 1.25, past the end.
    const float place = seconds / m_length;
    return m_loop ? place - std::floor(place) : place;
}

float TruckAudioCurve::TotalCurveLength() const {
    float last = 0;
    for (const Curve* curve : {&m_volume, &m_pitch}) {
        if (!curve->Keys().empty()) last = std::max(last, curve->Keys().back().time);
    }
    return m_scale * last;
}

TruckAudioCurvePlayer::TruckAudioCurvePlayer() : m_main{&k_silence} {}

void TruckAudioCurvePlayer::Play(const TruckAudioCurve* curve) {
    m_main = {curve};
    if (curve) m_crossFade = {};
}

void TruckAudioCurvePlayer::CrossFade(const TruckAudioCurve& curve, float seconds) {
    if (!m_main.curve) return Play(&curve);
    m_crossFade = m_main;
    m_crossFadeRatio = 0;
    // A fade time of 0 becomes a tiny one, so there is no division by zero and the next Advance
    // normally completes the fade.
    m_crossFadeSpeed = 1 / std::max(seconds, 1e-6f);
    m_main = {&curve};
}

void TruckAudioCurvePlayer::PlayFromRandomPoint(const TruckAudioCurve& curve, Random& random) {
    if (!m_main.curve) return Play(&curve);
    m_main = {&curve, random.Float(0, curve.TotalCurveLength())};
}

void TruckAudioCurvePlayer::PlayFromClosestVolume(const TruckAudioCurve& curve) {
    if (!m_main.curve) return Play(&curve);
    const float wanted = m_main.curve->GetVolume(m_main.time);
    m_main = {&curve, ClosestTime(curve.m_length, wanted, [&](float time) { return curve.GetVolume(time); })};
}

void TruckAudioCurvePlayer::PlayFromClosestPitch(const TruckAudioCurve& curve) {
    if (!m_main.curve) return Play(&curve);
    const float wanted = m_main.curve->GetPitch(m_main.time);
    m_main = {&curve, ClosestTime(curve.TotalCurveLength(), wanted, [&](float time) { return curve.GetPitch(time); })};
}

void TruckAudioCurvePlayer::Advance(float seconds) {
    m_volume = m_pitch = 0;
    if (!m_main.curve) return;
    m_main.time += seconds;
    m_volume = m_main.curve->GetVolume(m_main.time);
    m_pitch = m_main.curve->GetPitch(m_main.time);

    if (!m_crossFade.curve) return;
    m_crossFade.time += seconds;
    m_crossFadeRatio += seconds * m_crossFadeSpeed;
    if (m_crossFadeRatio >= 1) {
        m_crossFade = {};
        return;
    }
    // The old curve keeps running while it fades. With a fade of 0.2 s, after 0.05 s the ratio is
    // 0.25: a quarter new, three quarters old.
    m_volume = std::lerp(m_crossFade.curve->GetVolume(m_crossFade.time), m_volume, m_crossFadeRatio);
    m_pitch = std::lerp(m_crossFade.curve->GetPitch(m_crossFade.time), m_pitch, m_crossFadeRatio);
}

bool TruckAudioCurvePlayer::IsFinished() const {
    return !m_main.curve || (!m_main.curve->m_loop && m_main.time >= m_main.curve->m_length);
}
