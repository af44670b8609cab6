/*
 * Draws the frame. In the world's draw phase DrawFrame goes through DrawWanted, which settles
 * picture requests, to DrawScreen, which draws the cameras by depth, then the overlays, and shows
 * the result. For a camera, Draw runs the hooks, lets Choose cull and sort the renderers into
 * solid and clear lists, sends both to the device with the sky between them, and passes the
 * picture through the image effects. Draw may be called again from within a hook, so its lists are
 * kept per depth of nesting, and the device's place is put back at the end.
 */
#include "engine/render/Graphics.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>
#include <utility>

#include "engine/base/Guard.h"
#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "engine/render/Window.h"
#include "engine/render/inside/Device.h"
#include "engine/scene/World.h"

namespace {

constexpr int k_largestCapture = 4;
constexpr int k_skyQueue = 2500;  // what has a higher one is drawn over the sky, far to near

// The sRGB curve, from stored to linear light: 0.5 becomes about 0.214. Near black it is a
// straight line. Light has to be scaled and added in linear values.
float ToLinear(float part) { return part <= 0.04045f ? part / 12.92f : std::pow((part + 0.055f) / 1.055f, 2.4f); }
Vec4 ToLinear(const Colour& colour) { return {ToLinear(colour.r), ToLinear(colour.g), ToLinear(colour.b), 1}; }

// The six sides of what a camera sees, as planes in the world.
struct Frustum {
    std::array<Vec4, 6> planes;

    explicit Frustum(const Mat4& toClip) {
        // Matrices are stored by columns, so a row takes one part of each column.
        const auto row = [&](int i) { return Vec4(toClip[0][i], toClip[1][i], toClip[2][i], toClip[3][i]); };
        for (int axis = 0; axis < 3; ++axis) {
            // A point is inside when -w <= x <= w in clip space, and likewise for y and z. So w +
            // x >= 0 and w - x >= 0 are two planes, made of the last row plus and minus the axis's
            // row. They aren't normalised, as only the sign of the result is used.
            planes[static_cast<size_t>(2 * axis)] = row(3) + row(axis);
            planes[static_cast<size_t>(2 * axis + 1)] = row(3) - row(axis);
        }
    }
    bool Misses(const Bounds& box) const {
        return std::any_of(planes.begin(), planes.end(), [&](const Vec4& plane) {
            const Vec3 normal(plane);
            // The middle term is how far the box reaches along the normal, so this tests its
            // innermost corner. If even that is behind one plane, the whole box is outside. A box
            // near an edge of the view may pass though it can't be seen, which costs a draw but
            // loses nothing.
            return glm::dot(normal, box.centre) + glm::dot(glm::abs(normal), box.extent) + plane.w < 0;
        });
    }
};

}  // namespace

Graphics::Graphics(World& world) : m_world(world) {
    Globals::Clear();
    // White is what a shader reads where nothing is set; a mirror that isn't there must show nothing.
    Globals::Set("_RealtimeReflectionTex", std::make_shared<Texture>(1, 1, Colour32{0, 0, 0, 0}));
    world.OnPhase(Phase::Draw, 0, [this] { DrawFrame(); });
}

Graphics::~Graphics() = default;

Graphics& Graphics::Current() { return World::Current().Service<Graphics>(); }

int Graphics::OnPreRender(std::function<void(Camera&)> call) {
    // Held by a shared pointer, so that Draw can keep a call alive while it runs, even if it
    // removes itself or the vector grows.
    m_preRender.emplace_back(m_nextToken, std::make_shared<std::function<void(Camera&)>>(std::move(call)));
    return m_nextToken++;
}

void Graphics::RemovePreRender(int token) {
    std::erase_if(m_preRender, [&](const auto& entry) { return entry.first == token; });
}

void Graphics::Add(Overlay& overlay) { m_overlays.push_back(&overlay); }
void Graphics::Remove(Overlay& overlay) { std::erase(m_overlays, &overlay); }

