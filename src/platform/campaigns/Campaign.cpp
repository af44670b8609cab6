/*
 * Turns the plain fields of CampaignDetails into what a screen needs: types, a date, texts, a
 * target to open and two pictures. Types and texts are worked out anew from the details at each
 * call, so new data or another language shows at once. The pictures are kept by two
 * CampaignPictures, which load them in routines of this component and call back with null when
 * there is none.
 */
#include "platform/campaigns/Campaign.h"

#include <algorithm>
#include <array>

#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "platform/campaigns/CampaignAnalytics.h"
#include "platform/campaigns/CampaignTexts.h"
#include "platform/core/VorlaCore.h"
#include "platform/support/VorlaSupport.h"

COMPONENT(Campaign)

namespace {

// The language's part in the keys of messageLocales: "title" and "de" make "titlede". The count in
// the type has to follow the rows: too small doesn't compile, too large leaves empty pairs at the
// end.
constexpr std::array<std::pair<LanguageCode, std::string_view>, 14> k_languages{{
    {LanguageCode::DE, "de"},
    {LanguageCode::ES, "es"},
    {LanguageCode::ES_MX, "esmx"},
    {LanguageCode::FI, "fi"},
    {LanguageCode::FR, "fr"},
    {LanguageCode::HU, "hu"},
    {LanguageCode::IT, "it"},
    {LanguageCode::JA, "ja"},
    {LanguageCode::KO, "ko"},
    {LanguageCode::NL, "nl"},
    {LanguageCode::PT_BR, "ptbr"},
    {LanguageCode::RU, "ru"},
    {LanguageCode::ZH_CN, "zncn"},
    {LanguageCode::ZH_TW, "zntw"},
}};

constexpr int k_largestThumbnail = 768;                          // pixels; all of them are in memory at once
// 15,552,000,000 is too much for 32 bits, so the first factor is already an int64_t.
constexpr int64_t k_newAfter = int64_t{180} * 24 * 3600 * 1000;  // ms

}  // namespace

// Exactly 180 days later is already new: after 1,700,000,000,000 it takes 1,715,552,000,000 or
// more.
bool Campaign::IsNewSince(int64_t timeActivated) const { return TimeActivated() >= timeActivated + k_newAfter; }

std::string Campaign::ActivationDate() const {
    // The server's time is held between the start of 1970 and the end of 9999, so a negative or
    // huge one still gives a date with a year of four digits.
    constexpr int64_t k_endOf9999 = 253402300799;  // s
    const auto day =
        DateTime::FromUnixSeconds(static_cast<double>(std::clamp<int64_t>(TimeActivated() / 1000, 0, k_endOf9999)))
            .ToFields();
    // {0} is the year, {1} the month and {2} the day; :00 fills up to two digits. 5 March 2024
    // becomes 05.03.2024 in German, 05/03/2024 in French and 3/5/2024 by default.
    const auto write = [&](const char* form) { return FormatText(form, {day.year, day.month, day.day}); };
    switch (Language::CurrentLanguage()) {
        case LanguageCode::DE:
        case LanguageCode::RU: return write("{2:00}.{1:00}.{0}");
        case LanguageCode::ES:
        case LanguageCode::FR:
        case LanguageCode::PT_BR: return write("{2:00}/{1:00}/{0}");
        default: return write("{1}/{2}/{0}");
    }
}

template <class E>
E Campaign::Parse(const std::string& text, const char* what, E fallback) const {
    // Names go first, then numbers: "Deeplink" and "2" both give CtaType::Deeplink. A number isn't
    // checked against the names, so a switch over the result needs its default.
    if (const auto value = EnumFromName<E>(text)) return *value;
    if (const auto number = ParseInt64(text)) return static_cast<E>(*number);
    WarningLog(FormatText("Unknown {0} type {1} Exception there is no such name", {what, text}));
    return fallback;
}
Campaign::IntentType Campaign::Intent() const { return Parse(m_campaignDetails.intent, "intent", IntentType::Unknown); }
Campaign::ScheduleType Campaign::ScheduleTarget() const {
    return Parse(m_campaignDetails.scheduleType, "schedule", ScheduleType::Continuous);
}
// None for what can't be read, so GetButtonText stays empty and OpenCtaTarget does nothing.
Campaign::CtaType Campaign::CtaTarget() const { return Parse(m_campaignDetails.ctaType, "cta", CtaType::None); }

