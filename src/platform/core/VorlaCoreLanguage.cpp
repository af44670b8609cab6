// The core's choice of language, and the game's way to its texts.
#include <algorithm>
#include <map>

#include "engine/base/Json.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "platform/core/VorlaCore.h"
#include "platform/localisation/Language.h"

// --- Which language

std::string VorlaCore::GetSystemCountry() { return TheHost().country; }

std::string VorlaCore::GetSystemLanguageString() { return Language::LanguageCodeToString(GetSystemLanguageCode()); }

bool VorlaCore::LanguageStringCompare(const std::string& firstLang, const std::string& secondLang) {
    // Strings under five characters must match whole, so "EN" never equals "EN_GB". Longer ones
    // compare only characters 0-1 and 3-4, which skips the separator at index 2 and anything after
    // the fifth character. Case counts, so callers bring both sides to the same case first.
    if (firstLang.size() < 5 || secondLang.size() < 5) return firstLang == secondLang;
    // "ZH-CN" and "ZH_CN" are the same.
    return firstLang.compare(0, 2, secondLang, 0, 2) == 0 && firstLang.compare(3, 2, secondLang, 3, 2) == 0;
}

std::string VorlaCore::LanguageScriptToCountry(const std::string& sLanguage, const std::string& sScript) {
    // Only Chinese is told apart by script: "zh" with "Hant" gives "TW". Any other language or
    // script gives an empty string, which GetBestAvailableLanguageCode takes as nothing to try.
    if (UpperCase(sLanguage) != "ZH") return {};
    const std::string script = UpperCase(sScript);
    return script == "HANS" ? "CN" : script == "HANT" ? "TW" : "";
}

LanguageCode VorlaCore::GetBestAvailableLanguageCode(const std::string& sLanguage, const std::string& sCountry,
                                                     const std::string& sScript) {
    if (sLanguage.empty()) return LanguageCode::N;
    const std::string language = UpperCase(sLanguage), country = UpperCase(sCountry);
    const auto ifAvailable = LocalizationSettings::GetLanguageEnumIfAvailable;

    if (const auto exact = ifAvailable(language, country, false); exact != LanguageCode::N) return exact;

    // One that may stand in for it.
    const std::string wanted = country.empty() ? language : language + "_" + country;
    // Membership goes through LanguageStringCompare rather than ==, so that a grouping written
    // with "-" still matches the "_" that `wanted` is built with.
    const auto isAmong = [](const std::vector<std::string>& codes, const std::string& code) {
        return std::ranges::any_of(codes, [&](const std::string& other) { return LanguageStringCompare(other, code); });
    };
    // Static and const so that both arms of the conditional in the loop are lvalues of the same
    // type; the loop then refers to the core's own list instead of copying it.
    static const std::vector<LanguageGrouping> k_noGroupings;
    const VorlaCore* core = Get();
    for (const LanguageGrouping& grouping : core ? core->m_languageGroupings : k_noGroupings) {
        // Only the first grouping that holds the wanted code counts, as the break at the end of
        // the body stops the search. For "ES_AR" and a grouping of ES_AR, ES_MX, ES, a game with
        // just EN and ES passes over the first two and returns ES.
        if (!isAmong(grouping.m_sLanguages, wanted)) continue;
        for (const std::string& code : grouping.m_sLanguages) {
            if (!isAmong(Language::GetLanguages(), code)) continue;
            // The first listed code that the game has decides. If it has no enum value the whole
            // grouping is given up, and the search goes on with the script.
            if (const auto other = LocalizationSettings::GetLanguageEnum(code); other != LanguageCode::N) return other;
            break;
        }
        break;
    }

    // Needs a caller that knows the script. GetSystemLanguageCode passes an empty one, so for the
    // device's own language this step finds nothing.
    if (const std::string byScript = LanguageScriptToCountry(language, sScript); !byScript.empty()) {
        if (const auto written = ifAvailable(language, byScript, false); written != LanguageCode::N) return written;
    }
    // Without a country the very first lookup was already this one, so it isn't repeated.
    if (!country.empty()) {
        if (const auto plain = ifAvailable(language, "", false); plain != LanguageCode::N) return plain;
    }
    if (const auto any = ifAvailable(language, "", true); any != LanguageCode::N) return any;
    return LocalizationSettings::GetLanguageEnum(Language::Settings().defaultLangCode);
}

