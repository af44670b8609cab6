#include "engine/base/Text.h"

char32_t NextCharacter(std::string_view text, size_t& at) {
    constexpr char32_t k_broken = 0xFFFD;
    const auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
    const unsigned char first = byte(at++);
    if (first < 0x80) return first;

    const size_t more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    if (first < 0xC2 || first > 0xF4 || at + more > text.size()) return k_broken;
    char32_t character = first & (0x3F >> more);
    for (size_t i = 0; i < more; ++i) {
        if ((byte(at + i) & 0xC0) != 0x80) return k_broken;
        character = character << 6 | (byte(at + i) & 0x3F);
    }
    constexpr char32_t k_least[] = {0, 0x80, 0x800, 0x10000};
    const bool surrogate = character >= 0xD800 && character < 0xE000;
    if (character < k_least[more] || character > 0x10FFFF || surrogate) return k_broken;
    at += more;
    return character;
}

void AppendCharacter(std::string& text, char32_t c) {
    const auto add = [&](char32_t bits) { text += static_cast<char>(bits); };
    if (c < 0x80) {
        add(c);
    } else if (c < 0x800) {
        add(0xC0 | c >> 6);
        add(0x80 | (c & 0x3F));
    } else if (c < 0x10000) {
        add(0xE0 | c >> 12);
        add(0x80 | (c >> 6 & 0x3F));
        add(0x80 | (c & 0x3F));
    } else {
        add(0xF0 | c >> 18);
        add(0x80 | (c >> 12 & 0x3F));
        add(0x80 | (c >> 6 & 0x3F));
        add(0x80 | (c & 0x3F));
    }
}

std::string UpperCase(std::string_view text) {
    const auto raise = [](char32_t c) -> char32_t {
        if ((c >= 'a' && c <= 'z') || (c >= 0xE0 && c <= 0xFE && c != 0xF7)) return c - 32;
        if (c == 0xFF) return 0x178;
        if ((c >= 0x139 && c <= 0x148) || (c >= 0x179 && c <= 0x17E)) return c % 2 ? c : c - 1;
        if (c >= 0x100 && c <= 0x177 && c != 0x131 && c != 0x138) return c & ~char32_t(1);
        if (c == 0x131) return 'I';
        if (c >= 0x3B1 && c <= 0x3C9 && c != 0x3C2) return c - 32;
        if (c == 0x3C2) return 0x3A3;
        if (c == 0x3AC) return 0x386;
        if (c >= 0x3AD && c <= 0x3AF) return c - 37;
        if (c == 0x3CC) return 0x38C;
        if (c == 0x3CD || c == 0x3CE) return c - 63;
        if (c >= 0x430 && c <= 0x44F) return c - 32;
        if (c >= 0x450 && c <= 0x45F) return c - 80;
        if (c >= 0x460 && c <= 0x52F && !(c >= 0x482 && c <= 0x48B) && !(c >= 0x4C0 && c <= 0x4CF)) return c & ~char32_t(1);
        return c;
    };
    std::string upper;
    upper.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        const char32_t character = NextCharacter(text, at);
        if (character == 0xDF) upper += "SS";
        else AppendCharacter(upper, raise(character));
    }
    return upper;
}
