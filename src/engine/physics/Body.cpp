// The object shows where the body is, and either may be written. A body thus
// remembers what its object last showed: what differs was written by code. It
// also remembers the object's local pose, which tells a move of its own (go
// exactly there) from a parent's (be carried along by as much).
#include "engine/physics/Body.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/physics/inside/PhysicsWorld.h"

COMPONENT(Body)

namespace {

// Less is rounding: an object written only in depth must not drag its body
// from its simulated to its drawn place. What adds up is noticed later.
constexpr float k_smallestMove = 0.001f;  // metres
constexpr float k_smallestTurn = 0.01f;   // degrees

// Counterclockwise for positive degrees: (1, 0) turned by 90 becomes (0, 1).
Vec2 Turn(Vec2 v, float degrees) {
    const float c = std::cos(degrees * k_radians), s = std::sin(degrees * k_radians);
    return {c * v.x - s * v.y, s * v.x + c * v.y};
}

b2BodyType TypeOf(Body::Kind kind) {
    return kind == Body::Kind::Dynamic     ? b2_dynamicBody
           : kind == Body::Kind::Kinematic ? b2_kinematicBody
                                           : b2_staticBody;
}

}  // namespace

// --- Life

void Body::OnWake() {
    m_physics = &GetWorld().Service<Physics>().Inside();
    b2BodyDef def;
    def.type = TypeOf(m_kind);
    // Stays out of the simulation until OnEnable has put it where its object is.
    def.enabled = false;
    def.linearDamping = m_drag;
    def.angularDamping = m_angularDrag;
    def.gravityScale = m_gravityScale;
    def.fixedRotation = m_keepsAngle;
    def.allowSleep = m_canSleep;
    def.bullet = m_isContinuous;
    m_body = m_physics->solver.CreateBody(&def);
    MoveTo(ReadObject());
    m_physics->bodies.push_back(this);
    m_physics->areBodiesUnsorted = true;
    TakeColliders();
    // Comes after TakeColliders, for the inertia and the centre are summed up from m_colliders.
    Weigh();
}

void Body::OnEnable() {
    Pose pose = ReadObject();
    // The object's rotation knows no full turns, the body's angle does: at 370 degrees in the
    // body, 10 in the object is taken as 370, so that the angle doesn't jump.
    pose.angle = NearestTurn(pose.angle, Simulated().angle);
    Remember();
    // Moved before it is enabled, so that Box2D enters its shapes at the new place and finds no
    // contacts at the old one.
    MoveTo(pose);
    m_poseBefore = pose;
    m_body->SetEnabled(true);
    m_body->SetAwake(true);
}

void Body::OnDisable() {
    m_body->SetEnabled(false);
    // With only the component switched off, the body keeps its velocity and goes on with it once
    // enabled again. When the object itself is inactive, it starts from rest.
    if (GetObject().IsActiveInHierarchy()) return;
    Stop();
}

void Body::OnDestroy() {
    // Goes over a copy, as Attach may change m_colliders meanwhile. The colliders must find their
    // next body, or none, before DestroyBody, which takes all fixtures left on the body with it.
    for (Collider* collider : std::vector<Collider*>(m_colliders)) {
        collider->Attach(collider->IsGone() ? nullptr : collider->GetObject().FindInParents<Body>());
    }
    std::erase(m_physics->bodies, this);
    m_physics->solver.DestroyBody(m_body);
    m_body = nullptr;
}

void Body::OnParentChanged() { m_physics->areBodiesUnsorted = true; }

void Body::TakeColliders() {
    for (Collider* collider : GetObject().FindAllInChildren<Collider>(Inactive::Include)) {
        // A collider below a nearer body belongs to that one, and one without m_physics is passed
        // over.
        if (collider->m_physics && collider->GetObject().FindInParents<Body>() == this) collider->Attach(this);
    }
}

