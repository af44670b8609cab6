#pragma once

#include "engine/base/Guard.h"
#include "engine/scene/Object.h"

// Runs a hook of a component, which it may destroy: memory stays until the frame's end.
template <class F>
void RunHook(Component& component, std::string_view name, const F& call) {
    const auto where = [&] {
        return component.GetObject().Path() + "/" + component.GetType().name + "." + std::string(name);
    };
    Guarded(where, &component, call);
}
