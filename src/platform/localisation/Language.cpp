/*
 * Finds the texts and pictures of one current language and switches between languages. The first
 * call that needs the shared state goes through Now, which reads the settings, settles the list of
 * languages, and picks and loads one. SwitchTo reads every sheet into memory before it replaces
 * the old tables, then refreshes the pictures and tells the scene. Lookups by key therefore read
 * only memory, while pictures and asset texts are sought under the current code. Codes become text
 * and back with the separator from the settings, so these must be read first. TranslationTable
 * stands apart from this state.
 */
#include "platform/localisation/Language.h"

#include <algorithm>

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/Xml.h"
#include "engine/render/Material.h"
#include "engine/render/Renderer.h"
#include "engine/render/Texture.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/EnginePrefs.h"

COMPONENT(LocalizedAsset)

namespace {

// The search goes on behind the inserted text, so a replacement that contains the searched text,
// such as "-" by "--", doesn't loop for ever. An empty search text would match everywhere, so it
// changes nothing.
std::string Replaced(std::string text, std::string_view from, std::string_view to) {
    for (size_t at = text.find(from); !from.empty() && at != text.npos; at = text.find(from, at + to.size())) {
        text.replace(at, from.size(), to);
    }
    return text;
}

bool Holds(const std::vector<std::string>& list, const std::string& text) {
    return std::ranges::find(list, text) != list.end();
}

// For PT-BR and a sheet Main this looks for languages/PT-BR_Main.xml. Callers take an empty result
// as no such file.
std::string SheetFile(const std::string& language, const std::string& sheet) {
    return FindAssetFile("languages/" + language + "_" + sheet, ".xml");
}

void LogMissingSheet(const std::string& sheet) { LogError("The sheet with title \"" + sheet + "\" does not exist!"); }

// Throws on a missing file or a wrong root instead of returning half a table, which lets SwitchTo
// give up with the old language intact.
Language::Table ReadSheet(const std::string& language, const std::string& sheet) {
    const std::string file = SheetFile(language, sheet);
    const auto text = file.empty() ? std::nullopt : ReadFile(file);
    if (!text) throw std::runtime_error("there are no texts for " + language + " in the sheet " + sheet);
    const XmlElement root = ParseXml(*text, file);
    if (root.name != "entries") throw ContentError(file, root.line, "expected <entries>");
    Language::Table table;
    table.reserve(root.children.size());
    for (const XmlElement& entry : root.children) {
        // Other elements are skipped, and of two entries with the same name the later one wins.
        if (entry.name == "entry") table[entry.Get("name")] = Language::UnescapeXML(entry.text);
    }
    return table;
}

}  // namespace

// --- Set-up

Language::State& Language::Now() {
    State& state = *g_state;
    if (!state.isSetUp) {
        // Marked first: choosing the language asks the core, which asks here for the current one.
        state.isSetUp = true;
        SetUp(state);
    }
    return state;
}

void Language::SetUp(State& state) {
    const std::string file = FindAssetFile("languages/LocalizationSettings", ".json");
    try {
        const auto text = file.empty() ? std::nullopt : ReadFile(file);
        if (!text) throw std::runtime_error("there is no languages/LocalizationSettings.json");
        ReadContentJson(TypeOf<LocalizationSettings>(), &state.settings, *text, file);
    } catch (const std::exception& error) {
        // Set-up goes on with the defaults. Without a settings file there are no sheets and no
        // languages, so the switch below fails with errors and the current language stays N.
        LogError(error.what());
    }

    // Runs only when the settings list no languages. One counts as present when its file for the
    // first sheet exists; the other sheets aren't looked at until SwitchTo reads them.
    if (state.settings.m_availableLanguages.empty() && !state.settings.sheetTitles.empty()) {
        for (const auto& [name, number] : EnumTypeOf(LanguageCode{}).Members()) {
            const std::string code = LanguageCodeToString(static_cast<LanguageCode>(number));
            if (!SheetFile(code, state.settings.sheetTitles[0]).empty())
                state.settings.m_availableLanguages.push_back(code);
        }
    }
    // SwitchLanguage checks this copy, so it must be filled before the choice below.
    state.availableLanguages = state.settings.m_availableLanguages;

    LanguageCode start = LocalizationSettings::GetLanguageEnum(state.settings.defaultLangCode);
    if (state.settings.useSystemLanguagePerDefault) {
        LanguageCode device = VorlaCore::GetSystemLanguageCode();
        LogInfo("VorlaCore system language: " + VorlaCore::GetSystemLanguageString());
        if (device == LanguageCode::N) device = LanguageCode::EN;  // the culture that the game runs in
        // The whole code must match: a device set to PT_BR gives "PT-BR", and a game that lists
        // only "PT" starts in the default language instead.
        if (Holds(state.availableLanguages, LanguageCodeToString(device))) start = device;
    }
    SwitchLanguage(start);
}

