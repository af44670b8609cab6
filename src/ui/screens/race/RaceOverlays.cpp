/*
 * Holds the overlays around a race: the end of the fuel, the pedals over the menu that start a
 * race, the loading cover and the gas hint. The quick start hides its pedals first, shows them
 * once a level is there, and then turns the first gas or brake into a change to the race screen.
 * Arrow keys serve both menu and pedals, so it remembers from frame to frame whether the keys were
 * choosing something. The loading cover is opened and closed through events and blocks gestures
 * while it is up.
 */
#include "ui/screens/race/RaceOverlays.h"

#include "engine/input/Input.h"
#include "engine/scene/World.h"
#include "engine/ui/EventSystem.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"
#include "platform/ads/VorlaAds.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UIOutOfFuel)
COMPONENT(UIQuickStartOverlay)
COMPONENT(UILoadingOverlay)
COMPONENT(UIGasHint)

namespace {

// Null as long as no level is loaded, so callers have to check.
TruckController* PlayersTruck() { return Game::Level() ? Game::Level()->PlayerTruckController() : nullptr; }

bool IsLoadingShown() {
    const VorlaScreenManager* screens = Game::ScreenManager();
    return screens && screens->IsOverlayOpen(OverlayNames::LoadingOverlay);
}

}  // namespace

void UIOutOfFuel::OnHasTransitionedIn() {
    VorlaScreenBase::OnHasTransitionedIn();
    const TruckController* truck = PlayersTruck();
    if (truck && truck->FuelLevel() > 0) Close();  // a can was reached while it opened
}

void UIOutOfFuel::Confirm(Object* source) {
    VorlaScreenBase::Confirm(source);
    EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::OutOfFuel);
    // Only confirming ends the run; the overlay that closes itself over a new can never comes
    // here.
    if (TruckController* truck = PlayersTruck()) truck->TriggerOutOfFuelDeath();
}

void UIQuickStartOverlay::OnEnable() {
    VorlaScreenBase::OnEnable();
    // Enabling again starts from the beginning; an older ShowPedals still waiting would show the
    // pedals too early.
    StopAllRoutines();
    StartRoutine(ShowPedals());
}

Routine UIQuickStartOverlay::ShowPedals() {
    const auto show = [this](bool isShown) {
        for (const Ref<VorlaRapidActionButton>& pedal : {m_gasPedalButton, m_brakePedalButton}) {
            if (!pedal) continue;
            pedal->GetObject().SetActive(isShown);
            if (isShown) pedal->SetEnabled(true);
        }
    };
    show(false);
    // Keeps the pedals away for a moment, so that a thumb still resting from before doesn't start
    // a race at once.
    co_await Seconds(1.5);
    while (!Game::Level()) co_await NextFrame();  // the last one failed to load, and the player chooses another

    // Whoever holds an arrow or rests his thumb there already wants to drive.
    const bool isArrowHeld = GetWorld().Service<Input>().Axis("Horizontal") != 0;
    // Drops the menu's choice, so that IsChoosing is false and the held arrow counts as a pedal.
    // An open popup keeps its choice.
    if (isArrowHeld && EventSystem::Current() && !Game::ScreenManager()->IsAnyPopupOpen())
        EventSystem::Current()->Select(nullptr);
    show(true);
    co_await NextFrame();  // until they can be hit
    for (const Ref<VorlaRapidActionButton>& pedal : {m_gasPedalButton, m_brakePedalButton}) {
        // Hands over a press that began before the pedals were there, so nobody has to lift the
        // thumb first.
        if (pedal && EventSystem::Current()) EventSystem::Current()->TakeOver(pedal->GetObject());
    }
}

// Arrow keys are pedals, until they have chosen something on the menu.
void UIQuickStartOverlay::OnLateFrame() { m_wasChoosing = IsChoosing(); }
// True only if keys lead, something is selected and it can be reached; a leftover choice out of
// reach doesn't block the pedals.
bool UIQuickStartOverlay::IsChoosing() {
    const EventSystem* events = EventSystem::Current();
    return events && events->IsLedByKeys() && events->Selected() && EventSystem::IsInReach(*events->Selected());
}

void UIQuickStartOverlay::RapidAction(RapidActionType action, const std::string& custom, Object* source) {
    VorlaScreenBase::RapidAction(action, custom, source);
    if (Game::ScreenManager()->IsAnyPopupOpen()) return;
    if (action != RapidActionType::Gas && action != RapidActionType::Brake) return;
    const bool isArrow = GetWorld().Service<Input>().Axis("Horizontal") != 0;
    // Both must hold. An arrow press that has only now made a choice still drives, and so does one
    // whose choice was dropped since the last frame.
    if (isArrow && m_wasChoosing && IsChoosing()) return;
    GoToScreen(ScreenNames::RaceScreen, source);
    // No banner for those who have paid, nor without a network.
    if (VorlaCore::IsInternetAvailable() && !Game::IAPManager()->IsPayingCustomer()) VorlaAds::ShowBanner("");
}

void UIGasHint::OnFrame() {
    const EventSystem* events = EventSystem::Current();
    // Without an event system the hint for fingers is shown.
    const bool hasKeys = events && events->IsLedByKeys();
    m_forKeys->SetActive(hasKeys);
    m_forFingers->SetActive(!hasKeys);
}

void UILoadingOverlay::Show() {
    // Asks first, so repeated calls send no second command; Hide does the same the other way
    // round.
    if (!IsLoadingShown())
        EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenOverlay, OverlayNames::LoadingOverlay);
}
void UILoadingOverlay::Hide() {
    if (IsLoadingShown())
        EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::LoadingOverlay);
}

// Here and not above, for the game below the screens opens and closes it by commands.
void UILoadingOverlay::OnWillTransitionIn() {
    GestureController::EnableInput(false);
    VorlaScreenBase::OnWillTransitionIn();
}
void UILoadingOverlay::OnWillTransitionOut() {
    // Gives input back only if this overlay has ever been open, so one that never was doesn't
    // switch on what it hadn't switched off.
    if (WasEverOpen()) GestureController::EnableInput(true);
    VorlaScreenBase::OnWillTransitionOut();
}
