/*
 * Turns a binary glTF file into a Model, a flat list of nodes with meshes, materials by name and
 * bones, and builds objects from it. FromFile walks the scene from its roots, reading meshes
 * through ReadMesh and ReadFloats, and goes over the skins once each node has its place. BuildInto
 * makes an object for each node and hangs the renderers on them afterwards. FindMesh and the model
 * tag are the ways in by name; where nothing is found they log it and show MissingMesh. The file's
 * node numbers and the places in m_nodes differ, and only places are kept in the Model.
 */
#include "engine/render/Model.h"

#include <tiny_gltf.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <glm/gtc/quaternion.hpp>
#include <map>
#include <stdexcept>

#include "engine/render/Renderer.h"
#include "engine/render/Shader.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "engine/scene/Template.h"

// glTF is right-handed and looks along +z where our world is left-handed: z
// changes its sign, and triangles turn round.

namespace {

Vec3 Turned(Vec3 v) { return {v.x, v.y, -v.z}; }

// Any accessor as floats; integers that stand for parts of one are scaled to it.
std::vector<float> ReadFloats(const tinygltf::Model& file, int accessorIndex, int width) {
    const tinygltf::Accessor& accessor = file.accessors.at(static_cast<size_t>(accessorIndex));
    const int parts = tinygltf::GetNumComponentsInType(static_cast<uint32_t>(accessor.type));
    // Each item gets `width` floats, whatever the file holds. Parts that it lacks keep this
    // filling: a colour of three parts, read with width 4, gets an alpha of 1; with other widths
    // they are 0.
    std::vector<float> values(accessor.count * static_cast<size_t>(width), width == 4 ? 1.0f : 0.0f);
    if (accessor.bufferView < 0) return std::vector<float>(values.size(), 0.0f);
    const tinygltf::BufferView& view = file.bufferViews.at(static_cast<size_t>(accessor.bufferView));
    const auto& bytes = file.buffers.at(static_cast<size_t>(view.buffer)).data;
    const auto stride = static_cast<size_t>(accessor.ByteStride(view));
    const auto partSize =
        static_cast<size_t>(tinygltf::GetComponentSizeInBytes(static_cast<uint32_t>(accessor.componentType)));
    const size_t start = view.byteOffset + accessor.byteOffset;
    // The last item needs only its own bytes, not a whole stride: three items of 12 bytes at a
    // stride of 16 end at 44. Without the test for 0, count - 1 would wrap round.
    if (accessor.count &&
        start + stride * (accessor.count - 1) + partSize * static_cast<size_t>(parts) > bytes.size()) {
        throw std::runtime_error("it ends too early");
    }
    // memcpy, as the bytes needn't be aligned for T. Signed numbers have one more step below 0:
    // -128 / 127 is just under -1 and is raised to it.
    const auto read = [&]<class T>(const unsigned char* at, float scale) {
        T value;
        std::memcpy(&value, at, sizeof value);
        return accessor.normalized ? std::max(static_cast<float>(value) * scale, -1.0f) : static_cast<float>(value);
    };
    for (size_t i = 0; i < accessor.count; ++i) {
        for (int part = 0; part < std::min(parts, width); ++part) {
            const unsigned char* at = bytes.data() + start + i * stride + static_cast<size_t>(part) * partSize;
            float& value = values[i * static_cast<size_t>(width) + static_cast<size_t>(part)];
            switch (accessor.componentType) {
                case TINYGLTF_COMPONENT_TYPE_FLOAT: value = read.operator()<float>(at, 1); break;
                case TINYGLTF_COMPONENT_TYPE_BYTE: value = read.operator()<int8_t>(at, 1 / 127.0f); break;
                case TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE: value = read.operator()<uint8_t>(at, 1 / 255.0f); break;
                case TINYGLTF_COMPONENT_TYPE_SHORT: value = read.operator()<int16_t>(at, 1 / 32767.0f); break;
                case TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT: value = read.operator()<uint16_t>(at, 1 / 65535.0f); break;
                case TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT: value = read.operator()<uint32_t>(at, 1); break;
                default: throw std::runtime_error("it holds numbers of an unknown kind");
            }
        }
    }
    return values;
}

// Serves positions, normals and what blend shapes add alike: mirroring a difference gives the
// difference of the mirrored.
std::vector<Vec3> ReadTurned(const tinygltf::Model& file, int accessor) {
    const std::vector<float> values = ReadFloats(file, accessor, 3);
    std::vector<Vec3> read(values.size() / 3);
    for (size_t i = 0; i < read.size(); ++i) read[i] = Turned({values[3 * i], values[3 * i + 1], values[3 * i + 2]});
    return read;
}

// Parts of one mesh are joined; they share the first one's material.
std::shared_ptr<Mesh> ReadMesh(const tinygltf::Model& file, const tinygltf::Mesh& from) {
    auto mesh = std::make_shared<Mesh>();
    for (const tinygltf::Primitive& part : from.primitives) {
        if (part.mode != TINYGLTF_MODE_TRIANGLES)
            throw std::runtime_error("'" + from.name + "' isn't made of triangles");
        const size_t first = mesh->m_positions.size();
        const auto find = [&](const char* name) {
            const auto found = part.attributes.find(name);
            return found == part.attributes.end() ? -1 : found->second;
        };
        const auto append = [](auto& to, const auto& more) { to.insert(to.end(), more.begin(), more.end()); };
        append(mesh->m_positions, ReadTurned(file, part.attributes.at("POSITION")));
        const size_t count = mesh->m_positions.size() - first;
        // Tested before any index of this part is made: first + corner has to fit into the 16 bits
        // of m_indices.
        if (mesh->m_positions.size() > Mesh::k_mostVertices)
            throw std::runtime_error("'" + from.name + "' has too many vertices");
        if (const int normals = find("NORMAL"); normals >= 0) append(mesh->m_normals, ReadTurned(file, normals));
        if (const int colours = find("COLOR_0"); colours >= 0) {
            const std::vector<float> c = ReadFloats(file, colours, 4);
            for (size_t i = 0; i < count; ++i)
                mesh->m_colours.push_back({c[4 * i], c[4 * i + 1], c[4 * i + 2], c[4 * i + 3]});
        }
        for (const auto& [name, uvs] :
             {std::pair("TEXCOORD_0", &mesh->m_uvs), std::pair("TEXCOORD_1", &mesh->m_uvs2)}) {
            const int accessor = find(name);
            if (accessor < 0) continue;
            const std::vector<float> uv = ReadFloats(file, accessor, 2);
            for (size_t i = 0; i < count; ++i) uvs->push_back({uv[2 * i], 1 - uv[2 * i + 1]});  // our rows run upwards
        }
        if (const int joints = find("JOINTS_0"), weights = find("WEIGHTS_0"); joints >= 0 && weights >= 0) {
            const std::vector<float> bones = ReadFloats(file, joints, 4), parts = ReadFloats(file, weights, 4);
            for (size_t i = 0; i < count; ++i) {
                Mesh::BoneWeight& weight = mesh->m_boneWeights.emplace_back();
                for (int k = 0; k < 4; ++k) {
                    const size_t at = 4 * i + static_cast<size_t>(k);
                    // These are places in the skin's joint list, not nodes; FromFile fills
                    // node.bones in the same order.
                    weight.bones[static_cast<size_t>(k)] = static_cast<uint16_t>(bones[at]);
                    weight.weights[k] = parts[at];
                }
            }
        }
        for (size_t i = 0; i < part.targets.size(); ++i) {
            if (mesh->m_blendShapes.size() <= i) mesh->m_blendShapes.emplace_back();
            Mesh::BlendShape& shape = mesh->m_blendShapes[i];
            for (const auto& [name, list] :
                 {std::pair("POSITION", &shape.positions), std::pair("NORMAL", &shape.normals)}) {
                const auto found = part.targets[i].find(name);
                // Zeros for the vertices of earlier parts that lacked this shape; the resize after
                // the append does the same where this part lacks the list. After a part of 10
                // vertices without targets, one of 5 gets 10 zeros and then its own 5.
                list->resize(first, Vec3(0));
                if (found != part.targets[i].end()) append(*list, ReadTurned(file, found->second));
                list->resize(first + count, Vec3(0));
            }
            // glTF itself has no names for targets; by custom they stand in the mesh's extras, in
            // the order of the targets. Without them the name stays empty.
            const tinygltf::Value& names = from.extras.Get("targetNames");
            if (names.IsArray() && i < names.ArrayLen()) shape.name = names.Get(static_cast<int>(i)).Get<std::string>();
        }
        std::vector<uint32_t> indices;
        if (part.indices >= 0) {
            // Nothing is lost on the way through float: whole numbers are exact up to 16,777,216,
            // far above what a mesh may hold.
            for (const float index : ReadFloats(file, part.indices, 1)) indices.push_back(static_cast<uint32_t>(index));
        } else {
            for (uint32_t i = 0; i < count; ++i) indices.push_back(i);
        }
        for (size_t i = 0; i + 2 < indices.size(); i += 3) {
            // Mirroring z turns the cross product of the edges inwards. With the last two corners
            // swapped, 0 1 2 to 0 2 1, it points out again, as ComputeNormals expects.
            for (const size_t corner : {i, i + 2, i + 1}) {
                // Compared with this part's own count, before `first` is added, so that a part
                // can't reach into the vertices of another.
                if (indices[corner] >= count)
                    throw std::runtime_error("'" + from.name + "' has a corner that isn't there");
                mesh->m_indices.push_back(static_cast<uint16_t>(first + indices[corner]));
            }
        }
    }
    // A part without normals leaves the list too short; then all are computed, also for the parts
    // that had some. This needs the indices, so it comes after the loop.
    if (mesh->m_normals.size() != mesh->m_positions.size()) mesh->ComputeNormals();
    mesh->Changed();
    return mesh;
}

}  // namespace

