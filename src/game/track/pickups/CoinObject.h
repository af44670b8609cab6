#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/audio/AudioClip.h"
#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "game/track/LevelSection.h"

class AudioSource;
class Collider;
class Object;
class ParticleSystem;
class Texture;

// A coin of the pool that the level moves ahead of the player.
class CoinObject : public Component {
public:
    std::vector<Ref<Object>> m_coinTemplates;                // what each tier looks like, the cheapest first
    std::vector<std::shared_ptr<AudioClip>> m_pickupSounds;  // and its note, recorded lower by the pitch of the tier
    FIELDS_AFTER(Component, m_coinTemplates, m_pickupSounds)

    // --- For the level; ResetCoin after any change
    void SetValue(int tier) { m_value = tier; }  // 1 to 3
    void SetCoin(LevelSection::Coin* coin) { m_coin = coin; }
    const LevelSection::Coin* Record() const { return m_coin; }
    void SetCurrencyName(std::string name) { m_currencyName = std::move(name); }
    void SetColour(const Colour& colour) { m_colour = colour; }
    void SetIconTexture(std::shared_ptr<Texture> texture) { m_iconTexture = std::move(texture); }
    // Where the truck's icon lies in that texture, 0 to 1.
    void SetIconTextureOffset(Vec2 offset) { m_iconTextureOffset = offset; }
    void SetIconTextureScale(Vec2 scale) { m_iconTextureScale = scale; }
    void ResetCoin();

    void OnWake() override;
    void OnTrigger(const Trigger& trigger) override;

private:
    size_t Tier() const;  // from 0, whatever the stage says
    Object* Model() const;
    void Collect(const Collider& by);
    void Credit() const;
    Routine MoveToTruck(Ref<Object> truck);
    void PlayPickupParticles(Vec3 velocity, float speed) const;

    Colour m_colour{0, 0, 0, 1};
    std::shared_ptr<Texture> m_iconTexture;
    Vec2 m_iconTextureOffset{0}, m_iconTextureScale{0};
    LevelSection::Coin* m_coin = nullptr;  // the stage's record of the coin now shown
    int m_value = 1;
    std::string m_currencyName;
    Ref<ParticleSystem> m_pickupParticles;
    Ref<AudioSource> m_audio;
    RoutineId m_magnet = 0;
    static constexpr std::array<float, 3> m_pitches{1, 1.0594631f, 1.122462f};  // a semitone up for each tier
};
