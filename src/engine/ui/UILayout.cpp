/*
 * Places children in rows, columns and grids, and fits icon and words on the face of a key.
 * Arrangers register with the UISystem while enabled and remember whether their canvas is shown. A
 * layout first measures its children through SizeOf, takes its own size from them if it fits its
 * content, and then walks a corner from child to child. A key picks its sprite from its state and
 * size, then finds one letter size at which everything fits side by side.
 */
#include "engine/ui/UILayout.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UISelectable.h"
#include "engine/ui/UISystem.h"

COMPONENT(UILayout)
COMPONENT(UIKey)

void UIArranger::OnEnable() {
    GetWorld().Service<UISystem>().Add(*this);
    OnCanvasChanged();
}
void UIArranger::OnDisable() { GetWorld().Service<UISystem>().Remove(*this); }
void UIArranger::OnCanvasChanged() {
    const Canvas* canvas = FindCanvas();
    // Kept as a flag, so asking for it needs no search for the canvas; it is renewed on enabling
    // and whenever the canvas or the parent changes.
    m_isShown = canvas && canvas->IsShown();
}

// --- Rows, columns and grids

std::vector<RectTransform*> UILayout::Children() const {
    std::vector<RectTransform*> children;
    for (const Object* child : GetObject().Children()) {
        if (child->IsActive()) children.push_back(&RectOf(*child));
    }
    return children;
}

Vec2 UILayout::SizeOf(const RectTransform& child) const {
    // The first rule that applies wins: grid cells are all alike, a nested layout that fits its
    // content is asked directly, and other children keep their size unless this layout sizes them.
    if (m_kind == LayoutKind::Grid) return m_cellSize;
    const auto* inner = child.GetObject().Find<UILayout>();
    if (inner && inner->m_fitsContent) return inner->PreferredSize();  // it hasn't done so yet
    if (!m_sizesChildren) return child.Size();
    const auto* graphic = child.GetObject().Find<UIGraphic>();
    const Vec2 size = inner ? inner->PreferredSize() : graphic ? graphic->PreferredSize() : Vec2(0);
    // Each axis is decided alone: a preferred 0 leaves the child's present size there.
    return {size.x > 0 ? size.x : child.Size().x, size.y > 0 ? size.y : child.Size().y};
}

int UILayout::Columns() const {
    const float room = GetRectTransform().Size().x - static_cast<float>(m_padding[0] + m_padding[2]);
    // Cells in a line have one gap fewer than cells, so one spacing is added to the room: 320 wide
    // with cells of 100 and gaps of 10 gives 330 / 110 = 3. The 0.01 makes up for rounding, and
    // there is at least one column, so callers may divide by the result.
    return std::max(1, static_cast<int>((room + m_spacing.x + 0.01f) / std::max(1.0f, m_cellSize.x + m_spacing.x)));
}

Vec2 UILayout::PreferredSize() const {
    const std::vector<RectTransform*> children = Children();
    Vec2 size(0);
    if (m_kind == LayoutKind::Grid) {
        // Rows are rounded up: 7 children in 3 columns give (7 + 2) / 3 = 3.
        const int columns = Columns(), rows = (static_cast<int>(children.size()) + columns - 1) / columns;
        size = Vec2(std::min(columns, static_cast<int>(children.size())), rows) * (m_cellSize + m_spacing);
    } else {
        for (const RectTransform* child : children) {
            const Vec2 one = SizeOf(*child);
            if (m_kind == LayoutKind::Row)
                size = {size.x + one.x + m_spacing.x, std::max(size.y, one.y + m_spacing.y)};
            else
                size = {std::max(size.x, one.x + m_spacing.x), size.y + one.y + m_spacing.y};
        }
    }
    // Every child or cell was counted with a gap behind it, so one is taken off again: 50 and 70
    // with gaps of 10 make 60 + 80 - 10 = 130.
    if (!children.empty()) size -= m_spacing;
    return size + Vec2(m_padding[0] + m_padding[2], m_padding[1] + m_padding[3]);
}

