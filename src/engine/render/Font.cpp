/*
 * Finds installed fonts by name, lays out lines of text with HarfBuzz and draws their glyphs with
 * FreeType into an atlas texture as they are first needed. Shape turns a line into letters that
 * carry a glyph and the index of the face that writes it; PictureOf takes such a letter and looks
 * up or draws its picture at a given size and outline. Draw gets its place from FindRoom, which
 * starts a new atlas when the present one is full. That empties the table of pictures and raises
 * m_atlasVersion, so places in the atlas hold for one version only.
 */
#include "engine/render/Font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_STROKER_H
#include <hb.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <map>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/render/FontFile.h"
#include "engine/render/Texture.h"

namespace fs = std::filesystem;

namespace {

// An atlas that runs full is followed by one twice as high, up to this limit; after that a fresh
// one of the same height takes over.
constexpr int k_atlasWidth = 1024, k_mostAtlasHeight = 2048;
constexpr int k_gap = 1;  // pixels between pictures, or neighbours bleed in when one is turned or scaled

// What to ask for letters that a font lacks, and what to install when a font is missing.
constexpr const char* k_fallbacks[] = {"Play-Bold"};
// Matched by the start of the name, so "Dosis-Bold" leads to the package of "Dosis". Used for the
// error text alone.
constexpr std::pair<std::string_view, const char*> k_packages[] = {{"Dosis", "fonts-dosis"}, {"Play", "fonts-play"}};

// Made at the first call and shared by all faces and strokers; it is never freed.
FT_Library Library() {
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

}  // namespace

// The name must equal the file name without its extension, case included: "Play-Bold" finds
// Play-Bold.ttf. The first match in the order of the folders is taken; no match gives an empty
// string.
std::string FindFontFile(std::string_view name) {
    const char* home = std::getenv("HOME");
    const std::string own = home ? home : "";
    for (const std::string& folder : {std::string("/usr/share/fonts"), std::string("/usr/local/share/fonts"),
                                      own + "/.local/share/fonts", own + "/.fonts", std::string("/Library/Fonts")}) {
        // With an error code, a folder that doesn't exist gives an empty iteration instead of an
        // exception.
        std::error_code error;
        for (const auto& entry :
             fs::recursive_directory_iterator(folder, fs::directory_options::skip_permission_denied, error)) {
            const fs::path& file = entry.path();
            if (file.stem() == name && (file.extension() == ".otf" || file.extension() == ".ttf")) return file.string();
        }
    }
    return {};
}

// One font file opened twice, by HarfBuzz for shaping and by FreeType for drawing. Both number the
// glyphs alike, so what one puts out can be loaded by the other.
struct Font::Face {
    FT_Face face = nullptr;
    hb_font_t* shaper = nullptr;
    float perUnit = 0;  // size 1 in the font's own units
    float scale = 1;    // of a fallback, to stand as tall as the main face
    std::array<uint32_t, 10> digits{};

