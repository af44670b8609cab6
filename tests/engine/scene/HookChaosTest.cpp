// Hooks, routines and handlers may do anything to the objects around them, also
// to those that are just being made or ended. Here they do, at random, while each
// component watches that its own life runs in order.
#include <gmock/gmock.h>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/scene/World.h"

namespace {

// One generator for all decisions, seeded anew in each round, so a seed that fails repeats the
// same deeds.
Random g_random;
std::vector<Ref<Object>> g_objects;
// A deed can call hooks that do further deeds, so this budget is also what ends the recursion.
int g_deeds = 0;  // left in this frame
// Components freed after they had woken, and calls of OnDestroy. The two must be equal once a
// world is gone.
int g_freed = 0, g_ended = 0;

void DoAnything(Object* own);

// Its destructor may be in the middle of a routine that is being stopped. An exception that left a
// destructor would end the program, so the one thrown on purpose is caught here.
struct Local {  // of a routine: cleans up when that is stopped
    ~Local() {
        SCOPED_TRACE("a routine's end");
        try {
            DoAnything(nullptr);
        } catch (const std::runtime_error&) {
        }
    }
};

class Mischief : public Component {
public:
    Ref<Object> m_other;
    FIELDS_AFTER(Component, m_other)
    METHODS(Hear)

    ~Mischief() override { g_freed += m_life != Life::New; }
    void Hear() { DoAnything(&GetObject()); }
    void OnWake() override { Live(Life::New, Life::Off); }
    void OnEnable() override { Live(Life::Off, Life::On); }
    void OnStart() override {
        // exchange returns the old value, so a second OnStart finds true and fails.
        EXPECT_FALSE(std::exchange(m_isStarted, true));
        Live(Life::On, Life::On);
    }
    void OnStep() override { Tick(); }
    void OnFrame() override {
        EXPECT_NE(std::exchange(m_frame, GetWorld().Time().frame), GetWorld().Time().frame) << "two calls in one frame";
        Tick();
    }
    void OnDisable() override { Live(Life::On, Life::Off); }
    void OnDestroy() override {
        ++g_ended;
        Live(Life::Off, Life::Ended);
    }
    void OnMoved() override { Hear(); }
    void OnParentChanged() override { Hear(); }

    // The local is made before the first wait and lives as long as the routine does, so its
    // destructor runs both when the routine finishes and when it is stopped halfway.
    Routine Tell() {
        const Local local;
        for (int i = 0; i < 3; ++i) {
            if (g_random.Int(0, 2))
                co_await NextFrame();
            else
                co_await Seconds(0.03);
            Hear();
        }
    }

private:
    // The path is New, Off, On, back and forth between Off and On, and from Off to Ended. A
    // component freed while still New never woke, so no OnDestroy is expected of it.
    enum class Life { New, Off, On, Ended };
    void Live(Life expected, Life next) {
        EXPECT_EQ(m_life, expected);
        // Set before Hear, because that may disable or destroy this very component, and the nested
        // hooks check the new state.
        m_life = next;
        Hear();
    }
    void Tick() {
        EXPECT_TRUE(m_life == Life::On && m_isStarted && !IsGone());
        Hear();
    }
    Life m_life = Life::New;
    bool m_isStarted = false;
    int64_t m_frame = -1;
};
COMPONENT(Mischief)

Object* AnyObject(Object* own) {
    // May return null: own is null when a routine's end asks, and the list can hold references to
    // objects that are gone.
    if (g_objects.empty() || g_random.Int(0, 3) == 0) return own;
    return g_objects[static_cast<size_t>(g_random.Int(0, static_cast<int>(g_objects.size())))].Get();
}

void DoAnything(Object* own) {
    // Int leaves out its upper end, so this draws 0, 1 or 2 and goes on in one case of three.
    if (g_deeds <= 0 || g_random.Int(0, 3)) return;
    --g_deeds;
    Object* one = AnyObject(own);
    Object* other = AnyObject(own);
    if (!one || g_random.Int(0, 6) == 0) {
        Object& made = Object::Create("made", {other, g_random.Int(0, 4) != 0});
        g_objects.push_back(&made);
        made.Add<Mischief>();
        return;
    }
    auto* mischief = one->Find<Mischief>();
    switch (g_random.Int(0, 13)) {
        case 0: one->Add<Mischief>(); break;
        case 1: Destroy(one); break;
        case 2: DestroyNow(one); break;
        case 3: Destroy(mischief); break;
        case 4: DestroyNow(mischief); break;
        case 5:
            // An object must not get a parent from its own tree, or the tree would become a ring.
            if (!other || !other->IsInTreeOf(*one)) one->SetParent(other);
            break;
        case 6: one->SetActive(!one->IsActive()); break;
        case 7:
            // The hooks of the first switch run before the second one reads the state, which they
            // may have changed.
            one->SetActive(!one->IsActive());
            one->SetActive(!one->IsActive());
            break;
        case 8:
            if (mischief) mischief->SetEnabled(!mischief->IsEnabled());
            break;
        case 9:
            // A clone brings the whole tree with it, so wide ones are not copied, to slow down the
            // growth.
            if (one->Children().size() < 3) g_objects.push_back(&Clone(*one, {.parent = other}));
            break;
        case 10:
            if (mischief) mischief->StartRoutine(mischief->Tell());
            break;
        case 11: one->SendToTree("Hear"); break;
        case 12: throw std::runtime_error("mischief");
    }
}

TEST(HookChaos, LeavesEveryLifeInOrderAndNothingBehind) {
    SetLogConsole(false);
    // Stops at the first seed that fails, and the trace names it.
    for (int seed = 0; seed < 300 && !testing::Test::HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        g_random.Seed(seed);
        g_objects.clear();
        g_freed = g_ended = 0;
        {
            World world;
            for (int frame = 0; frame < 30; ++frame) {
                g_deeds = 40;
                // A new object in each frame keeps things going even when the deeds have destroyed
                // the others.
                g_objects.push_back(&Object::Create("start"));
                g_objects.back()->Add<Mischief>();
                world.Frame(0.03);
            }
            // Refilled so that the hooks called while the world is torn down can still do their
            // mischief.
            g_deeds = 40;
        }
        EXPECT_EQ(g_freed, g_ended);
    }
    SetLogConsole(true);
}

}  // namespace
