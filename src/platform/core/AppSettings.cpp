#include "platform/core/AppSettings.h"

#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/base/Json.h"
#include "engine/scene/Resources.h"

const AppSettings& AppSettings::Get() {
    static const AppSettings settings = [] {
        AppSettings read;
        for (const char* name : {"settings.json", "settings.local.json"}) {
            std::ifstream file(AssetFolder() + "/data/" + name);
            if (!file) continue;
            std::stringstream text;
            text << file.rdbuf();
            ReadContentJson(TypeOf<AppSettings>(), &read, text.str(), name);
        }
        return read;
    }();
    return settings;
}
