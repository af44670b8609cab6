/*
 * Spreads events, user data, currency changes and purchases from the game over a list of
 * providers. Init fills that list, then connects remote values, store receipts, the user id,
 * consent and attribution to it. The static calls go through Tell, which finds the singleton,
 * picks providers by mask and calls them in turn. Sampling may hold back plain events and those
 * with text parameters, while events with a ValueMap, money and user data pass. Remote values come
 * from RemoteConfiguration and are turned into numbers and switches here.
 */
#include "platform/analytics/VorlaAnalytics.h"

#include <algorithm>
#include <charconv>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "platform/analytics/LogStorePurchaseAttempt.h"
#include "platform/analytics/RemoteConfiguration.h"
#include "platform/consent/PrivacyConsent.h"
#include "platform/core/UserDetails.h"
#include "platform/core/VorlaCore.h"

COMPONENT(VorlaAnalytics)

void VorlaAnalytics::Init(const VorlaAnalyticsConfiguration& configuration) {
    m_configuration = configuration;
    DetermineEventSampling();
    // The Ref lets the callback find out whether this component still exists when new values
    // become active, perhaps long after Init.
    RemoteConfiguration::Get().Initialize([self = Ref<VorlaAnalytics>(this)] {
        if (self) self->ProcessABTestData();
    });
    // Providers have to be in the list before the steps below: SetUserID reaches only those
    // already there, and FollowConsent gathers their data processors just once.
    AddAndInitializeProviders(configuration.Modules);
    if (configuration.TryLogStoreAnalytics) GetObject().Add<LogStorePurchaseAttempt>();
    auto& user = GetObject().Add<UserDetails>();
    // An id that is known already is passed on now; the listener below covers later changes.
    if (UserDetails::HasUserId()) SetUserID(UserDetails::UserId());
    user.OnUserIdUpdated.Add(this, [](const std::string& id) { SetUserID(id); });
    FollowConsent();
    if (configuration.AttributionProvider && configuration.AutoInitializeAttribution) {
        InitAttribution();
        StartAttributionSession();
    }
    // Until this is set, CheckInit warns about calls that come too early.
    m_initialized = true;
}

void VorlaAnalytics::AddAndInitializeProviders(const std::vector<VorlaAnalyticsConfiguration::Module>& modules) {
    for (const auto& module : modules) AddAndInitializeProvider(module);
}

void VorlaAnalytics::AddAndInitializeProvider(const VorlaAnalyticsConfiguration::Module& module) {
    auto provider = module.Provider();
    // Initialized before it joins the list, so Tell can't reach a provider that isn't set up.
    provider->Initialize(module.Configuration.get());
    m_analyticProviders.push_back(std::move(provider));
}

void VorlaAnalytics::OnPause(bool isPaused) {
    for (const auto& provider : m_analyticProviders) provider->ApplicationPaused(isPaused);
}

std::vector<IAnalyticsProvider*> VorlaAnalytics::GetDesiredProviders(const Mask& mask) const {
    std::vector<IAnalyticsProvider*> desired;
    for (const auto& provider : m_analyticProviders) {
        // Names must match exactly. The mask {"VorlaSupport"} picks that provider alone, and a
        // mask of unknown names reaches nobody.
        if (mask.empty() || std::ranges::count(mask, provider->GetProviderName())) desired.push_back(provider.get());
    }
    return desired;
}

void VorlaAnalytics::Tell(const Mask& mask, const std::function<void(IAnalyticsProvider&)>& tell) {
    const VorlaAnalytics* self = Get();
    if (!self) return;  // the program ends
    // The pointers are gathered before the first call, so a provider added by one of the calls
    // doesn't disturb this loop and hears only later calls.
    for (IAnalyticsProvider* provider : self->GetDesiredProviders(mask)) tell(*provider);
}

void VorlaAnalytics::CheckInit(std::string_view attempt) {
    // Only warns. The caller carries on, and Tell reaches whatever providers there are.
    if (Get() && !Get()->m_initialized)
        LogWarning("VorlaAnalytics::Attempting to " + std::string(attempt) + " before calling Init()");
}

