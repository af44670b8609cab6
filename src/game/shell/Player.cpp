/*
 * Keeps what belongs to the player: the loaded truck, small values in the preferences, profile
 * flags, and the tuning that A/B data brings. The boot events set the order: the store and save
 * listeners are added when the platform is ready, and the local flags are read when the game is
 * initialised. A server profile may later replace balances and flags. A cloud load that took the
 * server's save ends in OtherSave::StartAnew, since what is in memory no longer fits it.
 */
#include "game/shell/Player.h"

#include <algorithm>

#include "engine/base/Codes.h"
#include "engine/base/TextForms.h"
#include "engine/render/Texture.h"
#include "foundation/EventSubscriptions.h"
#include "game/ghosts/Leaderboard.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/progression/quests/QuestManager.h"
#include "game/progression/recording/RecordingManager.h"
#include "game/shell/Game.h"
#include "game/shell/OtherSave.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/track/stunts/StuntTracker.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/consent/CCPAConsent.h"
#include "platform/consent/ConsentManager.h"
#include "platform/core/AppSettings.h"
#include "platform/core/GooglePlayReview.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/social/VorlaSocial.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(Player)

namespace {

using UserPrefs = VorlaPlayerPrefs;

constexpr const char* k_lastLoadedTruck = "LastLoadedTruck";
constexpr const char* k_cooldownKey = "W2EUpgradeCooldownTime";
constexpr const char* k_fbId = "FbId";

// Exactly 1 counts as on; any other stored number is off. The fallback applies only while the key
// is missing.
bool IsOn(const std::string& key, bool fallback = false) { return UserPrefs::GetInt(key, fallback) == 1; }

// Without a save the step is Start, so the onboarding questions below answer no instead of
// failing.
OnBoardingStep Step() {
    const Save* save = SaveManager::Current();
    return save ? save->m_onboardingStep : OnBoardingStep::Start;
}

}  // namespace

// Parts of the player that aren't found stay null, which is why the tracker is checked before each
// use. The boot events are persistent, so subscribing late doesn't lose them.
void Player::OnWake() {
    m_giftManager = Find<class GiftManager>();
    m_stuntTracker = Find<class StuntTracker>();
    m_recordingManager = Find<class RecordingManager>();
    m_playerOffers = Find<class PlayerOffers>();
    SubscribeTo(*this, BootCodes::BOOT_PlatformInitialized, [this] { OnPlatformInitialized(); });
    SubscribeTo(*this, GameEventCode::Network_ReceivedUserProfile,
                [this](const EnumValue&, const Value& profile) { OnNetworkReceivedUserProfile(profile); });
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] { GetProfileFlagsLocal(); });
}

void Player::OnStart() { FetchAvatar(); }

// A value that was set explicitly wins. Without one, turbo is on in every state but Beta.
bool Player::IsTurboEnabled() const { return m_enableTurbo.value_or(Game::State() != Game::GameState::Beta); }

void Player::OnPlatformInitialized() {
    // Both arguments are ignored, so each completed purchase call pushes the preferences to the
    // cloud, whatever its flag says.
    VorlaStore::Get()->PurchaseComplete.Add(this, [](const std::string&, bool) { UserPrefs::CloudSync(); });
    VorlaSaveManager::CloudLoadComplete().Add(
        this, [this](bool succeeded, bool tookServerSave) { OnCloudLoad(succeeded, tookServerSave); });
    // Lets the player choose between the two saves. Time stamps that can't be read become a
    // default DateTime, so that the popup opens all the same.
    VorlaSaveManager::CloudConflict().Add(this, [](const auto& local, const auto& cloud) {
        UIConflictPopupData data;
        data.LocalSave = local;
        data.CloudSave = cloud;
        if (ICloudProfileManager::Exists()) {
            const auto& info = ICloudProfileManager::Get()->ConflictInfo();
            data.LocalTime = ParseDate(info.m_localTimeStamp).value_or(DateTime());
            data.CloudTime = ParseDate(info.m_cloudTimeStamp).value_or(DateTime());
        }
        VorlaScreenManager::OpenPopup(PopupNames::Cloud_Save_Popup, data);
    });
}

// --- The truck

