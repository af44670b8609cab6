/*
 * Checks the top-down picture of shades that Graphics::FillOutlines writes, one byte per pixel.
 * The fixture sets up a world and a camera that looks straight down; tests put meshes on the
 * ground with Put, then call Seen for a square picture of a chosen side. Lower values are darker,
 * and 255 stays where nothing stands.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Renderer.h"
#include "engine/scene/World.h"

namespace {

// Opaque things count as 0 and ghosts as 140.
constexpr std::array k_shades{Graphics::Shade{"Opaque", 0}, Graphics::Shade{"Ghost", 140}};

// A camera in the sky that sees 4 m by 4 m of what is put below it.
class Outlines : public testing::Test {
protected:
    Outlines() {
        Object& eye = Object::Create("Sun");
        eye.SetPosition({0, 50, 0});
        eye.SetAngles({90, 0, 0});
        m_sun = &eye.Add<Camera>([](Camera& camera) {
            camera.m_isOrthographic = true;
            camera.m_orthographicSize = 2;
            camera.m_aspect = 1;
        });
    }
    static void Put(const char* mesh, Vec3 at, const char* material = "Palette") {
        Object& object = Object::Create(mesh);
        object.SetPosition(at);
        object.Add<MeshRenderer>([&](MeshRenderer& renderer) {
            renderer.SetMesh(FindMesh(mesh));
            renderer.SetSharedMaterial(LoadResource<Material>(material));
        });
    }
    std::vector<uint8_t> Seen(int side) {
        std::vector<uint8_t> picture;
        m_world.Service<Graphics>().FillOutlines(*m_sun, k_shades, side, picture);
        return picture;
    }

    // Members are built before the constructor's body runs, so the world is there when the body
    // makes the camera object.
    World m_world;
    Ref<Camera> m_sun;
};

TEST_F(Outlines, TheDarkestShadeCounts) {
    Put("Crate", {-1, 0, 0});
    Put("Crate", {1, 0, 0}, "Ghost");
    Put("Crate", {-1, 3, 0}, "Ghost");  // nearer to the sun, and yet no lighter
    const std::vector<uint8_t> picture = Seen(40);
    const auto at = [&](float x, float z) {
        // 40 pixels over 4 m are 10 to a metre, counted from the corner at -2. For (-1, 0) that
        // gives column 10 in row 20, so index 20 * 40 + 10 = 810.
        return int{picture[static_cast<size_t>((z + 2) * 10) * 40 + static_cast<size_t>((x + 2) * 10)]};
    };
    EXPECT_EQ(at(-1, 0), 0);
    EXPECT_EQ(at(1, 0), 140);
    EXPECT_EQ(at(-1, 1.5f), 255);
}

TEST_F(Outlines, WhatIsSeenSmallerLosesCornersButNotItsShape) {
    const std::shared_ptr<Mesh> shell = FindMesh("BuggyTruckModel/Shell");
    for (int frame = 0; frame < 10; ++frame) shell->Coarser(0.2f);
    EXPECT_LT(shell->Coarser(0.2f).m_indices.size(), shell->m_indices.size() / 2);
    // For so small a loss the mesh returns itself and not a copy, hence the comparison of
    // addresses.
    EXPECT_EQ(&shell->Coarser(0.01f), shell.get());

    Put("BuggyTruckModel/Shell", {0, 0, 0});
    const auto darkPart = [&](int side) {
        const std::vector<uint8_t> picture = Seen(side);
        // A share of the pixels and not their number, so that pictures of 512 and 40 pixels a side
        // can be compared.
        return static_cast<float>(std::ranges::count(picture, 0)) / static_cast<float>(picture.size());
    };
    const float whole = darkPart(512);
    EXPECT_GT(whole, 0.1f);
    EXPECT_NEAR(darkPart(40), whole, 0.1f * whole);
}

}  // namespace
