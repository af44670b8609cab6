/*
 * Finds the settings for a support provider in data/support.json and hands them over together with
 * a function that makes its strategy. The entry is chosen by provider name, platform and build,
 * then copied out of the file's data. One strategy only writes its calls to the log; the other
 * passes them on to the phone's SupportDesk, with a configuration map built anew for each page it
 * opens. Initialize has to come before the calls that reach the desk, since it is what fetches the
 * desk.
 */
#include "platform/support/SupportProviders.h"

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/Resources.h"
#include "foundation/PerRun.h"
#include "phone/Phone.h"
#include "phone/SupportDesk.h"
#include "platform/logging/VorlaLog.h"

namespace {

// One list for each kind of settings, so that entries are read with their full derived type. The
// pointer to member given to the loader picks the list.
struct SupportSettings {
    std::vector<DefaultSupportConfiguration> m_default;
    std::vector<HelpShiftSupportConfiguration> m_helpshift;
    FIELDS(m_default, m_helpshift)
};

// Reads the file again at each call and copies the chosen entry into a shared pointer of its own,
// because `settings`, and with it every pointer in `all`, ends with this function. Null when no
// entry fits.
template <class T>
std::shared_ptr<SupportProviderConfiguration> TryLoadSettingsForConfiguration(std::vector<T> SupportSettings::*kind,
                                                                              const std::string& providerName) {
    SupportSettings settings;
    Guarded("the settings of the support desk", nullptr, [&] {
        const std::string file = AssetFolder() + "/data/support.json";
        // When ReadFile gives nothing, "{}" is parsed instead: an object that names neither list,
        // so there is nothing to choose from.
        ReadContentJson(TypeOf<SupportSettings>(), &settings, ReadFile(file).value_or("{}"), file);
    });
    std::vector<const SupportProviderConfiguration*> all;
    for (const T& one : settings.*kind) all.push_back(&one);
    const SupportProviderConfiguration* chosen = ChooseSupportSettings(all, providerName);
    // The cast down holds because `all` was filled from a list of T alone, and the chooser returns
    // one of those pointers or null. Copying as T keeps the derived fields, which a copy of the
    // base would cut off.
    return chosen ? std::make_shared<T>(static_cast<const T&>(*chosen)) : nullptr;
}

}  // namespace

const SupportProviderConfiguration* ChooseSupportSettings(const std::vector<const SupportProviderConfiguration*>& all,
                                                          const std::string& providerName) {
    const bool isEditor = TheHost().kind == HostKind::Editor;
    // The editor is asked about first and so wins over isAndroid. A host that is neither looks for
    // Any.
    const auto platform = isEditor              ? SupportProviderConfiguration::PlatformType::Editor
                          : TheHost().isAndroid ? SupportProviderConfiguration::PlatformType::Android
                                                : SupportProviderConfiguration::PlatformType::Any;
    // Pairs in falling order of preference. On Android, with the entries Any/Any and then
    // Android/Any, the first pair finds nothing and the second takes the later entry. An entry for
    // Any and Release is taken only where `platform` itself is Any.
    const std::pair<SupportProviderConfiguration::PlatformType, SupportProviderConfiguration::BuildType> wanted[] = {
        {platform, SupportProviderConfiguration::BuildType::Release},
        {platform, SupportProviderConfiguration::BuildType::Any},
        {SupportProviderConfiguration::PlatformType::Any, SupportProviderConfiguration::BuildType::Any},
    };
    // The wishes form the outer loop, so a better pair beats an earlier place in the list. Among
    // entries that fit the same pair, the first one wins.
    for (const auto& [wantedPlatform, wantedBuild] : wanted) {
        for (const SupportProviderConfiguration* one : all) {
            if (one->ProviderName == providerName && one->Platform == wantedPlatform &&
                one->BuildConfiguration == wantedBuild)
                return one;
        }
    }
    return nullptr;
}

