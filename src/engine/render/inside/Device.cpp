/*
 * Turns textures, meshes, shaders and flat geometry into OpenGL ES 3 calls on the current context.
 * Textures and meshes reach the GPU late: a texture when it is bound, read or made the target, a
 * mesh when it is drawn. g_state mirrors what the context was told, so code that changes one of
 * those settings has to change the mirror too. Start comes first for each new context and Stop
 * before that context goes; ids given up in between are queued by FreeLater until FreeWaiting
 * deletes them. To draw, a target is set, Use picks the shader pass and its settings, and one of
 * the draw methods follows; EndFrame closes the picture.
 */
#include "engine/render/inside/Device.h"

#include <GLES3/gl3.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <mutex>
#include <utility>

#include "engine/base/Log.h"
#include "engine/render/Gfx.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/render/Pen.h"

// Where the vertex stages find things. Instances take three slots: the rows of
// an affine matrix.
enum Slot : GLuint { Position, Normal, Paint, Uv, Uv2, Instance };

namespace {

// The mutex lets an owner end on a thread that has no context: its id is only noted here and
// deleted later.
struct Waiting {
    std::mutex mutex;
    std::vector<std::pair<Device::Thing, unsigned>> things;
};
Waiting& ToFree() {
    // Never destroyed: statics that end after it may still hand in theirs.
    static Waiting& waiting = *new Waiting;
    return waiting;
}

// One vertex as it lies in the buffer. Draw describes the same layout with offsetof, so a changed
// field type needs a changed glVertexAttribPointer. The fourth part of the normal is filling: it
// brings the normal to 8 bytes and keeps what follows aligned.
struct MeshVertex {
    Vec3 position;
    std::array<int16_t, 4> normal;
    std::array<uint16_t, 4> colour;
    Vec2 uv, uv2;
};

// Units 0 to 7 are for draws and have a slot in the mirror; unit 8 belongs to Upload alone.
constexpr int k_units = 8;

// What the context was last told, so that nothing is said twice.
struct State {
    // 0 stands for nothing bound, as in a new context.
    unsigned program = 0, vertexArray = 0;
    std::array<unsigned, k_units> textures{};
    // -1 means unknown. It equals no setting, so the next comparison fails and the context is told
    // again.
    int blend = -1, cull = -1, depthWrite = -1, depthTest = -1, colourWrite = -1, inverted = -1;
    bool isAlphaKept = false;
};
State g_state;
GLsync g_lastFrame = nullptr;  // done when it is drawn
bool g_hasLinked = false;      // a program, in this frame

unsigned g_frameBuffer = 0, g_instances = 0, g_flatArray = 0, g_flatVertices = 0, g_flatIndices = 0, g_emptyArray = 0;
// Bytes the instance buffer holds. It grows with the largest batch and falls back to 0 in Start,
// where the buffer is new.
size_t g_instanceRoom = 0;
// Kept between uploads, as is g_rows, so that their memory is used again.
std::vector<MeshVertex> g_packed;
std::vector<Vec4> g_rows;
std::shared_ptr<Texture> g_white, g_blackCube;

// The index buffer binding belongs to the bound vertex array, so this has to come before binding
// or filling GL_ELEMENT_ARRAY_BUFFER. Otherwise the indices of another mesh would be replaced.
void UseArray(unsigned id) {
    if (g_state.vertexArray == id) return;
    glBindVertexArray(id);
    g_state.vertexArray = id;
}

// Cuts towards zero: 0.5 becomes 16383, and -1 becomes -32767, so both directions reach equally
// far.
int16_t ToSigned(float value) { return static_cast<int16_t>(std::clamp(value, -1.0f, 1.0f) * 32767.0f); }
// The added half rounds to the nearest: 0.5 becomes 32768. At 1 the sum is 65535.5, which is cut
// to 65535 and still fits.
uint16_t ToUnsigned(float value) { return static_cast<uint16_t>(std::clamp(value, 0.0f, 1.0f) * 65535.0f + 0.5f); }

void Enable(GLenum what, bool on) { on ? glEnable(what) : glDisable(what); }

}  // namespace

static int g_windows = 0;  // so far

// Ids mean something only in the context that made them. The window's number is kept to tell
// whether this one is still current.
Program::Program() : window(g_windows) {}
Program::~Program() {
    // After a newer Start the same number may name another program, which must not be deleted in
    // its place.
    if (IsOfThisWindow()) Device::FreeLater(Device::Thing::Program, id);
}
bool Program::IsOfThisWindow() const { return window == g_windows; }

// Needs a current context. The count rises first, so programs of an earlier window no longer pass
// IsOfThisWindow.
void Device::Start() {
    ++g_windows;
    g_isReady = true;
    g_state = {};
    // The fence went with the old context, so it is forgotten and not deleted.
    g_lastFrame = nullptr;
    glGenBuffers(1, &g_frameBuffer);
    glBindBuffer(GL_UNIFORM_BUFFER, g_frameBuffer);
    glBufferData(GL_UNIFORM_BUFFER, sizeof(FrameValues), nullptr, GL_DYNAMIC_DRAW);
    // Binding point 0 is where Link sends each shader's block named Frame. SetFrame refills this
    // same buffer, so the binding holds for the life of the context.
    glBindBufferBase(GL_UNIFORM_BUFFER, 0, g_frameBuffer);

    glGenBuffers(1, &g_instances);
    g_instanceRoom = 0;
    // Has no attributes; DrawScreen needs nothing else.
    glGenVertexArrays(1, &g_emptyArray);

    glGenVertexArrays(1, &g_flatArray);
    glGenBuffers(1, &g_flatVertices);
    glGenBuffers(1, &g_flatIndices);
    // From here on the attribute pointers and the index buffer are recorded in this array, so
    // SetFlat only has to refill the buffers.
    UseArray(g_flatArray);
    glBindBuffer(GL_ARRAY_BUFFER, g_flatVertices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, g_flatIndices);
    const auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
    glEnableVertexAttribArray(Position);
    glVertexAttribPointer(Position, 3, GL_FLOAT, GL_FALSE, sizeof(PenVertex), at(offsetof(PenVertex, position)));
    glEnableVertexAttribArray(Uv);
    glVertexAttribPointer(Uv, 2, GL_FLOAT, GL_FALSE, sizeof(PenVertex), at(offsetof(PenVertex, uv)));
    glEnableVertexAttribArray(Uv2);
    glVertexAttribPointer(Uv2, 2, GL_FLOAT, GL_FALSE, sizeof(PenVertex), at(offsetof(PenVertex, uv2)));
    glEnableVertexAttribArray(Paint);
    // Bytes are normalised: 255 arrives in the shader as 1.
    glVertexAttribPointer(Paint, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(PenVertex), at(offsetof(PenVertex, colour)));

    // Equal depth passes too, so a second pass over the same geometry isn't rejected by the first.
    glDepthFunc(GL_LEQUAL);
    // Rows are packed without gaps. With GL's usual alignment of 4, a one-byte texture 3 wide
    // would be taken to have rows of 4 bytes.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
}

