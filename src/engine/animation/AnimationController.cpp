/*
 * Builds animation controllers from XML and works out what a track's values are at a given time.
 * Parse reads the states first and the ways between them second, because a way keeps only the
 * indices of its states. Two tables shared by the whole program tell which state behaviours and
 * animated properties exist. The Register functions fill them, and fields of components join the
 * properties when they are first searched for. A behaviour or property must be registered before a
 * file that uses it is parsed, as an unknown name ends the reading with a ContentError.
 */
#include "engine/animation/AnimationController.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <map>
#include <sstream>

#include "engine/base/TextForms.h"

namespace {

// Made on the first call, so registering works even from static initialisers, whatever order they
// run in.
std::map<std::string, StateBehaviourType, std::less<>>& Behaviours() {
    static std::map<std::string, StateBehaviourType, std::less<>> types;
    return types;
}

// Reads one element's attributes by name and refuses what nobody asked for.
class Reader {
public:
    Reader(const XmlElement& element, const std::string& file) : m_element(element), m_file(file) {}

    std::string Text(const std::string& name, const std::string& fallback = {}) {
        // Noted even when the attribute is missing, since Finish has to know all the names an
        // element may have.
        m_known.push_back(name);
        return m_element.Get(name, fallback);
    }
    float Number(const std::string& name, float fallback) {
        const std::string text = Text(name);
        // Missing and empty both give the fallback. Other text that is no number ends the reading.
        return text.empty() ? fallback : ToNumber(text);
    }
    // Only the exact word counts: "1" or "True" give false without an error.
    bool Flag(const std::string& name) { return Text(name) == "true"; }
    std::vector<float> Numbers(const std::string& text, char between = ' ') const {
        std::vector<float> numbers;
        std::istringstream in(text);
        for (std::string word; std::getline(in, word, between);) {
            // Empty words are skipped, so two spaces in a row do no harm to a list of times.
            if (!word.empty()) numbers.push_back(ToNumber(word));
        }
        return numbers;
    }
    // Call it after the last read, or attributes still to be asked for would be refused. It turns
    // a misspelt name into an error with its line instead of a silent default.
    void Finish() const {
        for (const auto& [name, value] : m_element.attributes) {
            if (std::ranges::find(m_known, name) == m_known.end())
                Fail("<" + m_element.name + "> has no '" + name + "'");
        }
    }
    // Does not return, so callers may go on using what they have just checked.
    [[noreturn]] void Fail(const std::string& message) const { throw ContentError(m_file, m_element.line, message); }

private:
    float ToNumber(const std::string& text) const {
        const auto number = ParseDouble(text);
        if (!number) Fail("'" + text + "' is no number");
        return static_cast<float>(*number);
    }

