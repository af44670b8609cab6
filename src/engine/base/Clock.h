#pragma once

#include "engine/base/DateTime.h"

// Where the program gets the time from: the machine, or a test that turns the
// hands itself. Game time is not here; the frame makes it.
class Clock {
public:
    virtual ~Clock() = default;
    virtual DateTime UtcNow() const = 0;
    virtual TimeSpan ZoneOffset(DateTime utc) const = 0;  // local time minus UTC at that moment
    virtual double RealSeconds() const = 0;               // since the program started; never runs backwards
};

const Clock& TheClock();
void SetClock(const Clock* clock);  // null puts the machine's clock back; the caller keeps it alive

inline DateTime UtcNow() { return TheClock().UtcNow(); }
inline DateTime LocalNow() { return TheClock().UtcNow().ToLocal(); }

// The program's clock for as long as this lives. Stands still until told otherwise.
class TestClock final : public Clock {
public:
    TestClock() { SetClock(this); }
    ~TestClock() override { SetClock(nullptr); }
    TestClock(const TestClock&) = delete;
    TestClock& operator=(const TestClock&) = delete;

    DateTime UtcNow() const override { return m_utc; }
    TimeSpan ZoneOffset(DateTime) const override { return m_zone; }
    double RealSeconds() const override { return m_seconds; }

    void Advance(double seconds) {
        m_seconds += seconds;
        m_utc = m_utc + TimeSpan::FromSeconds(seconds);
    }

    DateTime m_utc = DateTime::From({.year = 2026, .month = 7, .day = 1, .hour = 12}, DateTime::Kind::Utc);
    TimeSpan m_zone;
    double m_seconds = 0;
};
