/*
 * Builds a complete beach scene in the constructor and keeps pointers to the few objects that
 * tests ask for. Height is the shape of the hill that everything shares: the sand, the trucks, the
 * coins, the plants and the camera all take their level from it, so a change there moves them
 * together. The shadow is drawn by a callback in the world's late phase that holds this object's
 * address, so a Beach must stay in place and alive for as long as the world runs frames.
 */
#pragma once

#include <cmath>
#include <glm/trigonometric.hpp>
#include <string>

#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Light.h"
#include "engine/render/Model.h"
#include "engine/render/Renderer.h"
#include "engine/render/Shader.h"
#include "engine/scene/World.h"

// A race on the beach, as the game puts it together: a truck on a hill, the
// ghost beside it, coins, palms, sea and shadow. To look at and to measure.
class Beach {
public:
    explicit Beach(World& world) {
        Object& sun = Object::Create("Sun");
        // Points down, to the right and away from the camera, so the sides that face the viewer
        // are lit.
        sun.SetRotation(LookRotation({0.402f, -0.695f, 0.596f}, {0, 1, 0}));
        m_sun = &sun.Add<Light>([](Light& light) {
            light.m_colour = TextForm<Colour>::Parse("#FFF0D0");
            light.m_intensity = 0.86f;
        });
        sun.Add<Air>();

        Object& eye = Object::Create("Camera");
        eye.SetTag("MainCamera");
        m_camera = &eye.Add<Camera>([](Camera& camera) { camera.m_fieldOfView = 27; });
        // Reads m_camera, so the camera has to be there by now.
        LookAt(2.6f);

        BuildGround();
        BuildSea();
        m_truck = &Place("MicroTruckModel", {1.3f, 0, k_lane});
        // Replaces the height of 0 given to Place; x is passed again because the ground is sampled
        // around it, while the lane is read back from the truck.
        Stand(*m_truck, 1.3f, 0.22f, 10);
        m_truck->FindChild("Shell")->Find<MeshRenderer>()->SetSharedMaterial(LoadResource<Material>("MicroShellMat"));
        Globals::Set("_ShellReflectionCubemap", LoadResource<Texture>("TropicalMirror"));
        Object& ghost = Place("MicroTruckModel", {-2.9f, 0, k_farLane});
        Stand(ghost, -2.9f, 0.35f, 7);
        auto skin = std::make_shared<Material>("Ghost");
        skin->SetColour("_Color", TextForm<Colour>::Parse("#35D6FF"));
        // All parts of the ghost share one material, so a change to its colour would reach them
        // all.
        for (MeshRenderer* renderer : ghost.FindAllInChildren<MeshRenderer>()) renderer->SetSharedMaterial(skin);

        const char* coins[] = {"CoinBronze", "CoinSilver", "CoinGold"};
        for (int i = 0; i < 6; ++i) {
            const float x = 4.4f + static_cast<float>(i) * 0.82f;
            // i / 2 gives two coins of each kind. The sine makes an arch: the first and last coin
            // hang 1.2 m above the sand, the middle two at 1.2 + 0.9 * 0.95 = 2.06 m.
            Place(coins[i / 2], {x, Height(x) + 1.2f + 0.9f * std::sin(k_pi * static_cast<float>(i) / 5), k_lane});
        }
        Place("FuelCan", {7, Height(7) + 0.6f, k_lane}).SetAngles({0, 15, 6});
        struct Thing {
            const char* name;
            float x, z, size, turn;
        };
        // The first entry names its type so that the others can be bare braces; without it the
        // list would have no type to loop over.
        for (const Thing& thing : {Thing{"PalmTree", -7.2f, 7.4f, 1.2f, 0},
                                   {"PalmTreeTall", -11, 9, 1, 40},
                                   {"PalmTree", 2.8f, 9, 1.2f, 195},
                                   {"PalmTreeSmall", 4.6f, 7.4f, 1.3f, 10},
                                   {"PalmTreeTall", 15, 8, 1, 190},
                                   {"Parasol", 9, 7, 1.2f, 0},
                                   {"Bush", -3.5f, 7.2f, 1, 0},
                                   {"BeachChair", 10.5f, 6.8f, 1, 20},
                                   {"PalmTree", 22, 9, 1.2f, 80},
                                   {"Rock", 12.5f, 7, 1.2f, 0}}) {
            // Follows the sand as it falls away behind z = 6. At z = 9 down is 0.25, which gives
            // 0.75 * Height - 0.5, just what BuildGround's sheet has halfway between its rows at 6
            // and 12.
            const float down = (thing.z - 6) / 12;
            Object& placed = Place(thing.name, {thing.x, Height(thing.x) * (1 - down) - 2 * down, thing.z});
            placed.SetLocalScale(Vec3(thing.size));
            placed.SetAngles({0, thing.turn, 0});
        }
        for (const Thing& thing : {Thing{"IslandFar", -52, 150, 1.3f, 0},
                                   {"HillsFar", 40, 230, 1, 0},
                                   {"SailBoat", 26, 70, 1.5f, 0},
                                   {"IslandPalms", 60, 110, 1.5f, 0}}) {
            // These stand in the sea, so the hill's height plays no part. The turn isn't read
            // here.
            Place(thing.name, {thing.x, k_sea, thing.z}).SetLocalScale(Vec3(thing.size));
        }
        for (const Thing& cloud : {Thing{"CloudA", -42, 24, 5, 0},
                                   {"CloudC", 18, 30, 4.5f, 0},
                                   {"CloudB", 70, 22, 6, 0},
                                   {"CloudA", 110, 38, 5, 0}}) {
            // For a cloud the field z holds its height; the distance is 200 for all of them.
            Place(cloud.name, {cloud.x, cloud.z, 200}).SetLocalScale(Vec3(cloud.size));
        }
        AddShadow(world);
    }

