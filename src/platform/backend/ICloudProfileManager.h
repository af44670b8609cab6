#pragma once

#include <functional>
#include <string>
#include <vector>

#include "foundation/VorlaSingleton.h"
#include "phone/CloudStore.h"
#include "platform/backend/BackendProfile.h"

// The player's profile in the phone's cloud: a mirror of the preferences, and
// the save as text under "dat". It follows the player to other phones.
//
// A copy of it in memory answers the preferences; Sync hands that to the cloud,
// with a version that counts up and the phone's name. So at the start, and
// whenever the cloud has news, one decision is made for preferences and save
// together:
//
//   the cloud has nothing new, or we wrote it          what is here counts
//   newer, and it had all that is here before          what is there counts
//   newer, and here is something that it never had     the player chooses, once the game is up
//   newer, but a newer version of the game wrote it,
//   which this one can't read                          nothing is taken or sent
//
// What is taken from the cloud reaches the files of save and preferences
// together. Until a choice is made nothing is sent.
class ICloudProfileManager : public VorlaSingleton<ICloudProfileManager>, public BackendProfile {
public:
    Multicast<bool> Synchronised;  // whether the cloud has what is here
    std::function<bool(const std::string&)> m_canReadSave;  // the game's, since no save is loaded yet
    bool m_beginsAnew = false;  // what the cloud has is forgotten, too

    void Initialize();  // the first exchange; m_isProfileAvailable follows, unless nobody can be reached
    bool IsAnswered() const { return m_isProfileAvailable || m_isUnreachable; }
    bool CanUseCloudSave() const;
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
    enum class Side { Here, Cloud, Ask, Neither };

    CloudStore& Store() const;
    const Value* Find(const std::string& key) const;

    void Exchange();
    void OnDataChanged(CloudChange change);
    void InitialSync();
    void TakeSnapshot();
    Side ChooseSide() const;
    bool CanReadCloud() const;
    std::string MarkOfCloud() const;
    void TakeCloudFiles();
    void TakeLocalCopy();

    void CopyServerToLocal(const Value& profile, bool clearLocal) override;
    void Push();
    void ServerProfileLoaded() override;
    Routine EmptyCloud(std::function<void()> onFailure);

    std::string m_saveId;  // of this run's writings in the cloud
    bool m_isUnreachable = false;
    bool m_initialSyncComplete = false, m_hasGameStarted = false, m_isDeleting = false;
    bool m_syncInProgress = false, m_isSyncWanted = false;
    Side m_pendingSide = Side::Here;  // to be settled once the game is up
};
