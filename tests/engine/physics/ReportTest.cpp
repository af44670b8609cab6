/*
 * Tests what the physics tells components about contacts and triggers: who hears of them, how
 * often and with which values. Listeners placed in a template write each report into two global
 * lists, so a test needs no pointer to them. Contacts() and Triggers() empty their list, run 0.02
 * s and return just what came in meanwhile, so a scene that has to settle is run first and asked
 * afterwards. The entries stand in the order of the calls, and several tests rely on that order.
 */
#include <algorithm>

#include "Scene.h"

namespace {

// Keeps the names as copies, so an entry stays readable whatever happens to its objects. A trigger
// fills in the names alone and leaves the vectors at zero.
struct Heard {
    std::string own, other;
    Vec2 point{0}, normal{0}, relativeVelocity{0};
};
std::vector<Heard> g_contacts, g_triggers;

class Listener : public Component {
public:
    void OnContact(const Contact& contact) override {
        g_contacts.push_back({GetObject().Name(), contact.other.GetObject().Name(), contact.point, contact.normal,
                              contact.relativeVelocity});
    }
    void OnTrigger(const Trigger& trigger) override {
        g_triggers.push_back({GetObject().Name(), trigger.other.GetObject().Name()});
    }
    FIELDS_AFTER(Component)
};
COMPONENT(Listener)

// Whatever touches it first takes it; nobody else may. Some cans go, some only stop looking.
class FuelCan : public Component {
public:
    bool m_goes = true;
    int m_taken = 0;
    void OnTrigger(const Trigger&) override {
        // Counted before anything is switched off, so a second call would show up as 2.
        ++m_taken;
        // Without its collider the can touches nobody any more. Without its component it just
        // stops hearing, while the collider goes on reporting to whoever touches it.
        if (m_goes)
            Find<CircleCollider>()->SetEnabled(false);
        else
            SetEnabled(false);
    }
    FIELDS_AFTER(Component, m_goes)
};
COMPONENT(FuelCan)

class ReportTest : public PhysicsScene {
protected:
    std::vector<Heard> Contacts() {
        g_contacts.clear();
        Run(0.02);
        return g_contacts;
    }
    std::vector<std::string> Triggers() {
        g_triggers.clear();
        Run(0.02);
        std::vector<std::string> pairs;
        for (const Heard& heard : g_triggers) pairs.push_back(heard.own + " " + heard.other);
        return pairs;
    }
};

using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(ReportTest, ARestingWheelReportsTheGroundOnceEachStep) {
    // It lies in a kink, on two edges of one line.
    Make(
        "<object name='Ground'><EdgeCollider points='-5,1 0,0 5,1'/><Listener/></object>"
        "<object name='Wheel' at='0 0.52 0'><Body canSleep='true'/><CircleCollider/><Listener/></object>");
    // Time to settle and, as the body may, to fall asleep; the reports have to come all the same.
    Run(5);
    const std::vector<Heard> heard = Contacts();
    ASSERT_EQ(heard.size(), 2u);
    EXPECT_EQ(heard[0].own, "Ground");
    EXPECT_EQ(heard[1].own, "Wheel");
    EXPECT_GT(heard[1].normal.y, 0.9f);   // out of the ground, towards the wheel
    EXPECT_LT(heard[0].normal.y, -0.9f);  // and the other way round
    // The edges rise by 0.2 per metre. A wheel of radius 0.5 then rests with its centre at 0.5 *
    // sqrt(1.04) = 0.51 and touches them at 0.51 - 0.5 * 0.98 = 0.02.
    EXPECT_NEAR(heard[1].point.y, 0.02f, 0.05);
}

TEST_F(ReportTest, AnImpactHasTheSpeedFromBeforeTheStep) {
    Make(
        "<object name='Wall' at='0 0 0'><BoxCollider size='1 20'/></object>"
        "<object name='Ball' at='-2 0 0'><Body gravityScale='0'/><CircleCollider/><Listener/></object>");
    GetBody("Ball").SetVelocity({10, 0});
    // Steps until the ball hears of the wall, so the list holds the first step of the impact. The
    // wall has no listener, which makes entry 0 the ball's.
    std::vector<Heard> heard;
    while (heard.empty()) heard = Contacts();
    EXPECT_NEAR(heard[0].relativeVelocity.x, -10, 1e-3);  // the other's - own
    EXPECT_LT(std::abs(GetBody("Ball").Velocity().x), 1);
}

TEST_F(ReportTest, TriggersReportEachStepAndBothSidesHearIt) {
    Make(
        "<object name='Water' at='0 -2 0'><BoxCollider size='4 4' isTrigger='true'/><Listener/></object>"
        "<object name='Wheel' at='0 -1 0'><Body gravityScale='0'/><CircleCollider/><Listener/></object>");
    Run(0.1);
    EXPECT_THAT(Triggers(), ElementsAre("Water Wheel", "Wheel Water"));
    // Asked a second time because a report on entry alone would leave this list empty.
    EXPECT_THAT(Triggers(), ElementsAre("Water Wheel", "Wheel Water"));
    // The centre at -2 plus half the height of 4.
    EXPECT_EQ(Get<BoxCollider>("Water").Bounds().high.y, 0);
    GetBody("Wheel").SetPosition({9, 0});
    EXPECT_THAT(Triggers(), IsEmpty());
}

TEST_F(ReportTest, AColliderBelowABodyReportsToBoth) {
    Make(
        "<object name='Shell'><Body gravityScale='0'/><Listener/>"
        "  <object name='Bumper' at='2 0 0'><CircleCollider/><Listener/></object></object>"
        "<object name='Post' at='2.4 0 0'><CircleCollider/></object>");
    Run(0.02);
    std::vector<std::string> ears;
    for (const Heard& heard : Contacts()) ears.push_back(heard.own);
    // The collider's own object hears it first, then the object that carries the body.
    EXPECT_THAT(ears, ElementsAre("Bumper", "Shell"));
}

TEST_F(ReportTest, FrozenBodiesAndMagnetsReportWhenAskedTo) {
    Make(
        "<object name='Ground'><EdgeCollider points='-5,0 5,0'/></object>"
        "<object name='Shell' at='0 0.49 0'><Body kind='Kinematic'/><CircleCollider "
        "reportsUnmovable='true'/><Listener/></object>"
        "<object name='Magnet' at='0 9 0'><CircleCollider radius='3' isTrigger='true' "
        "reportsUnmovable='true'/><Listener/></object>"
        "<object name='Coin' at='2 9 0'><CircleCollider isTrigger='true'/><Listener/></object>");
    Run(0.1);
    const std::vector<Heard> heard = Contacts();
    ASSERT_EQ(heard.size(), 1u);
    EXPECT_NEAR(heard[0].normal.y, 1, 1e-3);
    EXPECT_THAT(Triggers(), ElementsAre("Magnet Coin", "Coin Magnet"));
    // Now 5 m from the coin instead of 2, beyond the magnet's radius of 3.
    m_world.FindObject("Magnet")->SetPosition({-3, 9, 0});
    EXPECT_THAT(Triggers(), IsEmpty());
    // Nothing else in the scene changes, so the silence that follows comes from this flag.
    Get<CircleCollider>("Shell").SetReportsUnmovable(false);
    EXPECT_THAT(Contacts(), IsEmpty());
}

TEST_F(ReportTest, FiveCollidersTakeOneFuelCan) {
    std::string truck;
    for (int i = 0; i < 5; ++i) truck += "<CircleCollider radius='1'/>";
    Make(
        "<object name='Gone'><CircleCollider isTrigger='true'/><FuelCan/></object>"
        "<object name='Stays' at='9 0 0'><CircleCollider isTrigger='true'/><FuelCan goes='false'/></object>"
        "<object name='Truck'><Body gravityScale='0'/><Listener/>" +
        truck + "</object>");
    EXPECT_THAT(Triggers(), IsEmpty());  // the can was gone before the truck heard of it
    GetBody("Truck").SetPosition({9, 0});
    // One report for each of the truck's colliders, since this can keeps its own collider.
    EXPECT_THAT(Triggers(), testing::SizeIs(5));
    EXPECT_EQ(Get<FuelCan>("Gone").m_taken, 1);
    EXPECT_EQ(Get<FuelCan>("Stays").m_taken, 1);
}

}  // namespace