void Body::CheckFields() const {
    if (!IsNumber(m_mass) || m_mass <= 0) throw TypeError("needs a mass above 0");
    if (m_inertia && (!IsNumber(*m_inertia) || *m_inertia <= 0)) throw TypeError("needs an inertia above 0");
    if (m_centreOfMass && !IsNumber(*m_centreOfMass)) throw TypeError("has a centre of mass that is no number");
    // Written as !(x >= 0) rather than x < 0 to refuse NaN as well, with which every comparison is
    // false.
    if (!(m_drag >= 0) || !(m_angularDrag >= 0)) throw TypeError("can't have a drag below 0");
    if (!IsNumber(m_drag) || !IsNumber(m_angularDrag) || !IsNumber(m_gravityScale))
        throw TypeError("has a value that is no number");
}

// --- Pose

Body::Pose Body::ReadObject() const {
    const Vec3 position = GetObject().Position();
    return {{position.x, position.y}, FlatAngle(GetObject().Rotation())};
}

Body::Pose Body::Simulated() const {
    // While it runs, the solver's pose counts, which may differ from what the object shows.
    // Otherwise the object's pose counts, with the body's full turns kept in the angle.
    if (m_body && IsRunning()) return {FromB2(m_body->GetPosition()), m_body->GetAngle() * k_degrees};
    Pose pose = ReadObject();
    if (m_body) pose.angle = NearestTurn(pose.angle, m_body->GetAngle() * k_degrees);
    return pose;
}

void Body::Remember() {
    const Object& object = GetObject();
    const Quat rotation = object.Rotation();
    const Pose pose = ReadObject();
    m_shown = pose;
    m_shownLocally = object.LocalPosition();
    m_turnedLocally = object.LocalRotation();
    m_depth = object.Position().z;
    const bool isFlat = std::abs(rotation.x) + std::abs(rotation.y) < 1e-5f;
    // What is left of the rotation without its turn about z; Show puts the new turn in front of it
    // again. A flat object gets the exact identity, so that rounding can't build up to a tilt.
    m_tilt = isFlat ? Quat(1, 0, 0, 0) : AboutZ(-pose.angle) * rotation;
}

void Body::MoveTo(const Pose& pose) {
    if (!IsNumber(pose.position) || !IsNumber(pose.angle)) {
        LogWarning("'" + GetObject().Path() + "' can't be put where there is no number", this);
        return;
    }
    m_body->SetTransform(ToB2(pose.position), pose.angle * k_radians);
    // SetTransform wakes nobody. A sleeping crate would stay in the air when the platform under it
    // is moved away, so a body that isn't dynamic wakes whatever has a contact with it.
    if (m_kind == Kind::Dynamic) return m_body->SetAwake(true);
    for (b2ContactEdge* edge = m_body->GetContactList(); edge; edge = edge->next) edge->other->SetAwake(true);
}

void Body::Show(const Pose& pose) {
    m_shown = pose;
    Object& object = GetObject();
    // m_shown is already the new pose here, so an OnMoved that comes of this write finds no way to
    // go. The local pose can only be read afterwards, as it depends on the parent.
    object.SetPose({pose.position, m_depth}, AboutZ(pose.angle) * m_tilt);
    m_shownLocally = object.LocalPosition();
    m_turnedLocally = object.LocalRotation();
    m_isShownStale = false;
}

void Body::SetPose(Vec2 position, float degrees) {
    const Pose pose{position, degrees};
    if (m_body) MoveTo(pose);
    if (!IsNumber(position) || !IsNumber(degrees)) return;
    // OnMoved takes nothing over while the body isn't running, so depth and tilt may be out of
    // date; Show needs the current ones.
    if (!IsRunning()) Remember();
    m_poseBefore = pose;
    Show(pose);
}

