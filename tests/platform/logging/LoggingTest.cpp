/*
 * Checks what the loggers write to the phone, to stdout and over TCP, the last with a small server
 * on the loopback address in the same process. A sender connects in the background, so tests take
 * its call first and only then compare lines. The time for holding back repeats comes from a clock
 * that the test moves, while waiting for the network uses short real sleeps.
 */
#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "platform/TestPhone.h"
#include "platform/logging/StringHash.h"
#include "platform/logging/VorlaLog.h"
#include "platform/logging/VorlaLoggingController.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(StringHashTest, MatchesTheLogsThatExist) {
    EXPECT_EQ(StringHash("abc"), 1099313834);
    EXPECT_EQ(StringHash("EXCEPTION"), -1943202333);
    EXPECT_EQ(FormatColour("Game", "hello"), "<color=#66ff00>[Game]</color> hello");
    EXPECT_EQ(FormatColour("", "hello"), "hello");
}

// The log service, on this machine.
class LogServer {
public:
    LogServer() {
        m_listener = socket(AF_INET, SOCK_STREAM, 0);
        // Port 0, left by the zeroed address, asks the system for any free port; getsockname then
        // tells which one it was.
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof(address);
        bind(m_listener, reinterpret_cast<sockaddr*>(&address), size);
        listen(m_listener, 4);
        getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
        m_port = ntohs(address.sin_port);
    }
    ~LogServer() {
        Hang();
        close(m_listener);
    }
    int Port() const { return m_port; }
    // Takes the call. What is logged before the caller knows that it got through is
    // dropped, so `say` is repeated until something arrives.
    template <class F>
    void Accept(const F& say) {
        // Waits without limit for the caller to connect, then tries for about two seconds, 2000
        // times one millisecond. More than one line may be on its way when the first is seen, so
        // the end reads once more and drops them.
        m_line = accept(m_listener, nullptr, nullptr);
        for (int i = 0; i < 2000 && Lines().empty(); ++i) {
            say();
            usleep(1000);
        }
        usleep(1000);
        Lines();
    }
    void Hang() {
        // Marks the line as closed, so hanging up twice, as the destructor may do, does not close
        // the descriptor again.
        if (m_line >= 0) close(std::exchange(m_line, -1));
    }

    // What has come since the last call, a text for each line.
    std::vector<std::string> Lines() {
        char block[65536];
        // Does not wait: with nothing there count is -1, which is taken as no text.
        const ssize_t count = recv(m_line, block, sizeof(block), MSG_DONTWAIT);
        std::vector<std::string> lines;
        std::string text(block, count > 0 ? static_cast<size_t>(count) : 0);
        for (size_t end; (end = text.find('\n')) != text.npos; text.erase(0, end + 1))
            lines.push_back(text.substr(0, end));
        // A line cut in half is not kept for the next call; it fails the test.
        EXPECT_EQ(text, "");
        return lines;
    }

private:
    int m_listener = -1, m_line = -1, m_port = 0;
};

class LoggingTest : public testing::Test {
protected:
    TestPhone m_phone;
    TestClock m_clock;
    World m_world;
    LogServer m_server;
};

TEST_F(LoggingTest, ErrorsReachTheServiceAndRepeatsAreHeldBackAndCounted) {
    const std::string token(36, 't');
    LogHandler_LogEntries handler("127.0.0.1", m_server.Port(), token);
    m_server.Accept([&] { handler.LogError("", "hello", nullptr); });
    handler.SetUID("a");
    handler.SetAppVersion("1.2");
    // The later id replaces the earlier one and keeps its place ahead of the version.
    handler.SetUID("b");
    handler.LogWarning("Game", "no", nullptr);
    handler.LogError({}, "broken \"stage\"", nullptr);
    EXPECT_THAT(m_server.Lines(), ElementsAre(token + R"({"uid":"b","appVersion":"1.2","section":null,"type":"Error",)"
                                                      R"("log":"broken \"stage\"","num":"1"})"));

    std::vector<std::string> counts;
    // The line has already gone out once at second 0. The calls of seconds 1 to 10 then become one
    // line with num 10, and so on up to second 60. From 61 to 75 each call is sent by itself with
    // num 1, which makes 6 + 15 lines.
    for (int second = 1; second <= 75; ++second) {
        m_clock.Advance(1);
        handler.LogError({}, "broken \"stage\"", nullptr);
        for (const std::string& line : m_server.Lines()) counts.push_back(ParseJson(line.substr(36))["num"].AsText());
    }
    // Six times after ten seconds, then the filter gives up.
    EXPECT_EQ(counts.size(), 6u + 15u);
    EXPECT_EQ(counts.front(), "10");
    EXPECT_EQ(counts.back(), "1");
}

TEST_F(LoggingTest, ExceptionsCarryTheirStackAndAreKeptApartFromErrors) {
    LogHandler_LogEntries handler("127.0.0.1", m_server.Port(), std::string(36, 't'));
    m_server.Accept([&] { handler.LogError("", "hello", nullptr); });
    handler.LogError("", "lost", nullptr);
    // The same words as the error just before still arrive: repeats are told apart by kind as well
    // as by text.
    handler.LogException(std::runtime_error("lost"));
    const auto lines = m_server.Lines();
    ASSERT_EQ(lines.size(), 2u);
    const Value exception = ParseJson(lines[1].substr(36));
    EXPECT_EQ(exception["section"].AsText("none"), "");
    EXPECT_EQ(exception["type"].AsText(), "Exception");
    EXPECT_FALSE(exception["stack"].AsText().empty());
}

