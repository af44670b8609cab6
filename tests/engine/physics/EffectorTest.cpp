/*
 * Checks the forces that wind, blast, water and drag put on bodies. An effector works through the
 * trigger collider of its own object, so moving or switching that collider decides whom it
 * reaches. The speeds or resting heights that follow are compared with values worked out by hand.
 */
#include "Scene.h"

namespace {

using EffectorTest = PhysicsScene;

TEST_F(EffectorTest, WindPushesEachBodyAlikeWhateverItWeighs) {
    Make(
        "<object name='Wind' angles='0 0 90'><AreaEffector force='4' angle='-90'/><BoxCollider isTrigger='true' "
        "size='20 20'/></object>"
        "<object name='Light'><Body mass='1' gravityScale='0'/><CircleCollider/></object>"
        "<object name='Heavy' at='0 3 0'><Body mass='4' gravityScale='0'/><CircleCollider/><BoxCollider/></object>"
        "<object name='Far' at='0 30 0'><Body gravityScale='0'/><CircleCollider/></object>");
    Run(0.5);
    // The object's 90 degrees and the effector's -90 cancel out, so the wind blows along x. 4 N
    // for 0.5 s give 2 m/s to 1 kg and 0.5 m/s to 4 kg, and Heavy's second collider doesn't double
    // it.
    EXPECT_NEAR(GetBody("Light").Velocity().x, 2, 1e-3);
    EXPECT_NEAR(GetBody("Heavy").Velocity().x, 0.5f, 1e-3);
    EXPECT_NEAR(GetBody("Light").Velocity().y, 0, 1e-3);
    EXPECT_EQ(GetBody("Far").Velocity().x, 0);
    // Switched off before the move, so that the wind comes to Far without a shape and must not
    // push.
    Get<BoxCollider>("Wind").SetEnabled(false);
    m_world.FindObject("Wind")->SetPosition({0, 30, 0});
    Run(0.5);
    EXPECT_EQ(GetBody("Far").Velocity().x, 0);
    Get<BoxCollider>("Wind").SetEnabled(true);
    Run(0.5);
    EXPECT_NEAR(GetBody("Far").Velocity().x, 2, 1e-3);
}

// A blast that the death of a truck switches on lasts a few steps, the first included.
class Bomb : public Component {
public:
    bool m_explodes = false;
    void OnStep() override {
        Find<PointEffector>()->SetEnabled(m_explodes);
        Find<CircleCollider>()->SetEnabled(m_explodes);
        // Cleared after both were set from it, so a blast lasts one step and the next step
        // switches it off.
        m_explodes = false;
    }
    FIELDS_AFTER(Component)
};
COMPONENT(Bomb)

TEST_F(EffectorTest, ABlastSwitchedOnInAStepPushesInThatStep) {
    Make(
        "<object name='Bomb'><Bomb/><PointEffector force='100'/><CircleCollider isTrigger='true' radius='10'/></object>"
        "<object name='At2'><Body gravityScale='0'/><CircleCollider/></object>"
        "<object name='Near'><Body gravityScale='0'/><CircleCollider/></object>");
    GetBody("At2").SetPosition({2, 0});
    GetBody("Near").SetPosition({0, 0.1f});
    Run(0.1);
    EXPECT_EQ(GetBody("At2").Velocity().x, 0);
    Get<Bomb>("Bomb").m_explodes = true;
    Run(0.02);
    // The force falls with the square of the distance: 100 / 2² = 25 N for one step of 0.02 s give
    // 0.5 m/s.
    EXPECT_NEAR(GetBody("At2").Velocity().x, 100 / 4.0 * 0.02, 1e-3);
    EXPECT_NEAR(GetBody("Near").Velocity().y, 100 * 0.02, 1e-3);  // nearer than a metre counts as one
    Run(0.2);
    // Ten steps later the speed is the same, so the blast has ended.
    EXPECT_NEAR(GetBody("At2").Velocity().x, 100 / 4.0 * 0.02, 1e-3);
}

TEST_F(EffectorTest, WaterCarriesWhatIsLight) {
    Make(
        "<object at='-10 2 0' scale='20 1 1'><BoxCollider offset='0.5 -50' size='1 100' isTrigger='true'/>"
        "<BuoyancyEffector density='2' linearDrag='2' angularDrag='2'/></object>"
        "<object name='Raft' at='0 4 0'><Body mass='1'/><BoxCollider/></object>"
        "<object name='Ball' at='4 4 0'><Body mass='0.785'/><CircleCollider/></object>"
        "<object name='Stone' at='-4 4 0'><Body mass='5'/><BoxCollider/></object>");
    Run(10);
    // The surface is at 2. The raft has a mass of 1 per square metre against the water's 2, so it
    // floats with its middle at the surface.
    EXPECT_NEAR(GetBody("Raft").Position().y, 2, 0.02);  // half of it under water
    EXPECT_NEAR(GetBody("Ball").Position().y, 2, 0.02);
    // With 5 per square metre it is heavier than the water and sinks.
    EXPECT_LT(GetBody("Stone").Position().y, -10);
}

TEST_F(EffectorTest, ALineDragsOnWhatCrossesIt) {
    Make(
        "<object name='Snow' layer='Default'><EdgeCollider points='-50,0 0,0 50,0' isTrigger='true'/>"
        "<AreaEffector linearDrag='5' layers='Player Near'/></object>"
        "<object name='On' layer='Player Near' at='0 0.3 0'><Body "
        "gravityScale='0'/><CircleCollider/><CircleCollider/></object>"
        "<object name='Above' layer='Player Near' at='0 2 0'><Body gravityScale='0'/><CircleCollider/></object>"
        "<object name='Other' layer='Player Far' at='0 0.3 0'><Body gravityScale='0'/><CircleCollider/></object>");
    for (const char* name : {"On", "Above", "Other"}) GetBody(name).SetVelocity({10, 0});
    Run(0.02);
    // One step of drag divides the speed by 1 + 0.02 * 5 = 1.1; counted for both colliders it
    // would leave 8.26 instead of 9.09.
    EXPECT_NEAR(GetBody("On").Velocity().x, 10 / 1.1, 1e-3);  // once, though it has two colliders
    EXPECT_EQ(GetBody("Above").Velocity().x, 10);
    EXPECT_EQ(GetBody("Other").Velocity().x, 10);
}

}  // namespace
