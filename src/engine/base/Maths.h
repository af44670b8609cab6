#pragma once

#include <glm/ext/matrix_float4x4.hpp>
#include <glm/ext/quaternion_float.hpp>
#include <glm/ext/vector_float2.hpp>
#include <glm/ext/vector_float3.hpp>
#include <glm/ext/vector_float4.hpp>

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
