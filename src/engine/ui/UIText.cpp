/*
 * Turns a string into textured quads in three steps, each kept until something it depends on
 * changes. Shape makes letters for size 1, paragraph by paragraph; Arrange breaks, cuts and places
 * them as lines in the present rectangle; BuildMesh asks the font for a picture of each letter at
 * the scale in pixels. Setters drop just the steps they touch, and getters that need lines call
 * Arrange themselves, which is why the caches are mutable. GetMesh decides when the pictures must
 * be made anew.
 */
#include "engine/ui/UIText.h"

#include <algorithm>
#include <cmath>

#include "engine/render/Texture.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"

COMPONENT(UIText)

namespace {

constexpr float k_lineHeight = 1.12f;   // of the letters' size
constexpr float k_thinnestOutline = 3;  // canvas units; a thinner one drowns in the picture behind
constexpr int k_framesUntilStill = 4;
constexpr const char* k_defaultFont = "Dosis-ExtraBold";

}  // namespace

Font* UIText::GetFont() const {
    // Looked up once, at the first call, and kept from then on, also when nothing was found.
    static const std::shared_ptr<Font> usual = Font::Find(k_defaultFont);
    return m_font ? m_font.get() : usual.get();
}

void UIText::Forget() {
    // Leaves m_isShaped alone: letters are shaped for size 1, so only a new text or font needs new
    // ones, and those setters clear it themselves.
    m_isArranged = false;
    MarkDirty();
}

void UIText::SetText(std::string text) {
    if (m_text == text) return;
    m_text = std::move(text);
    m_isShaped = false;
    Forget();
}

void UIText::SetFont(std::shared_ptr<Font> font) {
    m_font = std::move(font);
    m_dots.clear();
    m_isShaped = false;
    Forget();
}

void UIText::SetAlignment(TextAlignment alignment) {
    if (m_alignment == alignment) return;
    m_alignment = alignment;
    Forget();
}

void UIText::SetWrap(TextWrap wrap) {
    if (m_wrap == wrap) return;
    m_wrap = wrap;
    Forget();
}

void UIText::SetFontSize(float size) {
    if (m_fontSize == size) return;
    m_fontSize = size;
    Forget();
}

void UIText::SetOutline(float outline) {
    if (m_outline == outline) return;
    m_outline = outline;
    MarkDirty();
}

void UIText::SetDots(std::string dots, float gap, std::optional<Colour> colour) {
    m_dotsText = std::move(dots);
    m_dotsGap = gap;
    m_dotsColour = colour;
    m_dots.clear();
    Forget();
}

// --- Lines

void UIText::Shape() const {
    if (m_isShaped) return;
    m_isShaped = true;
    m_letters.clear();
    m_paragraphs.clear();
    const Font* font = GetFont();
    if (!font) return;
    static thread_local std::vector<Font::Letter> letters;
    const std::string_view text = m_text;
    // With <= an empty text still has one empty paragraph, and "ab\n" gets a second one from 3 to
    // 3, so that a closing newline counts as a line.
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        font->Shape(text.substr(start, end - start), letters);
        m_paragraphs.push_back(
            {static_cast<uint32_t>(start), static_cast<uint32_t>(end), m_letters.size(), letters.size()});
        for (Font::Letter& letter : letters) {
            letter.at += static_cast<uint32_t>(start);
            m_letters.push_back(letter);
        }
        start = end + 1;
    }
}

float UIText::WidthOf(size_t first, size_t count) const {
    while (count > 0 && m_letters[first + count - 1].isBlank) --count;  // blanks at a line's end take no room
    if (count == 0) return 0;
    const Font::Letter& last = m_letters[first + count - 1];
    return last.x + last.advance - m_letters[first].x;
}

bool UIText::BreakParagraph(const Paragraph& paragraph, float width, std::vector<Line>& lines) const {
    bool isWhole = true;
    const size_t end = paragraph.firstLetter + paragraph.letterCount;
    size_t first = paragraph.firstLetter;
    do {
        size_t next = end;
        if (first < end && WidthOf(first, end - first) > width) {
            size_t i = first, lastBlank = end;
            // Goes on to the first letter that doesn't fit and remembers the last blank before it.
            // With letters and blanks 1 wide and a width of 5, "aa bb cc" stops at the first c and
            // breaks behind the second blank: "aa bb " measures 5, as its last blank doesn't
            // count.
            for (; i < end && (m_letters[i].isBlank || WidthOf(first, i + 1 - first) <= width); ++i) {
                if (m_letters[i].isBlank) lastBlank = i;
            }
            // Without a blank the word itself is cut, but at least one letter goes on the line, or
            // the loop would never end.
            next = lastBlank < end ? lastBlank + 1 : std::max(i, first + 1);
            if (lastBlank == end) isWhole = false;
        }
        Line line;
        line.firstLetter = first;
        line.letterCount = next - first;
        line.start = first < end ? m_letters[first].at : paragraph.start;
        line.end = next < end ? m_letters[next].at : paragraph.end;
        line.width = WidthOf(first, next - first);
        lines.push_back(line);
        first = next;
    } while (first < end);
    return isWhole;
}

