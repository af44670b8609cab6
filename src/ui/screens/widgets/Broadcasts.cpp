#include "ui/screens/widgets/Broadcasts.h"

#include "engine/animation/Animator.h"
#include "foundation/EventRouter.h"

COMPONENT(AnimEventBroadcast)
COMPONENT(UIEventCodeBroadcast)

void AnimEventBroadcast::RouteEvent(std::string event) { EventRouter::Global().RouteEvent(event); }
void UIEventCodeBroadcast::Broadcast() { EventRouter::Global().RouteEvent(m_eventCode); }

// What a state of an animation can do:
//
//   <state name="Sold" t="0.4"><SendUIEventOnEnd eventCode="ItemPurchased"/></state>
//   <state name="Gone" t="0.2"><DisableObjectOnEndBehaviour/></state>
namespace {

// When the state is entered: an event with a name of its own.
struct SelectionBehaviour : StateBehaviour {
    std::string m_selectionEvent;
    FIELDS_AFTER(StateBehaviour, m_selectionEvent)
    void OnStateEnter(Animator&) override {
        if (!m_selectionEvent.empty()) EventRouter::Global().RouteEvent(m_selectionEvent);
    }
};

struct THCoinRevealBehaviour : StateBehaviour {
    FIELDS_AFTER(StateBehaviour)
    void OnStateEnter(Animator& animator) override { animator.SetFloat("Blend", 1); }
};

// When it is left, with the animated object.
struct SendUIEventOnEnd : StateBehaviour {
    UIEventCode m_eventCode = UIEventCode::None;
    FIELDS_AFTER(StateBehaviour, m_eventCode)
    void OnStateExit(Animator& animator) override {
        EventRouter::Global().RouteEvent(m_eventCode, Value(&animator.GetObject()));
    }
};

// When it has been played once; a loop that goes on says nothing more.
struct AtEnd : StateBehaviour {
    void OnStateEnter(Animator&) override { m_isWaiting = true; }
    void OnStateUpdate(Animator& animator, float normalizedTime) override {
        if (!m_isWaiting || normalizedTime < 1) return;
        m_isWaiting = false;
        Act(animator);
    }
    virtual void Act(Animator& animator) = 0;

private:
    bool m_isWaiting = false;
};

struct DisableObjectOnEndBehaviour : AtEnd {
    FIELDS_AFTER(StateBehaviour)
    void Act(Animator& animator) override { animator.GetObject().SetActive(false); }
};

struct SwitchToAnimationOnEndBehaviour : AtEnd {
    std::string m_stateToChangeTo = "Normal";
    FIELDS_AFTER(StateBehaviour, m_stateToChangeTo)
    void Act(Animator& animator) override { animator.SetTrigger(m_stateToChangeTo); }
};

struct ToggleBoolOnEndBehaviour : AtEnd {
    std::string m_boolToToggle = "Normal";
    FIELDS_AFTER(StateBehaviour, m_boolToToggle)
    void Act(Animator& animator) override { animator.SetBool(m_boolToToggle, !animator.GetBool(m_boolToToggle)); }
};

STATE_BEHAVIOUR(SelectionBehaviour)
STATE_BEHAVIOUR(THCoinRevealBehaviour)
STATE_BEHAVIOUR(SendUIEventOnEnd)
STATE_BEHAVIOUR(DisableObjectOnEndBehaviour)
STATE_BEHAVIOUR(SwitchToAnimationOnEndBehaviour)
STATE_BEHAVIOUR(ToggleBoolOnEndBehaviour)

}  // namespace
