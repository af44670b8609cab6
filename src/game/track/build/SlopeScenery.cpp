/*
 * Scatters an environment's models over the slope behind a hill and joins them into one mesh. Load
 * reads the names from a JSON file and flattens each model; Fill then walks along the hill in
 * random steps and picks, turns and scales a thing at each.
 */
#include "game/track/build/SlopeScenery.h"

#include <glm/ext/matrix_transform.hpp>
#include <glm/ext/quaternion_float.hpp>
#include <glm/gtc/quaternion.hpp>

#include <algorithm>

#include "engine/base/Json.h"
#include "engine/base/Random.h"
#include "engine/render/Model.h"

namespace {

constexpr float k_nearest = 7, k_farthest = 10.5f;  // depth; the far lane ends at 6
constexpr float k_closest = 4, k_widest = 16;       // metres between two, along the track
constexpr float k_margin = 3;                       // free at both ends of a hill

void Add(Mesh& to, const Mesh& thing, const Mat4& place) {
    const auto first = static_cast<uint16_t>(to.m_positions.size());
    for (const Vec3& point : thing.m_positions) to.m_positions.push_back(Vec3(place * Vec4(point, 1)));
    for (const Vec3& normal : thing.m_normals) to.m_normals.push_back(Vec3(place * Vec4(normal, 0)));
    to.m_colours.insert(to.m_colours.end(), thing.m_colours.begin(), thing.m_colours.end());
    for (const uint16_t index : thing.m_indices) to.m_indices.push_back(static_cast<uint16_t>(first + index));
}

// All nodes of a model in one mesh.
Mesh Flatten(const Model& model) {
    Mesh flat;
    std::vector<Mat4> places;
    for (const Model::Node& node : model.Nodes()) {
        Mat4 place = glm::translate(Mat4(1), node.position) * glm::mat4_cast(node.rotation) * glm::scale(Mat4(1), node.scale);
        // A parent has to come before its children in the list, since its finished place is looked
        // up here. Nodes without a mesh are stored too, which keeps the indices matching.
        if (node.parent >= 0) place = places[static_cast<size_t>(node.parent)] * place;
        places.push_back(place);
        if (node.mesh) Add(flat, *node.mesh, place);
    }
    return flat;
}

}  // namespace

void SlopeScenery::Load(EnvironmentType environment) {
    m_things.clear();
    const std::string file = FindAssetFile("data/environments", ".json");
    const Value environments = ParseContentJson(ReadText(file), file);
    const Value& names = environments[EnumName(environment)]["slope"];
    for (size_t i = 0; i < names.Size(); ++i) {
        if (const auto model = LoadResource<Model>(names[i].AsText())) m_things.push_back(Flatten(*model));
    }
}

void SlopeScenery::Fill(Mesh& mesh, std::span<const GroundColumn> hill, float foot) const {
    mesh.Clear();
    const float end = hill.back().place.x - k_margin;
    // The seed is the hill's start in whole metres, so a hill that is placed again looks the same.
    Random random(static_cast<int32_t>(hill.front().place.x));
    size_t column = 0;
    for (float x = hill.front().place.x + k_margin; x < end && !m_things.empty(); x += random.Float(k_closest, k_widest)) {
        while (column + 1 < hill.size() && hill[column + 1].place.x < x) ++column;
        // Squaring favours the front of the list: of four things, the first is taken for any
        // choice below 0.5, the last just from about 0.87. The min catches a choice of exactly 1.
        const float choice = random.Float();
        const Mesh& thing = m_things[std::min(static_cast<size_t>(choice * choice * static_cast<float>(m_things.size())), m_things.size() - 1)];
        if (mesh.m_positions.size() + thing.m_positions.size() > Mesh::k_mostVertices) break;
        const float depth = random.Float(k_nearest, k_farthest);
        // Takes the height of the last column before x, without interpolating.
        const float y = SlopeHeight(hill[column].place.y, foot, depth);
        Add(mesh, thing,
            glm::translate(Mat4(1), Vec3(x, y, depth)) * glm::rotate(Mat4(1), random.Float(0, 2 * k_pi), Vec3(0, 1, 0)) *
                glm::scale(Mat4(1), Vec3(random.Float(0.85f, 1.3f))));
    }
    mesh.Changed();
}
