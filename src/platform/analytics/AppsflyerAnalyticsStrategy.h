#pragma once

#include <functional>
#include <memory>

#include "engine/scene/Component.h"
#include "foundation/Multicast.h"
#include "platform/analytics/IAnalyticsProvider.h"

// Where players come from, and what they then do and pay. The phone's service
// calls the bridge below when it knows something.
class AppsflyerAnalyticsStrategy final : public IAnalyticsProvider {
public:
    void Initialize(const AnalyticsProviderConfiguration* settings) override;
    void StartSession() override;
    void EndSession() override;
    std::string GetProviderName() const override { return "Appsflyer"; }
    std::vector<std::string> GetDataProcessors() const override { return {"Appsflyer"}; }
    void Log(const std::string& event) override;
    void Log(const std::string& event, const Texts& parameters) override;
    void Log(const std::string& event, const ValueMap& parameters) override;
    void SetUserId(const std::string& id) override;
    void EnableAgeRestrictions(bool isOn) override;
    void LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string& rewardType,
                          float bonus) override;
    void LogCurrencySpent(const std::string& currency, int32_t amount, const std::string& type, const std::string& name,
                          float discount) override;
    void LogPurchaseAttempt(const PurchaseData& purchase) override;

private:
    bool m_logging = false;
};

// Hears the service by name and keeps what it said for those who ask later.
class VorlaAnalyticsAppsFlyerEventBridge : public Component {
public:
    struct Answer {
        bool isThere = false, succeeded = false;
        ValueMap data;  // after a failure "error"
    };
    static VorlaAnalyticsAppsFlyerEventBridge* Instance();  // null when there is none
    Answer m_conversion, m_attribution;
    Multicast<bool, const ValueMap&> OnDidReceiveConversionData, OnAppOpenAttribution;

    void onConversionDataSuccess(std::string json);
    void onConversionDataFail(std::string error);
    void onAppOpenAttribution(std::string json);
    void onAppOpenAttributionFailure(std::string error);
    FIELDS_AFTER(Component)
    METHODS(onConversionDataSuccess, onConversionDataFail, onAppOpenAttribution, onAppOpenAttributionFailure)
};

// Passes on what the bridge hears, and first what it has heard already, failures as failures.
class AppsflyerAttributionProvider final : public IAttributionProvider,
                                           public std::enable_shared_from_this<AppsflyerAttributionProvider> {
public:
    void InitializeAttribution() override;
    void StartAttributionSession() override {}
    ValueMap GetConversionData() const override;
    ValueMap GetAttributionData() const override;

private:
    void ConversionDataReceived(bool succeeded, const ValueMap& data);
    void AppOpenAttribution(bool succeeded, const ValueMap& data);
};

// Reports each link that has opened the app. Stands on an object where that is wanted.
class LogDeepLink : public Component {
public:
    std::string m_eventName = "DeepLink.Received";
    std::function<ValueMap()> GetAdditionalEventProperties;
    FIELDS_AFTER(Component, m_eventName)

    void OnEnable() override;
    void OnDisable() override;

private:
    void Report(const ValueMap& data) const;
    int m_subscription = 0;
};
