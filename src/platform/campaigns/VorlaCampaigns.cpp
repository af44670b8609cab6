/*
 * Keeps the list of current campaigns up to date and remembers which of them the player has seen.
 * A routine waits out the pause and fetches the remote values; once they are active, a flag makes
 * the next OnFrame collect the ids and post them to the server. OnAnswer turns the records into
 * campaign components and tells the listeners. Failures shorten the pause, and a round number ties
 * each answer to its question. The seen list is separate: it is loaded in OnStart and written to
 * its file after changes.
 */
#include "platform/campaigns/VorlaCampaigns.h"

#include <algorithm>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/device/Device.h"
#include "phone/Phone.h"
#include "phone/RemoteValues.h"
#include "platform/core/AppSettings.h"
#include "platform/core/UserDetails.h"

COMPONENT(VorlaCampaigns)

namespace {

using CampaignLog = VorlaCampaignsLogging;

constexpr const char* k_endpoint = "campaigns/v1/getCampaignsById";
constexpr std::string_view k_keyMarker = "QNCampaign", k_noCampaign = "None";
constexpr size_t k_mostCampaigns = 100;     // nobody reads more, and all are made within a frame
constexpr double k_fetchCacheExpiry = 300;  // s for which fetched values are good enough
constexpr int32_t k_retryTime = 60;         // s after which a silent server is asked again

// Null means that something is left out.
Value WithoutNulls(const Value& value) {
    // Only maps are gone through: a list comes back as it is, with the nulls inside it.
    if (!value.IsMap()) return value;
    ValueMap given;
    for (const auto& [key, one] : *value.Map()) {
        if (!one.IsNone()) given[key] = WithoutNulls(one);
    }
    return given;
}

// One that is wrong has no id; the others are shown.
CampaignDetails ReadDetails(const Value& record) {
    CampaignDetails details;
    const bool isRead = !record.IsNone() && Guarded("The campaign '" + record["id"].AsText() + "'", nullptr,
                                                    [&] { FromValue(details, WithoutNulls(record)); });
    // A failed reading may have filled some fields already, so empty details are returned instead;
    // OnAnswer skips them for their empty id.
    return isRead ? details : CampaignDetails();
}

std::string SeenFile() { return TheHost().dataFolder + "/SeenCampaigns"; }

}  // namespace

std::string VorlaCampaigns::GetDevServerBaseAddress() { return AppSettings::Get().m_campaignDevServerUrl; }
std::string VorlaCampaigns::GetProductionServerBaseAddress() { return AppSettings::Get().m_campaignServerUrl; }
std::string VorlaCampaigns::GetAuthUser() { return "user:" + AppSettings::Get().m_campaignPassword; }

void VorlaCampaigns::OnStart() {
    auto& details = GetObject().Add<UserDetails>();
    // Takes an id that is there already; the handler below takes later ones. A new id is only
    // stored, and goes to the server with the next round.
    if (UserDetails::HasUserId()) m_userId = UserDetails::UserId();
    details.OnUserIdUpdated.Add(this, [this](const std::string& userId) { SetUserId(userId); });
    LoadSeenCampaignsFile();
}

void VorlaCampaigns::OnFrame() {
    // The flag is cleared before parsing, so several activations before a frame make one round.
    if (std::exchange(m_updateCampaigns, false)) ParseCampaigns();
}

// --- When to ask

void VorlaCampaigns::StartGettingCampaigns() {
    if (m_isOver) return;
    // Only the first start fetches at once. Later ones go on with the old count: with a pause of
    // 3600 s, stopping after 3000 s and starting 900 s later makes a fetch due immediately.
    if (std::exchange(m_firstFetch, false)) FirebaseFetchCampaigns();
    StartRefreshing();
}

void VorlaCampaigns::StopGettingCampaigns(bool unloadImages) {
    // Only the waiting ends here. A fetch or question already on its way still brings its
    // campaigns.
    StopRoutine(std::exchange(m_refreshRoutine, 0));
    if (unloadImages) UnloadImages(true, true);
}

