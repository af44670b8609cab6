/*
 * Keeps texts by key in credentials.json. Nothing is held in memory between calls: Get reads the
 * file anew, and Set reads it, changes one entry and writes the whole back.
 */
#include "engine/device/CredentialStore.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"

namespace {

std::string FileName() { return TheHost().phoneFolder + "/credentials.json"; }

ValueMap Load() {
    const auto text = ReadFile(FileName());
    if (!text) return {};
    try {
        const Value value = ParseJson(*text);
        // JSON that isn't a map falls through to the same message as a text that can't be parsed.
        if (const ValueMap* map = value.Map()) return *map;
    } catch (const std::exception&) {
        // The message would quote what stands there.
    }
    LogError("The kept credentials are damaged; the player has to sign in again");
    return {};
}

}  // namespace

std::string CredentialStore::Get(const std::string& key) {
    const ValueMap kept = Load();
    const Value* value = kept.Find(key);
    return value ? value->AsText() : "";
}

bool CredentialStore::Set(const std::string& key, const std::string& value) {
    ValueMap kept = Load();
    if (value.empty()) {
        // Nothing to remove counts as success, without a write.
        if (!kept.Remove(key)) return true;
    } else {
        kept[key] = value;
    }
    return WriteFile(FileName(), ToJson(kept), FileAccess::OwnerOnly);
}
