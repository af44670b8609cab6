/*
 * Keeps a list of particles, moves them each frame and turns them into quads for whichever camera
 * draws them. OnFrame hands the time to Advance, which ages, moves and drops the living before
 * Bear adds new ones, so that the dead make room under m_mostParticles. Playing governs births
 * only: after Stop, or after Emit on a stopped system, particles still move and die. MeshFor and
 * WorldBounds read the list as the last Advance or Emit left it.
 */
#include "engine/render/ParticleSystem.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/TextForms.h"
#include "engine/render/Camera.h"
#include "engine/render/Quads.h"
#include "engine/render/Texture.h"
#include "engine/scene/World.h"

COMPONENT(ParticleSystem)

std::string TextForm<FloatRange>::Format(const FloatRange& range) {
    return range.IsOne() ? FormatFloat(range.low) : FormatFloat(range.low) + " " + FormatFloat(range.high);
}

FloatRange TextForm<FloatRange>::Parse(std::string_view text) {
    if (const auto one = ParseDouble(text)) return static_cast<float>(*one);
    const size_t blank = text.find(' ');
    // Without a blank, low is tried on the whole text again and high is empty, so "abc" ends in
    // the error just as "1 x" does.
    const auto low = ParseDouble(text.substr(0, blank)),
               high = blank == text.npos ? std::nullopt : ParseDouble(text.substr(blank));
    if (!low || !high) throw TypeError("'" + std::string(text) + "' isn't one number or two");
    return {static_cast<float>(*low), static_cast<float>(*high)};
}

template <class F>
static void EachIn(ParticleSystem& system, bool withChildren, const F& call) {
    if (!withChildren) return call(system);
    // Inactive objects are included, and an object with several systems has each of them called.
    system.GetObject().EachInTree(Inactive::Include, [&](Object& object) {
        for (Component* component : object.Components()) {
            if (auto* found = dynamic_cast<ParticleSystem*>(component)) call(*found);
        }
        return true;
    });
}

void ParticleSystem::Play(bool withChildren) {
    EachIn(*this, withChildren, [](ParticleSystem& system) {
        // One that plays already goes on undisturbed; otherwise its bursts would come a second
        // time. Particles still alive from before are kept.
        if (system.m_isPlaying) return;
        system.m_isPlaying = true;
        system.m_time = system.m_due = 0;
        system.m_nextBurst = 0;
    });
}

void ParticleSystem::Stop(bool withChildren) {
    EachIn(*this, withChildren, [](ParticleSystem& system) { system.m_isPlaying = false; });
}

void ParticleSystem::Clear(bool withChildren) {
    EachIn(*this, withChildren, [](ParticleSystem& system) { system.m_particles.clear(); });
}

void ParticleSystem::Emit(int count) {
    for (int i = 0; i < count; ++i) Bear(0);
}

void ParticleSystem::OnEnable() {
    if (!m_material) m_material = MakeSticker(m_texture, m_isGlowing);
    // Room before the race, and not bit by bit; 32 are enough for most.
    m_particles.reserve(static_cast<size_t>(std::clamp(m_mostParticles, 0, 32)));
    StartQuads(m_mesh, m_particles.capacity());
    Renderer::OnEnable();
    // Only itself, for systems on child objects have their own m_playsOnWake.
    if (m_playsOnWake) Play(false);
}

void ParticleSystem::OnDisable() {
    m_isPlaying = false;
    m_particles.clear();
    Renderer::OnDisable();
}

void ParticleSystem::OnFrame() {
    const FrameTime& time = GetWorld().Time();
    Advance(static_cast<float>(m_usesRealTime ? time.realDelta : time.delta));
}