bool UIText::Break(float size, float width, std::vector<Line>& lines) const {
    lines.clear();
    bool isWhole = true;
    // The alignments stand in rows of left, centre and right, so % 3 gives the column and / 3 the
    // row; Arrange relies on this order too.
    const bool isCentred = static_cast<int>(m_alignment) % 3 == 1;
    for (const Paragraph& paragraph : m_paragraphs) {
        const size_t before = lines.size();
        float room = m_wrap == TextWrap::Wrap ? width / size : 1e9f;
        const bool isParagraphWhole = BreakParagraph(paragraph, room, lines);
        isWhole = isWhole && isParagraphWhole;
        // As few lines as will do, then all about as long: no single word below a full line.
        if (!isCentred || !isParagraphWhole || lines.size() - before < 2) continue;
        const size_t count = lines.size() - before;
        static thread_local std::vector<Line> tighter;
        // Narrows the room by half a letter size at a time while the count holds and no word is
        // cut. With letters 1 wide and a room of 8, "aa bb cc dd" first breaks into 8 and 2; at
        // 7.5 it becomes 5 and 5, and at 4.5 it would need four lines, so the even break stays.
        for (tighter.clear(); BreakParagraph(paragraph, room -= 0.5f, tighter) && tighter.size() == count;
             tighter.clear()) {
            std::ranges::copy(tighter, lines.begin() + static_cast<std::ptrdiff_t>(before));
        }
    }
    for (Line& line : lines) line.width *= size;
    return isWhole;
}

void UIText::Shorten(Line& line, float width) const {
    // Room for the dots and their gap is taken off before any letter is measured: of 5 with dots
    // 0.9 wide and no gap, 4.1 are left. Dots wider than the line are left out, and its letters go
    // too.
    if (m_wrap == TextWrap::Ellipsis) {
        if (m_dots.empty())
            width -= GetFont()->Shape(m_dotsText, m_dots);
        else
            width -= m_dots.back().x + m_dots.back().advance;
        line.hasDots = !m_dots.empty() && width >= 0;
        width -= m_dotsGap / m_shownSize;
    }
    while (line.letterCount > 0 && WidthOf(line.firstLetter, line.letterCount) > width) --line.letterCount;
    if (width < 0) line.letterCount = 0;
    while (line.letterCount > 0 && m_letters[line.firstLetter + line.letterCount - 1].isBlank) --line.letterCount;
    // Arrange sends only lines that are too wide, so at least one letter has been dropped and this
    // index still stands for one.
    line.end = m_letters[line.firstLetter + line.letterCount].at;
    line.width = WidthOf(line.firstLetter, line.letterCount);
    if (line.hasDots) line.width += m_dotsGap / m_shownSize + m_dots.back().x + m_dots.back().advance;
}

void UIText::Arrange() const {
    const Rect rect = GetRectTransform().GetRect();
    if (m_isArranged && rect == m_arrangedIn) return;
    m_isArranged = true;
    m_arrangedIn = rect;
    m_lines.clear();
    const Font* font = GetFont();
    if (!font) return;
    Shape();

    constexpr float slack = 0.01f;  // rounding; else a text breaks in a box of just its own size
    m_shownSize = m_fontSize;
    // Best fit tries one size less each time, and the last try is m_smallestSize itself, taken
    // whether it fits or not. From 22 with a smallest of 20.5 the sizes are 22, 21 and 20.5.
    for (;; m_shownSize = std::max(m_smallestSize, m_shownSize - 1)) {
        const bool isWhole = Break(m_shownSize, rect.width + slack, m_lines);
        if (m_smallestSize <= 0 || m_shownSize <= m_smallestSize) break;
        const bool isTooWide =
            std::ranges::any_of(m_lines, [&](const Line& line) { return line.width > rect.width + slack; });
        const float height = m_shownSize * (k_lineHeight * static_cast<float>(m_lines.size() - 1) + font->CapHeight());
        if (isWhole && !isTooWide && height <= rect.height + slack) break;
    }
    if (m_wrap == TextWrap::Truncate || m_wrap == TextWrap::Ellipsis) {
        for (Line& line : m_lines) {
            if (line.width <= rect.width + slack) continue;
            Shorten(line, rect.width / m_shownSize);
            line.width *= m_shownSize;
        }
    }
    const float step = m_shownSize * k_lineHeight;
    if (m_truncatesHeight) {
        // Whole lines only: a height of 70 and a step of 33.6 leave 2. The max keeps a negative
        // height from being cast to an unsigned number.
        m_lines.resize(std::min(m_lines.size(), static_cast<size_t>(std::max(0.0f, (rect.height + slack) / step))));
    }
    const int across = static_cast<int>(m_alignment) % 3, down = static_cast<int>(m_alignment) / 3;
    // Here y grows upwards. In a height of 100, two centred lines with a step of 33.6 leave 32.8
    // free and have their middles at 66.8 and 33.2. With too many lines free is negative, and
    // centred ones stick out evenly above and below.
    const float free = rect.height - step * static_cast<float>(m_lines.size());
    float middle = rect.y + rect.height - free * static_cast<float>(down) / 2 - step / 2;
    for (Line& line : m_lines) {
        line.x = rect.x + (rect.width - line.width) * static_cast<float>(across) / 2;
        line.y = middle - font->CapHeight() * m_shownSize / 2;
        middle -= step;
    }
}

