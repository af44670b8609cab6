#pragma once

#include <functional>
#include <optional>
#include <string>

#include "engine/base/DateTime.h"
#include "engine/scene/Component.h"
#include "game/progression/gifts/LootBundle.h"

// Two gifts of gems: one a day, and one that comes back a few hours after each
// claim, but never later than the next daily one. What they hold says the remote
// value "GiftManagerConfig"; until it is there, there are none.
//
//   if (gifts->IsGiftAvailable()) Show(gifts->CurrentGift()->Quantity("Premium"));
//
// Times are the server's, so nobody gets a gift by turning his clock.
class GiftManager : public Component {
public:
    using Completion = std::function<void(bool isDone)>;

    void SetupServerlessGiftManager();  // again whenever remote values arrive
    void ApplyLatestABTestData() {}     // it hears of them itself

    TimeSpan TimeToNextGift();  // the daily one; 0 or less when it is due
    TimeSpan TimeToNextConsecutiveGift();
    DateTime TimeNextGiftAvailable();
    DateTime TimeNextConsecutiveGiftAvailable();
    void SetTimeNextGiftAvailable(DateTime time);
    void SetTimeNextConsecutiveGiftAvailable(DateTime time);

    bool IsGiftAvailable();
    const LootBundle* CurrentGift();  // the due one, the daily first; null when there is none
    void RedeemGiftOffline(bool isDoubled, const Completion& onComplete);

    // --- With a server: see Game::NetworkRequest
    void PostGiftShownToServer(bool isDoubled, const Completion& onComplete);
    void GetGiftFromServer();
    void SetGiftStateFromServer(const Value& response) { ParseGiftResponse(response); }
    void ParseGiftResponse(const Value& response);

    void RenderDebug();
    void OnWake() override;

private:
    DateTime NextConsecutiveGift() const;  // after one that is claimed now
    void Grant(const std::optional<LootBundle>& gift, int multiplier);

    DateTime m_timeNextGiftAvailable, m_timeNextConsecutiveGiftAvailable;
    std::optional<LootBundle> m_nextGift, m_nextConsecutiveGift;
    int32_t m_consecutiveCooldown = 4;  // hours
};
