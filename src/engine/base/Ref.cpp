#include "engine/base/Ref.h"

#include <vector>

// Objects are made and destroyed on the main thread only, so the table has no lock.
namespace {

struct Slots {
    std::vector<uint32_t> generations{0};  // slot 0 is the handle of nothing
    std::vector<uint32_t> free;
};

Slots& TheSlots() {
    static auto* slots = new Slots;  // outlives every static Ref at exit
    return *slots;
}

// The same generations without the guard of a static: they are asked thousands of times a frame.
constinit const uint32_t* g_generations = nullptr;

int32_t g_nextInstanceId = 1;

}  // namespace

Tracked::Tracked() : m_instanceId(g_nextInstanceId++) {
    Slots& slots = TheSlots();
    if (slots.free.empty()) {
        m_handle.slot = static_cast<uint32_t>(slots.generations.size());
        slots.generations.push_back(1);
        g_generations = slots.generations.data();
    } else {
        m_handle.slot = slots.free.back();
        slots.free.pop_back();
    }
    m_handle.generation = slots.generations[m_handle.slot];
}

Tracked::~Tracked() {
    Forget();
    TheSlots().free.push_back(m_handle.slot);
}

bool Tracked::IsAlive(Handle handle) { return handle.slot != 0 && g_generations[handle.slot] == handle.generation; }

void Tracked::Forget() {
    if (!IsGone()) ++TheSlots().generations[m_handle.slot];
}
