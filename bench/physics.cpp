// A step of a full race (two trucks, a whole stage of ground, coins and props)
// against what Box2D alone takes for the same bodies in the same places.
// Goal: at most 1.3 times as long.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <vector>

#include "engine/physics/Collider.h"
#include "engine/physics/TestTruck.h"
#include "engine/physics/inside/PhysicsWorld.h"

namespace {

float Height(float x) { return 2 * std::sin(x * 0.06f) * std::min(std::max(x / 40, 0.0f), 1.0f); }

void MakeStage() {
    for (int section = -1; section < 20; ++section) {
        std::vector<Vec2> points;
        const float from = 50.0f * static_cast<float>(section);
        for (int i = 0; i <= 100; ++i) points.push_back({from + 0.5f * i, Height(from + 0.5f * i)});
        MakeGround(points, "Hill Player");
        MakeGround(points, "Hill Props");
        if (section % 3 != 0) continue;
        for (Vec2& point : points) point.y += 0.3f;
        Object& snow = MakeGround(points, "Default");
        snow.Find<EdgeCollider>()->SetTrigger(true);
        snow.Add<AreaEffector>([](AreaEffector& drag) {
            drag.m_linearDrag = 0.1f;
            drag.SetLayers(LayerBit(LayerNumber("Player Near")) | LayerBit(LayerNumber("Player Far")));
        });
    }
    for (int i = 0; i < 200; ++i) {
        Object& coin = Object::Create("Coin");
        coin.SetPosition({20 + 4.0f * i, Height(20 + 4.0f * i) + 1, 0});
        coin.Add<CircleCollider>([](CircleCollider& circle) { circle.SetTrigger(true); });
    }
    for (int i = 0; i < 60; ++i) {
        Object& crate = Object::Create("Crate");
        const float x = 30 + 40.0f * static_cast<float>(i / 3);
        crate.SetLayer(LayerNumber("Player Only"));
        crate.SetPosition({x, Height(x) + 1 + static_cast<float>(i % 3), 0});
        crate.Add<Body>([](Body& body) { body.SetMass(0.2f); });
        crate.Add<BoxCollider>();
    }
}

template <class F>
double Microseconds(const F& run) {
    const auto from = std::chrono::steady_clock::now();
    run();
    return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - from).count();
}

}  // namespace

int main() {
    World world;
    MakeStage();
    Object& player = MakeTestTruck();
    Object& opponent = MakeTestTruck();
    opponent.EachInTree(Inactive::Include, [](Object& object) {
        std::string layer = LayerName(object.Layer());
        if (const size_t at = layer.find("Player"); at != layer.npos)
            object.SetLayer(LayerNumber(layer.replace(at, 6, "Opponent")));
        return true;
    });
    for (Object* truck : {&player, &opponent}) truck->Find<TestDriver>()->m_gas = true;
    for (int i = 0; i < 100; ++i) world.Frame(World::k_step);

    // By turns of half a second, so that both meet the same places and the same
    // noise of the machine. Single steps in turn would differ: contacts settle in pairs of steps.
    b2World& solver = world.Service<Physics>().Inside().solver;
    std::vector<double> ours, bare;
    for (int i = 0; i < 60 * 50; ++i) {
        if (i / 25 % 2)
            bare.push_back(Microseconds([&] { solver.Step(k_stepSeconds, 8, 3); }));
        else
            ours.push_back(Microseconds([&] { world.Frame(World::k_step); }));
    }
    const auto median = [](std::vector<double>& times) {
        std::ranges::nth_element(times, times.begin() + static_cast<std::ptrdiff_t>(times.size() / 2));
        return times[times.size() / 2];
    };
    if (player.Find<TestDriver>()->m_near->Position().x < 100) std::puts("The truck got stuck: this measures no race.");
    const double own = median(ours), box = median(bare);
    std::printf("race step: %.1f us\nbare Box2D step: %.1f us\nratio: %.2f x\n", own, box, own / box);
    std::printf("physics of a race: %.0f times real time\n", 1e6 * World::k_step / own);
}
