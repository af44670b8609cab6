/*
 * Turns clicks, drags, moves and typed text into changes of a control's value, and shows that
 * value on the objects the control refers to. Input goes through the same setters that code calls.
 * A value setter stores the value, updates the look and then calls the listeners, only for a
 * change, so they find the new state in place. OnEnable shows the state again, for values that
 * came through no setter. Slider and scrollbar share helpers that turn a pointer into a part from
 * 0 to 1, and a part into anchors.
 */
#include "engine/ui/UIControls.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "engine/base/Text.h"
#include "engine/input/Input.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UISystem.h"

COMPONENT(UIButton)
COMPONENT(UIToggle)
COMPONENT(UIToggleGroup)
COMPONENT(UISlider)
COMPONENT(UIScrollbar)
COMPONENT(UIDropdown)
COMPONENT(UIInputField)
COMPONENT(UIEventTrigger)

void UIClickable::OnSubmit() {
    // Goes through the virtual OnPointerClick, so whatever a control checks for a click holds for
    // keys and gamepad too.
    PointerEvent event = EventSystem::MakeEvent(GetRectTransform().ScreenRect().Centre());
    OnPointerClick(event);
}

void UIButton::OnPointerClick(PointerEvent&) {
    if (IsRunning() && IsInteractable()) m_onClick.Invoke();
}

UIButton* UIButton::FindMain() {
    // Of equal ones the upper right one: the way on lies to the right, the way back to the left.
    const auto rank = [](const UIButton& button) {
        const Vec2 size = button.GetRectTransform().Size(), centre = button.GetRectTransform().ScreenRect().Centre();
        // Compared from left to right: area first, then height, then x. Rounding the height lets
        // two buttons that differ by a fraction of a unit count as one row, so that x decides
        // between them.
        return std::tuple(size.x * size.y, std::round(centre.y), centre.x);
    };
    UIButton* main = nullptr;
    for (const Canvas* canvas : World::Current().Service<UISystem>().Canvases()) {
        if (!canvas->IsShown()) continue;
        for (UIButton* button : canvas->GetObject().FindAllInChildren<UIButton>()) {
            // The cheap tests come first, and MayBeChosen is asked only of a button that would
            // win. With "<=" the first one found stays when two rank exactly the same.
            if (button->m_isOnPurpose || (main && rank(*button) <= rank(*main))) continue;
            if (button->MayBeChosen()) main = button;
        }
    }
    return main;
}

// --- Toggle

void UIToggle::SetIsOn(bool isOn) {
    // Also ends the recursion below: toggles of the group that are off already return here.
    if (m_isOn == isOn) return;
    const UIToggleGroup* group = m_group.Get();
    // In a group that must keep one on, the last one can't be switched off. A toggle that isn't
    // running is exempt, as Toggles() wouldn't list it either.
    if (!isOn && group && !group->m_allowSwitchOff && IsRunning()) {
        const std::vector<UIToggle*> toggles = group->Toggles();
        if (std::ranges::none_of(toggles, [this](const UIToggle* other) { return other != this && other->m_isOn; }))
            return;
    }
    // Must be set before the others are switched off: each of them looks for another one that is
    // on, and finds this one. With A on and B clicked, B is on first, then A goes off and tells
    // its listeners, and B's listeners hear last.
    m_isOn = isOn;
    ShowState();
    if (isOn && group) {
        for (UIToggle* other : group->Toggles()) {
            if (other != this) other->SetIsOn(false);
        }
    }
    m_onValueChanged.Invoke(isOn);
}

void UIToggle::SetGroup(UIToggleGroup* group) { m_group = group; }

void UIToggle::ShowState() {
    if (m_graphic) m_graphic->SetActive(m_isOn);
}

void UIToggle::OnEnable() {
    UISelectable::OnEnable();
    ShowState();
}

void UIToggle::OnPointerClick(PointerEvent&) {
    if (IsRunning() && IsInteractable()) SetIsOn(!m_isOn);
}

std::vector<UIToggle*> UIToggleGroup::Toggles() const {
    // The group keeps no list of its own, so toggles needn't sign in or out. The price is a search
    // of the whole world on each call.
    std::vector<UIToggle*> toggles = GetWorld().FindAll<UIToggle>();
    std::erase_if(toggles, [this](const UIToggle* toggle) { return !toggle->IsRunning() || toggle->Group() != this; });
    return toggles;
}

