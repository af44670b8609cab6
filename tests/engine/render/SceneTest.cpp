/*
 * Draws whole scenes offscreen and judges them by the mean colour of small blocks, by the number
 * of draws or by what reaches the log. The order matters: the World comes first, then the window,
 * then the objects, and a frame has to run before a picture or a count can tell anything. One test
 * goes through the shader files instead and only asks whether each can be used.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/render/Beach.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"
#include "engine/scene/Template.h"

namespace {

TEST(Scene, ATruckOnTheBeach) {
    World world;
    Window::OpenOffscreen(1280, 720);
    Beach beach(world);
    const Picture picture = Picture::OfFrame(world, "beach");

    const Vec3 sky = picture.At(0.02f, 0.97f), sea = picture.At(0.55f, 0.6f), sand = picture.At(0.62f, 0.36f),
               truck = picture.At(0.437f, 0.488f);
    // The margins compare channels within one block of 2% by 2%, about 25 by 14 pixels, so a
    // slightly different tone from another driver still passes.
    EXPECT_GT(sky.b, sky.r + 60) << "the sky is blue";
    EXPECT_GT(sea.g, sea.r + 80) << "the sea is teal";
    EXPECT_GT(sand.r, sand.b + 60) << "the sand is yellow";
    EXPECT_GT(truck.r, truck.b + 90) << "the truck is red";

    const Vec3 below = picture.At(0.53f, 0.365f);
    EXPECT_LT(Picture::Brightness(below), 0.85f * Picture::Brightness(sand)) << "the truck casts a shadow";
}

// Whatever is missing shows in pink and is told in the log, and the rest is drawn.
TEST(Scene, MissingThingsShow) {
    World world;
    Window::OpenOffscreen(200, 100);
    std::vector<std::string> errors;
    // Has to listen before the template is read and cloned, as missing things may be reported at
    // any step from there to the drawing. All kinds but Info are kept.
    const LogListener listener([&](const LogLine& line) {
        if (line.kind != LogKind::Info) errors.push_back(line.text);
    });
    // The errors are wanted here, so they stay off the console until the picture is done. The
    // listener still gets them.
    SetLogConsole(false);
    const auto scene = ParseTemplate(R"(<object>
        <object name="Eye" tag="MainCamera" at="0 0 -5"><Camera fieldOfView="30" clear="Colour" background="#000000"/></object>
        <model file="NoSuchModel" at="-1.5 0 0"/>
        <model file="MicroTruckModel" node="NoSuchNode" at="0 0 0"/>
        <object name="NoShader" at="1.5 0 0"><MeshRenderer mesh="Crate"/></object>
    </object>)",
                                     "test.xml");
    Object& live = Clone(*scene);
    live.FindInTree("NoShader")->Find<MeshRenderer>()->SetSharedMaterial(std::make_shared<Material>("NoSuchShader"));
    const Picture picture = Picture::OfFrame(world, "missing");
    SetLogConsole(true);

    for (const float x : {0.22f, 0.5f, 0.78f}) {
        // The camera is 5 away with a view of 30 degrees, so half the height is 5 * tan 15 = 1.34
        // and half the width 2.68. Something at x = 1.5 then appears at 0.5 + 1.5 / 5.36 = 0.78.
        const Vec3 colour = picture.At(x, 0.55f);
        EXPECT_GT(colour.r, colour.g + 100) << "at " << x;
        EXPECT_GT(colour.b, colour.g + 50) << "at " << x;
    }
    for (const char* name : {"NoSuchModel", "NoSuchNode", "NoSuchShader"}) {
        EXPECT_TRUE(std::ranges::any_of(errors, [&](const std::string& error) {
            return error.find(name) != error.npos;
        })) << name;
    }
}

TEST(Shaders, AllCompile) {
    World world;
    Window::OpenOffscreen(200, 100);
    const std::string folder = AssetFolder() + "/shaders/";
    for (const std::string& file : AllAssetFiles(".shader")) {
        // Cuts off the folder in front and the 7 characters of ".shader" behind. Folders below it
        // stay in the name, as in "Hidden/...", which is how Shader::Find is asked for them.
        const std::string name = file.substr(folder.size(), file.size() - folder.size() - 7);
        const auto shader = Shader::Find(name);
        EXPECT_TRUE(shader && shader->IsSupported()) << name;
    }
}

// A long simulation runs without a window, and with drawing switched off in one.
TEST(Scene, DrawsNothingWhenSwitchedOff) {
    World world;
    Window::OpenOffscreen(200, 100);
    Beach beach(world);
    world.Service<Graphics>().m_isOn = false;
    world.Frame(0.02);
    EXPECT_EQ(world.Service<Graphics>().LastFrame().draws, 0);

    Camera& eye = *Camera::Main();
    eye.m_target = Gfx::Target(64, 32, TextureFormat::RGBA8, 16);
    // The switch holds back what World::Frame draws, but not a direct call to Render.
    eye.Render();
    EXPECT_GT(Picture(*eye.m_target).At(0.05f, 0.95f).b, 100) << "a picture that is asked for is drawn all the same";
    // Without a target of its own the camera draws to the screen again, which the last frame
    // needs.
    eye.m_target = nullptr;

    world.Service<Graphics>().m_isOn = true;
    world.Frame(0.02);
    EXPECT_GT(world.Service<Graphics>().LastFrame().draws, 0);
}

}  // namespace
