#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Object.h"

// The clocks of a frame. All are doubles: round only differences to float.
struct FrameTime {
    double game = 0;   // scaled; inside a physics step, that step's time
    double real = 0;   // since start, never scaled or paused
    double delta = 0;  // game seconds of this frame, or of the step
    double realDelta = 0;
    double smoothDelta = 0;  // of real time, over the last frames
    int64_t frame = 0;
    bool isInStep = false;
};

// The parts of a frame, in order. Systems of the floors above add themselves.
enum class Phase {
    Input,    // poll devices; pause, focus, quit
    Scenes,   // scenes asked for earlier are swapped in, then earlier loads arrive
    Step,     // inside each physics step, after every OnStep: effectors, world step, reports, poses
    Pointer,  // pointer and key events go to the interface
    Frame,    // after every OnFrame: signals and the task runner
    Routines,
    Machines,  // state machines
    Late,      // after every OnLateFrame
    Layout,
    Draw,
    End,  // after routines waiting for it: main-thread queue, preference saves; then the destroyed are freed
    Count,
};

// Everything that is alive: objects, clocks and the order of a frame.
// There is one at a time; a test makes its own and steps it.
class World {
public:
    World();
    ~World();  // ends every object, with its hooks
    World(const World&) = delete;
    World& operator=(const World&) = delete;

    static World& Current();
    static bool Exists();
    bool IsEnding() const { return m_isEnding; }  // the last hooks run, and nothing new wakes

    // --- Time
    static constexpr double k_step = 0.02;  // s of a physics step; forces and ghosts depend on it
    void Frame(double realSeconds);         // one whole frame
    const FrameTime& Time() const { return m_time; }
    double TimeScale() const { return m_timeScale; }
    void SetTimeScale(double scale) { m_timeScale = scale; }  // 0 stops steps and game time, never frames
    void RestartSteps();                                      // the next one is due a whole step from now
    void SetLargestFrame(double seconds) { m_largestFrame = seconds; }
    // Frames a second that the main loop keeps to; 0: as many as the display shows.
    int FrameRate() const { return m_frameRate; }
    void SetFrameRate(int framesPerSecond) { m_frameRate = framesPerSecond; }

    // --- Systems
    // Runs in that phase of every frame, lower orders first; from the next frame on, if it runs now.
    void OnPhase(Phase phase, int order, std::function<void()> run);
    // The one T of this world, made on first use with T(World&). Physics, audio
    // and the like live here, so that each test starts with fresh ones.
    template <class T>
    T& Service();
    template <class T>
    T* ServiceIfMade() const;

    // --- The phone. Every component of an active object hears these.
    void Pause(bool isPaused);
    void Focus(bool hasFocus);
    void Quit();  // OnQuit, once; a phone pauses before it ends an app, so this does
    // The main loop ends after this frame. Who started the program learns whether it has failed.
    void AskToQuit(bool hasFailed = false) {
        m_isQuitAsked = true;
        m_hasFailed |= hasFailed;
    }
    bool IsQuitAsked() const { return m_isQuitAsked; }
    bool HasFailed() const { return m_hasFailed; }

    // --- Searches: active objects only unless told otherwise, kept ones included
    const std::vector<Object*>& Roots() const { return m_roots; }
    template <class T>
    T* Find() const;
    template <class T>
    std::vector<T*> FindAll(Inactive inactive = Inactive::Skip) const;
    Object* FindObject(std::string_view nameOrPath) const;
    std::vector<Object*> FindByTag(std::string_view tag, Inactive inactive = Inactive::Skip) const;
    void Send(std::string_view method, const Value& argument = {});  // to every active object

    // --- Scenes
    // Asked for now, there in a later frame. `read` gives a template whose children are the
    // scene's objects; when it throws, all stays as it is. A replacing scene first ends every
    // object that isn't kept; an additive one joins them.
    struct SceneLoad {
        bool isDone = false;
    };
    using SceneReader = std::function<std::unique_ptr<Object>()>;
    std::shared_ptr<SceneLoad> LoadScene(std::string name, bool isAdditive, SceneReader read);
    void KeepAcrossScenes(Object& topLevel);

private:
    friend class Object;
    friend class Component;
    friend Object& Clone(const Object&, const CloneOptions&);
    friend void Destroy(Object*);
    friend void Destroy(Component*);
    friend void DestroyNow(Object*);
    friend void DestroyNow(Component*);

