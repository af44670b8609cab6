/*
 * Passes calls for help, logins and push messages on to a single support provider. Initialize
 * makes the provider and then links it to the user's id; the static calls all go through Tell,
 * which drops them while there is no instance or no provider. Nothing is queued, so a call that
 * comes too early is not made up for later.
 */
#include "platform/support/VorlaSupport.h"

#include <typeinfo>

#include "platform/core/UserDetails.h"
#include "platform/logging/VorlaLog.h"
#include "platform/support/SupportProviders.h"

COMPONENT(VorlaSupport)

VorlaSupport::VorlaSupport() = default;
// Defined here because deleting the provider needs its full type, which the header only declares.
VorlaSupport::~VorlaSupport() = default;

void VorlaSupport::Initialize(const VorlaSupportConfiguration& configuration) {
    m_configuration = configuration;
    // Has to come before the user's id is passed on below, or Tell would find no provider and drop
    // it.
    if (configuration.SupportProvider) InitializeProvider(*configuration.SupportProvider);
    auto& details = GetObject().Add<UserDetails>();
    // An id that is already known is passed on at once; the event covers later changes.
    if (UserDetails::HasUserId()) SetUserId(UserDetails::UserId());
    details.OnUserIdUpdated.Add(this, [](const std::string& userId) { SetUserId(userId); });
}

void VorlaSupport::InitializeProvider(const SupportProvider& provider) {
    // The first provider stays. A second is only noted in the log, and its strategy is never made.
    if (m_supportProvider) {
        VorlaLog::Get()->Log("VorlaSupport :: ", "Vorla Support already has the Initialized Provider : " +
                                                     m_supportProvider->GetProviderName() +
                                                     " Unable to add Provider : " + provider.Name +
                                                     ". Vorla Support only allows one active provider at a time");
        return;
    }
    m_supportProvider = provider.Provider();
    // The settings are lent as a plain pointer, which is null when the provider has none.
    m_supportProvider->Initialize(provider.Configuration.get());
}

template <class F>
void VorlaSupport::Tell(const F& call) {
    // Exists is asked first, so that Get is not called without an instance.
    if (Exists() && Get()->m_supportProvider) call(*Get()->m_supportProvider);
}

std::string VorlaSupport::GetActiveProviderName() {
    // Stays empty when there is no provider to ask.
    std::string name;
    Tell([&](const ISupportProvider& provider) { name = provider.GetProviderName(); });
    return name;
}
void VorlaSupport::SetUserId(const std::string& userId) {
    Tell([&](ISupportProvider& provider) { provider.SetUserId(userId); });
}
void VorlaSupport::Login(const std::string& userId, const std::string& userName, const std::string& email) {
    Tell([&](ISupportProvider& provider) { provider.Login(userId, userName, email); });
}
void VorlaSupport::ShowFAQ() {
    Tell([](ISupportProvider& provider) { provider.ShowFAQ(); });
}
void VorlaSupport::ShowFAQSection(const std::string& section) {
    Tell([&](ISupportProvider& provider) { provider.ShowFAQSection(section); });
}
void VorlaSupport::ShowFAQQuestion(const std::string& question) {
    Tell([&](ISupportProvider& provider) { provider.ShowFAQQuestion(question); });
}
void VorlaSupport::ShowConversation() {
    Tell([](ISupportProvider& provider) { provider.ShowConversation(); });
}
void VorlaSupport::ShowPrefillConversation(const std::string& prefillText) {
    Tell([&](ISupportProvider& provider) { provider.ShowPrefilledConversation(prefillText); });
}
void VorlaSupport::OnTokenReceived(const std::string& pushToken) {
    Tell([&](ISupportProvider& provider) { provider.RegisterPushToken(pushToken); });
}
void VorlaSupport::OnFCMMessageReceived(const std::map<std::string, std::string>& data) {
    Tell([&](ISupportProvider& provider) { provider.HandleFcmPushNotification(data); });
}
void VorlaSupport::LeaveBreadcrumb(const std::string& text) {
    Tell([&](ISupportProvider& provider) { provider.LeaveBreadcrumb(text); });
}