std::shared_ptr<Model> Model::FromFile(const std::string& path) {
    tinygltf::Model file;
    tinygltf::TinyGLTF loader;
    std::string problem, warning;
    if (!loader.LoadBinaryFromFile(&file, &problem, &warning, path)) {
        throw std::runtime_error(problem.empty() ? "it is no glTF file" : problem);
    }
    const std::string name = std::filesystem::path(path).stem().string();
    auto model = std::make_shared<Model>();
    std::map<int, std::shared_ptr<Mesh>> meshes;  // wheels share one
    std::map<int, int> placeOf;                   // by number in the file

    const std::function<void(int, int)> add = [&](int index, int parent) {
        const tinygltf::Node& from = file.nodes.at(static_cast<size_t>(index));
        // Entered before the children are visited, so a loop meets its own entry and ends here. A
        // node with two parents is turned away too. The size is the place that the node gets
        // below, as nothing is pushed in between.
        if (!placeOf.emplace(index, static_cast<int>(model->m_nodes.size())).second)
            throw std::runtime_error("its nodes go in circles");
        Node node;
        node.name = from.name;
        node.parent = parent;
        const auto part = [](const std::vector<double>& list, size_t i) { return static_cast<float>(list.at(i)); };
        if (!from.translation.empty()) {
            node.position = Turned({part(from.translation, 0), part(from.translation, 1), part(from.translation, 2)});
        }
        if (!from.rotation.empty()) {
            // The file has x, y, z, w, and Quat takes w first. Mirroring z reverses turns about x
            // and y and leaves those about z: (0, 0.7, 0, 0.7) becomes w 0.7 and y -0.7.
            node.rotation =
                Quat(part(from.rotation, 3), -part(from.rotation, 0), -part(from.rotation, 1), part(from.rotation, 2));
        }
        if (!from.scale.empty()) node.scale = {part(from.scale, 0), part(from.scale, 1), part(from.scale, 2)};
        if (from.mesh >= 0) {
            const tinygltf::Mesh& source = file.meshes.at(static_cast<size_t>(from.mesh));
            std::shared_ptr<Mesh>& mesh = meshes[from.mesh];
            if (!mesh) {
                mesh = ReadMesh(file, source);
                mesh->SetName(name + "/" + from.name);
            }
            node.mesh = mesh;
            // Only the material's name is taken from the file; AddRenderer loads the resource of
            // that name.
            const int material = source.primitives.empty() ? -1 : source.primitives[0].material;
            node.material = material < 0 ? "Palette" : file.materials.at(static_cast<size_t>(material)).name;
        }
        // Parents go in before their children, which BuildInto relies on when it looks up a
        // parent's object.
        model->m_nodes.push_back(std::move(node));
        const int place = static_cast<int>(model->m_nodes.size()) - 1;
        for (const int child : from.children) add(child, place);
    };
    if (file.scenes.empty()) throw std::runtime_error("it holds no scene");
    // defaultScene is -1 where the file names none, and then the first scene counts.
    for (const int root : file.scenes.at(static_cast<size_t>(std::max(file.defaultScene, 0))).nodes) add(root, -1);

    // A second pass, because a joint may be walked later than the mesh it moves, and placeOf is
    // complete only now.
    for (const auto& [index, place] : placeOf) {
        const tinygltf::Node& from = file.nodes[static_cast<size_t>(index)];
        if (from.skin < 0 || from.mesh < 0) continue;
        const tinygltf::Skin& skin = file.skins.at(static_cast<size_t>(from.skin));
        Node& node = model->m_nodes[static_cast<size_t>(place)];
        for (const int joint : skin.joints) node.bones.push_back(placeOf.at(joint));
        if (skin.inverseBindMatrices < 0) continue;
        const std::vector<float> m = ReadFloats(file, skin.inverseBindMatrices, 16);
        node.mesh->m_bindPoses.assign(m.size() / 16, Mat4(1));
        // M becomes S M S, where S mirrors z: entries in either the third column or the third row
        // change their sign, the one in both keeps it. The file lists columns first, so i = 14 is
        // column 3, row 2, the z of the move, and is negated; i = 10 is column 2, row 2, and
        // isn't.
        for (size_t i = 0; i < m.size(); ++i) {
            const int column = static_cast<int>(i % 16 / 4), row = static_cast<int>(i % 4);
            node.mesh->m_bindPoses[i / 16][column][row] = (column == 2) != (row == 2) ? -m[i] : m[i];
        }
    }
    return model;
}

