// Nothing in the game uses this yet: for a server of the game's own that keeps the player's profile.
#pragma once

#include <string>

#include "engine/base/Value.h"
#include "engine/scene/Component.h"
#include "platform/backend/ProfileEntries.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

// The player's profile, as a copy in memory, and its way to and from that server.
// The offline one never answers.
class BackendProfile : public VorlaPlayerPrefs::ICloudPrefsProvider {
public:
    MEMBER_ENUM(State, Init, Loading, Saving, Idle)

    bool m_isProfileAvailable = false;
    bool m_paused = false;  // during races: nothing is sent
    bool m_autoResolutionEnabled = true;

    bool HasProfile() const { return m_isProfileAvailable; }
    bool IsSignedIn() const override;
    bool IsValidKey(const std::string& key) const override;
    const ProfileEntries::ConflictData& ConflictInfo() const { return m_conflictData; }
    const std::string& LastUserIdLoaded() const { return m_lastUserId; }

    void LoadProfile();
    void SaveProfile();
    void ReloadProfile();
    void CreateProfile();
    void CopyCloudToLocalPrefs(bool clearLocal);  // the copy, under the keys that it has

    // The conflicts with the server alone, for which no popup exists.
    bool CanShowPopup() const { return false; }
    void DoConflictPopup() { m_conflictPopupPending = true; }
    void ShowConflictPopup() { m_conflictPopupPending = false; }

protected:
    virtual void ServerProfileLoaded();  // the higher version counts
    virtual void CopyServerToLocal(const Value& profile, bool clearLocal) = 0;

    void Subscribe(Component& component);  // when it wakes
    void RaiseConflict(const std::string& why);
    void ServerProfileSaved(int32_t version);
    void SetState(State state);
    static void Log(const std::string& message);
    void LogVersions(const std::string& what) const;
    static int32_t LocalVersion();
    static double LastLocalWrite();  // Unix time
    static void TellOfUpdate();

    ValueMap m_profile;  // the copy
    State m_state = State::Init;
    int32_t m_version = 0;  // last read or written
    bool m_reloadProfile = false, m_resaveProfile = false;
    bool m_conflictPopupPending = false;
    ProfileEntries::ConflictData m_conflictData;

private:
    Routine Poll();  // once the game has started
    void OnLoaded(const Value& response);
    void OnSaved(const Value& response, const std::string& userId);
    void OnConflict();

    std::string m_lastUserId;
};
