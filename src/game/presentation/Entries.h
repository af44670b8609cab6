#pragma once

#include <algorithm>
#include <vector>

#include "engine/physics/Collider.h"
#include "engine/scene/World.h"

// Contacts and triggers are reported in every step that they last. This tells
// the first of them from the rest.
class Entries {
public:
    bool IsNew(const Collider& other) {
        const double now = World::Current().Time().game;
        std::erase_if(m_touching, [&](const Touch& touch) { return now - touch.lastSeen > 1.5 * World::k_step; });
        const auto known = std::ranges::find(m_touching, other.InstanceId(), &Touch::collider);
        if (known != m_touching.end()) {
            known->lastSeen = now;
            return false;
        }
        m_touching.push_back({other.InstanceId(), now});
        return true;
    }

private:
    struct Touch {
        int32_t collider;
        double lastSeen;  // game time
    };
    std::vector<Touch> m_touching;
};
