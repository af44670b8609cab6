/*
 * Counts allocations by replacing the global operator new and delete, then checks that a driven
 * truck makes none once its scene has warmed up. The replaced operator adds to a counter that the
 * test reads before and after 300 frames.
 */
#include <cstdlib>
#include <new>

#include "Scene.h"
#include "TestTruck.h"

// Counts every allocation of this test program. Box2D's own come from malloc,
// in blocks that a steady race reuses.
namespace {
thread_local size_t g_allocations = 0;
}

[[gnu::noinline]] void* operator new(size_t size) {
    ++g_allocations;
    // malloc may return null for a size of 0, which would look like exhausted memory.
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace {

using AllocationTest = PhysicsScene;

TEST_F(AllocationTest, ASteadyStepAllocatesNothing) {
    MakeGround({{-20, 0}, {100, 0}, {400, 0}});
    Make(
        "<object layer='Default'><EdgeCollider points='-50,0.2 500,0.2' isTrigger='true'/><AreaEffector "
        "linearDrag='0.1'/></object>"
        "<object name='Water' at='90 -1 0'><BoxCollider size='50 4' isTrigger='true'/><BuoyancyEffector "
        "density='0.1'/></object>");
    TestDriver& driver = *MakeTestTruck().Find<TestDriver>();
    driver.m_gas = true;
    Run(3);
    const size_t before = g_allocations;
    for (int i = 0; i < 300; ++i) m_world.Frame(1 / 60.0);
    EXPECT_EQ(g_allocations, before);
    // A truck at rest would prove little, so it must have come far.
    EXPECT_GT(driver.m_near->Position().x, 60);
}

}  // namespace
