/*
 * Carries the fields of enabled joint components into joints of the Box2D solver. Enabling puts a
 * component on the PhysicsWorld's list and calls Prepare, which the world calls again before every
 * step; Prepare drops, makes or keeps the solver's joint and then lets Update write the fields
 * into it. So the setters of the single kinds of joint only store a value, and the next Prepare
 * brings it over. While the tie can't exist, m_joint is null and the getters that read it answer
 * 0. Make decides which body is Box2D's A and which is B; anchors, axes and signs follow from that
 * choice.
 */
#include "engine/physics/Joint.h"

#include <algorithm>

#include "engine/physics/inside/PhysicsWorld.h"

COMPONENT(WheelJoint)
COMPONENT(HingeJoint)
COMPONENT(SpringJoint)
COMPONENT(SliderJoint)

namespace {

// Box2D fixes anchors, axes and reference angles when a joint is made. Ours
// move, every step for doors and catapults, and a joint that is made anew
// forgets its reaction force. So we write them into the living joint.
template <class T>
struct Open : T {
    // Named through Open, the protected member is within reach, yet the pointer belongs to T,
    // where the member is declared. So it works on the plain T that Box2D made, without a cast.
    static constexpr auto k_anchorA = &Open::m_localAnchorA;
    static constexpr auto k_anchorB = &Open::m_localAnchorB;
};
template <class T>
struct OpenAngle : T {
    static constexpr auto k_reference = &OpenAngle::m_referenceAngle;
};
template <class T>
struct OpenAxis : T {
    static constexpr auto k_x = &OpenAxis::m_localXAxisA;
    static constexpr auto k_y = &OpenAxis::m_localYAxisA;
};

template <class T>
void PutAnchors(T& joint, Vec2 a, Vec2 b) {
    joint.*Open<T>::k_anchorA = ToB2(a);
    joint.*Open<T>::k_anchorB = ToB2(b);
}

template <class T>
void PutAxis(T& joint, float degrees) {
    const b2Vec2 axis(std::cos(degrees * k_radians), std::sin(degrees * k_radians));
    joint.*OpenAxis<T>::k_x = axis;
    // Box2D keeps the perpendicular beside the axis, so both must change together. At 90 degrees x
    // is (0, 1) and y is (-1, 0).
    joint.*OpenAxis<T>::k_y = b2Cross(1.0f, axis);
}

// Bodies count their full turns, each for itself: after a reset one may have
// made a turn more than the other. A joint must not unwind that.
template <class T>
void ForgetFullTurns(T& joint, float middle) {
    const float angle = joint.GetBodyB()->GetAngle() - joint.GetBodyA()->GetAngle();
    // Takes off as many whole turns as bring the joint's angle within half a turn of middle. With
    // bodies 380 degrees apart and a middle of 45, (380 - 45) / 360 rounds to 1, the reference
    // becomes 360 and the joint reads 20.
    const float reference = 2 * b2_pi * std::round((angle - middle * k_radians) / (2 * b2_pi));
    joint.*OpenAngle<T>::k_reference = reference;
}

struct Spring {
    float stiffness, damping;
};

// Hz and damping ratio of a mass that hangs on nothing else.
Spring SpringOf(float mass, float frequency, float dampingRatio) {
    // From omega² = stiffness / mass. For 2 kg at 1 Hz omega is 6.28 and the stiffness 79 N/m; a
    // ratio of 1 then gives a damping of 25.
    const float omega = 2 * k_pi * frequency;
    return {mass * omega * omega, 2 * mass * dampingRatio * omega};
}

bool IsLoose(const Body& body) { return body.GetKind() == Body::Kind::Dynamic; }
bool IsUsable(float value) { return IsNumber(value) && value >= 0; }
void CheckMotor(const JointMotor& motor) {
    if (!IsNumber(motor.m_speed) || !IsUsable(motor.m_maxTorque))
        throw TypeError("needs a motor with a speed and a torque of 0 or more");
}

}  // namespace

