// The makers' messages as they come from the server, and what decides who gets them.
#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/render/Texture.h"
#include "engine/scene/Template.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UIImage.h"
#include "phone/AppAnalytics.h"
#include "phone/Phone.h"
#include "platform/analytics/FirebaseAnalyticsStrategy.h"
#include "platform/campaigns/VorlaCampaigns.h"
#include "platform/core/VorlaCore.h"

namespace Campaigns::ServiceProviders::Vorla::TestApp {

// --- What a player is to the campaign service

class CampaignsUserProperties : public Component {
public:
    using Properties = OrderedMap<std::string, std::string>;

    void OnStart() override {
        // This class lists no METHODS for the scene to call; its two buttons are bound here
        // instead.
        m_campaignsButton->m_onClick.Add([this] { OnCampaignsButtonPressed(); });
        m_submitButton->m_onClick.Add([this] { OnSubmitButtonPressed(); });
    }
    void OnCampaignsButtonPressed() { LoadSceneFile("VorlaPlatformBoot"); }
    void OnSubmitButtonPressed() {
        try {
            // The text that reports success is set after this call and inside the try, so it
            // appears only if nothing was thrown. Any std::exception ends up in the log and in the
            // same text field.
            SendCampaignUserProperties();
            m_results->SetText("User Properties Sent: UserID - " + m_userIDInput->GetText() + " Total Runs - " +
                               m_totalRunsInput->GetText());
        } catch (const std::exception& error) {
            LogError(error.what());
            m_results->SetText(std::string("Error Sending User Properties ") + error.what());
        }
    }
    void SendCampaignUserProperties() {
        CampaignsLogUserUpdate(
            {{"CampaignsUserID", m_userIDInput->GetText()}, {"CampaignsTotalRuns", m_totalRunsInput->GetText()}});
    }
    static void CampaignsLogUserUpdate(const Properties& parameters) {
        // Goes straight to the phone's analytics and not through VorlaAnalytics, so it works
        // without that service having been set up.
        auto& analytics = World::Current().Service<Phone>().Get<AppAnalytics>();
        for (const auto& [name, text] : parameters) {
            // Names and values pass through the formatting of the Firebase strategy before they
            // are set. The properties go one by one: if the second throws, the first has already
            // been set and stays so.
            const std::string key = FirebaseAnalyticsStrategy::FirebaseFormatUserProp(name),
                              value = FirebaseAnalyticsStrategy::FirebaseFormatUserValue(text);
            analytics.SetUserProperty(key, value);
            LogInfo("SetUserProperty: " + key + ", " + value);
        }
    }

    Ref<UIInputField> m_userIDInput, m_totalRunsInput;
    Ref<UIButton> m_campaignsButton, m_submitButton;
    Ref<UIText> m_results;
    FIELDS_AFTER(Component, m_userIDInput, m_totalRunsInput, m_campaignsButton, m_submitButton, m_results)
};

// --- Views, which others fill

class CampaignListEntry : public Component {
public:
    void SetName(const std::string& name) { m_name->SetText(name); }
    UIButton& GetButton() const { return *m_button; }

    Ref<UIText> m_name;
    Ref<UIButton> m_button;
    FIELDS_AFTER(Component, m_name, m_button)
};

// One line of the log. An error turns the text red and nothing turns it back, so each message
// needs a fresh copy, which CampaignsTest::AddLog makes.
class DebugListEntry : public Component {
public:
    void SetLog(const std::string& log, bool isError) {
        m_log->SetText(log);
        if (isError) m_log->SetColour({1, 0, 0, 1});
    }
    Ref<UIText> m_log;
    FIELDS_AFTER(Component, m_log)
};

// Holds nothing but its texts. CampaignsTest fills them once, when it starts.
class DeviceView : public Component {
public:
    void SetUserAdID(const std::string& id) { m_userAdID->SetText(id); }
    void SetAppVersion(const std::string& version) { m_appVersion->SetText(version); }
    void SetOperatingSystem(const std::string& system) { m_operatingSystem->SetText(system); }
    void SetCountry(const std::string& country) { m_country->SetText(country); }
    void SetLanguage(const std::string& language) { m_language->SetText(language); }

