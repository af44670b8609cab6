/*
 * Trims events and user properties to the app platform's limits and passes them to the phone's
 * analytics. The general Log calls format their names, and those with parameters meet in the
 * ValueMap overload, where the parameter limit is applied. Currency and purchase events use fixed
 * names and go to the phone directly, past the formatters. Collection is switched on only when the
 * shared platform check has answered.
 */
#include "platform/analytics/FirebaseAnalyticsStrategy.h"

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/scene/World.h"
#include "phone/AppAnalytics.h"
#include "phone/Phone.h"
#include "platform/analytics/AnalyticsProviders.h"
#include "platform/analytics/FirebaseCommon.h"

namespace {

constexpr size_t k_mostParameters = 25;

AppAnalytics& PhoneAnalytics() { return World::Current().Service<Phone>().Get<AppAnalytics>(); }

// Reads whole characters, not bytes, so a letter of several bytes is kept or dropped as one.
// NextCharacter moves the position on, which is why the loop has no step. "Deep Link.Received-2"
// becomes "DeepLinkReceived2".
std::string OnlyNameCharacters(std::string_view text) {
    std::string kept;
    for (size_t at = 0; at < text.size();) {
        const char32_t character = NextCharacter(text, at);
        if (character == '_' || IsLetterOrDigit(character)) AppendCharacter(kept, character);
    }
    return kept;
}

// Numbers stay numbers, widened to 64 bits, and a missing value becomes the text "Null" so that
// its parameter still arrives. Other kinds go as text of limited length.
Value ToParameter(const Value& value) {
    using Kind = Value::Kind;
    switch (value.GetKind()) {
        case Kind::None: return "Null";
        case Kind::Int32:
        case Kind::Int64: return value.AsInt64();
        case Kind::Float:
        case Kind::Double: return value.AsDouble();
        default: return FirebaseAnalyticsStrategy::FirebaseFormatValue(value.AsText());
    }
}

}  // namespace

// Filters first and cuts second, so dropped characters do not use up any of the 40.
std::string FirebaseAnalyticsStrategy::FirebaseFormatEvent(std::string_view name) {
    return std::string(CutToUtf16(OnlyNameCharacters(name), 40));
}
// Values are only cut, not filtered: spaces and punctuation stay.
std::string FirebaseAnalyticsStrategy::FirebaseFormatValue(std::string_view value) {
    return std::string(CutToUtf16(value, 100));
}
std::string FirebaseAnalyticsStrategy::FirebaseFormatUserProp(std::string_view name) {
    return std::string(CutToUtf16(OnlyNameCharacters(name), 24));
}
std::string FirebaseAnalyticsStrategy::FirebaseFormatUserValue(std::string_view value) {
    return std::string(CutToUtf16(value, 36));
}

void FirebaseAnalyticsStrategy::Initialize(const AnalyticsProviderConfiguration* settings) {
    // The flag is copied because the answer may come after the settings are gone. The callback
    // ignores whether the check succeeded.
    FirebaseCommon::Initialize([isVerbose = settings && settings->VerboseLogging](bool) {
        if (isVerbose) FirebaseCommon::SetLogLevel(AppLogLevel::Verbose);
        PhoneAnalytics().SetCollectionEnabled(true);
    });
}

void FirebaseAnalyticsStrategy::Log(const std::string& event) {
    PhoneAnalytics().LogEvent(FirebaseFormatEvent(event), {});
}

void FirebaseAnalyticsStrategy::Log(const std::string& event, const Texts& parameters) {
    ValueMap values;
    for (const auto& [name, text] : parameters) values[name] = text;
    Log(event, values);
}

void FirebaseAnalyticsStrategy::Log(const std::string& event, const ValueMap& parameters) {
    ValueMap sent;
    size_t count = 0;
    for (const auto& [name, value] : parameters) {
        // The 25th parameter still passes and the 26th ends the loop, so of 30 the first 25 in map
        // order are sent.
        if (++count > k_mostParameters) break;
        // Names can meet after formatting: "a.b" and "ab" both become "ab". The later value wins,
        // though both were counted.
        sent[FirebaseFormatEvent(name)] = ToParameter(value);
    }
    PhoneAnalytics().LogEvent(FirebaseFormatEvent(event), sent);
}

void FirebaseAnalyticsStrategy::LogUserProperties(const ValueMap& properties) {
    for (const auto& [name, value] : properties) {
        // A property without a value is logged as an error and skipped, and the others still go
        // out; an event parameter would be sent as "Null" instead.
        if (value.IsNone())
            LogError("Value of parameter with key " + name + " was null");
        else
            PhoneAnalytics().SetUserProperty(FirebaseFormatUserProp(name), FirebaseFormatUserValue(value.AsText()));
    }
}

void FirebaseAnalyticsStrategy::SetUserId(const std::string& id) { PhoneAnalytics().SetUserId(id); }
void FirebaseAnalyticsStrategy::EnableAgeRestrictions(bool isOn) { PhoneAnalytics().SetForChild(isOn); }

// --- Events that the service knows by itself

void FirebaseAnalyticsStrategy::LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string&,
                                                 float) {
    // Reward type and bonus are not passed on.
    PhoneAnalytics().LogEvent("earn_virtual_currency",
                              {{"virtual_currency_name", currency}, {"value", std::to_string(amount)}});
}

void FirebaseAnalyticsStrategy::LogCurrencySpent(const std::string& currency, int32_t amount, const std::string&,
                                                 const std::string& name, float) {
    PhoneAnalytics().LogEvent(
        "spend_virtual_currency",
        {{"item_name", name}, {"virtual_currency_name", currency}, {"value", std::to_string(amount)}});
}

void FirebaseAnalyticsStrategy::LogPurchaseAttempt(const PurchaseData& purchase) {
    if (!purchase.Successful) return;
    // The price goes as a number and for the whole purchase; the quantity is sent beside it as
    // text, without multiplying.
    PhoneAnalytics().LogEvent("purchase", {{"currency", purchase.LocalCurrencyCode},
                                           {"value", purchase.LocalPrice},
                                           {"price", purchase.LocalPrice},
                                           {"transaction_id", purchase.TransactionID},
                                           {"item_id", purchase.ProductID},
                                           {"item_name", purchase.GameItem},
                                           {"quantity", std::to_string(purchase.Quantity)}});
}
