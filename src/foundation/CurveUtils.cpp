/*
 * Plain formulas that bend a progress from 0 to 1, with ApplyCurve choosing one by its CurveType.
 * The In curves start slowly, the Out curves are the same shapes turned round, and each InOut
 * joins a half-sized copy of both at 0.5.
 */
#include "foundation/CurveUtils.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Maths.h"

float CurveUtils::ApplyCurve(CurveType curveType, float t) {
    switch (curveType) {
        case CurveType::kNone: return t;
        case CurveType::kCubicIn: return CubicIn(t);
        case CurveType::kCubicOut: return CubicOut(t);
        case CurveType::kCubicInOut: return CubicInOut(t);
        case CurveType::kSineIn: return SineIn(t);
        case CurveType::kSineOut: return SineOut(t);
        case CurveType::kSineInOut: return SineInOut(t);
        case CurveType::kExpoIn: return ExpoIn(t);
        case CurveType::kExpoOut: return ExpoOut(t);
        case CurveType::kExpoInOut: return ExpoInOut(t);
        case CurveType::kBounceIn: return BounceIn(t);
        case CurveType::kBounceOut: return BounceOut(t);
        case CurveType::kBounceInOut: return BounceInOut(t);
        case CurveType::kSmoothstep: return Smoothstep(t);
    }
    // The switch has no default, so that a compiler can warn about a curve without a case.
    return t;
}

float CurveUtils::Clamp01(float t) { return std::clamp(t, 0.0f, 1.0f); }
float CurveUtils::CubicIn(float t) { return t * t * t; }
float CurveUtils::CubicOut(float t) { return CubicIn(t - 1) + 1; }
// The halves meet at 0.5: 0.25 gives 4 * 0.015625 = 0.0625, and 0.75 gives 0.9375.
float CurveUtils::CubicInOut(float t) { return t < 0.5f ? 4 * CubicIn(t) : 0.5f * CubicIn(2 * t - 2) + 1; }

float CurveUtils::SineIn(float t) { return std::sin((t - 1) * (k_pi / 2)) + 1; }
float CurveUtils::SineOut(float t) { return std::sin(t * (k_pi / 2)); }
float CurveUtils::SineInOut(float t) { return (1 - std::cos(k_pi * t)) / 2; }

// The formula alone would start at 2^-10, about 0.001; the test makes the end exact, as do those
// in the next two.
float CurveUtils::ExpoIn(float t) { return t == 0 ? 0 : std::exp2(10 * (t - 1)); }
float CurveUtils::ExpoOut(float t) { return t == 1 ? 1 : 1 - std::exp2(-10 * t); }
float CurveUtils::ExpoInOut(float t) {
    if (t == 0 || t == 1) return t;
    return t < 0.5f ? 0.5f * std::exp2(20 * t - 10) : 1 - 0.5f * std::exp2(10 - 20 * t);
}

// Four parabolas that meet where the ball hits the ground.
float CurveUtils::BounceOut(float t) {
    // The pieces end at 4/11, 8/11, 0.9 and 1, each with the value 1; in between it falls back to
    // 0.7, 0.91 and about 0.97.
    if (t < 4 / 11.0f) return 121 * t * t / 16;
    if (t < 8 / 11.0f) return 363 / 40.0f * t * t - 99 / 10.0f * t + 17 / 5.0f;
    if (t < 0.9f) return 4356 / 361.0f * t * t - 35442 / 1805.0f * t + 16061 / 1805.0f;
    return 54 / 5.0f * t * t - 513 / 25.0f * t + 268 / 25.0f;
}
float CurveUtils::BounceIn(float t) { return 1 - BounceOut(1 - t); }
float CurveUtils::BounceInOut(float t) {
    return t < 0.5f ? 0.5f * (1 - BounceOut(1 - 2 * t)) : 0.5f * BounceOut(2 * t - 1) + 0.5f;
}

// Level at both ends; 0.25 gives 0.0625 * 2.5, about 0.156. Beyond 1 it falls again, down to 0 at
// 1.5.
float CurveUtils::Smoothstep(float t) { return t * t * (3 - 2 * t); }

float CurveUtils::Sinh(float t) { return std::sinh(t); }
float CurveUtils::Asinh(float t) { return std::asinh(t); }
float CurveUtils::Cosh(float t) { return std::cosh(t); }
// NaN for anything below 1.
float CurveUtils::Acosh(float t) { return std::acosh(t); }
float CurveUtils::Tanh(float t) { return std::tanh(t); }
double CurveUtils::Tanh(double t) { return std::tanh(t); }
// Infinite at 1 and -1, NaN beyond them.
float CurveUtils::Atanh(float t) { return std::atanh(t); }
double CurveUtils::Atanh(double t) { return std::atanh(t); }