void ParticleSystem::Advance(float seconds) {
    if (seconds <= 0) return;
    constexpr float k_worldGravity = 9.81f;
    // The floor matters in long frames: a drag of 2 over 0.6 s would give -0.2 and turn the
    // particle round, where 0 just stops it.
    const float kept = std::max(0.0f, 1 - m_drag * seconds);
    for (Particle& particle : m_particles) {
        particle.remaining -= seconds;
        particle.velocity.y -= k_worldGravity * m_gravity * seconds;
        particle.velocity *= kept;
        particle.position += particle.velocity * seconds;
        particle.angle += particle.spin * seconds;
    }
    std::erase_if(m_particles, [](const Particle& particle) { return particle.remaining <= 0; });
    if (!m_isPlaying) return;

    m_time += seconds;
    if (m_isEmitting && (m_isLooping || m_time <= m_duration)) {
        // Bursts have to be sorted by time, since the first one not yet due holds back those
        // behind it.
        for (; m_nextBurst < m_bursts.size() && m_bursts[m_nextBurst].m_time <= m_time; ++m_nextBurst) {
            Emit(m_bursts[m_nextBurst].m_count);
        }
        // Spread over the frame, or fast ones would come in clumps.
        const float rate = m_rate * m_rateMultiplier;
        // The fraction is carried to the next frame. At 10 a second, 0.25 s makes 2.5 due: two are
        // born, aged 0.15 and 0.05 s, and 0.5 stays. The cap bounds the loop after a very long
        // frame.
        m_due = std::min(m_due + rate * seconds, static_cast<float>(m_mostParticles));
        for (; m_due >= 1; m_due -= 1) Bear(rate > 0 ? (m_due - 1) / rate : 0);
    }
    if (m_time < m_duration) return;
    if (m_isLooping) {
        // The overshoot is kept, so 5.2 s of a 5 s round becomes 0.2. The lower limit keeps fmod
        // from giving NaN for a duration of 0.
        m_time = std::fmod(m_time, std::max(m_duration, 0.01f));
        // A system that doesn't loop counts as playing until its last particle has died; only then
        // can Play start it anew.
        m_nextBurst = 0;
    } else if (m_particles.empty()) {
        m_isPlaying = false;
    }
}

void ParticleSystem::Bear(float age) {
    // When full, a birth is dropped and not made up for later.
    if (Count() >= m_mostParticles) return;
    const auto draw = [&](const FloatRange& range) { return m_random.Float(range.low, range.high); };
    // A point on the unit sphere. An even z with an even turn covers it evenly, without crowding
    // at the poles.
    const auto somewhere = [&] {
        const float z = m_random.Float(-1, 1), turn = m_random.Float(0, 2 * k_pi), r = std::sqrt(1 - z * z);
        return Vec3(r * std::cos(turn), r * std::sin(turn), z);
    };
    // The same within a cap around z, the forward axis: a spread of 0 gives z = 1, straight ahead,
    // and 180 gives the whole sphere.
    const float cone = std::cos(std::min(m_spread, 180.0f) * k_radians), z = m_random.Float(cone, 1);
    const float turn = m_random.Float(0, 2 * k_pi), r = std::sqrt(std::max(0.0f, 1 - z * z));
    const Vec3 direction(r * std::cos(turn), r * std::sin(turn), z);

    Particle particle;
    // Never 0, because MeshFor divides by it.
    particle.lifetime = std::max(draw(m_lifetime) * m_lifetimeMultiplier, 0.001f);
    particle.remaining = particle.lifetime - age;
    particle.size = draw(m_size) * m_sizeMultiplier;
    particle.angle = draw(m_angle);
    particle.spin = draw(m_spin);
    particle.colour = m_colour;
    // The cube root fills the ball evenly: half the radius holds an eighth of the volume, and a
    // draw of 0.125 gives 0.5.
    particle.position = m_radius > 0 ? somewhere() * (m_radius * std::cbrt(m_random.Float())) : Vec3(0);
    particle.velocity = direction * (draw(m_speed) * m_speedMultiplier);
    if (!m_isLocal) {
        // Not as large as the object: a pool is as wide as its water, a splash is not.
        particle.position = GetObject().Position() + GetObject().DirectionToWorld(particle.position);
        particle.velocity = GetObject().DirectionToWorld(particle.velocity);
    }
    // Added after the turn into the world, so it points up however the object is tilted; with
    // m_isLocal it follows the object's own y.
    particle.velocity.y += draw(m_verticalVelocity);
    particle.position += particle.velocity * age;
    m_particles.push_back(particle);
}

