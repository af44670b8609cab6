// Nothing in the game uses this yet: for effects of many coins; a single one flies with a ParticleAttractor.
#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

class Camera;
class ParticleSystem;

// Lets collected coins fly to the counter.
class CoinAttractor : public Component {
public:
    Ref<ParticleSystem> m_coinSpawner;                       // its own object's when not set
    float m_xOffsetMultiplier = 0, m_yOffsetMultiplier = 0;  // the counter's place, as parts of the screen
    float m_speed = 10;                                      // m/s
    FIELDS_AFTER(Component, m_coinSpawner, m_xOffsetMultiplier, m_yOffsetMultiplier, m_speed)

    void OnStart() override;
    void OnFrame() override;

private:
    Vec3 m_cameraLastFrame{0};
    Ref<Camera> m_mainCamera;
};
