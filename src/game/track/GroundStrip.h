#pragma once

#include <optional>
#include <vector>

#include "engine/base/Ref.h"
#include "engine/scene/Component.h"
#include "game/track/LevelSection.h"

class MeshRenderer;

// Ground that belongs to a template: start line, checkpoint, the floor of an
// obstacle. Draws it in the stage's look and, unless told otherwise, carries
// both trucks and everything loose.
//
//   <GroundStrip points="0,0 7,0 7,-10 24,-10 25,0" surface="Sand"/>
class GroundStrip : public Component {
public:
    std::vector<Vec2> m_points;  // left to right; straight up and down is fine
    LevelSection::SurfaceType m_surface = LevelSection::SurfaceType::Tarmac;
    bool m_isSolid = true;
    FIELDS_AFTER(Component, m_points, m_surface, m_isSolid)
    MARKS({"m_points", FieldMark::Required})

    void OnWake() override;
    void OnMoved() override;

private:
    void Draw();
    float Foot() const;
    float LengthOfRoad() const;
    std::optional<float> m_foot;  // as drawn
    Ref<MeshRenderer> m_ground, m_roadside;
};