const std::vector<Camera*>& Graphics::SortedCameras() {
    // Few, and nearly always in order already; std::stable_sort would allocate.
    for (size_t i = 1; i < m_cameras.size(); ++i) {
        // The strict comparison leaves cameras of equal depth in the order they have.
        for (size_t k = i; k > 0 && m_cameras[k]->m_depth < m_cameras[k - 1]->m_depth; --k) {
            std::swap(m_cameras[k], m_cameras[k - 1]);
        }
    }
    return m_cameras;
}

bool Graphics::IsDrawing() const { return m_isOn && Device::IsReady(); }

void Graphics::DrawNextFrame() {
    // Remembers only that drawing was off. A second call before the frame finds it on and leaves
    // the mark standing, and where drawing was on already it stays on afterwards.
    m_isOnForOneFrame |= !m_isOn;
    m_isOn = true;
}

void Graphics::DrawFrame() {
    DrawWanted();
    if (std::exchange(m_isOnForOneFrame, false)) m_isOn = false;
}

void Graphics::DrawWanted() {
    Capturing& now = m_capturing;
    // Before the next request is taken up: that one overwrites `take` and may draw into the same
    // screen.
    if (std::exchange(now.isDrawn, false)) HandOverPicture();
    // Requests move one place a frame. One made before frame 10 goes from `wanted` to `next` in
    // frame 10, is drawn in frame 11 and is handed over at the start of frame 12. A size of 0
    // means that there is none, which the clamp in CaptureFrame keeps free for this.
    const auto [size, take] = std::exchange(now.next, std::exchange(now.wanted, {}));
    if (size == 0 || !Device::IsReady()) return DrawScreen();

    now.take = take;
    const std::shared_ptr<Texture> usual = Gfx::Screen();
    if (!now.screen || now.samples != Gfx::Samples() || now.screen->Width() != usual->Width() * size ||
        now.screen->Height() != usual->Height() * size) {
        now.screen = Gfx::MakeScreen(size);
        now.samples = Gfx::Samples();
        // Temps for this size are kept between captures, however far apart they are, instead of
        // being dropped and made anew.
        Gfx::KeepTemps();
    }
    Gfx::SetScreen(now.screen);
    const bool wasOn = std::exchange(m_isOn, true);
    // With drawing on, the captured frame is also the one the window shows. With drawing off it is
    // drawn for the picture alone and isn't presented.
    m_isCapturing = !wasOn;
    DrawScreen();
    m_isCapturing = false;
    m_isOn = wasOn;
    Gfx::SetScreen(usual);
    now.isDrawn = true;
}

void Graphics::CaptureFrame(int size, std::function<void(const Picture&)> take) {
    // One request is held at a time: a second before the next frame replaces the first, whose
    // `take` is then not called.
    m_capturing.wanted = {std::clamp(size, 1, k_largestCapture), std::move(take)};
}

void Graphics::HandOverPicture() {
    auto& pixels = m_capturing.pixels;
    // The buffer is used again when nobody else holds it. A receiver that kept its picture keeps
    // its pixels, and the next picture gets a buffer of its own.
    if (!pixels || pixels.use_count() > 1) pixels = std::make_shared<std::vector<Colour32>>();
    std::atomic_thread_fence(std::memory_order_acquire);  // who held them has read them
    Device::Read(*m_capturing.screen, 0, *pixels);
    const Picture picture{m_capturing.screen->Width(), m_capturing.screen->Height(), pixels};
    const auto take = std::exchange(m_capturing.take, {});
    if (take) Guarded("Taking a picture", nullptr, [&] { take(picture); });
}

