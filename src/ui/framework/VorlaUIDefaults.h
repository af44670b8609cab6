// Nothing in the game uses this yet: for tools that build screens in the house style.
#pragma once

#include "engine/animation/AnimationController.h"
#include "engine/render/Font.h"
#include "engine/render/Sprite.h"
#include "ui/framework/ScreenNames.h"

class Material;

// The house style, and the switches that those tools remember.
class VorlaUIDefaults : public Component {
public:
    // Matched by m_animationName without regard to case. A match whose controller isn't set gives
    // null, just as no match does.
    struct StandardAnimation {
        std::string m_animationName = "Default";
        std::shared_ptr<AnimationController> m_controller;
        FIELDS(m_animationName, m_controller)
    };
    struct UIAnimationsBlock {
        // Two lists, each with its own search, so a button's and a screen's animation may share a
        // name.
        std::vector<StandardAnimation> m_buttons, m_screens;
        FIELDS(m_buttons, m_screens)
    };
    struct UIDefaultsBlock {
        SoundClipNamesClass m_onClickSound, m_disabledSound;
        // Starts with two entries, so both exist before any data is read.
        std::vector<OverlayNamesClass> m_overlays = std::vector<OverlayNamesClass>(2);
        float m_buttonDelay = 0.25f;  // s
        FIELDS(m_onClickSound, m_disabledSound, m_overlays, m_buttonDelay)
    };
    struct UISkinBlock {
        // Unlike the sprites, which SpriteOf can replace with the default one, the font has no
        // substitute here.
        std::shared_ptr<Font> m_font;
        std::shared_ptr<Sprite> m_defaultSprite, m_knobSprite, m_squareSprite, m_closeSprite, m_frameSprite,
            m_downArrowSprite, m_panelSprite, m_dropShadowSprite;
        // Channels run from 0 to 1, so values on a scale of 255 are divided: 160 becomes about
        // 0.63.
        Colour m_panelColor{160 / 255.0f, 170 / 255.0f, 200 / 255.0f, 1};
        // An alpha of 175 / 255, about 0.69, lets what lies beneath show through.
        Colour m_inputBlockerColor{25 / 255.0f, 25 / 255.0f, 25 / 255.0f, 175 / 255.0f};
        Colour m_textColor{65 / 255.0f, 85 / 255.0f, 110 / 255.0f, 1};
        FIELDS(m_font, m_defaultSprite, m_knobSprite, m_squareSprite, m_closeSprite, m_frameSprite, m_downArrowSprite,
               m_panelSprite, m_dropShadowSprite, m_panelColor, m_inputBlockerColor, m_textColor)
    };
    struct UILocalisationBlock {
        std::vector<std::string> m_filterNames;
        FIELDS(m_filterNames)
    };
    struct UIAdvancedBlock {
        VorlaLayerName m_layer;
        bool m_splitCanvases = false, m_textProDefault = false;
        std::shared_ptr<Material> m_UIMaterial, m_fontMaterial;
        FIELDS(m_layer, m_splitCanvases, m_textProDefault, m_UIMaterial, m_fontMaterial)
    };

    // --- Remembered from run to run
    enum class Flag { Character, Paragraph, Audio, Feedback, Advanced, Extras, ShowHitZones };
    // Needs no instance: the flags live in the stored preferences, not in the fields of this
    // component. A flag never stored reads as its default.
    static bool Get(Flag flag);
    // Stores at once, so the choice lasts beyond this run.
    static void Set(Flag flag, bool isOn);

    // GreenColor and RedColor keep their own channel at 1 and lower the two others to 0.55;
    // HighlightedColor lowers them only to 0.8, a paler green.
    static constexpr Colour HighlightedColor{0.8f, 1, 0.8f, 1}, GreenColor{0.55f, 1, 0.55f, 1},
        RedColor{1, 0.55f, 0.55f, 1};

    // Blanks don't count in the names of buttons' animations, only in those of screens'.
    std::shared_ptr<AnimationController> FindButtonAnimByName(const std::string& name) const;
    // Null when no name matches, so a caller must check the result.
    std::shared_ptr<AnimationController> FindScreenAnimByName(const std::string& name) const;
    // One of the skin's, or the default where it has none.
    std::shared_ptr<Sprite> SpriteOf(std::shared_ptr<Sprite> UISkinBlock::*which) const {
        // Still null if the default sprite isn't set either.
        return m_skin.*which ? m_skin.*which : m_skin.m_defaultSprite;
    }

    // Searched from front to back by the two Find methods, so order decides between entries of
    // equal names.
    UIAnimationsBlock m_animations;
    UIDefaultsBlock m_defaults;
    std::vector<std::string> m_tags;
    UISkinBlock m_skin;
    UILocalisationBlock m_localisation;
    UIAdvancedBlock m_advanced;
    FIELDS_AFTER(Component, m_animations, m_defaults, m_tags, m_skin, m_localisation, m_advanced)
};
