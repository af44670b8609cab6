/*
 * Decides whether a press counts, from one set of flags and real-time deadlines that all callers
 * in a run share. AcceptsPresses only looks, while CanPressButton also books the time of the next
 * press, so asking it twice for one press gets a refusal the second time unless multitouch is
 * allowed.
 */
#include "ui/framework/GestureController.h"

#include "engine/scene/World.h"
#include "foundation/PerRun.h"

namespace {

struct Gate {
    double nextButtonPress = GestureController::k_buttonPressDeltaTime;  // real time, as the next one
    double nextFrameTimer = 0;
    bool inputIsEnabled = true, waitingForScreens = false, dragIsEnabled = true;
};
constexpr PerRun<Gate, GestureController> g_gate{};

double Now() { return World::Current().Time().real; }

}  // namespace

bool GestureController::AcceptsPresses(bool allowMultitouch) {
    const Gate& gate = *g_gate;
    const double now = Now();
    // These three hold back multitouch presses too; only the spacing below can be waived.
    if (!gate.inputIsEnabled || gate.waitingForScreens || now < gate.nextFrameTimer) return false;
    return allowMultitouch || now >= gate.nextButtonPress;
}

bool GestureController::CanPressButton(float delay, bool allowMultitouch) {
    if (!AcceptsPresses(allowMultitouch)) return false;
    // A delay of 0.5 s keeps other plain presses out for 0.75 s. An accepted multitouch press
    // moves this deadline as well.
    g_gate->nextButtonPress = Now() + k_buttonPressDeltaTime + static_cast<double>(delay);
    return true;
}

void GestureController::EnableInput(bool isEnabled) { g_gate->inputIsEnabled = isEnabled; }
void GestureController::EnableDrag(bool isEnabled) { g_gate->dragIsEnabled = isEnabled; }
bool GestureController::CanDrag() { return g_gate->dragIsEnabled; }
bool GestureController::WaitingForScreens() { return g_gate->waitingForScreens; }

void GestureController::SetWaitingForScreens(bool isWaiting) {
    // Only the change from waiting to not waiting starts the pause, so repeated calls with false
    // don't prolong it.
    if (g_gate->waitingForScreens && !isWaiting) g_gate->nextFrameTimer = Now() + k_nextFrameTime;
    g_gate->waitingForScreens = isWaiting;
}
