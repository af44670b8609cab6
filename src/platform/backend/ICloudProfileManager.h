#pragma once

#include <functional>
#include <optional>
#include <string>

#include "engine/device/Ids.h"
#include "foundation/VorlaSingleton.h"
#include "phone/CloudStore.h"
#include "platform/backend/ProfileEntries.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

// The player's progress in the phone's cloud: his preferences, and the save as text under "dat". So it comes
// from his old phone to the new one:
//
// 1. The old one hands all of it to the cloud with each save: Sync.
// 2. The new one looks there as it starts, and again and again while it runs: Look.
// 3. What it finds meets what it has itself, and Judge says which of the two counts: Meet.
// 4. A game that is just starting puts the cloud's copy into its files before it reads them: TakeCloudCopy.
//    A running one waits for a menu, and sends nothing until then: NewsCame, Settle. There VorlaSaveManager
//    asks the player, if need be, and takes the save; the preferences follow by ResolveConflictTakeCloudPrefs,
//    and the game starts anew.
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
    bool IsCopyOfDeletedAccount() const;  // what is here, which goes with the next menu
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
