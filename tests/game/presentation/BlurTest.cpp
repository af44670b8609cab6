/*
 * Draws small scenes into an offscreen window and measures the blur, the focus range and the
 * lights in the result. The fixture puts one camera with the blur component at the origin, looking
 * along z, and tests add walls and lights in front of it, run a frame and read back pixels, shader
 * globals or the number of cameras drawn. The window is shared by the whole suite, while the
 * quality level is changed for each test and put back after it.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "RaceView.h"
#include "engine/render/Graphics.h"
#include "engine/render/Material.h"
#include "engine/render/Renderer.h"
#include "engine/render/Window.h"
#include "engine/scene/Layers.h"
#include "game/presentation/BlurVorla.h"
#include "game/presentation/BokehController.h"
#include "game/presentation/GameCamera.h"

namespace {

// The value must have been set already and be a float, as neither a missing name nor another type
// is caught here.
float Global(const char* name) { return std::get<float>(*Globals::Find(name)); }

// A camera with a blur and a white wall, 100 m away on the layer of the far country.
class BlurTest : public testing::Test {
protected:
    static void SetUpTestSuite() { Window::OpenOffscreen(640, 640); }
    static void TearDownTestSuite() {
        Window::Close();
        Gfx::SetScreenSize(1280, 720);  // the size stays, and others count on it
    }

    BlurTest() {
        Gfx::SetQualityLevel(2);
        Object& eye = Object::Create("Eye");
        eye.SetTag("MainCamera");
        m_camera = &eye.Add<Camera>([](Camera& camera) { camera.m_fieldOfView = 40; });
        m_blur = &eye.Add<BlurVorla>([](BlurVorla& blur) {
            blur.m_blurAlwaysMask = {LayerBit(LayerNumber("Far Country"))};
            blur.m_bokehMaterial = std::make_shared<Material>("Bokeh");
        });
    }
    ~BlurTest() override { Gfx::SetQualityLevel(m_usualQuality); }

    // The wall runs from x to x + width and is 400 m high. The camera sees only about 36 m up and
    // down at this distance, so nothing but the side edges can show in the picture.
    static void MakeWall(const char* layer, float x, float width) {
        Object& wall = Put("Wall", {x, 0, 100});
        wall.SetLayer(LayerNumber(layer));
        wall.Add<MeshRenderer>([width](MeshRenderer& renderer) {
            auto mesh = std::make_shared<Mesh>();
            mesh->m_positions = {{0, 200, 0}, {width, 200, 0}, {0, -200, 0}, {width, -200, 0}};
            mesh->m_colours.assign(4, {1, 1, 1, 1});
            // Each corner reads the same point of the texture, so the wall is evenly bright and
            // its only contrast is at its edges.
            mesh->m_uvs.assign(4, {0.5f, 0.5f});
            mesh->m_indices = {0, 1, 2, 2, 1, 3};
            mesh->Changed();
            renderer.SetMesh(mesh);
            renderer.SetSharedMaterial(std::make_shared<Material>("Bokeh"));  // bare colours, laid over the sky
        });
    }
    // The greatest leap of brightness between neighbours in the middle row, 0 to 255.
    static int SharpestEdge() {
        const Texture& screen = *Gfx::Screen();
        const std::vector<Colour32> pixels = screen.ReadPixels();
        const auto row = pixels.begin() + screen.Width() * (screen.Height() / 2);
        int sharpest = 0;
        for (int x = 1; x < screen.Width(); ++x) sharpest = std::max(sharpest, std::abs(row[x].r - row[x - 1].r));
        return sharpest;
    }
    // The pixel of the middle row at which it gets brighter than halfway.
    static int EdgeAt() {
        const Texture& screen = *Gfx::Screen();
        const std::vector<Colour32> pixels = screen.ReadPixels();
        const auto row = pixels.begin() + screen.Width() * (screen.Height() / 2), end = row + screen.Width();
        // Halfway is taken between the two ends of the row, so the wall has to reach the right
        // side of the picture and leave the left side free. If no pixel is brighter, the width is
        // returned.
        const int middle = (row->r + (end - 1)->r) / 2;
        return static_cast<int>(std::find_if(row, end, [&](Colour32 pixel) { return pixel.r > middle; }) - row);
    }
    static BokehController& MakeLight(Vec3 at) { return Put("Light", at).Add<BokehController>(); }
    static Object& Put(const char* name, Vec3 at) {
        Object& made = Object::Create(name);
        made.SetPosition(at);
        return made;
    }

    // Read before the constructor's body sets level 2, because member initialisers run first; the
    // destructor puts it back.
    const int m_usualQuality = Gfx::QualityLevel();
    World m_world;
    Ref<Camera> m_camera;
    Ref<BlurVorla> m_blur;
};

// The same wall is measured with and without the blur, so the check doesn't depend on the
// brightness of the sky. The second wall stands on another layer and must keep a sharp edge while
// the blur is on.
TEST_F(BlurTest, OnlyTheFarCountryIsSoft) {
    MakeWall("Far Country", 0, 20);
    m_world.Frame(0.02);
    const int far = SharpestEdge();
    m_blur->SetEnabled(false);
    m_world.Frame(0.02);
    const int without = SharpestEdge();
    EXPECT_GT(without, 20) << "the wall is still there, and sharp";
    EXPECT_LT(far, without / 3);

    m_blur->SetEnabled(true);
    MakeWall("Default", -30, 10);
    m_world.Frame(0.02);
    EXPECT_GT(SharpestEdge(), without / 2);
}

// One picture of the country serves several frames where there is no graphics card.
TEST_F(BlurTest, TheCountryKeepsUpWithTheCamera) {
    MakeWall("Far Country", 0, 200);
    m_world.Frame(0.02);
    const int before = EdgeAt();
    // On 640 pixels, 0.2 degrees move the edge by about 3 pixels and 8 degrees by about 124, so
    // both a tiny and a large turn are tried.
    for (const float degrees : {0.2f, 8.0f}) {
        m_camera->GetObject().SetAngles({0, degrees, 0});
        m_world.Frame(0.02);
        const int kept = EdgeAt();
        // Switching the blur off and on forces a fresh picture, which the kept one must match to
        // the pixel beside it.
        m_blur->SetEnabled(false);
        m_blur->SetEnabled(true);
        m_world.Frame(0.02);
        EXPECT_NEAR(kept, EdgeAt(), 1) << degrees;
        EXPECT_LT(kept, before - 1) << degrees;
    }
}

TEST_F(BlurTest, BlursByDepthToo) {
    MakeWall("Far Country", 0, 20);
    // Without the separate pass the blur goes by depth alone, and no second camera may be made for
    // it.
    m_blur->m_renderSeparatePass = false;
    m_world.Frame(0.02);
    const int blurred = SharpestEdge();
    EXPECT_FALSE(m_world.FindObject("BlurSeparatePassCamera"));
    m_blur->SetEnabled(false);
    m_world.Frame(0.02);
    EXPECT_LT(blurred, SharpestEdge() / 2);
}

struct Focus {
    const char* name;
    float ahead, fadeOut;  // m
    float start, end;
};
class FocusTest : public BlurTest, public testing::WithParamInterface<Focus> {};
TEST_P(FocusTest, LiesBetweenTheClipPlanes) {
    // The focus lies 5 m to the side and 5 m up, which must not count: only the depth along the
    // view does, 40 rather than 40.6. Behind the camera the focus counts as depth 0, so the blur
    // starts at the near plane, 0.3, and ends at 0 + 10. In FarAway the end, 900 + 500, is held at
    // the far plane, 1000.
    m_blur->m_focusTransform = &Put("Sharp", {5, 5, GetParam().ahead});
    m_blur->m_focusFadeOutDistance = GetParam().fadeOut;
    m_world.Frame(0.02);
    EXPECT_FLOAT_EQ(Global("_BlurStart"), GetParam().start);
    EXPECT_FLOAT_EQ(Global("_BlurEnd"), GetParam().end);
}
INSTANTIATE_TEST_SUITE_P(Blur, FocusTest,
                         testing::Values(Focus{"Ahead", 40, 10, 40, 50}, Focus{"Behind", -40, 10, 0.3f, 10},
                                         Focus{"FarAway", 900, 500, 900, 1000}),
                         [](const auto& row) { return row.param.name; });

TEST_F(BlurTest, ARaceThatIsHiddenCostsNothing) {
    GameCamera& game = m_camera->GetObject().Add<GameCamera>();
    m_world.Frame(0.02);
    Graphics& graphics = m_world.Service<Graphics>();
    // The camera itself and the one for the far country. Hiding the race has to stop both, and
    // showing it has to bring both back.
    EXPECT_EQ(graphics.LastFrame().cameras, 2);
    game.DisableCamera();
    m_world.Frame(0.02);
    EXPECT_EQ(graphics.LastFrame().cameras, 0);
    game.EnableCamera();
    m_world.Frame(0.02);
    EXPECT_EQ(graphics.LastFrame().cameras, 2);
}

TEST_F(BlurTest, LightsGrowWithTheDistanceAndGoAtTheEdge) {
    BokehController& near = MakeLight({0, 0, 10});
    BokehController& far = MakeLight({0, 0, 90});
    // Half the view is 100 tan 20° wide; half of the end size of 50 pixels may stick out of 640.
    const float edge = 36.4f * (1 + 25.0f / 320);
    BokehController& inside = MakeLight({edge - 0.2f, 0, 100});
    BokehController& outside = MakeLight({edge + 0.2f, 0, 100});
    m_world.Frame(0.02);
    // The width in pixels, from the first two corners of the light's mesh as the camera sees them.
    const auto width = [&](const BokehController& light) {
        const auto screenX = [&](size_t i) {
            return m_camera->WorldToScreen(light.BokehObject()->PointToWorld(light.BokehMesh().m_positions[i])).x;
        };
        return screenX(1) - screenX(0);
    };
    // The size grows evenly up to 50 pixels at 55 m, so at 10 m it is about 9.1, and at 90 m it
    // stays at 50.
    EXPECT_NEAR(width(near), 50 * 10 / 55.0f, 0.1f);
    EXPECT_NEAR(width(far), 50, 0.1f);
    EXPECT_TRUE(inside.BokehObject()->IsActive());
    EXPECT_FALSE(outside.BokehObject()->IsActive());

    // A light that is destroyed must not take the others with it in the next frame.
    DestroyNow(&near.GetObject());  // a strip of scenery that went with its stage
    m_world.Frame(0.02);
    EXPECT_TRUE(far.BokehObject()->IsActive());
}

TEST_F(BlurTest, WeakPhonesHaveNoLights) {
    // The level is lowered before the light is made, as the light switches its object off right
    // then, without a frame.
    Gfx::SetQualityLevel(1);
    EXPECT_FALSE(MakeLight({0, 0, 10}).GetObject().IsActive());
}

}  // namespace