TEST_F(LoggingTest, AfterThreeFailuresNobodyTriesAgain) {
    RemoteLogConnection connection("127.0.0.1", m_server.Port());
    for (int failure = 1; failure <= 3; ++failure) {
        for (int i = 0; i < 2000 && !connection.CheckConnection(); ++i) usleep(1000);
        ASSERT_TRUE(connection.CheckConnection()) << failure;
        m_server.Accept([&] { connection.Send("x\n"); });
        m_server.Hang();
        // The first line after the end may still seem to go out.
        for (int i = 0; i < 2000 && connection.CheckConnection(); ++i) {
            connection.Send("x\n");
            usleep(1000);
        }
    }
    usleep(5000);
    // The server is still listening, so the connection stays down by its own count and not for
    // want of a partner.
    EXPECT_FALSE(connection.CheckConnection());
    EXPECT_FALSE(RemoteLogConnection("").CheckConnection());
}

TEST_F(LoggingTest, TheGamesLogGoesToEveryHandlerOnce) {
    auto& log = VorlaLoggingController::Get();
    log.EnableLogger(LoggerType::EngineLogs);  // is on already
    VorlaLoggingController::Log("Game", "hello");
    VorlaLoggingController::LogWarning("plain");
    EXPECT_THAT(m_phone.Logged(), ElementsAre("<color=#66ff00>[Game]</color> hello", "plain"));

    // From here on only the console handler is on, so the phone's log has to stay empty.
    log.SetLoggerEnabled(LoggerType::EngineLogs, false);
    log.SetLoggerEnabled(LoggerType::ConsoleLogs, true);
    testing::internal::CaptureStdout();
    VorlaLoggingController::Log("Game", "hello");
    VorlaLoggingController::LogWarning("plain");
    VorlaLoggingController::LogMessageReceived("went wrong", "stack", LogKind::Error);  // was logged by its caller
    VorlaLoggingController::LogMessageReceived("went wrong", "stack", LogKind::Exception);
    std::fflush(stdout);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "Debug: [Game] hello\nWarn: [] plain\nError: [EXCEPTION] went wrong -> stack\n");
    EXPECT_THAT(m_phone.Logged(), IsEmpty());
}

TEST_F(LoggingTest, ThePlatformsLogAsksEachProvidersThreshold) {
    VorlaLog& log = *VorlaLog::Create();
    log.SetGlobalLoggingThreshold(LoggingThreshold::Warning);
    const auto engine = std::make_shared<EngineLogsStrategy>();
    // Recommended is settled as the global Warning of this moment; the later change to Info does
    // not reach it, so info is held back at first.
    log.EnableProvider(engine, LoggingThreshold::Recommended);
    log.EnableProvider(std::make_shared<EngineLogsStrategy>(), LoggingThreshold::Info);  // one of a kind
    log.SetGlobalLoggingThreshold(LoggingThreshold::Info);
    const auto levels = [&] {
        log.Log("", "info");
        log.LogWarning("", "warning");
        // An entry meant for one provider still has to pass its threshold, and a provider that was
        // never enabled gets nothing.
        log.LogError("", "error", engine);
        log.LogError("", "nobody", std::make_shared<ConsoleStrategy>());
        return m_phone.Logged();
    };
    EXPECT_THAT(levels(), ElementsAre("warning", "error"));
    log.UpdateAllProviderLoggingThresholds(LoggingThreshold::Info);
    EXPECT_THAT(levels(), ElementsAre("info", "warning", "error"));
    log.UpdateAllProviderLoggingThresholds(LoggingThreshold::Recommended);  // taken as it is
    EXPECT_THAT(levels(), ElementsAre("error"));
    log.UpdateProviderLoggingThreshold(engine, LoggingThreshold::None);
    EXPECT_THAT(levels(), IsEmpty());
}

TEST_F(LoggingTest, TheRemoteProviderSendsEveryLevelAndCountsRepeats) {
    VorlaLog& log = *VorlaLog::Create();
    log.SetUserId("zest");
    // Debug lines arrive below even though the provider is enabled at ErrorException.
    log.EnableProvider(std::make_shared<RapidSevenStrategy>("127.0.0.1", m_server.Port()),
                       LoggingThreshold::ErrorException, "key-");
    log.SetAdditionalData();
    m_server.Accept([&] { log.LogError("", "hello"); });
    for (int i = 0; i < 4; ++i) log.Log("Game", "again");
    // The first line went out at once and three were held back; after 11 seconds the fifth goes
    // out and speaks for those three and itself, num 4.
    m_clock.Advance(11);
    log.Log("Game", "again");
    const std::string start = R"(key-{"uid":"zest","appVersion":null,"platform":null,"env":null,"section":"Game",)"
                              R"("type":"Debug","log":"again","num":)";
    EXPECT_THAT(m_server.Lines(), ElementsAre(start + "\"1\"}", start + "\"4\"}"));
}

}  // namespace
