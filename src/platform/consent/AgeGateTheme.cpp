/*
 * Lays a theme's pictures over an existing button and restyles its label. Shadow, pressed picture
 * and normal picture become children in that order, and the label then moves to the last place
 * among them.
 */
#include "platform/consent/AgeGateTheme.h"

#include "engine/ui/RectTransform.h"

void AgeGateTheme::Dress(Object& button) const {
    // Looked up before any picture is added, since pictures become children too and could be taken
    // for the label.
    Object* label = button.Children().empty() ? nullptr : button.Children().front();
    const auto add = [&](const char* name, const std::shared_ptr<Sprite>& sprite, Colour colour, const Offset& offset) {
        if (!sprite) return;
        Object& object = Object::Create(name, {.parent = &button});
        UIImage& image = object.Add<UIImage>();
        image.SetSprite(sprite);
        image.SetColour(colour);
        image.m_raycastTarget = false;
        RectTransform& rect = image.GetRectTransform();
        rect.SetAnchors({0, 0}, {1, 1});
        // Insets count inwards, so the upper right corner takes them negated: a right of -6 moves
        // that edge 6 units outwards.
        rect.SetOffsetMin({offset.left, offset.bottom});
        rect.SetOffsetMax({-offset.right, -offset.top});
    };
    UIImage* face = button.Find<UIImage>();
    if (face && buttonNormal) face->SetColour({0, 0, 0, 0});
    add("DropShadow", buttonShadow, buttonShadowColor, buttonShadowOffset);
    add("ButtonPressed", buttonPressed, buttonPressedColor, buttonPressedOffset);
    add("ButtonImage", buttonNormal, buttonNormalColor, buttonNormalOffset);

    UIText* words = label ? label->Find<UIText>() : nullptr;
    if (!words) return;
    words->SetColour(buttonTextColor);
    if (buttonTextFont) words->SetFont(buttonTextFont);
    if (words->m_smallestSize <= 0) words->m_smallestSize = 10;  // shrinks to fit
    label->SetChildIndex(button.Children().size() - 1);          // over the pictures
}
