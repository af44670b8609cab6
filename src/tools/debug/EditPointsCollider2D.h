// Nothing in the game uses this yet: for who shapes the ground of a stage by hand.
#pragma once

#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

// Changes the outline of the edge or polygon collider beside it, for those who build stages. Its
// methods are called by name, as from the automation server: docs/automation.md, `ElementReflection`.
class EditPointsCollider2D : public Component {
public:
    std::vector<Vec2> m_points;
    Vec2 m_scale{1, 1};
    Vec2 m_relativeMove{0};
    FIELDS_AFTER(Component, m_points, m_scale, m_relativeMove)
    METHODS(OnGetClicked, OnSetClicked, OnScaleClicked, OnMoveClicked)

    void OnGetClicked();  // the collider's outline becomes m_points
    void OnSetClicked();
    void OnScaleClicked();
    void OnMoveClicked();

private:
    template <class F>
    void Change(const F& change);
};
