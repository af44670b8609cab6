/*
 * Writes numbers, dates and spans as text and reads them back, the same in every locale.
 * FormatNumber picks FormatByLetter or FormatByDigits; both turn the value into a Decimal, round
 * its digits and copy them out one at a time, while FormatFloat and FormatDouble write the
 * shortest text that reads back as the same value. The date parsers take pieces from a DateReader
 * and test its `ok` before they use the result. Parsers give nullopt for text that doesn't fit;
 * number formatters fall back to the value's plain text, and FormatText to its pattern.
 */
#include "engine/base/TextForms.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/base/Clock.h"
#include "engine/base/Text.h"
#include "engine/base/Value.h"

namespace {

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// A number as decimal digits: 0.DIGITS x 10^point. Rounding these instead of
// the binary value gives what people expect: 2.675 becomes 2.68.
struct Decimal {
    bool negative = false;
    std::string digits;
    // Digits "12345" with point 3 are 123.45, and "5" with point -1 is 0.05. Zero has no digits
    // and point 0.
    int point = 0;

    // Rounds halves away from zero. 9.996 to two decimals keeps "999", carries through all the
    // nines to "000", and gets a 1 in front with the point moved: "1000" with point 2, or 10.00.
    void Round(int decimals) {
        const int keep = point + decimals;
        // Nothing to cut; DigitAt supplies the missing zeros.
        if (keep >= static_cast<int>(digits.size())) return;
        // Even the first digit lies beyond the place after the last one kept, so nothing can round
        // up: 0.004 to one decimal is 0. With `keep` at 0 it still can: 0.06 becomes 0.1.
        if (keep < 0) {
            digits.clear();
        } else {
            const bool up = digits[static_cast<size_t>(keep)] >= '5';
            digits.resize(static_cast<size_t>(keep));
            if (up) {
                size_t i = digits.size();
                while (i > 0 && digits[i - 1] == '9') digits[--i] = '0';
                if (i > 0) {
                    ++digits[i - 1];
                } else {
                    digits.insert(digits.begin(), '1');
                    ++point;
                }
            }
        }
        // Holds for empty digits as well, so whatever rounds to nothing ends in the one form of
        // zero.
        if (digits.find_first_not_of('0') == digits.npos) {
            digits.clear();
            point = 0;
            negative = false;  // never "-0.00"
        }
    }
    // Places outside the stored digits read as 0. In 123.45, -3 gives '1' and 1 gives '5'.
    char DigitAt(int position) const {  // 0 is the first after the point, -1 the one before it
        const int i = point + position;
        return i >= 0 && i < static_cast<int>(digits.size()) ? digits[static_cast<size_t>(i)] : '0';
    }
    // Writes the digits before the point, with zeros in front up to `atLeast`. With `atLeast` 0 a
    // number below 1 gives an empty text.
    std::string Whole(int atLeast, bool grouped) const {
        std::string text;
        for (int place = std::max(point, atLeast); place > 0; --place) {
            text += DigitAt(-place);
            // A comma follows the places 4, 7, 10 and so on, counted from the point: 1,234,567.
            if (grouped && place > 1 && place % 3 == 1) text += ',';
        }
        return text;
    }
};

// The value must be finite, which FormatNumber checks. It must also come in its own type: to_chars
// finds the fewest digits for that type, and 0.1f widened to double would bring
// 0.10000000149011612.
template <class Float>
Decimal DecimalOf(Float value) {
    char buffer[32];
    const auto end = std::to_chars(buffer, buffer + sizeof buffer, std::abs(value), std::chars_format::scientific).ptr;
    const std::string_view text(buffer, static_cast<size_t>(end - buffer));  // "1.2345e+02"
    const size_t e = text.find('e');
    Decimal decimal{std::signbit(value) && value != 0, {}, 0};
    for (const char c : text.substr(0, e)) {
        if (c != '.') decimal.digits += c;
    }
    // from_chars refuses a plus sign but reads a minus.
    const std::string_view exponent = text.substr(text[e + 1] == '+' ? e + 2 : e + 1);
    std::from_chars(exponent.data(), exponent.data() + exponent.size(), decimal.point);
    // Scientific form has one digit before the point, Decimal none: 1.2345e+02 becomes "12345"
    // with point 3.
    ++decimal.point;
    if (value == 0) decimal = {};
    return decimal;
}

Decimal DecimalOf(const Value& number) {
    if (number.GetKind() == Value::Kind::Float) return DecimalOf(number.AsFloat());
    if (number.GetKind() == Value::Kind::Double) return DecimalOf(number.AsDouble());
    // The sign is cut from the text instead of negating the number, which would overflow for the
    // lowest int64_t.
    const std::string text = std::to_string(number.AsInt64());
    Decimal decimal{text[0] == '-', text.substr(text[0] == '-'), 0};
    decimal.point = static_cast<int>(decimal.digits.size());
    if (decimal.digits == "0") decimal = {};
    return decimal;
}

template <class Float>
std::string Shortest(Float value) {
    if (std::isnan(value)) return "NaN";
    if (std::isinf(value)) return value > 0 ? "Infinity" : "-Infinity";
    // Catches negative zero too, which would otherwise be written "-0".
    if (value == 0) return "0";
    // Outside these limits fixed notation grows long, up to hundreds of digits for a double, and
    // wouldn't fit the buffer.
    const bool plain = std::abs(value) >= Float(1e-5) && std::abs(value) < Float(1e15);
    char buffer[48];
    const auto format = plain ? std::chars_format::fixed : std::chars_format::scientific;
    std::string text(buffer, std::to_chars(buffer, buffer + sizeof buffer, value, format).ptr);
    if (!plain) text[text.find('e')] = 'E';
    return text;
}

// "D4", "X8", "F2", "n0". None when the letter doesn't fit the number.
std::optional<std::string> FormatByLetter(const Value& number, char letter, int digits) {
    const bool whole = number.GetKind() == Value::Kind::Int32 || number.GetKind() == Value::Kind::Int64;
    switch (letter) {
        case 'D':
        case 'd': {
            if (!whole) return std::nullopt;
            const Decimal decimal = DecimalOf(number);
            // Without a count `digits` is -1, and one digit is still asked for, so that 0 gives
            // "0". "D4" turns -42 into "-0042".
            return (decimal.negative ? "-" : "") + decimal.Whole(std::max(digits, 1), false);
        }
        case 'X':
        case 'x': {
            if (!whole) return std::nullopt;
            // An Int32 is widened without its sign, so -1 gives eight f's and not sixteen. Sixteen
            // is the most that can come, the size of the buffer.
            const uint64_t bits = number.GetKind() == Value::Kind::Int32 ? static_cast<uint32_t>(number.AsInt())
                                                                         : static_cast<uint64_t>(number.AsInt64());
            char buffer[16];
            std::string text(buffer, std::to_chars(buffer, buffer + sizeof buffer, bits, 16).ptr);
            if (letter == 'X') {
                for (char& c : text) c = static_cast<char>(c >= 'a' ? c - 32 : c);
            }
            // Pads with zeros and never cuts: "X2" of 4096 is "1000".
            return std::string(static_cast<size_t>(std::max(0, digits - static_cast<int>(text.size()))), '0') + text;
        }
        case 'F':
        case 'f':
        case 'N':
        case 'n': {
            if (digits < 0) digits = 2;
            Decimal decimal = DecimalOf(number);
            // Must come before the sign is read, since rounding to zero removes it: -0.001 as "F2"
            // is "0.00".
            decimal.Round(digits);
            std::string text = (decimal.negative ? "-" : "") + decimal.Whole(1, letter == 'N' || letter == 'n');
            if (digits > 0) text += '.';
            for (int i = 0; i < digits; ++i) text += decimal.DigitAt(i);
            return text;
        }
        default: return std::nullopt;
    }
}

// "0.00", "#.#", "0,0": a 0 always shows its digit, a # only one that counts,
// a comma between them groups thousands. Other text around the digits is copied.
std::optional<std::string> FormatByDigits(const Value& number, std::string_view pattern) {
    // Splits the pattern into text before, the mask from the first to the last of these signs, and
    // text after. A full stop in the text behind the digits thus stretches the mask over that
    // text, and the next check refuses it.
    const size_t first = pattern.find_first_of("0#.");
    if (first == pattern.npos) return std::nullopt;
    const size_t last = pattern.find_last_of("0#.");
    const std::string_view mask = pattern.substr(first, last - first + 1);
    if (mask.find_first_not_of("0#.,") != mask.npos) return std::nullopt;
    const size_t point = std::min(mask.find('.'), mask.size());
    const std::string_view whole = mask.substr(0, point);
    const std::string_view fraction = point < mask.size() ? mask.substr(point + 1) : std::string_view();
    if (fraction.find_first_not_of("0#") != fraction.npos) return std::nullopt;

    // Counts the places from the first 0 to the point, a # among them included: "#,##0" asks for
    // one digit, "0,000" for four.
    const size_t firstZero = whole.find('0');
    const int atLeast =
        firstZero == whole.npos
            ? 0
            : static_cast<int>(std::ranges::count_if(whole.substr(firstZero), [](char c) { return c != ','; }));
    const size_t lastZero = fraction.rfind('0');

    Decimal decimal = DecimalOf(number);
    // Each sign after the point, 0 or #, is one decimal.
    decimal.Round(static_cast<int>(fraction.size()));
    std::string digits;
    for (size_t i = 0; i < fraction.size(); ++i) digits += decimal.DigitAt(static_cast<int>(i));
    // Zeros at the end go as far back as the last 0 in the pattern: with "0.0#", 1.5 stays "1.5"
    // and 2 gives "2.0".
    const size_t needed = lastZero == fraction.npos ? 0 : lastZero + 1;
    while (digits.size() > needed && digits.back() == '0') digits.pop_back();

    // The minus goes before the copied text: "$0" turns -5 into "-$5".
    std::string text(decimal.negative ? "-" : "");
    text += pattern.substr(0, first);
    // With "#.#" nothing stands before the point of a number below 1: 0.5 gives ".5".
    text += decimal.Whole(atLeast, whole.find(',') != whole.npos);
    // The point goes too when no decimals are left: "0.##" turns 2 into "2".
    if (!digits.empty()) text += '.' + digits;
    text += pattern.substr(last + 1);
    return text;
}

// Longer numbers are not cut. The number should not be negative, as the zeros would go before its
// minus sign.
void AddPadded(std::string& text, int number, int digits) {
    const std::string plain = std::to_string(number);
    text.append(static_cast<size_t>(std::max(0, digits - static_cast<int>(plain.size()))), '0');
    text += plain;
}

// Reads dates piece by piece; once a piece doesn't fit, `ok` stays false.
struct DateReader {
    // What is still unread, a view into the caller's text.
    std::string_view rest;
    bool ok = true;

