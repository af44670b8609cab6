/*
 * Declares what a support provider can be asked, the settings it starts with, and two providers:
 * one that logs and one that talks to the desk. A SupportProvider carries a function that makes
 * the strategy and the settings already chosen for it; its user calls the function first and then
 * Initialize on the result with those settings. Settings share a polymorphic base, so a strategy
 * receives a base pointer and finds its own kind by a cast.
 */
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Types.h"
#include "foundation/Multicast.h"

// A declaration is enough, as only a pointer to the desk is kept here.
class SupportDesk;

// Whoever answers the players' questions. Operations do what VorlaSupport says.
class ISupportProvider {
public:
    // Virtual, because providers are owned and deleted through a pointer to this interface.
    virtual ~ISupportProvider() = default;
    virtual std::string GetProviderName() const = 0;
    // The settings are only lent for the call: the strategies below read or copy them and keep no
    // pointer. Writing `struct` here also declares the type, which is defined further down.
    virtual void Initialize(const struct SupportProviderConfiguration* settings) = 0;  // null when there are none
    virtual void SetUserId(const std::string& userId) = 0;
    virtual void RegisterPushToken(const std::string& token) = 0;
    virtual void HandleFcmPushNotification(const std::map<std::string, std::string>& data) = 0;
    virtual void Login(const std::string& userId, const std::string& userName, const std::string& email) = 0;
    virtual void ShowFAQ() = 0;
    virtual void ShowFAQSection(const std::string& section) = 0;
    virtual void ShowFAQQuestion(const std::string& question) = 0;
    virtual void ShowConversation() = 0;
    virtual void ShowPrefilledConversation(const std::string& prefillText) = 0;
    virtual void LeaveBreadcrumb(const std::string& text) = 0;
};

// --- Settings: assets/data/support.json

struct SupportProviderConfiguration {
    MEMBER_ENUM(PlatformType, Android, Any, Editor, iOS)
    MEMBER_ENUM(BuildType, Any, Development, Release)
    MEMBER_ENUM(ScreenOrientation, Default = -1, Landscape, Portrait)

    virtual ~SupportProviderConfiguration() = default;
    // A new entry is Any for both platform and build, which is the last pair that
    // ChooseSupportSettings tries.
    PlatformType Platform = PlatformType::Any;
    BuildType BuildConfiguration = BuildType::Any;
    ScreenOrientation ProviderOrientation = ScreenOrientation::Default;
    bool VerboseLogging = false;
    // Compared letter by letter with the name wanted, so case counts.
    std::string ProviderName;
    // Off here, but the constructor of the Helpshift settings turns it on.
    bool AllowRemoteNotifications = false;
    FIELDS(Platform, BuildConfiguration, ProviderOrientation, VerboseLogging, ProviderName, AllowRemoteNotifications)
};

struct DefaultSupportConfiguration : SupportProviderConfiguration {
    // The same text that DefaultSupportProvider looks for, so an entry starts out with the name it
    // is found by. Change both together.
    DefaultSupportConfiguration() { ProviderName = "DefaultSupport"; }
    FIELDS_AFTER(SupportProviderConfiguration)
};

struct HelpShiftSupportConfiguration : SupportProviderConfiguration {
    HelpShiftSupportConfiguration() {
        // Has to equal the name that HelpShiftSupportProvider searches for. It is not the
        // "HelpShift" that the strategy gives as its own name.
        ProviderName = "HelpshiftSupport";
        AllowRemoteNotifications = true;
    }
    std::string HelpShiftAppId, HelpShiftDomain;  // the makers' account
    // Turned on by the settings or by isForChild; it then sends "fullPrivacy" as "yes" and
    // "enableContactUs" as "no".
    bool EnableCOPPAMode = false;                 // for children: they read, but don't write
    // An empty name is not sent, and neither is sent unless Platform in these settings is Android.
    std::string m_notificationIcon, m_largeNotificationIcon;
    FIELDS_AFTER(SupportProviderConfiguration, HelpShiftAppId, HelpShiftDomain, EnableCOPPAMode, m_notificationIcon,
                 m_largeNotificationIcon)
};

// The first for this platform and a release; then for this platform; then for any. Null when there is none.
const SupportProviderConfiguration* ChooseSupportSettings(const std::vector<const SupportProviderConfiguration*>& all,
                                                          const std::string& providerName);

// --- Who there is

struct SupportProvider {
    std::string Name;
    // Makes a new strategy at each call, and the caller owns it.
    std::function<std::unique_ptr<ISupportProvider>()> Provider;
    // Copies of this struct share one settings object. It can be null, as when the default
    // provider finds no entry.
    std::shared_ptr<SupportProviderConfiguration> Configuration;
};
SupportProvider DefaultSupportProvider();                           // for editors: only notes down what it is asked
SupportProvider HelpShiftSupportProvider(bool isForChild = false);  // the desk

class DefaultSupportStrategy final : public ISupportProvider {
public:
    std::string GetProviderName() const override { return "Editor"; }
    void Initialize(const SupportProviderConfiguration* settings) override;
    void SetUserId(const std::string& userId) override;
    void RegisterPushToken(const std::string&) override;
    void HandleFcmPushNotification(const std::map<std::string, std::string>&) override;
    void Login(const std::string&, const std::string&, const std::string&) override;
    void ShowFAQ() override;
    void ShowFAQSection(const std::string&) override;
    void ShowFAQQuestion(const std::string&) override;
    void ShowConversation() override;
    void ShowPrefilledConversation(const std::string&) override;
    void LeaveBreadcrumb(const std::string&) override;
};

class HelpshiftSupportStrategy final : public ISupportProvider {
public:
    // What else the desk shall know, asked for each time that it opens.
    static Multicast<ValueMap& /*metadata*/, std::vector<std::string>& /*tags*/>& UpdateMetadata();

    std::string GetProviderName() const override { return "HelpShift"; }
    void Initialize(const SupportProviderConfiguration* settings) override;
    void SetUserId(const std::string& userId) override;
    void RegisterPushToken(const std::string& token) override;
    void HandleFcmPushNotification(const std::map<std::string, std::string>& data) override;
    void Login(const std::string& userId, const std::string& userName, const std::string& email) override;
    void ShowFAQ() override;
    void ShowFAQSection(const std::string& section) override;
    void ShowFAQQuestion(const std::string& question) override;
    void ShowConversation() override;
    void ShowPrefilledConversation(const std::string& prefillText) override;
    void LeaveBreadcrumb(const std::string& text) override;

private:
    // Const for this object, yet it calls the listeners of UpdateMetadata, whose code may do more.
    ValueMap InstallConfiguration() const;

    // Null until Initialize, which therefore comes before any call that reaches the desk.
    SupportDesk* m_desk = nullptr;  // the phone's, which outlives all services
    // A copy of its own, so the settings given to Initialize may go away afterwards.
    HelpShiftSupportConfiguration m_configuration;
};
