/*
 * Runs a prop of the track through its life: waiting, woken, primed, broken or exploded, and back
 * again by ResetProp. Set-up happens once, on the first call that needs it, and prepares debris,
 * effects, blast and wind in advance, so that later changes mostly switch parts on and off. OnStep
 * drives the fuse and the breaking timer. The state flags are shared: EnableRendering and
 * EnablePhysics read them to choose between whole, primed and broken parts, so a flag must change
 * before those are called.
 */
#include "game/track/props/PropObject.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/audio/AudioSource.h"
#include "engine/base/Random.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Effector.h"
#include "engine/physics/Physics.h"
#include "engine/render/Gfx.h"
#include "engine/render/ParticleSystem.h"
#include "foundation/EventRouter.h"
#include "game/presentation/GameCamera.h"
#include "game/presentation/Scenery.h"
#include "game/presentation/TouchLook.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/CollisionDetector.h"
#include "game/vehicle/TruckController.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(PropObject)

namespace {

// Taking a step from infinity leaves infinity, so a break timer at this value never runs out.
constexpr float k_never = std::numeric_limits<float>::infinity();
constexpr float k_antennaWindForceScale = 0.002f;  // or a breeze tears the mascot off
constexpr float k_debrisVelocityScale = 0.6f;
constexpr float k_tornadoTop = 4;    // metres of wind above its reach
constexpr float k_bladeSpeed = 500;  // degrees a second in a breeze of 1

void SetCollider(const Ref<Collider>& collider, bool isEnabled) {
    if (collider) collider->SetEnabled(isEnabled);
}

}  // namespace

// --- Set-up

void PropObject::OnWake() {
    // On low quality the low set takes the place of the normal one, so the code further on deals
    // with one set of names.
    m_lowPower = Gfx::QualityLevel() <= 0;
    const Ref<ParticleSystem>& unused = m_lowPower ? m_particlesWindRoot : m_particlesWindRootLow;
    if (unused) unused->GetObject().SetActive(false);
    if (!m_lowPower) return;
    m_particlesWindRoot = m_particlesWindRootLow;
    m_particlesWindRings = m_particlesWindRingsLow;
    m_particlesWindSquibs = m_particlesWindSquibsLow;
}

// Returns whether the prop can be used. It waits for the first call instead of running in OnWake,
// because the level sets the lane and the record's values after cloning.
bool PropObject::SetUp() {
    if (m_isSetUp) return !m_isUnusable;
    m_isSetUp = true;
    // Without a main object nothing else can work; the result is remembered, so the warning comes
    // once.
    if (!m_master) {
        VorlaLoggingController::LogWarning("[PropObject] Missing Master object on " + GetObject().Name());
        m_isUnusable = true;
        SetEnabled(false);
        return false;
    }
    // Start places are local, for ResetProp. They are taken before SortParts switches debris on
    // and before blast and wind objects are added.
    GetObject().EachInTree(Inactive::Skip, [&](Object& object) {
        m_startPlaces.push_back({&object, object.LocalPosition(), object.LocalRotation()});
        return true;
    });
    SortParts();
    m_audio = Find<AudioSource>();
    if (m_audio) {
        // With a range of 0.2 and a random value of 0.5, a pitch of 1 becomes 0.9, so equal props
        // do not sound alike.
        m_audio->SetPitch(m_audio->Pitch() * (1 - TheRandom().Float() * m_audioPitchRange));
        m_audio->SetVolume(m_audio->Volume() * (1 - TheRandom().Float() * m_audioVolumeRange));
    }
    m_rigidbody = m_master->Find<Body>();
    // Held still until Wake lets it go; a static prop is never let go.
    if (m_rigidbody && (m_waitForTrigger || m_static)) m_rigidbody->SetKinematic(true);
    MakeTriggerLine();
    MakeDetector();
    if (!IsPlayers()) SetCollider(m_colliderEffectorSnow, false);
    if (m_explodes) MakeBlast();
    if (m_windType != WindType::None) MakeWind();
    // Has to follow MakeWind, as it also sets the layers of the wind areas made there.
    SetCollisionLayers();
    m_breakTime = k_never;
    return true;
}

