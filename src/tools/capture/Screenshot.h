#pragma once

#include <deque>
#include <future>
#include <string>

#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/scene/Component.h"

// For trailers: `./play --capture` adds keys to the game. G takes a picture, S one of each frame until
// it is pressed again, H hides the interface or shows it, X passes into slow motion and back.
// The pictures lie below `Captures` in the data folder, a new folder for each run. How large they are and more
// stands in `assets/services/Screenshot.xml`.
class Screenshot : public Component {
public:
    std::string folder = "ScreenshotFolder";
    int32_t frameRate = 60;  // of a film
    int32_t overSize = 2;    // times the window's size
    bool antiAliasing = false;
    bool renderDepthTexture = false;  // for shaders that ask for "_CameraDepthTexture": how far away things are
    float timeScaleMin = 0.01f;       // of slow motion
    float timeScaleSpeed = 0.2f;      // s
    bool capture = false, screenGrab = false;  // each frame; the next one
    FIELDS_AFTER(Component, folder, frameRate, overSize, antiAliasing, renderDepthTexture, timeScaleMin, timeScaleSpeed,
                 capture, screenGrab)

    static void AddKeys();  // to this world, for all scenes

    static constexpr int k_lateOrder = Camera::k_lateOrder + 1;  // after the camera, whose depth it draws
    void OnWake() override;
    void OnLateFrame() override;
    void OnDestroy() override { m_writing.clear(); }  // waits for the last ones
    void CheckFields() const override;

private:
    void ReadKeys();
    void DrawDepth();
    void ShowInterface(bool isShown);
    void TakePicture();
    void Write(const Graphics::Picture& picture, const std::string& path);
    void EaseTime();

    std::string realFolder;  // empty until the first picture
    bool m_hideUI = true;    // when H is pressed next
    bool slowMo = false;
    std::deque<std::future<void>> m_writing;
    Ref<Camera> m_depthCamera;
};