void Body::OnMoved() {
    if (!m_body || !IsRunning()) return;  // taken over when it is simulated again
    if (m_physics->isPosing) {
        m_isShownStale = true;
        return;
    }
    const Pose was = m_shown;
    // An unchanged local pose means that a parent has moved. This must be compared before Remember
    // overwrites both local values.
    const bool isOwnMove =
        GetObject().LocalPosition() != m_shownLocally || GetObject().LocalRotation() != m_turnedLocally;
    Remember();
    const Vec2 way = m_shown.position - was.position;
    // Brings the difference to the short way round: from 179 to -179 degrees is a turn of 2, not
    // of -358.
    const float turn = NearestTurn(m_shown.angle - was.angle, 0);
    if (std::abs(way.x) + std::abs(way.y) < k_smallestMove && std::abs(turn) < k_smallestTurn) {
        // Goes back to the old pose so that small steps add up: of three moves by 0.0004 m, the
        // third is seen as 0.0012 and taken over.
        m_shown = was;
        return;
    }
    Pose pose = Simulated();
    // Carried along, the body keeps its distance from the drawn place, turned with the parent.
    // Shown at (10, 0) but simulated at (10.5, 0), and then shown at (0, 10) after a quarter turn,
    // it goes to (0, 10.5).
    if (isOwnMove)
        pose = {m_shown.position, NearestTurn(m_shown.angle, pose.angle)};
    else
        pose = {m_shown.position + Turn(pose.position - was.position, turn), pose.angle + turn};
    MoveTo(pose);
    m_poseBefore = pose;
}

Vec2 Body::Position() const { return Simulated().position; }
float Body::Angle() const { return Simulated().angle; }

Vec2 Body::PointToWorld(Vec2 point) const {
    const Pose pose = Simulated();
    return pose.position + Turn(point, pose.angle);
}
// Undoes PointToWorld, so it takes the position off first and turns back after. For a body at (3,
// 0) turned by 90 degrees, the point (3, 2) is (2, 0). The object's scale plays no part in either.
Vec2 Body::PointToLocal(Vec2 point) const {
    const Pose pose = Simulated();
    return Turn(point - pose.position, -pose.angle);
}
Vec2 Body::DirectionToWorld(Vec2 direction) const { return Turn(direction, Angle()); }

// --- Motion

Vec2 Body::Velocity() const { return m_body ? FromB2(m_body->GetLinearVelocity()) : Vec2(0); }
void Body::SetVelocity(Vec2 velocity) {
    if (m_body && IsNumber(velocity)) m_body->SetLinearVelocity(ToB2(velocity));
}
float Body::AngularVelocity() const { return m_body ? m_body->GetAngularVelocity() * k_degrees : 0; }
void Body::SetAngularVelocity(float degreesPerSecond) {
    if (m_body && IsNumber(degreesPerSecond)) m_body->SetAngularVelocity(degreesPerSecond * k_radians);
}

// Zero velocities don't wake a sleeping body.
void Body::Stop() {
    SetVelocity({0, 0});
    SetAngularVelocity(0);
}
Vec2 Body::VelocityAt(Vec2 worldPoint) const {
    return m_body ? FromB2(m_body->GetLinearVelocityFromWorldPoint(ToB2(worldPoint))) : Vec2(0);
}
void Body::AddForce(Vec2 newtons) {
    // The last argument says whether to wake the body. A force of zero, given in every frame, thus
    // lets it fall asleep; an impulse below wakes it in any case.
    if (m_body && IsNumber(newtons)) m_body->ApplyForceToCenter(ToB2(newtons), newtons != Vec2(0));
}
void Body::AddForceAt(Vec2 newtons, Vec2 worldPoint) {
    if (!m_body || !IsNumber(newtons) || !IsNumber(worldPoint)) return;
    m_body->ApplyForce(ToB2(newtons), ToB2(worldPoint), newtons != Vec2(0));
}
void Body::AddTorque(float newtonMetres) {
    if (m_body && IsNumber(newtonMetres)) m_body->ApplyTorque(newtonMetres, newtonMetres != 0);
}
void Body::AddImpulse(Vec2 newtonSeconds) {
    if (m_body && IsNumber(newtonSeconds)) m_body->ApplyLinearImpulseToCenter(ToB2(newtonSeconds), true);
}

// --- What it is

