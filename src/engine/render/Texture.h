#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Enum.h"
#include "engine/base/Maths.h"
#include "engine/scene/Resources.h"

struct Colour32 {
    uint8_t r = 255, g = 255, b = 255, a = 255;
    bool operator==(const Colour32&) const = default;
};
Colour32 ToColour32(const Colour& colour);

ENUM(TextureFormat, RGBA8, R16F, A8)  // A8: white, and only its alpha is kept
ENUM(TextureWrap, Repeat, Clamp)
ENUM(TextureFilter, Point, Bilinear, Trilinear)

// A picture that shaders can read; a target can be drawn into as well.
// Rows run upwards: v = 0 and pixel row 0 are the bottom, in pictures from
// files and in targets alike.
//
// Making, loading and changing one needs no window and may happen on a loading
// thread. The pixels reach the graphics memory when it is first drawn. What came
// as a file stays packed until somebody prepares to show it: most is never seen.
class Texture {
public:
    Texture(int width, int height, Colour32 fill = {}, TextureFormat format = TextureFormat::RGBA8);
    static std::shared_ptr<Texture> FromFile(const std::string& file);  // throws std::runtime_error with the reason
    // Of a file's bytes, such as came over the net. Likewise throws, also for a wider or higher one.
    static std::shared_ptr<Texture> FromBytes(const std::string& name, std::string bytes, int largestSide = 16384);
    void Prepare() const;  // decodes on another thread. Whoever needs the pixels before that waits for them
    bool IsDecoded() const;
    // Large pictures that nobody has drawn or prepared since the last call are packed again.
    static void PackUnseen();
    ~Texture();
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    const std::string& GetName() const { return m_name; }
    void SetName(std::string name) { m_name = std::move(name); }
    int Width() const { return m_width; }
    int Height() const { return m_height; }

    // Decodes PNG or JPEG and takes its size; false, and unchanged, when it is neither.
    // A picture six times as wide as high is a cubemap: +x -x +y -y +z -z.
    bool LoadImage(std::span<const std::byte> file);
    void SetPixels(std::span<const Colour32> pixels);  // the whole picture
    void SetPixels(int x, int y, int width, int height, std::span<const Colour32> pixels);
    // Of one whose format is A8.
    void SetAlpha(std::span<const uint8_t> pixels);
    // What it shows now, a smaller copy with each mip level.
    std::vector<Colour32> ReadPixels(int mipLevel = 0) const;
    bool SaveImage(const std::string& file) const;  // as PNG; false when it can't be written
    std::vector<std::byte> ToPng() const;

    void SetWrap(TextureWrap wrap);
    void SetFilter(TextureFilter filter);
    bool IsTarget() const { return m_isTarget; }
    void SmoothEdges();  // of what is drawn into it, as on the screen; before that begins

private:
    friend class Gfx;
    friend class Device;
    Texture();
    bool IsStale() const { return !m_id || !m_pixels.empty() || !m_patches.empty() || m_hasNewSettings; }
    void FinishLoading() const;  // before anybody looks at the pixels
    void TakeFreshMemory();      // for a new picture, or its upload waits until the last one is drawn with

    std::string m_name;
    int m_width = 0, m_height = 0;
    TextureFormat m_format = TextureFormat::RGBA8;
    TextureWrap m_wrap = TextureWrap::Repeat;
    TextureFilter m_filter = TextureFilter::Trilinear;
    bool m_isTarget = false, m_isCubemap = false, m_hasStencil = false;
    int m_depthBits = 0;
    int m_samples = 1;            // above 1 it is drawn elsewhere, with smooth edges, and
    bool m_isUnresolved = false;  // copied into the texture before anybody reads that

    // What the graphics memory lacks and then gets: the whole picture, or pieces of it.
    struct Patch {
        int x, y, width, height;
        std::vector<Colour32> pixels;
    };
    mutable std::vector<Colour32> m_pixels;
    std::vector<uint8_t> m_alpha;  // instead
    std::vector<Patch> m_patches;
    struct Packed;  // what the file held
    mutable std::unique_ptr<Packed> m_packed;
    mutable bool m_isUnpacked = false, m_isSeen = false;
    bool m_hasNewSettings = true;
    bool m_isRewritten = false;  // again and again, so it keeps the memory for its pixels
    unsigned m_id = 0, m_frame = 0, m_depth = 0;
    unsigned m_smoothFrame = 0, m_smoothColour = 0;  // only with several samples
};

template <>
struct ResourceKind<Texture> {
    static constexpr std::string_view k_extensions = ".png .jpg";
    static constexpr bool k_loadsOnWorker = true;
    static std::shared_ptr<Texture> Load(const std::string& file) { return Texture::FromFile(file); }
};
