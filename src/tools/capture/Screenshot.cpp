/*
 * Takes single pictures or a film of the running game, and offers keys for this, for the interface
 * and for slow motion. Each late frame draws the depth texture if wanted, reads the keys, asks
 * Graphics for a picture if one is due, and eases the time scale. Graphics hands the picture to
 * Write, which encodes and saves it on a thread of its own.
 */
#include "tools/capture/Screenshot.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <thread>

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/input/Input.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Material.h"
#include "engine/render/Shader.h"
#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "game/shell/Game.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/VorlaScreenBase.h"

namespace fs = std::filesystem;

COMPONENT(Screenshot)

static constexpr int k_idlePriority = 19;  // of a thread that only takes what others leave

void Screenshot::AddKeys() { World::Current().KeepAcrossScenes(Clone(*FindTemplate("Screenshot"))); }

void Screenshot::CheckFields() const {
    if (frameRate <= 0) throw TypeError("frameRate", "must be above 0");
    // Written this way round it refuses NaN as well. EaseTime divides by this value.
    if (!(timeScaleSpeed > 0)) throw TypeError("timeScaleSpeed", "must be above 0");
}

// While a stage loads nobody minds the time that the first picture takes.
void Screenshot::OnWake() {
    // The callback is empty, so this picture is made and dropped.
    Game::OnLevelLoaded().Add(this, [this](bool) { GetWorld().Service<Graphics>().CaptureFrame(overSize, {}); });
}

void Screenshot::OnLateFrame() {
    Gfx::SetSamples(antiAliasing ? 4 : 1);
    if (renderDepthTexture) DrawDepth();
    // Read before isTaking is worked out, so that a key press takes effect in the same frame.
    ReadKeys();
    const bool isTaking = capture || screenGrab;
    GetWorld().Service<Graphics>().m_captureRate = isTaking ? frameRate : 0;
    if (isTaking) TakePicture();
    // One press of G gives one picture, while capture goes on until S is pressed again.
    screenGrab = false;
    EaseTime();
}

void Screenshot::DrawDepth() {
    const Camera* main = Camera::Main();
    if (!main) return;
    if (!m_depthCamera) {
        m_depthCamera = &Object::Create("DepthCamera", {.parent = &GetObject()}).AddDisabled<Camera>();
        m_depthCamera->m_target = Gfx::Target(Gfx::ScreenWidth(), Gfx::ScreenHeight(), TextureFormat::R16F);
    }
    // Put aside because CopySettings may replace it with the main camera's target.
    const auto target = m_depthCamera->m_target;
    m_depthCamera->CopySettings(*main);
    m_depthCamera->m_target = target;
    m_depthCamera->m_clear = CameraClear::Colour;
    // Pixels where nothing is drawn keep the value 1.
    m_depthCamera->m_background = {1, 1, 1, 1};
    Globals::Set("_CameraDepthRange", main->m_far - main->m_near);
    m_depthCamera->RenderReplaced(Shader::Find("Hidden/SoftParticleDepthTextureReplacement"));
    // Set after the drawing, so that what reads it gets this frame's depth.
    Globals::Set("_CameraDepthTexture", target);
}

void Screenshot::ReadKeys() {
    const Input& input = GetWorld().Service<Input>();
    if (input.WasPressed(Key::S)) capture = !capture;
    if (input.WasPressed(Key::G)) screenGrab = true;
    if (input.WasPressed(Key::H)) {
        ShowInterface(!m_hideUI);
        m_hideUI = !m_hideUI;
    }
    if (input.WasPressed(Key::X)) slowMo = !slowMo;
}

void Screenshot::ShowInterface(bool isShown) {
    // Inactive screens are included, so one opened later is hidden or shown like the rest. Scaling
    // leaves them active, but showing sets the scale to 1 whatever it was before.
    for (VorlaScreenBase* screen : GetWorld().FindAll<VorlaScreenBase>(Inactive::Include)) {
        screen->GetObject().SetLocalScale(Vec3(isShown ? 1 : 0));
    }
}

void Screenshot::TakePicture() {
    if (realFolder.empty()) {
        const std::string name = VorlaCore::GetPictureStorageDirectory() + "/Captures/" + folder;
        realFolder = name;
        std::error_code failed;
        // Never writes into an existing folder: if "shots" and "shots1" are there, it takes
        // "shots2". The choice is made once, as realFolder is then no longer empty.
        for (int i = 1; fs::exists(realFolder, failed); ++i) realFolder = name + std::to_string(i);
        fs::create_directories(realFolder, failed);
        if (failed)
            LogError("No folder for pictures in " + realFolder + ": " + failed.message());
        else
            LogInfo("Pictures are written to " + realFolder);
    }
    // Frame 42 gives "0042 shot.png". The path is fixed now, as the frame may have moved on when
    // the picture arrives.
    const std::string path = FormatText("{0}/{1:D04} shot.png", {realFolder, GetWorld().Time().frame});
    GetWorld().Service<Graphics>().CaptureFrame(overSize,
                                                [self = Ref<Screenshot>(this), path](const Graphics::Picture& picture) {
                                                    if (self) self->Write(picture, path);
                                                });
}

// Dropping the oldest future is what waits, since the future of std::async blocks in its
// destructor until its task is done. With 8 hardware threads the ninth picture waits for the
// first. An unknown thread count is reported as 0 and taken as 1.
void Screenshot::Write(const Graphics::Picture& picture, const std::string& path) {
    // A film makes pictures faster than they can be written: it waits instead of filling the memory.
    if (m_writing.size() >= std::max(1u, std::thread::hardware_concurrency())) m_writing.pop_front();
    // The future must be kept: a dropped one would block right here.
    m_writing.push_back(std::async(std::launch::async, [path, picture] {
        // On Linux a thread id lowers just this thread, not the whole game.
        setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), k_idlePriority);  // or the race would judder meanwhile
        Texture copy(picture.width, picture.height);
        copy.SetPixels(*picture.pixels);
        const std::vector<std::byte> png = copy.ToPng();
        WriteFile(path, {reinterpret_cast<const char*>(png.data()), png.size()});
    }));
}

void Screenshot::EaseTime() {
    World& world = GetWorld();
    const double scale = world.TimeScale();
    if (scale == 0) return;  // a paused race stays so
    const double t = std::clamp(world.Time().realDelta / timeScaleSpeed, 0.0, 1.0);
    // Each frame covers part of the distance that is left. With t = 0.1, part is 0.01 * 2.8 =
    // 0.028, so a scale of 1 heading for 0.2 becomes 0.9776. Without slowMo any scale but 0 is
    // drawn back to 1.
    const double part = t * t * (3 - 2 * t);
    world.SetTimeScale(scale + ((slowMo ? timeScaleMin : 1) - scale) * part);
    // Slow motion ends by itself at the bottom, and the scale then climbs back. The margin is
    // needed because the easing may only come near the minimum.
    if (slowMo && world.TimeScale() <= timeScaleMin + 0.001) slowMo = false;
}
