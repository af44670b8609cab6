#pragma once

// What the drawing context holds right now, and the few calls that change it.

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/render/Gfx.h"
#include "engine/render/Shader.h"
#include "engine/render/Texture.h"

class Material;
class Mesh;

struct Program {
    enum class Kind : uint8_t { Float, Int, Vec2, Vec3, Vec4, Mat4, Texture, Cubemap };
    struct Uniform {
        int name;
        int location;
        Kind kind;
        int unit;  // of textures
    };
    unsigned id = 0;
    bool hasFailed = false;
    const int window;  // it belongs to: a later one knows nothing of it
    std::vector<Uniform> uniforms;
    // What its uniforms were last set from.
    uint64_t materialVersion = ~uint64_t(0), globalsVersion = ~uint64_t(0);

    Program();
    ~Program();
    bool IsOfThisWindow() const;
};

// Values that are the same for a whole camera; laid out as the block in shaders/Frame.glsl.
struct FrameValues {
    Mat4 toClip, toCamera;
    Vec4 eye;  // w: game time in seconds
    Vec4 above, below, sky, horizon;
    Vec4 haze;             // from, 1 / length; metres
    Vec4 blur;             // from, 1 / length of the depth that opaque shaders write into alpha; 0 length: alpha is 1
    Vec4 lens;             // from the picture's -1..1 to a direction in the camera: x, y scale, x, y offset
    Vec4 screen;           // width, height of the target in pixels; number of suns
    Vec4 sunDirection[4];  // towards the sun
    Vec4 sun[4];
};

// Where drawing goes, to come back to after a detour.
struct DrawPlace {
    Texture* target = nullptr;  // null: nowhere yet
    int x = 0, y = 0, width = 0, height = 0;
};

class Device {
public:
    static bool IsReady() { return g_isReady; }
    static void Start();  // with a fresh context
    static void Stop();

    enum class Thing : uint8_t { Texture, Frame, Depth, Buffer, VertexArray, Program };
    // Textures and meshes may end on any thread; their graphics memory is freed by the next frame.
    static void FreeLater(Thing thing, unsigned id);
    static void FreeWaiting();

    static void Upload(Texture& texture);
    static void SetTarget(Texture* target);  // null: the screen
    static void SetViewport(int x, int y, int width, int height);
    using Place = DrawPlace;
    static const Place& Where() { return g_place; }
    static void Return(const Place& place);
    static void Show(int x, int y, int width, int height);  // the screen's picture, in the window
    static bool HasHalfFloatTargets();
    static Gfx::Card ReadCard();
    static bool IsSoftware();  // there is no graphics card
    static void Finish();      // waits until everything asked for is drawn
    static void EndFrame();    // waits until the frame before is drawn
    static void Clear(const Colour* colour, bool hasDepth);
    static std::vector<Colour32> Read(const Texture& texture, int mipLevel);
    static void Read(const Texture& texture, int mipLevel, std::vector<Colour32>& pixels);  // spares new memory
    // For a thread with a context of its own: reads a target as soon as all is drawn that was asked for before the
    // mark.
    static void* MarkDrawn(Texture& target);
    static void ReadWhenDrawn(const Texture& target, void* mark, std::vector<Colour32>& pixels);

    static void SetFrame(const FrameValues& values);
    // States, program and uniforms of a pass. `main` stands in for "_MainTex". False when the pass can't be drawn.
    static bool Use(Shader& shader, int pass, const Material* material, const Texture* main = nullptr,
                    Shader* replacement = nullptr);
    static void SetInverted(bool areFacesInverted);
    static void SetAlphaKept(bool isKept);  // by what is see-through: alpha holds the depth for the blur then

    static void SetInstances(std::span<const Mat4> toWorld);  // of all the draws that follow
    static void Draw(const Mesh& mesh, size_t firstInstance, size_t count);
    static void DrawScreen();  // one triangle over the whole viewport

    // For the pen
    static void SetFlat(std::span<const struct PenVertex> vertices, std::span<const uint32_t> indices);
    static void DrawFlat(uint32_t firstIndex, uint32_t count);
    static void SetScissor(const struct PixelRect* rect);
    enum class Stencil : uint8_t { Off, Equal, Raise, Lower };
    static void SetStencil(Stencil use, int depth);

    static Texture& White();
    static Texture& BlackCube();

    static Program* Link(const std::string& vertex, const std::string& fragment, const std::string& name);

private:
    static void SetUniforms(Program& program, const Material* material, const Texture* main);
    static void MakeFrames(Texture& texture);
    static void Resolve(const Texture& texture);
    static void Bind(int unit, const Texture* texture, bool isCubemap);

    static inline bool g_isReady = false;
    static inline Place g_place;
};
