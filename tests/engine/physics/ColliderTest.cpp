/*
 * Checks what colliders do to the things that meet them: which side of a line carries, how
 * outlines and scales shape them, how friction, materials and layers take effect, and which data
 * is refused on parsing. The height of ground is measured by dropping a small ball and reading
 * where it rests. Other tests ask the physics directly, by ray or by layer, or compare two paths
 * step by step.
 */
#include <algorithm>

#include "Scene.h"
#include "TestTruck.h"
#include "engine/base/ContentError.h"

namespace {

using testing::HasSubstr;

class ColliderTest : public PhysicsScene {
protected:
    // Height at which a small ball comes to rest when it falls there; below -5 it fell through.
    float Probe(float x, float from = 5) {
        Object& ball = Object::Create("Probe");
        ball.Add<CircleCollider>([](CircleCollider& circle) { circle.SetRadius(0.05f); });
        Body& body = ball.Add<Body>();
        body.SetPosition({x, from});
        // Strong drag on the spin keeps the ball from rolling away from the spot to be measured.
        body.SetAngularDrag(50);
        body.SetDrag(0.5f);
        // The fall from 5 m takes about a second; the rest lets the ball settle, or drop far below
        // -5 if nothing holds it.
        Run(2.5);
        // The ball's lower edge, so that the result is the height of the ground itself.
        const float height = body.Position().y - 0.05f;
        DestroyNow(&ball);
        return height;
    }
};

TEST_F(ColliderTest, GroundDrawnFromLeftToRightCarriesFromAbove) {
    // Two of the four segments have no length and must not disturb the line.
    Make("<object><EdgeCollider points='-2,0 0,0 0,0 2,0 2,0'/></object>");
    EXPECT_NEAR(Probe(1), 0, 0.02);
    EXPECT_EQ(Get<EdgeCollider>("").Points().size(), 5u);  // double points stay in the list
}

TEST_F(ColliderTest, MirroredGroundStillCarriesFromAbove) {
    // Mirrored, the line covers x from -1 to -6 and runs from right to left, so its carrying side
    // has to be turned up again.
    Make("<object scale='-1 1 1'><EdgeCollider points='1,1 6,1'/></object>");
    EXPECT_NEAR(Probe(-3), 1, 0.02);
}

TEST_F(ColliderTest, OutlinesMayBeHollowAndHaveManyPoints) {
    // A bowl with walls of 3 m, and a disc of 20 corners.
    Make("<object><PolygonCollider points='-3,-1 3,-1 3,3 2,3 2,0 -2,0 -2,3 -3,3'/></object>");
    // The floor inside is at 0; a hull around the outline would stop the ball at the height of the
    // rim, at 3.
    EXPECT_NEAR(Probe(0), 0, 0.02);
    EXPECT_NEAR(Probe(2.5f), 3, 0.02);
    std::vector<Vec2> points;
    // The minus makes the outline run clockwise. Corner 15 lies straight above the middle at a
    // height of 2, where the probe lands.
    for (int i = 0; i < 20; ++i) points.push_back(2.0f * Vec2(std::cos(-i * k_pi / 10), std::sin(-i * k_pi / 10)));
    Object& disc = Object::Create("Disc");
    disc.SetPosition({20, 0, 0});
    // Twenty corners are more than the eight of one Box2D polygon, yet Points returns the list as
    // it was given.
    EXPECT_EQ(disc.Add<PolygonCollider>([&](PolygonCollider& made) { made.SetPoints(points); }).Points(), points);
    EXPECT_NEAR(Probe(20), 2, 0.02);
}

TEST_F(ColliderTest, ScaledParentsStretchTheirColliders) {
    Make("<object scale='10 1 -1'><BoxCollider offset='0.5 -50' size='1 100' isTrigger='true'/></object>");
    const Bounds2D bounds = Get<BoxCollider>("").Bounds();
    // The offset is scaled too: a centre at 5 and a width of 10 reach from 0 to 10. The depth
    // scale of -1 mirrors nothing in the plane.
    EXPECT_NEAR(bounds.low.x, 0, 1e-4);
    EXPECT_NEAR(bounds.high.x, 10, 1e-4);
    EXPECT_NEAR(bounds.high.y, 0, 1e-4);
    Get<BoxCollider>("").GetObject().SetLocalScale({4, 1, 1});
    // No step ran in between, so the new scale has to reach the collider at once.
    EXPECT_NEAR(Get<BoxCollider>("").Bounds().high.x, 4, 1e-4);
}

TEST_F(ColliderTest, GroundLinesThatMeetCarryLikeOne) {
    // The path of a wheel over a crest and through a dip, where the lines join.
    const auto roll = [&](const std::string& ground) {
        Object& scene =
            Make(ground +
                 "<object name='Wheel' at='-6 0.3 0'><Body canSleep='false'/><CircleCollider radius='0.3'/></object>");
        Body& wheel = GetBody("Wheel");
        wheel.SetVelocity({3, 0});
        // 3 / 0.3 = 10 rad/s clockwise is the spin of a wheel that rolls at 3 m/s to the right
        // without slipping.
        wheel.SetAngularVelocity(-3 / 0.3f * k_degrees);
        std::vector<float> heights;
        for (int i = 0; i < 250; ++i) {
            Run(0.02);
            heights.push_back(wheel.Position().y);
        }
        EXPECT_GT(wheel.Position().x, 5);
        DestroyNow(&scene);
        return heights;
    };
    const std::vector<float> whole = roll("<object><EdgeCollider points='-9,0 -3,0 0,-2 4,-2.2 20,-2.2'/></object>");
    // The same line in four pieces, listed out of order and one of them placed by its object, so
    // that joining can't rest on order or on local points.
    const std::vector<float> joined = roll(
        "<object><EdgeCollider points='4,-2.2 20,-2.2'/></object>"
        "<object at='-3 0 0'><EdgeCollider points='0,0 3,-2'/></object>"
        "<object><EdgeCollider points='-9,0 -3,0'/></object>"
        "<object><EdgeCollider points='0,-2 4,-2.2'/></object>");
    // ASSERT stops at the first step that differs, which tells at which join the wheel was jolted.
    for (size_t i = 0; i < whole.size(); ++i) ASSERT_NEAR(joined[i], whole[i], 0.001f) << "step " << i;

    // On the very corner of a ridge, where each line leaves it to the other.
    Make(
        "<object><EdgeCollider points='96,-3 100,0'/></object><object><EdgeCollider points='100,0 104,-3'/></object>"
        "<object name='Ball' at='100 1 0'><Body keepsAngle='true'/><CircleCollider/></object>");
    Run(1);
    // Resting on the corner, the ball has its middle one radius above it; slipping between the two
    // lines would take it far below.
    EXPECT_NEAR(GetBody("Ball").Position().y, 0.5f, 0.02);
}

TEST_F(ColliderTest, NewFrictionReachesAWheelThatTouches) {
    Make(
        "<object angles='0 0 20'><BoxCollider size='60 1' friction='1'/></object>"
        "<object name='Crate' at='0 1.1 0' angles='0 0 20'><Body/><BoxCollider friction='1'/></object>");
    Body& crate = GetBody("Crate");
    // Tells whether the crate moves more than half a metre sideways within the next second. Asking
    // runs the world on, so the order of the questions matters.
    const auto slides = [&] {
        const Vec2 from = crate.Position();
        Run(1);
        return std::abs(crate.Position().x - from.x) > 0.5f;
    };
    Run(1);
    // The tangent of 20 degrees is 0.36, so friction 1 holds the crate.
    EXPECT_FALSE(slides());
    auto ice = std::make_shared<PhysicsMaterial>(PhysicsMaterial{0.01f});
    // The material takes the place of the crate's own friction of 1, while the two already touch.
    crate.Find<BoxCollider>()->SetMaterial(ice);
    EXPECT_TRUE(slides());
    ice->m_friction = 5;
    // The collider is switched off and on after the shared material has changed, to take up the
    // new value.
    crate.Find<BoxCollider>()->SetEnabled(false);
    crate.Find<BoxCollider>()->SetEnabled(true);
    // Gives the crate time to lose the speed of its slide before it is measured.
    Run(1);
    EXPECT_FALSE(slides());
}

TEST_F(ColliderTest, SurfacesAreFilesAndFieldsNameThem) {
    Make("<object name='Ice'><BoxCollider material='IceMaterial2D'/></object>");
    ASSERT_TRUE(Get<BoxCollider>("Ice").Material());
    EXPECT_LT(Get<BoxCollider>("Ice").Material()->m_friction,
              LoadResource<PhysicsMaterial>("TarmacMaterial2D")->m_friction);
}

TEST_F(ColliderTest, ABodyAddedLaterTakesTheColliderOver) {
    Make("<object name='Coin'><CircleCollider/></object>");
    Run(0.1);
    // Until now the collider was fixed ground; with the new body it must fall.
    m_world.FindObject("Coin")->Add<Body>();
    Run(0.5);
    EXPECT_LT(m_world.FindObject("Coin")->Position().y, -0.5f);
    // Removes the body alone; the object and its collider stay.
    DestroyNow(&GetBody("Coin"));
    const Vec3 left = m_world.FindObject("Coin")->Position();
    Run(0.2);
    EXPECT_EQ(m_world.FindObject("Coin")->Position(), left);
    EXPECT_NEAR(Probe(left.x), left.y + 0.5f, 0.05);  // ground again
}

TEST_F(ColliderTest, LayersDecideWhoMeetsAndMayChange) {
    struct Case {
        const char *one, *other;
        bool meet;
    };
    const Case cases[] = {
        {"Player Near", "Hill Player", true},
        {"Player Near", "Player Far", false},
        {"Player Near", "Player Near", false},
        {"Player Near", "Hill Props", false},
        {"Player Far", "Player Only", true},
        {"Player Far", "Opponent Only", false},
        {"Antenna Player", "Default", true},
        {"Antenna Player", "Player Near", false},
        {"Player Only", "Player Only", true},
        {"Player Only", "Hill Props", true},
        {"Player Only", "Hill Player", false},
        {"Opponent Near", "Hill Props", true},
        {"Opponent Near", "Opponent Far", false},
        {"Debris", "Opponent Only", true},
        {"Debris", "Debris", false},
        {"Debris", "Hill Player", false},
    };
    for (const Case& c : cases) {
        // Asked both ways round, as the answer must not depend on the order.
        EXPECT_EQ(m_physics.DoLayersMeet(LayerNumber(c.one), LayerNumber(c.other)), c.meet) << c.one << ", " << c.other;
        EXPECT_EQ(m_physics.DoLayersMeet(LayerNumber(c.other), LayerNumber(c.one)), c.meet) << c.other << ", " << c.one;
    }
    Make(
        "<object name='Ground' layer='Hill Player'><EdgeCollider points='-5,0 5,0'/></object>"
        "<object name='Ball' layer='Player Near' at='0 0.5 0'><Body/><CircleCollider/></object>");
    Run(1);
    EXPECT_NEAR(GetBody("Ball").Position().y, 0.5f, 0.02);
    // The ball already rests on the line, so a contact that exists has to end as well.
    m_world.FindObject("Ball")->SetLayer(LayerNumber("Opponent Near"));
    Run(0.5);
    EXPECT_LT(GetBody("Ball").Position().y, 0);
}

TEST_F(ColliderTest, RaysHitTheNearestSolidOnTheirLayers) {
    Make(
        "<object name='Trigger' layer='Hill Player' at='0 3 0'><BoxCollider isTrigger='true'/></object>"
        "<object name='Prop' layer='Player Only' at='0 2 0'><BoxCollider/></object>"
        "<object name='Ground' layer='Hill Player'><EdgeCollider points='-5,0 5,0'/></object>");
    // The trigger's top at 3.5 comes first but is not solid. The prop's top at 2.5 is 2.5 m from
    // the start, and the direction's length of 2 must not change that distance.
    const auto near = m_physics.RayCast({0, 5}, {0, -2}, 6);
    ASSERT_TRUE(near);
    EXPECT_EQ(near->collider->GetObject().Name(), "Prop");
    EXPECT_NEAR(near->distance, 2.5f, 1e-3);
    // The prop is on another layer, and the trigger, though on this one, still does not count.
    const auto ground = m_physics.RayCast({0, 5}, {0, -2}, 6, LayerBit(LayerNumber("Hill Player")));
    ASSERT_TRUE(ground);
    EXPECT_NEAR(ground->point.y, 0, 1e-3);
    EXPECT_NEAR(ground->normal.y, 1, 1e-3);
    // Two metres end at a height of 3, above the prop.
    EXPECT_FALSE(m_physics.RayCast({0, 5}, {0, -1}, 2));
    // Floats near 1e9 lie 64 apart, so start and end become the same point.
    EXPECT_FALSE(m_physics.RayCast({1e9f, 5}, {1, 0}, 2)) << "so far out, two metres are none";
}

TEST_F(ColliderTest, DataThatCantWorkIsRefusedWithItsPlace) {
    struct Case {
        const char *xml, *fault;
    };
    const Case cases[] = {
        {"<PolygonCollider points='0,0 1,1 1,0 0,1'/>", "crosses itself"},
        {"<PolygonCollider points='0,0 1,1'/>", "three points"},
        {"<PolygonCollider points='0,0 1,1 2,2'/>", "no area"},
        {"<CircleCollider radius='-1'/>", "radius"},
        {"<Body mass='0'/>", "mass above 0"},
        {"<Body mass='nan'/>", "mass"},
        {"<BoxCollider friction='-1'/>", "friction"},
        {"<Body/><HingeJoint/>", "tied to nothing"},
    };
    for (const Case& c : cases) {
        try {
            ParseTemplate("<object>\n" + std::string(c.xml) + "</object>", "test.xml");
            ADD_FAILURE() << c.xml << " was taken";
        } catch (const ContentError& error) {
            EXPECT_THAT(error.what(), testing::AllOf(HasSubstr("test.xml:2"), HasSubstr(c.fault)));
        }
    }
}

}  // namespace
