/*
 * Requests reach the manager as events or direct calls and go on to the calculator, and the whole
 * run that comes back is parsed over m_state before a QueryReady event tells scene and screen. An
 * answer without a state map leaves m_state as it was and sends no such event. Moving on, banking
 * and abandoning hold a SavedAsOne while the run and the flipped-card flag change, and tell the
 * others after it has closed. OnWake must come before any request, since it makes the calculator.
 * Between two miles a routine holds back the next checkpoint until m_cardOutroIsDone is raised.
 */
#include "game/progression/highway/HighwayManager.h"

#include <algorithm>

#include "engine/base/Random.h"
#include "engine/base/TextForms.h"
#include "engine/render/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/progression/highway/HighwayCalculator.h"
#include "game/progression/highway/HighwayEventCode.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/LoginManager.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/framework/ScreenNames.h"

COMPONENT(HighwayManager)

namespace {

constexpr int k_stageThatOpensIt = 2;  // by id
constexpr const char* k_underAgeKey = "IsUnderAge";
constexpr const char* k_permissionKey = "HasParentalPermission";

void Tell(HighwayEventCode event) { EventRouter::Global().RouteEvent(event); }

// Compares first, so that a setter called again with the same value writes nothing to the
// preferences.
void KeepFlag(const char* key, bool value) {
    if (VorlaPlayerPrefs::GetBool(key) != value) VorlaPlayerPrefs::SetBool(key, value);
}

// The amounts are those of the bank, without the present mile's prize. The result holds pointers
// to the items inside the given state, so it must be used up before the next ParseState replaces
// them.
AnalyticsCollector::HighwayRun RunForAnalytics(const HighwayManager::HighwayState& state) {
    const HighwayManager::HighwayPrize& bank = state.cumulativePreviousPrizes;
    AnalyticsCollector::HighwayRun run{.round = state.currentStep,
                                       .continues = state.retriesPurchased,
                                       .premium = bank.Amount(Currency::k_premium),
                                       .workshop = bank.Amount(Currency::k_workshop),
                                       .prestige = bank.Amount(Currency::k_prestige),
                                       .stamina = bank.Amount(Currency::k_stamina),
                                       .customisations = {}};
    for (const CustomisationItem& item : bank.customisationItems) run.customisations.push_back(&item);
    return run;
}

}  // namespace

// --- Prizes

std::string HighwayManager::HighwayPrize::PrizeType() const {
    // Items go before currencies: a duplicate, which holds both the item and its nuts, is shown as
    // the item.
    if (!customisationItems.empty()) return std::string(k_customisation);
    for (const std::string_view currency :
         {Currency::k_premium, Currency::k_prestige, Currency::k_stamina, Currency::k_workshop}) {
        if (Amount(currency) > 0) return std::string(currency);
    }
    // A roadblock has neither items nor amounts and would end here, with an error in the log and
    // an empty name. Look at isRoadblock before asking for the type.
    VorlaLoggingController::LogError("Prize is null");
    return {};
}

int32_t HighwayManager::HighwayPrize::Amount(std::string_view currency) const {
    const int32_t* amount = m_prizeAmounts.Find(currency);
    return amount ? *amount : 0;
}

const std::shared_ptr<Sprite>& HighwayManager::SpriteOf(std::string_view currency) const {
    // Static because the function returns a reference, which must outlive the call even for an
    // unknown name.
    static const std::shared_ptr<Sprite> k_none;
    if (currency == Currency::k_premium) return premiumSprite;
    if (currency == Currency::k_prestige) return prestigeSprite;
    if (currency == Currency::k_workshop) return workshopSprite;
    return currency == Currency::k_stamina ? staminaSprite : k_none;
}

// Without a save the card counts as not turned over, and the setter below does nothing.
bool HighwayManager::HasFlippedLatest() {
    const Save* save = SaveManager::Current();
    return save && save->m_hasFlippedLatestHtwCard;
}
void HighwayManager::SetHasFlippedLatest(bool hasFlipped) {
    if (Save* save = SaveManager::Current()) save->m_hasFlippedLatestHtwCard = hasFlipped;
}

// --- Life

HighwayManager::HighwayManager() = default;
// Defined here and not in the header, where HighwayCalculator is only declared: unique_ptr needs
// the whole class to delete it.
HighwayManager::~HighwayManager() = default;