    // Takes up to `atMost` digits and leaves the rest for the next piece. With too few it still
    // returns a number, which means nothing, so `ok` has to be tested before the fields are used.
    int Number(size_t atLeast, size_t atMost) {
        size_t length = 0;
        int number = 0;
        while (length < rest.size() && length < atMost && IsDigit(rest[length]))
            number = number * 10 + (rest[length++] - '0');
        ok = ok && length >= atLeast;
        rest.remove_prefix(length);
        return number;
    }
    // For optional signs: a missing one leaves `ok` alone, where Expect clears it.
    bool Skip(char c) {
        if (rest.empty() || rest[0] != c) return false;
        rest.remove_prefix(1);
        return true;
    }
    void Expect(char c) { ok = Skip(c) && ok; }
    // The first digit is worth 1,000,000 ticks, so "5" gives 5,000,000, half a second. After seven
    // digits `unit` is 0 and further ones add nothing.
    int Fraction() {  // as ticks; digits beyond the seventh are dropped
        int ticks = 0;
        int unit = 1'000'000;
        ok = ok && !rest.empty() && IsDigit(rest[0]);
        for (; !rest.empty() && IsDigit(rest[0]); rest.remove_prefix(1), unit /= 10) ticks += (rest[0] - '0') * unit;
        return ticks;
    }
};

// Stops at the seconds: the callers differ in how they write the fraction and the zone.
void AddIsoClock(std::string& text, const DateTime::Fields& fields) {
    AddPadded(text, fields.year, 4);
    text += '-';
    AddPadded(text, fields.month, 2);
    text += '-';
    AddPadded(text, fields.day, 2);
    text += 'T';
    AddPadded(text, fields.hour, 2);
    text += ':';
    AddPadded(text, fields.minute, 2);
    text += ':';
    AddPadded(text, fields.second, 2);
}

// Checks only the shape, so month 13 gets through; each caller must ask AreValid.
DateTime::Fields ReadIsoClock(DateReader& reader) {
    DateTime::Fields fields;
    fields.year = reader.Number(4, 4);
    reader.Expect('-');
    fields.month = reader.Number(2, 2);
    reader.Expect('-');
    fields.day = reader.Number(2, 2);
    reader.Expect('T');
    fields.hour = reader.Number(2, 2);
    reader.Expect(':');
    fields.minute = reader.Number(2, 2);
    reader.Expect(':');
    fields.second = reader.Number(2, 2);
    return fields;
}

}  // namespace