    // The two waves together stay within 1.05 of zero, so the lane lies above the sea at -2
    // everywhere.
    static float Height(float x) { return 0.85f * std::sin((x - 2.6f) * 0.36f) + 0.2f * std::sin(x * 0.8f + 1.1f); }

    // Where the race camera stands when it follows x.
    void LookAt(float x) {
        Object& eye = m_camera->GetObject();
        // Takes the height at 2 and not at x, so the camera glides along level while the truck
        // goes up and down. It looks down by about 7 degrees.
        eye.SetPosition({x + 3, Height(2) + 3.5f, k_lane - 16});
        eye.LookAt({x, Height(2) + 1.45f, k_lane});
    }

    Object& Truck() { return *m_truck; }
    Camera& Eye() { return *m_camera; }
    Camera& ShadowEye() { return *m_shadow; }
    Light& Sun() { return *m_sun; }

    static constexpr float k_lane = -3.9f, k_farLane = 1, k_sea = -2;
    static constexpr int k_castsShadow = 8;

private:
    static Object& Place(const std::string& model, Vec3 at) {
        Object& object = Object::Create(model);
        // If the model can't be loaded, the object stays empty but still gets its place.
        if (const auto loaded = LoadResource<Model>(model)) loaded->BuildInto(object);
        object.SetPosition(at);
        // After BuildInto, so that the parts of the model get the layer too. Islands, boats and
        // clouds lie farther off and cast no shadow.
        if (at.z < 20) object.SetLayerOfTree(k_castsShadow);
        return object;
    }

    static void Stand(Object& truck, float x, float lift, float tilt) {
        // Samples the ground 1.2 m to each side. A rise of 0.6 m over these 2.4 m tilts the truck
        // by 14 degrees, and the given tilt comes on top.
        const float back = Height(x - 1.2f), front = Height(x + 1.2f);
        truck.SetPosition({x, (back + front) / 2 + 1.12f + lift, truck.Position().z});
        truck.SetAngles({0, 0, glm::degrees(std::atan2(front - back, 2.4f)) + tilt});
    }

    static void AddMesh(const std::string& name, std::shared_ptr<Mesh> mesh, std::shared_ptr<Material> material) {
        Object::Create(name).Add<MeshRenderer>([&](MeshRenderer& renderer) {
            renderer.SetMesh(std::move(mesh));
            renderer.SetSharedMaterial(std::move(material));
        });
    }

    // Rows of points along x, joined to a sheet that is seen from above and the front.
    template <class F>
    static std::shared_ptr<Mesh> Sheet(float from, float to, float step, size_t rows, const F& add) {
        auto mesh = std::make_shared<Mesh>();
        const int columns = static_cast<int>((to - from) / step);
        for (int i = 0; i <= columns; ++i) {
            // add has to append exactly one point per call, because the indices below count on
            // point i * rows + row.
            for (size_t row = 0; row < rows; ++row) add(*mesh, from + static_cast<float>(i) * step, row);
        }
        for (size_t i = 0; i < static_cast<size_t>(columns); ++i) {
            for (size_t row = 0; row + 1 < rows; ++row) {
                // Indices have 16 bits, so a sheet may have no more than 65536 points. A hill has
                // 81 * 9 = 729.
                const auto a = static_cast<uint16_t>(i * rows + row), b = static_cast<uint16_t>(a + rows);
                // Two triangles for each cell. Adding 0 turns a and b into int like the other
                // corners; with mixed types the list wouldn't compile.
                for (const int corner : {a + 0, b + 0, a + 1, a + 1, b + 0, b + 1})
                    mesh->m_indices.push_back(static_cast<uint16_t>(corner));
            }
        }
        // Needs both the points and the triangles, so it comes after the loops.
        mesh->ComputeNormals();
        mesh->Changed();
        return mesh;
    }

