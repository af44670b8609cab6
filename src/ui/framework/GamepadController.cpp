/*
 * Polls the input service for joysticks once a second and looks up the control that is selected on
 * the current event system.
 */
#include "ui/framework/GamepadController.h"

#include "engine/input/Input.h"
#include "engine/scene/World.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/UISelectable.h"

COMPONENT(GamepadController)

void GamepadController::OnStart() { StartRoutine(WatchGamepads()); }

Routine GamepadController::WatchGamepads() {
    while (true) {
        // A pad that is plugged in or pulled out may be noticed up to a second late.
        m_connected = !GetWorld().Service<Input>().JoystickNames().empty();
        co_await Seconds(1);
    }
}

// Null without an event system, without a selection, or when the selected object has no
// UISelectable.
UISelectable* GamepadController::CurrentSelectable() {
    const EventSystem* events = EventSystem::Current();
    const Object* selected = events ? events->Selected() : nullptr;
    return selected ? selected->Find<UISelectable>() : nullptr;
}
