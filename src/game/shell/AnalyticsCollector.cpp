/*
 * Counts what the player does in a lasting store of statistics and sends analytics events with a
 * standard payload. OnWake opens the store and counts the session; once the platform is up, its
 * ad, store, currency and login events are routed to handlers here, while other code calls the
 * race, spending and unlock methods directly. Setters change the store at once but merely mark it
 * for saving, which OnFrame does later, and pausing or quitting does at once. Purchases also go
 * into a ledger file of their own, newest first, from which recent spending is summed.
 */
#include "game/shell/AnalyticsCollector.h"

#include <algorithm>
#include <charconv>
#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/progression/StageInfo.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "platform/ads/VorlaBillboards.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"
#include "platform/debug/Diagnostics.h"
#include "platform/localisation/Language.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/store/VorlaCurrency.h"
#include "platform/store/VorlaStore.h"

COMPONENT(AnalyticsCollector)

namespace {

// Least time between two LoadTime events while boot is tracked.
constexpr float k_bootEventSeconds = 0.5f;
constexpr uint32_t k_day = 86400;  // s

// Days change at midnight UTC, not at the player's midnight: second 86399 is still day 0, second
// 86400 is day 1.
int32_t DayNumber(DateTime utc) { return static_cast<int32_t>(utc.ToUnixSeconds() / k_day); }

// Purchases are dated from 2016 on, in 32 bits.
uint32_t LedgerSeconds() {
    // 32 bits of seconds from here last about 136 years, to 2152.
    static const DateTime k_start = DateTime::From({.year = 2016}, DateTime::Kind::Utc);
    return static_cast<uint32_t>((UtcNow() - k_start).TotalSeconds());
}

// A price that can't be parsed becomes 0, which both purchase handlers take as nothing to report.
float Price(const VorlaStore::Product& product) {
    return static_cast<float>(ParseDouble(product.m_sReferencePrice).value_or(0));
}

// Without an IAPManager the answer is null, as for a product that isn't found, so callers need one
// check for both.
const VorlaStore::Product* FindProduct(const std::string& productId) {
    return Game::IAPManager() ? VorlaStore::GetProduct(productId) : nullptr;
}

}  // namespace

// --- Life

void AnalyticsCollector::OnWake() {
    *m_stats = std::make_unique<Prefs>("stats", false);
    m_ledgerPath = TheHost().dataFolder + "/ledger.dat";
    // The store has to be there before this line, since the setters drop what they are given
    // without one.
    SetIntStat("NumSessions", NumSessions() + 1, true);
    const int32_t today = DayNumber(UtcNow());
    // 0 stands for a date never set. Once written it is left alone here, because
    // DaysSinceFirstBoot counts from it.
    if (GetIntStat("InstallDate") == 0) SetIntStat("InstallDate", today, true);
    // DaysBooted counts days, not sessions: three boots on the same UTC day add 1.
    if (GetIntStat("LastBootDate") != today) {
        SetIntStat("LastBootDate", today, true);
        IncrementIntStat("DaysBooted", 1, true);
    }
    // The platform's services are hooked up when this event comes, not here in OnWake.
    SubscribeTo(*this, BootCodes::BOOT_PlatformInitialized, [this] { OnPlatformInitialized(); });
    SubscribeTo(*this, GameEventCode::Network_BootSyncComplete, [this] { UserUpdateEvent(); });
}

