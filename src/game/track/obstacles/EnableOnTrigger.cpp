/*
 * Records where the bodies of its objects start, hides the objects, and shows them at the first
 * trigger contact. A level reset puts the bodies back and starts a countdown in m_reset, at whose
 * end OnFrame hides the objects again.
 */
#include "game/track/obstacles/EnableOnTrigger.h"

#include "engine/physics/Body.h"
#include "engine/scene/Object.h"
#include "foundation/EventCodes.h"

COMPONENT(EnableOnTrigger)

void EnableOnTrigger::OnStart() {
    for (const Ref<Object>& object : m_objectsToEnable) {
        if (!object) continue;
        for (Body* body : object->FindAllInChildren<Body>(Inactive::Include)) {
            m_rigidBodyInitialPositions.push_back({body, body->Position(), body->Angle()});
        }
    }
    SetObjectsActive(false);
    m_levelRestartSub = Subscribe(EventRouter::Global(), {this, &EnableOnTrigger::OnRestart},
                                  std::vector<EnumValue>{GameEventCode::Level_Reset});
}

void EnableOnTrigger::OnTrigger(const Trigger&) {
    // During the countdown the objects are still active, so a contact only sets the flag, and that
    // keeps OnFrame from hiding them.
    if (!m_triggered && m_reset == 0) SetObjectsActive(true);
    m_triggered = true;
}

void EnableOnTrigger::OnRestart() {
    if (!m_triggered) return;
    for (const Pose& pose : m_rigidBodyInitialPositions) {
        if (!pose.body) continue;
        pose.body->SetPose(pose.position, pose.angle);
        pose.body->Stop();
    }
    m_triggered = false;
    m_reset = 2;
}

void EnableOnTrigger::OnFrame() {
    // From 2, the first frame leaves 1 and returns, and the second reaches 0 and hides.
    if (m_reset == 0 || --m_reset > 0 || m_triggered) return;
    SetObjectsActive(false);
}

void EnableOnTrigger::SetObjectsActive(bool areActive) const {
    for (const Ref<Object>& object : m_objectsToEnable) {
        if (object) object->SetActive(areActive);
    }
}
