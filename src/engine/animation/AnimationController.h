#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Xml.h"
#include "engine/scene/Resources.h"

class Animator;

// Moves, sounds and calls of one thing, as states and the ways between them:
//
//   <anim name="popup">
//     <state name="TransitionIn" t="0.3" blend="0.1">
//       <k p="scale" v="0.8 1.04 1" t="0 0.2 0.3"/>
//       <k p="alpha" v="0 1" on="frame/title" ease="out"/>
//       <event t="0.2" call="OnShowTitle" text="hello"/>
//       <SendUIEventOnEnd eventCode="ItemPurchased"/>
//     </state>
//     <state name="Idle" t="2" loop="true"/>
//     <state name="Held" by="Pressure"> … </state>
//     <go from="TransitionIn" to="Idle" end="true" if="!IsTV Level>2"/>
//   </anim>
//
// `k` holds a property's values, spread evenly over the state unless t gives
// their times, of the machine's object or of one below it. `event` calls a
// registered method of the machine's object. Capital tags are StateBehaviours.
//
// The first state is where it starts. A trigger leads from anywhere to the
// state of its name, unless a <go on="…"> says what it does.

enum class AnimationEase : uint8_t { Smooth, Linear, In, Out, Step };

struct AnimationTrack {
    struct Key {
        float time = 0;  // s; for states with `by`, the parameter's value
        std::array<float, 4> values{};
    };
    std::string target;  // path below the machine's object; empty for itself
    std::string property;
    int count = 1;  // numbers of a key
    AnimationEase ease = AnimationEase::Smooth;
    std::vector<Key> keys;

    std::array<float, 4> At(float time) const;
};

struct AnimationEvent {
    float time = 0;
    std::string call;
    std::string text;
};

// Hears when the state that it stands in is entered, played and left. Each
// machine has its own copy, made from the fields in the file.
class StateBehaviour {
public:
    virtual ~StateBehaviour() = default;
    virtual void OnStateEnter(Animator&) {}
    virtual void OnStateUpdate(Animator&, float /*normalizedTime*/) {}  // 1 = played once; loops grow past it
    virtual void OnStateExit(Animator&) {}
    FIELDS()
};

struct StateBehaviourType {
    std::string name;
    const RecordType* record = nullptr;
    std::function<std::shared_ptr<StateBehaviour>()> create;
    std::function<std::shared_ptr<StateBehaviour>(const StateBehaviour&)> copy;
};
void RegisterStateBehaviour(StateBehaviourType type);

// In the class's .cpp: makes it known by name to animation files.
#define STATE_BEHAVIOUR(T)                                                                                   \
    [[maybe_unused]] static const bool g_registered##T =                                                     \
        (RegisterStateBehaviour(                                                                             \
             {#T, &RecordTypeOf<T>(), [] { return std::make_shared<T>(); },                                  \
              [](const StateBehaviour& from) { return std::make_shared<T>(static_cast<const T&>(from)); }}), \
         true);

struct AnimationState {
    std::string name;
    float length = 0;  // s
    float speed = 1;
    float blend = 0;  // s in which it takes over from the values it finds
    bool isLooping = false;
    std::string by;  // a parameter that the tracks follow in place of time
    std::vector<AnimationTrack> tracks;
    std::vector<AnimationEvent> events;  // in time order
    struct Behaviour {
        const StateBehaviourType* type = nullptr;
        std::shared_ptr<StateBehaviour> original;
    };
    std::vector<Behaviour> behaviours;
};

struct AnimationWay {
    struct Condition {
        std::string parameter;
        char test = '!';  // < > = or ! for "differs from"
        float value = 0;
    };
    int from = -1;  // -1: from any state
    int to = 0;
    std::string trigger;  // used up by going
    bool isAtEnd = false;
    std::vector<Condition> conditions;
};

class AnimationController {
public:
    static std::shared_ptr<AnimationController> Parse(const XmlElement& anim,
                                                      const std::string& file);  // throws ContentError

    const std::string& Name() const { return m_name; }
    const std::vector<AnimationState>& States() const { return m_states; }
    const std::vector<AnimationWay>& Ways() const { return m_ways; }
    int FindState(std::string_view name) const;  // -1 when there is none
    bool HasTrigger(std::string_view name) const;

private:
    std::string m_name;
    std::vector<AnimationState> m_states;
    std::vector<AnimationWay> m_ways;
};

// One <anim> a file.
template <>
struct ResourceKind<AnimationController> {
    static constexpr std::string_view k_extensions = ".anim";
    static std::shared_ptr<AnimationController> Load(const std::string& file);
};

// What tracks can write. Known everywhere are "position", "angles", "scale"
// (one number for all sides), "active", and any field with numbers of a
// component as "AreaEffector.force". Floors above add theirs.
struct AnimatedProperty {
    std::function<void(Object& object, float* values)> read;  // up to four
    std::function<void(Object& object, const float* values, int count)> write;
};
void RegisterAnimatedProperty(std::string name, AnimatedProperty property);
const AnimatedProperty* FindAnimatedProperty(std::string_view name);  // null when nothing is called so
