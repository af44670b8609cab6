// What guards a session: the server's clock, remote tuning, terms and consent,
// and the marker that tells the next run how this one ended.

#include <algorithm>
#include <chrono>
#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "engine/net/Http.h"
#include "engine/render/Texture.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "foundation/PerRun.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "platform/ads/VorlaAds.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/LoginManager.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/core/AppSettings.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/social/VorlaSocial.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"

namespace {

// The newest version of the terms heard of, and the one the player accepted last. The popup is due
// while the second is lower than the first.
constexpr const char* k_termsVersion = "TermsOfServiceVersionKey";
constexpr const char* k_termsAccepted = "TermsOfServiceAcceptanceKey";
// The first is the least time between two tries of ResyncServerTime, the second how far the clocks
// may drift apart before IsServerTimeDoubtful says so.
constexpr double k_resyncSeconds = 30, k_doubtfulSeconds = 30;
constexpr const char* k_markerFile = "039JSKBYBEE";
// In local time, because CheckBonus compares it with LocalNow(). From this moment on no bonus is
// offered.
const DateTime k_bonusEndDate = DateTime::From({.year = 2016, .month = 12, .day = 23}, DateTime::Kind::Local);

// Holds true while a run is under way and false after a proper exit. The default is false, so a
// run that finds no file does not count the one before as broken off.
struct AbnormalExitFile {
    bool AbnormalEndLastSession = false;
    FIELDS(AbnormalEndLastSession)
};

// "2.10.1" as numbers; none for what is no version.
std::optional<std::vector<int64_t>> ParseVersion(std::string_view text) {
    std::vector<int64_t> parts;
    for (size_t start = 0; start <= text.size();) {
        // The last part has no dot after it; min turns "not found" into the end of the text.
        // "2.10.1" is cut at 1, 4 and 6, and then start is 7, which ends the loop.
        const size_t end = std::min(text.find('.', start), text.size());
        const std::optional<int64_t> part = ParseInt64(text.substr(start, end - start));
        if (!part || *part < 0) return std::nullopt;
        parts.push_back(*part);
        start = end + 1;
    }
    if (parts.size() < 2 || parts.size() > 4) return std::nullopt;
    return parts;
}

}  // namespace

// --- The server's clock

void Game::SyncServerTime() {
    // Stamped before the answer is there, so ResyncServerTime counts tries and not successes, and
    // a server that fails isn't asked without pause.
    m_lastTimeServerTriedSync = UtcNow();
    StartRoutine(FetchServerTime());
}

Routine Game::FetchServerTime() {
    const std::string& service = AppSettings::Get().m_sharedServiceUrl;
    // The flag means that there is nothing more to wait for, not that the time is known: it is set
    // when no service exists and also when the call ends in an error. EndOfPause relies on that.
    m_hasAskedServerTime |= service.empty();
    if (service.empty()) co_return;  // none is set up
    const auto call = GetWorld().Service<Http>().Send({.url = service + "api/cmp/time"});
    co_await Until([&] { return call->IsDone(); });
    m_hasAskedServerTime = true;
    if (!call->Error().empty()) {
        VorlaLoggingController::LogError("[Game] - Error Syncing Server Time: " + call->Error());
        co_return;
    }
    ParseResponseForServerTime(ParseJson(call->Body()));
}

void Game::ParseResponseForServerTime(const Value& response) {
    // Answers to other requests come through here as well, and one without a time is no error.
    if (!response.IsMap() || !response.Map()->Has("serverTime")) return;
    const std::optional<DateTime> time = ParseServerDate(response["serverTime"].AsText());
    if (!time) {
        VorlaLoggingController::LogError("[Game] - The server time can't be read: " + response["serverTime"].AsText());
        return;  // the clock goes on as it was
    }
    // These three belong together and are set only after the date was read. ServerTime() counts on
    // from the first two; the third, say five minutes for a device at 12:05 when the server says
    // 12:00, lets IsServerTimeDoubtful compare the clocks later.
    m_serverDateTimeReceived = GetWorld().Time().real;
    m_latestServerDateTime = *time;
    m_deviceAheadOfServer = UtcNow() - *time;
}

void Game::ParseResponseForUserAndServerTime(const Value& response) {
    ParseResponseForServerTime(response);
    if (response.IsMap() && response.Map()->Has("user")) {
        // The profile is only announced here; whoever listens to the event does the rest.
        EventRouter::Global().RouteEvent(GameEventCode::Network_ReceivedUserProfile, response["user"]);
    }
}

