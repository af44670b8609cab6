/*
 * Checks what surrounds the truck, partly by rendering and partly by plain numbers. The picture
 * tests draw into an offscreen window, measure the brightness at a point of the world, switch one
 * effect off and measure the same point again. The remaining tests need no picture: they check the
 * mirror matrix, the shifted vanishing point, the free lanes beside generated scenery, the moving
 * background strips and the layers of loaded templates.
 */
#include <gtest/gtest.h>

#include "RaceView.h"
#include "engine/physics/Collider.h"
#include "engine/render/Material.h"
#include "engine/render/Window.h"
#include "engine/scene/Layers.h"
#include "game/presentation/GameCamera.h"
#include "game/presentation/ProjectedShadow.h"
#include "game/presentation/RealtimeReflection.h"
#include "game/presentation/Scenery.h"
#include "game/track/build/Roadside.h"

namespace {

// --- Pictures

class PictureTest : public testing::Test {
protected:
    // One window of 1280 x 720 serves the whole suite. It has to be open before a test draws or
    // reads the screen.
    static void SetUpTestSuite() { Window::OpenOffscreen(1280, 720); }
    static void TearDownTestSuite() { Window::Close(); }

    // Mean brightness, 0 to 255, around a point of the world.
    static float Brightness(RaceView& race, Vec3 at, const std::string& name) {
        const Texture& screen = *Gfx::Screen();
        // With PICTURES set to a folder, the measured pictures are also saved there, which helps
        // when a brightness check fails.
        if (const char* folder = std::getenv("PICTURES")) screen.SaveImage(std::string(folder) + "/" + name + ".png");
        const std::vector<Colour32> pixels = screen.ReadPixels();
        const Vec3 centre = race.Eye().WorldToScreen(at);
        float sum = 0;
        for (int y = -4; y < 4; ++y) {
            for (int x = -4; x < 4; ++x) {
                // Averages 8 x 8 pixels, hence the 64 below, so that a single grain of the
                // ground's texture doesn't decide the result. The point has to lie well inside the
                // picture, since at() throws for an index beyond the pixels.
                const int row = static_cast<int>(centre.y) + y, column = static_cast<int>(centre.x) + x;
                const Colour32& pixel = pixels.at(static_cast<size_t>(row * screen.Width() + column));
                sum += static_cast<float>(pixel.r + pixel.g + pixel.b) / 3;
            }
        }
        return sum / 64;
    }
};

TEST_F(PictureTest, TheGroundUnderTheTruckIsDarkerThanBesideIt) {
    RaceView race(
        R"({ "sections": [ { "surfaceType": "Sand", "hill": [[0,0,0], [300,0,0]] }, { "type": "FinishLine" } ] })",
        {40, 2.8f});
    race.m_gas = false;
    race.Drive(0.2);  // in the air, so that the camera sees beneath
    const float x = race.Truck().PlayerPosition();
    const float under = Brightness(race, {x, 0, -3.6f}, "Shadow");
    // Ground 4 m further on, at the same depth and in the same frame, serves as the yardstick.
    // That way the test doesn't depend on how bright the sand is.
    const float beside = Brightness(race, {x + 4, 0, -3.6f}, "Shadow");
    EXPECT_LT(under, 0.9f * beside);

    auto* shadow = race.GetWorld().Find<ProjectedShadow>();
    ASSERT_TRUE(shadow);
    shadow->SetEnabled(false);
    // The screen still holds the old picture until a frame is drawn without the shadow. The spot
    // must then come back to at least 95% of the brightness measured beside it before.
    race.Drive(0.02);
    EXPECT_GT(Brightness(race, {x, 0, -3.6f}, "NoShadow"), 0.95f * beside);
}

TEST_F(PictureTest, WaterMirrorsTheTruckAboveIt) {
    // The quality level is global, so the usual one is kept here and put back at the end for the
    // tests that follow.
    const int usual = Gfx::QualityLevel();
    Gfx::SetQualityLevel(2);  // weak devices do without
    RaceView race(R"({ "sections": [ { "surfaceType": "Sand", "hill": [[0,0,0], [20,0,0]] },
        { "surfaceType": "Sand", "waterPool": true, "waterPoolHeight": -0.4, "hill": [[0,0,0], [6,-2], [40,-2], [60,0,0]] },
        { "type": "FinishLine" } ] })",
                  {45, 1});
    race.m_gas = false;
    race.Drive(0.1);
    // Seen so flat, only the far wheels show themselves before the water ends.
    const Vec3 wheel = race.Truck().m_axles[1].m_wheelColliderLeft->Position();
    // The water lies at -0.4, and a height y is mirrored to 2 * -0.4 - y. A wheel at 0.5 would
    // appear at -1.3, and the added 0.3 moves the measured point up to -1.0.
    const Vec3 mirrored(wheel.x, 2 * -0.4f - wheel.y + 0.3f, wheel.z);
    const float with = Brightness(race, mirrored, "Mirror");
    auto* mirror = race.GetWorld().Find<RealtimeReflection>();
    ASSERT_TRUE(mirror);
    mirror->SetEnabled(false);
    // The reflection is handed over as a global texture, which is emptied as well, so that the
    // second picture can't show the last reflection.
    Globals::Set("_RealtimeReflectionTex", std::shared_ptr<Texture>());
    race.Drive(0.02);
    EXPECT_LT(with, 0.9f * Brightness(race, mirrored, "NoMirror"));
    Gfx::SetQualityLevel(usual);
}

