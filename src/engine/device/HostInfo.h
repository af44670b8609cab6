#pragma once

#include <string>
#include <vector>

#include "engine/base/Enum.h"

ENUM(HostKind, Device, Editor)

// Who runs the game. It was made for Android phones and asks at many places
// where it is; a desktop answers as a phone would, and `--host=editor` reaches
// what only a developer's editor did. Filled from this machine on first use;
// main and tests change what they know better.
struct HostInfo {
    HostKind kind = HostKind::Device;
    bool isAndroid = true;
    bool isTv = false;

    std::string maker, model, name;  // "Dell Inc.", "XPS 13", what the owner calls it
    std::string system;              // "Android OS 13 / API-33 (…)"
    std::string cpu;
    int cores = 1;
    int memory = 0;                          // MB
    std::string gpu, gpuMaker, graphicsApi;  // known once there is a window
    int gpuMemory = 0;                       // MB
    int screenWidth = 1280, screenHeight = 720;
    float dpi = 320;

    std::string language, country;  // "de", "AT"
    std::string appVersion = "1.0.0", appId = "monster-trucks", appName = "Hold On, Zest!";
    std::vector<std::string> arguments;  // without the program's name

    // Android's "android_id": 16 hex digits, the same for as long as this
    // machine lives. Saves and preferences are bound to it.
    std::string androidId;

    std::string dataFolder;   // saves and preferences; no slash at the end
    std::string phoneFolder;  // what belongs to the phone and its accounts, and survives a reset of the game
    std::string cloudFolder;  // what all phones of one player share; empty: this phone is the only one
};

HostInfo& TheHost();

// Keeps the launch arguments and follows `--host=editor`. Main calls it first of all.
void SetLaunchArguments(std::vector<std::string> arguments);