std::string Campaign::GetCtaTarget() const {
    const CampaignDetails& details = m_campaignDetails;
    const bool isAndroid = TheHost().isAndroid;
    switch (CtaTarget()) {
        case CtaType::Platform: return isAndroid ? details.androidStoreUrl : details.appleStoreUrl;
        case CtaType::Deeplink: return isAndroid ? details.androidDeeplinkUrl : details.iOsDeeplinkUrl;
        case CtaType::External: return details.externalUrl;
        case CtaType::Helpshift: return details.helpshiftID;
        default: return {};
    }
}

bool Campaign::HasCtaTarget() const {
    // The id of an article is no link, so for Helpshift it's enough that there is one.
    return CtaTarget() == CtaType::Helpshift ? !GetCtaTarget().empty() : IsLink(GetCtaTarget());
}

void Campaign::OpenCtaTarget() {
    const CtaType type = CtaTarget();
    if (type == CtaType::Helpshift) return VorlaSupport::ShowFAQQuestion(GetCtaTarget());
    if (type == CtaType::Platform || type == CtaType::Deeplink || type == CtaType::External) OpenUrl(GetCtaTarget());
}

// It comes from a server. The bridge opens pages, mails and shops, and nothing else.
void Campaign::OpenUrl(const std::string& url) const {
    if (url.empty()) return ErrorLog("Error opening Url ");
    World::Current().Service<Device>().Bridge().OpenLink(url);
}

std::string Campaign::Localised(std::string_view kind, std::string_view end) const {
    // In German, "readmore" and "link" lead to "readmoredelink".
    return campaigns::TextOf(m_campaignDetails.messageLocales, k_languages, kind, end);
}

// --- Pictures

void Campaign::GetCreativeTexture(const Tracked& receiver, CampaignPicture::Callback onComplete) {
    const auto onError = [this](const std::string& error) {
        ErrorLog("Error getting primary image! Error message: " + error);
    };
    m_creativeTexture.Get(*this,
                          {.url = m_campaignDetails.assetUrl, .name = "CampaignImage_" + Id(), .onError = onError},
                          receiver, std::move(onComplete));
}

void Campaign::GetCreativeTextureThumbnail(const Tracked& receiver, CampaignPicture::Callback onComplete) {
    // Goes by LogError and not by ErrorLog, so the line lacks the campaign's name and m_logLevel
    // doesn't hold it back.
    const auto onError = [](const std::string& error) { LogError("Error getting thumbnail! Error message: " + error); };
    m_thumbnail.Get(*this,
                    {.url = m_campaignDetails.thumbnailUrl,
                     .name = "CampaignThumb_" + Id(),
                     .largestSide = k_largestThumbnail,
                     .onError = onError},
                    receiver, std::move(onComplete));
}

void Campaign::PreLoadCreativeTexture() {
    // A failed download is noted twice, by onError and by this callback; an empty url only here.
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

// --- Log

void Campaign::DebugLog(const std::string& message) const { VorlaCampaignsLogging::DebugLog(LogPrefix() + message); }
void Campaign::InfoLog(const std::string& message) const { VorlaCampaignsLogging::InfoLog(LogPrefix() + message); }
// Two prefixes meet: a campaign named Spring gets "[VorlaCampaigns] [Spring] " before its message.
void Campaign::WarningLog(const std::string& message) const {
    VorlaCampaignsLogging::WarningLog(LogPrefix() + message);
}
void Campaign::ErrorLog(const std::string& message) const { VorlaCampaignsLogging::ErrorLog(LogPrefix() + message); }
