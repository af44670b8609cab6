#pragma once

#include <vector>

#include "engine/base/Enum.h"
#include "engine/base/Maths.h"
#include "engine/scene/Object.h"

class Canvas;
class UIGraphic;

// One element under a point.
struct UIHit {
    Ref<Object> object;
    Ref<Canvas> canvas;
    int canvasOrder = 0;
    int depth = 0;  // its place within the canvas; the front-most has the highest
};

// What one finger or mouse button is doing. The same record goes through all
// events from its press to its release.
struct PointerEvent {
    static constexpr int k_mouseLeft = -1;  // fingers count from 0

    int pointerId = k_mouseLeft;
    Vec2 position{0};       // pixels from the lower left
    Vec2 pressPosition{0};  // where it went down
    Vec2 delta{0};          // since the last frame
    Vec2 scroll{0};         // notches of the wheel
    UIHit hit;              // the front-most element under it now
    UIHit pressHit;         // and under its press
    Ref<Object> pressed;    // took the press; only it can get the click
    Ref<Object> dragged;    // takes the drag
    bool isDragging = false;

    std::vector<Ref<Object>> hovered;  // what it has entered, innermost first
};

ENUM(MoveDirection, None, Left, Up, Right, Down)

struct MoveEvent {
    MoveDirection direction = MoveDirection::None;
};

ENUM(UIEventKind, PointerEnter, PointerExit, PointerDown, PointerUp, PointerClick, PotentialDrag, BeginDrag, Drag,
     EndDrag, Drop, Scroll, Select, Deselect, UpdateSelected, Move, Submit, Cancel)

// A component takes an event by deriving from the handler of its kind. An
// event goes to the nearest object, from the hit one upwards, that has a
// handler for it; all running handlers on that object hear it.
#define POINTER_HANDLER(Kind)                                    \
    struct Kind##Handler {                                       \
        static constexpr UIEventKind k_kind = UIEventKind::Kind; \
        virtual ~Kind##Handler() = default;                      \
        virtual void On##Kind(PointerEvent& event) = 0;          \
    };
POINTER_HANDLER(PointerEnter)
POINTER_HANDLER(PointerExit)
POINTER_HANDLER(PointerDown)
POINTER_HANDLER(PointerUp)
POINTER_HANDLER(PointerClick)
POINTER_HANDLER(PotentialDrag)  // with the press, before it is known whether it becomes a drag
POINTER_HANDLER(BeginDrag)      // the pointer has moved 10 pixels since its press
POINTER_HANDLER(Drag)           // without this one no drag starts
POINTER_HANDLER(EndDrag)
POINTER_HANDLER(Drop)  // something dragged was let go over it
POINTER_HANDLER(Scroll)
#undef POINTER_HANDLER

#define SELECTION_HANDLER(Kind)                                  \
    struct Kind##Handler {                                       \
        static constexpr UIEventKind k_kind = UIEventKind::Kind; \
        virtual ~Kind##Handler() = default;                      \
        virtual void On##Kind() = 0;                             \
    };
SELECTION_HANDLER(Select)
SELECTION_HANDLER(Deselect)
SELECTION_HANDLER(UpdateSelected)  // each frame while selected
SELECTION_HANDLER(Submit)
SELECTION_HANDLER(Cancel)
#undef SELECTION_HANDLER

struct MoveHandler {
    static constexpr UIEventKind k_kind = UIEventKind::Move;
    virtual ~MoveHandler() = default;
    virtual void OnMove(MoveEvent& event) = 0;
};
