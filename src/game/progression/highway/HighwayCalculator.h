#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/Types.h"

// The rules of the card road. When a mile begins, all its cards are drawn, and
// also which one the player will turn over, whatever he picks. So a restart in
// the middle of a mile deals the same mile again.
//
// It stands where a server could: each answer is the whole run, as text that
// has been read back into a map. The run is kept in the player's preferences.
class HighwayCalculator {
public:
    struct HighwayPrize {
        int32_t hardCurrency1 = 0, hardCurrency2 = 0, hardCurrency3 = 0, hardCurrency4 = 0;  // Currency::ServerName
        std::optional<OrderedMap<std::string, int32_t>> customisations;                      // item ids, each 1
        std::optional<std::string> exchanged;  // an item that was owned already and became nuts
        FIELDS(hardCurrency1, hardCurrency2, hardCurrency3, hardCurrency4, customisations, exchanged)

        void AddCustomisation(const std::string& itemGUID);
        bool Holds(const std::string& itemGUID) const { return customisations && customisations->Has(itemGUID); }
    };
    struct HighwayState {
        int32_t step = 0;         // the mile, from 1
        std::string timeStarted;  // server time
        int32_t retriesPurchased = 0;
        bool ended = false;
        bool currentStepLost = false;                         // the card that will be turned over is a roadblock …
        HighwayPrize currentPrize;                            // … and this is what it hid
        HighwayPrize prizes;                                  // of all earlier miles
        std::optional<std::vector<HighwayPrize>> lostPrizes;  // on the mile's other cards
        int32_t cooldownTime = 0;                             // ms from the start of this run to that of the next
        bool currentStepRetried = false;                      // it was a roadblock, and there is none any more
        FIELDS(step, timeStarted, retriesPurchased, ended, currentStepLost, currentPrize, prizes, lostPrizes,
               cooldownTime, currentStepRetried)
    };
    struct HighwayResponse {
        HighwayState state;
        OrderedMap<std::string, int32_t> retryPrice;  // gems, under "hardCurrency1"
        FIELDS(state, retryPrice)
    };

    // A mile of the remote value "HighwayConfig". Weights are percent; a tier is a place in their list.
    struct HighwayStepConfig {
        std::vector<std::string> cards;  // "Currency", "Wildcard", "Customisation"; as the fourth also "Roadblock"
        std::vector<int32_t> currencyPrizeProbabilities, currencyPrizes;  // packs of each tier, as bits
        int32_t smallHCValue = 0, bigHCValue = 0, smallWCValue = 0, bigWCValue = 0;
        std::vector<int32_t> wildcardPrizeProbabilities, wildcardPrizes;
        int32_t smallPCValue = 0, bigPCValue = 0, staminaValue = 0;
        std::vector<int32_t> customisationProbabilities;  // tier k is a look of multiplier k + 1, the seventh of 10
        FIELDS(cards, currencyPrizeProbabilities, currencyPrizes, smallHCValue, bigHCValue, smallWCValue, bigWCValue,
               wildcardPrizeProbabilities, wildcardPrizes, smallPCValue, bigPCValue, staminaValue,
               customisationProbabilities)
    };

    static constexpr int k_lastMile = 90;
    static constexpr const char* k_stateKey = "H2WState";

    HighwayCalculator();

    bool HasCurrentState() const { return m_currentState.has_value(); }
    DateTime ResetTime();
    bool NeedsReset();

    Value StoredState() const;  // none when there is none
    // The run after what was asked. None when no mile could be drawn, or when the run has ended,
    // which it stays until GetState begins a new one: then nothing has changed.
    Value GetState();
    Value Continue();
    Value Retry();
    Value FinishRun();
    // So that the last mile's prize is paid with the others.
    void BankCurrentPrize();
    void Reset() { SaveState(std::nullopt); }

private:
    void LoadState();
    void LoadConfig();
    void TakeConfig(const std::string& text);
    bool CanDraw(int mile);
    bool IsRunning() const { return m_currentState && !m_currentState->state.ended; }
    void SaveState(std::optional<HighwayResponse> state);

    HighwayState GetNextStep() const;
    void AssignPrizesToStep(HighwayState& state) const;
    static OrderedMap<std::string, int32_t> GetRetryPrice(int retriesPurchased);

    std::vector<HighwayStepConfig> m_highwayConfig;  // empty until there is one
    std::optional<HighwayResponse> m_currentState;
};
