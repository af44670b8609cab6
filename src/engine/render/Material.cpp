/*
 * Keeps the values that shaders read, per material and for all of them, and builds materials from
 * their files. Both kinds sit in a ShaderValues table, which takes a new version from one counter
 * whenever its content changes, so a reader can tell by one number whether to look again. A
 * material adds a shader, the missing one if it gets none, and perhaps a queue of its own. Load
 * turns the JSON entries into calls of the fitting setter.
 */
#include "engine/render/Material.h"

#include <algorithm>
#include <atomic>
#include <fstream>
#include <sstream>

#include "engine/base/Json.h"
#include "engine/render/Shader.h"
#include "engine/render/Texture.h"

namespace {

// One counter for all tables, so equal versions mean equal values: both tables are empty, or they
// stem from copying. It starts at 1, as 0 is a table that was never filled.
uint64_t NextVersion() {
    static std::atomic<uint64_t> version = 0;
    return ++version;
}

ShaderValues g_globals;

}  // namespace

const ShaderValue* ShaderValues::Find(Name name) const {
    for (const auto& [index, value] : m_values) {  // few enough that searching in halves doesn't pay
        if (index == name.Index()) return &value;
    }
    return nullptr;
}

// An equal value keeps the old version, so setting the same each frame costs readers nothing.
// Textures compare by pointer: new content in the same texture is no change here.
void ShaderValues::Set(Name name, ShaderValue value) {
    const auto found =
        std::find_if(m_values.begin(), m_values.end(), [&](const auto& own) { return own.first == name.Index(); });
    if (found == m_values.end()) {
        m_values.emplace_back(name.Index(), std::move(value));
    } else if (found->second == value) {
        return;
    } else {
        found->second = std::move(value);
    }
    m_version = NextVersion();
}

void ShaderValues::PreparePictures() const {
    for (const auto& [index, value] : m_values) {
        const auto* picture = std::get_if<std::shared_ptr<Texture>>(&value);
        if (picture && *picture) (*picture)->Prepare();
    }
}

Material::Material(std::shared_ptr<Shader> shader, std::string name) : m_name(std::move(name)) {
    SetShader(std::move(shader));
}

Material::Material(std::string_view shaderName) : Material(Shader::Find(shaderName), std::string(shaderName)) {}

// m_serial isn't listed, so the copy draws a number of its own. The shader and the textures are
// shared, the table is not.
Material::Material(const Material& other)
    : m_name(other.m_name), m_shader(other.m_shader), m_values(other.m_values), m_queue(other.m_queue) {}

uint32_t Material::NextSerial() {
    static std::atomic<uint32_t> serial = 0;
    return ++serial;
}

void Material::SetShader(std::shared_ptr<Shader> shader) { m_shader = shader ? std::move(shader) : Shader::Missing(); }

// A value of another kind counts as not set: after SetVector, GetFloat of that name gives the
// fallback.
float Material::GetFloat(Name name, float fallback) const {
    const ShaderValue* value = m_values.Find(name);
    const float* number = value ? std::get_if<float>(value) : nullptr;
    return number ? *number : fallback;
}

Vec4 Material::GetVector(Name name, Vec4 fallback) const {
    const ShaderValue* value = m_values.Find(name);
    const Vec4* vector = value ? std::get_if<Vec4>(value) : nullptr;
    return vector ? *vector : fallback;
}

Colour Material::GetColour(Name name) const {
    const Vec4 colour = GetVector(name, Vec4(1));
    return {colour.r, colour.g, colour.b, colour.a};
}

std::shared_ptr<Texture> Material::GetTexture(Name name) const {
    const ShaderValue* value = m_values.Find(name);
    const auto* texture = value ? std::get_if<std::shared_ptr<Texture>>(value) : nullptr;
    return texture ? *texture : nullptr;
}

bool Material::HasProperty(Name name) const { return m_values.Find(name) || m_shader->Reads(name); }

int Material::Queue() const { return m_queue.value_or(m_shader->Queue()); }

std::shared_ptr<Material> ResourceKind<Material>::Load(const std::string& file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    const Value content = ParseContentJson(text.str(), file);
    if (!content.Map() || !content["shader"].IsText()) throw ContentError(file, 0, "needs a shader");
    auto material = std::make_shared<Material>(*content["shader"].Text());
    material->SetName(AssetName(file));
    // The form of a value picks its kind: true becomes 1, a list a vector, text with a leading # a
    // colour, and other text the name of a texture.
    for (const auto& [key, value] : *content.Map()) {
        if (key == "shader") continue;
        if (key == "queue")
            material->SetQueue(value.AsInt());
        else if (value.GetKind() == Value::Kind::Bool)
            material->SetKeyword(key, value.AsBool());
        else if (value.IsNumber())
            material->SetFloat(key, value.AsFloat());
        else if (value.IsList())
            material->SetVector(key,
                                Vec4(value[0].AsFloat(), value[1].AsFloat(), value[2].AsFloat(), value[3].AsFloat()));
        else if (value.IsText() && value.Text()->starts_with('#'))
            material->SetColour(key, TextForm<Colour>::Parse(*value.Text()));
        else if (value.IsText())
            material->SetTexture(key, LoadResource<Texture>(*value.Text()));
        else
            throw ContentError(file, 0, "'" + key + "' is nothing that a shader reads");
    }
    return material;
}

// Prepares the picture before the move, since `picture` points into `value`.
void Globals::Set(Name name, ShaderValue value) {
    const auto* picture = std::get_if<std::shared_ptr<Texture>>(&value);
    if (picture && *picture) (*picture)->Prepare();
    g_globals.Set(name, std::move(value));
}
const ShaderValue* Globals::Find(Name name) { return g_globals.Find(name); }
uint64_t Globals::Version() { return g_globals.Version(); }
// The version falls back to 0, which no filled table has.
void Globals::Clear() { g_globals = {}; }
