#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/framework/ScreenNames.h"

// What the pedals were told in one run, to be driven again: for comparing two
// tunings on the same stage. Times are seconds since the start of the race.
//
// A run is found again by stage, truck and its four upgrades, and by a test id
// that whoever records may give. UIRaceScreen records and plays.
class InputRecording {
public:
    static std::string TestId();
    static void SetTestId(std::string_view id);  // letters, digits, "-" and "_" of it, for it names a file
    static std::string CurrentName();            // of the loaded stage and truck
    static bool Exists(const std::string& name);

    void Clear() { *this = {}; }
    void Note(RapidActionType action, bool isHeld, float time);
    void Save(const std::string& name) const;
    void Load(const std::string& name);  // stays empty when there is none

    // What is due by then; at most one press and one release of a pedal in each frame.
    void Advance(float time, bool& gas, bool& brake);
    bool WantsBoost(float time) const { return m_boostTime >= 0 && time >= m_boostTime; }  // from then on

private:
    struct Pedal {
        std::vector<float> down, up;
        size_t nextDown = 0, nextUp = 0;
        void Advance(float time, bool& isHeld);
    };
    void Read(std::string_view bytes);

    Pedal m_gas, m_brake;
    float m_boostTime = -1;  // of the last one; -1: none
    float m_maxTime = 0;
};
