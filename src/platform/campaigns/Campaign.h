#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/scene/Component.h"
#include "platform/campaigns/CampaignPicture.h"

// A campaign as the server sends it. What an answer lacks stays empty.
struct CampaignDetails {
    std::string id, appId, name;
    int32_t campaignVersion = 0;
    std::string assetUrl, thumbnailUrl;
    std::string intent;  // Campaign::IntentType by name
    bool isTestCampaign = false;
    bool allowReadMore = false;
    int32_t maxTitleLength = 0, maxMessageLength = 0;
    int32_t maxInterstitialTitleLength = 0, maxInterstitialMessageLength = 0;
    std::string ctaType;  // Campaign::CtaType by name
    std::string androidStoreUrl, appleStoreUrl, androidDeeplinkUrl, iOsDeeplinkUrl, externalUrl;
    std::string helpshiftID;                          // an article of the support desk
    std::string scheduleType;                         // Campaign::ScheduleType by name
    int64_t timeActivated = 0, deactivationTime = 0;  // ms since 1970
    int32_t durationHours = 0;
    int64_t timeCreated = 0;
    std::string customData;  // JSON for whoever shows it
    bool messageActive = false;
    // By kind and language: "titlede", "de" (the message), "buttonde", "readmorede", "readmoredelink".
    OrderedMap<std::string, std::string> messageLocales;
    FIELDS(id, appId, name, campaignVersion, assetUrl, thumbnailUrl, intent, isTestCampaign, allowReadMore,
           maxTitleLength, maxMessageLength, maxInterstitialTitleLength, maxInterstitialMessageLength, ctaType,
           androidStoreUrl, appleStoreUrl, androidDeeplinkUrl, iOsDeeplinkUrl, externalUrl, helpshiftID, scheduleType,
           timeActivated, deactivationTime, durationHours, timeCreated, customData, messageActive, messageLocales)
};

// A message from the makers: for the inbox, or for the whole screen. Its texts
// follow the player's language at every call, its pictures come when asked for.
//
//   campaign->GetCreativeTexture(*this, [this](const auto& picture) { if (picture) Show(picture); });
//
// All of them come from VorlaCampaigns, which lets them go an hour or two later: keep a Ref.
class Campaign : public Component {
public:
    MEMBER_ENUM(IntentType, InboxMessage, Interstitial, Unknown)
    MEMBER_ENUM(CtaType, None, Platform, Deeplink, External, Helpshift)  // "call to action": what its key does
    MEMBER_ENUM(ScheduleType, Broadcast, Continuous, Schedule)

    void SetCampaignData(CampaignDetails details) { m_campaignDetails = std::move(details); }
    const std::string& Id() const { return m_campaignDetails.id; }
    const std::string& Name() const { return m_campaignDetails.name; }
    int32_t Version() const { return m_campaignDetails.campaignVersion; }
    int64_t TimeActivated() const { return m_campaignDetails.timeActivated; }  // ms since 1970
    // Next year's birthday is a new one. A message that was only corrected isn't.
    bool IsNewSince(int64_t timeActivated) const;
    std::string ActivationDate() const;  // for people
    bool IsTest() const { return m_campaignDetails.isTestCampaign; }
    bool AllowReadMore() const { return m_campaignDetails.allowReadMore; }
    int32_t MaxTitleLength() const { return m_campaignDetails.maxTitleLength; }
    int32_t MaxMessageLength() const { return m_campaignDetails.maxMessageLength; }
    int32_t MaxInterstitialTitleLength() const { return m_campaignDetails.maxInterstitialTitleLength; }
    int32_t MaxInterstitialMessageLength() const { return m_campaignDetails.maxInterstitialMessageLength; }

    // --- What it is. An unknown name is noted in the log with each call.
    IntentType Intent() const;
    ScheduleType ScheduleTarget() const;
    CtaType CtaTarget() const;
    std::string GetCtaTarget() const;  // an address, or the number of an article
    bool HasCtaTarget() const;         // else there is nothing to press
    void OpenCtaTarget();
    void OpenUrl(const std::string& url) const;

    // --- Words
    std::string GetTitle() const { return Localised("title"); }
    std::string GetMessage() const { return Localised(""); }
    std::string GetButtonText() const { return CtaTarget() == CtaType::None ? "" : Localised("button"); }
    std::string GetReadMoreText() const { return AllowReadMore() ? Localised("readmore") : ""; }
    std::string GetReadMoreLink() const { return AllowReadMore() ? Localised("readmore", "link") : ""; }
    const auto& GetMessageLocales() const { return m_campaignDetails.messageLocales; }

    // --- Pictures
    void GetCreativeTexture(const Tracked& receiver, CampaignPicture::Callback onComplete);
    void GetCreativeTextureThumbnail(const Tracked& receiver, CampaignPicture::Callback onComplete);
    void RemoveCreativeTextureCallback(const Tracked& receiver) { m_creativeTexture.RemoveCallback(receiver); }
    void RemoveCreativeTextureThumbnailCallback(const Tracked& receiver) { m_thumbnail.RemoveCallback(receiver); }
    void PreLoadCreativeTexture();
    void PreLoadCreativeTextureThumbnail();
    void UnloadCreativeTexture() { m_creativeTexture.Unload(*this); }
    void UnloadCreativeThumbnailTexture() { m_thumbnail.Unload(*this); }
    bool IsCreativeTextureLoaded() const { return m_creativeTexture.IsLoaded(); }
    bool IsCreativeTextureThumbnailLoaded() const { return m_thumbnail.IsLoaded(); }
    const std::shared_ptr<Texture>& CreativeTexture() const { return m_creativeTexture.GetTexture(); }
    const std::shared_ptr<Texture>& CreativeTextureThumbnail() const { return m_thumbnail.GetTexture(); }
    void SetCreativeTexture(std::shared_ptr<Texture> texture) { m_creativeTexture.SetTexture(std::move(texture)); }
    void SetCreativeTextureThumbnail(std::shared_ptr<Texture> texture) { m_thumbnail.SetTexture(std::move(texture)); }

    // --- More, for whoever shows it
    const std::string& GetCustomDataAsString() const { return m_campaignDetails.customData; }
    template <class T>
    std::optional<T> GetCustomData() const {  // none when there is none, or it is something else
        return CustomDataOf<T>(m_campaignDetails);
    }
    template <class T>
    static std::optional<T> CustomDataOf(const CampaignDetails& details) {
        if (details.customData.empty()) return std::nullopt;
        try {
            return FromJson<T>(details.customData);
        } catch (const std::exception& error) {
            LogWarning("The custom data of '" + details.name + "' can't be read: " + error.what());
            return std::nullopt;
        }
    }

    void DebugLog(const std::string& message) const;
    void InfoLog(const std::string& message) const;
    void WarningLog(const std::string& message) const;
    void ErrorLog(const std::string& message) const;

    FIELDS_AFTER(Component, m_campaignDetails)

private:
    std::string LogPrefix() const { return "[" + Name() + "] "; }
    std::string Localised(std::string_view kind, std::string_view end = {}) const;
    template <class E>
    E Parse(const std::string& text, const char* what, E fallback) const;

    CampaignDetails m_campaignDetails;
    CampaignPicture m_creativeTexture, m_thumbnail;
};
