/*
 * Decides when adverts may play, silences the game while they do, and handles the reward or the
 * failure afterwards. OnWake sets starting times and subscribes to the boot events, which attach
 * the VorlaAds callbacks and read the remote values, then the stored state. ShowAdIfRequired
 * starts an advert; OnIncentivePerformed, AdClosed and OnAdError pick up its outcome. Two limits
 * are kept apart, each with its own count and date in the preferences: videos in a row before a
 * cooldown, and reward popups within a period. Server answers write to the same members as the
 * remote values and the local counting.
 */
#include "game/progression/adverts/AdsManager.h"

#include <algorithm>
#include <utility>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/ResponseHelper.h"
#include "foundation/TimeUtils.h"
#include "game/presentation/SoundEvents.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "platform/ads/VorlaAds.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/consent/ConsentManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(AdsManager)

namespace {

// Keys of preferences.
constexpr const char *k_nextAdTime = "TimeToNextW2EAd", *k_adsWatched = "W2EAdsWatched",
                     *k_lastAdTime = "LastW2EAdTime";
constexpr const char *k_firstPopup = "FirstPopup", *k_shownPopups = "NumberOfShownPopups";

DateTime Later(DateTime time, double seconds) { return time + TimeSpan::FromSeconds(seconds); }

// A missing or unreadable date becomes a default DateTime, the same value RewardPopupReset uses
// for a period that hasn't begun.
DateTime ReadDate(const char* key) { return ParseDate(VorlaPlayerPrefs::GetString(key)).value_or(DateTime()); }

bool IsPayingCustomer() { return Game::IAPManager() && Game::IAPManager()->IsPayingCustomer(); }

}  // namespace

void AdsManager::AdsManagerLogWarning(const std::string& text) {
    VorlaLoggingController::LogWarning("AdsManager: " + text);
}

// --- Beginning

void AdsManager::OnWake() {
    // Until the stored state is read, the next video is a full cooldown away: 4 hours * 3600 =
    // 14400 seconds.
    m_timeNextAdAvailable = Later(UtcNow(), m_w2eCooldownTime * 3600.0);
    // Despite its name, m_timeSinceLastInterstitial holds a moment, not a duration. Starting it at
    // now makes the first interstitial wait for the full m_timeBetweenInterstitial as well.
    m_timeSinceLastInterstitial = m_timeForFirstPopup = UtcNow();
    SubscribeTo(*this, BootCodes::BOOT_PlatformInitialized, [this] { OnPlatformInitialized(); });
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] { ParseABTestData(); });
}

void AdsManager::OnPlatformInitialized() {
    // Test data may arrive after the game has started, so it is parsed on arrival as well as at
    // BOOT_GameInitialized. ParseABTestData must therefore stand being run more than once.
    if (VorlaAnalytics::Exists()) VorlaAnalytics::Get()->ABTestDataReceived.Add(this, [this] { ParseABTestData(); });
    if (!VorlaAds::Exists()) return;
    VorlaAds& ads = *VorlaAds::Get();
    ads.IncentivePerformed.Add(
        this, [this](const std::string& placement, int quantity) { OnIncentivePerformed(placement, quantity); });
    // However an advert ends, the game's sounds come back.
    ads.AdClosed.Add(this, [this] {
        // The request is over, so a later loading error must not be taken for its failure and
        // bring up the apology.
        m_isFilmAsked = false;
        Game::Settings()->MuteAllSounds(false);
    });
    ads.ErrorOccured.Add(this, [this](ShowAdResult, const VorlaAds::ErrorDescription&) { OnAdError(); });
}

void AdsManager::OnAdError() {
    if (IsAdShowing()) return;  // the next one can't be loaded
    Game::Settings()->MuteAllSounds(false);
    const Level* level = Game::Level();
    // A race that is paused, or whose driver is dead, doesn't count as driving, so the message may
    // appear then.
    const bool isDriving = level && level->IsInRace() && !level->PlayerIsDead() && GetWorld().TimeScale() > 0;
    // The exchange has to come first in the condition: it clears the request even while driving,
    // when no message is shown. Otherwise a later error could apologise for a video long
    // forgotten.
    if (std::exchange(m_isFilmAsked, false) && !isDriving) StartRoutine(TellThatThereIsNone());
}

