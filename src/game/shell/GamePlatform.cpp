/*
 * Puts the platform's services together at start-up and carries out the switches of the command
 * line. CreateInitializationTasks runs nothing itself: it keeps the two consent answers and
 * returns a list of actions for its caller to run from first to last. The order matters, as later
 * tasks lean on earlier ones: notifications read the preferences, support looks for the push
 * handler, analytics takes its user from the backend, and the switches change a save that is
 * loaded by then. One action holds `this`, so the object has to outlive the list.
 */
#include "game/shell/GamePlatform.h"

#include <algorithm>

#include "engine/device/HostInfo.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Save.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/ads/VorlaAds.h"
#include "platform/ads/VorlaBillboards.h"
#include "platform/analytics/AnalyticsProviders.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/consent/ConsentManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/localisation/Language.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/social/VorlaSocial.h"
#include "platform/store/VorlaStore.h"
#include "platform/support/SupportProviders.h"
#include "platform/support/VorlaSupport.h"

namespace {

constexpr const char* k_askedForNotifications = "AskedForNotifications";

void CreateVorlaNotifications() {
    VorlaNotifications::Create()->Initialize();
    VorlaNotifications::Get()->InitializeFirebase();  // the help desk answers also those who may not be reminded yet
    // AskForNotifications sets this flag itself, so whoever was asked in an earlier run goes
    // through the request again at each start, and a newcomer is left alone until something else
    // calls it.
    if (VorlaPlayerPrefs::GetBool(k_askedForNotifications, false, false)) GamePlatform::AskForNotifications();
}

void CreateSaveSystem() {
    // A manager that is already there is kept, while the save is read again in either case.
    if (!VorlaSaveManager::Instance()) VorlaSaveManager::Create<SaveManager>();
    VorlaSaveManager::LoadSave(Game::k_saveName);
}

// The support desk answers by push messages.
void CreateVorlaSupport() {
    const bool isEditor = TheHost().kind == HostKind::Editor;
    const bool isChild = ConsentManager::Get()->AgeRestrictions().isAgeRestricted;
    VorlaSupport::Create()->Initialize({.SupportProvider = std::make_shared<SupportProvider>(
                                            isEditor ? DefaultSupportProvider() : HelpShiftSupportProvider(isChild))});
    HelpshiftSupportStrategy::UpdateMetadata().Add(Game::Get(), [](ValueMap& metadata, std::vector<std::string>& tags) {
        Game::Get()->OnUpdateSupportMetadata(metadata, tags);
    });
    // Without notifications or their push handler the desk still works; it is just not fed by push
    // messages.
    if (!VorlaNotifications::Exists()) return;
    auto* handler = VorlaNotifications::Get()->Find<PushNotificationHandler>();
    if (!handler) return;
    // A token or a message may have come in before this task ran. The two events below tell only
    // of later ones, so what is already waiting is passed on by hand first.
    if (handler->HasPushToken()) VorlaSupport::OnTokenReceived(handler->FcmPushNotificationToken());
    if (handler->HasPushMessage()) VorlaSupport::OnFCMMessageReceived(handler->FcmPushNotificationMessage().Data);
    handler->OnFCMPushTokenReceived.Add(&VorlaSupport::OnTokenReceived);
    handler->OnFCMPushNotificationReceivedAsData.Add(&VorlaSupport::OnFCMMessageReceived);
}

void CreateVorlaAnalytics() {
    VorlaAnalytics* analytics = VorlaAnalytics::Create();
    analytics->Init({.Modules = AnalyticsModules(),
                     .AttributionProvider = MakeAttributionProvider(),
                     .AutoInitializeAttribution = TheHost().kind != HostKind::Editor});
    // The user is set before the session starts, which needs VorlaBackend to exist by now.
    VorlaAnalytics::SetUserID(VorlaBackend::UserId());
    VorlaAnalytics::StartSession();
    analytics->ABTestDataReceived.Add(Game::Get(), [] { Game::Get()->ApplyLatestABTestData(); });
    // Data that came before the subscription above raises no event for it, so it is applied here.
    if (VorlaAnalytics::HasReceivedABTestData()) Game::Get()->ApplyLatestABTestData();
}

// --- Switches of the command line

void SkipTutorial() {
    // Changes the loaded save in memory and does not write it to disk itself. Without a save there
    // is nothing to change.
    Save* save = SaveManager::Current();
    if (!save) return;
    save->m_onboardingStep = OnBoardingStep::Complete;
    save->GetDataForTruck(VehicleType::Micro)->m_isUnlocked = true;
    save->m_multiplayerSave.m_tutorialShown = true;
    VorlaCore::Log("VX2: tutorial skipped.");
}

void UnlockAll() {
    Save* save = SaveManager::Current();
    if (!save) return;
    for (const Ref<Truck>& truck : Game::TruckLibrary()->Trucks()) {
        save->GetDataForTruck(truck->Type())->m_isUnlocked = true;
    }
    for (const SetLibrary::Set& set : Game::SetLibrary()->Sets()) {
        for (const Ref<StageInfo>& stage : set.Stages()) save->GetDataForStage(stage->m_id)->m_isUnlocked = true;
    }
}

}  // namespace