void AnalyticsCollector::OnPlatformInitialized() {
    VorlaAds* ads = VorlaAds::Get();  // none on a television
    if (ads) {
        ads->IncentivePerformed.Add(
            this, [this](const std::string& reward, int quantity) { VideoWatched(reward, quantity); });
        ads->ErrorOccured.Add(this, [this](auto result, const auto& error) { OnAdErrorOccured(result, error); });
        ads->RevenuePaid.Add(this, [this](const VorlaAds::RevenueInfo& revenue) { OnRevenuePaid(revenue); });
    }
    VorlaSocial::Get()->NetworkLogInSuccess.Add(this, [this](auto provider) { OnSocialNetworkLogInSuccess(provider); });
    VorlaStore& store = *VorlaStore::Get();
    store.PurchaseStart.Add(this, [this](const std::string& id) { OnPurchaseStart(id); });
    store.PurchaseComplete.Add(this, [this](const std::string& id, bool isSale) { OnPurchaseComplete(id, isSale); });
    // Of the event's three values the middle one is ignored; the name and the signed change are
    // enough to choose a statistic.
    VorlaCurrency::Get()->CurrencyBalanceChanged.Add(
        this, [this](const std::string& name, int32_t, int32_t change) { OnCurrencyBalanceChanged(name, change); });
    VorlaBillboards& billboards = *VorlaBillboards::Get();
    // Billboards share their event names with rewarded videos and interstitials, and isAnzu tells
    // them apart. Their counts live in memory for the session and leave W2ESeen and
    // InterstitialsSeen untouched.
    billboards.ImpressionReceived.Add(this, [this] {
        const std::string count = std::to_string(++m_anzuImpressionsThisSession);
        Report("VideoWatched", {{"anzuImpressionsThisSession", count}, {"isAnzu", "true"}});
    });
    billboards.PlaybackComplete.Add(this, [this] {
        const std::string count = std::to_string(++m_anzuPlackbackDoneThisSession);
        Report("InterstitialShown", {{"anzuPlackbackDoneThisSession", count}, {"isAnzu", "true"}});
    });
}

void AnalyticsCollector::OnFrame() {
    const double now = GetWorld().Time().real;
    // Takes the previous frame's time and stores the new one in a single step, so no stretch of
    // time is counted twice.
    const auto seconds = static_cast<float>(now - std::exchange(m_lastFrameRealTime, now));
    // Asks for no save, or the store would be written in every frame. The time goes to disk with
    // the next save that something else causes.
    IncrementFloatStat("GameTime", seconds, false);
    // While saving is blocked the flag stays set, so the save is put off to the first frame that
    // allows it, not lost.
    if (m_isSaveDue && !Prefs::m_blockAutoSave) {  // once for all that a frame or a whole race has counted
        (*m_stats)->Save();
        m_isSaveDue = false;
    }
    const HighwayManager* highway = Game::HighwayManager();
    if (highway && highway->m_isPlayingHtw) IncrementFloatStat("HtwTime", seconds, false);
    // What follows serves boot tracking alone; statistics that must count in all frames belong
    // above.
    if (!m_bootTracking) return;

    m_bootTime += seconds;
    m_bootEventTimer += seconds;
    // The timer restarts from 0 and drops the excess: with frames of 0.2 s it passes 0.5 on the
    // third one, so events come 0.6 s apart.
    if (m_bootEventTimer < k_bootEventSeconds) return;
    // Goes straight to the log with nothing but the time, without the standard payload that Report
    // adds.
    VorlaAnalytics::Log("LoadTime", Payload{{"Time", FormatNumber(m_bootTime, "0.0")}});
    m_bootEventTimer = 0;
}

// Switching on restarts both clocks, even if tracking was on already. Switching off keeps the time
// reached.
void AnalyticsCollector::SetBootTracking(bool isOn) {
    m_bootTracking = isOn;
    if (isOn) m_bootTime = m_bootEventTimer = 0;
}

void AnalyticsCollector::OnPause(bool isPaused) {
    // Saves directly instead of setting m_isSaveDue: the phone may end a paused app without
    // another frame. This also writes the play time that OnFrame counted without asking for a
    // save.
    if (isPaused) (*m_stats)->Save(true);
}

// No frame follows that could do a save still due.
void AnalyticsCollector::OnQuit() { (*m_stats)->Save(true); }

// --- Statistics

int32_t AnalyticsCollector::GetIntStat(const std::string& key, int32_t def) {
    // Before OnWake has made the store, readers get the default instead of a crash.
    return *m_stats ? (*m_stats)->GetInt(key, def) : def;
}
float AnalyticsCollector::GetFloatStat(const std::string& key, float def) {
    return *m_stats ? (*m_stats)->GetFloat(key, def) : def;
}
std::string AnalyticsCollector::GetStringStat(const std::string& key, const std::string& def) {
    return *m_stats ? (*m_stats)->GetString(key, def) : def;
}