// Has to run while the context is still current. The shared textures go first, so that what their
// end hands in is still deleted by FreeWaiting.
void Device::Stop() {
    g_white.reset();
    g_blackCube.reset();
    FreeWaiting();
    g_isReady = false;
    g_place = {};
}

// Makes no GL call, so it needs no context. An id of 0 was never created and is ignored.
void Device::FreeLater(Thing thing, unsigned id) {
    if (!id) return;
    Waiting& waiting = ToFree();
    const std::scoped_lock lock(waiting.mutex);
    waiting.things.emplace_back(thing, id);
}

// Needs the context that the ids belong to. The lock is held throughout, so nothing in the loop
// may call FreeLater: it would wait for itself.
void Device::FreeWaiting() {
    Waiting& waiting = ToFree();
    const std::scoped_lock lock(waiting.mutex);
    for (const auto& [thing, id] : waiting.things) {
        switch (thing) {
            case Thing::Texture:
                for (unsigned& bound : g_state.textures) {
                    // GL may give a deleted id out again. If texture 7 were deleted and the next
                    // one became 7, Bind would find 7 in the slot and skip the binding.
                    if (bound == id) bound = 0;
                }
                glDeleteTextures(1, &id);
                break;
            case Thing::Frame: glDeleteFramebuffers(1, &id); break;
            case Thing::Depth: glDeleteRenderbuffers(1, &id); break;
            case Thing::Buffer: glDeleteBuffers(1, &id); break;
            case Thing::VertexArray:
                // Deleting the bound array makes GL fall back to 0, and the mirror follows.
                if (g_state.vertexArray == id) g_state.vertexArray = 0;
                glDeleteVertexArrays(1, &id);
                break;
            case Thing::Program:
                // A program in use lives on until another is chosen. The 0 makes the next Use call
                // glUseProgram even if the number comes back.
                if (g_state.program == id) g_state.program = 0;
                glDeleteProgram(id);
                break;
        }
    }
    waiting.things.clear();
}

// --- Textures and targets

