/*
 * Opens a bubble of text for a pressed area and keeps that bubble on the screen. The area packs
 * its place, words, side and extra seconds into a list of five and routes it with OpenOverlay;
 * RefreshContent unpacks a list of the same order, so both ends must change together. SetData then
 * places the bubble, and a check at the end of the frame shifts or flips it once the text has its
 * size. OnFrame closes it when its time is over.
 */
#include "ui/framework/UITooltip.h"

#include <algorithm>

#include "engine/input/Input.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UISystem.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/VorlaToggle.h"

COMPONENT(UITooltipComponent)
COMPONENT(UITooltipOverlay)

// --- The area

void UITooltipComponent::TriggerTooltip() {
    const UISelectable* below = Below();
    // Below() is null unless m_raycastFallsThrough is set, so m_showIfSelectableDisabled has no
    // effect without it.
    if (below && m_showIfSelectableDisabled && below->IsInteractable()) return;
    if (!GestureController::CanPressButton(0, true) || m_tooltipOverlay.Value() == OverlayNames::None) return;

    Rect place = GetRectTransform().ScreenRect();
    if (m_tipAnchor) {
        const Vec3 at = m_tipAnchor->GetObject().Position();
        // An anchor is a point: with no width or height, the bubble's tip lands on it whichever
        // side it opens to.
        place = {at.x, at.y, 0, 0};
    }
    const auto words = [this](LocalisationKeys key, const std::string& custom, const std::string& literal) {
        if (!m_isLocalized) return literal;
        // An empty key or None gives no text, and the bubble then hides that line.
        const std::string name = key == LocalisationKeys::Custom ? custom : EnumName(key);
        return name.empty() || name == "None" ? std::string() : VorlaText::Localise(name);
    };
    const bool isClick = m_triggerGesture == TriggerGesture::PointerClick;
    // A click asks for one second more than a press. With a duration of 0.5 the bubble stays 1.5
    // s.
    const ValueList request = {ValueList{place.x, place.y, place.width, place.height},
                               words(m_titleKey, m_customTitleKey, m_titleString),
                               words(m_bodyKey, m_customBodyKey, m_bodyString), m_flipContent, isClick ? 1.0f : 0.0f};
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenOverlay, ValueList{m_tooltipOverlay.Value(), request});
}

void UITooltipComponent::OnPointerDown(PointerEvent& event) {
    if (Below()) Below()->OnPointerDown(event);
    if (m_triggerGesture == TriggerGesture::PointerDown) TriggerTooltip();
}
void UITooltipComponent::OnPointerClick(PointerEvent& event) {
    // The control below hears the click first, and the tooltip opens in addition.
    if (Below()) EventSystem::Send(Below()->GetObject(), &PointerClickHandler::OnPointerClick, event);
    if (m_triggerGesture == TriggerGesture::PointerClick) TriggerTooltip();
}
void UITooltipComponent::OnPointerUp(PointerEvent& event) {
    if (Below()) Below()->OnPointerUp(event);
}
void UITooltipComponent::OnPointerEnter(PointerEvent& event) {
    if (Below()) Below()->OnPointerEnter(event);
}
void UITooltipComponent::OnPointerExit(PointerEvent& event) {
    if (Below()) Below()->OnPointerExit(event);
}
void UITooltipComponent::OnSelect() {
    if (Below()) Below()->OnSelect();
}
void UITooltipComponent::OnDeselect() {
    if (Below()) Below()->OnDeselect();
}
void UITooltipComponent::OnMove(MoveEvent& event) {
    if (Below()) Below()->OnMove(event);
}
void UITooltipComponent::OnSubmit() {
    // Unlike a click, submitting does one or the other: with a control below, no tooltip opens.
    if (Below())
        EventSystem::Send(Below()->GetObject(), &SubmitHandler::OnSubmit);
    else
        TriggerTooltip();
}

