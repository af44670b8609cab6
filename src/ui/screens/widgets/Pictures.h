#pragma once

#include "engine/ui/UIGraphic.h"

class Truck;
class UIRawImage;
class UIText;

// What templates hang on pictures and texts, to change how these look.

// Gives each corner its place in the whole element as a second texture
// coordinate, 0 to 1, for materials that paint across all of it.
class UIElementUV2 : public UIComponent, public MeshModifier {
public:
    bool m_forceSquare = false;  // on a high element, x runs as far as y, around the middle
    FIELDS_AFTER(UIComponent, m_forceSquare)
    void ModifyMesh(UIMesh& mesh) override;
};

// Coins below it take the colour of the player's truck and spin out of step:
//   <image material="Coin" class="UIElementUV2"/>
class UICoinAnimation : public UIComponent {
public:
    FIELDS_AFTER(UIComponent)
    void OnEnable() override;
    void OnCanvasChanged() override { OnEnable(); }  // a screen is kept while other trucks are driven
    void OnFrame() override;
};

// An image of the truck that the player drives, as the pictures of stages show it: rider.xml lays it there.
// It keeps its place in the picture, whatever part of that is seen.
class UIDrivenTruck : public UIComponent {
public:
    FIELDS_AFTER(UIComponent)
    void OnWake() override;
    void OnEnable() override { OnLateFrame(); }
    void OnLateFrame() override;

private:
    void FollowPicture();

    Ref<Truck> m_shown;
    Vec2 m_anchorMin{0}, m_anchorMax{1};  // in the whole picture
    Rect m_seen;                          // of it, in pixels
};

// A picture that goes by without end.
class ScrollingImageUV : public UIComponent {
public:
    Vec2 m_speed{0};  // textures a second of real time
    FIELDS_AFTER(UIComponent, m_speed)
    void OnStart() override;
    void OnFrame() override;

private:
    Ref<UIRawImage> m_image;
};

// Sets its size when it starts, whatever a layout or an animation made of it.
class UISizeFixer : public UIComponent {
public:
    Vec2 m_clampSizeDelta{0};
    FIELDS_AFTER(UIComponent, m_clampSizeDelta)
    void OnStart() override;
};

// For plain texts: what is written there is a text key.
class LocaliseTextOnCreate : public UIComponent {
public:
    Ref<UIText> m_textToLocalise;
    FIELDS_AFTER(UIComponent, m_textToLocalise)
    void OnWake() override;
};