void Device::Upload(Texture& texture) {
    texture.FinishLoading();
    const GLenum kind = texture.m_isCubemap ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D;
    // Storage for flat textures and targets is made once, with the first upload. Their size and
    // format have to stay as they are from then on; later uploads only fill them.
    const bool isNew = texture.m_id == 0;
    if (isNew) glGenTextures(1, &texture.m_id);
    glActiveTexture(GL_TEXTURE0 + k_units);  // a unit of its own: the others may be set up for a draw already
    glBindTexture(kind, texture.m_id);

    const bool hasLevels = texture.m_filter == TextureFilter::Trilinear && !texture.m_isTarget;
    // The six faces of a cubemap lie side by side in one picture, so its height is the side of a
    // face.
    const int side = texture.m_height;
    if (texture.m_isTarget) {
        // A target gets its contents by drawing, so it has no pixels to send and later calls leave
        // the picture alone. GL_R16F can be drawn into on some devices only, see
        // HasHalfFloatTargets.
        if (isNew) {
            const bool isHalf = texture.m_format == TextureFormat::R16F;
            glTexImage2D(GL_TEXTURE_2D, 0, isHalf ? GL_R16F : GL_RGBA8, texture.m_width, texture.m_height, 0,
                         isHalf ? GL_RED : GL_RGBA, isHalf ? GL_HALF_FLOAT : GL_UNSIGNED_BYTE, nullptr);
        }
    } else if (texture.m_isCubemap && !texture.m_pixels.empty()) {
        std::vector<Colour32> face(static_cast<size_t>(side * side));
        for (int i = 0; i < 6; ++i) {
            // Cube faces run downwards, our rows run upwards.
            for (int y = 0; y < side; ++y) {
                // With a side of 4 the picture is 24 wide. Face 1 at y = 0 starts at pixel (4 - 1
                // - 0) * 24 + 1 * 4 = 76, the top row of the second face.
                const auto* row = texture.m_pixels.data() + (side - 1 - y) * texture.m_width + i * side;
                std::copy_n(row, side, face.data() + y * side);
            }
            glTexImage2D(GL_TEXTURE_CUBE_MAP_POSITIVE_X + static_cast<GLenum>(i), 0, GL_RGBA8, side, side, 0, GL_RGBA,
                         GL_UNSIGNED_BYTE, face.data());
        }
    } else {
        const bool isAlpha = texture.m_format == TextureFormat::A8;
        const GLenum format = isAlpha ? GL_RED : GL_RGBA;
        std::vector<uint8_t> alpha;
        // For one-channel textures the result points into alpha, which the next call overwrites.
        // It has to be handed to GL at once, and GL copies it before returning.
        const auto packed = [&](const std::vector<Colour32>& pixels) -> const void* {
            if (!isAlpha) return pixels.data();
            alpha.resize(pixels.size());
            std::ranges::transform(pixels, alpha.begin(), &Colour32::a);
            return alpha.data();
        };
        if (isNew) {
            // With room for the smaller copies, or everything would move when they are made.
            const auto longer = static_cast<unsigned>(std::max(texture.m_width, texture.m_height));
            // The number of halvings down to 1: a texture of 300 by 200 has bit_width(300) = 9
            // levels, 300, 150, 75, 37, 18, 9, 4, 2 and 1 wide. This storage can't be resized.
            glTexStorage2D(GL_TEXTURE_2D, hasLevels ? std::bit_width(longer) : 1, isAlpha ? GL_R8 : GL_RGBA8,
                           texture.m_width, texture.m_height);
        }
        if (!texture.m_alpha.empty()) {
            glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, texture.m_width, texture.m_height, format, GL_UNSIGNED_BYTE,
                            texture.m_alpha.data());
        }
        if (!texture.m_pixels.empty()) {
            glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, texture.m_width, texture.m_height, format, GL_UNSIGNED_BYTE,
                            packed(texture.m_pixels));
        }
        // Patches come after the whole picture, which would otherwise cover them, and in their own
        // order, so that the later of two overlapping ones stays.
        for (const Texture::Patch& patch : texture.m_patches) {
            glTexSubImage2D(GL_TEXTURE_2D, 0, patch.x, patch.y, patch.width, patch.height, format, GL_UNSIGNED_BYTE,
                            packed(patch.pixels));
        }
        if (isNew && isAlpha) {
            // The single channel is stored as red, but shaders read it as white with that alpha.
            // This applies to sampling only; Read has to do the same by hand.
            for (const GLenum part : {GL_TEXTURE_SWIZZLE_R, GL_TEXTURE_SWIZZLE_G, GL_TEXTURE_SWIZZLE_B}) {
                glTexParameteri(GL_TEXTURE_2D, part, GL_ONE);
            }
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_A, GL_RED);
        }
    }
    // clear keeps the memory, which a texture that is rewritten will need again; the others give
    // theirs back.
    texture.m_pixels.clear();
    if (!texture.m_isRewritten) texture.m_pixels.shrink_to_fit();
    texture.m_patches.clear();
    // The smaller levels are computed from level 0, so this has to follow the last change to it.
    if (hasLevels) glGenerateMipmap(kind);

    const GLint magnified = texture.m_filter == TextureFilter::Point ? GL_NEAREST : GL_LINEAR;
    const GLint wrap = texture.m_wrap == TextureWrap::Repeat && !texture.m_isCubemap ? GL_REPEAT : GL_CLAMP_TO_EDGE;
    // Mixing two levels as well costs twice as much, and weak devices have no such time.
    const GLint smallest = Gfx::QualityLevel() == 2 ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR_MIPMAP_NEAREST;
    glTexParameteri(kind, GL_TEXTURE_MAG_FILTER, magnified);
    // A filter that asks for levels would make a texture without them incomplete, and it would
    // read as black. Targets therefore fall back to the plain filter even when set to Trilinear.
    glTexParameteri(kind, GL_TEXTURE_MIN_FILTER, hasLevels ? smallest : magnified);
    glTexParameteri(kind, GL_TEXTURE_WRAP_S, wrap);
    glTexParameteri(kind, GL_TEXTURE_WRAP_T, wrap);
    texture.m_hasNewSettings = false;

    // The frames attach the texture's id and storage, so both have to exist by now.
    if (texture.m_isTarget && isNew) MakeFrames(texture);
}

// A target's frame holds the texture itself and its depth. With several samples
// the depth belongs to a second frame, which is drawn into instead.
void Device::MakeFrames(Texture& texture) {
    // Upload may run while another target is being drawn into, so the binding is put back at the
    // end.
    GLint before = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &before);
    // Attaches to whichever frame is bound at the time of the call, so the order of the calls
    // below decides which frame gets the storage.
    const auto makeStorage = [&](unsigned& id, GLenum format, GLenum place) {
        glGenRenderbuffers(1, &id);
        glBindRenderbuffer(GL_RENDERBUFFER, id);
        if (texture.m_samples > 1) {
            glRenderbufferStorageMultisample(GL_RENDERBUFFER, texture.m_samples, format, texture.m_width,
                                             texture.m_height);
        } else {
            glRenderbufferStorage(GL_RENDERBUFFER, format, texture.m_width, texture.m_height);
        }
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, place, GL_RENDERBUFFER, id);
    };
    glGenFramebuffers(1, &texture.m_frame);
    glBindFramebuffer(GL_FRAMEBUFFER, texture.m_frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture.m_id, 0);
    // The second frame stays bound after this block, which is how the depth below ends up in it
    // and not in the texture's own frame.
    if (texture.m_samples > 1) {
        glGenFramebuffers(1, &texture.m_smoothFrame);
        glBindFramebuffer(GL_FRAMEBUFFER, texture.m_smoothFrame);
        makeStorage(texture.m_smoothColour, GL_RGBA8, GL_COLOR_ATTACHMENT0);
    }
    // A stencil brings 24 bits of depth along, whatever m_depthBits says. Without one, 16 or less
    // gives 16 bits, more gives 24, and 0 gives no depth at all.
    if (texture.m_hasStencil) {
        makeStorage(texture.m_depth, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT);
    } else if (texture.m_depthBits > 0) {
        makeStorage(texture.m_depth, texture.m_depthBits > 16 ? GL_DEPTH_COMPONENT24 : GL_DEPTH_COMPONENT16,
                    GL_DEPTH_ATTACHMENT);
    }
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
        LogError("The target '" + texture.m_name + "' can't be drawn into");
    }
    // New storage holds undefined values until it is cleared.
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(before));
}

