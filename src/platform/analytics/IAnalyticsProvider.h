#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/base/Value.h"

struct AnalyticsProviderConfiguration;

// A purchase as the store's receipt tells it.
struct PurchaseData {
    std::string ProductID;
    std::string GameItem;  // what it gives in the game
    int Quantity = 1;
    double LocalPrice = 0, ReferencePrice = 0;
    std::string ReferenceCurrencyCode, LocalCurrencyCode;
    std::string TransactionID;
    std::string Base64Receipt;
    std::string TransactionReceipt;  // its bytes
    std::string Signature;
    bool Successful = false;
    bool IsActualSale = false;  // off for trials and for what is restored
};

// One analytics service. VorlaAnalytics tells them all, in the order of its configuration.
class IAnalyticsProvider {
public:
    using Texts = OrderedMap<std::string, std::string>;

    virtual ~IAnalyticsProvider() = default;
    bool IsSessionStarted = false;

    virtual void Initialize(const AnalyticsProviderConfiguration* settings) = 0;  // null: it has none
    virtual void StartSession() { IsSessionStarted = true; }
    virtual void EndSession() { IsSessionStarted = false; }
    virtual std::string GetProviderName() const = 0;  // in masks
    virtual void Log(const std::string& event) = 0;
    virtual void Log(const std::string& event, const Texts& parameters) = 0;
    virtual void Log(const std::string& event, const ValueMap& parameters) = 0;
    virtual void LogUserProperties(const ValueMap&) {}
    virtual void LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string& rewardType,
                                  float bonus) = 0;
    virtual void LogPurchaseAttempt(const PurchaseData& purchase) = 0;
    virtual void LogCurrencySpent(const std::string& currency, int32_t amount, const std::string& type,
                                  const std::string& name, float discount) = 0;
    virtual void ApplicationPaused(bool /*isPaused*/) {}
    virtual void SetUserId(const std::string&) {}
    virtual void EnableAgeRestrictions(bool) {}
    virtual void EnableNoTracking(bool) {}
    virtual std::vector<std::string> GetDataProcessors() const { return {}; }  // names under which consent concerns it
};

// Tells where a player came from, and by which link the app was opened.
class IAttributionProvider {
public:
    using Callback = std::function<void(bool succeeded, const ValueMap& data)>;

    virtual ~IAttributionProvider() = default;
    Callback OnConversionDataReceived, OnAppOpenAttribution;
    bool ConversionReceived = false, AttributionReceived = false;

    virtual void InitializeAttribution() = 0;
    virtual void StartAttributionSession() = 0;
    virtual ValueMap GetConversionData() const = 0;
    virtual ValueMap GetAttributionData() const = 0;
};
