#pragma once

#include <string_view>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "foundation/EventCodes.h"

class CollisionDetector;

// Builds the driver's body out of the bones of his figure: twelve parts that
// hang together like limbs, and carry the bones. The truck holds them in the
// seat and lets go when it dies. Parts are found by their names.
class RagdollController : public Component {
public:
    Ref<Object> m_torso, m_neck, m_head;  // bones; each stands on its joint
    Ref<Object> m_armUpperRight, m_armLowerRight, m_handRight, m_armUpperLeft, m_armLowerLeft, m_handLeft;
    Ref<Object> m_legUpperRight, m_legLowerRight, m_footRight, m_legUpperLeft, m_legLowerLeft, m_footLeft;
    Vec2 m_headOffset{0.05f, 0.1f};  // from the neck's joint to the middle of the head
    Vec2 m_toeOffset{0.2f, 0};       // from the ankle
    std::vector<SoundClipNames> m_collisionSounds{SoundClipNames::BodyCollision1, SoundClipNames::BodyCollision2,
                                                  SoundClipNames::BodyCollision3};
    FIELDS_AFTER(Component, m_torso, m_neck, m_head, m_armUpperRight, m_armLowerRight, m_handRight, m_armUpperLeft,
                 m_armLowerLeft, m_handLeft, m_legUpperRight, m_legLowerRight, m_footRight, m_legUpperLeft,
                 m_legLowerLeft, m_footLeft, m_headOffset, m_toeOffset, m_collisionSounds)

    void GenerateRagdollRig();                              // once
    Vec3 GetFootHeelPosition(std::string_view side) const;  // "Right" or "Left"
    static float GetAngleFromVector(Vec2 vector);           // from the y axis towards x

    // Whether hard knocks are heard: only once he has left the truck.
    bool AllowCollisions() const { return m_allowCollisions; }
    void SetAllowCollisions(bool areAllowed) { m_allowCollisions = areAllowed; }

private:
    struct Hinge {
        Object* parent;
        Vec3 at;
        float min, max;  // degrees from where it is now
    };
    Object& AddPart(const char* name);
    void SetupBodyPart(Object& part, Vec3 a, Vec3 b, float width, const Hinge* hinge, bool needsCollisionDetector);
    void SetupHead(Object& head, Object& torso);
    static void SetupHinge(Object& part, const Hinge& hinge);
    void OnCollision(const CollisionDetector& detector);

    bool m_allowCollisions = false;
};

// Shows one of several poses, drawn anew whenever it is enabled.
class CharacterIdleController : public Component {
public:
    std::vector<Ref<Object>> m_idles;
    FIELDS_AFTER(Component, m_idles)

    void OnEnable() override;

private:
    int m_current = -1;
};