void Player::LoadTruck(const std::string& truckName, bool saveAsLastLoadedTruck) {
    // The same truck is only refreshed. The method returns before saveAsLastLoadedTruck is looked
    // at, and the controller is kept.
    if (m_truck && m_truck->Name() == truckName) {
        m_truck->ApplyUpgrades();
        m_truck->ApplyCustomizations();
        m_truck->UpdatePerTruckValues();
        return;
    }
    if (saveAsLastLoadedTruck) SetLastLoadedTruck(truckName);
    // Has to happen while m_truck still points to the old truck; after the next line its
    // controller could no longer be reached from here.
    if (m_truck) m_truck->DestroyController();
    // The result is used unchecked, so the name must be one that the library knows.
    m_truck = Game::TruckLibrary()->GetTruck(truckName);
    m_truck->LoadController(m_truck->Name(), true);
    EnginePrefs::Get().Save();
    // Tracker and level come last, because the controller they work with has only just been made.
    // Before the first stage is loaded there is no level, and that step is left out.
    if (m_stuntTracker) m_stuntTracker->SetTruckController(m_truck->TruckController());
    if (Level* level = Game::Level()) level->TakePlayerTruck();
}

void Player::LoadLastLoadedTruck() {
    const std::string name = LastLoadedTruck();
    // The selection follows the loaded truck, so both point to the same one after a start.
    m_selectedTruck = Game::TruckLibrary()->GetTruck(name);
    LoadTruck(name, true);
}

void Player::SetLastValidSelectedTruck(Truck* truck) { m_selectedTruck = truck; }
void Player::SetLastPreviewedTruck(Truck* truck) { m_previewedTruck = truck; }
StageInfo* Player::LastLoadedStage() const { return Game::Level() ? Game::Level()->StageInfo() : nullptr; }
// Goes back from a stage that was only picked to the one that is loaded. Without a level the
// selection stays as it was.
void Player::ForgetChosenStage() {
    m_stageToLoad = nullptr;
    if (StageInfo* stage = LastLoadedStage()) m_selectedStage = stage;
}
std::string Player::TruckName() const { return m_truck ? m_truck->Name() : LastLoadedTruck(); }

// The argument is only a fallback for when no truck is loaded; otherwise the truck's own currency
// is returned.
std::string Player::GetCurrencyTypeForTruck(const std::string& currencyType) const {
    return m_truck ? m_truck->CurrencyName() : currencyType;
}

// The highest total among the owned trucks, and 0 if none is owned.
int Player::HighestTruckCustomisationMultiplayer() const {
    int highest = 0;
    for (const Truck* truck : Game::TruckLibrary()->GetOwnedTrucks()) {
        highest = std::max(highest, Game::CustomisationManager()->GetMultiplierTotal(*truck, true));
    }
    return highest;
}

// --- Kept in the preferences

std::string Player::LastLoadedTruck() { return UserPrefs::GetString(k_lastLoadedTruck, "Micro"); }
void Player::SetLastLoadedTruck(const std::string& truckName) { UserPrefs::SetString(k_lastLoadedTruck, truckName); }
// The fallback is localised at each call and not stored, so it follows the language until a name
// is set.
std::string Player::Name() { return UserPrefs::GetString("PlayerName", VorlaCore::Localise("LEADERBOARD_YOU")); }
void Player::SetName(const std::string& name) { UserPrefs::SetString("PlayerName", name); }
std::string Player::KwsUserId() { return UserPrefs::GetString("KwsUserId"); }
void Player::SetKwsUserId(const std::string& id) { UserPrefs::SetString("KwsUserId", id); }
std::string Player::KwsParentEmail() { return UserPrefs::GetString("KwsParentEmail"); }
void Player::SetKwsParentEmail(const std::string& email) { UserPrefs::SetString("KwsParentEmail", email); }
int Player::StuntChestNumber() { return UserPrefs::GetInt("StuntChestNumber"); }
void Player::SetStuntChestNumber(int number) { UserPrefs::SetInt("StuntChestNumber", number); }
int Player::StuntChestNumberPremium() { return UserPrefs::GetInt("StuntChestNumberPremium"); }
void Player::SetStuntChestNumberPremium(int number) { UserPrefs::SetInt("StuntChestNumberPremium", number); }

// The value for the first offer counts only while nothing is stored. From the first write on, the
// stored countdown is used.
int Player::NumRacesUntilNextUpsell() const { return UserPrefs::GetInt("NumRacesToUpsell", m_numRacesToFirstUpsell); }
// -1 begins the countdown anew. With the default tuning the first offer is 5 races away and each
// restart stores 30; any other number is stored as it is.
void Player::SetNumRacesUntilNextUpsell(int races) {
    UserPrefs::SetInt("NumRacesToUpsell", races == -1 ? m_numRacesBetweenUpsells : races);
}
int Player::NumRacesUntilUpgradePrompt() const { return UserPrefs::GetInt("NumRacesToUpgradePrompt"); }
// Here, too, -1 stands for the full distance between two prompts, which is 3 with the default
// tuning.
void Player::SetNumRacesUntilUpgradePrompt(int races) {
    UserPrefs::SetInt("NumRacesToUpgradePrompt", races == -1 ? m_numRacesBetweenUpgradePrompts : races);
}

