#pragma once

#include "foundation/ResourceManager.h"
#include "game/track/Level.h"

// What a stage looks like is found by its environment's name: "SnowNightLoop",
// else that of the day, "SnowLoop", else "TropicalLoop", which there always is.
inline std::string DayOf(std::string environment) {
    for (const std::string_view time : {"Night", "Sunset"}) {
        if (environment.ends_with(time)) environment.resize(environment.size() - time.size());
    }
    return environment;
}

template <class T>
ResourceManager::Handle<T> LoadOfEnvironment(Level::EnvironmentType environment, const std::string& thing) {
    const std::string name = EnumName(environment);
    return ResourceManager::LoadResource<T>(name + thing, false, DayOf(name) + thing, "Tropical" + thing);
}