// Counts on from the last answer by the game's own seconds, so setting the device's clock does not
// move it. With 12:00:00 received at second 40, the result at second 100 is 12:01:00. Before the
// first answer it falls back to the device's UTC time and warns once.
DateTime Game::ServerTime() {
    const Game* game = Get();
    if (game && game->m_serverDateTimeReceived > -1) {
        const double since = game->GetWorld().Time().real - game->m_serverDateTimeReceived;
        return game->m_latestServerDateTime + TimeSpan::FromSeconds(since);
    }
    static constexpr PerRun<bool, struct ToldOfNoServerTime> g_isTold{};
    if (!std::exchange(*g_isTold, true))  // countdowns ask in every frame
        VorlaLoggingController::LogWarning(
            "[Game] - CalculateServerTime called before the server had synced properly!");
    return UtcNow();
}

void Game::ResyncServerTime() {
    const double since = (UtcNow() - m_lastTimeServerTriedSync).TotalSeconds();
    if (std::abs(since) > k_resyncSeconds) SyncServerTime();  // below zero: the device's clock was set back
}

// Our seconds stand still while the device sleeps; those of its own clock go on.
bool Game::IsServerTimeDoubtful() const {
    if (m_serverDateTimeReceived < 0) return false;  // there is none yet
    // What the device's clock has gained on ours since the last answer. After a sleep of ten
    // minutes, through which our seconds stood still, that is about 600 seconds and well over the
    // limit. A clock that was set back gives a negative number and raises no doubt here.
    const TimeSpan missing = UtcNow() - m_deviceAheadOfServer - ServerTime();
    return missing.TotalSeconds() > k_doubtfulSeconds;
}

Routine Game::WatchServerTime() {
    // Starts as true, so being online at the beginning sets off no request; the first sync has to
    // be started by someone else.
    for (bool wasOnline = true;;) {
        co_await RealSeconds(1);
        const bool isOnline = VorlaCore::IsInternetAvailable();
        // Coming back online asks at once. A doubtful clock goes through ResyncServerTime instead,
        // or a server that doesn't answer would be asked again every second.
        if (isOnline && !wasOnline)
            SyncServerTime();
        else if (isOnline && IsServerTimeDoubtful())
            ResyncServerTime();
        wasOnline = isOnline;
    }
}

// Cuts a pause that would end later than it possibly can, for instance because it was stored while
// the device's clock was ahead. With an end of 18:00 and a latest of 14:00 the caller gets 14:00;
// an end of 13:00 comes back untouched and nothing is stored.
DateTime Game::EndOfPause(DateTime end, DateTime latest, const std::function<void(DateTime)>& store) {
    if (end <= latest) return end;
    // Until the server's time is there, it may be the device's clock that is wrong.
    const Game* game = Get();
    // The shorter end is returned in any case, but it replaces the stored one only once the server
    // was asked or there is no game to ask it.
    if (!game || game->m_hasAskedServerTime) store(latest);
    return latest;
}

// --- Remote tuning

void Game::ApplyLatestABTestData() {
    using Remote = VorlaAnalytics;
    VorlaCore::Log("Game: applying latest AB test data");
    Remote::AutoApplyABTestAttributes();
    // Each of these may not exist yet, and is then passed over. The word `class` is needed because
    // Game has methods of the same names as the types.
    if (class Player* player = Player()) player->ApplyLatestABTestData();
    if (class SetLibrary* stages = SetLibrary()) stages->ApplyLatestABTestData();
    if (class HighwayManager* highway = HighwayManager()) highway->ApplyLatestABTestData();
    if (class QuestManager* quests = QuestManager()) quests->ApplyLatestABTestData();
    // The present value serves as the default, here and for most values below, so an attribute
    // that the server doesn't send changes nothing.
    m_friendCodesEnabled = Remote::GetABTestAttributeBool("EnableFriendCodes", m_friendCodesEnabled);
    // Both have to agree. CheckBonus stores 0 under this key once the bonus is collected, so the
    // remote value can't bring it back.
    m_bonusEnabled =
        Remote::GetABTestAttributeBool("StoreEnabled", true) && VorlaPlayerPrefs::GetInt("StoreEnabled", 1) == 1;
    // Unlike its neighbours this falls back to 0, not to the value it had.
    m_upgradeCostMultipler = Remote::GetABTestAttributeFloat("UpgradeCostMultiplier", 0);
    for (size_t i = 0; i < m_vipCategories.size(); ++i) {
        // The keys count from 1: the first category is read from "VIP1_USDSpend".
        const std::string key = "VIP" + std::to_string(i + 1) + "_USDSpend";
        m_vipCategories[i] = Remote::GetABTestAttributeInt(key, m_vipCategories[i]);
    }
    m_multitouchGasAndBrake = Remote::GetABTestAttributeBool("MultitouchGasAndBrake", m_multitouchGasAndBrake);
    m_predictedToChurn = Remote::GetABTestAttributeBool("PredictedToChurn", m_predictedToChurn);
    // Has to come before the popup is arranged, since ShouldShowTermsOfServicePopup reads the
    // version stored here.
    UpdateTermsOfServiceVersion(Remote::GetABTestAttributeInt("TermsOfServiceVersion", m_termsOfServiceVersion));
    VorlaScreenManager::WhenInMenu([this] { ShowTermsOfServicePopups(false); });

    const auto wanted = ParseVersion(Remote::GetABTestAttributeString("MinimumAppVersion", ""));
    const auto own = ParseVersion(VorlaCore::GetBundleVersion());
    // The parts are compared as numbers from the left, so 2.9 is older than 2.10, which is older
    // than 2.10.0 because it is shorter. If either version can't be read, no upgrade is asked for.
    if (wanted && own && *own < *wanted) VorlaScreenManager::WhenInMenu(&ShowUpgradeRequiredPopup);
}

