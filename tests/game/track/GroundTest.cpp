// Drives the physics of a truck over hills and looks at them.

#include "engine/physics/TestTruck.h"
#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Model.h"
#include "engine/render/Window.h"
#include "game/track/TestStage.h"

namespace {

// Each hill starts again at an x of 0, so the way is 100 + 80 + 90 + 90 + 90 = 450 long.
constexpr const char* k_hills = R"({ "addNoise": true, "sections": [
    { "hill": [[0,0],[35,6],[70,-3],[100,2]], "surfaceType": "Sand" },
    { "hill": [[0,0],[30,5],[80,2]], "surfaceType": "Tarmac" },
    { "hill": [[0,0],[35,-6],[90,3]], "surfaceType": "Mud" },
    { "hill": [[0,0],[35,5],[90,3]], "surfaceType": "Ice" },
    { "hill": [[0,0],[35,5],[90,3]], "surfaceType": "Snow" },
    { "type": "FinishLine" } ] })";

// Holds the gas down until the truck has passed the end of the stage. With PICTURES set in the
// environment it also saves an image for each simulated second into that folder; otherwise the
// camera stays null and nothing is drawn.
void Drive(const std::string& json, const std::string& name) {
    const char* folder = std::getenv("PICTURES");
    if (folder) Window::OpenOffscreen(1280, 720);
    TestStage stage(json);
    Level& level = stage.GetLevel();
    TestDriver& driver = *MakeTestTruck({-5, k_spawnHeight}).Find<TestDriver>();
    Camera* camera = nullptr;
    if (folder) {
        Object& eye = Object::Create("Camera");
        eye.SetTag("MainCamera");
        camera = &eye.Add<Camera>([](Camera& made) { made.m_fieldOfView = 27; });
        LoadResource<Model>("MicroTruckModel")->BuildInto(driver.m_near->GetObject());
    }

    driver.m_gas = true;
    int frames = 0;
    // 3600 frames of 1/60 s give the truck a minute. The position is read before the frame moves
    // the truck, so the condition sees where it stood a frame ago.
    for (; frames < 60 * 60 && level.m_playerPosition < level.GetLevelDistance(); ++frames) {
        level.m_playerPosition = driver.m_near->Position().x;
        if (camera && frames % 60 == 0) {
            const Vec2 at = driver.m_near->Position();
            camera->GetObject().SetPosition({at.x + 3, at.y + 3.5f, -19.9f});
            camera->GetObject().LookAt({at.x, at.y + 1.45f, -3.9f});
        }
        // Draws just the frames that get saved. The camera is placed before Frame and the image
        // saved after it under the same condition, so all three must change together.
        stage.GetWorld().Service<Graphics>().m_isOn = camera && frames % 60 == 0;
        stage.GetWorld().Frame(1.0 / 60);
        if (camera && frames % 60 == 0) {
            // Counting from 100 keeps three digits, so the pictures sort in order: frame 120 gives
            // hills102.png.
            Gfx::Screen()->SaveImage(std::string(folder) + "/" + name + std::to_string(100 + frames / 60) + ".png");
        }
    }
    EXPECT_GT(level.m_playerPosition, level.GetLevelDistance()) << "after " << frames / 60 << " s";
}

}  // namespace

TEST(Ground, CarriesATruckFromStartToFinish) { Drive(k_hills, "hills"); }
