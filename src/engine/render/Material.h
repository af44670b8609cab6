#pragma once

#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/render/Name.h"
#include "engine/scene/Resources.h"

class Shader;
class Texture;

// What a shader reads under a name.
using ShaderValue = std::variant<float, Vec4, Mat4, std::shared_ptr<Texture>>;

// Values by name, found by number.
class ShaderValues {
public:
    const ShaderValue* Find(Name name) const;
    void Set(Name name, ShaderValue value);
    uint64_t Version() const { return m_version; }  // changes with every Set, and differs between any two tables
    void PreparePictures() const;                   // for what will soon be drawn with them

private:
    std::vector<std::pair<int, ShaderValue>> m_values;  // sorted
    uint64_t m_version = 0;
};

// A shader with its settings. What it doesn't set comes from the globals, and
// what they don't set is 0 or a white texture.
class Material {
public:
    explicit Material(std::shared_ptr<Shader> shader, std::string name = {});
    explicit Material(std::string_view shaderName);
    Material(const Material& other);

    const std::string& GetName() const { return m_name; }
    void SetName(std::string name) { m_name = std::move(name); }
    const std::shared_ptr<Shader>& GetShader() const { return m_shader; }
    void SetShader(std::shared_ptr<Shader> shader);

    void SetFloat(Name name, float value) { m_values.Set(name, value); }
    void SetVector(Name name, Vec4 value) { m_values.Set(name, value); }
    void SetColour(Name name, const Colour& value) { m_values.Set(name, Vec4(value.r, value.g, value.b, value.a)); }
    void SetMatrix(Name name, const Mat4& value) { m_values.Set(name, value); }
    void SetTexture(Name name, std::shared_ptr<Texture> texture) { m_values.Set(name, std::move(texture)); }
    void SetKeyword(Name name, bool isOn) { m_values.Set(name, isOn ? 1.0f : 0.0f); }

    float GetFloat(Name name, float fallback = 0) const;
    Vec4 GetVector(Name name, Vec4 fallback = Vec4(0)) const;
    Colour GetColour(Name name) const;  // white where it isn't set
    std::shared_ptr<Texture> GetTexture(Name name) const;
    bool HasProperty(Name name) const;  // set here, or read by the shader

    int Queue() const;  // the shader's, unless set
    void SetQueue(int queue) { m_queue = queue; }

    const ShaderValues& Values() const { return m_values; }
    uint32_t Serial() const { return m_serial; }  // to sort by

private:
    static uint32_t NextSerial();

    uint32_t m_serial = NextSerial();
    std::string m_name;
    std::shared_ptr<Shader> m_shader;
    ShaderValues m_values;
    std::optional<int> m_queue;
};

// A material file is JSON: { "shader": "Toy", "queue": 2000, "_Color": "#FFE9C2",
// "_Shine": 0.4, "_Size": [1, 2, 0, 0], "_MainTex": "SandTop" }. true and false are keywords.
template <>
struct ResourceKind<Material> {
    static constexpr std::string_view k_extensions = ".material";
    static std::shared_ptr<Material> Load(const std::string& file);
};

// Values that every shader can read.
class Globals {
public:
    static void Set(Name name, ShaderValue value);
    static void SetKeyword(Name name, bool isOn) { Set(name, isOn ? 1.0f : 0.0f); }
    static const ShaderValue* Find(Name name);
    static uint64_t Version();
    static void Clear();
};
