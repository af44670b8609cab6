// The platform's log: what each provider writes at each threshold.
#include <stdexcept>

#include "engine/ui/UIControls.h"
#include "platform/core/AppSettings.h"
#include "platform/core/UserDetails.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLog.h"
#include "tools/testapp/TestApp.h"

namespace VorlaPlatform::Testing {

// Sets up logging with two providers, describes the session to it, and sends test entries to the
// provider picked in a dropdown. OnWake has to enable the providers before it fills the dropdown,
// because Provider() turns the chosen index back into an entry of the log's list. A change in
// either dropdown sets the threshold of the picked provider, and the four log methods address that
// provider alone.
class LogTesting : public Component {
public:
    void OnWake() override {
        VorlaCore::Create();
        GetObject().Add<UserDetails>();
        VorlaLog& log = *VorlaLog::Create();
        log.EnableProvider(std::make_shared<ConsoleStrategy>(), LoggingThreshold::Recommended);
        // Starts at the log's global threshold, while the console has a fixed one.
        log.EnableProvider(std::make_shared<RapidSevenStrategy>(), log.GetGlobalLoggingThreshold(),
                           AppSettings::Get().m_logToken);

        const std::string version = VorlaCore::GetBundleVersion(), dataVersion = "v1.0", environment = "Development",
                          platform = "Android";
        log.SetAppVersion(version);
        log.SetDataVersion(dataVersion);
        log.SetServerEnvironment(environment);
        log.SetPlatform(platform);
        if (UserDetails::HasUserId()) log.SetUserId(UserDetails::UserId());
        log.SetAdditionalData();
        // With version 1.2 and no user id this reads "1.2, v1.0, Development, Android, Not Set".
        m_details->SetText(version + ", " + dataVersion + ", " + environment + ", " + platform + ", " +
                           (UserDetails::HasUserId() ? UserDetails::UserId() : "Not Set"));

        std::vector<std::string> providers;
        // The names keep the order of Providers(), which Provider() relies on.
        for (const auto& [name, provider] : log.Providers()) providers.push_back(name);
        m_provider->SetOptions(providers);
        m_threshold->SetOptions(NamesOf<LoggingThreshold>());
        // Provider() reads the provider dropdown, so its options must be set by now. The handlers
        // are added only below, so this first value isn't written back to the log.
        m_threshold->SetValue(static_cast<int>(Provider()->GetLoggingThreshold()));
        for (const auto& choice : {m_provider, m_threshold})
            choice->m_onValueChanged.Add([this] { UpdateThreshold(); });
    }

    void Log() {
        VorlaLog::Get()->Log("VorlaLog Test App - Log: ", "This is a test log sent from the test app", Provider());
    }
    void LogWarning() {
        VorlaLog::Get()->LogWarning(
            "VorlaLog Test App - Log Warning: ", "This is a test log warning sent from the test app", Provider());
    }
    void LogError() {
        VorlaLog::Get()->LogError("VorlaLog Test App - Log Error: ", "This is a test log error sent from the test app",
                                  Provider());
    }
    void LogException() {
        // The exception is only built and passed on, not thrown.
        VorlaLog::Get()->LogException(std::runtime_error("VorlaLog Test App - Log Exception: This is a test log "
                                                         "Exception sent from the test app"),
                                      Provider());
    }

    Ref<UIDropdown> m_provider, m_threshold;
    Ref<UIText> m_details;
    FIELDS_AFTER(Component, m_provider, m_threshold, m_details)
    METHODS(Log, LogWarning, LogError, LogException)

private:
    // Index 1 gives the second entry of Providers(). If that list changed its order after OnWake,
    // the index would pick a provider other than the one on show.
    VorlaLog::Provider Provider() const { return VorlaLog::Get()->Providers().begin()[m_provider->GetValue()].second; }
    // Both dropdowns call this, so picking another provider also gives it the threshold on show.
    void UpdateThreshold() {
        VorlaLog::Get()->UpdateProviderLoggingThreshold(Provider(),
                                                        static_cast<LoggingThreshold>(m_threshold->GetValue()));
    }
};

COMPONENT(LogTesting)

}  // namespace VorlaPlatform::Testing