// Merges the samples into the texture itself, which is what shaders and reads see. Costs only a
// check when nothing is outstanding.
void Device::Resolve(const Texture& texture) {
    if (!texture.m_isUnresolved) return;
    GLint before = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &before);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, texture.m_smoothFrame);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, texture.m_frame);
    const GLint width = texture.m_width, height = texture.m_height;
    // Blitting from several samples requires equal rectangles on both sides, so no scaling can be
    // done here.
    glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    const_cast<Texture&>(texture).m_isUnresolved = false;
    // GL_FRAMEBUFFER sets the reading and the drawing side together, which the two bindings above
    // had parted.
    glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(before));
}

void Device::SetTarget(Texture* target) {
    // Null stands for the screen's picture, not for the window.
    if (!target) target = Gfx::Screen().get();
    if (!target->m_id) Upload(*target);
    glBindFramebuffer(GL_FRAMEBUFFER, target->m_samples > 1 ? target->m_smoothFrame : target->m_frame);
    // Marked before anything is drawn: whatever follows lands in the samples, and the next Bind,
    // Read or Show has to merge them.
    target->m_isUnresolved = target->m_samples > 1;
    g_place.target = target;
    // Covers the whole target, so a smaller viewport has to be set after the target.
    SetViewport(0, 0, target->m_width, target->m_height);
}

void Device::SetViewport(int x, int y, int width, int height) {
    glViewport(x, y, width, height);
    g_place = {g_place.target, x, y, width, height};
}

void Device::Return(const Place& place) {
    // A copy, since the caller may pass g_place itself, which SetTarget overwrites before the
    // viewport is read.
    const Place to = place;
    // There was no target then, so none is bound now; the next drawing has to begin with
    // SetTarget.
    if (!to.target) {
        g_place = {};
        return;
    }
    SetTarget(to.target);
    SetViewport(to.x, to.y, to.width, to.height);
}

// The rectangle is where the picture goes in the window. What lies outside it stays black, as bars
// around a picture of another shape.
void Device::Show(int x, int y, int width, int height) {
    const std::shared_ptr<Texture> screen = Gfx::Screen();
    Resolve(*screen);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, screen->m_frame);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    // At equal size each pixel is copied exactly; otherwise neighbours are mixed.
    const bool isSameSize = width == screen->m_width && height == screen->m_height;
    glBlitFramebuffer(0, 0, screen->m_width, screen->m_height, x, y, x + width, y + height, GL_COLOR_BUFFER_BIT,
                      isSameSize ? GL_NEAREST : GL_LINEAR);
    // The window's own frame is bound now, which is no Texture, so no target is recorded.
    g_place = {};
}

Gfx::Card Device::ReadCard() {
    // Without a current context glGetString returns null, which std::string can't take.
    const auto text = [](GLenum what) { return std::string(reinterpret_cast<const char*>(glGetString(what))); };
    return {text(GL_RENDERER), text(GL_VENDOR), text(GL_VERSION)};
}

bool Device::IsSoftware() {
    // Asked once, so the first call needs a context and its answer stays for later windows.
    static const std::string name = ReadCard().name;
    return name.find("llvmpipe") != name.npos || name.find("softpipe") != name.npos ||
           name.find("SwiftShader") != name.npos;
}

void Device::Finish() { glFinish(); }

void Device::EndFrame() {
    // Where no window sets the pace, pictures would pile up. Mesa's software rasteriser, once it was asked
    // for 64 at a time, never again draws one while it is told of the next.
    if (g_lastFrame) {
        // This fence is from the previous EndFrame, so the processor runs at most about one
        // picture ahead. The wait ends after 1,000,000,000 ns, one second, even if the picture
        // isn't done. The flush bit sends off commands the fence may depend on.
        glClientWaitSync(g_lastFrame, GL_SYNC_FLUSH_COMMANDS_BIT, 1'000'000'000);
        glDeleteSync(g_lastFrame);
    }
    g_lastFrame = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);

    // What a driver keeps to compile the next one can be 6 MB, and is made again within 2 ms.
    if (std::exchange(g_hasLinked, false)) glReleaseShaderCompiler();
}

bool Device::HasHalfFloatTargets() {
    static const bool has = [] {
        const std::string all = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
        return all.find("EXT_color_buffer_half_float") != all.npos || all.find("EXT_color_buffer_float") != all.npos;
    }();
    return has;
}

void Device::Clear(const Colour* colour, bool hasDepth) {
    GLbitfield bits = 0;
    if (colour) {
        // glClear obeys the write masks. After a pass that writes no colour it would leave the old
        // picture, so the mask is opened first and the mirror told.
        if (g_state.colourWrite != 1) glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        g_state.colourWrite = 1;
        glClearColor(colour->r, colour->g, colour->b, colour->a);
        bits |= GL_COLOR_BUFFER_BIT;
    }
    if (hasDepth) {
        // Depth is masked in the same way: after a pass that doesn't write it, the clear would do
        // nothing to it.
        glDepthMask(GL_TRUE);
        g_state.depthWrite = 1;
        bits |= GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT;
    }
    // A camera that fills a part of its target clears that part only.
    const bool isPart =
        g_place.target && (g_place.width != g_place.target->m_width || g_place.height != g_place.target->m_height);
    Enable(GL_SCISSOR_TEST, isPart);
    if (isPart) glScissor(g_place.x, g_place.y, g_place.width, g_place.height);
    glClear(bits);
    // Clear leaves the scissor off, so one set with SetScissor before it has to be set again.
    Enable(GL_SCISSOR_TEST, false);
}

std::vector<Colour32> Device::Read(const Texture& texture, int mipLevel) {
    std::vector<Colour32> pixels;
    Read(texture, mipLevel, pixels);
    return pixels;
}

// OpenGL ES can't read a texture directly, so it is attached to a passing frame. Samples have to
// be merged before. The rows come bottom first.
static void ReadFrame(unsigned id, int mipLevel, int width, int height, std::vector<Colour32>& pixels) {
    pixels.resize(static_cast<size_t>(width * height));
    GLint before = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &before);
    unsigned frame = 0;
    glGenFramebuffers(1, &frame);
    glBindFramebuffer(GL_FRAMEBUFFER, frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, id, mipLevel);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(before));
    glDeleteFramebuffers(1, &frame);
}

