/*
 * Checks effects in two ways: by counting particles after a known number of frames, and by
 * comparing colours in drawn pictures. Each test makes its own World first and then builds its
 * scene in it, from a cloned template or from Beach. Time moves only through World::Frame, called
 * directly or by Picture::OfFrame, so counts follow from frames times seconds. The tests that look
 * at pictures open an offscreen window before they draw. Blur is a camera component for the last
 * test, which compares a picture from before it was added with one from after.
 */
#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/render/Beach.h"
#include "engine/render/Graphics.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/Picture.h"
#include "engine/render/TextRenderer.h"
#include "engine/render/TrailRenderer.h"
#include "engine/scene/Template.h"

namespace {

std::unique_ptr<Object> Read(const char* xml) { return ParseTemplate(xml, "test.xml"); }

TEST(Particles, LiveAndDieAsToldByTheirTemplate) {
    World world;
    const auto source = Read(R"(<object angles="-90 0 0">
        <ParticleSystem rate="100" duration="1" isLooping="false" lifetime="0.5" speed="2 4" spread="0" size="1 2"/>
        <object name="Child"><ParticleSystem rate="0" playsOnWake="false" isLooping="false" duration="0.1"> <bursts time="0" count="7"/> </ParticleSystem></object>
    </object>)");
    // The template itself is not played: the clone is the live object, and both systems below
    // belong to it.
    Object& object = Clone(*source);
    auto& system = *object.Find<ParticleSystem>();
    auto& child = *object.FindChild("Child")->Find<ParticleSystem>();
    EXPECT_TRUE(system.IsPlaying());
    EXPECT_FALSE(child.IsPlaying());

    // 40 frames of 0.02 s make 0.8 s. That is longer than a lifetime of 0.5 s, so births and
    // deaths balance at 100 * 0.5 = 50, and shorter than the duration of 1 s, so the system still
    // emits.
    for (int i = 0; i < 40; ++i) world.Frame(0.02);
    EXPECT_NEAR(system.Count(), 50, 3) << "a hundred a second, half a second each";
    for (const auto& particle : system.Particles()) {
        // With no spread the whole speed of 2 to 4 goes along the object's forward axis, which the
        // angles turn upwards. The hundredth on either side allows for rounding.
        EXPECT_GE(particle.velocity.y, 1.99f) << "the object looks up";
        EXPECT_LE(particle.velocity.y, 4.01f);
    }
    // This reaches 1.6 s. The last particle is born at about 1 s and dies at about 1.5 s, so none
    // is left.
    for (int i = 0; i < 40; ++i) world.Frame(0.02);
    EXPECT_EQ(system.Count(), 0);
    EXPECT_FALSE(system.IsPlaying()) << "its one round is over";

    // The child does not play on wake, so it can only have been started through its parent. Its
    // rate is 0, which leaves the burst of 7 as its one source.
    system.Play();
    world.Frame(0.02);
    EXPECT_EQ(child.Count(), 7) << "children play along";
    world.SetTimeScale(0);
    // Less than one frame of 0.02 s is left to this particle, so it ends as soon as the child's
    // time moves at all.
    child.Particles()[0].remaining = 0.001f;
    world.Frame(0.02);
    EXPECT_EQ(child.Count(), 7) << "a paused game holds them";
    // The time scale is still 0, so the child can only age by real time now.
    child.m_usesRealTime = true;
    world.Frame(0.02);
    EXPECT_EQ(child.Count(), 6) << "one was told to end";
    system.Clear();
    EXPECT_EQ(child.Count(), 0);
}

TEST(Scene, ParticlesTrailsAndLettersShow) {
    World world;
    Window::OpenOffscreen(1280, 720);
    Beach beach(world);
    const auto effects = Read(R"(<object>
        <object name="Dust" at="0 1 -4.6" angles="-20 -90 0">
            <ParticleSystem texture="EffectPuff" rate="30" lifetime="0.5 1" speed="2 3" size="0.3 0.7" colour="#FFE9C2" gravity="-0.1" sizeCurve="0,0.4 0.3,1 1,0.6"/>
        </object>
        <object name="Sparks" at="5 3.2 -4" angles="-90 0 0">
            <ParticleSystem texture="EffectSpark" isGlowing="true" rate="60" lifetime="0.6" speed="2 4" spread="60" size="0.2 0.4" gravity="1" colours="#FFD02E #F5391F00"/>
        </object>
        <object name="Word" at="2.6 4.3 -4"><TextRenderer text="WHEELIE!" size="0.6" colour="#FFD02E" outline="0.08"/></object>
        <object name="Star" at="-6 3 -4"><TrailRenderer time="1" width="0.5 0.1" colours="#FFD02E #FF6FA500"/></object>
    </object>)");
    Object& live = Clone(*effects);
    // 60 frames make 1.2 s, enough to fill a trail that lasts 1 s. The star meanwhile goes almost
    // once round an ellipse about (-3.5, 3), as turn ends at 5.9 of 6.28.
    for (int i = 0; i < 60; ++i) {
        const float turn = static_cast<float>(i) * 0.1f;
        live.FindChild("Star")->SetPosition({-3.5f + 2 * std::cos(turn), 3 + std::sin(turn), -4});
        world.Frame(0.02);
    }
    const Picture picture = Picture::OfFrame(world, "effects");
    // The block for the word also takes in sky between the letters, so the test below asks for
    // more red than blue and not for a pure yellow.
    const Vec3 word = picture.Mean(0.42f, 0.85f, 0.16f, 0.05f), dust = picture.At(0.25f, 0.5f);
    EXPECT_GT(word.r, word.b) << "yellow letters before a blue sky";
    EXPECT_GT(dust.r, 200) << "pale dust before a teal ghost";
}

struct Blur : Component, CameraHooks {
    Material m_material{"Hidden/FastBlurVorla"};
    bool HasEffect() const override { return true; }
    // Works at a quarter of the width and height, 320 by 180 for a window of 1280 by 720. Pass 0
    // shrinks the picture into half, passes 1 and 2 then take turns between the two textures, and
    // each round ends in half again. Pass 5 draws the full-size picture with the blurred one
    // beside it.
    bool OnEffect(const Texture& from, Texture* to) override {
        const auto half = Gfx::Temp(from.Width() / 4, from.Height() / 4),
                   other = Gfx::Temp(from.Width() / 4, from.Height() / 4);
        m_material.SetVector("_Parameter", {3, 0, 0, 0});
        Gfx::Blit(from, half.get(), &m_material, 0);
        for (int i = 0; i < 3; ++i) {
            Gfx::Blit(*half, other.get(), &m_material, 1);
            Gfx::Blit(*other, half.get(), &m_material, 2);
        }
        // The last Blit takes the sharp picture as its source, so the blurred one has to reach the
        // shader as a global, set before that call.
        Globals::Set("_FinalBlur", half);
        Gfx::Blit(from, to, &m_material, 5);
        Gfx::Release(half);
        Gfx::Release(other);
        return true;
    }
};
COMPONENT(Blur)

// The blur's last pass reads how far things are from the alpha that they left.
TEST(Scene, FarThingsBlurAndNearOnesStaySharp) {
    World world;
    Window::OpenOffscreen(1280, 720);
    Beach beach(world);
    Globals::Set("_BlurStart", 20.0f);
    Globals::Set("_BlurEnd", 40.0f);
    // Drawn before the camera gets its Blur, as the measure for both comparisons below.
    const Picture sharp = Picture::OfFrame(world, "sharp");
    beach.Eye().GetObject().Add<Blur>();
    const Picture blurred = Picture::OfFrame(world, "blurred");
    const auto edges = [](const Picture& picture, float x, float y) {  // how much neighbouring pixels differ
        float sum = 0;
        // Reads 61 pixels to the right of the start. Picture::Pixel does not check its range, so x
        // must leave that room: 0.46 * 1280 = 588, and 588 + 60 = 648 is still inside.
        for (int i = 0; i < 60; ++i) sum += glm::distance(picture.Pixel(x, y, i), picture.Pixel(x, y, i + 1));
        return sum;
    };
    EXPECT_LT(edges(blurred, 0.46f, 0.71f), 0.5f * edges(sharp, 0.46f, 0.71f)) << "the shore of the island";
    EXPECT_GT(edges(blurred, 0.31f, 0.34f), 0.9f * edges(sharp, 0.31f, 0.34f)) << "the wheel in front";
}

}  // namespace
