/*
 * Plays a run of numbered miles, each with four cards of which one is revealed, and keeps it in
 * the preferences. GetState begins a run or returns the present one, Continue banks the last prize
 * and draws the next mile, Retry lifts a loss and FinishRun ends the run. Changes to a run are
 * made on a copy and go through SaveState, so memory and preferences agree. Configs are checked as
 * a whole before they are taken, and the draws rely on that: they index cards and prizes without
 * further tests.
 */
#include "game/progression/highway/HighwayCalculator.h"

#include <algorithm>
#include <array>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/Random.h"
#include "engine/base/TextForms.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/analytics/RemoteConfiguration.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

namespace {

using Prize = HighwayCalculator::HighwayPrize;
using Mile = HighwayCalculator::HighwayStepConfig;

constexpr const char* k_configKey = "HighwayConfig";
constexpr int32_t k_cooldown = 24 * 60 * 60 * 1000;  // ms
constexpr std::array k_retryPrices{200, 1000, 4000, 6500, 12000, 28000, 60000, 85000};

constexpr size_t k_cards = 4;
constexpr std::string_view k_roadblock = "Roadblock", k_currency = "Currency", k_wildcard = "Wildcard",
                           k_customisation = "Customisation";

// In this order a card looks for what it holds.
struct Pack {
    int32_t bit;
    int32_t Mile::*value;
    int32_t Prize::*amount;
};
// A prize in the config is a sum of these bits: 5 is 1 + 4, so it holds smallHCValue and
// smallWCValue.
constexpr std::array<Pack, 7> k_packs{{{1, &Mile::smallHCValue, &Prize::hardCurrency1},
                                       {2, &Mile::bigHCValue, &Prize::hardCurrency1},
                                       {4, &Mile::smallWCValue, &Prize::hardCurrency2},
                                       {8, &Mile::bigWCValue, &Prize::hardCurrency2},
                                       {16, &Mile::smallPCValue, &Prize::hardCurrency3},
                                       {32, &Mile::bigPCValue, &Prize::hardCurrency3},
                                       {64, &Mile::staminaValue, &Prize::hardCurrency4}}};

constexpr int k_topTier = 6, k_topMultiplier = 10;

// What is wrong with a mile; empty when it can be played.
std::string FaultOf(const Mile& mile, size_t number) {
    // Comes first because the search for a roadblock goes to end() - 1, and the draws index four
    // cards.
    if (mile.cards.size() != k_cards) return "it needs four cards";
    const auto count = [&](std::string_view kind) { return static_cast<int>(std::ranges::count(mile.cards, kind)); };
    if (count(k_roadblock) + count(k_currency) + count(k_wildcard) + count(k_customisation) != k_cards)
        return "a card is of no known kind";
    // The second draw in AssignPrizesToStep takes one of the first three cards, so a roadblock
    // among them could be revealed as a prize.
    if (std::find(mile.cards.begin(), mile.cards.end() - 1, k_roadblock) != mile.cards.end() - 1)
        return "a roadblock must be the fourth card";
    if ((number == 1 || number % 5 == 0) && count(k_roadblock) > 0) return "players are told that it has no roadblock";

    // A card without a prize would show that of the mile before.
    const auto holds = [&](std::string_view kind, const auto& weights, const auto& prizes) {
        // With two currency cards each prize needs two bits: 5 (1 + 4) will do, 4 alone won't.
        const int packs = std::min(count(kind), kind == k_currency ? 2 : 1);  // the second card shows the second pack
        // TierOf picks a place by the weights and the draw uses it in the prizes, so both lists
        // must be equally long. For a kind that is dealt they can't be empty either.
        return weights.size() == prizes.size() && (packs == 0 || !prizes.empty()) &&
               std::ranges::all_of(prizes, [&](int32_t prize) {
                   return std::ranges::count_if(k_packs, [&](const Pack& pack) { return prize & pack.bit; }) >= packs;
               });
    };
    if (!holds(k_currency, mile.currencyPrizeProbabilities, mile.currencyPrizes) ||
        !holds(k_wildcard, mile.wildcardPrizeProbabilities, mile.wildcardPrizes) ||
        (count(k_customisation) > 0 && mile.customisationProbabilities.empty()))
        return "a card has nothing to give";
    return "";
}

// The first tier whose running sum exceeds the roll; the last one when none does.
size_t TierOf(const std::vector<int32_t>& weights, int roll) {
    int sum = 0;
    for (size_t tier = 0; tier < weights.size(); ++tier) {
        sum += weights[tier];
        // Weights 50, 30, 20 give tier 0 for rolls up to 49, tier 1 for 50 to 79 and tier 2 from
        // 80 on.
        if (sum > roll) return tier;
    }
    return weights.size() - 1;
}

void PopulatePrize(int32_t bits, Prize& prize, const Mile& mile) {
    // Packs can share a field, so amounts are added: bits 3 put smallHCValue and bigHCValue
    // together into hardCurrency1.
    for (const Pack& pack : k_packs) {
        if (bits & pack.bit) prize.*pack.amount += mile.*pack.value;
    }
}

// --- Looks

using Item = std::optional<CustomisationItem>;

const std::vector<CustomisationSet>* LooksFor(const Truck& truck) {
    const CustomisationList* list = Game::CustomisationManager()->Data().GetList(EnumName(truck.Type()));
    return list ? &list->Items() : nullptr;
}

// One of the multiplier or, where a truck has none, of the next lower.
Item GetRandomCustomization(int multiplier) {
    const auto trucks = Game::TruckLibrary()->GetOwnedTrucks();
    if (trucks.empty()) return {};
    const auto* looks = LooksFor(*trucks[static_cast<size_t>(TheRandom().Int(0, static_cast<int>(trucks.size())))]);
    std::vector<const CustomisationSet*> fitting;
    // Stops at the first multiplier that has any looks: asked for 5, a truck with looks of 3 and 1
    // gives one of 3. The truck is drawn before this and isn't changed when it has none.
    for (; looks && fitting.empty() && multiplier > 0; --multiplier) {
        for (const CustomisationSet& set : *looks) {
            if (set.m_multiplier == multiplier) fitting.push_back(&set);
        }
    }
    if (fitting.empty()) return {};
    const CustomisationSet& set = *fitting[static_cast<size_t>(TheRandom().Int(0, static_cast<int>(fitting.size())))];
    // The upper bound is left out, as with the list sizes above, so the category is 1, 2 or 3.
    return set.GetItem(static_cast<CustomisationItem::Category>(TheRandom().Int(1, 4)));
}

// What the cards of one mile still may hold.
struct LooksOfMile {
    const Prize& bank;  // won in this run, and owned once it is paid
    std::vector<std::string> drawn;

