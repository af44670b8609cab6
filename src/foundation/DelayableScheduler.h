#pragma once

#include <functional>
#include <list>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/scene/Routine.h"

class World;

// Runs work that must happen in a fixed order but may take several frames: the
// start-up list, loading a stage. Tasks run one at a time from the master
// queue. Actions run back to back within a frame; a routine is waited for.
// After more than two seconds of that the runner gives the screen one frame.
//
//   DelayableScheduler::TaskQueue queue;
//   queue.AppendTask([this] { LoadTruck(); });
//   queue.AppendTask([this] { return WaitUntil([this] { return m_isReady; }); });
//   queue.QueueExecution();
//
// A task that throws is logged and dropped, and the rest goes on, unless its
// queue says otherwise with OnFailure. A queue that a task hands to ExecuteNow
// shares the fate of that task's queue.
class DelayableScheduler {
public:
    using Action = std::function<void()>;
    using ObservableTask = std::function<Routine()>;  // done when the routine ends

    class TaskQueue {
    public:
        template <class F>
        void AppendTask(F task, std::string_view /*taskName*/ = {}) {
            if constexpr (std::is_same_v<std::invoke_result_t<F&>, Routine>) {
                m_delayedTasks.push_back({nullptr, std::move(task)});
            } else {
                m_delayedTasks.push_back({std::move(task), nullptr});
            }
        }
        void AppendTasks(const std::vector<Action>& actionTasks, std::string_view taskName = {});
        void AppendTasks(const TaskQueue& tasks);
        size_t TaskCount() const { return m_delayedTasks.size(); }

        // When a task of this queue throws, the rest of the queue is dropped and this runs.
        void OnFailure(Action instead) { m_onFailure = std::move(instead); }

        void QueueExecution() const;  // behind everything that waits
        void QueueExecution(DelayableScheduler& scheduler) const;
        void ExecuteNow() const;  // right after the task that runs now
        void ExecuteNow(DelayableScheduler& scheduler) const;

    private:
        friend class DelayableScheduler;
        struct Task {
            Action action;
            ObservableTask observable;
            std::shared_ptr<const Action> onFailure = nullptr;  // shared by the tasks of one hand-over
        };
        std::list<Task> HandOver() const;

        std::list<Task> m_delayedTasks;
        Action m_onFailure;
    };

    static DelayableScheduler& Global();  // new with every World
    explicit DelayableScheduler(World& world);
    DelayableScheduler(const DelayableScheduler&) = delete;
    DelayableScheduler& operator=(const DelayableScheduler&) = delete;

    int32_t TaskCount() const { return static_cast<int32_t>(m_masterQueue.size()); }  // the running one included
    int32_t TotalTasksProcessed() const { return m_totalTasksProcessed; }
    std::string_view CurrentTaskName() const { return {}; }  // names aren't kept

private:
    using Task = TaskQueue::Task;
    static constexpr double k_taskSecondsThreshold = 2;  // of real time between forced breaks

    void Start();
    void Step();
    bool Run(const Action& work);  // logs what it throws
    void AwaitFirstTask();
    void FinishFirstTask();
    double Now() const;  // real time, also of this moment within a frame

    World& m_world;
    std::list<Task> m_masterQueue;  // the first is the one running now
    int32_t m_totalTasksProcessed = 0;
    enum class State : uint8_t { Idle, Starting, Working, Awaiting, TaskOver, OnBreak };
    State m_state = State::Idle;
    bool m_isInTask = false;
    bool m_hasFailed = false;  // the first task
    double m_lastBreak = 0;
    double m_stepBegan = 0;
    Routine m_awaited;
};

// The usual tasks that take time.
Routine WaitForNextFrame();
Routine WaitUntil(std::function<bool()> condition);