std::vector<GamePlatform::Action> GamePlatform::CreateInitializationTasks(bool doesRequireCoppaCompliance,
                                                                          bool allowPersonalizedAds) {
    m_doesRequireCoppaCompliance = doesRequireCoppaCompliance;
    // Kept in a member because CreateVorlaAds reads it only when its task runs, after this method
    // has returned.
    m_enablePersonalizedAds = allowPersonalizedAds;
    return {
        [] { VorlaCore::Create(); },
        [] { VorlaPlayerPrefs::Create(); },
        &CreateVorlaNotifications,
        &CreateSaveSystem,
        [] {
            VorlaStore::Create();
            VorlaBackend::Create();
        },
        [this] { CreateVorlaAds(); },
        &CreateVorlaSupport,
        &CreateVorlaAnalytics,
        [] { VorlaSocial::Create(); },
        [] { ProcessCommandLineArgs(VorlaCore::GetCommandLineArgs()); },
    };
}

void GamePlatform::AskForNotifications() {
    VorlaPlayerPrefs::SetBool(k_askedForNotifications, true, false);      // of this phone
    VorlaNotifications::Get()->RequestAuthorization([](bool isGranted) {  // perhaps many frames later
        VorlaCore::Log(isGranted ? "Notification Authorization Allowed" : "Notification Authorization Denied");
        // The settings are looked up when the answer comes, as they may be gone by then. Only a
        // refusal changes them; a grant leaves the player's own choice as it was.
        GameSettings* settings = Game::Settings();
        if (!isGranted && settings) settings->SetEnableNotifications(false);
    });
}

void GamePlatform::CreateVorlaAds() const {
    if (VorlaCore::IsDeviceTV()) {
        VorlaAds::SetLazyCreate(false);  // televisions show none, whoever asks
        return;
    }
    VorlaAds& ads = *VorlaAds::Create();
    // Mind the sense of the first argument: the adverts take the opposite of the personalised
    // flag, the billboards below take it as it is.
    ads.Initialize(!m_enablePersonalizedAds, ConsentManager::Get()->AgeRestrictions().isAgeRestricted);
    // The first banner zone is used; with none set up, no banner is made.
    const auto banner = std::ranges::find(ads.m_adZones, VorlaAds::AdType::k_banner, &VorlaAds::AdZone::m_adType);
    if (banner != ads.m_adZones.end()) VorlaAds::CreateBanner(*banner, false);
    VorlaBillboards::Create()->Initialize(m_enablePersonalizedAds);
}

void GamePlatform::ProcessCommandLineArgs(const std::vector<std::string>& arguments) {
    VorlaCore::Log("VX2: " + std::to_string(arguments.size()) + " args passed in.");
    // Arguments that match no switch are logged and passed over. For "-skiptutorial -language DE"
    // the step at i = 1 moves on to 2 and takes "DE" as the code, so the loop doesn't look at it
    // as a switch of its own.
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& argument = arguments[i];
        VorlaCore::Log("VX2: arg = " + argument);
        if (argument == "-skiptutorial") SkipTutorial();
        if (argument == "-unlockAll") UnlockAll();
        if (argument != "-language") continue;
        if (++i < arguments.size())
            Language::SwitchLanguage(arguments[i]);
        else
            LogWarning("-language needs a code: EN, DE, PT-BR");
    }
}