// The new value can be read back at once, but reaches the disk later: bSave merely sets the flag
// for OnFrame, so many changes in one frame cost one save.
void AnalyticsCollector::SetIntStat(const std::string& key, int32_t value, bool bSave) {
    if (!*m_stats) return;
    (*m_stats)->SetInt(key, value);
    if (bSave) m_isSaveDue = true;
}
void AnalyticsCollector::SetFloatStat(const std::string& key, float value, bool bSave) {
    if (!*m_stats) return;
    (*m_stats)->SetFloat(key, value);
    if (bSave) m_isSaveDue = true;
}
void AnalyticsCollector::SetStringStat(const std::string& key, const std::string& value, bool bSave) {
    if (!*m_stats) return;
    (*m_stats)->SetString(key, value);
    if (bSave) m_isSaveDue = true;
}

// Reads, adds and writes back, so a key not yet stored starts from the getter's default.
void AnalyticsCollector::IncrementIntStat(const std::string& key, int32_t increment, bool bSave) {
    SetIntStat(key, GetIntStat(key) + increment, bSave);
}
void AnalyticsCollector::IncrementFloatStat(const std::string& key, float increment, bool bSave) {
    SetFloatStat(key, GetFloatStat(key) + increment, bSave);
}
// Nothing is put between the old text and the new: "a" and then "b" give "ab". A separator has to
// come with the text.
void AnalyticsCollector::AppendStringStat(const std::string& key, const std::string& text, bool bSave) {
    SetStringStat(key, GetStringStat(key) + text, bSave);
}

// Reports how far a running total has moved since the last call, and makes the new total the next
// base. With 120 stored, a newValue of 150 puts "30" into the payload; the same call again puts
// "0".
AnalyticsCollector::Payload& AnalyticsCollector::AddChangeInIntStat(Payload& payload, const std::string& key,
                                                                    int32_t newValue) {
    // Must come before the new value is stored, or the difference would be 0 each time.
    payload[key] = std::to_string(newValue - GetIntStat(key));
    SetIntStat(key, newValue, true);
    return payload;
}
// As for whole numbers: the difference goes out, then the new value becomes the base.
AnalyticsCollector::Payload& AnalyticsCollector::AddChangeInFloatStat(Payload& payload, const std::string& key,
                                                                      float newValue) {
    payload[key] = FormatFloat(newValue - GetFloatStat(key));
    SetFloatStat(key, newValue, true);
    return payload;
}

// Written at once, unlike other changes. InstallDate and LastBootDate go too, so the next OnWake
// counts as a first boot.
void AnalyticsCollector::ClearStats() {
    if (!*m_stats) return;
    (*m_stats)->Clear();
    (*m_stats)->Save();
}

// Goes by the clock, not by game time, so a pause during the race counts as well.
float AnalyticsCollector::SecondsSinceLevelStart() const {
    return static_cast<float>((UtcNow() - m_trackStartTime).TotalSeconds());
}

// Counts from the UTC midnight before the first boot: after a first boot at 23:59 it has reached 1
// two minutes later.
float AnalyticsCollector::DaysSinceFirstBoot() {
    return static_cast<float>(UtcNow().ToUnixSeconds() / k_day - GetIntStat("InstallDate"));
}

// --- Purchases

void AnalyticsCollector::OnPurchaseStart(const std::string& productId) {
    const VorlaStore::Product* product = FindProduct(productId);
    // Free products and those without a readable price are neither counted nor reported.
    if (!product || Price(*product) <= 0) return;
    IncrementIntStat("NumPurchasesStarted", 1, true);
    Report("Store.PurchaseStart", PurchasePayload(*product));
}

