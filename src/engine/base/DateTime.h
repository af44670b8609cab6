#pragma once

#include <compare>
#include <cstdint>

// A length of time in ticks of 100 ns. Days, Hours, Minutes and Seconds are
// its whole parts (hours 0 to 23), the Total… ones the whole length.
struct TimeSpan {
    static constexpr int64_t k_ticksPerSecond = 10'000'000;

    int64_t ticks = 0;

    static constexpr TimeSpan FromSeconds(double seconds) {
        return {static_cast<int64_t>(seconds * static_cast<double>(k_ticksPerSecond))};
    }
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

    int64_t ticks = 0;
    Kind kind = Kind::Unspecified;

    struct Fields {
        int year = 1, month = 1, day = 1, hour = 0, minute = 0, second = 0;
        int fraction = 0;  // ticks within the second
    };
    static DateTime From(const Fields& fields, Kind kind = Kind::Unspecified);
    static DateTime FromUnixSeconds(double seconds);  // UTC
    Fields ToFields() const;
    double ToUnixSeconds() const;
    int DayOfWeek() const;  // 0 = Sunday
    DateTime Date() const;  // midnight of the same day

    bool IsSet() const { return ticks != 0; }

    friend bool operator==(const DateTime& a, const DateTime& b) { return a.ticks == b.ticks; }
    friend auto operator<=>(const DateTime& a, const DateTime& b) { return a.ticks <=> b.ticks; }
    friend DateTime operator+(DateTime time, TimeSpan span) { return {time.ticks + span.ticks, time.kind}; }
    friend DateTime operator-(DateTime time, TimeSpan span) { return {time.ticks - span.ticks, time.kind}; }
    friend TimeSpan operator-(DateTime a, DateTime b) { return {a.ticks - b.ticks}; }
};
