/*
 * Starts the billboard network when it is enabled, isn't running yet and has a key and an id, and
 * turns its callbacks into log lines and events. The enabled flag comes from a remote test value
 * in OnWake and can be changed by SetAnzuState. Network() looks the service up for each call,
 * while m_anzuInstance refers to the player component that StartAnzu adds.
 */
#include "platform/ads/VorlaBillboards.h"

#include "phone/Phone.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/AppSettings.h"
#include "platform/core/VorlaCore.h"

COMPONENT(VorlaBillboards)

void VorlaBillboards::OnWake() { m_anzuEnabled = VorlaAnalytics::GetABTestAttributeBool("AnzuEnabled", true); }

void VorlaBillboards::OnEnable() {
    const auto line = [this](const char* what) {
        return [this, what](const std::string& channel) { Tell(what + channel); };
    };
    Network().Listen({.impression =
                          [this](const std::string& channel) {
                              Tell("Got Impression on " + channel);
                              ImpressionReceived();
                          },
                      .channelEmpty =
                          [this](const std::string& channel) {
                              Tell("Empty channel on " + channel);
                              ChannelEmpty(channel);
                          },
                      .playbackStarted = line("Playback started on "),
                      .playbackComplete =
                          [this](const std::string& channel) {
                              Tell("Playback complete on " + channel);
                              PlaybackComplete();
                          },
                      .ready = [this] { Tell("Anzu Initialized"); },
                      .configurationError = line("Anzu did not start properly - ")});
}
// An empty set replaces the callbacks, which hold this and must not be called once the component
// is gone.
void VorlaBillboards::OnDisable() { Network().Listen({}); }

void VorlaBillboards::Initialize(bool hasConsent) {
    // Kept in a field so that a later start by SetAnzuState uses it as well.
    m_hasConsent = hasConsent;
    StartAnzu();
}

void VorlaBillboards::StartAnzu() {
    if (!m_anzuEnabled || AnzuIsInitialized()) return;
    const auto refuse = [](const std::string& what) {
        VorlaCore::LogError("VorlaBillboards: Anzu " + what + " does not exist. The boards stay plain.");
    };
    const std::string& key = AppKeyAndroid.empty() ? AppSettings::Get().m_billboardKey : AppKeyAndroid;
    const std::string id = AppId.empty() ? VorlaCore::GetBundleIdentifier() : AppId;
    if (key.empty()) return refuse("AppKey");
    if (id.empty()) return refuse("AppId");
    // Consent goes in before Start. The checks of key and id stand above both, so a refused start
    // adds no player.
    Network().SetConsent(m_hasConsent);
    // Added disabled and enabled only after Start, so that the player isn't active before the
    // network was told to start.
    m_anzuInstance = &GetObject().AddDisabled<BillboardPlayer>();
    Network().Start({.appKey = key, .appId = id});
    m_anzuInstance->SetEnabled(true);
}

bool VorlaBillboards::AnzuIsInitialized() const { return Network().IsRunning(); }

void VorlaBillboards::SetAnzuState(bool isEnabled) {
    // Set first, because StartAnzu returns at once while it is false.
    m_anzuEnabled = isEnabled;
    if (!isEnabled) {
        if (m_anzuInstance) DestroyNow(m_anzuInstance.Get());
        return;
    }
    if (AnzuIsInitialized()) return;
    StartAnzu();
    AnzuReinitialized();
}

void VorlaBillboards::SetAnzuDebuggerState(bool isEnabled) {
    // Only kept and announced; the network itself isn't told here.
    m_anzuDebuggerEnabled = isEnabled;
    AnzuDebuggerToggled(isEnabled);
}
void VorlaBillboards::SetMenuMode(bool isEnabled) {
    if (m_anzuInstance) Network().SetMenuMode(isEnabled);
}
bool VorlaBillboards::GetMenuMode() const { return m_anzuInstance && Network().MenuMode(); }

BillboardNetwork& VorlaBillboards::Network() const { return GetWorld().Service<Phone>().Get<BillboardNetwork>(); }
void VorlaBillboards::Tell(const std::string& line) const {
    if (m_debugLogs) VorlaCore::Log("VorlaBillboards: " + line);
}
