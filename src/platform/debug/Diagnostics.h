#pragma once

#include "foundation/VorlaSingleton.h"

class Camera;
class TextRenderer;

// Counts frames over short windows, and shows how many came in a second: red
// when they are too few. It sits beside a text.
class FPSCounter : public Component {
public:
    int32_t MinFPS = 0;  // less is red; 0: 58
    FIELDS_AFTER(Component, MinFPS)

    int32_t MinSinceLastReset = 0, MaxSinceLastReset = 0;  // 0: none yet
    void Reset() { MinSinceLastReset = MaxSinceLastReset = 0; }

    bool IsShowing() const;
    void SetIsShowing(bool isShowing);

    void OnWake() override;
    void OnFrame() override;

private:
    void Take(int32_t rate);
    void ShowRate();
    TextRenderer* Text() const;  // on the same object

    float m_timeUntilUpdate = 1;  // s
    int32_t m_updateCount = 0, m_previousFPS = 0;
};

// Holds that text before the main camera. Every game counts, for the report of a
// race; the developers' panel has the switch that shows it.
class Diagnostics : public VorlaSingleton<Diagnostics> {
public:
    float UpdateRate = 2;  // windows a second
    float ZAxisOffset = 0;
    FIELDS_AFTER(Component, UpdateRate, ZAxisOffset)

    void ResetFPS();
    int32_t MinFps() const;
    int32_t MaxFps() const;
    FPSCounter* Counter() const { return fpsCounter.Get(); }

    static constexpr int k_lateOrder = 1'000'001;  // after the camera
    void OnWake() override;
    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;
    void CheckFields() const override;

private:
    void RenderDebugPanel();

    Ref<Camera> mainCamera;
    Ref<FPSCounter> fpsCounter;
};