    // Both are references: a Reader must not outlive the element or the file name it was given.
    const XmlElement& m_element;
    const std::string& m_file;
    std::vector<std::string> m_known;
};

// The length serves only keys without times of their own, which are spread over it.
AnimationTrack ReadTrack(const XmlElement& element, const std::string& file, float length) {
    static const std::map<std::string, AnimationEase> eases = {{"smooth", AnimationEase::Smooth},
                                                               {"linear", AnimationEase::Linear},
                                                               {"in", AnimationEase::In},
                                                               {"out", AnimationEase::Out},
                                                               {"step", AnimationEase::Step}};
    Reader in(element, file);
    AnimationTrack track;
    track.target = in.Text("on");
    track.property = in.Text("p");
    if (track.property.empty()) in.Fail("a key needs its property p");
    if (!FindAnimatedProperty(track.property)) {
        in.Fail("there is no property '" + track.property + "'");
    }
    const auto ease = eases.find(in.Text("ease", "smooth"));
    if (ease == eases.end()) in.Fail("there is no ease '" + in.Text("ease") + "'");
    track.ease = ease->second;

    // Spaces part the keys and commas the numbers within one: "0,0 1,2" makes two keys of two
    // numbers each.
    std::istringstream words(in.Text("v"));
    for (std::string word; words >> word;) {
        const std::vector<float> numbers = in.Numbers(word, ',');
        if (numbers.empty() || numbers.size() > 4) in.Fail("a value has one to four numbers");
        track.count = static_cast<int>(numbers.size());
        AnimationTrack::Key& key = track.keys.emplace_back();
        std::ranges::copy(numbers, key.values.begin());
    }
    if (track.keys.empty()) in.Fail("a key needs its values v");

    const std::vector<float> times = in.Numbers(in.Text("t"));
    if (!times.empty() && times.size() != track.keys.size()) in.Fail("t needs a time for each value");
    // Equal neighbours are allowed and make a jump. At relies on this order for its search.
    if (!std::ranges::is_sorted(times)) in.Fail("the times go back");
    const size_t last = track.keys.size() - 1;
    for (size_t i = 0; i <= last; ++i) {
        // Without t, three keys over a length of 2 get the times 0, 1 and 2. A single key gets 0,
        // which also avoids dividing by a last of 0.
        track.keys[i].time = !times.empty() ? times[i]
                             : last         ? length * static_cast<float>(i) / static_cast<float>(last)
                                            : 0;
    }
    in.Finish();
    return track;
}

AnimationState::Behaviour ReadBehaviour(const XmlElement& element, const std::string& file) {
    const auto found = Behaviours().find(element.name);
    if (found == Behaviours().end())
        throw ContentError(file, element.line, "there is no state behaviour '" + element.name + "'");
    const StateBehaviourType& type = found->second;
    // Points into the table of behaviours. A std::map never moves its entries, so the pointer
    // stays good when more types are registered.
    AnimationState::Behaviour made{&type, type.create()};
    for (const auto& [name, value] : element.attributes) {
        // Attributes are fields of the behaviour here, so this search refuses unknown names in
        // place of a Reader.
        const Field* field = type.record->FindField(name);
        if (!field) throw ContentError(file, element.line, element.name + " has no field '" + name + "'");
        try {
            // Writes the parsed value straight into the new object. The catch below adds the file
            // and the line, which the TypeError cannot know.
            field->type().parse(field->In(made.original.get()), value);
        } catch (const TypeError& error) {
            throw ContentError(file, element.line, name + ": " + error.what());
        }
    }
    return made;
}

AnimationState ReadState(const XmlElement& element, const std::string& file) {
    Reader in(element, file);
    AnimationState state;
    state.name = in.Text("name");
    if (state.name.empty()) in.Fail("a state needs a name");
    state.by = in.Text("by");
    state.length = in.Number("t", 0);
    state.speed = in.Number("speed", 1);
    state.blend = in.Number("blend", 0);
    state.isLooping = in.Flag("loop");
    in.Finish();
    for (const XmlElement& child : element.children) {
        if (child.name == "k") {
            // In a state with by, keys without times are spread from 0 to 1 instead of over its
            // length: three of them get 0, 0.5 and 1.
            state.tracks.push_back(ReadTrack(child, file, state.by.empty() ? state.length : 1));
        } else if (child.name == "event") {
            Reader event(child, file);
            state.events.push_back({event.Number("t", 0), event.Text("call"), event.Text("text")});
            if (state.events.back().call.empty()) event.Fail("an event needs a call");
            event.Finish();
        } else if (std::isupper(static_cast<unsigned char>(child.name[0]))) {
            // A capital first letter marks a behaviour. The cast is needed because isupper is
            // undefined for negative char values.
            state.behaviours.push_back(ReadBehaviour(child, file));
        } else {
            throw ContentError(file, child.line, "a state holds k, event and behaviours, no <" + child.name + ">");
        }
    }
    // The file may list events in any order. Those with the same time keep the order they have
    // there.
    std::ranges::stable_sort(state.events, {}, &AnimationEvent::time);
    return state;
}

// "IsTV", "!IsTV", "Level>2", "Level<2", "Level=2"
AnimationWay::Condition ReadCondition(const std::string& word, Reader& in) {
    // "!IsTV" is kept as '=' with 0. A bare "IsTV" gets the opposite, the sign '!' with 0, and
    // "Level>2" becomes Level, '>' and 2.
    if (word[0] == '!') return {word.substr(1), '=', 0};
    const size_t sign = word.find_first_of("<>=");
    if (sign == word.npos) return {word, '!', 0};
    const std::vector<float> number = in.Numbers(word.substr(sign + 1));
    // Catches a sign with nothing after it, such as "Level>".
    if (number.size() != 1) in.Fail("'" + word + "' is no condition");
    return {word.substr(0, sign), word[sign], number[0]};
}

std::array<float, 4> Mix(const std::array<float, 4>& a, const std::array<float, 4>& b, float part) {
    std::array<float, 4> mixed;
    // A part of 0 gives a and 1 gives b. All four numbers are mixed, however many the track uses.
    for (size_t i = 0; i < 4; ++i) mixed[i] = a[i] + (b[i] - a[i]) * part;
    return mixed;
}

// --- Properties

std::map<std::string, AnimatedProperty, std::less<>>& Properties() {
    // Filled on the first call, so the built-in properties are there before one is registered or
    // searched for.
    static std::map<std::string, AnimatedProperty, std::less<>> properties = [] {
        std::map<std::string, AnimatedProperty, std::less<>> made;
        const auto vector = [](Vec3 (Object::*get)() const, void (Object::*set)(Vec3), bool isOneForAll) {
            return AnimatedProperty{[get](Object& object, float* values) {
                                        const Vec3 now = (object.*get)();
                                        values[0] = now.x, values[1] = now.y, values[2] = now.z;
                                    },
                                    [get, set, isOneForAll](Object& object, const float* values, int count) {
                                        // Starts from the present value, so what a key leaves out
                                        // stays: "1,2" for position keeps z. For scale a single 2
                                        // sets all three axes, for position it sets x alone.
                                        Vec3 next = (object.*get)();
                                        for (int i = 0; i < 3; ++i) {
                                            if (i < count)
                                                next[i] = values[i];
                                            else if (isOneForAll && count == 1)
                                                next[i] = values[0];
                                        }
                                        (object.*set)(next);
                                    }};
        };
        made["position"] = vector(&Object::LocalPosition, &Object::SetLocalPosition, false);
        made["angles"] = vector(&Object::LocalAngles, &Object::SetLocalAngles, false);
        made["scale"] = vector(&Object::LocalScale, &Object::SetLocalScale, true);
        // Reads as 0 or 1 and switches at one half, so a linear track from 0 to 1 turns the object
        // on just after the middle.
        made["active"] = {[](const Object& object, float* values) { values[0] = object.IsActive(); },
                          [](Object& object, const float* values, int) { object.SetActive(values[0] > 0.5f); }};
        return made;
    }();
    return properties;
}

// "AreaEffector.force": numbers of a field, one after the other.
AnimatedProperty FieldProperty(const ComponentType& type, const Field& field) {
    // Takes the first component of exactly this type; one of a derived type does not match. The
    // type and the field are held by reference in functions that the table keeps, so both must
    // live as long as the table.
    const auto find = [&type](const Object& object) -> Component* {
        for (Component* component : object.Components()) {
            if (&component->GetType() == &type) return component;
        }
        return nullptr;
    };
    return {[find, &field](const Object& object, float* values) {
                Component* component = find(object);
                // Without the component the values stay as the caller left them.
                if (!component) return;
                const Value value = ReadValue(field.type(), field.In(component));
                if (!value.IsList()) values[0] = value.AsFloat();
                for (size_t i = 0; i < std::min<size_t>(4, value.Size()); ++i) values[i] = value[i].AsFloat();
            },
            [find, &field](const Object& object, const float* values, int count) {
                Component* component = find(object);
                if (!component) return;
                Value value(values[0]);
                // Whole numbers and enums cannot hold the values between two keys, so these are
                // rounded: 1.6 becomes 2.
                if (field.type().enumeration || field.type().name == "int")
                    value = Value(static_cast<int32_t>(std::lround(values[0])));
                else if (count > 1)
                    value = ValueList(values, values + count);
                WriteValue(field.type(), field.In(component), value);
            }};
}

}  // namespace

