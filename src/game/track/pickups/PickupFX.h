#pragma once

#include <string>

#include "foundation/PoolManager.h"

class Animator;
class ParticleSystem;
class SpriteRenderer;
class TextRenderer;

// "+5" with the truck's coin, shown for a moment.
class PickupFX : public PoolItem {
public:
    Ref<SpriteRenderer> m_icon;
    Ref<TextRenderer> m_text;
    Ref<Animator> m_animator;
    Ref<Object> m_particleSystem;       // a template
    float m_duration = 1;               // seconds
    std::string m_truckType = "Micro";  // whose coin the icon shows
    FIELDS_AFTER(PoolItem, m_icon, m_text, m_animator, m_particleSystem, m_duration, m_truckType)

    void SetCoinData(const std::string& truckType, int amount);

    void OnWake() override;
    void OnEnable() override;
    void OnFrame() override;
    void OnLateFrame() override;

private:
    void TintParticles() const;

    Ref<ParticleSystem> m_particleSystemInstance;
    double m_startTime = 0;
};

// Where a bridge begins, for whoever lays out a stage.
class BridgeMarker : public Component {
public:
    float m_offset = 0;
    FIELDS_AFTER(Component, m_offset)
};
