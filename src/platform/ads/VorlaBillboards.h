#pragma once

#include <string>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "phone/BillboardNetwork.h"

// Posters on the boards of the stages: starts the library that hangs them,
// switches it, and passes on what it tells.
class VorlaBillboards : public VorlaSingleton<VorlaBillboards> {
public:
    bool m_debugLogs = false;
    std::string AppKeyAndroid;  // empty: the one of settings.json
    std::string AppKeyIOS;
    std::string AppId;  // empty: the game's own
    FIELDS_AFTER(Component, m_debugLogs, AppKeyAndroid, AppKeyIOS, AppId)

    Multicast<bool> AnzuDebuggerToggled;
    Multicast<> AnzuReinitialized;  // boards show their posters again
    Multicast<> ImpressionReceived, PlaybackComplete;
    Multicast<const std::string& /*channel*/> ChannelEmpty;

    void Initialize(bool hasConsent);
    void StartAnzu();
    bool AnzuIsInitialized() const;
    void SetAnzuState(bool isEnabled);
    void SetAnzuDebuggerState(bool isEnabled);
    bool GetAnzuDebuggerState() const { return m_anzuDebuggerEnabled; }
    void SetMenuMode(bool isEnabled);
    bool GetMenuMode() const;

    void OnWake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    BillboardNetwork& Network() const;
    void Tell(const std::string& line) const;

    Ref<BillboardPlayer> m_anzuInstance;
    bool m_anzuDebuggerEnabled = false, m_hasConsent = false;
    bool m_anzuEnabled = true;  // by remote values
};
