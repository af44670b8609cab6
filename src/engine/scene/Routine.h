#pragma once

#include <coroutine>
#include <cstdint>
#include <exception>
#include <functional>
#include <type_traits>
#include <utility>

struct FrameTime;

// What a routine is waiting for. Lives in the routine's own frame.
struct RoutineWait {
    virtual ~RoutineWait() = default;
    virtual void Begin(const FrameTime& now) = 0;
    virtual bool IsOver(const FrameTime& now) = 0;
    virtual bool IsForFrameEnd() const { return false; }
};

// A story told over several frames, owned by a component:
//
//   Routine LevelBanner::Show() {
//       SetText("GO!");
//       co_await Seconds(1.25);
//       GetObject().SetActive(false);
//   }
//   StartRoutine(Show());
//
// Stopped early, the locals of the routine are destroyed, so they clean up.
//
// A trap: GCC 12 destroys twice what a lambda or a {…} record written inside a
// co_await expression holds by value (a shared_ptr, a string), also within a
// std::function. Capture locals by reference, they live as long as the routine,
// or give the thing a name first.
class Routine {
public:
    struct promise_type {
        RoutineWait* wait = nullptr;
        bool isWaitNew = false;
        std::coroutine_handle<promise_type> inner;  // the routine it awaits
        std::exception_ptr error;

        Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
        std::suspend_always initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { error = std::current_exception(); }
    };
    using Handle = std::coroutine_handle<promise_type>;

    Routine() = default;
    explicit Routine(Handle handle) : m_handle(handle) {}
    Routine(Routine&& other) noexcept : m_handle(std::exchange(other.m_handle, {})) {}
    Routine& operator=(Routine&& other) noexcept {
        std::swap(m_handle, other.m_handle);
        return *this;
    }
    ~Routine() {
        if (m_handle) m_handle.destroy();
    }

    // Runs on as far as it can at this moment. True when it has ended; throws what it threw.
    bool Advance(const FrameTime& now, bool isFrameEnd) {
        if (!m_handle) return true;
        if (!Advance(m_handle, now, isFrameEnd)) return false;
        if (m_handle.promise().error) std::rethrow_exception(std::exchange(m_handle.promise().error, nullptr));
        return true;
    }

    // Awaited by another routine: that one goes on when this one has ended.
    struct Awaiter {
        Handle inner;
        bool await_ready() const { return !inner; }
        void await_suspend(Handle outer) const { outer.promise().inner = inner; }
        void await_resume() const {
            if (inner && inner.promise().error) std::rethrow_exception(inner.promise().error);
        }
    };
    Awaiter operator co_await() const& { return {m_handle}; }

private:
    static bool Advance(Handle handle, const FrameTime& now, bool isFrameEnd);

    Handle m_handle;
};

using RoutineId = uint64_t;  // 0 is none

template <class Wait>
struct WaitAwaiter : Wait {
    explicit WaitAwaiter(Wait wait) : Wait(std::move(wait)) {}
    bool await_ready() const { return false; }
    void await_suspend(Routine::Handle routine) {
        routine.promise().wait = this;
        routine.promise().isWaitNew = true;
    }
    void await_resume() const {}
};

struct WaitFrame : RoutineWait {
    int64_t frame = 0;
    void Begin(const FrameTime& now) override;
    bool IsOver(const FrameTime& now) override;
};
struct WaitFrameEnd : RoutineWait {
    void Begin(const FrameTime&) override {}
    bool IsOver(const FrameTime&) override { return true; }
    bool IsForFrameEnd() const override { return true; }
};
struct WaitSeconds : RoutineWait {
    double seconds = 0, until = 0;
    bool isReal = false;
    WaitSeconds(double length, bool real) : seconds(length), isReal(real) {}
    void Begin(const FrameTime& now) override;
    bool IsOver(const FrameTime& now) override;
};
struct WaitCondition : RoutineWait {
    std::function<bool()> condition;
    explicit WaitCondition(std::function<bool()> isOver) : condition(std::move(isOver)) {}
    void Begin(const FrameTime&) override {}
    bool IsOver(const FrameTime&) override { return condition(); }
};

inline auto NextFrame() { return WaitAwaiter<WaitFrame>(WaitFrame()); }
inline auto FrameEnd() { return WaitAwaiter<WaitFrameEnd>(WaitFrameEnd()); }
inline auto Seconds(double seconds) { return WaitAwaiter<WaitSeconds>(WaitSeconds(seconds, false)); }  // of game time
inline auto RealSeconds(double seconds) { return WaitAwaiter<WaitSeconds>(WaitSeconds(seconds, true)); }
template <class F>
auto Until(F&& condition) {  // looked at once a frame, first at once
    using Condition = std::remove_cvref_t<F>;
    static_assert(std::is_lvalue_reference_v<F> || std::is_trivially_destructible_v<Condition>,
                  "capture by reference here: see the trap at Routine");
    return WaitAwaiter<WaitCondition>(WaitCondition(std::forward<F>(condition)));
}
