// Nothing in the game uses this yet: for obstacles that wait until a truck comes.
#pragma once

#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "foundation/EventSubscriptions.h"

class Body;

// Hides things until something touches its trigger: what should fall, roll or
// fly only when somebody is there to see it.
class EnableOnTrigger : public Component {
public:
    std::vector<Ref<Object>> m_objectsToEnable;
    FIELDS_AFTER(Component, m_objectsToEnable)

    void OnStart() override;
    void OnFrame() override;
    void OnTrigger(const Trigger&) override;

private:
    struct Pose {
        Ref<Body> body;
        Vec2 position;
        float angle;
    };
    void OnRestart();
    void SetObjectsActive(bool areActive) const;

    std::vector<Pose> m_rigidBodyInitialPositions;
    RouterSubscription m_levelRestartSub;
    bool m_triggered = false;
    // Frames until the things are hidden again: their bodies first settle where they started.
    int m_reset = 0;
};
