/*
 * Checks that wheel, hinge, spring and slider joints hold what they should and let go of the rest.
 * Bodies are tied together in XML, run until they settle, and then compared with the place, the
 * angle or the load that weight, springs and limits give. The tests also switch joints, freeze
 * bodies or turn them by full turns in between, since anchors and angles must outlast that.
 */
#include <algorithm>

#include "Scene.h"

namespace {

using JointTest = PhysicsScene;

float Length(Vec2 v) { return std::hypot(v.x, v.y); }

TEST_F(JointTest, AWheelSpringsUpIntoItsShellAndDrivesForwardBackwards) {
    Make(
        "<object name='Shell' at='0 1 0'><Body mass='1'/><BoxCollider size='2 0.2'/>"
        "  <WheelJoint connected='#Front' anchor='1 -0.5'><suspension frequency='1.5' dampingRatio='0.5'/></WheelJoint>"
        "  <WheelJoint connected='#Rear' anchor='-1 -0.5'><suspension frequency='1.5' dampingRatio='0.5'/></WheelJoint>"
        "</object>"
        "<object name='Front' at='1 0.5 0'><Body mass='0.05'/><CircleCollider friction='1'/></object>"
        "<object name='Rear' at='-1 0.5 0'><Body mass='0.05'/><CircleCollider friction='1'/></object>"
        "<object name='Ground'><EdgeCollider points='-90,0 90,0' friction='1'/></object>");
    Run(5);
    WheelJoint& wheel = Get<WheelJoint>("Shell");
    // Half the weight on a spring of 1 kg at 1.5 Hz.
    const float sag = 0.5f * 9.81f / std::pow(2 * k_pi * 1.5f, 2.0f);
    // The stiffness grows with the mass, which therefore cancels out: 4.905 / 88.8 = 0.055 m.
    EXPECT_NEAR(wheel.Translation(), sag, 0.01f);
    EXPECT_NEAR(Length(wheel.ReactionForce()), 0.5f * 9.81f, 0.3f);
    GetBody("Shell").SetMass(3);  // the suspension keeps its frequency
    Run(5);
    EXPECT_NEAR(wheel.Translation(), sag, 0.01f);
    // A negative spin is clockwise, which rolls the shell to the right.
    wheel.SetMotor({-1000, 100});
    wheel.SetMotorOn(true);
    Run(1);
    EXPECT_GT(GetBody("Shell").Velocity().x, 0.3f);
}

TEST_F(JointTest, ALockedSupportWheelStandsStill) {
    // The front motor is given torque but no speed, so it acts as a brake, while the rear wheel
    // turns freely. The bodies may not sleep, as a sleeping shell would stand still without any
    // brake.
    Make(
        "<object name='Shell' at='0 0.9 0'><Body canSleep='false'/><BoxCollider size='2 0.2'/>"
        "  <WheelJoint connected='#Front' anchor='1 -0.5' isMotorOn='true'>"
        "    <suspension frequency='10000' dampingRatio='10000'/><motor maxTorque='10000'/></WheelJoint>"
        "  <WheelJoint connected='#Rear' anchor='-1 -0.5'><suspension frequency='1000' "
        "dampingRatio='100'/></WheelJoint>"
        "</object>"
        "<object name='Front' at='1 0.4 0'><Body mass='0.05' canSleep='false'/><CircleCollider radius='0.3' "
        "friction='1'/></object>"
        "<object name='Rear' at='-1 0.4 0'><Body mass='0.05' canSleep='false'/><CircleCollider radius='0.3' "
        "friction='1'/></object>"
        "<object name='Slope' angles='0 0 10'><EdgeCollider points='-90,0 90,0' friction='1'/></object>");
    Run(2);
    // Taken once it has settled, so that the first drop onto the slope doesn't count.
    const Vec2 at = GetBody("Shell").Position();
    Run(3);
    EXPECT_NEAR(Length(GetBody("Shell").Position() - at), 0, 0.02);
    EXPECT_NEAR(Get<WheelJoint>("Shell").Translation(), 0, 0.01);
}

TEST_F(JointTest, AHingeHoldsItsLimitsAlsoAfterAFullTurn) {
    Make(
        "<object name='Base' at='0 5 0'><Body kind='Static'/></object>"
        "<object name='Flap' at='0 5 0'><Body/><BoxCollider size='2 0.1' offset='1 0'/>"
        "<HingeJoint connected='#Base' hasLimits='true' lowerAngle='-30' upperAngle='10'/></object>");
    Run(4);
    Body& flap = GetBody("Flap");
    HingeJoint& hinge = Get<HingeJoint>("Flap");
    // The flap's weight lies 1 m to the right of the hinge and turns it clockwise onto the lower
    // limit.
    EXPECT_NEAR(flap.Angle(), -30, 1);
    flap.SetAngle(flap.Angle() + 720);  // as a truck's parts after its flips
    Run(1);
    // Two turns on from -30: the limits hold the flap there instead of winding it back to its
    // first turn.
    EXPECT_NEAR(flap.Angle(), 690, 1);
    EXPECT_NEAR(hinge.Angle(), -30, 1);
    EXPECT_NEAR(flap.Position().y, 5, 0.02);
    // With more room below, gravity swings the flap on to -60.
    hinge.SetLimits(-60, 0);
    Run(4);
    EXPECT_NEAR(hinge.Angle(), -60, 1);
    // At 90 degrees per second the motor needs less than a second for the 60 degrees, and its 100
    // N m beat the weight's 9.81. The upper limit then stops it at 0.
    hinge.SetMotor({90, 100});
    hinge.SetMotorOn(true);
    Run(2);
    EXPECT_NEAR(hinge.Angle(), 0, 1);
}

TEST_F(JointTest, AJointSwitchedOnAgainKeepsItsAnchors) {
    Make(
        "<object name='Hook' at='0 5 0'><Body kind='Static'/></object>"
        "<object name='Plank' at='0.5 5 0'><Body angularDrag='5'/><BoxCollider size='1 0.1'/>"
        "<HingeJoint connected='#Hook' anchor='-0.5 0' connectedAnchor='0 0'/></object>");
    HingeJoint& hinge = Get<HingeJoint>("Plank");
    Run(0.5);
    // Shows that the hinge reports a load while it holds, without which the zeros below would mean
    // nothing.
    EXPECT_GT(Length(hinge.ReactionForce()), 1);
    hinge.SetEnabled(false);
    Run(0.5);
    EXPECT_EQ(hinge.ReactionForce(), Vec2(0, 0));
    EXPECT_LT(GetBody("Plank").Position().y, 4.2f);  // let go
    hinge.SetEnabled(true);
    EXPECT_EQ(hinge.ReactionForce(), Vec2(0, 0));  // or a rope bridge would snap as it is laid
    Run(3);
    // The plank had fallen away, yet its left end is back at the hook. Anchors taken afresh from
    // where it lay would have left it there.
    EXPECT_NEAR(Length(GetBody("Plank").PointToWorld({-0.5f, 0}) - Vec2(0, 5)), 0, 0.02);
}

TEST_F(JointTest, ASpringPullsTogetherAndItsHookMayMoveEachStep) {
    Make(
        "<object name='Base'><Body kind='Static'/></object>"
        "<object name='Door' at='0 3 0'><Body mass='2' gravityScale='0'/><BoxCollider/>"
        "<SpringJoint connected='#Base' connectedAnchor='0 0' frequency='2' dampingRatio='0.7'/></object>");
    SpringJoint& spring = Get<SpringJoint>("Door");
    Body& door = GetBody("Door");
    Run(4);
    // The spring has no length at rest, so it draws the door right onto its hook at the origin.
    EXPECT_LT(Length(door.Position()), 0.006f);
    door.SetGravityScale(1);
    // The mass cancels out here as well: 9.81 / 157.9 = 0.062 m.
    const float sag = 9.81f / std::pow(2 * k_pi * 2, 2.0f);
    for (int i = 1; i <= 200; ++i) {
        // 2 cm in each step lift the hook to 4 m in 200 steps, at 1 m/s.
        spring.SetConnectedAnchor({0, 0.02f * i});
        Run(0.02);
    }
    EXPECT_NEAR(Length(spring.ReactionForce()), 2 * 9.81f, 1);  // doors break by it, so it must survive the moves
    Run(3);
    EXPECT_NEAR(door.Position().y, 4 - sag, 0.01);
    door.SetKinematic(true);  // two unmovable ends
    Run(0.1);
    door.SetKinematic(false);
    Run(0.1);
    EXPECT_NEAR(door.Position().y, 4 - sag, 0.01);
}

TEST_F(JointTest, ASliderMovesAlongItsLineOnly) {
    Make(
        "<object name='Frame' at='2 2 0'><Body kind='Static'/></object>"
        "<object name='Lift' at='2 2 0'><Body/><BoxCollider/>"
        "<SliderJoint connected='#Frame' angle='90' hasLimits='true' lowerTranslation='-0.5' "
        "upperTranslation='1'/></object>");
    Body& lift = GetBody("Lift");
    // The push acts half a metre above the lift's middle, so it would both shift and turn it if
    // the joint gave way.
    lift.AddForceAt({500, 0}, {2, 2.5f});
    Run(2);
    EXPECT_NEAR(lift.Position().x, 2, 0.02);
    // Gravity takes the lift down to its lower limit, 2 - 0.5, which then carries its weight.
    EXPECT_NEAR(lift.Position().y, 1.5f, 0.02);
    EXPECT_NEAR(lift.Angle(), 0, 0.5);
    EXPECT_NEAR(Get<SliderJoint>("Lift").Translation(), -0.5f, 0.02);
    EXPECT_NEAR(Length(Get<SliderJoint>("Lift").ReactionForce()), 9.81f, 0.5);
    // A full turn is the same direction to the slider, which must not wind the lift back to 0.
    lift.SetAngle(360);
    Run(0.5);
    EXPECT_NEAR(lift.Angle(), 360, 0.5);
    // Unhindered the lift would climb from 1.5 to about 3.1 in 0.2 s; the upper limit stops it at
    // 2 + 1.
    lift.SetVelocity({0, 9});
    Run(0.2);
    EXPECT_NEAR(lift.Position().y, 3, 0.1);
}

TEST_F(JointTest, AnAnchorLeftOpenIsWhereTheJointBegan) {
    Make(
        "<object name='Hook' at='0 5 0'><Body kind='Static'/></object>"
        "<object name='Ball' at='0 5 0'><Body kind='Kinematic' angularDrag='5'/><HingeJoint "
        "connected='#Hook'/></object>");
    Body& ball = GetBody("Ball");
    ball.SetPosition({0.2f, 5});  // moved while frozen
    Run(0.1);
    ball.SetKinematic(false);
    Run(1);
    // The anchor dates from when both were at (0, 5), not from the moment the ball was freed, so
    // the ball is pulled back by 0.2 m.
    EXPECT_NEAR(Length(ball.Position() - Vec2(0, 5)), 0, 0.01);
}

TEST_F(JointTest, AJointWaitsForItsBodyAndOutlivesIt) {
    Make(
        "<object name='Hook' at='0 5 0'><Body kind='Static'/></object>"
        "<object name='Plank' at='0 5 0'><Body/><HingeJoint enabled='false'/></object>");
    Body& plank = GetBody("Plank");
    HingeJoint& hinge = Get<HingeJoint>("Plank");
    // The hinge is switched on while it has nothing to hold to, and must take hold as soon as the
    // hook is named.
    hinge.SetEnabled(true);
    hinge.SetConnected(&GetBody("Hook"));
    Run(0.5);
    EXPECT_NEAR(plank.Position().y, 5, 0.01);
    Destroy(m_world.FindObject("Hook"));
    Run(0.5);
    // With the hook gone the plank falls freely, about 1.2 m in 0.5 s.
    EXPECT_LT(plank.Position().y, 4.5f);
}

}  // namespace
