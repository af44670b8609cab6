// The start-up, an ordered list of tasks. Late subscribers, the progress bar
// and the stage load all rely on this order, and on the persistent boot events
// at their places in it.

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/render/Gfx.h"
#include "engine/render/Window.h"
#include "engine/scene/Resources.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/OtherSave.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/shell/UISplashScreen.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/backend/LoginManager.h"
#include "platform/backend/VorlaBackend_KWS.h"
#include "platform/campaigns/VorlaCampaigns.h"
#include "platform/consent/PrivacyConsent.h"
#include "platform/core/BootLoader.h"
#include "platform/core/UserDetails.h"
#include "platform/core/VorlaCore.h"
#include "platform/core/VorlaSystem.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/social/VorlaSocial.h"
#include "ui/framework/GamepadController.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/framework/VorlaText.h"

namespace {

// ShowFirstScreen takes the session number modulo this and asks when 1 is left over, so the very
// first session asks as well.
constexpr int k_sessionsBetweenFacebookPrompts = 10;
constexpr int k_frameRate = 30;

// Queued twice, before the campaigns start and again after the first screen has been asked for.
// Each time the queue stands still until the gesture controller no longer waits for a screen.
Routine ScreensHaveCome() {
    return WaitUntil([] { return !GestureController::WaitingForScreens(); });
}

// Serves as the listener for updated campaigns and is also called directly by StartCampaigns. The
// list it is given is ignored, because the campaigns themselves are asked what is still unseen.
void TellOfUnseenCampaigns(const CampaignList&) {
    if (!VorlaCampaigns::Get()->HasUnseenCampaigns(Campaign::IntentType::InboxMessage)) return;
    EventRouter::Global().RouteEvent(UIEventCode::NewMessageAvailable, Game::InboxMessageType::Campaign);
}

}  // namespace

// The collector has to exist before the number of sessions is asked for. A count of 1 or less is
// taken as the first launch, here and in OnGameInitialized.
void Game::OnStart() {
    AnalyticsCollector::Create();
    VorlaCore::Log("$$$ Analytics Num Sessions = " + std::to_string(AnalyticsCollector::NumSessions()));
    if (AnalyticsCollector::NumSessions() <= 1) {
        VorlaCore::Log("$$$ First Time Launch Running");
        LogInfo("IOS ADS PERM False");  // adverts aren't personal before the player has agreed
    }
    // The answer of the check is ignored, so the game starts either way. StartGame is handed to
    // the main thread, and the Ref is looked at only there, because the game object may be gone by
    // the time the answer comes.
    SdkDependencyCheck::StartDependencyCheck([game = Ref<Game>(this)](bool) {
        VorlaCore::ExecuteOnMainThread([game] {
            if (game) game->StartGame();
        });
    });
}

