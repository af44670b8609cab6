/*
 * Shrinks and blurs pictures in memory with whole-number arithmetic. Halve averages blocks of two
 * by two pixels in place. Blur turns the spread into weights, mixes each row sideways into
 * m_across, then mixes those rows up and down back into the picture. The work buffers stay with
 * the object between calls, so one object can serve only one Blur at a time.
 */
#include "game/presentation/PixelBlur.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr int k_reach = 7;  // pixels

// The shader's looks lie between pixels. How much does each whole one count, by its distance? Together they make 256.
std::array<int, k_reach + 1> WeightsFor(float spread) {
    // The middle look, 0.324, is never read: the centre gets what the others leave of 256.
    constexpr std::array k_looks{0.324f, 0.232f, 0.0855f, 0.0205f};
    // One slot more than the reach, as a distance of exactly 7 still writes a share of 0 to slot
    // 8.
    std::array<float, k_reach + 2> shares{};
    for (size_t look = 1; look < k_looks.size(); ++look) {
        // A look between two pixels is split by nearness. Spread 1.5 looks at 1.5, 3 and 4.5,
        // which gives the weights 30, 30, 22, 3, 3 for pixels 1 to 5 and 256 - 2 * 88 = 80 for the
        // centre.
        const float distance = std::min(spread * static_cast<float>(look), static_cast<float>(k_reach));
        const auto pixel = static_cast<size_t>(distance);
        const float beyond = distance - static_cast<float>(pixel);
        shares[pixel] += k_looks[look] * (1 - beyond);
        shares[pixel + 1] += k_looks[look] * beyond;
    }
    std::array<int, k_reach + 1> weights{256};
    for (size_t i = 1; i < weights.size(); ++i) {
        weights[i] = static_cast<int>(std::lround(256 * shares[i]));
        weights[0] -= 2 * weights[i];
    }
    return weights;
}

// Bytes, each mixed with those that lie whole steps before and behind it.
void Mix(const uint8_t* from, ptrdiff_t step, const std::array<int, k_reach + 1>& weights, std::vector<uint16_t>& sums,
         uint8_t* to) {
    // Half of 256, so that the shift below rounds to the nearest. The largest sum, 255 * 256 + 128
    // = 65408, still fits 16 bits.
    std::ranges::fill(sums, uint16_t(128));
    for (int i = -k_reach; i <= k_reach; ++i) {
        const auto weight = static_cast<uint16_t>(weights[static_cast<size_t>(std::abs(i))]);
        if (weight == 0) continue;
        // The caller must provide k_reach readable steps on both sides of the bytes.
        const uint8_t* const bytes = from + i * step;
        for (size_t k = 0; k < sums.size(); ++k) sums[k] = static_cast<uint16_t>(sums[k] + weight * bytes[k]);
    }
    for (size_t k = 0; k < sums.size(); ++k) to[k] = static_cast<uint8_t>(sums[k] >> 8);
}

uint8_t* Bytes(Colour32* pixels) { return reinterpret_cast<uint8_t*>(pixels); }

}  // namespace

void PixelBlur::Halve(std::vector<Colour32>& picture, int& width, int& height) {
    const int newWidth = std::max(width / 2, 1), newHeight = std::max(height / 2, 1);
    const int right = width > 1 ? 1 : 0, up = height > 1 ? width : 0;
    for (int y = 0; y < newHeight; ++y) {
        for (int x = 0; x < newWidth; ++x) {
            // The place written never lies beyond the one read, so the picture can shrink within
            // its own memory. An odd last column or row is dropped: 5 pixels become 2.
            const Colour32* const from = picture.data() + 2 * y * width + 2 * x;
            const auto mean = [&](uint8_t Colour32::*part) {
                return static_cast<uint8_t>(
                    (from[0].*part + from[right].*part + from[up].*part + from[right + up].*part + 2) / 4);
            };
            picture[static_cast<size_t>(y * newWidth + x)] = {mean(&Colour32::r), mean(&Colour32::g),
                                                              mean(&Colour32::b), mean(&Colour32::a)};
        }
    }
    width = newWidth;
    height = newHeight;
    picture.resize(static_cast<size_t>(width * height));
}

void PixelBlur::Blur(std::vector<Colour32>& picture, int width, int height, float spread) {
    const auto weights = WeightsFor(spread);
    const auto rowSize = static_cast<size_t>(width);
    m_sums.resize(4 * rowSize);
    m_row.resize(rowSize + 2 * k_reach);
    m_across.resize(rowSize * static_cast<size_t>(height + 2 * k_reach));
    for (int y = -k_reach; y < height + k_reach; ++y) {  // what lies past an edge is as the edge
        const Colour32* const from = picture.data() + std::clamp(y, 0, height - 1) * width;
        std::fill_n(m_row.begin(), k_reach, from[0]);
        std::copy_n(from, width, m_row.begin() + k_reach);
        std::fill_n(m_row.end() - k_reach, k_reach, from[width - 1]);
        // Stored k_reach rows further down, so that the second pass finds rows above the first and
        // below the last.
        Mix(Bytes(m_row.data() + k_reach), sizeof(Colour32), weights, m_sums,
            Bytes(m_across.data() + (y + k_reach) * width));
    }
    for (int y = 0; y < height; ++y) {
        Mix(Bytes(m_across.data() + (y + k_reach) * width), static_cast<ptrdiff_t>(sizeof(Colour32) * rowSize), weights,
            m_sums, Bytes(picture.data() + y * width));
    }
}