void VorlaCampaigns::ForceRefresh() {
    // Fetching first sets m_lastFetchTime, so the restarted routine waits a whole pause. Values
    // younger than k_fetchCacheExpiry may be used again, but the server is asked anew.
    FirebaseFetchCampaigns();
    StartRefreshing();
}

void VorlaCampaigns::StartRefreshing() {
    // The old routine has to go first, or two would wait and fetch side by side.
    StopRoutine(m_refreshRoutine);
    m_refreshRoutine = StartRoutine(CampaignRefresh());
}

Routine VorlaCampaigns::CampaignRefresh() {
    while (true) {
        // With a pause of 0 the wait would be over as soon as it began, and the loop would fetch
        // without end. It is checked on each turn because the field is public.
        m_refreshTime = std::max(m_refreshTime, 1);
        co_await Until([this] { return NextRefreshTime() <= 0; });
        FirebaseFetchCampaigns();
    }
}

float VorlaCampaigns::NextRefreshTime() const {
    // A failure shortens the pause to 60 s, but never lengthens a shorter one. With 3600 s and a
    // fetch 600 s ago, 3000 s are left; had that fetch failed, 0.
    const int32_t pause = m_hasFailed ? std::min(m_refreshTime, k_retryTime) : m_refreshTime;
    // Before the first fetch this is the whole pause and doesn't count down. CampaignRefresh would
    // wait forever then, so its starters must see to a fetch first.
    if (m_lastFetchTime <= 0) return static_cast<float>(pause);
    return static_cast<float>(std::max(0.0, m_lastFetchTime + pause - GetWorld().Time().real));
}

void VorlaCampaigns::FirebaseFetchCampaigns() {
    m_hasFailed = false;
    // Set when asking, not when the answer comes, so the pause includes the time the fetch takes.
    m_lastFetchTime = GetWorld().Time().real;
    auto& values = GetWorld().Service<Phone>().Get<RemoteValues>();
    // Both callbacks may come after this component is gone; the reference is empty then, and they
    // do nothing.
    const Ref<VorlaCampaigns> self(this);
    values.Fetch(
        [&values, self](bool isDone) {
            CampaignLog::InfoLog(isDone ? "Remote values fetched" : "Remote values can't be fetched");
            if (!self) return;
            if (!isDone) return self->TryAgainSoon();
            values.Activate([self] {  // the new ids count only after that
                if (self) self->m_updateCampaigns = true;
            });
        },
        k_fetchCacheExpiry);
}

// --- One round

// An inbox would stay empty for an hour because the network came late, or a server had hiccups.
void VorlaCampaigns::TryAgainSoon() {
    // Shortens the pause in NextRefreshTime. If the device is offline, a fetch also follows as
    // soon as it is online again, without waiting for that pause.
    m_hasFailed = true;
    Device& device = GetWorld().Service<Device>();
    if (device.IsOnline()) return;
    device.OnceOnline([self = Ref<VorlaCampaigns>(this)] {
        if (self && !self->m_isOver) self->FirebaseFetchCampaigns();
    });
}

std::vector<std::string> VorlaCampaigns::GetFirebaseCampaignIds() const {
    std::vector<std::string> ids;
    for (const auto& [key, value] : GetWorld().Service<Phone>().Get<RemoteValues>().Active()) {
        // The marker may stand anywhere in the key. The value "None" marks a key that has no
        // campaign at present.
        if (key.find(k_keyMarker) != key.npos && value != k_noCampaign) ids.push_back(value);
    }
    return ids;
}

void VorlaCampaigns::ParseCampaigns() {
    if (m_isOver) return;
    std::vector<std::string> ids = GetFirebaseCampaignIds();
    if (!m_userId.empty()) ids.push_back(m_userId);  // some are meant for one player
    // Comes before the check for ids: if there are none any more, the old campaigns must still go.
    ReplaceCampaigns();
    if (!ids.empty()) RequestCampaignsFromServer(ids);
}