// --- Maths of mirrors and lenses

TEST(RealtimeReflection, MirrorsInItsPlane) {
    // The plane is given as its normal and an offset, here y - 2 = 0. The point at height 5 lies 3
    // above it and so lands 3 below, at -1; x and z stay.
    const Mat4 mirror = RealtimeReflection::CalculateReflectionMatrix({0, 1, 0, -2});  // a pond at height 2
    const Vec3 mirrored(mirror * Vec4(3, 5, 7, 1));
    EXPECT_EQ(mirrored, Vec3(3, -1, 7));
}

TEST(OffsetVanishingPoint, MovesThePictureByParts) {
    World world;
    auto& camera = Object::Create("Camera").Add<Camera>();
    const Vec3 before = camera.WorldToViewport({1, 2, 10});
    // A shift of zero must leave the picture as it was. The 0.25 further down is a part of the
    // picture's width, not an angle or a distance in the world.
    OffsetVanishingPoint::SetVanishingPoint(camera, {0, 0});
    const Vec3 same = camera.WorldToViewport({1, 2, 10});
    EXPECT_NEAR(same.x, before.x, 1e-4f);
    EXPECT_NEAR(same.y, before.y, 1e-4f);
    OffsetVanishingPoint::SetVanishingPoint(camera, {0.25f, 0});
    EXPECT_NEAR(camera.WorldToViewport({1, 2, 10}).x, before.x + 0.25f, 1e-4f);
}

// --- Scenery

// Trucks up to 3 m high drive past it, and the far lane is the ghost's.
TEST(Roadside, LeavesTheLanesFree) {
    World world;
    std::vector<GroundColumn> ground;
    for (float x = 0; x <= 240; ++x) ground.push_back({.place = {x, 0}});
    // Goes through the enum's own members, so an environment added later is tested without a
    // change here.
    for (const auto& [name, number] : EnumTypeOf(EnvironmentType{}).Members()) {
        Roadside roadside;
        roadside.Load(static_cast<EnvironmentType>(number));
        Mesh mesh;
        roadside.Fill(mesh, ground, -10, Vec2(0));
        // 100 stands for nothing found and makes the second check fail for an environment without
        // scenery. Points at 3 m or higher are skipped, so high parts may reach over the lanes.
        Vec3 nearest(0, 0, 100);
        for (const Vec3& point : mesh.m_positions) {
            if (point.y < 3 && point.z < nearest.z) nearest = point;
        }
        EXPECT_GT(nearest.z, 5.6f) << name << ", x " << nearest.x;
        EXPECT_LT(nearest.z, 100) << name << " has none";
    }
}

TEST(ObjectTileManager, StripsLeapFrogWithTheCamera) {
    World world;
    Object& eye = Object::Create("Eye");
    eye.SetTag("MainCamera");
    eye.Add<Camera>();
    Object& background = Object::Create("Background");
    Object& tile = Object::Create("Strip", {.parent = &background});
    background.Add<ObjectTileManager>([&](ObjectTileManager& tiles) { tiles.m_tiles.emplace_back().m_tile = &tile; });
    // The manager has made a second strip by now, as the sibling after the first. The two share
    // the work of covering the background.
    Object& other = *background.Children()[1];
    const auto placesAt = [&](float x) {
        eye.SetPosition({x, 0, 0});
        world.Frame(0.02);
        return std::pair(tile.Position().x, other.Position().x);
    };
    EXPECT_EQ(placesAt(50), std::pair(0.0f, 100.0f));
    EXPECT_EQ(placesAt(100), std::pair(0.0f, 100.0f));  // exactly on the middle of one
    // The strips lie 100 apart, the first on even hundreds and the second on odd ones. Once the
    // camera is past the middle of the second at 100, the first jumps from 0 to 200; at -1 it is
    // the second that moves, to -100.
    EXPECT_EQ(placesAt(101), std::pair(200.0f, 100.0f));
    EXPECT_EQ(placesAt(1050), std::pair(1000.0f, 1100.0f));  // put far ahead: there in the same frame
    EXPECT_EQ(placesAt(-1), std::pair(0.0f, -100.0f));
}

TEST(TemplateLoader, PutsPartsOfTheOtherLaneOntoItsLayers) {
    World world;
    const auto part = ParseTemplate(R"(<object name="Part" layer="Player Near"> <BoxCollider size="1 1"/>
        <object name="Ground" layer="Hill Player"> <BoxCollider size="1 1"/> </object> </object>)",
                                    "Part.xml");
    Object& place = Object::Create("Place");
    auto& loader = place.Add<TemplateLoader>([&](TemplateLoader& made) {
        // The loader gets a bare pointer. The template stays owned by part, which lives until the
        // end of the test.
        made.m_templatesToLoad = {part.get()};
        made.m_switchToOpponentLayer = true;
    });
    ASSERT_TRUE(loader.IsLoaded());
    const Object& loaded = *loader.TemplateHolder()->Children()[0];
    EXPECT_EQ(LayerName(loaded.Layer()), "Opponent Near");
    // The nested object has a layer of its own, so the switch must go down the tree and translate
    // layer by layer rather than give everything the root's new one.
    EXPECT_EQ(LayerName(loaded.FindChild("Ground")->Layer()), "Hill Opponent");
}

}  // namespace
