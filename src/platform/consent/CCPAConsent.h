#pragma once

#include "engine/scene/Component.h"
#include "foundation/Multicast.h"
#include "foundation/PerRun.h"

// The law of California: less use of data for who asks for it. A service that
// follows the decision adds this component to its own object.
class CCPAConsent : public Component {
public:
    MEMBER_ENUM(CCPADecision, None, DontLimitDataUse, LimitedDataUse)

    Multicast<CCPADecision> CCPAConsentUpdated;

    static void DontLimitDataUse() { Decide(CCPADecision::DontLimitDataUse); }
    static void LimitDataUse() { Decide(CCPADecision::LimitedDataUse); }
    CCPADecision UserCCPADecision() const { return g_state->m_ccpaDecision; }
    bool HasCCPADecision() const { return UserCCPADecision() != CCPADecision::None; }

    void OnEnable() override;
    void OnDisable() override;
    FIELDS_AFTER(Component)

private:
    struct State {
        CCPADecision m_ccpaDecision = CCPADecision::None;  // of this run
        std::vector<CCPAConsent*> m_consentListeners;
    };
    static constexpr PerRun<State, CCPAConsent> g_state{};
    static void Decide(CCPADecision decision);
};