void Joint::OnEnable() {
    m_physics = &GetWorld().Service<Physics>().Inside();
    m_physics->joints.push_back(this);
    Prepare();
}

void Joint::OnDisable() {
    std::erase(m_physics->joints, this);
    Drop();
}

void Joint::Prepare() {
    Body* own = Find<Body>();
    Body* connected = m_connected.Get();
    if (!own || !connected || own == connected || !own->m_body || !connected->m_body) return Drop();
    // Worked out once and then kept: a joint that is dropped and made again pulls the bodies back
    // to the same two points.
    if (!m_connectedAnchor) m_connectedAnchor = DefaultConnectedAnchor(*own, *connected);
    // Between two frozen bodies, a spring of Box2D's divides by zero and both are nowhere.
    if (!IsLoose(*own) && !IsLoose(*connected)) return Drop();
    if (!m_joint) {
        m_joint = Make(*own, *connected);
        // Box2D doesn't wake bodies for a new joint; a sleeping pair would not feel it.
        own->WakeUp();
        connected->WakeUp();
    }
    // Needed for a joint made just now too: Make leaves anchors, axes, limits and motors to this
    // call.
    Update(*own, *connected);
}

b2Joint* Joint::AddToSolver(b2JointDef& def) {
    def.collideConnected = m_letsCollide;
    // The way back from the solver's joint: when Box2D destroys a body, it takes the joints along
    // and calls SayGoodbye, which finds this component here and clears m_joint.
    def.userData.pointer = reinterpret_cast<uintptr_t>(this);
    return m_physics->solver.CreateJoint(&def);
}

void Joint::Drop() {
    if (!m_joint) return;
    m_joint->GetBodyA()->SetAwake(true);
    m_joint->GetBodyB()->SetAwake(true);
    m_physics->solver.DestroyJoint(m_joint);
    m_joint = nullptr;
}

void Joint::Changed() {
    // m_physics stays set after OnDisable, so only IsRunning keeps a disabled joint out of the
    // solver.
    if (m_physics && IsRunning()) Prepare();
}

Vec2 Joint::DefaultConnectedAnchor(Body& own, Body& connected) const {
    return connected.PointToLocal(own.PointToWorld(m_anchor));
}

void Joint::SetConnected(Body* body) {
    if (m_connected == body) return;
    m_connected = body;
    // Box2D can't give a living joint other bodies, so it is made anew. A connected anchor that is
    // already set stays, now read in the new body's frame.
    if (m_joint) Drop();
    Changed();
}

void Joint::SetAnchor(Vec2 anchor) {
    if (!IsNumber(anchor)) return;
    m_anchor = anchor;
    Changed();
}

Vec2 Joint::ConnectedAnchor() const { return m_connectedAnchor.value_or(Vec2(0)); }

void Joint::SetConnectedAnchor(Vec2 anchor) {
    if (!IsNumber(anchor)) return;
    // Compared before the store. An unset anchor differs from any value, so the first one counts
    // as new.
    const bool isNew = anchor != m_connectedAnchor;
    m_connectedAnchor = anchor;
    Changed();
    // Box2D doesn't notice an anchor written into its joint, so sleeping bodies must be woken by
    // hand. The same anchor set again lets them sleep on.
    if (!isNew || !m_joint) return;
    m_joint->GetBodyA()->SetAwake(true);
    m_joint->GetBodyB()->SetAwake(true);
}

Vec2 Joint::ReactionForce() const { return m_joint ? FromB2(m_joint->GetReactionForce(1 / k_stepSeconds)) : Vec2(0); }

void Joint::CheckFields() const {
    if (IsEnabled() && !m_connected) throw TypeError("is tied to nothing: it needs 'connected'");
    if (!IsNumber(m_anchor) || !IsNumber(m_connectedAnchor.value_or(Vec2(0))))
        throw TypeError("has an anchor that is no number");
}

