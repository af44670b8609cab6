#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/analytics/IAnalyticsProvider.h"

// What VorlaAnalytics is started with.
struct VorlaAnalyticsConfiguration {
    struct Module {
        std::function<std::unique_ptr<IAnalyticsProvider>()> Provider;
        std::shared_ptr<AnalyticsProviderConfiguration> Configuration;
    };
    std::vector<Module> Modules = {};
    std::shared_ptr<IAttributionProvider> AttributionProvider = nullptr;
    bool AutoInitializeAttribution = true;
    bool TryLogStoreAnalytics = true;
};

// The one way to the analytics services: events, what the player is like, money
// and purchases; and the values that tune the game from afar.
//
// A provider mask names those who shall hear something; empty, all do. Events
// with parameters of text reach only one device in EventSamplingRate.
class VorlaAnalytics : public VorlaSingleton<VorlaAnalytics> {
public:
    using Parameters = IAnalyticsProvider::Texts;
    using Mask = std::vector<std::string>;

    void Init(const VorlaAnalyticsConfiguration& configuration);  // once, before anything else
    void AddAndInitializeProviders(const std::vector<VorlaAnalyticsConfiguration::Module>& modules);
    void AddAndInitializeProvider(const VorlaAnalyticsConfiguration::Module& module);
    static void SetUserID(const std::string& id);
    static void StartSession();
    static void EndSession();
    static std::vector<std::string> GetActiveProviderNames();
    void EnableAgeRestricted(const std::string& dataProcessor, bool isOn);
    Multicast<const std::string& /*provider*/> ProviderStarted;

    // --- What happens
    static void Log(const std::string& event, const Mask& mask = {});
    static void Log(const std::string& event, const Parameters& parameters, const Mask& mask = {});
    static void Log(const std::string& event, const ValueMap& parameters, const Mask& mask = {});
    static void LogUserUpdate(const Parameters& properties, const Mask& mask = {});
    static void LogUserUpdate(const ValueMap& properties, const Mask& mask = {});
    static void LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string& rewardType,
                                 float bonus, const Mask& mask = {});
    static void LogCurrencySpent(const std::string& currency, int32_t amount, const std::string& type,
                                 const std::string& name, float discount, const Mask& mask = {});
    static void LogCurrencyBalance(const std::string& currency, int32_t balance, const Mask& mask = {});
    static void LogPurchaseAttempt(const PurchaseData& purchase);  // each transaction once, and only sales

    // --- Where the player came from
    void InitAttribution();
    void StartAttributionSession();
    IAttributionProvider* Attribution() const { return m_configuration.AttributionProvider.get(); }
    Multicast<bool, const ValueMap&> OnConversionDataReceived, OnAppOpenAttribution;

    // --- Remote values: the active one of a key, else the fallback, also where it can't be read
    static std::string GetABTestAttributeString(std::string_view key, std::string_view fallback);
    static int32_t GetABTestAttributeInt(std::string_view key, int32_t fallback);
    static bool GetABTestAttributeBool(std::string_view key, bool fallback);
    // Makes the trip through text, as remote values do, so that both round alike.
    static float GetABTestAttributeFloat(std::string_view key, float fallback);
    static std::string GetABTestItemAttributeString(std::string_view item, std::string_view attribute,
                                                    std::string_view fallback);
    static int32_t GetABTestItemAttributeInt(std::string_view item, std::string_view attribute, int32_t fallback);
    static bool GetABTestItemAttributeBool(std::string_view item, std::string_view attribute, bool fallback);
    static float GetABTestItemAttributeFloat(std::string_view item, std::string_view attribute, float fallback);
    static bool HasReceivedABTestData();
    // For living objects: RemoteConfiguration.h
    static void ApplyABTestAttributes(std::string_view itemName = {});
    static void AutoApplyABTestAttributes(std::string_view itemName = {});
    // In this order, when new values have become active.
    Multicast<> ABTestDataPrepare, ABTestDataReceived, ABTestDataFinished;

    void OnPause(bool isPaused) override;

private:
    void FollowConsent();
    void ProcessABTestData();
    void DetermineEventSampling();
    std::vector<IAnalyticsProvider*> GetDesiredProviders(const Mask& mask) const;
    static void Tell(const Mask& mask, const std::function<void(IAnalyticsProvider&)>& tell);  // those it names
    static void CheckInit(std::string_view attempt);  // too early, it goes nowhere

    VorlaAnalyticsConfiguration m_configuration;
    std::vector<std::unique_ptr<IAnalyticsProvider>> m_analyticProviders;
    int32_t m_eventSamplingRate = 1;
    bool m_eventsSampled = true;  // this device reports plain events
    bool m_initialized = false, m_attributionInited = false;
    OrderedMap<std::string, std::string> m_transactionReceiptDict;
};
