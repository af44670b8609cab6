/*
 * Turns a line of points into ground: a drawn surface, its roadside and, if solid, two edge
 * colliders. Waking creates these children once and draws them. Later moves refill only the two
 * meshes, and only when the height of the foot has changed. Drawing walks along the points,
 * gathers columns until a wall or the end, and closes each such stretch as a piece of its own.
 */
#include "game/track/GroundStrip.h"

#include <array>
#include <cmath>

#include "engine/physics/Collider.h"
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Layers.h"
#include "game/track/build/GroundMesh.h"
#include "game/track/build/Roadside.h"

COMPONENT(GroundStrip)

namespace {
constexpr float k_besideGates = 8;  // metres at both ends without palms and the like

// A side is a wall when less than a tenth of its length runs sideways. From 24,-10 to 25,0 that is
// 1 against 0.1 * 10.05, so it is one. A side without length is not.
bool IsWall(Vec2 side) { return std::abs(side.x) < 0.1f * std::hypot(side.x, side.y); }
}  // namespace

void GroundStrip::OnWake() {
    const auto make = [&](const char* name, const char* layer) {
        Object& seen = Object::Create(name, {.parent = &GetObject()});
        seen.SetLocalPosition(Vec3(0));
        seen.SetLayer(LayerNumber(layer));
        return &seen.Add<MeshRenderer>([](MeshRenderer& made) { made.SetMesh(std::make_shared<Mesh>()); });
    };
    m_ground = make("Ground", "Ground Mesh");
    m_roadside = make("Roadside", "Projected Shadow Caster");
    Draw();
    if (!m_isSolid) return;
    for (const char* layer : {"Hill Props", "Hill Player"}) {
        Object& line = Object::Create(layer, {.parent = &GetObject()});
        line.SetLayer(LayerNumber(layer));
        line.Add<EdgeCollider>([&](EdgeCollider& made) {
            made.SetPoints(m_points);
            made.SetMaterial(LoadResource<PhysicsMaterial>(EnumName(m_surface) + "Material2D"));
        });
    }
}

// The slope behind leads down to the sea, wherever the strip is put.
void GroundStrip::OnMoved() {
    // Before the first Draw m_foot is empty and moves are ignored. Moves along x alone leave the
    // foot, and so the meshes, as they are.
    if (m_foot && std::abs(Foot() - *m_foot) > 0.01f) Draw();
}

float GroundStrip::Foot() const {
    // Measured from the strip's own origin: a background at -12 and a strip at y = 3 give -15.
    // Without a level the foot lies 2 m below the origin.
    const Level* level = GetWorld().Find<Level>();
    return level ? level->BackgroundHeight() - GetObject().Position().y : -2;
}

float GroundStrip::LengthOfRoad() const {
    float length = 0;
    for (size_t i = 0; i + 1 < m_points.size(); ++i) {
        const Vec2 side = m_points[i + 1] - m_points[i];
        if (!IsWall(side)) length += std::hypot(side.x, side.y);
    }
    return length;
}

void GroundStrip::Draw() {
    m_foot = Foot();
    const Level* level = GetWorld().Find<Level>();
    const EnvironmentType environment = level ? level->m_environmentType : EnvironmentType::Tropical;
    Roadside roadside;
    roadside.Load(environment, level ? level->SceneryShift() : 0);
    Mesh &mesh = *m_ground->SharedMesh(), &beside = *m_roadside->SharedMesh();
    mesh.Clear();
    beside.Clear();
    std::vector<GroundColumn> columns;
    const auto finishPiece = [&] {
        // A wall at the very start, or two in a row, leaves nothing to close.
        if (columns.empty()) return;
        Mesh piece;
        FillGround(piece, columns, {.foot = *m_foot, .closesStart = true, .closesEnd = true});
        mesh.Append(std::array{Mesh::Piece{&piece}});
        roadside.Fill(piece, columns, *m_foot, Vec2(k_besideGates));
        beside.Append(std::array{Mesh::Piece{&piece}});
        columns.clear();
    };

    // Whole pictures of about 6 m, as hills have them, or lip and soil would jump where the two meet.
    const float whole = LengthOfRoad();
    // A road of 20 m gets 3 pictures of 6.67 m each; one of 2 m rounds to 0 and is raised to a
    // single picture. Walls count neither here nor in the way below, so the pictures run on from
    // one stretch to the next.
    const float picture = whole / std::max(1.0f, std::round(whole / 6));
    float way = 0;
    for (size_t i = 0; i + 1 < m_points.size(); ++i) {
        const Vec2 from = m_points[i], side = m_points[i + 1] - from;
        const float length = std::hypot(side.x, side.y);
        if (length < 1e-4f) continue;
        if (IsWall(side)) {  // soil, and no road up it
            finishPiece();
            continue;
        }
        // The side turned a quarter to the left, which points upwards as long as the points go
        // from left to right.
        const Vec2 up(-side.y / length, side.x / length);
        const int pieces = std::max(1, static_cast<int>(length / 2));  // light is worked out at corners
        // Both ends are included: 7 m make 3 pieces and 4 columns. At a bend two columns therefore
        // share one place, each with the up of its own side.
        for (int piece = 0; piece <= pieces; ++piece) {
            const float share = static_cast<float>(piece) / static_cast<float>(pieces);
            columns.push_back({.place = from + side * share, .up = up, .along = (way + length * share) / picture});
        }
        way += length;
    }
    finishPiece();
    mesh.Changed();
    beside.Changed();
    m_ground->SetSharedMaterial(GroundMaterial(environment, m_surface, m_surface));
}
