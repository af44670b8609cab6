#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Enum.h"
#include "engine/render/Name.h"

ENUM(BlendMode, None, Alpha, Premultiplied, Add, Multiply)
ENUM(CullMode, Back, Front, None)

struct Program;

// A text file assets/shaders/NAME.shader with numbered passes (gaps are fine):
//
//   RenderType = Opaque            (what replacement shaders ask for)
//   Queue = 2000                   (above 2500 drawn far to near, after the sky)
//   Coarse = 1                     (what hides details is drawn from meshes so many times coarser)
//   Blend = None   Cull = Back   DepthWrite = On   DepthTest = On   ColourWrite = On
//   Vertex = Scene                 (shaders/Scene.vert; Screen for full-screen copies, Flat for the interface)
//   --- pass 0
//   #include "Toy"                 (shaders/Toy.glsl, with all that lights a model)
//   void main() { … }
//
// A section `--- vertex` before the passes replaces the vertex file. Things in
// the world are drawn with all passes in order, each for all things of one
// material before the next. A pass may override the settings: `--- pass 1
// Blend=Add Vertex=Swollen`, or answer for one kind of scene shader only: `--- pass 0
// RenderType=Opaque`.
class Shader {
public:
    static std::shared_ptr<Shader> Find(std::string_view name);  // null, with a logged error, when there is none
    static std::shared_ptr<Shader> Missing();                    // loud pink, in place of one that can't be had
    ~Shader();

    const std::string& GetName() const { return m_name; }
    const std::string& RenderType() const { return m_renderType; }
    int Queue() const { return m_queue; }
    float Coarse() const { return m_coarse; }
    int PassCount() const { return static_cast<int>(m_passes.size()); }
    int PassNumber(int index) const { return m_passes[static_cast<size_t>(index)]->number; }
    bool Answers(std::string_view renderType) const;  // as a replacement for such shaders
    bool Reads(Name value) const;                     // one of its passes declares it
    bool WasUsed() const { return !m_passes.front()->programs.empty(); }
    bool IsSupported();  // every pass compiles here; true as long as there is no window

private:
    friend class Device;
    struct Pass {
        int number = 0;
        std::string renderType;  // for replacement shaders; empty: any
        BlendMode blend = BlendMode::None;
        CullMode cull = CullMode::Back;
        bool writesDepth = true, testsDepth = true, writesColour = true;
        std::string vertex, fragment;  // their source
        // One program for its own vertex stage, and one for each foreign stage that it stands in for.
        std::vector<std::pair<const Pass*, std::shared_ptr<Program>>> programs;
    };
    Shader();
    static std::shared_ptr<Shader> Parse(std::string name, const std::string& text);  // throws what is wrong
    Pass* FindPass(int number, std::string_view renderType = {});
    Program* ProgramOf(Pass& pass, const Pass* vertexStage = nullptr);

    std::string m_name, m_renderType = "Opaque";
    int m_queue = 2000;
    float m_coarse = 1;
    std::vector<std::unique_ptr<Pass>> m_passes;
    std::vector<Name> m_values;
};