// Builds the list and hands it over at the end. What stands inside a lambda waits for its turn,
// while calls outside one, such as FindScreenManager and CreateInitializationTasks, run while the
// list is still being built.
void Game::StartGame() {
    // Later tasks lean on this check: LoadFirstStage falls back to the first entry of the stages,
    // which an empty list doesn't have.
    if (TruckLibrary()->Trucks().empty() || SetLibrary()->Stages().empty()) {
        LogError("Without trucks and stages there is no game");  // what is wrong with their file was told before
        return GetWorld().AskToQuit(true);
    }
    GetWorld().KeepAcrossScenes(GetObject());
    // Read once, before any task has run, and handed to the platform tasks as a plain value. An
    // age that changes during the boot doesn't reach them.
    const bool isChild = Player::IsChild();
    // The tasks capture this by reference and may run after StartGame has returned. That works
    // because it refers to the global router and not to an object on this stack.
    EventRouter& events = EventRouter::Global();

    DelayableScheduler::TaskQueue queue;
    // Raised for the length of the boot only. A task near the end sets it back to Normal, after
    // the first truck, stage and screen are there.
    queue.AppendTask([this] { GetWorld().Service<ResourceStore>().m_priority = LoadingPriority::High; });
    queue.AppendTask([this] { SetUpLog(); });
    // The search happens right here, so m_screenManager is set before the first task runs. Only
    // the preload tasks that it returns wait in the queue.
    queue.AppendTasks(FindScreenManager());
    queue.AppendTasks(m_platform.CreateInitializationTasks(isChild, false));
    queue.AppendTask([] { return WaitForNextFrame(); });
    // Looked up after the platform tasks have run. StartLogin near the end of the list uses the
    // result and does nothing if none was found.
    queue.AppendTask([this] { m_backendLogin = GetWorld().Find<Brakkon2LoginManager>(); });
    // Player waits for this event before it touches the store and the save manager, so it has to
    // stay behind the platform tasks.
    queue.AppendTask([&events] { events.RoutePersistentEvent(BootCodes::BOOT_PlatformInitialized); });

    queue.AppendTask([] { VorlaText::SetLocalisationSystem(&Localise, &LocaliseKeyExists); });
    queue.AppendTask([this] { MakeGamepadController(); });
    queue.AppendTask([this] { InitSpriteManager(); });
    // Trucks and stages come before AddCurrencies and AddLeaderboards, which walk through these
    // two libraries and read names from their entries.
    queue.AppendTask([] { TruckLibrary()->Init(); });
    queue.AppendTask([] { SetLibrary()->Init(); });
    queue.AppendTask([] { MultiplayerManager()->Init(); });
    // The power index is moved down by one and held between 0 and 2: an index of 1 gives level 0,
    // 3 gives level 2, and 0 or 7 end at the nearest limit.
    queue.AppendTask([] { Gfx::SetQualityLevel(std::clamp(VorlaCore::GetDevicePowerIndex() - 1, 0, 2)); });
    queue.AppendTask([] { AddCurrencies(); });
    // Player reads its local profile flags on this event, which is sent before SetUpSave has
    // settled the onboarding step.
    queue.AppendTask([&events] { events.RoutePersistentEvent(BootCodes::BOOT_GameInitialized); });

    queue.AppendTask([] { AddLeaderboards(); });
    // The watch is started as a routine of its own. This lambda returns nothing, unlike the one
    // with WaitForNextFrame, so the queue goes on without waiting for the watch to end.
    queue.AppendTask([this] {
        SyncServerTime();
        StartRoutine(WatchServerTime());
    });
    // Has to come before the next two tasks: both the first truck and the first stage are chosen
    // by the onboarding step that is settled here.
    queue.AppendTask([] { SetUpSave(); });
    queue.AppendTask([this] { LoadFirstTruck(); });
    queue.AppendTask([this] { LoadFirstStage(); });  // all of it before the next task
    queue.AppendTask(&ScreensHaveCome);
    queue.AppendTask([] { StartCampaigns(); });
    queue.AppendTask([this] { SetupAbnormalEndDetection(); });
    queue.AppendTask([this] { ShowFirstScreen(); });
    queue.AppendTask(&ScreensHaveCome);
    // Stands behind the second wait for screens, so the time that is reported includes the opening
    // of the first screen. It is real time, counted from the moment the splash screen noted.
    queue.AppendTask([this] {
        const double begin = SplashScreenData::Current->BeginTime;
        AnalyticsCollector::Get()->GameLoaded(static_cast<float>(GetWorld().Time().real - begin));
    });

    queue.AppendTask([this] { m_friendCodesEnabled = true; });
    queue.AppendTask([this] { StartLogin(); });
    queue.AppendTask([this] { GetWorld().Service<ResourceStore>().m_priority = LoadingPriority::Normal; });
    queue.AppendTask([this] { GetWorld().SetFrameRate(k_frameRate); });
    // Where vertical sync is off it stays off. Any other setting becomes 2.
    queue.AppendTask([] {
        if (Window::VerticalSync() != 0) Window::SetVerticalSync(2);
    });
    // Takes the scheduler's count as it stands at this moment, so tasks that are added behind this
    // one aren't part of the number.
    queue.AppendTask(
        [] { SplashScreenData::Current->AssumedBootTaskCount = DelayableScheduler::Global().TotalTasksProcessed(); });
    // ShowFirstScreen must have run by now. OtherSave deletes on this event the mark that
    // ShowFirstScreen reads through HasJustCome, and sent earlier, the list of stages would not
    // open after a change of save.
    queue.AppendTask([&events] { events.RoutePersistentEvent(BootCodes::BOOT_GameStarted); });
    queue.QueueExecution();
}

