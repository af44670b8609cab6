#pragma once

#include <algorithm>
#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "foundation/DelayableScheduler.h"
#include "game/track/EnvironmentType.h"
#include "game/track/LevelSection.h"

class CarCrushController;
class CoinObject;
class Collider;
class FinishLineSection;
class FuelObject;
class Hills;
class LoopSection;
class PropObject;
class RaceRecorder;
class StageInfo;
class TouchLook;
class TrackPool;
class Truck;
class TruckController;
struct PhysicsMaterial;
struct ReplayDescription;

// The loaded stage: its track, the race on it, and the two trucks.
//
// The track runs along +x from 0. The player's lane lies at depth -3.9, the
// ghost's at +3.9. Sections and pickups keep their addresses from the first
// initialise task on, so others may point to them while the level lives.
//
// A stage is loaded with LoadStage (StageFile.h), then CreateInitializeTasks,
// then CreateStartTasks. Track building is spread over folder build/.
class Level : public Component {
public:
    using EnvironmentType = ::EnvironmentType;
    MEMBER_ENUM(LevelType, Standard, Randomised)

    static constexpr int m_coinPoolSize = 20, m_fuelPoolSize = 10;
    static constexpr Vec3 m_playerOffset{0, 0, -3.9f};  // of the player's lane; the ghost's is the opposite

    Level();
    ~Level() override;

    // --- What a stage file holds
    std::vector<LevelSection> m_levelSections;  // in driving order
    EnvironmentType m_environmentType = EnvironmentType::Tropical;
    LevelType m_levelType = LevelType::Standard;
    std::vector<std::string> m_levelsToAppend;  // stages whose tracks follow this one's
    bool m_preBuildTrack = false;               // every obstacle at once instead of three of a kind
    float m_backgroundHeightOffset = 0;
    LevelSection::SurfaceType m_startlineSurfaceType = LevelSection::SurfaceType::Sand;
    std::string m_coinType, m_fuelType;  // ends of template names

    bool m_useLauncher = false;
    float m_launcherForce = 20;
    float m_startAngle = 0;  // of the launcher, degrees above +x

    bool m_addNoise = false;  // ripples on the ground
    float m_noiseFrequency = 0.2f, m_noiseAmplitude = 0.6f, m_noiseSeed = 0;

    // Randomised stages; the two ranges of the start are those of a start chunk.
    int m_selectedSet = 0, m_randomSeed = 0, m_minChunks = 3, m_maxChunks = 4;
    Curve m_difficultyCurve = Curve::Straight(0, 0, 1, 5);
    float m_fuelSpacing = 300;
    Vec2 m_noiseFrequencyRange{0.05f, 0.3f}, m_noiseAmplitudeRange{0.2f, 2};
    Vec2 m_startAngleRange{0, 0}, m_launcherForceRange{10, 20};

    FIELDS_AFTER(Component, m_levelSections, m_environmentType, m_levelType, m_levelsToAppend, m_preBuildTrack,
                 m_backgroundHeightOffset, m_startlineSurfaceType, m_coinType, m_fuelType, m_useLauncher,
                 m_launcherForce, m_startAngle, m_addNoise, m_noiseFrequency, m_noiseAmplitude, m_noiseSeed,
                 m_selectedSet, m_randomSeed, m_minChunks, m_maxChunks, m_difficultyCurve, m_fuelSpacing,
                 m_noiseFrequencyRange, m_noiseAmplitudeRange, m_startAngleRange, m_launcherForceRange)

    // --- Loading
    DelayableScheduler::TaskQueue CreateInitializeTasks();
    DelayableScheduler::TaskQueue CreateStartTasks();
    bool IsInitiated() const { return m_initiated; }
    bool IsBuilt() const { return m_rendering; }  // or else the log says what is missing

    // --- The race
    void SetupRace();
    void StartRace();  // the first press of a pedal
    void FinishRace();
    void ShowResults(float wait = 2);  // seconds in which the end of the race is looked at
    void Reset(bool resetToLastRespawnLocation);
    void RespawnStart();             // the first press after a respawn
    void QuitRace();                 // to the choice of trucks; Component::OnQuit is the end of the program
    void MovePlayer(int moveDelta);  // by sections; the run no longer counts
    void ApplyReplayToPlayer(const std::string& bytes);  // a recorded run, on the player's own truck
    void RemovePlayerReplay();
    void RenderDebugPanel();

