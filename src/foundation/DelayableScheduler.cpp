/*
 * Runs queued tasks one after another from a world's Frame phase, going on within a frame until a
 * time threshold is passed. A TaskQueue only collects: QueueExecution puts copies of its tasks at
 * the end of the scheduler's master queue, ExecuteNow right behind the first. Step drives the
 * states; the first task stays at the front while it runs or is awaited, until FinishFirstTask
 * takes it off.
 */
#include "foundation/DelayableScheduler.h"

#include "engine/base/Clock.h"
#include "engine/base/Guard.h"
#include "engine/base/TextForms.h"
#include "engine/render/Graphics.h"
#include "engine/scene/World.h"
#include "platform/core/VorlaCore.h"

// --- TaskQueue

void DelayableScheduler::TaskQueue::AppendTasks(const std::vector<Action>& actionTasks, std::string_view taskName) {
    for (const Action& task : actionTasks) AppendTask(task, taskName);
}

void DelayableScheduler::TaskQueue::AppendTasks(const TaskQueue& tasks) {
    const std::list<Task> copy = tasks.m_delayedTasks;  // it may be this queue
    m_delayedTasks.insert(m_delayedTasks.end(), copy.begin(), copy.end());
}

std::list<DelayableScheduler::TaskQueue::Task> DelayableScheduler::TaskQueue::HandOver() const {
    std::list<Task> tasks = m_delayedTasks;
    if (!m_onFailure) return tasks;
    // One pointer shared by the whole handover also serves as its mark: after a failure
    // FinishFirstTask drops the waiting tasks that hold the same one. Two runs of one queue get
    // different pointers, so a failure in one spares the other.
    const auto onFailure = std::make_shared<const Action>(m_onFailure);
    for (Task& task : tasks) task.onFailure = onFailure;
    return tasks;
}

void DelayableScheduler::TaskQueue::QueueExecution() const { QueueExecution(Global()); }
void DelayableScheduler::TaskQueue::ExecuteNow() const { ExecuteNow(Global()); }

void DelayableScheduler::TaskQueue::QueueExecution(DelayableScheduler& scheduler) const {
    scheduler.m_masterQueue.splice(scheduler.m_masterQueue.end(), HandOver());
    scheduler.Start();
}

void DelayableScheduler::TaskQueue::ExecuteNow(DelayableScheduler& scheduler) const {
    std::list<Task>& master = scheduler.m_masterQueue;
    if (master.empty()) master.push_back({[] {}, nullptr});  // something to insert behind
    std::list<Task> tasks = HandOver();
    if (scheduler.m_isInTask) {
        // Started from within a task, those without a handler take over that task's, if it has
        // one, and so are dropped together with its batch when one fails.
        for (Task& task : tasks) {
            if (!task.onFailure) task.onFailure = master.front().onFailure;
        }
    }
    // Behind the first, which may be running and is still to be popped: if A, out of A and B,
    // executes X and Y now, the order becomes A, X, Y, B.
    master.splice(std::next(master.begin()), tasks);
    scheduler.Start();
}

// --- The runner

DelayableScheduler& DelayableScheduler::Global() { return World::Current().Service<DelayableScheduler>(); }

DelayableScheduler::DelayableScheduler(World& world) : m_world(world) {
    world.OnPhase(Phase::Frame, 0, [this] { Step(); });
}

void DelayableScheduler::Start() {
    if (m_state == State::Idle) m_state = State::Starting;
}

// Where no frames are drawn, work takes no time: a break would let a slow machine's trucks settle before the start.
double DelayableScheduler::Now() const {
    const auto* graphics = m_world.ServiceIfMade<Graphics>();
    const bool isSeen = graphics && graphics->IsDrawing();
    return m_world.Time().real + (isSeen ? TheClock().RealSeconds() - m_stepBegan : 0);
}

void DelayableScheduler::Step() {
    if (m_state == State::Idle) return;
    m_stepBegan = TheClock().RealSeconds();

    if (m_state == State::Awaiting) {
        AwaitFirstTask();  // when it has ended, the next task still waits for the next frame
        return;
    }
    if (m_state == State::TaskOver) {
        FinishFirstTask();
    } else {
        m_lastBreak = Now();
        m_state = State::Working;
    }

    while (m_state == State::Working) {
        if (m_masterQueue.empty()) {
            m_state = State::Idle;
            return;
        }
        // The reference stays good while the task adds others, as a std::list doesn't move its
        // elements.
        const Task& task = m_masterQueue.front();
        if (task.action) {
            Run(task.action);
            FinishFirstTask();
        } else if (Run([&] { m_awaited = task.observable(); })) {
            AwaitFirstTask();
        } else {
            FinishFirstTask();
        }
    }
}

bool DelayableScheduler::Run(const Action& work) {
    m_isInTask = true;
    const bool hasWorked = Guarded("[DelayableScheduler] a task failed", nullptr, work);
    m_isInTask = false;
    // Kept for FinishFirstTask, which for an awaited task comes only in a later Step.
    if (!hasWorked) m_hasFailed = true;
    return hasWorked;
}

void DelayableScheduler::AwaitFirstTask() {
    bool isOver = true;  // also when it throws
    Run([&] { isOver = m_awaited.Advance(m_world.Time(), false); });
    m_state = isOver ? State::TaskOver : State::Awaiting;
}

void DelayableScheduler::FinishFirstTask() {
    m_awaited = {};
    // Copied out before the pop destroys the task that holds it.
    const auto onFailure = std::exchange(m_hasFailed, false) ? m_masterQueue.front().onFailure : nullptr;
    m_masterQueue.pop_front();
    ++m_totalTasksProcessed;
    if (onFailure) {
        m_masterQueue.remove_if([&](const Task& task) { return task.onFailure == onFailure; });
        Guarded("[DelayableScheduler] after a failed task", nullptr, *onFailure);
    }

    m_state = State::Working;
    const double elapsed = Now() - m_lastBreak;
    // The time runs from m_lastBreak, over all the tasks since then. Above the threshold the loop
    // in Step ends, and the next frame goes on with the queue.
    if (elapsed <= k_taskSecondsThreshold) return;
    VorlaCore::LogWarning("DelayableScheduler :: Task took longer than specified threshold: " +
                          std::string(CurrentTaskName()) + ":  " + FormatFloat(static_cast<float>(elapsed)));
    m_state = State::OnBreak;
}

Routine WaitForNextFrame() { co_await NextFrame(); }
// The condition is taken by value, as the coroutine outlives the call and needs its own copy in
// later frames.
Routine WaitUntil(std::function<bool()> condition) { co_await Until(condition); }
