#pragma once

#include <map>

#include "engine/base/Guard.h"
#include "engine/ui/PointerEvents.h"

class Input;

// Carries fingers, mouse, keys and gamepad to the elements. The scene places
// one; while there is none, or it is switched off, nothing can be pressed.
//
// On a release come, in this order: up, click, drop, end of drag.
class EventSystem final : public Component {
public:
    static EventSystem* Current();  // the running one; null when there is none

    // Everything under a point, front-most first: elements that take hits, on
    // canvases that are shown, not cut off by a mask and not made transparent
    // to presses by a group. The rectangle counts, not what is drawn in it.
    static std::vector<UIHit> RaycastAll(Vec2 pixel);
    static UIHit Raycast(Vec2 pixel);  // only the first, its object none when nothing is there
    // Whether a press on its middle would select it: it is shown, and nothing lies over it.
    static bool IsInReach(const Object& selectable);

    // --- Selection: takes keys and gamepad
    Object* Selected() const { return m_selected.Get(); }
    void Select(Object* object);  // null: nothing
    // Chosen and pressed at once by who submits while nothing is chosen, as after a mouse or a finger.
    void SetMainKey(Object* key) { m_mainKey = key; }
    Object* MainKey() const { return m_mainKey.Get(); }
    // A direction that is held now was meant for what lay here before: it moves nothing until it is let go.
    void ForgetHeldKeys() { m_oldMove = m_heldMove; }

    // --- Sending one event by hand
    // To the object's own handlers, not to its parents. True when it has one.
    template <class Handler, class... Event>
    static bool Send(Object& object, void (Handler::*handle)(Event&...), Event&... event);
    // To the nearest object upwards that has a handler; null when none has.
    template <class Handler, class... Event>
    static Object* SendUp(Object* from, void (Handler::*handle)(Event&...), Event&... event);
    template <class Handler>
    static Object* FindHandler(Object* from);
    // The same by kind, for those who have it as data.
    static bool Send(Object& object, UIEventKind kind, PointerEvent& event);

    // A new record at a place, as a press there would have it.
    static PointerEvent MakeEvent(Vec2 position, int pointerId = PointerEvent::k_mouseLeft);

    // What comes into sight under a finger that is down already, perhaps in the place of
    // what it pressed: from now on the finger holds this.
    void TakeOver(Object& object);

    // From now on every finger and key is for this one, until it is switched off: the game below lets go
    // and reads idle hands. Something that fills the screen must lie under what can be pressed.
    void TakeAll();
    bool TakesAll() const { return m_takesAll; }
    std::function<void()> m_onBack;  // Escape or a gamepad's B, whatever is selected

    bool IsHolding(const Object& object) const;         // some pointer has pressed it and is still on it
    bool IsLedByKeys() const { return m_isLedByKeys; }  // keys or a gamepad were used last, no pointer

    void OnEnable() override;
    void OnDisable() override;

    FIELDS_AFTER(Component, m_dragThreshold, m_firstSelected)

    float m_dragThreshold = 10;  // pixels; less, and a tap with a big thumb becomes a drag
    Ref<Object> m_firstSelected;

private:
    friend class UISystem;
    static void Search(Vec2 pixel, std::vector<UIHit>& hits);  // back to front
    void Process(Input& input);
    void ProcessMouse(Input& input);
    void ProcessTouches(Input& input);
    void ProcessKeys(Input& input);
    void MovePointer(PointerEvent& pointer, Vec2 position);
    void Press(PointerEvent& pointer);
    void Release(PointerEvent& pointer, bool isCancelled = false);
    void Drag(PointerEvent& pointer);
    void Hover(PointerEvent& pointer, Object* object);
    void LetGo();

    std::map<int, PointerEvent> m_pointers;
    Ref<Object> m_selected, m_mainKey;
    bool m_isSelecting = false, m_isProcessing = false, m_isLedByKeys = false, m_takesAll = false;
    MoveDirection m_heldMove = MoveDirection::None, m_oldMove = MoveDirection::None;
    double m_nextMove = 0;
};

// --- Bodies of the templates

template <class Handler, class... Event>
bool EventSystem::Send(Object& object, void (Handler::*handle)(Event&...), Event&... event) {
    bool hasOne = false;
    for (size_t i = 0; i < object.Components().size(); ++i) {  // a handler may add or remove some
        Component* component = object.Components()[i];
        auto* handler = dynamic_cast<Handler*>(component);
        if (!handler || component->IsGone() || !component->IsRunning()) continue;
        hasOne = true;
        Guarded(component->GetType().name + "." + EnumName(Handler::k_kind), component,
                [&] { (handler->*handle)(event...); });
    }
    return hasOne;
}

template <class Handler, class... Event>
Object* EventSystem::SendUp(Object* from, void (Handler::*handle)(Event&...), Event&... event) {
    Object* taker = FindHandler<Handler>(from);
    if (taker) Send(*taker, handle, event...);
    return taker;
}

template <class Handler>
Object* EventSystem::FindHandler(Object* from) {
    for (Object* object = from; object; object = object->Parent()) {
        for (Component* component : object->Components()) {
            if (component->IsRunning() && dynamic_cast<Handler*>(component)) return object;
        }
    }
    return nullptr;
}