void AnalyticsCollector::OnPurchaseComplete(const std::string& productId, bool isActualSale) {
    // Completions that aren't actual sales leave no trace in the statistics or the ledger.
    if (!isActualSale) return;
    // Counted before the product is looked up, so this number also includes sales that the checks
    // below leave out of the totals.
    IncrementIntStat("NumPurchased_" + productId, 1, true);
    // FindProduct would give null here too, and the error below would then blame a missing
    // product.
    if (!Game::IAPManager()) return;
    const VorlaStore::Product* product = FindProduct(productId);
    if (!product) {
        VorlaLoggingController::LogError(
            "Couldn't find a matching Product for this attempted purchase, so no analytics event was logged");
        return;
    }
    const float price = Price(*product);
    if (price <= 0) return;

    // From here on the sale has a price above 0. Statistics and ledger are brought up to date
    // before the two reports at the end.
    IncrementFloatStat("CashSpentTotal", price, true);
    if (product->m_sGameItem == Currency::k_premium) IncrementIntStat("HardCurrencyBought", product->m_nQuantity, true);
    AddPurchaseToLedger(price);
    IncrementIntStat("NumPurchases", 1, true);
    Payload payload = PurchasePayload(*product);
    payload["TotalRaces"] = std::to_string(RunsComplete());
    Report("Store.PurchaseComplete", payload);
    UserUpdateEvent();
}

// Puts the new line in front of the old ones. SumLedgerPurchases relies on this order, as it stops
// at the first purchase that is too old.
void AnalyticsCollector::AddPurchaseToLedger(float price) {
    const std::optional<std::string> old = ReadFile(m_ledgerPath);
    std::error_code unknown;
    // A failed read may just mean that there is no ledger yet. If the file exists, or if that
    // can't be found out, writing would replace the old lines with the new one alone.
    if (!old && (std::filesystem::exists(m_ledgerPath, unknown) || unknown)) {
        LogError("A purchase can't be added to " + m_ledgerPath + ", which can't be read");
        return;  // or its history would be lost
    }
    VorlaCore::Log("AnalyticsCollector: Adding purchase to ledger");
    WriteFile(m_ledgerPath, std::to_string(LedgerSeconds()) + "," + FormatFloat(price) + "\n" + old.value_or(""));
}

// Adds up the last 7 and 30 days. Purchases of 5 three days ago, 10 twenty days ago and 2 forty
// days ago give spend7 = 5, spend30 = 15 and purchases = 1.
AnalyticsCollector::LedgerSums AnalyticsCollector::SumLedgerPurchases() const {
    LedgerSums sums;
    // A missing or unreadable ledger counts as empty, and all sums stay 0.
    const std::string text = ReadFile(m_ledgerPath).value_or("");
    const uint32_t now = LedgerSeconds();
    for (size_t start = 0; start < text.size();) {
        // Without a final line break find gives npos, and min cuts that down to the end of the
        // text.
        const size_t end = std::min(text.find('\n', start), text.size());
        const std::string_view line(text.data() + start, end - start);
        start = end + 1;

        const size_t comma = line.find(',');
        // A damaged line ends the reading; what the newer lines above it gave is kept.
        if (comma == line.npos) break;
        uint32_t time = 0;
        const char* timeEnd = line.data() + comma;
        const auto [parsedTo, error] = std::from_chars(line.data(), timeEnd, time);
        const std::optional<double> price = ParseDouble(line.substr(comma + 1));
        // The time must fill all the space before the comma: "12x,4.99" yields 12 but stops at the
        // x, and is refused.
        if (error != std::errc() || parsedTo != timeEnd || !price) break;

        // Unsigned subtraction wraps round: a purchase 60 seconds ahead gets the age 4294967236,
        // far above the limit of 2592000 in the next line.
        const uint32_t age = now - time;  // of a purchase in the future: very large
        // The lines below are older still, so there is no need to read on.
        if (age > 30 * k_day) break;
        // The week lies within the month, so such a purchase enters both sums, but purchases
        // counts the week alone.
        if (age <= 7 * k_day) {
            sums.spend7 += static_cast<float>(*price);
            ++sums.purchases;
        }
        sums.spend30 += static_cast<float>(*price);
    }
    return sums;
}

