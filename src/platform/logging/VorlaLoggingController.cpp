/*
 * Passes the game's log calls on to a list of handlers, which can be switched on and off by type
 * while running. Logging goes through Get(), the shared controller, and each handler gets the line
 * in turn and decides what to do with it. The controller also remembers the user, platform,
 * version and environment, so that handlers enabled early or late end up with the same values.
 * With no handler enabled, lines are lost without notice.
 */
#include "platform/logging/VorlaLoggingController.h"

#include <algorithm>

#include "platform/logging/RemoteLog.h"

void VorlaLoggingController::Log(const std::string& logMessage, const Tracked* referenceObject) {
    // The empty braces pass an unset section, which a handler can tell from one that is set but
    // blank.
    for (const auto& handler : Get().m_logHandlers) handler->Log({}, logMessage, referenceObject);
}

void VorlaLoggingController::Log(const std::string& logSection, const std::string& logMessage,
                                 const Tracked* referenceObject) {
    for (const auto& handler : Get().m_logHandlers) handler->Log(logSection, logMessage, referenceObject);
}

void VorlaLoggingController::LogWarning(const std::string& logMessage, const Tracked* referenceObject) {
    for (const auto& handler : Get().m_logHandlers) handler->LogWarning({}, logMessage, referenceObject);
}

void VorlaLoggingController::LogWarning(const std::string& logSection, const std::string& logMessage,
                                        const Tracked* referenceObject) {
    for (const auto& handler : Get().m_logHandlers) handler->LogWarning(logSection, logMessage, referenceObject);
}

void VorlaLoggingController::LogError(const std::string& logMessage, const Tracked* referenceObject) {
    for (const auto& handler : Get().m_logHandlers) handler->LogError({}, logMessage, referenceObject);
}

void VorlaLoggingController::LogError(const std::string& logSection, const std::string& logMessage,
                                      const Tracked* referenceObject) {
    for (const auto& handler : Get().m_logHandlers) handler->LogError(logSection, logMessage, referenceObject);
}

void VorlaLoggingController::LogException(const std::exception& e) {
    for (const auto& handler : Get().m_logHandlers) handler->LogException(e);
}

void VorlaLoggingController::LogException(const std::string& logSection, const std::exception& e) {
    for (const auto& handler : Get().m_logHandlers) handler->LogException(logSection, e);
}

void VorlaLoggingController::LogMessageReceived(const std::string& condition, const std::string& stackTrace,
                                                LogKind type) {
    // Other kinds are ignored. An exception arrives at the handlers through LogError, not
    // LogException, with both texts joined: "Bad index" and "Load()" become "Bad index -> Load()".
    if (type == LogKind::Exception) LogError("EXCEPTION", condition + " -> " + stackTrace);
}

void VorlaLoggingController::SetLoggerEnabled(LoggerType loggerType, bool enabled) {
    if (enabled)
        EnableLogger(loggerType);
    else
        DisableLogger(loggerType);
}

void VorlaLoggingController::EnableLogger(LoggerType loggerType) {
    // Keeps at most one handler of a type, so enabling twice neither doubles the lines nor
    // restarts the handler.
    for (const auto& handler : m_logHandlers) {
        if (handler->GetLoggerType() == loggerType) return;
    }
    std::unique_ptr<LogHandler> handler;
    switch (loggerType) {
        // Leaves before the code below, which needs a handler to have been made.
        case LoggerType::None: return;
        case LoggerType::ConsoleLogs: handler = std::make_unique<LogHandler_Console>(); break;
        case LoggerType::EngineLogs: handler = std::make_unique<LogHandler_Engine>(); break;
        case LoggerType::LogEntries: handler = std::make_unique<LogHandler_LogEntries>(); break;
    }
    // Catches up on values set before this handler existed. Unset ones are skipped, leaving the
    // handler's own defaults in place.
    if (m_serverEnvironment) handler->SetServerEnvironment(m_serverEnvironment);
    if (m_appVersion) handler->SetAppVersion(m_appVersion);
    if (m_platform) handler->SetPlatform(m_platform);
    if (m_uid) handler->SetUID(m_uid);
    // The handler joins the list only when it has these values, so its first line already carries
    // them.
    m_logHandlers.push_back(std::move(handler));
}

void VorlaLoggingController::DisableLogger(LoggerType loggerType) {
    // The list owns its handlers, so removing one also destroys it. If the type isn't enabled,
    // nothing happens.
    std::erase_if(m_logHandlers, [&](const auto& handler) { return handler->GetLoggerType() == loggerType; });
}

void VorlaLoggingController::SetUserID(const OptionalText& uid) {
    // Stored as well as passed on, because EnableLogger reads it for handlers added later. The
    // three setters below work the same way.
    m_uid = uid;
    for (const auto& handler : m_logHandlers) handler->SetUID(uid);
}

void VorlaLoggingController::SetPlatform(const OptionalText& platform) {
    m_platform = platform;
    for (const auto& handler : m_logHandlers) handler->SetPlatform(platform);
}

void VorlaLoggingController::SetAppVersion(const OptionalText& appVersion) {
    m_appVersion = appVersion;
    for (const auto& handler : m_logHandlers) handler->SetAppVersion(appVersion);
}

void VorlaLoggingController::SetServerEnvironment(const OptionalText& serverEnvironment) {
    m_serverEnvironment = serverEnvironment;
    for (const auto& handler : m_logHandlers) handler->SetServerEnvironment(serverEnvironment);
}

void VorlaLoggingController::Cleanup() {
    // The handlers stay in the list; use DisableLogger to remove them.
    for (const auto& handler : m_logHandlers) handler->Cleanup();
}
