/*
 * Turns shader text files into passes with full GLSL source, and links them into programs when
 * they are first needed. Find keeps one result for each name; on a miss, Parse reads the head's
 * settings, then the sections, and lastly completes the sources and notes the uniforms they
 * declare. ProgramOf links later, because programs belong to a window while parsed text does not.
 */
#include "engine/render/Shader.h"

#include <fstream>
#include <regex>
#include <sstream>
#include <stdexcept>
#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/base/Types.h"
#include "engine/render/inside/Device.h"
#include "engine/scene/Resources.h"

namespace {

// The map is never destroyed, so shaders can still be looked up while other static objects are
// being torn down.
std::unordered_map<std::string, std::shared_ptr<Shader>>& Found() {
    static auto& found = *new std::unordered_map<std::string, std::shared_ptr<Shader>>;
    return found;
}

// Throws when the file can't be found or opened; within Find that ends as a logged error and a
// null shader.
std::string ReadPart(const std::string& name, std::string_view extension) {
    const std::string file = FindAssetFile(name, extension);
    std::ifstream in(file);
    if (file.empty() || !in) throw std::runtime_error("there is no '" + name + std::string(extension) + "'");
    std::ostringstream text;
    text << in.rdbuf();
    return text.str();
}

// Every `#include "Name"` gives way to the text of Name.glsl, once.
void Expand(const std::string& text, std::vector<std::string>& included, std::string& to) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        if (!line.starts_with("#include")) {
            to += line + '\n';
            continue;
        }
        // The name lies between the first and the last quote. In `#include "Toy"` these are at 9
        // and 13, so three characters are taken from 10 on.
        const size_t start = line.find('"'), end = line.rfind('"');
        if (start == line.npos || end <= start) throw std::runtime_error("needs a name in quotes: " + line);
        const std::string name = line.substr(start + 1, end - start - 1);
        if (std::find(included.begin(), included.end(), name) != included.end()) continue;
        // Noted before its text is expanded, so files that include each other come to an end.
        included.push_back(name);
        Expand(ReadPart(name, ".glsl"), included, to);
    }
}

// GLSL wants the version line before all else, so it is put in front here and the files must not
// bring their own. Each call starts a new list of includes, so a vertex and a fragment source can
// both include the same file.
std::string Complete(const std::string& text) {
    std::string whole = "#version 300 es\nprecision highp float;\nprecision highp int;\n";
    std::vector<std::string> included;
    Expand(text, included, whole);
    return whole;
}

template <class E>
E Read(const std::string& key, const std::string& value) {
    if (const auto known = EnumFromName<E>(value)) return *known;
    throw std::runtime_error("there is no " + key + " '" + value + "'");
}

}  // namespace

Shader::Shader() = default;
Shader::~Shader() = default;

std::shared_ptr<Shader> Shader::Find(std::string_view name) {
    const std::string key(name);
    // A null entry counts as found too, so a shader that failed is not read again.
    if (const auto found = Found().find(key); found != Found().end()) return found->second;
    std::shared_ptr<Shader> shader;
    try {
        // Bad settings land in the same catch as missing files, including numbers that std::stoi
        // or std::stof can't read.
        shader = Parse(key, ReadPart(key, ".shader"));
    } catch (const std::exception& error) {
        LogError("The shader '" + key + "' can't be had: " + error.what());
    }
    Found()[key] = shader;  // a missing one is reported once
    return shader;
}

