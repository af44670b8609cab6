#pragma once

#include "engine/scene/Component.h"
#include "game/track/LevelSection.h"

// A fuel can of the pool that the level moves ahead of the player.
class FuelObject : public Component {
public:
    void SetFuel(LevelSection::Fuel* fuel) { m_fuel = fuel; }
    const LevelSection::Fuel* Record() const { return m_fuel; }

    void OnWake() override;
    void OnTrigger(const Trigger& trigger) override;

private:
    LevelSection::Fuel* m_fuel = nullptr;  // the stage's record of the can now shown
};
