#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/scene/Component.h"
#include "game/ghosts/RaceData.h"

class Truck;
class TruckController;

// Records the run of one truck, or plays a recorded run back on another. The
// stage's object carries two: the player's, and the opponent's with Replay set.
//
// Playback is physics, not tweening: the ghost's shells stand one step behind
// the recording and get its velocity, so that wheels roll and props give way.
class RaceRecorder : public Component {
public:
    using RaceData = ::RaceData;
    using Sample = RaceData::Sample;
    using InputEvent = RaceData::InputEvent;
    using RestartEvent = RaceData::RestartEvent;
    using AxleBreakEvent = RaceData::AxleBreakEvent;

    static constexpr int k_sampleRate = 10, k_maxRaceDuration = 800;
    static constexpr float k_samplePeriod = 0.1f;
    static constexpr size_t k_maxSamples = 8000, k_maxInputEvents = 1000, k_maxRestarts = 10, k_maxBoostEvents = 20,
                            k_maxAxleBreakEvents = 30;
    static constexpr int32_t k_version = RaceData::k_version;

    // --- Whose run
    Truck* Target() const;
    void SetTarget(Truck* truck);  // none unbinds; rewinds playback
    bool Replay() const { return m_replay; }
    void SetReplay(bool replay) { m_replay = replay; }
    bool SelfApply() const { return m_selfApply; }
    void SetSelfApply(bool selfApply) { m_selfApply = selfApply; }  // play back in every physics step

    // --- Running. It works only while it is enabled; disabling it during a race closes the recording.
    void Restart();  // record afresh, or play from the start
    void Reset();    // forgets the run
    void AddSample(bool force);
    void AddRestartEvent(float time);  // a respawn, at the race's unrounded time
    void AddBoostEvent();
    void AddAxleBreakEvent(int axleIndex);
    void ForceFinish(bool addFinalSample);
    void Apply();  // one step of playback
    bool IsFinished() const { return m_finished; }
    bool HasCompletedReplay() const { return m_currSample >= m_raceData.m_numSamples - 1; }

    // --- The run as bytes
    const std::string& Data();
    bool SetData(std::string_view ghost);  // false when it can't be read: the old run stays
    bool Deserialize(std::string_view ghost) { return SetData(ghost); }
    const std::string& Serialize();
    static std::unique_ptr<RaceData> ExtractData(std::string_view ghost, bool readSamples);  // null when unreadable
    static std::string CreateBlankRace(std::string_view truckType);
    static bool CheckForPhysicsGlitch(const RaceData* race) { return RaceData::CheckForPhysicsGlitch(race); }

    bool HasData() const { return m_raceData.m_numSamples != 0; }
    bool IsGlitched() const { return m_raceData.IsGlitched(); }
    const std::string& TruckModel() const { return m_raceData.m_truckModel; }
    const std::string& MascotId() const { return m_raceData.m_mascotId; }
    const std::string& HubsId() const { return m_raceData.m_hubsId; }
    const std::string& PaintJobId() const { return m_raceData.m_paintJobId; }
    int PrestigeLevel() const { return m_raceData.m_prestigeLevel; }
    int RaceDistance() const { return m_raceData.m_distance; }  // m
    void SetRaceDistance(int distance);
    float RaceTime() const { return m_raceData.m_time; }  // s
    void SetRaceTime(float time);

    void OnWake() override { m_selfApply = false; }
    void OnEnable() override;
    void OnStart() override;
    void OnStep() override;
    void OnDisable() override;

private:
    // Three moments of playback: now, one step ago (B) and two (A).
    template <class T>
    struct History {
        T now{}, prevB{}, prevA{};
        void Push(T value) {
            prevA = prevB;
            prevB = now;
            now = value;
        }
        void Collapse() { prevA = prevB = now; }
    };

    float Clock() const;  // game time since the recording or playback began
    void TakeTruckName();
    void HandOver();  // playback ended: physics takes the truck
    void PlaceTruck(bool isJump);
    void ReplayEvents();

    bool m_replay = false, m_selfApply = false, m_finished = false;
    Ref<Truck> m_target;
    Ref<TruckController> m_truckController;
    RaceData m_raceData;
    std::string m_data;  // the run as bytes; empty when it must be written anew

    // Doubles: after an hour, floats mix samples of 0.10 s with some of 0.12 s.
    double m_startTime = 0, m_lastSampleTime = 0;
    // The pedals, as last recorded or played. Ghosts hold changes only, so every run starts with both released.
    bool m_leftInput = false, m_rightInput = false;

    int m_currSample = 0, m_currInputEvent = 0, m_currRestartEvent = 0, m_currBoostEvent = 0, m_currBreakAxleEvent = 0;
    History<Vec2> m_position;
    History<float> m_time, m_tilt, m_farY;
    bool m_reset = false;  // passed a respawn that isn't shown yet
};
