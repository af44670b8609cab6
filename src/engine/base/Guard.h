#pragma once

#include <exception>
#include <string_view>

#include "engine/base/Log.h"

// Runs something that must not take its caller down: a hook, a handler, a
// task. What it throws is logged with its context, and the caller goes on.
template <class F>
bool Guarded(std::string_view where, const Tracked* context, F&& call) {
    try {
        call();
        return true;
    } catch (const std::exception& error) {
        LogException(where, error, context);
    } catch (...) {
        Log(LogKind::Exception, std::string(where) + ": something that is no exception was thrown", context);
    }
    return false;
}
