#pragma once

#include <memory>
#include <string>

#include "engine/render/Texture.h"

class Material;

// The drawing device: targets, full-screen copies, the screen's size, quality.
// All of it answers without a window too; then nothing is drawn.
class Gfx {
public:
    // A texture that can be drawn into; null when the format isn't supported.
    static std::shared_ptr<Texture> Target(int width, int height, TextureFormat format = TextureFormat::RGBA8,
                                           int depthBits = 16);
    static bool Supports(TextureFormat format);
    // From a pool. One that is released keeps its content until the frame's end,
    // because what is drawn later in the frame may still read it.
    static std::shared_ptr<Texture> Temp(int width, int height, TextureFormat format = TextureFormat::RGBA8,
                                         int depthBits = 0);
    static void Release(const std::shared_ptr<Texture>& temp);

    // Draws `from` over all of `to` through a pass of a material, which sees it as "_MainTex".
    // Null `to`: the target of the camera that is being drawn, else the screen.
    static void Blit(const Texture& from, Texture* to, const Material* material = nullptr, int pass = 0);
    static void Clear(Texture* target, const Colour& colour);
    static void Finish();  // waits until everything asked for is drawn; for measuring

    // The picture's size in pixels. It follows the window's, and is scaled to it meanwhile.
    static int ScreenWidth();
    static int ScreenHeight();
    static void SetScreenSize(int width, int height);
    static std::shared_ptr<Texture> Screen();  // what the last frame showed; for captures
    // Samples a pixel of the screen, 1 to 4: smooth edges. A window starts with 4 on a
    // graphics card and with 1 without one, where each sample costs as much as a pixel.
    static void SetSamples(int samples);
    static int Samples();

    struct Card {
        std::string name, maker, api;  // "llvmpipe (…)" where there is no card
    };
    static Card GetCard();  // empty without a window
    // No graphics card: Mesa's rasteriser draws. Whenever a picture is read that was drawn shortly before, it
    // finishes all that was asked for and lets seven cores idle, so spare it that in each frame.
    static bool IsSoftware();

    // 0 (weak phones: "Low" tiles and effects) to 2
    static int QualityLevel();
    static void SetQualityLevel(int level);

private:
    friend class Graphics;
    static std::shared_ptr<Texture> MakeScreen(int size);
    static void SetScreen(std::shared_ptr<Texture> screen);
    static void EndFrame();   // the pool takes back what was released
    static void KeepTemps();  // the pool forgets none from now on
};