// The configuration is null here when the file has no fitting entry;
// DefaultSupportStrategy::Initialize allows for that.
SupportProvider DefaultSupportProvider() {
    return {"DefaultSupport", [] { return std::make_unique<DefaultSupportStrategy>(); },
            TryLoadSettingsForConfiguration(&SupportSettings::m_default, "DefaultSupport")};
}
SupportProvider HelpShiftSupportProvider(bool isForChild) {
    auto settings = TryLoadSettingsForConfiguration(&SupportSettings::m_helpshift, "HelpshiftSupport");
    // Without a fitting entry the defaults of the type are used, so the configuration is not null
    // and the flag below has somewhere to go.
    if (!settings) settings = std::make_shared<HelpShiftSupportConfiguration>();
    // This can only turn the mode on: with isForChild false, what the settings say stays. The cast
    // holds because the object came from m_helpshift or was made just above.
    if (isForChild) static_cast<HelpShiftSupportConfiguration&>(*settings).EnableCOPPAMode = true;
    return {"HelpshiftSupport", [] { return std::make_unique<HelpshiftSupportStrategy>(); }, settings};
}

// --- For editors

namespace {
void Note(const std::string& call) { VorlaLog::Get()->Log("VorlaSupport - Editor Provider :: ", call); }
}  // namespace

void DefaultSupportStrategy::Initialize(const SupportProviderConfiguration* settings) {
    Note("Provider Name : " + (settings ? settings->ProviderName : ""));
}
void DefaultSupportStrategy::SetUserId(const std::string& userId) { Note("User ID : " + userId); }
void DefaultSupportStrategy::RegisterPushToken(const std::string&) { Note("RegisterPushToken"); }
void DefaultSupportStrategy::HandleFcmPushNotification(const std::map<std::string, std::string>&) {
    Note("HandleFCMNotifiation");
}
void DefaultSupportStrategy::Login(const std::string&, const std::string&, const std::string&) { Note("Login"); }
void DefaultSupportStrategy::ShowFAQ() { Note("Show FAQ"); }
void DefaultSupportStrategy::ShowFAQSection(const std::string&) { Note("Show FAQ Section"); }
void DefaultSupportStrategy::ShowFAQQuestion(const std::string&) { Note("Show FAQ Question"); }
void DefaultSupportStrategy::ShowConversation() { Note("Show Conversation"); }
void DefaultSupportStrategy::ShowPrefilledConversation(const std::string&) { Note("Show Prefilled Conversation"); }
void DefaultSupportStrategy::LeaveBreadcrumb(const std::string&) { Note("Leave Breadcrumb"); }

// --- The desk

namespace {

// Whether there is something to show; else says what was forgotten.
bool IsGiven(const std::string& text, const char* problem) {
    if (text.empty()) VorlaLog::Get()->LogError("VorlaSupport - Helpshift Provider :: ", problem);
    return !text.empty();
}

// The desk's configuration carries its switches as the texts "yes" and "no", not as booleans.
const char* YesNo(bool isOn) { return isOn ? "yes" : "no"; }

}  // namespace

// One event shared by all instances, so listeners can be added before a strategy exists. They get
// both arguments by reference and fill them in place.
Multicast<ValueMap&, std::vector<std::string>&>& HelpshiftSupportStrategy::UpdateMetadata() {
    static constexpr PerRun<Multicast<ValueMap&, std::vector<std::string>&>, HelpshiftSupportStrategy> g_event{};
    return *g_event;
}

