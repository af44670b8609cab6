/*
 * Measures the frame rate, shows it as coloured text and keeps its lowest and highest values.
 * FPSCounter counts frames over an interval set by Diagnostics, or one second without it, and
 * passes the rate to Take. Diagnostics finds the counter among its children, keeps its own object
 * in front of the main camera and adds a section to the debug panel while it is enabled.
 */
#include "platform/debug/Diagnostics.h"

#include <algorithm>
#include <cmath>

#include "engine/base/TextForms.h"
#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/TextRenderer.h"
#include "platform/debug/DebugPanel.h"

COMPONENT(FPSCounter)
COMPONENT(Diagnostics)

void FPSCounter::OnWake() {
    // 0 stands for not set. Rates below this limit are shown in red, so by default 57 is red and
    // 58 green.
    if (MinFPS == 0) MinFPS = 58;
}

TextRenderer* FPSCounter::Text() const { return Find<TextRenderer>(); }
bool FPSCounter::IsShowing() const { return Text() && Text()->IsEnabled(); }

void FPSCounter::SetIsShowing(bool isShowing) {
    if (!Text()) return;
    Text()->SetEnabled(isShowing);
    // Before the first measurement there is no rate to show. Hiding switches off only the text, so
    // measuring goes on.
    if (isShowing && m_previousFPS > 0) ShowRate();
}

void FPSCounter::ShowRate() {
    // Needs the text to exist; both callers test that first.
    Text()->m_text = FormatText("FPS: {0}", {m_previousFPS});
    Text()->m_colour = m_previousFPS < MinFPS ? Colour{1, 0, 0, 1} : Colour{0, 1, 0, 1};
}

void FPSCounter::OnFrame() {
    ++m_updateCount;
    m_timeUntilUpdate -= static_cast<float>(GetWorld().Time().realDelta);
    if (m_timeUntilUpdate >= 0) return;
    const float interval = Diagnostics::Exists() ? 1 / Diagnostics::Get()->UpdateRate : 1;
    // The time left is below 0 here, so subtracting it adds the overshoot to the interval. 31
    // frames in an interval of 0.5 that ran 0.02 over give 31 / 0.52, rounded to 60.
    Take(static_cast<int32_t>(std::nearbyint(static_cast<float>(m_updateCount) / (interval - m_timeUntilUpdate))));
    m_timeUntilUpdate = interval;
    m_updateCount = 0;
}

void FPSCounter::Take(int32_t rate) {
    if (rate == m_previousFPS) return;
    m_previousFPS = rate;
    if (IsShowing()) ShowRate();
    // 0 means that there is no minimum yet. Rates of 60, 45 and 62 leave 45 as the minimum and 62
    // as the maximum.
    MinSinceLastReset = MinSinceLastReset == 0 ? rate : std::min(MinSinceLastReset, rate);
    MaxSinceLastReset = std::max(MaxSinceLastReset, rate);
}

void Diagnostics::CheckFields() const {
    // Written as a negation so that NaN is refused too. FPSCounter divides by this value.
    if (!(UpdateRate > 0)) throw TypeError("UpdateRate", "must be above 0");
}

void Diagnostics::OnWake() {
    SetInstance();
    fpsCounter = GetObject().FindInChildren<FPSCounter>();
    if (fpsCounter) fpsCounter->SetIsShowing(false);
}

void Diagnostics::OnEnable() {
    // The callback holds this object, so OnDisable must take the section away again. A panel made
    // later doesn't get it, as registering without one does nothing.
    DebugPanel::RegisterSection("Diagnostics", 90, [this] { RenderDebugPanel(); });
}
void Diagnostics::OnDisable() { DebugPanel::UnregisterSection("Diagnostics"); }

void Diagnostics::OnLateFrame() {
    if (!mainCamera) {
        mainCamera = Camera::Main();
        // The frame that finds the camera moves nothing; following starts with the next.
        return;
    }
    const Object& camera = mainCamera->GetObject();
    const Vec2 middle(Gfx::ScreenWidth() / 2, Gfx::ScreenHeight() / 2);
    const Vec3 forward = Rotate(camera.Rotation(), {0, 0, 1}), up = Rotate(camera.Rotation(), {0, 1, 0});
    Object& object = GetObject();
    // The middle of the screen on the camera's near plane, then shifted along the world's z axis,
    // not along the view.
    object.SetPosition(mainCamera->ScreenToWorld(Vec3(middle, mainCamera->m_near)) + Vec3(0, 0, ZAxisOffset));
    object.SetRotation(LookRotation(forward, up));
}

void Diagnostics::ResetFPS() {
    if (fpsCounter) fpsCounter->Reset();
}
int32_t Diagnostics::MinFps() const { return fpsCounter ? fpsCounter->MinSinceLastReset : 0; }
int32_t Diagnostics::MaxFps() const { return fpsCounter ? fpsCounter->MaxSinceLastReset : 0; }

void Diagnostics::RenderDebugPanel() {
    auto& gui = GetWorld().Service<DebugGui>();
    gui.BeginRow();
    // Disabled without a counter, which is why the next line can use it untested.
    const bool isPressed = gui.Button("Toggle FPS", {.width = 100, .isEnabled = fpsCounter.Get() != nullptr});
    if (isPressed) fpsCounter->SetIsShowing(!fpsCounter->IsShowing());
    gui.EndRow();
}