std::vector<std::string> VorlaAnalytics::GetActiveProviderNames() {
    std::vector<std::string> names;
    Tell({}, [&](const IAnalyticsProvider& provider) { names.push_back(provider.GetProviderName()); });
    return names;
}

void VorlaAnalytics::SetUserID(const std::string& id) {
    if (id.empty())
        VorlaCore::LogWarning("VorlaAnalytics attempting to set a user id that is empty or null");
    else
        Tell({}, [&](IAnalyticsProvider& provider) { provider.SetUserId(id); });
}

void VorlaAnalytics::StartSession() {
    VorlaCore::Log("VorlaAnalytics: StartSession");
    Tell({}, [](IAnalyticsProvider& provider) {
        provider.StartSession();
        // Listeners hear of each provider right after its own start, when those further down the
        // list may not have started yet.
        Get()->ProviderStarted(provider.GetProviderName());
    });
}

void VorlaAnalytics::EndSession() {
    Tell({}, [](IAnalyticsProvider& provider) { provider.EndSession(); });
}

// Children are told apart; no other rule changes what the services hear.
void VorlaAnalytics::FollowConsent() {
    std::vector<std::string> names;
    for (const auto& provider : m_analyticProviders) {
        for (std::string& name : provider->GetDataProcessors()) names.push_back(std::move(name));
    }
    // The names are copied into the handler because the local list is gone when later answers
    // arrive.
    GetObject().Add<PrivacyConsent>().Follow(this, names, [this, names](const auto& name, auto type, bool allow) {
        // Answers about services that no provider here named are passed over.
        if (!std::ranges::count(names, name)) return;
        VorlaCore::Log("VorlaAnalytics Privacy settings: Service " + name + " // " + EnumName(type) + " // Enabled " +
                       (allow ? "True" : "False"));
        if (type == PrivacyConsent::ConsentTypes::COPPA) EnableAgeRestricted(name, allow);
    });
}

void VorlaAnalytics::EnableAgeRestricted(const std::string& dataProcessor, bool isOn) {
    for (const auto& provider : m_analyticProviders) {
        const std::vector<std::string> own = provider->GetDataProcessors();
        // One provider may feed several data processors; a match with one of them switches the
        // restriction for the whole provider.
        if (std::ranges::count(own, dataProcessor)) provider->EnableAgeRestrictions(isOn);
    }
}

// --- What happens

void VorlaAnalytics::Log(const std::string& event, const Mask& mask) {
    // Comes before CheckInit, so a device outside the sample doesn't warn either.
    if (Get() && !Get()->m_eventsSampled) return;
    CheckInit("log event " + event);
    Tell(mask, [&](IAnalyticsProvider& provider) { provider.Log(event); });
}

void VorlaAnalytics::Log(const std::string& event, const Parameters& parameters, const Mask& mask) {
    // Without parameters the plain overload takes over, with its own check of the sampling.
    if (parameters.IsEmpty()) return Log(event, mask);
    CheckInit("log event " + event);
    Tell(mask, [&](IAnalyticsProvider& provider) {
        if (Get()->m_eventsSampled) provider.Log(event, parameters);
    });
}

// Not sampled, unlike the two overloads above: these events go out from every device.
void VorlaAnalytics::Log(const std::string& event, const ValueMap& parameters, const Mask& mask) {
    CheckInit("log event " + event);
    Tell(mask, [&](IAnalyticsProvider& provider) {
        if (parameters.IsEmpty())
            provider.Log(event);
        else
            provider.Log(event, parameters);
    });
}

void VorlaAnalytics::LogUserUpdate(const Parameters& properties, const Mask& mask) {
    ValueMap values;
    // Providers take user properties only as a ValueMap, so the texts are copied into one.
    for (const auto& [key, text] : properties) values[key] = text;
    CheckInit("user properties");
    Tell(mask, [&](IAnalyticsProvider& provider) { provider.LogUserProperties(values); });
}

void VorlaAnalytics::LogUserUpdate(const ValueMap& properties, const Mask& mask) {
    Tell(mask, [&](IAnalyticsProvider& provider) { provider.LogUserProperties(properties); });
}