Routine AdsManager::TellThatThereIsNone() {
    co_await NextFrame();  // the screen that has asked comes back first, and must not lie over it
    ShowMessage({LocalisationKeys::POPUP_SORRY, LocalisationKeys::AD_UNAVAILABLE});
}

// Each attribute is read with the member's present value as its fallback, so the defaults in the
// header, or values taken earlier, serve where no remote value exists.
void AdsManager::ParseABTestData() {
    const auto take = [](int32_t& value, const char* key) {
        value = VorlaAnalytics::GetABTestAttributeInt(key, value);
    };
    const auto takeFlag = [](bool& value, const char* key) {
        value = VorlaAnalytics::GetABTestAttributeBool(key, value);
    };
    take(m_numSessionsBeforeFirstInterstitial, "SessionsBeforeFirstAd");
    take(m_numRacesBetweenInterstitial, "RacesBeforeFirstAd");
    m_timeBetweenInterstitial =
        VorlaAnalytics::GetABTestAttributeFloat("TimeBetweenInterstitials", m_timeBetweenInterstitial);
    takeFlag(m_rewardPopupEnabled, "RewardPopupEnabled");
    takeFlag(m_rewardPopupEnabledSpenders, "RewardPopupEnabledSpenders");
    take(m_minLevelForRewardedPopups, "RewardPopupMinLevel");
    const std::string config = VorlaAnalytics::GetABTestAttributeString("AdsManagerConfig", "");
    try {
        // An exception from here costs only a warning: the single attributes above are already
        // taken, and the stored state is still restored below.
        if (!config.empty()) ParseAdsConfig(ParseJson(config));
    } catch (const std::exception& error) {
        AdsManagerLogWarning(std::string("the remote value AdsManagerConfig can't be read: ") + error.what());
    }
    // Comes last because the age check of the stored row uses m_w2eCooldownTime, which the config
    // may just have changed.
    RestoreStoredState();
}

void AdsManager::ParseAdsConfig(const Value& config) {
    if (!config.IsMap()) throw TypeError("expected an object");
    // An empty object is accepted and changes nothing, whereas a non-empty one must hold all the
    // required numbers.
    if (config.Size() == 0) return;
    const auto whole = [](const Value& in, const char* key) {
        if (!in[key].IsNumber()) throw TypeError(key, "expected a number");
        return static_cast<int32_t>(in[key].AsInt());
    };
    const Value &popup = config["rewardedAd"], &pace = popup["gameConfig"];
    // Everything that can throw is read into locals before a member is written, so a bad config
    // can't be applied by halves.
    const int32_t reward = whole(config, "W2ERewardAmount"), cooldown = whole(config, "W2ECooldownTime"),
                  inARow = whole(config, "W2ENumberOfAdsBeforeCooldown"), period = whole(popup, "capPeriod"),
                  cap = whole(popup, "cap");
    // The gameConfig part may be absent. If it is there, races is read before m_gemsAwarded is
    // assigned, so a missing number in either still leaves all members as they were.
    if (!pace.IsNone()) {
        const int32_t races = whole(pace, "racesBetweenPopups");
        m_gemsAwarded = whole(pace, "gemsReward");
        m_numRacesBetweenRewardPopups = races;
    }
    m_w2eReward = reward;
    m_w2eCooldownTime = cooldown;
    m_w2eNumberOfAdsBeforeCooldown = inARow;
    m_rewardTimeBeforeRefresh = period;
    m_rewardPopupsPerTime = cap;
}

