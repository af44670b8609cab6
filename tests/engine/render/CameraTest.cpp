/*
 * Tests cameras from the arithmetic of places and pixels to finished pictures. The first tests
 * need no window; the others open one offscreen, run frames and then read pixels or the counts of
 * the graphics service. Objects are created without naming a world, so each test makes its World
 * before its first object. Callbacks and overlays refer to local variables and are taken off the
 * graphics service again before the test ends.
 */
#include <gtest/gtest.h>

#include <glm/geometric.hpp>
#include <glm/gtc/matrix_transform.hpp>

#include "engine/render/Beach.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"

namespace {

Camera& MakeCamera(Vec3 at, const std::string& tag = {}) {
    Object& object = Object::Create("Camera");
    object.SetTag(tag);
    object.SetPosition(at);
    return object.Add<Camera>();
}

// All of this works without a window.
TEST(Camera, TurnsPlacesIntoPixelsAndBack) {
    World world;
    Gfx::SetScreenSize(1280, 720);
    Camera& camera = MakeCamera({3, 2, -10});
    camera.m_fieldOfView = 60;
    struct Case {
        const char* what;
        Vec3 world, viewport;
        bool isSeen;
    };
    // tan(30 degrees) * 10 = 5.77 m, since the field of view of 60 is split by the middle.
    const float top = std::tan(30 * k_radians) * 10;  // half the height of what it sees 10 m ahead
    // A viewport place runs from 0 to 1 across the picture, and its z is the distance ahead. For
    // the third case 0.8 half heights are 0.8 * 9 / 16 = 0.45 half widths, so x is 0.5 + 0.225 =
    // 0.725.
    for (const Case& c : {Case{"straight ahead", {3, 2, 0}, {0.5f, 0.5f, 10}, true},
                          {"just above the upper edge", {3, 2 + top * 1.0001f, 0}, {0.5f, 1, 10}, false},
                          {"to the right", {3 + top * 0.8f, 2, 0}, {0.5f + 0.4f * 9 / 16, 0.5f, 10}, true},
                          {"behind", {3, 2, -20}, {0.5f, 0.5f, -10}, false}}) {
        const Vec3 seen = camera.WorldToViewport(c.world);
        EXPECT_LT(glm::distance(seen, c.viewport), 1e-3f) << c.what;
        EXPECT_EQ(camera.Sees(c.world), c.isSeen) << c.what;
        if (seen.z > 0) {
            EXPECT_LT(glm::distance(camera.ScreenToWorld(camera.WorldToScreen(c.world)), c.world), 1e-3f) << c.what;
        }
    }
    camera.m_isOrthographic = true;
    EXPECT_LT(glm::distance(camera.ScreenToWorld(camera.WorldToScreen({4, 5, 6})), Vec3(4, 5, 6)), 1e-3f);
}

TEST(Camera, TheMainOneIsTheFirstRunningWithItsTag) {
    World world;
    // The lowest depth of the three, but without the tag, so it must not be chosen.
    MakeCamera({}, "").m_depth = -5;
    Camera& late = MakeCamera({}, "MainCamera");
    late.m_depth = 2;
    // Made later than the other tagged camera but drawn earlier, so depth decides and not age.
    Camera& first = MakeCamera({}, "MainCamera");
    EXPECT_EQ(Camera::Main(), &first);
    first.SetEnabled(false);
    EXPECT_EQ(Camera::Main(), &late);
    // A camera that is switched off isn't counted.
    EXPECT_EQ(Camera::All().size(), 2u);

    late.GetObject().SetPosition({0, 0, 0});
    world.Frame(0.02);
    late.GetObject().SetPosition({0.1f, 0, 0});
    world.Frame(0.02);
    // 0.1 m in a frame of 0.02 s. The frame before it fixes the place to measure from.
    EXPECT_NEAR(late.Velocity().x, 5, 0.01f);
}

// The water's mirror: a camera that draws inside another one's drawing, with a
// mirrored view and therefore with faces turned round.
TEST(Camera, AMirrorDrawsInsideTheMainCamera) {
    World world;
    Window::OpenOffscreen(640, 360);
    Beach beach(world);
    Camera& mirror = MakeCamera({});
    // It would otherwise be drawn on its own as well; here it draws just when the callback says
    // so.
    mirror.SetEnabled(false);
    mirror.m_clear = CameraClear::Colour;
    mirror.m_target = Gfx::Target(640, 360, TextureFormat::RGBA8, 24);
    auto& graphics = world.Service<Graphics>();
    const int token = graphics.OnPreRender([&](Camera& camera) {
        // Also keeps the mirror's own drawing from starting another mirror.
        if (&camera != &beach.Eye()) return;
        const Mat4 upsideDown = glm::scale(Mat4(1), {1, -1, 1});  // in the plane y = 0
        // The flip stands on the right, so it acts on the world before the view does.
        mirror.SetToCamera(camera.ToCamera() * upsideDown);
        mirror.SetProjection(camera.Projection());
        // Flipping one axis turns the winding of each triangle round. Set for the mirror alone and
        // taken back before the main camera goes on drawing.
        graphics.m_areFacesInverted = true;
        mirror.Render();
        graphics.m_areFacesInverted = false;
    });
    const Picture picture = Picture::OfFrame(world, "mirrored");
    graphics.RemovePreRender(token);
    if (const char* folder = std::getenv("PICTURES")) mirror.m_target->SaveImage(std::string(folder) + "/mirror.png");
    EXPECT_GT(picture.At(0.437f, 0.488f).r, 150) << "the main picture isn't harmed";

    // Where the mirrored truck's red side must be.
    Vec3 door = beach.Truck().PointToWorld({-0.3f, -0.05f, -0.6f});
    // The mirror shows a point where the main camera would see its reflection, so the reflected
    // place is projected with the main camera.
    door.y = -door.y;
    const Vec3 place = beach.Eye().WorldToViewport(door);
    const Vec3 seen = Picture(*mirror.m_target).At(place.x, place.y);
    EXPECT_GT(seen.r, seen.b + 60) << seen.r << " " << seen.g << " " << seen.b;
}

TEST(Camera, ARunThatIsNotWatchedDrawsASingleFrameWhenAsked) {
    Window::OpenOffscreen(200, 100);
    World world;
    Graphics& graphics = world.Service<Graphics>();
    graphics.m_isOn = false;
    for (int i = 0; i < 2; ++i) graphics.DrawNextFrame();  // two clients want a picture at once
    for (int i = 0; i < 3; ++i) world.Frame(0.1);
    // Requests don't add up: two of them and three frames still give one picture.
    EXPECT_EQ(graphics.FrameNumber(), 1);
    EXPECT_FALSE(graphics.m_isOn);
}

TEST(Camera, DrawsItsLayersIntoItsPartOfTheTarget) {
    World world;
    Window::OpenOffscreen(400, 200);
    // A copy, so that clearing the colours doesn't change the mesh that others share.
    const auto mesh = std::make_shared<Mesh>(*MissingMesh());
    mesh->m_colours.clear();
    for (const int layer : {3, 4}) {
        Object& box = Object::Create("Box");
        box.SetLayer(layer);
        box.Add<MeshRenderer>([&](MeshRenderer& renderer) {
            renderer.SetMesh(mesh);
            auto material = std::make_shared<Material>("Sticker");
            material->SetColour("_Color", layer == 3 ? Colour{0, 1, 0, 1} : Colour{0, 0, 1, 1});
            renderer.SetSharedMaterial(material);
        });
        Camera& camera = MakeCamera({0, 0, -1.2f});
        // Both boxes stand in the same place and both cameras too, so the layer alone decides
        // which box is seen.
        camera.m_layers = {LayerBit(layer)};
        camera.m_clear = CameraClear::Colour;  // its own part, or the second would wipe out the first
        // The left half for layer 3, the right half for layer 4.
        camera.m_viewport = {layer == 3 ? 0.0f : 0.5f, 0, 0.5f, 1};
    }
    const Picture picture = Picture::OfFrame(world, "layers");
    EXPECT_LT(glm::distance(picture.At(0.25f, 0.5f), Vec3(0, 255, 0)), 6);
    EXPECT_LT(glm::distance(picture.At(0.75f, 0.5f), Vec3(0, 0, 255)), 6);
}

// What a camera drew into a clear texture lies over a screen without a rim: white on white shows nothing.
TEST(Camera, APreviewBeforeAScreenHasCleanEdges) {
    struct Page : Overlay {
        const Texture* preview = nullptr;
        int OverlayOrder() const override { return 0; }
        void DrawOverlay(Pen& pen) override {
            pen.Quad({0, 0}, {200, 200}, {255, 255, 255, 255});
            // Drawn after the white and over it, so a pixel at the square's edge that is too dark
            // shows up.
            pen.Quad({0, 0}, {200, 200}, {}, {.texture = preview});
        }
    } page;
    World world;
    Window::OpenOffscreen(200, 200);
    Gfx::SetSamples(4);
    Camera& camera = MakeCamera({0, 0, -3});
    camera.m_clear = CameraClear::Colour;
    camera.m_target = Gfx::Target(200, 200);
    camera.m_target->SmoothEdges();
    Object& square = Object::Create("Square");
    // Tilted so that its edges cut through pixels and leave some of them partly covered.
    square.SetAngles({0, 0, 20});
    square.Add<MeshRenderer>([&](MeshRenderer& renderer) {
        const auto mesh = std::make_shared<Mesh>(*MissingMesh());
        mesh->m_colours.clear();
        renderer.SetMesh(mesh);
        renderer.SetSharedMaterial(std::make_shared<Material>("Sticker"));
    });
    page.preview = camera.m_target.get();
    auto& graphics = world.Service<Graphics>();
    graphics.Add(page);
    const Picture picture = Picture::OfFrame(world, "preview");
    graphics.Remove(page);
    // The setting belongs to Gfx and not to the world, so it is put back for the tests that
    // follow.
    Gfx::SetSamples(1);
    int darkest = 255;
    for (int i = 0; i < 199; ++i) darkest = std::min(darkest, static_cast<int>(picture.Pixel(0, 0.4f, i).g));
    EXPECT_GE(darkest, 250);
    // The centre pixel, row 100 and column 100. An empty preview would pass the test above too, as
    // white is all there would be.
    EXPECT_EQ(camera.m_target->ReadPixels()[100 * 200 + 100].a, 255) << "the square is there";
}

TEST(Batching, EqualThingsAreDrawnTogether) {
    World world;
    Window::OpenOffscreen(400, 200);
    MakeCamera({0, 0, -30});
    const auto crate = FindMesh("Crate");
    for (int i = 0; i < 500; ++i) {
        Object& object = Object::Create("Crate");
        // 25 columns from -12 to 12 and 20 rows from -10 to 9, all in one plane before the camera.
        object.SetPosition({static_cast<float>(i % 25) - 12, static_cast<float>(i / 25) - 10, 0});
        object.Add<MeshRenderer>([&](MeshRenderer& renderer) { renderer.SetMesh(crate); });
    }
    Object& hidden = Object::Create("Crate");
    hidden.SetPosition({0, 0, -60});  // behind the camera
    auto& behind = hidden.Add<MeshRenderer>([&](MeshRenderer& renderer) { renderer.SetMesh(crate); });
    world.Frame(0.02);  // shaders are finished
    world.Frame(0.02);
    // The crate behind the camera is left out of the count, or it would be 501.
    EXPECT_EQ(world.Service<Graphics>().LastFrame().things, 500);
    EXPECT_LE(world.Service<Graphics>().LastFrame().draws, 3);
    EXPECT_FALSE(behind.IsVisible());
}

}  // namespace
