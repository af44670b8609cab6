// Nothing in the game uses this yet: for a phone without a cloud of its own.
#pragma once

#include "engine/scene/Component.h"
#include "platform/backend/BackendProfile.h"

// The player's profile on the game's server alone, for a game without the
// phone's cloud. A key there begins with the kind of its value, and "~" stands
// for the dots that the server can't have: "race.best" is "irace~best".
class CloudProfileManager : public Component, public BackendProfile {
public:
    bool IsAvailable() const override { return m_isProfileAvailable; }
    // These two take the server's keys as they are.
    bool HasKey(const std::string& key) const override { return m_profile.Has(key); }
    void Delete(const std::string& key) override { m_profile.Remove(key); }

    void SetInt(const std::string& key, int32_t value) override;
    void SetBool(const std::string& key, bool value) override;
    void SetFloat(const std::string& key, float value) override;
    void SetString(const std::string& key, const std::string& value) override;
    int32_t GetInt(const std::string& key, int32_t def) override;
    bool GetBool(const std::string& key, bool def) override;
    float GetFloat(const std::string& key, float def) override;
    std::string GetString(const std::string& key, const std::string& def) override;
    void DeleteAll() override { m_profile = {}; }
    void Sync() override;
    void ResolveConflictTakeCloudPrefs() override;
    void ResolveConflictTakeLocalPrefs() override;
    void CopyLocalToServer();
    void CopyServerToLocal(const Value& profile, bool clearLocal) override;

    void OnWake() override { Subscribe(*this); }
    FIELDS_AFTER(Component)

private:
    void ServerProfileLoaded() override { RaiseConflict("ServerProfileLoaded"); }
};
