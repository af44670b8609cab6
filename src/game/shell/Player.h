#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/base/DateTime.h"
#include "engine/base/Enum.h"
#include "engine/scene/Component.h"
#include "game/shell/CauseOfDeath.h"
#include "platform/consent/AgeGroup.h"

class GiftManager;
class GooglePlayReview;
class PlayerOffers;
class RecordingManager;
class StageInfo;
class StuntTracker;
class Texture;
class Truck;
struct Save;

// Base of components that belong to the player and keep their state in preferences.
class PlayerComponent : public Component {
public:
    virtual void LoadFromPrefs() = 0;
    virtual void ClearFromPrefs() = 0;
};

// The player's profile: `Game::Player()`. The truck and the stages of the
// moment, and many small values that live in the preferences.
class Player : public Component {
public:
    using CauseOfDeath = ::CauseOfDeath;
    MEMBER_ENUM(ProfileFlags, None = 0, Banned = 1, FinishedFTUE = 2, Bot = 4, VIP1 = 8, VIP2 = 16, VIP3 = 32,
                FacebookLikeClaimed = 64, VIP4 = 128, Spender = 256, Cheater = 512, LDUFlag = 1024, KwsConfirmed = 8192,
                TournamentsUnlocked = 536870912, ClaimedFreeH2WRetry = 1073741824)

    bool m_useGoogleIAR = false;  // ask for a rating inside the game
    FIELDS_AFTER(Component, m_useGoogleIAR)

    // --- The truck that the player drives. The one place where its controller is
    // made, replaced or, when it is the same truck, refreshed.
    void LoadTruck(const std::string& truckName, bool saveAsLastLoadedTruck);
    void LoadLastLoadedTruck();
    Truck* LoadedTruck() const { return m_truck.Get(); }
    Truck* LastValidSelectedTruck() const { return m_selectedTruck.Get(); }
    void SetLastValidSelectedTruck(Truck* truck);
    Truck* LastPreviewedTruck() const { return m_previewedTruck.Get(); }
    void SetLastPreviewedTruck(Truck* truck);
    std::string TruckName() const;
    std::string GetCurrencyTypeForTruck(const std::string& currencyType) const;
    int HighestTruckCustomisationMultiplayer() const;

    // --- Stages, as the screens pass them on. They belong to the set library.
    StageInfo* SelectedStage() const { return m_selectedStage; }
    void SetSelectedStage(StageInfo* stage) { m_selectedStage = stage; }
    StageInfo* StageToLoad() const { return m_stageToLoad; }
    void SetStageToLoad(StageInfo* stage) { m_stageToLoad = stage; }
    void ForgetChosenStage();            // so the player drives on where he stands
    StageInfo* LastLoadedStage() const;  // the one that stands now, if any
    StageInfo* NextLevelInfo() const { return m_nextLevelInfo; }
    void SetNextLevelInfo(StageInfo* stage) { m_nextLevelInfo = stage; }

    // --- Kept in the preferences
    static std::string LastLoadedTruck();
    static void SetLastLoadedTruck(const std::string& truckName);
    static std::string Name();
    static void SetName(const std::string& name);
    static std::string KwsUserId();
    static void SetKwsUserId(const std::string& id);
    static std::string KwsParentEmail();
    static void SetKwsParentEmail(const std::string& email);
    static int StuntChestNumber();
    static void SetStuntChestNumber(int number);
    static int StuntChestNumberPremium();
    static void SetStuntChestNumberPremium(int number);
    int NumRacesUntilNextUpsell() const;
    void SetNumRacesUntilNextUpsell(int races);  // -1 starts the countdown anew
    int NumRacesUntilUpgradePrompt() const;
    void SetNumRacesUntilUpgradePrompt(int races);  // likewise
    static bool UpsellTimerActive();
    static bool StarterUpsellActive();
    static bool IsReadyForUpsell();
    static void SetIsReadyForUpsell(bool isReady);
    static bool HasSeenInviteFriendsReminder();
    static void SetHasSeenInviteFriendsReminder(bool hasSeen);
    static bool MagnetAvailable();
    static std::string GetFriendAlias(const std::string& name);
    static void SetFriendAlias(const std::string& name, const std::string& alias);  // an empty one is forgotten
    static std::string FbId();                                                      // of the linked social account
    void SetFbId(const std::string& id);

