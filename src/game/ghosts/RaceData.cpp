/*
 * Packs one run of a truck into bytes and unpacks it again with checks. Write and Read go through
 * the same fields in the same order: a header, the restarts, the samples, then the input, boost
 * and axle events. Samples are stored as differences from the one before, and the restarts stand
 * ahead of them because both sides need them to know where the differences start over. Bytes that
 * Read can't accept give null.
 */
#include "game/ghosts/RaceData.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Bytes.h"
#include "engine/base/Log.h"
#include "engine/base/Numbers.h"
#include "game/vehicle/VehicleType.h"

int32_t RaceData::Sample::QuantizeTime(float seconds) { return ToInt(seconds / k_timeStep); }
int32_t RaceData::Sample::QuantizePositionX(float metres) { return ToInt(metres / k_positionStep); }
int32_t RaceData::Sample::QuantizeRotation(float degrees) { return ToInt(degrees * 0.5f); }

// Three recorded samples lie in slots 1 to 3, and Write then puts out slots 0 to 2. A buffer of n
// slots thus takes n - 1 samples, and later ones are dropped.
void RaceData::AddSample(const Sample& sample) {
    const size_t slot = static_cast<size_t>(m_numSamples) + 1;
    if (slot >= m_samples.size()) {
        LogError("RACE RECORDER SAMPLE BUFFER FULL, INCREASE BUFFER SIZE IN RACERECORDER");
        return;
    }
    m_samples[slot] = sample;
    ++m_numSamples;
}

// Fills from slot 0 without looking at the size, so the caller has to make room first, as
// ReadSamples does.
void RaceData::AddQuantizedSample(int32_t time, int32_t x, int32_t y, int32_t farY, int32_t rotation) {
    m_samples[static_cast<size_t>(m_numSamples)] = {time, x, y, farY, rotation};
    ++m_numSamples;
}

std::string RaceData::Write() const {
    ByteWriter out;
    out.I32(k_version);
    out.I32(m_flags);
    out.I32(m_vehicleId);
    out.Text(m_mascotId);
    out.Text(m_hubsId);
    out.Text(m_paintJobId);
    out.U8(m_prestigeLevel);
    out.I32(m_distance);
    out.Float(m_time);

    out.I32(m_numRestarts);
    for (int32_t i = 0; i < m_numRestarts; ++i) {
        const RestartEvent& restart = m_restartEvents[static_cast<size_t>(i)];
        out.Float(restart.m_time);
        out.Float(restart.m_position.x);
        out.Float(restart.m_position.y);
    }

    const Sample none;
    Sample last = m_samples.empty() ? none : m_samples[0];
    out.I32(m_numSamples);
    // The first sample goes out in whole values, but without its time and farY, which the reader
    // takes as 0.
    out.I32(last.m_quantizedNearPosX);
    out.I32(last.m_quantizedNearPosY);
    out.I32(last.m_quantizedRotation);
    int32_t nextRestart = 0;
    int32_t owedTime = 0;  // what didn't fit into the steps so far
    for (int32_t i = 1; i < m_numSamples; ++i) {
        const Sample& sample = m_samples[static_cast<size_t>(i)];
        // One byte holds how far a step strays from the usual 10 hundredths, and what doesn't fit
        // goes to the next. After a gap of 150, wanted is 140: 127 is stored and 13 owed. If a
        // usual gap of 10 follows, 13 is stored, and the reader's 137 + 23 comes to the same 160.
        const int32_t wanted =
            sample.m_quantizedTime - last.m_quantizedTime - Sample::k_quantizedSamplePeriod + owedTime;
        const int32_t step = std::clamp(wanted, -128, 127);
        owedTime = wanted - step;
        out.U8(static_cast<uint8_t>(step));
        // A sample at the very time of the restart counts here, while ReadSamples waits for a
        // later one. For a restart at 500 hundredths, sample 500 is written as zeros and read back
        // at the old place; sample 510 is then the restart's position plus the way from 500 to
        // 510. Both sides take at most one restart per sample and have to keep in step on this.
        const bool isRestart =
            nextRestart < m_numRestarts &&
            sample.m_quantizedTime >= Sample::QuantizeTime(m_restartEvents[static_cast<size_t>(nextRestart)].m_time);
        if (isRestart) ++nextRestart;
        // The reader starts again from the restart's own position.
        out.I16(isRestart ? 0 : static_cast<int16_t>(sample.m_quantizedNearPosX - last.m_quantizedNearPosX));
        out.I16(isRestart ? 0 : static_cast<int16_t>(sample.m_quantizedNearPosY - last.m_quantizedNearPosY));
        out.U8(isRestart ? 0 : static_cast<uint8_t>(sample.m_quantizedFarY - last.m_quantizedFarY));
        out.U8(isRestart ? 0 : static_cast<uint8_t>(sample.m_quantizedRotation - last.m_quantizedRotation));
        last = sample;
    }

    out.I32(m_numInputEvents);
    for (int32_t i = 0; i < m_numInputEvents; ++i) {
        const InputEvent& event = m_inputEvents[static_cast<size_t>(i)];
        // The sign tells the two inputs apart, even at time 0: -0.0 has its own sign bit, which
        // ReadEvents asks for with signbit.
        out.Float(event.m_type == InputEvent::Type::LeftInputChanged ? -event.m_time : event.m_time);
    }
    out.I32(m_numBoostEvents);
    for (int32_t i = 0; i < m_numBoostEvents; ++i) out.Float(m_boostTimes[static_cast<size_t>(i)]);
    out.I32(m_numBreakAxleEvents);
    for (int32_t i = 0; i < m_numBreakAxleEvents; ++i) {
        out.Float(m_breakAxleEvents[static_cast<size_t>(i)].m_time);
        out.U8(m_breakAxleEvents[static_cast<size_t>(i)].m_axleId);
    }
    return out.Take();
}

