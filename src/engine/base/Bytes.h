#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

// Little-endian files and messages. Bytes are kept in std::string. A text is
// its length in bytes, written in groups of 7 bits, then its UTF-8.
class ByteWriter {
public:
    void U8(uint8_t value) { m_bytes += static_cast<char>(value); }
    void Bool(bool value) { U8(value); }
    void I16(int16_t value) { Add(static_cast<uint16_t>(value), 2); }
    void U16(uint16_t value) { Add(value, 2); }
    void I32(int32_t value) { Add(static_cast<uint32_t>(value), 4); }
    void U32(uint32_t value) { Add(value, 4); }
    void I64(int64_t value) { Add(static_cast<uint64_t>(value), 8); }
    void U64(uint64_t value) { Add(value, 8); }
    void Float(float value);
    void Double(double value);
    void Text(std::string_view text);
    void Raw(std::string_view bytes) { m_bytes += bytes; }

    const std::string& Bytes() const { return m_bytes; }
    std::string Take() { return std::move(m_bytes); }

private:
    void Add(uint64_t bits, int bytes);
    std::string m_bytes;
};

struct BytesError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Reads what ByteWriter wrote. Every read throws BytesError when it would run
// over the end, so a damaged file is caught by one try around all of it.
class ByteReader {
public:
    explicit ByteReader(std::string_view bytes) : m_rest(bytes) {}  // must outlive the reader

    uint8_t U8() { return static_cast<uint8_t>(Take(1)); }
    bool Bool() { return U8() != 0; }
    int16_t I16() { return static_cast<int16_t>(Take(2)); }
    uint16_t U16() { return static_cast<uint16_t>(Take(2)); }
    int32_t I32() { return static_cast<int32_t>(Take(4)); }
    uint32_t U32() { return static_cast<uint32_t>(Take(4)); }
    int64_t I64() { return static_cast<int64_t>(Take(8)); }
    uint64_t U64() { return Take(8); }
    float Float();
    double Double();
    std::string Text();
    std::string_view Raw(size_t count);
    // The number of items that follow, as an int32. Refuses what can't fit in the rest of the
    // bytes, before anybody makes room for it.
    size_t Count(size_t bytesPerItem);

    size_t Left() const { return m_rest.size(); }

private:
    uint64_t Take(size_t bytes);
    std::string_view m_rest;
};