// --- Slider and scrollbar

namespace {

bool IsUpright(SlideDirection direction) {
    return direction == SlideDirection::BottomToTop || direction == SlideDirection::TopToBottom;
}
bool IsBackward(SlideDirection direction) {
    return direction == SlideDirection::RightToLeft || direction == SlideDirection::TopToBottom;
}

// How far along `rect` a pointer is, 0 to 1.
float PartAlong(const RectTransform& rect, SlideDirection direction, Vec2 pointer) {
    const Rect area = rect.GetRect();
    // Taken in the rectangle's own space, so its place on the screen doesn't matter. A pointer 30
    // into a width of 120 gives 0.25, or 0.75 for RightToLeft; beyond the ends it stays at 0 or 1.
    const Vec2 at = (Vec2(rect.GetObject().PointToLocal(Vec3(pointer, 0))) - area.Min()) / area.Size();
    const float part = std::clamp(IsUpright(direction) ? at.y : at.x, 0.0f, 1.0f);
    return IsBackward(direction) ? 1 - part : part;
}

void Stretch(RectTransform& rect, SlideDirection direction, float from, float to) {
    // Mirrored and swapped, so that the lower anchor stays the lower one: 0 to 0.25 becomes 0.75
    // to 1.
    if (IsBackward(direction)) {
        std::swap(from, to);
        from = 1 - from;
        to = 1 - to;
    }
    // The anchors of the other axis are kept as they are.
    Vec2 min = rect.AnchorMin(), max = rect.AnchorMax();
    const int axis = IsUpright(direction) ? 1 : 0;
    min[axis] = from;
    max[axis] = to;
    rect.SetAnchors(min, max);
}

}  // namespace

float UISlider::NormalizedValue() const {
    // An empty or reversed range counts as 0 instead of dividing by zero. From -10 to 10, the
    // value 5 gives 0.75.
    return m_maxValue > m_minValue ? (m_value - m_minValue) / (m_maxValue - m_minValue) : 0;
}

void UISlider::SetValue(float value) {
    // The inner max keeps the upper limit from falling below the lower one, for which clamp is
    // undefined. With a reversed range the value is m_minValue.
    value = std::clamp(m_wholeNumbers ? std::round(value) : value, m_minValue, std::max(m_minValue, m_maxValue));
    if (value == m_value) return;
    m_value = value;
    ShowValue();
    m_onValueChanged.Invoke(m_value);
}

void UISlider::ShowValue() {
    const float part = NormalizedValue();
    if (m_fillRect) Stretch(*m_fillRect, m_direction, 0, part);
    // Both anchors on one point: the handle moves along its parent and isn't stretched.
    if (m_handleRect) Stretch(*m_handleRect, m_direction, part, part);
}

void UISlider::Follow(const PointerEvent& event) {
    if (!IsInteractable()) return;
    // The handle is anchored in its parent, so the pointer is measured there too; otherwise the
    // handle would not come to rest under it.
    const RectTransform* track = m_handleRect ? m_handleRect->ParentRect() : &GetRectTransform();
    SetValue(m_minValue + PartAlong(*track, m_direction, event.position) * (m_maxValue - m_minValue));
}

void UISlider::OnPointerDown(PointerEvent& event) {
    UISelectable::OnPointerDown(event);
    Follow(event);
}
void UISlider::OnDrag(PointerEvent& event) { Follow(event); }

void UISlider::OnMove(MoveEvent& event) {
    const bool isAlong =
        IsUpright(m_direction) == (event.direction == MoveDirection::Up || event.direction == MoveDirection::Down);
    // A move across the slider goes on to the base class, and so does each move while the slider
    // can't be used.
    if (!isAlong || !IsInteractable()) return UISelectable::OnMove(event);
    const bool isForward = event.direction == MoveDirection::Right || event.direction == MoveDirection::Up;
    const float step = m_wholeNumbers ? 1 : (m_maxValue - m_minValue) / 10;
    // Arrows follow what is seen: for RightToLeft, Left is not forward but the direction is
    // backward, so the two differ and the value grows. Without whole numbers a step is a tenth of
    // the range.
    SetValue(m_value + (isForward != IsBackward(m_direction) ? step : -step));
}

void UISlider::OnEnable() {
    UISelectable::OnEnable();
    ShowValue();
}