std::optional<bool> ParseBool(std::string_view text) {
    std::string small(Trim(text));
    // Setting this bit makes ASCII capitals small and leaves the digits 0 and 1 as they are.
    for (char& c : small) c = static_cast<char>(c | 32);
    if (small == "true" || small == "1") return true;
    if (small == "false" || small == "0") return false;
    return std::nullopt;
}

std::optional<int64_t> ParseInt64(std::string_view text) {
    text = Trim(text);
    // from_chars knows no plus sign. It is removed only before a digit, so "+-5" is still refused.
    if (text.starts_with('+') && text.size() > 1 && IsDigit(text[1])) text.remove_prefix(1);
    int64_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The whole text has to be used up: "12a" fails, as does a number too large for 64 bits.
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return number;
}

std::optional<double> ParseDouble(std::string_view text) {
    text = Trim(text);
    // The three words are those that FormatDouble writes, in exactly this case.
    if (text == "Infinity") return std::numeric_limits<double>::infinity();
    if (text == "-Infinity") return -std::numeric_limits<double>::infinity();
    if (text == "NaN") return std::numeric_limits<double>::quiet_NaN();
    const size_t start = text.starts_with('+') || text.starts_with('-');
    if (start >= text.size() || !(IsDigit(text[start]) || text[start] == '.')) return std::nullopt;  // "inf", "+-1"
    if (text[0] == '+') text.remove_prefix(1);
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // Numbers outside a double's range, such as 1e999, fail too instead of becoming infinity.
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return number;
}