void VorlaAnalytics::LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string& rewardType,
                                      float bonus, const Mask& mask) {
    CheckInit("log event currency");
    Tell(mask, [&](IAnalyticsProvider& provider) { provider.LogCurrencyGiven(currency, amount, rewardType, bonus); });
}

void VorlaAnalytics::LogCurrencySpent(const std::string& currency, int32_t amount, const std::string& type,
                                      const std::string& name, float discount, const Mask& mask) {
    CheckInit("log event spend");
    Tell(mask,
         [&](IAnalyticsProvider& provider) { provider.LogCurrencySpent(currency, amount, type, name, discount); });
}

void VorlaAnalytics::LogCurrencyBalance(const std::string& currency, int32_t balance, const Mask& mask) {
    CheckInit("log event balance");
    // Naming ValueMap picks the overload without sampling, so balances are reported even by
    // devices outside the sample.
    Log("CurrencyBalance", ValueMap{{"Currency", currency}, {"Balance", std::to_string(balance)}}, mask);
}

void VorlaAnalytics::LogPurchaseAttempt(const PurchaseData& purchase) {
    CheckInit("log event purchase");
    VorlaAnalytics* self = Get();
    // Receipts without a transaction id can't be told apart and are dropped, as is an id that was
    // seen before.
    if (!self || purchase.TransactionID.empty() || self->m_transactionReceiptDict.Has(purchase.TransactionID)) return;
    // Noted before the check for a sale, so an id counts as seen even if its first receipt wasn't
    // one.
    self->m_transactionReceiptDict[purchase.TransactionID] = purchase.Base64Receipt;
    if (!purchase.IsActualSale) return;
    Tell({}, [&](IAnalyticsProvider& provider) { provider.LogPurchaseAttempt(purchase); });
}

// --- Where the player came from

void VorlaAnalytics::InitAttribution() {
    IAttributionProvider* attribution = Attribution();
    // A second call does nothing, and without an attribution provider the flag stays false, which
    // also stops StartAttributionSession.
    if (m_attributionInited || !attribution) return;
    VorlaCore::Log("VorlaAnalytics: InitAttribution");
    // Both handlers are set before InitializeAttribution, so an answer given during that call
    // isn't lost. The configuration shares the attribution provider, which may outlive this
    // component; hence the Ref.
    attribution->OnConversionDataReceived = [self = Ref<VorlaAnalytics>(this)](bool succeeded, const ValueMap& data) {
        if (self) self->OnConversionDataReceived(succeeded, data);
    };
    attribution->OnAppOpenAttribution = [self = Ref<VorlaAnalytics>(this)](bool succeeded, const ValueMap& data) {
        if (self) self->OnAppOpenAttribution(succeeded, data);
    };
    attribution->InitializeAttribution();
    m_attributionInited = true;
}

void VorlaAnalytics::StartAttributionSession() {
    if (!m_attributionInited) return;
    VorlaCore::Log("VorlaAnalytics: StartAttributionSession");
    Attribution()->StartAttributionSession();
}

// --- Sampling

// The same share of devices on every start: those whose id is a multiple of the rate.
void VorlaAnalytics::DetermineEventSampling() {
    if (m_eventSamplingRate <= 1) {
        m_eventsSampled = true;
        return;
    }
    const std::string id = VorlaCore::AdvertisingIdentifier();
    // An id that is too short or not hexadecimal leaves the earlier decision in place, which is to
    // report at first.
    if (id.size() < 8) return;
    // The last eight characters are read as a hexadecimal number, which just fits 32 bits. An id
    // ending in "0000000a" gives 10: at a rate of 5 the remainder is 0 and the device reports, at
    // a rate of 4 it is 2 and plain events stay here.
    const std::string_view digits = Trim(std::string_view(id).substr(id.size() - 8));
    uint32_t number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number, 16);
    // from_chars stops quietly at the first character that isn't a digit, so "12ab-cde" would
    // count as 12ab without the check of the end.
    if (error != std::errc() || end != digits.data() + digits.size()) return;
    m_eventsSampled = number % static_cast<uint32_t>(m_eventSamplingRate) == 0;
}

