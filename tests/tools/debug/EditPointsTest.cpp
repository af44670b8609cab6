/*
 * Checks that the editor component copies a collider's outline into its own points, changes them
 * and writes them back to the colliders on the same object.
 */
#include <gmock/gmock.h>

#include "engine/physics/Collider.h"
#include "engine/scene/World.h"
#include "tools/debug/EditPointsCollider2D.h"

using testing::ElementsAre;

namespace {

TEST(EditPoints, TheOutlineIsTakenMovedScaledAndPutBack) {
    World world;
    Object& object = Object::Create("ramp");
    auto& editor = object.Add<EditPointsCollider2D>();
    editor.m_points = {{7, 7}};
    editor.OnGetClicked();  // there is no collider yet
    EXPECT_THAT(editor.m_points, ElementsAre(Vec2(7, 7)));

    auto& edge = object.Add<EdgeCollider>();
    edge.SetPoints({{0, 0}, {2, 1}});
    editor.OnGetClicked();
    EXPECT_THAT(editor.m_points, ElementsAre(Vec2(0, 0), Vec2(2, 1)));
    // Scaling comes before moving: (2, 1) times (2, 3) is (4, 3), and moved by (1, -1) it is (5,
    // 2). The other order would give (6, 0).
    editor.m_scale = {2, 3};
    editor.OnScaleClicked();
    editor.m_relativeMove = {1, -1};
    editor.OnMoveClicked();
    EXPECT_THAT(edge.Points(), ElementsAre(Vec2(1, -1), Vec2(5, 2)));

    auto& polygon = object.Add<PolygonCollider>();
    polygon.SetPoints({{0, 0}, {1, 0}, {0, 1}});
    editor.OnGetClicked();
    EXPECT_EQ(editor.m_points.size(), 3u) << "the polygon's outline wins";
    editor.m_points = {{0, 0}, {4, 0}, {0, 4}};
    // Both colliders get the points, though they were taken from one.
    editor.OnSetClicked();
    EXPECT_EQ(edge.Points(), editor.m_points);
    EXPECT_EQ(polygon.Points(), editor.m_points);
}

}  // namespace
