/*
 * Keeps one decision for the whole run and tells it to the enabled components, which join and
 * leave the shared list in OnEnable and OnDisable.
 */
#include "platform/consent/CCPAConsent.h"

#include <algorithm>

COMPONENT(CCPAConsent)

void CCPAConsent::Decide(CCPADecision decision) {
    g_state->m_ccpaDecision = decision;
    const auto listeners = g_state->m_consentListeners;  // handlers may change the list
    for (CCPAConsent* listener : listeners) {
        // An earlier handler may have disabled this listener, so the pointer is only compared
        // until the live list confirms it.
        if (std::ranges::count(g_state->m_consentListeners, listener)) listener->CCPAConsentUpdated(decision);
    }
}

void CCPAConsent::OnEnable() { g_state->m_consentListeners.push_back(this); }
void CCPAConsent::OnDisable() { std::erase(g_state->m_consentListeners, this); }