void UIScrollbar::SetValue(float value) {
    value = std::clamp(value, 0.0f, 1.0f);
    if (value == m_value) return;
    m_value = value;
    ShowValue();
    m_onValueChanged.Invoke(m_value);
}

void UIScrollbar::SetSize(float size) {
    // Only the look changes: the value stays and no listener is called.
    m_size = std::clamp(size, 0.0f, 1.0f);
    ShowValue();
}

void UIScrollbar::ShowValue() {
    // The value is spread over the room the handle leaves free. With size 0.2 and value 0.5 it
    // covers 0.4 to 0.6, and with value 1 it ends exactly at 1.
    if (m_handleRect) Stretch(*m_handleRect, m_direction, m_value * (1 - m_size), m_value * (1 - m_size) + m_size);
}

void UIScrollbar::OnPointerDown(PointerEvent& event) {
    UISelectable::OnPointerDown(event);
    const float part = PartAlong(GetRectTransform(), m_direction, event.position), start = m_value * (1 - m_size);
    // Keeps the handle from jumping when it is taken. With size 0.2 and value 0.5, a press at 0.45
    // gives a grip of 0.05, and OnDrag finds (0.45 - 0.05) / 0.8 = 0.5 again. A press at 0.9 gives
    // a grip of 0.1 and the value 1.
    m_grip = part >= start && part <= start + m_size ? part - start
                                                     : m_size / 2;  // beside the handle: its middle comes here
    OnDrag(event);
}

void UIScrollbar::OnDrag(PointerEvent& event) {
    // A handle that fills the bar has no room to move, and the division below would be by zero.
    if (!IsInteractable() || m_size >= 1) return;
    SetValue((PartAlong(GetRectTransform(), m_direction, event.position) - m_grip) / (1 - m_size));
}

void UIScrollbar::OnEnable() {
    UISelectable::OnEnable();
    ShowValue();
}

// --- Dropdown

void UIDropdown::SetOptions(std::vector<std::string> options) {
    m_options = std::move(options);
    // The size becomes an int before 1 is taken off, as an unsigned 0 would wrap round. No options
    // give index 0. An index moved by a shorter list is not told to the listeners.
    m_value = std::clamp(m_value, 0, std::max(0, static_cast<int>(m_options.size()) - 1));
    if (m_captionText) m_captionText->SetText(m_options.empty() ? "" : m_options[static_cast<size_t>(m_value)]);
}

void UIDropdown::SetValue(int value) {
    value = std::clamp(value, 0, std::max(0, static_cast<int>(m_options.size()) - 1));
    const bool isNew = value != m_value;
    m_value = value;
    // Written even when the index is the same; only the listeners depend on a change.
    if (m_captionText && !m_options.empty()) m_captionText->SetText(m_options[static_cast<size_t>(value)]);
    if (isNew) m_onValueChanged.Invoke(value);
}

void UIDropdown::Show() {
    if (IsOpen() || !m_itemTemplate || m_options.empty()) return;
    // A sheet above all others, with a ground that closes the list when it is pressed.
    Object& list = Object::Create("Dropdown List", {.parent = &GetObject()});
    m_list = &list;
    list.Add<RectTransform>().SetSize(GetRectTransform().Size());
    // The sheet goes one above the highest order found: with canvases at 0 and 5 it gets 6.
    int highest = 0;
    for (const Canvas* canvas : GetWorld().FindAll<Canvas>()) highest = std::max(highest, canvas->SortingOrder());
    list.Add<Canvas>([&](Canvas& canvas) { canvas.SetSortingOrder(highest + 1); });
    Object& ground = Object::Create("Ground", {.parent = &list});
    ground.Add<RectTransform>().SetSize(Vec2(10000));
    // Without colour, as it is there to be pressed and not to be seen.
    ground.Add<UIImage>().SetColour({0, 0, 0, 0});
    ground.Add<UIButton>().m_onClick.Add([this] { Hide(); });

    const RectTransform& first = m_itemTemplate->GetRectTransform();
    for (size_t i = 0; i < m_options.size(); ++i) {
        Object& item = Clone(m_itemTemplate->GetObject(), {.parent = &list});
        RectTransform& rect = RectOf(item);
        // Each word stands one template height below the last: with the first at y -20 and a
        // height of 30, the third is at -80.
        rect.SetAnchoredPosition(first.AnchoredPosition() - Vec2(0, first.Size().y * static_cast<float>(i)));
        // OnEnable switched the template off, and its copy has to be switched on.
        item.SetActive(true);
        if (UIText* text = item.FindInChildren<UIText>()) text->SetText(m_options[i]);
        // The index is captured by value, since the click comes long after the loop. Picking the
        // word already chosen closes the list and tells no one.
        item.Find<UIButton>()->m_onClick.Add([this, i] {
            Hide();
            SetValue(static_cast<int>(i));
        });
    }
}

