/*
 * Checks meshes, models, skinning, shader replacement and textures, some by their plain data and
 * some by pixels read back after drawing. Tests that draw open a small offscreen window first, and
 * the ones with a scene make a World before any object. Where a picture is judged, the test
 * changes a bone, a weight or a material value and draws again, so that the difference comes from
 * that one change. The texture tests follow pixels through files, smaller levels, packing, reuse
 * and delayed reading.
 */
#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/render/Beach.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"
#include "engine/render/PixelReader.h"
#include "engine/render/SkinnedMeshRenderer.h"

namespace {

TEST(Mesh, JoinsPiecesUpToItsLimit) {
    Mesh tile, hill;
    // The normal is the cross product of the edges from the first corner: (0, 1, 0) x (1, 0, 0) =
    // (0, 0, -1).
    tile.m_positions = {{0, 0, 0}, {0, 1, 0}, {1, 0, 0}};
    tile.m_indices = {0, 1, 2};
    tile.ComputeNormals();
    tile.Changed();
    EXPECT_LT(glm::distance(tile.m_normals[0], Vec3(0, 0, -1)), 1e-5f) << "clockwise faces look at who sees them so";
    // The pieces point at tile and do not copy it, so the resize further down also changes what
    // the second Append sees. The second piece is moved by 5 along x, which puts its far corner at
    // 6, and its indices go up by the 3 vertices before it.
    const Mesh::Piece pieces[] = {{&tile}, {&tile, {5, 0, 0}}};
    hill.Append(pieces);
    EXPECT_EQ(hill.m_indices, (std::vector<uint16_t>{0, 1, 2, 3, 4, 5}));
    EXPECT_EQ(hill.GetBounds().Max(), Vec3(6, 1, 0));

    // One piece alone now has as many vertices as a mesh may have, so two are too many. Append has
    // to find that out before it touches its own lists.
    tile.m_positions.resize(Mesh::k_mostVertices);
    EXPECT_THROW(hill.Append(pieces), std::length_error);
    EXPECT_EQ(hill.m_positions.size(), 6u) << "and it is left as it was";
}

// Left-handed world, right-handed file: the near wheels must be near.
TEST(Model, StandsAsItWasModelled) {
    World world;
    const auto model = LoadResource<Model>("MicroTruckModel");
    // An assertion that ends the test here, since the lines below go through the pointer.
    ASSERT_TRUE(model);
    EXPECT_LT(model->FindNode("WheelFR")->position.z, 0) << "R is near the camera";
    EXPECT_GT(model->FindNode("WheelFR")->position.x, 0) << "F is in front";
    EXPECT_EQ(model->FindNode("WheelFR")->mesh, model->FindNode("WheelBL")->mesh) << "wheels share one mesh";
    const Mesh& shell = *model->FindNode("Shell")->mesh;
    float outwards = 0;  // faces and normals agree
    // Each triangle votes 1 if its face and the normal of its first corner point to the same side,
    // and -1 if not. Of 100 triangles at most 4 may disagree: 96 - 4 = 92 passes, 95 - 5 = 90 does
    // not. Writing i + 2 < size also keeps the unsigned sum right for an empty list.
    for (size_t i = 0; i + 2 < shell.m_indices.size(); i += 3) {
        const auto corner = [&](size_t k) { return shell.m_positions[shell.m_indices[i + k]]; };
        const Vec3 face = glm::cross(corner(1) - corner(0), corner(2) - corner(0));
        outwards += glm::dot(face, shell.m_normals[shell.m_indices[i]]) > 0 ? 1 : -1;
    }
    EXPECT_GT(outwards, 0.9f * static_cast<float>(shell.m_indices.size() / 3));
}

TEST(Skin, BendsWithBonesAndBlendShapes) {
    World world;
    Window::OpenOffscreen(200, 100);
    const auto mesh = std::make_shared<Mesh>();
    for (const float x : {-0.2f, 0.2f}) {
        for (const float y : {-0.2f, 0.2f}) mesh->m_positions.push_back({x, y, 0});
    }
    // Both triangles run clockwise as seen from -z, where the camera stands.
    mesh->m_indices = {0, 1, 3, 0, 3, 2};
    // All four vertices hang on bone 0 with full weight, and the bind pose is the identity, so the
    // square of 0.4 m moves exactly as the bone does.
    mesh->m_boneWeights.assign(4, {{0, 0, 0, 0}, {1, 0, 0, 0}});
    mesh->m_bindPoses = {Mat4(1)};
    mesh->m_blendShapes.push_back({"Up", std::vector<Vec3>(4, {0, 1, 0}), {}});
    mesh->ComputeNormals();
    mesh->Changed();

    Object& eye = Object::Create("Eye");
    eye.SetPosition({0, 0, -4});
    eye.Add<Camera>([](Camera& camera) {
        camera.m_clear = CameraClear::Colour;
        camera.m_fieldOfView = 50;
    });
    Object& object = Object::Create("Skin");
    Object& bone = Object::Create("Bone", {.parent = &object});
    auto& skin = object.Add<SkinnedMeshRenderer>([&](SkinnedMeshRenderer& renderer) {
        renderer.SetMesh(mesh);
        renderer.SetSharedMaterial(std::make_shared<Material>("Sticker"));
        renderer.m_bones = {&bone};
    });
    // Draws a new frame for each question, so a change to the bone or a weight made just before is
    // in the picture. The viewport position is in parts of the picture from its bottom left, as
    // Picture::At wants it.
    const auto isSeenAt = [&](Vec3 place) {
        const Vec3 at = eye.Find<Camera>()->WorldToViewport(place);
        return Picture::OfFrame(world, "skin").At(at.x, at.y).g > 200;
    };
    EXPECT_TRUE(isSeenAt({0, 0, 0}));
    bone.SetPosition({1, 0, 0});
    EXPECT_TRUE(isSeenAt({1, 0, 0}));
    EXPECT_FALSE(isSeenAt({0, 0, 0}));
    // Weights go to 100: 100 adds the whole offset of 1 upwards and 50 adds half of it. The square
    // is 0.4 high, so the two places do not overlap and each weight has its own proof.
    skin.SetBlendShapeWeight(0, 100);
    EXPECT_TRUE(isSeenAt({1, 1, 0}));
    skin.SetBlendShapeWeight(0, 50);
    EXPECT_TRUE(isSeenAt({1, 0.5f, 0}));
}

// What bends in the picture bends in its shadow: replacements keep the vertex stage.
TEST(Shaders, AFlattenedCarCastsAFlatShadow) {
    World world;
    Window::OpenOffscreen(200, 100);
    Object& eye = Object::Create("Eye");
    eye.SetPosition({2.2f, 0.6f, -5});
    auto& camera = eye.Add<Camera>([](Camera& made) {
        made.m_isOrthographic = true;
        made.m_orthographicSize = 1;
        made.m_clear = CameraClear::Colour;
        made.m_background = {1, 1, 1, 1};
        made.m_target = Gfx::Target(200, 100);
    });
    Object& car = Object::Create("Car");
    LoadResource<Model>("CrushCarTeal")->BuildInto(car);
    const auto material = std::make_shared<Material>("CrushCar");
    // One material for the whole car, so that the values set on it later bend each part together.
    for (MeshRenderer* renderer : car.FindAllInChildren<MeshRenderer>()) renderer->SetSharedMaterial(material);
    const auto shadowOfRoof = [&] {
        camera.RenderReplaced(Shader::Find("Hidden/ProjectedShadowTextureReplacement"));
        // The background is white, so 255 minus the brightness tells how dark the shadow is. The
        // view is 2 m high around y = 0.6, from -0.4 to 1.6, so the block from 0.7 to 0.78 lies
        // 1.0 to 1.16 m up. A flattened car leaves it.
        return 255 - Picture::Brightness(Picture(*camera.m_target).Mean(0.4f, 0.7f, 0.2f, 0.08f));
    };
    const float before = shadowOfRoof();
    for (const char* part : {"FL", "FR", "ML", "MR", "RL", "RR"}) material->SetFloat("_CarCrushing" + std::string(part), 1);
    EXPECT_GT(before, 200);
    EXPECT_LT(shadowOfRoof(), 100);
}

TEST(Texture, KeepsItsPixelsThroughFilesAndLevels) {
    Texture picture(4, 2, {10, 20, 30, 255});
    // Rows count from the bottom, so row 1 of 2 is the upper one.
    picture.SetPixels(0, 1, 2, 1, std::vector<Colour32>{{90, 100, 110, 255}, {90, 100, 110, 255}});  // upper left
    Texture read(1, 1);
    const auto png = picture.ToPng();
    ASSERT_TRUE(read.LoadImage(png));
    EXPECT_EQ(read.Width(), 4);
    EXPECT_EQ(read.ReadPixels(), picture.ReadPixels());
    // Level 1 is 2 by 1, and each of its pixels is the mean of four: on the left (90 + 90 + 10 +
    // 10) / 4 = 50 for red, on the right the unchanged fill colour.
    EXPECT_EQ(read.ReadPixels(1), (std::vector<Colour32>{{50, 60, 70, 255}, {10, 20, 30, 255}}));
    // A PNG has 8 bytes of signature and then its header chunk. 20 bytes end within that chunk,
    // before the height.
    EXPECT_FALSE(read.LoadImage(std::span(png).first(20)));
    EXPECT_EQ(read.Width(), 4) << "a broken file changes nothing";
}

TEST(Texture, LargeOnesTakeMemoryWhileTheyAreSeen) {
    World world;
    Window::OpenOffscreen(200, 100);
    const auto picture = LoadResource<Texture>("SunnyHill"), target = Gfx::Target(200, 100);
    const auto drawn = [&] {
        Gfx::Blit(*picture, target.get());
        return target->ReadPixels();
    };
    EXPECT_FALSE(picture->IsDecoded());
    const std::vector<Colour32> first = drawn();
    // The first call keeps what was drawn since the last one and starts a new count. The second
    // finds that nothing drew the picture in between, and packs it.
    Texture::PackUnseen();
    EXPECT_TRUE(picture->IsDecoded()) << "it was seen until now";
    Texture::PackUnseen();
    EXPECT_FALSE(picture->IsDecoded());
    // Drawing a packed picture decodes it again, and no pixel may change on the way.
    EXPECT_EQ(drawn(), first);
}

// The water reads its mirror after the mirror's texture was given back.
TEST(Texture, TemporaryOnesLastUntilTheFrameEnds) {
    World world;
    Window::OpenOffscreen(200, 100);
    const auto first = Gfx::Temp(64, 64);
    Gfx::Release(first);
    // Had the release made the texture free at once, this call of the same size could return it,
    // and a later draw would overwrite what is still to be read in this frame.
    const auto second = Gfx::Temp(64, 64);
    EXPECT_NE(first, second);
    Gfx::Release(second);
    world.Service<Graphics>();
    world.Frame(0.02);
    const auto third = Gfx::Temp(64, 64);
    // Both are free again after the frame. Which of them comes back is left open.
    EXPECT_TRUE(third == first || third == second);
    Gfx::Release(third);
}

TEST(Texture, IsReadBesideTheFrames) {
    Window::OpenOffscreen(200, 100);
    const auto target = Gfx::Target(64, 32);
    PixelReader reader;
    Gfx::Clear(target.get(), {1, 0, 0, 1});
    reader.Start(target);
    // Drawn between Start and Take to show that the pixels belong to the moment of Start and to
    // its texture, not to what is drawn later.
    Gfx::Clear(Gfx::Screen().get(), {0, 1, 0, 1});
    EXPECT_EQ(reader.Take(), std::vector<Colour32>(64 * 32, {255, 0, 0, 255}));
    Gfx::Clear(target.get(), {0, 0, 1, 1});
    // The function gets the pixels before Take hands them out and may change them in place. Here
    // it cuts 2048 down to one.
    reader.Start(target, [](std::vector<Colour32>& pixels) { pixels.resize(1); });
    EXPECT_EQ(reader.Take(), (std::vector<Colour32>{{0, 0, 255, 255}}));
}

}  // namespace
