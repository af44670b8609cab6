#include "engine/base/Files.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace {

TEST(Files, WhatIsWrittenLaterHoldsNobodyUpAndIsReadWhole) {
    const std::string path = testing::TempDir() + "later.txt";
    const auto write = [&](const std::string& text) {
        WriteLater(path, [path, text] {
            std::this_thread::sleep_for(std::chrono::milliseconds(60));  // a slow disk
            WriteFile(path, text);
        });
    };
    const auto start = std::chrono::steady_clock::now();
    write("first");
    write("second");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(30));
    EXPECT_EQ(ReadFile(path), "second");

    WriteLater(path, [] { throw std::runtime_error("no disk"); });  // is logged, and the next one still comes
    write("third");
    FinishWriting();
    EXPECT_EQ(ReadFile(path), "third");
}

}  // namespace
