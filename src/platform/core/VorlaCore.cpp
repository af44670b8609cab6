#include "platform/core/VorlaCore.h"

#include "engine/base/Guard.h"

COMPONENT(VorlaCore)

namespace {

// Not in the component: other threads may not even look for that.
struct {
    std::mutex mutex;
    std::vector<std::function<void()>> actions;
} g_queue;

}  // namespace

void VorlaCore::OnWake() {
    StartRoutine(MainThreadExecutor());
}

void VorlaCore::OnDestroy() {
    const std::lock_guard lock(g_queue.mutex);
    g_queue.actions.clear();
}

// --- Main thread

void VorlaCore::ExecuteOnMainThread(std::function<void()> action) {
    const std::lock_guard lock(g_queue.mutex);
    g_queue.actions.push_back(std::move(action));
}

Routine VorlaCore::MainThreadExecutor() {
    while (true) {
        co_await FrameEnd();
        std::vector<std::function<void()>> batch;
        {
            const std::lock_guard lock(g_queue.mutex);
            batch.swap(g_queue.actions);
        }
        for (const auto& action : batch) Guarded("VorlaCore.ExecuteOnMainThread", this, action);
    }
}

// --- The device

bool VorlaCore::IsDeviceTV() {
    return false;
}