// An empty name finds the first node with a mesh. The pointer goes into m_nodes, so it lasts no
// longer than the model.
const Model::Node* Model::FindNode(std::string_view name) const {
    const auto found = std::ranges::find_if(
        m_nodes, [&](const Node& node) { return name.empty() ? node.mesh != nullptr : node.name == name; });
    return found == m_nodes.end() ? nullptr : &*found;
}

// `objects` are those made for the model's nodes, in the same places, so that bones can be found
// by number. Blend shapes need the skinned renderer even without bones.
static void AddRenderer(Object& object, const Model::Node& node, const std::vector<Object*>& objects) {
    const auto material = LoadResource<Material>(node.material);
    const auto prepare = [&](MeshRenderer& renderer) {
        renderer.SetMesh(node.mesh);
        renderer.SetSharedMaterial(material ? material : std::make_shared<Material>(Shader::Missing()));
    };
    if (node.bones.empty() && node.mesh->m_blendShapes.empty()) {
        object.Add<MeshRenderer>(prepare);
        return;
    }
    object.Add<SkinnedMeshRenderer>([&](SkinnedMeshRenderer& renderer) {
        prepare(renderer);
        for (const int bone : node.bones) {
            if (static_cast<size_t>(bone) < objects.size())
                renderer.m_bones.push_back(objects[static_cast<size_t>(bone)]);
        }
    });
}