// This and the next flag are on until ApplyLatestABTestData has written a value for them.
bool Player::UpsellTimerActive() { return IsOn("UpsellTimerActive", true); }
bool Player::StarterUpsellActive() { return IsOn("StarterUpsellActive", true); }
bool Player::IsReadyForUpsell() { return IsOn("UpsellReady"); }
void Player::SetIsReadyForUpsell(bool isReady) { UserPrefs::SetInt("UpsellReady", isReady); }
bool Player::HasSeenInviteFriendsReminder() { return IsOn("HasSeenInviteFriendsReminder"); }
void Player::SetHasSeenInviteFriendsReminder(bool hasSeen) {
    UserPrefs::SetInt("HasSeenInviteFriendsReminder", hasSeen);
}
bool Player::MagnetAvailable() {
    // Static, so that the string is built once and not at each call.
    static const std::string k_key = "IsMagnetAvailable";  // every coin near a truck asks
    return IsOn(k_key);
}

// A friend called Bolt is looked up under BoltAlias, and without such an entry the name itself is
// returned.
std::string Player::GetFriendAlias(const std::string& name) { return UserPrefs::GetString(name + "Alias", name); }
void Player::SetFriendAlias(const std::string& name, const std::string& alias) {
    // An empty alias removes the entry, so that GetFriendAlias gives the real name again and not
    // an empty text.
    if (alias.empty())
        UserPrefs::DeleteKey(name + "Alias");
    else
        UserPrefs::SetString(name + "Alias", alias);
}

std::string Player::FbId() { return EnginePrefs::Get().GetString(k_fbId); }
void Player::SetFbId(const std::string& id) {
    EnginePrefs::Get().SetString(k_fbId, id);
    FetchAvatar();
}

// Called at the start and after each new id. The picture comes later, so the player is held by a
// Ref that is checked on arrival, and a failed load leaves the present picture in place.
void Player::FetchAvatar() {
    const std::string id = FbId();
    Game* game = Game::Get();
    if (id.empty() || !game) return;
    game->GetFacebookProfilePic(id, [player = Ref<Player>(this)](std::shared_ptr<Texture> picture) {
        if (player && picture) player->m_avatarTexture = std::move(picture);
    });
}

// --- The cooldown. Its end is stored as Base64, which keeps casual hands off it.

std::optional<DateTime> Player::W2UpgradeCooldownTime() {
    // A missing entry means that no cooldown runs. A readable one is passed through EndOfPause
    // together with the end of a full cooldown from now. One that can't be read is logged and
    // replaced by a full new cooldown, and this call returns a default DateTime.
    const std::string stored = UserPrefs::GetString(k_cooldownKey);
    if (stored.empty()) return std::nullopt;
    const std::optional<std::string> text = FromBase64(stored);
    if (const std::optional<DateTime> time = text ? ParseDate(*text) : std::nullopt)
        return Game::EndOfPause(*time, CooldownFromNow(), &SetW2UpgradeCooldownTime);

    // If even the Base64 can't be undone there is no text, and the stored string is logged as it
    // is.
    VorlaLoggingController::LogError("[Player] - W2E Cooldown Time string '" + text.value_or(stored) +
                                     "' is not a valid date time value so may have been tampered with.");
    ResetCooldownTime();
    return DateTime();
}

// Writes the date in the form that W2UpgradeCooldownTime undoes step by step, so the two have to
// change together. No time deletes the key, which is read there as no cooldown.
void Player::SetW2UpgradeCooldownTime(const std::optional<DateTime>& time) {
    if (time)
        UserPrefs::SetString(k_cooldownKey, ToBase64(FormatDate(*time)));
    else
        StopCooldownNow();
}

DateTime Player::CooldownFromNow() const {
    // Minutes become seconds: 30 gives 1800. The default of -1 gives an end 60 seconds in the
    // past, a cooldown that is already over. It counts from the server's time and not from the
    // phone's clock.
    return Game::ServerTime() + TimeSpan::FromSeconds(60.0 * m_lockTimeMinutes);
}
void Player::ResetCooldownTime() { SetW2UpgradeCooldownTime(CooldownFromNow()); }

void Player::StopCooldownNow() { UserPrefs::DeleteKey(k_cooldownKey); }

