#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/render/Font.h"
#include "engine/ui/UIGraphic.h"

ENUM(TextAlignment, UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight, LowerLeft, LowerCenter,
     LowerRight)
ENUM(TextWrap, Wrap, Overflow, Truncate, Ellipsis)  // the last three keep it on the lines that it has

// Words on a canvas. Where they break doesn't depend on the screen's pixels.
class UIText : public UIGraphic {
public:
    struct Line {
        uint32_t start = 0, end = 0;  // bytes of the text
        size_t firstLetter = 0, letterCount = 0;
        float width = 0;     // canvas units
        float x = 0, y = 0;  // where its pen starts on the baseline, in the element's space
        bool hasDots = false;
    };

    UIText() { m_raycastTarget = false; }  // words shouldn't eat the press meant for what is below them

    const std::string& GetText() const { return m_text; }
    virtual void SetText(std::string text);
    void SetAlignment(TextAlignment alignment);
    TextAlignment Alignment() const { return m_alignment; }
    void SetWrap(TextWrap wrap);
    TextWrap Wrap() const { return m_wrap; }
    void SetFontSize(float size);
    float FontSize() const { return m_fontSize; }
    void SetOutline(float outline);
    // What ends a line that TextWrap::Ellipsis has cut, so far from its last letter; without a colour in the text's
    // own.
    void SetDots(std::string dots, float gap = 0, std::optional<Colour> colour = {});
    Font* GetFont() const;                     // null when there is none on this system
    void SetFont(std::shared_ptr<Font> font);  // none: Dosis ExtraBold

    // --- Measures, without drawing
    Vec2 PreferredSize() const override;     // of its own lines, unbroken unless its width is given
    const std::vector<Line>& Lines() const;  // as they are shown now
    float ShownSize() const;                 // of the letters, after best fit

    std::shared_ptr<Texture> GetTexture() const override;
    const UIMesh& GetMesh() override;
    bool IsPixelExact() const override { return m_isExact; }

    FIELDS_AFTER(UIGraphic, m_text, m_font, m_fontSize, m_smallestSize, m_alignment, m_wrap, m_truncatesHeight,
                 m_outline, m_outlineColor)
    PROPERTIES(GetText)

    float m_smallestSize = 0;        // best fit: letters shrink down to this before anything is cut; 0 keeps their size
    bool m_truncatesHeight = false;  // lines that don't fit into the height are left out
    float m_outline = 0;             // of the letters' size; words that stand on a picture need one
    Colour m_outlineColor{0.133f, 0.192f, 0.353f, 1};

protected:
    // The outline's quads first, if there is one, then a quad for each character, blanks included.
    void BuildMesh(UIMesh& mesh) override;

private:
    struct Paragraph {
        uint32_t start, end;
        size_t firstLetter, letterCount;
    };
    void Forget();         // after a change of what is arranged
    void Shape() const;    // letters of each paragraph, for size 1
    void Arrange() const;  // lines for the present rectangle
    // Into lines no wider than that; false when a word was too long and had to be cut.
    bool Break(float size, float width, std::vector<Line>& lines) const;
    bool BreakParagraph(const Paragraph& paragraph, float width, std::vector<Line>& lines) const;  // for size 1
    void Shorten(Line& line, float width) const;                                                   // likewise
    float WidthOf(size_t first, size_t count) const;                                               // likewise
    float WantedScale() const;

    std::string m_text;
    std::shared_ptr<Font> m_font;
    float m_fontSize = 30;
    TextAlignment m_alignment = TextAlignment::MiddleCenter;
    TextWrap m_wrap = TextWrap::Wrap;

    std::string m_dotsText = "…";
    float m_dotsGap = 0;  // canvas units
    std::optional<Colour> m_dotsColour;

    mutable std::vector<Font::Letter> m_letters, m_dots;
    mutable std::vector<Paragraph> m_paragraphs;
    mutable std::vector<Line> m_lines;
    mutable float m_shownSize = 0;
    mutable Rect m_arrangedIn;
    mutable bool m_isShaped = false, m_isArranged = false;

    // Letters are drawn for the pixels that they cover. While the element is
    // growing or shrinking the old ones do; once it stands still they are redrawn.
    float m_builtScale = 0, m_seenScale = 0;
    int m_stillFrames = 0, m_builtAtlas = 0;
    bool m_isExact = false, m_hasBuilt = false;
};
