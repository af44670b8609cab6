#pragma once

#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Random.h"
#include "engine/render/Renderer.h"

class Texture;

// One number, or two to draw between: "3" or "1 3".
struct FloatRange {
    float low = 0, high = 0;
    FloatRange(float one = 0) : low(one), high(one) {}
    FloatRange(float from, float to) : low(from), high(to) {}
    bool IsOne() const { return low == high; }
    bool operator==(const FloatRange&) const = default;
};

template <>
struct TextForm<FloatRange> {
    static std::string Format(const FloatRange& range);
    static FloatRange Parse(std::string_view text);
};

// Puffs, sparks, confetti: pictures that face the camera, or lie flat. They leave
// along the object's forward axis. They have a random source of their own, so
// that what is seen never changes what happens in the race.
class ParticleSystem : public Renderer {
public:
    struct Particle {
        Vec3 position{0}, velocity{0};        // in the world, or in the object's space if m_isLocal
        float remaining = 0, lifetime = 1;    // seconds
        float size = 1, angle = 0, spin = 0;  // metres, degrees, degrees a second
        Colour colour;
    };
    struct Burst {
        float m_time = 0;
        int m_count = 10;
        FIELDS(m_time, m_count)
    };

    // --- What is born
    bool m_isEmitting = true;  // false: what lives lives on
    bool m_isLooping = true;
    bool m_playsOnWake = true;
    float m_duration = 5;  // of one round, seconds
    float m_rate = 10;     // a second
    std::vector<Burst> m_bursts;
    int m_mostParticles = 200;
    FloatRange m_lifetime = 1, m_speed = 1, m_size = 1, m_angle, m_spin;  // m/s, m, degrees
    Colour m_colour;                                                      // at birth; its alpha too
    float m_spread = 20;  // half the opening of the cone, degrees; 180 is all round
    float m_radius = 0;   // of the ball they start in
    // For code that turns an effect up and down.
    float m_rateMultiplier = 1, m_speedMultiplier = 1, m_sizeMultiplier = 1, m_lifetimeMultiplier = 1;

    // --- How it lives
    float m_gravity = 0;            // of the world's
    float m_drag = 0;               // part of the speed lost a second
    FloatRange m_verticalVelocity;  // m/s on top, drawn for each
    std::vector<Colour> m_colours;  // from birth to death, evenly spaced; times its own colour
    Curve m_sizeCurve;              // over its life from 0 to 1; none: stays
    bool m_isLocal = false;         // moves along with its object
    bool m_isLevel = false;         // lies on the ground or on water, as rings and foam do
    // Pictures that face the camera reach into the ground, which would cut them. So they are drawn
    // nearer to the eye, by so many times half their height, and smaller by as much: it looks the same.
    // 0 for what flies before and behind things.
    float m_standsOut = 3;
    bool m_usesRealTime = false;         // goes on while the game is paused
    std::shared_ptr<Texture> m_texture;  // for the usual material; one of its own is used as it is
    bool m_isGlowing = false;            // adds its light
    float m_sortingBias = 0;             // metres further away, for the order of drawing

    void Play(bool withChildren = true);
    void Stop(bool withChildren = true);  // no new ones
    void Clear(bool withChildren = true);
    void Emit(int count);
    bool IsPlaying() const { return m_isPlaying; }
    bool IsAlive() const { return m_isPlaying || !m_particles.empty(); }
    int Count() const { return static_cast<int>(m_particles.size()); }
    std::vector<Particle>& Particles() { return m_particles; }  // to read and to write

    Bounds WorldBounds() const override;
    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

    FIELDS_AFTER(Renderer, m_isEmitting, m_isLooping, m_playsOnWake, m_duration, m_rate, m_bursts, m_mostParticles,
                 m_lifetime, m_speed, m_size, m_angle, m_spin, m_colour, m_spread, m_radius, m_rateMultiplier,
                 m_speedMultiplier, m_sizeMultiplier, m_lifetimeMultiplier, m_gravity, m_drag, m_verticalVelocity,
                 m_colours, m_sizeCurve, m_isLocal, m_isLevel, m_standsOut, m_usesRealTime, m_texture, m_isGlowing,
                 m_sortingBias)
    METHODS(Emit)

protected:
    const Mesh* MeshFor(const Camera& camera) override;
    bool IsInWorldSpace() const override { return true; }
    float SortingBias() const override { return m_sortingBias; }

private:
    void Advance(float seconds);
    void Bear(float age);
    Colour ColourAt(float age) const;

    std::vector<Particle> m_particles;
    bool m_isPlaying = false;
    float m_time = 0, m_due = 0;  // in this round; parts of a particle
    size_t m_nextBurst = 0;
    Random m_random{InstanceId()};
    Mesh m_mesh;
};
