/*
 * Converts between tick counts, calendar fields, Unix seconds and local time. Dates are worked out
 * in whole days since 0001-01-01, and the time of day is the remainder within a day. The zone
 * conversions ask TheClock for the offset, so a replaced clock changes their results.
 */
#include "engine/base/DateTime.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/Clock.h"
#include "engine/base/TextForms.h"
#include "engine/base/Types.h"

namespace {

constexpr int64_t k_ticksPerDay = TimeSpan::k_ticksPerSecond * 86400;
// This is the first tick outside the calendar, so the last valid one is one less.
constexpr int64_t k_endOfTime = 3'652'059 * k_ticksPerDay;  // 10000-01-01

bool IsLeap(int year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }

int DaysIn(int month, int year) {
    static constexpr int k_days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    return k_days[month - 1] + (month == 2 && IsLeap(year));
}

int64_t DaysBeforeYear(int year) {
    // Full years count 365 days each plus their leap days. For 1970 that is 1969 * 365 + 492 - 19
    // + 4 = 719162, the day count in k_unixEpoch.
    const int64_t past = year - 1;
    return past * 365 + past / 4 - past / 100 + past / 400;
}

// No zone's offset leads out of the calendar.
int64_t Within(int64_t ticks) { return std::clamp<int64_t>(ticks, 0, k_endOfTime - 1); }

}  // namespace

bool DateTime::Fields::AreValid() const {
    // The month must be tested before DaysIn, which uses it as an index into its table.
    return year >= 1 && year <= 9999 && month >= 1 && month <= 12 && day >= 1 && day <= DaysIn(month, year) &&
           hour >= 0 && hour < 24 && minute >= 0 && minute < 60 && second >= 0 && second < 60 && fraction >= 0 &&
           fraction < TimeSpan::k_ticksPerSecond;
}

DateTime DateTime::From(const Fields& fields, Kind kind) {
    if (!fields.AreValid()) throw std::out_of_range("no such date or time");
    int64_t days = DaysBeforeYear(fields.year) + fields.day - 1;
    for (int month = 1; month < fields.month; ++month) days += DaysIn(month, fields.year);
    const int64_t seconds = (fields.hour * 60 + fields.minute) * 60 + fields.second;
    return {days * k_ticksPerDay + seconds * TimeSpan::k_ticksPerSecond + fields.fraction, kind};
}

DateTime DateTime::FromUnixSeconds(double seconds) {
    const double ticks = seconds * static_cast<double>(TimeSpan::k_ticksPerSecond);
    // The negated test refuses NaN as well, and it has to come before the cast, which is undefined
    // for values an int64_t can't hold.
    if (!(ticks >= -static_cast<double>(k_unixEpoch) && ticks < static_cast<double>(k_endOfTime - k_unixEpoch))) {
        throw std::out_of_range("a time outside the years 1 to 9999");
    }
    return {static_cast<int64_t>(ticks) + k_unixEpoch, Kind::Utc};
}

DateTime::Fields DateTime::ToFields() const {
    const int64_t days = ticks / k_ticksPerDay;
    const int64_t inDay = ticks % k_ticksPerDay;
    Fields fields;
    // 400 years have 146,097 days, so this is an estimate by the mean year. Day 365 gives 146000 /
    // 146097 = 0 and so year 1, which the second loop raises to 2.
    fields.year = static_cast<int>(days * 400 / 146'097) + 1;  // may be one off
    while (DaysBeforeYear(fields.year) > days) --fields.year;
    while (DaysBeforeYear(fields.year + 1) <= days) ++fields.year;
    // Starts as the day of the year, from which the loop takes whole months. In 2026, day 60
    // becomes 29 in February and then 1 in March.
    fields.day = static_cast<int>(days - DaysBeforeYear(fields.year)) + 1;
    while (fields.day > DaysIn(fields.month, fields.year)) fields.day -= DaysIn(fields.month++, fields.year);
    const int seconds = static_cast<int>(inDay / TimeSpan::k_ticksPerSecond);
    fields.hour = seconds / 3600;
    fields.minute = seconds / 60 % 60;
    fields.second = seconds % 60;
    fields.fraction = static_cast<int>(inDay % TimeSpan::k_ticksPerSecond);
    return fields;
}

double DateTime::ToUnixSeconds() const {
    return static_cast<double>(ToUtc().ticks - k_unixEpoch) / static_cast<double>(TimeSpan::k_ticksPerSecond);
}

DateTime DateTime::ToUtc() const {
    if (kind == Kind::Utc) return *this;
    const Clock& clock = TheClock();
    // The offset belongs to the UTC time, which isn't known yet: the second guess is right but for the
    // hour that the end of summer time repeats.
    const DateTime guess{ticks - clock.ZoneOffset({ticks, Kind::Utc}).ticks, Kind::Utc};
    // Say the offset falls from +2 to +1 hours at 01:00 UTC. For local 01:30 the first guess uses
    // +1 and gives 00:30 UTC; there the offset is still +2, so the result is 23:30 the day before,
    // which is right.
    return {Within(ticks - clock.ZoneOffset(guess).ticks), Kind::Utc};
}

DateTime DateTime::ToLocal() const {
    if (kind == Kind::Local) return *this;
    // Near the ends of the calendar the result is clamped: tick 0 in a zone behind UTC stays 0
    // instead of turning negative.
    return {Within(ticks + TheClock().ZoneOffset({ticks, Kind::Utc}).ticks), Kind::Local};
}

// Tick 0 falls on a Monday, hence the 1. For 1970-01-01, 719163 % 7 is 4, a Thursday.
int DateTime::DayOfWeek() const { return static_cast<int>((ticks / k_ticksPerDay + 1) % 7); }
DateTime DateTime::Date() const { return {ticks - ticks % k_ticksPerDay, kind}; }
bool DateTime::IsInRange() const { return ticks >= 0 && ticks < k_endOfTime; }

std::string TextForm<DateTime>::Format(const DateTime& time) { return FormatIsoDate(time); }

DateTime TextForm<DateTime>::Parse(std::string_view text) {
    // Empty text is no error but gives the unset time.
    if (text.empty()) return {};
    if (const auto iso = ParseIsoDate(text)) return *iso;
    if (const auto date = ParseDate(text)) return *date;
    throw TypeError("expected a date, found \"" + std::string(text) + "\"");
}

Value TextForm<DateTime>::Read(const DateTime& time) { return time; }

DateTime TextForm<DateTime>::Write(const Value& value) {
    if (value.GetKind() == Value::Kind::DateTime) return value.AsDateTime();
    if (const std::string* text = value.Text()) return Parse(*text);
    throw TypeError("expected a date");
}
