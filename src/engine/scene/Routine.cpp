/*
 * Drives a coroutine until it finishes, when Advance returns true, or meets a wait that isn't
 * over, when it returns false. A wait's clock starts when Advance first sees it, and later calls
 * poll it.
 */
#include "engine/scene/Routine.h"

#include "engine/scene/World.h"

bool Routine::Advance(Handle handle, const FrameTime& now, bool isFrameEnd) {
    promise_type& promise = handle.promise();
    while (true) {
        if (promise.inner) {
            // The innermost routine goes first; once it ends, its awaiter goes on in this same
            // call.
            if (!Advance(promise.inner, now, isFrameEnd)) return false;
            promise.inner = {};
        } else if (promise.wait) {
            if (promise.isWaitNew) {
                promise.wait->Begin(now);
                promise.isWaitNew = false;
                // Asked for at a frame's end, the next frame's end is meant.
                if (isFrameEnd && promise.wait->IsForFrameEnd()) return false;
            }
            // A frame-end wait can end only in a frame-end pass, and other waits only outside one.
            if (promise.wait->IsForFrameEnd() != isFrameEnd || !promise.wait->IsOver(now)) return false;
            promise.wait = nullptr;
        }
        if (handle.done()) return true;
        handle.resume();
        if (handle.done()) {
            // An awaited routine's error surfaces in the one that awaits it.
            return true;
        }
    }
}

void WaitFrame::Begin(const FrameTime& now) { frame = now.frame; }
bool WaitFrame::IsOver(const FrameTime& now) { return now.frame > frame; }

void WaitSeconds::Begin(const FrameTime& now) { until = (isReal ? now.real : now.game) + seconds; }
bool WaitSeconds::IsOver(const FrameTime& now) { return (isReal ? now.real : now.game) >= until; }
