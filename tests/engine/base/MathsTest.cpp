/*
 * Checks rotations, the text forms of vectors and colours, and curves. Rotations are judged mostly
 * by where they send a direction, because different angles can describe the same turn. Text is
 * parsed strictly: a wrong count or a stray comma throws TypeError.
 */
#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/base/Curve.h"
#include "engine/base/Maths.h"
#include "engine/base/Types.h"

namespace {

void ExpectNear(Vec3 found, Vec3 wanted, float tolerance = 1e-4f) {
    EXPECT_LT(glm::distance(found, wanted), tolerance)
        << TextForm<Vec3>::Format(found) << " instead of " << TextForm<Vec3>::Format(wanted);
}

TEST(Rotations, TurnLeftHanded) {
    ExpectNear(Rotate(FromEuler({0, 90, 0}), {0, 0, 1}), {1, 0, 0});   // yaw to the right
    ExpectNear(Rotate(FromEuler({90, 0, 0}), {0, 0, 1}), {0, -1, 0});  // positive pitch looks down
    ExpectNear(Rotate(FromEuler({0, 0, 90}), {1, 0, 0}), {0, 1, 0});   // roll lifts the nose
    // z first, then x, then y
    ExpectNear(Rotate(FromEuler({90, 90, 90}), {1, 0, 0}), {1, 0, 0});
    // Roll takes up to -x, then yaw takes -x to +z. In the opposite order yaw would leave up alone
    // and the result would be -x.
    ExpectNear(Rotate(FromEuler({0, 90, 90}), {0, 1, 0}), {0, 0, 1});
}

TEST(Rotations, ComeBackAsAngles) {
    // Angles come back between 0 and 360, with the pitch within 90 degrees of level. A pitch
    // outside that would return as a different triple for the same rotation.
    for (const Vec3 degrees : {Vec3{10, 20, 30}, Vec3{350, 200, 100}, Vec3{0, 0, 359}, Vec3{271, 1, 2}}) {
        ExpectNear(ToEuler(FromEuler(degrees)), degrees, 2e-2f);
    }
    for (const float pitch : {90.0f, 270.0f}) {  // y and z can't be told apart there, but the rotation must be the same
        const Quat rotation = FromEuler({pitch, 40, 15});
        EXPECT_LT(AngleBetween(FromEuler(ToEuler(rotation)), rotation), 0.3f);
    }
}

TEST(Rotations, PointWhereAsked) {
    for (const Vec3 to : {Vec3{1, 2, 3}, Vec3{0, -5, 0}, Vec3{0, 0, -1}, Vec3{-1, 0, 0}}) {
        // The lengths differ on purpose: only the direction may count.
        ExpectNear(Rotate(RotationBetween({0, 0, 2}, to), {0, 0, 1}), glm::normalize(to));
        // Opposite directions have no single axis between them, so a cross product gives nothing
        // to turn about. Any half turn is accepted.
        ExpectNear(Rotate(RotationBetween(-to, to), glm::normalize(to)), -glm::normalize(to));
        // One of the directions is straight down, in line with the up vector, and must still give
        // a usable rotation.
        ExpectNear(Rotate(LookRotation(to, {0, 1, 0}), {0, 0, 1}), glm::normalize(to));
    }
    ExpectNear(Rotate(LookRotation({1, 0, 0}, {0, 1, 0}), {0, 1, 0}), {0, 1, 0});
    EXPECT_NEAR(AngleBetween(Quat(1, 0, 0, 0), TurnTowards(Quat(1, 0, 0, 0), FromEuler({0, 90, 0}), 30)), 30, 1e-2f);
}

TEST(Vectors, AreFieldsInTemplates) {
    EXPECT_EQ(TextForm<Vec2>::Parse(" 1.25  -0.55 "), Vec2(1.25f, -0.55f));
    EXPECT_EQ(TextForm<Vec3>::Parse("1, 2,3"), Vec3(1, 2, 3));
    // The last hex pair is alpha, and 0x80 is 128. Without it, alpha is 1.
    EXPECT_EQ(TextForm<Colour>::Parse("#FF000080").a, 128 / 255.0f);
    EXPECT_EQ(TextForm<Colour>::Parse("1 0.5 0"), (Colour{1, 0.5f, 0, 1}));
    for (const char* broken : {"1", "1 2 3", "1,,2", "1,2,", "a b", ""}) {
        EXPECT_THROW(TextForm<Vec2>::Parse(broken), TypeError) << broken;
    }
    for (const char* broken : {"#F5391", "#GGGGGG", "red", "1 2"})
        EXPECT_THROW(TextForm<Colour>::Parse(broken), TypeError) << broken;

    std::vector<Vec2> points;
    // Between vectors white space separates, as the comma already stands inside each one. Lists of
    // strings split at commas, so names may contain spaces.
    ParseValue(TypeOf<std::vector<Vec2>>(), &points, "0,1 0.95,1\n1,0");
    EXPECT_EQ(points, (std::vector<Vec2>{{0, 1}, {0.95f, 1}, {1, 0}}));
    EXPECT_EQ(FormatValue(TypeOf<std::vector<Vec2>>(), &points), "0,1 0.95,1 1,0");
    std::vector<std::string> names;
    ParseValue(TypeOf<std::vector<std::string>>(), &names, "Player Near, Player Far");
    EXPECT_EQ(names, (std::vector<std::string>{"Player Near", "Player Far"}));
}

TEST(Curves, RunThroughTheirKeys) {
    const Curve fade = TextForm<Curve>::Parse("0,1 0.95,1 1,0");
    EXPECT_EQ(fade.At(-1), 1);
    EXPECT_NEAR(fade.At(0.5f), 1, 1e-6f);
    // Halfway between the keys at 0.95 and 1. Before the first key and after the last, the curve
    // keeps their values.
    EXPECT_NEAR(fade.At(0.975f), 0.5f, 1e-5f);
    EXPECT_EQ(fade.At(9), 0);
    EXPECT_EQ(TextForm<Curve>::Parse(TextForm<Curve>::Format(fade)), fade);
    EXPECT_EQ(TextForm<Curve>::Write(TextForm<Curve>::Read(fade)), fade);

    const Curve ease = Curve::EaseInOut(0, 0, 2, 4);
    // The time 0.5 of 2 makes t 0.25, and 0.0625 * 2.5 * 4 is 0.625.
    EXPECT_NEAR(ease.At(0.5f), 0.625f, 1e-6f);  // t²(3 - 2t) of 4
    EXPECT_EQ(Curve().At(1), 0);

    for (const char* broken : {"0", "0,1,2", "1,0 0,1", "0,1 x,2", "0,1,"})
        EXPECT_THROW(TextForm<Curve>::Parse(broken), TypeError) << broken;
}

TEST(Curves, TakeKeysInOrderAndSmoothThem) {
    // The constructor sorts its keys, whereas the parser above refuses "1,0 0,1".
    Curve hills({{2, 0}, {0, 0}});
    EXPECT_EQ(hills.Add({1, 3}), 1u);
    EXPECT_EQ(hills.Keys()[2].time, 2);
    hills.Set(2, {4, 0});
    // The slopes beside the key are 3 and -1, and their mean is 1. A straight line between the
    // outer keys would give 0.
    hills.Smooth(1);
    EXPECT_EQ(hills.Keys()[1].out, 1);  // up 3 in 1, down 3 in 3
    EXPECT_EQ(hills.Keys()[1].in, 1);
    // An end key has one neighbour and takes the slope towards it.
    hills.Smooth(0);
    EXPECT_EQ(hills.Keys()[0].out, 3);
}

}  // namespace