void Graphics::DrawScreen() {
    if (!IsDrawing()) return;
    Device::FreeWaiting();
    m_counts = {};

    // By index: a hook may add or remove cameras.
    bool isScreenDrawn = false;
    SortedCameras();
    for (size_t i = 0; i < m_cameras.size(); ++i) {
        Camera& camera = *m_cameras[i];
        // A resting camera counts too: its last picture stays on the screen instead of being
        // cleared to black.
        isScreenDrawn |= !camera.m_target;
        if (!camera.m_isResting) Draw(camera, nullptr);
    }
    if (!isScreenDrawn) Gfx::Clear(nullptr, {0, 0, 0, 1});

    Device::SetTarget(nullptr);
    Device::SetInverted(false);
    // Sorted in place like the cameras; equal orders keep their sequence.
    for (size_t i = 1; i < m_overlays.size(); ++i) {
        for (size_t k = i; k > 0 && m_overlays[k]->OverlayOrder() < m_overlays[k - 1]->OverlayOrder(); --k) {
            std::swap(m_overlays[k], m_overlays[k - 1]);
        }
    }
    for (size_t i = 0; i < m_overlays.size(); ++i) {
        Guarded("Drawing the interface", nullptr, [&] { m_overlays[i]->DrawOverlay(m_pen); });
        // Flushed for each overlay, so that what the pen has gathered lies under the next one.
        m_pen.Flush();
    }

    if (!m_isCapturing) Window::Present();
    Gfx::EndFrame();
    Device::EndFrame();
    m_lastFrame = m_counts;
    ++m_frame;
}

std::shared_ptr<Texture> Graphics::Capture(int size) {
    if (!Device::IsReady()) return nullptr;
    // Held before the samples change, because SetSamples drops the current screen when the number
    // differs.
    const std::shared_ptr<Texture> usual = Gfx::Screen();
    const int usualSamples = Gfx::Samples();
    Gfx::SetSamples(4);  // a single picture has time for smooth edges, with a graphics card or without
    auto large = Gfx::MakeScreen(std::clamp(size, 1, k_largestCapture));
    Gfx::SetScreen(large);
    const bool wasOn = std::exchange(m_isOn, true);
    m_isCapturing = true;
    DrawScreen();
    m_isCapturing = false;
    m_isOn = wasOn;
    // Samples first, then the screen: the other way round, SetSamples would drop the usual screen
    // that was just put back.
    Gfx::SetSamples(usualSamples);
    Gfx::SetScreen(usual);
    return large;
}

// With a replacement shader, as for shadows, there are no hooks, no image effects and no sky, and
// only things whose shader it answers are drawn.
void Graphics::Draw(Camera& camera, Shader* replacement) {
    if (!IsDrawing()) return;
    const Device::Place before = Device::Where();
    // A hook that draws another camera comes back here one level deeper and gets its own lists.
    // Runs are held by pointer, so `run` stays valid when the vector grows.
    if (m_depth == m_runs.size()) m_runs.push_back(std::make_unique<Run>());
    Run& run = *m_runs[m_depth++];
    ++m_counts.cameras;

    const auto eachHook = [&](const auto& call) {
        if (replacement) return;
        const auto& components = camera.GetObject().Components();
        // By index, as a hook may add components and move the array.
        for (size_t i = 0; i < components.size(); ++i) {
            Component* component = components[i];
            if (!component->IsRunning()) continue;
            auto* hooks = dynamic_cast<CameraHooks*>(component);
            if (hooks) Guarded("Drawing a camera", component, [&] { call(*hooks); });
        }
    };
    int effects = 0;
    // Counted beforehand, because the first draw must already know whether it goes to a temp or
    // straight to the target. The last round counts down from this, so HasEffect has to give the
    // same answer both times.
    eachHook([&](CameraHooks& hooks) { effects += hooks.HasEffect(); });

    Texture* target = camera.m_target ? camera.m_target.get() : Gfx::Screen().get();
    std::shared_ptr<Texture> raw;  // what the image effects work on
    if (effects > 0) raw = Gfx::Temp(target->Width(), target->Height(), TextureFormat::RGBA8, 24);
    const auto aim = [&] {
        Device::SetTarget(raw ? raw.get() : target);
        const Vec4 part = camera.m_viewport;
        if (part == Vec4(0, 0, 1, 1)) return;
        const auto pixels = [](float share, int size) {
            // Rounded to the nearest pixel: half of 1281 gives 641.
            return static_cast<int>(share * static_cast<float>(size) + 0.5f);
        };
        Device::SetViewport(pixels(part.x, target->Width()), pixels(part.y, target->Height()),
                            pixels(part.z, target->Width()), pixels(part.w, target->Height()));
    };

    aim();
    eachHook([](CameraHooks& hooks) { hooks.OnPreCull(); });
    if (camera.m_clear != CameraClear::None) {
        Device::Clear(camera.m_clear == CameraClear::Colour ? &camera.m_background : nullptr, true);
    }

    // Before anything is chosen: particles turn towards the camera that they are drawn for, and
    // a mirror's camera would turn them away again.
    if (!replacement && !m_preRender.empty()) {
        for (size_t i = 0; i < m_preRender.size(); ++i) {
            const auto call = m_preRender[i].second;  // it may remove itself
            Guarded("Before a camera draws", &camera, [&] { (*call)(camera); });
        }
        // Again, since those calls may have set another target or viewport.
        aim();
    }
    // Read after the hooks, so that they can still move the camera for this picture.
    const Mat4 toCamera = camera.ToCamera(), projection = camera.Projection();
    Choose(camera, toCamera, projection, replacement, run);

    SetFrameValues(toCamera, projection, effects > 0);
    Device::SetInverted(m_areFacesInverted);
    Device::SetAlphaKept(effects > 0);
    // One array serves both lists, solid things first, which is why the clear ones start at
    // `run.solid.size()`.
    Device::SetInstances(run.instances);
    DrawItems(run.solid, 0, replacement);
    // After the solid things, and before the clear ones, which must blend with the sky behind
    // them. A camera's own sky goes before the common one.
    if (camera.m_clear == CameraClear::Sky && !replacement) DrawSky(camera.m_sky ? camera.m_sky.get() : m_sky.get());
    DrawItems(run.clear, run.solid.size(), replacement);
    Device::SetAlphaKept(false);

    eachHook([](CameraHooks& hooks) { hooks.OnPostRender(); });
    eachHook([&](CameraHooks& hooks) {
        if (!hooks.HasEffect()) return;
        // Two effects go from `raw` to a temp and from there to the target; a single one goes
        // straight to the target.
        const bool isLast = --effects == 0;
        std::shared_ptr<Texture> next =
            isLast ? nullptr : Gfx::Temp(target->Width(), target->Height(), TextureFormat::RGBA8, 24);
        Texture* to = isLast ? target : next.get();
        bool isDone = false;
        Guarded("An image effect", &camera, [&] { isDone = hooks.OnEffect(*raw, to); });
        // An effect that declines or fails is replaced by a plain copy, so the next one, or the
        // target, still gets the picture.
        if (!isDone) Gfx::Blit(*raw, to);
        Gfx::Release(raw);
        raw = next;
    });

    --m_depth;
    Device::Return(before);
}

