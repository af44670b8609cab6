#pragma once

#include "engine/ui/UIGraphic.h"
#include "engine/ui/UISelectable.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaText.h"

// An unseen area that explains what lies under it when it is pressed. Keys reach it with a UISelectable beside it.
class UITooltipComponent : public UIGraphic,
                           public PointerDownHandler,
                           public PointerUpHandler,
                           public PointerEnterHandler,
                           public PointerExitHandler,
                           public PointerClickHandler,
                           public SelectHandler,
                           public DeselectHandler,
                           public MoveHandler,
                           public SubmitHandler {
public:
    MEMBER_ENUM(TriggerGesture, PointerDown, PointerClick)

    void TriggerTooltip();

    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override;
    void OnMove(MoveEvent& event) override;
    void OnSubmit() override;

    OverlayNamesClass m_tooltipOverlay;
    TriggerGesture m_triggerGesture = TriggerGesture::PointerDown;
    std::string m_titleString, m_bodyString = "This is a tooltip";
    bool m_isLocalized = false;  // by the keys that follow
    LocalisationKeysClass m_titleKey, m_bodyKey;
    std::string m_customTitleKey, m_customBodyKey;
    Ref<RectTransform> m_tipAnchor;      // what it points at, if not this area
    bool m_flipContent = false;          // to the other side
    bool m_raycastFallsThrough = false;  // the control below still hears everything
    bool m_showIfSelectableDisabled = false;
    Ref<UISelectable> m_selectable;
    FIELDS_AFTER(UIGraphic, m_tooltipOverlay, m_triggerGesture, m_titleString, m_bodyString, m_isLocalized, m_titleKey,
                 m_bodyKey, m_customTitleKey, m_customBodyKey, m_tipAnchor, m_flipContent, m_raycastFallsThrough,
                 m_showIfSelectableDisabled, m_selectable)

protected:
    void BuildMesh(UIMesh& mesh) override;

private:
    UISelectable* Below() const { return m_raycastFallsThrough ? m_selectable.Get() : nullptr; }
};

// The bubble. Its payload is a list: the pixels that it explains (x, y, width,
// height), title, body, whether it opens on the other side, and seconds that it
// stays longer. The frame must lie in the tip's anchor.
class UITooltipOverlay : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWake() override;
    void OnFrame() override;

    // With a line break wherever the text would have to be broken.
    static std::string ApplyWrapping(const std::string& text, float maxWidth, UIText& component);

    VorlaScrollRect::ScrollerType m_type = VorlaScrollRect::ScrollerType::Vertical;  // below or above, else beside
    Ref<VorlaText> m_title, m_body;
    Ref<RectTransform> m_tipAnchor, m_frame;
    float m_duration = 0.5f;  // s after the finger has lifted; 0: until somebody closes it
    float m_padding = 10;     // canvas units to the screen's edges
    float m_maxWidth = 300;   // of a line; 0: any
    FIELDS_AFTER(VorlaScreenBase, m_type, m_title, m_body, m_tipAnchor, m_frame, m_duration, m_padding, m_maxWidth)

private:
    bool IsVertical() const { return m_type == VorlaScrollRect::ScrollerType::Vertical; }
    void SetData();
    bool AutoFlip();
    void CheckLayout();
    Routine CheckLayoutAtEndOfFrame();

    Rect m_place;
    std::string m_titleInput, m_bodyInput;
    bool m_flipInput = false, m_autoFlipped = false;
    double m_delay = 0, m_startTime = 0;
    bool m_isCountingDown = false;
    RoutineId m_pendingLayoutCheck = 0;
    Vec2 m_framePos{0}, m_framePivot{0.5f, 1};  // as the template has them
};
