/*
 * Sends sessions, events and purchases to the phone's install attribution service and brings that
 * service's answers back into the game. The strategy's Initialize makes an object that outlives
 * scenes, puts the bridge on it and hands it to the service. Answers arrive as calls on the
 * bridge, which stores the latest of each kind and then tells its subscribers. The attribution
 * provider replays what is stored and subscribes for the rest, so the strategy has to be
 * initialized before InitializeAttribution. LogDeepLink turns the data of an opened link into an
 * ordinary analytics event.
 */
#include "platform/analytics/AppsflyerAnalyticsStrategy.h"

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "phone/InstallAttribution.h"
#include "phone/Phone.h"
#include "platform/analytics/AnalyticsProviders.h"
#include "platform/core/VorlaCore.h"

COMPONENT(VorlaAnalyticsAppsFlyerEventBridge)
COMPONENT(LogDeepLink)

namespace {

using Bridge = VorlaAnalyticsAppsFlyerEventBridge;

InstallAttribution& AttributionService() { return World::Current().Service<Phone>().Get<InstallAttribution>(); }

// JSON whose top level is not a map, such as [1, 2], gives an empty map, so listeners get a usable
// map whatever the service sent.
ValueMap ReadData(const std::string& json) {
    const Value data = ParseJson(json);
    return data.IsMap() ? *data.Map() : ValueMap();
}

}  // namespace

void AppsflyerAnalyticsStrategy::Initialize(const AnalyticsProviderConfiguration* settings) {
    // Null settings and settings of another service's type both give null here. Logging is then
    // off, but the service is still initialized.
    const auto* own = dynamic_cast<const AppsflyerAnalyticsConfiguration*>(settings);
    m_logging = own && own->VerboseLogging;
    // The bridge doubles as the mark that the service has been initialized. The logging flag is
    // set above this check, so a later call can still change it.
    if (Bridge::Instance()) return;  // once a run is enough
    Object& bridge = Object::Create("AppsFlyerConversionData");
    // The answers live in the bridge. If it went with its scene, they would be lost and the next
    // Initialize would set up the service again.
    World::Current().KeepAcrossScenes(bridge);
    bridge.Add<Bridge>();
    // The bridge is already on the object when the service gets it, so even an immediate answer
    // finds its methods.
    AttributionService().Initialize(own ? own->DevKey : "", own ? own->ApplicationId : "", &bridge);
}

void AppsflyerAnalyticsStrategy::StartSession() {
    AttributionService().Start();
    // Set only after Start has returned; EndSession goes the other way and clears the flag before
    // it stops the service.
    IsSessionStarted = true;
    if (m_logging)
        VorlaCore::Log("<color=#ff00ff>VorlaAnalytics[Appsflyer]</color>VorlaAnalytics[AppsFlyer]: Start Session.");
}
void AppsflyerAnalyticsStrategy::EndSession() {
    IsSessionStarted = false;
    AttributionService().Stop();
}

void AppsflyerAnalyticsStrategy::Log(const std::string& event) { AttributionService().SendEvent(event, {}); }
void AppsflyerAnalyticsStrategy::Log(const std::string& event, const Texts& parameters) {
    AttributionService().SendEvent(event, parameters);
}
// The service takes texts only, so numbers and other values are turned into text first. Names and
// values are not shortened or filtered here.
void AppsflyerAnalyticsStrategy::Log(const std::string& event, const ValueMap& parameters) {
    Texts texts;
    for (const auto& [key, value] : parameters) texts[key] = value.AsText();
    AttributionService().SendEvent(event, texts);
}
void AppsflyerAnalyticsStrategy::SetUserId(const std::string& id) { AttributionService().SetCustomerUserId(id); }
void AppsflyerAnalyticsStrategy::EnableAgeRestrictions(bool isOn) { AttributionService().SetForChild(isOn); }

void AppsflyerAnalyticsStrategy::LogCurrencyGiven(const std::string& currency, int32_t amount,
                                                  const std::string& rewardType, float bonus) {
    AttributionService().SendEvent("CurrencyGiven", {{"GivenCurrency", currency},
                                                     {"Amount", std::to_string(amount)},
                                                     {"RewardType", rewardType},
                                                     {"Bonus", FormatFloat(bonus)}});
}

void AppsflyerAnalyticsStrategy::LogCurrencySpent(const std::string& currency, int32_t amount, const std::string& type,
                                                  const std::string& name, float discount) {
    AttributionService().SendEvent("CurrencySpent", {{"SpentCurrency", currency},
                                                     {"Amount", std::to_string(amount)},
                                                     {"ItemType", type},
                                                     {"Item", name},
                                                     {"Discount", FormatFloat(discount)}});
}

// Attempts that did not succeed are not reported at all.
void AppsflyerAnalyticsStrategy::LogPurchaseAttempt(const PurchaseData& purchase) {
    if (!purchase.Successful) return;
    // One text serves as price and revenue, and it is not multiplied: a LocalPrice of 4.99 with
    // Quantity 3 sends 4.99 for both.
    const std::string price = FormatDouble(purchase.LocalPrice);
    AttributionService().SendEvent("af_purchase",
                                   {{"af_currency", purchase.LocalCurrencyCode},
                                    {"af_price", price},
                                    {"af_revenue", price},
                                    {"af_quantity", "1"},  // whatever the quantity: that is how it is counted there
                                    {"af_content_id", purchase.ProductID}});
}

// --- The bridge

Bridge* Bridge::Instance() { return World::Current().Find<Bridge>(); }