    // A look in the bank counts as owned, so drawing it again at a later mile is exchanged and not
    // won twice.
    bool IsOwned(const CustomisationItem& item) const {
        return Game::CustomisationManager()->IsItemUnlocked(item) || bank.Holds(item.m_itemGUID);
    }
    Item Draw(int multiplier) {
        constexpr int k_mostTries = 100;  // there may be fewer looks than cards
        Item item;
        for (int i = 0; i < k_mostTries; ++i) {
            item = GetRandomCustomization(multiplier);
            // Ends on a new look, or at once when there is none to draw. After the last try a
            // repeated look is kept, so the card still has something to show.
            if (!item || std::ranges::find(drawn, item->m_itemGUID) == drawn.end()) break;
        }
        if (item) drawn.push_back(item->m_itemGUID);
        return item;
    }
    Item GetUnownedMaxItem() const {
        // Gathers all that fit before drawing once, so looks already owned or shown on this mile
        // can't come up.
        std::vector<CustomisationItem> unowned;
        for (const Truck* truck : Game::TruckLibrary()->GetOwnedTrucks()) {
            const auto* looks = LooksFor(*truck);
            if (!looks) continue;
            for (const CustomisationSet& set : *looks) {
                if (set.m_multiplier != k_topMultiplier) continue;
                for (const auto& item : {set.GetHub(), set.GetPaintJob(), set.GetMascot()}) {
                    if (!IsOwned(item) && std::ranges::find(drawn, item.m_itemGUID) == drawn.end())
                        unowned.push_back(item);
                }
            }
        }
        if (unowned.empty()) return {};
        return unowned[static_cast<size_t>(TheRandom().Int(0, static_cast<int>(unowned.size())))];
    }
    Prize Win(int multiplier) {
        Prize prize;
        const Item item = Draw(multiplier);
        if (!item) return prize;
        // Three ways: a new look is won as it is; an owned one of multiplier 10 becomes another of
        // 10 that is still missing; any other owned one, or one of 10 with nothing missing, pays
        // its sale value.
        if (!IsOwned(*item)) {
            prize.AddCustomisation(item->m_itemGUID);
        } else if (const Item other = item->m_multiplier == k_topMultiplier ? GetUnownedMaxItem() : Item()) {
            // Noted as well, so a later card of this mile doesn't offer it again.
            drawn.push_back(other->m_itemGUID);
            prize.AddCustomisation(other->m_itemGUID);
        } else {
            prize.hardCurrency2 += item->m_saleValue;
            prize.exchanged = item->m_itemGUID;
        }
        return prize;
    }
};

// Adds what was won at a mile to what was won before. A thing that was exchanged is nuts by now.
void AddTo(Prize& bank, const Prize& prize) {
    for (const auto amount :
         {&Prize::hardCurrency1, &Prize::hardCurrency2, &Prize::hardCurrency3, &Prize::hardCurrency4}) {
        bank.*amount += prize.*amount;
    }
    if (!prize.customisations) return;
    for (const auto& [itemGUID, count] : *prize.customisations) bank.AddCustomisation(itemGUID);
}

}  // namespace

