/*
 * Holds the cloud's entries in memory and keeps them in cloud.json in the phone folder. The
 * constructor loads the file; Set and Remove change only the map and raise m_hasChanged.
 * Synchronise queues a callback, and the next Update, run by the world in the Scenes phase, saves
 * once and answers all that wait.
 */
#include "engine/device/CloudStore.h"

#include <cstdio>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/device/HostInfo.h"
#include "engine/device/Ids.h"
#include "engine/scene/World.h"

// In the file each entry names its kind, which plain JSON would lose:
// {"Premium": {"int": 250}, "dat": "{…}"}

namespace {

Value Pack(const Value& value) {
    switch (value.GetKind()) {
        case Value::Kind::Int32: return ValueMap{{"int", value}};
        case Value::Kind::Float: return ValueMap{{"float", value}};
        default: return value;  // bools and texts speak for themselves
    }
}

// Undoes Pack. A map without "int" is read as a float, which gives 0 when "float" is missing too.
Value Unpack(const Value& packed) {
    if (!packed.IsMap()) return packed;
    if (!packed["int"].IsNone()) return packed["int"].AsInt();
    return packed["float"].AsFloat();
}

}  // namespace

CloudStore::CloudStore(World& world)
    : m_file(TheHost().phoneFolder + "/cloud.json"), m_user(User{KeptId(TheHost().phoneFolder + "/cloud-user")}) {
    Load();
    // The callback holds this, so the store must stay at its address while the world runs it.
    world.OnPhase(Phase::Scenes, 0, [this] { Update(); });
}

void CloudStore::SetAccount(CloudAccount status) {
    m_user->status = status;
    // Only noted here: several calls before the next Update give one callback, with the last
    // status.
    m_isUserNew = true;
}

// A found reference points into m_entries and follows later changes of that entry, so copy what
// has to last.
const Value& CloudStore::Find(std::string_view key) const {
    static const Value none;
    const Value* value = m_entries.Find(key);
    return value ? *value : none;
}

void CloudStore::Set(const std::string& key, Value value) {
    Value& entry = m_entries[key];
    // The kind counts as well: a float 5 over an int 5 is a change, the same int again isn't and
    // causes no write.
    if (entry == value) return;
    entry = std::move(value);
    m_hasChanged = true;
}

void CloudStore::Remove(const std::string& key) {
    if (m_entries.Remove(key)) m_hasChanged = true;
}

ValueMap CloudStore::Snapshot() const {
    ValueMap entries = m_entries;
    // Only the copy is widened; the stored entry keeps its kind, which Pack goes by.
    if (Value* version = entries.Find("version")) *version = version->AsInt64();
    return entries;
}

void CloudStore::Synchronise(std::function<void(bool)> onFinished) { m_waiting.push_back(std::move(onFinished)); }

void CloudStore::Update() {
    // The flag falls even when nobody listens, so a listener set later doesn't hear of this
    // change.
    if (std::exchange(m_isUserNew, false) && m_onUserChanged) {
        Guarded("the cloud's new user", nullptr, [&] { m_onUserChanged(*m_user); });
    }
    if (m_waiting.empty()) return;
    // Taken out before the callbacks run: a Synchronise from inside one waits for the next Update.
    const auto waiting = std::move(m_waiting);  // one write serves them all
    m_waiting.clear();
    const bool isDone = IsAvailable() && Save();
    for (const auto& onFinished : waiting) {
        if (onFinished) Guarded("the cloud's answer", nullptr, [&] { onFinished(isDone); });
        // Runs once for each request, not once for each write.
        if (m_onSynchronised) Guarded("the cloud's answer", nullptr, [&] { m_onSynchronised(isDone); });
    }
}

void CloudStore::Load() {
    const auto text = ReadFile(m_file);
    if (!text) return;
    try {
        const Value packed = ParseJson(*text);
        // Valid JSON of another kind, such as a list, takes the same way out as a broken file.
        if (!packed.IsMap()) throw std::runtime_error("it holds no entries");
        for (const auto& [key, value] : *packed.Map()) m_entries[key] = Unpack(value);
    } catch (const std::exception& error) {
        // Whoever mends it by hand still has it.
        std::rename(m_file.c_str(), (m_file + ".damaged").c_str());
        LogError("The cloud's file is damaged and was put aside as '" + m_file + ".damaged': " + error.what());
        // Entries already taken over go too: a load gives all or nothing.
        m_entries.Clear();
    }
}

bool CloudStore::Save() {
    if (!m_hasChanged) return true;
    ValueMap packed;
    for (const auto& [key, value] : m_entries) packed[key] = Pack(value);
    const std::string text = ToJson(packed);
    if (text.size() > k_quota) {
        if (m_onDataChanged) m_onDataChanged(CloudChange::QuotaViolation, {});
        return false;
    }
    if (!WriteFile(m_file, text)) return false;
    // Lowered only after a successful write, so a save that failed or broke the quota is tried
    // again at the next request.
    m_hasChanged = false;
    return true;
}
