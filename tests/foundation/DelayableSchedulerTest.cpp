/*
 * Puts tasks into queues, runs the world frame by frame and checks which tasks ran in which frame.
 * Tasks leave their names in a list, and AfterAFrame runs one frame and hands over what was added,
 * so an expectation speaks of that frame alone. Covered are the order of queues, tasks that wait,
 * the time a frame may spend on work, and failures. The time that work takes comes from a test
 * clock, so seconds of work cost none.
 */
#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/render/Graphics.h"
#include "engine/render/Window.h"
#include "engine/scene/World.h"
#include "foundation/DelayableScheduler.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class SchedulerTest : public testing::Test {
protected:
    using TaskQueue = DelayableScheduler::TaskQueue;
    auto Note(std::string what) {
        return [this, what] { m_done.push_back(what); };
    }
    // Taking the names empties the list for the next frame.
    std::vector<std::string> AfterAFrame(double seconds = 0.02) {
        m_world.Frame(seconds);
        return std::exchange(m_done, {});
    }

    // The work in these tests takes time by moving this clock on, not by sleeping.
    TestClock m_clock;
    World m_world;
    DelayableScheduler& m_scheduler = DelayableScheduler::Global();
    std::vector<std::string> m_done;
};

TEST_F(SchedulerTest, ActionsRunBackToBackInOneFrame) {
    TaskQueue queue;
    queue.AppendTasks({Note("a"), Note("b"), Note("c")});
    queue.QueueExecution();
    EXPECT_THAT(m_done, IsEmpty());
    EXPECT_EQ(m_scheduler.TaskCount(), 3);
    EXPECT_THAT(AfterAFrame(), ElementsAre("a", "b", "c"));
    EXPECT_EQ(m_scheduler.TaskCount(), 0);
    EXPECT_EQ(m_scheduler.TotalTasksProcessed(), 3);
    // A queue keeps its tasks after they have run and can be queued again.
    queue.QueueExecution();
    EXPECT_THAT(AfterAFrame(), ElementsAre("a", "b", "c"));
}

TEST_F(SchedulerTest, ExecuteNowGoesAheadOfWhatWaits) {
    TaskQueue inner, outer;
    inner.AppendTasks({Note("inner 1"), Note("inner 2")});
    outer.AppendTask([&] {
        m_done.push_back("outer");
        // Called from a running task, this puts the inner tasks right behind it, before the "last"
        // that already waits.
        inner.ExecuteNow();
    });
    outer.AppendTask(Note("last"));
    outer.QueueExecution();
    EXPECT_THAT(AfterAFrame(), ElementsAre("outer", "inner 1", "inner 2", "last"));

    inner.ExecuteNow();  // idle: behind one task that does nothing
    // The two tasks of the queue and the empty one ahead of them.
    EXPECT_EQ(m_scheduler.TaskCount(), 3);
    EXPECT_THAT(AfterAFrame(), ElementsAre("inner 1", "inner 2"));

    outer.QueueExecution();
    // The scheduler now holds outer, inner 1, inner 2, last. When outer runs it calls ExecuteNow
    // itself and puts a second pair directly behind it, hence the pair twice before "last".
    inner.ExecuteNow();  // behind the first of those that wait
    EXPECT_THAT(AfterAFrame(), ElementsAre("outer", "inner 1", "inner 2", "inner 1", "inner 2", "last"));
}

TEST_F(SchedulerTest, AnAwaitedTaskCostsOneFrameMoreThanItTakes) {
    bool isReady = true;
    TaskQueue queue;
    queue.AppendTask([&] { return WaitUntil([&] { return isReady; }); });
    queue.AppendTask([&] {
        m_done.push_back("next");
        // Runs before the next task begins to wait, so that one finds its condition unmet and
        // really has to wait.
        isReady = false;
    });
    queue.AppendTask([&] { return WaitUntil([&] { return isReady; }); });
    queue.AppendTask(Note("last"));
    queue.QueueExecution();
    EXPECT_THAT(AfterAFrame(), IsEmpty());  // over at once, and yet a frame
    EXPECT_THAT(AfterAFrame(), ElementsAre("next"));
    EXPECT_THAT(AfterAFrame(), IsEmpty());
    // The wait ends during the next frame, and what follows it runs in the one after.
    isReady = true;
    EXPECT_THAT(AfterAFrame(), IsEmpty());
    EXPECT_THAT(AfterAFrame(), ElementsAre("last"));
}

TEST_F(SchedulerTest, TwoSecondsOfWorkGiveTheScreenAFrame) {
    SetLogConsole(false);
    Window::OpenOffscreen(64, 36);
    m_world.Service<Graphics>();
    const auto work = [this](std::string what, double seconds) {
        return [this, what, seconds] {
            m_clock.Advance(seconds);
            m_done.push_back(what);
        };
    };
    TaskQueue queue;
    // The work adds up within a frame: after a and b it is 2 seconds, which is not yet too much,
    // so c still runs. At 2.5 the scheduler stops and leaves d and e, 1.6 together, to the next
    // frame.
    queue.AppendTasks({work("a", 1), work("b", 1), work("c", 0.5), work("d", 1.5), work("e", 0.1)});
    queue.QueueExecution();
    EXPECT_THAT(AfterAFrame(), ElementsAre("a", "b", "c"));
    EXPECT_THAT(AfterAFrame(), ElementsAre("d", "e"));
    // Nobody looks: a slow machine has the frames of a fast one.
    m_world.Service<Graphics>().m_isOn = false;
    queue.QueueExecution();
    EXPECT_THAT(AfterAFrame(), ElementsAre("a", "b", "c", "d", "e"));
    // Drawing is on again but the window is closed: either of the two missing is enough to run
    // everything in one frame.
    m_world.Service<Graphics>().m_isOn = true;
    Window::Close();
    queue.QueueExecution();
    EXPECT_THAT(AfterAFrame(), ElementsAre("a", "b", "c", "d", "e"));
    SetLogConsole(true);
}

TEST_F(SchedulerTest, AFailingTaskIsDroppedAloneUnlessItsQueueSaysOtherwise) {
    SetLogConsole(false);
    const auto fail = [] { throw std::runtime_error("broken stage"); };
    // Captures nothing on purpose: a coroutine lambda finds its captures in the lambda object,
    // which may be gone when the routine goes on.
    const auto failLater = []() -> Routine {
        co_await NextFrame();
        throw std::runtime_error("broken stage");
    };
    TaskQueue boot;
    boot.AppendTask(fail);
    boot.AppendTask(failLater);
    boot.AppendTask(Note("boot goes on"));
    boot.QueueExecution();
    // The first failure is dropped and failLater begins. It throws in the second frame, and the
    // third goes on with the rest of the queue.
    AfterAFrame();
    AfterAFrame();
    EXPECT_THAT(AfterAFrame(), ElementsAre("boot goes on"));

    TaskQueue stage, sections, other;
    sections.AppendTask(fail);
    sections.AppendTask(Note("more sections"));
    // The sections have no failure handler of their own. As they were started from a task of the
    // stage, their failure counts as the stage's: "more sections" and "race" are dropped and the
    // handler runs. The other queue isn't touched.
    stage.AppendTask([&] { sections.ExecuteNow(); });
    stage.AppendTask(Note("race"));
    stage.OnFailure(Note("back to the menu"));
    other.AppendTask(Note("other"));
    stage.QueueExecution();
    other.QueueExecution();
    EXPECT_THAT(AfterAFrame(), ElementsAre("back to the menu", "other"));
    SetLogConsole(true);
}

}  // namespace