    bool HasRaceStarted() const { return m_raceTime >= 0; }
    bool PlayerHasFinished() const;
    bool OpponentHasFinished() const;
    bool PlayerIsDead() const;
    bool OpponentIsDead() const;
    float PlayerTimeOfDeath() const;  // infinity without a truck
    float RaceTime() const;           // seconds, cut to hundredths
    bool CanRespawn() const { return m_furthestCheckpointPassed != nullptr; }
    int NumRespawns() const { return m_numRespawns; }
    int NumBoostsUsed() const { return m_numBoosts; }
    void SetNumBoostsUsed(int boosts) { m_numBoosts = boosts; }
    bool IsWaitingForRespawnStart() const { return m_isWaitingForRespawnStart; }
    int NormalCurrencyCollected() const { return m_normalCurrencyCollected; }
    void SetNormalCurrencyCollected(int amount) { m_normalCurrencyCollected = amount; }
    int PremiumCurrencyCollected() const { return m_premiumCurrencyCollected; }
    void SetPremiumCurrencyCollected(int amount) { m_premiumCurrencyCollected = amount; }
    void SetMaxVelocityExceeded(bool isExceeded) { m_maxVelocityExceeded = isExceeded; }
    bool IsInRace() const { return m_isInRace; }  // the race screen is shown
    void SetIsInRace(bool isInRace) { m_isInRace = isInRace; }

    // --- Trucks, ghosts and the stage's record
    static Truck* PlayerTruck();  // the player's loaded one; null without a game
    TruckController* PlayerTruckController() const { return m_truckController.Get(); }
    void TakePlayerTruck();  // he may change it between two races
    Truck* OpponentTruck() const { return m_opponentTruck.Get(); }
    TruckController* OpponentTruckController() const;
    RaceRecorder* PlayerRaceRecorder() const { return m_playerRaceRecorder.Get(); }
    RaceRecorder* OpponentRaceRecorder() const { return m_opponentRaceRecorder.Get(); }
    const std::shared_ptr<ReplayDescription>& OpponentReplayDesc() const { return m_opponentReplayDesc; }
    class StageInfo* StageInfo() const {
        return m_stageInfo.Get();
    }
    void SetStageInfo(class StageInfo* stage);

    // --- Questions about the track
    struct Window {  // metres along it
        float from, to;
        float first = std::numeric_limits<float>::lowest();  // nothing before it, however far behind one looks
        bool Has(float x, float behind = 0) const { return x > std::max(from - behind, first) && x < to; }
    };
    float GetLevelDistance() const;  // metres to the finish
    // The section that x belongs to, until it is three quarters through; with a
    // filter the place in that list.
    int GetCurrentSection(float x) const;
    int GetCurrentSection(float x, const std::vector<int>& filter) const;
    LevelSection::SurfaceType GetSurfaceTypeFromPosition(float x, float& distanceToEdge) const;
    bool IsPointInWater(float x, float y) const;
    std::vector<int>& HillWaterLevelSections() { return m_hillWaterLevelSections; }
    const Curve& HillCurveCombined() const { return m_hillCurveCombined; }  // the ground over world x
    float LowestPointInLevel() const { return m_lowestPointInLevel; }
    float LowestGround(const Window& of) const;  // ravines included; 0 where there is none
    const LevelSection::Prop* GetPropFromID(int levelSectionID, int propID) const;
    int GetPropID(int levelSectionID, int arrayIndex);
    float GetCoinsTotal() const;
    const LoopSection* LoopAround(float x) const;  // null where none turns above x

    // --- For those who build on the track. Sections go by their place in m_levelSections.
    const LevelSection* FindSection(int section) const;  // null beyond either end
    int GetSurfaceTypeID(int section) const;  // a SurfaceType; -1 for a ravine; the start line's before the first
    float NoiseAt(const LevelSection& section, float x) const;  // how far its ripples lift the ground
    float BackgroundHeight() const;                             // of the sea or plain
    float SceneryShift() const {
        return -m_noiseSeed;
    }  // metres along x, so that no two stages start before the same palm
    const std::shared_ptr<PhysicsMaterial>& GetHillPhysicsMaterial(LevelSection::SurfaceType surface,
                                                                   bool getPlayerMaterial) const;
    void GiveUp(const std::string& reason);         // on a track that can't be built
    void ForceRefresh() { m_forceRefresh = true; }  // the layout changed: place everything anew

    // --- The trucks' own measures reach the track: Truck::UpdatePerTruckValues calls all of them
    void UpdatePerTruckPropValues();
    void UpdatePerTruckDrawbridgeValues();
    void UpdatePerTruckCrumbleValues();
    void UpdatePerTruckBoosterValues();
    void UpdatePerTruckSeeSawSmashValues();
    void UpdatePerTruckDoorDropValues();
    void UpdatePerTruckCatapultValues();
    void UpdatePerTruckBuoyancyValues();
    void UpdateLauncherForceScale();
    void UpdateHillPhysics();
    void SetupCoinsForPlayerTruck();

    float m_playerPosition = 0, m_opponentPosition = 0;  // x, as of the last frame