const LocalizationSettings& Language::Settings() { return Now().settings; }
const std::vector<std::string>& Language::GetLanguages() { return Now().settings.m_availableLanguages; }
LanguageCode Language::CurrentLanguage() { return Now().currentLanguage; }

// --- Switching

bool Language::SwitchLanguage(const std::string& langCode) {
    return SwitchLanguage(LocalizationSettings::GetLanguageEnum(langCode));
}

// An unavailable code leaves a loaded language alone. Only while none is loaded, as during set-up,
// is the first available one tried in its place.
bool Language::SwitchLanguage(LanguageCode code) {
    State& state = Now();
    if (Holds(state.availableLanguages, LanguageCodeToString(code))) return SwitchTo(state, code);

    LogError("Could not switch from language " + LanguageCodeToString(state.currentLanguage) + " to " + EnumName(code));
    if (state.currentLanguage != LanguageCode::N) return false;
    if (state.availableLanguages.empty()) {
        LogError("Please verify that you have the file: Resources/Languages/" + LanguageCodeToString(code));
        return false;
    }
    const std::string first = state.availableLanguages[0];
    SwitchTo(state, LocalizationSettings::GetLanguageEnum(first));
    LogError("Switched to " + first + " instead");
    // False even after the fallback, since the language that was asked for is not in use.
    return false;
}

bool Language::SwitchTo(State& state, LanguageCode code) {
    const std::string codeText = LanguageCodeToString(code);
    // Filled apart from the state: if any sheet throws, the old tables and the old code still
    // belong together.
    std::map<std::string, Table> sheets;
    try {
        for (const std::string& title : state.settings.sheetTitles) sheets[title] = ReadSheet(codeText, title);
    } catch (const std::exception& error) {
        LogError(std::string("The language stays as it is: ") + error.what());
        return false;
    }
    // Stored only after all sheets were read, so a failed switch doesn't change the preference
    // either.
    EnginePrefs::Get().SetString("Tovk_lastLanguage", codeText);
    state.currentLanguage = code;
    state.currentEntrySheets = std::move(sheets);

    // Must follow the new currentLanguage, because LocalizeAsset builds its path from it. On first
    // use this runs inside the very call that asked for a text, so receivers can be called during
    // a plain lookup.
    for (LocalizedAsset* asset : World::Current().FindAll<LocalizedAsset>()) asset->LocalizeAsset();
    World::Current().Send("ChangedLanguage", codeText);
    return true;
}

// --- Texts

std::string Language::FirstSheet() {
    // Without sheets the title is empty; Get then logs a missing sheet and returns the key.
    const auto& titles = Now().settings.sheetTitles;
    return titles.empty() ? std::string() : titles[0];
}

std::string Language::Get(const std::string& key, const std::string& sheetTitle) {
    const State& state = Now();
    const auto sheet = state.currentEntrySheets.find(sheetTitle);
    if (sheet == state.currentEntrySheets.end()) {
        LogMissingSheet(sheetTitle);
        return key;
    }
    const auto text = sheet->second.find(key);
    if (text != sheet->second.end()) return text->second;
    LogError("Language key " + key + " does not exist in the sheet " + sheetTitle);
    return key;
}

// Unlike Get it logs nothing for a missing key or sheet, so it suits a key that may rightly be
// absent.
bool Language::KeyExists(const std::string& key, const std::string& sheetTitle) {
    const State& state = Now();
    const auto sheet = state.currentEntrySheets.find(sheetTitle);
    return sheet != state.currentEntrySheets.end() && sheet->second.contains(key);
}

const std::vector<std::string>& Language::GetSheetNames() { return Now().settings.sheetTitles; }

// Returns a copy of the whole table: changes to it don't reach the language, and a later switch
// doesn't reach the copy.
Language::Table Language::GetSheetEntries(const std::string& sheetTitle) {
    const State& state = Now();
    const auto sheet = state.currentEntrySheets.find(sheetTitle);
    if (sheet != state.currentEntrySheets.end()) return sheet->second;
    LogMissingSheet(sheetTitle);
    return {};
}