namespace {

const Mesh& Speck() {  // a triangle without a size
    static const Mesh& speck = *[] {
        auto* mesh = new Mesh;  // never freed: the graphics may be gone before it
        mesh->m_positions.assign(3, Vec3(0));
        mesh->m_indices = {0, 1, 2};
        return mesh;
    }();
    return speck;
}

}  // namespace

// Fills the run for one camera. The device's target and viewport must be set already, because the
// detail is reckoned from their height.
void Graphics::Choose(Camera& camera, const Mat4& toCamera, const Mat4& projection, const Shader* replacement,
                      Run& run) {
    static const Mat4 k_inWorld(1);
    const Frustum frustum(projection * toCamera);
    // The camera looks along its negative z, so this is the negated z row of the matrix: a point
    // at z = -10 gives 10.
    const Vec4 ahead(-toCamera[0].z, -toCamera[1].z, -toCamera[2].z, -toCamera[3].z);  // gives the distance in front
    run.solid.clear();
    run.clear.clear();
    // What nobody can see isn't drawn: half a pixel of a picture, two of a shadow. In metres, at a distance of 1 m.
    const float detail =
        (replacement ? 2.0f : 0.5f) * 2 / (projection[1][1] * static_cast<float>(Device::Where().height));
    for (Renderer* renderer : m_renderers) {
        if (!camera.m_layers.Has(renderer->GetObject().Layer()) || !renderer->m_material) continue;
        const Bounds bounds = renderer->WorldBounds();
        const bool isOutside = frustum.Misses(bounds);
        // Drivers finish a shader when something is first drawn with it, which takes up to 70 ms. So those
        // that no picture has needed yet draw a speck that nobody sees, long before the race does.
        const bool isNew = !replacement && !renderer->m_material->GetShader()->WasUsed();
        if (isOutside && !isNew) continue;
        if (replacement && !replacement->Answers(renderer->m_material->GetShader()->RenderType())) continue;
        // Not asked for when outside, which spares building a mesh that nobody sees.
        const Mesh* mesh = isOutside ? nullptr : renderer->MeshFor(camera);
        const bool isSeen = mesh && !mesh->m_indices.empty();
        if (!isSeen && !isNew) continue;
        if (!isSeen) mesh = &Speck();
        const Material& material = *renderer->m_material;  // only now: a text changes it with its letters
        if (isSeen) renderer->m_lastSeen = m_frame;

        // Never below 0: the key of clear things relies on it, as float bits rise with the value
        // only for numbers that aren't negative.
        const float distance = std::max(glm::dot(ahead, Vec4(bounds.centre, 1)) + renderer->SortingBias(), 0.0f);
        const auto queue = static_cast<uint64_t>(std::clamp(material.Queue(), 0, 4095));
        const Mat4* toWorld = renderer->IsInWorldSpace() ? &k_inWorld : &renderer->GetObject().ToWorld();
        if (isSeen && !renderer->IsMeshRebuilt()) {
            // Measured to the near side of a sphere around the box, so that a large thing close by
            // isn't coarsened by the distance of its centre.
            const float nearest = std::max(distance - glm::length(bounds.extent), camera.m_near);
            // The tolerance grows with the distance, except in an orthographic view, and is then
            // turned into the mesh's own units. 0.0008 at 50 m allows 0.04 m, or 0.02 in a mesh
            // drawn at scale 2. The scale of the x axis stands for all three.
            mesh = &mesh->Coarser(detail * material.GetShader()->Coarse() * (camera.m_isOrthographic ? 1 : nearest) /
                                  glm::length(Vec3((*toWorld)[0])));
        }
        if (queue <= k_skyQueue) {
            // Near things hide far ones and spare their pixels, so distance counts roughly; within a
            // distance equal things stand together and are drawn in one go.
            const auto far = static_cast<uint64_t>(std::clamp(std::log2(distance + 1), 0.0f, 15.0f));
            // From the top: 12 bits of queue, 4 of distance, 24 of material, 24 of mesh. Serials
            // that agree in their low 24 bits only affect the order, since DrawItems compares
            // pointers.
            const uint64_t key =
                queue << 52 | far << 48 | uint64_t(material.Serial() & 0xffffff) << 24 | (mesh->Serial() & 0xffffff);
            run.solid.push_back({key, mesh, &material, toWorld});
        } else {
            // Shifted to be positive, so that it sorts as unsigned: -1 becomes 0x7ffff and comes
            // before 0, which becomes 0x80000.
            const auto order = static_cast<uint64_t>(std::clamp(renderer->m_sortingOrder, -0x7ffff, 0x7ffff) + 0x80000);
            // The sorting order outweighs the queue, and the queue the distance. Distance is
            // turned round to draw far things first: 2 m gives 0xbfffffff, which comes before
            // 0xc07fffff for 1 m.
            const uint64_t key = order << 44 | queue << 32 | (0xffffffff - std::bit_cast<uint32_t>(distance));
            run.clear.push_back({key, mesh, &material, toWorld});
        }
    }
    std::sort(run.solid.begin(), run.solid.end());
    std::sort(run.clear.begin(), run.clear.end());
    // Filled after sorting, so that neighbours in a list are neighbours here and one draw can
    // cover them.
    run.instances.clear();
    for (const Item& item : run.solid) run.instances.push_back(*item.toWorld);
    for (const Item& item : run.clear) run.instances.push_back(*item.toWorld);
}