std::shared_ptr<Shader> Shader::Missing() {
    // Parse has no part in this, so m_values stays empty and Reads is false for every name. Its
    // only pass has number 0 and no render type, so it answers for all of them.
    static const std::shared_ptr<Shader> missing = [] {
        // Whole in itself, since it must work when files are missing.
        std::shared_ptr<Shader> made(new Shader);
        made->m_name = "Missing";
        made->m_passes.push_back(std::make_unique<Pass>());
        made->m_passes.back()->cull = CullMode::None;
        made->m_passes.back()->vertex = R"(#version 300 es
layout(std140) uniform Frame { highp mat4 uToClip; };
layout(location = 0) in vec3 aPlace;
layout(location = 5) in vec4 aToWorld0;
layout(location = 6) in vec4 aToWorld1;
layout(location = 7) in vec4 aToWorld2;
void main() {
    vec4 place = vec4(aPlace, 1.0);
    gl_Position = uToClip * vec4(dot(aToWorld0, place), dot(aToWorld1, place), dot(aToWorld2, place), 1.0);
})";
        made->m_passes.back()->fragment = R"(#version 300 es
out lowp vec4 oColour;
void main() { oColour = vec4(1.0, 0.0, 0.8, 1.0); })";
        return made;
    }();
    return missing;
}

std::shared_ptr<Shader> Shader::Parse(std::string name, const std::string& text) {
    std::shared_ptr<Shader> shader(new Shader);
    shader->m_name = std::move(name);
    Pass defaults;
    std::string vertex = "Scene", ownVertex;

    // Serves the head and the passes, told apart by the address of `defaults`. Queue and Coarse
    // belong to the whole shader, so in a pass they reach the last branch and throw.
    const auto set = [&](Pass& pass, const std::string& key, const std::string& value) {
        const auto isOn = [&] {
            return value == "On" ? true : value == "Off" ? false : throw std::runtime_error(key + " is On or Off");
        };
        if (key == "Blend")
            pass.blend = Read<BlendMode>(key, value);
        else if (key == "Cull")
            pass.cull = Read<CullMode>(key, value);
        else if (key == "DepthWrite")
            pass.writesDepth = isOn();
        else if (key == "DepthTest")
            pass.testsDepth = isOn();
        else if (key == "ColourWrite")
            pass.writesColour = isOn();
        else if (key == "RenderType" && &pass != &defaults)
            pass.renderType = value;
        else if (key == "RenderType")
            shader->m_renderType = value;
        else if (key == "Queue" && &pass == &defaults)
            shader->m_queue = std::stoi(value);
        else if (key == "Coarse" && &pass == &defaults)
            shader->m_coarse = std::stof(value);
        else if (key == "Vertex")
            (&pass == &defaults ? vertex : pass.vertex) = value;
        else
            throw std::runtime_error("there is no setting '" + key + "'");
    };

    // From `--- pass 1 Blend=Add Vertex=Swollen`, k_pass takes the number 1 and the rest, in which
    // k_setting then finds two pairs. For `uniform vec4 a, b;` k_uniform takes "a, b".
    static const std::regex k_setting(R"((\w+)\s*=\s*(\w+))"), k_pass(R"(---\s*pass\s+(\d+)(.*))"),
        k_uniform(R"(^\s*uniform\s+\w+\s+([^;]+);)");
    std::string* section = nullptr;  // where lines go; none in the head
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        std::smatch match;
        if (line.starts_with("---")) {
            if (std::regex_match(line, match, k_pass)) {
                auto& pass = shader->m_passes.emplace_back(std::make_unique<Pass>());
                // The head is complete by now, since every line after the first `---` goes to a
                // section. Vertex and RenderType are not copied: an empty vertex is filled in at
                // the end, and an empty render type means any.
                pass->blend = defaults.blend;
                pass->cull = defaults.cull;
                pass->writesDepth = defaults.writesDepth;
                pass->testsDepth = defaults.testsDepth;
                pass->writesColour = defaults.writesColour;
                pass->number = std::stoi(match[1]);
                const std::string settings = match[2];
                for (std::sregex_iterator it(settings.begin(), settings.end(), k_setting), end; it != end; ++it) {
                    set(*pass, (*it)[1], (*it)[2]);
                }
                // Passes are held by pointer, so this address stays good when m_passes grows.
                section = &pass->fragment;
            } else if (line.starts_with("--- vertex")) {
                section = &ownVertex;
            } else {
                throw std::runtime_error("can't read '" + line + "'");
            }
            continue;
        }
        if (section) {
            *section += line + '\n';
            continue;
        }
        // Comments are cut off first, or a setting that is commented out would still count.
        const std::string code = line.substr(0, line.find("//"));
        for (std::sregex_iterator it(code.begin(), code.end(), k_setting), end; it != end; ++it)
            set(defaults, (*it)[1], (*it)[2]);
    }
    if (shader->m_passes.empty()) throw std::runtime_error("it has no pass");

    // A vertex section beats the head's Vertex setting, whose file is then not even read. A pass
    // that names its own Vertex beats both, further down.
    const std::string vertexStage = Complete(ownVertex.empty() ? ReadPart(vertex, ".vert") : ownVertex);
    const auto noteValues = [&](const std::string& source) {
        std::istringstream sourceLines(source);
        for (std::string line; std::getline(sourceLines, line);) {
            std::smatch match;
            if (!std::regex_search(line, match, k_uniform)) continue;
            std::istringstream names(match[1]);
            for (std::string value; std::getline(names, value, ',');) {
                // From "a, b" the second piece is " b"; with its space it would be another name
                // and Reads would miss it.
                value.erase(0, value.find_first_not_of(' '));
                shader->m_values.emplace_back(value);
            }
        }
    };
    noteValues(vertexStage);
    for (auto& pass : shader->m_passes) {
        // Until here pass->vertex held a file's name or nothing; from now on it holds source,
        // which ProgramOf relies on.
        pass->vertex = pass->vertex.empty() ? vertexStage : Complete(ReadPart(pass->vertex, ".vert"));
        pass->fragment = Complete(pass->fragment);
        noteValues(pass->fragment);
    }
    return shader;
}

