/*
 * Turns localisation keys into words through two functions handed to SetLocalisationSystem, and
 * keeps each text component in step with the current language. The static Localise calls go
 * straight to the lookup; a component goes through LocaliseCurrent, to which waking, a language
 * switch, a new key and a new parameter lead. The language code kept beside the functions lets a
 * component that missed a switch notice it in OnEnable. The horizontal wrapping setter also moves
 * the pivot without moving the rectangle.
 */
#include "ui/framework/VorlaText.h"

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "engine/ui/RectTransform.h"
#include "foundation/PerRun.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/UIUtils.h"

COMPONENT(VorlaText)

namespace {

struct Tables {
    VorlaText::LocalizationSystem lookup;
    VorlaText::LocalizationSystemKeyCheck hasKey;
    std::string language;  // since the last switch
};
constexpr PerRun<Tables, VorlaText> g_tables{};

const Colour k_missing{1, 0, 1, 1};

}  // namespace

// Replaces the whole record, so the language code becomes empty too; a localised text that had
// taken over another code is looked up again when it is next enabled.
void VorlaText::SetLocalisationSystem(LocalizationSystem lookup, LocalizationSystemKeyCheck keyCheck) {
    *g_tables = {std::move(lookup), std::move(keyCheck), {}};
}
// Until a lookup is set, the key itself comes back; the forms with parameters then return it
// unformatted.
std::string VorlaText::Localise(const std::string& key) { return g_tables->lookup ? g_tables->lookup(key) : key; }
std::string VorlaText::Localise(const std::string& key, const std::string& parameter) {
    return g_tables->lookup ? FormatText(g_tables->lookup(key), {parameter}) : key;
}
std::string VorlaText::Localise(const std::string& key, const std::string& p0, const std::string& p1) {
    return g_tables->lookup ? FormatText(g_tables->lookup(key), {p0, p1}) : key;
}
// With no check function every key counts as missing, and LocaliseCurrent then shows the key even
// if a lookup is set.
bool VorlaText::LocaliseKeyExists(const std::string& key) { return g_tables->hasKey && g_tables->hasKey(key); }

// The enumerator's name is the key, so the tables must spell their keys like the enumerators.
std::string VorlaText::Localise(LocalisationKeys key) { return Localise(EnumName(key)); }
std::string VorlaText::Localise(LocalisationKeys key, const std::string& parameter) {
    return Localise(EnumName(key), parameter);
}
std::string VorlaText::Localise(LocalisationKeys key, const std::string& p0, const std::string& p1) {
    return Localise(EnumName(key), p0, p1);
}
bool VorlaText::LocaliseKeyExists(LocalisationKeys key) { return LocaliseKeyExists(EnumName(key)); }

void VorlaText::OnWake() {
    UIText::OnWake();
    SetupDots();
    // The cast needs HorizontalOverflow and TextWrap to number their entries alike.
    if (m_horizontalWrapping) SetWrap(static_cast<TextWrap>(*m_horizontalWrapping));
    if (m_verticalWrapping) m_truncatesHeight = *m_verticalWrapping == VeritcalOverflow::Truncate;
    LocaliseCurrent();  // now, so that whatever the screen writes there stays
}

void VorlaText::ChangedLanguage(std::string code) {
    // Must be stored first: LocaliseCurrent copies it into m_language, and an older code there
    // would make OnEnable do the work again.
    g_tables->language = std::move(code);
    LocaliseCurrent();
}

// What was hidden during a switch hasn't heard of it.
void VorlaText::OnEnable() {
    UIText::OnEnable();
    if (m_isLocalised && m_language != g_tables->language) LocaliseCurrent();
}

void VorlaText::LocaliseCurrent() {
    m_language = g_tables->language;
    // Taken once, before magenta can be set, so that a key found later gets the true colour back.
    if (!m_originalColour) m_originalColour = GetColour();  // also of a text that has never been seen yet
    if (m_isLocalised) {
        const LocalisationKeys key = m_localisationKey;
        const std::string name = key == LocalisationKeys::Custom ? m_customKey : EnumName(key);
        if (LocaliseKeyExists(name)) {
            SetText(Localise(name, m_localistatonParameter));
            SetColour(*m_originalColour);
        } else {
            LogWarning(
                "[VorlaText] - MISSING localised string key " + UIUtils::GetComponentPath(*this) + " - " + GetText(),
                this);
            SetText(name);
            SetColour(k_missing);
        }
    }
    // Runs after the lookup and also for a text that isn't localised.
    if (m_casingRule == CasingRule::Upper) SetText(UpperCase(GetText()));
}

LocalisationKeys VorlaText::LocalisationKey() const { return m_localisationKey; }

void VorlaText::SetLocalisationKey(LocalisationKeys key) {
    m_isLocalised = true;
    m_localisationKey = key;
    LocaliseCurrent();
}

void VorlaText::SetCustomKey(const std::string& key) {
    m_customKey = key;
    SetLocalisationKey(LocalisationKeys::Custom);
}

void VorlaText::SetLocalisationParameter(const std::string& parameter) {
    m_localistatonParameter = parameter;
    LocaliseCurrent();
}

// --- Wrapping. What is kept on one line hangs at its alignment's point, so that
// it stays where it was when its rectangle changes.

void VorlaText::SetHorizontalWrapping(HorizontalOverflow wrapping) {
    m_horizontalWrapping = wrapping;
    SetWrap(static_cast<TextWrap>(wrapping));
    if (wrapping != HorizontalOverflow::Truncate && wrapping != HorizontalOverflow::Ellipsis) return;
    RectTransform& rect = GetRectTransform();
    const Vec2 pivot = AnchorToPivot(Alignment());
    if (pivot == rect.Pivot()) return;
    // Makes up for the pivot's move: from (0.5, 0.5) to (0, 1) in a 200 x 40 rectangle the step is
    // (-100, 20).
    const Vec2 step = (pivot - rect.Pivot()) * rect.Size();
    rect.SetPivot(pivot);
    rect.SetAnchoredPosition(rect.AnchoredPosition() + step);
}

void VorlaText::SetVerticalWrapping(VeritcalOverflow wrapping) {
    m_verticalWrapping = wrapping;
    m_truncatesHeight = wrapping == VeritcalOverflow::Truncate;
    MarkDirty();
}

void VorlaText::SetupDots() {
    SetDots(m_useUnicode ? "…" : "...", m_ellipsisKerning,
            m_overrideColor ? std::optional<Colour>(m_ellipsisColor) : std::nullopt);
}

Vec2 VorlaText::AnchorToPivot(TextAlignment alignment) {
    const int number = static_cast<int>(alignment);
    // Numbers run row by row from the upper left: 0 gives (0, 1), 5 gives (1, 0.5), 8 gives (1,
    // 0). Others fall back to the centre.
    if (number < 0 || number > 8) return Vec2(0.5f);
    return {static_cast<float>(number % 3) / 2, 1 - static_cast<float>(number / 3) / 2};
}
