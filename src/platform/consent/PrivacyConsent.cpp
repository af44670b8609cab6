/*
 * Holds the run's privacy switches and passes each write on to the enabled components. A write
 * changes or adds its entry, works out the device's tracking limit from the whole list and then
 * notifies, so handlers already find both up to date. The limit goes away again once no NoTracking
 * entry is true.
 */
#include "platform/consent/PrivacyConsent.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/device/Device.h"
#include "engine/scene/World.h"

COMPONENT(PrivacyConsent)

void PrivacyConsent::SetConsentStateFor(const std::string& dpsName, ConsentTypes type, bool allow) {
    LogInfo("Privacy :: SetConsentStateFor " + dpsName + " // " + EnumName(type) + " // " + (allow ? "True" : "False"));
    auto& switches = g_state->m_dps;
    // Name and rule together form the key: setting COPPA for Amplitude to true and then to false
    // leaves one entry, with false.
    const auto known =
        std::ranges::find_if(switches, [&](const DPSState& one) { return one.Name == dpsName && one.Consent == type; });
    if (known == switches.end())
        switches.push_back({dpsName, type, allow});
    else
        known->Allow = allow;
    // One no is enough: the id by which adverts know this phone then reads all zeros, whoever asks for it.
    World::Current().Service<Device>().m_isTrackingLimited = std::ranges::any_of(
        switches, [](const DPSState& one) { return one.Consent == ConsentTypes::NoTracking && one.Allow; });

    const auto listeners = g_state->m_listeners;  // handlers may change the list
    for (PrivacyConsent* listener : listeners) {
        // A listener that an earlier handler disabled is skipped; one enabled meanwhile isn't in
        // the copy and misses this call.
        if (std::ranges::count(g_state->m_listeners, listener)) listener->OnUpdated(dpsName, type, allow);
    }
}

std::vector<PrivacyConsent::DPSState> PrivacyConsent::GetStatusesForDps(const std::string& dps) {
    std::vector<DPSState> found;
    std::ranges::copy_if(g_state->m_dps, std::back_inserter(found),
                         [&](const DPSState& one) { return one.Name == dps; });
    return found;
}

bool PrivacyConsent::HasConsentPersmisionForDPSs(const std::vector<std::string>& dpss) const {
    // One service with an entry is enough, whether its Allow is true or false; an empty list gives
    // false.
    return std::ranges::any_of(dpss, [this](const std::string& dps) { return HasConsentPersmisionForDPS(dps); });
}

void PrivacyConsent::Follow(const Component* owner, const std::vector<std::string>& dpss, const Handler& handler) {
    for (const std::string& dps : dpss) {
        // Loops over a copy, so a handler may set switches itself without disturbing the replay.
        for (const DPSState& one : GetStatusesForDps(dps)) handler(one.Name, one.Consent, one.Allow);
    }
    // From here on the handler hears of other services as well as those in dpss, so it has to
    // check the name.
    OnUpdated.Add(owner, handler);
}

void PrivacyConsent::OnEnable() { g_state->m_listeners.push_back(this); }
void PrivacyConsent::OnDisable() { std::erase(g_state->m_listeners, this); }
