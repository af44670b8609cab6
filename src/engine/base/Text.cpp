/*
 * Decodes and encodes UTF-8 and builds the measuring, cutting, case changing and comparing of
 * texts on that. These mostly share one loop: NextCharacter reads a character and moves the index
 * on by at least one byte, until the end of the text. Case and letter tests use the C library with
 * a locale object of their own, so the locale set for the process has no effect on them. The
 * functions that return a string_view return a part of the caller's text, which must outlive it.
 */
#include "engine/base/Text.h"

#include <clocale>
#include <cwctype>

// The index first moves by one byte, and by the rest only once the whole sequence has proved
// valid. A broken sequence thus costs one byte, and reading goes on with the next.
char32_t NextCharacter(std::string_view text, size_t& at) {
    constexpr char32_t k_broken = 0xFFFD;
    const auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
    const unsigned char first = byte(at++);
    if (first < 0x80) return first;

    const size_t more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    // 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could only begin an overlong form, and
    // what follows 0xF4 lies beyond U+10FFFF. The length is tested here so that the loop below
    // stays inside the text.
    if (first < 0xC2 || first > 0xF4 || at + more > text.size()) return k_broken;
    // Keeps the payload of the first byte: five bits with one byte to follow, four with two, three
    // with three. For C3 A9 that is 3, then 3 << 6 | 0x29 = 0xE9, the letter é.
    char32_t character = first & (0x3F >> more);
    for (size_t i = 0; i < more; ++i) {
        if ((byte(at + i) & 0xC0) != 0x80) return k_broken;
        character = character << 6 | (byte(at + i) & 0x3F);
    }
    // The least character that needs so many further bytes. E0 80 80 would decode to 0, which is
    // below 0x800, and so counts as broken.
    constexpr char32_t k_least[] = {0, 0x80, 0x800, 0x10000};
    const bool surrogate = character >= 0xD800 && character < 0xE000;
    if (character < k_least[more] || character > 0x10FFFF || surrogate) return k_broken;
    at += more;
    return character;
}

// Doesn't check the character: a surrogate or a number above U+10FFFF must be replaced before.
// U+20AC takes the third branch and gives E2 82 AC.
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

// Finds the width and byte order from the mark, then joins the bytes to units and the units to
// characters. After a UTF-8 mark, or with no mark at all, the bytes are returned unchecked.
std::string FromUnicode(std::string_view bytes) {
    using namespace std::string_view_literals;
    // Removes the mark when the bytes begin with it. The marks are string_view literals because
    // some contain zero bytes, at which a C string would end.
    const auto take = [&](std::string_view mark) {
        if (!bytes.starts_with(mark)) return false;
        bytes.remove_prefix(mark.size());
        return true;
    };
    if (take("\xEF\xBB\xBF"sv)) return std::string(bytes);
    bool isLittle = take("\xFF\xFE\0\0"sv);  // before the shorter mark that it begins with
    size_t width = isLittle || take("\0\0\xFE\xFF"sv) ? 4 : 0;
    if (width == 0) {
        isLittle = take("\xFF\xFE"sv);
        if (!isLittle && !take("\xFE\xFF"sv)) return std::string(bytes);
        width = 2;
    }

    constexpr char32_t k_broken = 0xFFFD;
    const auto unit = [&](size_t at) {
        char32_t bits = 0;
        for (size_t i = 0; i < width; ++i) {
            // Goes from the highest byte to the lowest: in little-endian UTF-16 the bytes 3D D8
            // give 0xD83D.
            bits = bits << 8 | static_cast<unsigned char>(bytes[at + (isLittle ? width - 1 - i : i)]);
        }
        return bits;
    };
    std::string text;
    size_t at = 0;
    for (; at + width <= bytes.size(); at += width) {
        char32_t character = unit(at);
        if (width == 2 && character >= 0xD800 && character < 0xDC00 && at + 4 <= bytes.size()) {
            const char32_t low = unit(at + 2);
            if (low >= 0xDC00 && low < 0xE000) {
                // Each half of a pair carries ten bits: D83D DE00 gives 0x10000 + 0xF400 + 0x200 =
                // U+1F600.
                character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
                at += 2;
            }
        }
        // A surrogate that is left here had no partner.
        const bool isBroken = character > 0x10FFFF || (character >= 0xD800 && character < 0xE000);
        AppendCharacter(text, isBroken ? k_broken : character);
    }
    // Bytes at the end that don't fill a unit become one broken character.
    if (at < bytes.size()) AppendCharacter(text, k_broken);
    return text;
}

std::string_view Trim(std::string_view text) {
    constexpr std::string_view k_blanks = " \t\n\v\f\r";
    const size_t first = text.find_first_not_of(k_blanks);
    // A text of blanks only gives an empty view.
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(k_blanks) - first + 1);
}