void Model::BuildInto(Object& object) const {
    std::vector<Object*> objects;
    for (const Node& node : m_nodes) {
        Object* parent = node.parent < 0 ? &object : objects[static_cast<size_t>(node.parent)];
        Object& made = object.IsTemplate() ? Object::CreateInTemplate(node.name, parent)
                                           : Object::Create(node.name, {.parent = parent});
        made.SetLocalPosition(node.position);
        made.SetLocalRotation(node.rotation);
        made.SetLocalScale(node.scale);
        made.SetLayer(object.Layer());
        objects.push_back(&made);
    }
    // Only now, as a bone may stand later in the list than the mesh it moves.
    for (size_t i = 0; i < m_nodes.size(); ++i) {
        if (m_nodes[i].mesh) AddRenderer(*objects[i], m_nodes[i], objects);
    }
}

// Made at the first call and shared from then on: a change to it would show wherever a mesh is
// missing.
std::shared_ptr<Mesh> MissingMesh() {
    static const std::shared_ptr<Mesh> missing = [] {
        auto box = std::make_shared<Mesh>();
        box->SetName("Missing");
        // The three bits of i choose the sides: 5 is binary 101, so x and z are 0.5 and y is -0.5.
        for (int i = 0; i < 8; ++i)
            box->m_positions.push_back({i & 1 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f});
        box->m_indices = {0, 2, 3, 0, 3, 1, 5, 7, 6, 5, 6, 4, 4, 6, 2, 4, 2, 0,
                          1, 3, 7, 1, 7, 5, 2, 6, 7, 2, 7, 3, 4, 0, 1, 4, 1, 5};
        box->m_colours.assign(8, Colour{1, 0, 0.6f, 0});
        box->ComputeNormals();
        box->Changed();
        return box;
    }();
    return missing;
}

