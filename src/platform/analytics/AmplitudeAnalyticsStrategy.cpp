/*
 * Passes analytics calls on to the phone's ProductAnalytics service. Initialize has to come first:
 * it sets m_amplitude only when the service is there, and until then the other calls send nothing
 * and keep nothing for later. Events with parameters all end in the ValueMap form of Log, which
 * sends them and, when verbose, writes them out. Currency and purchases take the same way, and a
 * successful purchase is also reported as revenue.
 */
#include "platform/analytics/AmplitudeAnalyticsStrategy.h"

#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "phone/Phone.h"
#include "phone/ProductAnalytics.h"
#include "platform/analytics/AnalyticsProviders.h"
#include "platform/core/VorlaCore.h"

void AmplitudeAnalyticsStrategy::LogMessage(const std::string& text) const {
    if (m_isVerbose) VorlaCore::Log("<color=#ff00ff>VorlaAnalytics[Amplitude]</color>" + text);
}

void AmplitudeAnalyticsStrategy::Initialize(const AnalyticsProviderConfiguration* settings) {
    // Null settings and settings of another kind both give null here; the service is then
    // initialized with an empty key and without verbose lines.
    const auto* own = dynamic_cast<const AmplitudeAnalyticsConfiguration*>(settings);
    m_isVerbose = own && own->VerboseLogging;
    auto& service = World::Current().Service<Phone>().Get<ProductAnalytics>();
    if (!service.IsThere()) {
        VorlaCore::LogError("VorlaAnalytics[Amplitude]: ERROR no Amplitude instance exists!");
        return;
    }
    m_amplitude = &service;
    m_amplitude->Initialize(own ? own->ApiKey : "", m_isVerbose);
}

void AmplitudeAnalyticsStrategy::StartSession() {
    if (!m_amplitude) return;
    LogMessage("VorlaAnalytics[Amplitude] - Starting session");
    // The session is opened before its event is logged. EndSession logs no event of its own.
    m_amplitude->StartSession();
    LogMessage("VorlaAnalytics[Amplitude] - log event StartSession");
    m_amplitude->LogEvent("StartSession");
    IsSessionStarted = true;
}

void AmplitudeAnalyticsStrategy::EndSession() {
    if (!m_amplitude) return;
    LogMessage("VorlaAnalytics[Amplitude] - ending session");
    m_amplitude->EndSession();
    IsSessionStarted = false;
}

void AmplitudeAnalyticsStrategy::ApplicationPaused(bool isPaused) {
    // Only the return from a pause is logged; going into one sends nothing, and IsSessionStarted
    // stays as it is.
    if (!m_amplitude || isPaused) return;
    LogMessage("log event ResumeSession");
    m_amplitude->LogEvent("ResumeSession");
}

void AmplitudeAnalyticsStrategy::Log(const std::string& event) {
    if (m_amplitude) m_amplitude->LogEvent(event);
}

void AmplitudeAnalyticsStrategy::Log(const std::string& event, const Texts& parameters) {
    ValueMap values;
    for (const auto& [key, text] : parameters) values[key] = text;
    // values is a ValueMap, so this picks the overload below and doesn't call itself again.
    Log(event, values);
}

void AmplitudeAnalyticsStrategy::Log(const std::string& event, const ValueMap& parameters) {
    if (!m_amplitude) return;
    m_amplitude->LogEvent(event, parameters);
    // LogMessage checks m_isVerbose as well; the check here spares building the JSON text for
    // nothing.
    if (m_isVerbose) LogMessage("Log event " + event + " params: " + ToJson(parameters));
}

void AmplitudeAnalyticsStrategy::LogUserProperties(const ValueMap& properties) {
    if (m_amplitude) m_amplitude->SetUserProperties(properties);
}

void AmplitudeAnalyticsStrategy::SetUserId(const std::string& id) {
    VorlaCore::Log("VorlaAnalytics Setting user id to " + id);
    // Other calls pass over a missing service in silence, but here it is an error. The id isn't
    // kept, so it has to be set again after Initialize.
    if (m_amplitude)
        m_amplitude->SetUserId(id);
    else
        VorlaCore::LogError("VorlaAnalytics[Amplitude] - can't set the user ID, as amplitude has not been created.");
}

void AmplitudeAnalyticsStrategy::EnableAgeRestrictions(bool isOn) {
    if (m_amplitude) m_amplitude->SetForChild(isOn);
}

// --- Money

void AmplitudeAnalyticsStrategy::LogCurrencyGiven(const std::string& currency, int32_t amount,
                                                  const std::string& rewardType, float bonus) {
    // The type is written out because a bare list in braces could fit both Texts and ValueMap. The
    // amount goes as text: 50 becomes "50".
    Log("CurrencyGiven", ValueMap{{"GivenCurrency", currency},
                                  {"Amount", std::to_string(amount)},
                                  {"RewardType", rewardType},
                                  {"Bonus", FormatFloat(bonus)}});
}

void AmplitudeAnalyticsStrategy::LogCurrencySpent(const std::string& currency, int32_t amount, const std::string& type,
                                                  const std::string& name, float discount) {
    Log("CurrencySpent", Texts{{"SpentCurrency", currency},
                               {"Amount", std::to_string(amount)},
                               {"ItemType", type},
                               {"Item", name},
                               {"Discount", FormatFloat(discount)}});
}

void AmplitudeAnalyticsStrategy::LogPurchaseAttempt(const PurchaseData& purchase) {
    // Revenue is reported for successful purchases only, while the IAP event below goes out for
    // failed ones too, with Validated as "no". Price and USDPrice both carry ReferencePrice.
    if (m_amplitude && purchase.Successful)
        m_amplitude->LogRevenue({purchase.ProductID, purchase.Quantity, purchase.ReferencePrice, purchase.Base64Receipt,
                                 purchase.Signature});
    Log("IAP", ValueMap{{"ProductId", purchase.ProductID},
                        {"Item", purchase.GameItem},
                        {"Quantity", purchase.Quantity},
                        {"Price", purchase.ReferencePrice},
                        {"CurrencyCode", purchase.ReferenceCurrencyCode},
                        {"Receipt", purchase.TransactionReceipt},
                        {"LocalCurrency", purchase.LocalCurrencyCode},
                        {"LocalPrice", purchase.LocalPrice},
                        {"USDPrice", purchase.ReferencePrice},
                        {"Validated", purchase.Successful ? "yes" : "no"}});
}
