/*
 * Opens the game's one window with its OpenGL ES context, shows the finished picture in it and
 * closes both again. The picture has a size of its own: Present fits it into the window, and
 * ToScreen takes points of the window back into it by the same PictureIn. A second, hidden window
 * carries a context that shares with the game's, for use on another thread: OpenBeside makes it,
 * then that thread calls EnterBeside and LeaveBeside. The globals below are the whole state, and
 * Close sets them all back to null.
 */
#include "engine/render/Window.h"

#include <GLES3/gl3.h>
#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <glm/common.hpp>
#include <stdexcept>

#include "engine/render/Gfx.h"
#include "engine/render/PixelReader.h"
#include "engine/render/inside/Device.h"

namespace {

// The most pixels of a picture: with more, processors can't keep the pace, and graphics cards of
// laptops with a fine display neither.
constexpr float k_mostPixels = 2560 * 1440, k_mostSoftwarePixels = 1280 * 720;

SDL_Window* g_window = nullptr;
SDL_GLContext g_context = nullptr;
SDL_Window* g_windowBeside = nullptr;  // never seen; a context needs one, and another than the game's
SDL_GLContext g_contextBeside = nullptr;

// Where the picture lies in a window of another shape: as large as fits, in the middle.
struct Place {
    int x, y, width, height;
};
Place PictureIn(int width, int height) {
    // The smaller ratio decides. A picture of 1280 x 720 in a window of 1600 x 1200 is scaled by
    // 1.25 to 1600 x 900 and begins at y = 150.
    const float scale = std::min(static_cast<float>(width) / static_cast<float>(Gfx::ScreenWidth()),
                                 static_cast<float>(height) / static_cast<float>(Gfx::ScreenHeight()));
    const int w = static_cast<int>(static_cast<float>(Gfx::ScreenWidth()) * scale + 0.5f);
    const int h = static_cast<int>(static_cast<float>(Gfx::ScreenHeight()) * scale + 0.5f);
    return {(width - w) / 2, (height - h) / 2, w, h};
}

bool IsShown() { return Window::IsOpen() && SDL_GetWindowFlags(g_window) & SDL_WINDOW_SHOWN; }

[[noreturn]] void Fail(const std::string& what) {
    // Read before Close, whose own SDL calls may replace the message.
    const std::string reason = SDL_GetError();
    Window::Close();
    throw std::runtime_error(what + ": " + reason);
}

}  // namespace

void Window::Open(const WindowOptions& options) {
    if (IsOpen()) throw std::logic_error("there is one window");
    // Has to be set before the video part starts, which picks its driver then.
    if (!options.isVisible) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) Fail("No display can be opened");
    // Where there is none, SDL takes one that nobody sees. Only who asks for that gets it.
    if (options.isVisible && !SDL_GetHint(SDL_HINT_VIDEODRIVER) &&
        SDL_GetCurrentVideoDriver() == std::string_view("offscreen")) {
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        throw std::runtime_error("There is no display. To run the game without a window: --headless");
    }
    // SDL reads these attributes when it makes the window and the context, so they come before
    // both.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);  // the picture is drawn elsewhere, and copied
    Uint32 flags = SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI;
    flags |= options.isVisible ? SDL_WINDOW_SHOWN : SDL_WINDOW_HIDDEN;
    if (options.isFullScreen) flags |= SDL_WINDOW_FULLSCREEN_DESKTOP;
    g_window = SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, options.width,
                                options.height, flags);
    if (!g_window) Fail("No window can be opened");
    g_context = SDL_GL_CreateContext(g_window);
    if (!g_context) Fail("OpenGL ES 3.0 is missing");
    // A hidden window has no display to wait for.
    SDL_GL_SetSwapInterval(options.isVisible ? 1 : 0);
    Gfx::SetScreenSize(options.width, options.height);
    Device::Start();
    Gfx::SetSamples(Device::IsSoftware() ? 1 : 4);
    // Only after Device::Start, since the limit depends on whether the device is software. The
    // size can differ from the one asked for, in full screen or on a fine display.
    const Vec2 picture = FittingPicture();
    Gfx::SetScreenSize(static_cast<int>(picture.x), static_cast<int>(picture.y));
}

void Window::OpenOffscreen(int width, int height) {
    // A window that is already open is kept, and just the picture's size changes.
    if (!IsOpen()) Open({.width = width, .height = height, .isVisible = false});
    Gfx::SetScreenSize(width, height);
}

