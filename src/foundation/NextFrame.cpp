/*
 * Keeps the calls asked for in a World, each with its frame number, and runs them from a callback
 * in the Frame phase once that number has passed.
 */
#include "foundation/NextFrame.h"

#include "engine/base/Guard.h"
#include "engine/scene/World.h"

namespace {

struct NextFrameCalls {
    struct Call {
        int64_t askedIn;
        std::function<void()> run;
    };
    World& world;
    std::vector<Call> waiting;

    explicit NextFrameCalls(World& of) : world(of) {
        world.OnPhase(Phase::Frame, -10, [this] { Run(); });
    }

    void Run() {
        std::vector<Call> due;
        std::erase_if(waiting, [&](Call& call) {
            if (call.askedIn >= world.Time().frame) return false;
            due.push_back(std::move(call));
            return true;
        });
        // A call may ask for another, which grows `waiting`; hence the separate list. What is
        // asked for now carries this frame's number and waits.
        for (const Call& call : due) Guarded("next frame", nullptr, call.run);
    }
};

}  // namespace

void OnNextFrame(std::function<void()> call) {
    World& world = World::Current();
    world.Service<NextFrameCalls>().waiting.push_back({world.Time().frame, std::move(call)});
}
