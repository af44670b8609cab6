/*
 * Holds pictures in main memory until the graphics memory gets them, and decodes files as late as
 * it can. FromBytes reads only the size and keeps the packed bytes; Prepare starts decoding on
 * another thread, and FinishLoading waits for it and takes the pixels. Large pictures keep their
 * bytes, so PackUnseen can drop the pixels and have them decoded again. Whatever replaces or edits
 * the pixels gives up the packed file first, or its old content would return. Graphics objects go
 * through Device::FreeLater, never straight to the graphics library.
 */
#include "engine/render/Texture.h"

#include <stb/stb_image.h>
#include <stb/stb_image_write.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <future>
#include <stdexcept>
#include <utility>

#include "engine/base/Log.h"
#include "engine/render/Gfx.h"
#include "engine/render/inside/Device.h"

Colour32 ToColour32(const Colour& colour) {
    // Rounds to the nearest step: 0.5 becomes 127.5 + 0.5 = 128. Parts outside 0 to 1 are clamped
    // first.
    const auto byte = [](float part) { return static_cast<uint8_t>(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f); };
    return {byte(colour.r), byte(colour.g), byte(colour.b), byte(colour.a)};
}

namespace {

std::vector<Colour32> Decode(std::span<const std::byte> file, int& width, int& height) {  // empty: it can't be read
    int channels = 0;
    // Rows run upwards here, but downwards in files. The setting is the thread's own, so decoders
    // on several threads don't disturb each other.
    stbi_set_flip_vertically_on_load_thread(1);
    // The final 4 asks for RGBA whatever the file has, which the cast to Colour32 relies on.
    stbi_uc* decoded = stbi_load_from_memory(reinterpret_cast<const stbi_uc*>(file.data()),
                                             static_cast<int>(file.size()), &width, &height, &channels, 4);
    if (!decoded) return {};
    const auto* pixels = reinterpret_cast<const Colour32*>(decoded);
    std::vector<Colour32> copy(pixels, pixels + width * height);
    stbi_image_free(decoded);
    return copy;
}

}  // namespace

struct Texture::Packed {
    std::string file, bytes;
    // Declared after the bytes and so destroyed before them: the future of std::async waits for
    // its thread, which still reads the bytes.
    std::future<std::vector<Colour32>> pixels;  // while they are awaited
};

Texture::Texture() = default;

Texture::Texture(int width, int height, Colour32 fill, TextureFormat format)
    : m_width(width),
      m_height(height),
      m_format(format),
      m_pixels(static_cast<size_t>(width) * static_cast<size_t>(height), fill) {}

Texture::~Texture() {
    if (m_isTarget && Device::Where().target == this) Device::Return({});  // nobody may come back to it
    Device::FreeLater(Device::Thing::Frame, m_frame);
    Device::FreeLater(Device::Thing::Depth, m_depth);
    Device::FreeLater(Device::Thing::Frame, m_smoothFrame);
    Device::FreeLater(Device::Thing::Depth, m_smoothColour);
    Device::FreeLater(Device::Thing::Texture, m_id);
}

std::shared_ptr<Texture> Texture::FromFile(const std::string& file) {
    std::ifstream in(file, std::ios::binary);
    if (!in) throw std::runtime_error("it can't be read");
    std::string bytes(std::istreambuf_iterator<char>(in), {});
    bytes.shrink_to_fit();  // they may stay for long
    return FromBytes(file, std::move(bytes));
}

std::shared_ptr<Texture> Texture::FromBytes(const std::string& name, std::string bytes, int largestSide) {
    const std::shared_ptr<Texture> texture(new Texture);
    int channels = 0;
    // Reads the header only. A file with a good header and damaged pixels passes here and is
    // noticed in FinishLoading.
    if (!stbi_info_from_memory(reinterpret_cast<const stbi_uc*>(bytes.data()), static_cast<int>(bytes.size()),
                               &texture->m_width, &texture->m_height, &channels)) {
        throw std::runtime_error("it is neither PNG nor JPEG");
    }
    if (std::max(texture->m_width, texture->m_height) > largestSide) throw std::runtime_error("it is too large");
    // 1536 x 256 is a cubemap with sides of 256.
    texture->m_isCubemap = texture->m_width == 6 * texture->m_height;
    texture->m_packed = std::make_unique<Packed>(name, std::move(bytes));
    return texture;
}