void HighwayCalculator::HighwayPrize::AddCustomisation(const std::string& itemGUID) {
    // Made only when there is a look to hold. The count is set, not added to, so a look won twice
    // still counts once.
    if (!customisations) customisations.emplace();
    (*customisations)[itemGUID] = 1;
}

// --- What is kept

HighwayCalculator::HighwayCalculator() {
    LoadState();
    LoadConfig();
}

void HighwayCalculator::LoadState() {
    const std::string text = VorlaPlayerPrefs::GetString(k_stateKey);
    if (text.empty()) return;
    try {
        auto stored = FromJson<HighwayResponse>(text);
        // Miles count from 1, and the next one is looked up by this number. A refused run isn't
        // taken, so GetState begins a new one.
        if (stored.state.step < 1) throw TypeError("state.step", "there is no such mile");
        m_currentState = std::move(stored);
    } catch (const std::exception& error) {
        VorlaLoggingController::LogWarning(std::string("[Highway] The stored run can't be read: ") + error.what());
    }
}

void HighwayCalculator::LoadConfig() {
    const std::string text = VorlaAnalytics::GetABTestAttributeString(k_configKey, "");
    if (!text.empty()) TakeConfig(text);
}

void HighwayCalculator::TakeConfig(const std::string& text) {
    try {
        auto miles = FromJson<std::vector<HighwayStepConfig>>(text);
        if (miles.size() < k_lastMile) throw TypeError("it has only " + std::to_string(miles.size()) + " miles");
        for (size_t i = 0; i < miles.size(); ++i) {
            if (const std::string fault = FaultOf(miles[i], i + 1); !fault.empty())
                throw TypeError("mile " + std::to_string(i + 1), fault);
        }
        // Reached only when every mile has passed; a config with a fault leaves the one before in
        // use.
        m_highwayConfig = std::move(miles);
    } catch (const std::exception& error) {
        VorlaLoggingController::LogError(std::string("[Highway] HighwayConfig can't be played: ") + error.what());
    }
}

// Remote values may have come only now. Without any, as at a first start far from all networks, the game's own count.
bool HighwayCalculator::CanDraw(int mile) {
    // Remote values go before the shipped ones, and a config that is already loaded is kept.
    if (m_highwayConfig.empty()) LoadConfig();
    if (m_highwayConfig.empty()) TakeConfig(RemoteConfiguration::ShippedValue(k_configKey));
    return mile >= 1 && static_cast<size_t>(mile) <= m_highwayConfig.size();
}