void PropObject::SortParts() {
    for (Object* child : GetObject().Children()) {
        // Debris is kept out of the main lists, because it is shown and simulated exactly when the
        // main parts are not.
        if (child == m_debrisGroup) continue;
        if (Body* body = child->Find<Body>()) m_masterRigidbodies.push_back(body);
        for (MeshRenderer* renderer : child->FindAllInChildren<MeshRenderer>()) {
            // The primed look is told apart only by "Primed" in the object's name, and starts
            // hidden.
            const bool isPrimedLook = renderer->GetObject().Name().find("Primed") != std::string::npos;
            (isPrimedLook ? m_primedMeshRenderers : m_masterMeshRenderers).push_back(renderer);
            if (isPrimedLook) renderer->SetEnabled(false);
        }
        for (TemplateLoader* loader : child->FindAllInChildren<TemplateLoader>())
            m_masterTemplateLoaders.push_back(loader);
    }
    if (!m_debrisGroup) return;
    for (Object* piece : m_debrisGroup->Children()) {
        Body* body = piece->Find<Body>();
        // The offset is kept in the main object's space, so the pieces can be laid out wherever
        // that object has moved or turned.
        m_debris.push_back({piece, body, m_master->PointToLocal(piece->Position())});
        if (body) body->SetEnabled(false);
        for (MeshRenderer* renderer : piece->FindAllInChildren<MeshRenderer>(Inactive::Include)) {
            renderer->SetEnabled(false);
            m_debrisMeshRenderers.push_back(renderer);
        }
        // The piece itself is active while its body and renderers are off, so breaking only has to
        // enable those.
        piece->SetActive(true);
    }
}

void PropObject::MakeTriggerLine() {
    constexpr float k_halfHeight = 500;  // nobody jumps over it
    m_triggerCollider = Find<EdgeCollider>();
    if (m_waitForTrigger && !m_triggerCollider) m_triggerCollider = &GetObject().Add<EdgeCollider>();
    if (!m_triggerCollider) return;
    const auto local = [&](float y) {
        // The offset is taken in world space and then made local, so the line stands upright even
        // if the prop is turned. A distance of -10 puts it 10 before the prop.
        return Vec2(GetObject().PointToLocal(GetObject().Position() + Vec3(m_triggerDistance, y, 0)));
    };
    m_triggerCollider->SetTrigger(true);
    m_triggerCollider->SetPoints({local(k_halfHeight), local(-k_halfHeight)});
}

void PropObject::MakeDetector() {
    // A detector is added only if something will ask it: breaking, exploding or a sound.
    if (!m_breakable && !m_explodes && m_collisionSounds.empty() && m_landingSounds.empty()) return;
    m_collisionDetector = &m_master->Add<CollisionDetector>();
    if (!m_breakable) return;
    // Effects are made now and only moved and played later, so nothing is created at the moment of
    // impact.
    m_breakPrimedEffectInstance = MakeEffect(m_breakPrimedEffect, nullptr, m_master->Position(), m_master->Rotation());
    m_breakEffectInstance = MakeEffect(m_breakEffect, nullptr, m_master->Position(), m_master->Rotation());
}

