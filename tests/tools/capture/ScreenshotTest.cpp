/*
 * Drives the capture keys through simulated input in a small offscreen window and checks what
 * comes of them: pictures on disk, the depth texture, hidden screens and slow motion. The fixture
 * makes the graphics service before it adds the keys, and runs one frame before a test begins.
 * Time moves on only by frames of a sixtieth of a second, so frame numbers, and with them the
 * picture names, can be foretold.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "engine/input/Input.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Material.h"
#include "engine/render/Model.h"
#include "engine/render/Texture.h"
#include "engine/render/Window.h"
#include "engine/scene/World.h"
#include "platform/TestPhone.h"
#include "tools/capture/Screenshot.h"
#include "ui/framework/VorlaScreenBase.h"

using testing::ElementsAre;
using testing::IsEmpty;
namespace fs = std::filesystem;

class PlainScreen : public VorlaScreenBase {};
COMPONENT(PlainScreen)

namespace {

struct SmallWindow {
    SmallWindow() { Window::OpenOffscreen(160, 90); }
    ~SmallWindow() {
        Window::Close();
        Gfx::SetScreenSize(1280, 720);  // as the next test expects it
    }
};

class ScreenshotTest : public testing::Test {
protected:
    ScreenshotTest() {
        m_world.Service<Graphics>();
        Screenshot::AddKeys();
        Frames(1);
    }
    void Frames(int count) {
        for (int i = 0; i < count; ++i) m_world.Frame(1 / 60.0);
    }
    // Holds the key for one frame and lets go for another, so a press moves the frame counter on
    // by two.
    void Press(Key key) {
        m_input.Press(key);
        Frames(1);
        m_input.Release(key);
        Frames(1);
    }
    std::vector<std::string> Pictures(const std::string& folder) const {  // once all are written
        std::vector<std::string> names;
        // The folder must exist, for the iterator throws otherwise. It gives no fixed order, hence
        // the sort below.
        for (const auto& file : fs::directory_iterator(m_phone.File("Captures/" + folder)))
            names.push_back(file.path().filename());
        std::ranges::sort(names);
        return names;
    }

    // The order counts: members go in reverse, so the world is gone before its window closes, and
    // the phone goes last.
    TestPhone m_phone;
    SmallWindow m_window;
    World m_world;
    Input& m_input = m_world.Service<Input>();
};

TEST_F(ScreenshotTest, OnePictureOrAFilmGoToTheNextFreeFolder) {
    // With these two names taken, the pictures have to go to ScreenshotFolder2.
    fs::create_directories(m_phone.File("Captures/ScreenshotFolder"));
    fs::create_directories(m_phone.File("Captures/ScreenshotFolder1"));
    Graphics& graphics = m_world.Service<Graphics>();
    while (m_world.Time().frame < 36) Frames(1);
    m_input.Press(Key::G);
    Frames(1);
    EXPECT_EQ(graphics.m_captureRate, 60);
    Frames(2);
    EXPECT_EQ(graphics.m_captureRate, 0);
    Press(Key::S);
    Press(Key::S);
    Frames(2);
    // Pictures lists what is on disk at that moment and waits for nothing, so the component is
    // destroyed first.
    DestroyNow(&m_world.Find<Screenshot>()->GetObject());

    EXPECT_THAT(Pictures("ScreenshotFolder2"), ElementsAre("0037 shot.png", "0040 shot.png", "0041 shot.png"));
    const auto picture = Texture::FromFile(m_phone.File("Captures/ScreenshotFolder2/0037 shot.png"));
    EXPECT_EQ(picture->Width(), 320);
    EXPECT_EQ(picture->Height(), 180);
    EXPECT_THAT(Pictures("ScreenshotFolder"), IsEmpty());
}

TEST_F(ScreenshotTest, ShadersSeeHowFarAwayThingsAre) {
    Camera& camera = Object::Create("Camera").Add<Camera>();
    camera.GetObject().SetTag("MainCamera");
    camera.m_far = 20;
    Object& car = Object::Create("Car");
    // The car stands at 10 of the camera's 20, so its depth is about 10 / 20 * 255 = 128, while a
    // pixel with nothing in it is 255.
    car.SetPosition({0, 0, 10});
    LoadResource<Model>("CrushCarTeal")->BuildInto(car);
    m_world.Find<Screenshot>()->renderDepthTexture = true;
    Frames(2);

    const auto* depth = std::get_if<std::shared_ptr<Texture>>(Globals::Find("_CameraDepthTexture"));
    ASSERT_TRUE(depth);
    const auto picture = Gfx::Target(160, 90);
    Gfx::Blit(**depth, picture.get());
    const std::vector<Colour32> pixels = picture->ReadPixels();
    EXPECT_EQ(pixels[0].r, 255);
    EXPECT_NEAR(std::ranges::min(pixels, {}, &Colour32::r).r, 120, 20);  // half way
}

TEST_F(ScreenshotTest, TheInterfaceHidesAndComesBack) {
    Object& popup = Object::Create("popup");
    popup.Add<PlainScreen>();
    popup.SetActive(false);
    Press(Key::H);
    EXPECT_EQ(popup.LocalScale(), Vec3(0));
    Press(Key::H);
    EXPECT_EQ(popup.LocalScale(), Vec3(1));
}

TEST_F(ScreenshotTest, SlowMotionComesAndGoesSmoothlyButAPausedRaceStaysPaused) {
    double slowest = 1, largestStep = 0;
    Press(Key::X);
    // 1200 frames are 20 seconds, in which the time scale has to fall and be back near 1.
    for (int i = 0; i < 1200; ++i) {
        const double before = m_world.TimeScale();
        Frames(1);
        slowest = std::min(slowest, m_world.TimeScale());
        largestStep = std::max(largestStep, std::abs(m_world.TimeScale() - before));
    }
    EXPECT_NEAR(slowest, 0.011, 0.001);
    EXPECT_LT(largestStep, 0.05);
    EXPECT_GT(m_world.TimeScale(), 0.99);
    m_world.SetTimeScale(0);
    Frames(10);
    EXPECT_EQ(m_world.TimeScale(), 0);
}

}  // namespace