void RegisterAnimatedProperty(std::string name, AnimatedProperty property) {
    // A name that is already known gets the new property in the same entry, so pointers handed out
    // earlier now lead to it.
    Properties()[std::move(name)] = std::move(property);
}

const AnimatedProperty* FindAnimatedProperty(std::string_view name) {
    const auto known = Properties().find(name);
    if (known != Properties().end()) return &known->second;
    // Without a dot the whole name is looked up as a type. The test for npos below then matters,
    // because npos + 1 wraps to 0 and would search for the whole name as a field.
    const size_t dot = name.find('.');
    const ComponentType* type = ComponentType::Find(name.substr(0, dot));
    const Field* field = type && dot != name.npos ? type->record->FindField(name.substr(dot + 1)) : nullptr;
    if (!field || field->type().kind != Type::Kind::Plain) return nullptr;
    // Kept in the table, so the next search for this name ends at the top. The pointer returned
    // stays good as the table grows.
    return &(Properties()[std::string(name)] = FieldProperty(*type, *field));
}

void RegisterStateBehaviour(StateBehaviourType type) {
    const std::string name = type.name;
    // Registering a name again replaces the type in place, also for behaviours that already point
    // to it.
    Behaviours()[name] = std::move(type);
}

// Needs at least one key and times in order, both of which ReadTrack sees to. Before the first and
// after the last key their values hold.
std::array<float, 4> AnimationTrack::At(float time) const {
    if (time <= keys.front().time) return keys.front().values;
    if (time >= keys.back().time) return keys.back().values;
    // Finds the first key later than time. The two returns above make sure that it exists and has
    // one before it. Among keys of equal time the last becomes before, so the division below is
    // never by zero.
    const auto next = std::ranges::upper_bound(keys, time, {}, &Key::time);
    const Key &before = *(next - 1), &after = *next;
    float part = (time - before.time) / (after.time - before.time);
    // At a quarter of the way, Smooth gives 0.156, In 0.0625 and Out 0.4375. Step stays at the
    // earlier key until the next one is reached.
    switch (ease) {
        case AnimationEase::Smooth: part = part * part * (3 - 2 * part); break;
        case AnimationEase::Linear: break;
        case AnimationEase::In: part = part * part; break;
        case AnimationEase::Out: part = 1 - (1 - part) * (1 - part); break;
        case AnimationEase::Step: part = 0; break;
    }
    return Mix(before.values, after.values, part);
}

