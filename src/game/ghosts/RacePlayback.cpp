// The half of RaceRecorder that plays a run back.
#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/physics/Body.h"
#include "engine/physics/Joint.h"
#include "engine/scene/Object.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"

namespace {

// Nothing drives that fast: it was put there.
constexpr float k_zeroVelocitiesThreshold = 200;        // m/s
constexpr float k_zeroVelocitiesThresholdAngle = 1000;  // degrees/s
constexpr float k_shortestStep = 0.01f;                 // s
constexpr float k_restartMargin = 0.03f;                // s; a sample this close before a respawn leads nowhere
constexpr float k_finishMargin = 3;                     // m; who stops further from the finish has crashed

// The time of a respawn as its sample holds it.
float SampledTime(const RaceData::RestartEvent& restart) { return std::floor(restart.m_time * 100) * 0.01f; }

// Part of the way, by the shorter turn.
float Blend(float from, float to, float fraction) {
    // From 350 to 10 the way is -340, wrapped to 20, and a full blend ends at 370; from 10 to 350
    // it is 340, then -20, and ends at -10. The result isn't brought back into 0 to 360.
    float way = to - from;
    way = std::clamp(way - std::floor(way / 360) * 360, 0.0f, 360.0f);
    if (way > 180) way -= 360;
    return from + way * fraction;
}

}  // namespace

// Plays one step of the run. m_currSample is the sample being driven towards, and the clock sets
// the truck between it and the one before. Once the index has reached the last sample, the next
// call hands the truck over to physics, and after that only the clock is pushed.
void RaceRecorder::Apply() {
    m_time.Push(Clock());
    if (m_finished || !m_truckController) return;
    const int last = m_raceData.m_numSamples - 1;
    if (m_currSample >= last) return HandOver();

    m_truckController->SetAntennaInvincibility(true);
    const auto sampleAt = [this](int i) -> const Sample& { return m_raceData.m_samples[static_cast<size_t>(i)]; };
    while (m_currSample < last && m_time.now >= sampleAt(m_currSample).Time()) ++m_currSample;
    // Keeps an earlier sample to blend from. last is at least 1 here, since 0 would have handed
    // over above.
    m_currSample = std::max(m_currSample, 1);

    const Sample& to = sampleAt(m_currSample);
    const Sample& from = sampleAt(m_currSample - 1);
    Vec2 position = from.NearPos();
    float time = from.Time(), farY = from.FarY(), tilt = from.Rotation();

    // A sample taken at a respawn still holds the place where the truck died.
    const auto restartAt = [this](int i) -> const RestartEvent& {
        return m_raceData.m_restartEvents[static_cast<size_t>(i)];
    };
    while (m_currRestartEvent < m_raceData.m_numRestarts && m_time.now >= restartAt(m_currRestartEvent).m_time) {
        ++m_currRestartEvent;
        m_reset = true;
    }
    // For a respawn at 5.004 s, a sample at 5.00 still belongs to the time before it, so the way
    // to the next sample starts from the respawn's own place and time.
    if (m_currRestartEvent > 0 && time <= SampledTime(restartAt(m_currRestartEvent - 1))) {
        const RestartEvent& restart = restartAt(m_currRestartEvent - 1);
        position = restart.m_position;
        time = restart.m_time;
        farY = tilt = 0;
    }
    const bool isBeforeRestart = m_currRestartEvent < m_raceData.m_numRestarts &&
                                 SampledTime(restartAt(m_currRestartEvent)) - to.Time() < k_restartMargin;

    const float span = to.Time() - time;
    // 0 holds the truck at the earlier sample until the respawn, instead of sliding it towards the
    // new place. It also avoids dividing by an empty span.
    const float fraction = isBeforeRestart || span <= 0 ? 0 : std::clamp((m_time.now - time) / span, 0.0f, 1.0f);
    // PlaceTruck divides the changes in these histories by the change in m_time, so they are
    // pushed before it runs, once for each push of the clock.
    m_position.Push(position + (to.NearPos() - position) * fraction);
    m_farY.Push(Blend(farY, to.FarY(), fraction));
    m_tilt.Push(Blend(tilt, to.Rotation(), fraction));
    PlaceTruck(isBeforeRestart);
    ReplayEvents();
}