// Runs at Install as well as for each page, so the listeners of UpdateMetadata are also called
// once before anything is shown.
ValueMap HelpshiftSupportStrategy::InstallConfiguration() const {
    // The orientation goes out as its number: -1 for Default, 0 for Landscape, 1 for Portrait.
    ValueMap all{{"callbackObject", "VorlaSupport"},
                 {"screenOrientation", static_cast<int32_t>(m_configuration.ProviderOrientation)},
                 {"disableEntryExitAnimations", "no"},
                 {"enableInboxPolling", "no"},
                 {"enableInAppNotification", YesNo(m_configuration.AllowRemoteNotifications)},
                 {"enableDefaultFallbackLanguage", "yes"},
                 {"enableLogging", YesNo(m_configuration.VerboseLogging)}};
    // With the mode off, these keys are left out rather than sent as "no".
    if (m_configuration.EnableCOPPAMode) {
        all["fullPrivacy"] = "yes";
        all["enableContactUs"] = "no";
    }
    // This asks the chosen settings entry, not the host: an Any entry that was picked on an
    // Android phone sends no icons.
    if (m_configuration.Platform == SupportProviderConfiguration::PlatformType::Android) {
        if (!m_configuration.m_notificationIcon.empty()) all["notificationIcon"] = m_configuration.m_notificationIcon;
        if (!m_configuration.m_largeNotificationIcon.empty())
            all["largeNotificationIcon"] = m_configuration.m_largeNotificationIcon;
    }
    ValueMap metadata;
    std::vector<std::string> tags;
    UpdateMetadata()(metadata, tags);
    // Added only when a listener gave something, so the desk gets no empty lists.
    if (!tags.empty()) all["tags"] = ToValue(tags);
    if (!metadata.IsEmpty()) all["customMetadata"] = metadata;
    return all;
}

void HelpshiftSupportStrategy::Initialize(const SupportProviderConfiguration* settings) {
    // The cast gives null for null settings and for settings of another kind; m_configuration then
    // keeps its defaults. This has to come before Install, whose arguments are all made from it.
    if (const auto* ours = dynamic_cast<const HelpShiftSupportConfiguration*>(settings)) m_configuration = *ours;
    m_desk = &World::Current().Service<Phone>().Get<SupportDesk>();
    m_desk->Install(m_configuration.HelpShiftAppId, m_configuration.HelpShiftDomain, InstallConfiguration());
}

void HelpshiftSupportStrategy::SetUserId(const std::string& userId) { m_desk->Login({{"userId", userId}}); }

void HelpshiftSupportStrategy::Login(const std::string& userId, const std::string& userName, const std::string& email) {
    const bool isComplete = !userId.empty() && !userName.empty() && !email.empty();
    // All three are needed. With "42", a name and an empty email, isComplete is false, so IsGiven
    // sees "", logs the problem once and the login is left out.
    if (!IsGiven(isComplete ? userId : "", "Missing login credentials for Helpshift. User will not be logged in"))
        return;
    m_desk->Login({{"userId", userId}, {"userEmail", email}, {"userName", userName}});
}

void HelpshiftSupportStrategy::RegisterPushToken(const std::string& token) { m_desk->RegisterPushToken(token); }

void HelpshiftSupportStrategy::HandleFcmPushNotification(const std::map<std::string, std::string>& data) {
    const auto origin = data.find("origin");
    // Only messages whose origin is exactly "Helpshift", capital included, are for the desk.
    // Others are dropped without a note.
    if (origin == data.end() || origin->second != "Helpshift") return;
    ValueMap copy;
    for (const auto& [key, value] : data) copy[key] = value;
    m_desk->HandlePushNotification(copy);
}

void HelpshiftSupportStrategy::ShowFAQ() { m_desk->ShowFAQs(InstallConfiguration()); }
void HelpshiftSupportStrategy::ShowFAQSection(const std::string& section) {
    if (IsGiven(section, "FAQ section called without providing a section"))
        m_desk->ShowFAQSection(section, InstallConfiguration());
}
void HelpshiftSupportStrategy::ShowFAQQuestion(const std::string& question) {
    if (IsGiven(question, "FAQ Question called without providing a question"))
        m_desk->ShowSingleFAQ(question, InstallConfiguration());
}
void HelpshiftSupportStrategy::ShowConversation() { m_desk->ShowConversation(InstallConfiguration()); }
void HelpshiftSupportStrategy::ShowPrefilledConversation(const std::string& prefillText) {
    if (!IsGiven(prefillText, "Prefilled Conversation called without providing a Prefilled Conversation")) return;
    // The text goes into a map made for this one call, so the next conversation opens without it.
    ValueMap configuration = InstallConfiguration();
    configuration["conversationPrefillText"] = prefillText;
    m_desk->ShowConversation(configuration);
}
void HelpshiftSupportStrategy::LeaveBreadcrumb(const std::string& text) { m_desk->LeaveBreadcrumb(text); }