void Device::Read(const Texture& texture, int mipLevel, std::vector<Colour32>& pixels) {
    auto& read = const_cast<Texture&>(texture);
    if (read.IsStale()) Upload(read);
    Resolve(texture);
    // Each level halves the size but never goes below 1: level 3 of a 256 by 4 texture is 32 by 1.
    ReadFrame(texture.m_id, mipLevel, std::max(1, texture.m_width >> mipLevel),
              std::max(1, texture.m_height >> mipLevel), pixels);
    if (texture.m_format == TextureFormat::A8) {
        // The swizzle set in Upload doesn't apply to frames, so the value arrives in red and is
        // moved to alpha here.
        for (Colour32& pixel : pixels) pixel = {255, 255, 255, pixel.r};
    }
}

// The mark is a fence, passed as void*. It has to go to ReadWhenDrawn exactly once, which waits
// for it and deletes it.
void* Device::MarkDrawn(Texture& target) {
    if (target.IsStale()) Upload(target);
    Resolve(target);
    const GLsync mark = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    // Sends the fence to the GPU. Another context that waits for it can't flush this one's
    // commands and might wait in vain.
    glFlush();
    return mark;
}

// Leaves g_state alone and uploads nothing, so it can run in a second context that shares the
// textures. Frames aren't shared between contexts, and ReadFrame makes its own. MarkDrawn has
// already merged the samples.
void Device::ReadWhenDrawn(const Texture& target, void* mark, std::vector<Colour32>& pixels) {
    const auto drawn = static_cast<GLsync>(mark);
    glClientWaitSync(drawn, 0, 1'000'000'000);
    glDeleteSync(drawn);
    ReadFrame(target.m_id, 0, target.m_width, target.m_height, pixels);
}

Texture& Device::White() {
    if (!g_white) g_white = std::make_shared<Texture>(1, 1);
    return *g_white;
}

// Six faces of one pixel each, side by side. The flag has to be set before the first upload, which
// chooses the kind of texture by it.
Texture& Device::BlackCube() {
    if (!g_blackCube) {
        g_blackCube = std::make_shared<Texture>(6, 1, Colour32{0, 0, 0, 0});
        g_blackCube->m_isCubemap = true;
    }
    return *g_blackCube;
}

void Device::Bind(int unit, const Texture* texture, bool isCubemap) {
    // A cubemap where a picture is wanted, or the other way round, would read as garbage.
    if (!texture || texture->m_isCubemap != isCubemap) texture = isCubemap ? &BlackCube() : &White();
    auto& bound = const_cast<Texture&>(*texture);
    // The unit has to be below k_units, as it is an index into the mirror. Link fails programs
    // that need more.
    bound.m_isSeen = true;
    if (bound.IsStale()) Upload(bound);
    // A target may have been drawn into since it was last read, and its newest picture is still in
    // the samples.
    Resolve(bound);
    const auto slot = static_cast<size_t>(unit);
    // A fresh upload needs no new binding: it changed what the texture holds, not which texture
    // the unit holds.
    if (g_state.textures[slot] == bound.m_id) return;
    glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
    glBindTexture(isCubemap ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D, bound.m_id);
    g_state.textures[slot] = bound.m_id;
}

// --- Programs

Program* Device::Link(const std::string& vertex, const std::string& fragment, const std::string& name) {
    // The result is never null and was made with new, so someone has to own it. A failed one has
    // hasFailed set, which makes Use return false.
    g_hasLinked = true;
    auto* program = new Program;
    program->id = glCreateProgram();
    std::string problem;
    std::vector<unsigned> stages;
    // Serves stages and programs alike, as the GL functions to ask are passed in. The log has at
    // least one character, so problem is non-empty after a failure even if the driver gives no
    // reason.
    const auto text = [&](auto get, auto read, unsigned id) {
        GLint length = 0;
        get(id, GL_INFO_LOG_LENGTH, &length);
        std::string log(static_cast<size_t>(std::max(length, 1)), '\0');
        read(id, length, nullptr, log.data());
        return log;
    };
    for (const auto& [kind, source] :
         {std::pair(GL_VERTEX_SHADER, &vertex), std::pair(GL_FRAGMENT_SHADER, &fragment)}) {
        const unsigned stage = glCreateShader(static_cast<GLenum>(kind));
        const char* start = source->c_str();
        glShaderSource(stage, 1, &start, nullptr);
        glCompileShader(stage);
        GLint isGood = 0;
        glGetShaderiv(stage, GL_COMPILE_STATUS, &isGood);
        if (!isGood) problem += text(glGetShaderiv, glGetShaderInfoLog, stage);
        glAttachShader(program->id, stage);
        stages.push_back(stage);
    }
    // Linking is tried only when both stages compiled, so their messages aren't buried under a
    // second one.
    if (problem.empty()) {
        glLinkProgram(program->id);
        GLint isGood = 0;
        glGetProgramiv(program->id, GL_LINK_STATUS, &isGood);
        if (!isGood) problem = text(glGetProgramiv, glGetProgramInfoLog, program->id);
    }
    for (const unsigned stage : stages) {  // the program keeps what it needs of them
        glDetachShader(program->id, stage);
        glDeleteShader(stage);
    }
    if (!problem.empty()) {
        LogError("The shader '" + name + "' doesn't compile: " + problem);
        program->hasFailed = true;
        return program;
    }

    // A shader that doesn't use the frame's values has no such block. The others read binding
    // point 0, where Start put the buffer.
    if (const GLuint block = glGetUniformBlockIndex(program->id, "Frame"); block != GL_INVALID_INDEX) {
        glUniformBlockBinding(program->id, block, 0);
    }
    GLint count = 0;
    glGetProgramiv(program->id, GL_ACTIVE_UNIFORMS, &count);
    // glUniform1i below writes to the program in use, so this one has to be current.
    glUseProgram(program->id);
    g_state.program = program->id;
    int unit = 0;
    for (GLint i = 0; i < count; ++i) {
        char uniformName[128];
        GLsizei length = 0;
        GLint size = 0;
        GLenum type = 0;
        glGetActiveUniform(program->id, static_cast<GLuint>(i), sizeof uniformName, &length, &size, &type, uniformName);
        const GLint location = glGetUniformLocation(program->id, uniformName);
        if (location < 0) continue;  // in a block
        Program::Uniform uniform{Name(uniformName).Index(), location, Program::Kind::Float, 0};
        switch (type) {
            case GL_FLOAT_VEC2: uniform.kind = Program::Kind::Vec2; break;
            case GL_FLOAT_VEC3: uniform.kind = Program::Kind::Vec3; break;
            case GL_FLOAT_VEC4: uniform.kind = Program::Kind::Vec4; break;
            case GL_FLOAT_MAT4: uniform.kind = Program::Kind::Mat4; break;
            case GL_INT:
            case GL_BOOL: uniform.kind = Program::Kind::Int; break;
            case GL_SAMPLER_2D:
            case GL_SAMPLER_CUBE:
                uniform.kind = type == GL_SAMPLER_2D ? Program::Kind::Texture : Program::Kind::Cubemap;
                // Units are given out in the order the samplers are found and set just once, since
                // a program keeps its uniforms. SetUniforms later binds the textures to the same
                // units.
                uniform.unit = unit++;
                glUniform1i(location, uniform.unit);
                break;
            default: break;
        }
        program->uniforms.push_back(uniform);
    }
    // unit is now the number of samplers: 8 use units 0 to 7, while a ninth would take the one
    // Upload works with.
    if (unit > k_units) {
        LogError("The shader '" + name + "' reads more than " + std::to_string(k_units) + " textures");
        program->hasFailed = true;
    }
    return program;
}

// A value comes from the material first, then from the globals, then from a default.
void Device::SetUniforms(Program& program, const Material* material, const Texture* main) {
    static const Name k_main("_MainTex"), k_colour("_Color");
    const uint64_t materialVersion = material ? material->Values().Version() : 0;
    const uint64_t globalsVersion = Globals::Version();
    // A program keeps its uniforms between uses, so they are set again only when a version
    // differs. This relies on two materials with different values never showing the same version.
    const bool isKnown = program.materialVersion == materialVersion && program.globalsVersion == globalsVersion;
    program.materialVersion = materialVersion;
    program.globalsVersion = globalsVersion;

    for (const Program::Uniform& uniform : program.uniforms) {
        const bool isTexture = uniform.kind == Program::Kind::Texture || uniform.kind == Program::Kind::Cubemap;
        // Units are shared by all programs and another may have changed them since, so textures
        // are bound each time.
        if (isKnown && !isTexture) continue;
        const Name name = Name::At(uniform.name);
        const ShaderValue* value = material ? material->Values().Find(name) : nullptr;
        if (!value) value = Globals::Find(name);

        if (isTexture) {
            const auto* texture = value ? std::get_if<std::shared_ptr<Texture>>(value) : nullptr;
            // The texture passed in wins for _MainTex. Null is allowed: Bind then takes white or
            // black.
            const Texture* bound = main && name == k_main ? main : texture ? texture->get() : nullptr;
            Bind(uniform.unit, bound, uniform.kind == Program::Kind::Cubemap);
            continue;
        }
        Vec4 vector(0);
        if (value) {
            // A single number fills x only: 0.5 read by a vec4 uniform gives (0.5, 0, 0, 0).
            if (const auto* number = std::get_if<float>(value)) vector = Vec4(*number, 0, 0, 0);
            if (const auto* four = std::get_if<Vec4>(value)) vector = *four;
        } else if (name == k_colour) {
            vector = Vec4(1);
        }
        switch (uniform.kind) {
            case Program::Kind::Float: glUniform1f(uniform.location, vector.x); break;
            // The fraction is cut off: 2.9 becomes 2.
            case Program::Kind::Int: glUniform1i(uniform.location, static_cast<GLint>(vector.x)); break;
            case Program::Kind::Vec2: glUniform2f(uniform.location, vector.x, vector.y); break;
            case Program::Kind::Vec3: glUniform3f(uniform.location, vector.x, vector.y, vector.z); break;
            case Program::Kind::Vec4: glUniform4f(uniform.location, vector.x, vector.y, vector.z, vector.w); break;
            case Program::Kind::Mat4: {
                const Mat4* matrix = value ? std::get_if<Mat4>(value) : nullptr;
                // Identity stands in for a matrix that is missing or holds another type.
                const Mat4 set = matrix ? *matrix : Mat4(1);
                glUniformMatrix4fv(uniform.location, 1, GL_FALSE, &set[0][0]);
                break;
            }
            default: break;
        }
    }
}

void Device::SetFrame(const FrameValues& values) {
    glBindBuffer(GL_UNIFORM_BUFFER, g_frameBuffer);
    // Replacing the whole storage lets draws already issued keep the values they were given.
    glBufferData(GL_UNIFORM_BUFFER, sizeof values, &values, GL_DYNAMIC_DRAW);
}

void Device::SetInverted(bool areFacesInverted) {
    if (g_state.inverted == areFacesInverted) return;
    g_state.inverted = areFacesInverted;
    // Clockwise faces are the front ones here, the opposite of GL's default. An inverted picture
    // turns the winding round, and culling would otherwise remove the wrong side.
    glFrontFace(areFacesInverted ? GL_CCW : GL_CW);
}

void Device::SetAlphaKept(bool isKept) {
    // The flag is part of the Alpha blend factors but not of the mode's number, so the mode is
    // forgotten and the next Use sets it again. Call this before Use.
    if (g_state.isAlphaKept != isKept) g_state.blend = -1;
    g_state.isAlphaKept = isKept;
}

// False means there is nothing to draw with: no such pass, no replacement for this render type, or
// a failed program. The caller then has to skip the draw, as the previous shader may still be set.
bool Device::Use(Shader& shader, int number, const Material* material, const Texture* main, Shader* replacement) {
    Shader::Pass* pass = shader.FindPass(number);
    if (!pass) return false;
    const Shader::Pass* vertexStage = nullptr;
    if (replacement) {
        // With a replacement, the scene shader's pass gives the vertex stage and culling; the
        // replacement gives blending, masks and depth test.
        vertexStage = pass;
        pass = replacement->FindPass(0, shader.m_renderType);
        if (!pass) return false;
    }
    Program* program = replacement ? replacement->ProgramOf(*pass, vertexStage) : shader.ProgramOf(*pass);
    if (program->hasFailed) return false;

    if (g_state.program != program->id) {
        glUseProgram(program->id);
        g_state.program = program->id;
    }
    SetUniforms(*program, material, main);

    if (const int blend = static_cast<int>(pass->blend); g_state.blend != blend) {
        g_state.blend = blend;
        Enable(GL_BLEND, pass->blend != BlendMode::None);
        // Alpha gathers coverage, so that what is drawn into a clear target can be laid over other things.
        switch (pass->blend) {
            case BlendMode::None: break;
            case BlendMode::Alpha:
                // Alpha adds up as a + b * (1 - a): 0.5 over an empty target gives 0.5, and 0.5
                // over that gives 0.75. When alpha is kept, the factors are 0 and 1 and the
                // target's own stays.
                glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, g_state.isAlphaKept ? GL_ZERO : GL_ONE,
                                    g_state.isAlphaKept ? GL_ONE : GL_ONE_MINUS_SRC_ALPHA);
                break;
            case BlendMode::Premultiplied: glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA); break;
            // Adding light changes the colour but leaves the target's alpha as it was; so does
            // Multiply.
            case BlendMode::Add: glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE); break;
            case BlendMode::Multiply: glBlendFuncSeparate(GL_DST_COLOR, GL_ZERO, GL_ZERO, GL_ONE); break;
        }
    }
    // A bent vertex stage may also show its back, so culling comes from the scene shader.
    const CullMode wanted = vertexStage ? vertexStage->cull : pass->cull;
    if (const int cull = static_cast<int>(wanted); g_state.cull != cull) {
        g_state.cull = cull;
        Enable(GL_CULL_FACE, wanted != CullMode::None);
        glCullFace(wanted == CullMode::Front ? GL_FRONT : GL_BACK);
    }
    if (g_state.depthWrite != pass->writesDepth) {
        g_state.depthWrite = pass->writesDepth;
        glDepthMask(pass->writesDepth);
    }
    if (g_state.colourWrite != pass->writesColour) {
        g_state.colourWrite = pass->writesColour;
        const GLboolean on = pass->writesColour;
        glColorMask(on, on, on, on);
    }
    // With the test off GL writes no depth either, whatever writesDepth says.
    if (g_state.depthTest != pass->testsDepth) {
        g_state.depthTest = pass->testsDepth;
        Enable(GL_DEPTH_TEST, pass->testsDepth);
    }
    return true;
}