// Either drives the shells at the speed the histories give, so that physics meets a moving truck,
// or puts them down afresh after a jump, at a respawn and at the start.
void RaceRecorder::PlaceTruck(bool isJump) {
    TruckController& truck = *m_truckController;
    Body& near = *truck.RigidBodyNear();
    Body& far = *truck.RigidBodyFar();
    const float step = std::max(m_time.prevB - m_time.prevA, k_shortestStep);
    const Vec2 velocity = (m_position.prevB - m_position.prevA) / step;
    const float turning = (m_tilt.prevB - m_tilt.prevA) / step;
    isJump = isJump || glm::length(velocity) > k_zeroVelocitiesThreshold ||
             std::abs(turning) > k_zeroVelocitiesThresholdAngle;

    // Restart calls Apply with the clock at exactly 0, when the histories may still hold the end
    // of an earlier run.
    if (!isJump && !m_reset && m_time.now != 0) {
        for (Body* shell : {&near, &far}) {
            shell->SetKinematic(false);
            shell->SetPose(m_position.prevB + Vec2(0, shell == &far ? m_farY.now : 0), m_tilt.prevB);
            shell->SetVelocity(velocity);
            shell->SetAngularVelocity(turning);
        }
        return;
    }
    if (m_reset) truck.PlayRespawnDeathEffect();
    // The next speed comes from these histories, and the jump must not show up in it.
    m_position.Collapse();
    m_tilt.Collapse();
    m_farY.Collapse();
    near.SetPose(m_position.now, m_tilt.now);
    far.SetPose(m_position.now, m_tilt.now);
    truck.ResetAntennaSections(Vec2(0), 0);
    if (isJump || m_reset) truck.ResetPosition(true, m_position.now, m_tilt.now, Vec2(0), 0);
    m_reset = false;
}

void RaceRecorder::ReplayEvents() {
    TruckController& truck = *m_truckController;
    const auto isDue = [this](int next, int count, auto&& timeOf) {
        return next < count && m_time.now >= timeOf(static_cast<size_t>(next));
    };
    while (isDue(m_currInputEvent, m_raceData.m_numInputEvents,
                 [this](size_t i) { return m_raceData.m_inputEvents[i].m_time; })) {
        const InputEvent& event = m_raceData.m_inputEvents[static_cast<size_t>(m_currInputEvent++)];
        // Events hold changes, not states. The pedals must start out released, as Restart leaves
        // them, and no event may be skipped, or the later ones of that pedal would come out
        // reversed.
        bool& pedal = event.m_type == InputEvent::Type::LeftInputChanged ? m_leftInput : m_rightInput;
        pedal = !pedal;
    }
    truck.SetLeftInput(m_leftInput);  // in every step, for a respawn releases them
    truck.SetRightInput(m_rightInput);
    while (
        isDue(m_currBoostEvent, m_raceData.m_numBoostEvents, [this](size_t i) { return m_raceData.m_boostTimes[i]; })) {
        ++m_currBoostEvent;
        truck.Boost();
    }
    while (isDue(m_currBreakAxleEvent, m_raceData.m_numBreakAxleEvents,
                 [this](size_t i) { return m_raceData.m_breakAxleEvents[i].m_time; })) {
        const int axle = m_raceData.m_breakAxleEvents[static_cast<size_t>(m_currBreakAxleEvent++)].m_axleId;
        // The id comes from the ghost's bytes, and this truck may have fewer axles.
        if (axle < static_cast<int>(truck.m_axles.size())) truck.BreakAxle(axle);
    }
}

// Leaves the truck to physics at the speed between the last two samples passed, so that it rolls
// on instead of stopping dead. With fewer than two it starts from rest.
void RaceRecorder::HandOver() {
    TruckController& truck = *m_truckController;
    Vec2 velocity(0);
    if (m_currSample >= 2) {
        const Sample& to = m_raceData.m_samples[static_cast<size_t>(m_currSample) - 1];
        const Sample& from = m_raceData.m_samples[static_cast<size_t>(m_currSample) - 2];
        const float step = to.Time() - from.Time();
        if (step > 0) velocity = (to.NearPos() - from.NearPos()) / step;
    }
    for (Body* shell : {truck.RigidBodyNear(), truck.RigidBodyFar()}) {
        shell->SetKinematic(false);
        shell->SetVelocity(velocity);
    }
    // The wheels are bodies of their own: at another speed than the shells they would tug at the
    // joints.
    for (const TruckController::Axle& axle : truck.m_axles) {
        for (const Ref<WheelJoint>& joint : {axle.m_wheelJointLeft, axle.m_wheelJointRight}) {
            if (joint && joint->Connected()) joint->Connected()->SetVelocity(velocity);
        }
    }
    const Level* level = Find<Level>();
    const int count = m_raceData.m_numSamples;
    // On a stage of 1000 m, a run that ends at 996 has crashed and one that ends at 997 has not.
    // Without a level only an empty run counts as crashed.
    const bool hasCrashed = count == 0 || (level && m_raceData.m_samples[static_cast<size_t>(count) - 1].NearPos().x <
                                                        level->GetLevelDistance() - k_finishMargin);
    if (hasCrashed)
        truck.ForceAntennaBreak(1);
    else
        truck.SetAntennaInvincibility(false);
    truck.SetLeftInput(false);  // or it would race on behind the flag
    truck.SetRightInput(false);
    m_finished = true;
}
