/*
 * Runs a coin from its reset to its pickup. ResetCoin shows the model of the coin's tier and
 * colours it; OnTrigger then either collects the coin, when a truck touches it, or starts the
 * magnet, which moves it until such a touch comes. Collect marks the coin first, then hides it,
 * plays sound and particles, and credits its value. Tier picks the model, the sound, the pitch and
 * the value alike.
 */
#include "game/track/pickups/CoinObject.h"

#include <algorithm>

#include "engine/audio/AudioSource.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/ParticleSystem.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/track/obstacles/Obstacles.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

COMPONENT(CoinObject)

namespace {

constexpr float k_magnetSpeed = 6, k_magnetAcceleration = 60;  // m/s, m/s²: no truck outruns it for long

// Changes the colour but keeps the alpha of the shared material. A renderer without a material, or
// whose material lacks the property, is left as it is.
void Tint(Renderer& renderer, Colour colour) {
    static const Name k_color("_Color");
    if (!renderer.SharedMaterial() || !renderer.SharedMaterial()->HasProperty(k_color)) return;
    colour.a = renderer.SharedMaterial()->GetColour(k_color).a;
    renderer.GetMaterial().SetColour(k_color, colour);
}

}  // namespace

void CoinObject::OnWake() {
    // Kinematic, so that physics doesn't move the coin and the magnet can set its position itself.
    GetObject().Add<Body>([](Body& body) { body.SetKinematic(true); });
    m_audio = GetObject().FindInChildren<AudioSource>();
    // Made without a parent, so it doesn't move along with the coin; PlayPickupParticles puts it
    // in place.
    m_pickupParticles = MakeEffect("CoinPickupEffect", nullptr, GetObject().Position(), GetObject().Rotation());
}

// Values 1 to 3 become indices 0 to 2; 0 or less counts as 1, and 7 as 3.
size_t CoinObject::Tier() const { return static_cast<size_t>(std::clamp(m_value, 1, 3) - 1); }

// Null when the tier has no template, so callers have to check.
Object* CoinObject::Model() const { return Tier() < m_coinTemplates.size() ? m_coinTemplates[Tier()].Get() : nullptr; }

void CoinObject::ResetCoin() {
    static const Name k_mainTexture("_MainTex");
    // A magnet still running would pull the coin away from its place after the reset.
    StopRoutine(m_magnet);
    for (const Ref<Object>& model : m_coinTemplates) {
        if (model) model->SetActive(model == Model());
    }
    // Includes inactive parts, so the models of the other tiers are coloured as well.
    GetObject().EachInTree(Inactive::Include, [&](const Object& part) {
        auto* renderer = part.Find<MeshRenderer>();
        if (!renderer) return true;
        Tint(*renderer, m_colour);
        if (m_iconTexture && part.Name().starts_with("Icon"))
            renderer->GetMaterial().SetTexture(k_mainTexture, m_iconTexture);
        return true;
    });
    if (!m_pickupParticles) return;
    Tint(*m_pickupParticles, m_colour);
    // Hides what may be left of an earlier pickup; PlayEffect switches it on again.
    m_pickupParticles->GetObject().SetActive(false);
}

void CoinObject::OnTrigger(const Trigger& trigger) {
    // Several wheels may touch the coin, but only the first touch counts.
    if (!m_coin || m_coin->m_collected) return;
    // Comes before the magnet's checks, as a touch collects the coin with any truck.
    if (IsTruck(trigger.other)) return Collect(trigger.other);
    // The magnet has a collider tag of its own, and one that is already pulling isn't started
    // again.
    if (trigger.other.GetObject().Tag() != "TruckShell" || IsRoutineRunning(m_magnet)) return;
    const Player* player = Game::Player();
    const Truck* truck = player ? player->LastValidSelectedTruck() : nullptr;
    if (truck && Player::MagnetAvailable() && truck->HasCoinMagnet())
        m_magnet = StartRoutine(MoveToTruck(&trigger.other.GetObject()));
}

Routine CoinObject::MoveToTruck(Ref<Object> truck) {
    float speed = k_magnetSpeed;
    // Ends by itself only if the truck's object is gone; otherwise Collect or ResetCoin stops it.
    while (truck) {
        const float seconds = static_cast<float>(GetWorld().Time().delta);
        const Vec3 way = truck->Position() - GetObject().Position();
        // Starts at 6 m/s and gains 60 each second, so after half a second it is at 36 m/s.
        speed += k_magnetAcceleration * seconds;
        GetObject().SetPosition(GetObject().Position() +
                                DirectionOf(way) * std::min(speed * seconds, glm::length(way)));
        co_await NextFrame();
    }
}

void CoinObject::Collect(const Collider& by) {
    StopRoutine(m_magnet);
    // Set before anything else is played or paid, so that a further trigger returns early.
    m_coin->m_collected = true;
    if (Model()) Model()->SetActive(false);
    if (m_audio) {
        if (Tier() < m_pickupSounds.size()) m_audio->SetClip(m_pickupSounds[Tier()]);
        m_audio->SetPitch(m_pitches[Tier()]);
        m_audio->Play();
    }
    // A collider without a body counts as standing still.
    const Vec3 velocity = by.GetBody() ? Vec3(by.GetBody()->Velocity(), 0) : Vec3(0);
    PlayPickupParticles(velocity, glm::length(velocity));
    // Without a game the coin still vanishes with sound and particles, but nothing is credited.
    if (!Game::Get()) return;
    Credit();
    EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::CoinPickup);
    EventRouter::Global().RouteEvent(FeedbackEventCode::CoinPickup);
}

// The race always counts the coin; a truck that can't be improved any more gets no money for it.
void CoinObject::Credit() const {
    const std::vector<int32_t>& values = Game::CoinValues();
    // A tier without an entry is worth 0.
    const int32_t quantity = Tier() < values.size() ? values[Tier()] : 0;
    if (Level* level = Game::Level()) {
        // Any name other than this one counts as normal currency in the race.
        if (m_currencyName == "Premium")
            level->SetPremiumCurrencyCollected(level->PremiumCurrencyCollected() + quantity);
        else
            level->SetNormalCurrencyCollected(level->NormalCurrencyCollected() + quantity);
    }
    const Player* player = Game::Player();
    const Truck* truck = player ? player->LoadedTruck() : nullptr;
    // The race's count above is already done here; only the balance and the truck's own reaction
    // are left out.
    if (!truck || truck->IsAtMaxUpgrades()) return;
    if (Currency* currency = Game::Currency())
        currency->AddToBalance(Currency::Amount(m_currencyName, quantity), false, false);
    if (TruckController* controller = truck->TruckController()) controller->OnTriggerCoin();
}

void CoinObject::PlayPickupParticles(Vec3 velocity, float speed) const {
    if (!m_pickupParticles) return;
    Object& effect = m_pickupParticles->GetObject();
    effect.SetPosition(GetObject().Position());
    // Without speed the target would be the effect's own position, which gives no direction to
    // look in.
    if (speed > 0) effect.LookAt(GetObject().Position() + velocity);
    m_pickupParticles->m_speedMultiplier = speed;
    PlayEffect(m_pickupParticles.Get());
}
