#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "game/progression/StageInfo.h"

// All stages of the game, in sets, in play order. They are read from
// assets/data/stages.json; each becomes a child object with a StageInfo.
//
// Searches never fail: what no stage fits gives the first one.
class SetLibrary : public Component {
public:
    struct Set {
        std::string m_name;  // text key
        EnvironmentType m_environmentType = EnvironmentType::Tropical;
        // Nothing reads these yet, nor the star requirement below.
        Colour m_colour{1, 1, 1, 1}, m_hilightColour{1, 1, 1, 1};
        std::string m_setLogo, m_setSprite;  // names of sprites
        int32_t m_cost = 0;
        // What random stages of this set may contain.
        bool m_waterPool = true, m_ravine = true, m_ropeBridge = true, m_crumbleBridge = true, m_platform = true,
             m_drawbridge = true, m_carCrushing = true, m_flipFlaps = true, m_switchback = true, m_booster = true,
             m_loopStandard = true, m_loopDouble = true, m_loopSplit = true, m_seeSaw = true, m_powerPulley = true,
             m_boulderBash = true, m_seeSawSmash = true, m_wreckingBall = true, m_doorDrop = true, m_catapult = true,
             m_checkpoint = true, m_trailer = true, m_trailerB = true, m_ball = true, m_explosiveIncendiary = true,
             m_explosiveShockwave = true, m_log = true, m_logB = true, m_fan = true, m_tyre = true, m_kicker = true,
             m_boulder = true;
        int32_t m_starRequirement = 0;
        std::vector<Ref<StageInfo>> m_stages;
        FIELDS(m_name, m_environmentType, m_colour, m_hilightColour, m_setLogo, m_setSprite, m_cost, m_waterPool,
               m_ravine, m_ropeBridge, m_crumbleBridge, m_platform, m_drawbridge, m_carCrushing, m_flipFlaps,
               m_switchback, m_booster, m_loopStandard, m_loopDouble, m_loopSplit, m_seeSaw, m_powerPulley,
               m_boulderBash, m_seeSawSmash, m_wreckingBall, m_doorDrop, m_catapult, m_checkpoint, m_trailer,
               m_trailerB, m_ball, m_explosiveIncendiary, m_explosiveShockwave, m_log, m_logB, m_fan, m_tyre, m_kicker,
               m_boulder, m_starRequirement, m_stages)

        const std::vector<Ref<StageInfo>>& Stages() const { return m_stages; }
        std::string LocalisedName() const;
        StageInfo* GetPreviousStage(const StageInfo& stage) const;
    };

    static constexpr std::string_view k_setNumberTextKey = "SET_NUMBER", k_levelNumberTextKey = "LEVEL_NUMBER";

    std::vector<Set> m_sets;
    int32_t m_selectedSet = 0, m_numberActiveSets = 0;  // nothing reads the latter yet
    Ref<StageInfo> m_level1B, m_level1C;                // other first stages, for some of the players
    FIELDS_AFTER(Component, m_sets, m_selectedSet, m_numberActiveSets, m_level1B, m_level1C)

    void OnWake() override;  // reads the stages, unless it was given some

    void Init();   // once the save and the trucks are there
    void Reset();  // after another save took the place of the old one
    void SetUpFirstLevelABTest();

    const std::vector<Set>& Sets() const { return m_sets; }
    const std::vector<Ref<StageInfo>>& Stages() const { return m_stages; }  // of all sets
    std::vector<StageInfo*> AvailableStages() const;                        // in this build
    int TotalNumRuns() const;
    int TotalCompletedStages() const;

    StageInfo* FindStageByName(std::string_view name) const;
    StageInfo* FindStageById(int32_t id) const;
    StageInfo* GetPreviousStage(const StageInfo& stage) const;
    StageInfo* GetNextStage(const StageInfo& stage) const;
    StageInfo* GetLastUnlockedStage() const;
    StageInfo* GetPendingStageUnlock() const;  // earned, but still locked; null when there is none

    const Set* GetSetByIndex(int index) const;  // null when there is none; so the next two
    const Set* GetSetByTrackName(std::string_view name) const;
    const Set* GetSetByStageId(int32_t id) const;
    bool IsSetUnlockedInMultiplayer(int index) const;
    void UnlockSetInMultiplayer(int index, bool unlock);

    void UnlockAll(bool unlock);
    void ClearPlayerLeaderboardEntries();
    void SetStateFromServer(const Value& response);
    void ApplyLatestABTestData() {}
    void RenderDebug();

private:
    void ReadStages();
    void SetFirstLevelCohort(int cohort);
    const Set* SetOf(const StageInfo& stage) const;  // null when it is in none
    StageInfo* FirstStage() const { return m_stages.front().Get(); }

    std::vector<Ref<StageInfo>> m_stages;
    std::map<int32_t, Ref<StageInfo>> m_stageDict;
    Ref<StageInfo> m_level1;  // the first stage of most players
};

// A list of stages, for templates.
class StageGroup : public Component {
public:
    std::vector<Ref<StageInfo>> m_stages;
    FIELDS_AFTER(Component, m_stages)

    const std::vector<Ref<StageInfo>>& Stages() const { return m_stages; }
};