// Returns the index that ways store, or -1. Of two states with the same name the first is found.
int AnimationController::FindState(std::string_view name) const {
    const auto found = std::ranges::find(m_states, name, &AnimationState::name);
    return found == m_states.end() ? -1 : static_cast<int>(found - m_states.begin());
}

bool AnimationController::HasTrigger(std::string_view name) const {
    return std::ranges::any_of(m_ways, [&](const AnimationWay& way) { return way.trigger == name; });
}

std::shared_ptr<AnimationController> AnimationController::Parse(const XmlElement& anim, const std::string& file) {
    auto made = std::make_shared<AnimationController>();
    Reader in(anim, file);
    made->m_name = in.Text("name");
    in.Finish();
    // Ways are only let through here. They may stand before the states they name, so they are read
    // once all states are known.
    for (const XmlElement& child : anim.children) {
        if (child.name == "state")
            made->m_states.push_back(ReadState(child, file));
        else if (child.name != "go")
            throw ContentError(file, child.line, "<anim> holds state and go, no <" + child.name + ">");
    }
    if (made->m_states.empty()) in.Fail("<anim> needs a state");

    for (const XmlElement& child : anim.children) {
        if (child.name != "go") continue;
        Reader go(child, file);
        const auto state = [&](const std::string& name) {
            const int found = made->FindState(name);
            if (found < 0) go.Fail("there is no state '" + name + "'");
            return found;
        };
        AnimationWay way;
        const std::string from = go.Text("from");
        // Without from, the way keeps its default. A name that is given must be that of a state.
        if (!from.empty()) way.from = state(from);
        way.to = state(go.Text("to"));
        way.trigger = go.Text("on");
        way.isAtEnd = go.Flag("end");
        std::istringstream conditions(go.Text("if"));
        for (std::string word; conditions >> word;) way.conditions.push_back(ReadCondition(word, go));
        // A way has to say what sets it off: a trigger, the end of the state or a condition.
        if (way.trigger.empty() && !way.isAtEnd && way.conditions.empty()) go.Fail("<go> needs on, if or end");
        go.Finish();
        made->m_ways.push_back(std::move(way));
    }
    for (size_t i = 0; i < made->m_states.size(); ++i) {
        const std::string& name = made->m_states[i].name;
        // A state whose name no trigger uses gets a way of its own, with -1 in place of a from
        // state. So a state "Open" answers to the trigger "Open" without a <go>, while a <go
        // on="Open"> to whatever state prevents this. These ways come after the written ones.
        if (!made->HasTrigger(name)) made->m_ways.push_back({-1, static_cast<int>(i), name, false, {}});
    }
    return made;
}

std::shared_ptr<AnimationController> ResourceKind<AnimationController>::Load(const std::string& file) {
    return AnimationController::Parse(ParseXml(ReadText(file), file), file);
}
