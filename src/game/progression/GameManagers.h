/*
 * Gives the rest of the game managers it can call at any time, with answers that are fixed:
 * questions yield false, zero or an empty value, and commands have no effect beyond their
 * callback. A call that takes a completion callback runs it before returning, so the caller goes
 * on at once instead of waiting. Only HighwayManager's age setter writes fields here; the other
 * public fields keep their defaults until code elsewhere sets them.
 */
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/DateTime.h"
#include "engine/scene/Component.h"
#include "foundation/Multicast.h"
#include "platform/store/VorlaStore.h"

class Truck;

// Managers on the game's main object whose rooms of the game are still closed.
// They answer what a player sees who never entered: nothing on offer, nothing due.

class CustomisationItem {
public:
    // The values start at 1 and None is 4, so a test against zero doesn't find an item without a
    // category.
    MEMBER_ENUM(Category, Mascots = 1, PaintJobs = 2, Hubs = 3, None = 4)
    std::string m_name, m_itemGUID, m_assetID;
    Category m_category = Category::None;
    int m_price = 0;
    int m_multiplier = 0;
};

class CustomisationManager : public Component {
public:
    int GetMultiplierTotal() const { return 0; }
    int GetMultiplierTotal(const Truck&, bool /*includeSetCompletions*/) const { return 0; }
    std::string GetTruckName(std::string_view /*itemGUID*/) const { return {}; }
    bool HasUnsentCustomisationChanges() const { return false; }
    // Runs the callback inside the call, with nothing sent. It must hold a function, since calling
    // an empty std::function throws.
    void SendCustomisationChanges(const std::function<void()>& onComplete) { onComplete(); }
};

class QuestManager : public Component {
public:
    MEMBER_ENUM(QuestEventCode, QuestsRefreshed, QuestStatesUpdated)
    int NumQuestsClaimed() const { return 0; }
    bool IsAnyQuestClaimable() const { return false; }
    void ApplyCoinsCollected(int /*numCoins*/) {}
    void SyncQuestStates(const Value& /*userProfile*/) {}
    void ApplyLatestABTestData() {}
    void RenderDebug() {}
};

class GiftManager : public Component {
public:
    bool IsGiftAvailable() const { return false; }
};

class PlayerOffers : public Component {
public:
    bool m_30StageTankOffer = false;
    bool HasAnyAvailableOffers() const { return false; }
    bool HasShownOfferThisSession() const { return false; }
    bool TriggerAnyNewOffers() { return false; }
};

class RecordingManager : public Component {
public:
    MEMBER_ENUM(StopRecordingAction, None, Preview, Clear)
    using Completion = std::function<void(bool success)>;
    static RecordingManager* Current();  // the player's; none without a player
    bool m_recordingEnabled = false, m_broadcastingEnabled = false;
    bool IsBroadcasting() const { return false; }
    bool IsBroadcastingAvailable() const { return false; }
    bool IsMicrophoneEnabled() const { return false; }
    // Reports failure before it returns, so the caller must have its own state ready before the
    // call, not after it.
    void StartRecording(const Completion& onDone) { onDone(false); }
    void StartBroadcast(const Completion& onDone) { onDone(false); }
    // The action makes no difference: even Preview ends with false, and the callback must not be
    // empty.
    void StopRecording(StopRecordingAction, const Completion& onDone) { onDone(false); }
    void DiscardRecording() {}
};

class HighwayManager : public Component {
public:
    bool m_isUnderAge = false, m_hasParentalPermission = true, m_isPlayingHtw = false;
    bool IsUnlocked() const { return false; }
    bool IsUnderAge() const { return m_isUnderAge; }
    // Permission follows from age: true takes it away, false gives it back. Whoever sets
    // m_hasParentalPermission directly must do so after this call, or the value is overwritten.
    void SetIsUnderAge(bool isUnderAge) {
        m_isUnderAge = isUnderAge;
        m_hasParentalPermission = !isUnderAge;
    }
    void ApplyLatestABTestData() {}
    void RenderDebug() {}
};

class IAPManager : public Component {
public:
    bool IsPayingCustomer() const { return false; }
    std::vector<const VorlaStore::Product*> GetProductsForItem(std::string_view /*item*/) const { return {}; }
    void StartPurchase(const std::string& /*productId*/) {}
};

class AdsManager : public Component {
public:
    MEMBER_ENUM(ZoneType, DefaultRewardedVideo, RainbowReward, Checkpoint, GiftDoubler, AfterRace, Upgrade, PVPRetry,
                Quest, RewardPopup, Unknown)
    int m_numSessionsBeforeFirstInterstitial = 0, m_numRacesBetweenInterstitial = 0;
    float m_timeBetweenInterstitial = 0;
    int m_gemsAwarded = 0, m_w2eReward = 0;
    bool m_rewardPopupEnabled = false;
    Multicast<int> W2ERewardChanged;

    // The fallback is DefaultRewardedVideo and not Unknown, so the result alone doesn't tell a
    // misspelt name from the default zone.
    static ZoneType StringToZoneType(std::string_view name) {  // the first one for unknown names
        return EnumFromName<ZoneType>(name).value_or(ZoneType::DefaultRewardedVideo);
    }
    // The result is false even when show is true, so callers must be able to go on without an ad.
    bool ShowAdIfRequired(ZoneType, bool /*show*/) { return false; }
    bool ShouldShowInterstitial() const { return false; }
    bool IsInterstitialReadyToPlay() const { return false; }
    bool IsRewardedAdReadyToPlay() const { return false; }
    bool IsAdCached(ZoneType) const { return false; }
    bool CanShowTimeRewardPopup() const { return false; }
    bool IsW2EAvailable() const { return false; }
    TimeSpan TimeToNextAd() const { return {}; }
};

class AchievementManager : public Component {
public:
    void RefuelWhenEmpty() {}
};

class AnnuityManager : public Component {};
