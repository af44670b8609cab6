/*
 * Drives a small truck for the tests: each step the driver reads the touch sensors and the two
 * pedals and sets the wheel motors, or turns the shells in the air. What it notes about touches
 * and compression builds up until PutAt clears it. The two functions at the end build the truck
 * from its template and a line of ground to drive on.
 */
#include "TestTruck.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/Collider.h"
#include "engine/scene/Layers.h"

COMPONENT(TouchSensor)
COMPONENT(TestDriver)

namespace {
constexpr float k_forwardSpeed = 1600, k_maxTorque = 200, k_throttleTime = 1;
constexpr float k_airTorque = 5, k_airMaxRotate = 200;
}  // namespace

void TestDriver::OnWake() {
    m_wheels = GetObject().FindAllInChildren<WheelJoint>();
    for (Body* body : GetObject().FindAllInChildren<Body>()) {
        // The offsets are taken as the parts stand on waking, with no turn undone, so the truck
        // has to wake level for PutAt to set it up correctly.
        m_parts.push_back({body, body->Position() - m_near->Position()});
    }
}

bool TestDriver::AreWheelsGrounded() const {
    return std::ranges::any_of(m_wheels,
                               [](WheelJoint* wheel) { return wheel->Connected()->Find<TouchSensor>()->m_isTouching; });
}

void TestDriver::OnStep() {
    // The sensors forget after each step; these flags hold on to a touch until PutAt.
    m_hasBellyTouched |= m_near->Find<TouchSensor>()->m_isTouching || m_far->Find<TouchSensor>()->m_isTouching;
    m_hasMascotTouched |= m_mascot->Find<TouchSensor>()->m_isTouching;

    const bool isDriving = m_gas != m_brake;
    // Grows by 200 * 0.02 / 1 = 4 a step, so full torque takes 50 steps. Letting go, or pressing
    // both pedals, drops it to 0 at once.
    m_torque = isDriving ? std::min(m_torque + k_maxTorque * 0.02f / k_throttleTime, k_maxTorque) : 0;
    for (WheelJoint* wheel : m_wheels) {
        m_deepestCompression = std::max(m_deepestCompression, wheel->Translation());
        const float diameter = 2 * wheel->Connected()->Find<CircleCollider>()->Radius();
        const float speed = (m_gas ? -k_forwardSpeed : 0.85f * k_forwardSpeed) / diameter;
        const float ratio = wheel->Connected()->AngularVelocity() / speed;
        // Full torque up to 95% of the wanted speed, then less and less: a ratio of 0.97 leaves
        // 0.6, and 1 leaves nothing. A wheel that turns the wrong way has a negative ratio and
        // gets the full share.
        const float share = ratio > 1 ? 0 : std::min((1 - ratio) / 0.05f, 1.0f);
        // The motor's target lies ten times higher than the wanted speed, so it is the shrinking
        // torque that holds the wheel back.
        wheel->SetMotor({10 * speed, m_torque * diameter * share});
        wheel->SetMotorOn(isDriving);
    }

    if (!isDriving || AreWheelsGrounded()) return;
    const float spin = m_near->AngularVelocity();
    // Gas turns the truck one way and brake the other; each stops pushing at 200 in its own
    // direction but may still slow a faster spin the other way.
    if (m_gas ? spin >= k_airMaxRotate : spin <= -k_airMaxRotate) return;
    for (Body* shell : {m_near.Get(), m_far.Get()})
        shell->AddTorque((m_gas ? 0.5f : -0.5f) * k_airTorque * shell->Mass());
}

void TestDriver::PutAt(Vec2 position, float degrees) {
    const float c = std::cos(degrees * k_radians), s = std::sin(degrees * k_radians);
    for (const Part& part : m_parts) {
        const Vec2 p = part.position;
        // Turns the offset about the near shell: at 90 degrees a part at (1, 0) goes to (0, 1).
        part.body->SetPose(position + Vec2(c * p.x - s * p.y, s * p.x + c * p.y), degrees);
        part.body->SetVelocity({0, 0});
        part.body->SetAngularVelocity(0);
    }
    m_torque = 0;
    m_hasBellyTouched = m_hasMascotTouched = false;
    m_deepestCompression = 0;
}

Object& MakeTestTruck(Vec2 position) {
    const std::string file = AssetFolder() + "/../tests/engine/physics/TestTruck.xml";
    const std::unique_ptr<Object> truck = ParseTemplate(ReadText(file), file);
    return Clone(*truck, {.position = Vec3(position, -3.9f)});
}

Object& MakeGround(std::vector<Vec2> points, const char* layer, float friction) {
    Object& ground = Object::Create("Ground");
    ground.SetLayer(LayerNumber(layer));
    ground.Add<EdgeCollider>([&](EdgeCollider& line) {
        line.SetPoints(std::move(points));
        line.SetMaterial(std::make_shared<PhysicsMaterial>(PhysicsMaterial{friction}));
    });
    return ground;
}