void Bridge::onConversionDataSuccess(std::string json) {
    LogInfo("didReceiveConversionData" + json);
    // Stored before the subscribers are told, so one that calls GetConversionData from its
    // callback already sees this answer.
    m_conversion = {true, true, ReadData(json)};
    OnDidReceiveConversionData(true, m_conversion.data);
}
void Bridge::onConversionDataFail(std::string error) {
    LogInfo("didReceiveConversionDataWithError" + error);
    // A failure counts as an answer too: isThere is true, and the data holds the single entry
    // "error". Whoever asks later learns of the failure instead of waiting.
    m_conversion = {true, false, {{"error", error}}};
    OnDidReceiveConversionData(false, m_conversion.data);
}
void Bridge::onAppOpenAttribution(std::string json) {
    LogInfo("onAppOpenAttribution" + json);
    // Each answer about a link replaces the one before, so a provider that starts late hears just
    // the latest.
    m_attribution = {true, true, ReadData(json)};
    OnAppOpenAttribution(true, m_attribution.data);
}
void Bridge::onAppOpenAttributionFailure(std::string error) {
    LogInfo("onAppOpenAttributionFailure" + error);
    m_attribution = {true, false, {{"error", error}}};
    OnAppOpenAttribution(false, m_attribution.data);
}

// --- For the game

void AppsflyerAttributionProvider::InitializeAttribution() {
    Bridge* bridge = Bridge::Instance();
    // Nothing is subscribed without a bridge and nothing tries again later; the call has to be
    // repeated once the strategy has made one.
    if (!bridge) return;
    // What came earlier is told by this replay, what comes later by the subscription below. The
    // callbacks must be set before this call to hear the replay, and each further call adds more
    // subscriptions.
    if (bridge->m_conversion.isThere) ConversionDataReceived(bridge->m_conversion.succeeded, bridge->m_conversion.data);
    // A strong pointer in the lambdas would keep the provider alive as long as the bridge. The
    // provider must be owned by a shared_ptr, or this pointer is empty and later answers are
    // silently dropped.
    const std::weak_ptr<AppsflyerAttributionProvider> weak = weak_from_this();  // the bridge may live longer
    bridge->OnDidReceiveConversionData.Add([weak](bool succeeded, const ValueMap& data) {
        if (const auto self = weak.lock()) self->ConversionDataReceived(succeeded, data);
    });
    if (bridge->m_attribution.isThere) AppOpenAttribution(bridge->m_attribution.succeeded, bridge->m_attribution.data);
    bridge->OnAppOpenAttribution.Add([weak](bool succeeded, const ValueMap& data) {
        if (const auto self = weak.lock()) self->AppOpenAttribution(succeeded, data);
    });
}

void AppsflyerAttributionProvider::ConversionDataReceived(bool succeeded, const ValueMap& data) {
    // Means answered, not succeeded. It is set before the callback, which may read it, and also
    // when no callback is there.
    ConversionReceived = true;
    if (OnConversionDataReceived) OnConversionDataReceived(succeeded, data);
}
void AppsflyerAttributionProvider::AppOpenAttribution(bool succeeded, const ValueMap& data) {
    AttributionReceived = true;
    if (OnAppOpenAttribution) OnAppOpenAttribution(succeeded, data);
}

// Returns a copy. It is empty without a bridge or before the first answer, and after a failure it
// holds "error".
ValueMap AppsflyerAttributionProvider::GetConversionData() const {
    const Bridge* bridge = Bridge::Instance();
    return bridge ? bridge->m_conversion.data : ValueMap();
}
ValueMap AppsflyerAttributionProvider::GetAttributionData() const {
    const Bridge* bridge = Bridge::Instance();
    return bridge ? bridge->m_attribution.data : ValueMap();
}

// --- Links

void LogDeepLink::OnEnable() {
    if (VorlaAnalytics* analytics = VorlaAnalytics::Get())
        m_subscription =
            analytics->OnAppOpenAttribution.Add(this, [this](bool, const ValueMap& data) { Report(data); });
}
void LogDeepLink::OnDisable() {
    // The analytics may be gone before this component is, and then there is no list left to leave.
    if (VorlaAnalytics::Exists()) VorlaAnalytics::Get()->OnAppOpenAttribution.Remove(m_subscription);
}

void LogDeepLink::Report(const ValueMap& data) const {
    // Maps received keys to the names they are reported under. Keys that are not in this table are
    // dropped.
    static constexpr std::pair<const char*, const char*> k_names[] = {
        {"c", "Campaign"},
        {"media_source", "MediaSource"},
        {"af_sub0", "SubscriberParameter 0"},
        {"af_sub1", "SubscriberParameter 1"},
        {"af_sub2", "SubscriberParameter 2"},
        {"af_sub3", "SubscriberParameter 3"},
        {"af_sub4", "SubscriberParameter 4"},
        {"deep_link_value", "DeepLinkValue"},
        {"deep_link_sub1", "DeepLinkSubscriberParam"},
    };
    ValueMap properties;
    for (const auto& [received, name] : k_names) {
        // Absent keys are left out, not sent empty: {"c": "spring", "other": "x"} yields only
        // Campaign = spring. With no known key the event is still logged.
        if (const Value* value = data.Find(received)) properties[name] = *value;
    }
    if (GetAdditionalEventProperties) {
        // Added last, so an additional property named Campaign would replace the one from the
        // link.
        for (const auto& [name, value] : GetAdditionalEventProperties()) properties[name] = value;
    }
    VorlaAnalytics::Log(m_eventName, properties);
}
