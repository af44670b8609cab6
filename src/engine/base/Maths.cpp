/*
 * Converts between quaternions, Euler angles and directions, and gives vectors, rotations and
 * colours their text and Value forms. Texts go through ParseNumbers and Values through
 * ReadNumbers; both fill a span of fixed size and return how many numbers they found, and
 * VectorOf, QuatOf and ColourOf check that count before they build the type. What doesn't fit is
 * thrown as a TypeError. A rotation is formatted as Euler angles in degrees, but its Value holds
 * x, y, z and w.
 */
#include "engine/base/Maths.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>
#include <span>

#include "engine/base/TextForms.h"
#include "engine/base/Types.h"

namespace {

// Reads "1.25 -0.55" or "1.25,-0.55" into `numbers`; gives how many there were.
size_t ParseNumbers(std::string_view text, std::span<float> numbers) {
    const auto refuse = [&] { throw TypeError("expected numbers, found \"" + std::string(text) + "\""); };
    size_t count = 0;
    size_t at = 0;
    while ((at = text.find_first_not_of(" \t\r\n", at)) != text.npos) {
        const size_t end = std::min(text.find_first_of(" \t\r\n,", at), text.size());
        const auto number = ParseDouble(text.substr(at, end - at));
        // The count is checked before the write, so a number too many is refused and never lands
        // behind the span.
        if (!number || count == numbers.size()) refuse();
        numbers[count++] = static_cast<float>(*number);
        at = text.find_first_not_of(" \t\r\n", end);
        if (at == text.npos) break;
        // One comma may stand between two numbers, with or without blanks around it. If only
        // blanks follow it, the text is refused: "1, 2" is fine, "1," isn't.
        if (text[at] == ',' && text.find_first_not_of(" \t\r\n", ++at) == text.npos) refuse();
    }
    return count;
}

size_t ReadNumbers(const Value& value, std::span<float> numbers) {
    if (const std::string* text = value.Text()) return ParseNumbers(*text, numbers);
    const ValueList* list = value.List();
    if (!list) throw TypeError("expected a list of numbers");
    if (list->size() > numbers.size()) throw TypeError("has too many numbers");
    for (size_t i = 0; i < list->size(); ++i) {
        if (!(*list)[i].IsNumber()) throw TypeError("expected a list of numbers");
        numbers[i] = (*list)[i].AsFloat();
    }
    return list->size();
}

void Need(size_t wanted, size_t found) {
    if (found != wanted) throw TypeError("needs " + std::to_string(wanted) + " numbers, has " + std::to_string(found));
}

std::string Join(std::span<const float> numbers) {
    std::string text;
    for (const float number : numbers) text += (text.empty() ? "" : " ") + FormatFloat(number);
    return text;
}

Value ListOf(std::span<const float> numbers) { return ValueList(numbers.begin(), numbers.end()); }

template <class Vec>
std::array<float, static_cast<size_t>(Vec::length())> Numbers(const Vec& v) {
    std::array<float, static_cast<size_t>(Vec::length())> numbers;
    for (int i = 0; i < Vec::length(); ++i) numbers[static_cast<size_t>(i)] = v[i];
    return numbers;
}

// The array has the size of Vec, so too many numbers fail in `read` and too few in Need.
template <class Vec, class Source, class Read>
Vec VectorOf(const Source& source, const Read& read) {
    std::array<float, static_cast<size_t>(Vec::length())> numbers{};
    Need(numbers.size(), read(source, numbers));
    Vec v;
    for (int i = 0; i < Vec::length(); ++i) v[i] = numbers[static_cast<size_t>(i)];
    return v;
}

Quat QuatOf(size_t found, const std::array<float, 4>& n) {
    Need(4, found);
    // The constructor takes w first, while the numbers come as x, y, z, w.
    return Quat(n[3], n[0], n[1], n[2]);
}

Colour ColourOf(size_t found, const std::array<float, 4>& n) {
    // Three numbers are a colour without alpha, which becomes 1. Other counts than three and four
    // fail in Need.
    if (found != 3) Need(4, found);
    return {n[0], n[1], n[2], found == 4 ? n[3] : 1};
}

}  // namespace

