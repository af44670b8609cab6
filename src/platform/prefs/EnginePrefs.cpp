/*
 * Holds the settings in a map that is read once from engine.json and written back as JSON. Setters
 * and deletes only mark the map dirty; the hook at the frame's end, or else the destructor, saves
 * it, so many changes in one frame cost one write.
 */
#include "platform/prefs/EnginePrefs.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"

EnginePrefs& EnginePrefs::Get() { return World::Current().Service<EnginePrefs>(); }

EnginePrefs::EnginePrefs(World& world) : m_file(TheHost().dataFolder + "/engine.json") {
    world.OnPhase(Phase::End, 0, [this] {
        if (m_isDirty) Save();
    });
    const auto text = ReadFile(m_file);
    if (!text) return;
    try {
        const Value read = ParseJson(*text);
        if (read.Map()) m_values = *read.Map();
    } catch (const std::exception& error) {
        LogWarning("'" + m_file + "' is damaged, starting with the defaults: " + error.what());
    }
}

EnginePrefs::~EnginePrefs() {
    if (m_isDirty) Save();  // changed since the last frame's end
}

const Value& EnginePrefs::Find(std::string_view key) const {
    static const Value k_none;
    const Value* value = m_values.Find(key);
    return value ? *value : k_none;
}

void EnginePrefs::Set(const std::string& key, Value value) {
    // Setting an equal value again causes no write.
    if (m_values.Has(key) && m_values[key] == value) return;
    m_values[key] = std::move(value);
    m_isDirty = true;
}

// With |= a key that wasn't there leaves an earlier change still marked.
void EnginePrefs::DeleteKey(std::string_view key) { m_isDirty |= m_values.Remove(key); }

void EnginePrefs::DeleteAll() {
    m_values.Clear();
    m_isDirty = true;
}

void EnginePrefs::Save() {
    m_isDirty = false;
    // The lambda owns its path and text, so it doesn't need this object later.
    WriteLater(m_file, [file = m_file, text = ToJson(m_values)] { WriteFile(file, text); });
}
