// Nothing in the game uses this yet: for screens where arrow keys need another way than the nearest control.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/ui/UISelectable.h"
#include "foundation/EventSubscriptions.h"

// Links its control with others for arrow keys and gamepads, also across
// screens and bars that don't know each other: who sends an event and who
// receives it become neighbours. Stands behind the control in the file:
//
//   <use part="lime" id="continueButton" navigation.mode="Explicit" …>
//     <UINavigationController allowNavigationMemory="true">
//       <leftHandlers eventString="Stages" transmissionType="Recieve" connectionType="Both"/>
//     </UINavigationController>
//   </use>
//
// It also skips neighbours that can't be used, and leads back the way one came.
class UINavigationController : public UIComponent, public MoveHandler, public SelectHandler, public SubmitHandler {
public:
    MEMBER_ENUM(NavigationTransmissionType, None, SendOnce, SendOnEnable, SendOnSelected, Recieve)
    MEMBER_ENUM(NavigationConnectionType, None, Self, Both)  // which side gets a link: this one, or both
    MEMBER_ENUM(NavigationInteractabilityType, Always, InteractableOnly)

    struct NavigationHandler {
        Ref<UISelectable> m_selectable;  // the sender's
        std::string m_eventString;
        NavigationTransmissionType m_transmissionType = NavigationTransmissionType::None;
        NavigationConnectionType m_connectionType = NavigationConnectionType::None;
        NavigationInteractabilityType m_interactabilityType = NavigationInteractabilityType::Always;
        int m_priority = 0;  // among those of one event the lowest wins
        FIELDS(m_selectable, m_eventString, m_transmissionType, m_connectionType, m_interactabilityType, m_priority)
    };

    // How the control shows that it is chosen on some platforms. Where none of several
    // fits it is tinted; without any it looks as its file says.
    struct AnimationHandler {
        std::vector<std::string> m_platforms;  // "Android"
        SelectableTransition m_transition = SelectableTransition::None;
        FIELDS(m_platforms, m_transition)
    };

    UISelectable* Selectable() const { return m_selectable.Get(); }
    void EnableNavigation(bool isEnabled);  // keeps the neighbours
    void ResetNavigation();                 // as the file says
    // The player came in that direction from there, and is led back to it.
    void SetMemoryNavigation(MoveDirection direction, UISelectable* from);

    void OnWake() override;
    void OnStart() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;
    void OnSelect() override;
    void OnSubmit() override;
    void OnMove(MoveEvent& event) override;

    std::vector<AnimationHandler> m_animationHandlers;
    bool m_allowNavigationMemory = false;
    std::vector<NavigationHandler> m_upHandlers, m_downHandlers, m_leftHandlers, m_rightHandlers;
    std::string m_submissionEvent;  // raised on submit
    std::string m_selectionEvent;   // asks for this element to be chosen
    FIELDS_AFTER(UIComponent, m_animationHandlers, m_allowNavigationMemory, m_upHandlers, m_downHandlers,
                 m_leftHandlers, m_rightHandlers, m_submissionEvent, m_selectionEvent)

private:
    struct Side {
        MoveDirection direction;
        std::vector<NavigationHandler> UINavigationController::*handlers;
    };
    static const Side k_sides[4];

    void ChooseTransition();
    void Send(NavigationTransmissionType type);
    void Receive(const std::string& event, const NavigationHandler& sender);
    void ChooseWhenUsable();
    UISelectable* FindUsable(MoveDirection direction, int& steps) const;

    Ref<UISelectable> m_selectable;
    UISelectable::Navigation m_startNavigation;
    std::map<std::string, int> m_sentPriorities, m_receivedPriorities;  // by event, until it is disabled
    MoveDirection m_memoryDirection = MoveDirection::None;
    Ref<UISelectable> m_memory;  // from where one came, in that direction
    bool m_selectOnEnable = false;
    std::vector<RouterSubscription> m_subscriptions;
};