void UILayout::Arrange() {
    // Has to come before the rectangle is read, as everything below is placed within the new size.
    if (m_fitsContent) GetRectTransform().SetSize(PreferredSize());
    const Rect rect = GetRectTransform().GetRect();
    const Vec2 min = rect.Min() + Vec2(m_padding[0], m_padding[1]), max = rect.Max() - Vec2(m_padding[2], m_padding[3]);
    // Room left beside the content. It is negative when the content is too large, which then
    // sticks out on the side away from its alignment.
    const Vec2 free = max - min - (PreferredSize() - Vec2(m_padding[0] + m_padding[2], m_padding[1] + m_padding[3]));
    // The alignment is read as three rows of three, from the upper left: value 5 gives across = 1
    // and down = 0.5.
    const float across = static_cast<float>(static_cast<int>(m_childAlignment) % 3) / 2;
    const float down = static_cast<float>(static_cast<int>(m_childAlignment) / 3) / 2;
    const int columns = m_kind == LayoutKind::Grid ? Columns() : 0;

    Vec2 corner(min.x + free.x * across, max.y - free.y * down);  // the next child's upper left
    if (m_kind == LayoutKind::Row) corner.y = max.y;
    if (m_kind == LayoutKind::Column) corner.x = min.x;
    const float lineStart = corner.x;
    int index = 0;
    for (RectTransform* child : Children()) {
        const Vec2 size = SizeOf(*child);
        if (size != child->Size()) child->SetSize(size);
        Vec2 at = corner;
        // In a row each child is aligned by its own height, in a column by its own width; that is
        // why the corner starts at the edge on that axis.
        if (m_kind == LayoutKind::Row) at.y -= (max.y - min.y - size.y) * down;
        if (m_kind == LayoutKind::Column) at.x += (max.x - min.x - size.x) * across;
        // The position is set for the pivot, while at is the upper left and y grows upwards. For
        // 100 by 40 with its pivot in the middle the offset is (50, -20).
        const Vec2 pivot = at + size * (child->Pivot() - Vec2(0, 1));
        // With both anchors at the parent's lower left, the anchored position counts from
        // rect.Min().
        child->SetAnchors({0, 0}, {0, 0});
        child->SetAnchoredPosition(pivot - rect.Min());
        if (m_kind == LayoutKind::Row) corner.x += size.x + m_spacing.x;
        if (m_kind == LayoutKind::Column) corner.y -= size.y + m_spacing.y;
        // Only grids have columns here; rows and columns have already moved on.
        if (columns == 0) continue;
        corner.x += size.x + m_spacing.x;
        if (++index % columns == 0) corner = {lineStart, corner.y - size.y - m_spacing.y};
    }
}

// --- Keys

namespace {

constexpr float k_rim = 5;  // canvas units, white, all round
constexpr float k_smallestText = 22, k_largestText = 54;
constexpr float k_wordBelowIcon = 24;
constexpr float k_iconSize = 1.35f;  // of the letters' size, beside them
constexpr float k_outline = 0.05f;   // of the letters' size: the thinnest there is

void PutText(UIText& text, float size, Vec2 middle, float width, bool isOutlined) {
    text.SetWrap(TextWrap::Overflow);
    text.SetOutline(isOutlined ? k_outline : 0);
    text.SetFontSize(size);
    RectTransform& rect = text.GetRectTransform();
    rect.SetAnchors(Vec2(0.5f), Vec2(0.5f));
    rect.SetPivot(Vec2(0.5f));
    rect.SetSizeDelta({width, size * 1.12f});
    rect.SetAnchoredPosition(middle);
}

bool IsShown(const Ref<UIText>& text) { return text && text->GetObject().IsActive() && !text->GetText().empty(); }
// Taking width as growing with the font size, the width at another size is just a product: 66 at
// size 22 is 3 for each unit.
float WidthForSizeOne(const UIText& text) { return text.PreferredSize().x / text.FontSize(); }

}  // namespace

bool UIKey::IsHeld() const {
    const EventSystem* events = EventSystem::Current();
    return m_isHeld || (events && events->IsHolding(GetObject()));
}

