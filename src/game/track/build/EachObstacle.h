#pragma once

#include "game/track/Level.h"
#include "game/track/build/ObstaclePool.h"

// Every component of that class on the track's obstacles, those that wait to be placed included.
template <class T, class F>
void Level::EachObstacle(const F& visit) const {
    for (const auto& pool : m_pools) {
        const auto* obstacles = dynamic_cast<const ObstaclePool*>(pool.get());
        if (!obstacles) continue;
        for (const Ref<Object>& instance : obstacles->Instances()) {
            for (T* found : instance->FindAllInChildren<T>(Inactive::Include)) visit(*found);
        }
    }
}