// Commas may stand only after the first character and before any point or exponent. The size of
// the groups isn't checked: "1,2,3" reads as 123.
std::optional<double> ParseGroupedDouble(std::string_view text) {
    std::string plain(Trim(text));
    const size_t point = std::min(plain.find_first_of(".eE"), plain.size());
    if (plain.starts_with(',') || plain.find(',', point) != plain.npos) return std::nullopt;
    std::erase(plain, ',');
    return ParseDouble(plain);
}

std::string FormatFloat(float value) { return Shortest(value); }
std::string FormatDouble(double value) { return Shortest(value); }

std::string FormatNumber(const Value& number, std::string_view pattern) {
    // Values that are no numbers, infinities and not-a-number stop here, since Decimal can't hold
    // them.
    if (!number.IsNumber() || pattern.empty() || !std::isfinite(number.AsDouble())) return number.AsText();
    const std::string_view digits = pattern.substr(1);
    // One letter with up to two digits is a letter format, which limits the count to 99. Anything
    // else is read as a digit pattern.
    if (((pattern[0] | 32) >= 'a' && (pattern[0] | 32) <= 'z') && digits.size() <= 2 &&
        std::ranges::all_of(digits, IsDigit)) {
        // -1 means that no count was given, and each letter then applies its own default.
        // ParseInt64 can't fail on one or two digits.
        const int count = digits.empty() ? -1 : static_cast<int>(*ParseInt64(digits));
        return FormatByLetter(number, pattern[0], count).value_or(number.AsText());
    }
    return FormatByDigits(number, pattern).value_or(number.AsText());
}