void VorlaCampaigns::ReplaceCampaigns() {
    // Campaigns live for two rounds: the third round destroys those of the first and sets those of
    // the second aside. Some may have been destroyed elsewhere by now, hence the check.
    for (const Ref<Campaign>& campaign : m_replaced) {
        if (campaign) Destroy(&campaign->GetObject());
    }
    m_replaced = std::exchange(m_campaigns, {});
    for (const Ref<Campaign>& campaign : m_replaced) {
        campaign->UnloadCreativeTexture();
        campaign->UnloadCreativeThumbnailTexture();
    }
}

void VorlaCampaigns::RequestCampaignsFromServer(const std::vector<std::string>& campaignIds) {
    try {
        Post<Answer>(ToValue(CampaignRequest{campaignIds, userAdvertisingId}), k_endpoint,
                     [this, round = ++m_round](bool isDone, const Answer& answer) {
                         if (round == m_round && !m_isOver) OnAnswer(isDone, answer);
                     });
    } catch (const std::exception& error) {
        CampaignLog::ErrorLog(std::string("Error posting to server") + error.what());
        throw;
    }
}

void VorlaCampaigns::OnAnswer(bool isDone, const Answer& answer) {
    if (isDone && answer) {
        for (const Value& record : *answer) {
            if (m_campaigns.size() == k_mostCampaigns) break;
            const CampaignDetails details = ReadDetails(record);
            // Records that can't be read don't count towards k_mostCampaigns.
            if (!details.id.empty()) Add(details);
        }
    } else {
        CampaignLog::InfoLog("The server has no campaigns for us");
    }
    // An answer without a list isn't a failure: it isn't asked for again soon, listeners get an
    // empty list, and the seen list stays as it is.
    if (!isDone) TryAgainSoon();
    if (CampaignsUpdated.IsEmpty()) return;
    CampaignsUpdated(m_campaigns);
    if (isDone && answer) CleanSeenCampaigns();  // or after one lost request all would be new again
}

void VorlaCampaigns::Add(const CampaignDetails& details) {
    auto& campaign = Object::Create(details.name, {.parent = &GetObject()}).Add<Campaign>();
    campaign.SetCampaignData(details);
    if (m_loadCreativeImagesOnCreation) {
        campaign.PreLoadCreativeTexture();
        if (!details.thumbnailUrl.empty()) campaign.PreLoadCreativeTextureThumbnail();
    }
    m_campaigns.emplace_back(&campaign);
}

// --- What there is

CampaignList VorlaCampaigns::Campaigns(IntentType intent) const {
    CampaignList found;
    for (const Ref<Campaign>& campaign : m_campaigns) {
        if (campaign->Intent() == intent) found.push_back(campaign);
    }
    return found;
}

CampaignList VorlaCampaigns::UnseenCampaigns(IntentType intent) const {
    CampaignList unseen = Campaigns(intent);
    std::erase_if(unseen, [&](const Ref<Campaign>& campaign) { return HasSeenCampaign(*campaign); });
    return unseen;
}

// --- What the player has seen

bool VorlaCampaigns::HasSeenCampaign(const Campaign& campaign) const {
    return std::ranges::any_of(m_seenCampaigns, [&](const SeenCampaign& seen) {
        // Without a known time the year is left out, and id and version decide. A seen version 3
        // covers versions 1 to 3 of that id, while version 4 is new.
        const bool isOfEarlierYear = seen.timeActivated > 0 && campaign.IsNewSince(seen.timeActivated);
        return seen.id == campaign.Id() && seen.version >= campaign.Version() && !isOfEarlierYear;
    });
}

void VorlaCampaigns::AddSeenCampaign(const std::string& campaignId, int32_t campaignVersion) {
    SeenCampaign seen{campaignId, campaignVersion};
    for (const Ref<Campaign>& campaign : m_campaigns) {
        // The time comes from the current campaigns. For an id that isn't among them it stays 0.
        if (campaign->Id() == campaignId) seen.timeActivated = campaign->TimeActivated();
    }
    // Equality leaves out the time, so the old entry goes and the new one brings the latest time.
    if (std::erase(m_seenCampaigns, seen) > 0) CampaignLog::InfoLog("Campaign already in seen campaign list");
    m_seenCampaigns.push_back(seen);
    SaveSeenCampaignsFile();
}