// Blast and deadly area start where the prop is, and move to its main body when it goes off.
void PropObject::MakeBlast() {
    const std::string lane = LaneWord();
    const auto makeArea = [&](const char* name, float radius) -> Object& {
        Object& area = Object::Create(name, {.parent = &GetObject()});
        area.SetLayer(LayerNumber(lane + " Only"));
        area.Add<CircleCollider>([&](CircleCollider& circle) {
            circle.SetTrigger(true);
            circle.SetRadius(radius);
            // Off until SwitchBlast turns it on, or the area would act from the start.
            circle.SetEnabled(false);
        });
        return area;
    };
    Object& blast = makeArea("PointEffector", m_blastRadius);
    m_pointEffectorCollider = blast.Find<CircleCollider>();
    m_pointEffector = &blast.Add<PointEffector>([&](PointEffector& effector) {
        effector.SetEnabled(false);
        effector.m_force = m_blastForceScale * m_blastForce;
        // The blast reaches the prop's own lane and loose debris, so it does not push the truck in
        // the other lane.
        effector.SetLayers(LayerBit(LayerNumber(lane + " Only")) | LayerBit(LayerNumber(lane + " Near")) |
                           LayerBit(LayerNumber(lane + " Far")) | LayerBit(LayerNumber("Debris")));
    });
    // The deadly area exists only in the player's lane; elsewhere m_deathTrigger stays empty and
    // is tested before use.
    if (m_explosionKillsPlayer && IsPlayers()) {
        Object& deadly = makeArea("DeathTrigger", m_killRange);
        deadly.SetTag("ExplosionDeathTrigger");
        m_deathTrigger = deadly.Find<CircleCollider>();
    }
    m_explosionEffectInstance = MakeEffect(m_explosionEffect, nullptr, m_master->Position());
    m_fuseEffectInstance = MakeEffect(m_fuseEffect, nullptr, m_master->Position());
}

void PropObject::MakeWind() {
    if (m_areaEffectorDefault) {
        Object& area = m_areaEffectorDefault->GetObject();
        m_colliderDefault = area.Find<BoxCollider>();
        if (m_colliderDefault) {
            Vec2 size = m_colliderDefault->Size(), offset = m_colliderDefault->Offset();
            // A tornado's box grows upwards and is at least 4 high. A fan's grows along negative
            // x: a distance of 10 gives a width of 10 centred on -5, so it runs from -10 to 0.
            if (m_windType == WindType::Tornado) {
                size.y = std::max(m_windDistance + k_tornadoTop, k_tornadoTop);
                offset.y = 0.5f * m_windDistance;
            } else {
                size.x = m_windDistance;
                offset.x = -0.5f * m_windDistance;
            }
            m_colliderDefault->SetSize(size);
            m_colliderDefault->SetOffset(offset);
        }
        // Scenery, truck and antenna each need their own force, so the area is copied twice. The
        // box is sized beforehand, so that the copies get the same size.
        const auto copy = [&](const char* name, Ref<AreaEffector>& effector, Ref<BoxCollider>& box) {
            Object& made = Clone(
                area,
                {.parent = area.Parent(), .position = area.Position(), .rotation = area.Rotation(), .name = name});
            effector = made.Find<AreaEffector>();
            box = made.Find<BoxCollider>();
        };
        copy("TruckWind", m_areaEffectorTruck, m_colliderTruck);
        copy("AntennaWind", m_areaEffectorAntenna, m_colliderAntenna);
        ApplyForces();
    }
    TuneWindParticles();
}

void PropObject::TuneWindParticles() const {
    if (!m_particlesWindRoot) return;
    const bool isFan = m_windType == WindType::Fan;
    const float reach = m_windDistance + (isFan ? 0 : k_tornadoTop);
    if (m_particlesWindRings) {
        // A fan of force 0.4 gives rings a speed of 8; weaker or stronger winds are held between 5
        // and 10.
        const float speed = std::clamp(m_windForce * (isFan ? 20 : 2.5f), 5.0f, 10.0f);
        m_particlesWindRings->m_verticalVelocity = {speed - 1, speed + 1};
        // Rings live just long enough to cross the wind: a reach of 16 at speed 8 takes 2 seconds.
        m_particlesWindRings->m_lifetimeMultiplier = reach / speed;
        // The rate grows with the speed, so the gaps between rings stay the same; low quality
        // makes 60 percent of them.
        m_particlesWindRings->m_rateMultiplier = m_lowPower ? 0.6f * speed : speed;
    }
    if (m_particlesWindSquibs) m_particlesWindSquibs->m_speedMultiplier = reach;
    m_particlesWindRoot->Play();
}

bool PropObject::IsPlayers() const { return m_playerType == PlayerType::Player; }
std::string PropObject::LaneWord() const { return IsPlayers() ? "Player" : "Opponent"; }