    std::vector<Ref<CoinObject>> m_coins;
    std::vector<Ref<FuelObject>> m_fuel;
    std::vector<Ref<PropObject>> m_props;  // of both lanes
    bool m_preBuildTrackOn = false;        // m_preBuildTrack as it was when the track was built

    void OnWake() override;
    void OnFrame() override;
    void OnStep() override;
    void OnPause(bool isPaused) override;
    void OnDestroy() override;

private:
    // --- The race (LevelRace.cpp)
    static TouchLook* FollowCamera();  // null without one
    bool HasFinished(const TruckController* truck) const;
    void SetTrucks();
    void TellTrucksTheEnvironment();
    void PutTruckOnStart();
    void SetupPlayer();
    void SetupOpponent();
    void LoadOpponent(const std::string& truckType, const std::string& mascotId, const std::string& hubsId,
                      const std::string& paintJobId, int prestigeLevel);
    void UnloadOpponent();
    bool BeatsGhost() const;
    void KeepRun();
    void BlockSaving(bool isBlocked);
    void ForgetCollected(bool isRespawn);
    void ResetRun();
    void PlacePlayer(bool isRespawn);
    void UpdateRace();
    void CompleteStage();
    Routine WaitSecondsBeforeCompleteLevel(float time);
    void PushLauncher();
    void NoteCheckpoints();
    void GuideThroughLoops();

    bool m_initiated = false;
    float m_raceTime = -1;  // s
    bool m_hasToldFiveSeconds = false;
    RoutineId m_wayToResults = 0;
    int m_numRespawns = 0, m_numBoosts = 0;
    bool m_playerWasDebugMoved = false, m_maxVelocityExceeded = false, m_isWaitingForRespawnStart = false;
    bool m_isInRace = false;
    bool m_isSavingBlocked = false;  // by this race
    int m_normalCurrencyCollected = 0, m_premiumCurrencyCollected = 0;
    const LevelSection* m_furthestCheckpointPassed = nullptr;
    int m_launcherTimer = -1;  // physics steps that it still pushes
    float m_launcherForceScale = 1;

    Ref<TruckController> m_truckController;
    Ref<Truck> m_opponentTruck;
    Ref<RaceRecorder> m_playerRaceRecorder, m_opponentRaceRecorder;
    std::shared_ptr<ReplayDescription> m_opponentReplayDesc;
    Ref<class StageInfo> m_stageInfo;

    // --- The layout (LevelLayout.cpp): no result depends on how often it runs.
    void UpdateLayout();
    void UpdateLevelSectionFilters();
    void UpdateLevelSectionPositions();
    void UpdateWaterPoolValues();
    void UpdateSurfaceTypesCapsAndBlends();
    void BuildCombinedHillCurve();
    std::vector<int>
        m_hillWaterLevelSections;  // whose water lifts trucks at points: see TruckController::UpdateBuoyancy

    // --- The stage's sections (LevelGeneration.cpp)
    void AppendMarathonLevels();
    void BuildRandomisedLevel();
    void ThinOutFuel();

    // --- The track (LevelBuild.cpp)
    DelayableScheduler::TaskQueue CreateLoadSectionsTasks();
    void RefuseUnknownObstacles();
    void BuildBackgroundAndStartline();
    void PlaceBoards();
    void LoadLoot();
    void UnloadSections();
    void UnloadLoot();
    void StreamTrack();
    template <class T, class F>
    void EachObstacle(const F& visit) const;
    std::unique_ptr<Hills> m_hills;
    std::vector<std::unique_ptr<TrackPool>> m_pools;  // all else along the track
    std::vector<Ref<LoopSection>> m_allLoopSections;
    std::vector<Ref<CarCrushController>> m_carCrushingControllers;
    Ref<FinishLineSection> m_finishLineSection;
    Ref<Collider> m_startlineCollider;
    bool m_render = false;          // the track is wanted; a build that misses a template gives up
    bool m_rendering = false;       // it stands
    bool m_levelReloading = false;  // it is being built
    bool m_forceRefresh = false;
    EnvironmentType m_previousEnvironmentType = EnvironmentType::Tropical;
    Curve m_hillCurveCombined;
    float m_lowestPointInLevel = -10000;

    // --- Pickups and props (LevelPickups.cpp; made in props/LevelLoot.cpp with each track)
    void LoadCoins();
    void LoadFuel();
    void LoadProps();
    void DealPickups(bool isAnew);
    void UpdateWindows();
    void ActivateProps(const Window& ofPlayer, const Window& ofGhost, bool hasPlayerMoved);
    const std::string* TruckNameOfLane(bool isPlayers) const;                 // null when it is not known
    std::optional<float> m_playerPositionStepped, m_opponentPositionStepped;  // x in steps, as last looked at
};
