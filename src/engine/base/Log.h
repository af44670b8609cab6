#pragma once

#include <exception>
#include <functional>
#include <string>
#include <string_view>

#include "engine/base/Enum.h"
#include "engine/base/Ref.h"

// The engine's log. Any thread may write; listeners hear each line on the
// thread that wrote it, in the call.
ENUM(LogKind, Info, Warning, Error, Exception)

struct LogLine {
    LogKind kind = LogKind::Info;
    std::string text;
    std::string stack;                 // errors and exceptions only
    const Tracked* context = nullptr;  // the object or component it is about; only valid during the call
};

void Log(LogKind kind, std::string_view text, const Tracked* context = nullptr);
inline void LogInfo(std::string_view text, const Tracked* context = nullptr) { Log(LogKind::Info, text, context); }
inline void LogWarning(std::string_view text, const Tracked* context = nullptr) {
    Log(LogKind::Warning, text, context);
}
inline void LogError(std::string_view text, const Tracked* context = nullptr) { Log(LogKind::Error, text, context); }
void LogException(std::string_view where, const std::exception& error, const Tracked* context = nullptr);

// Hears every line until the token is destroyed.
class LogListener {
public:
    explicit LogListener(std::function<void(const LogLine&)> hear);
    ~LogListener();
    LogListener(const LogListener&) = delete;
    LogListener& operator=(const LogListener&) = delete;

private:
    int m_id;
};

// Lines also go to stderr, from this kind up. Tests that expect errors turn it off.
void SetLogConsole(bool on, LogKind from = LogKind::Info);
