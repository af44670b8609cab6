/*
 * Turns each kind of privacy rule into a write to PrivacyConsent, keyed by service name and rule.
 * The functions without a name run the matching single setter over k_dataProcessors, so they reach
 * the advert networks but not the analytics services.
 */
#include "platform/consent/Privacy.h"

#include "engine/base/Log.h"
#include "platform/consent/DataProcessors.h"

namespace {

using Types = PrivacyConsent::ConsentTypes;

// Adds a log line with its own label; setters that don't come through here are still logged by
// SetConsentStateFor.
void Toggle(const char* what, const std::string& name, Types type, bool isEnabled) {
    LogInfo(std::string("Toggling ") + what + " for " + name + ". Enabled: " + (isEnabled ? "True" : "False"));
    PrivacyConsent::SetConsentStateFor(name, type, isEnabled);
}

// The static setters fit the plain function pointer directly. With 9 networks in the table, one
// call makes 9 writes and notifies the listeners 9 times.
void ForAll(void (*set)(const std::string&, bool), bool isEnabled) {
    for (const DataProcessor& one : k_dataProcessors) set(one.name, isEnabled);
}

}  // namespace

void Privacy::SetGDPREnabled(const std::string& name, bool isEnabled) {
    PrivacyConsent::SetConsentStateFor(name, Types::GDPR, isEnabled);
}
void Privacy::SetCoppaEnabled(const std::string& name, bool isEnabled) {
    Toggle("COPPA", name, Types::COPPA, isEnabled);
}
void Privacy::SetCCPAEnabled(const std::string& name, bool isEnabled) {
    PrivacyConsent::SetConsentStateFor(name, Types::CCPA, isEnabled);
}
void Privacy::EnableFullPrivacyForDataProcessor(const std::string& name, bool isEnabled) {
    Toggle("privacy", name, Types::FullPrivacy, isEnabled);
}
void Privacy::SetLimitTrackingEnabled(const std::string& name, bool isEnabled) {
    PrivacyConsent::SetConsentStateFor(name, Types::NoTracking, isEnabled);
}

void Privacy::EnableCoppa(bool isEnabled) { ForAll(&SetCoppaEnabled, isEnabled); }
void Privacy::EnableFullPrivacy(bool isEnabled) { ForAll(&EnableFullPrivacyForDataProcessor, isEnabled); }
void Privacy::EnableCCPA(bool isEnabled) { ForAll(&SetCCPAEnabled, isEnabled); }
void Privacy::EnableLimitTracking() { ForAll(&SetLimitTrackingEnabled, true); }
