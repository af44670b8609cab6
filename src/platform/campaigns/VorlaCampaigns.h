#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/Enum.h"
#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

class Campaign {
public:
    MEMBER_ENUM(IntentType, InboxMessage, Interstitial, Unknown)
    std::string Id, Name;
    int Version = 0;
    IntentType Intent = IntentType::Unknown;
};
using CampaignList = std::vector<std::shared_ptr<Campaign>>;

// News and offers from the makers. Nobody sends any yet.
class VorlaCampaigns : public VorlaSingleton<VorlaCampaigns> {
public:
    std::string userAdvertisingId;
    CampaignList m_campaigns;
    Multicast<const CampaignList&> CampaignsUpdated;

    void StartGettingCampaigns() {}
    void StopGettingCampaigns(bool /*unloadImages*/) {}
    bool HasAnyCampaigns() const { return !m_campaigns.empty(); }
    bool HasCampaigns(Campaign::IntentType) const { return false; }
    bool HasUnseenCampaigns(Campaign::IntentType) const { return false; }
    CampaignList InboxCampaigns() const { return {}; }
};