// Builds the statistic's name from currency and direction: Premium +5 adds 5 to HardCurrencyEarnt,
// Prestige -3 adds 3 to PrestigeCurrencySpent, and any other name, say Coins at -20, adds 20 to
// SoftCurrencySpentCoins.
void AnalyticsCollector::OnCurrencyBalanceChanged(const std::string& name, int change) {
    const char* const what = change > 0 ? "CurrencyEarnt" : "CurrencySpent";
    const bool isSoft = name != "Premium" && name != "Prestige" && name != "Workshop";
    const std::string key = isSoft ? std::string("Soft") + what + name : (name == "Premium" ? "Hard" : name) + what;
    IncrementIntStat(key, std::abs(change), true);
}

// Counts under names other than those of OnCurrencyBalanceChanged, such as CurrencySpentPremium
// beside HardCurrencySpent, so the two don't add to the same premium total.
void AnalyticsCollector::CurrencySpent(const Spend& spend) {
    const std::pair<const char*, int> amounts[] = {{"CurrencySpentPremium", spend.gems},
                                                   {"CurrencySpentPrestige", spend.prestige},
                                                   {"CurrencySpentWorkshop", spend.workshop},
                                                   {"CurrencySpentStamina", spend.stamina}};
    for (const auto& [key, amount] : amounts) {
        if (amount > 0) IncrementIntStat(key, amount, true);
    }
    // Coins come in several currencies, so the name of the one used becomes part of the key.
    if (spend.coins > 0) IncrementIntStat("CurrencySpent" + spend.coinCurrency, spend.coins, true);

    // Amount adds units of different currencies: 10 gems and 200 coins make 210.
    Payload payload{
        {"PurchaseType", spend.purchaseType},
        {"SpentGems", std::to_string(spend.gems)},
        {"SpentPrestige", std::to_string(spend.prestige)},
        {"SpentWorkshop", std::to_string(spend.workshop)},
        {"SpentFuel", std::to_string(spend.stamina)},
        {"SpentCoins", std::to_string(spend.coins)},
        {"Amount", std::to_string(spend.gems + spend.prestige + spend.workshop + spend.stamina + spend.coins)}};
    const Level* level = Game::Level();
    // Without a level or its stage the event still goes out, just without PreviousLevel.
    if (spend.purchaseType == "HotState" && level && level->StageInfo()) {
        payload["PreviousLevel"] = level->StageInfo()->m_name;
    } else if (spend.purchaseType == "Vehicle") {
        payload["Vehicle"] = spend.item;
    } else if (spend.purchaseType == "Workshop") {
        payload["UpgradeType"] = "Customisation";
    } else if (spend.purchaseType == "Upgrade") {
        // The upgrade string comes from the truck last previewed, whereas Vehicle comes from the
        // caller; the two match if the truck bought for is the one last previewed.
        const Truck* truck = Game::Player() ? Game::Player()->LastPreviewedTruck() : nullptr;
        const StageInfo* stage = Game::LastLoadedStage();
        payload["Vehicle"] = spend.item;
        payload["TotalUpgrades"] = truck ? truck->UpgradeString() : "";
        payload["UpgradeType"] = spend.upgradePart;
        payload["PreviousLevel"] = stage ? stage->m_levelName : "";
    }
    Report("CurrencySpent", payload);
}

// --- Races

void AnalyticsCollector::RaceStarted() {
    // Frame and time are noted together, for FrameRateSinceLevelStart divides the one difference
    // by the other.
    m_trackStartFrameCount = GetWorld().Time().frame;
    m_frameRateFirst5Seconds = 0;
    m_trackStartTime = UtcNow();
    if (Diagnostics::Exists()) Diagnostics::Get()->ResetFPS();
    const int32_t today = DayNumber(m_trackStartTime);
    // The first race of a UTC day sets RunsToday back to 1 and adds a day to DaysPlaying; later
    // ones just raise RunsToday. Races are counted at their start, finished or not.
    if (GetIntStat("LastPlayDate") == today) {
        IncrementIntStat("RunsToday", 1, true);
    } else {
        SetIntStat("LastPlayDate", today, true);
        IncrementIntStat("DaysPlaying", 1, true);
        SetIntStat("RunsToday", 1, true);
    }
    ++m_runsThisSession;
}