void Game::ShowUpgradeRequiredPopup() { LoginManager::AskForUpgrade(); }

// --- Terms and consent

void Game::UpdateTermsOfServiceVersion(int remoteTOSVersion) {
    // The flag counts for one update only and is cleared even if the version turns out to be no
    // newer. Say the player accepts version 3 before the remote values arrive, and they bring 4:
    // both preferences become 4, and he isn't asked twice in one run.
    const bool isAccepted = std::exchange(m_acceptedBeforeRemoteValues, false);
    if (remoteTOSVersion <= m_termsOfServiceVersion) return;
    m_termsOfServiceVersion = remoteTOSVersion;
    VorlaPlayerPrefs::SetInt(k_termsVersion, remoteTOSVersion);
    if (isAccepted) VorlaPlayerPrefs::SetInt(k_termsAccepted, remoteTOSVersion);
}

// The remote values of this run may still be on their way, but those of an earlier one have told.
static int LatestTerms(int versionOfThisRun) { return VorlaPlayerPrefs::GetInt(k_termsVersion, versionOfThisRun); }

bool Game::ShouldShowTermsOfServicePopup() const {
    // Without any acceptance the -1 lies below every version from 0 up. Offline the popup is put
    // off, not counted as accepted.
    return VorlaPlayerPrefs::GetInt(k_termsAccepted, -1) < LatestTerms(m_termsOfServiceVersion) &&
           VorlaCore::IsInternetAvailable();
}

void Game::ShowTermsOfServicePopups(bool force) {
    // With force the popup opens even if the terms are accepted or there is no connection.
    if (!force && !ShouldShowTermsOfServicePopup()) return;
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup, PopupNames::TermsOfServicePopup);
}

void Game::AcceptTermsOfService(bool termsOfServiceURLClicked, bool privacyPolicyURLClicked,
                                const std::string& termsOfServiceText) {
    // The same version that ShouldShowTermsOfServicePopup compares with, so that storing it as
    // accepted settles the question.
    const int version = LatestTerms(m_termsOfServiceVersion);
    AnalyticsCollector::Get()->AcceptTermsOfService(version, termsOfServiceURLClicked, privacyPolicyURLClicked, false,
                                                    termsOfServiceText);
    VorlaPlayerPrefs::SetInt(k_termsAccepted, version);
    // Noted only while the remote values are outstanding; UpdateTermsOfServiceVersion then carries
    // the acceptance over to the version they bring.
    m_acceptedBeforeRemoteValues = !VorlaAnalytics::HasReceivedABTestData();
}