// Moves colliders made for the other lane into this one by swapping the word in the layer's name:
// for the player, "Opponent Near" becomes "Player Near". Layers that do not name the other lane
// stay.
void PropObject::SetCollisionLayers() {
    const std::string own = LaneWord(), other = IsPlayers() ? "Opponent" : "Player";
    for (const Collider* collider : GetObject().FindAllInChildren<Collider>(Inactive::Include)) {
        std::string layer = LayerName(collider->GetObject().Layer());
        const size_t at = layer.find(other);
        if (at == layer.npos) continue;
        const int number = LayerNumber(layer.replace(at, other.size(), own));
        // A negative number means that no layer has the new name, and the collider keeps its old
        // one.
        if (number >= 0) collider->GetObject().SetLayer(number);
    }
    const auto bit = [](const std::string& layer) { return LayerBit(LayerNumber(layer)); };
    if (m_areaEffectorDefault) m_areaEffectorDefault->SetLayers(bit(own + " Only"));
    if (m_areaEffectorTruck) m_areaEffectorTruck->SetLayers(bit(own + " Near") | bit(own + " Far"));
    if (m_areaEffectorAntenna) m_areaEffectorAntenna->SetLayers(bit("Antenna " + own));
}

// --- While it lives

void PropObject::OnTrigger(const Trigger& trigger) {
    // A touch before set-up is ignored.
    if (IsTruck(trigger.other) && m_isSetUp) Wake();
}

// Lets a waiting prop go and lights its fuse, whichever apply. Once there is nothing left to do it
// returns early, so another touch changes nothing.
void PropObject::Wake() {
    const bool wakes = m_waitForTrigger && !m_activated;
    const bool primes = m_triggerPrimesExplosion && !m_primed;
    if (!wakes && !primes) return;
    if (m_waitForTrigger) {
        // A static prop counts as activated but stays kinematic.
        if (m_rigidbody) m_rigidbody->SetKinematic(m_static);
        m_activated = true;
    }
    if (m_triggerPrimesExplosion) {
        m_primed = true;
        m_fuseTime = m_fuseTimer;
    }
}

// What falls takes its time: it is let go early for the fast, and late for those who might still stop below it.
void PropObject::LookAhead() {
    const Level* level = Game::Level();
    if (!level) return;
    const TruckController* truck = IsPlayers() ? level->PlayerTruckController() : level->OpponentTruckController();
    if (!truck || !truck->RigidBodyNear()) return;
    // With a trigger time of 0.5, a truck at 100 is taken to be at 110 when it drives at 20, but
    // only at 102.5 when it drives at 5.
    const float soon = truck->PlayerPosition() + truck->RigidBodyNear()->Velocity().x * m_triggerTime;
    if (soon > GetObject().Position().x + m_triggerDistance) Wake();
}

void PropObject::OnStep() {
    if (!SetUp()) return;
    // With a trigger time of 0 or less, only the trigger line can wake it.
    if (m_waitForTrigger && !m_activated && m_triggerTime > 0) LookAhead();
    // A prop that explodes skips the breaking test; it breaks as part of Explode.
    if (m_explodes)
        Burn();
    else if (m_breakable && !m_broken)
        TestBreaking();
    if (m_windType == WindType::Fan && m_fanBlades && !m_exploded) {
        // A wind force of 1 turns the blades at 500 degrees a second, a force of 3 at 1000.
        const float speed = ((m_windForce - 1) * 0.5f + 1) * k_bladeSpeed;
        const float turn = speed * static_cast<float>(World::k_step);
        m_fanBlades->SetLocalRotation(m_fanBlades->LocalRotation() * FromEuler({turn, 0, 0}));
    }
    PlayImpactSound();
}

