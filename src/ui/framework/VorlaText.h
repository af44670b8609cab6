#pragma once

#include <functional>
#include <optional>
#include <string>

#include "engine/ui/UIText.h"
#include "foundation/SerializableEnum.h"

ENUM_AHEAD(LocalisationKeys)
using LocalisationKeysClass = SerializableEnum<LocalisationKeys>;

// Words on a screen, as a rule from the language tables:
//
//   <text text="@BUTTON_OK"/>               in a screen's file; through parts, too
//   m_costText->SetText("120");             a literal one
//   m_body->SetLocalisationKey(LocalisationKeys::UNLOCK_TIME);
//   VorlaText::Localise(LocalisationKeys::LEVEL_NUMBER, "3")
//
// A key that no table has is shown as it is, in magenta.
class VorlaText : public UIText {
public:
    MEMBER_ENUM(HorizontalOverflow, Wrap, Overflow, Truncate, Ellipsis)
    MEMBER_ENUM(VeritcalOverflow, Truncate, Overflow)
    MEMBER_ENUM(CasingRule, Default, Upper)

    // --- For all code of the interface. {0} and {1} are replaced by the parameters.
    using LocalizationSystem = std::function<std::string(const std::string& key)>;
    using LocalizationSystemKeyCheck = std::function<bool(const std::string& key)>;
    static void SetLocalisationSystem(LocalizationSystem lookup, LocalizationSystemKeyCheck keyCheck);
    static std::string Localise(LocalisationKeys key);
    static std::string Localise(const std::string& key);
    static std::string Localise(LocalisationKeys key, const std::string& parameter);
    static std::string Localise(const std::string& key, const std::string& parameter);
    static std::string Localise(LocalisationKeys key, const std::string& p0, const std::string& p1);
    static std::string Localise(const std::string& key, const std::string& p0, const std::string& p1);
    static bool LocaliseKeyExists(LocalisationKeys key);
    static bool LocaliseKeyExists(const std::string& key);

    // --- This one
    bool IsLocalised() const { return m_isLocalised; }
    void SetIsLocalised(bool isLocalised) { m_isLocalised = isLocalised; }  // takes effect with the next change
    LocalisationKeys LocalisationKey() const;
    void SetLocalisationKey(LocalisationKeys key);
    void SetCustomKey(const std::string& key);
    void SetLocalisationParameter(const std::string& parameter);
    void SetHorizontalWrapping(HorizontalOverflow wrapping);
    void SetVerticalWrapping(VeritcalOverflow wrapping);
    void ChangedLanguage(std::string code);  // called by name after every switch

    static Vec2 AnchorToPivot(TextAlignment alignment);

    void OnWake() override;
    void OnEnable() override;

    FIELDS_AFTER(UIText, m_isLocalised, m_localisationKey, m_customKey, m_horizontalWrapping, m_verticalWrapping,
                 m_ellipsisKerning, m_useUnicode, m_overrideColor, m_ellipsisColor, m_casingRule,
                 m_localistatonParameter)
    METHODS(ChangedLanguage)

    bool m_isLocalised = false;
    LocalisationKeysClass m_localisationKey;
    std::string m_customKey;
    std::optional<HorizontalOverflow> m_horizontalWrapping;  // not given: as `wrap` says
    std::optional<VeritcalOverflow> m_verticalWrapping;
    float m_ellipsisKerning = -2;  // canvas units between the last letter and the dots
    bool m_useUnicode = false;     // the one character for three dots
    bool m_overrideColor = false;
    Colour m_ellipsisColor;
    CasingRule m_casingRule = CasingRule::Default;
    std::string m_localistatonParameter;

private:
    void LocaliseCurrent();
    void SetupDots();
    std::optional<Colour> m_originalColour;
    std::string m_language;  // that its words are in
};