    Ref<UIText> m_userAdID, m_appVersion, m_operatingSystem, m_country, m_language;
    FIELDS_AFTER(Component, m_userAdID, m_appVersion, m_operatingSystem, m_country, m_language)
};

// Turns the values of one campaign into texts and pictures, but doesn't know the campaign itself.
// Whatever isn't set again keeps what the previous campaign left there, so CampaignsTest::Show has
// to go through all the setters each time. A new text needs its setter, its place among the fields
// and a call in Show.
class CampaignView : public Component {
public:
    void SetVersion(int version) { m_version->SetText(std::to_string(version)); }
    void SetIntent(::Campaign::IntentType intent) { m_intent->SetText(EnumName(intent)); }
    void SetCTAType(::Campaign::CtaType type) { m_ctaType->SetText(EnumName(type)); }
    void SetScheduleType(::Campaign::ScheduleType type) { m_scheduleType->SetText(EnumName(type)); }
    void SetIsTest(bool isTest) { m_isTest->SetText(Value(isTest).AsText()); }
    void SetIsSeen(bool isSeen) { m_isSeen->SetText(Value(isSeen).AsText()); }
    void SetAllowReadMore(bool isAllowed) { m_allowReadMore->SetText(Value(isAllowed).AsText()); }
    void SetTitleLocale(const std::string& title) { m_titleLocale->SetText(title); }
    void SetMessageLocale(const std::string& message) { m_messageLocale->SetText(message); }
    void SetReadMoreLocale(const std::string& text) { m_readMoreLocale->SetText(text); }
    void SetReadMoreLink(const std::string& link) { m_readMoreLink->SetText(link); }
    void SetMaxTitleLength(int length) { m_maxTitleLength->SetText(std::to_string(length)); }
    void SetMaxMessageLength(int length) { m_maxMessageLength->SetText(std::to_string(length)); }
    void SetMaxInterstitialTitleLength(int length) { m_maxInterstitialTitleLength->SetText(std::to_string(length)); }
    void SetMaxInterstitialMessageLength(int length) {
        m_maxInterstitialMessageLength->SetText(std::to_string(length));
    }
    void SetTexture(std::shared_ptr<Texture> texture) { m_image->SetTexture(std::move(texture)); }
    void SetThumbnailTexture(std::shared_ptr<Texture> texture) { m_thumbnail->SetTexture(std::move(texture)); }
    // Clears the picture, so that the previous campaign's isn't seen while the next one is still
    // being fetched.
    void UnsetTexture() { m_image->SetTexture(nullptr); }
    void UnsetThumbnailTexture() { m_thumbnail->SetTexture(nullptr); }
    // The view binds no clicks itself: CampaignsTest adds the handlers and decides for each
    // campaign whether the button can be pressed.
    UIButton& GetCTAButton() const { return *m_ctaButton; }
    UIButton& GetReadMoreButton() const { return *m_readMoreButton; }

    Ref<UIText> m_version, m_intent, m_scheduleType, m_ctaType, m_isTest, m_isSeen, m_titleLocale, m_messageLocale,
        m_allowReadMore, m_readMoreLocale, m_readMoreLink, m_maxTitleLength, m_maxMessageLength,
        m_maxInterstitialTitleLength, m_maxInterstitialMessageLength;
    Ref<UIButton> m_ctaButton, m_readMoreButton;
    Ref<UIRawImage> m_image, m_thumbnail;
    FIELDS_AFTER(Component, m_version, m_intent, m_scheduleType, m_ctaType, m_ctaButton, m_isTest, m_isSeen,
                 m_titleLocale, m_messageLocale, m_allowReadMore, m_readMoreLocale, m_readMoreLink, m_readMoreButton,
                 m_maxTitleLength, m_maxMessageLength, m_maxInterstitialTitleLength, m_maxInterstitialMessageLength,
                 m_image, m_thumbnail)
};

// --- Who fills them

class CampaignsTest : public Component {
public:
    void OnStart() override {
        m_device->SetUserAdID(VorlaCore::AdvertisingIdentifier());
        m_device->SetAppVersion(VorlaCore::GetBundleVersion());
        m_device->SetOperatingSystem(TheHost().system);
        m_device->SetCountry(VorlaCore::GetSystemCountry());
        m_device->SetLanguage(VorlaCore::GetSystemLanguageString());
        VorlaCampaigns& campaigns = *VorlaCampaigns::Create();
        // Subscribed before FetchCampaigns at the end of this method, so that the first answer
        // can't be missed.
        campaigns.CampaignsUpdated.Add(this, [this](const CampaignList& all) { ShowList(all); });
        // Both buttons are bound once and look up m_shown when pressed, so Show needn't bind them
        // again for each campaign. The test covers the time before the first campaign has come.
        m_view->GetCTAButton().m_onClick.Add([this] {
            if (m_shown) m_shown->OpenCtaTarget();
        });
        m_view->GetReadMoreButton().m_onClick.Add([this] {
            if (m_shown) m_shown->OpenUrl(m_shown->GetReadMoreLink());
        });
        FetchCampaigns();
    }
    void FetchCampaigns() {
        // Logged before the request, so this line stands above the answer even if the answer comes
        // within the call.
        AddLog("Asking for campaigns", false);
        VorlaCampaigns::Get()->ForceRefresh();
    }