void VorlaCampaigns::RemoveSeenCampaign(const std::string& campaignId, int32_t campaignVersion) {
    // Takes out just this version. An entry with a later one still makes the campaign count as
    // seen.
    std::erase(m_seenCampaigns, SeenCampaign{campaignId, campaignVersion});
    SaveSeenCampaignsFile();
}

void VorlaCampaigns::ClearSeenCampaigns() {
    m_seenCampaigns.clear();
    SaveSeenCampaignsFile();
}

// Forgets those that are over: next year they are new again.
void VorlaCampaigns::CleanSeenCampaigns() {
    const size_t over = std::erase_if(m_seenCampaigns, [&](const SeenCampaign& seen) {
        return std::ranges::none_of(m_campaigns, [&](const Ref<Campaign>& campaign) {
            // It is enough that the seen id is part of a current one: "xmas" is kept while "xmas2"
            // is there. Versions don't matter here.
            return campaign->Id().find(seen.id) != std::string::npos;
        });
    });
    if (over > 0) SaveSeenCampaignsFile();
}

void VorlaCampaigns::LoadSeenCampaignsFile() {
    const auto text = ReadFile(SeenFile());
    // The first start has no file yet, so one is written with the list as it stands.
    if (!text) return SaveSeenCampaignsFile();
    if (text->empty()) return;
    try {
        std::vector<std::optional<SeenCampaign>> entries;
        ReadJson(TypeOf<decltype(entries)>(), &entries, *text);
        // Cleared only once the whole text has been read, so a damaged file leaves the list
        // untouched.
        m_seenCampaigns.clear();
        for (const auto& entry : entries) {
            if (!entry)
                CampaignLog::ErrorLog("m_seenCampaigns has a null entry");
            else if (entry->id.empty())
                CampaignLog::ErrorLog("m_seenCampaigns has a campaign with a null id");
            else
                m_seenCampaigns.push_back(*entry);
        }
    } catch (const std::exception& error) {
        CampaignLog::ErrorLog(std::string("The list of seen campaigns is damaged: ") + error.what());
    }
}

void VorlaCampaigns::SaveSeenCampaignsFile() const {
    // The text is made now and goes along as a copy, so later changes to the list, or the end of
    // this component, don't touch what is written.
    WriteLater(SeenFile(), [file = SeenFile(), text = ToJson(ToValue(m_seenCampaigns))] { WriteFile(file, text); });
}

// --- Pictures

void VorlaCampaigns::LoadImages() {
    if (!HasAnyInboxCampaigns()) return;
    for (const Ref<Campaign>& campaign : m_campaigns) {
        // The callback has its own copy of the id, since a campaign may be gone before its picture
        // arrives: the receiver is this component, not the campaign.
        const auto tell = [id = campaign->Id()](const char* problem) {
            return [id, problem](const std::shared_ptr<Texture>& picture) {
                if (!picture) CampaignLog::InfoLog(problem + id);
            };
        };
        if (!campaign->IsCreativeTextureLoaded())
            campaign->GetCreativeTexture(*this, tell("Could not get primary image for campaign: "));
        if (!campaign->IsCreativeTextureThumbnailLoaded())
            campaign->GetCreativeTextureThumbnail(*this, tell("Could not get thumbnail image for campaign: "));
    }
}

void VorlaCampaigns::UnloadImages(bool mainTextures, bool thumbnails) {
    if (!HasAnyInboxCampaigns()) return;
    for (const Ref<Campaign>& campaign : m_campaigns) {
        if (mainTextures) campaign->UnloadCreativeTexture();
        if (thumbnails) campaign->UnloadCreativeThumbnailTexture();
    }
}

void VorlaCampaigns::DestroyCampaigns() {
    if (!HasAnyInboxCampaigns()) return;
    ReplaceCampaigns();
    // From now on StartGettingCampaigns and ParseCampaigns return at once, and late answers are
    // dropped.
    m_isOver = true;
}
