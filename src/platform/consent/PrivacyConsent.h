#pragma once

#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "foundation/Multicast.h"
#include "foundation/PerRun.h"

// The privacy switches of this run: one for each service that processes data
// and each kind of rule. They are kept in memory only and set anew at each start.
//
// A service that must honour them adds this component to its own object,
// replays what was set before it existed, and follows `OnUpdated`:
//
//   auto& consent = GetObject().Add<PrivacyConsent>();
//   consent.Follow(this, {"Amplitude"}, [this](const auto& name, auto type, bool allow) { … });
class PrivacyConsent : public Component {
public:
    MEMBER_ENUM(ConsentTypes, GDPR, COPPA, CCPA, FullPrivacy, NoTracking)
    struct DPSState {
        std::string Name;  // of the service
        ConsentTypes Consent;
        bool Allow;  // the rule applies
        bool operator==(const DPSState&) const = default;
    };
    using Handler = std::function<void(const std::string& name, ConsentTypes type, bool allow)>;

    Multicast<const std::string&, ConsentTypes, bool> OnUpdated;  // also when nothing has changed

    static void SetConsentStateFor(const std::string& dpsName, ConsentTypes type, bool allow);
    static std::vector<DPSState> GetStatusesForDps(const std::string& dps);
    std::vector<DPSState> GetConsentsForDps(const std::string& dps) const { return GetStatusesForDps(dps); }
    bool HasConsentPersmisionForDPS(const std::string& dps) const { return !GetStatusesForDps(dps).empty(); }
    bool HasConsentPersmisionForDPSs(const std::vector<std::string>& dpss) const;

    void Follow(const Component* owner, const std::vector<std::string>& dpss, const Handler& handler);

    void OnEnable() override;
    void OnDisable() override;

private:
    struct State {
        std::vector<DPSState> m_dps;  // in the order in which they were first set
        std::vector<PrivacyConsent*> m_listeners;
    };
    static constexpr PerRun<State, PrivacyConsent> g_state{};
};
