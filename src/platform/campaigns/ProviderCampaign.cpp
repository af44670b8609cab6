/*
 * Turns the details of one campaign into what a screen can show: words in the player's language,
 * enum values, a link for the button and two pictures. The words are chosen by UpdateLocales and
 * kept, so the getters for them give nothing until it has run. Enum values and links are read from
 * the details at each call instead. Pictures pass through two CampaignPicture members, which hold
 * them and answer whoever asked.
 */
#include "platform/campaigns/ProviderCampaign.h"

#include <array>

#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "platform/campaigns/CampaignTexts.h"

namespace {

// English is missing on purpose: TextOf falls back to "en" for a language that isn't listed.
constexpr std::array<std::pair<LanguageCode, std::string_view>, 17> k_providerLanguages{{
    {LanguageCode::FR, "fr"},
    {LanguageCode::DE, "de"},
    {LanguageCode::ES, "es"},
    {LanguageCode::ES_MX, "esmx"},
    {LanguageCode::IT, "it"},
    {LanguageCode::PT_BR, "ptbr"},
    {LanguageCode::RU, "ru"},
    {LanguageCode::KO, "ko"},
    {LanguageCode::JA, "ja"},
    {LanguageCode::ZH_TW, "zntw"},
    {LanguageCode::ZH_CN, "zncn"},
    {LanguageCode::HU, "hu"},
    {LanguageCode::NL, "nl"},
    {LanguageCode::FI, "fi"},
    {LanguageCode::PL, "pl"},
    {LanguageCode::SV, "sv"},
    {LanguageCode::TR, "tr"},
}};

// Takes a name first and then a number, so details may carry either. Text that is neither throws,
// and Intent, CtaTarget and ScheduleTarget pass that on.
template <class E>
E Parse(const std::string& text) {
    if (const auto value = EnumFromName<E>(text)) return *value;
    if (const auto number = ParseInt64(text)) return static_cast<E>(*number);
    throw std::invalid_argument("'" + text + "' is no " + EnumTypeOf(E{}).Name());
}

}  // namespace

void Campaigns::DTO::ParentCampaign::OpenUrl(const std::string& url) {
    if (!url.empty()) World::Current().Service<Device>().Bridge().OpenLink(url);
}

namespace Campaigns::ServiceProviders::Vorla::DTO {

COMPONENT(Campaign)

using Campaigns::DTO::CtaType;

// For French the title is looked up as "titlefr" and the link as "readmorefrlink". Without any
// locales the words chosen before stay.
void Campaign::UpdateLocales() {
    const auto& locales = m_VorlaCampaignDetails.messageLocales;
    if (locales.IsEmpty()) return;
    const auto find = [&](std::string_view kind, std::string_view end = {}) {
        return campaigns::TextOf(locales, k_providerLanguages, kind, end);
    };
    m_titleText = find("title");
    // The message has no kind, so its key is the bare language, such as "fr".
    m_messageText = find("");
    m_messageButtonText = find("button");
    m_messageReadMoreText = find("readmore");
    m_messageReadMoreLink = find("readmore", "link");
}

Campaigns::DTO::IntentType Campaign::Intent() const {
    return Parse<Campaigns::DTO::IntentType>(m_VorlaCampaignDetails.intent);
}
CtaType Campaign::CtaTarget() const { return Parse<CtaType>(m_VorlaCampaignDetails.ctaType); }
Campaigns::DTO::ScheduleType Campaign::ScheduleTarget() const {
    return Parse<Campaigns::DTO::ScheduleType>(m_VorlaCampaignDetails.scheduleType);
}

// Without a target there is no label, even if the locales have one.
std::string Campaign::GetButtonText() const { return CtaTarget() == CtaType::None ? "" : m_messageButtonText; }

std::string Campaign::GetCtaTarget() const {
    const VorlaCampaignDetails& details = m_VorlaCampaignDetails;
    const bool isAndroid = TheHost().isAndroid;
    switch (CtaTarget()) {
        case CtaType::None: return {};
        case CtaType::Deeplink: return isAndroid ? details.androidDeeplinkUrl : details.iOsDeeplinkUrl;
        case CtaType::Platform: return isAndroid ? details.androidStoreUrl : details.appleStoreUrl;
        default: return details.externalUrl;
    }
}

void Campaign::OpenCtaTarget() {
    const CtaType type = CtaTarget();
    // A number that Parse turned into no named type gets externalUrl from GetCtaTarget, but isn't
    // opened here.
    if (type == CtaType::Platform || type == CtaType::Deeplink || type == CtaType::External) OpenUrl(GetCtaTarget());
}

void Campaign::GetCreativeTexture(const Tracked& receiver, CampaignPicture::Callback onComplete) {
    const VorlaCampaignDetails& details = m_VorlaCampaignDetails;
    // largestSide stays at 2048 and onError empty, so a failure is told only by a null picture in
    // onComplete.
    m_creativeTexture.Get(*this, {details.assetUrl, "CampaignImage_" + details.id}, receiver, std::move(onComplete));
}
void Campaign::GetCreativeTextureThumbnail(const Tracked& receiver, CampaignPicture::Callback onComplete) {
    const VorlaCampaignDetails& details = m_VorlaCampaignDetails;
    m_thumbnail.Get(*this, {details.thumbnailUrl, "CampaignThumb_" + details.id}, receiver, std::move(onComplete));
}
void Campaign::PreLoadCreativeTexture() {
    // The campaign is its own receiver: the callback uses this, and is forgotten when the campaign
    // is destroyed.
    GetCreativeTexture(*this, [this](const auto& picture) {
        picture ? InfoLog("Preloaded Campaign creative.") : ErrorLog("Failed to preload creative texture");
    });
}
void Campaign::PreLoadCreativeTextureThumbnail() {
    GetCreativeTextureThumbnail(*this, [this](const auto& picture) {
        picture ? InfoLog("Preloaded Campaign creative texture thumbnail.")
                : ErrorLog("Failed to preload creative texture thumbnail");
    });
}

}  // namespace Campaigns::ServiceProviders::Vorla::DTO