// A quaternion holds the cosine and sine of half its angle, hence the halves. The product turns
// about z first, then x, then y. For (0, 90, 0) half.y is 45 degrees, so w and y are both about
// 0.707.
Quat FromEuler(Vec3 degrees) {
    const Vec3 half = degrees * (k_radians / 2);
    const Quat x(std::cos(half.x), std::sin(half.x), 0, 0);
    const Quat y(std::cos(half.y), 0, std::sin(half.y), 0);
    const Quat z(std::cos(half.z), 0, 0, std::sin(half.z));
    return y * x * z;
}

Vec3 ToEuler(const Quat& rotation) {
    const Quat q = glm::normalize(rotation);
    // The sine of the x angle for the order of turns in FromEuler; the two must change together.
    const float sinX = 2 * (q.w * q.x - q.y * q.z);
    Vec3 radians;
    if (std::abs(sinX) > 0.99999f) {  // looking straight up or down: y and z turn about the same axis
        // Only the sum or difference of y and z is known here, so y takes the whole turn and z is
        // 0. This branch also keeps asin from values that rounding has pushed past 1.
        radians = {std::copysign(k_pi / 2, sinX), 2 * std::atan2(q.y, q.w), 0};
    } else {
        radians = {std::asin(sinX), std::atan2(2 * (q.w * q.y + q.x * q.z), 1 - 2 * (q.x * q.x + q.y * q.y)),
                   std::atan2(2 * (q.w * q.z + q.x * q.y), 1 - 2 * (q.x * q.x + q.z * q.z))};
    }
    Vec3 degrees = radians * k_degrees;
    for (int i = 0; i < 3; ++i) {
        // Brings the angles into 0 up to but not including 360: -90 becomes 270. A tiny -0.000001
        // is rounded to 360 by the addition, and the next line makes it 0.
        if (degrees[i] < 0) degrees[i] += 360;
        if (degrees[i] >= 360) degrees[i] -= 360;  // what was a hair below 0
    }
    return degrees;
}

Vec3 Rotate(const Quat& rotation, Vec3 v) { return rotation * v; }

// The vectors may have any length, as it is divided out. If one of them is zero there is no
// direction to turn to, and the result is no rotation.
Quat RotationBetween(Vec3 from, Vec3 to) {
    const float lengths = std::sqrt(glm::dot(from, from) * glm::dot(to, to));
    if (lengths == 0) return Quat(1, 0, 0, 0);
    const float cosine = glm::dot(from, to) / lengths;
    if (cosine < -0.999999f) {  // half a turn, about any axis across
        // Takes x or y, whichever `from` leans on less, so the two can't be parallel and the cross
        // product has a length to normalise.
        const Vec3 across = std::abs(from.x) < std::abs(from.y) ? Vec3(1, 0, 0) : Vec3(0, 1, 0);
        const Vec3 axis = glm::normalize(glm::cross(from, across));
        return Quat(0, axis.x, axis.y, axis.z);
    }
    // 1 + cos a and sin a are in the same ratio as cos(a/2) and sin(a/2), so normalising gives the
    // half angle: at 90 degrees, 1 and 1 become 0.707 each. Near 180 degrees both vanish, hence
    // the case above.
    const Vec3 axis = glm::cross(from, to) / lengths;
    return glm::normalize(Quat(1 + cosine, axis.x, axis.y, axis.z));
}

// Turns the z axis onto `forward` and the y axis as near to `up` as that allows. `up` needs
// neither unit length nor a right angle to `forward`; the matrix columns are the turned axes.
Quat LookRotation(Vec3 forward, Vec3 up) {
    if (glm::dot(forward, forward) == 0) return Quat(1, 0, 0, 0);
    const Vec3 z = glm::normalize(forward);
    Vec3 x = glm::cross(up, z);
    if (glm::dot(x, x) < 1e-12f) return RotationBetween({0, 0, 1}, z);  // up along the view says nothing
    x = glm::normalize(x);
    return glm::normalize(glm::quat_cast(glm::mat3(x, glm::cross(z, x), z)));
}

// Expects unit quaternions. q and -q are the same rotation, so the sign of the product is dropped
// and the result lies between 0 and 180; min keeps rounding from taking acos out of its range.
float AngleBetween(const Quat& a, const Quat& b) {
    return 2 * std::acos(std::min(std::abs(glm::dot(a, b)), 1.0f)) * k_degrees;
}

