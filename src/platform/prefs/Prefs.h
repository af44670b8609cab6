#pragma once

#include <map>
#include <memory>
#include <string>

#include "engine/base/Files.h"
#include "engine/base/Value.h"
#include "foundation/PerRun.h"

// A small store of typed values in one text file of the data folder. Every line
// carries a check value over key, value and device; one line that doesn't fit
// makes the whole store load empty, so that nobody edits or copies it.
//
//   3
//   LastLoadedTruck=8C0E5A11,sMicro
//   RacesPlayed=0F3B2D6A,i12
//   MusicOn=77A1C0DE,bTrue
class Prefs {
public:
    // While a race runs, saves that aren't forced do nothing, and the store stays dirty.
    static constexpr PerRun<bool, Prefs> m_blockAutoSave{};

    explicit Prefs(const std::string& name, bool saveOnEverySet = true);  // loads the file

    int32_t GetInt(const std::string& key, int32_t def = 0) const { return Find(key, def).AsInt(def); }
    bool GetBool(const std::string& key, bool def = false) const { return Find(key, def).AsBool(def); }
    float GetFloat(const std::string& key, float def = 0) const { return Find(key, def).AsFloat(def); }
    std::string GetString(const std::string& key, const std::string& def = {}) const {
        return Find(key, def).AsText(def);
    }

    // A key must not be empty or hold "=" or a line break, nor a text a line
    // break: the file couldn't be read again. Such ones are refused and logged.
    void SetInt(const std::string& key, int32_t value) { SetValue(key, value); }
    void SetBool(const std::string& key, bool value) { SetValue(key, value); }
    void SetFloat(const std::string& key, float value) { SetValue(key, value); }
    void SetString(const std::string& key, const std::string& value) { SetValue(key, value); }

    bool HasKey(const std::string& key) const { return m_entries.contains(key); }
    void DeleteKey(const std::string& key);
    void Clear();  // and saves
    void Copy(const Prefs& other);

    void Save(bool force = false);
    NewFile TakeForWriting();  // for whoever writes it together with another file; the one before is kept then
    std::unique_ptr<Prefs> Previous() const;        // that one; none when it can't be read
    bool IsDamaged() const { return m_isDamaged; }  // there was a file, but it can't be read, or is gone
    static std::string MarkOfTogether();            // while the player's files are being replaced
    void Load();
    bool Dirty() const { return m_isDirty; }
    int Count() const { return static_cast<int>(m_entries.size()); }
    DateTime LastWriteAccessUTC() const;  // unset when there is no file

    auto begin() const { return m_entries.begin(); }  // pairs of key and value
    auto end() const { return m_entries.end(); }
    std::string ToString() const;  // the file's content

    static std::string BuildPath(const std::string& name);
    static uint32_t FNV1aHash32(std::string_view text);

private:
    std::string DamagedCopy() const { return m_path + ".damaged"; }
    std::string PreviousName() const { return m_name + "_previous"; }
    Value Find(const std::string& key, const Value& def) const;
    void SetValue(const std::string& key, Value value);
    void Changed();

    std::string m_name, m_path;
    std::map<std::string, Value> m_entries;
    bool m_isDirty = false, m_isDamaged = false;
    bool m_saveOnEverySet;
};
