/*
 * Looks for the template of a service by trying its name with one ending after another until a
 * resource loads.
 */
#include "foundation/VorlaSingleton.h"

#include "foundation/ResourceManager.h"
#include "platform/core/VorlaCore.h"

COMPONENT(DontDestroy)

const Object* singleton::FindServiceTemplate(const std::string& typeName) {
    constexpr bool isDebug = VorlaCore::IsDevelopmentBuild;
    const bool isTV = VorlaCore::IsDeviceTV();
    // The order decides, from special to general: a development build on a television tries all
    // six, a release build elsewhere only "Android" and the bare name.
    const struct {
        const char* ending;
        bool isMeant;
    } names[] = {{"DebugAndroidTV", isTV && isDebug},
                 {"AndroidTV", isTV},
                 {"DebugAndroid", isDebug},
                 {"Android", true},
                 {"Debug", isDebug},
                 {"", true}};
    for (const auto& [ending, isMeant] : names) {
        if (!isMeant) continue;
        if (const Object* found = ResourceManager::LoadResource<Object>(typeName + ending)) return found;
    }
    return nullptr;
}