namespace {

// A single wrong bit moves a truck by thousands of kilometres, where physics stands still or gives up.
bool IsOnAnyStage(Vec2 position) {
    constexpr float k_furthest = 8191;  // metres; no result counts for more
    // NaN fails these comparisons too.
    return std::abs(position.x) <= k_furthest && std::abs(position.y) <= k_furthest;
}

// ReadSamples turns the restarts into whole steps, so their times must be finite and their
// positions in range before it runs.
bool MakesSense(const RaceData& race) {
    const bool restartsDo = std::ranges::all_of(race.m_restartEvents, [](const RaceData::RestartEvent& restart) {
        return std::isfinite(restart.m_time) && IsOnAnyStage(restart.m_position);
    });
    const bool isTruck = race.m_vehicleId >= 0 && race.m_vehicleId < static_cast<int32_t>(VehicleType::NumVehicleTypes);
    return isTruck && restartsDo && std::isfinite(race.m_time);
}

void ReadSamples(RaceData& race, ByteReader& in) {
    using Sample = RaceData::Sample;
    constexpr size_t k_stepBytes = 7;
    const int32_t count = in.I32();
    if (count < 0) throw BytesError("a negative number of samples");
    const int32_t firstX = in.I32(), firstY = in.I32(), firstRotation = in.I32();
    if (count == 0) return;
    // Checked before the resize, so that a broken count can't ask for memory the bytes don't back
    // up. The first sample takes no step: 71 samples need 70 * 7 = 490 bytes.
    if (static_cast<size_t>(count - 1) > in.Left() / k_stepBytes) throw BytesError("more samples than bytes");

    race.m_samples.resize(static_cast<size_t>(count));
    const auto add = [&race](int32_t time, int32_t x, int32_t y, int32_t farY, int32_t rotation) {
        constexpr int32_t k_mostTurns = 1000;
        race.AddQuantizedSample(time, x, y, farY, rotation);
        const Sample& added = race.m_samples[static_cast<size_t>(race.m_numSamples) - 1];
        // The rotation becomes a float before the product, since doubling a huge int could
        // overflow. Past this check it is at most 180000 steps, which Rotation() can double as an
        // int.
        if (!IsOnAnyStage(added.NearPos()) || !IsOnAnyStage({0, added.FarY()}) ||
            std::abs(static_cast<float>(rotation)) * Sample::k_rotationStep > 360 * k_mostTurns)
            throw BytesError("no truck has ever been there");
    };
    add(0, firstX, firstY, 0, firstRotation);
    // Sums may run over in a hostile file: unsigned, so that they only wrap.
    uint32_t time = 0, x = static_cast<uint32_t>(firstX), y = static_cast<uint32_t>(firstY), farY = 0,
             rotation = static_cast<uint32_t>(firstRotation);
    size_t nextRestart = 0;
    for (int32_t i = 1; i < count; ++i) {
        time += static_cast<uint32_t>(static_cast<int8_t>(in.U8()) + Sample::k_quantizedSamplePeriod);
        if (nextRestart < race.m_restartEvents.size()) {
            const RaceData::RestartEvent& restart = race.m_restartEvents[nextRestart];
            if (Sample::QuantizeTime(restart.m_time) < static_cast<int32_t>(time)) {
                x = static_cast<uint32_t>(Sample::QuantizePositionX(restart.m_position.x));
                y = static_cast<uint32_t>(Sample::QuantizePositionY(restart.m_position.y));
                // A restart event holds neither tilt nor far shell, so both start over from zero.
                farY = rotation = 0;
                ++nextRestart;
            }
        }
        x += static_cast<uint32_t>(in.I16());
        y += static_cast<uint32_t>(in.I16());
        farY += static_cast<uint32_t>(static_cast<int8_t>(in.U8()));
        rotation += static_cast<uint32_t>(static_cast<int8_t>(in.U8()));
        add(static_cast<int32_t>(time), static_cast<int32_t>(x), static_cast<int32_t>(y), static_cast<int32_t>(farY),
            static_cast<int32_t>(rotation));
    }
    // AddSample never fills slot 0, so playback would otherwise set out from whatever stood there,
    // such as the origin, and not from the first real place.
    if (race.m_samples.size() > 1) {
        race.m_samples[0] = race.m_samples[1];
        race.m_samples[0].m_quantizedTime = 0;
    }
}

void ReadEvents(RaceData& race, ByteReader& in, int32_t version) {
    race.m_inputEvents.resize(in.Count(4));
    race.m_numInputEvents = static_cast<int32_t>(race.m_inputEvents.size());
    for (RaceData::InputEvent& event : race.m_inputEvents) {
        const float time = in.Float();
        using Type = RaceData::InputEvent::Type;
        event = {std::abs(time), std::signbit(time) ? Type::LeftInputChanged : Type::RightInputChanged};
    }
    // Older versions end here, and their boost and axle lists stay empty with counts of 0.
    if (version < 9) return;
    race.m_boostTimes.resize(in.Count(4));
    race.m_numBoostEvents = static_cast<int32_t>(race.m_boostTimes.size());
    for (float& time : race.m_boostTimes) time = in.Float();
    race.m_breakAxleEvents.resize(in.Count(5));
    race.m_numBreakAxleEvents = static_cast<int32_t>(race.m_breakAxleEvents.size());
    for (RaceData::AxleBreakEvent& event : race.m_breakAxleEvents) {
        event.m_time = in.Float();
        event.m_axleId = in.U8();
    }
}

}  // namespace

