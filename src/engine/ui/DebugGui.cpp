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
        m_columns = {{{0, 0, width, height}}};
        Guarded("a debug panel", drawer.owner.Get(), drawer.draw);
    }
    m_pressed.clear();
}

void DebugGui::Box(const Rect& place, const DebugStyle& style) { m_pieces.push_back({place, {}, style}); }

void DebugGui::Label(const Rect& place, const std::string& text, const DebugStyle& style) {
    m_pieces.push_back({place, text, style});
    m_texts.push_back(text);
}

bool DebugGui::Button(const Rect& place, const std::string& text, const DebugStyle& style) {
    DebugStyle centred = style;
    centred.isCentred = true;
    Box(place, style);
    Label(place, text, centred);
    if (!m_pressed.empty() && m_pressed == text) {
        m_pressed.clear();
        return true;
    }
    const auto& input = m_world.Service<Input>();
    const Rect onScreen = ToScreen(place);
    const auto isPressed = [&](const Touch& touch) {
        return touch.phase == TouchPhase::Began && onScreen.Contains(touch.position);
    };
    return (input.WasPressed(MouseButton::Left) && onScreen.Contains(input.MousePosition())) ||
           std::ranges::any_of(input.Touches(), isPressed);
}

// --- Columns and rows

void DebugGui::BeginArea(const Rect& area) { m_columns.push_back({area}); }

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

void DebugGui::DrawOverlay(Pen& pen) {
    std::vector<Font::Letter> letters;
    for (const Piece& piece : m_pieces) {
        const Rect place = ToScreen(piece.place);
        if (piece.text.empty()) {
            pen.Quad(place.Min(), place.Max(), ToColour32(piece.style.back));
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
                     {.texture = m_font->Atlas().get()}, picture.uv.Min(), picture.uv.Max());
        }
    }
}