void AdsManager::RestoreStoredState() {
    // Without a stored date, as on a first start, the pause is set to end now, which makes a video
    // available at once.
    if (VorlaPlayerPrefs::HasKey(k_nextAdTime))
        m_timeNextAdAvailable = ReadDate(k_nextAdTime);
    else
        SetW2ENextAdAvailableTime(Game::ServerTime());
    if (VorlaPlayerPrefs::HasKey(k_adsWatched)) {
        // Who has watched none for as long as a pause begins a new row.
        const bool isOld = Later(ReadDate(k_lastAdTime), m_w2eCooldownTime * 3600.0) <= Game::ServerTime();
        // With a cooldown of 4 hours and the last video at 10:00, a start at 14:00 clears the row
        // and one at 13:59 keeps it. The preference is cleared together with the member so that
        // they agree.
        if (isOld) VorlaPlayerPrefs::SetInt(k_adsWatched, 0);
        m_w2eCurrentNumberOfAdsWatched = isOld ? 0 : VorlaPlayerPrefs::GetInt(k_adsWatched);
    }
    if (VorlaPlayerPrefs::HasKey(k_shownPopups)) m_numRewardPopupsShown = VorlaPlayerPrefs::GetInt(k_shownPopups);
    m_timeForFirstPopup = VorlaPlayerPrefs::HasKey(k_firstPopup) ? ReadDate(k_firstPopup) : DateTime();
}

// --- Zones

AdsManager::ZoneType AdsManager::StringToZoneType(std::string_view placement) {
    // Unrecognised names and the literal name Unknown both end up as DefaultRewardedVideo, so
    // callers never get Unknown back.
    const ZoneType zone = EnumFromName<ZoneType>(placement).value_or(ZoneType::DefaultRewardedVideo);
    return zone == ZoneType::Unknown ? ZoneType::DefaultRewardedVideo : zone;
}

// Defined by exclusion: a zone added to the enum counts as asked for by the player unless it is
// named here.
bool AdsManager::IsUserInitiatedAd(ZoneType zone) {
    return zone != ZoneType::DefaultRewardedVideo && zone != ZoneType::AfterRace;
}

// The pointer leads into m_zoneSettings, so it must not be kept across a change to that vector. If
// a zone is listed twice, the first entry is used.
const AdsManager::ZoneSettings* AdsManager::GetZoneSettings(ZoneType zone) const {
    const auto found = std::ranges::find(m_zoneSettings, zone, &ZoneSettings::ZoneType);
    return found == m_zoneSettings.end() ? nullptr : &*found;
}

const AdsManager::ZoneSettings* AdsManager::GetZoneSettings(int index) const {
    const auto found = std::ranges::find(m_zoneSettings, index, &ZoneSettings::Index);
    return found == m_zoneSettings.end() ? nullptr : &*found;
}

// For callers that expect the zone to be set up: it logs the name of the caller and still returns
// null, which they must check.
const AdsManager::ZoneSettings* AdsManager::NeedZoneSettings(ZoneType zone, const char* caller) const {
    const ZoneSettings* settings = GetZoneSettings(zone);
    if (!settings) {
        VorlaCore::LogError("[AdManager] " + std::string(caller) + " - Couldn't get zone settings for " +
                            EnumName(zone));
    }
    return settings;
}

bool AdsManager::HasAdverts() {
    return !VorlaCore::IsDeviceTV() && !ConsentManager::Get()->AgeRestrictions().isAgeRestricted;
}
bool AdsManager::IsAdShowing() { return !VorlaCore::IsDeviceTV() && VorlaAds::IsShowingAd(); }
bool AdsManager::IsRewardedAdReadyToPlay() { return VorlaAds::IsRewardedVideoAvailable(); }
bool AdsManager::IsInterstitialReadyToPlay() { return VorlaAds::IsInterstitialAvailable(); }

bool AdsManager::IsAdCached(ZoneType zone) const {
    if (VorlaCore::IsDeviceTV()) return false;
    const ZoneSettings* settings = NeedZoneSettings(zone, "IsAdCached");
    return settings && VorlaAds::IsAdCached(settings->Index);
}

void AdsManager::CacheAd(ZoneType zone) {
    if (VorlaCore::IsDeviceTV()) return;
    const ZoneSettings* settings = NeedZoneSettings(zone, "CacheAd");
    if (!settings) return;
    m_nCurrentAdZone = settings->Index;
    VorlaAds::CacheAd(settings->Index);
}