// --- Remote values

void VorlaAnalytics::ProcessABTestData() {
    VorlaCore::Log("[VorlaAnalytics] ProcessABTestData");
    // The present rate is the fallback, so a missing or unreadable value changes nothing.
    const int32_t rate = GetABTestAttributeInt("EventSamplingRate", m_eventSamplingRate);
    // exchange stores the new rate and returns the old one. The sampling is settled before the
    // events below, so what their handlers log already follows the new rate.
    if (std::exchange(m_eventSamplingRate, rate) != rate) DetermineEventSampling();
    const auto raise = [](Multicast<>& event, const char* name) {
        if (event.IsEmpty()) return;
        VorlaCore::Log(std::string("[VorlaAnalytics] ProcessABTestData : ") + name);
        event();
    };
    raise(ABTestDataPrepare, "ABTestDataPrepare");
    raise(ABTestDataReceived, "ABTestDataReceived");
    raise(ABTestDataFinished, "ABTestDataFinished");
}

std::string VorlaAnalytics::GetABTestAttributeString(std::string_view key, std::string_view fallback) {
    return RemoteConfiguration::Get().GetABTestAttributeString(key, fallback);
}

int32_t VorlaAnalytics::GetABTestAttributeInt(std::string_view key, int32_t fallback) {
    const int64_t value = ParseInt64(GetABTestAttributeString(key, "")).value_or(fallback);
    // Parsed with 64 bits so that a value too large shows: 3000000000 would become -1294967296 in
    // 32 bits, differs, and gives way to the fallback.
    const bool isInRange = value == static_cast<int32_t>(value);
    return isInRange ? static_cast<int32_t>(value) : fallback;
}

bool VorlaAnalytics::GetABTestAttributeBool(std::string_view key, bool fallback) {
    const std::string text = LowerCase(Trim(GetABTestAttributeString(key, "")));
    // Case and outer blanks don't matter. " TRUE " is true, "false" is false even with a fallback
    // of true, and "yes" or a missing value gives the fallback.
    return text == "true" || (text != "false" && fallback);
}

float VorlaAnalytics::GetABTestAttributeFloat(std::string_view key, float fallback) {
    const std::string text = GetABTestAttributeString(key, FormatFloat(fallback));
    // Text that is there but isn't a number ends at the fallback as well.
    return static_cast<float>(ParseGroupedDouble(text).value_or(fallback));
}

namespace {
// Joins "Shop" and "Price" to "Shop.Price", so the item versions below share the parsing and
// fallbacks of the plain ones.
std::string ItemKey(std::string_view item, std::string_view attribute) {
    return std::string(item) + "." + std::string(attribute);
}
}  // namespace

std::string VorlaAnalytics::GetABTestItemAttributeString(std::string_view item, std::string_view attribute,
                                                         std::string_view fallback) {
    return GetABTestAttributeString(ItemKey(item, attribute), fallback);
}
int32_t VorlaAnalytics::GetABTestItemAttributeInt(std::string_view item, std::string_view attribute, int32_t fallback) {
    return GetABTestAttributeInt(ItemKey(item, attribute), fallback);
}
bool VorlaAnalytics::GetABTestItemAttributeBool(std::string_view item, std::string_view attribute, bool fallback) {
    return GetABTestAttributeBool(ItemKey(item, attribute), fallback);
}
float VorlaAnalytics::GetABTestItemAttributeFloat(std::string_view item, std::string_view attribute, float fallback) {
    return GetABTestAttributeFloat(ItemKey(item, attribute), fallback);
}

bool VorlaAnalytics::HasReceivedABTestData() { return RemoteConfiguration::Get().HasReceivedABTestData(); }
void VorlaAnalytics::ApplyABTestAttributes(std::string_view itemName) {
    // The name is used as a prefix of the keys, and an empty one applies all values.
    RemoteConfiguration::Get().ApplyABTestAttributes(itemName);
}
void VorlaAnalytics::AutoApplyABTestAttributes(std::string_view itemName) {
    RemoteConfiguration::Get().AutoApplyABTestAttributes(itemName);
}