// --- Flags

bool Player::HasProfileFlag(ProfileFlags flag) const { return (m_profileFlags & static_cast<uint32_t>(flag)) != 0; }
// Only adds bits. The one place here that can take a flag away is the server profile, which
// replaces the whole value.
void Player::AddProfileFlag(ProfileFlags flag) { m_profileFlags |= static_cast<uint32_t>(flag); }

// Sets the flag for this run and the preference for later ones, from which GetProfileFlagsLocal
// restores it.
void Player::SetPlayerAsSpender() {
    AddProfileFlag(ProfileFlags::Spender);
    UserPrefs::SetBool("isSpender", true);
}

void Player::SetH2WRetryPurchased() {
    AddProfileFlag(ProfileFlags::ClaimedFreeH2WRetry);
    UserPrefs::SetBool("hasClaimedFreeH2WRetry", true);
    // Synchronised at once, so that the claim is known beyond this phone without waiting for the
    // next occasion.
    if (ICloudProfileManager::Exists()) ICloudProfileManager::Get()->Sync();
}

// If the preference is missing but the save counts purchases, the player becomes a spender all the
// same, and the preference is written for the next start.
void Player::GetProfileFlagsLocal() {
    const Save* save = SaveManager::Current();
    if (UserPrefs::GetBool("isSpender"))
        AddProfileFlag(ProfileFlags::Spender);
    else if (save && save->m_numProductsPurchased > 0)
        SetPlayerAsSpender();
    if (UserPrefs::GetBool("hasClaimedFreeH2WRetry")) AddProfileFlag(ProfileFlags::ClaimedFreeH2WRetry);
}

// --- What the server says of the player

void Player::OnNetworkReceivedUserProfile(const Value& profile) {
    if (!profile.IsMap()) return VorlaLoggingController::LogError("Player: the user profile is no object");
    const std::string userId = profile["vorlaId"].AsText();
    // A profile that belongs to another user is dropped as a whole, before a balance is touched.
    if (userId != VorlaBackend::UserId()) {
        VorlaLoggingController::LogError("Player:OnNetworkReceivedUserProfile - received userId " + userId +
                                         " does not match logged in userId " + VorlaBackend::UserId());
        return;
    }
    // All five before any is used: half a profile must not reach the balances.
    const auto number = [&](const char* key) {
        // Throws at the first field that is missing or no number. All five are read before the
        // first balance is set, so an exception leaves the money as it was.
        if (!profile[key].IsNumber()) throw std::runtime_error(std::string("the user profile has no number ") + key);
        // Only the lower 32 bits are kept: 4294967301, which is 2 to the power of 32 plus 5,
        // becomes 5.
        return static_cast<int32_t>(profile[key].AsInt64());  // its lower half
    };
    const int32_t premium = number("hardCurrency1"), workshop = number("hardCurrency2"),
                  prestige = number("hardCurrency3"), stamina = number("hardCurrency4"),
                  claimed = number("offlineCurrencyClaimed");
    Currency& currency = *Game::Currency();
    // Unlike the other balances, which are simply set, gems are handed over together with the
    // amount claimed offline.
    currency.TakeGemsFromServer(premium, claimed);
    currency.SetBalance(Currency::k_workshop, workshop);
    currency.SetBalance(Currency::k_prestige, prestige);
    currency.SetBalance(Currency::k_stamina, stamina);

    Game::QuestManager()->SyncQuestStates(profile);
    // Without flags in the profile the local ones stay. With them the whole value is replaced,
    // including bits that came from the preferences, and only then can the limit on data use be
    // checked.
    if (profile.Map()->Has("flags")) {
        m_profileFlags = static_cast<uint32_t>(profile["flags"].AsInt64());
        CheckForLDU();
    }
}

// Only switches the limit on. A profile that comes later without the flag doesn't lift it from
// here.
void Player::CheckForLDU() const {
    if (HasProfileFlag(ProfileFlags::LDUFlag)) CCPAConsent::LimitDataUse();
}

// If the local save was kept, memory still fits it and nothing needs to be done.
void Player::OnCloudLoad(bool success, bool tookServerSave) {
    if (!success || !tookServerSave) return;
    {
        // The inner block ends the group before StartAnew, which holds the preferences. The
        // balances have to be written before that.
        const SavedAsOne together;  // a server knows of no preferences, where money stands
        Game::Currency()->TakeBalancesFromSave();
    }
    Leaderboard::DeleteAllSaves();
    OtherSave::StartAnew();
}

// --- The introduction