Colour ParticleSystem::ColourAt(float age) const {
    if (m_colours.empty()) return {};
    // With three colours an age of 0.75 gives place 1.5, halfway between the second and the third.
    // At age 1 there is no next colour, hence the min below.
    const float place = std::clamp(age, 0.0f, 1.0f) * static_cast<float>(m_colours.size() - 1);
    const auto before = static_cast<size_t>(place);
    const Colour &a = m_colours[before], &b = m_colours[std::min(before + 1, m_colours.size() - 1)];
    const float t = place - static_cast<float>(before);
    return {a.r + (b.r - a.r) * t, a.g + (b.g - a.g) * t, a.b + (b.b - a.b) * t, a.a + (b.a - a.a) * t};
}

Bounds ParticleSystem::WorldBounds() const {
    if (m_particles.empty()) return {GetObject().Position(), Vec3(0)};
    Vec3 min(1e9f), max(-1e9f);
    for (const Particle& particle : m_particles) {
        // A whole size on each side, not half, leaves room for turning: a square of size 1 at 45
        // degrees reaches 0.71 from its centre.
        min = glm::min(min, particle.position - particle.size);
        max = glm::max(max, particle.position + particle.size);
    }
    const Bounds bounds = Bounds::Between(min, max);
    return m_isLocal ? bounds.Moved(GetObject().ToWorld()) : bounds;
}

// Gives corners in world space even for local particles, as IsInWorldSpace promises. The one mesh
// is refilled on every call, so the result for one camera lasts until the next asks.
const Mesh* ParticleSystem::MeshFor(const Camera& camera) {
    if (m_particles.empty()) return nullptr;
    const Vec3 right = m_isLevel ? Vec3(1, 0, 0) : camera.GetObject().Right();
    const Vec3 up = m_isLevel ? Vec3(0, 0, 1) : camera.GetObject().Up();
    const Vec3 eye = camera.GetObject().Position();
    // An orthographic camera shows things equally large at any distance, so shrinking them would
    // be seen.
    const float standsOut = m_isLevel || camera.m_isOrthographic ? 0 : m_standsOut;
    StartQuads(m_mesh, m_particles.capacity());
    for (const Particle& particle : m_particles) {
        const float age = 1 - particle.remaining / particle.lifetime;
        const Colour over = ColourAt(age);
        const Colour colour{particle.colour.r * over.r, particle.colour.g * over.g, particle.colour.b * over.b,
                            particle.colour.a * over.a};
        Vec3 centre = m_isLocal ? GetObject().PointToWorld(particle.position) : particle.position;
        float half = particle.size * 0.5f * (m_sizeCurve.Keys().empty() ? 1 : m_sizeCurve.At(age));
        if (standsOut > 0) {
            const Vec3 toEye = eye - centre;
            // For a half of 0.5, m_standsOut 3 and an eye 10 m away, the share is 0.15: the centre
            // comes 1.5 m nearer and half becomes 0.425, and 0.425 / 8.5 equals 0.5 / 10. Close
            // up, it goes at most half the way to the eye.
            const float share = std::min(standsOut * half / std::max(glm::length(toEye), 0.01f), 0.5f);
            centre += toEye * share;
            half *= 1 - share;
        }
        // Both axes turn together and are half a side long, so the quad stays square.
        const float c = std::cos(particle.angle * k_radians) * half, s = std::sin(particle.angle * k_radians) * half;
        AddQuad(m_mesh, centre, right * c + up * s, up * c - right * s, colour);
    }
    m_mesh.Changed();
    return &m_mesh;
}
