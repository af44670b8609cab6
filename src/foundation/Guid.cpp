/*
 * Turns 16 stored bytes into text and back through one table, k_order, so that reading and writing
 * can't disagree about the swapped groups. Generate fills the bytes at random and marks them as
 * such. SerializableGuid puts off the parsing: its text is read when Guid() is first asked, and
 * SetGuid writes both forms together.
 */
#include "foundation/Guid.h"

#include <random>
#include <stdexcept>

namespace {
// Where each byte of the text lies in the record.
constexpr int k_order[GUID::N] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
}  // namespace

GUID GUID::Generate() {
    std::random_device random;
    GUID made;
    for (uint8_t& byte : made.m_bytes) byte = static_cast<uint8_t>(random());
    // Byte 7 is written first in the third group, so that group starts with 4: 0xAB becomes 0x4B.
    // Byte 8 opens the fourth, which starts with 8, 9, a or b.
    made.m_bytes[7] = static_cast<uint8_t>((made.m_bytes[7] & 0x0F) | 0x40);  // says that it is random
    made.m_bytes[8] = static_cast<uint8_t>((made.m_bytes[8] & 0x3F) | 0x80);
    return made;
}

void GUID::Set(std::string_view s) {
    Bytes bytes{};
    if (!s.empty()) {
        const std::string whole(s);
        const auto refuse = [&] { throw std::invalid_argument("'" + whole + "' is no identifier"); };
        if ((s.front() == '{' && s.back() == '}') || (s.front() == '(' && s.back() == ')'))
            s = s.substr(1, s.size() - 2);
        const bool hasHyphens = s.size() == 36;
        // Braces or brackets are taken only around the hyphenated form: 32 bare digits must be the
        // whole text.
        if (!hasHyphens && (s.size() != 32 || s.size() != whole.size())) refuse();
        size_t digit = 0;
        for (size_t i = 0; i < s.size(); ++i) {
            if (hasHyphens && (i == 8 || i == 13 || i == 18 || i == 23)) {
                if (s[i] != '-') refuse();
                continue;
            }
            const char c = s[i];
            const int value = c >= '0' && c <= '9'   ? c - '0'
                              : c >= 'a' && c <= 'f' ? c - 'a' + 10
                              : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                                     : -1;
            if (value < 0) refuse();
            uint8_t& byte = bytes[static_cast<size_t>(k_order[digit / 2])];
            // The high digit comes first: "3f" gives 3, then 3 * 16 + 15 = 63.
            byte = static_cast<uint8_t>(byte * 16 + value);
            ++digit;
        }
    }
    // Stored only now, so a refused text leaves the old value.
    m_bytes = bytes;
}

std::string GUID::ToString() const {
    static constexpr char k_digits[] = "0123456789abcdef";
    std::string text;
    for (int i = 0; i < N; ++i) {
        if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
        const uint8_t byte = m_bytes[static_cast<size_t>(k_order[i])];
        text += k_digits[byte >> 4];
        text += k_digits[byte & 15];
    }
    return text;
}

const GUID& SerializableGuid::Guid() const {
    // An empty text leaves this unset, so one filled in later is still read. If Set throws, the
    // next call tries again.
    if (!m_isInitialized && !m_guidString.empty()) {
        m_guid.Set(m_guidString);
        m_isInitialized = true;
    }
    return m_guid;
}

void SerializableGuid::SetGuid(const GUID& guid) {
    // Equal bytes aren't enough before the first reading: m_guidString may still hold another
    // text, which must be overwritten.
    if (m_isInitialized && m_guid == guid) return;
    m_guid = guid;
    m_guidString = guid.ToString();
    m_isInitialized = true;
}
