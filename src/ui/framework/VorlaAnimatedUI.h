#pragma once

#include <functional>
#include <string_view>

#include "engine/ui/UIComponent.h"

class Animator;
class RectTransformDummy;
class UIGraphic;

// Wakes the animator beside it for a trigger and puts it to sleep when the state
// has ended, so that an interface at rest costs nothing.
class VorlaAnimatedUI : public UIComponent {
public:
    using Callback = std::function<void()>;
    static constexpr double k_minAnimTime = 0.25;  // s of real time from a state's end to sleep

    // Calls back when the state that the trigger leads to has ended; at once
    // without a controller. Another trigger drops the callback, and a kept one
    // is called again at the next end: whoever passes one must bear both.
    void SetTrigger(std::string_view trigger, Callback callback = {});
    void ResetTrigger(std::string_view trigger);
    void SetInt(std::string_view name, int value);
    void SetFloat(std::string_view name, float value);
    void SetBool(std::string_view name, bool value);
    void FastForward(std::string_view trigger);  // to the end of its state within one update
    void WakeAnimator();
    void SleepAnimator();

    // What templates choose: None takes the controller away, Custom brings its own.
    template <class Names>
    void UseStyle(Names style, const std::shared_ptr<class AnimationController>& custom) {
        if (style == Names::None) SetController(nullptr);
        if (style == Names::Custom) SetController(custom);
    }

    void OnWake() override { Setup(); }
    void OnFrame() override;

    FIELDS_AFTER(UIComponent, m_hasTVClips, m_sleepOnAnimationEnd)

    bool m_hasTVClips = false;  // its controller has other clips for televisions, chosen by "IsTV"
    bool m_sleepOnAnimationEnd = true;

private:
    void Setup();
    void SetController(std::shared_ptr<class AnimationController> controller);
    bool HasController() const;
    void SyncColours(bool isOn);

    Ref<Animator> m_animator;
    Ref<UIGraphic> m_graphic;
    std::vector<Ref<RectTransformDummy>> m_rectDummies;
    Callback m_callback;
    double m_sleepAt = -1;  // real time; below 0 when no end is pending
    bool m_isSetup = false;
};