// Takes an explosive prop one step further: primed by contact if nothing else has done so, then
// the fuse, the explosion, and the blast until its time is over.
void PropObject::Burn() {
    constexpr float k_step = static_cast<float>(World::k_step);
    if (!m_primed) {
        if (!m_collisionDetector || !m_collisionDetector->HasContact()) return;
        m_primed = true;
        m_fuseTime = m_fuseTimer;
    }
    if (m_exploded) {
        if (m_explodeTime <= 0) return;
        m_explodeTime -= k_step;
        // With a step of 0.02 and a duration of 0.05, 0.03 and then 0.01 remain with the blast on,
        // and the third step turns it off.
        SwitchBlast(m_explodeTime > 0);
    } else if (m_fuseTime > 0) {
        m_fuseTime -= k_step;
        if (!m_fuseEffectInstance) return;
        // The fuse effect follows the main object, which may be rolling or falling while it burns.
        m_fuseEffectInstance->GetObject().SetPose(m_master->Position(), m_master->Rotation());
        if (!m_fuseEffectInstance->IsPlaying()) PlayEffect(m_fuseEffectInstance.Get());
    } else {
        Explode();
    }
}

void PropObject::Explode() {
    StopEffect(m_fuseEffectInstance.Get());
    ShowEffect(m_explosionEffectInstance.Get());
    if (m_audio && !m_audio->IsPlaying()) m_audio->Play();
    // The areas are children of the prop, not of its main object, so they must be brought to where
    // that has got to before the blast starts.
    m_pointEffector->GetObject().SetPosition(m_master->Position());
    if (m_deathTrigger) m_deathTrigger->GetObject().SetPosition(m_master->Position());
    // No impact is passed on, so the pieces leave with just the body's own speed and a spin until
    // the blast pushes them.
    BreakProp({0, 0}, 0);
    EventRouter::Global().RouteEvent(FeedbackEventCode::PipeExplode);
    // From now on Burn counts down the blast instead of exploding again.
    m_exploded = true;
    m_explodeTime = m_blastDuration;
}

void PropObject::SwitchBlast(bool isOn) const {
    if (m_pointEffector) m_pointEffector->SetEnabled(isOn);
    if (m_pointEffectorCollider) m_pointEffectorCollider->SetEnabled(isOn);
    if (m_deathTrigger) m_deathTrigger->SetEnabled(isOn);
}

// Breaks the prop by a hard enough hit or, in the other mode, some time after the first contact.
void PropObject::TestBreaking() {
    if (m_breakableMode == BreakableMode::Force) {
        const float force = m_collisionDetector->ImpactForceSquared();
        // Squares are compared to save a root, and the scale applies to the square: a scale of 4
        // asks for twice the impact.
        if (force > m_breakForce * m_breakForce * m_breakForceScale)
            BreakProp(m_collisionDetector->ImpactNormal(), force);
        return;
    }
    if (m_breakTimerScale < 0) return;  // this truck is too light for it
    if (m_breakTime > 0) m_breakTime -= static_cast<float>(World::k_step);
    if (!m_breakPrimed && m_collisionDetector->HasContact()) {
        // Set before EnableRendering, which reads it to swap the normal look for the primed one.
        m_breakPrimed = true;
        // A timer of 2 with a truck scale of 0.5 breaks after 1 second, whether or not contact
        // lasts.
        m_breakTime = m_breakTimer * m_breakTimerScale;
        EnableRendering(true);
        ShowEffect(m_breakPrimedEffectInstance.Get());
    }
    if (m_breakPrimed && m_breakTime <= 0) {
        m_breakTime = k_never;
        BreakProp({0, 0}, 0);
    }
}

// Swaps the whole prop for its debris. The normal and squared force come from the hit, or are zero
// if a timer or an explosion breaks it.
void PropObject::BreakProp(Vec2 impactNormal, float impactForceSquared) {
    if (!SetUp()) return;
    m_broken = true;
    // Read before EnablePhysics turns the body off, so the pieces can carry its motion on.
    const Vec2 velocity = m_rigidbody ? m_rigidbody->Velocity() : Vec2(0);
    // A prop that the level has hidden stays hidden while it breaks.
    if (m_renderingEnabled) EnableRendering(true);
    // Must come before the speeds are set below, because bodies that it switches on are stopped
    // first.
    EnablePhysics(true, false);
    PutDebrisInPlace();
    const float force = std::sqrt(std::max(impactForceSquared, 0.0f));
    for (const DebrisPiece& piece : m_debris) {
        if (!piece.body) continue;
        // An impact of 10 and a random value of 0.5 give 7.5 along the normal, scaled to 4.5
        // below.
        const float speed = force * 0.5f * (1 + TheRandom().Float());
        piece.body->SetVelocity((velocity + impactNormal * speed) * k_debrisVelocityScale);
        piece.body->SetAngularVelocity(TheRandom().Float(-180, 180));
    }
    SetCollider(m_colliderEffectorSnow, false);
    ShowEffect(m_breakEffectInstance.Get());
    // A fuse of 0 makes Burn explode it. When Explode itself made this call, it sets m_exploded
    // afterwards, so there is no second explosion.
    if (m_explodes) {  // in the next step
        m_primed = true;
        m_fuseTime = 0;
    }
    const GameCamera* camera = Game::GameCamera();
    if (camera && camera->IsSeenByCamera(m_master->Position())) PlayOneOf(m_destructionSounds);
}