// Besides starting the work, this marks the picture as seen for PackUnseen, even when nothing is
// left to decode.
void Texture::Prepare() const {
    m_isSeen = true;
    if (!m_packed || m_isUnpacked || m_packed->pixels.valid()) return;
    // The thread refers to the bytes inside m_packed, so they mustn't change or move until it is
    // done.
    m_packed->pixels = std::async(std::launch::async, [&bytes = m_packed->bytes] {
        int width = 0, height = 0;
        return Decode(std::as_bytes(std::span(bytes)), width, height);
    });
}

bool Texture::IsDecoded() const {
    if (!m_packed || m_isUnpacked) return true;
    const auto& pixels = m_packed->pixels;
    // Waiting for zero seconds only asks; it doesn't block.
    return pixels.valid() && pixels.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

void Texture::FinishLoading() const {
    if (!m_packed || m_isUnpacked) return;
    // Starts the decoding if nobody has; get() then waits for it. Afterwards the future is no
    // longer valid, so m_isUnpacked has to remember that the work is done.
    Prepare();
    m_pixels = m_packed->pixels.get();
    m_isUnpacked = true;
    if (m_pixels.empty()) {
        LogError("The picture '" + m_packed->file + "' is damaged, and white");
        // New pixels are white by default, and the size from the header still holds.
        m_pixels.resize(static_cast<size_t>(m_width) * static_cast<size_t>(m_height));
    }
    constexpr int k_large = 200'000;  // pixels
    // 400 x 400 is 160,000 pixels, so the file's bytes go and the picture stays decoded. 512 x 512
    // is 262,144 and keeps them, to be packed again later.
    if (m_width * m_height < k_large) m_packed.reset();
}

void Texture::PackUnseen() {
    World::Current().Service<ResourceStore>().EachLoaded(
        [](std::type_index type, const std::string&, const std::shared_ptr<void>& asset) {
            if (type != typeid(Texture)) return;
            auto& texture = *static_cast<Texture*>(asset.get());
            // Takes the mark away while reading it, so a picture survives one call after it was
            // last prepared and is packed in the next. Those without a packed file have nothing to
            // be decoded from and stay.
            if (std::exchange(texture.m_isSeen, false) || !texture.m_packed) return;
            Device::FreeLater(Device::Thing::Texture, std::exchange(texture.m_id, 0));
            // Swapping with an empty vector gives the memory back; clear() would keep it.
            std::vector<Colour32>().swap(texture.m_pixels);
            texture.m_packed->pixels = {};
            // Now Prepare and FinishLoading treat it as freshly loaded.
            texture.m_isUnpacked = false;
        });
}

bool Texture::LoadImage(std::span<const std::byte> file) {
    int width = 0, height = 0;
    std::vector<Colour32> pixels = Decode(file, width, height);
    // Nothing has been touched yet, so a failure leaves the old picture whole.
    if (pixels.empty()) return false;
    m_packed.reset();
    // With the same size the texture's id is kept; another size needs a new texture.
    if (m_width != width || m_height != height) {
        Device::FreeLater(Device::Thing::Texture, m_id);
        m_id = 0;
    }
    m_width = width;
    m_height = height;
    m_isCubemap = width == 6 * height;
    m_pixels = std::move(pixels);
    // Pieces still waiting were meant for the picture just replaced.
    m_patches.clear();
    return true;
}

void Texture::SetPixels(std::span<const Colour32> pixels) {
    if (pixels.size() != static_cast<size_t>(m_width) * static_cast<size_t>(m_height)) {
        throw std::invalid_argument("a picture needs width x height pixels");
    }
    m_packed.reset();
    TakeFreshMemory();
    m_pixels.assign(pixels.begin(), pixels.end());
    m_patches.clear();
}

void Texture::TakeFreshMemory() {
    if (m_isTarget) return;
    // Once set it stays set: the first replacement of a texture that already has an id marks it
    // for good.
    m_isRewritten |= m_id != 0;
    Device::FreeLater(Device::Thing::Texture, m_id);
    m_id = 0;
}

void Texture::SetAlpha(std::span<const uint8_t> pixels) {
    if (m_format != TextureFormat::A8 ||
        pixels.size() != static_cast<size_t>(m_width) * static_cast<size_t>(m_height)) {
        throw std::invalid_argument("an A8 picture needs width x height pixels");
    }
    TakeFreshMemory();
    // An A8 picture lives in m_alpha, so no colours may be left waiting beside it.
    m_pixels.clear();
    m_patches.clear();
    m_alpha.assign(pixels.begin(), pixels.end());
}

void Texture::SetPixels(int x, int y, int width, int height, std::span<const Colour32> pixels) {
    // More pixels than needed are allowed; only the first width x height are used.
    if (x < 0 || y < 0 || x + width > m_width || y + height > m_height ||
        pixels.size() < static_cast<size_t>(width) * static_cast<size_t>(height)) {
        throw std::invalid_argument("the pixels don't fit into the picture");
    }
    // The piece changes just a part, so the rest of the file's picture must be there first. After
    // that the file no longer matches and is dropped.
    FinishLoading();
    m_packed.reset();
    // No pixels in main memory: the piece waits as a patch, with its own copy of the pixels.
    if (m_pixels.empty()) {
        m_patches.push_back({x, y, width, height, {pixels.begin(), pixels.begin() + width * height}});
        return;
    }
    for (int row = 0; row < height; ++row) {
        // The given rows lie without gaps. A piece at x = 2, y = 3 in a picture 10 wide starts at
        // pixel 3 * 10 + 2 = 32.
        std::copy_n(pixels.data() + row * width, width, m_pixels.data() + (y + row) * m_width + x);
    }
}

std::vector<Colour32> Texture::ReadPixels(int mipLevel) const {
    FinishLoading();
    if (m_pixels.empty()) {
        if (Device::IsReady()) return Device::Read(*this, mipLevel);
        // Without a device there is nothing to read from, and the answer is white, in the size of
        // that mip level.
        return std::vector<Colour32>(static_cast<size_t>(std::max(1, m_width >> mipLevel)) *
                                     static_cast<size_t>(std::max(1, m_height >> mipLevel)));
    }
    std::vector<Colour32> pixels = m_pixels;
    int width = m_width, height = m_height;
    // Each round halves the picture, rounding down but not below 1: 5 x 3 becomes 2 x 1, then 1 x
    // 1.
    for (; mipLevel > 0; --mipLevel) {
        const int smallWidth = std::max(1, width / 2), smallHeight = std::max(1, height / 2);
        std::vector<Colour32> small(static_cast<size_t>(smallWidth * smallHeight));
        for (int y = 0; y < smallHeight; ++y) {
            for (int x = 0; x < smallWidth; ++x) {
                int sum[4] = {};
                for (int i = 0; i < 4; ++i) {
                    // i runs through a block of 2 x 2: i % 2 is the column, i / 2 the row. When a
                    // side is already 1, the limit takes the same pixel twice instead of reading
                    // past the end.
                    const Colour32& from = pixels[static_cast<size_t>(std::min(2 * y + i / 2, height - 1) * width +
                                                                      std::min(2 * x + i % 2, width - 1))];
                    sum[0] += from.r, sum[1] += from.g, sum[2] += from.b, sum[3] += from.a;
                }
                // Adding 2 rounds to the nearest: a sum of 10 gives 3, not 2.
                const auto mean = [&](int i) { return static_cast<uint8_t>((sum[i] + 2) / 4); };
                small[static_cast<size_t>(y * smallWidth + x)] = {mean(0), mean(1), mean(2), mean(3)};
            }
        }
        pixels.swap(small);
        width = smallWidth;
        height = smallHeight;
    }
    return pixels;
}

std::vector<std::byte> Texture::ToPng() const {
    const std::vector<Colour32> pixels = ReadPixels();
    std::vector<std::byte> png;
    // PNG begins with the top row, the pixels with the bottom one.
    stbi_flip_vertically_on_write(1);
    stbi_write_png_to_func(
        [](void* to, void* data, int size) {
            // The writer may deliver the file in several parts, so each is appended.
            const auto* bytes = static_cast<const std::byte*>(data);
            static_cast<std::vector<std::byte>*>(to)->insert(static_cast<std::vector<std::byte>*>(to)->end(), bytes,
                                                             bytes + size);
        },
        &png, m_width, m_height, 4, pixels.data(), m_width * 4);
    return png;
}

bool Texture::SaveImage(const std::string& file) const {
    const std::vector<std::byte> png = ToPng();
    std::ofstream out(file, std::ios::binary);
    out.write(reinterpret_cast<const char*>(png.data()), static_cast<std::streamsize>(png.size()));
    // Closing writes out what is still buffered, so a full disk shows in good(). A file that
    // couldn't be opened ends up false as well.
    out.close();
    return out.good();
}

void Texture::SmoothEdges() {
    // Does nothing for plain pictures, or once the target has its texture.
    if (m_isTarget && !m_id) m_samples = Gfx::Samples();
}

void Texture::SetWrap(TextureWrap wrap) {
    // A change not yet passed on stays noted, even if the same value is set again.
    m_hasNewSettings |= m_wrap != wrap;
    m_wrap = wrap;
}

void Texture::SetFilter(TextureFilter filter) {
    m_hasNewSettings |= m_filter != filter;
    m_filter = filter;
}
