/*
 * Reads and rewrites the outline of a collider on the same object. Get copies the outline to
 * m_points and Set writes it back, while scaling and moving change the collider directly. They
 * leave m_points alone, so a Set without a new Get undoes them.
 */
#include "tools/debug/EditPointsCollider2D.h"

#include "engine/physics/Collider.h"

COMPONENT(EditPointsCollider2D)

template <class F>
void EditPointsCollider2D::Change(const F& change) {
    // An object with both colliders has both changed, each from its own points.
    if (auto* edge = Find<EdgeCollider>()) edge->SetPoints(change(edge->Points()));
    if (auto* polygon = Find<PolygonCollider>()) polygon->SetPoints(change(polygon->Points()));
}

void EditPointsCollider2D::OnGetClicked() {
    if (const auto* edge = Find<EdgeCollider>()) m_points = edge->Points();
    // With both colliders the polygon wins; with neither, m_points stays as it was.
    if (const auto* polygon = Find<PolygonCollider>()) m_points = polygon->Points();
}

void EditPointsCollider2D::OnSetClicked() {
    Change([&](const std::vector<Vec2>&) { return m_points; });
}

void EditPointsCollider2D::OnScaleClicked() {
    Change([&](std::vector<Vec2> points) {
        for (Vec2& point : points) point *= m_scale;
        return points;
    });
}

void EditPointsCollider2D::OnMoveClicked() {
    Change([&](std::vector<Vec2> points) {
        for (Vec2& point : points) point += m_relativeMove;
        return points;
    });
}