void PropObject::PutDebrisInPlace() const {
    for (const DebrisPiece& piece : m_debris) {
        if (piece.object) piece.object->SetPosition(m_master->PointToWorld(piece.position));
    }
}

void PropObject::ShowEffect(ParticleSystem* effect) const {
    // An effect that is still playing is left to finish where it is.
    if (!effect || effect->IsPlaying()) return;
    effect->GetObject().SetPosition(m_master->Position());
    PlayEffect(effect);
}

void PropObject::PlayImpactSound() const {
    const CollisionDetector* detector = m_collisionDetector.Get();
    // After breaking or exploding, the destruction sounds take over from those of impact.
    if (!detector || !detector->HasContact() || m_exploded || m_broken) return;
    if (detector->ImpactForceSquared() <= m_collisionForce * m_collisionForce * m_collisionForceScale) return;
    const GameCamera* camera = Game::GameCamera();
    if (!camera || !camera->IsSeenByCamera(detector->ImpactPosition())) return;
    const Vec3 way = DirectionOf(detector->ColliderPosition() - GetObject().Position());
    // The direction points from the prop to what it hit, so a high y means contact from above,
    // which picks the landing sounds if there are some.
    const bool hasLanded = !m_landingSounds.empty() && way.y >= m_landingThreshold;
    PlayOneOf(hasLanded ? m_landingSounds : m_collisionSounds);
}

void PropObject::PlayOneOf(const std::vector<SoundClipNames>& sounds) const {
    // A prop without sounds stays silent, and nothing is picked from an empty list.
    if (sounds.empty()) return;
    const int chosen = TheRandom().Int(0, static_cast<int>(sounds.size()));
    EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, sounds[static_cast<size_t>(chosen)]);
}

// --- For the level

float PropObject::ExtendDeactivateRange() const {
    // A prop with ranges of 10 and 20 answers 10 while whole and 30 once broken.
    return m_extendDeactivateRange + (m_broken ? m_extendDeactivateRangeWhenBroken : 0);
}

void PropObject::EnableRendering(bool enable) {
    if (!SetUp()) return;
    // Remembered so that BreakProp knows whether the level wants the prop shown.
    m_renderingEnabled = enable;
    const auto show = [](const std::vector<Ref<Renderer>>& renderers, bool isShown) {
        for (const Ref<Renderer>& renderer : renderers) {
            if (renderer) renderer->SetEnabled(isShown);
        }
    };
    // At most one of the three looks is on: whole, primed or debris.
    show(m_masterMeshRenderers, enable && !m_broken && !m_breakPrimed);
    show(m_primedMeshRenderers, enable && !m_broken && m_breakPrimed);
    show(m_debrisMeshRenderers, enable && m_broken);
    for (const Ref<TemplateLoader>& loader : m_masterTemplateLoaders) {
        if (loader && loader->IsLoaded() && loader->TemplateHolder())
            loader->TemplateHolder()->SetActive(enable && !m_broken);
    }
    if (m_particlesWindRoot) m_particlesWindRoot->GetObject().SetActive(enable);
}

