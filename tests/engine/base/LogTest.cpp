/*
 * Checks what log listeners receive and for how long. A LogListener hears lines from its
 * construction until its destruction, and it may log or remove other listeners from inside its own
 * callback.
 */
#include <gmock/gmock.h>

#include <memory>
#include <vector>

#include "engine/base/Log.h"

namespace {

using testing::ElementsAre;

struct Tyre : Tracked {};

// The console is switched back on in the destructor, which also runs after a failed ASSERT.
class LogTest : public testing::Test {
protected:
    LogTest() { SetLogConsole(false); }
    ~LogTest() override { SetLogConsole(true); }
};

TEST_F(LogTest, TellsListenersWhatItIsAbout) {
    const Tyre wheel;
    std::vector<LogLine> lines;
    {
        const LogListener listener([&](const LogLine& line) { lines.push_back(line); });
        LogWarning("flat", &wheel);
        LogException("OnStep", std::runtime_error("lost"));
    }
    LogError("nobody listens");
    // The last error came after the listener's scope had ended, so it must not be counted. ASSERT
    // stops here because the lines below would otherwise index past the end.
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].kind, LogKind::Warning);
    EXPECT_EQ(lines[0].context, &wheel);
    EXPECT_EQ(lines[1].kind, LogKind::Exception);
    EXPECT_EQ(lines[1].text, "OnStep: lost");
    EXPECT_FALSE(lines[1].stack.empty());
    EXPECT_EQ(lines[1].stack.find("[0x"), std::string::npos) << "an address means nothing after the next start";
}

TEST_F(LogTest, ListenersMayLogAndLeaveWhileTheyHear) {
    std::vector<std::string> heard;
    std::unique_ptr<LogListener> second;
    const LogListener first([&](const LogLine& line) {
        heard.push_back("1:" + line.text);
        // This removes the second listener while "a" is still being handed round, so it hears
        // nothing at all. The nested "b" arrives before LogInfo("a") returns, and as it logs
        // nothing further, the recursion ends there.
        second.reset();
        if (line.text == "a") LogInfo("b");
    });
    second = std::make_unique<LogListener>([&](const LogLine& line) { heard.push_back("2:" + line.text); });
    LogInfo("a");
    EXPECT_THAT(heard, ElementsAre("1:a", "1:b"));
}

}  // namespace