    explicit Face(const std::string& file) {
        if (FT_New_Face(Library(), file.c_str(), 0, &face)) throw std::runtime_error("'" + file + "' is no font");
        perUnit = 1.0f / static_cast<float>(face->units_per_EM);
        // Glyph numbers, not characters: PictureOf compares them with the glyph of a letter.
        for (uint32_t i = 0; i < digits.size(); ++i) digits[i] = FT_Get_Char_Index(face, '0' + i);
        hb_blob_t* blob = hb_blob_create_from_file(file.c_str());
        hb_face_t* shape = hb_face_create(blob, 0);
        shaper = hb_font_create(shape);
        // Makes HarfBuzz answer in the font's own units, which perUnit then brings to size 1: with
        // 1000 units to the em, an advance of 500 becomes 0.5.
        hb_font_set_scale(shaper, face->units_per_EM, face->units_per_EM);
        // The shaper keeps its own reference to the face, and the face to the blob, so these two
        // can be let go here.
        hb_face_destroy(shape);
        hb_blob_destroy(blob);
    }
    ~Face() {
        hb_font_destroy(shaper);
        FT_Done_Face(face);
    }
    // Glyph 0 is the font's sign for a missing character.
    bool Has(char32_t character) const { return FT_Get_Char_Index(face, character) != 0; }
    // From the baseline to the top of the glyph, at size 1; 0 when it can't be loaded.
    float HeightOf(char32_t character) const {
        if (FT_Load_Char(face, character, FT_LOAD_NO_SCALE)) return 0;
        return static_cast<float>(face->glyph->metrics.horiBearingY) * perUnit;
    }
};

std::shared_ptr<Font> Font::Find(std::string_view name) {
    static auto& fonts =
        *new std::map<std::string, std::shared_ptr<Font>, std::less<>>;  // letters stay drawn for the whole run
    const auto known = fonts.find(name);
    if (known != fonts.end()) return known->second;
    std::shared_ptr<Font> font;
    try {
        font = std::shared_ptr<Font>(new Font(std::string(name)));
    } catch (const std::exception& error) {
        LogError(error.what());
    }
    // A failure is stored as null too, so a missing font is searched for and logged only once a
    // run.
    return fonts[std::string(name)] = font;
}

std::shared_ptr<Font> TextForm<std::shared_ptr<Font>>::Parse(std::string_view name) {
    // An empty name means no font and is no error, unlike a name that can't be found.
    if (name.empty()) return nullptr;
    auto font = Font::Find(name);
    if (!font) throw TypeError("no font '" + std::string(name) + "'");
    return font;
}

Font::Font(std::string name) : m_name(std::move(name)) {
    const auto add = [&](const std::string& wanted) {
        const std::string file = FindFontFile(wanted);
        if (!file.empty()) {
            m_faces.push_back(std::make_unique<Face>(file));
            return;
        }
        std::string advice;
        for (const auto& [start, package] : k_packages) {
            if (wanted.starts_with(start)) advice = "; install the package " + std::string(package);
        }
        throw std::runtime_error("The font '" + wanted + "' is not on this system" + advice);
    };
    // The main face has to load, and its exception leaves the constructor; a fallback that fails
    // costs only a warning. It also has to come first, since face 0 is the one Shape falls back
    // to.
    add(m_name);
    const Face& own = *m_faces.front();
    m_capHeight = own.HeightOf('H');
    for (const char* fallback : k_fallbacks) {
        if (m_name == fallback) continue;
        try {
            add(fallback);
        } catch (const std::exception& error) {
            LogWarning(error.what());
            continue;
        }
        const float height = m_faces.back()->HeightOf('H');
        // With capitals 0.7 high in the main face and 0.56 in the fallback, the scale is 1.25.
        // Without a usable height it stays 1.
        if (height > 0) m_faces.back()->scale = m_capHeight / height;
    }
    StartAtlas(1024);
}

Font::~Font() = default;

// Places and the returned width are for size 1, so one result serves all sizes. An empty line
// gives no letters and width 0.
float Font::Shape(std::string_view line, std::vector<Letter>& letters) const {
    letters.clear();
    static thread_local hb_buffer_t* buffer = hb_buffer_create();
    // One quad a character: letters may not melt together.
    static const hb_feature_t features[] = {{HB_TAG('l', 'i', 'g', 'a'), 0, 0, ~0u},
                                            {HB_TAG('c', 'l', 'i', 'g'), 0, 0, ~0u}};

    const auto faceOf = [this](char32_t character) -> size_t {
        for (size_t i = 0; i < m_faces.size(); ++i) {
            if (m_faces[i]->Has(character)) return i;
        }
        // No face has it: the main one then shows its sign for a missing glyph.
        return 0;
    };
    float pen = 0;
    for (size_t start = 0; start < line.size();) {
        // The longest piece that one face can write; blanks go with what is before them.
        size_t end = start, next = start;
        const size_t face = faceOf(NextCharacter(line, next));
        // `end` stays at the start of the character that breaks the loop, which begins the next
        // piece. If only the fallback has "Я", then "Я Я" is still one piece, provided the
        // fallback has a blank.
        for (end = next; end < line.size(); end = next) {
            const char32_t character = NextCharacter(line, next);
            if (faceOf(character) != face && !(character == ' ' && m_faces[face]->Has(' '))) break;
        }
        hb_buffer_clear_contents(buffer);
        hb_buffer_set_cluster_level(buffer, HB_BUFFER_CLUSTER_LEVEL_CHARACTERS);
        // The whole line goes in with the piece marked by start and length. Clusters therefore
        // count bytes from the start of the line, which the lookup in `line` below relies on.
        hb_buffer_add_utf8(buffer, line.data(), static_cast<int>(line.size()), static_cast<unsigned>(start),
                           static_cast<int>(end - start));
        hb_buffer_guess_segment_properties(buffer);
        // Must follow the guess, which would choose right to left for some scripts, while the pen
        // here only moves to the right.
        hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
        hb_shape(m_faces[face]->shaper, buffer, features, 2);

        unsigned count = 0;
        const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
        const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
        const float unit = m_faces[face]->perUnit * m_faces[face]->scale;
        for (unsigned i = 0; i < count; ++i) {
            const float advance = static_cast<float>(places[i].x_advance) * unit;
            const char first = line[glyphs[i].cluster];
            letters.push_back({glyphs[i].cluster, glyphs[i].codepoint, static_cast<uint16_t>(face), first == ' ',
                               pen + static_cast<float>(places[i].x_offset) * unit, advance});
            pen += advance;
        }
        start = end;
    }
    return pen;
}

// --- Pictures

const Font::Picture& Font::PictureOf(const Letter& letter, float pixelSize, float outline) {
    static const Picture none;
    if (letter.isBlank) return none;
    // Sizes in quarters of a pixel, outlines in eighths: finer steps can't be told apart.
    const auto size = static_cast<uint64_t>(std::lround(std::clamp(pixelSize, 1.0f, 500.0f) * 4));
    const auto fat = static_cast<uint64_t>(std::lround(std::clamp(outline, 0.0f, 60.0f) * 8));
    // Glyph in the low 24 bits, then 8 for the face, 16 for the size and 16 for the outline.
    // Fields that overlapped would mix up pictures.
    const auto keyOf = [&](uint32_t glyph) { return glyph | uint64_t(letter.face) << 24 | size << 32 | fat << 48; };
    const auto known = m_pictures.find(keyOf(letter.glyph));
    // Glyphs that came out empty are found here as well and aren't tried again. The reference
    // returned is good until a later call starts a new atlas.
    if (known != m_pictures.end()) return known->second;

    const Face& face = *m_faces[letter.face];
    const auto draw = [&](uint32_t glyph) -> const Picture& {
        // Drawn at the rounded size and outline, so that the picture doesn't depend on which of
        // the sizes sharing a key came first.
        const Picture made = Draw(face, glyph, static_cast<float>(size) / 4, static_cast<float>(fat) / 8);
        return m_pictures[keyOf(glyph)] = made;  // after drawing, which may have emptied the table
    };
    // Where one digit stands the others follow, often in the middle of a race: they are drawn together.
    if (std::ranges::count(face.digits, letter.glyph) > 0) {
        for (const uint32_t digit : face.digits) {
            if (digit != letter.glyph) draw(digit);
        }
    }
    // The wanted glyph comes last: if one of the other digits starts a new atlas, this one still
    // lands in it, and the returned reference stays good.
    return draw(letter.glyph);
}

Font::Picture Font::Draw(const Face& face, uint32_t glyph, float pixelSize, float outline) {
    // FreeType counts in 64ths, and at 72 dots an inch a point is a pixel: 18.25 with a scale of
    // 1.25 gives 1460.
    const auto size = static_cast<FT_F26Dot6>(std::lround(pixelSize * face.scale * 64));
    FT_Set_Char_Size(face.face, size, size, 72, 72);
    // Without hinting the shapes keep to the proportions that Shape measured; without embedded
    // bitmaps there is an outline to stroke.
    if (FT_Load_Glyph(face.face, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP)) return {};
    FT_Glyph shape = nullptr;
    if (FT_Get_Glyph(face.face->glyph, &shape)) return {};
    if (outline > 0) {
        FT_Stroker stroker = nullptr;
        FT_Stroker_New(Library(), &stroker);
        FT_Stroker_Set(stroker, std::lround(outline * 64), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
        // Keeps the outer border alone, so the result is the whole letter grown by `outline`
        // pixels and filled, not a hollow ring. The former glyph is freed and replaced.
        FT_Glyph_StrokeBorder(&shape, stroker, false, true);
        FT_Stroker_Done(stroker);
    }
    Picture picture;
    if (!FT_Glyph_To_Bitmap(&shape, FT_RENDER_MODE_NORMAL, nullptr, true)) {
        const auto* drawn = reinterpret_cast<FT_BitmapGlyph>(shape);
        const int width = static_cast<int>(drawn->bitmap.width), height = static_cast<int>(drawn->bitmap.rows);
        int x = 0, y = 0;
        // FindRoom may replace m_atlas, so the atlas is neither written nor measured before this.
        // A glyph without ink takes no room and leaves the picture empty.
        if (width > 0 && height > 0 && FindRoom(width, height, x, y)) {
            m_drawn.resize(static_cast<size_t>(width * height));
            for (int row = 0; row < height; ++row) {  // the bitmap's first row is its top
                // Rows are `pitch` bytes apart, which can differ from the width.
                const unsigned char* from =
                    drawn->bitmap.buffer + static_cast<std::ptrdiff_t>(row) * drawn->bitmap.pitch;
                Colour32* to = &m_drawn[static_cast<size_t>((height - 1 - row) * width)];
                for (int i = 0; i < width; ++i) to[i] = {255, 255, 255, from[i]};
            }
            m_atlas->SetPixels(x, y, width, height, m_drawn);
            const float across = static_cast<float>(m_atlas->Width()), up = static_cast<float>(m_atlas->Height());
            const auto w = static_cast<float>(width), h = static_cast<float>(height);
            // Bottom left corner relative to the pen on the baseline: a top of 12 and a height of
            // 15 put it at -3, for a letter that reaches below the line.
            picture.at = {static_cast<float>(drawn->left), static_cast<float>(drawn->top) - h, w, h};
            picture.uv = {static_cast<float>(x) / across, static_cast<float>(y) / up, w / across, h / up};
        }
    }
    // By now `shape` is whichever glyph the last successful step left, and the earlier ones are
    // freed.
    FT_Done_Glyph(shape);
    return picture;
}

void Font::StartAtlas(int height) {
    // The two atlases before the new one are kept alive; the one before those is released here.
    m_oldAtlases = {m_atlas, m_oldAtlases[0]};
    m_atlas = std::make_shared<Texture>(k_atlasWidth, height, Colour32{255, 255, 255, 0}, TextureFormat::A8);
    m_atlas->SetName(m_name);
    m_atlas->SetFilter(TextureFilter::Bilinear);
    m_atlas->SetWrap(TextureWrap::Clamp);
    // Shelves and pictures describe places in the old atlas and have to go together with it.
    m_shelves.clear();
    m_pictures.clear();
    ++m_atlasVersion;
}

// Pictures stand on shelves, each on the lowest that isn't much too high for it.
bool Font::FindRoom(int width, int height, int& x, int& y) {
    width += k_gap;
    height += k_gap;
    // Too big even for an empty atlas of full height; without this the loop below would start new
    // ones forever.
    if (width > k_atlasWidth || height > k_mostAtlasHeight) return false;
    for (;;) {
        Shelf* best = nullptr;
        for (Shelf& shelf : m_shelves) {
            // A height of 20 accepts shelves from 20 to 27. Higher ones are refused, as small
            // pictures would waste their space.
            const bool fits =
                shelf.height >= height && shelf.x + width <= k_atlasWidth && shelf.height <= height * 5 / 4 + 2;
            if (fits && (!best || shelf.height < best->height)) best = &shelf;
        }
        const int top = m_shelves.empty() ? 0 : m_shelves.back().y + m_shelves.back().height;
        // A new shelf opens above the last one, exactly as high as this picture with its gap.
        if (!best && top + height <= m_atlas->Height()) best = &m_shelves.emplace_back(Shelf{top, height, 0});
        if (best) {
            x = best->x;
            y = best->y;
            best->x += width;
            return true;
        }
        // After 1024 comes 2048, then 2048 again but empty, so the next rounds find room.
        StartAtlas(std::min(k_mostAtlasHeight, m_atlas->Height() * 2));
    }
}
