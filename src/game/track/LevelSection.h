#pragma once

#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Enum.h"
#include "engine/base/Maths.h"
#include "engine/base/Ref.h"
#include "engine/base/Types.h"

class PropObject;

ENUM(DrawBridgeLength, Short, Medium, Long)  // DrawBridgeSection::Length

// One stretch of track: its ground, what lies on it, and the settings of its
// obstacle. A stage is a list of these, laid end to end.
//
// Its curve and its pickups share a frame of their own: x along the track, y up,
// and the curve's first key lies at m_startPos.
//
// Copies are whole. What a generated stage takes from a chunk is less: see ForGeneratedStage.
class LevelSection {
public:
    MEMBER_ENUM(LevelSectionType, Hill, FinishLine, CarCrushing, Ravine, Drawbridge, Loop, Booster, FlipFlaps,
                Switchback, SeeSaw, PowerPulley, BoulderBash, SeeSawSmash, WreckingBall, DoorDrop, Catapult, Checkpoint)
    MEMBER_ENUM(SurfaceType, Tarmac, Sand, Ice, Snow, Mud)
    MEMBER_ENUM(BridgeType, Off, Taut, Slack, Droopy, Crumble, Platform)
    MEMBER_ENUM(LoopType, Standard, Double, Split)

    struct Coin {
        Vec3 m_position{2, 3, 0};
        int m_value = 1;            // tier 1 to 3
        bool m_lockToProp = false;  // rides on the prop below
        int m_propToLockTo = 0;
        bool m_collected = false;  // while the race runs
        FIELDS(m_position, m_value, m_lockToProp, m_propToLockTo)
    };
    struct Fuel {
        Vec3 m_position{2, 3, 0};
        bool m_collected = false;
        FIELDS(m_position)
    };
    struct Prop {
        // Each names its template: "PropCrate".
        MEMBER_ENUM(PropType, Trailer, Ball, ExplosiveIncendiary, ExplosiveShockwave, Log, LogB, Fan, TrailerB, Tyre,
                    Kicker, Boulder, Platform, PlatformB, PlatformC, Crate, Tornado, CrateShockwave, CrateIncendiary,
                    Pallet, PalletB, PlatformIce, PlatformIceB, PlatformIceC)
        PropType m_type = PropType::Trailer;
        Vec3 m_position{0};
        float m_rotation = 0;           // degrees
        bool m_waitForTrigger = false;  // frozen until a truck crosses its trigger line
        float m_triggerDistance = -10;
        float m_triggerTime = 0;  // seconds before it comes to that line, by its speed
        float m_windForce = 1;
        float m_windDistance = 15;
        int m_propID = -1;  // within the section, for coins that ride on it
        Ref<PropObject> m_propInstancePlayer, m_propInstanceOpponent;
        FIELDS(m_type, m_position, m_rotation, m_waitForTrigger, m_triggerDistance, m_triggerTime, m_windForce,
               m_windDistance, m_propID)

        Vec3 HandleOffset() const;  // where trailers are held
    };

    LevelSection() = default;
    explicit LevelSection(LevelSectionType type) : m_type(type) {}
    // A generated stage takes ground, pickups and most obstacle settings. Water,
    // the drag of surfaces, car configurations and boost forces start afresh.
    static LevelSection ForGeneratedStage(const LevelSection& ofChunk);

    // The ground profile: authored for hills, fixed by the obstacle otherwise.
    // After a change of its measures call ProfileChanged; the layout does, too.
    const Curve& HillCurve() const;
    void ProfileChanged();

    float FirstTime() const { return HillCurve().Keys().front().time; }
    float LastTime() const { return HillCurve().Keys().back().time; }
    float Span() const { return LastTime() - FirstTime(); }  // metres along x
    float HeightChange() const;
    // Any point of the section's frame in the world, without a lane's depth.
    Vec3 ToWorld(Vec3 point) const;
    float GetSectionLength() const;  // along the ground
    int GetTiles(float meshLength) const;
    void CalculateEqualiseCurve();
    void CalculateWaterPoolValues();

