#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "foundation/VorlaSingleton.h"
#include "phone/CloudStore.h"
#include "platform/backend/BackendProfile.h"
#include "platform/save/WhichSave.h"

// The player's profile in the phone's cloud: a mirror of the preferences, and
// the save as text under "dat". It follows the player to other phones.
//
// A copy of it in memory answers the preferences; Sync hands that to the cloud. At the start, and whenever the
// cloud has news, WhichSave decides for preferences and save together. What it takes from the cloud reaches
// both files at once. Once the game is up, it says when there is a moment for that or for asking the player:
// Settle. Until then nothing is sent, nor over what a newer version of the game wrote and this one can't read.
class ICloudProfileManager : public VorlaSingleton<ICloudProfileManager>, public BackendProfile {
public:
    Multicast<bool> Synchronised;  // whether the cloud has what is here
    // The game's: whether the player would miss that save; none when it can't be read.
    std::function<std::optional<bool>(const std::string& save)> m_hasProgress;
    bool m_beginsAnew = false;  // what the cloud has is forgotten, too

    void Initialize();  // the first exchange; m_isProfileAvailable follows, unless nobody can be reached
    bool IsAnswered() const { return m_isProfileAvailable || m_isUnreachable; }
    bool CanUseCloudSave() const;
    void Look();  // whether another phone has left something; it is heard of like all news
    void CopyCloudToLocalPrefs(bool clearLocal);  // under their own keys, and nothing of the save
    Multicast<> NewsCame;                         // another save counts, or the player must choose
    void Settle();                                // does nothing without such news
    // Ends the game, whose data are gone with its end: DeletedAccount.h. Where the cloud can't be
    // emptied nothing is deleted here either.
    void DeleteCloudAndLocalData(std::function<void()> onFailure = {});

    bool IsAvailable() const override;
    bool HasKey(const std::string& key) const override { return m_profile.Has(key); }
    void SetInt(const std::string& key, int32_t value) override { m_profile[key] = value; }
    void SetBool(const std::string& key, bool value) override { m_profile[key] = value; }
    void SetFloat(const std::string& key, float value) override { m_profile[key] = value; }
    void SetString(const std::string& key, const std::string& value) override { m_profile[key] = value; }
    int32_t GetInt(const std::string& key, int32_t def) override;
    bool GetBool(const std::string& key, bool def) override;
    float GetFloat(const std::string& key, float def) override;
    std::string GetString(const std::string& key, const std::string& def) override;
    void Delete(const std::string& key) override;
    void DeleteAll() override;
    void Sync() override;
    void ResolveConflictTakeCloudPrefs() override;
    void ResolveConflictTakeLocalPrefs() override;

    void OnWake() override;
    void OnFrame() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    CloudStore& Store() const;
    std::string Account() const;  // whose cloud it is
    const Value* Find(const std::string& key) const;

    void Exchange();
    void OnDataChanged(CloudChange change);
    void InitialSync();
    void TakeSnapshot();
    SaveChoice Choose() const;
    std::optional<SaveCopy> Here() const;
    std::optional<SaveCopy> Cloud() const;
    bool IsCloudWhole() const;
    bool CanReadCloud() const;
    void Postpone(SaveChoice choice);
    void TakeCloudFiles();
    void TakeLocalCopy();
    void MirrorPreferences();
    void TakeLocalSave();

    void CopyServerToLocal(const Value& profile, bool clearLocal) override;
    void NoteProgress();
    void Push();
    void ServerProfileLoaded() override;
    Routine EmptyCloud(std::function<void()> onFailure);

    std::string m_saveId;  // of this run's writings in the cloud
    bool m_isUnreachable = false;
    bool m_initialSyncComplete = false, m_hasGameStarted = false, m_isDeleting = false;
    bool m_syncInProgress = false, m_isSyncWanted = false;
    std::optional<SaveChoice> m_postponed;  // the cloud's counts, or the player must choose
};