const std::vector<UIText::Line>& UIText::Lines() const {
    Arrange();
    return m_lines;
}

float UIText::ShownSize() const {
    Arrange();
    return m_shownSize;
}

Vec2 UIText::PreferredSize() const {
    Shape();
    float width = 0;
    for (const Paragraph& paragraph : m_paragraphs)
        width = std::max(width, WidthOf(paragraph.firstLetter, paragraph.letterCount));
    return Vec2(width, k_lineHeight * static_cast<float>(m_paragraphs.size())) * m_fontSize;
}

// --- Letters

std::shared_ptr<Texture> UIText::GetTexture() const { return GetFont() ? GetFont()->Atlas() : nullptr; }

float UIText::WantedScale() const {
    const Canvas* canvas = FindCanvas();
    // Without a scale in screen pixels to go by, letters of the full font size are drawn for a
    // size of 64 pixels.
    if (!canvas || canvas->GetMode() == Canvas::Mode::World) return 64 / m_fontSize;
    const Mat4& toWorld = GetObject().ToWorld();
    return std::hypot(toWorld[1][0], toWorld[1][1]);
}

const UIMesh& UIText::GetMesh() {
    const float wanted = WantedScale();
    m_stillFrames = wanted == m_seenScale ? m_stillFrames + 1 : 0;
    m_seenScale = wanted;
    const bool isFirst = m_builtScale == 0;
    // A scale that changes at each call keeps the count at 0, and the old pictures are stretched
    // meanwhile, instead of new ones being drawn for every step. The first mesh doesn't wait.
    if (wanted > 0 && wanted != m_builtScale && (isFirst || m_stillFrames >= k_framesUntilStill)) {
        m_builtScale = wanted;
        MarkDirty();
    }
    const Font* font = GetFont();
    if (font && font->AtlasVersion() != m_builtAtlas) MarkDirty();
    m_hasBuilt = false;
    m_isExact = wanted == m_builtScale && GetObject().ToWorld()[1][0] == 0;
    const UIMesh* mesh = &UIGraphic::GetMesh();
    if (font && m_hasBuilt && m_builtAtlas != font->AtlasVersion()) {  // it ran full half way through
        MarkDirty();
        mesh = &UIGraphic::GetMesh();
    }
    return *mesh;
}

void UIText::BuildMesh(UIMesh& mesh) {
    Font* font = GetFont();
    if (!font || m_builtScale <= 0) return;
    m_hasBuilt = true;
    // Noted before the first PictureOf, so that GetMesh can tell when the atlas has changed during
    // the build.
    m_builtAtlas = font->AtlasVersion();
    Arrange();
    const float scale = m_builtScale, size = m_shownSize;
    const auto add = [&](const Font::Letter& letter, Vec2 pen, float outline, const Colour& colour) {
        const Font::Picture& picture = font->PictureOf(letter, size * scale, outline * scale);
        if (picture.at.width <= 0)
            mesh.AddQuad({pen.x, pen.y, letter.advance * size, 0}, {}, colour);
        else
            mesh.AddQuad(Rect::Between(pen + picture.at.Min() / scale, pen + picture.at.Max() / scale), picture.uv,
                         colour);
    };
    const auto addAll = [&](float outline, const Colour& colour) {
        for (const Line& line : m_lines) {
            // A letter's x runs on along its whole paragraph, so each line takes off that of its
            // first letter.
            const float start = line.letterCount ? m_letters[line.firstLetter].x : 0;
            float end = 0;
            for (size_t i = 0; i < line.letterCount; ++i) {
                const Font::Letter& letter = m_letters[line.firstLetter + i];
                add(letter, {line.x + (letter.x - start) * size, line.y}, outline, colour);
                end = letter.x - start + letter.advance;
            }
            for (size_t i = 0; line.hasDots && i < m_dots.size(); ++i) {
                const Vec2 pen(line.x + m_dotsGap + (end + m_dots[i].x) * size, line.y);
                add(m_dots[i], pen, outline, outline > 0 ? colour : m_dotsColour.value_or(colour));
            }
        }
    };
    Colour edge = m_outlineColor;
    edge.a *= GetColour().a;
    // In a pass of its own, else a letter's outline would lie over the letter before it. An
    // m_outline of 0.08 at size 30 gives 2.4, which is raised to 3.
    if (m_outline > 0) addAll(std::max(k_thinnestOutline, m_outline * size), edge);
    addAll(0, GetColour());
}
