/*
 * Drives a World by hand, one Frame(seconds) at a time, and checks which component hooks run, in
 * what order and inside which call. Teller components, routines and phase systems write short
 * lines into the shared g_story. Story() hands these lines over and empties the list, so a check
 * covers what happened since the previous one. SceneTest brings a new world and a cleared story
 * for its tests; the layer mask test at the end needs neither.
 */
#include <gmock/gmock.h>

#include "engine/base/Log.h"
#include "engine/scene/Layers.h"
#include "engine/scene/World.h"

using testing::ElementsAre;

namespace {

std::vector<std::string> g_story;

class Teller : public Component {
public:
    std::string m_name;
    Ref<Object> m_other;
    FIELDS_AFTER(Component, m_name, m_other)
    METHODS(Greet)

    void Greet() { Tell("greet"); }
    void OnWake() override { Tell("wake"); }
    void OnEnable() override { Tell("enable"); }
    void OnStart() override { Tell("start"); }
    void OnStep() override { Tell("step"); }
    void OnFrame() override { Tell("frame"); }
    void OnLateFrame() override { Tell("late"); }
    void OnDisable() override { Tell("disable"); }
    void OnDestroy() override { Tell("destroy"); }

private:
    void Tell(const char* what) { g_story.push_back(m_name + " " + what); }
};
COMPONENT(Teller)

class SceneTest : public testing::Test {
protected:
    SceneTest() { g_story.clear(); }
    std::vector<std::string> Story() { return std::exchange(g_story, {}); }
    static Teller& Make(const std::string& name, Object* parent = nullptr, bool isActive = true) {
        // The callback sets the name before OnWake runs, so the first line can already read "a
        // wake". Set after Add, it would come too late for the wake and enable lines.
        return Object::Create(name, {parent, isActive}).Add<Teller>([&](Teller& teller) { teller.m_name = name; });
    }
    World m_world;
};

TEST_F(SceneTest, HooksRunInsideTheCallAndInTheOrderOfTheFrame) {
    Teller& teller = Make("a");
    EXPECT_THAT(Story(), ElementsAre("a wake", "a enable"));
    // 0.04 seconds hold two fixed steps, so OnStep runs twice and the frame hooks once. OnStart
    // waits for this first frame instead of running at creation.
    m_world.Frame(0.04);
    EXPECT_THAT(Story(), ElementsAre("a start", "a step", "a step", "a frame", "a late"));
    teller.SetEnabled(false);
    teller.SetEnabled(true);
    EXPECT_THAT(Story(), ElementsAre("a disable", "a enable"));
    // No time passes, so no step is due, yet the frame hooks run. OnStart doesn't come back after
    // switching the component off and on.
    m_world.Frame(0);
    EXPECT_THAT(Story(), ElementsAre("a frame", "a late"));
}

TEST_F(SceneTest, AnInactiveParentKeepsItsChildrenAsleep) {
    Object& parent = Object::Create("parent", {nullptr, false});
    Make("child", &parent);
    m_world.Frame(0.02);
    EXPECT_THAT(Story(), ElementsAre());
    parent.SetActive(true);
    EXPECT_THAT(Story(), ElementsAre("child wake", "child enable"));
}

TEST_F(SceneTest, ActiveObjectsAreFoundByNameAndPath) {
    Object& truck = Object::Create("Truck", {&Object::Create("Stage")});
    // Made first but inactive, so the search has to pass it over and reach the second object of
    // the same name.
    Object::Create("Wheel", {&truck, false});
    Object& wheel = Object::Create("Wheel", {&truck});
    for (const char* path : {"Wheel", "Truck/Wheel", "/Stage/Truck/Wheel"})
        EXPECT_EQ(m_world.FindObject(path), &wheel) << path;
    for (const char* path : {"/Wheel", "/Truck/Wheel", "Stage/Wheel", ""})
        EXPECT_EQ(m_world.FindObject(path), nullptr) << path;
}

TEST_F(SceneTest, TheDestroyedReadAsNoneAtOnceAndEndWithTheFrame) {
    const Ref<Teller> teller = &Make("a");
    m_world.Frame(0);
    Story();
    Destroy(&teller->GetObject());
    EXPECT_FALSE(teller);
    EXPECT_THAT(Story(), ElementsAre());
    m_world.Frame(0.02);
    EXPECT_THAT(Story(), ElementsAre("a disable", "a destroy"));
}

TEST_F(SceneTest, DestroyNowRunsTheHooksInsideTheCall) {
    DestroyNow(&Make("a").GetObject());
    EXPECT_THAT(Story(), ElementsAre("a wake", "a enable", "a disable", "a destroy"));
}

TEST_F(SceneTest, AClonePointsToItsOwnParts) {
    Object& tree = Object::CreateInTemplate("truck", nullptr);
    Object& wheel = Object::CreateInTemplate("wheel", &tree);
    tree.Add<Teller>([&](Teller& teller) {
        teller.m_name = "truck";
        // Points into the template. Clone has to redirect it to the copy's own wheel, or the clone
        // would refer to a part of another tree.
        teller.m_other = &wheel;
    });
    EXPECT_THAT(Story(), ElementsAre());  // templates never wake
    Object& clone = Clone(tree, {.position = Vec3(3, 0, 0)});
    EXPECT_THAT(Story(), ElementsAre("truck wake", "truck enable"));
    EXPECT_EQ(clone.Find<Teller>()->m_other, clone.FindChild("wheel"));
    EXPECT_EQ(clone.Position().x, 3);
    delete &tree;
}

TEST_F(SceneTest, WorldPosesHoldBelowMirroredAndFlatParents) {
    // Unchanged, mirrored on one axis, mirrored on two, and flat. A z scale of 0 can't be undone
    // by dividing, but the positions set below have z 0, so nothing they need is lost.
    for (const Vec3 scale : {Vec3(1), Vec3(-1, 1, 1), Vec3(1, -1, 1), Vec3(-1, 1, -1), Vec3(1, 1, 0)}) {
        SCOPED_TRACE(TextForm<Vec3>::Format(scale));
        Object& parent = Object::Create("parent");
        parent.SetPose({1, 2, 0}, FromEuler({0, 0, 30}));
        parent.SetLocalScale(scale);
        Object& child = Object::Create("child", {&parent});
        child.SetPose({3, 4, 0}, FromEuler({0, 0, 80}));
        EXPECT_NEAR(child.Position().x, 3, 1e-5);
        EXPECT_NEAR(child.Position().y, 4, 1e-5);
        EXPECT_NEAR(child.Angles().z, 80, 1e-3);
        // Where one unit along the child's x axis ends up must agree with Right() and Scale(),
        // sign included. Below the unscaled parent, y is the sine of 80 degrees, about 0.985.
        const Vec3 shown = child.PointToWorld({1, 0, 0}) - child.Position();
        EXPECT_NEAR(shown.y, child.Right().y * child.Scale().x, 1e-5);
    }
}

TEST_F(SceneTest, TimeScaleZeroStopsStepsAndGameTimeButNoFrame) {
    Make("a");
    m_world.Frame(0.02);
    Story();
    m_world.SetTimeScale(0);
    const double before = m_world.Time().game;
    m_world.Frame(1);
    EXPECT_THAT(Story(), ElementsAre("a frame", "a late"));
    EXPECT_EQ(m_world.Time().game, before);
}

class Thrower : public Component {
public:
    void OnFrame() override { throw std::runtime_error("boom"); }
};
COMPONENT(Thrower)

TEST_F(SceneTest, ASystemThatJoinsTheRunningPhaseBeginsWithTheNextFrame) {
    m_world.OnPhase(Phase::Frame, 0, [this] {
        g_story.push_back("old");
        // In the first frame "old" is the sole entry and the systems get added. Once other lines
        // stand before it, nothing more is added.
        if (g_story.size() > 1) return;
        // Joins while the phase is running, with orders from 0 down to -9 beside the running
        // system's 0. Whatever their order, none may run in this frame.
        for (int i = 0; i < 10; ++i) m_world.OnPhase(Phase::Frame, -i, [] { g_story.push_back("new"); });
        g_story.push_back("still old");
    });
    m_world.Frame(0.02);
    EXPECT_THAT(Story(), ElementsAre("old", "still old"));
    m_world.Frame(0.02);
    EXPECT_THAT(std::ranges::count(Story(), "new"), 10);
}

TEST_F(SceneTest, AThrowingHookIsLoggedAndTheFrameGoesOn) {
    SetLogConsole(false);
    std::vector<std::string> log;
    const LogListener listener([&](const LogLine& line) { log.push_back(line.text); });
    Object::Create("bad").Add<Thrower>();
    Make("good");
    m_world.Frame(0);
    EXPECT_THAT(log, ElementsAre("bad/Thrower.OnFrame: boom"));
    EXPECT_EQ(Story().back(), "good late");
    SetLogConsole(true);
}

Routine TellSlowly(double seconds) {
    g_story.push_back("begin");
    co_await Seconds(seconds);
    g_story.push_back("end");
}

Routine TellTwice() {
    co_await TellSlowly(0.05);
    co_await NextFrame();
    g_story.push_back("after");
}

TEST_F(SceneTest, ARoutineRunsToItsFirstWaitAtOnceAndAwaitsOthers) {
    Teller& teller = Make("a");
    // Disabled, the component adds no hook lines, and the test shows that its routine runs all the
    // same.
    teller.SetEnabled(false);
    Story();
    teller.StartRoutine(TellTwice());
    EXPECT_THAT(Story(), ElementsAre("begin"));
    // 0.04 of the 0.05 seconds have passed, so nothing is due. The next 0.02 make 0.06 and end the
    // wait; "after" takes one more frame because of NextFrame.
    m_world.Frame(0.04);
    EXPECT_THAT(Story(), ElementsAre());
    m_world.Frame(0.02);
    EXPECT_THAT(Story(), ElementsAre("end"));
    m_world.Frame(0.02);
    EXPECT_THAT(Story(), ElementsAre("after"));
}

TEST_F(SceneTest, ARoutineEndsWithItsObject) {
    Teller& teller = Make("a");
    teller.StartRoutine(TellSlowly(0.05));
    teller.GetObject().SetActive(false);
    // Switching the object on again doesn't revive the routine: the 0.06 seconds below outlast its
    // wait of 0.05, yet "end" doesn't come.
    teller.GetObject().SetActive(true);
    Story();
    m_world.Frame(0.06);
    EXPECT_THAT(Story(), testing::Not(testing::Contains("end")));
}

std::unique_ptr<Object> SceneWith(const std::string& name) {
    // The pointer owns the root and passes it on to the caller; the child belongs to the root
    // through its parent.
    std::unique_ptr<Object> scene(&Object::CreateInTemplate("", nullptr));
    Object::CreateInTemplate(name, scene.get());
    return scene;
}

TEST_F(SceneTest, ASceneArrivesInALaterFrameAndEndsWhatIsNotKept) {
    const Ref<Teller> old = &Make("old");
    const Ref<Teller> kept = &Make("kept");
    m_world.KeepAcrossScenes(kept->GetObject());
    const auto load = m_world.LoadScene("next", false, [] { return SceneWith("new"); });
    EXPECT_TRUE(old);
    m_world.Frame(0);
    EXPECT_TRUE(load->isDone);
    EXPECT_FALSE(old);
    EXPECT_TRUE(kept);
    EXPECT_TRUE(m_world.FindObject("new"));
}

TEST_F(SceneTest, ABrokenSceneLeavesTheOldOneStanding) {
    SetLogConsole(false);
    const Ref<Teller> old = &Make("old");
    const auto load = m_world.LoadScene("broken", false,
                                        []() -> std::unique_ptr<Object> { throw std::runtime_error("it is broken"); });
    m_world.Frame(0);
    // Done means that the load has ended, not that it has worked.
    EXPECT_TRUE(load->isDone);
    EXPECT_TRUE(old);
    SetLogConsole(true);
}

TEST(Layers, AMaskAnswersForNumbersOutsideIt) {
    constexpr LayerMask k_firstAndLast = LayerBit(0) | LayerBit(31);
    // Numbers wrap around at 32: 32 reads as layer 0, which is in the mask, and 33 as layer 1,
    // which isn't.
    EXPECT_TRUE(Contains(k_firstAndLast, 32));
    EXPECT_FALSE(Contains(k_firstAndLast, 33));
    EXPECT_TRUE(Contains(k_firstAndLast, "Default"));
    // Bit 31 answers for an unknown name: this mask has it, while the mask of bit 0 alone says no.
    EXPECT_TRUE(Contains(k_firstAndLast, "no such layer"));
    EXPECT_FALSE(Contains(LayerBit(0), "no such layer"));
}

}  // namespace