std::unique_ptr<RaceData> RaceData::Read(std::string_view bytes, bool readSamples) try {
    ByteReader in(bytes);
    const int32_t version = in.I32();
    if (version < k_oldestVersion || version > k_version) return nullptr;

    auto race = std::make_unique<RaceData>();
    race->m_flags = in.I32();
    race->m_vehicleId = in.I32();
    race->m_truckModel = EnumName(static_cast<VehicleType>(race->m_vehicleId));
    // Fields that came with a later version keep their defaults in older ghosts. A new field needs
    // a higher k_version and a test like these, or older bytes would be read out of step.
    if (version >= 8) {
        race->m_mascotId = in.Text();
        race->m_hubsId = in.Text();
        race->m_paintJobId = in.Text();
    }
    if (version >= 9) race->m_prestigeLevel = in.U8();
    race->m_distance = in.I32();
    race->m_time = in.Float();
    if (!readSamples) return race;

    race->m_restartEvents.resize(in.Count(12));
    race->m_numRestarts = static_cast<int32_t>(race->m_restartEvents.size());
    for (RestartEvent& restart : race->m_restartEvents) {
        restart.m_time = in.Float();
        restart.m_position = {in.Float(), 0};
        restart.m_position.y = in.Float();
    }
    if (!MakesSense(*race)) return nullptr;
    ReadSamples(*race, in);
    if (race->m_numSamples == 0) return nullptr;
    ReadEvents(*race, in, version);
    if (CheckForPhysicsGlitch(race.get())) race->SetGlitched(true);
    return race;
} catch (const BytesError&) {
    return nullptr;
}

bool RaceData::CheckForPhysicsGlitch(const RaceData* race) {
    if (!race || race->m_numSamples < 2) return false;
    // In whole steps: exactly 10 m is no glitch, which metres in floating point can't tell.
    constexpr int64_t k_limit = 200;  // steps, 10 m
    const Sample& last = race->m_samples[static_cast<size_t>(race->m_numSamples) - 1];
    const Sample& before = race->m_samples[static_cast<size_t>(race->m_numSamples) - 2];
    // Squares are compared: 120 and 160 steps give 40000, exactly 10 m and no glitch, while 121
    // and 160 give 40241 and count as one. The differences are taken in doubles because two int32
    // far apart could overflow.
    const double dx = static_cast<double>(last.m_quantizedNearPosX) - before.m_quantizedNearPosX;
    const double dy = static_cast<double>(last.m_quantizedNearPosY) - before.m_quantizedNearPosY;
    return dx * dx + dy * dy > static_cast<double>(k_limit * k_limit);
}
