#include "engine/ui/DebugGui.h"

#include <algorithm>

#include "engine/base/Guard.h"
#include "engine/input/Input.h"
#include "engine/render/Font.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/scene/World.h"

namespace {

constexpr float k_padding = 8, k_gap = 4;  // pixels

Rect ToScreen(const Rect& place) {
    return {place.x, static_cast<float>(Gfx::ScreenHeight()) - place.y - place.height, place.width, place.height};
}

}  // namespace

DebugGui::DebugGui(World& world) : m_world(world), m_font(Font::Find("Dosis-Medium")) {
    world.Service<Graphics>().Add(*this);
    world.OnPhase(Phase::Layout, 100, [this] { Run(); });
}

DebugGui::~DebugGui() {
    if (Graphics* graphics = m_world.ServiceIfMade<Graphics>()) graphics->Remove(*this);
}

void DebugGui::OnDraw(Component& owner, std::function<void()> draw) { m_drawers.push_back({&owner, std::move(draw)}); }

void DebugGui::Run() {
    m_pieces.clear();
    m_texts.clear();
    std::erase_if(m_drawers, [](const Drawer& drawer) { return !drawer.owner; });
    for (size_t i = 0; i < m_drawers.size(); ++i) {
        const Drawer drawer = m_drawers[i];  // the list may grow
        if (!drawer.owner || !drawer.owner->IsRunning()) continue;
        const auto width = static_cast<float>(Gfx::ScreenWidth()), height = static_cast<float>(Gfx::ScreenHeight());
        m_columns = {{.area = {0, 0, width, height}, .clip = {0, 0, width, height}}};
        Guarded("a debug panel", drawer.owner.Get(), drawer.draw);
    }
    m_pressed.clear();
}

void DebugGui::Box(const Rect& place, const DebugStyle& style) {
    m_pieces.push_back({place, {}, style, m_columns.back().clip});
}

void DebugGui::Label(const Rect& place, const std::string& text, const DebugStyle& style) {
    m_pieces.push_back({place, text, style, m_columns.back().clip});
    m_texts.push_back(text);
}

bool DebugGui::Button(const Rect& place, const std::string& text, const DebugStyle& style) {
    Box(place, style);
    Label(place, text, style);
    const bool isPressed = IsPressed(place) || (!m_pressed.empty() && m_pressed == text);
    if (isPressed) m_pressed.clear();
    return isPressed;
}

bool DebugGui::IsPressed(const Rect& place) const {
    const auto& input = m_world.Service<Input>();
    const Rect onScreen = ToScreen(place), seen = ToScreen(m_columns.back().clip);
    const auto isHit = [&](Vec2 point) { return onScreen.Contains(point) && seen.Contains(point); };
    return (input.WasPressed(MouseButton::Left) && isHit(input.MousePosition())) ||
           std::ranges::any_of(input.Touches(), [&](const Touch& touch) {
               return touch.phase == TouchPhase::Began && isHit(touch.position);
           });
}

// --- Columns and rows

void DebugGui::BeginArea(const Rect& area) { m_columns.push_back({.area = area, .clip = m_columns.back().clip}); }

void DebugGui::EndArea() {
    if (m_columns.size() > 1) m_columns.pop_back();
}

void DebugGui::BeginRow() { m_columns.back().rowHeight = 0; }

void DebugGui::EndRow() {
    Column& column = m_columns.back();
    column.next = {0, column.next.y + std::max(0.0f, column.rowHeight) + k_gap};
    column.rowHeight = -1;
}

void DebugGui::Space(float pixels) {
    Column& column = m_columns.back();
    (column.rowHeight < 0 ? column.next.y : column.next.x) += pixels;
}