AgeGroup Player::AgeLevel() { return ConsentManager::Get()->Age().GetAgeGroup(); }
void Player::SetAgeLevel(AgeGroup group) { ConsentManager::Get()->Age().SetAgeGroup(group); }

bool Player::IsOnboardingComplete() { return Step() == OnBoardingStep::Complete; }
// Compares by the order of the steps in the enum, so a step that is put in before or after Pedals2
// changes the answer.
bool Player::IsOnboardingCompleteExceptReminder() { return Step() > OnBoardingStep::Pedals2; }
bool Player::HasUnlockedMultiplayer() { return Game::SetLibrary()->IsSetUnlockedInMultiplayer(0); }
void Player::SetHasUnlockedMultiplayer(bool hasUnlocked) { Game::SetLibrary()->UnlockSetInMultiplayer(0, hasUnlocked); }

std::string Player::GetDistanceCharacterString() {
    // The Cyrillic letter is written as an escape, so it doesn't depend on the encoding of this
    // source file.
    return Language::CurrentLanguage() == LanguageCode::RU ? "\u043C" : "m";
}

// --- Prompts

void Player::AskForReview() {
    Save& save = *SaveManager::Current();
    // Marks the question as asked before it is shown, so a second call returns at once, even while
    // the first is still open.
    if (std::exchange(save.m_rateAppProcessViewed, true)) return;
    if (m_useGoogleIAR) {
        GetObject().Add<GooglePlayReview>().ShowGoogleInAppReview([](bool succeeded) {
            // A failed review clears the mark, so the question may come again. The save is fetched
            // anew, because this runs later and another may be current by then.
            if (!succeeded) SaveManager::Current()->m_rateAppProcessViewed = false;
            VorlaCore::Log(std::string("VorlaCore[GooglePlayReview] Returned: ") + (succeeded ? "True" : "False"));
        });
        return;
    }
    UIConfirmPopupData data(LocalisationKeys::RATE_APP_TITLE, LocalisationKeys::RATE_APP_POPUP1);
    data.m_confirmButtonText = LocalisationKeys::BUTTON_YES;
    data.m_cancelButtonText = LocalisationKeys::BUTTON_NO;
    data.m_closeButtonTriggersCancel = false;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

void Player::InviteFriends(const std::string&) {
    VorlaSocial::Post(AppSettings::Get().m_inviteLink, "", ESocialProvider::k_eShare);
}

void Player::GotoShop() {
    // The product list is asked for only when there is a connection and the store isn't set up
    // yet.
    if (VorlaCore::IsInternetAvailable() && !VorlaStore::IsStoreSetup()) VorlaStore::RequestProductList(false);
}

// Each value has a default for when the test data doesn't name it. Most go into members for this
// run, but the two upsell switches go into the preferences, where their static getters read them.
void Player::ApplyLatestABTestData() {
    using Remote = VorlaAnalytics;
    VorlaCore::Log("Game: applying latest AB test data");
    m_playerCohort = Remote::GetABTestAttributeString("PlayerCohort", "");
    m_playerCohort2 = Remote::GetABTestAttributeString("PlayerCohort2", "");
    m_playerCohort3 = Remote::GetABTestAttributeString("PlayerCohort3", "");
    m_lockTimeMinutes = Remote::GetABTestAttributeInt("W2EUpgradeCoolDownTimeMinutes", -1);
    m_numRacesToFirstUpsell = Remote::GetABTestAttributeInt("NumRacesToFirstUpsell", 5);
    m_numRacesBetweenUpsells = Remote::GetABTestAttributeInt("NumRacesBetweenUpsells", 30);
    m_upsellTimerInDays = Remote::GetABTestAttributeFloat("UpsellTimerInDays", 1);
    m_numRacesBetweenUpgradePrompts = Remote::GetABTestAttributeInt("NumRacesBetweenUpgradePrompts", 3);
    UserPrefs::SetInt("UpsellTimerActive", Remote::GetABTestAttributeBool("UpsellTimerActive", true));
    UserPrefs::SetInt("StarterUpsellActive", Remote::GetABTestAttributeBool("StarterUpsellActive", true));
    // Its own present value is the default, so data without this attribute changes nothing.
    m_useGoogleIAR = Remote::GetABTestAttributeBool("GoogleIAREnabled", m_useGoogleIAR);

    // Comes after all values are taken over. The loaded truck applies its upgrades again, so that
    // new tuning reaches it without a reload.
    if (m_stuntTracker) m_stuntTracker->ApplyLatestABTestData();
    if (m_truck) m_truck->ApplyUpgrades();
}
