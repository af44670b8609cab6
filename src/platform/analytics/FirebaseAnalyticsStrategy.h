/*
 * Adapts the general analytics interface to the app platform, with the platform's limits gathered
 * in four static formatters that the logging methods share.
 */
#pragma once

#include "platform/analytics/IAnalyticsProvider.h"

// The app platform's analytics. It takes short names of letters, digits and
// underscores, and no more than 25 parameters an event; the rest is cut off.
class FirebaseAnalyticsStrategy final : public IAnalyticsProvider {
public:
    // May return before collection is on, since that waits for the shared platform check.
    void Initialize(const AnalyticsProviderConfiguration* settings) override;
    std::string GetProviderName() const override { return "Firebase"; }
    std::vector<std::string> GetDataProcessors() const override { return {"Firebase"}; }
    void Log(const std::string& event) override;
    void Log(const std::string& event, const Texts& parameters) override;
    void Log(const std::string& event, const ValueMap& parameters) override;
    // Properties have tighter limits than events: 24 for a name and 36 for a value, against 40 and
    // 100.
    void LogUserProperties(const ValueMap& properties) override;
    void SetUserId(const std::string& id) override;
    void EnableAgeRestrictions(bool isOn) override;
    void LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string& rewardType,
                          float bonus) override;
    void LogCurrencySpent(const std::string& currency, int32_t amount, const std::string& type, const std::string& name,
                          float discount) override;
    // Sends nothing for an attempt that failed.
    void LogPurchaseAttempt(const PurchaseData& purchase) override;

    // Different names can come out equal, since other characters are removed and the rest is cut
    // at 40.
    static std::string FirebaseFormatEvent(std::string_view name);  // parameters, too
    static std::string FirebaseFormatValue(std::string_view value);
    static std::string FirebaseFormatUserProp(std::string_view name);
    static std::string FirebaseFormatUserValue(std::string_view value);
};
