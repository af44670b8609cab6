#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/animation/AnimationController.h"
#include "engine/scene/Object.h"

// Plays the states of a controller. It writes only what its present state has
// keys for, and nothing while it is disabled: then the last values stay, and
// code may set its own.
//
// A trigger waits until a way out of some state uses it; the machine is not
// finished while one is waiting.
class Animator : public Component {
public:
    const std::shared_ptr<AnimationController>& Controller() const { return m_controller; }
    void SetController(std::shared_ptr<AnimationController> controller);  // none is allowed; starts afresh

    // --- Parameters. Names that the controller doesn't use are remembered and do no harm.
    void SetTrigger(std::string_view name);
    void ResetTrigger(std::string_view name);
    void SetBool(std::string_view name, bool value) { SetFloat(name, value ? 1.0f : 0.0f); }
    void SetInt(std::string_view name, int value) { SetFloat(name, static_cast<float>(value)); }
    void SetFloat(std::string_view name, float value);
    bool GetBool(std::string_view name) const { return GetFloat(name) != 0; }
    int GetInt(std::string_view name) const { return static_cast<int>(GetFloat(name)); }
    float GetFloat(std::string_view name) const;  // 0 when it was never set
    bool HasWaitingTrigger() const;               // one that leads on from the present state

    // --- States
    const std::string& StateName() const;  // empty without a controller
    float NormalizedTime() const;          // 1 = played once; grows on in loops
    bool IsLooping() const;
    bool IsBlending() const;
    bool IsFinished() const;  // played to its end, with nothing waiting
    void Play(std::string_view state, float normalizedTime = 0);
    void Rebind();  // as when it was made: start state, no parameters, no triggers
    // Sets the trigger, and the state that it leads to is at its end within the next update.
    void FastForward(std::string_view trigger);

    float Speed() const { return m_speed; }
    void SetSpeed(float speed) { m_speed = speed; }

    void Update(double seconds);  // the frame does this; 0 applies triggers and values only

    void OnEnable() override;
    void OnDisable() override;

    FIELDS_AFTER(Component, m_controller, m_speed, m_isRealTime)

    bool m_isRealTime = false;  // machines of the interface: screens open while the game stands still

private:
    struct Target {
        Ref<Object> object;
        const AnimatedProperty* property = nullptr;
        std::array<float, 4> before{};  // the value when the state was entered
    };

    void Enter(int state, float time);
    void Bind();
    bool GoOn();  // takes one way out of the present state; false when none is open
    bool IsOpen(const AnimationWay& way) const;
    bool Has(std::string_view trigger) const;
    void FireEvents(float from, float to);  // times within the state, `from` itself left out
    void Write();

    std::shared_ptr<AnimationController> m_controller;
    float m_speed = 1;

    std::vector<std::string> m_triggers;  // waiting, in the order they were set
    std::map<std::string, float, std::less<>> m_parameters;
    int m_state = -1;
    float m_time = 0;  // s since it was entered
    bool m_isFastForward = false;
    std::vector<Target> m_targets;  // one for each track of the state
    std::vector<std::shared_ptr<StateBehaviour>> m_behaviours;
    int m_entered = 0;  // counts states, to notice that a callback has changed it
};
