/*
 * Declares two providers that VorlaAnalytics can drive through IAnalyticsProvider like its others.
 * One keeps a trail of breadcrumbs for support, the other echoes calls to the log. Neither holds
 * events back for a session: what arrives before StartSession is handled in the same way as what
 * comes later.
 */
#pragma once

#include "platform/analytics/IAnalyticsProvider.h"

// Whoever answers questions at the support desk sees what the player did last.
class VorlaSupportStrategy final : public IAnalyticsProvider {
public:
    // Settings and sessions mean nothing here, as each breadcrumb goes straight to VorlaSupport.
    void Initialize(const AnalyticsProviderConfiguration*) override {}
    void StartSession() override {}
    void EndSession() override {}
    // Masks are compared with this text, so changing it cuts off callers that name this provider.
    std::string GetProviderName() const override { return "VorlaSupport"; }
    void Log(const std::string& event) override;
    // The parameters are dropped and only the event's name is left as a breadcrumb.
    void Log(const std::string& event, const Texts&) override { Log(event); }
    void Log(const std::string& event, const ValueMap&) override { Log(event); }
    void LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string& rewardType,
                          float bonus) override;
    void LogCurrencySpent(const std::string& currency, int32_t amount, const std::string& type, const std::string& name,
                          float discount) override;
    void LogPurchaseAttempt(const PurchaseData& purchase) override;
};

// In place of all others while the game runs in a developer's editor: a line in the log for each call.
class EditorAnalyticStrategy final : public IAnalyticsProvider {
public:
    void Initialize(const AnalyticsProviderConfiguration* settings) override;
    void StartSession() override;
    void EndSession() override;
    std::string GetProviderName() const override { return "Editor"; }
    void Log(const std::string& event) override { Say("Log (" + event + ")"); }
    // The blank after the bracket is all that tells this line in the log from those of the other
    // two overloads.
    void Log(const std::string& event, const Texts&) override { Say("Log (" + event + ") "); }
    void Log(const std::string& event, const ValueMap&) override { Say("Log (" + event + ")"); }
    void LogUserProperties(const ValueMap&) override { Say("LogUserProperties"); }
    // Only the name of the call is written, so amounts and currencies don't show in the log.
    void LogCurrencyGiven(const std::string&, int32_t, const std::string&, float) override { Say("LogCurrencyGiven"); }
    void LogCurrencySpent(const std::string&, int32_t, const std::string&, const std::string&, float) override {
        Say("LogCurrencySpent");
    }
    void LogPurchaseAttempt(const PurchaseData&) override { Say("LogPurchaseAttempt"); }
    void ApplicationPaused(bool) override { Say("ApplicationPaused"); }
    void SetUserId(const std::string& id) override { Say("SetUserId (" + id + ")"); }
    void EnableAgeRestrictions(bool isOn) override;
    void EnableNoTracking(bool isOn) override;

private:
    void Say(const std::string& what) const;
    // Set by Initialize; until then Say writes nothing.
    bool m_logging = false;
};
