#pragma once

#include <string>

#include "engine/base/Maths.h"

struct WindowOptions {
    std::string title = "Hold On, Zest!";
    int width = 1280, height = 720;
    bool isVisible = true;  // false draws offscreen and needs no display
    bool isFullScreen = false;
};

// The one window with its drawing context. Without it the game runs all the
// same and draws nothing, which is how long simulations are tested.
class Window {
public:
    static void Open(const WindowOptions& options = {});  // once; throws std::runtime_error when there can be none
    static void Close();                                  // at the end: textures and meshes don't outlive it
    static bool IsOpen();
    // Opens one offscreen if none is open yet; for tests and tools.
    static void OpenOffscreen(int width, int height);

    static void Present();  // shows the screen's picture
    // Pixels of the picture that would fill the window: all that it has, or fewer in the same
    // shape where drawing them takes too long. Offscreen the picture keeps the size it was given.
    static Vec2 FittingPicture();
    // How many times the display is refreshed for each picture; 0: pictures don't wait for it.
    static int VerticalSync();
    static void SetVerticalSync(int refreshes);
    // From window coordinates (y down, as the mouse reports them) to the picture's pixels (y up).
    static Vec2 ToScreen(Vec2 inWindow);

private:
    friend class PixelReader;
    // A second context, with the same textures, for a thread that enters it.
    static bool OpenBeside();  // false: there can be none
    static void EnterBeside();
    static void LeaveBeside();
};
