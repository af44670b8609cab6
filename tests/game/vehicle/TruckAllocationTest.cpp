#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <new>

#include "game/vehicle/Drive.h"

// Counts what the thread that drives allocates; others still decode pictures meanwhile.
namespace {
thread_local size_t g_allocations = 0;
}

[[gnu::noinline]] void* operator new(size_t size) {
    ++g_allocations;
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void* operator new(size_t size, const std::nothrow_t&) noexcept {  // what sorting asks for
    ++g_allocations;
    return std::malloc(size ? size : 1);
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

// Memory asked for in a race comes back as a stutter.
TEST(TruckAllocation, ASteadyDriveNeedsNoNewMemory) {
    for (const char* name : {"Micro", "Tank", "Skidoo", "Boat"}) {
        std::vector<Vec2> bumps;
        for (float x = -50; x < 600; x += 2) bumps.push_back({x, 0.2f * std::sin(x * 0.3f)});
        Drive drive(name, bumps);
        drive.Gas(6);
        const size_t before = g_allocations;
        drive.Gas(4);
        EXPECT_EQ(g_allocations - before, 0u) << name;
    }
}
