#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/base/Rect.h"
#include "engine/base/Types.h"

class Texture;
struct Colour32;

// A font of the system, with its letters as pictures in one texture: white,
// with their shape in alpha. What it lacks (Cyrillic, in ours) comes from its
// fallbacks, as tall as its own letters.
class Font {
public:
    // By its file's name without extension, from the system's font folders. Null, with an error
    // that names the package to install, when it isn't there.
    static std::shared_ptr<Font> Find(std::string_view name);
    ~Font();
    Font(const Font&) = delete;
    Font& operator=(const Font&) = delete;

    const std::string& GetName() const { return m_name; }

    // --- Measures, for size 1: multiply by the size
    float CapHeight() const { return m_capHeight; }

    // One character of a line. Blanks and marks are characters too.
    struct Letter {
        uint32_t at = 0;  // where it starts in the text, in bytes
        uint32_t glyph = 0;
        uint16_t face = 0;
        bool isBlank = false;
        float x = 0;  // of the pen, from the line's start
        float advance = 0;
    };
    // Kerned; `letters` is overwritten. Returns the line's width.
    float Shape(std::string_view line, std::vector<Letter>& letters) const;

    // --- Pictures
    struct Picture {
        Rect at;  // pixels from the pen on the baseline; empty for blanks
        Rect uv;
    };
    // With an outline it is the whole shape, that many pixels fatter all round.
    const Picture& PictureOf(const Letter& letter, float pixelSize, float outline = 0);
    const std::shared_ptr<Texture>& Atlas() const { return m_atlas; }
    // Changes when the atlas had to start afresh: pictures taken before are void.
    int AtlasVersion() const { return m_atlasVersion; }

private:
    struct Face;
    struct Shelf {
        int y, height, x;
    };
    explicit Font(std::string name);
    Picture Draw(const Face& face, uint32_t glyph, float pixelSize, float outline);
    bool FindRoom(int width, int height, int& x, int& y);
    void StartAtlas(int height);

    std::string m_name;
    std::vector<std::unique_ptr<Face>> m_faces;  // its own first
    float m_capHeight = 0;

    std::shared_ptr<Texture> m_atlas;
    std::array<std::shared_ptr<Texture>, 2> m_oldAtlases;  // what was drawn from them may still wait for the screen
    int m_atlasVersion = 0;
    std::vector<Shelf> m_shelves;
    std::unordered_map<uint64_t, Picture> m_pictures;
    std::vector<Colour32> m_drawn;  // the last letter; kept for its memory
};

// Fields are written by the font's name.
template <>
struct TextForm<std::shared_ptr<Font>> {
    static std::string Format(const std::shared_ptr<Font>& font) { return font ? font->GetName() : std::string(); }
    static std::shared_ptr<Font> Parse(std::string_view name);
};
