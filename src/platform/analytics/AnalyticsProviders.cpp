/*
 * Builds the list of analytics modules for this run. AnalyticsModules picks the provider names by
 * host, reads the settings from data/analytics.json and pairs each wanted strategy with a copy of
 * the settings that suit it best. ChooseSettings decides which those are, by name, platform and
 * build. A module holds a function that makes the strategy, so none exists until that function is
 * called.
 */
#include "platform/analytics/AnalyticsProviders.h"

#include <algorithm>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/Resources.h"
#include "platform/analytics/AmplitudeAnalyticsStrategy.h"
#include "platform/analytics/AppsflyerAnalyticsStrategy.h"
#include "platform/analytics/FirebaseAnalyticsStrategy.h"
#include "platform/analytics/FirebaseCrashlyticsStrategy.h"
#include "platform/analytics/SmallAnalyticsStrategies.h"
#include "platform/core/AppSettings.h"

namespace {

using Settings = AnalyticsProviderConfiguration;

AnalyticsSettings ReadSettings() {
    AnalyticsSettings settings;
    Guarded("the settings of analytics", nullptr, [&] {
        const std::string file = AssetFolder() + "/data/analytics.json";
        // A file that can't be read counts as an empty object.
        ReadContentJson(TypeOf<AnalyticsSettings>(), &settings, ReadFile(file).value_or("{}"), file);
    });
    // The keys are set after the reading, so they replace whatever the file says.
    for (auto& one : settings.m_amplitude) one.ApiKey = AppSettings::Get().m_productAnalyticsKey;
    for (auto& one : settings.m_appsflyer) one.DevKey = AppSettings::Get().m_attributionKey;
    return settings;
}

// Those that are a T: a more special one will do, too.
template <class T>
std::shared_ptr<Settings> FindSettings(const AnalyticsSettings& settings, const std::string& providerName) {
    std::vector<const Settings*> all;
    const auto add = [&](const auto& list) {
        for (const Settings& one : list) {
            // With the base type as T the cast lets entries of all lists through; with a derived T
            // only those of its kind.
            if (dynamic_cast<const T*>(&one)) all.push_back(&one);
        }
    };
    add(settings.m_plain);
    add(settings.m_amplitude);
    add(settings.m_appsflyer);
    add(settings.m_crashlytics);
    add(settings.m_editor);
    const auto* chosen = dynamic_cast<const T*>(ChooseSettings(all, providerName));
    // A copy, because the settings it comes from are a local of AnalyticsModules and end with it.
    // Null when nothing fits; the module is made all the same.
    return chosen ? std::make_shared<T>(*chosen) : nullptr;
}

template <class Strategy, class T>
VorlaAnalyticsConfiguration::Module MakeModule(const AnalyticsSettings& settings, const char* providerName) {
    return {[] { return std::make_unique<Strategy>(); }, FindSettings<T>(settings, providerName)};
}

}  // namespace

const Settings* ChooseSettings(const std::vector<const Settings*>& all, const std::string& providerName) {
    const bool isEditor = TheHost().kind == HostKind::Editor;
    const auto platform = isEditor ? Settings::PlatformType::Editor : Settings::PlatformType::Android;
    constexpr auto build = Settings::BuildType::Release;
    // Platform weighs more than build. Outside the editor the order is Android with Release,
    // Android with Any, Any with Release, Any with Any; so an entry for Android and any build
    // beats one for any platform and Release. Among equals the first in the list wins.
    for (const auto wantedPlatform : {platform, Settings::PlatformType::Any}) {
        for (const auto wantedBuild : {build, Settings::BuildType::Any}) {
            for (const Settings* one : all) {
                if (one->ProviderName == providerName && one->Platform == wantedPlatform &&
                    one->BuildConfiguration == wantedBuild)
                    return one;
            }
        }
    }
    LogWarning("No matching configuration not found for " + providerName);
    return nullptr;
}

std::vector<VorlaAnalyticsConfiguration::Module> AnalyticsModules() {
    if (TheHost().kind == HostKind::Editor) return AnalyticsModules({"EditorAnalyticsProvider"});
    // The names must match those in the overload below, which passes over unknown ones in silence.
    return AnalyticsModules({"AmplitudeAnalytics", "AppsflyerAnalytics", "FirebaseAnalytics", "FirebaseCrashyltics",
                             "VorlaSupportAnalytics"});
}

std::vector<VorlaAnalyticsConfiguration::Module> AnalyticsModules(const std::vector<std::string_view>& names) {
    const AnalyticsSettings settings = ReadSettings();
    std::vector<VorlaAnalyticsConfiguration::Module> modules;
    const auto add = [&]<class Strategy, class T = Settings>(const char* name) {
        // The result follows the order of the add calls, not that of names, and a name given twice
        // still makes one module.
        if (std::ranges::count(names, name)) modules.push_back(MakeModule<Strategy, T>(settings, name));
    };
    // The types can't be deduced from the arguments, so they are given by calling operator() by
    // name.
    add.operator()<AmplitudeAnalyticsStrategy, AmplitudeAnalyticsConfiguration>("AmplitudeAnalytics");
    add.operator()<AppsflyerAnalyticsStrategy, AppsflyerAnalyticsConfiguration>("AppsflyerAnalytics");
    add.operator()<FirebaseAnalyticsStrategy>("FirebaseAnalytics");
    add.operator()<FirebaseCrashlyticsStrategy, FirebaseCrashlyticsConfiguration>("FirebaseCrashyltics");
    add.operator()<EditorAnalyticStrategy, EditorProviderConfiguration>("EditorAnalyticsProvider");
    add.operator()<VorlaSupportStrategy>("VorlaSupportAnalytics");
    return modules;
}

std::shared_ptr<IAttributionProvider> MakeAttributionProvider() {
    // Each call makes a new object.
    return std::make_shared<AppsflyerAttributionProvider>();
}