// Draws neighbours of one material together, pass by pass, and within a pass neighbours of one
// mesh in one go. Meshes a, a, b with a material of two passes take four draws. Only neighbours
// are joined, so the sorted order of the materials holds.
void Graphics::DrawItems(const std::vector<Item>& items, size_t firstInstance, Shader* replacement) {
    for (size_t start = 0, end = 0; start < items.size(); start = end) {
        const Material* material = items[start].material;
        while (end < items.size() && items[end].material == material) ++end;
        Shader& shader = *material->GetShader();
        const int passes = replacement ? 1 : shader.PassCount();
        for (int pass = 0; pass < passes; ++pass) {
            // A shader that can't be used gives way to the one for missing shaders. With a
            // replacement the pass is left out instead.
            if (!Device::Use(shader, shader.PassNumber(pass), material, nullptr, replacement) &&
                (replacement || !Device::Use(*Shader::Missing(), 0, nullptr))) {
                continue;
            }
            for (size_t i = start, next = start; i < end; i = next) {
                while (next < end && items[next].mesh == items[i].mesh) ++next;
                Device::Draw(*items[i].mesh, firstInstance + i, next - i);
                ++m_counts.draws;
                m_counts.things += static_cast<int>(next - i);
                m_counts.triangles += static_cast<int>((next - i) * items[i].mesh->m_indices.size() / 3);
            }
        }
    }
}

