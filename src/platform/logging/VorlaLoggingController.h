#pragma once

#include <memory>
#include <vector>

#include "engine/base/Log.h"
#include "foundation/VorlaSingleton.h"
#include "platform/logging/LogHandler.h"

// The game's log: every line goes to each handler that is switched on. The
// engine's console always is; errors and exceptions also go to the remote log
// once the start-up has enabled it. Main thread only.
//
//   VorlaLoggingController::LogWarning("Game", "No ghost for this stage");
class VorlaLoggingController : public VorlaSimpleSingleton<VorlaLoggingController> {
public:
    static void Log(const std::string& logMessage, const Tracked* referenceObject = nullptr);
    static void Log(const std::string& logSection, const std::string& logMessage,
                    const Tracked* referenceObject = nullptr);
    static void LogWarning(const std::string& logMessage, const Tracked* referenceObject = nullptr);
    static void LogWarning(const std::string& logSection, const std::string& logMessage,
                           const Tracked* referenceObject = nullptr);
    static void LogError(const std::string& logMessage, const Tracked* referenceObject = nullptr);
    static void LogError(const std::string& logSection, const std::string& logMessage,
                         const Tracked* referenceObject = nullptr);
    static void LogException(const std::exception& e);
    static void LogException(const std::string& logSection, const std::exception& e);

    // What the engine caught and logged itself comes back as an error, so that it reaches the remote log.
    static void LogMessageReceived(const std::string& condition, const std::string& stackTrace, LogKind type);

    void SetLoggerEnabled(LoggerType loggerType, bool enabled);
    void EnableLogger(LoggerType loggerType);
    void DisableLogger(LoggerType loggerType);

    // Remembered, and told to every handler, present and future.
    void SetUserID(const OptionalText& uid);
    void SetPlatform(const OptionalText& platform);
    void SetAppVersion(const OptionalText& appVersion);
    void SetServerEnvironment(const OptionalText& serverEnvironment);

    void Cleanup();

private:
    friend class VorlaSimpleSingleton<VorlaLoggingController>;
    VorlaLoggingController() { EnableLogger(LoggerType::EngineLogs); }

    std::vector<std::unique_ptr<LogHandler>> m_logHandlers;  // at most one of each type
    OptionalText m_serverEnvironment, m_platform, m_appVersion, m_uid;
};