    // --- After an upgrade paid with an advert the next one has to wait
    std::optional<DateTime> W2UpgradeCooldownTime();  // server time when it ends; none when none runs
    static void SetW2UpgradeCooldownTime(const std::optional<DateTime>& time);
    DateTime CooldownFromNow() const;
    void ResetCooldownTime();
    static void StopCooldownNow();

    // --- Flags
    bool HasProfileFlag(ProfileFlags flag) const;
    void SetPlayerAsSpender();
    void SetH2WRetryPurchased();

    // --- Progress of the introduction, from the save
    static bool IsOnboardingComplete();
    static bool IsOnboardingCompleteExceptReminder();
    static AgeGroup AgeLevel();  // as he told it when he was asked
    static void SetAgeLevel(AgeGroup group);
    static bool IsChild() { return false; }
    static bool IsInIntroLevelCohort() { return false; }
    static bool IsInCombinedPedalTutorialCohort() { return false; }
    static bool HasUnlockedMultiplayer();
    static void SetHasUnlockedMultiplayer(bool hasUnlocked);

    // --- Values of this run
    bool IsUnlimitedFuel() const { return m_unlimitedFuel; }
    void SetIsUnlimitedFuel(bool isUnlimited) { m_unlimitedFuel = isUnlimited; }
    bool IsUnlimitedTime() const { return m_unlimitedTime; }
    void SetIsUnlimitedTime(bool isUnlimited) { m_unlimitedTime = isUnlimited; }
    bool IsTurboEnabled() const;  // boosts, which come with crowns
    void SetIsTurboEnabled(bool isEnabled) { m_enableTurbo = isEnabled; }
    bool IsFriendsOnlyLeaderboard() const { return true; }
    int NumFriends() const { return m_numFriends; }
    void SetNumFriends(int friends) { m_numFriends = friends; }
    const std::string& PlayerCohort() const { return m_playerCohort; }
    const std::string& PlayerCohort2() const { return m_playerCohort2; }
    const std::string& PlayerCohort3() const { return m_playerCohort3; }
    float UpsellTimerInDays() const { return m_upsellTimerInDays; }
    const std::shared_ptr<Texture>& AvatarTexture() const { return m_avatarTexture; }
    void SetAvatarTexture(std::shared_ptr<Texture> texture) { m_avatarTexture = std::move(texture); }
    bool StuntBarFullAtLevelStart = false;  // noted when a race starts

    // The unit of distances in the player's language.
    static std::string GetDistanceCharacterString();

    // --- Their components on the same object
    class GiftManager* GiftManager() const {
        return m_giftManager.Get();
    }
    class StuntTracker* StuntTracker() const {
        return m_stuntTracker.Get();
    }
    class RecordingManager* RecordingManager() const {
        return m_recordingManager.Get();
    }
    class PlayerOffers* PlayerOffers() const {
        return m_playerOffers.Get();
    }

    void AskForReview();  // once per save
    static void InviteFriends(const std::string& context);
    static void GotoShop();
    void OnPlayerFeedback(bool /*theyLikedIt*/) {}
    void ApplyLatestABTestData();

    void OnWake() override;
    void OnStart() override;

private:
    void OnPlatformInitialized();
    void GetProfileFlagsLocal();
    void OnNetworkReceivedUserProfile(const Value& profile);
    void OnCloudLoad(bool success, bool tookServerSave);
    void CheckForLDU() const;
    void AddProfileFlag(ProfileFlags flag);
    void FetchAvatar();

    Ref<Truck> m_truck, m_selectedTruck, m_previewedTruck;
    StageInfo* m_selectedStage = nullptr;
    StageInfo* m_stageToLoad = nullptr;
    StageInfo* m_nextLevelInfo = nullptr;
    Ref<class GiftManager> m_giftManager;
    Ref<class StuntTracker> m_stuntTracker;
    Ref<class RecordingManager> m_recordingManager;
    Ref<class PlayerOffers> m_playerOffers;
    std::shared_ptr<Texture> m_avatarTexture;
    std::string m_playerCohort, m_playerCohort2, m_playerCohort3;
    std::optional<bool> m_enableTurbo;  // switched by developers
    bool m_unlimitedFuel = false, m_unlimitedTime = false;
    int m_numFriends = 0;
    int m_numRacesToFirstUpsell = 5, m_numRacesBetweenUpsells = 30, m_numRacesBetweenUpgradePrompts = 3;
    float m_upsellTimerInDays = 1;
    int m_lockTimeMinutes = 30;
    uint32_t m_profileFlags = 0;
};
