// The first of the test screens: which services run, and with whom.
#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/Template.h"
#include "engine/ui/UIControls.h"
#include "foundation/PerRun.h"
#include "platform/analytics/AnalyticsProviders.h"
#include "platform/consent/AppTrackingAuthorization.h"
#include "platform/core/VorlaCore.h"
#include "platform/support/SupportProviders.h"
#include "platform/support/VorlaSupport.h"
#include "ui/framework/VorlaText.h"

namespace VorlaPlatform {

namespace {

// Both halves of the screen ask for it, and it shall come once.
void OpenTestScreens() {
    // Holds the load last started. While it is under way a second call does nothing; once it is
    // done it counts as none, so coming back later loads the scene again.
    static constexpr PerRun<std::shared_ptr<World::SceneLoad>, struct TestScreensTag> load{};
    if (!*load || load.Get()->isDone) load = LoadSceneFile("VorlaPlatform");
}

// Services outlive their scene. Whoever comes back here chooses anew, which they allow only once.
template <class T>
T& MakeAnew() {
    // The old service has to be gone before Create is called, so it is destroyed at once. Any
    // reference to the former service must not be used after this.
    if (T::Exists()) DestroyNow(&T::Get()->GetObject());
    return *T::Create();
}

}  // namespace

// Chooses the analytics services.
class Boot : public Component {
public:
    void OnWake() override {
        VorlaText::SetLocalisationSystem([](const std::string& key) { return VorlaCore::Localise(key); },
                                         [](const std::string& key) { return VorlaCore::LocaliseKeyExists(key); });
    }
    // Runs the handler once by hand, so that the button agrees with the toggle before anyone has
    // touched it.
    void OnStart() override { OnToggleChanged(); }
    // The button for starting attribution by hand is there only while the automatic start is off,
    // so the screen offers one way or the other.
    void OnToggleChanged() { m_startAttribution->GetObject().SetActive(!m_enableAutoAttribution->IsOn()); }

    void StartAnalytics() {
        VorlaCore::Create();
        // Where no permission is needed, the services start within this call. Otherwise they wait
        // for the player's answer, and they start whatever that answer is: the status is only
        // logged.
        if (!AppTrackingAuthorization::IsAppTrackingPermissionRequired()) return InitializeVorlaAnalytics();
        LogInfo("apptracking requested");
        AppTrackingAuthorization::RequestAppTrackingAuthorization(
            [self = Ref<Boot>(this)](AppTrackingAuthorization::Status status) {
                LogInfo("App Tracking status = " + EnumName(status));
                // The answer may come when this component is already gone. That is why a Ref is
                // captured and tested instead of a plain this.
                if (self) self->InitializeVorlaAnalytics();
            });
    }

    // By hand, it needs the services first.
    void InitAttribution() {
        StartAnalytics();
        VorlaAnalytics::Get()->InitAttribution();
        VorlaAnalytics::Get()->StartAttributionSession();
    }

    Ref<UIToggle> m_enableAmplitude, m_enableAppsflyerAnalytics, m_enableFirebaseAnalytics, m_enableFirebaseCrashlytics,
        m_enableLogger, m_enableVorlaSupport, m_enableAppsflyerAttribution, m_enableAutoAttribution,
        m_enableLogStoreAnalytics;
    Ref<UIButton> m_startAttribution;
    FIELDS_AFTER(Component, m_enableAmplitude, m_enableAppsflyerAnalytics, m_enableFirebaseAnalytics,
                 m_enableFirebaseCrashlytics, m_enableLogger, m_enableVorlaSupport, m_enableAppsflyerAttribution,
                 m_enableAutoAttribution, m_enableLogStoreAnalytics, m_startAttribution)
    METHODS(StartAnalytics, InitAttribution, OnToggleChanged)

private:
    void InitializeVorlaAnalytics() {
        // Views are enough here, since all the names added below are string literals, which last
        // as long as the program.
        std::vector<std::string_view> services;
        const auto add = [&](const Ref<UIToggle>& toggle, std::string_view service) {
            if (toggle->IsOn()) services.push_back(service);
        };
        add(m_enableAmplitude, "AmplitudeAnalytics");
        add(m_enableAppsflyerAnalytics, "AppsflyerAnalytics");
        add(m_enableFirebaseAnalytics, "FirebaseAnalytics");
        add(m_enableFirebaseCrashlytics, "FirebaseCrashyltics");
        add(m_enableLogger, "EditorAnalyticsProvider");
        add(m_enableVorlaSupport, "VorlaSupportAnalytics");
        // The services must be running before the test scene opens, because components such as
        // Attribution look for them as they wake. With the attribution toggle off the provider is
        // null, though the automatic start is still passed on as its own toggle has it.
        MakeAnew<VorlaAnalytics>().Init(
            {.Modules = AnalyticsModules(services),
             .AttributionProvider = m_enableAppsflyerAttribution->IsOn() ? MakeAttributionProvider() : nullptr,
             .AutoInitializeAttribution = m_enableAutoAttribution->IsOn(),
             .TryLogStoreAnalytics = m_enableLogStoreAnalytics->IsOn()});
        // Hides this object while the next scene is still loading, so its controls can't be used
        // in the meantime.
        GetObject().SetActive(false);
        OpenTestScreens();
    }
};

// Chooses who answers for the support desk.
class SupportBoot : public Component {
public:
    void OnWake() override { VorlaCore::Create(); }

    void OnHelpShiftToggle(bool isOn) { UpdateToggles(isOn, m_enableEditor); }
    void OnEditorToggle(bool isOn) { UpdateToggles(isOn, m_enableHelpShift); }

    void StartSupport() {
        // The desk is used only if all three hold: the host isn't the editor, the editor toggle is
        // off and the HelpShift toggle is on. In every other case, with both toggles off for
        // instance, the default provider answers.
        const bool isDesk = TheHost().kind != HostKind::Editor && !m_enableEditor->IsOn() && m_enableHelpShift->IsOn();
        MakeAnew<VorlaSupport>().Initialize({.SupportProvider = std::make_shared<SupportProvider>(
                                                 isDesk ? HelpShiftSupportProvider() : DefaultSupportProvider()),
                                             .VerboseLogging = VorlaCore::IsDevelopmentBuild});
        // Comes after Initialize, which gives the service the provider that the login is meant
        // for.
        VorlaSupport::Login("VorlaPlatformTestUserId", "MyNameIsVorla", "tester@example.com");
        OpenTestScreens();
    }

    Ref<UIToggle> m_enableHelpShift, m_enableEditor;
    FIELDS_AFTER(Component, m_enableHelpShift, m_enableEditor)
    METHODS(OnHelpShiftToggle, OnEditorToggle, StartSupport)

private:
    static void UpdateToggles(bool isOn, const Ref<UIToggle>& other) {
        // Only switching on has an effect. When HelpShift goes on, the editor toggle is set to
        // off, and its own handler, if called, gets false and stops there, so the two can't keep
        // setting each other. Both may be off at once.
        if (isOn) other->SetIsOn(false);
    }
};

COMPONENT(Boot)
COMPONENT(SupportBoot)

}  // namespace VorlaPlatform