void HighwayManager::OnWake() {
    EventSubscriber::OnWake();
    VorlaBackend::Get()->ConnectionStateChanged.Add(this, [this](bool isConnected) {
        if (isConnected) GetState();
    });
    m_isUnderAge = VorlaPlayerPrefs::GetBool(k_underAgeKey);
    m_hasParentalPermission = VorlaPlayerPrefs::GetBool(k_permissionKey);
    VorlaBackend_KWS::SetPlayer(this);
    EnableABTest = VorlaAnalytics::GetABTestAttributeBool("HTWAgeGate", false);
    m_calculator = std::make_unique<HighwayCalculator>();
    // A run that is there already fills m_state without sending an event. Otherwise m_state keeps
    // its defaults, ended among them, until someone asks for a run.
    if (m_calculator->HasCurrentState()) ParseState(m_calculator->StoredState());
}

void HighwayManager::Subscribe() {
    SubscribeTo(HighwayEventCode::GetState, [this] { GetState(); });
    SubscribeTo(HighwayEventCode::NextMile, [this] { NextMile(); });
    SubscribeTo(HighwayEventCode::RetryMile, [this] { RetryMile(); });
    SubscribeTo(HighwayEventCode::Abandon, [this] { Abandon(); });
    SubscribeTo(HighwayEventCode::AwardAllPrizes, [this] { BankPrizes(); });
}

void HighwayManager::ApplyLatestABTestData() {
    // Only the lock is taken anew here; EnableABTest keeps what OnWake read or the debug panel
    // set.
    m_isFuseLocked = VorlaAnalytics::GetABTestAttributeBool("LockHighway", false);
}

// --- Who may play, and when

bool HighwayManager::IsUnlocked() const {
    const SetLibrary* stages = Game::SetLibrary();
    return stages && std::ranges::any_of(stages->Stages(), [](const Ref<StageInfo>& stage) {
               return stage->m_id == k_stageThatOpensIt && stage->IsCompleted();
           });
}

// Needs a synced login and a connection besides the opened stage, and turns false once
// m_hasSeenHtwFtue is set. SetIsUnderAge sets that too for a player who is under age.
bool HighwayManager::ShowUnlocked() const {
    const Save* save = SaveManager::Current();
    return IsUnlocked() && save && !save->m_hasSeenHtwFtue && Game::LoginManager() &&
           Game::LoginManager()->HasSynced() && VorlaBackend::IsConnected();
}

bool HighwayManager::IsEnded() {
    // So this is more than a question: without a run it asks the calculator for one, though no
    // QueryReady_State is sent. If none can be had, the last known value is returned, which is
    // true at the start.
    if (!m_calculator->HasCurrentState()) ParseState(m_calculator->GetState());
    return m_state.ended;
}

bool HighwayManager::HasRunToPlay() {
    // An ended run is asked for again, which brings a new one when it is due. If it is not, ended
    // stays true and the answer is false.
    if (IsEnded()) ResetAndGetState();
    return !m_state.ended;
}

TimeSpan HighwayManager::TimeToNextH2W() {
    // Zero while a run is going on, so zero here doesn't mean that a new one is due.
    if (!m_state.ended) return {};
    m_state.timeNext = m_calculator->ResetTime();
    return m_state.timeNext - Game::ServerTime();
}

void HighwayManager::SetIsUnderAge(bool isUnderAge) {
    m_isUnderAge = isUnderAge;
    KeepFlag(k_underAgeKey, isUnderAge);
    if (Save* save = SaveManager::Current(); save && isUnderAge) save->m_hasSeenHtwFtue = true;
    // The age decides the permission as well: under age takes it away, of age grants it. A
    // permission given by a parent must therefore be set after the age, or it is lost.
    SetHasParentalPermission(!isUnderAge);
}

void HighwayManager::SetHasParentalPermission(bool hasPermission) {
    m_hasParentalPermission = hasPermission;
    KeepFlag(k_permissionKey, hasPermission);
}

std::string HighwayManager::KwsUserId() const { return Player::KwsUserId(); }
void HighwayManager::SetKwsUserId(const std::string& id) { Player::SetKwsUserId(id); }
std::string HighwayManager::KwsParentEmail() const { return Player::KwsParentEmail(); }
void HighwayManager::SetKwsParentEmail(const std::string& email) { Player::SetKwsParentEmail(email); }

void HighwayManager::OnPermissionGranted() {
    SetHasParentalPermission(true);
    if (auto* collector = AnalyticsCollector::Get()) collector->HighwayPermissionGranted();
}
void HighwayManager::OnPermissionRequired() {
    SetHasParentalPermission(false);  // a parent may have taken it back
    if (auto* collector = AnalyticsCollector::Get()) collector->HighwayPermissionRequired();
}

void HighwayManager::GoToHighway() {
    EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::LoadingOverlay);
    LoadSceneFile("DizedovOrUzuzar");
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::HighwayScreen);
}