// --- Meshes

void Device::SetInstances(std::span<const Mat4> toWorld) {
    // Matrices are stored by columns, so m[3] is the translation and ends up in w of each row. The
    // fourth row of an affine matrix is 0, 0, 0, 1 and is left out: 48 bytes for each instance,
    // not 64.
    g_rows.clear();
    for (const Mat4& m : toWorld) {
        for (int row = 0; row < 3; ++row) g_rows.emplace_back(m[0][row], m[1][row], m[2][row], m[3][row]);
    }
    glBindBuffer(GL_ARRAY_BUFFER, g_instances);
    const size_t size = g_rows.size() * sizeof(Vec4);
    // After 100 instances the room is 4800 bytes and stays so when the next batch needs only 480.
    g_instanceRoom = std::max(g_instanceRoom, size);
    // Asking for new storage keeps draws in flight on the old one, so the write below needn't wait
    // for them.
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(g_instanceRoom), nullptr, GL_STREAM_DRAW);
    glBufferSubData(GL_ARRAY_BUFFER, 0, static_cast<GLsizeiptr>(size), g_rows.data());
}

static void Upload(const Mesh& mesh, unsigned vertices, unsigned triangles, size_t& vertexRoom, size_t& indexRoom,
                   bool isRewritten) {
    // The positions decide the count. Shorter or missing arrays are filled up: normals point up,
    // both uvs are 0, colours take their default.
    const size_t count = mesh.m_positions.size();
    g_packed.resize(count);
    for (size_t i = 0; i < count; ++i) {
        MeshVertex& vertex = g_packed[i];
        vertex.position = mesh.m_positions[i];
        const Vec3 normal = i < mesh.m_normals.size() ? mesh.m_normals[i] : Vec3(0, 1, 0);
        vertex.normal = {ToSigned(normal.x), ToSigned(normal.y), ToSigned(normal.z), 0};
        const Colour colour = i < mesh.m_colours.size() ? mesh.m_colours[i] : Colour{};
        vertex.colour = {ToUnsigned(colour.r), ToUnsigned(colour.g), ToUnsigned(colour.b), ToUnsigned(colour.a)};
        vertex.uv = i < mesh.m_uvs.size() ? mesh.m_uvs[i] : Vec2(0);
        vertex.uv2 = i < mesh.m_uvs2.size() ? mesh.m_uvs2[i] : Vec2(0);
    }
    // Binds the index buffer as well, so the mesh's own vertex array has to be bound before this
    // function is called.
    const auto fill = [&](GLenum target, unsigned buffer, size_t size, const void* data, size_t& room) {
        glBindBuffer(target, buffer);
        room = std::max(room, size);
        glBufferData(target, static_cast<GLsizeiptr>(room), nullptr, isRewritten ? GL_STREAM_DRAW : GL_STATIC_DRAW);
        glBufferSubData(target, 0, static_cast<GLsizeiptr>(size), data);
    };
    fill(GL_ARRAY_BUFFER, vertices, count * sizeof(MeshVertex), g_packed.data(), vertexRoom);
    // Indices have 16 bits, so a mesh can address 65536 vertices at most; Draw names the same
    // type.
    fill(GL_ELEMENT_ARRAY_BUFFER, triangles, mesh.m_indices.size() * sizeof(uint16_t), mesh.m_indices.data(),
         indexRoom);
}

