#pragma once

#include <string>

#include "engine/base/Value.h"

class World;

// The few settings that belong to this installation rather than to the player:
// volumes, the last language, the truck shown while loading. Plain values in
// one file, apart from the checked preference files; written at the end of the
// frame that changed them.
class EnginePrefs {
public:
    static EnginePrefs& Get();
    explicit EnginePrefs(World& world);
    ~EnginePrefs();
    EnginePrefs(const EnginePrefs&) = delete;
    EnginePrefs& operator=(const EnginePrefs&) = delete;

    int32_t GetInt(std::string_view key, int32_t fallback = 0) const { return Find(key).AsInt(fallback); }
    float GetFloat(std::string_view key, float fallback = 0) const { return Find(key).AsFloat(fallback); }
    std::string GetString(std::string_view key, std::string_view fallback = {}) const {
        return Find(key).AsText(fallback);
    }
    void SetInt(const std::string& key, int32_t value) { Set(key, value); }
    void SetFloat(const std::string& key, float value) { Set(key, value); }
    void SetString(const std::string& key, std::string value) { Set(key, std::move(value)); }
    bool HasKey(std::string_view key) const { return m_values.Has(key); }
    void DeleteKey(std::string_view key);
    void DeleteAll();
    void Save();

private:
    const Value& Find(std::string_view key) const;
    void Set(const std::string& key, Value value);

    std::string m_file;
    ValueMap m_values;
    bool m_isDirty = false;
};