    static void BuildGround() {
        struct Row {
            float z, down, v;
        };
        // From the back to the front: the slope towards the sea, the flat lane, a rounded edge,
        // then rows at the same z that form the upright front. Turning the order round would turn
        // the faces round.
        static constexpr Row k_rows[] = {
            {18, 2.2f, 1},       {12, 1, 1},         {6, 0, 1},       {-5.85f, 0, 0.506f}, {-5.96f, 0.03f, 0.502f},
            {-6, 0.12f, 0.488f}, {-6, 0.3f, 0.463f}, {-6, 3, 0.005f}, {-6, 12, 0.005f}};
        auto material = std::make_shared<Material>("Ground");
        material->SetTexture("_MainTex", LoadResource<Texture>("TropicalTileSand"));
        for (int hill = 0; hill < 3; ++hill) {
            // The sheets start at -40, 0 and 40. Neighbours compute the same points where they
            // meet, so no gap opens.
            const float from = -40 + 40 * static_cast<float>(hill);
            AddMesh("Hill",
                    Sheet(from, from + 40, 0.5f, std::size(k_rows),
                          [](Mesh& mesh, float x, size_t i) {
                              const Row& row = k_rows[i];
                              // 0 up to z = 6, 0.5 at 12 and 1 at 18, where the hill has levelled
                              // out at -2.2, just under the sea.
                              const float flat = std::max(0.0f, (row.z - 6) / 12);
                              mesh.m_positions.push_back({x, Height(x) * (1 - flat) - row.down, row.z});
                              mesh.m_uvs.push_back({x / 6, row.v});
                              mesh.m_colours.push_back({1, 1, 0, 1});
                          }),
                    material);
        }
    }

    static void BuildSea() {
        struct Band {
            float z;
            const char* colour;
        };
        // Two bands of one colour keep it even between them, and different ones blend. The nearest
        // edge at 14 lies under the sand, which is at Height / 3 - 1.4 there and so never below
        // -1.75.
        static constexpr Band k_bands[] = {{900, "#0F74D0"},   {78, "#0F74D0"},    {32, "#3CD2C6"},
                                           {20.6f, "#3CD2C6"}, {18.5f, "#F4FFFF"}, {14, "#F4FFFF"}};
        AddMesh("Sea",
                Sheet(-800, 800, 100, std::size(k_bands),
                      [](Mesh& mesh, float x, size_t i) {
                          const Colour c = TextForm<Colour>::Parse(k_bands[i].colour);
                          // Brings the colour from screen values to linear light: 0.5 becomes
                          // about 0.22.
                          const auto linear = [](float part) { return std::pow(part, 2.2f); };
                          mesh.m_positions.push_back({x, k_sea, k_bands[i].z});
                          mesh.m_colours.push_back({linear(c.r), linear(c.g), linear(c.b), 0});
                      }),
                LoadResource<Material>("Beyond"));
    }

    // As the stage's shadow component does it, before the cameras draw.
    void AddShadow(World& world) {
        Object& object = Object::Create("ShadowCamera");
        m_shadow = &object.Add<Camera>([](Camera& camera) {
            camera.m_isOrthographic = true;
            camera.m_orthographicSize = 20;
            camera.m_near = 1;
            camera.m_far = 100;
            camera.m_clear = CameraClear::Colour;
            camera.m_background = {1, 1, 1, 1};
            camera.m_target = Gfx::Target(2048, 2048);
            camera.m_layers = {LayerBit(k_castsShadow)};
        });
        // Kept out of the normal round of cameras; the callback below draws it by hand.
        m_shadow->SetEnabled(false);
        Globals::SetKeyword("USING_PROJECTED_SHADOW", true);
        world.OnPhase(Phase::Late, 0, [this, replacement = Shader::Find("Hidden/ProjectedShadowTextureReplacement")] {
            const Object& eye = m_camera->GetObject();
            Object& shadow = m_shadow->GetObject();
            shadow.SetRotation(Sun().GetObject().Rotation());
            // Aims at a point 15 m ahead of the eye and backs off 50 m against the light, which
            // puts that point about midway between the near and far planes of 1 and 100.
            shadow.SetPosition(eye.Position() + eye.Forward() * 15.0f - shadow.Forward() * 50.0f);
            m_shadow->RenderReplaced(replacement);
            static const Name k_texture("_ProjectedShadowTexture"), k_toCamera("_World2ProjectedShadowCamera"),
                k_size("_ProjectedShadowOrthographicSize"), k_strength("_ProjectedShadowStrength"),
                k_colour("_ProjectedShadowColour");
            Globals::Set(k_texture, m_shadow->m_target);
            // Read after the camera was turned and moved, so that the matrix fits the picture just
            // drawn.
            Globals::Set(k_toCamera, m_shadow->ToCamera());
            Globals::Set(k_size, 1 / m_shadow->m_orthographicSize);
            Globals::Set(k_strength, 0.0f);
            Globals::Set(k_colour, Vec4(1));
        });
    }

    // Plain pointers to objects and components of the scene; Beach deletes none of them.
    Light* m_sun = nullptr;
    Camera *m_camera = nullptr, *m_shadow = nullptr;
    Object* m_truck = nullptr;
};