namespace {

// The C library knows all of Unicode in this locale, which is always there on
// Debian. Elsewhere only ASCII changes case.
locale_t Unicode() {
    // Made once and kept for the whole run.
    static const locale_t locale = [] {
        const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
        return unicode ? unicode : newlocale(LC_CTYPE_MASK, "C", nullptr);
    }();
    return locale;
}

// The plain letters of U+00C0 to U+017F, Western and Central Europe's.
constexpr std::string_view k_plainLetters =
    "AAAAAAACEEEEIIIIDNOOOOO\xD7OUUUUYTsaaaaaaaceeeeiiiidnooooo\xF7ouuuuyty"
    "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlLlLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTt"
    "UuUuUuUuUuUuWwYyYZzZzZzs";
// KeyOf uses a character's distance from U+00C0 as the index, so each one needs exactly one byte
// here. The signs × and ÷ only hold their places.
static_assert(k_plainLetters.size() == 0x180 - 0xC0);

// Two characters compare by kind first and by letter only within the same kind.
struct SortKey {
    int kind;  // end of text, sign, digit, letter
    char32_t letter;
};

// Strips the accent, then the case, so É, é and E all become e. Digits stay single characters:
// "10" comes before "2".
SortKey KeyOf(char32_t c) {
    if (c >= 0xC0 && c < 0x180 && c != 0xD7 && c != 0xF7) c = static_cast<unsigned char>(k_plainLetters[c - 0xC0]);
    const int kind = c >= '0' && c <= '9' ? 2 : IsLetterOrDigit(c) ? 3 : 1;
    return {kind, kind == 3 ? towlower_l(static_cast<wint_t>(c), Unicode()) : c};
}

}  // namespace

size_t Utf16Length(std::string_view text) {
    size_t units = 0;
    // Characters from U+10000 on take a surrogate pair in UTF-16.
    for (size_t at = 0; at < text.size();) units += NextCharacter(text, at) >= 0x10000 ? 2 : 1;
    return units;
}

std::string_view CutToUtf16(std::string_view text, size_t units) {
    for (size_t at = 0; at < text.size();) {
        const size_t start = at;
        const size_t needed = NextCharacter(text, at) >= 0x10000 ? 2 : 1;
        // Stops before the character that no longer fits: an emoji with one unit left is dropped
        // whole.
        if (needed > units) return text.substr(0, start);
        units -= needed;
    }
    return text;
}

std::string_view CutToBytes(std::string_view text, size_t bytes) {
    if (text.size() <= bytes) return text;
    // The byte at `end` is the first to be cut off. While it continues a character, the cut moves
    // back to where that character begins: "é" cut to one byte gives an empty text. The limit on
    // the steps matters for broken text made of such bytes alone.
    size_t end = bytes;
    while (end > 0 && bytes - end < 4 && (text[end] & 0xC0) == 0x80) --end;
    return text.substr(0, end);
}

bool IsLetterOrDigit(char32_t c) { return iswalnum_l(static_cast<wint_t>(c), Unicode()) != 0; }

std::string UpperCase(std::string_view text) {
    std::string upper;
    upper.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        const char32_t character = NextCharacter(text, at);
        // towupper maps one character to one, which can't give the two letters, so the text may
        // get longer in characters.
        if (character == U'ß')
            upper += "SS";
        else
            AppendCharacter(upper, static_cast<char32_t>(towupper_l(static_cast<wint_t>(character), Unicode())));
    }
    return upper;
}

std::string LowerCase(std::string_view text) {
    std::string lower;
    lower.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        AppendCharacter(lower,
                        static_cast<char32_t>(towlower_l(static_cast<wint_t>(NextCharacter(text, at)), Unicode())));
    }
    return lower;
}

// Only case is ignored: "é" and "e" differ, and so do "ß" and "SS".
bool EqualIgnoringCase(std::string_view a, std::string_view b) { return LowerCase(a) == LowerCase(b); }

// Walks both texts together. The first difference in kind or plain letter decides at once; a
// difference in accent or case is only noted in `tie` and counts if the texts end together.
int CompareAsPeopleDo(std::string_view a, std::string_view b) {
    int tie = 0;  // the first difference in accent or case
    for (size_t atA = 0, atB = 0; atA < a.size() || atB < b.size();) {
        // A text that is the beginning of the other comes first, whatever `tie` says: "Ab" before
        // "abc".
        if (atA == a.size()) return -1;
        if (atB == b.size()) return 1;
        const char32_t characterA = NextCharacter(a, atA);
        const char32_t characterB = NextCharacter(b, atB);
        if (characterA == characterB) continue;
        const SortKey keyA = KeyOf(characterA);
        const SortKey keyB = KeyOf(characterB);
        if (keyA.kind != keyB.kind) return keyA.kind < keyB.kind ? -1 : 1;
        if (keyA.letter != keyB.letter) return keyA.letter < keyB.letter ? -1 : 1;
        if (tie != 0) continue;
        const bool accentA = characterA >= 0x80;
        const bool accentB = characterB >= 0x80;
        // Without accent comes first: "cote" before "coté".
        if (accentA != accentB)
            tie = accentA ? 1 : -1;
        else
            tie = characterA > characterB ? -1 : 1;  // small letters first
    }
    return tie;
}