void Game::RequestAdTracking() {
    VorlaCore::Log("$$ Requesting Ad Tracking");
    // A save must be loaded by now, here as in SaveGDPRDecision.
    const Save& save = *SaveManager::Current();
    if (save.m_gdprConsent == VorlaAds::GDPRConsent::NotNeeded || save.m_hasSeenGDPR) return;
    VorlaCore::Log("GDPR consent required, triggering popup");
    UIConfirmPopupData data(
        LocalisationKeys::RATE_APP_TITLE, LocalisationKeys::GDPR_REQUEST,
        [this] { SaveGDPRDecision(VorlaAds::GDPRConsent::Given); },
        [this] { SaveGDPRDecision(VorlaAds::GDPRConsent::NotGiven); });
    // Leaves the two answers as the buttons, and either one ends in SaveGDPRDecision. If the game
    // is closed before that, m_hasSeenGDPR stays false and the question comes again.
    data.m_showCloseButton = false;
    data.m_confirmButtonText = LocalisationKeys::GDPR_AGREE;
    data.m_cancelButtonText = LocalisationKeys::GDPR_DONTAGREE;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

void Game::SaveGDPRDecision(VorlaAds::GDPRConsent decision) {
    Save& save = *SaveManager::Current();
    save.m_gdprConsent = decision;
    VorlaAds::SetGDPRConsent(decision);
    save.m_hasSeenGDPR = true;
    // Comes after both fields are set, so the decision and the mark that it was asked for reach
    // the disk together.
    VorlaSaveManager::SaveLocal(k_saveName);
    VorlaCore::Log("GDPR Result : " + EnumName(decision));
}

// --- How the last run ended

void Game::SetupAbnormalEndDetection() {
    // Must be set first, for ReportGameExitedSuccessfully does nothing before it is.
    m_abnormalEndDetectionSetup = true;
    const std::string text = ReadFile(DataPath() + k_markerFile).value_or("");
    AbnormalExitFile marker;
    try {
        if (!text.empty()) marker = FromJson<AbnormalExitFile>(text);
    } catch (const std::exception&) {
        marker = {};  // a damaged marker tells nothing
    }
    // The marker is true from the start of a run until a proper exit turns it to false. A run that
    // breaks off leaves it at true, and the next start finds it so and reports it.
    if (marker.AbnormalEndLastSession)
        AnalyticsCollector::Get()->GameExitedAbnormally();  // the file says already what it must say of this run
    else
        ReportGameExitedSuccessfully(false);
}

void Game::ReportGameExitedSuccessfully(bool exitedSuccessfully) const {
    if (!m_abnormalEndDetectionSetup) return;
    const std::string file = DataPath() + k_markerFile;
    // The file holds the opposite of the argument. Its name and text are made now and copied into
    // the job, which therefore needs nothing of this object when it runs.
    WriteLater(file, [file, text = ToJson(ToValue(AbnormalExitFile{!exitedSuccessfully}))] { WriteFile(file, text); });
}

// --- The network

bool Game::CheckConnection(bool allowCancel, float timeout, std::function<void()> onSuccess,
                           std::function<void()> onFailure) {
    // On true neither callback is called, and the caller simply goes on. On false the popup has
    // both of them and the caller should stop here.
    if (VorlaCore::IsInternetAvailable() && VorlaBackend::IsConnected()) return true;
    EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::LoadingOverlay);
    UINoNetworkPopupData data(LocalisationKeys::None, LocalisationKeys::None, std::move(onSuccess),
                              std::move(onFailure));
    data.m_isOneButton = !allowCancel;
    data.m_timeout = timeout;
    const class MultiplayerManager* multiplayer = MultiplayerManager();
    // A challenge is multiplayer too, but is not treated as a tournament, so its cancel button
    // keeps the usual text.
    const bool isInTournament = multiplayer && multiplayer->IsInMultiplayer() && !multiplayer->IsInChallenge();
    if (allowCancel && isInTournament) data.m_cancelButtonText = LocalisationKeys::PAUSE_QUIT;
    VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork, data);
    return false;
}

// The result tells only whether the request was handed to the backend; how it went comes through
// the actions. On false neither of them is called.
bool Game::NetworkRequest(const std::string& endPoint, const Value& payload,
                          std::function<void(const Value&)> successAction,
                          std::function<void(int, const std::string&)> failureAction, bool isQuietRequest,
                          int maxRetries, const HttpHeaders& headers) {
    if (AppSettings::Get().m_gameServer.empty()) {
        VorlaLoggingController::LogError("Game:NetworkRequest - Attempting to make network request to " + endPoint +
                                         " while in SERVERLESS mode!");
        return false;
    }
    // Copies everything, as the answer comes after this method has returned, and looks the game up
    // again since it may be gone. The caller's action runs first, then the time and the user are
    // taken from the answer, and the event goes out last.
    const auto succeed = [=](const Value& answer) {
        if (successAction) successAction(answer);
        if (Game* game = Get()) game->ParseResponseForUserAndServerTime(answer);  // it knows of what was asked
        if (!isQuietRequest) EventRouter::Global().RouteEvent(GameEventCode::Network_RequestSucceeded);
    };
    const auto fail = [=](int statusCode, const std::string& message) {
        if (failureAction) failureAction(statusCode, message);
        // A quiet request still tells its own caller of the failure; only the event for everyone
        // else is left out.
        if (isQuietRequest) return;
        EventRouter::Global().RouteEvent(GameEventCode::Network_RequestFailed, ValueList{statusCode, message});
    };
    VorlaBackend::Execute(endPoint, payload, succeed, fail, maxRetries, headers);
    return true;
}