void UIDropdown::Hide() { Destroy(m_list.Get()); }

void UIDropdown::OnPointerClick(PointerEvent&) {
    if (IsRunning() && IsInteractable()) Show();
}

void UIDropdown::OnEnable() {
    UISelectable::OnEnable();
    if (m_itemTemplate) m_itemTemplate->GetObject().SetActive(false);
    // The options move out into the parameter and back again. What counts is the rest of
    // SetOptions: the index is brought into range and the caption written.
    SetOptions(std::move(m_options));
}

void UIDropdown::OnDisable() {
    Hide();
    UISelectable::OnDisable();
}

// --- Input field

void UIInputField::SetText(std::string text) {
    // Takes the text as it is: character limit and digits rule are applied in Insert, to what is
    // typed or pasted. The caret goes to the end, so callers that want it elsewhere set it
    // afterwards.
    if (m_text == text) return;
    m_text = std::move(text);
    m_at = m_text.size();
    ShowText();
    m_onValueChanged.Invoke(m_text);
}

void UIInputField::Insert(std::string_view typed) {
    std::string added;
    size_t count = 0;
    // Counts characters and not bytes, as the limit is one of characters.
    for (size_t at = 0; at < m_text.size(); ++count) NextCharacter(m_text, at);
    for (size_t at = 0; at < typed.size();) {
        const char32_t character = NextCharacter(typed, at);
        const bool isFull = m_characterLimit > 0 && count >= static_cast<size_t>(m_characterLimit);
        // Leaves out single characters, not the whole text: with a limit of 5 and "abc" there,
        // "defg" adds "de". Line breaks and tabs lie below the space and are dropped, so a paste
        // stays on one line.
        if (isFull || character < ' ' || (m_digitsOnly && (character < '0' || character > '9'))) continue;
        AppendCharacter(added, character);
        ++count;
    }
    if (added.empty()) return;
    // Worked out beforehand, because SetText moves the caret to the end. With "b" put into "ac" at
    // 1 it belongs at 2, not at 3. A listener may have shortened the text meanwhile, hence the
    // min.
    const size_t next = m_at + added.size();
    std::string text = m_text;
    SetText(text.insert(m_at, added));
    m_at = std::min(next, m_text.size());
}

void UIInputField::ShowText() {
    if (m_textComponent) m_textComponent->SetText(m_text);
    if (m_placeholder) m_placeholder->SetEnabled(m_text.empty() && !m_isFocused);
}

void UIInputField::OnEnable() {
    UISelectable::OnEnable();
    m_at = m_text.size();
    ShowText();
    if (m_caret) m_caret->GetObject().SetActive(false);
}

void UIInputField::OnPointerClick(PointerEvent&) {
    if (IsInteractable()) Select();
}

void UIInputField::OnSelect() {
    UISelectable::OnSelect();
    // Selected while it can't be used, it gets no focus: OnUpdateSelected then ignores the keys,
    // and OnDeselect reports no end of editing.
    m_isFocused = IsInteractable();
    ShowText();
}

void UIInputField::OnDeselect() {
    UISelectable::OnDeselect();
    const bool wasFocused = m_isFocused;
    m_isFocused = false;
    ShowText();
    if (m_caret) m_caret->GetObject().SetActive(false);
    // Comes last, so that listeners find the field unfocused and its caret hidden.
    if (wasFocused) m_onEndEdit.Invoke(m_text);
}