std::shared_ptr<Mesh> FindMesh(std::string_view name) {
    // "Folder/Crate" names a file too, so the whole name is tried first.
    const size_t slash = name.rfind('/');
    // "Car/Wheel" without a file of that name means the node Wheel of the model Car. For a whole
    // name the node stays empty, which FindNode takes as the first with a mesh.
    const bool isWhole = slash == name.npos || !FindAssetFile(name, ResourceKind<Model>::k_extensions).empty();
    const std::string_view node = isWhole ? std::string_view() : name.substr(slash + 1);
    const auto model = LoadResource<Model>(isWhole ? name : name.substr(0, slash));
    const Model::Node* found = model ? model->FindNode(node) : nullptr;
    if (found && found->mesh) return found->mesh;
    LogError("There is no mesh '" + std::string(name) + "'");
    return MissingMesh();
}

// <model file="…" node="…" material="…"> with whatever an <object> takes.
static Object& BuildModelTag(TemplateBuilder& builder, const XmlElement& element, Object* parent) {
    const std::string* file = element.Find("file");
    if (!file) builder.Fail(element, "<model> needs a file");
    const std::string nodeName = element.Get("node"), materialName = element.Get("material");
    Object& object = Object::CreateInTemplate(element.Get("name", nodeName.empty() ? *file : nodeName), parent);
    for (const auto& [attribute, value] : element.attributes) {
        if (attribute == "file" || attribute == "node" || attribute == "material") continue;
        if (!builder.SetObjectAttribute(object, element, attribute, value))
            builder.Fail(element, "<model> has no '" + attribute + "'");
    }
    const auto model = LoadResource<Model>(*file);
    const Model::Node* node = model && !nodeName.empty() ? model->FindNode(nodeName) : nullptr;
    if (model && nodeName.empty()) {
        model->BuildInto(object);
    } else if (node && node->mesh) {
        AddRenderer(object, *node, {});
    } else {
        // A missing model is logged and a box takes its place, while a missing material goes
        // through Fail.
        LogError(builder.File() + ":" + std::to_string(element.line) + ": there is no model '" + *file +
                 (nodeName.empty() ? "" : "/" + nodeName) + "'");
        object.Add<MeshRenderer>([](MeshRenderer& renderer) {
            renderer.SetMesh(MissingMesh());
            renderer.SetSharedMaterial(std::make_shared<Material>(Shader::Missing()));
        });
    }
    // Done before BuildInside, so the material reaches the renderers of the model, also on
    // inactive objects, but not those of what is nested in the tag.
    if (!materialName.empty()) {
        const auto material = LoadResource<Material>(materialName);
        if (!material) builder.Fail(element, "there is no material '" + materialName + "'");
        for (Renderer* renderer : object.FindAllInChildren<Renderer>(Inactive::Include))
            renderer->SetSharedMaterial(material);
    }
    builder.BuildInside(element, object);
    return object;
}

// Registers the tag during static initialisation, so nobody has to call for it; the comma yields
// the true that makes the call an initialiser.
[[maybe_unused]] static const bool g_knowsModels = (RegisterTag("model", BuildModelTag), true);
