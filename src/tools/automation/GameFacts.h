#pragma once

#include <string>

#include "engine/scene/Component.h"

// What a client wants to know of the game while it plays. Read by name:
// ElementReflection {"elementId": …, "type": "property", "name": "Distance"}.
class GameFacts : public Component {
public:
    std::string Screen() const;   // "RaceScreen"
    std::string Popup() const;    // the open one in front, else empty
    bool AcceptsPresses() const;  // false while screens load, and a moment after each press
    std::string OnboardingStep() const;

    std::string Stage() const, Truck() const;  // by name
    float StageDistance() const;               // m to the finish
    float RaceTime() const;                    // s
    float Distance() const;                    // m, the furthest of this run
    float Position() const, Height() const;    // m, where the truck is
    float Nose() const;                        // degrees above the horizon, -180 to 180
    bool IsFlying() const;                     // no wheel on the ground, nor in water
    float Fuel() const;                        // 1 is full
    bool HasStarted() const, HasFinished() const, IsDead() const;
    std::string CauseOfDeath() const;
    int Coins() const, Gems() const;  // coins are those of the truck

    // What the phone answers next: "AppPlatform.CheckDependencies fail Missing". See phone/Phone.h.
    std::string SetPhoneOutcome(std::string operationAndOutcome);  // gives the operation, since clients want an answer

    // The next run is recorded, or driven by the recording of this stage and truck. False when that can't be.
    bool RecordInput(bool isOn);
    bool PlaybackInput(bool isOn);

    FIELDS_AFTER(Component)
    METHODS(SetPhoneOutcome, RecordInput, PlaybackInput)
    PROPERTIES(Screen, Popup, AcceptsPresses, OnboardingStep, Stage, Truck, StageDistance, RaceTime, Distance, Position,
               Height, Nose, IsFlying, Fuel, HasStarted, HasFinished, IsDead, CauseOfDeath, Coins, Gems)
};
