/*
 * Sends the game's errors as JSON over TCP to a log server. CheckConnection connects on a thread
 * of its own, so the game doesn't wait for it; messages that come before the connection is up are
 * dropped, not queued. SendLogToLogEntries asks for the connection, holds back repeats, adds the
 * message to the cached fields and passes the line to Send. The socket and the state of the
 * attempt are in Shared, under its mutex, because the connecting thread uses them too.
 */
#include "platform/logging/RemoteLog.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

#include <mutex>
#include <thread>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/StackTrace.h"
#include "platform/core/AppSettings.h"
#include "platform/logging/StringHash.h"

// --- The connection

struct RemoteLogConnection::Shared {
    std::mutex mutex;
    int socket = -1;
    // Failed connects and failed sends count alike, and nothing sets it back: after three no
    // further attempt starts.
    int failedConnectionTimes = 0;
    int attempt = 0;  // an attempt that was given up meanwhile closes what it opened
    bool isConnecting = false;
};

namespace {

// Blocks until connected; -1 when that fails.
int Connect(const std::string& host, int port) {
    addrinfo hints{};
    hints.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &found) != 0) return -1;
    int connected = -1;
    // A host can have several addresses, IPv4 and IPv6; they are tried in turn until one connects.
    for (const addrinfo* address = found; address && connected < 0; address = address->ai_next) {
        const int opened = socket(address->ai_family, address->ai_socktype | SOCK_CLOEXEC, address->ai_protocol);
        if (opened < 0) continue;
        const int on = 1, sendBuffer = 65536;
        const timeval sendTimeout{5, 0};
        setsockopt(opened, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
        setsockopt(opened, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof(on));
        // Set before connect, because on Linux this timeout bounds connect as well as each send.
        setsockopt(opened, SOL_SOCKET, SO_SNDTIMEO, &sendTimeout, sizeof(sendTimeout));
        setsockopt(opened, SOL_SOCKET, SO_SNDBUF, &sendBuffer, sizeof(sendBuffer));
        if (connect(opened, address->ai_addr, address->ai_addrlen) == 0)
            connected = opened;
        else
            close(opened);
    }
    freeaddrinfo(found);
    return connected;
}

}  // namespace

RemoteLogConnection::RemoteLogConnection(std::string host, int port)
    : m_host(std::move(host)), m_port(port), m_shared(std::make_shared<Shared>()) {}

bool RemoteLogConnection::CheckConnection() {
    const std::lock_guard lock(m_shared->mutex);
    if (m_shared->socket >= 0) return true;
    if (m_host.empty() || m_shared->isConnecting || m_shared->failedConnectionTimes > 2) return false;

    m_shared->isConnecting = true;
    // The thread may outlive this object, so it holds its own reference to Shared and copies of
    // host and port. The number of the attempt is taken while the lock is held.
    std::thread([shared = m_shared, attempt = ++m_shared->attempt, host = m_host, port = m_port] {
        const int connected = Connect(host, port);
        // Locked only after Connect returns, since that can block for seconds while the game calls
        // CheckConnection.
        const std::lock_guard sharing(shared->mutex);
        if (shared->attempt != attempt) {
            if (connected >= 0) close(connected);
            return;
        }
        shared->isConnecting = false;
        shared->socket = connected;
        if (connected < 0) ++shared->failedConnectionTimes;
    }).detach();
    return false;
}

void RemoteLogConnection::Send(const std::string& line) {
    int socket = -1;
    {
        // The lock covers only the copy of the socket: send can block until its timeout, and Close
        // below takes the same mutex.
        const std::lock_guard lock(m_shared->mutex);
        socket = m_shared->socket;
    }
    size_t sent = 0;
    while (socket >= 0 && sent < line.size()) {
        // send may take only part of a line, so the loop goes on from what was written.
        // MSG_NOSIGNAL makes a connection closed by the other side an error here instead of a
        // signal that ends the process.
        const ssize_t written = send(socket, line.data() + sent, line.size() - sent, MSG_NOSIGNAL);
        if (written <= 0) break;
        sent += static_cast<size_t>(written);
    }
    if (sent == line.size()) return;
    // Close must come before the lock: it takes the same mutex, which can't be locked twice by one
    // thread.
    Close();
    const std::lock_guard lock(m_shared->mutex);
    ++m_shared->failedConnectionTimes;
}

