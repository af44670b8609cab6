#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/scene/Resources.h"
#include "foundation/PerRun.h"
#include "platform/localisation/LanguageCode.h"

class Material;
class MeshRenderer;

// What the phone calls its languages. Unknown, and the two written forms of
// Chinese, are not among ours.
ENUM(SystemLanguage, Afrikaans, Arabic, Basque, Belarusian, Bulgarian, Catalan, Chinese, Czech, Danish, Dutch, English,
     Estonian, Faroese, Finnish, French, German, Greek, Hebrew, Hungarian, Icelandic, Indonesian, Italian, Japanese,
     Korean, Latvian, Lithuanian, Norwegian, Polish, Portuguese, Romanian, Russian, SerboCroatian, Slovak, Slovenian,
     Spanish, Swedish, Thai, Turkish, Ukrainian, Vietnamese, ChineseSimplified, ChineseTraditional, Unknown)

// assets/languages/LocalizationSettings.json
struct LocalizationSettings {
    std::vector<std::string> sheetTitles;           // the first is the sheet of every lookup without one
    std::vector<std::string> m_availableLanguages;  // empty: those whose files are there
    bool useSystemLanguagePerDefault = true;
    std::string defaultLangCode = "EN";
    std::string languageCountrySeparator = "-";  // in "PT-BR", here and in file names
    std::string m_japaneseFontName, m_koreanFontName, m_chineseCNFontName,
        m_chineseTWFontName;  // nothing reads them yet
    FIELDS(sheetTitles, m_availableLanguages, useSystemLanguagePerDefault, defaultLangCode, languageCountrySeparator,
           m_japaneseFontName, m_koreanFontName, m_chineseCNFontName, m_chineseTWFontName)

    // "pt-br" and "PT_BR" are PT_BR; N, with an error, for what is no language.
    static LanguageCode GetLanguageEnum(const std::string& langCode);
    // The same if the game ships it, else N. Without a country any country may do. Upper case only.
    static LanguageCode GetLanguageEnumIfAvailable(const std::string& sLanguage, const std::string& sCountry,
                                                   bool bAnyCountryWillDo);
};

// The texts of the current language, a table for each sheet. On first use it
// picks the device's language, if the game has it. After every switch all
// components with a method ChangedLanguage are called with the new code.
class Language {
public:
    using Table = std::unordered_map<std::string, std::string>;

    static const LocalizationSettings& Settings();
    static const std::vector<std::string>& GetLanguages();
    static LanguageCode CurrentLanguage();
    static bool SwitchLanguage(LanguageCode code);  // false when it isn't available
    static bool SwitchLanguage(const std::string& langCode);

    // An unknown key comes back as it is, so that players and testers see it.
    static std::string Get(const std::string& key) { return Get(key, FirstSheet()); }
    static std::string Get(const std::string& key, const std::string& sheetTitle);
    static bool KeyExists(const std::string& key) { return KeyExists(key, FirstSheet()); }
    static bool KeyExists(const std::string& key, const std::string& sheetTitle);
    static const std::vector<std::string>& GetSheetNames();
    static Table GetSheetEntries(const std::string& sheetTitle);

    // From assets/languages/Assets/PT-BR/…; none when this language has no own one.
    template <class T>
    static std::shared_ptr<T> GetAsset(const std::string& name) {
        return AssetOf<T>(CurrentLanguage(), name);
    }
    template <class T>
    static std::shared_ptr<T> AssetOf(LanguageCode code, const std::string& name) {
        const std::string path = "languages/Assets/" + LanguageCodeToString(code) + "/" + name;
        return FindAssetFile(path, ResourceKind<T>::k_extensions).empty() ? nullptr : LoadResource<T>(path);
    }
    static std::string AssetText(const std::string& name, std::string_view extension);  // empty when there is none

    static std::string LanguageCodeToString(LanguageCode langCode);
    static LanguageCode LanguageNameToCode(SystemLanguage name);
    static SystemLanguage SystemLanguageOf(const std::string& language);  // "de" -> German
    static std::string UnescapeXML(std::string s);

private:
    friend struct LocalizationSettings;
    struct State {
        bool isSetUp = false;
        LocalizationSettings settings;
        std::vector<std::string> availableLanguages;
        LanguageCode currentLanguage = LanguageCode::N;
        std::map<std::string, Table> currentEntrySheets;
    };
    static constexpr PerRun<State, Language> g_state{};
    static State& Now();
    static void SetUp(State& state);
    static std::string FirstSheet();
    static bool SwitchTo(State& state, LanguageCode code);
};

// Shows the picture of the current language on a material.
class LocalizedAsset : public Component {
public:
    std::shared_ptr<Material> m_localizeMaterial;  // one of the two
    Ref<MeshRenderer> m_localizeRenderer;
    FIELDS_AFTER(Component, m_localizeMaterial, m_localizeRenderer)
    METHODS(LocalizeAsset)

    void OnWake() override { LocalizeAsset(); }
    void LocalizeAsset();
};

// A list of translations that can also be looked up by key.
struct TranslationTable {
    struct Translation {
        std::string key, translation;
        FIELDS(key, translation)
    };
    std::string m_language;
    std::vector<Translation> m_translations;
    FIELDS(m_language, m_translations)

    void Initialise();  // after m_translations was filled
    bool HasKey(const std::string& key) const { return m_lookupTable.contains(key); }
    std::string Get(const std::string& key) const;  // "UNTRANSLATED" when missing
    void Set(const std::string& key, const std::string& translation);
    std::vector<std::string> Keys() const;
    std::vector<std::string> Translations() const;

private:
    std::unordered_map<std::string, std::string> m_lookupTable;
};
