/*
 * Fills one AppSettings object from two optional JSON files, the local one last so that its values
 * can replace those of the first. The current world keeps the object as a service.
 */
#include "platform/core/AppSettings.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/scene/Resources.h"

namespace {

struct ReadSettings {
    AppSettings settings;
    explicit ReadSettings(World&) {
        for (const std::string name : {"/data/settings.json", "/data/settings.local.json"}) {
            const auto text = ReadFile(AssetFolder() + name);
            if (!text) continue;
            try {
                ReadContentJson(TypeOf<AppSettings>(), &settings, *text, name);
            } catch (const std::exception& error) {
                // Caught inside the loop: a broken first file doesn't keep the second from being
                // read.
                LogError(error.what());
            }
        }
    }
};

}  // namespace

const AppSettings& AppSettings::Get() { return World::Current().Service<ReadSettings>().settings; }