// --- The tasks, in their order

void Game::SetUpLog() {
    // The logger, the version and the platform are set before the listener exists, so the first
    // exception it passes on already finds them in place.
    VorlaLoggingController& log = VorlaLoggingController::Get();
    log.EnableLogger(LoggerType::LogEntries);
    log.SetAppVersion(VorlaCore::GetBundleVersion());
    log.SetPlatform("Android");
    // What was thrown in a worker is told on the main thread, the only one that the log knows.
    m_logListener = std::make_unique<LogListener>([](const LogLine& line) {
        // Ordinary lines, warnings and errors are dropped here; only exceptions go on to the
        // logging controller.
        if (line.kind != LogKind::Exception) return;
        // Text, stack and kind are copied into the lambda. The line is only borrowed for this
        // call, while the lambda may run later on the main thread.
        const auto tell = [text = line.text, stack = line.stack, kind = line.kind] {
            VorlaLoggingController::LogMessageReceived(text, stack, kind);
        };
        if (VorlaSystem::IsMainThread())
            tell();
        else
            VorlaCore::ExecuteOnMainThread(tell);
    });
}

// Without a UI or a screen manager in it the result is an empty queue, and StartGame adds nothing.
// Inactive objects are searched too, because the UI may stay switched off until ShowFirstScreen.
DelayableScheduler::TaskQueue Game::FindScreenManager() {
    if (m_vorlaUI) m_screenManager = m_vorlaUI->FindInChildren<VorlaScreenManager>(Inactive::Include);
    return m_screenManager ? m_screenManager->CreatePreloadTasks() : DelayableScheduler::TaskQueue();
}

// Makes the controller once; a second call leaves the present one alone. As a child of the game
// object it is kept across scenes together with it.
void Game::MakeGamepadController() {
    if (m_gameController) return;
    m_gameController = &Object::Create("GamepadController", {.parent = &GetObject()}).Add<GamepadController>();
}

void Game::AddCurrencies() {
    // The word class is needed: inside Game the plain name Currency means the method that is
    // called on the right.
    class Currency& currency = *Currency();
    const auto& trucks = TruckLibrary()->Trucks();
    // The three shared currencies are added again for each truck. With 4 trucks AddCurrency is
    // called 16 times, 12 of them for the shared names, so it has to bear a name it already knows.
    for (const Ref<Truck>& truck : trucks) {
        currency.AddCurrency(truck->CurrencyName());
        for (const auto shared : {currency.k_premium, currency.k_prestige, currency.k_workshop})
            currency.AddCurrency(shared);
    }
}

void Game::AddLeaderboards() {
    // Each stage gets a board of its own. It holds times, so it is sorted from low to high and the
    // fastest comes first.
    for (const Ref<StageInfo>& stage : SetLibrary()->Stages()) {
        VorlaSocial::AddLeaderboard(stage->m_leaderboardName, UserScope::Global, TimeScope::AllTime, 1, 10,
                                    EScoreFormatType::k_eElapsedTimeHun, EScoreSortOrder::k_eLowToHigh,
                                    ESocialProvider::k_eGooglePlayGameServices);
    }
}

