/*
 * Brings the game from the splash screen to its main scene while a bar shows the progress. Prepare
 * sets up the platform and gives the cloud a short time to answer, then Load fetches the truck's
 * controller and the scene and waits for the start-up tasks. The start event only sets a flag,
 * which Load polls before it fades the screen out and destroys it.
 */
#include "game/shell/UISplashScreen.h"

#include <algorithm>

#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/base/UnknownWords.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"
#include "foundation/DelayableScheduler.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/ResourceManager.h"
#include "game/shell/Save.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/EnginePrefs.h"

COMPONENT(UISplashScreen)
COMPONENT(NavigateVorlaPlatform)

namespace {

constexpr const char* k_controllerKey = "LastVehicleController";

// Parts of the bar: loading the truck, loading the scene, and the rest the start-up list.
constexpr float k_truckShare = 0.1f, k_sceneShare = 0.1f;
constexpr float k_fadeSpeed = 5;             // a second
constexpr double k_longestWaitForCloud = 3;  // s

// Reads the text into a temporary Save, so the one in play is not touched. None means that the
// text could not be read, which differs from a readable save without progress.
std::optional<bool> HasProgress(const std::string& text) {
    Save save;
    const bool isRead = Guarded("a copy of the save", nullptr, [&] {
        const Value value = ParseJson(text);
        if (!value.IsMap()) throw std::runtime_error("it is no JSON object");
        WriteKnown(TypeOf<Save>(), &save, value);
    });
    return isRead ? std::optional(save.HasProgress()) : std::nullopt;
}

}  // namespace

void UISplashScreen::OnWake() {
    SplashScreenData::Current = m_data;
    SplashScreenData::Current->BeginTime = GetWorld().Time().real;
    // Subscribed before OnStart begins the loading, so the flag is kept even if the event comes
    // before Load starts to look at it.
    SubscribeTo(*this, BootCodes::BOOT_GameStarted, [this] { m_gameStarted = true; });
}

void UISplashScreen::OnStart() { StartRoutine(Prepare()); }

void UISplashScreen::OnFrame() {
    if (m_spinner) m_spinner->SetEnabled(false);
    if (m_loadingHint) m_loadingHint->SetEnabled(false);
}

Routine UISplashScreen::Prepare() {
    VorlaCore::Create();
    ICloudProfileManager* cloud = ICloudProfileManager::Create();
    // Both settings are in place before Initialize, so that it can already work with them.
    cloud->m_hasProgress = &HasProgress;
    cloud->m_beginsAnew = std::ranges::count(VorlaCore::GetCommandLineArgs(), "-reset") > 0;
    cloud->Initialize();
    VorlaPlayerPrefs::SetCloudPrefsInstance(cloud);  // before the preferences are first read
    if (cloud->CanUseCloudSave()) {
        // Without an answer the game starts with what is here, and sorts it out once the cloud can be reached.
        const double latest = GetWorld().Time().real + k_longestWaitForCloud;
        co_await Until([&] { return cloud->IsAnswered() || GetWorld().Time().real >= latest; });
    }

    // This object runs the routine and holds the bar, so it has to outlive the change of scene;
    // Load destroys it at the end.
    GetWorld().KeepAcrossScenes(GetObject());
    co_await Load();
}

Routine UISplashScreen::Load() {
    LoadingPriority& priority = GetWorld().Service<ResourceStore>().m_priority;
    // The earlier priority is kept and put back once the scene is loaded, so the raised one covers
    // only the truck and the scene.
    const LoadingPriority before = std::exchange(priority, LoadingPriority::High);

    // Named by those who may be about to start with another truck; nobody does yet.
    const std::string vehicle = EnginePrefs::Get().GetString(k_controllerKey, m_startingVehicle);
    const ResourceManager::OnComplete<TruckController> keepForTruck = [](TruckController* controller) {
        // Without a controller the template and the prewarmed flag stay as they were, and loading
        // goes on with the scene.
        if (!controller) return;
        Truck::m_truckTemplate = controller;
        Truck::m_isControllerPrewarmed = true;
    };
    co_await ResourceManager::LoadResourceAsync<TruckController>(vehicle, false, keepForTruck);

    const auto scene = LoadSceneFile(m_sceneName, true);
    m_fillBar->SetFillAmount(k_truckShare);
    co_await Until([&] { return scene->isDone; });
    m_fillBar->SetFillAmount(k_truckShare + k_sceneShare);
    priority = before;
    co_await FrameEnd();

    const int expected = SplashScreenData::Current->AssumedBootTaskCount;
    while (!m_gameStarted) {
        const int done = DelayableScheduler::Global().TotalTasksProcessed();
        // Guards the division: with no assumed count the bar rests at 0.2 until the game has
        // started. With 50 expected and 25 done it stands at 0.2 + 0.8 * 0.5 = 0.6.
        if (expected > 0) {
            const float share = static_cast<float>(done) / static_cast<float>(expected);
            m_fillBar->SetFillAmount(k_truckShare + k_sceneShare + (1 - k_truckShare - k_sceneShare) * share);
        }
        co_await NextFrame();
    }
    co_await NextFrame();
    // The expected count is only an assumption, so the bar is filled here whatever share it had
    // reached.
    m_fillBar->SetFillAmount(1);

    CanvasGroup& group = *Find<CanvasGroup>();
    while (group.Alpha() > 0) {
        // Goes by real time, at 5 a second: from full alpha the fade takes about 0.2 s, whatever
        // the frame rate.
        group.SetAlpha(group.Alpha() - k_fadeSpeed * static_cast<float>(GetWorld().Time().realDelta));
        co_await NextFrame();
    }
    Destroy(&GetObject());
}

void NavigateVorlaPlatform::NavigateToScene() { LoadSceneFile("VorlaPlatform"); }