// Letters and arrows belong to the text while it is written. A gamepad writes nothing, and would never get out.
void UIInputField::OnMove(MoveEvent& event) {
    static constexpr Key k_writing[] = {Key::Left, Key::Right, Key::Up, Key::Down, Key::A, Key::D, Key::W, Key::S};
    const Input& input = GetWorld().Service<Input>();
    // Decided by the keys held down, as the event doesn't tell its source here: a move with none
    // of them down goes on to the neighbours.
    const bool isWriting = std::ranges::any_of(k_writing, [&](Key key) { return input.IsDown(key); });
    if (!m_isFocused || !isWriting) UISelectable::OnMove(event);
}

void UIInputField::OnUpdateSelected() {
    if (!m_isFocused) return;
    Input& input = GetWorld().Service<Input>();
    const auto before = [&](size_t at) {
        // Steps back over UTF-8 continuation bytes (10xxxxxx) to the first byte of the character,
        // so the caret never splits the one it passes. For "é", two bytes long, it goes from 2 to
        // 0.
        while (at > 0 && (static_cast<unsigned char>(m_text[--at]) & 0xC0) == 0x80) {
        }
        return at;
    };
    const auto after = [&](size_t at) {
        if (at < m_text.size()) NextCharacter(m_text, at);
        return at;
    };
    const bool isCommand = input.IsDown(Key::LeftCtrl) || input.IsDown(Key::RightCtrl) || input.IsDown(Key::LeftGui);
    // Copies the whole text, and stands outside the read-only check so that such a field can be
    // copied from.
    if (isCommand && input.WasPressed(Key::C)) input.SetClipboard(m_text);
    if (input.WasPressed(Key::Left)) m_at = before(m_at);
    if (input.WasPressed(Key::Right)) m_at = after(m_at);
    if (input.WasPressed(Key::Home)) m_at = 0;
    if (input.WasPressed(Key::End)) m_at = m_text.size();
    if (!m_isReadOnly) {
        const auto erase = [&](size_t from, size_t to) {
            // Works on a copy, as SetText compares with m_text and would see no change in a text
            // edited in place.
            std::string text = m_text;
            SetText(text.erase(from, to - from));
            m_at = std::min(from, m_text.size());
        };
        if (input.WasPressed(Key::Backspace) && m_at > 0) erase(before(m_at), m_at);
        if (input.WasPressed(Key::Delete) && m_at < m_text.size()) erase(m_at, after(m_at));
        // Either the clipboard or the typed text goes in during one update, not both.
        if (isCommand && input.WasPressed(Key::V))
            Insert(input.Clipboard());
        else
            Insert(input.TypedText());
    }
    if (m_caret) {
        const double blink = GetWorld().Time().real;
        // Shown for the first 0.6 of each unit of this clock, hidden for the rest.
        m_caret->GetObject().SetActive(std::fmod(blink, 1.0) < 0.6);
        float x = 0;
        if (m_textComponent && !m_textComponent->Lines().empty()) {
            // Measured on the part before it, as wide as it is shown.
            std::vector<Font::Letter> letters;
            const Font* font = m_textComponent->GetFont();
            const float width = font ? font->Shape(std::string_view(m_text).substr(0, m_at), letters) : 0;
            // Shape measures at size 1, so the width is scaled to the size shown: 3.5 at size 20
            // puts the caret 70 right of the line's start. Without a font it stands at that start.
            x = m_textComponent->Lines().front().x + width * m_textComponent->ShownSize();
        }
        m_caret->SetAnchoredPosition({x, m_caret->AnchoredPosition().y});
    }
    // Escape ends the writing as it is let go: whoever hears it pressed still sees for whom it is.
    if (input.WasPressed(Key::Return) || input.WasReleased(Key::Escape) || input.WasPressed(PadButton::B)) {
        // Done at the end, so that text typed in the same update as Return is already in when the
        // field loses the selection.
        if (EventSystem* events = EventSystem::Current()) events->Select(nullptr);
    }
}

// --- Event trigger

void UIEventTrigger::Forward(UIEventKind kind, PointerEvent& event) {
    // From here on the loops use only copies, since a call may add to the lists or end this
    // component. What is added during an event hears the next one.
    const auto entries = m_entries;
    const auto listeners = m_listeners;  // they may end this component
    for (const Entry& entry : entries) {
        if (entry.m_kind == kind) entry.m_calls.Invoke();
    }
    for (const auto& [wanted, listener] : listeners) {
        // Each listener is guarded by itself, after the entries, and unlike them it gets the
        // event.
        if (wanted == kind) Guarded("listener", nullptr, [&] { listener(event); });
    }
}