// Chooses the onboarding step for a save that still stands at Start, and leaves any other step
// alone. Progress is looked at before the cohort, so somebody who has already played isn't sent
// into the introduction.
void Game::SetUpSave() {
    VorlaPlayerPrefs::SetInt("NumCarsOwned", TruckLibrary()->NumOwnedVehicles());
    Save& save = *SaveManager::Current();
    if (save.m_onboardingStep != OnBoardingStep::Start) return;
    if (save.HasProgress()) {  // only a newer version knows that step
        save.m_onboardingStep = OnBoardingStep::Complete;
        return;
    }
    if (Player::IsInIntroLevelCohort()) {
        save.m_onboardingStep = OnBoardingStep::Intro;
        return;
    }
    save.m_onboardingStep = OnBoardingStep::Upgrade;
    // The same name is the fallback of Player::LastLoadedTruck. On a fresh save LoadFirstTruck
    // therefore picks a truck that has just been unlocked.
    TruckLibrary()->GetTruck("Micro")->Unlock();
}

// In the introduction the truck is fixed, and the true makes LoadTruck note it as the last loaded
// one. Otherwise the last truck is loaded only if there is neither a level nor a loaded truck yet,
// so that what is already there isn't replaced.
void Game::LoadFirstTruck() {
    if (SaveManager::Current()->m_onboardingStep == OnBoardingStep::Intro)
        Player()->LoadTruck("Supercar", true);
    else if (!m_level && !Player()->LoadedTruck())
        Player()->LoadLastLoadedTruck();
}

// Loads the introduction's stage or the last one. If that fails, the first stage of the library is
// loaded instead, and this second attempt has no fallback of its own.
void Game::LoadFirstStage() {
    const bool isIntro = SaveManager::Current()->m_onboardingStep == OnBoardingStep::Intro;
    DelayableScheduler::TaskQueue queue =
        CreateLoadStageTasks(isIntro ? IntroStage() : LastLoadedStage(), false, false);
    // Must be set before ExecuteNow, which does the whole load within this call. A handler added
    // afterwards would come too late.
    queue.OnFailure([this] { CreateLoadStageTasks(SetLibrary()->Stages().front().Get(), false, true).ExecuteNow(); });
    queue.ExecuteNow();
}

void Game::StartCampaigns() {
    VorlaCampaigns& campaigns = *VorlaCampaigns::Create();
    // Reads the identifier anew at each call, so a change of consent passes on the present value
    // and not the one from the start.
    const auto tellId = [&] { campaigns.SetUserAdvertisingID(VorlaCore::AdvertisingIdentifierWithFallback()); };
    tellId();
    // Who refuses later is heard at once.
    campaigns.GetObject().Add<PrivacyConsent>().OnUpdated.Add(&campaigns, [tellId](const auto&...) { tellId(); });
    // The identifier was handed over above, so the first request already finds it.
    campaigns.StartGettingCampaigns();
    campaigns.CampaignsUpdated.Add(&TellOfUnseenCampaigns);
    // Campaigns that were known before the listener was added may not be announced again, so they
    // are looked at once by hand.
    TellOfUnseenCampaigns(campaigns.AllCampaigns());
}

// The first case that fits decides: a change of save or a stage just won, then a truck just won,
// then an unfinished introduction, then the main menu. The UI is switched on first, so that there
// is something to receive the screen events.
void Game::ShowFirstScreen() {
    if (m_vorlaUI) m_vorlaUI->SetActive(true);
    const bool isLinked = LoginManager() && LoginManager()->IsAssociated(ESocialProvider::k_eFacebook);
    // Session 11 leaves 1 and asks, session 12 leaves 2 and doesn't. The answer is used only by
    // the main menu below; if another screen comes first, this session passes without the
    // question.
    const bool asksForFacebook = !isLinked && AnalyticsCollector::NumSessions() % k_sessionsBetweenFacebookPrompts == 1;

    EventRouter& events = EventRouter::Global();
    // Whoever ended the game on his results hasn't seen yet which stage he has won.
    if (OtherSave::HasJustCome() || SetLibrary()->GetPendingStageUnlock()) {
        events.RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);  // where "back" leads
        events.RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::LevelSelect);
    } else if (TruckLibrary()->GetPendingTruckUnlock()) {
        // Unlike the case above, no main screen is sent ahead of this one.
        events.RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::VehicleSelect);
    } else if (m_level && SaveManager::Current()->m_onboardingStep < OnBoardingStep::Pedals3Pending) {
        // Steps are compared by their order in the enum, so a new step has to be put in its proper
        // place there. Without a level there is nothing to race on, and the main menu is taken.
        events.RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::RaceScreen);
    } else {
        UIMainMenuData data;
        data.m_isFacebookPopupShowing = asksForFacebook;
        events.RouteEvent(VorlaUIEventCode::GoToScreen,
                          Payload(EventPayloadGoToScreen{ScreenNames::MainScreen, Payload(data), true}));
    }
    // Comes after the screen event in every case, whichever screen was chosen.
    ShowTermsOfServicePopups(false);
}

