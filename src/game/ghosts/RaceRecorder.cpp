/*
 * Records a truck's run step by step, and keeps the clock and cursors with which the same class
 * plays one back. m_replay picks the side: a recorder fills m_raceData through AddSample and the
 * event methods, while a replay follows it in Apply, for instance after SetData. Reset gives the
 * lists their room for recording. Data keeps the bytes it has written until Reset, SetData,
 * SetRaceDistance or SetRaceTime clears them, while Serialize writes them afresh.
 */
#include "game/ghosts/RaceRecorder.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Numbers.h"
#include "engine/physics/Body.h"
#include "engine/physics/Joint.h"
#include "engine/scene/World.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/core/VorlaCore.h"

COMPONENT(RaceRecorder)

namespace {

const Truck* FindListedTruck(std::string_view name) {
    const TruckLibrary* trucks = Game::TruckLibrary();
    return trucks ? trucks->GetTruck(name) : nullptr;
}

}  // namespace

Truck* RaceRecorder::Target() const { return m_target.Get(); }

void RaceRecorder::SetTarget(Truck* truck) {
    m_target = truck;
    m_truckController = truck ? truck->TruckController() : nullptr;
    m_currSample = 0;
    if (!truck) return;
    if (m_truckController) m_raceData.m_prestigeLevel = static_cast<uint8_t>(m_truckController->PrestigeLevel());
    // Has to come before the look-up below, which goes by the name it sets.
    TakeTruckName();
    if (const Truck* listed = FindListedTruck(m_raceData.m_truckModel)) {
        m_raceData.m_mascotId = listed->EquippedMascotID();
        m_raceData.m_hubsId = listed->EquippedHubID();
        m_raceData.m_paintJobId = listed->EquippedPaintJobID();
    }
}

void RaceRecorder::TakeTruckName() {
    m_raceData.m_truckModel = m_target ? m_target->GetObject().Name() : std::string();
    const Truck* listed = FindListedTruck(m_raceData.m_truckModel);
    // A truck that isn't listed gives its own type; without a target either, the id stays as it
    // was.
    if (!listed) listed = m_target.Get();
    if (listed) m_raceData.m_vehicleId = static_cast<int32_t>(listed->Type());
}

// Subtracted in double and only then cut to float, or a long session would cost the small steps
// their precision.
float RaceRecorder::Clock() const { return static_cast<float>(GetWorld().Time().game - m_startTime); }

// --- Recording

void RaceRecorder::OnEnable() {
    if (m_replay) Restart();
}

void RaceRecorder::OnStart() {
    if (m_replay) return;
    if (!HasData()) {  // or the clock of a race that has begun would jump
        m_startTime = GetWorld().Time().game;
        if (m_truckController) AddSample(false);
    }
    TakeTruckName();
    VorlaCore::Log("Starting RaceRecorder: " + m_raceData.m_truckModel + " - " +
                   std::to_string(m_raceData.m_vehicleId));
}

void RaceRecorder::OnStep() {
    if (m_selfApply) Apply();
    const Level* level = Find<Level>();
    if (m_replay || !m_truckController || m_truckController->IsDead()) return;
    if (level && !level->IsWaitingForRespawnStart()) AddSample(false);
}

void RaceRecorder::OnDisable() {
    const Level* level = Find<Level>();
    if (level && level->HasRaceStarted()) ForceFinish(true);
}

void RaceRecorder::Restart() {
    if (!m_replay) return Reset();
    // The clock has to read 0 when Apply runs below: PlaceTruck then puts the truck down instead
    // of driving it over from where it was.
    m_startTime = GetWorld().Time().game;
    m_finished = m_leftInput = m_rightInput = false;
    m_currSample = m_currInputEvent = m_currRestartEvent = m_currBoostEvent = m_currBreakAxleEvent = 0;
    Apply();
}

void RaceRecorder::Reset() {
    m_raceData.m_numSamples = m_raceData.m_numInputEvents = m_raceData.m_numRestarts = 0;
    m_raceData.m_numBoostEvents = m_raceData.m_numBreakAxleEvents = 0;
    // Recording writes in place, so the lists get their full length here, and the counts alone say
    // how much is in use. Old entries may stay behind them.
    m_raceData.m_samples.resize(k_maxSamples);
    m_raceData.m_inputEvents.resize(k_maxInputEvents);
    m_raceData.m_restartEvents.resize(k_maxRestarts);
    m_raceData.m_boostTimes.resize(k_maxBoostEvents);
    m_raceData.m_breakAxleEvents.resize(k_maxAxleBreakEvents);
    TakeTruckName();
    m_finished = m_leftInput = m_rightInput = false;
    m_data.clear();
    m_startTime = GetWorld().Time().game;
    if (m_truckController) AddSample(false);
}

