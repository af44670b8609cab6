#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/Multicast.h"
#include "platform/backend/services/VorlaServer.h"
#include "platform/campaigns/Campaign.h"
#include "platform/campaigns/CampaignAnalytics.h"

using CampaignList = std::vector<Ref<Campaign>>;

// The player's messages from the makers. Each remote value whose key contains
// "QNCampaign" names one; once an hour of real time this fetches the values anew
// and asks the server for those campaigns. It rests during races, and the hour
// counts on.
//
// Each round makes all campaigns anew, and there are none between question and
// answer. Those of the last round live on until the next, without pictures, for
// an open inbox may still show them.
class VorlaCampaigns : public VorlaServer<VorlaCampaigns> {
public:
    using IntentType = Campaign::IntentType;
    struct SeenCampaign {
        std::string id;
        int32_t version = 0;
        int64_t timeActivated = 0;  // ms since 1970; 0: not known. Who was away for a year finds Christmas new again.
        FIELDS(id, version, timeActivated)
        // The same message, whenever it came.
        bool operator==(const SeenCampaign& other) const { return id == other.id && version == other.version; }
    };
    struct CampaignRequest {
        std::vector<std::string> campaignIds;
        std::string userAdId;
        FIELDS(campaignIds, userAdId)
    };

    int32_t m_refreshTime = 3600;  // s
    bool m_loadCreativeImagesOnCreation = false;
    VorlaCampaignsLogging::LogLevel m_logLevel = VorlaCampaignsLogging::LogLevel::Info;
    FIELDS_AFTER(Component, m_refreshTime, m_loadCreativeImagesOnCreation, m_logLevel)
    METHODS(ForceRefresh, ClearSeenCampaigns)

    std::string userAdvertisingId;                    // goes along with every question
    Multicast<const CampaignList&> CampaignsUpdated;  // after every answer, also a failed one

    // --- When to ask
    void StartGettingCampaigns();
    void StopGettingCampaigns(bool unloadImages);
    void ForceRefresh();
    float NextRefreshTime() const;  // s until then
    void SetUserId(const std::string& userId) { m_userId = userId; }
    void SetUserAdvertisingID(const std::string& advertisingId) { userAdvertisingId = advertisingId; }

    // --- What there is
    const CampaignList& AllCampaigns() const { return m_campaigns; }
    CampaignList Campaigns(IntentType intent) const;
    CampaignList InboxCampaigns() const { return Campaigns(IntentType::InboxMessage); }
    CampaignList InterstitialCampaigns() const { return Campaigns(IntentType::Interstitial); }
    CampaignList UnseenCampaigns(IntentType intent) const;
    int CampaignCount(IntentType intent) const { return static_cast<int>(Campaigns(intent).size()); }
    int NumberOfCampaigns() const { return CampaignCount(IntentType::InboxMessage); }
    bool HasAnyCampaigns() const { return HasAnyInboxCampaigns(); }
    bool HasAnyInboxCampaigns() const { return !InboxCampaigns().empty(); }
    bool HasAnyInterstitialCampaigns() const { return !InterstitialCampaigns().empty(); }
    bool HasUnseenCampaigns(IntentType intent) const { return !UnseenCampaigns(intent).empty(); }
    VorlaCampaignsLogging::LogLevel LogLevel() const { return m_logLevel; }

    // --- What the player has seen: this version of it, or a later one. Kept in the file "SeenCampaigns".
    bool HasSeenCampaign(const Campaign& campaign) const;
    void AddSeenCampaign(const std::string& campaignId, int32_t campaignVersion);
    void RemoveSeenCampaign(const std::string& campaignId, int32_t campaignVersion);
    void ClearSeenCampaigns();

    // --- Pictures of all, as long as there is something in the inbox
    void LoadImages();
    void UnloadImages(bool mainTextures, bool thumbnails);
    void DestroyCampaigns();  // for good

    void OnStart() override;
    void OnFrame() override;

protected:
    std::string GetDevServerBaseAddress() override;
    std::string GetProductionServerBaseAddress() override;
    std::string GetAuthUser() override;

private:
    using Answer = std::optional<std::vector<Value>>;

    Routine CampaignRefresh();
    void StartRefreshing();
    void FirebaseFetchCampaigns();
    void TryAgainSoon();
    std::vector<std::string> GetFirebaseCampaignIds() const;
    void ParseCampaigns();
    void RequestCampaignsFromServer(const std::vector<std::string>& campaignIds);
    void OnAnswer(bool isDone, const Answer& answer);
    void Add(const CampaignDetails& details);
    void ReplaceCampaigns();
    void CleanSeenCampaigns();
    void LoadSeenCampaignsFile();
    void SaveSeenCampaignsFile() const;

    CampaignList m_campaigns, m_replaced;
    std::vector<SeenCampaign> m_seenCampaigns;
    RoutineId m_refreshRoutine = 0;
    bool m_updateCampaigns = false;  // new values have come
    double m_lastFetchTime = 0;      // real time; 0: never
    bool m_hasFailed = false;        // the last time
    int m_round = 0;                 // a late answer to an earlier one is dropped
    bool m_firstFetch = true;
    bool m_isOver = false;  // after DestroyCampaigns
    std::string m_userId;
};