// The mass is ours, the centre too where one is set; the colliders give the
// inertia, as if they were cut from a plate of that mass. Box2D forgets all
// three whenever a body changes its type or loses a fixture.
void Body::Weigh() {
    if (!m_body || m_kind != Kind::Dynamic) return;
    b2MassData plate{0, {0, 0}, 0};
    for (const Collider* collider : m_colliders) {
        // Triggers weigh nothing, so they move neither the centre nor the inertia.
        if (collider->IsTrigger()) continue;
        const b2MassData& area = collider->Shapes().area;
        plate.center += area.mass * area.center;
        plate.mass += area.mass;
        plate.I += area.I;
    }
    b2MassData data{m_mass, {0, 0}, 0.1f * m_mass};  // without any shape, that of a ball of half a metre
    if (plate.mass > 0) {
        data.center = 1 / plate.mass * plate.center;
        // The sum is about the body's origin; taking off mass times squared distance leaves that
        // about the centre, which is then scaled from area to kilograms. A plate of 2 by 1 m
        // centred at (3, 0) has 18.83 - 2 * 9 = 0.83, and at 120 kg an inertia of 50.
        data.I = (plate.I - plate.mass * data.center.LengthSquared()) * m_mass / plate.mass;
    }
    if (m_inertia) data.I = *m_inertia;
    if (m_centreOfMass) data.center = ToB2(*m_centreOfMass);

    // Box2D wants it about the body's origin, takes that off again, and aborts
    // when rounding has eaten the rest.
    const float own = std::max(data.I, 1e-9f);
    // With 1000 kg centred 100 m off, this is 10,000,000, where floats are 1 apart: an own inertia
    // of 0.3 would vanish in the sum. The loop then raises the sum until something is left after
    // the subtraction.
    const float shift = data.mass * b2Dot(data.center, data.center);
    data.I = own + shift;
    while (data.I - shift <= 0) data.I *= 1.000001f;
    m_body->SetMassData(&data);
}

void Body::SetKind(Kind kind) {
    if (m_kind == kind) return;  // Box2D would drop all contacts
    // Set before Weigh, which reads it and does nothing unless the body is dynamic.
    m_kind = kind;
    if (!m_body) return;
    m_body->SetType(TypeOf(kind));
    Weigh();
    m_body->SetAwake(true);
}

void Body::SetMass(float kilograms) {
    if (!IsNumber(kilograms) || kilograms <= 0) {
        LogWarning("'" + GetObject().Path() + "' can't weigh " + std::to_string(kilograms) + " kg; it keeps its mass",
                   this);
        return;
    }
    m_mass = kilograms;
    // An inertia from the colliders grows with the mass, twice the mass giving twice as much; one
    // that was set stays as it is.
    Weigh();
}

Vec2 Body::CentreOfMass() const {
    if (m_centreOfMass) return *m_centreOfMass;
    return m_body ? FromB2(m_body->GetLocalCenter()) : Vec2(0);
}
void Body::SetCentreOfMass(std::optional<Vec2> centre) {
    if (centre && !IsNumber(*centre)) return;
    // Without a value, the centre comes from the colliders again.
    m_centreOfMass = centre;
    Weigh();
}
void Body::SetGravityScale(float scale) {
    if (!IsNumber(scale)) return;
    m_gravityScale = scale;
    if (!m_body) return;
    m_body->SetGravityScale(scale);
    // A sleeping body would not notice its new gravity and stay where it rests.
    m_body->SetAwake(true);
}
void Body::SetDrag(float drag) {
    if (!IsNumber(drag)) return;
    // A drag below 0 becomes 0 here, while CheckFields throws for one in the fields.
    m_drag = std::max(drag, 0.0f);
    if (m_body) m_body->SetLinearDamping(m_drag);
}
void Body::SetAngularDrag(float drag) {
    if (!IsNumber(drag)) return;
    m_angularDrag = std::max(drag, 0.0f);
    if (m_body) m_body->SetAngularDamping(m_angularDrag);
}
void Body::SetContinuous(bool isContinuous) {
    m_isContinuous = isContinuous;
    if (m_body) m_body->SetBullet(isContinuous);
}
void Body::SetCanSleep(bool canSleep) {
    m_canSleep = canSleep;
    // Forbidding sleep also wakes a body that is asleep.
    if (m_body) m_body->SetSleepingAllowed(canSleep);
}
void Body::WakeUp() {
    if (m_body) m_body->SetAwake(true);
}
