#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/render/Mesh.h"
#include "engine/scene/Resources.h"

class Object;

// A glTF file: named nodes, each on its pivot, some with a mesh. In templates:
//
//   <model file="MicroTruckModel"/>               an object with a child for every node
//   <model file="MicroTruckModel" node="Shell"/>  one node's mesh on the object itself
//   <MeshRenderer mesh="MicroTruckModel/Shell"/>  likewise, on any object
//
// A mesh's material is the file assets/materials/NAME.material, NAME being that
// of the material in the glTF file.
class Model {
public:
    struct Node {
        std::string name;
        int parent = -1;  // an earlier node, or none
        Vec3 position{0}, scale{1};
        Quat rotation{1, 0, 0, 0};
        std::shared_ptr<Mesh> mesh;  // may be none
        std::string material;
        std::vector<int> bones;  // nodes that bend the mesh
    };

    static std::shared_ptr<Model> FromFile(const std::string& file);  // throws std::runtime_error with the reason

    const std::vector<Node>& Nodes() const { return m_nodes; }
    const Node* FindNode(std::string_view name) const;  // by name; an empty one finds the first with a mesh
    void BuildInto(Object& object) const;               // children for all nodes, in a template as in the world

private:
    std::vector<Node> m_nodes;  // parents first
};

template <>
struct ResourceKind<Model> {
    static constexpr std::string_view k_extensions = ".glb";
    static constexpr bool k_loadsOnWorker = true;
    static std::shared_ptr<Model> Load(const std::string& file) { return Model::FromFile(file); }
};

// "Crate" is the first mesh of that model, "MicroTruckModel/Shell" that of a
// node. What can't be had is an error in the log, and a pink box.
std::shared_ptr<Mesh> FindMesh(std::string_view name);
std::shared_ptr<Mesh> MissingMesh();

template <>
struct TextForm<std::shared_ptr<Mesh>> {
    static std::string Format(const std::shared_ptr<Mesh>& mesh) { return mesh ? mesh->GetName() : std::string(); }
    static std::shared_ptr<Mesh> Parse(std::string_view name) { return name.empty() ? nullptr : FindMesh(name); }
};