bool AdsManager::ShowAdIfRequired(ZoneType zone, bool shouldDisplayNonFuse) {
    if (VorlaCore::IsDeviceTV()) return false;
    const ZoneSettings* settings = NeedZoneSettings(zone, "ShowAdIfRequired");
    if (!settings) return false;
    // Noted even if no advert follows, since the member tells which zone was asked for last.
    m_nCurrentAdZone = settings->Index;
    if (!shouldDisplayNonFuse) return false;
    // Only AfterRace has to be cached and due. Zones the player asks for skip both checks and
    // leave it to ShowAd, while DefaultRewardedVideo passes neither way and always gives false.
    const bool isDue = zone == ZoneType::AfterRace && IsAdCached(zone) && ShouldShowInterstitial();
    if (!isDue && !IsUserInitiatedAd(zone)) return false;
    Game::Settings()->MuteAllSounds(true);  // first, for it may end inside the call
    // Set before ShowAd because OnAdError may run inside that call and reads it. For AfterRace it
    // is false, so a failure there stays silent.
    m_isFilmAsked = IsUserInitiatedAd(zone);
    if (VorlaAds::ShowAd(settings->Index)) return true;
    // No advert has started, so the sounds muted above are brought back here.
    Game::Settings()->MuteAllSounds(false);
    return false;
}

namespace {
std::string SuppressKey(AdsManager::ZoneType zone) { return "SuppressAdZone_" + EnumName(zone); }
}  // namespace

// Only a stored 1 suppresses the zone; other values passed to SuppressAdZone leave it active.
bool AdsManager::IsAdZoneSuppressed(ZoneType zone) { return VorlaPlayerPrefs::GetInt(SuppressKey(zone)) == 1; }
void AdsManager::SuppressAdZone(ZoneType zone, int suppress) { VorlaPlayerPrefs::SetInt(SuppressKey(zone), suppress); }

// --- The one after a race

bool AdsManager::ShouldShowInterstitial() const {
    if (VorlaCore::IsDeviceTV()) return false;
    // Skips the rules below for payers, time and races, but ShowAdIfRequired still wants a cached
    // advert.
    if (m_bForceShowAds) return true;
    if (IsPayingCustomer() || !IsAdCached(ZoneType::AfterRace)) return false;
    if (UtcNow() <= Later(m_timeSinceLastInterstitial, m_timeBetweenInterstitial)) return false;
    const AnalyticsCollector* collector = AnalyticsCollector::Existing();
    // Without a collector there are no session or race counts, so the time since the last one
    // decides alone.
    if (!collector) return true;
    // With both limits at 2, a player in the second session who has 5 runs, and had 3 at the last
    // interstitial, gets one: 5 - 3 = 2.
    return AnalyticsCollector::NumSessions() >= m_numSessionsBeforeFirstInterstitial &&
           collector->RunsThisSession() - m_racesSinceLastInterstitial >= m_numRacesBetweenInterstitial;
}

// Restarts both waits that ShouldShowInterstitial measures, time and races. ShowAdIfRequired
// doesn't call this itself.
void AdsManager::InterstitialViewed() {
    m_timeSinceLastInterstitial = UtcNow();
    m_racesSinceLastInterstitial = Game::NumRacesThisSession();
}

// --- Gems for a video

TimeSpan AdsManager::TimeToNextAd() {
    // Read once, so that the end and the remaining time are measured from the same moment.
    const DateTime now = Game::ServerTime();
    // Passes the stored end, the end that a pause begun now would have, and a way to store a new
    // end. This is why a mere question about the time may write to the preferences.
    return Game::EndOfPause(m_timeNextAdAvailable, Later(now, m_w2eCooldownTime * 3600.0),
                            [this](DateTime end) { SetW2ENextAdAvailableTime(end); }) -
           now;
}

bool AdsManager::IsW2EAvailable() {
    // A reward of 0 turns these videos off altogether. The connection is checked before
    // TimeToNextAd, so offline the stored date isn't touched.
    return m_w2eReward != 0 && VorlaBackend::IsConnected() && TimeToNextAd() <= TimeSpan();
}

