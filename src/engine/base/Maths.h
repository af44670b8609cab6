#pragma once

#include <glm/ext/matrix_float4x4.hpp>
#include <glm/ext/quaternion_float.hpp>
#include <glm/ext/vector_float2.hpp>
#include <glm/ext/vector_float3.hpp>
#include <glm/ext/vector_float4.hpp>
#include <string>
#include <string_view>

class Value;
template <class T>
struct TextForm;

// World space is left-handed: x forward along the track, y up, z into the picture.
using Vec2 = glm::vec2;
using Vec3 = glm::vec3;
using Vec4 = glm::vec4;
using Quat = glm::quat;
using Mat4 = glm::mat4;

constexpr float k_pi = 3.14159265358979f;
constexpr float k_degrees = 180.0f / k_pi;  // radians x k_degrees = degrees
constexpr float k_radians = k_pi / 180.0f;

struct Colour {
    float r = 1, g = 1, b = 1, a = 1;
    bool operator==(const Colour&) const = default;
};

// Rotations as angles in degrees, applied about z, then x, then y.
Quat FromEuler(Vec3 degrees);
Vec3 ToEuler(const Quat& rotation);  // each 0..360

Vec3 Rotate(const Quat& rotation, Vec3 v);
Quat RotationBetween(Vec3 from, Vec3 to);
Quat LookRotation(Vec3 forward, Vec3 up);  // turns +z to `forward`
Quat TurnTowards(const Quat& from, const Quat& to, float maxDegrees);
float AngleBetween(const Quat& a, const Quat& b);  // degrees, 0..180

// --- As fields. A template writes "1.25 -0.55", or "1.25,-0.55" in a list of
// vectors; JSON writes [1.25,-0.55]. Rotations are Euler angles in templates
// and their four numbers x, y, z, w in JSON. Colours are "#F5391F", "#F5391F80"
// or three to four numbers from 0 to 1.
#define NUMBERS_TEXT_FORM(T)                       \
    template <>                                    \
    struct TextForm<T> {                           \
        static std::string Format(const T& value); \
        static T Parse(std::string_view text);     \
        static Value Read(const T& value);         \
        static T Write(const Value& value);        \
    };
NUMBERS_TEXT_FORM(Vec2)
NUMBERS_TEXT_FORM(Vec3)
NUMBERS_TEXT_FORM(Vec4)
NUMBERS_TEXT_FORM(Quat)
NUMBERS_TEXT_FORM(Colour)
#undef NUMBERS_TEXT_FORM