// An average over the whole race so far: 300 frames in 5 seconds give 60.
float AnalyticsCollector::FrameRateSinceLevelStart() const {
    return static_cast<float>(GetWorld().Time().frame - m_trackStartFrameCount) / SecondsSinceLevelStart();
}

// Doesn't look at the clock itself; the caller has to call it when five seconds of the race are
// over.
void AnalyticsCollector::TrackFiveSeconds() { m_frameRateFirst5Seconds = FrameRateSinceLevelStart(); }

void AnalyticsCollector::RaceFinished(CauseOfDeath causeOfDeath) {
    // Marks the first finished race, so RunsComplete() must not include the present race yet.
    if (RunsComplete() == 0) Report("Flow.LevelFinished");
    Payload payload = StandardPayload();  // with the runs before this one
    AddRaceFinishedPayload(payload, causeOfDeath);
    VorlaAnalytics::Log("Race.Finished", payload);
    UserUpdateEvent();
}

// --- Reports

void AnalyticsCollector::Report(const std::string& event, const Payload& more) {
    Payload payload = StandardPayload();
    Add(more, payload);
    VorlaAnalytics::Log(event, payload);
}

// Has the same event name as the boot ticks in OnFrame, but carries the standard payload, which
// they lack.
void AnalyticsCollector::GameLoaded(float bootTime) {
    m_loadTime = bootTime;
    Report("LoadTime", {{"Time", FormatNumber(bootTime, "#.#")}});
}
void AnalyticsCollector::FtueUpgrade(bool isForced) {
    Report("Flow.Upgrade", {{"UpgradeForced", YesNo(isForced)}, {"RaceNumber", std::to_string(RunsComplete())}});
}
void AnalyticsCollector::AgeGateStart() { Report("Flow.AgeGateStart"); }
void AnalyticsCollector::AgeGateComplete(const std::string& age) { Report("Flow.AgeGateComplete", {{"Age", age}}); }
void AnalyticsCollector::ControlsInverted(bool isInverted) {
    Report("ControlsInverted", {{"Inverted", YesNo(isInverted)}});
}
void AnalyticsCollector::GameExitedAbnormally() {
    Report("GameExitedAbnormally", {{"Version", VorlaCore::GetBundleVersion()}});
}

void AnalyticsCollector::AcceptTermsOfService(int version, bool termsOfServiceURLClicked, bool privacyPolicyURLClicked,
                                              bool toSfirst, const std::string& termsOfServiceText) {
    Report("TermsOfService.Popup", {{"ToSVersion", std::to_string(version)},
                                    {"ToSURLClicked", YesNo(termsOfServiceURLClicked)},
                                    {"PrivacyURLClicked", YesNo(privacyPolicyURLClicked)},
                                    {"AttOrder", toSfirst ? "ToSFirst" : "AttFirst"},
                                    {"ToSText", termsOfServiceText},
                                    {"Language", EnumName(Language::CurrentLanguage())}});
}

void AnalyticsCollector::StageUnlock(int stageId, bool purchase) {
    const Player* player = Game::Player();
    // Without a player or a valid truck the event is sent bare, without the stage or how it was
    // acquired.
    if (!player || !player->LastValidSelectedTruck()) return Report("Track.Unlock");
    Report("Track.Unlock",
           {{"LevelUnlocked", std::to_string(stageId)}, {"Acquired", purchase ? "Purchased" : "Unlocked"}});
}

void AnalyticsCollector::TruckUnlock(const UnlockedTruck& truck) {
    // A truck from an offer counts as purchased even if the caller hasn't set the flag.
    const bool isPurchase = truck.purchased || truck.purchaseLocation == "Offer";
    Payload payload{{"Name", truck.name},
                    {"Prestige", YesNo(truck.prestiged)},
                    {"Premium", truck.premiumSpent ? std::to_string(truck.premiumSpent) : "N/A"},
                    {"PurchaseLocation", truck.purchaseLocation},
                    {"Acquired", truck.prestiged ? "Prestiged"
                                 : isPurchase    ? "Purchased"
                                                 : "Unlocked"}};
    // Prestige also takes precedence over a purchase in Acquired above; these two numbers go out
    // for prestiged trucks alone.
    if (truck.prestiged) {
        payload["TotalNumberPrestiges"] = std::to_string(truck.numberPrestiges);
        payload["CurrencyCollected"] = std::to_string(truck.currencyCollected);
    }
    Report("Vehicle.Unlock", payload);
}

