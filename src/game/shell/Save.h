#pragma once

#include "game/shell/SaveData.h"
#include "platform/ads/AdTypes.h"
#include "platform/save/VorlaSaveManager.h"

ENUM(OnBoardingStep, Start, Intro, Level1, Upgrade, Pedals1, Pedals2, Pedals3Pending, Pedals3, Complete)

// The player's progress, as it stands in the save file: `SaveManager::Current()`.
// Change it, then call VorlaSaveManager::SaveLocal().
struct Save : VorlaSaveRoot {
    Save();

    std::map<int32_t, std::shared_ptr<StageSaveData>> m_stageData;  // by stage id; see GetDataForStage
    std::map<VehicleType, std::shared_ptr<TruckSaveData>> m_truckData;
    std::map<std::string, int32_t> m_currencyBalances;
    bool m_seenMascotWarning = false;
    bool m_hasSeenCustomisationFtue = false;
    bool m_hasSeenHtwFtue = false;
    bool m_hasFlippedLatestHtwCard = false;
    bool m_rateAppProcessViewed = false;
    int32_t m_racesWithoutUpgrading = 0;
    int32_t m_metresTravelled = 0;
    int32_t m_numProductsPurchased = 0;
    int32_t m_firstLevelCohort = 0;
    int32_t m_starterPackCohort = 0;
    std::optional<std::string> m_offerProductId;
    DateTime m_offerExpiry;
    bool m_hasSeenGDPR = false;
    GDPRConsent m_gdprConsent = GDPRConsent::NotGiven;
    OnBoardingStep m_onboardingStep = OnBoardingStep::Start;
    int32_t m_coinsCollectedThisRun = 0;  // since the server last confirmed a save
    int32_t m_uiCohort = 0;
    std::optional<std::string> m_ironsourceABGroup;
    MultiplayerSaveData m_multiplayerSave;
    FIELDS_AFTER(VorlaSaveRoot, m_stageData, m_truckData, m_currencyBalances, m_seenMascotWarning,
                 m_hasSeenCustomisationFtue, m_hasSeenHtwFtue, m_hasFlippedLatestHtwCard, m_rateAppProcessViewed,
                 m_racesWithoutUpgrading, m_metresTravelled, m_numProductsPurchased, m_firstLevelCohort,
                 m_starterPackCohort, m_offerProductId, m_offerExpiry, m_hasSeenGDPR, m_gdprConsent, m_onboardingStep,
                 m_coinsCollectedThisRun, m_uiCohort, m_ironsourceABGroup, m_multiplayerSave)

    // The record under that key, made when it is missing. Never none.
    std::shared_ptr<StageSaveData> GetDataForStage(int32_t stageId);
    std::shared_ptr<TruckSaveData> GetDataForTruck(VehicleType type);

    int32_t CountNumLevelsUnlocked() const;
    int32_t CountNumTrucksUnlocked() const;  // each prestige level counts as a truck

    bool HasProgress() const;  // the player would miss it

    // Whether the player must choose between the two. A server copy that this
    // device itself sent last is none; the local version then catches up.
    static bool ConflictCheck(Save& local, const Save& server);
};

class SaveManager : public VorlaSaveManagerOf<Save> {};