// --- Wheel

b2Joint* WheelJoint::Make(Body& own, Body& connected) {
    b2WheelJointDef def;
    // The shell is A because Box2D reads the axis in A's frame, and the suspension has to turn
    // with the shell. In the other joints the own body is B.
    def.bodyA = &Inside(own);
    def.bodyB = &Inside(connected);
    return AddToSolver(def);
}

void WheelJoint::Update(Body& own, Body&) {
    auto& joint = *static_cast<b2WheelJoint*>(m_joint);
    PutAnchors(joint, Anchor(), ConnectedAnchor());
    PutAxis(joint, m_suspension.m_angle);
    // Of the shell's mass alone. With the reduced mass, nearly that of the light
    // wheel, the truck lies on its belly.
    const Spring spring = SpringOf(own.Mass(), m_suspension.m_frequency, m_suspension.m_dampingRatio);
    joint.SetStiffness(spring.stiffness);
    joint.SetDamping(spring.damping);
    // Taken as N m, the usual 200 would flip a truck of 2 kg on the spot.
    constexpr float k_torqueUnit = k_pi / 180;
    joint.SetMotorSpeed(m_motor.m_speed * k_radians);
    joint.SetMaxMotorTorque(m_motor.m_maxTorque * k_torqueUnit);
    joint.EnableMotor(m_isMotorOn);
}

void WheelJoint::SetSuspension(const Suspension& suspension) {
    // One bad value refuses the whole suspension, so the old one stays in one piece.
    if (!IsUsable(suspension.m_frequency) || !IsUsable(suspension.m_dampingRatio) || !IsNumber(suspension.m_angle))
        return;
    m_suspension = suspension;
}

void WheelJoint::SetMotor(const JointMotor& motor) {
    if (!IsNumber(motor.m_speed) || !IsUsable(motor.m_maxTorque)) return;
    m_motor = motor;
}

float WheelJoint::Translation() const {
    return m_joint ? static_cast<b2WheelJoint*>(m_joint)->GetJointTranslation() : 0;
}

void WheelJoint::CheckFields() const {
    Joint::CheckFields();
    if (!IsUsable(m_suspension.m_frequency) || !IsUsable(m_suspension.m_dampingRatio))
        throw TypeError("needs a suspension of 0 or more");
    CheckMotor(m_motor);
}

// --- Hinge

b2Joint* HingeJoint::Make(Body& own, Body& connected) {
    b2RevoluteJointDef def;
    // Box2D's angle is B minus A: this order makes it own minus connected.
    def.bodyA = &Inside(connected);
    def.bodyB = &Inside(own);
    return AddToSolver(def);
}

void HingeJoint::Update(Body&, Body&) {
    auto& joint = *static_cast<b2RevoluteJoint*>(m_joint);
    PutAnchors(joint, ConnectedAnchor(), Anchor());
    // Full turns matter only to limits. Without them the reference stays as it is, and Angle may
    // run past 360.
    if (m_hasLimits) ForgetFullTurns(joint, 0.5f * (m_lowerAngle + m_upperAngle));
    joint.SetLimits(m_lowerAngle * k_radians, m_upperAngle * k_radians);
    joint.EnableLimit(m_hasLimits);
    joint.SetMotorSpeed(m_motor.m_speed * k_radians);
    joint.SetMaxMotorTorque(m_motor.m_maxTorque);
    joint.EnableMotor(m_isMotorOn);
}

float HingeJoint::Angle() const {
    return m_joint ? static_cast<b2RevoluteJoint*>(m_joint)->GetJointAngle() * k_degrees : 0;
}

void HingeJoint::SetLimits(float lower, float upper) {
    if (!IsNumber(lower) || !IsNumber(upper)) return;
    // Box2D demands lower <= upper, so limits given the wrong way round are swapped: (30, -10)
    // becomes -10 to 30.
    m_lowerAngle = std::min(lower, upper);
    m_upperAngle = std::max(lower, upper);
    m_hasLimits = true;
}

