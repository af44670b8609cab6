/*
 * Reports to VorlaAnalytics what players do with campaigns, and filters the campaigns' log. The
 * events go through Send, which adds the campaign's id, name and version; Log looks up its
 * threshold in the VorlaCampaigns singleton at each message.
 */
#include "platform/campaigns/CampaignAnalytics.h"

#include "engine/base/Log.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/campaigns/VorlaCampaigns.h"

namespace {

void Send(const std::string& event, const Campaign* campaign, const VorlaAnalytics::Parameters& more = {}) {
    VorlaAnalytics::Parameters parameters;
    if (campaign) {
        parameters = {{"CampaignId", campaign->Id()},
                      {"CampaignName", campaign->Name()},
                      {"CampaignVersion", std::to_string(campaign->Version())}};
        // An extra value wins over the three above if the key is the same. Without a campaign the
        // extras are left out, and the event goes off with no parameters.
        for (const auto& [key, value] : more) parameters[key] = value;
    }
    VorlaAnalytics::Log(event, parameters);
}

}  // namespace

void CampaignAnalytics::CampaignOpened(const Campaign* campaign) { Send("VorlaCampaigns.CampaignOpened", campaign); }

void CampaignAnalytics::CallToActionPressed(const Campaign* campaign) {
    VorlaAnalytics::Parameters target;
    if (campaign) {
        target = {{"CampaignCTA.Type", EnumName(campaign->CtaTarget())},
                  {"CampaignCTA.Target", campaign->GetCtaTarget()}};
    }
    Send("VorlaCampaigns.CallToActionPressed", campaign, target);
}

void CampaignAnalytics::CampaignRewarded(const Campaign* campaign, const std::string& reward, int amount) {
    Send("VorlaCampaigns.CampaignRewarded", campaign,
         {{"Campaign.Reward", reward}, {"Campaign.Amount", std::to_string(amount)}});
}

void VorlaCampaignsLogging::Log(LogLevel logLevel, const std::string& message) {
    // Without VorlaCampaigns the lowest threshold holds, so warnings are written then too.
    const LogLevel threshold = VorlaCampaigns::Exists() ? VorlaCampaigns::Get()->m_logLevel : LogLevel::Debug;
    // Two floors: with m_logLevel at Info an info is still dropped, with Error a warning is too.
    if (logLevel < LogLevel::Warning || logLevel < threshold) return;
    if (logLevel == LogLevel::Error)
        LogError(kLogPrefix + message);
    else
        LogWarning(kLogPrefix + message);
}
