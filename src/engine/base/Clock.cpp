/*
 * Reads the time from the operating system unless SetClock has put another clock in its place. The
 * choice is one shared atomic pointer, where null means the machine's clock. TheClock consults it
 * on each call, so a swap takes effect from the next call.
 */
#include "engine/base/Clock.h"

#include <atomic>
#include <chrono>
#include <ctime>

namespace {

using Steady = std::chrono::steady_clock;
const Steady::time_point g_start = Steady::now();

class MachineClock final : public Clock {
public:
    DateTime UtcNow() const override {
        const auto since1970 = std::chrono::system_clock::now().time_since_epoch();
        const int64_t ticks = std::chrono::duration_cast<std::chrono::nanoseconds>(since1970).count() / 100;
        return {DateTime::k_unixEpoch + ticks, DateTime::Kind::Utc};
    }
    TimeSpan ZoneOffset(DateTime utc) const override {
        const time_t seconds = static_cast<time_t>((utc.ticks - DateTime::k_unixEpoch) / TimeSpan::k_ticksPerSecond);
        tm local{};
        if (!localtime_r(&seconds, &local)) return {};
        return {local.tm_gmtoff * TimeSpan::k_ticksPerSecond};
    }
    double RealSeconds() const override { return std::chrono::duration<double>(Steady::now() - g_start).count(); }
};

std::atomic<const Clock*> g_clock = nullptr;

}  // namespace

const Clock& TheClock() {
    static const MachineClock machine;
    // Read once, so the null test and the dereference see the same pointer even when SetClock runs
    // meanwhile.
    const Clock* clock = g_clock;
    return clock ? *clock : machine;
}

void SetClock(const Clock* clock) { g_clock = clock; }