// Copies the pattern and replaces "{0}" or "{0:F2}" by the argument with that index. One bad
// placeholder gives back the whole pattern as it was, not the part done so far.
std::string FormatText(std::string_view pattern, const std::vector<Value>& arguments) {
    std::string text;
    for (size_t i = 0; i < pattern.size(); ++i) {
        const char c = pattern[i];
        if (c != '{' && c != '}') {
            text += c;
            continue;
        }
        // A doubled brace stands for a single one: "{{0}}" gives "{0}" and uses no argument.
        if (i + 1 < pattern.size() && pattern[i + 1] == c) {
            text += c;
            ++i;
            continue;
        }
        // The first closing brace ends the placeholder, so a number format can't contain one.
        const size_t end = pattern.find('}', i);
        if (c == '}' || end == pattern.npos) return std::string(pattern);
        const std::string_view inside = pattern.substr(i + 1, end - i - 1);
        const size_t colon = std::min(inside.find(':'), inside.size());
        const auto index = ParseInt64(inside.substr(0, colon));
        if (!index || *index < 0 || static_cast<size_t>(*index) >= arguments.size()) return std::string(pattern);
        const Value& argument = arguments[static_cast<size_t>(*index)];
        text += colon < inside.size() ? FormatNumber(argument, inside.substr(colon + 1)) : argument.AsText();
        // The loop then steps over the closing brace.
        i = end;
    }
    return text;
}

// Midnight plus seven minutes on 5 March 2024 gives "3/5/2024 12:07:00 AM". The fraction of the
// second and the kind of the time are not written.
std::string FormatDate(DateTime time) {
    const DateTime::Fields fields = time.ToFields();
    std::string text = std::to_string(fields.month) + '/' + std::to_string(fields.day) + '/';
    AddPadded(text, fields.year, 4);
    text += ' ';
    // Hours 0 and 12 both show as 12; the half of the day tells them apart.
    text += std::to_string(fields.hour % 12 == 0 ? 12 : fields.hour % 12) + ':';
    AddPadded(text, fields.minute, 2);
    text += ':';
    AddPadded(text, fields.second, 2);
    return text + (fields.hour < 12 ? " AM" : " PM");
}

// Tries the ISO form first, then month/day/year with an optional time. The time may be an hour
// alone, as in "3/5/2024 5 PM".
std::optional<DateTime> ParseDate(std::string_view text) {
    if (const auto iso = ParseIsoDate(Trim(text))) {
        return iso->kind == DateTime::Kind::Utc ? iso->ToLocal() : iso;  // people read their own clock
    }
    DateReader reader{Trim(text)};
    DateTime::Fields fields;
    fields.month = reader.Number(1, 2);
    reader.Expect('/');
    fields.day = reader.Number(1, 2);
    reader.Expect('/');
    fields.year = reader.Number(4, 4);
    // Blanks after the date are allowed, and with nothing behind them the time keeps the defaults
    // of Fields.
    reader.rest = Trim(reader.rest);
    if (!reader.rest.empty()) {
        fields.hour = reader.Number(1, 2);
        if (reader.Skip(':')) {
            fields.minute = reader.Number(2, 2);
            if (reader.Skip(':')) fields.second = reader.Number(2, 2);
            if (reader.Skip('.')) fields.fraction = reader.Fraction();
        }
        std::string half(Trim(reader.rest));
        // Clearing this bit makes ASCII letters capital, so "pm" is accepted as well.
        for (char& c : half) c = static_cast<char>(c & ~32);
        if (half == "AM" || half == "PM") {
            if (fields.hour < 1 || fields.hour > 12) return std::nullopt;
            // 12 AM becomes 0, 12 PM stays 12 and 5 PM becomes 17.
            fields.hour = fields.hour % 12 + (half == "PM" ? 12 : 0);
        } else if (!half.empty()) {
            return std::nullopt;
        }
    }
    // The first test of `ok`: the fields may hold leftovers of a failed read until here.
    if (!reader.ok || !fields.AreValid()) return std::nullopt;
    return DateTime::From(fields);
}