void HighwayCalculator::SaveState(std::optional<HighwayResponse> state) {
    // With no state the key is deleted, so the next start finds no run either.
    m_currentState = std::move(state);
    if (m_currentState) {
        VorlaPlayerPrefs::SetString(k_stateKey, ToJson(ToValue(*m_currentState)));
    } else {
        VorlaPlayerPrefs::DeleteKey(k_stateKey);
    }
}

Value HighwayCalculator::StoredState() const {
    // Goes through the text form, so callers get a copy with just what a later start would read.
    return m_currentState ? ParseJson(ToJson(ToValue(*m_currentState))) : Value();
}

DateTime HighwayCalculator::ResetTime() {
    if (!m_currentState) return {};
    const HighwayState& state = m_currentState->state;
    // From milliseconds: 86400000 become 86400 seconds.
    const TimeSpan cooldown = TimeSpan::FromSeconds(state.cooldownTime / 1000.0);
    const DateTime now = Game::ServerTime();
    const DateTime started = ParseServerDate(state.timeStarted).value_or(now + cooldown);  // unreadable: it begins now
    // The run stores its start and not its end. The callback therefore ignores the end it is given
    // and writes now as the start, which comes to the same now + cooldown.
    return Game::EndOfPause(started + cooldown, now + cooldown, [&](DateTime) {
        HighwayResponse run = *m_currentState;
        run.state.timeStarted = FormatServerDate(now);
        SaveState(std::move(run));
    });
}

bool HighwayCalculator::NeedsReset() {
    // A run that hasn't ended is never reset, however long ago it began.
    return m_currentState && m_currentState->state.ended && Game::ServerTime() >= ResetTime();
}

// --- What can be asked

Value HighwayCalculator::GetState() {
    if (m_highwayConfig.empty()) LoadConfig();
    // Dropped only when mile 1 can be drawn, so an ended run isn't lost for nothing. It must go
    // before GetNextStep, which would otherwise carry on from it.
    if (NeedsReset() && CanDraw(1)) m_currentState.reset();
    if (!m_currentState) {
        if (!CanDraw(1)) return {};
        SaveState(HighwayResponse{GetNextStep(), GetRetryPrice(0)});
    }
    return StoredState();
}

Value HighwayCalculator::Continue() {
    if (m_currentState && !IsRunning()) return {};
    // Past the last configured mile nothing is drawn and the run stays as it is. Without a run
    // this begins one at mile 1.
    if (!CanDraw(m_currentState ? m_currentState->state.step + 1 : 1)) return {};
    const int retries = m_currentState ? m_currentState->state.retriesPurchased : 0;
    SaveState(HighwayResponse{GetNextStep(), GetRetryPrice(retries)});
    return StoredState();
}

Value HighwayCalculator::Retry() {
    if (!IsRunning()) return {};
    HighwayResponse run = *m_currentState;
    // The free retry isn't counted, so it doesn't raise the price. With the flag set and none
    // bought yet, the count becomes 1 and the next price 1000.
    if (Game::Player()->HasProfileFlag(Player::ProfileFlags::ClaimedFreeH2WRetry)) {
        ++run.state.retriesPurchased;
    } else {
        Game::Player()->SetH2WRetryPurchased();
    }
    // The prize drawn along with the roadblock stays in currentPrize, so the player gets that one
    // and no card is drawn again.
    run.state.currentStepLost = false;
    run.state.currentStepRetried = true;
    run.retryPrice = GetRetryPrice(run.state.retriesPurchased);
    SaveState(std::move(run));
    return StoredState();
}

Value HighwayCalculator::FinishRun() {
    if (!IsRunning()) return {};
    HighwayResponse run = *m_currentState;
    run.state.ended = true;
    SaveState(std::move(run));
    return StoredState();
}

void HighwayCalculator::BankCurrentPrize() {
    if (!IsRunning()) return;
    HighwayResponse run = *m_currentState;
    // currentPrize stays set, and GetNextStep adds it too. Call this where no Continue follows, or
    // its amounts count twice.
    AddTo(run.state.prizes, run.state.currentPrize);
    SaveState(std::move(run));
}

