#pragma once

#include <optional>
#include <string>

#include "engine/audio/AudioMixer.h"
#include "engine/base/DateTime.h"
#include "engine/base/Enum.h"
#include "engine/scene/Component.h"

class TruckController;

// Sees flips, wheelies, endos and long jumps of the player's truck, and fills
// the stunt bar with them. Sits on the player's object.
//
// A full bar is worth a chest. Opening one locks the bar for some hours.
class StuntTracker : public Component {
public:
    MEMBER_ENUM(StuntType, None, Flip, BackFlip, Wheelie, Endo, Air)
    MEMBER_ENUM(StuntReward, Currency, Premium, None)

    static constexpr const char* kStuntLevelKey = "StuntLevel";
    static constexpr const char* k_unlockTimeKey = "StuntUnlockTime";
    static constexpr const char* k_currentChestRaceNumKey = "CurrentChestRaceNum";
    static constexpr float k_lockedXp = -1;

    AudioSnapshot m_mainSnapshot = AudioSnapshot::InGame, m_airTimeSnapshot = AudioSnapshot::AirTime;
    float m_airTimeAudioThreshold = 1, m_airTimeAudioTransition = 2;  // seconds
    float m_airtimeThreshold = 1.5f;                                  // seconds that count as a stunt
    float m_airtimeXpMultiplier = 1, m_wheelieEndoXpMultiplier = 1;   // a second
    float m_flipXpMultiplier = 3;                                     // each
    int m_premiumAward = 600;
    int m_unlockCost = 500, m_unlockCostMin = 20, m_unlockCostDeclinePerHour = 20;
    int m_xpNeededForStuntChest = 10;
    int m_numOfDefinedStuntChests = 2;
    int m_currencyAwarded = 1000;
    bool m_lowpassFilterEnabled = false;  // muffles the sound in the air
    float m_xpRequiredForBoost = 100;     // nothing reads it yet
    float m_boostTime = 1;                // seconds, on top of the truck's own
    float m_boostForce = 10;
    int m_lockTimeHours = 24;
    FIELDS_AFTER(Component, m_mainSnapshot, m_airTimeSnapshot, m_airTimeAudioThreshold, m_airTimeAudioTransition,
                 m_airtimeThreshold, m_airtimeXpMultiplier, m_wheelieEndoXpMultiplier, m_flipXpMultiplier,
                 m_premiumAward, m_unlockCost, m_unlockCostMin, m_unlockCostDeclinePerHour, m_xpNeededForStuntChest,
                 m_numOfDefinedStuntChests, m_currencyAwarded, m_lowpassFilterEnabled, m_xpRequiredForBoost,
                 m_boostTime, m_boostForce, m_lockTimeHours)

    void SetTruckController(TruckController* controller);

    // --- The race
    float LevelXP() const { return m_levelXP; }
    void SetLevelXP(float xp) { m_levelXP = xp; }
    int FlipCount() const { return m_flipCount; }
    void SetFlipCount(int flips) { m_flipCount = flips; }
    StuntType CurrentStunt() const { return m_currentStunt; }
    bool IsFlipping() const { return m_currentStunt == StuntType::Flip || m_currentStunt == StuntType::BackFlip; }

    // --- The bar
    float XP() const { return m_xp; }
    void SetXP(float xp);
    bool IsLocked() const { return m_xp == k_lockedXp; }
    bool IsBarFull() const { return m_xp >= static_cast<float>(m_xpNeededForStuntChest); }
    int XPNeededForStuntChest() const { return m_xpNeededForStuntChest; }
    void Unlock() { SetXP(0); }
    std::optional<DateTime> UnlockTime();  // UTC; none when no lock period was ever started
    void SetUnlockTime(const std::optional<DateTime>& time);
    void ResetUnlockTime();  // a new lock period, from now
    void UnlockNow();
    double SecondsUntilNextStuntChest();
    int UnlockCost();
    static int CurrentChestRaceNum();
    static void SetCurrentChestRaceNum(int number);
    StuntReward IssueReward();
    StuntReward IssueSetReward() { return StuntReward::None; }
    StuntReward IssueRandomReward() { return StuntReward::None; }
    bool LastChestForced() const { return m_lastChestForced; }
    void SetLastChestForced(bool isForced) { m_lastChestForced = isForced; }
    const std::string& PrizeVehicle() const { return m_prizeVehicle; }
    const std::string& PrizeAmount() const { return m_prizeAmount; }

    // --- Boosts
    float BoostTime() const { return m_boostTime; }
    float BoostForce() const;  // for the player's truck

    void ApplyLatestABTestData();
    void RenderDebug();

    void OnWake() override;
    void OnStart() override;
    void OnFrame() override;

private:
    DateTime LockedFromNow() const;
    void OpenWhenDue();
    const TruckController* WatchedTruck() const;  // none when nothing it does counts
    void TrackAir(bool isGrounded, float seconds);
    void TrackWheels(const TruckController& truck, float seconds);
    void EndStuntWhenOver();
    void TrackRotation(const TruckController& truck);
    void ReportWheelStunts(float seconds);
    void StartStunt(StuntType stunt);
    void Gain(float xp);
    void MixFor(AudioSnapshot snapshot, float seconds);

    float m_xp = 0, m_levelXP = 0;
    StuntType m_currentStunt = StuntType::None;
    Ref<TruckController> m_truckController;
    int m_flipCount = 0;
    bool m_trackingAirTime = false, m_playingAirSnapshot = false;
    float m_airTime = 0, m_wheelieTime = 0, m_endoTime = 0;  // seconds
    float m_currentZRotation = 0, m_totalZRotation = 0;      // degrees
    bool m_lastChestForced = false;
    std::string m_prizeVehicle, m_prizeAmount;
};
