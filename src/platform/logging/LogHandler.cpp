/*
 * Writes log messages to the two local targets, the engine's console and the standard output. Each
 * method formats its arguments and passes them on at once; nothing is stored between calls, so no
 * order of calls is needed.
 */
#include "platform/logging/LogHandler.h"

#include <cstdio>

#include "engine/base/Log.h"
#include "engine/base/StackTrace.h"
#include "platform/logging/StringHash.h"

// --- The engine's console

void LogHandler_Engine::Log(const OptionalText& section, const std::string& logMessage,
                            const Tracked* referenceObject) {
    LogInfo(FormatColour(section.value_or(""), logMessage), referenceObject);
}

// The leading :: reaches the engine's free function. Without it the name would find this class's
// own method, which takes three arguments, and the call wouldn't compile. The same holds for
// LogError and Log below.
void LogHandler_Engine::LogWarning(const OptionalText& section, const std::string& logMessage,
                                   const Tracked* referenceObject) {
    ::LogWarning(FormatColour(section.value_or(""), logMessage), referenceObject);
}

void LogHandler_Engine::LogError(const OptionalText& section, const std::string& logMessage,
                                 const Tracked* referenceObject) {
    ::LogError(FormatColour(section.value_or(""), logMessage), referenceObject);
}

void LogHandler_Engine::LogException(const std::exception& e) { ::Log(LogKind::Exception, e.what()); }
// The section is dropped here, so both forms give the same entry.
void LogHandler_Engine::LogException(const std::string&, const std::exception& e) { LogException(e); }

// --- Standard output

void LogHandler_Console::Log(const OptionalText& section, const std::string& logMessage, const Tracked*) {
    // An absent section prints as empty brackets, just like an empty one: "Debug: [] text".
    std::printf("Debug: [%s] %s\n", section.value_or("").c_str(), logMessage.c_str());
}

void LogHandler_Console::LogWarning(const OptionalText& section, const std::string& logMessage, const Tracked*) {
    std::printf("Warn: [%s] %s\n", section.value_or("").c_str(), logMessage.c_str());
}

void LogHandler_Console::LogError(const OptionalText& section, const std::string& logMessage, const Tracked*) {
    std::printf("Error: [%s] %s\n", section.value_or("").c_str(), logMessage.c_str());
}

void LogHandler_Console::LogException(const std::exception& e) {
    std::printf("EXCEPTION: %s\nSTACK: %s\n", e.what(), StackTraceText().c_str());
}

void LogHandler_Console::LogException(const std::string& logSection, const std::exception& e) {
    // The section stands before the stack as well, so a search for it finds both parts.
    std::printf("EXCEPTION: [%s] %s\nSTACK: [%s] %s\n", logSection.c_str(), e.what(), logSection.c_str(),
                StackTraceText().c_str());
}