    struct Callback {
        int order;
        int32_t id;
        Component* component;  // null once it left
        bool operator<(const Callback& other) const {
            return order != other.order ? order < other.order : id < other.id;
        }
    };
    struct CallbackList {
        std::vector<Callback> sorted, joining;
        void Add(int order, Component& component);
        void Remove(int order, Component& component);
        void Settle();  // before each run
    };
    struct System {
        int order;
        std::function<void()> run;
    };
    struct SystemList {
        std::vector<System> sorted, joining;  // the latter until the phase begins again
    };
    struct RunningRoutine {
        RoutineId id = 0;
        std::string name;
        Component* owner = nullptr;  // null once stopped
        Routine routine;
        bool isAdvancing = false;
    };

    void Activate(Object& object);
    void Deactivate(Object& object);
    void Wake(Component& component);
    void Refresh(Component& component);  // OnEnable or OnDisable, if its state calls for it
    void JoinCallbacks(Component& component);
    void LeaveCallbacks(Component& component);
    void Bury(Object& object);  // a whole tree reads as none from now on
    void Bury(Component& component);
    void RunLastHooks(Object& object);
    void RunLastHooks(Component& component);

    void RunStarts();
    void RunSteps();
    void RunCallbacks(CallbackList& list, void (Component::*hook)(), const char* name);
    void RunSystems(Phase phase);
    void RunRoutines(bool isFrameEnd);
    void Advance(const std::shared_ptr<RunningRoutine>& routine, bool isFrameEnd);
    void StopRoutines(const std::function<bool(const RunningRoutine&)>& isMeant);
    void SwapScenes();
    void FreeTheDead();
    template <class F>
    void TellAll(const char* name, const F& call);

    FrameTime m_time;
    double m_timeScale = 1;
    double m_largestFrame = 0.0667;  // s; after a long stall the race goes on late instead of leaping
    double m_gameClock = 0;
    double m_stepsSince = 0;  // game time from which steps are counted
    int64_t m_steps = 0;
    int m_frameRate = 0;
    bool m_isPaused = false, m_isQuitAsked = false, m_hasFailed = false, m_hasQuit = false, m_isEnding = false;

    std::vector<Object*> m_roots;  // owned
    struct PendingScene {
        std::string name;
        bool isAdditive = false;
        SceneReader read;
        std::shared_ptr<SceneLoad> load;
        int64_t askedIn;  // the frame
    };
    std::vector<PendingScene> m_pendingScenes;

    CallbackList m_step, m_frame, m_late;
    std::vector<Component*> m_starting;
    std::vector<std::shared_ptr<RunningRoutine>> m_routines;
    RoutineId m_nextRoutine = 1;

    // Destroyed things keep their memory until the frame's end: the dying have
    // their last hooks still to run, the dead are only waiting to be freed.
    std::vector<Object*> m_dyingObjects, m_deadObjects;
    std::vector<Component*> m_dyingComponents, m_deadComponents;

    std::array<SystemList, static_cast<size_t>(Phase::Count)> m_systems;
    // Each class of service has a number, given on first use: they are asked for thousands of times a frame.
    static size_t NextServiceNumber();
    void* AddService(size_t number, std::shared_ptr<void> service);
    template <class T>
    static size_t ServiceNumber() {
        static const size_t number = NextServiceNumber();
        return number;
    }
    std::vector<std::shared_ptr<void>> m_services;         // by number
    std::vector<std::shared_ptr<void>> m_servicesInOrder;  // ended last made first
};

template <class T>
T& World::Service() {
    if (T* made = ServiceIfMade<T>()) return *made;
    return *static_cast<T*>(AddService(ServiceNumber<T>(), MakeUntyped<T>(*this)));
}

template <class T>
T* World::ServiceIfMade() const {
    const size_t number = ServiceNumber<T>();
    return number < m_services.size() ? static_cast<T*>(m_services[number].get()) : nullptr;
}

template <class T>
T* World::Find() const {
    for (const Object* root : m_roots) {
        if (T* found = root->FindInChildren<T>()) return found;
    }
    return nullptr;
}

template <class T>
std::vector<T*> World::FindAll(Inactive inactive) const {
    std::vector<T*> all;
    for (const Object* root : m_roots) {
        for (T* found : root->FindAllInChildren<T>(inactive)) all.push_back(found);
    }
    return all;
}
