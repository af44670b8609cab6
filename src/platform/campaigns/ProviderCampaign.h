// Nothing in the game uses this yet: for campaigns of other providers.
#pragma once

#include <string>

#include "engine/scene/Component.h"
#include "platform/campaigns/VorlaCampaigns.h"

// Campaigns as any provider may hand them out, and ours as one of them. It
// chooses its words once, in 18 languages, when UpdateLocales is called. The
// game shows those of VorlaCampaigns.

namespace Campaigns {

namespace DTO {

ENUM(IntentType, InboxMessage, Interstitial, Unknown)
ENUM(CtaType, None, Platform, Deeplink, External)
ENUM(ScheduleType, Broadcast, Continuous, Schedule)

}  // namespace DTO

namespace Interfaces {

class IDtoCore {
public:
    virtual ~IDtoCore() = default;
    virtual std::string GetTitle() const = 0;
    virtual DTO::IntentType Intent() const = 0;  // what a text can't be read as is an error for the caller
    virtual DTO::CtaType CtaTarget() const = 0;
    virtual DTO::ScheduleType ScheduleTarget() const = 0;
    virtual void OpenCtaTarget() = 0;
    virtual std::string GetCtaTarget() const = 0;
};

}  // namespace Interfaces

namespace DTO {

class ParentCampaign : public Component, public Interfaces::IDtoCore {
public:
    std::string GetTitle() const override { return m_Title; }
    IntentType Intent() const override { return {}; }
    CtaType CtaTarget() const override { return {}; }
    ScheduleType ScheduleTarget() const override { return {}; }
    void OpenCtaTarget() override {}
    std::string GetCtaTarget() const override { return {}; }

    static void OpenUrl(const std::string& url);
    void DebugLog(const std::string& message) const { CampaignLogging::DebugLog(Prefix() + message); }
    void InfoLog(const std::string& message) const { CampaignLogging::InfoLog(Prefix() + message); }
    void WarningLog(const std::string& message) const { CampaignLogging::WarningLog(Prefix() + message); }
    void ErrorLog(const std::string& message) const { CampaignLogging::ErrorLog(Prefix() + message); }

    std::string m_Title;
    FIELDS_AFTER(Component, m_Title)

private:
    std::string Prefix() const { return "[" + m_Title + "] "; }
};

}  // namespace DTO

namespace ServiceProviders::Vorla::DTO {

// On the wire these are the same.
using VorlaCampaignDetails = CampaignDetails;
using CampaignRequest = VorlaCampaigns::CampaignRequest;
using VorlaSeenCampaign = VorlaCampaigns::SeenCampaign;

class Campaign : public Campaigns::DTO::ParentCampaign {
public:
    VorlaCampaignDetails m_VorlaCampaignDetails;
    FIELDS_AFTER(ParentCampaign, m_VorlaCampaignDetails)

    void UpdateLocales();  // after the details have come, or the language has changed
    int64_t TimeActivated() const { return m_VorlaCampaignDetails.timeActivated; }
    int32_t Version() const { return m_VorlaCampaignDetails.campaignVersion; }
    bool IsTest() const { return m_VorlaCampaignDetails.isTestCampaign; }
    bool AllowReadMore() const { return m_VorlaCampaignDetails.allowReadMore; }

    Campaigns::DTO::IntentType Intent() const override;
    Campaigns::DTO::CtaType CtaTarget() const override;
    Campaigns::DTO::ScheduleType ScheduleTarget() const override;
    void OpenCtaTarget() override;
    std::string GetCtaTarget() const override;

    std::string GetTitle() const override { return m_titleText; }
    const std::string& GetMessage() const { return m_messageText; }
    std::string GetButtonText() const;
    std::string GetReadMoreText() const { return AllowReadMore() ? m_messageReadMoreText : ""; }
    std::string GetReadMoreLink() const { return AllowReadMore() ? m_messageReadMoreLink : ""; }

    void GetCreativeTexture(const Tracked& receiver, CampaignPicture::Callback onComplete);
    void GetCreativeTextureThumbnail(const Tracked& receiver, CampaignPicture::Callback onComplete);
    void PreLoadCreativeTexture();
    void PreLoadCreativeTextureThumbnail();
    void UnloadCreativeTexture() { m_creativeTexture.Unload(*this); }
    void UnloadCreativeThumbnailTexture() { m_thumbnail.Unload(*this); }
    bool IsCreativeTextureLoaded() const { return m_creativeTexture.IsLoaded(); }
    bool IsCreativeTextureThumbnailLoaded() const { return m_thumbnail.IsLoaded(); }

    template <class T>
    std::optional<T> GetCustomData() const {
        return ::Campaign::CustomDataOf<T>(m_VorlaCampaignDetails);
    }

private:
    std::string m_titleText, m_messageText, m_messageButtonText, m_messageReadMoreText, m_messageReadMoreLink;
    CampaignPicture m_creativeTexture, m_thumbnail;
};

}  // namespace ServiceProviders::Vorla::DTO

}  // namespace Campaigns