Rect DebugGui::Take(const std::string& text, const DebugStyle& style, float padding) {
    std::vector<Font::Letter> letters;
    const float width = m_font ? m_font->Shape(text, letters) * style.size : 0;
    Column& column = m_columns.back();
    const Rect place{column.area.x + column.next.x, column.area.y + column.next.y, width + 2 * padding,
                     style.size + 2 * padding};
    if (column.rowHeight < 0) {
        column.next.y += place.height + k_gap;
    } else {
        column.next.x += place.width + k_gap;
        column.rowHeight = std::max(column.rowHeight, place.height);
    }
    return place;
}

void DebugGui::Label(const std::string& text, const DebugStyle& style) { Label(Take(text, style, k_gap), text, style); }

bool DebugGui::Button(const std::string& text, const DebugStyle& style) {
    return Button(Take(text, style, k_padding), text, style);
}

bool DebugGui::Toggle(const std::string& text, bool isOn) {
    return Button((isOn ? "[x] " : "[  ] ") + text) ? !isOn : isOn;
}

void DebugGui::TextField(const std::string& name, std::string& text, float width) {
    const auto& input = m_world.Service<Input>();
    Rect place = Take(text, k_debugButton, k_padding);
    place.width = width;
    if (IsPressed(place)) m_typedInto = name;
    const bool hasCursor = m_typedInto == name;
    if (hasCursor) {
        text += input.TypedText();
        if (input.WasPressed(Key::Backspace)) {
            while (!text.empty() && (text.back() & 0xc0) == 0x80) text.pop_back();  // the rest of a character
            if (!text.empty()) text.pop_back();
        }
        if (input.WasPressed(Key::Return)) m_typedInto.clear();
    }
    Box(place);
    Label(place, hasCursor ? text + "_" : text);
}

void DebugGui::BeginScroll(float height, float& scroll) {
    const Column outer = m_columns.back();
    const Rect view{outer.area.x + outer.next.x, outer.area.y + outer.next.y, outer.area.width - outer.next.x, height};
    m_columns.push_back({.area = view, .clip = view, .scroll = &scroll, .next = {0, -scroll}});
}

void DebugGui::EndScroll() {
    constexpr float k_notch = 60;  // pixels
    const Column inner = m_columns.back();
    if (!inner.scroll) return;
    m_columns.pop_back();
    const auto& input = m_world.Service<Input>();
    const float longest = std::max(0.0f, inner.next.y + *inner.scroll - inner.area.height);
    if (ToScreen(inner.area).Contains(input.PointerPosition())) {
        *inner.scroll -= input.Wheel().y * k_notch;
        for (const Touch& touch : input.Touches()) *inner.scroll += touch.delta.y;
    }
    *inner.scroll = std::clamp(*inner.scroll, 0.0f, longest);
    m_columns.back().next.y += inner.area.height + k_gap;
}

void DebugGui::DrawOverlay(Pen& pen) {
    std::vector<Font::Letter> letters;
    for (const Piece& piece : m_pieces) {
        const Rect place = ToScreen(piece.place), clip = ToScreen(piece.clip);
        const PixelRect scissor{static_cast<int>(clip.x), static_cast<int>(clip.y), static_cast<int>(clip.width),
                                static_cast<int>(clip.height)};
        if (piece.text.empty()) {
            pen.Quad(place.Min(), place.Max(), ToColour32(piece.style.back), {.scissor = scissor});
            continue;
        }
        if (!m_font) continue;
        const float size = piece.style.size;
        const float width = m_font->Shape(piece.text, letters) * size;
        const Vec2 start{place.x + (piece.style.isCentred ? (place.width - width) / 2 : k_gap),
                         place.Centre().y - m_font->CapHeight() * size / 2};
        for (const Font::Letter& letter : letters) {
            const Font::Picture picture = m_font->PictureOf(letter, size);
            const Vec2 at = start + Vec2(letter.x * size, 0);
            if (picture.at.width <= 0) continue;
            pen.Quad(at + picture.at.Min(), at + picture.at.Max(), ToColour32(piece.style.text),
                     {.texture = m_font->Atlas().get(), .scissor = scissor}, picture.uv.Min(), picture.uv.Max());
        }
    }
}