// Main bodies and debris are never simulated together; m_broken decides which of them enable
// applies to.
void PropObject::EnablePhysics(bool enable, bool zeroVelocities) {
    if (!SetUp()) return;
    const auto simulate = [&](Body* body, bool isSimulated) {
        if (!body) return;
        const bool wasSimulated = body->IsEnabled();
        body->SetEnabled(isSimulated);
        // A body coming back from being switched off starts at rest. One already running keeps its
        // speed unless the caller asks for zero.
        if (isSimulated && (!wasSimulated || zeroVelocities)) body->Stop();
    };
    for (const Ref<Body>& body : m_masterRigidbodies) simulate(body.Get(), enable && !m_broken);
    for (const DebrisPiece& piece : m_debris) simulate(piece.body.Get(), enable && m_broken);
    if (m_collisionDetector) m_collisionDetector->SetEnabled(enable);
    if (m_triggerCollider) m_triggerCollider->SetEnabled(enable);
    for (const Ref<BoxCollider>& wind : {m_colliderDefault, m_colliderTruck, m_colliderAntenna}) {
        if (wind) wind->SetEnabled(enable);
    }
    SetCollider(m_colliderEffectorSnow, enable && !m_broken && IsPlayers());
    SetCollider(m_colliderSnow, enable && m_snowSpeciality);
}

// Returns the prop to its state before the race so that it can be used again. The order matters:
// places first, then flags, then rendering and physics, which go by the flags.
void PropObject::ResetProp() {
    if (!SetUp()) return;
    for (const Place& place : m_startPlaces) {
        if (!place.object) continue;
        place.object->SetLocalPosition(place.position);
        place.object->SetLocalRotation(place.rotation);
    }
    if (m_rigidbody) {
        m_rigidbody->Stop();
        // As in SetUp, a waiting prop is held still again until Wake.
        m_rigidbody->SetKinematic(m_waitForTrigger || m_static);
    }
    SwitchBlast(false);
    for (const Ref<ParticleSystem>& effect :
         {m_explosionEffectInstance, m_fuseEffectInstance, m_breakEffectInstance, m_breakPrimedEffectInstance}) {
        StopEffect(effect.Get());
    }
    // Needs the main object back in its start place, as the pieces are laid out from it.
    PutDebrisInPlace();
    m_activated = m_primed = m_exploded = m_broken = m_breakPrimed = false;
    m_fuseTime = m_explodeTime = -1;
    m_breakTime = k_never;
    // An old contact would otherwise prime or break the prop again in the next step.
    if (m_collisionDetector) m_collisionDetector->SetContact(false);
    EnableRendering(true);
    EnablePhysics(true, true);
}

void PropObject::UpdatePerTruckValues(float blastForceScale, float windForceScale, float breakForceScale,
                                      float collisionForceScale, float breakTimerScale, float snowDragScale,
                                      bool snowSpeciality) {
    // Break and collision scales are only stored, as the tests read them at each step; forces must
    // be passed on to the effectors by ApplyForces.
    m_blastForceScale = blastForceScale;
    m_windForceScale = windForceScale;
    m_breakForceScale = breakForceScale;
    m_collisionForceScale = collisionForceScale;
    m_breakTimerScale = breakTimerScale;
    ApplyForces();
    if (m_areaEffectorSnow) {
        m_areaEffectorSnow->m_linearDrag = m_areaEffectorSnow->m_angularDrag = m_snowDrag * snowDragScale;
    }
    // Kept as well as applied, since EnablePhysics sets this collider again from it.
    m_snowSpeciality = snowSpeciality && IsPlayers();
    SetCollider(m_colliderSnow, m_snowSpeciality);
}

// Writes the current forces into whichever effectors this prop has. A wind of 10 with a truck
// scale of 0.5 pushes scenery with 10, the truck with 5 and the antenna with 0.01.
void PropObject::ApplyForces() const {
    if (m_pointEffector) m_pointEffector->m_force = m_blastForceScale * m_blastForce;
    const float onTruck = m_windForceScale * m_windForce;
    if (m_areaEffectorDefault) m_areaEffectorDefault->m_force = m_windForce;
    if (m_areaEffectorTruck) m_areaEffectorTruck->m_force = onTruck;
    if (m_areaEffectorAntenna) m_areaEffectorAntenna->m_force = onTruck * k_antennaWindForceScale;
}
