/*
 * Lays a set of images over the UI element that carries a given tag and fades them in and out,
 * letting them catch input while they have any opacity. Setup waits for the screens, finds a shown
 * canvas and sends out an event with the tag; the answers arrive in OnFoundTarget. From then on
 * OnFrame drives UpdateFade, whose two flags and one start time are shared by the other methods. A
 * change of target fades out at the old place, moves, then fades in.
 */
#include "ui/framework/FTUEInputBlocker.h"

#include <algorithm>

#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UISystem.h"
#include "foundation/EventRouter.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/VorlaScreenBase.h"

COMPONENT(FTUEInputBlocker)

// --- When it is shown

void FTUEInputBlocker::OnStart() {
    if (!m_isSetup && m_setupRoutine == 0) m_setupRoutine = StartRoutine(SetupNextFrame());
}

void FTUEInputBlocker::OnCanvasChanged() {
    if (!HasStarted()) return;
    if (!m_isSetup) {
        SetEnabled(true);
        // Replaces the pending wait, so that one setup runs, counted from the latest canvas
        // change.
        StopRoutine(m_setupRoutine);
        m_setupRoutine = StartRoutine(SetupNextFrame());
        return;
    }
    m_isSetup = m_canvas && m_canvas->IsShown();
    SetEnabled(m_isSetup);
    if (m_isSetup) return;
    if (m_target) {
        // The fade-out must begin before the target is dropped below; a later setup finds the flag
        // still set if the fade has not ended.
        m_isFadingOut = true;
        m_fadeStart = GetWorld().Time().real;
        UpdateFade();
    }
    m_target = nullptr;
}

// The element that it looks for may stand on a screen that is still to come.
Routine FTUEInputBlocker::SetupNextFrame() {
    // Gives up waiting after 100 frames, so a screen that stays pending can't hold up the setup
    // forever.
    for (int frame = 0; frame < 100 && GestureController::WaitingForScreens(); ++frame) co_await NextFrame();
    co_await FrameEnd();
    m_setupRoutine = 0;
    Setup();
}

void FTUEInputBlocker::Setup() {
    if (!m_canvas) {
        const UIComponent* on = !m_images.empty() && m_images[0] ? static_cast<UIComponent*>(m_images[0].Get()) : this;
        m_canvas = on->FindCanvas();
    }
    // m_isSetup stays false here, which lets the next canvas change try again.
    if (!m_canvas || !m_canvas->IsShown()) return;
    m_isSetup = true;
    if (TagText().empty()) return;
    FindTarget();
    // Looks at the target straight after the event, so an answer counts here if it came while the
    // event was being routed.
    if (!m_target)
        LogError("Unable to find target with UITag: " + m_customTag + ", " + EnumName(m_targetTagName.Value()), this);
}

// --- Its target

std::string FTUEInputBlocker::TagText() const {
    const UITagNames tag = m_targetTagName;
    if (tag == UITagNames::None) return {};
    return tag == UITagNames::Custom ? m_customTag : EnumName(tag);
}

void FTUEInputBlocker::ChangeTarget(UITagNames tag, const std::string& customTag) {
    const bool hadTarget = static_cast<bool>(m_target);
    m_targetTagName = tag;
    m_customTag = customTag;
    // Set before Setup, so that FindTarget leaves the running clock alone and OnFoundTarget puts
    // off the move.
    if (hadTarget) {
        m_isFadingOut = true;
        m_fadeStart = GetWorld().Time().real;
    }
    Setup();
}

void FTUEInputBlocker::FindTarget() {
    m_target = nullptr;
    if (!m_isFadingOut) m_fadeStart = GetWorld().Time().real;
    m_isFadingIn = true;
    UpdateFade();
    EventRouter::Global().RouteEvent(VorlaUIEventCode::FindUITag, ValueList{TagText(), this});
}

// Several may carry the tag; what can be seen wins.
bool FTUEInputBlocker::KeepsTarget(const RectTransform& current, const RectTransform* found) {
    // A find on an open screen replaces the current target, and so does any find once the current
    // one's screen is closed. If neither has a screen, the later find wins.
    if (!found) return true;
    const auto* old = current.GetObject().FindInParents<VorlaScreenBase>();
    const auto* now = found->GetObject().FindInParents<VorlaScreenBase>();
    if (!old && !now) return false;
    return (!old || old->IsOpen()) && (!now || !now->IsOpen());
}

void FTUEInputBlocker::OnFoundTarget(RectTransform* target, const std::string&) {
    if (m_target && KeepsTarget(*m_target, target)) return;
    m_target = target;
    if (target && !m_isFadingOut) MoveTo(*target);
}

void FTUEInputBlocker::MoveTo(const RectTransform& target) {
    const Rect place = target.ScreenRect();
    const Vec2 screen = GetWorld().Service<UISystem>().ScreenSize();
    RectTransform& own = GetRectTransform();
    own.SetPivot(Vec2(0.5f));
    // Anchors are fractions of the screen: on 1000 by 500, a target from (100, 50) to (300, 150)
    // gives (0.1, 0.1) and (0.3, 0.3). The offsets then widen it by the padding.
    own.SetAnchors(place.Min() / screen, place.Max() / screen);
    own.SetOffsetMin(-m_padding);
    own.SetOffsetMax(m_padding);
}

// --- Its light

void FTUEInputBlocker::OnFrame() {
    if (m_onFrameUpdate && !m_isFadingOut && m_target && m_target->GetObject().HasMoved()) {
        m_target->GetObject().ResetMoved();
        MoveTo(*m_target);
    }
    // Holds the fade-in at its start until a target turns up.
    if (m_isFadingIn && !m_isFadingOut && !m_target) m_fadeStart = GetWorld().Time().real;
    UpdateFade();
}

void FTUEInputBlocker::UpdateFade() {
    if (!m_isFadingIn && !m_isFadingOut) return;
    const double now = GetWorld().Time().real;
    const float duration = m_isFadingOut ? m_fadeOutDuration : m_fadeInDuration;
    // A duration of zero or less ends the fade at once and avoids the division.
    const float part = duration > 0 ? std::clamp(static_cast<float>(now - m_fadeStart) / duration, 0.0f, 1.0f) : 1;
    const float eased = CurveUtils::ApplyCurve(m_fadeCurveType, part);
    Colour colour = m_color;
    colour.a *= m_isFadingOut ? 1 - eased : eased;
    for (const auto& image : m_images) {
        if (!image) continue;
        image->SetColour(colour);
        image->m_raycastTarget = colour.a > 0;  // without a target nothing may be locked in
    }
    if (part < 1) return;
    // Fading out goes first when both flags are set, and its end starts the fade-in; the move
    // falls between the two.
    if (m_isFadingOut) {
        m_isFadingOut = false;
        m_isFadingIn = true;
        m_fadeStart = now;
        if (m_target) MoveTo(*m_target);
    } else {
        m_isFadingIn = false;
    }
}
