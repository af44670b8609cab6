/*
 * Rewrites the neighbours of a control at run time. OnWake keeps a copy of the navigation as
 * loaded and subscribes to the events of the receiving handlers. OnStart, OnEnable and OnSelect
 * each send the handlers of their own kind with the control in the payload, and Receive on the
 * other side writes the link into one or both controls. OnMove runs once the selection has moved
 * on, and corrects it where the neighbour can't be used or the player turns back. OnDisable
 * forgets the priorities and puts the copy back.
 */
#include "ui/framework/UINavigationController.h"

#include <algorithm>
#include <set>

#include "engine/ui/EventSystem.h"
#include "ui/framework/ScreenNames.h"

COMPONENT(UINavigationController)

namespace {

using Navigation = UISelectable::Navigation;

MoveDirection Opposite(MoveDirection direction) {
    switch (direction) {
        case MoveDirection::Left: return MoveDirection::Right;
        case MoveDirection::Right: return MoveDirection::Left;
        case MoveDirection::Up: return MoveDirection::Down;
        case MoveDirection::Down: return MoveDirection::Up;
        case MoveDirection::None: break;
    }
    return MoveDirection::None;
}

// Returns a reference so that Receive can write the link in place. None falls to the default too
// and gives the lower neighbour, so pass a real direction.
Ref<UISelectable>& Neighbour(Navigation& navigation, MoveDirection direction) {
    switch (direction) {
        case MoveDirection::Left: return navigation.m_left;
        case MoveDirection::Right: return navigation.m_right;
        case MoveDirection::Up: return navigation.m_up;
        default: return navigation.m_down;
    }
}

bool IsUsable(const UISelectable& selectable) { return selectable.IsRunning() && selectable.IsInteractable(); }

}  // namespace

const UINavigationController::Side UINavigationController::k_sides[4] = {
    {MoveDirection::Up, &UINavigationController::m_upHandlers},
    {MoveDirection::Down, &UINavigationController::m_downHandlers},
    {MoveDirection::Left, &UINavigationController::m_leftHandlers},
    {MoveDirection::Right, &UINavigationController::m_rightHandlers}};

void UINavigationController::OnWake() {
    m_selectable = Find<UISelectable>();
    // Must be copied before any link is written, as ResetNavigation and EnableNavigation go back
    // to it.
    if (m_selectable) m_startNavigation = m_selectable->m_navigation;
    ChooseTransition();
    EventRouter& events = EventRouter::Global();
    std::set<std::string> heard;
    for (const Side& side : k_sides) {
        for (const NavigationHandler& handler : this->*side.handlers) {
            const std::string& event = handler.m_eventString;
            if (handler.m_transmissionType != NavigationTransmissionType::Recieve || event.empty()) continue;
            // One subscription for each event name is enough, since Receive looks through all four
            // sides itself.
            if (!heard.insert(event).second) continue;
            const auto receive = [this](const std::string& event, const Value& sender) {
                if (const auto handler = PayloadAs<NavigationHandler>(sender)) Receive(event, *handler);
            };
            m_subscriptions.push_back(Subscribe(events, receive, std::vector{event}));
        }
    }
    if (m_selectionEvent.empty()) return;
    const auto choose = [this] {
        // The flag is set first: if the control can't be used yet, OnFrame tries again until it
        // can, or until OnDisable clears the flag.
        m_selectOnEnable = true;
        ChooseWhenUsable();
    };
    m_subscriptions.push_back(Subscribe(events, choose, std::vector{m_selectionEvent}));
}

void UINavigationController::ChooseTransition() {
    if (!m_selectable || m_animationHandlers.empty()) return;
    const auto fits = [](const AnimationHandler& one) { return std::ranges::count(one.m_platforms, "Android") > 0; };
    // The first handler that lists the platform wins, so their order in the file matters.
    const auto handler = std::ranges::find_if(m_animationHandlers, fits);
    const bool isFound = handler != m_animationHandlers.end();
    m_selectable->m_transition = isFound ? handler->m_transition : SelectableTransition::ColorTint;
    if (!isFound) m_selectable->m_colors.m_highlighted = {1, 1, 1, 1};
}

void UINavigationController::OnStart() { Send(NavigationTransmissionType::SendOnce); }
void UINavigationController::OnEnable() { Send(NavigationTransmissionType::SendOnEnable); }
void UINavigationController::OnSelect() { Send(NavigationTransmissionType::SendOnSelected); }

void UINavigationController::OnDisable() {
    // Without this, a priority that won earlier would still shut out weaker handlers after the
    // next enabling.
    m_sentPriorities.clear();
    m_receivedPriorities.clear();
    ResetNavigation();
    m_selectOnEnable = false;
}

void UINavigationController::ResetNavigation() {
    if (m_selectable) m_selectable->m_navigation = m_startNavigation;
}

void UINavigationController::EnableNavigation(bool isEnabled) {
    if (m_selectable) m_selectable->m_navigation.m_mode = isEnabled ? m_startNavigation.m_mode : NavigationMode::None;
}

// --- Links