void UIKey::Arrange() {
    const Vec2 size = GetRectTransform().Size();
    // Looked for again on each run until found, then kept.
    if (!m_control) m_control = Find<UISelectable>();
    if (!m_image) m_image = Find<UIImage>();
    const bool isOff = m_control && !m_control->IsInteractable(), isHeld = IsHeld();
    const bool isBig = size.y > 90;
    // The edge is the strip below the face; a held key sinks by all but 2 of it, so a big one goes
    // down 9.
    const float edge = isBig ? 11 : 7, sunk = isHeld ? edge - 2 : 0;
    if (m_image) {
        // The name is put together from look, height and state: "lime" at a height of 70, held,
        // gives "limeMiddleDown". A key that can't be used is "off", whatever its look.
        std::string name = isOff ? "off" : m_look;
        name += isBig ? "Big" : size.y > 64 ? "Middle" : "Small";
        if (isHeld) name += "Down";
        // The sprite is looked up only when its name changes, as this runs every frame.
        if (!m_image->GetSprite() || m_image->GetSprite()->m_name != name) m_image->SetSprite(Sprite::Find(name));
    }
    if (m_face) m_face->SetShift({0, -sunk});

    // The face lies inside the rim and above the edge. A big key of 200 by 100 has a face of 190
    // by 79, its middle 5.5 above the key's own, or 3.5 below it when held.
    const Vec2 face = size - Vec2(2 * k_rim, 2 * k_rim + edge);
    const Vec2 centre(0, edge / 2 - sunk);
    const bool hasIcon = m_icon && m_icon->GetObject().IsActive() && m_icon->ShownSprite();
    const bool hasVerb = IsShown(m_verb), hasLabel = IsShown(m_label), hasWords = hasVerb || hasLabel;
    const auto putIcon = [&](float wide, Vec2 middle) {
        RectTransform& rect = m_icon->GetRectTransform();
        rect.SetSizeDelta(Vec2(wide));
        rect.SetAnchoredPosition(middle);
    };
    if (!hasWords) {
        if (hasIcon) putIcon(face.y * 0.86f, centre);
        return;
    }
    const float verbWidth = hasVerb ? WidthForSizeOne(*m_verb) : 0,
                labelWidth = hasLabel ? WidthForSizeOne(*m_label) : 0;
    // On a face this high for its width the label goes below the icon, and shrinks if it is too
    // wide.
    if (hasIcon && hasLabel && face.y > face.x * 0.72f) {
        const float wide = face.y * 0.56f;
        putIcon(wide, centre + Vec2(0, face.y * 0.42f - wide / 2));
        PutText(*m_label, std::min(k_wordBelowIcon, (face.x - 8) / std::max(labelWidth, 0.01f)),
                centre - Vec2(0, face.y * 0.4f - k_wordBelowIcon * 0.35f), face.x, false);
        return;
    }
    const bool isOutlined = m_isOutlined && face.y > 48;
    // Everything grows with the letters but the gap behind the icon.
    const float gap = hasIcon && hasLabel ? 8 : 0;
    // The width of the whole line at letter size one: words, half a letter size behind the verb,
    // and the icon.
    const float widthForSizeOne =
        verbWidth + labelWidth + (hasVerb && (hasIcon || hasLabel) ? 0.5f : 0) + (hasIcon ? k_iconSize : 0);
    // The largest whole size that leaves this margin on both sides, at least 1. On a face 200 wide
    // with no gap and 8 for size one, margin 17 gives 20 and margin 6 gives 23, so the letters are
    // max(20, min(22, 23)) = 22, before the limits for height and largest text.
    const auto fitting = [&](float margin) {
        return std::max(1.0f, std::floor((face.x - 2 * margin - gap) / widthForSizeOne));
    };
    // What is too long comes nearer to the rim before it gets smaller than one likes to read.
    const float letters =
        std::min({k_largestText, face.y * 0.54f, std::max(fitting(17), std::min(k_smallestText, fitting(6)))});
    // Starts half the full width left of the middle, so that verb, icon and label are centred as
    // one; left then moves past each part placed.
    float left = centre.x - (widthForSizeOne * letters + gap) / 2;
    if (hasVerb) {
        PutText(*m_verb, letters, {left + verbWidth * letters / 2, centre.y}, verbWidth * letters, isOutlined);
        left += (verbWidth + 0.5f) * letters;
    }
    if (hasIcon) {
        const float wide = letters * k_iconSize;
        putIcon(wide, {left + wide / 2, centre.y});
        left += wide + 8;
    }
    if (hasLabel)
        PutText(*m_label, letters, {left + labelWidth * letters / 2, centre.y}, labelWidth * letters, isOutlined);
}
