#pragma once

#include "foundation/VorlaSingleton.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

// The player's profile in the cloud, which mirrors preferences and the save.
// Nobody is signed in yet: nothing is mirrored.
class ICloudProfileManager : public VorlaSingleton<ICloudProfileManager>, public VorlaPlayerPrefs::ICloudPrefsProvider {
public:
    bool m_isProfileAvailable = false;
    bool m_paused = false;  // during races: Sync does nothing

    void Initialize() {}
    static bool CanUseCloudSave() { return false; }

    bool IsAvailable() const override { return false; }
    bool IsSignedIn() const override { return false; }
    bool IsValidKey(const std::string& key) const override { return key.size() <= 64; }
    bool HasKey(const std::string&) const override { return false; }
    void SetInt(const std::string&, int32_t) override {}
    void SetBool(const std::string&, bool) override {}
    void SetFloat(const std::string&, float) override {}
    void SetString(const std::string&, const std::string&) override {}
    int32_t GetInt(const std::string&, int32_t def) override { return def; }
    bool GetBool(const std::string&, bool def) override { return def; }
    float GetFloat(const std::string&, float def) override { return def; }
    std::string GetString(const std::string&, const std::string& def) override { return def; }
    void Delete(const std::string&) override {}
    void DeleteAll() override {}
    void Sync() override {}
    void ResolveConflictTakeCloudPrefs() override {}
    void ResolveConflictTakeLocalPrefs() override {}
};
