/*
 * Defines what a target of the game's log must offer, and two local targets that need no
 * connection. Callers hold a LogHandler and hand it sections, messages and exceptions, while facts
 * about the session are set separately and kept in the base. A target overrides the setters only
 * if it needs those facts in another form.
 */
#pragma once

#include <exception>
#include <optional>
#include <string>

#include "engine/base/Enum.h"

// Only pointers to it are passed here, so the declaration is enough.
class Tracked;

// A text that may be absent, which remote logs tell from an empty one.
using OptionalText = std::optional<std::string>;

ENUM(LoggerType, None, ConsoleLogs, EngineLogs, LogEntries)

// One place that the game's log goes to.
class LogHandler {
public:
    // Virtual, so that a handler deleted through a LogHandler pointer runs its own destructor.
    virtual ~LogHandler() = default;

    // A new kind of handler that doesn't override this reports None.
    virtual LoggerType GetLoggerType() const { return LoggerType::None; }
    // An override of this or the next three should call the base too, or the protected copy stays
    // out of date.
    virtual void SetUID(const OptionalText& uid) { m_uid = uid; }
    virtual void SetAppVersion(const OptionalText& appVersion) { m_appVersion = appVersion; }
    virtual void SetPlatform(const OptionalText& platform) { m_platform = platform; }
    virtual void SetServerEnvironment(const OptionalText& serverEnvironment) {
        m_serverEnvironment = serverEnvironment;
    }
    virtual void Cleanup() = 0;

    // referenceObject is the object that the message is about; the engine's console gets it, the
    // standard output ignores it.
    virtual void Log(const OptionalText& section, const std::string& logMessage, const Tracked* referenceObject) = 0;
    virtual void LogWarning(const OptionalText& section, const std::string& logMessage,
                            const Tracked* referenceObject) = 0;
    virtual void LogError(const OptionalText& section, const std::string& logMessage,
                          const Tracked* referenceObject) = 0;
    virtual void LogException(const std::exception& e) = 0;
    virtual void LogException(const std::string& logSection, const std::exception& e) = 0;

protected:
    // Absent until set. The two handlers below don't print them.
    OptionalText m_uid, m_appVersion, m_platform, m_serverEnvironment;
};

// The engine's console, with the section as a coloured tag.
class LogHandler_Engine : public LogHandler {
public:
    LoggerType GetLoggerType() const override { return LoggerType::EngineLogs; }
    // Empty because this handler holds nothing to release.
    void Cleanup() override {}
    void Log(const OptionalText& section, const std::string& logMessage, const Tracked* referenceObject) override;
    void LogWarning(const OptionalText& section, const std::string& logMessage,
                    const Tracked* referenceObject) override;
    void LogError(const OptionalText& section, const std::string& logMessage, const Tracked* referenceObject) override;
    void LogException(const std::exception& e) override;
    void LogException(const std::string& logSection, const std::exception& e) override;
};

// Plain lines on the standard output.
class LogHandler_Console : public LogHandler {
public:
    LoggerType GetLoggerType() const override { return LoggerType::ConsoleLogs; }
    void Cleanup() override {}
    void Log(const OptionalText& section, const std::string& logMessage, const Tracked* referenceObject) override;
    void LogWarning(const OptionalText& section, const std::string& logMessage,
                    const Tracked* referenceObject) override;
    void LogError(const OptionalText& section, const std::string& logMessage, const Tracked* referenceObject) override;
    void LogException(const std::exception& e) override;
    void LogException(const std::string& logSection, const std::exception& e) override;
};
