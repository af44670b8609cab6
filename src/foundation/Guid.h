#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/Types.h"

// An identifier of 16 bytes, written "00112233-4455-6677-8899-aabbccddeeff".
// The first three groups are stored little-endian: 33 22 11 00 55 44 77 66 88 …
class GUID {
public:
    static constexpr int N = 16;
    using Bytes = std::array<uint8_t, N>;
    static constexpr Bytes k_invalidBytes{};

    GUID() = default;  // all zero
    explicit GUID(std::string_view s) { Set(s); }
    explicit GUID(const Bytes& bytes) : m_bytes(bytes) {}
    static GUID New() { return {}; }
    static GUID Generate();  // a new random one

    // With or without hyphens, braces or brackets; an empty text gives zeros. Throws std::invalid_argument.
    void Set(std::string_view s);
    void Set(const Bytes& bytes) { m_bytes = bytes; }
    std::string ToString() const;
    const Bytes& ToByteArray() const { return m_bytes; }
    bool IsValid() const { return m_bytes != k_invalidBytes; }
    int CompareTo(const GUID& other) const { return m_bytes < other.m_bytes ? -1 : m_bytes == other.m_bytes ? 0 : 1; }
    auto operator<=>(const GUID&) const = default;

private:
    Bytes m_bytes{};
};

template <>
struct TextForm<GUID> {
    static std::string Format(const GUID& guid) { return guid.ToString(); }
    static GUID Parse(std::string_view text) { return GUID(text); }
};
template <>
struct std::hash<GUID> {
    size_t operator()(const GUID& guid) const {
        const auto& bytes = guid.ToByteArray();
        return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    }
};

// Keeps the text and reads it on first use.
class SerializableGuid {
public:
    SerializableGuid() = default;
    SerializableGuid(const GUID& guid) { SetGuid(guid); }

    const GUID& Guid() const;
    void SetGuid(const GUID& guid);
    operator GUID() const { return Guid(); }
    bool IsInitialized() const { return m_isInitialized; }
    std::string ToString() const { return Guid().ToString(); }
    bool operator==(const SerializableGuid& other) const { return m_guid == other.m_guid; }
    bool operator==(const GUID& other) const { return m_guid == other; }

    std::string m_guidString;
    FIELDS(m_guidString)

private:
    mutable GUID m_guid;
    mutable bool m_isInitialized = false;
};