std::string Language::AssetText(const std::string& name, std::string_view extension) {
    const std::string file =
        FindAssetFile("languages/Assets/" + LanguageCodeToString(CurrentLanguage()) + "/" + name, extension);
    // A file that is found but can't be read also gives an empty text, without an error from here.
    return file.empty() ? std::string() : ReadFile(file).value_or("");
}

std::string Language::UnescapeXML(std::string s) {
    static constexpr std::pair<const char*, const char*> k_escapes[] = {
        {"&apos;", "'"}, {"&quot;", "\""}, {"&gt;", ">"}, {"&lt;", "<"}, {"&amp;", "&"}};  // the last must be last
    if (s.find('&') == s.npos) return s;                                                   // as most
    // Each escape gets one pass over the whole text. "&amp;lt;" has to end as "&lt;": were &amp;
    // replaced first, the later pass for &lt; would turn it into "<". Other escapes, such as
    // numeric ones, stay as they are.
    for (const auto& [escape, plain] : k_escapes) s = Replaced(std::move(s), escape, plain);
    return s;
}

// --- Codes

std::string Language::LanguageCodeToString(LanguageCode langCode) {
    // Enum names can't hold a "-", so they use "_": PT_BR becomes "PT-BR" with the default
    // separator. File names, folders and the list of languages all use this form.
    return Replaced(EnumName(langCode), "_", Now().settings.languageCountrySeparator);
}

LanguageCode LocalizationSettings::GetLanguageEnum(const std::string& langCode) {
    const std::string upper = UpperCase(langCode);
    // "pt-br" goes to "PT-BR", then "PT_BR", which is looked up as an enum name. A text that
    // already has "_" passes through unchanged.
    if (const auto code =
            EnumFromName<LanguageCode>(Replaced(upper, Language::Settings().languageCountrySeparator, "_"))) {
        return *code;
    }
    LogError("ERROR: There is no language: [" + upper + "]");
    return LanguageCode::N;
}

LanguageCode LocalizationSettings::GetLanguageEnumIfAvailable(const std::string& sLanguage, const std::string& sCountry,
                                                              bool bAnyCountryWillDo) {
    const auto& available = Language::Now().availableLanguages;
    // Only the first two letters of each code are compared, so sLanguage must be two letters long.
    // The order of the list decides: with "PT-BR" before "PT-PT", "PT" gives PT_BR.
    if (sCountry.empty() && bAnyCountryWillDo) {
        const auto found =
            std::ranges::find_if(available, [&](const auto& code) { return code.substr(0, 2) == sLanguage; });
        return found == available.end() ? LanguageCode::N : GetLanguageEnum(*found);
    }
    std::string code = sLanguage;
    if (!sCountry.empty()) code += Language::Settings().languageCountrySeparator + sCountry;
    // Here the match is exact, and a given country is binding even if bAnyCountryWillDo is true:
    // "PT" with "PT" needs "PT-PT" in the list. A miss gives N without an error, as
    // GetLanguageEnum isn't asked.
    return Holds(available, code) ? GetLanguageEnum(code) : LanguageCode::N;
}

