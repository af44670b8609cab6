#pragma once

#include <memory>

#include "platform/analytics/AnalyticsProviders.h"

class LogListener;

// Leaves in the crash reports what the log and the analytics have said last.
class FirebaseCrashlyticsStrategy final : public IAnalyticsProvider {
public:
    FirebaseCrashlyticsStrategy();
    ~FirebaseCrashlyticsStrategy() override;
    void Initialize(const AnalyticsProviderConfiguration* settings) override;
    std::string GetProviderName() const override { return "Crashlytics"; }
    void Log(const std::string& event) override;
    void Log(const std::string& event, const Texts& parameters) override;
    void Log(const std::string& event, const ValueMap& parameters) override;
    void SetUserId(const std::string& id) override;
    void LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string& rewardType,
                          float bonus) override;
    void LogCurrencySpent(const std::string& currency, int32_t amount, const std::string& type, const std::string& name,
                          float discount) override;
    void LogPurchaseAttempt(const PurchaseData& purchase) override;

private:
    FirebaseCrashlyticsConfiguration m_configuration;
    // There once the app platform has answered; nothing is captured before.
    std::shared_ptr<std::unique_ptr<LogListener>> m_listener;
};
