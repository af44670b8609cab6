#pragma once

#include "engine/ui/UIImage.h"
#include "engine/ui/UIText.h"

// Another look for the age gate. What isn't given stays as the file has it.
struct AgeGateTheme {
    struct Offset {
        float left = 0, top = 0, right = 0, bottom = 0;  // canvas units inwards from the button's edges
        FIELDS(left, top, right, bottom)
    };
    static constexpr Offset Normal{0, 0, 0, 8}, Shadow{-2, 0, -6, -8}, Pressed{0, 2, 0, 0};

    std::shared_ptr<Sprite> logoImage, backgroundImage;
    std::shared_ptr<Sprite> buttonNormal, buttonPressed, buttonShadow;
    Colour backgroundColor, buttonNormalColor, buttonPressedColor;
    Colour buttonShadowColor{0, 0, 0, 0.6f}, buttonTextColor{0, 0, 0, 1};
    Offset buttonNormalOffset = Normal, buttonPressedOffset = Pressed, buttonShadowOffset = Shadow;
    std::string titleLocalizationKey = "AGE_GATE_SELECT_AGE";
    std::shared_ptr<Font> buttonTextFont;
    FIELDS(logoImage, backgroundImage, buttonNormal, buttonPressed, buttonShadow, backgroundColor, buttonNormalColor,
           buttonPressedColor, buttonShadowColor, buttonTextColor, buttonNormalOffset, buttonPressedOffset,
           buttonShadowOffset, titleLocalizationKey, buttonTextFont)

    void Dress(Object& button) const;  // its first child is its label
};