// The first retry of a player's life is free.
OrderedMap<std::string, int32_t> HighwayCalculator::GetRetryPrice(int retriesPurchased) {
    const size_t place = static_cast<size_t>(std::max(retriesPurchased, 0));
    int price = k_retryPrices.back();
    // The price goes by retries bought: 3 cost 6500, and from 8 on it stays at 85000. A player who
    // hasn't had the free one sees 0.
    if (place < k_retryPrices.size())
        price = Game::Player()->HasProfileFlag(Player::ProfileFlags::ClaimedFreeH2WRetry) ? k_retryPrices[place] : 0;
    return {{"hardCurrency1", price}};
}

// --- A mile

HighwayCalculator::HighwayState HighwayCalculator::GetNextStep() const {
    HighwayState next;
    if (m_currentState) {
        const HighwayState& last = m_currentState->state;
        next.step = last.step + 1;
        next.retriesPurchased = last.retriesPurchased;
        // Carried along, so the cooldown runs from the start of the run and not from its latest
        // mile.
        next.timeStarted = last.timeStarted;
        next.cooldownTime = last.cooldownTime;
        next.prizes = last.prizes;
        AddTo(next.prizes, last.currentPrize);
    } else {
        next.step = 1;
        next.timeStarted = FormatServerDate(Game::ServerTime());
        next.cooldownTime = k_cooldown;
    }
    // Comes last: the draw reads the step, and the bank to tell which looks are already won.
    AssignPrizesToStep(next);
    return next;
}

// The order of the draws is fixed: the card, again when it is the roadblock, then
// one roll for each card with a prize, whether it needs one or not.
void HighwayCalculator::AssignPrizesToStep(HighwayState& state) const {
    // Steps count from 1. There is no check here; callers ask CanDraw first.
    const HighwayStepConfig& mile = m_highwayConfig[static_cast<size_t>(state.step) - 1];
    Random& random = TheRandom();
    random.Seed(static_cast<int32_t>(LocalNow().ticks));

    int revealed = random.Int(0, k_cards);
    if (mile.cards[static_cast<size_t>(revealed)] == k_roadblock) {
        // Draws from 0 to 2, and FaultOf allows a roadblock only as the fourth card, so this
        // always finds a card with a prize.
        revealed = random.Int(0, k_cards - 1);  // what the player will hear that he missed
        state.currentStepLost = true;
    }

    bool hasCurrencyCard = false;
    int32_t secondPack = 0;  // so that two currency cards never show the same
    LooksOfMile looks{state.prizes, {}};
    for (size_t i = 0; i < k_cards; ++i) {
        const std::string& kind = mile.cards[i];
        if (kind == k_roadblock) continue;
        const int roll = random.Int(0, 100);
        Prize prize;
        if (kind == k_customisation) {
            const size_t tier = TierOf(mile.customisationProbabilities, roll);
            // Tier 0 gives multiplier 1 and tier 5 gives 6, but tier 6 jumps to 10.
            prize = looks.Win(tier == k_topTier ? k_topMultiplier : static_cast<int>(tier) + 1);
        } else if (kind == k_wildcard) {
            PopulatePrize(mile.wildcardPrizes[TierOf(mile.wildcardPrizeProbabilities, roll)], prize, mile);
        } else if (hasCurrencyCard) {
            PopulatePrize(secondPack, prize, mile);
        } else {
            const int32_t packs = mile.currencyPrizes[TierOf(mile.currencyPrizeProbabilities, roll)];
            for (const Pack& pack : k_packs) {
                if (!(packs & pack.bit)) continue;
                // With packs 5 the first round pays bit 1 to this card, and the next keeps bit 4
                // for the second currency card and stops. Further bits are ignored.
                if (hasCurrencyCard) {
                    secondPack = pack.bit;
                    break;
                }
                PopulatePrize(pack.bit, prize, mile);
                hasCurrencyCard = true;
            }
        }
        // The revealed card's prize is the player's; the others are kept to show what was missed,
        // three of them or, beside a roadblock, two.
        if (static_cast<int>(i) == revealed) {
            state.currentPrize = std::move(prize);
        } else {
            if (!state.lostPrizes) state.lostPrizes.emplace();
            state.lostPrizes->push_back(std::move(prize));
        }
    }
}
