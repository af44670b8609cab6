#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

class Value;
template <class T>
struct TextForm;

// A length of time in ticks of 100 ns. Days, Hours, Minutes and Seconds are
// its whole parts (hours 0 to 23), the Total… ones the whole length.
struct TimeSpan {
    static constexpr int64_t k_ticksPerSecond = 10'000'000;

    int64_t ticks = 0;

    static constexpr TimeSpan FromSeconds(double seconds) {
        return {static_cast<int64_t>(seconds * static_cast<double>(k_ticksPerSecond))};
    }
    static constexpr TimeSpan FromHours(double hours) { return FromSeconds(hours * 3600); }
    static constexpr TimeSpan FromDays(double days) { return FromSeconds(days * 86400); }
    constexpr int Days() const { return static_cast<int>(ticks / (k_ticksPerSecond * 86400)); }
    constexpr int Hours() const { return static_cast<int>(ticks / (k_ticksPerSecond * 3600) % 24); }
    constexpr int Minutes() const { return static_cast<int>(ticks / (k_ticksPerSecond * 60) % 60); }
    constexpr int Seconds() const { return static_cast<int>(ticks / k_ticksPerSecond % 60); }
    constexpr double TotalSeconds() const { return static_cast<double>(ticks) / static_cast<double>(k_ticksPerSecond); }
    constexpr double TotalMinutes() const { return TotalSeconds() / 60; }
    constexpr double TotalHours() const { return TotalSeconds() / 3600; }
    constexpr double TotalDays() const { return TotalSeconds() / 86400; }
    auto operator<=>(const TimeSpan&) const = default;
};

// Ticks of 100 ns since 0001-01-01 00:00 in the Gregorian calendar. The kind
// says whose clock wrote it; comparing and subtracting ignore it. The default,
// tick 0, means "unset".
struct DateTime {
    enum class Kind : uint8_t { Unspecified, Utc, Local };
    static constexpr int64_t k_unixEpoch = TimeSpan::k_ticksPerSecond * 86400 * 719'162;  // 1970-01-01

    int64_t ticks = 0;
    Kind kind = Kind::Unspecified;

    struct Fields {
        int year = 1, month = 1, day = 1, hour = 0, minute = 0, second = 0;
        int fraction = 0;       // ticks within the second
        bool AreValid() const;  // a day of the calendar within years 1 to 9999, a time of the day
    };
    static DateTime From(const Fields& fields, Kind kind = Kind::Unspecified);  // the fields must be valid
    static DateTime FromUnixSeconds(double seconds);  // UTC; throws std::out_of_range outside years 1 to 9999
    Fields ToFields() const;
    double ToUnixSeconds() const;
    // By the clock's time zone. An unspecified time counts as local in ToUtc, as UTC in ToLocal.
    DateTime ToUtc() const;
    DateTime ToLocal() const;
    int DayOfWeek() const;  // 0 = Sunday
    DateTime Date() const;  // midnight of the same day

    bool IsSet() const { return ticks != 0; }
    bool IsInRange() const;  // within years 1 to 9999

    friend bool operator==(const DateTime& a, const DateTime& b) { return a.ticks == b.ticks; }
    friend auto operator<=>(const DateTime& a, const DateTime& b) { return a.ticks <=> b.ticks; }
    friend DateTime operator+(DateTime time, TimeSpan span) { return {time.ticks + span.ticks, time.kind}; }
    friend DateTime operator-(DateTime time, TimeSpan span) { return {time.ticks - span.ticks, time.kind}; }
    friend TimeSpan operator-(DateTime a, DateTime b) { return {a.ticks - b.ticks}; }
};

template <>
struct TextForm<DateTime> {  // ISO in files; people's form is read too
    static std::string Format(const DateTime& time);
    static DateTime Parse(std::string_view text);
    static Value Read(const DateTime& time);
    static DateTime Write(const Value& value);
};
