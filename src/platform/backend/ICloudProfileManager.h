#pragma once

#include <functional>
#include <optional>
#include <string>

#include "engine/device/Ids.h"
#include "foundation/VorlaSingleton.h"
#include "phone/CloudStore.h"
#include "platform/backend/ProfileEntries.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

// The player's profile in the phone's cloud: a mirror of the preferences, and
// the save as text under "dat". It follows the player to other phones.
//
// A copy of it in memory answers the preferences; Sync hands that to the cloud. At the start, and whenever
// another phone has left something there, the copy here meets the cloud's: see Meet. A running game says when
// there is a moment for another save or a question: Settle. Until then nothing is sent.
class ICloudProfileManager : public VorlaSingleton<ICloudProfileManager>, public VorlaPlayerPrefs::ICloudPrefsProvider {
public:
    bool m_paused = false;         // during races: nothing is sent
    Multicast<bool> Synchronised;  // whether the cloud has what is here
    // The game's: whether the player would miss that save; none when it can't be read.
    std::function<std::optional<bool>(const std::string& save)> m_hasProgress = [](const std::string&) { return true; };
    bool m_beginsAnew = false;  // what the cloud has is forgotten, too

    void Initialize();  // the first exchange
    bool IsAnswered() const { return m_isAnswered; }
    bool CanUseCloudSave() const { return Store().IsAvailable(); }
    void Look();           // whether another phone has left something; it is heard of like all news
    Multicast<> NewsCame;  // there is something to settle
    void Settle();         // does nothing without such news
    const ProfileEntries::ConflictData& ConflictInfo() const { return m_conflictData; }
    Multicast<> WasDeleted;  // the account, on another phone, as Settle finds: DeleteLocalData, and start anew
    // Ends the game, whose data are gone with its end. Where the cloud can't be emptied nothing is deleted
    // here either.
    void DeleteCloudAndLocalData(std::function<void()> onFailure = {});
    static void DeleteLocalData();  // with the game's end: DeletedAccount.h

    bool IsAvailable() const override { return m_isProfileAvailable && Store().IsAvailable(); }
    bool IsSignedIn() const override;
    bool IsValidKey(const std::string& key) const override;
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

    void OnEnable() override;
    void OnDisable() override;

private:
    CloudStore& Store() const;
    std::string Account() const;  // whose cloud it is

    enum class Verdict { Keep, Take, Ask, BeginAnew, LeaveAlone };
    void MeetFirst();
    void Meet(bool isGoodMoment);
    Verdict Judge() const;
    std::optional<SaveCopy> Here() const;
    std::optional<SaveCopy> Cloud() const;
    ValueMap CloudEntries() const;

    void KeepLocalCopy();
    void TakeCloudCopy();
    void CopyServerToLocal();
    void Mirror(const std::string& save);
    static void TellOfUpdate();

    void NoteProgress();
    void Push();
    static void ServerProfileSaved(int32_t version);
    Routine EmptyCloud(std::function<void()> onFailure);
    void ClearCloud();

    ValueMap m_profile;     // what preferences are read from and written to; Sync hands it to the cloud
    int32_t m_version = 0;  // of what was last handed over
    ProfileEntries::ConflictData m_conflictData;
    const std::string m_saveId = NewId();  // of this run's writings in the cloud
    bool m_isProfileAvailable = false;     // the cloud has been read
    bool m_isAnswered = false;             // it has answered, if only that it can't be reached
    bool m_isSending = false, m_isDeleting = false;
};