void Graphics::DrawSky(const Material* sky) {
    static const std::shared_ptr<Shader> gradient = Shader::Find("Sky");
    Shader* shader = sky ? sky->GetShader().get() : gradient.get();
    if (shader && Device::Use(*shader, shader->PassNumber(0), sky)) Device::DrawScreen();
}

void Graphics::SetFrameValues(const Mat4& toCamera, const Mat4& projection, bool hasEffects) {
    static const Air k_clearDay;
    static const Name k_blurStart("_BlurStart"), k_blurEnd("_BlurEnd");
    // The air added last counts; without one, the defaults do.
    const Air& air = m_airs.empty() ? k_clearDay : *m_airs.back();
    FrameValues values{};
    values.toClip = projection * toCamera;
    values.toCamera = toCamera;
    // Not the object's place: a mirrored view looks from below.
    values.eye = Vec4(Vec3(glm::inverse(toCamera)[3]), static_cast<float>(std::fmod(m_world.Time().game, 3600.0)));
    values.above = ToLinear(air.m_above);
    values.below = ToLinear(air.m_below);
    values.sky = ToLinear(air.m_sky);
    values.horizon = ToLinear(air.m_horizon);
    // The start and one over the range, so that the share of haze takes a subtraction and a
    // multiplication: 50 to 250 gives 50 and 0.005. The lower limit keeps the division from zero
    // when both ends are equal.
    values.haze = Vec4(air.m_haze.x, 1 / std::max(air.m_haze.y - air.m_haze.x, 0.001f), 0, 0);
    values.lens = Vec4(1 / projection[0][0], 1 / projection[1][1], projection[2][0], projection[2][1]);
    if (hasEffects) {
        const auto read = [](Name name) {
            const ShaderValue* value = Globals::Find(name);
            const float* number = value ? std::get_if<float>(value) : nullptr;
            return number ? *number : 0.0f;
        };
        const float from = read(k_blurStart), to = read(k_blurEnd);
        // Left at zero when the globals are unset, aren't floats or span no range.
        if (to > from) values.blur = Vec4(from, 1 / (to - from), 0, 0);
    }

    // The strongest first: it is the one with shadow.
    std::array<const Light*, 4> suns{};
    size_t count = 0;
    for (const Light* light : m_lights) {
        // Keeps the four strongest, sorted as they come: intensities 1, 3, 2 end as 3, 2, 1. A
        // light weaker than a full four is skipped, a stronger one pushes out the last, and equal
        // ones stay in the order of `m_lights`.
        size_t place = count;
        while (place > 0 && suns[place - 1]->m_intensity < light->m_intensity) --place;
        if (place == suns.size()) continue;
        count = std::min(count + 1, suns.size());
        for (size_t i = count - 1; i > place; --i) suns[i] = suns[i - 1];
        suns[place] = light;
    }
    for (size_t i = 0; i < count; ++i) {
        // Turned round, to point towards the light.
        values.sunDirection[i] = Vec4(-suns[i]->GetObject().Forward(), 0);
        values.sun[i] = ToLinear(suns[i]->m_colour) * suns[i]->m_intensity;
    }
    const Device::Place& place = Device::Where();
    values.screen = Vec4(place.width, place.height, static_cast<float>(count), 0);
    Device::SetFrame(values);
}