    Ref<DeviceView> m_device;
    Ref<CampaignView> m_view;
    Ref<CampaignListEntry> m_listEntry;
    Ref<DebugListEntry> m_logEntry;
    Ref<Object> m_list, m_logList;
    FIELDS_AFTER(Component, m_device, m_view, m_listEntry, m_logEntry, m_list, m_logList)
    METHODS(FetchCampaigns)

private:
    void ShowList(const CampaignList& campaigns) {
        // An empty list counts as an error and is written in red.
        AddLog(std::to_string(campaigns.size()) + " campaigns have come", campaigns.empty());
        // Walks over a copy of the children, since destroying entries may change the list itself.
        // The template may be one of them and has to be spared, because the new entries are cloned
        // from it.
        for (Object* entry : std::vector<Object*>(m_list->Children())) {
            if (entry != &m_listEntry->GetObject()) Destroy(entry);
        }
        for (const Ref<::Campaign>& campaign : campaigns) {
            Object& made = Clone(m_listEntry->GetObject(), {.parent = m_list.Get()});
            made.SetName(campaign->Name());
            // Shows the copy even if the template is kept inactive.
            made.SetActive(true);
            auto& entry = *made.Find<CampaignListEntry>();
            entry.SetName(campaign->Name());
            // Each entry keeps its own Ref to its campaign and tests it at the press, as the
            // campaign may be gone by then.
            entry.GetButton().m_onClick.Add([this, campaign] {
                if (campaign) Show(*campaign);
            });
        }
        // Opens the first campaign without waiting for a click. An empty list leaves the view and
        // m_shown as they were.
        if (!campaigns.empty()) Show(*campaigns.front());
    }

    void Show(::Campaign& campaign) {
        // Set before the pictures are asked for, because their callbacks compare against it and
        // may come at once.
        m_shown = &campaign;
        CampaignView& view = *m_view;
        view.SetVersion(campaign.Version());
        view.SetIntent(campaign.Intent());
        view.SetCTAType(campaign.CtaTarget());
        view.SetScheduleType(campaign.ScheduleTarget());
        view.SetIsTest(campaign.IsTest());
        // Whether it has been seen is known to the service, not to the campaign.
        view.SetIsSeen(VorlaCampaigns::Get()->HasSeenCampaign(campaign));
        view.SetAllowReadMore(campaign.AllowReadMore());
        view.SetTitleLocale(campaign.GetTitle());
        view.SetMessageLocale(campaign.GetMessage());
        view.SetReadMoreLocale(campaign.GetReadMoreText());
        view.SetReadMoreLink(campaign.GetReadMoreLink());
        view.SetMaxTitleLength(campaign.MaxTitleLength());
        view.SetMaxMessageLength(campaign.MaxMessageLength());
        view.SetMaxInterstitialTitleLength(campaign.MaxInterstitialTitleLength());
        view.SetMaxInterstitialMessageLength(campaign.MaxInterstitialMessageLength());
        // A button that has nowhere to lead can't be pressed: an empty target or link disables it.
        view.GetCTAButton().SetInteractable(!campaign.GetCtaTarget().empty());
        view.GetReadMoreButton().SetInteractable(!campaign.GetReadMoreLink().empty());
        // Cleared before the requests below. If a picture came back within the call, clearing
        // afterwards would wipe it again.
        view.UnsetTexture();
        view.UnsetThumbnailTexture();
        // A picture may arrive after another campaign was chosen. Say A is opened and then B: when
        // the picture of A comes, m_shown is B and asked is A, so it is dropped and doesn't land
        // in the view of B.
        const auto isShown = [this, asked = Ref<::Campaign>(&campaign)] { return m_shown == asked; };
        // Here view refers to the component behind m_view, not to a local object, so capturing it
        // by reference still holds after this method has returned.
        campaign.GetCreativeTexture(*this, [&view, isShown](const auto& picture) {
            if (isShown()) view.SetTexture(picture);
        });
        campaign.GetCreativeTextureThumbnail(*this, [&view, isShown](const auto& picture) {
            if (isShown()) view.SetThumbnailTexture(picture);
        });
    }

    // Lines are only ever added, so the log grows with each request and each answer for as long as
    // the scene is open.
    void AddLog(const std::string& text, bool isError) {
        Object& line = Clone(m_logEntry->GetObject(), {.parent = m_logList.Get()});
        line.SetActive(true);
        line.Find<DebugListEntry>()->SetLog(text, isError);
    }

    // The campaign last given to Show, and none before that. The two buttons act on it, and late
    // pictures are checked against it.
    Ref<::Campaign> m_shown;
};

COMPONENT(CampaignsUserProperties)
COMPONENT(CampaignListEntry)
COMPONENT(DebugListEntry)
COMPONENT(DeviceView)
COMPONENT(CampaignView)
COMPONENT(CampaignsTest)

}  // namespace Campaigns::ServiceProviders::Vorla::TestApp