// Writes member and preference together, so that RestoreStoredState finds the same pause after a
// restart.
void AdsManager::SetW2ENextAdAvailableTime(DateTime time) {
    m_timeNextAdAvailable = time;
    VorlaPlayerPrefs::SetString(k_nextAdTime, FormatDate(time));
}

void AdsManager::CountW2EView() {
    // With 4 videos per row, the first three only raise the count. The fourth sets it back to 0
    // and starts the cooldown.
    if (++m_w2eCurrentNumberOfAdsWatched >= m_w2eNumberOfAdsBeforeCooldown) {
        m_w2eCurrentNumberOfAdsWatched = 0;
        SetW2ENextAdAvailableTime(Later(Game::ServerTime(), m_w2eCooldownTime * 3600.0));
    }
    // Stored for each view, not just the last of a row, because RestoreStoredState measures the
    // age of an unfinished row from it.
    VorlaPlayerPrefs::SetString(k_lastAdTime, FormatDate(Game::ServerTime()));
    VorlaPlayerPrefs::SetInt(k_adsWatched, m_w2eCurrentNumberOfAdsWatched);
}

// --- The popup after a race

double AdsManager::SecondsUntilNextRewardPopup() {
    const DateTime now = UtcNow();
    const DateTime end = Game::EndOfPause(Later(m_timeForFirstPopup, m_rewardTimeBeforeRefresh),
                                          Later(now, m_rewardTimeBeforeRefresh), [&](DateTime) {
                                              // The date offered to the callback is ignored: this
                                              // pause is stored by its beginning, not its end, so
                                              // the period simply restarts now.
                                              m_timeForFirstPopup = now;
                                              VorlaPlayerPrefs::SetString(k_firstPopup, FormatDate(now));
                                          });
    // Negative once the period has run out, which CanShowTimeRewardPopup takes as the sign to
    // reset the count.
    return (end - now).TotalSeconds();
}

bool AdsManager::CanShowTimeRewardPopup() {
    if (!m_rewardPopupEnabled || Game::Settings()->DisableRewardPopup()) return false;
    if (!m_rewardPopupEnabledSpenders && IsPayingCustomer()) return false;
    // No popup in the very first session, provided there is a collector to count sessions.
    if (AnalyticsCollector::Exists() && AnalyticsCollector::NumSessions() <= 1) return false;
    const PlayerOffers* offers = Game::Player() ? Game::Player()->PlayerOffers() : nullptr;
    // An available offer goes first: the popup holds back until one has been shown in this
    // session.
    if (offers && offers->HasAnyAvailableOffers() && !offers->HasShownOfferThisSession()) return false;
    if (SaveManager::Current()->CountNumLevelsUnlocked() < m_minLevelForRewardedPopups) return false;
    // Must happen before the count is compared below, or a full count from the old period would
    // still block the popup.
    if (SecondsUntilNextRewardPopup() < 0) RewardPopupReset();
    // One popup is earned per so many races: after 5 races at 2 each, 5 / 2 = 2, so a second may
    // show if one has been shown. A setting of 0 earns none and also avoids dividing by zero.
    const int allowed =
        m_numRacesBetweenRewardPopups == 0 ? 0 : Game::NumRacesThisSession() / m_numRacesBetweenRewardPopups;
    return m_numRewardPopupsShown < m_rewardPopupsPerTime && allowed > m_numRewardPopupsShownSession;
}

void AdsManager::OnRewardedAdPopupClosed() {
    // The first popup of a period starts its clock; later ones leave the date alone, so the cap
    // counts from the first.
    if (m_numRewardPopupsShown == 0) m_timeForFirstPopup = Game::ServerTime();
    ++m_numRewardPopupsShown;
    VorlaPlayerPrefs::SetString(k_firstPopup, FormatDate(m_timeForFirstPopup));
    VorlaPlayerPrefs::SetInt(k_shownPopups, m_numRewardPopupsShown);
}

void AdsManager::RewardPopupReset() {
    // The default date marks a period that hasn't begun. With the count at 0, the next
    // OnRewardedAdPopupClosed sets a real one.
    m_timeForFirstPopup = DateTime();
    m_numRewardPopupsShown = 0;
    VorlaPlayerPrefs::SetString(k_firstPopup, FormatDate(m_timeForFirstPopup));
    VorlaPlayerPrefs::SetInt(k_shownPopups, 0);
}

