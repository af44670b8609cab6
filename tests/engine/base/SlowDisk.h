#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

// Keeps what is being written waiting until the test has done what mustn't wait
// for it: however slow the machine is, that alone decides.
class SlowDisk {
public:
    void Wait() {  // in the writer
        for (int ms = 0; ms < 20'000 && !m_goesOn; ++ms) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        EXPECT_TRUE(m_goesOn) << "the test itself was held up by the disk";
    }
    void GoOn() { m_goesOn = true; }

private:
    std::atomic<bool> m_goesOn = false;
};
