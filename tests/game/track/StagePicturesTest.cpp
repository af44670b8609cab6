// Draws what lies behind the list of stages: with PICTURES=FOLDER it leaves LevelBackground_Tropical.png and its kin
// there, twice as large as they are needed. `mogrify -resize 50%` and `pngquant 256` make them ready for
// assets/pictures/stages. assets/screens/stages/farrider.xml lays the player's truck where this camera sees it.
#include <cmath>

#include "engine/render/Camera.h"
#include "game/presentation/BlurVorla.h"
#include "game/presentation/GameCamera.h"
#include "game/presentation/TouchLook.h"
#include "game/track/TrackRace.h"

namespace {

// The hill that the truck laid over them drives up, as in art/pictures.py; before it the way comes up from the left.
float Hill(float x) {
    constexpr float k_foot = -1.6f;
    if (x < k_foot) return Hill(k_foot) + (x - k_foot) * 0.16f;
    return 0.95f * std::sin((x - 2.4f) * 0.36f) + 0.28f * std::sin(x * 0.8f - 0.4f);
}

TEST(StagePictures, AreDrawn) {
    const char* folder = std::getenv("PICTURES");
    if (!folder) GTEST_SKIP();
    constexpr float k_start = 76, k_truck = 0.6f;  // m to the hill's origin; where on it the truck stands
    std::string hill;
    for (int x = -24; x <= 36; x += 2) {
        hill += (hill.empty() ? "[" : ",[") + std::to_string(x + 24) + "," +
                std::to_string(Hill(static_cast<float>(x)) - Hill(-24)) + "]";
    }
    for (const char* stage :
         {"Tropical", "TropicalSunset", "TropicalNight", "Canyon", "CanyonNight", "Snow", "SnowSunset", "SnowNight"}) {
        const std::string surface = std::string(stage).starts_with("Snow") ? "Snow" : "Sand";
        const auto section = [&](const std::string& ground, const std::string& more = {}) {
            return R"({ "surfaceType": ")" + surface + R"(", "hill": [)" + ground + "]" + more + " }, ";
        };
        TrackRace race(R"({ "environmentType": ")" + std::string(stage) + R"(", "sections": [ )" +
                           section("[0,0,0], [52,0,0]") +
                           section(hill, R"(, "coins": [[30.4,1.4,3], [32,1.8,3], [33.6,1.6,3]])") +
                           section("[0,0,0], [60,0,0]") + R"({ "type": "FinishLine" } ] })",
                       "Micro");
        Window::OpenOffscreen(3840, 2080);
        Object& eye = Game::GameCamera()->GetObject();
        for (int i = 0; i < 100; ++i) race.Step(false, false);
        eye.Find<TouchLook>()->SetEnabled(false);
        const Vec3 truck(k_start + k_truck, Hill(k_truck) - Hill(-24), -3.9f);  // on the near lane
        eye.SetPose(truck + Vec3(6.7f, 3.7f, -18.5f), LookRotation(Vec3(-3.4f, -3.05f, 18.5f), Vec3(0, 1, 0)));
        eye.Find<Camera>()->m_fieldOfView = 27.4f;
        eye.Find<Camera>()->ResetProjection();
        eye.Find<BlurVorla>()->SetEnabled(false);
        race.GetWorld().Service<Graphics>().m_isOn = true;
        for (int i = 0; i < 5; ++i) race.GetWorld().Frame(0.02);
        EXPECT_TRUE(Gfx::Screen()->SaveImage(std::string(folder) + "/LevelBackground_" + stage + ".png"));
    }
}

}  // namespace