Quat TurnTowards(const Quat& from, const Quat& to, float maxDegrees) {
    const float angle = AngleBetween(from, to);
    // With 90 degrees to go and a maximum of 30, slerp goes a third of the way. Equal rotations
    // have angle 0 and return `to` before the division.
    return angle <= maxDegrees ? to : glm::slerp(from, to, maxDegrees / angle);
}

std::string TextForm<Vec2>::Format(const Vec2& v) { return Join(Numbers(v)); }
std::string TextForm<Vec3>::Format(const Vec3& v) { return Join(Numbers(v)); }
std::string TextForm<Vec4>::Format(const Vec4& v) { return Join(Numbers(v)); }
Value TextForm<Vec2>::Read(const Vec2& v) { return ListOf(Numbers(v)); }
Value TextForm<Vec3>::Read(const Vec3& v) { return ListOf(Numbers(v)); }
Value TextForm<Vec4>::Read(const Vec4& v) { return ListOf(Numbers(v)); }

Vec2 TextForm<Vec2>::Parse(std::string_view text) { return VectorOf<Vec2>(text, ParseNumbers); }
Vec3 TextForm<Vec3>::Parse(std::string_view text) { return VectorOf<Vec3>(text, ParseNumbers); }
Vec4 TextForm<Vec4>::Parse(std::string_view text) { return VectorOf<Vec4>(text, ParseNumbers); }
Vec2 TextForm<Vec2>::Write(const Value& value) { return VectorOf<Vec2>(value, ReadNumbers); }
Vec3 TextForm<Vec3>::Write(const Value& value) { return VectorOf<Vec3>(value, ReadNumbers); }
Vec4 TextForm<Vec4>::Write(const Value& value) { return VectorOf<Vec4>(value, ReadNumbers); }

std::string TextForm<Quat>::Format(const Quat& q) { return Join(Numbers(ToEuler(q))); }
Quat TextForm<Quat>::Parse(std::string_view text) { return FromEuler(TextForm<Vec3>::Parse(text)); }
Value TextForm<Quat>::Read(const Quat& q) { return ListOf(std::array{q.x, q.y, q.z, q.w}); }
Quat TextForm<Quat>::Write(const Value& value) {
    if (value.IsText()) return Parse(*value.Text());
    // A list of three is taken as Euler degrees, like text; one of four as x, y, z, w.
    if (value.Size() == 3) return FromEuler(TextForm<Vec3>::Write(value));
    std::array<float, 4> numbers{};
    return QuatOf(ReadNumbers(value, numbers), numbers);
}

std::string TextForm<Colour>::Format(const Colour& c) {
    const std::array numbers{c.r, c.g, c.b, c.a};
    // An alpha of exactly 1 is left out, and Parse puts it back.
    return Join(std::span(numbers).first(c.a == 1 ? 3 : 4));
}
Colour TextForm<Colour>::Parse(std::string_view text) {
    std::array<float, 4> numbers{};
    if (!text.starts_with('#')) return ColourOf(ParseNumbers(text, numbers), numbers);
    uint32_t bits = 0;
    const auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), bits, 16);
    // from_chars stops at the first character that is no hex digit, so the end is checked too.
    // Length 7 is '#' with six digits, 9 with eight.
    if (error != std::errc() || end != text.data() + text.size() || (text.size() != 7 && text.size() != 9)) {
        throw TypeError("expected a colour like #F5391F, found \"" + std::string(text) + "\"");
    }
    // Six digits get FF as alpha below them, so red is the top byte either way: #F5391F becomes
    // F5391FFF, and red is 245 / 255, about 0.96.
    if (text.size() == 7) bits = bits << 8 | 0xFF;
    for (size_t i = 0; i < 4; ++i) numbers[i] = static_cast<float>(bits >> (24 - 8 * i) & 0xFF) / 255;
    return ColourOf(4, numbers);
}
Value TextForm<Colour>::Read(const Colour& c) { return ListOf(std::array{c.r, c.g, c.b, c.a}); }
Colour TextForm<Colour>::Write(const Value& value) {
    if (value.IsText()) return Parse(*value.Text());
    std::array<float, 4> numbers{};
    return ColourOf(ReadNumbers(value, numbers), numbers);
}
