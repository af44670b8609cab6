/*
 * Sends lines to stderr and to the registered listeners, all under one lock. Log prints a line if
 * the console is on and the kind is high enough, then calls the listeners on the caller's thread.
 * LogListener tokens add and remove entries in the same shared state. The lock is held throughout,
 * so a slow listener holds up other threads that log.
 */
#include "engine/base/Log.h"

#include <cstdio>
#include <map>
#include <mutex>

#include "engine/base/StackTrace.h"

namespace {

struct LogState {
    std::recursive_mutex mutex;  // a listener may log
    std::map<int, std::function<void(const LogLine&)>> listeners;
    int nextId = 1;
    bool console = true;
    LogKind consoleFrom = LogKind::Info;
};

LogState& State() {
    static auto* state = new LogState;  // outlives statics that log as they end
    return *state;
}

}  // namespace

void Log(LogKind kind, std::string_view text, const Tracked* context) {
    LogState& state = State();
    const std::lock_guard lock(state.mutex);
    LogLine line{kind, std::string(text), {}, context};
    // Only listeners get the stack, so without one no trace is made.
    if (kind >= LogKind::Error && !state.listeners.empty()) line.stack = StackTraceText(2);
    if (state.console && kind >= state.consoleFrom) {
        static constexpr const char* k_prefixes[] = {"", "warning: ", "error: ", "exception: "};
        std::fprintf(stderr, "%s%s\n", k_prefixes[static_cast<int>(kind)], line.text.c_str());
    }
    // The loop runs over a copy. The check by id skips a listener removed meanwhile, and a new one
    // hears only later lines.
    const auto listeners = state.listeners;  // one may come or go meanwhile
    for (const auto& [id, hear] : listeners) {
        if (state.listeners.contains(id)) hear(line);
    }
}

void LogException(std::string_view where, const std::exception& error, const Tracked* context) {
    Log(LogKind::Exception, std::string(where) + ": " + error.what(), context);
}

LogListener::LogListener(std::function<void(const LogLine&)> hear) {
    const std::lock_guard lock(State().mutex);
    m_id = State().nextId++;
    State().listeners.emplace(m_id, std::move(hear));
}

LogListener::~LogListener() {
    const std::lock_guard lock(State().mutex);
    State().listeners.erase(m_id);
}

void SetLogConsole(bool on, LogKind from) {
    const std::lock_guard lock(State().mutex);
    State().console = on;
    State().consoleFrom = from;
}
