#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "engine/base/DateTime.h"
#include "engine/base/Value.h"
#include "platform/logging/LogHandler.h"

// The line to a log service: plain TCP, opened by a thread of its own so that
// nobody waits for it. After three failures it stays silent for this run.
class RemoteLogConnection {
public:
    static constexpr int k_port = 10000;

    explicit RemoteLogConnection(std::string host, int port = k_port);  // without a host it is never open
    ~RemoteLogConnection() { Close(); }
    RemoteLogConnection(const RemoteLogConnection&) = delete;
    RemoteLogConnection& operator=(const RemoteLogConnection&) = delete;

    bool CheckConnection();              // whether a line can be written now; if not, begins another attempt
    void Send(const std::string& line);  // what can't be written is lost, and the connection closed
    void Close();

private:
    struct Shared;  // with the connecting thread, which may outlive this
    std::string m_host;
    int m_port;
    std::shared_ptr<Shared> m_shared;
};

// Sends the game's errors and exceptions to the log service, each as its token
// and a JSON object. Repeats within ten seconds are held back and counted, but
// after six of them have gone out the filter lets everything through.
class LogHandler_LogEntries : public LogHandler {
public:
    LogHandler_LogEntries();                                               // host and token from the settings
    LogHandler_LogEntries(std::string host, int port, std::string token);  // starts connecting at once

    LoggerType GetLoggerType() const override { return LoggerType::LogEntries; }
    void SetUID(const OptionalText& uid) override;
    void SetAppVersion(const OptionalText& appVersion) override;
    void SetPlatform(const OptionalText& platform) override;
    void SetServerEnvironment(const OptionalText& serverEnvironment) override;
    void Cleanup() override { m_connection.Close(); }

    void Log(const OptionalText&, const std::string&, const Tracked*) override {}
    void LogWarning(const OptionalText&, const std::string&, const Tracked*) override {}
    void LogError(const OptionalText& section, const std::string& logMessage, const Tracked* referenceObject) override;
    void LogException(const std::exception& e) override { LogException("", e); }
    void LogException(const std::string& logSection, const std::exception& e) override;

private:
    struct LogEntriesSpamTracker {
        int32_t m_timesSentInLast10Seconds = 0;
        int32_t m_totalTimesRecorded = 0;
        DateTime m_lastSent;
    };
    void SendLogToLogEntries(const OptionalText& section, const std::string& type, const std::string& message,
                             const OptionalText& stack);
    bool IsMessageSpammy(int32_t key);

    std::string m_token;
    RemoteLogConnection m_connection;
    std::unordered_map<int32_t, LogEntriesSpamTracker> m_spamTracker;
    ValueMap m_cachedDefaultLogPayload;
};
