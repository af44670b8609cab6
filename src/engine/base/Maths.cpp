#include "engine/base/Maths.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

Vec3 Rotate(const Quat& rotation, Vec3 v) { return rotation * v; }

Quat FromEuler(Vec3 degrees) {
    const Vec3 half = degrees * (0.5f * k_radians);
    const Quat x(std::cos(half.x), std::sin(half.x), 0, 0);
    const Quat y(std::cos(half.y), 0, std::sin(half.y), 0);
    const Quat z(std::cos(half.z), 0, 0, std::sin(half.z));
    return y * x * z;
}

Vec3 ToEuler(const Quat& q) {
    const auto wrap = [](float radians) {
        const float degrees = std::fmod(radians * k_degrees, 360.0f);
        return degrees < 0 ? degrees + 360.0f : degrees;
    };
    const float sinX = 2 * (q.w * q.x - q.y * q.z);
    if (std::abs(sinX) > 0.99999f) {  // looking straight up or down: all the turn goes to y
        return {wrap(std::copysign(k_pi / 2, sinX)), wrap(2 * std::atan2(q.y, q.w)), 0};
    }
    return {wrap(std::asin(sinX)), wrap(std::atan2(2 * (q.w * q.y + q.x * q.z), 1 - 2 * (q.x * q.x + q.y * q.y))),
            wrap(std::atan2(2 * (q.w * q.z + q.x * q.y), 1 - 2 * (q.x * q.x + q.z * q.z)))};
}

Quat RotationBetween(Vec3 from, Vec3 to) {
    from = glm::normalize(from);
    to = glm::normalize(to);
    const float cosine = glm::dot(from, to);
    if (cosine < -0.99999f) {  // half a turn about any axis across
        const Vec3 across = std::abs(from.x) < 0.9f ? Vec3(1, 0, 0) : Vec3(0, 1, 0);
        const Vec3 axis = glm::normalize(glm::cross(from, across));
        return Quat(0, axis.x, axis.y, axis.z);
    }
    const Vec3 axis = glm::cross(from, to);
    return glm::normalize(Quat(1 + cosine, axis.x, axis.y, axis.z));
}

Quat LookRotation(Vec3 forward, Vec3 up) {
    forward = glm::normalize(forward);
    Vec3 right = glm::cross(up, forward);
    if (glm::dot(right, right) < 1e-10f) right = glm::cross(Vec3(0, 0, 1), forward);
    if (glm::dot(right, right) < 1e-10f) right = Vec3(1, 0, 0);
    right = glm::normalize(right);
    return glm::quat_cast(glm::mat3(right, glm::cross(forward, right), forward));
}