namespace {

// Read in both directions, by the two functions below, so each language and each code may stand
// here only once; of two equal ones the later would never be found.
constexpr std::pair<SystemLanguage, LanguageCode> k_systemLanguages[] = {
    {SystemLanguage::Afrikaans, LanguageCode::AF},  {SystemLanguage::Arabic, LanguageCode::AR},
    {SystemLanguage::Basque, LanguageCode::EU},     {SystemLanguage::Belarusian, LanguageCode::BE},
    {SystemLanguage::Bulgarian, LanguageCode::BG},  {SystemLanguage::Catalan, LanguageCode::CA},
    {SystemLanguage::Chinese, LanguageCode::ZH},    {SystemLanguage::Czech, LanguageCode::CS},
    {SystemLanguage::Danish, LanguageCode::DA},     {SystemLanguage::Dutch, LanguageCode::NL},
    {SystemLanguage::English, LanguageCode::EN},    {SystemLanguage::Estonian, LanguageCode::ET},
    {SystemLanguage::Faroese, LanguageCode::FO},    {SystemLanguage::Finnish, LanguageCode::FI},
    {SystemLanguage::French, LanguageCode::FR},     {SystemLanguage::German, LanguageCode::DE},
    {SystemLanguage::Greek, LanguageCode::EL},      {SystemLanguage::Hebrew, LanguageCode::HE},
    {SystemLanguage::Hungarian, LanguageCode::HU},  {SystemLanguage::Icelandic, LanguageCode::IS},
    {SystemLanguage::Indonesian, LanguageCode::ID}, {SystemLanguage::Italian, LanguageCode::IT},
    {SystemLanguage::Japanese, LanguageCode::JA},   {SystemLanguage::Korean, LanguageCode::KO},
    {SystemLanguage::Latvian, LanguageCode::LV},    {SystemLanguage::Lithuanian, LanguageCode::LT},
    {SystemLanguage::Norwegian, LanguageCode::NO},  {SystemLanguage::Polish, LanguageCode::PL},
    {SystemLanguage::Portuguese, LanguageCode::PT}, {SystemLanguage::Romanian, LanguageCode::RO},
    {SystemLanguage::Russian, LanguageCode::RU},    {SystemLanguage::SerboCroatian, LanguageCode::SH},
    {SystemLanguage::Slovak, LanguageCode::SK},     {SystemLanguage::Slovenian, LanguageCode::SL},
    {SystemLanguage::Spanish, LanguageCode::ES},    {SystemLanguage::Swedish, LanguageCode::SV},
    {SystemLanguage::Thai, LanguageCode::TH},       {SystemLanguage::Turkish, LanguageCode::TR},
    {SystemLanguage::Ukrainian, LanguageCode::UK},  {SystemLanguage::Vietnamese, LanguageCode::VI},
};

}  // namespace

LanguageCode Language::LanguageNameToCode(SystemLanguage name) {
    for (const auto& [system, code] : k_systemLanguages) {
        if (system == name) return code;
    }
    return LanguageCode::N;
}

// The codes in the table have no country, so "de" gives German but "PT-BR" gives Unknown.
SystemLanguage Language::SystemLanguageOf(const std::string& language) {
    for (const auto& [system, code] : k_systemLanguages) {
        if (EnumName(code) == UpperCase(language)) return system;
    }
    return SystemLanguage::Unknown;
}

// --- LocalizedAsset

void LocalizedAsset::LocalizeAsset() {
    Material* material = m_localizeMaterial.get();
    MeshRenderer* renderer = m_localizeRenderer.Get();
    // A renderer that has a material takes precedence over m_localizeMaterial, which serves only
    // when there is none.
    if (renderer && renderer->SharedMaterial()) material = &renderer->GetMaterial();
    if (!material) {
        LogError("LocalizedAsset target is null", this);
        return;
    }
    const auto shown = material->GetTexture("_MainTex");
    if (!shown) return;
    // The picture is sought by the name of the texture now on the material, so the pictures of one
    // asset need the same name in every language. If this language has none, the shown one stays.
    const auto own = Language::GetAsset<Texture>(shown->GetName());
    if (!own) return;
    own->Prepare();
    material->SetTexture("_MainTex", own);
}

// --- TranslationTable

void TranslationTable::Initialise() {
    // Adds and overwrites but doesn't clear. When a key occurs twice in the list, the later
    // translation is the one looked up.
    for (const Translation& entry : m_translations) m_lookupTable[entry.key] = entry.translation;
}

std::string TranslationTable::Get(const std::string& key) const {
    const auto found = m_lookupTable.find(key);
    return found == m_lookupTable.end() ? "UNTRANSLATED" : found->second;
}

// Changes the list, which is what FIELDS names, and the lookup together, so Initialise needn't be
// called again. A new key goes to the end of the list.
void TranslationTable::Set(const std::string& key, const std::string& translation) {
    const auto found = std::ranges::find(m_translations, key, &Translation::key);
    if (found == m_translations.end())
        m_translations.push_back({key, translation});
    else
        found->translation = translation;
    m_lookupTable[key] = translation;
}

// Taken from the list, not the lookup, so it works before Initialise and keeps order and
// duplicates. Entry i here belongs to entry i of Translations.
std::vector<std::string> TranslationTable::Keys() const {
    std::vector<std::string> keys;
    for (const Translation& entry : m_translations) keys.push_back(entry.key);
    return keys;
}

std::vector<std::string> TranslationTable::Translations() const {
    std::vector<std::string> translations;
    for (const Translation& entry : m_translations) translations.push_back(entry.translation);
    return translations;
}
