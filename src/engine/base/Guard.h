#pragma once

#include <concepts>
#include <exception>
#include <string>

#include "engine/base/Log.h"

// Runs something that must not take its caller down: a hook, a handler, a
// task. What it throws is logged with its context, and the caller goes on.
// `where` is a text, or a function that makes one only when it is needed.
template <class Where, class F>
bool Guarded(const Where& where, const Tracked* context, F&& call) {
    const auto place = [&]() -> std::string {
        if constexpr (std::invocable<Where>)
            return where();
        else
            return std::string(where);
    };
    try {
        call();
        return true;
    } catch (const std::exception& error) {
        LogException(place(), error, context);
    } catch (...) {
        Log(LogKind::Exception, place() + ": something that is no exception was thrown", context);
    }
    return false;
}
