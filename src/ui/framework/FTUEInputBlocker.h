#pragma once

#include "engine/ui/UIImage.h"
#include "foundation/CurveUtils.h"
#include "ui/framework/ScreenEvents.h"

class Canvas;

// The spotlight of tutorials: a frame that moves onto the element with a tag,
// while dark pictures around it fade in and leave only that to be pressed.
class FTUEInputBlocker : public UIComponent, public ITagSearcher {
public:
    void ChangeTarget(UITagNames tag, const std::string& customTag);
    void OnFoundTarget(RectTransform* target, const std::string& tag) override;
    UITagNames Tag() const { return m_targetTagName; }
    RectTransform* Target() const { return m_target.Get(); }

    void OnStart() override;
    void OnFrame() override;
    void OnCanvasChanged() override;

    UITagNamesClass m_targetTagName;
    std::string m_customTag;
    bool m_onFrameUpdate = false;  // follows a target that moves
    Colour m_color{0, 0, 0, 0.5f};
    Vec2 m_padding{20};  // canvas units around the target
    CurveUtils::CurveType m_fadeCurveType = CurveUtils::CurveType::kSineInOut;
    float m_fadeInDuration = 0.33f, m_fadeOutDuration = 0.25f;  // s
    std::vector<Ref<UIImage>> m_images;
    FIELDS_AFTER(UIComponent, m_targetTagName, m_customTag, m_onFrameUpdate, m_color, m_padding, m_fadeCurveType,
                 m_fadeInDuration, m_fadeOutDuration, m_images)

private:
    void Setup();
    void FindTarget();
    std::string TagText() const;
    static bool KeepsTarget(const RectTransform& current, const RectTransform* found);
    void MoveTo(const RectTransform& target);
    void UpdateFade();
    Routine SetupNextFrame();

    bool m_isSetup = false;  // its canvas is shown
    bool m_isFadingIn = false, m_isFadingOut = false;
    double m_fadeStart = 0;  // real time
    Ref<RectTransform> m_target;
    RoutineId m_setupRoutine = 0;
    Ref<Canvas> m_canvas;
};
