#pragma once

#include <vector>

#include "engine/base/DateTime.h"
#include "game/vehicle/VehicleType.h"
#include "platform/save/VorlaSave.h"

// What of trucks, stages and tournaments is kept in the save. Names of fields
// are keys of the file. The records are shared: whoever binds one keeps it
// alive, also when the save is replaced by another.

// Of one truck; bound by Truck as Truck::SaveData.
struct TruckSaveData : VorlaSave {
    bool m_isUnlocked = false;
    int32_t m_unlockedPrestige = 0;
    int32_t m_selectedPrestige = 0;
    // Older files may hold fewer than five; Truck::Reset fills them up.
    std::vector<int32_t> m_upgradeLevels{0, 0, 0, 0, 0};    // prestige level 0
    std::vector<int32_t> m_gtUpgradeLevels{0, 0, 0, 0, 0};  // 1
    std::vector<int32_t> m_sxUpgradeLevels{0, 0, 0, 0, 0};  // 2
    std::optional<std::string> m_currentMascotID, m_currentHubsID, m_currentPaintJobID;
    FIELDS_AFTER(VorlaSave, m_isUnlocked, m_unlockedPrestige, m_selectedPrestige, m_upgradeLevels, m_gtUpgradeLevels,
                 m_sxUpgradeLevels, m_currentMascotID, m_currentHubsID, m_currentPaintJobID)
};

// Of one truck on one stage; StageInfo::VehicleRecord.
struct StageVehicleRecord : VorlaSave {
    static constexpr float k_notFinished = 99999;
    int32_t m_distance = 0;        // metres
    float m_time = k_notFinished;  // s
    int32_t m_numRuns = 0;
    bool IsFinished() const { return m_time != k_notFinished; }
    FIELDS_AFTER(VorlaSave, m_distance, m_time, m_numRuns)
    PROPERTIES(IsFinished)
};

// Of one stage; bound by StageInfo as StageInfo::SaveData.
struct StageSaveData : VorlaSave {
    std::map<std::string, std::shared_ptr<StageVehicleRecord>> m_records;  // by truck and prestige level: "Micro1"
    VehicleType m_bestVehicle = VehicleType::None;
    int32_t m_bestVehiclePrestigeLevel = 0;
    bool m_isUnlocked = false;
    bool m_hasShownUnlock = false;
    int32_t m_lbRank = 0;
    int32_t m_totalRuns = 0;
    FIELDS_AFTER(VorlaSave, m_records, m_bestVehicle, m_bestVehiclePrestigeLevel, m_isUnlocked, m_hasShownUnlock,
                 m_lbRank, m_totalRuns)
};

// Of the tournaments; MultiplayerManager::SaveData.
struct MultiplayerSaveData : VorlaSave {
    bool m_unlockedAnalyticsSent = false;
    bool m_unlockedPopupShown = false;
    bool m_tutorialShown = false;
    std::optional<DateTime> m_updateMultiplayerStatusTimer;
    FIELDS_AFTER(VorlaSave, m_unlockedAnalyticsSent, m_unlockedPopupShown, m_tutorialShown,
                 m_updateMultiplayerStatusTimer)
};