void UITooltipComponent::BuildMesh(UIMesh& mesh) {
    // Leaves the mesh empty outside debugging, so nothing is drawn.
    if (InvisibleHitZone::Debug()) mesh.AddQuad(GetRectTransform().GetRect(), {0, 0, 1, 1}, {0, 1, 1, 100 / 255.0f});
}

// --- The bubble

void UITooltipOverlay::OnWake() {
    if (m_frame) {
        // SetData and CheckLayout start from these values each time; otherwise shifts and flips
        // would add up from one request to the next.
        m_framePos = m_frame->AnchoredPosition();
        m_framePivot = m_frame->Pivot();
    }
    VorlaScreenBase::OnWake();
}

void UITooltipOverlay::RefreshContent(const Value& payload) {
    // Any other payload leaves the last words and place as they are, and goes on to the base class
    // alone.
    if (payload.IsList() && payload.Size() >= 5) {
        const Value& place = payload[0];
        m_place = {place[0].AsFloat(), place[1].AsFloat(), place[2].AsFloat(), place[3].AsFloat()};
        m_titleInput = payload[1].AsText();
        m_bodyInput = payload[2].AsText();
        m_flipInput = payload[3].AsBool();
        m_delay = payload[4].AsDouble();
        m_autoFlipped = false;
        SetData();
    }
    VorlaScreenBase::RefreshContent(payload);
}

void UITooltipOverlay::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    SubscribeToEvent(VorlaUIEventCode::OpenPopup, [this] { Close(); });  // it would lie on top
}

void UITooltipOverlay::SetData() {
    const Vec2 centre = m_place.Centre();
    // For a place at 100, 200 of 80 by 40, a vertical tip is at 140, 200 and flipped at 140, 240;
    // a horizontal one is at 180, 220 and flipped at 100, 220.
    const Vec2 tip = IsVertical() ? Vec2(centre.x, m_flipInput ? m_place.Max().y : m_place.y)
                                  : Vec2(m_flipInput ? m_place.x : m_place.Max().x, centre.y);
    const auto show = [this](VorlaText* text, const std::string& words) {
        if (!text) return;
        text->GetObject().SetActive(!words.empty());
        if (!words.empty()) text->SetText(ApplyWrapping(words, m_maxWidth, *text));
    };
    show(m_title.Get(), m_titleInput);
    show(m_body.Get(), m_bodyInput);

    if (m_tipAnchor) m_tipAnchor->GetObject().SetPosition({tip.x, tip.y, m_tipAnchor->GetObject().Position().z});
    if (m_frame && m_tipAnchor) {
        // Mirrored twice, the words can be read.
        const float side = m_flipInput ? -1.0f : 1.0f;
        const Vec3 scale = IsVertical() ? Vec3(1, side, 1) : Vec3(side, 1, 1);
        m_frame->GetObject().SetLocalScale(scale);
        m_tipAnchor->GetObject().SetLocalScale(scale);
        Vec2 pivot = m_framePivot;
        float& across = IsVertical() ? pivot.y : pivot.x;
        // The two mirrorings cancel out for the frame itself, so the pivot must change ends to
        // make it reach the other way: 1 becomes 0.
        if (m_flipInput) across = 1 - across;
        m_frame->SetPivot(pivot);
        m_frame->SetAnchoredPosition(m_framePos);

        const Rect frame = m_frame->ScreenRect();
        const Vec2 screen = GetWorld().Service<UISystem>().ScreenSize();
        const bool sticksOut = IsVertical() ? frame.y < m_padding || frame.Max().y > screen.y - m_padding
                                            : frame.x < m_padding || frame.Max().x > screen.x - m_padding;
        // AutoFlip has run SetData again by then, which started its own check and countdown.
        if (sticksOut && AutoFlip()) return;
    }
    // Drops the check of an earlier request, so that one at most is waiting.
    StopRoutine(m_pendingLayoutCheck);
    m_pendingLayoutCheck = StartRoutine(CheckLayoutAtEndOfFrame());
    m_isCountingDown = false;
    m_startTime = GetWorld().Time().real;
}

