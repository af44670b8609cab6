/*
 * Declares easing curves that can be picked by a CurveType or called directly, next to thin
 * wrappers of the hyperbolic functions; all of it is static and keeps no state.
 */
#pragma once

#include "engine/base/Enum.h"

// Easing: progress 0..1 in, eased progress out. Only Clamp01 clamps.
struct CurveUtils {
    // A new curve also needs its case in ApplyCurve, or it leaves t as it is.
    MEMBER_ENUM(CurveType, kNone, kCubicIn, kCubicOut, kCubicInOut, kSineIn, kSineOut, kSineInOut, kExpoIn, kExpoOut,
                kExpoInOut, kBounceIn, kBounceOut, kBounceInOut, kSmoothstep)

    static float ApplyCurve(CurveType curveType, float t);  // t unchanged for kNone and unknown numbers

    static float Clamp01(float t);
    static float CubicIn(float t);
    static float CubicOut(float t);
    static float CubicInOut(float t);
    static float SineIn(float t);
    static float SineOut(float t);
    static float SineInOut(float t);
    static float ExpoIn(float t);
    static float ExpoOut(float t);
    static float ExpoInOut(float t);
    static float BounceIn(float t);
    static float BounceOut(float t);
    static float BounceInOut(float t);
    static float Smoothstep(float t);

    // No CurveType leads to these; they can only be called by name.
    static float Sinh(float t);
    static float Asinh(float t);
    static float Cosh(float t);
    static float Acosh(float t);
    static float Tanh(float t);
    static double Tanh(double t);
    static float Atanh(float t);
    static double Atanh(double t);
};