void Window::Close() {
    // The order matters: the thread stops first, the context beside goes before the game's, and
    // Device::Stop runs while the game's context still exists. Each step checks what is there, so
    // this also clears up after an Open that got halfway, and may be called twice.
    PixelReader::StopThread();
    if (g_contextBeside) SDL_GL_DeleteContext(g_contextBeside);
    if (g_windowBeside) SDL_DestroyWindow(g_windowBeside);
    g_contextBeside = nullptr;
    g_windowBeside = nullptr;
    if (g_context) {
        Device::Stop();
        SDL_GL_DeleteContext(g_context);
    }
    if (g_window) SDL_DestroyWindow(g_window);
    if (g_window || g_context) SDL_QuitSubSystem(SDL_INIT_VIDEO);
    g_context = nullptr;
    g_window = nullptr;
}

bool Window::IsOpen() { return g_context != nullptr; }

bool Window::OpenBeside() {
    if (!IsOpen()) return false;
    // Tried once: if the window was made but its context failed, later calls return false without
    // another attempt.
    if (g_windowBeside) return g_contextBeside != nullptr;
    g_windowBeside = SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    if (!g_windowBeside) return false;
    // Sharing goes by the context that is current, so the game's must be. Making the new one makes
    // that current instead, hence the second call below.
    SDL_GL_MakeCurrent(g_window, g_context);
    SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1);
    g_contextBeside = SDL_GL_CreateContext(g_windowBeside);
    SDL_GL_MakeCurrent(g_window, g_context);
    return g_contextBeside != nullptr;
}

// To be called on the thread that will use it, after OpenBeside returned true. A context can be
// current on one thread at a time, so LeaveBeside lets go of it.
void Window::EnterBeside() { SDL_GL_MakeCurrent(g_windowBeside, g_contextBeside); }
void Window::LeaveBeside() {
    SDL_GL_MakeCurrent(nullptr, nullptr);
    SDL_TLSCleanup();  // which SDL does for its own threads only
}

Vec2 Window::FittingPicture() {
    int width = Gfx::ScreenWidth(), height = Gfx::ScreenHeight();
    if (!IsShown()) return {width, height};
    SDL_GL_GetDrawableSize(g_window, &width, &height);
    const Vec2 size(width, height);
    const float most = Device::IsSoftware() ? k_mostSoftwarePixels : k_mostPixels;
    // 3840 x 2160 is 2.25 times the most for a graphics card, so each side is divided by 1.5: 2560
    // x 1440. Smaller windows are never scaled up, and the inner limit avoids dividing by zero for
    // an empty one.
    return glm::round(size * std::min(1.0f, std::sqrt(most / std::max(1.0f, size.x * size.y))));
}

void Window::Present() {
    if (!IsShown()) return;
    int width = 0, height = 0;
    // In real pixels, which on a fine display are more than the window's own units.
    SDL_GL_GetDrawableSize(g_window, &width, &height);
    const Place place = PictureIn(width, height);
    Device::Show(place.x, place.y, place.width, place.height);
    SDL_GL_SwapWindow(g_window);
}

int Window::VerticalSync() { return IsOpen() ? SDL_GL_GetSwapInterval() : 0; }

void Window::SetVerticalSync(int refreshes) {
    if (IsOpen()) SDL_GL_SetSwapInterval(refreshes);
}

Vec2 Window::ToScreen(Vec2 inWindow) {
    int width = Gfx::ScreenWidth(), height = Gfx::ScreenHeight();
    // The window's own units here, not pixels, so the point has to be given in them. Without a
    // window the picture's size stands in, and only y is turned over.
    if (g_window) SDL_GetWindowSize(g_window, &width, &height);
    const Place place = PictureIn(width, height);
    const float scale = static_cast<float>(Gfx::ScreenWidth()) / static_cast<float>(std::max(place.width, 1));
    // y runs down in the window and up in the picture. For 1280 x 720 shown in 1600 x 1200 the
    // scale is 0.8, and (800, 600) becomes (640, 720 - 450 * 0.8) = (640, 360). Points on the bars
    // beside the picture fall outside its range and aren't clamped.
    return {(inWindow.x - static_cast<float>(place.x)) * scale,
            static_cast<float>(Gfx::ScreenHeight()) - (inWindow.y - static_cast<float>(place.y)) * scale};
}