void UINavigationController::Send(NavigationTransmissionType type) {
    if (!m_selectable) return;
    for (const Side& side : k_sides) {
        for (NavigationHandler& handler : this->*side.handlers) {
            const std::string event = handler.m_eventString;
            const bool isAllowed = handler.m_interactabilityType == NavigationInteractabilityType::Always ||
                                   m_selectable->IsInteractable();
            if (handler.m_transmissionType != type || event.empty() || !isAllowed) continue;
            const auto sent = m_sentPriorities.find(event);
            // A lower number that has already gone out holds back higher ones: after 1, a handler
            // with 3 is skipped, while 1 or 0 is sent again.
            if (sent != m_sentPriorities.end() && sent->second < handler.m_priority) continue;
            m_sentPriorities[event] = handler.m_priority;
            // Has to be filled in before the payload is made, since Receive gives up on a handler
            // without a control.
            handler.m_selectable = m_selectable;
            EventRouter::Global().RouteEvent(event, Payload(handler));
        }
    }
}

void UINavigationController::Receive(const std::string& event, const NavigationHandler& sender) {
    UISelectable* other = sender.m_selectable.Get();
    if (!m_selectable || !other) return;
    const auto received = m_receivedPriorities.find(event);
    // The same rule as in Send. An equal priority passes, so among equals the last sender gets the
    // link.
    if (received != m_receivedPriorities.end() && received->second < sender.m_priority) return;
    m_receivedPriorities[event] = sender.m_priority;

    using Connection = NavigationConnectionType;
    for (const Side& side : k_sides) {
        const auto& handlers = this->*side.handlers;
        // Looks by event name alone, and only the first match on each side counts.
        const auto own = std::ranges::find(handlers, event, &NavigationHandler::m_eventString);
        if (own == handlers.end()) continue;
        // Self links the side that states it, Both links the two, and either end can ask for it.
        // With Both in the left handlers here, the sender becomes this control's left neighbour
        // and this one the sender's right neighbour, even if the sender says None.
        if (own->m_connectionType != Connection::None || sender.m_connectionType == Connection::Both)
            Neighbour(m_selectable->m_navigation, side.direction) = other;
        if (own->m_connectionType == Connection::Both || sender.m_connectionType != Connection::None)
            Neighbour(other->m_navigation, Opposite(side.direction)) = m_selectable;
    }
}

// --- Moving. The control itself has already moved on to its neighbour.

void UINavigationController::SetMemoryNavigation(MoveDirection direction, UISelectable* from) {
    m_memoryDirection = direction;
    m_memory = from;
}

void UINavigationController::OnMove(MoveEvent& event) {
    EventSystem* events = EventSystem::Current();
    Object* reached = events ? events->Selected() : nullptr;
    auto* next = reached && reached != &GetObject() ? reached->Find<UINavigationController>() : nullptr;
    // Tells the control just reached where the player came from, so that its own OnMove can lead
    // back.
    if (next && next->m_allowNavigationMemory) next->SetMemoryNavigation(event.direction, m_selectable.Get());
    if (!m_selectable) return;

    // Taken out on every move, so the memory holds just for the first move after arriving.
    const Ref<UISelectable> memory = std::exchange(m_memory, nullptr);
    const MoveDirection cameBy = std::exchange(m_memoryDirection, MoveDirection::None);
    // Who came by Right goes back by Left. If the remembered control can't be used by now, this
    // one is selected again, which undoes the step already made.
    if (m_allowNavigationMemory && memory && event.direction == Opposite(cameBy)) {
        (IsUsable(*memory) ? *memory : *m_selectable).Select();
        return;
    }
    int steps = 0;
    UISelectable* usable = FindUsable(event.direction, steps);
    // With one step the selection already stands on a usable neighbour and is left alone. If the
    // first neighbour is disabled and the second usable, steps is 2 and the second is selected; if
    // none is usable, the selection returns here.
    if (steps > 1 || !usable) (usable ? *usable : *m_selectable).Select();
}

// Along the neighbours in that direction; null where the way ends or comes round again.
UISelectable* UINavigationController::FindUsable(MoveDirection direction, int& steps) const {
    // Starts with the own control, so a ring of links that leads back here ends the search instead
    // of running forever.
    std::set<const UISelectable*> seen{m_selectable.Get()};
    for (UISelectable* next = m_selectable->FindNeighbour(direction); next; next = next->FindNeighbour(direction)) {
        ++steps;
        if (!seen.insert(next).second) return nullptr;
        if (IsUsable(*next)) return next;
    }
    return nullptr;
}

// --- Being chosen by others

void UINavigationController::OnSubmit() {
    if (!m_submissionEvent.empty()) EventRouter::Global().RouteEvent(m_submissionEvent);
}

void UINavigationController::OnFrame() {
    if (m_selectOnEnable) ChooseWhenUsable();
}

void UINavigationController::ChooseWhenUsable() {
    if (!m_selectable || !IsUsable(*m_selectable)) return;
    // Cleared before selecting, so that one request selects once and OnFrame doesn't pull the
    // selection back later.
    m_selectOnEnable = false;
    m_selectable->Select();
}
