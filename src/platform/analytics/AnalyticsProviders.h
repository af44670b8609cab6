#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/analytics/VorlaAnalytics.h"

// Settings of one analytics service. They stand in assets/data/analytics.json,
// several for one service if phones and releases differ: what fits both this
// platform and this build wins over what fits the platform, then the build, then
// any. Keys for the services are in settings.json.
struct AnalyticsProviderConfiguration {
    MEMBER_ENUM(PlatformType, Android, Any, Editor, iOS)
    MEMBER_ENUM(BuildType, Any, Development, Release)
    virtual ~AnalyticsProviderConfiguration() = default;

    PlatformType Platform = PlatformType::Any;
    BuildType BuildConfiguration = BuildType::Any;
    bool VerboseLogging = false;
    std::string ProviderName;  // whose they are
    FIELDS(Platform, BuildConfiguration, VerboseLogging, ProviderName)
};

struct AmplitudeAnalyticsConfiguration : AnalyticsProviderConfiguration {
    std::string ApiKey;
    FIELDS_AFTER(AnalyticsProviderConfiguration, ApiKey)
};

struct AppsflyerAnalyticsConfiguration : AnalyticsProviderConfiguration {
    std::string DevKey, ApplicationId;
    FIELDS_AFTER(AnalyticsProviderConfiguration, DevKey, ApplicationId)
};

struct FirebaseCrashlyticsConfiguration : AnalyticsProviderConfiguration {
    bool CaptureDebugLogs = true, CaptureWarningLogs = true, CaptureErrorLogs = true;
    bool CaptureExceptions = true, CaptureAnalyticsEvents = true;
    FIELDS_AFTER(AnalyticsProviderConfiguration, CaptureDebugLogs, CaptureWarningLogs, CaptureErrorLogs,
                 CaptureExceptions, CaptureAnalyticsEvents)
};

struct EditorProviderConfiguration : AnalyticsProviderConfiguration {
    bool LogEventsToConsole = false;
    FIELDS_AFTER(AnalyticsProviderConfiguration, LogEventsToConsole)
};

struct AnalyticsSettings {
    std::vector<AnalyticsProviderConfiguration> m_plain;
    std::vector<AmplitudeAnalyticsConfiguration> m_amplitude;
    std::vector<AppsflyerAnalyticsConfiguration> m_appsflyer;
    std::vector<FirebaseCrashlyticsConfiguration> m_crashlytics;
    std::vector<EditorProviderConfiguration> m_editor;
    FIELDS(m_plain, m_amplitude, m_appsflyer, m_crashlytics, m_editor)
};

// Which of several settings count here; null, with a line in the log, when none does.
const AnalyticsProviderConfiguration* ChooseSettings(const std::vector<const AnalyticsProviderConfiguration*>& all,
                                                     const std::string& providerName);

// The services that this device reports to, in the order in which they hear things. A developer's editor has its own.
std::vector<VorlaAnalyticsConfiguration::Module> AnalyticsModules();
// Those of these names, in that same order: "AmplitudeAnalytics".
std::vector<VorlaAnalyticsConfiguration::Module> AnalyticsModules(const std::vector<std::string_view>& names);
std::shared_ptr<IAttributionProvider> MakeAttributionProvider();