// Once for each request, or it would jump to and fro where neither side has room.
bool UITooltipOverlay::AutoFlip() {
    if (m_autoFlipped) return false;
    // Set before SetData, which may call AutoFlip again; that call returns false and ends the
    // recursion.
    m_autoFlipped = true;
    m_flipInput = !m_flipInput;
    SetData();
    return true;
}

Routine UITooltipOverlay::CheckLayoutAtEndOfFrame() {
    co_await FrameEnd();
    // Cleared first, because CheckLayout may flip, and SetData would then stop the very routine
    // that is running.
    m_pendingLayoutCheck = 0;
    CheckLayout();
}

// Now the frame has the size of its words.
void UITooltipOverlay::CheckLayout() {
    const Canvas* canvas = Canvases().empty() ? nullptr : Canvases().front().Get();
    if (!m_frame || !canvas) return;
    const float scale = canvas->Scale(), edge = scale * m_padding;
    const Vec2 area = canvas->PixelSize();
    // Measures from the template's position, without an earlier shift.
    m_frame->SetAnchoredPosition(m_framePos);
    const Rect frame = m_frame->ScreenRect();

    const auto shift = [&](float low, float high, float length) {
        // Turns pixels into canvas units. With padding 10 and scale 2 the edge is 20 pixels: a low
        // side at 6 gives 10 - 3 = 7 units, or 14 pixels, and ends at 20. If both sides stick out,
        // the low one counts.
        return low < edge ? m_padding - low / scale : high > length - edge ? (length - high) / scale - m_padding : 0;
    };
    Vec2 place = m_framePos;
    if (IsVertical())
        place.x += shift(frame.x, frame.Max().x, area.x);
    else
        place.y += shift(frame.y, frame.Max().y, area.y);
    m_frame->SetAnchoredPosition(place);

    // The frame was measured before the shift, which moved it along the other axis, so these
    // values still hold.
    const bool sticksOut = IsVertical() ? frame.y < edge || frame.Max().y > area.y - edge
                                        : frame.x < edge || frame.Max().x > area.x - edge;
    if (sticksOut) AutoFlip();
}

void UITooltipOverlay::OnFrame() {
    if (!IsOpen() || m_duration <= 0) return;
    const double now = GetWorld().Time().real;
    // While a pointer is down the start moves along with the time. Once all are up the count runs
    // on, and a later press doesn't hold it.
    if (!m_isCountingDown) {
        if (GetWorld().Service<Input>().IsAnyPointerDown())
            m_startTime = now;
        else
            m_isCountingDown = true;
    }
    if (now > m_startTime + static_cast<double>(m_duration) + m_delay) Close();
}

std::string UITooltipOverlay::ApplyWrapping(const std::string& text, float maxWidth, UIText& component) {
    // Text with its own line breaks is left as it is.
    if (text.empty() || maxWidth <= 0 || text.find('\n') != text.npos) return text;
    RectTransform& rect = component.GetRectTransform();
    const Vec2 size = rect.SizeDelta();
    const TextWrap wrap = component.Wrap();
    // The component itself breaks the lines: it gets the width, wrapping and text for a moment,
    // and Lines() tells where each one ends.
    rect.SetSize({maxWidth, 10000});
    component.SetWrap(TextWrap::Wrap);
    component.SetText(text);
    std::string wrapped;
    for (const UIText::Line& line : component.Lines()) {
        std::string words = text.substr(line.start, line.end - line.start);
        if (words.ends_with(' ')) words.pop_back();
        wrapped += (wrapped.empty() ? "" : "\n") + words;
    }
    // Wrapping and size are put back, but the component keeps the unwrapped text until the caller
    // sets the result.
    component.SetWrap(wrap);
    rect.SetSizeDelta(size);
    return wrapped;
}
