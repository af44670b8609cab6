/*
 * Runs three-dimensional bodies in a world and compares where they end with results worked out by
 * hand. A component written here lifts a raft anew in each step, and a second body turns freely
 * without gravity.
 */
#include "Scene.h"
#include "engine/physics/Body3D.h"

namespace {

using Body3DTest = PhysicsScene;

// Pushed up at four corners by as much as they lie below the water.
class Raft : public Component {
public:
    void OnStep() override {
        Body3D& body = *Find<Body3D>();
        for (const Vec3 corner : {Vec3(1, 0, 1), Vec3(1, 0, -1), Vec3(-1, 0, -1), Vec3(-1, 0, 1)}) {
            const Vec3 point = GetObject().PointToWorld(corner);
            if (point.y < 0) body.AddForceAt({0, -point.y * 10, 0}, point);
        }
    }
    FIELDS_AFTER(Component)
};
COMPONENT(Raft)

TEST_F(Body3DTest, ARaftRightsItselfOnTheWater) {
    Make("<object name='Raft' at='3 1 5' angles='20 0 30'><Body3D mass='2' drag='1' angularDrag='2'/><Raft/></object>");
    Run(20);
    const Object& raft = *m_world.FindObject("Raft");
    // Each corner lifts 10 N per metre of depth, 40 N together, so 2 kg come to rest 19.62 / 40 =
    // 0.49 m deep.
    EXPECT_NEAR(raft.Position().y, -2 * 9.81f / 40, 0.01);
    EXPECT_NEAR(raft.Up().y, 1, 0.001);
    EXPECT_NEAR(raft.Position().z, 5, 0.01);
}

TEST_F(Body3DTest, ItTurnsAboutItsCentreOfMass) {
    Make("<object name='Log'><Body3D hasGravity='false' angularDrag='0' centreOfMass='2 0 0'/></object>");
    Get<Body3D>("Log").SetAngularVelocity({0, 0, 90});
    Run(1);
    const Vec3 end = m_world.FindObject("Log")->Position();
    // A quarter turn about (2, 0) takes the origin from 2 m left of it to 2 m below.
    EXPECT_NEAR(end.x, 2, 0.01);
    EXPECT_NEAR(end.y, -2, 0.01);
}

}  // namespace
