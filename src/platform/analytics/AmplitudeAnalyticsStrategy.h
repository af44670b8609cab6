/*
 * Declares an analytics provider that hands sessions, events, user properties and money over to a
 * ProductAnalytics service. Initialize finds the service and the other calls reach it through
 * m_amplitude, so it has to run before them. The two Log forms with parameters lead to one, which
 * takes a ValueMap.
 */
#pragma once

#include "platform/analytics/IAnalyticsProvider.h"

// Named only, as the class holds just a pointer to it; the .cpp includes the full type.
class ProductAnalytics;

// The product analytics. Money comes to them as events of their own.
class AmplitudeAnalyticsStrategy final : public IAnalyticsProvider {
public:
    void Initialize(const AnalyticsProviderConfiguration* settings) override;
    void StartSession() override;
    void EndSession() override;
    std::string GetProviderName() const override { return "Amplitude"; }
    std::vector<std::string> GetDataProcessors() const override { return {"Amplitude"}; }
    void Log(const std::string& event) override;
    void Log(const std::string& event, const Texts& parameters) override;
    void Log(const std::string& event, const ValueMap& parameters) override;
    void LogUserProperties(const ValueMap& properties) override;
    void SetUserId(const std::string& id) override;
    void EnableAgeRestrictions(bool isOn) override;
    void ApplicationPaused(bool isPaused) override;
    void LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string& rewardType,
                          float bonus) override;
    void LogCurrencySpent(const std::string& currency, int32_t amount, const std::string& type, const std::string& name,
                          float discount) override;
    void LogPurchaseAttempt(const PurchaseData& purchase) override;

private:
    void LogMessage(const std::string& text) const;  // when its settings want to know everything

    // Not owned, so nothing here deletes it.
    ProductAnalytics* m_amplitude = nullptr;  // the phone's; null when this run has none
    bool m_isVerbose = false;
};
