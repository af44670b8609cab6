/*
 * Clones an obstacle's template into a world of its own, with road on both sides and a truck
 * waiting before it. Tests drive the truck by the methods of TruckScene, look at the obstacle by
 * its parts, and call Reset between two runs.
 */
#pragma once

#include "TruckScene.h"
#include "engine/scene/Template.h"

// A base class and not a member, because bases are built in order: the world must exist before
// TruckScene receives it.
struct OwnWorld : PictureWindow {
    World m_world;
};

// An obstacle or prop at x 0, with level road before and behind it.
class ObstacleScene : OwnWorld, public TruckScene {
public:
    explicit ObstacleScene(const std::string& name, float length, float rise = 0) : TruckScene(m_world, name, k_start) {
        const Object* source = FindTemplate(name);
        if (!source) throw std::runtime_error("there is no template " + name);
        m_obstacle = &Clone(*source, {.position = Vec3(0)});
        for (const char* layer : {"Hill Player", "Hill Props"}) {
            MakeGround({{-80, 0}, {0, 0}}, layer);
            // The road leaves a gap from 0 to length, which the obstacle itself has to bridge.
            MakeGround({{length, rise}, {length + 200, rise}}, layer);
        }
        if (std::getenv("PICTURES")) Clone(*FindTemplate("TropicalLighting"));
    }

    Object& Obstacle() { return *m_obstacle; }
    Object& Part(const std::string& name) {
        Object* part = m_obstacle->FindInTree(name);
        if (!part) throw std::runtime_error("there is no " + name);
        return *part;
    }

    // As between two races.
    void Reset(float x = k_start) {
        m_obstacle->SetActive(false);
        m_obstacle->SetActive(true);
        PutTruckAt(x);
    }

private:
    static constexpr float k_start = -15;
    Ref<Object> m_obstacle;
};