void RemoteLogConnection::Close() {
    const std::lock_guard lock(m_shared->mutex);
    // Makes a connect still under way out of date, so its thread closes the new socket instead of
    // storing it.
    ++m_shared->attempt;
    m_shared->isConnecting = false;
    if (m_shared->socket >= 0) close(m_shared->socket);
    m_shared->socket = -1;
}

// --- The game's errors

LogHandler_LogEntries::LogHandler_LogEntries()
    : LogHandler_LogEntries(AppSettings::Get().m_logHost, RemoteLogConnection::k_port, AppSettings::Get().m_logToken) {}

// Without a token the host is passed as empty, and CheckConnection then never connects. The test
// reads the member, as the parameter has already been moved from; m_token must therefore be
// declared before m_connection.
LogHandler_LogEntries::LogHandler_LogEntries(std::string host, int port, std::string token)
    : m_token(std::move(token)), m_connection(m_token.empty() ? std::string() : std::move(host), port) {
    // Starts connecting now, so that the first error has a chance to find the connection ready.
    m_connection.CheckConnection();
}

namespace {
Value OrNone(const OptionalText& text) { return text ? Value(*text) : Value(); }
}  // namespace

// The setters keep the cached payload up to date, so that sending only has to copy it.
void LogHandler_LogEntries::SetUID(const OptionalText& uid) {
    LogHandler::SetUID(uid);
    m_cachedDefaultLogPayload["uid"] = OrNone(uid);
}

void LogHandler_LogEntries::SetAppVersion(const OptionalText& appVersion) {
    LogHandler::SetAppVersion(appVersion);
    m_cachedDefaultLogPayload["appVersion"] = OrNone(appVersion);
}

void LogHandler_LogEntries::SetPlatform(const OptionalText& platform) {
    LogHandler::SetPlatform(platform);
    m_cachedDefaultLogPayload["platform"] = OrNone(platform);
}

void LogHandler_LogEntries::SetServerEnvironment(const OptionalText& serverEnvironment) {
    LogHandler::SetServerEnvironment(serverEnvironment);
    m_cachedDefaultLogPayload["env"] = OrNone(serverEnvironment);
}

void LogHandler_LogEntries::LogError(const OptionalText& section, const std::string& logMessage, const Tracked*) {
    SendLogToLogEntries(section, "Error", logMessage, {});
}

void LogHandler_LogEntries::LogException(const std::string& logSection, const std::exception& e) {
    SendLogToLogEntries(logSection, "Exception", e.what(), StackTraceText());
}

void LogHandler_LogEntries::SendLogToLogEntries(const OptionalText& section, const std::string& type,
                                                const std::string& message, const OptionalText& stack) {
    // Asked before the tracker is touched, so a message dropped for want of a connection isn't
    // counted as sent.
    if (!m_connection.CheckConnection()) return;
    // Section, type and text together identify a message; an absent and an empty section give the
    // same key.
    const int32_t key = StringHash(section.value_or("") + type + message);
    if (IsMessageSpammy(key)) return;
    // Creates the entry for a new message, so it must come after IsMessageSpammy, which lets
    // unknown keys through.
    LogEntriesSpamTracker& tracker = m_spamTracker[key];

    // A copy, so that the section or stack of one message doesn't stay for the next.
    ValueMap payload = m_cachedDefaultLogPayload;
    payload["section"] = OrNone(section);
    payload["type"] = type;
    payload["log"] = message;
    if (stack) payload["stack"] = *stack;
    // Includes the line sent earlier: one sent and three held back make the next say 4.
    payload["num"] = std::to_string(std::max(tracker.m_timesSentInLast10Seconds, 1));
    // The token stands directly before the JSON, and the newline ends the entry.
    m_connection.Send(m_token + ToJson(payload) + "\n");

    tracker.m_timesSentInLast10Seconds = 1;
    tracker.m_lastSent = UtcNow();
}

bool LogHandler_LogEntries::IsMessageSpammy(int32_t key) {
    const auto found = m_spamTracker.find(key);
    if (found == m_spamTracker.end() || found->second.m_totalTimesRecorded > 5) return false;
    LogEntriesSpamTracker& tracker = found->second;
    if (tracker.m_lastSent + TimeSpan::FromSeconds(10) > UtcNow()) {
        ++tracker.m_timesSentInLast10Seconds;
        return true;
    }
    ++tracker.m_totalTimesRecorded;
    return false;
}