// Samples wait for k_samplePeriod unless forced, but the pedals are looked at in every call, so a
// press between two samples keeps its own time. Needs a truck controller, which the callers check
// for.
void RaceRecorder::AddSample(bool force) {
    const double now = GetWorld().Time().game;
    if (force || static_cast<float>(now - m_lastSampleTime) >= k_samplePeriod) {
        const Body& near = *m_truckController->RigidBodyNear();
        const Body& far = *m_truckController->RigidBodyFar();
        m_raceData.AddSample({Sample::QuantizeTime(Clock()), Sample::QuantizePositionX(near.Position().x),
                              Sample::QuantizePositionY(near.Position().y),
                              Sample::QuantizePositionY(far.Position().y - near.Position().y),
                              Sample::QuantizeRotation(near.Angle())});
        m_lastSampleTime = now;
    }
    const auto record = [this](bool& known, bool isHeld, InputEvent::Type type) {
        if (known == isHeld) return;
        known = isHeld;
        if (m_raceData.m_numInputEvents == static_cast<int32_t>(k_maxInputEvents)) return;
        m_raceData.m_inputEvents[static_cast<size_t>(m_raceData.m_numInputEvents++)] = {Clock(), type};
    };
    record(m_leftInput, m_truckController->LeftInput(), InputEvent::Type::LeftInputChanged);
    record(m_rightInput, m_truckController->RightInput(), InputEvent::Type::RightInputChanged);
}

void RaceRecorder::AddRestartEvent(float time) {
    if (!m_truckController) return;
    if (m_raceData.m_numRestarts < static_cast<int32_t>(k_maxRestarts)) {
        m_raceData.m_restartEvents[static_cast<size_t>(m_raceData.m_numRestarts++)] = {
            time, m_truckController->RigidBodyNear()->Position()};
    }
    // For a respawn at race time 12 with the game at 100, the start moves to 88, and Clock goes on
    // from 12.
    m_startTime = GetWorld().Time().game - static_cast<double>(time);  // the race's clock stood still until now
    // Forced, so that a sample stands at the time of the restart itself, where Write starts the
    // differences over.
    AddSample(true);
}

// There is no room at all before the race has started.
void RaceRecorder::AddBoostEvent() {
    if (m_raceData.m_numBoostEvents >= static_cast<int32_t>(m_raceData.m_boostTimes.size())) return;
    m_raceData.m_boostTimes[static_cast<size_t>(m_raceData.m_numBoostEvents++)] = Clock();
}

void RaceRecorder::AddAxleBreakEvent(int axleIndex) {
    if (m_raceData.m_numBreakAxleEvents >= static_cast<int32_t>(m_raceData.m_breakAxleEvents.size())) return;
    m_raceData.m_breakAxleEvents[static_cast<size_t>(m_raceData.m_numBreakAxleEvents++)] = {
        Clock(), static_cast<uint8_t>(axleIndex)};
}

void RaceRecorder::ForceFinish(bool addFinalSample) {
    m_selfApply = false;
    if (m_replay || !m_truckController) return;
    // Write leaves out the newest recorded sample. This extra one takes that place, so the last
    // regular one is stored.
    if (addFinalSample && m_target) AddSample(true);
    if (const Level* level = Find<Level>()) {
        m_raceData.m_time = level->RaceTime();
        m_raceData.m_distance = ToInt(m_truckController->CourseDistance());
    }
}

// --- As bytes

const std::string& RaceRecorder::Data() { return m_data.empty() ? Serialize() : m_data; }

const std::string& RaceRecorder::Serialize() { return m_data = m_raceData.Write(); }

// Reads into a separate run first, so bytes that Read turns down leave the current one untouched.
// The playback cursors stay where they are, and Restart has to follow for the new run to play from
// its beginning. Data will write it in the current version, even if it came in an older one.
bool RaceRecorder::SetData(std::string_view ghost) {
    const auto race = RaceData::Read(ghost, true);
    if (!race) return false;
    m_raceData = *race;
    m_data.clear();
    return true;
}

std::unique_ptr<RaceData> RaceRecorder::ExtractData(std::string_view ghost, bool readSamples) {
    return RaceData::Read(ghost, readSamples);
}

// An unlisted type leaves the vehicle id at 0. With no samples inside, the bytes can be read back
// only with readSamples false, so SetData turns them down.
std::string RaceRecorder::CreateBlankRace(std::string_view truckType) {
    RaceData race;
    if (const Truck* truck = FindListedTruck(truckType)) race.m_vehicleId = static_cast<int32_t>(truck->Type());
    return race.Write();
}

void RaceRecorder::SetRaceDistance(int distance) {
    m_raceData.m_distance = distance;
    // Otherwise Data would go on handing out bytes with the old distance.
    m_data.clear();
}

void RaceRecorder::SetRaceTime(float time) {
    m_raceData.m_time = time;
    m_data.clear();
}
