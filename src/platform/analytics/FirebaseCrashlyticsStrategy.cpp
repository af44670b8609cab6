/*
 * Copies log lines and analytics events into the crash reports. Initialize waits for the shared
 * platform check and then installs a log listener, whose presence also opens the way for analytics
 * events. Currency and purchase calls are turned into texts and take the same path as other
 * events, so one setting governs them all.
 */
#include "platform/analytics/FirebaseCrashlyticsStrategy.h"

#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "phone/CrashReports.h"
#include "phone/Phone.h"
#include "platform/analytics/FirebaseCommon.h"

namespace {

CrashReports& Reports() { return World::Current().Service<Phone>().Get<CrashReports>(); }

// On whatever thread the line was written.
void Capture(CrashReports& reports, const FirebaseCrashlyticsConfiguration& settings, const LogLine& line) {
    // Exceptions are recorded as reports of their own; the other kinds only add a prefixed line,
    // such as "Warning: low memory". Each kind has its own switch.
    switch (line.kind) {
        case LogKind::Info:
            if (settings.CaptureDebugLogs) reports.Log("Log: " + line.text);
            break;
        case LogKind::Warning:
            if (settings.CaptureWarningLogs) reports.Log("Warning: " + line.text);
            break;
        case LogKind::Error:
            if (settings.CaptureErrorLogs) reports.Log("Error: " + line.text);
            break;
        case LogKind::Exception:
            if (settings.CaptureExceptions) reports.RecordException(line.text);
            break;
    }
}

}  // namespace

// The outer pointer exists from the start so that a waiting callback can watch it weakly; the
// inner one stays null until the platform answers. This is defined here because the header only
// declares LogListener.
FirebaseCrashlyticsStrategy::FirebaseCrashlyticsStrategy()
    : m_listener(std::make_shared<std::unique_ptr<LogListener>>()) {}
// Releases the holder and the listener in it, so capturing ends with the strategy.
FirebaseCrashlyticsStrategy::~FirebaseCrashlyticsStrategy() = default;

void FirebaseCrashlyticsStrategy::Initialize(const AnalyticsProviderConfiguration* settings) {
    // Null or another service's settings leave the defaults, with every capture switch on.
    if (const auto* own = dynamic_cast<const FirebaseCrashlyticsConfiguration*>(settings)) m_configuration = *own;
    // The listener works with this copy of the settings, so changes to m_configuration after this
    // do not reach it.
    FirebaseCommon::Initialize([listener = std::weak_ptr(m_listener), settings = m_configuration](bool) {
        if (settings.VerboseLogging) FirebaseCommon::SetLogLevel(AppLogLevel::Verbose);
        // If the strategy is gone by now, no listener is made. Reports() is looked up once here,
        // not on the threads that write lines, so the crash reports must outlive the listener.
        if (const auto place = listener.lock())
            *place = std::make_unique<LogListener>(
                [&reports = Reports(), settings](const LogLine& line) { Capture(reports, settings, line); });
    });
}

void FirebaseCrashlyticsStrategy::Log(const std::string& event) { Log(event, ValueMap()); }

void FirebaseCrashlyticsStrategy::Log(const std::string& event, const Texts& parameters) {
    ValueMap values;
    for (const auto& [key, text] : parameters) values[key] = text;
    Log(event, values);
}

void FirebaseCrashlyticsStrategy::Log(const std::string& event, const ValueMap& parameters) {
    // Events before the platform has answered are dropped, not kept for later.
    if (!*m_listener || !m_configuration.CaptureAnalyticsEvents) return;
    if (parameters.IsEmpty()) return Reports().Log("Analytics Event Push: " + event + " -> null");
    std::string list;
    // Joins the parameters in map order: item "sword" and value "5" give "item: sword, value: 5".
    for (const auto& [key, value] : parameters) list += (list.empty() ? "" : ", ") + key + ": " + value.AsText();
    Reports().Log("Analytics Event: " + event + " -> " + list);
    // Parameters also become custom keys, where a later event with the same key replaces the
    // value.
    for (const auto& [key, value] : parameters) Reports().SetCustomKey(key, value.AsText());
}

void FirebaseCrashlyticsStrategy::SetUserId(const std::string& id) {
    // An empty id is ignored, so the one set before stays.
    if (!id.empty()) Reports().SetUserId(id);
}

void FirebaseCrashlyticsStrategy::LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string&,
                                                   float) {
    // Naming Texts picks the overload; a bare braced list could fit the ValueMap one as well.
    Log("earn_virtual_currency", Texts{{"virtual_currency_name", currency}, {"value", std::to_string(amount)}});
}

void FirebaseCrashlyticsStrategy::LogCurrencySpent(const std::string& currency, int32_t amount, const std::string&,
                                                   const std::string& name, float) {
    Log("spend_virtual_currency",
        Texts{{"item_name", name}, {"virtual_currency_name", currency}, {"value", std::to_string(amount)}});
}

void FirebaseCrashlyticsStrategy::LogPurchaseAttempt(const PurchaseData& purchase) {
    // Failed attempts leave no trace here, neither a line nor custom keys.
    if (!purchase.Successful) return;
    const std::string price = FormatDouble(purchase.LocalPrice);
    Log("purchase", Texts{{"currency", purchase.LocalCurrencyCode},
                          {"value", price},
                          {"price", price},
                          {"transaction_id", purchase.TransactionID},
                          {"item_id", purchase.ProductID},
                          {"item_name", purchase.GameItem},
                          {"quantity", std::to_string(purchase.Quantity)}});
}