// Utc times end in Z, Local ones in their offset, and times of neither kind in nothing, which
// ParseIsoDate tells apart again.
std::string FormatIsoDate(DateTime time) {
    const DateTime::Fields fields = time.ToFields();
    std::string text;
    AddIsoClock(text, fields);
    // The fraction isn't zero here, so stripping zeros stops at a digit: 5,000,000 ticks give
    // ".5".
    if (fields.fraction != 0) {
        text += '.';
        AddPadded(text, fields.fraction, 7);
        while (text.back() == '0') text.pop_back();
    }
    if (time.kind == DateTime::Kind::Utc) text += 'Z';
    if (time.kind == DateTime::Kind::Local) {
        // The offset is the local clock less the UTC one. For -210 minutes the sign is written
        // first and the rest is taken without it: "-03:30".
        const int64_t minutes = (time - time.ToUtc()).ticks / TimeSpan::k_ticksPerSecond / 60;
        text += minutes < 0 ? '-' : '+';
        AddPadded(text, static_cast<int>(std::abs(minutes) / 60), 2);
        text += ':';
        AddPadded(text, static_cast<int>(std::abs(minutes) % 60), 2);
    }
    return text;
}

// A text without a zone keeps its clock as read, one with Z becomes Utc, and one with an offset is
// converted to local time.
std::optional<DateTime> ParseIsoDate(std::string_view text) {
    DateReader reader{text};
    DateTime::Fields fields = ReadIsoClock(reader);
    if (reader.Skip('.')) fields.fraction = reader.Fraction();
    if (!reader.ok || !fields.AreValid()) return std::nullopt;
    if (reader.rest.empty()) return DateTime::From(fields);
    if (reader.rest == "Z") return DateTime::From(fields, DateTime::Kind::Utc);

    // What isn't a plus has to be a minus, or `ok` turns false.
    const int sign = reader.Skip('+') ? 1 : -1;
    if (sign < 0) reader.Expect('-');
    const int hours = reader.Number(2, 2);
    reader.Expect(':');
    const int minutes = reader.Number(2, 2);
    if (!reader.ok || !reader.rest.empty() || hours > 14 || minutes > 59) return std::nullopt;
    const TimeSpan offset{sign * (hours * 60 + minutes) * 60 * TimeSpan::k_ticksPerSecond};
    // The clock less its offset is UTC: 12:00+02:00 is 10:00. Near the first or last date this can
    // leave the valid range, so that is tested before converting.
    const DateTime utc = DateTime::From(fields, DateTime::Kind::Utc) - offset;
    if (!utc.IsInRange()) return std::nullopt;
    return utc.ToLocal();
}

// Writes Z whatever the kind of the time and converts nothing, so the caller has to pass the clock
// that is meant.
std::string FormatServerDate(DateTime time) {
    const DateTime::Fields fields = time.ToFields();
    std::string text;
    AddIsoClock(text, fields);
    text += '.';
    // Three decimals are always written, and the rest is cut, not rounded: 1,239,999 ticks give
    // "123".
    AddPadded(text, fields.fraction / 10'000, 3);
    return text + 'Z';
}

// Stricter than ParseIsoDate: exactly three decimals and then Z. The clock is taken as it stands,
// with no kind passed to From.
std::optional<DateTime> ParseServerDate(std::string_view text) {
    DateReader reader{text};
    DateTime::Fields fields = ReadIsoClock(reader);
    reader.Expect('.');
    fields.fraction = reader.Number(3, 3) * 10'000;
    if (!reader.ok || reader.rest != "Z" || !fields.AreValid()) return std::nullopt;
    return DateTime::From(fields);
}

// Writes "-1.02:03:04.5000000": the sign once in front, so each part goes in without its own; days
// only when there are some; and a fraction, if not zero, with all seven digits.
std::string FormatSpan(TimeSpan span) {
    std::string text(span.ticks < 0 ? "-" : "");
    if (span.Days() != 0) text += std::to_string(std::abs(span.Days())) + '.';
    AddPadded(text, std::abs(span.Hours()), 2);
    text += ':';
    AddPadded(text, std::abs(span.Minutes()), 2);
    text += ':';
    AddPadded(text, std::abs(span.Seconds()), 2);
    // The remainder is taken before the sign is dropped, as abs of the lowest int64_t would
    // overflow.
    const int fraction = static_cast<int>(std::abs(span.ticks % TimeSpan::k_ticksPerSecond));
    if (fraction != 0) {
        text += '.';
        AddPadded(text, fraction, 7);
    }
    return text;
}
