/*
 * Turns numbers and texts into bytes and back, the same on every machine because shifts set the
 * byte order. All reads go through Raw, which checks the length before it moves on.
 */
#include "engine/base/Bytes.h"

#include <bit>

void ByteWriter::Add(uint64_t bits, int bytes) {
    for (int i = 0; i < bytes; ++i) m_bytes += static_cast<char>(bits >> (8 * i));
}

void ByteWriter::Float(float value) { U32(std::bit_cast<uint32_t>(value)); }
void ByteWriter::Double(double value) { U64(std::bit_cast<uint64_t>(value)); }

void ByteWriter::Text(std::string_view text) {
    size_t length = text.size();
    // The high bit says that more groups follow: 300 becomes AC 02.
    for (; length >= 0x80; length >>= 7) U8(static_cast<uint8_t>(length | 0x80));
    U8(static_cast<uint8_t>(length));
    m_bytes += text;
}

uint64_t ByteReader::Take(size_t count) {
    const std::string_view bytes = Raw(count);
    uint64_t bits = 0;
    // The cast to uint8_t keeps a byte of 0x80 or more from spreading its sign over the higher
    // bits.
    for (size_t i = 0; i < count; ++i) bits |= static_cast<uint64_t>(static_cast<uint8_t>(bytes[i])) << (8 * i);
    return bits;
}

float ByteReader::Float() { return std::bit_cast<float>(U32()); }
double ByteReader::Double() { return std::bit_cast<double>(U64()); }

std::string ByteReader::Text() {
    uint64_t length = 0;
    for (int shift = 0;; shift += 7) {
        // Five groups are the limit, at shifts 0 to 28.
        if (shift > 28) throw BytesError("a text's length is damaged");
        const uint8_t group = U8();
        length |= static_cast<uint64_t>(group & 0x7F) << shift;
        if (group < 0x80) break;
    }
    return std::string(Raw(length));
}

std::string_view ByteReader::Raw(size_t count) {
    if (count > m_rest.size()) throw BytesError("the data ends too early");
    const std::string_view bytes = m_rest.substr(0, count);
    m_rest.remove_prefix(count);
    return bytes;
}

size_t ByteReader::Count(size_t bytesPerItem) {
    const int32_t count = I32();
    // Dividing can't overflow as multiplying could: 10 bytes left hold at most 2 items of 4.
    // bytesPerItem must not be 0.
    if (count < 0 || static_cast<size_t>(count) > m_rest.size() / bytesPerItem) throw BytesError("a count is damaged");
    return static_cast<size_t>(count);
}