// SetInstances has to come before: firstInstance and count select from the matrices it stored.
void Device::Draw(const Mesh& drawn, size_t firstInstance, size_t count) {
    auto& mesh = const_cast<Mesh&>(drawn);
    if (mesh.m_indices.empty()) return;
    const bool isNew = !mesh.m_vertexArray;
    if (isNew) {
        glGenVertexArrays(1, &mesh.m_vertexArray);
        glGenBuffers(1, &mesh.m_vertices);
        glGenBuffers(1, &mesh.m_triangles);
    }
    UseArray(mesh.m_vertexArray);
    if (mesh.m_isStale) {
        ::Upload(mesh, mesh.m_vertices, mesh.m_triangles, mesh.m_vertexRoom, mesh.m_indexRoom, !isNew);
        mesh.m_isStale = false;
    }
    const auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
    if (isNew) {
        // Each attribute pointer remembers the buffer bound at this moment, so the mesh's own has
        // to be bound. The array keeps them, so once is enough.
        glBindBuffer(GL_ARRAY_BUFFER, mesh.m_vertices);
        constexpr GLsizei k_size = sizeof(MeshVertex);
        glVertexAttribPointer(Position, 3, GL_FLOAT, GL_FALSE, k_size, at(offsetof(MeshVertex, position)));
        glVertexAttribPointer(Normal, 4, GL_SHORT, GL_TRUE, k_size, at(offsetof(MeshVertex, normal)));
        glVertexAttribPointer(Paint, 4, GL_UNSIGNED_SHORT, GL_TRUE, k_size, at(offsetof(MeshVertex, colour)));
        glVertexAttribPointer(Uv, 2, GL_FLOAT, GL_FALSE, k_size, at(offsetof(MeshVertex, uv)));
        glVertexAttribPointer(Uv2, 2, GL_FLOAT, GL_FALSE, k_size, at(offsetof(MeshVertex, uv2)));
        for (const GLuint slot : {Position, Normal, Paint, Uv, Uv2}) glEnableVertexAttribArray(slot);
        for (GLuint row = 0; row < 3; ++row) {
            glEnableVertexAttribArray(Instance + row);
            // The matrix rows advance once for each instance and not for each vertex.
            glVertexAttribDivisor(Instance + row, 1);
        }
    }
    // OpenGL ES 3.0 can't start at a later instance, so the pointers are moved for each draw. For
    // firstInstance 2, row 1 starts at (2 * 3 + 1) * 16 = 112 bytes.
    glBindBuffer(GL_ARRAY_BUFFER, g_instances);
    for (GLuint row = 0; row < 3; ++row) {
        glVertexAttribPointer(Instance + row, 4, GL_FLOAT, GL_FALSE, 3 * sizeof(Vec4),
                              at((firstInstance * 3 + row) * sizeof(Vec4)));
    }
    glDrawElementsInstanced(GL_TRIANGLES, static_cast<GLsizei>(mesh.m_indices.size()), GL_UNSIGNED_SHORT, nullptr,
                            static_cast<GLsizei>(count));
}

