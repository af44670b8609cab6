/*
 * Draws a sheet of widgets in two states and then a sign standing in the world, and saves a
 * picture of each. The pictures are for people to look at; the checks are few. The sign must be
 * hit by a ray at the pixel where the camera shows it, and the colours in the last picture must
 * show that a mask cuts what is outside it.
 */
#include "engine/render/Camera.h"
#include "engine/render/Picture.h"
#include "engine/scene/Template.h"
#include "engine/ui/ScreenDriver.h"

namespace {

std::unique_ptr<Object> LoadFixture(const std::string& name) {
    const std::string file = AssetFolder() + "/../tests/engine/ui/" + name;
    return ParseTemplate(ReadText(file), file);
}

TEST(Widgets, Sheet) {
    World world;
    ScreenDriver player(world);
    const auto sheet = LoadFixture("Widgets.xml");
    Object& screen = Clone(*sheet);
    // The finger is never released, so the widget is still held down when the picture is drawn.
    player.Hold("pressed");
    player.PictureIn("widgets-1", {1280, 720});
    screen.FindInTree("first")->SetActive(false);
    screen.FindInTree("second")->SetActive(true);
    player.PictureIn("widgets-2", {1280, 720});

    screen.SetActive(false);
    Object& camera = Object::Create("Camera");
    camera.SetTag("MainCamera");
    camera.SetPosition({0, 0, -10});
    camera.Add<Camera>();
    // At a scale of 0.02 the canvas of 300 by 200 units is 6 by 4 units large in the world. It is
    // turned, so the points checked below have to go through the camera.
    Object& sign =
        Clone(*ParseTemplate("<canvas mode='World' at='300 200' scale='0.02 0.02 0.02' angles='0 30 0'>"
                             "<use part='lime' name='onSign' at='c 0 0 260 92' text='In the world'/>"
                             "<mask name='window' at='b 0 0 60 40'><image at='400 40' color='coral'/></mask></canvas>",
                             "sign.xml"));
    sign.SetPosition({2, 1, 0});
    player.PictureIn("widgets-3", {1280, 720});
    const Vec3 pixel = Camera::Main()->WorldToScreen(sign.FindInTree("onSign")->Position());
    EXPECT_EQ(EventSystem::Raycast(Vec2(pixel)).object->Name(), "onSign");

    // Reads back what the last PictureIn has drawn, so nothing may be drawn in between.
    const Picture picture(*Gfx::Screen());
    const auto rednessAt = [&](Vec3 inWindow) {
        const Vec3 at = Camera::Main()->WorldToScreen(sign.FindInTree("window")->PointToWorld(inWindow));
        const Vec3 colour = picture.At(at.x / 1280, at.y / 720);
        return colour.r - colour.b;
    };
    EXPECT_GT(rednessAt({0, 20, 0}), 100) << "a mask shows what is in it";
    // The window is 60 wide and the image in it 400. At 90 from the middle the image would still
    // be there if the mask didn't cut it off.
    EXPECT_LT(rednessAt({90, 20, 0}), 0) << "and cuts what is beside it";
}

}  // namespace