// --- The player, as the support desk sees him

int Game::GetUserVIPCategory() const {
    // Goes from the highest category down and takes the first whose sum was reached, so the sums
    // have to rise. With 5, 20 and 100 and 30 spent, 100 is too much and 20 fits, which gives
    // category 2. Zero means that none was reached.
    for (size_t i = m_vipCategories.size(); i > 0; --i) {
        if (static_cast<float>(m_vipCategories[i - 1]) <= AnalyticsCollector::CashSpent()) return static_cast<int>(i);
    }
    return 0;
}

void Game::OnUpdateSupportMetadata(ValueMap& metadata, std::vector<std::string>& tags) const {
    if (AnalyticsCollector::Exists()) {
        AnalyticsCollector::Get()->GetSupportUserProperties(metadata);
        if (const int vip = GetUserVIPCategory()) tags.push_back("vip" + std::to_string(vip));
    }
    if (VorlaSocial::IsLoggedIn(ESocialProvider::k_eFacebook)) {
        tags.emplace_back("facebook");
        if (VorlaPlayerPrefs::GetInt("HasLoggedIntoFB") == 1) tags.emplace_back("hasusedfacebookbefore");
    }
    if (Player::IsChild()) tags.emplace_back("child");
    if (IAPManager() && IAPManager()->IsPayingCustomer()) tags.emplace_back("spender");
}

// --- Pictures of linked accounts

std::string Game::GetFacebookPicPath(const std::string& fbid) {
    // The id becomes part of a path, so dots and slashes are refused. The cast is needed because
    // isalnum is undefined for negative characters.
    const auto isSafe = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '-'; };
    if (fbid.empty() || !std::ranges::all_of(fbid, isSafe)) return {};  // it would name another file
    const std::string folder = DataPath() + "FacebookPics/";
    // An error is not looked at: if the folder can't be made, reading the picture later just finds
    // no file.
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    return folder + fbid + ".png";
}

void Game::GetFacebookProfilePic(const std::string& fbid, std::function<void(std::shared_ptr<Texture>)> onPicture) {
    if (fbid.empty()) return;
    // The entry is made before the file is read and stays empty if that fails, so the disk is
    // tried once for each id. Later calls get the picture from the map, or no callback at all if
    // there is none.
    const auto [entry, isNew] = m_facebookProfilePics.try_emplace(fbid);
    if (!isNew) {
        if (entry->second && onPicture) onPicture(entry->second);
        return;
    }
    const std::string file = GetFacebookPicPath(fbid);
    const std::optional<std::string> bytes = file.empty() ? std::nullopt : ReadFile(file);
    if (!bytes) return;
    auto picture = std::make_shared<Texture>(2, 2);
    if (!picture->LoadImage(std::as_bytes(std::span(*bytes)))) return;
    entry->second = picture;
    const auto age = std::filesystem::file_time_type::clock::now() - std::filesystem::last_write_time(file);
    if (onPicture && age <= std::chrono::hours(24)) onPicture(picture);
}

// --- The welcome bonus

bool Game::CheckBonus() {
    // Meant for a player without any premium currency, and only while the bonus is neither
    // switched off nor used up.
    if (m_goldBonus == 0 || !m_bonusEnabled || Currency()->GetBalance(Currency::k_premium) != 0) return false;
    if (LocalNow() >= k_bonusEndDate) return false;
    VorlaCore::ShowSystemDialog(
        Localise("GIFT_TITLE"), FormatText(Localise("BONUS_MESSAGE"), {m_goldBonus}), Localise("BUTTON_COLLECT"), "",
        [this](bool) {
            // The sum is paid and logged before it is set to 0 below. The two members prevent a
            // second bonus in this run, the preference in later ones.
            Currency()->AddToBalance(Currency::Amount(Currency::k_premium, m_goldBonus));
            VorlaAnalytics::Log("PremiumAward", VorlaAnalytics::Parameters{{"Amount", std::to_string(m_goldBonus)}});
            m_bonusEnabled = false;
            m_goldBonus = 0;
            VorlaPlayerPrefs::SetInt("StoreEnabled", 0);
        });
    // Says that the dialog was opened, not that the bonus was collected.
    return true;
}