void HingeJoint::SetMotor(const JointMotor& motor) {
    if (!IsNumber(motor.m_speed) || !IsUsable(motor.m_maxTorque)) return;
    m_motor = motor;
}

void HingeJoint::CheckFields() const {
    Joint::CheckFields();
    // Put as a negation so that a limit that is no number fails too.
    if (!(m_lowerAngle <= m_upperAngle)) throw TypeError("has its lower angle above the upper one");
    CheckMotor(m_motor);
}

// --- Spring

b2Joint* SpringJoint::Make(Body& own, Body& connected) {
    b2DistanceJointDef def;
    def.bodyA = &Inside(connected);
    def.bodyB = &Inside(own);
    def.length = m_distance;
    // With room between the two limits the spring alone acts; were they equal, Box2D would hold a
    // stiff rod.
    def.minLength = 0;
    def.maxLength = b2_maxFloat;
    return AddToSolver(def);
}

void SpringJoint::Update(Body& own, Body& connected) {
    auto& joint = *static_cast<b2DistanceJoint*>(m_joint);
    PutAnchors(joint, ConnectedAnchor(), Anchor());
    // Box2D raises a shorter length to b2_linearSlop by itself. Without the same here, a distance
    // of 0 would differ from GetLength in every step and SetLength would be called each time.
    const float length = std::max(m_distance, b2_linearSlop);
    if (joint.GetLength() != length) joint.SetLength(length);  // which forgets the force
    const auto looseMass = [](const Body& body) { return IsLoose(body) ? body.Mass() : 0; };
    const float a = looseMass(own), b = looseMass(connected);
    // Two loose bodies swing as their reduced mass: 2 kg and 2 kg as 1 kg. A frozen one counts as
    // 0, and the sum is then the loose one's mass. Prepare has seen to it that one is loose.
    const Spring spring = SpringOf(a > 0 && b > 0 ? a * b / (a + b) : a + b, m_frequency, m_dampingRatio);
    joint.SetStiffness(spring.stiffness);
    joint.SetDamping(spring.damping);
}

void SpringJoint::SetFrequency(float hertz) {
    if (IsUsable(hertz)) m_frequency = hertz;
}
void SpringJoint::SetDampingRatio(float ratio) {
    if (IsUsable(ratio)) m_dampingRatio = ratio;
}

void SpringJoint::CheckFields() const {
    Joint::CheckFields();
    if (!IsUsable(m_frequency) || !IsUsable(m_dampingRatio) || !IsUsable(m_distance)) {
        throw TypeError("needs a frequency, a damping ratio and a distance of 0 or more");
    }
}

// --- Slider

b2Joint* SliderJoint::Make(Body& own, Body& connected) {
    b2PrismaticJointDef def;
    def.bodyA = &Inside(connected);
    def.bodyB = &Inside(own);
    return AddToSolver(def);
}

void SliderJoint::Update(Body&, Body&) {
    auto& joint = *static_cast<b2PrismaticJoint*>(m_joint);
    PutAnchors(joint, ConnectedAnchor(), Anchor());
    PutAxis(joint, m_angle);
    // The slider locks the angle between its bodies at the reference. A whole number of turns
    // there keeps the own body parallel to the connected one and unwinds neither.
    ForgetFullTurns(joint, 0);
    joint.SetLimits(m_lowerTranslation, m_upperTranslation);
    joint.EnableLimit(m_hasLimits);
}

float SliderJoint::Translation() const {
    return m_joint ? static_cast<b2PrismaticJoint*>(m_joint)->GetJointTranslation() : 0;
}

void SliderJoint::CheckFields() const {
    Joint::CheckFields();
    if (!(m_lowerTranslation <= m_upperTranslation)) throw TypeError("has its lower limit above the upper one");
}