void AnalyticsCollector::VideoWatched(const std::string& reward, int quantity) {
    IncrementIntStat("W2ESeen", 1, true);
    Payload payload{{"RewardedAdsSeenThisSession", std::to_string(++m_w2eAdsThisSession)},
                    {"TotalRewardedAdsSeen", std::to_string(NumW2ESeen())}};
    // Without a reward's name its quantity would mean nothing, so both are left out.
    if (!reward.empty()) Add({{"Reward", reward}, {"Quantity", std::to_string(quantity)}}, payload);
    Report("VideoWatched", payload);
}

// Sends the interstitial counts as they stand: an ad that failed hasn't been seen and raises none
// of them.
void AnalyticsCollector::OnAdErrorOccured(VorlaAds::ShowAdResult result, const VorlaAds::ErrorDescription& error) {
    Report("Video.AdvertError", {{"ShowAdResult", EnumName(result)},
                                 {"ErrorCode", std::to_string(error.ErrorCode)},
                                 {"ErrorName", error.ErrorName},
                                 {"NetworkName", error.NetworkName},
                                 {"NetworkPlacement", error.NetworkPlacement},
                                 {"Placement", error.Placement},
                                 {"CreativeId", error.CreativeId},
                                 {"ErrorMessage", error.Description},
                                 {"NonRewardedAdsSeenThisSession", std::to_string(m_nonrewardedAdsThisSession)},
                                 {"TotalNonRewardedAdsSeen", std::to_string(NumInterstitialsSeen())}});
}

void AnalyticsCollector::InterstitialShown() {
    IncrementIntStat("InterstitialsSeen", 1, true);
    // Raised before it is sent, so the session's first interstitial reports 1.
    Report("InterstitialShown", {{"NonRewardedAdsSeenThisSession", std::to_string(++m_nonrewardedAdsThisSession)},
                                 {"TotalNonRewardedAdsSeen", std::to_string(NumInterstitialsSeen())}});
}

void AnalyticsCollector::OnRevenuePaid(const VorlaAds::RevenueInfo& revenue) {
    const std::string amount = FormatDouble(revenue.Revenue);
    LogInfo("RewardedAdsManager:OnRevenuePaid. Revenue: " + amount + ", Network: " + revenue.NetworkName +
            ", Placement: " + revenue.Placement + ", Country Code: " + revenue.CountryCode);
    Report("Ad.Revenue", {{"Revenue", amount},
                          {"Network", revenue.NetworkName},
                          {"AdPlacement", revenue.Placement},
                          {"CountryCode", revenue.CountryCode}});
}

void AnalyticsCollector::OnSocialNetworkLogInSuccess(ESocialProvider provider) {
    if (provider == ESocialProvider::k_eGameCenter) Report("LogIn.GameCenter");
    if (provider == ESocialProvider::k_eGooglePlayGameServices) Report("LogIn.GPGS");
    if (provider == ESocialProvider::k_eApple) Report("LogIn.Apple");
    // The other providers are done with their login event; Facebook's also brings details of the
    // user.
    if (provider != ESocialProvider::k_eFacebook) return;
    const VorlaUser* user = VorlaSocial::PlayerUser(ESocialProvider::k_eAll);
    // substr(3) cuts off the "k_e" of the enum's names, so k_eUnknown is stored as "Unknown", also
    // when there is no user. No save is asked for here because the next line asks for one that
    // covers both.
    SetStringStat("UserGender", EnumName(user ? user->Gender : ESocialUserGender::k_eUnknown).substr(3), false);
    SetStringStat("UserLocale", user && !user->Locale.empty() ? user->Locale : "Unknown", true);
    Report("LogIn.FaceBook", {{"LimitedLogin", VorlaSocial::IsFacebookLimited() ? "true" : "false"}});
}