// --- What is asked for

void HighwayManager::GetState() {
    if (ParseState(m_calculator->GetState())) Tell(HighwayEventCode::QueryReady_State);
}

void HighwayManager::ResetAndGetState() {
    // TakePlayersTruck in the scene has switched off the player's own truck while a copy drives
    // the road. Here it is switched on again; without a loaded truck there is nothing to do.
    const Truck* truck = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    if (truck && truck->TruckController()) truck->TruckController()->GetObject().SetActive(true);
    // Emptied beforehand, because a failed parse changes nothing and would leave the old start
    // standing.
    m_state.timeStarted = {};
    GetState();
}

// The next checkpoint waits until the cards are gone, or the truck would reach it under them.
void HighwayManager::NextMile() {
    // Lowered before the wait begins, or a flag left raised by earlier cards would let the routine
    // through at once.
    m_cardOutroIsDone = false;
    {
        // The new mile and its card lying face down belong in one write: saved apart, the mile
        // could come back with its card already turned over.
        const SavedAsOne together;
        if (!ParseState(m_calculator->Continue())) return;
        SetHasFlippedLatest(false);
    }
    // A wait still going on is stopped first, or two of them could each send QueryReady_Continue
    // and put up two checkpoints.
    StopRoutine(m_outroWait);
    m_outroWait = StartRoutine(ContinueAfterOutro());
}

Routine HighwayManager::ContinueAfterOutro() {
    while (!m_cardOutroIsDone) co_await Seconds(0.1);
    m_cardOutroIsDone = false;
    Tell(HighwayEventCode::QueryReady_Continue);
}

void HighwayManager::RetryMile() {
    if (m_state.ended) return;
    // Copied before buying, since the parse inside the callback overwrites nextRetryCost with the
    // price of the following retry, while analytics needs the one that was paid.
    const int price = m_state.nextRetryCost;
    const bool isPaid = Game::Currency()->Buy({Currency::k_premium, price}, Currency::PurchaseType::HtWRetry, "", [&] {
        ParseState(m_calculator->Retry());
        SetHasFlippedLatest(false);
    });
    if (!isPaid) return;
    Tell(HighwayEventCode::ShowCards);
    if (auto* collector = AnalyticsCollector::Get())
        collector->PurchaseHighwayContinue(price, RunForAnalytics(m_state));
}

// All that the run brought and its end are written as one: a crash can neither
// lose the prizes nor pay them twice.
void HighwayManager::BankPrizes() {
    // A run that has ended is turned away here, so asking twice doesn't pay twice.
    if (m_state.ended) return;
    {
        const SavedAsOne together;
        // The run is finished before anything is paid, because both awards read the bank out of
        // this answer. The present mile's prize isn't among it unless BankCurrentPrize has moved
        // it there.
        if (!ParseState(m_calculator->FinishRun())) return;
        AwardCustomisations();
        AwardCurrencies();
        Game::QuestManager()->ApplyH2WPlayed();
        SetHasFlippedLatest(false);
    }
    Tell(HighwayEventCode::QueryReady_Bank);
    ReportEnd(true);
}

void HighwayManager::BankLastPrizes() {
    if (m_state.ended) return;
    const SavedAsOne together;
    // This changes the calculator's run only, not m_state. The event then leads through Subscribe
    // to BankPrizes, where FinishRun's answer brings the enlarged bank into m_state.
    m_calculator->BankCurrentPrize();
    Tell(HighwayEventCode::AwardAllPrizes);
}

// The way of BankPrizes without the two awards: the bank is given up, but the quests still count
// the run as played.
void HighwayManager::Abandon() {
    if (m_state.ended) return;
    {
        const SavedAsOne together;  // or the next run might begin with its card turned over
        if (!ParseState(m_calculator->FinishRun())) return;
        Game::QuestManager()->ApplyH2WPlayed();
        SetHasFlippedLatest(false);
    }
    Tell(HighwayEventCode::QueryReady_Abandon);
    ReportEnd(false);
}

void HighwayManager::Fail(int statusCode, const std::string& /*response*/) {
    VorlaLoggingController::LogError("error " + std::to_string(statusCode));
}

void HighwayManager::ReportEnd(bool isBanked) const {
    if (auto* collector = AnalyticsCollector::Get()) collector->ClaimHighwayPrize(isBanked, RunForAnalytics(m_state));
}

void HighwayManager::AwardCustomisations() {
    CustomisationManager& looks = *Game::CustomisationManager();
    for (const CustomisationItem& item : m_state.cumulativePreviousPrizes.customisationItems) {
        looks.SaveCategoryHasNewItems(item, true);
        looks.UnlockItem(item);
    }
}