// Coins go to the currency of the loaded truck; with no truck loaded, nothing is granted.
void AdsManager::GrantCoins(int quantity) {
    const Truck* truck = Game::Player()->LoadedTruck();
    if (truck) Game::Currency()->AddToBalance({truck->CurrencyName(), quantity});
}

// Pays both currencies on the spot, unlike PostRewardPopupShownToServer, which grants only the
// coins, and only after an answer.
void AdsManager::ClaimRewardPopupOffline(int premiumCurrency, int carCurrency) {
    GrantCoins(carCurrency);
    Game::Currency()->AddToBalance({Currency::k_premium, premiumCurrency});
}

// --- What a video pays

void AdsManager::PayForView() {
    const SavedAsOne together;  // the gems, and that they were paid
    Game::Currency()->AddToBalance({Currency::k_premium, m_w2eReward}, false);
    CountW2EView();
}

// The quantity reported by the service is ignored: the zone decides what is paid, and gems come
// from m_w2eReward.
void AdsManager::OnIncentivePerformed(const std::string& placement, int /*quantity*/) {
    // The reward is reported before AdClosed, so the sounds must return here for the coin sound
    // and the dialog.
    Game::Settings()->MuteAllSounds(false);
    const ZoneType zone = StringToZoneType(placement);
    switch (zone) {
        case ZoneType::Checkpoint:
        case ZoneType::GiftDoubler:
        case ZoneType::Upgrade:
        // Only the message is shown for these four, and their texts take no amount, hence the 0.
        case ZoneType::PVPRetry: DisplayIncentivizedAdRewardDialog(zone, 0); break;
        case ZoneType::RainbowReward:
            // Pays before the top bar is refreshed, so that the bar can show the new balance.
            PayForView();
            EventRouter::Global().RouteEvent(AudioEventCode::GiftCoins);
            VorlaScreenManager::RefreshTopBar();
            DisplayIncentivizedAdRewardDialog(zone, m_w2eReward);
            break;
        case ZoneType::Quest: Game::QuestManager()->ApplyAdWatched(); break;
        default: break;  // the reward popup pays for itself
    }
}

void AdsManager::DisplayIncentivizedAdRewardDialog(ZoneType zone, int rewardQuantity) {
    // Zones without a text, such as AfterRace and Quest, give an empty body, and then no dialog
    // opens.
    const std::string body = [&]() -> std::string {
        switch (zone) {
            case ZoneType::DefaultRewardedVideo:
            case ZoneType::RainbowReward:
                return VorlaCore::LocaliseFormat("REWARDED_AD_MESSAGE_CURRENCY",
                                                 {rewardQuantity, VorlaCore::Localise("CURRENCY_GEMS")});
            case ZoneType::Checkpoint: return VorlaCore::Localise("REWARDED_AD_MESSAGE_CHECKPOINT");
            case ZoneType::GiftDoubler: return VorlaCore::Localise("REWARDED_AD_MESSAGE_GIFT");
            case ZoneType::Upgrade: return VorlaCore::Localise("REWARDED_AD_MESSAGE_UPGRADE");
            case ZoneType::PVPRetry: return VorlaCore::Localise("REWARDED_AD_MESSAGE_ARENA");
            default: return {};
        }
    }();
    if (!body.empty()) ShowMessage({LocalisationKeys::REWARDED_AD_MESSAGE_TITLE, body});
}

// --- A server that keeps count

namespace {

constexpr const char* k_adsEndPoint = "api/user/ads";

// Now, where it says none. GetDateTime would turn it to the player's own time zone.
DateTime ServerTimeIn(const ResponseHelper& answer, const std::string& key) {
    return ParseServerDate(answer.GetString(key, "")).value_or(UtcNow());
}

// The handler keeps only the pointer and may run long after this returns, so pass a string
// literal.
auto LogFailure(const char* call) {
    return [call](int statusCode, const std::string& message) {
        VorlaLoggingController::LogError(FormatText("[Rewarded popup] {0} FAIL - Status Code: {1} - Error Message: {2}",
                                                    {call, statusCode, message}));
    };
}

}  // namespace

