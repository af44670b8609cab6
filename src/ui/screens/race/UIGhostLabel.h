#pragma once

#include "engine/ui/UIComponent.h"

class Animator;
class CanvasGroup;
class Texture;
class UIRawImage;
class UIText;

// The name tag that floats over the ghost, and makes way for the player's truck.
class UIGhostLabel : public UIComponent {
public:
    void SetupData();  // from the ghost that is raced against

    float m_heightOffset = 0.12f;  // parts of the screen above the truck
    Ref<CanvasGroup> m_card;       // all of it
    Ref<UIRawImage> m_image;
    Ref<UIText> m_name, m_score;
    FIELDS_AFTER(UIComponent, m_heightOffset, m_card, m_image, m_name, m_score)
    MARKS({"m_card", FieldMark::Required}, {"m_name", FieldMark::Required}, {"m_image", FieldMark::Required})

    void OnWake() override;
    void OnFrame() override;

private:
    void ShowWhole();
    void ShowAvatar();
    void SetPicture(const std::shared_ptr<Texture>& picture);
    Ref<Animator> m_animator;
};
