#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/DateTime.h"
#include "engine/base/OrderedMap.h"
#include "foundation/EventSubscriptions.h"
#include "game/progression/looks/CustomisationItem.h"
#include "platform/backend/VorlaBackend_KWS.h"

class HighwayCalculator;
struct Sprite;

// The card road: `Game::HighwayManager()`. Passes on to the rules what the screens
// ask for (HighwayEventCode), keeps the run as they see it, and pays the bank.
class HighwayManager : public EventSubscriber, public IKwsPlayer {
public:
    struct HighwayPrize {
        bool isRoadblock = false;
        OrderedMap<std::string, int32_t> m_prizeAmounts;  // by currency, above 0
        std::vector<CustomisationItem> customisationItems;
        bool isDuplicate = false;  // the item was owned already; the nuts are what there is for it

        static constexpr std::string_view k_customisation = "customisation";
        std::string PrizeType() const;  // what its card shows: a currency, or k_customisation
        int32_t Amount(std::string_view currency) const;
        bool IsEmpty() const { return m_prizeAmounts.IsEmpty() && customisationItems.empty(); }
    };
    struct HighwayState {
        int32_t currentStep = 0;  // the mile, from 1
        DateTime timeStarted, timeNext;
        int32_t retriesPurchased = 0;
        bool ended = true;
        int32_t nextRetryCost = 0;  // gems
        HighwayPrize currentPrize;  // what the flip shows or, on a lost mile, would have shown
        bool currentStepIsRoadblock = false;
        HighwayPrize cumulativePreviousPrizes;         // the bank, without this mile's
        std::vector<HighwayPrize> lostPrizesThisStep;  // on the other cards, as they lie

        bool IsJackpot() const { return currentStep % 5 == 0; }
    };

    HighwayManager();
    ~HighwayManager() override;

    bool m_isPlayingHtw = false;     // analytics counts the time
    bool m_isFuseLocked = false;     // switched off from afar
    bool m_cardOutroIsDone = false;  // the cards of the last mile have left the screen
    std::shared_ptr<Sprite> premiumSprite, prestigeSprite, workshopSprite, staminaSprite, roadblockSprite,
        customisationSprite, defaultCardBG, failCardBG;
    FIELDS_AFTER(EventSubscriber, premiumSprite, prestigeSprite, workshopSprite, staminaSprite, roadblockSprite,
                 customisationSprite, defaultCardBG, failCardBG)

    HighwayState& CurrentState() { return m_state; }
    const HighwayState& CurrentState() const { return m_state; }
    const std::shared_ptr<Sprite>& SpriteOf(std::string_view currency) const;  // none for other names
    static bool HasFlippedLatest();                                            // this mile's card; kept in the save
    static void SetHasFlippedLatest(bool hasFlipped);

    // --- Who may play, and when
    bool IsUnlocked() const;
    bool ShowUnlocked() const;  // whether to tell that it has opened
    bool IsEnded();
    bool HasRunToPlay();        // the present one or, when the last one's day is over, a new one
    TimeSpan TimeToNextH2W();   // below zero when it is due
    bool EnableABTest = false;  // children may play without being allowed to
    bool m_isUnderAge = false, m_hasParentalPermission = false;
    bool IsUnderAge() const { return m_isUnderAge; }
    void SetIsUnderAge(bool isUnderAge);
    bool HasParentalPermission() const override { return m_hasParentalPermission; }
    void SetHasParentalPermission(bool hasPermission);

    // For those who ask his parents
    std::string KwsUserId() const override;
    void SetKwsUserId(const std::string& id) override;
    std::string KwsParentEmail() const override;
    void SetKwsParentEmail(const std::string& email) override;
    bool MayPlayWithoutPermission() const override { return EnableABTest; }
    void OnPermissionGranted() override;
    void OnPermissionRequired() override;

    void GoToHighway() override;  // scene and screen

    // --- Also asked for by events
    void GetState();
    void ResetAndGetState();  // on the way in and out
    void NextMile();
    void RetryMile();
    void BankPrizes();
    void BankLastPrizes();  // with that of the present mile: at the end of the road
    void Abandon();
    static void Fail(int statusCode, const std::string& response);  // for a server that refuses one of them

    void ApplyLatestABTestData();
    void RenderDebug();

    void OnWake() override;

protected:
    void Subscribe() override;

private:
    bool ParseState(const Value& answer);  // false when there is none: then all stays as it is
    HighwayPrize ParsePrize(const Value& prize) const;
    void AddRoadblockToCards();
    void AwardCustomisations();
    void AwardCurrencies();
    Routine ContinueAfterOutro();
    void ReportEnd(bool isBanked) const;

    HighwayState m_state;
    std::unique_ptr<HighwayCalculator> m_calculator;
    RoutineId m_outroWait = 0;
};