bool Shader::Answers(std::string_view renderType) const {
    return std::any_of(m_passes.begin(), m_passes.end(),
                       [&](const auto& pass) { return pass->renderType.empty() || pass->renderType == renderType; });
}

bool Shader::Reads(Name value) const { return std::find(m_values.begin(), m_values.end(), value) != m_values.end(); }

bool Shader::IsSupported() {
    // Nothing can be linked without a device, so the answer is yes for now. Once there is one,
    // asking links the passes that have no program yet, up to the first that failed.
    if (!Device::IsReady()) return true;
    return std::none_of(m_passes.begin(), m_passes.end(),
                        [&](const auto& pass) { return ProgramOf(*pass)->hasFailed; });
}

Shader::Pass* Shader::FindPass(int number, std::string_view renderType) {
    for (const auto& pass : m_passes) {
        // The first match in the order of the file wins, so a pass without a render type hides a
        // later one of the same number that names one. An empty renderType finds only passes that
        // name none.
        if (pass->number == number && (pass->renderType.empty() || pass->renderType == renderType)) return pass.get();
    }
    return nullptr;
}

// Looks first in the pass's own list, then among the programs of all shaders, and links only when
// both have none for this window. With a foreign vertexStage, that pass's vertex source is joined
// to this pass's fragment source.
Program* Shader::ProgramOf(Pass& pass, const Pass* vertexStage) {
    for (const auto& [stage, program] : pass.programs) {
        if (stage == vertexStage && program->IsOfThisWindow()) return program.get();
    }
    // Shaders that differ only in their settings share a program, which takes a driver a megabyte.
    static auto& linked = *new std::unordered_map<std::string, std::weak_ptr<Program>>;
    const std::string& vertex = vertexStage ? vertexStage->vertex : pass.vertex;
    // The key is both sources in full, so equal text is enough to share. The map holds weak
    // pointers: a program lives as long as some pass has it in its list.
    std::weak_ptr<Program>& known = linked[vertex + pass.fragment];
    std::shared_ptr<Program> program = known.lock();
    if (!program || !program->IsOfThisWindow())
        known = program = std::shared_ptr<Program>(Device::Link(vertex, pass.fragment, m_name));
    // Programs of an earlier window stay in the list and are passed over by the check above. The
    // returned pointer outlasts growth of the list, since the program itself doesn't move.
    return pass.programs.emplace_back(vertexStage, std::move(program)).second.get();
}
