// The service that hands out messages for the inbox. It knows those of
// assets/phone/campaigns, and what a file campaigns.json in the phone's folder
// adds or replaces: a list of such records, found by their ids.
#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/Resources.h"
#include "phone/Phone.h"
#include "phone/PhoneServer.h"

namespace {

constexpr const char* k_pictures = "/campaigns/pictures/";

std::string FolderOfCampaigns() { return AssetFolder() + "/phone/campaigns/"; }

// Both files are read anew on each call. The phone's own file comes second, so a record there
// replaces the whole asset record with the same id, not single fields of it. A file that can't be
// read counts as an empty list.
ValueMap ReadCampaigns() {  // by id
    ValueMap campaigns;
    for (const std::string& file :
         {FolderOfCampaigns() + "campaigns.json", TheHost().phoneFolder + "/campaigns.json"}) {
        const Value records = ParseContentJson(ReadFile(file).value_or("[]"), file);
        for (size_t i = 0; i < records.Size(); ++i) campaigns[records[i]["id"].AsText()] = records[i];
    }
    return campaigns;
}

int64_t ToMilliseconds(DateTime time) { return static_cast<int64_t>(time.ToUnixSeconds() * 1000); }
DateTime FromMilliseconds(const Value& time) {
    return DateTime::FromUnixSeconds(static_cast<double>(time.AsInt64()) / 1000);
}

// What comes back each year began on that day of this one, or of the last.
void MoveToThisYear(ValueMap& campaign) {
    // Say a campaign ran from 20 December 2020 to 5 January 2021 and it is 2 January 2024. Its day
    // in 2024 is still ahead, so the year drops to 2023. Both times then move by the same 1095
    // days, and it ends on 5 January 2024.
    const DateTime now = UtcNow(), first = FromMilliseconds(campaign["timeActivated"]);
    DateTime::Fields day = first.ToFields();
    day.year = now.ToFields().year;
    if (DateTime::From(day) > now) --day.year;
    const int64_t later = ToMilliseconds(DateTime::From(day, DateTime::Kind::Utc)) - ToMilliseconds(first);
    for (const char* time : {"timeActivated", "deactivationTime"}) campaign[time] = campaign[time].AsInt64() + later;
}

// The start belongs to the span, the end doesn't, and an end of 0 means that it has none.
bool IsOut(const Value& campaign) {
    const int64_t now = ToMilliseconds(UtcNow()), end = campaign["deactivationTime"].AsInt64();
    return campaign["messageActive"].AsBool() && campaign["timeActivated"].AsInt64() <= now && (end == 0 || now < end);
}

// Campaigns come in the order of the ids asked for. Unknown ones and those that aren't out are
// left out without an error, so the list may be shorter than the question.
PhoneServer::Response Answer(Phone& phone, const PhoneServer::Request& request) {
    if (!request.header("Authorization").starts_with("Basic ")) return {401};
    const ValueMap known = ReadCampaigns();
    const Value question = ParseJson(request.body), ids = question["campaignIds"];
    phone.Log("CampaignServer", {{"asked", question}});
    ValueList answer;
    for (size_t i = 0; i < ids.Size(); ++i) {
        const Value* found = known.Find(ids[i].AsText());
        if (!found) continue;
        ValueMap campaign = *found->Map();
        // This must come before IsOut, which would otherwise judge a yearly campaign by the dates
        // of its first year.
        if (campaign["isYearly"].AsBool()) MoveToThisYear(campaign);
        if (!IsOut(campaign)) continue;
        for (const char* picture : {"assetUrl", "thumbnailUrl"}) {
            const std::string name = campaign[picture].AsText();
            // The bare file name becomes an address that leads back to AnswerPicture. An empty
            // name stays empty.
            if (!name.empty()) campaign[picture] = std::string("http://phone") + k_pictures + name;
        }
        answer.emplace_back(campaign);
    }
    return {200, ToJson(answer)};
}

PhoneServer::Response AnswerPicture(const PhoneServer::Request& request) {
    const std::string name = request.path.substr(std::string_view(k_pictures).size());
    // Only files directly in the campaigns' folder have pictures to give, so a name with a slash
    // finds nothing.
    if (name.find('/') != name.npos) return {404};
    auto picture = ReadFile(FolderOfCampaigns() + name);
    if (!picture) return {404};
    return {200, std::move(*picture), "image/png"};
}

class CampaignServer {
public:
    explicit CampaignServer(Phone& phone) {
        phone.Server().Answer("/campaigns/v1/getCampaignsById",
                              [&phone](const auto& request) { return Answer(phone, request); });
        phone.Server().Answer(k_pictures, &AnswerPicture);
    }
};

PHONE_SERVICE(CampaignServer, CampaignServer)

}  // namespace
