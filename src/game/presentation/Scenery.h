#pragma once

#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/base/Random.h"
#include "engine/render/Model.h"
#include "engine/scene/Component.h"

class Camera;
class ParticleSystem;

// Small helpers for the templates of stages and backgrounds.

// Lays background strips end to end: a strip and its copy leap-frog with the camera.
class ObjectTileManager : public Component {
public:
    struct ObjectTile {
        Ref<Object> m_tile;
        float m_tileWidth = 100;  // metres
        FIELDS(m_tile, m_tileWidth)

        Ref<Object> m_otherTile;   // the copy
        float m_centreOffset = 0;  // of what is seen, from the tile's origin
    };
    std::vector<ObjectTile> m_tiles;
    FIELDS_AFTER(Component, m_tiles)

    static constexpr int k_lateOrder = 2000;  // after the camera
    void OnWake() override;
    void OnLateFrame() override;

private:
    static bool LeapTowards(float eye, ObjectTile& entry);
    Ref<Camera> m_mainCamera;
};

// Puffs or splashes, again and again somewhere else in a box.
class ParticleSpawnVolume : public Component {
public:
    struct Box {
        Vec3 m_centre{0}, m_extents{0};  // metres, in the object's space; half the size
        FIELDS(m_centre, m_extents)
    };
    std::string m_particlesTemplate;
    int m_particlesCount = 5;   // copies that take turns
    float m_spawnDelay = 0.5f;  // s
    Box m_spawnVolume;
    bool m_unscaledTime = false;
    FIELDS_AFTER(Component, m_particlesTemplate, m_particlesCount, m_spawnDelay, m_spawnVolume, m_unscaledTime)

    void OnWake() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    std::vector<Ref<Object>> m_instances;  // next one first
    Random m_random{InstanceId()};
    float m_emitTimer = 0;
};

// Gives dust and leaves the colour of their stage. Where that is black, there are none.
class EnvironmentParticleColour : public Component {
public:
    Colour m_tropicalColour, m_tropicalNightColour, m_tropicalSunsetColour, m_canyonColour, m_canyonNightColour,
        m_snowColour, m_snowNightColour, m_snowSunsetColour;
    FIELDS_AFTER(Component, m_tropicalColour, m_tropicalNightColour, m_tropicalSunsetColour, m_canyonColour,
                 m_canyonNightColour, m_snowColour, m_snowNightColour, m_snowSunsetColour)
    void OnStart() override;
};

class RandomStartRotation : public Component {
public:
    bool m_randomiseX = true, m_randomiseY = true, m_randomiseZ = true;
    Vec2 m_rangeX{0, 360}, m_rangeY{0, 360}, m_rangeZ{0, 360};  // degrees
    FIELDS_AFTER(Component, m_randomiseX, m_randomiseY, m_randomiseZ, m_rangeX, m_rangeY, m_rangeZ)
    void OnWake() override;
};

class DeactivateOnLowQuality : public Component {
public:
    int m_qualityMinimum = 1;
    bool m_destroy = true;
    FIELDS_AFTER(Component, m_qualityMinimum, m_destroy)
    void OnWake() override;
};

// Puts other templates in its place, where the device is good enough for them.
class TemplateLoader : public Component {
public:
    std::vector<Ref<Object>> m_templatesToLoad;
    std::vector<std::string> m_resourcesToLoad;  // templates by name, loaded only when it wakes
    Vec3 m_templateRotation{0};                  // degrees
    bool m_switchToOpponentLayer = false;
    int m_minQualitySetting = 0;
    FIELDS_AFTER(Component, m_templatesToLoad, m_resourcesToLoad, m_templateRotation, m_switchToOpponentLayer,
                 m_minQualitySetting)

    Object* TemplateHolder() const { return m_templateHolder.Get(); }
    void SetTemplateHolder(Object* holder) { m_templateHolder = holder; }
    bool IsLoaded() const { return m_loaded; }

    void OnWake() override;

private:
    void Instantiate(const Object& source);
    Ref<Object> m_templateHolder;
    bool m_loaded = false;
};

// Copies a mesh's outline into the edge collider beside it, once for each time it is told to.
class MeshToEdgeCollider2D : public Component {
public:
    std::shared_ptr<Mesh> m_mesh;
    bool m_transfer = false;
    FIELDS_AFTER(Component, m_mesh, m_transfer)
    void OnFrame() override;
};

class OverrideDrawOrder : public Component {
public:
    int m_drawOrder = 0;
    FIELDS_AFTER(Component, m_drawOrder)
    void OnStart() override;
};

// On the far country: lifts it where the track winds high above its lowest ground,
// or neither sea nor mountains would be left up there.
class RisesWithTrack : public Component {
public:
    static constexpr int k_lateOrder = 2000;  // after the camera
    void OnStart() override { m_lowest = GetObject().Position().y; }
    void OnLateFrame() override;

private:
    float m_lowest = 0, m_lift = 0;                           // metres: where the stage put it, and above that
    float m_lookedAt = std::numeric_limits<float>::lowest();  // x of the camera
};

// Tells the stage how high the ground of its background stands.
class BackgroundSettings : public Component {
public:
    float m_groundLevel = 0;  // metres; nothing reads it yet
    FIELDS_AFTER(Component, m_groundLevel)
};
