#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Enum.h"
#include "engine/base/Maths.h"

// One run of a truck as a ghost stores it: samples of its two shells in whole
// steps, and what happened in between.
//
// Recording leaves slot 0 of the samples empty and the writer stops one short,
// while the reader copies slot 1 over slot 0. Stored ghosts rely on all three.
struct RaceData {
    struct Sample {
        int32_t m_quantizedTime = 0;      // hundredths of a second
        int32_t m_quantizedNearPosX = 0;  // steps of 5 cm
        int32_t m_quantizedNearPosY = 0;
        int32_t m_quantizedFarY = 0;      // how much higher the far shell is
        int32_t m_quantizedRotation = 0;  // steps of 2 degrees, flips added up

        static constexpr float k_positionStep = 0.05f;
        static constexpr float k_timeStep = 0.01f;
        static constexpr int k_rotationStep = 2;
        static constexpr int k_quantizedSamplePeriod = 10;

        // In float32 and cut toward zero: 0.29 s is 29 steps here, but 28 in doubles.
        static int32_t QuantizeTime(float seconds);
        static int32_t QuantizePositionX(float metres);
        static int32_t QuantizePositionY(float metres) { return QuantizePositionX(metres); }
        static int32_t QuantizeRotation(float degrees);

        float Time() const { return static_cast<float>(m_quantizedTime) * k_timeStep; }
        Vec2 NearPos() const {
            return Vec2(static_cast<float>(m_quantizedNearPosX), static_cast<float>(m_quantizedNearPosY)) *
                   k_positionStep;
        }
        float FarY() const { return static_cast<float>(m_quantizedFarY) * k_positionStep; }
        float Rotation() const { return static_cast<float>(m_quantizedRotation * k_rotationStep); }
        bool operator==(const Sample&) const = default;
    };
    struct InputEvent {
        MEMBER_ENUM(Type, LeftInputChanged, RightInputChanged)
        float m_time = 0;
        Type m_type = Type::LeftInputChanged;
    };
    struct RestartEvent {
        float m_time = 0;  // of the race, at the respawn
        Vec2 m_position{0};
    };
    struct AxleBreakEvent {
        float m_time = 0;
        uint8_t m_axleId = 0;
    };

    static constexpr int32_t k_version = 9, k_oldestVersion = 6;
    static constexpr int32_t k_glitched = 1;  // flag: physics threw the truck away at the end

    int32_t m_flags = 0;
    int32_t m_vehicleId = 0;
    std::string m_truckModel, m_mascotId, m_hubsId, m_paintJobId;
    uint8_t m_prestigeLevel = 0;
    int32_t m_distance = 0;  // metres
    float m_time = 0;

    int32_t m_numSamples = 0;
    std::vector<Sample> m_samples;
    int32_t m_numInputEvents = 0;
    std::vector<InputEvent> m_inputEvents;
    int32_t m_numRestarts = 0;
    std::vector<RestartEvent> m_restartEvents;
    int32_t m_numBoostEvents = 0;
    std::vector<float> m_boostTimes;
    int32_t m_numBreakAxleEvents = 0;
    std::vector<AxleBreakEvent> m_breakAxleEvents;

    bool IsGlitched() const { return m_flags & k_glitched; }
    void SetGlitched(bool isGlitched) { m_flags = isGlitched ? m_flags | k_glitched : m_flags & ~k_glitched; }
    void AddSample(const Sample& sample);                                                         // a recorded one
    void AddQuantizedSample(int32_t time, int32_t x, int32_t y, int32_t farY, int32_t rotation);  // a read one

    std::string Write() const;
    // None when the version is unknown, the bytes end early or don't make sense, or
    // (with samples) nothing was recorded. Without samples only what stands before them is read.
    static std::unique_ptr<RaceData> Read(std::string_view bytes, bool readSamples);
    static bool CheckForPhysicsGlitch(const RaceData* race);  // the last step is over 10 m long
};
