/*
 * Queues writes for one path while SlowDisk holds the writer back, and checks that they land in
 * order and that reading waits for them.
 */
#include <unistd.h>

#include "engine/base/Files.h"
#include "engine/base/SlowDisk.h"

namespace {

TEST(Files, WhatIsWrittenLaterHoldsNobodyUpAndIsReadWhole) {
    const std::string path = testing::TempDir() + "later" + std::to_string(getpid()) + ".txt";
    SlowDisk disk;
    const auto write = [&](const std::string& text) {
        WriteLater(path, [&disk, path, text] {
            disk.Wait();
            WriteFile(path, text);
        });
    };
    write("first");
    write("second");
    // Both calls must have returned by now: had either waited for its write, SlowDisk would have
    // given up and failed the test.
    disk.GoOn();
    EXPECT_EQ(ReadFile(path), "second");

    WriteLater(path, [] { throw std::runtime_error("no disk"); });  // is logged, and the next one still comes
    write("third");
    FinishWriting();
    EXPECT_EQ(ReadFile(path), "third");
    unlink(path.c_str());
}

}  // namespace