// A language already current wins over everything. Otherwise the settings decide whether the
// device is asked at all; if not, the default language comes back before anything is logged.
// Nothing here makes the result current.
LanguageCode VorlaCore::GetSystemLanguageCode() {
    if (const LanguageCode current = Language::CurrentLanguage(); current != LanguageCode::N) return current;
    const LanguageCode fallback = LocalizationSettings::GetLanguageEnum(Language::Settings().defaultLangCode);
    if (!Language::Settings().useSystemLanguagePerDefault) return fallback;

    const HostInfo& host = TheHost();
    Log("Android System Language: " + EnumName(Language::SystemLanguageOf(host.language)), {"System"});
    Log("Android Current Country Code = " + host.country);
    Log("Android Current Language Code = " + host.language);
    const LanguageCode best = GetBestAvailableLanguageCode(host.language, host.country, "");
    Log("Best available language code: " + EnumName(best));

    // The best match must still be in the game's list and not be disabled. The fallback is
    // returned without either test, so the default language has to be one that the game can really
    // show.
    const auto& available = Language::GetLanguages();
    const VorlaCore* core = Get();
    const bool isDisabled =
        core && std::ranges::find(core->m_disabledLanguages, best) != core->m_disabledLanguages.end();
    const bool isShipped = std::ranges::find(available, Language::LanguageCodeToString(best)) != available.end();
    return isShipped && !isDisabled ? best : fallback;
}

// --- Texts

std::string VorlaCore::Localise(const std::string& sKey, const std::string& sSheetTitle) {
    return sSheetTitle.empty() ? Language::Get(sKey) : Language::Get(sKey, sSheetTitle);
}

bool VorlaCore::LocaliseKeyExists(const std::string& sKey, const std::string& sSheetTitle) {
    return sSheetTitle.empty() ? Language::KeyExists(sKey) : Language::KeyExists(sKey, sSheetTitle);
}

std::string VorlaCore::LocaliseFormat(const std::string& key, const std::vector<Value>& parameters) {
    return LocaliseFormatFromSheet(key, "", parameters);
}

std::string VorlaCore::LocaliseFormatFromSheet(const std::string& key, const std::string& sheet,
                                               const std::vector<Value>& parameters) {
    const std::string text = Localise(key, sheet);
    // The exception is built only to be logged, not thrown: the caller still gets the text, with
    // its places unfilled.
    const std::string filled = FormatText(text, parameters);
    // FormatText leaves what it can't fill as it is; a text that has places must change.
    if (filled == text && text.find('{') != text.npos) {
        LogException(std::invalid_argument("the text for " + key + " asks for more than it is given: " + text));
    }
    return filled;
}

std::vector<std::string> VorlaCore::LocaliseSheetNames() { return Language::GetSheetNames(); }

std::unordered_map<std::string, std::string> VorlaCore::LocaliseSheetEntries(const std::string& sheetTitle) {
    return Language::GetSheetEntries(sheetTitle);
}

// --- Fonts

std::string VorlaCore::LocaliseFontName(const std::string& sFontKey) {
    std::optional<ValueMap>& fontMap = g_state->g_fontMap;
    // The map is read at the first call and then kept in the run's state. A failed read leaves it
    // unset, so the next call tries again and logs again.
    if (!fontMap) {
        const std::string text = Language::AssetText("FontMap", ".json");
        if (text.empty()) {
            LogError("Cannot load FontMap for current language: " + EnumName(Language::CurrentLanguage()), {"System"});
            return sFontKey;
        }
        // A broken map costs only the mapping: the error is logged and the key itself serves as
        // the font's name. Valid JSON that isn't a map also leaves `fontMap` unset, but without a
        // log line.
        try {
            const Value read = ParseJson(text);
            if (read.Map()) fontMap = *read.Map();
        } catch (const std::exception& error) {
            LogException(error);
        }
    }
    // An empty key comes back empty, which LocaliseFont answers with its default font.
    if (sFontKey.empty() || !fontMap) return sFontKey;
    if (const Value* name = fontMap->Find(sFontKey)) return name->AsText();
    LogError("FontKey: " + sFontKey + " is missing from the FontMap");
    return sFontKey;
}