// Three vertices without attributes: the vertex stage has to work out their positions from
// gl_VertexID.
void Device::DrawScreen() {
    UseArray(g_emptyArray);
    glDrawArrays(GL_TRIANGLES, 0, 3);
}

// --- Flat things

void Device::SetFlat(std::span<const PenVertex> vertices, std::span<const uint32_t> indices) {
    // Comes first, or the indices would go into whichever mesh's array was bound last.
    UseArray(g_flatArray);
    glBindBuffer(GL_ARRAY_BUFFER, g_flatVertices);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.size_bytes()), vertices.data(), GL_STREAM_DRAW);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size_bytes()), indices.data(),
                 GL_STREAM_DRAW);
}

// Draws from what SetFlat stored last. GL wants the start in bytes: index 6 is at 24, as these
// indices have 32 bits.
void Device::DrawFlat(uint32_t firstIndex, uint32_t count) {
    UseArray(g_flatArray);
    glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(count), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(firstIndex * sizeof(uint32_t)));
}

void Device::SetScissor(const PixelRect* rect) {
    Enable(GL_SCISSOR_TEST, rect != nullptr);
    if (!rect) return;
    // In whole steps: a capture 2560 wide of a screen 1280 wide gives 2, and anything below twice
    // the width gives 1.
    const int scale = std::max(1, g_place.width / Gfx::ScreenWidth());  // captures may be larger than the screen
    // GL refuses negative sizes, so an inside-out rectangle becomes an empty one that hides
    // everything.
    glScissor(rect->x * scale, rect->y * scale, std::max(rect->width, 0) * scale, std::max(rect->height, 0) * scale);
}

void Device::SetStencil(Stencil use, int depth) {
    Enable(GL_STENCIL_TEST, use != Stencil::Off);
    Enable(GL_SAMPLE_ALPHA_TO_COVERAGE, use == Stencil::Raise || use == Stencil::Lower);  // masks with smooth edges
    if (use == Stencil::Off) return;
    // Only pixels whose count equals depth pass, so an inner mask can't reach outside the outer
    // one. Raise at 0 makes 1 where the mask is drawn, its contents are drawn at 1, and a mask
    // inside it raises 1 to 2. Lower at 2 then brings that back to 1.
    glStencilFunc(GL_EQUAL, depth, 0xff);
    glStencilOp(GL_KEEP, GL_KEEP, use == Stencil::Raise ? GL_INCR : use == Stencil::Lower ? GL_DECR : GL_KEEP);
}