void AdsManager::PostAdShownToServer() {
    // The empty map is all that sets this call apart from GetAdFromServer, which passes {} to the
    // same endpoint.
    Game::NetworkRequest(k_adsEndPoint, ValueMap(), [this](const Value& answer) { ParseAdsResponse(answer); });
}
void AdsManager::GetAdFromServer() {
    Game::NetworkRequest(k_adsEndPoint, {}, [this](const Value& answer) { ParseAdsResponse(answer); });
}
void AdsManager::PostQuestAdShownToServer() { Game::NetworkRequest("api/game/adquest", ValueMap()); }

void AdsManager::PostRewardPopupShownToServer(int premiumCurrency, int carCurrency) {
    // Coins are granted only when the request succeeds; a failure is logged and grants nothing
    // here. The amount is captured by value because the answer comes after this method has
    // returned.
    const auto succeed = [=, this](const Value& answer) {
        GrantCoins(carCurrency);
        ParseRewardPopupResponse(answer);
    };
    Game::NetworkRequest("api/game/rewardedad", ValueMap{{"gems", premiumCurrency}}, succeed,
                         LogFailure("PostRewardPopupShownToServer"));
}
void AdsManager::PostRewardPopupReset() {
    Game::NetworkRequest(
        "debug/api/user/rewardedad/resetcapperiod", ValueMap{{"adType", "gems"}},
        [this](const Value& answer) { ParseRewardPopupResponse(answer); }, LogFailure("PostRewardPopupReset"));
}

// One answer may carry both parts. Each parser leaves its own state alone where its part is
// absent.
void AdsManager::SetAdStateFromServer(const Value& answer) {
    ParseAdsResponse(answer);
    ParseRewardPopupResponse(answer);
}

void AdsManager::ParseAdsResponse(const Value& answer) {
    const ResponseHelper response(answer);
    const int32_t reward = response.GetInt("nextReward", m_w2eReward);
    // Listeners are called before the member changes: they get the new reward as the argument and
    // can still read the old one from m_w2eReward.
    if (reward != m_w2eReward) W2ERewardChanged(reward);
    m_w2eReward = reward;
    if (response.ContainsKey("gemsAwarded"))
        DisplayIncentivizedAdRewardDialog(ZoneType::RainbowReward, response.GetInt("gemsAwarded", 0));
    // The reward and dialog above work without userAd; the state and the date below are replaced
    // only when it is present.
    if (!response.ContainsKey("userAd")) return;
    const ResponseHelper user(response.GetDictionary("userAd"));
    m_adState = user.GetInt("adState", 0);
    m_totalAdsWatched = user.GetInt("totalAdsWatched", 0);
    m_timeNextAdAvailable = ServerTimeIn(user, "dateBonusAvailable");
}

void AdsManager::ParseRewardPopupResponse(const Value& answer) {
    const Value &config = answer["rewardedAd"]["config"], &player = answer["rewardedAd"]["playerdata"];
    // Settings and player data are independent: either may be missing, and a missing single
    // setting keeps its present value.
    if (!config.IsNone()) {
        const ResponseHelper cap(config), pace(config["gameConfig"]);
        m_rewardTimeBeforeRefresh = cap.GetInt("capPeriod", m_rewardTimeBeforeRefresh);
        m_rewardPopupsPerTime = cap.GetInt("cap", m_rewardPopupsPerTime);
        m_numRacesBetweenRewardPopups = pace.GetInt("racesBetweenPopups", m_numRacesBetweenRewardPopups);
        m_gemsAwarded = pace.GetInt("gemsReward", m_gemsAwarded);
    }
    if (player.IsNone()) return;
    const ResponseHelper shown(player);
    // The server's date and count replace the local ones together, since the cap only makes sense
    // for the period in which it was counted. A missing count becomes 0.
    m_timeForFirstPopup = ServerTimeIn(shown, "firstAdWatchedInPeriod");
    m_numRewardPopupsShown = shown.GetInt("numAdsWatched", 0);
}
