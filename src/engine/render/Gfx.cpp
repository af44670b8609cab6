/*
 * Makes textures that can be drawn into, lends them from a pool, and keeps the settings that
 * drawing shares: the picture's size, samples and quality. Temp marks a pooled texture as used,
 * Release marks it as released, and EndFrame frees it for a later Temp, so EndFrame has to run
 * after a frame's drawing. The screen is built when it is first asked for and dropped when its
 * size or samples change. Blit, Clear and Finish do nothing until the device is ready.
 */
#include "engine/render/Gfx.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "engine/render/Material.h"
#include "engine/render/inside/Device.h"

namespace {

// `idleFrames` counts the frames spent Free. A Used entry doesn't age, so a texture from Temp
// needs its Release before it can be lent again or dropped.
struct Pooled {
    enum class State { Free, Used, Released } state;
    int idleFrames;
    std::shared_ptr<Texture> texture;
};
std::vector<Pooled> g_pool;

int g_width = 1280, g_height = 720, g_quality = 2, g_samples = 1;
std::shared_ptr<Texture> g_screen;

// A minute at 60 frames a second: what a menu used once doesn't stay for the race.
int g_longestIdle = 3600;

}  // namespace

bool Gfx::Supports(TextureFormat format) {
    // Without a device each format passes, so targets can be described without a window.
    return format == TextureFormat::RGBA8 || !Device::IsReady() || Device::HasHalfFloatTargets();
}

std::shared_ptr<Texture> Gfx::Target(int width, int height, TextureFormat format, int depthBits) {
    if (width <= 0 || height <= 0 || !Supports(format)) return nullptr;
    std::shared_ptr<Texture> target(new Texture);
    target->m_width = width;
    target->m_height = height;
    target->m_format = format;
    target->m_depthBits = depthBits;
    target->m_isTarget = true;
    target->m_wrap = TextureWrap::Clamp;
    target->m_filter = TextureFilter::Bilinear;
    return target;
}

std::shared_ptr<Texture> Gfx::Temp(int width, int height, TextureFormat format, int depthBits) {
    for (Pooled& pooled : g_pool) {
        const Texture& texture = *pooled.texture;
        if (pooled.state != Pooled::State::Free || texture.m_width != width || texture.m_height != height ||
            texture.m_format != format || texture.m_depthBits != depthBits) {
            continue;
        }
        // Nothing is cleared here: a texture that is lent again still holds its last picture, so
        // the borrower has to clear it or draw over all of it.
        pooled.state = Pooled::State::Used;
        return pooled.texture;
    }
    auto made = Target(width, height, format, depthBits);
    if (made) g_pool.push_back({Pooled::State::Used, 0, made});
    return made;
}

void Gfx::Release(const std::shared_ptr<Texture>& temp) {
    for (Pooled& pooled : g_pool) {
        if (pooled.texture == temp) pooled.state = Pooled::State::Released;
    }
}

void Gfx::EndFrame() {
    for (Pooled& pooled : g_pool) {
        if (pooled.state == Pooled::State::Used) continue;
        // A release sets the count back to 0, so what is lent and released in each frame doesn't
        // age. With the limit at 3600, a texture goes at the end of its 3601st idle frame.
        pooled.idleFrames = pooled.state == Pooled::State::Released ? 0 : pooled.idleFrames + 1;
        pooled.state = Pooled::State::Free;
    }
    std::erase_if(g_pool, [](const Pooled& pooled) { return pooled.idleFrames > g_longestIdle; });
}

void Gfx::KeepTemps() { g_longestIdle = std::numeric_limits<int>::max(); }

void Gfx::Blit(const Texture& from, Texture* to, const Material* material, int pass) {
    if (!Device::IsReady()) return;
    static const std::shared_ptr<Shader> copy = Shader::Find("Hidden/Copy");
    const Device::Place before = Device::Where();
    // With a null `to` while some target is set, the place stays as it is. Setting null there
    // would move the copy to the screen.
    if (to || !before.target) Device::SetTarget(to);
    Device::SetInverted(false);
    Shader* shader = material ? material->GetShader().get() : copy.get();
    if (shader && Device::Use(*shader, pass, material, &from)) Device::DrawScreen();
    Device::Return(before);
}

void Gfx::Clear(Texture* target, const Colour& colour) {
    if (!Device::IsReady()) return;
    const Device::Place before = Device::Where();
    Device::SetTarget(target);
    Device::Clear(&colour, true);
    Device::Return(before);
}

void Gfx::Finish() {
    if (Device::IsReady()) Device::Finish();
}

int Gfx::ScreenWidth() { return g_width; }
int Gfx::ScreenHeight() { return g_height; }

void Gfx::SetScreenSize(int width, int height) {
    if (width == g_width && height == g_height) return;
    g_width = width;
    g_height = height;
    g_screen.reset();
}

std::shared_ptr<Texture> Gfx::Screen() {
    if (!g_screen) g_screen = MakeScreen(1);
    return g_screen;
}

std::shared_ptr<Texture> Gfx::MakeScreen(int size) {
    // From 1280 by 720, a size of 2 gives 2560 by 1440. The result isn't the current screen until
    // SetScreen is called with it.
    auto screen = Target(g_width * size, g_height * size, TextureFormat::RGBA8, 24);
    screen->m_hasStencil = true;
    screen->m_samples = g_samples;
    screen->SetName("Screen");
    return screen;
}

void Gfx::SetScreen(std::shared_ptr<Texture> screen) { g_screen = std::move(screen); }

Gfx::Card Gfx::GetCard() { return Device::IsReady() ? Device::ReadCard() : Card{}; }

bool Gfx::IsSoftware() { return Device::IsReady() && Device::IsSoftware(); }

void Gfx::SetSamples(int samples) {
    samples = std::clamp(samples, 1, 4);
    if (samples != g_samples) g_screen.reset();
    g_samples = samples;
}

int Gfx::Samples() { return g_samples; }

int Gfx::QualityLevel() { return g_quality; }
void Gfx::SetQualityLevel(int level) { g_quality = std::clamp(level, 0, 2); }
