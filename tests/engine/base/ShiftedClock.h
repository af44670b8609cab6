#pragma once

#include "engine/base/Clock.h"

// The machine's own time, so many hours later, for as long as this lives.
class ShiftedClock final : public Clock {
public:
    explicit ShiftedClock(double hours) : m_shift(TimeSpan::FromHours(hours)) { SetClock(this); }
    ~ShiftedClock() override { SetClock(nullptr); }
    DateTime UtcNow() const override { return m_machine.UtcNow() + m_shift; }
    TimeSpan ZoneOffset(DateTime utc) const override { return m_machine.ZoneOffset(utc); }
    double RealSeconds() const override { return m_machine.RealSeconds(); }

private:
    const Clock& m_machine = TheClock();
    TimeSpan m_shift;
};
