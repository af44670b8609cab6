/*
 * Two small receivers of analytics calls. VorlaSupportStrategy shortens events, currency changes
 * and purchases to one line of text and leaves it as a breadcrumb with VorlaSupport.
 * EditorAnalyticStrategy sends its calls through Say, which writes to the log only if Initialize
 * was given settings that ask for it.
 */
#include "platform/analytics/SmallAnalyticsStrategies.h"

#include "engine/base/Log.h"
#include "platform/analytics/AnalyticsProviders.h"
#include "platform/support/VorlaSupport.h"

namespace {
void LeaveBreadcrumb(const std::string& text) {
    // Without a VorlaSupport instance the breadcrumb is dropped silently.
    if (VorlaSupport::Get()) VorlaSupport::LeaveBreadcrumb(text);
}
}  // namespace

void VorlaSupportStrategy::Log(const std::string& event) { LeaveBreadcrumb(event); }
void VorlaSupportStrategy::LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string&, float) {
    // Name and amount follow each other without a gap: 50 of "Gold" reads "CurrencyGiven.Gold50".
    LeaveBreadcrumb("CurrencyGiven." + currency + std::to_string(amount));
}
void VorlaSupportStrategy::LogCurrencySpent(const std::string& currency, int32_t amount, const std::string&,
                                            const std::string& name, float) {
    LeaveBreadcrumb("Spent " + std::to_string(amount) + " " + currency + " on " + name);
}
void VorlaSupportStrategy::LogPurchaseAttempt(const PurchaseData& purchase) {
    LeaveBreadcrumb("IAP." + purchase.ProductID);
}

void EditorAnalyticStrategy::Say(const std::string& what) const {
    if (m_logging) LogInfo("VorlaAnalytics::EditorAnalyticsStrategy::" + what);
}

void EditorAnalyticStrategy::Initialize(const AnalyticsProviderConfiguration* settings) {
    const auto* own = dynamic_cast<const EditorProviderConfiguration*>(settings);
    // The cast gives null for missing settings and for those of another provider, and logging then
    // stays off.
    m_logging = own && own->LogEventsToConsole;
    Say("Initialize");
}
void EditorAnalyticStrategy::StartSession() {
    IsSessionStarted = true;
    Say("StartSession");
}
void EditorAnalyticStrategy::EndSession() {
    Say("EndSession");
    // The flag changes whether or not logging is on.
    IsSessionStarted = false;
}
void EditorAnalyticStrategy::EnableAgeRestrictions(bool isOn) {
    Say(std::string("EnableAgeRestrictions(") + (isOn ? "True" : "False") + ")");
}
void EditorAnalyticStrategy::EnableNoTracking(bool isOn) {
    Say(std::string("EnableNoTracking(") + (isOn ? "True" : "False") + ")");
}
