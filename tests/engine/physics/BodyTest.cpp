/*
 * Checks that a 2D body, the object that carries it and the object's parents agree on one pose,
 * whoever writes it, and that speed, mass and sleep behave when things change. Steps last 0.02 s
 * while a frame may last any time, so an interpolated object is drawn between two steps and its
 * place may differ from its body's. The tests build a small scene, change something, run some
 * steps and read the body back.
 */
#include <algorithm>

#include "Scene.h"
#include "TestTruck.h"
#include "engine/base/Log.h"

namespace {

using BodyTest = PhysicsScene;

const char* k_floor = "<object name='Floor'><EdgeCollider points='-50,0 50,0' friction='1'/></object>";
// The box is one metre high, so with its centre at 0.5 it rests on a floor at 0. The depth of 2
// shows whether moves in the plane leave z alone.
const char* k_crate = "<object name='Crate' at='0 0.5 2'><Body mass='2'/><BoxCollider/></object>";

TEST_F(BodyTest, APoseWrittenByCodeReachesObjectAndBodyAtOnceAndKeepsItsDepth) {
    Make(k_crate);
    // With time standing still no step can carry a pose over, so the checks see what the setters
    // do by themselves.
    m_world.SetTimeScale(0);
    Body& body = GetBody("Crate");
    body.SetPose({3, 4}, 30);
    EXPECT_EQ(body.GetObject().Position(), Vec3(3, 4, 2));
    EXPECT_NEAR(body.GetObject().Angles().z, 30, 1e-3);
    body.GetObject().SetPosition({7, 8, 2});
    EXPECT_EQ(body.Position(), Vec2(7, 8));
    EXPECT_NEAR(body.Angle(), 30, 1e-3);
    // The frame must not put an older pose back over the one just written.
    m_world.Frame(0.02);
    EXPECT_EQ(body.GetObject().Position(), Vec3(7, 8, 2));
}

TEST_F(BodyTest, AMovedParentCarriesItsBodies) {
    Object& scene = Make(k_crate);
    Body& body = GetBody("Crate");
    body.SetVelocity({1, 0});
    Run(0.1);
    const Vec2 before = body.Position();
    scene.SetPosition({10, 0, 0});
    EXPECT_NEAR(body.Position().x, before.x + 10, 1e-4);
    scene.SetAngles({0, 0, 90});
    // The crate stands at "before" relative to the scene. A quarter turn makes (x, y) into (-y,
    // x), and the scene's own place adds 10 to x.
    EXPECT_NEAR(body.Position().x, 10 - before.y, 1e-3);
    EXPECT_NEAR(body.Position().y, before.x, 1e-3);
    EXPECT_NEAR(body.Angle(), 90, 1e-2);
}

// The track holds each truck in its lane by its depth, every frame. Between two
// steps the truck is drawn behind its simulated place, to which it must not be dragged.
TEST_F(BodyTest, MovesInDepthLeaveAnInterpolatedBodyAlone) {
    // Drives a fresh truck for 5 s and returns where it ended. When held, each frame writes the
    // drawn x and y back with another depth; were they taken as a move, the body would lose ground
    // again and again.
    const auto drive = [&](bool isHeld) {
        Object& truck = MakeTestTruck({0, 5});
        TestDriver& driver = *truck.Find<TestDriver>();
        driver.m_gas = true;
        for (int i = 0; i < 300; ++i) {
            m_world.Frame(1 / 60.0);
            if (isHeld) truck.SetPosition({truck.Position().x, truck.Position().y, i % 2 ? 1.0f : -1.0f});
        }
        const Vec2 end = driver.m_near->Position();
        // The second truck must not run into the first.
        DestroyNow(&truck);
        return end;
    };
    MakeGround({{-20, 0}, {300, 0}});
    const Vec2 alone = drive(false);
    EXPECT_GT(alone.x, 20);
    EXPECT_NEAR(drive(true).x, alone.x, 0.3f);  // the two begin at other moments between two steps
}

TEST_F(BodyTest, MovesBetweenStepsCountFromTheSimulatedPlace) {
    Object& scene = Make("<object name='Ball'><Body gravityScale='0' isInterpolated='true'/></object>");
    Body& body = GetBody("Ball");
    body.SetVelocity({10, 0});
    m_world.Frame(0.05);
    const Vec3 drawn = body.GetObject().Position();
    const Vec2 simulated = body.Position();
    // After 0.05 s at 10 m/s the body is at 0.4 and the object at 0.3. Without such a gap the next
    // checks would prove nothing.
    ASSERT_NE(drawn.x, simulated.x);
    body.GetObject().SetPosition({drawn.x, drawn.y, 5});
    EXPECT_EQ(body.Position(), simulated);
    scene.SetPosition({20, 0, 0});
    // The parent's 20 m are added to the simulated 0.4, not to the drawn 0.3.
    EXPECT_NEAR(body.Position().x, simulated.x + 20, 1e-4);
    m_world.Frame(0.02);
    EXPECT_EQ(body.GetObject().Position().z, 5);
}

// The largest distance between body and object that a step ever began with.
class PoseGap : public Component {
public:
    float m_largest = 0;
    void OnStep() override {
        const Vec3 shown = GetObject().Position();
        const Vec2 simulated = Find<Body>()->Position();
        m_largest = std::max(m_largest, std::hypot(shown.x - simulated.x, shown.y - simulated.y));
    }
    FIELDS_AFTER(Component)
};
COMPONENT(PoseGap)

TEST_F(BodyTest, ObjectsShowTheirBodiesAlsoBelowOtherBodies) {
    Make(
        "<object name='Still' at='3 0 0'><Body kind='Kinematic'/><PoseGap/></object>"
        "<object name='Slow' at='2 0 0'><Body drag='5'/><PoseGap/></object><object name='Parent'><Body/></object>");
    Object& parent = *m_world.FindObject("Parent");
    for (const char* name : {"Still", "Slow"}) m_world.FindObject(name)->SetParent(&parent);
    // A frame of 0.04 s holds two steps, so the second one begins in the middle of a frame and
    // must find the objects up to date as well.
    for (int i = 0; i < 15; ++i) m_world.Frame(0.04);
    // In 0.6 s the parent falls about 1.8 m, enough to show in the children if they were dragged
    // along.
    EXPECT_LT(parent.Position().y, -1);
    for (const char* name : {"Still", "Slow"}) EXPECT_LT(Get<PoseGap>(name).m_largest, 1e-4) << name;
    EXPECT_EQ(GetBody("Still").Position(), Vec2(3, 0));
}

TEST_F(BodyTest, InterpolationMovesOnlyWhatIsDrawn) {
    Make("<object name='Ball'><Body gravityScale='0' isInterpolated='true'/></object>");
    Body& body = GetBody("Ball");
    body.SetVelocity({10, 0});
    m_world.Frame(0.05);  // two steps, and half of the way to the next
    EXPECT_NEAR(body.Position().x, 0.4f, 1e-5);
    // Halfway between the last two steps, which ended at 0.2 and 0.4.
    EXPECT_NEAR(body.GetObject().Position().x, 0.3f, 1e-5);
    body.SetInterpolated(false);
    // A frame without time takes no step, yet brings the object to its body's place.
    m_world.Frame(0);
    EXPECT_NEAR(body.GetObject().Position().x, 0.4f, 1e-5);
}

TEST_F(BodyTest, AnglesCountFullTurns) {
    Make("<object name='Top'><Body gravityScale='0'/></object>");
    GetBody("Top").SetAngularVelocity(400);
    Run(2);
    EXPECT_NEAR(GetBody("Top").Angle(), 800, 0.1);
    // Two turns are taken off for the object: 800 - 720 = 80.
    EXPECT_NEAR(GetBody("Top").GetObject().Angles().z, 80, 0.1);
    GetBody("Top").GetObject().SetAngles({0, 0, 85});
    // The body keeps its two full turns, so 85 is read as 85 + 720.
    EXPECT_NEAR(GetBody("Top").Angle(), 805, 0.1);
}

TEST_F(BodyTest, MassCentreAndInertiaSurviveAFreeze) {
    Make(
        "<object name='Wheel'><Body mass='2' centreOfMass='0.5 0' gravityScale='0'/><CircleCollider "
        "radius='1'/></object>");
    Body& wheel = GetBody("Wheel");
    // Begins from the same pose at rest, so that two pushes can be compared.
    const auto push = [&] {
        wheel.SetPose({0, 0}, 0);
        wheel.SetVelocity({0, 0});
        wheel.SetAngularVelocity(0);
        wheel.AddForceAt({0, 100}, {1.5f, 0});
        Run(0.02);
        return std::pair(wheel.Velocity().y, wheel.AngularVelocity());
    };
    const auto [speed, spin] = push();
    EXPECT_NEAR(speed, 100 / 2.0 * 0.02, 1e-3);
    // The force acts 1 m to the right of the centre of mass: 100 N m on an inertia of 1 kg m² for
    // 0.02 s give 2 rad/s, about 115 degrees per second.
    EXPECT_NEAR(spin, 100 * 1 / (0.5 * 2 * 1 * 1) * 0.02 * k_degrees,
                0.5);  // a disc turns about its middle with m r² / 2
    wheel.SetKinematic(true);
    EXPECT_EQ(wheel.Mass(), 2);
    Run(0.1);
    wheel.SetKinematic(false);
    // Taking the only shape away and giving it back must not replace the mass values that were
    // set.
    wheel.Find<CircleCollider>()->SetEnabled(false);
    wheel.Find<CircleCollider>()->SetEnabled(true);
    // Equal to the last bit, not merely near.
    EXPECT_EQ(push(), std::pair(speed, spin));
}

TEST_F(BodyTest, OutOfTheSimulationItFollowsItsParentAndKeepsItsSpeed) {
    Object& scene = Make(std::string(k_floor) + k_crate);
    Body& crate = GetBody("Crate");
    crate.SetVelocity({5, 0});
    crate.SetEnabled(false);
    Run(0.2);
    scene.SetPosition({0, 3, 0});
    // It neither fell nor slid in 0.2 s but rose with the scene, from 0.5 to 3.5.
    EXPECT_EQ(crate.Position(), Vec2(0, 3.5f));
    crate.SetPosition({1, 6});
    EXPECT_EQ(crate.GetObject().Position(), Vec3(1, 6, 2));
    crate.SetEnabled(true);
    EXPECT_EQ(crate.Position(), Vec2(1, 6));
    EXPECT_EQ(crate.Velocity(), Vec2(5, 0));
    // Switching the whole object off drops the speed, unlike switching off the body alone.
    crate.GetObject().SetActive(false);
    crate.GetObject().SetActive(true);
    EXPECT_EQ(crate.Velocity(), Vec2(0, 0));
}

TEST_F(BodyTest, SleepersWakeWhenSomethingChanges) {
    struct Change {
        const char* name;
        std::function<void(Body&)> make;
    };
    const Change changes[] = {
        {"pose",
         [](Body& body) {
             body.SetPosition({20, 5});
         }},
        {"object",
         [](Body& body) {
             body.GetObject().SetPosition({20, 5, 0});
         }},
        {"kind",
         [](Body& body) {
             body.SetKinematic(true), body.SetKinematic(false), body.SetVelocity({0, 3});
         }},
        {"floor gone", [&](Body&) { m_world.FindObject("Floor")->SetActive(false); }},
        {"floor moved",
         [&](Body&) {
             m_world.FindObject("Floor")->SetPosition({0, -5, 0});
         }},
    };
    const std::string platform =
        "<object name='Floor'><Body kind='Kinematic'/><BoxCollider size='9 1' offset='0 -0.5'/></object>";
    // Each change is tried twice: even rounds stand on the bare edge, odd ones on the box of a
    // kinematic body.
    for (size_t i = 0; i < 2 * std::size(changes); ++i) {
        const Change& change = changes[i / 2];
        Object& scene = Make((i % 2 ? platform : k_floor) + k_crate);
        Body& crate = GetBody("Crate");
        Run(3);
        const Vec2 asleep = crate.Position();
        change.make(crate);
        Run(0.2);
        // Free fall covers about 0.2 m in this time, so a crate left asleep above a missing floor
        // would fail.
        EXPECT_GT(std::abs(crate.Position().y - asleep.y), 0.1) << change.name;
        // Names are looked up in the whole world, so this round's floor and crate must be gone
        // before the next.
        DestroyNow(&scene);
    }
}

TEST_F(BodyTest, NumbersThatAreNoneAreTurnedAway) {
    Make(k_crate);
    SetLogConsole(false);
    Body& crate = GetBody("Crate");
    const float none = std::nanf("");
    crate.SetPosition({none, 0});
    Object& lost = *Make("<object name='Lost'><BoxCollider/></object>").FindChild("Lost");
    lost.SetPosition({none, 0, 0});
    // Off and on again, so that a collider without a body also starts from whatever place was
    // kept.
    lost.SetActive(false);
    lost.SetActive(true);
    crate.SetVelocity({0, none});
    crate.AddForce({none, none});
    crate.SetMass(0);
    crate.SetMass(none);
    crate.SetCentreOfMass(Vec2(none, 0));
    crate.SetCentreOfMass(Vec2(5000, 0));  // rounding eats the inertia
    SetLogConsole(true);
    // A few steps would spread a bad number that got in to the position.
    Run(0.1);
    EXPECT_EQ(crate.Mass(), 2);
    // The sum turns NaN if either part is, so one check covers both.
    EXPECT_TRUE(std::isfinite(crate.Position().x + crate.Position().y));
}

// A recorded run is driven again to the last digit, however many stages lay between.
TEST_F(BodyTest, TheSameFallEndsTheSameWhateverWasSimulatedBefore) {
    MakeGround({{-50, 0}, {50, 0}});
    const auto fall = [&] {
        std::string pile = "<object name='Pile'>";
        for (int i = 0; i < 30; ++i) {
            // Boxes 1 m wide stand in columns 0.31 m apart, so they overlap sideways and tumble
            // over each other, which lets the smallest difference grow.
            pile += "<object name='Crate' at='" + std::to_string(0.31 * (i % 4)) + " " + std::to_string(1 + 0.9 * i) +
                    " 0'><Body mass='2'/><BoxCollider size='1 0.6'/></object>";
        }
        Object& made = Make((pile + "</object>").c_str());
        // Called after the pile is made and before its first step, so that nothing left from
        // earlier steps can sway the fall.
        m_world.Service<Physics>().StartAfresh();
        Run(4);
        std::vector<Vec2> places;
        for (const Body* body : made.FindAllInChildren<Body>()) places.push_back(body->Position());
        DestroyNow(&made);
        return places;
    };
    const std::vector<Vec2> first = fall();
    EXPECT_EQ(fall(), first);
    EXPECT_EQ(fall(), first);
}

}  // namespace