// No test for zero is needed, as ParsePrize leaves out whatever isn't above it.
void HighwayManager::AwardCurrencies() {
    for (const auto& [currency, amount] : m_state.cumulativePreviousPrizes.m_prizeAmounts)
        Game::Currency()->AddToBalance({currency, amount}, false);
}

// --- What the rules answer

bool HighwayManager::ParseState(const Value& answer) {
    const Value& state = answer["state"];
    // Tested before the first assignment, so a refused request can't leave half a run behind.
    if (!state.IsMap()) return false;
    // The price may be missing from an answer; the last known one then stays.
    if (answer["retryPrice"].IsMap()) m_state.nextRetryCost = answer["retryPrice"]["hardCurrency1"].AsInt();

    m_state.currentStep = state["step"].AsInt();
    m_state.timeStarted = ParseServerDate(state["timeStarted"].AsText()).value_or(DateTime());
    // The cooldown comes in milliseconds and is divided as a fraction: 90500 becomes 90.5 seconds
    // after the start. An unreadable start counts as an empty DateTime, and timeNext follows from
    // that.
    m_state.timeNext = m_state.timeStarted + TimeSpan::FromSeconds(state["cooldownTime"].AsInt() / 1000.0);
    m_state.retriesPurchased = state["retriesPurchased"].AsInt();
    m_state.ended = state["ended"].AsBool();
    m_state.currentStepIsRoadblock = state["currentStepLost"].AsBool();
    m_state.currentPrize = ParsePrize(state["currentPrize"]);
    m_state.cumulativePreviousPrizes = ParsePrize(state["prizes"]);
    m_state.lostPrizesThisStep.clear();
    for (size_t i = 0; i < state["lostPrizes"].Size(); ++i)
        m_state.lostPrizesThisStep.push_back(ParsePrize(state["lostPrizes"][i]));
    constexpr size_t k_othersOfFour = 3;  // so many prizes leave no place for a roadblock
    const bool hasRoadblock = m_state.lostPrizesThisStep.size() < k_othersOfFour;
    const bool isRetried = state["currentStepRetried"].AsBool();
    // Must come after the fields above, as AddRoadblockToCards reads currentPrize and
    // currentStepIsRoadblock. On mile 7 with two lost prizes, 2 < 3 and 7 % 5 is 2, so a third
    // card is added beside the one that is turned over. Mile 1, mile 10, a retried mile or three
    // lost prizes get none.
    if (hasRoadblock && !isRetried && m_state.currentStep != 1 && !m_state.IsJackpot()) AddRoadblockToCards();
    return true;
}

// Somewhere among the other cards lies the roadblock or, if the player meets that,
// the prize that he missed. After a retry there is none.
void HighwayManager::AddRoadblockToCards() {
    HighwayPrize roadblock;
    roadblock.isRoadblock = true;
    auto& cards = m_state.lostPrizesThisStep;
    // The end counts as a place too: with two cards it may be 0, 1 or 2, so Int's upper bound has
    // to be exclusive. It is drawn on each parse, so the same mile may lie differently after a
    // restart.
    const int place = TheRandom().Int(0, static_cast<int>(cards.size()) + 1);
    cards.insert(cards.begin() + place, m_state.currentStepIsRoadblock ? m_state.currentPrize : roadblock);
}

HighwayManager::HighwayPrize HighwayManager::ParsePrize(const Value& prize) const {
    HighwayPrize parsed;
    for (const auto& [currency, serverName] : Currency::k_currencyServerNames) {
        const int32_t amount = prize[serverName].AsInt();
        // Zeros are dropped, or IsEmpty would be false for a prize of nothing: amounts of 50 and 0
        // leave one entry.
        if (amount > 0) parsed.m_prizeAmounts[std::string(currency)] = amount;
    }
    const CustomisationData& looks = Game::CustomisationManager()->Data();
    if (const ValueMap* items = prize["customisations"].Map()) {
        for (const auto& [itemGUID, count] : *items) {
            // The count is ignored, one item for each id. An id that the game's data doesn't know
            // is left out without an error.
            if (auto item = looks.GetItem(itemGUID)) parsed.customisationItems.push_back(*item);
        }
    }
    if (const std::string* exchanged = prize["exchanged"].Text()) {
        // The item is added although it was owned already, so that the card can show it; its nuts
        // came in with the amounts above.
        if (auto item = looks.GetItem(*exchanged)) parsed.customisationItems.push_back(*item);
        parsed.isDuplicate = true;
    }
    return parsed;
}