// Without a login manager the game goes on unlinked. The log learns the host first, so it knows
// the server before the login begins.
void Game::StartLogin() {
    if (!m_backendLogin) return;
    VorlaLoggingController::Get().SetServerEnvironment(m_backendLogin->Host());
    m_backendLogin->StartLogin();
}

// --- What follows from the boot events

void Game::OnGameInitialized() {
    const AgeGroup age = Player::AgeLevel();
    const bool isUnderAge = age < AgeGroup::AgeGroup3;
    // Who was a child before keeps what a parent has allowed.
    if (!isUnderAge || !HighwayManager()->IsUnderAge()) HighwayManager()->SetIsUnderAge(isUnderAge);
    if (AnalyticsCollector::NumSessions() <= 1) AnalyticsCollector::Get()->AgeGateComplete(EnumName(age));
    // Once the profile has been synchronised the server time is fetched again, whether or not the
    // synchronisation succeeded.
    if (ICloudProfileManager::Exists())
        ICloudProfileManager::Get()->Synchronised.Add(this, [this](bool) { ResyncServerTime(); });
}

// The id is read once and given to the log, the user details and the analytics, so all three speak
// of the same user.
void Game::SetUpSystems() {
    const std::string id = VorlaBackend::UserId();
    VorlaLoggingController::Get().SetUserID(id);
    UserDetails::SetId(id);
    VorlaAnalytics::SetUserID(id);
    // Asks only for a player who has a KWS id and whose permission isn't known yet.
    if (!Player::KwsUserId().empty() && !HighwayManager()->m_hasParentalPermission) {
        VorlaBackend_KWS::CheckKwsPermissions(true);
    }
}

// --- The phone

void Game::OnPause(bool isPaused) {
    ReportGameExitedSuccessfully(isPaused);  // a phone may end a paused game without another word
    // On return from a pause the server time is fetched again, but only after a login has synced.
    if (!isPaused && LoginManager() && LoginManager()->HasSynced()) ResyncServerTime();
}

// Losing the focus reports a good end and gaining it takes that back, just as with a pause. An end
// without such a report is therefore one that came while the game was in front.
void Game::OnFocus(bool hasFocus) {
    if (TheHost().isAndroid) ReportGameExitedSuccessfully(!hasFocus);
}

void Game::OnDestroy() { ReportGameExitedSuccessfully(true); }

// --- Links to social accounts

void Game::Associate(ESocialProvider provider) {
    // The popup is closed right after the request, without waiting for its result, and also when
    // there is no login manager.
    if (LoginManager()) LoginManager()->Associate(provider, "");
    OnFacebookLoginCancelled();
}
// Associate calls this for any provider, so linking an Apple account closes the popup too.
void Game::OnFacebookLoginCancelled() { EventRouter::Global().RouteEvent(UIMainMenuEvents::FacebookPopupClosed); }
void Game::AppleLoginAndAssociate() { Associate(ESocialProvider::k_eApple); }
void Game::FacebookLoginAndAssociate() { Associate(ESocialProvider::k_eFacebook); }