    LevelSectionType m_type = LevelSectionType::Hill;
    Curve m_hillCurve = Curve::Straight(0, 0, 100, 10);
    SurfaceType m_surfaceType = SurfaceType::Tarmac;
    bool m_noiseOverride = false;  // of the stage's m_noiseAmplitude
    float m_noiseAmplitude = 1;
    std::vector<Coin> m_coins;
    std::vector<Fuel> m_fuel;
    std::vector<Prop> m_props;
    int m_localID = 0;                // the last prop id given out
    std::vector<float> m_billboards;  // metres from its start: boards behind the track, at least 5 m apart
    std::vector<float> m_leapSigns;   // likewise: 25 m before a leap that wants the gas let go

    bool m_waterPool = false;
    float m_waterPoolHeight = 0;  // above the first point

    // Layers that slow what drives through them: drag per second, metres.
    static constexpr float k_sandThickness = 0.05f, k_sandThicknessFade = 5;
    float m_sandDrag = 0.2f, m_sandAngularDrag = 0.5f;
    float m_snowDrag = 0.8f, m_snowAngularDrag = 2, m_snowThickness = 0.6f, m_snowThicknessFade = 10;
    float m_mudDrag = 0.6f, m_mudAngularDrag = 0.5f, m_mudThickness = 0.5f, m_mudThicknessFade = 10;

    float m_ravineWidth = 30, m_ravineOffset = 0;
    BridgeType m_bridgeType = BridgeType::Off;
    float m_crumbleDelay = 0.4f;
    float m_platformOffset = -2;

    DrawBridgeLength m_drawbridgeLength = DrawBridgeLength::Medium;
    float m_openingTime = 3, m_openTime = 3, m_closingTime = 3, m_closedTime = 3;
    float m_openAngle = 90;
    float m_triggerDistance = -10;
    bool m_hingeFromRight = false, m_startOpen = false, m_waitForTrigger = true, m_instantRotate = false;
    float m_breakForce = 100;

    int m_configID = 0;  // which cars to crush
    float m_carCrushingLength = 30;
    float m_boostForce = 50;
    LoopType m_loopType = LoopType::Standard;
    float m_boulderBashRavineWidth = 10;
    float m_wreckingBallTriggerDistance = -20;
    float m_catapultChargeRate = 0.3f, m_catapultLaunchForceMin = 2, m_catapultLaunchForceMax = 5,
          m_catapultLaunchAngle = -90;

    float m_lengthSampleOffset = 0.1f, m_equaliseSampleOffset = 0.5f;  // metres between samples

    FIELDS(m_type, m_hillCurve, m_surfaceType, m_noiseOverride, m_noiseAmplitude, m_coins, m_fuel, m_props, m_localID,
           m_billboards, m_leapSigns, m_waterPool, m_waterPoolHeight, m_sandDrag, m_sandAngularDrag, m_snowDrag,
           m_snowAngularDrag, m_snowThickness, m_snowThicknessFade, m_mudDrag, m_mudAngularDrag, m_mudThickness,
           m_mudThicknessFade, m_ravineWidth, m_ravineOffset, m_bridgeType, m_crumbleDelay, m_platformOffset,
           m_drawbridgeLength, m_openingTime, m_openTime, m_closingTime, m_closedTime, m_openAngle, m_triggerDistance,
           m_hingeFromRight, m_startOpen, m_waitForTrigger, m_instantRotate, m_breakForce, m_configID,
           m_carCrushingLength, m_boostForce, m_loopType, m_boulderBashRavineWidth, m_wreckingBallTriggerDistance,
           m_catapultChargeRate, m_catapultLaunchForceMin, m_catapultLaunchForceMax, m_catapultLaunchAngle,
           m_lengthSampleOffset, m_equaliseSampleOffset)

    // --- Computed when the track is laid out
    Vec3 m_startPos{0}, m_endPos{0};
    bool m_startCap = false, m_endCap = false;            // the ground closes there
    bool m_startBlend = false, m_endBlend = false;        // or fades into its neighbour
    Curve m_equaliseCurve = Curve::Straight(0, 0, 1, 1);  // share of the way -> share of the span
    float m_waterPoolStartX = 0;   // from the first point; -1: the ground never dips below the water
    float m_waterPoolLength = -1;  // -1: no pool
    std::vector<Vec2> m_waterSurfacePositions, m_waterSurfaceNormals;  // from its start; of water that isn't level

private:
    Curve Profile() const;
    mutable Curve m_profile;  // of all but hills, made when first asked for
};
