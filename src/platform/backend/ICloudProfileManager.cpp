#include "platform/backend/ICloudProfileManager.h"

#include <algorithm>
#include <array>

#include "engine/base/Clock.h"
#include "engine/base/TextForms.h"
#include "engine/device/Ids.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "phone/Phone.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/core/DeletedAccount.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/save/VorlaSaveManager.h"

COMPONENT(ICloudProfileManager)

namespace {

constexpr const char* k_saveName = "save";
constexpr const char* k_save = "dat";
constexpr const char* k_version = "version";
constexpr const char* k_phone = "phone";      // who wrote last
constexpr const char* k_game = "game";        // and which version of the game
constexpr const char* k_hasSeen = "phone-";   // and behind it a phone's name: the mark of what it last sent
constexpr const char* k_taken = "takenFromCloud";  // only here: the mark of what was last taken from there

constexpr std::array k_money{"Premium", "Workshop", "Prestige", "LifetimeEarnings"};

constexpr int k_emptyingTries = 3;        // other phones may write at the same moment
constexpr double k_longestEmptying = 15;  // s

// This installation's name among the player's phones.
std::string PhoneName() {
    EnginePrefs& prefs = EnginePrefs::Get();
    if (!prefs.HasKey("PhoneName")) prefs.SetString("PhoneName", NewId());
    return prefs.GetString("PhoneName");
}

// What the profile itself keeps in the cloud, and what must never get there.
bool IsPreference(const std::string& key) {
    for (const char* own : {k_save, k_phone, k_game, k_taken, "saveId"}) {
        if (key == own) return false;
    }
    return !key.starts_with(k_hasSeen) && !key.starts_with("RESTAPIToken");
}

// What the player would miss: all that the save tells, and the money among the preferences.
template <class F>
std::string MarkOf(const std::string& save, const F& getInt) {
    std::string mark = VorlaSaveManager::ProgressMark(save);
    for (const char* money : k_money) mark += "/" + std::to_string(getInt(money));
    return mark;
}

bool IsSaveLoaded() { return VorlaSaveManager::Instance() && VorlaSaveManager::Current(); }

}  // namespace

CloudStore& ICloudProfileManager::Store() const { return GetWorld().Service<Phone>().Get<CloudStore>(); }

bool ICloudProfileManager::CanUseCloudSave() const { return Store().IsAvailable(); }
bool ICloudProfileManager::IsAvailable() const { return m_isProfileAvailable && Store().IsAvailable(); }

void ICloudProfileManager::OnWake() {
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] {
        VorlaPlayerPrefs::Get()->CloudPrefsConflictEvent.Add(this, [this] { OnConflict(); });
    });
    SubscribeTo(*this, BootCodes::BOOT_GameStarted, [this] { m_hasGameStarted = true; });
}

void ICloudProfileManager::OnEnable() {
    CloudStore& store = Store();
    store.m_onUserChanged = [this](const CloudStore::User&) {
        m_initialSyncComplete = false;  // another player's cloud, perhaps
        if (CanUseCloudSave()) Exchange();
    };
    store.m_onDataChanged = [this](CloudChange change, const std::vector<std::string>&) { OnDataChanged(change); };
    store.m_onSynchronised = [this](bool isDone) {
        m_isUnreachable = !isDone;
        if (isDone && !m_initialSyncComplete && m_state != State::Loading) InitialSync();
    };
}

void ICloudProfileManager::OnDisable() {
    CloudStore& store = Store();
    store.m_onUserChanged = {};
    store.m_onDataChanged = {};
    store.m_onSynchronised = {};
}

// --- Which side counts

void ICloudProfileManager::Initialize() {
    m_paused = false;
    m_saveId = NewId();
    Exchange();
}

void ICloudProfileManager::Exchange() { Store().Synchronise(); }

void ICloudProfileManager::InitialSync() {
    VorlaPlayerPrefs::Create();
    if (std::exchange(m_beginsAnew, false)) DeleteAll();
    TakeSnapshot();
    const Side side = ChooseSide();
    if (side == Side::Here) {
        TakeLocalCopy();
    } else if (side == Side::Cloud && !IsSaveLoaded()) {
        TakeCloudFiles();
    } else {
        FillConflictData(m_profile);
        VorlaPlayerPrefs::MarkUnresolved();
        m_pendingSide = side;
    }
    m_isProfileAvailable = m_initialSyncComplete = true;
    TellOfUpdate();
}

void ICloudProfileManager::OnDataChanged(CloudChange change) {
    if (change == CloudChange::QuotaViolation)
        VorlaLoggingController::LogError("Unable to sync iCloud data, the profile has exceeded the allowed size.");
    if (change != CloudChange::ServerChange || !m_initialSyncComplete || m_isDeleting) return;
    const Side side = ChooseSide();
    if (side == Side::Here) return;
    FillConflictData(Store().Snapshot());
    VorlaPlayerPrefs::MarkUnresolved();
    m_pendingSide = side;
}

ICloudProfileManager::Side ICloudProfileManager::ChooseSide() const {
    const CloudStore& store = Store();
    const Prefs& local = *VorlaPlayerPrefs::LocalPrefs();
    const int32_t cloud = store.GetInt(k_version);
    if (cloud <= 0 || store.GetString(k_phone) == PhoneName()) return Side::Here;
    // One that was emptied counts from 1 again, so a low version may still be news.
    if (cloud <= LocalVersion() && MarkOfCloud() == local.GetString(k_taken)) return Side::Here;
    if (!CanReadCloud())  // what our own version can't read is damaged and may be replaced
        return store.GetString(k_game) == VorlaCore::GetBundleVersion() ? Side::Here : Side::Neither;

    const std::string here = VorlaSaveManager::LocalCopy(k_saveName);
    if (here.empty()) return Side::Cloud;
    if (store.GetString(k_save).empty()) return Side::Here;
    const auto isShared = [&](const std::string& mark) {
        return mark == store.GetString(k_hasSeen + PhoneName()) || mark == local.GetString(k_taken);
    };
    if (isShared(MarkOf(here, [&](const char* key) { return local.GetInt(key); }))) return Side::Cloud;
    // The other phone may have looked in without playing.
    return isShared(MarkOfCloud()) ? Side::Here : Side::Ask;
}

std::string ICloudProfileManager::MarkOfCloud() const {
    const CloudStore& store = Store();
    return MarkOf(store.GetString(k_save), [&](const char* key) { return store.GetInt(key); });
}

bool ICloudProfileManager::CanReadCloud() const {
    const ValueMap cloud = Store().Snapshot();
    const auto isNumber = [&](const char* key) {
        const Value* value = cloud.Find(key);
        return !value || value->IsNumber();
    };
    const std::string save = Store().GetString(k_save);
    return std::ranges::all_of(k_money, isNumber) && (save.empty() || !m_canReadSave || m_canReadSave(save));
}

void ICloudProfileManager::TakeSnapshot() {
    m_profile = Store().Snapshot();
    m_version = Store().GetInt(k_version);
    SetState(State::Idle);
}

// Before the save is loaded: it will find the cloud's in its file.
void ICloudProfileManager::TakeCloudFiles() {
    VorlaPlayerPrefs::Hold();
    CopyServerToLocal(m_profile, true);
    VorlaPlayerPrefs::Release();
    const std::string save = GetString(k_save, "");
    if (save.empty())
        VorlaPlayerPrefs::LocalPrefs()->Save();
    else
        VorlaSaveManager::ReplaceLocal(k_saveName, save);
}

// Whoever reads a preference asks the copy first, so it must know what was changed without it.
void ICloudProfileManager::TakeLocalCopy() {
    ValueMap profile;
    for (const auto& [key, value] : m_profile) {
        if (!IsPreference(key)) profile[key] = value;
    }
    for (const auto& [key, value] : *VorlaPlayerPrefs::LocalPrefs()) {
        if (IsPreference(key) && IsValidKey(key)) profile[key] = value;
    }
    if (const std::string save = VorlaSaveManager::LocalCopy(k_saveName); !save.empty()) profile[k_save] = save;
    m_profile = std::move(profile);
}

void ICloudProfileManager::ResolveConflictTakeLocalPrefs() {
    Log("ResolveConflictTakeLocal");
    m_version = std::max(m_version, Store().GetInt(k_version));
    TakeLocalCopy();
    VorlaPlayerPrefs::SetInt(k_version, m_version, false);  // whatever the cloud had is settled
    VorlaPlayerPrefs::SetString(k_taken, MarkOfCloud(), false);
    VorlaPlayerPrefs::MarkResolved();
    m_conflictPopupPending = m_paused = false;
    m_resaveProfile = true;
    Push();
}

void ICloudProfileManager::ResolveConflictTakeCloudPrefs() {
    Log("ResolveConflictTakeCloud");
    TakeSnapshot();
    CopyServerToLocal(m_profile, true);
    m_conflictPopupPending = m_paused = false;
}

void ICloudProfileManager::CopyServerToLocal(const Value& profile, bool clearLocal) {
    Prefs* local = VorlaPlayerPrefs::LocalPrefs();
    const ValueMap entries = profile.IsMap() ? *profile.Map() : m_profile;
    if (clearLocal) local->Clear();
    for (const auto& [serverKey, value] : entries) {
        if (!IsPreference(serverKey)) continue;
        std::string key = serverKey;
        std::ranges::replace(key, '~', '.');
        const bool isWhole = value.GetKind() == Value::Kind::Int32 || value.GetKind() == Value::Kind::Int64;
        const bool isDouble = value.GetKind() == Value::Kind::Double;
        if (isWhole || (isDouble && key.starts_with('i')))
            local->SetInt(key, value.AsInt());
        else if (value.GetKind() == Value::Kind::Float || (isDouble && key.starts_with('f')))
            local->SetFloat(key, value.AsFloat());
        else if (value.IsText())
            local->SetString(key, *value.Text());
        else if (value.GetKind() == Value::Kind::Bool)
            local->SetBool(key, value.AsBool());
        else if (!isDouble)
            VorlaCore::LogWarning("CloudProfileManager: Could not get the type for server key: " + serverKey);
    }
    const Value* save = entries.Find(k_save);
    const auto getInt = [&](const char* key) {
        const Value* value = entries.Find(key);
        return value ? value->AsInt() : 0;
    };
    local->SetString(k_taken, MarkOf(save ? save->AsText() : "", getInt));
    local->Save();
    VorlaPlayerPrefs::MarkResolved();
    TellOfUpdate();
}

void ICloudProfileManager::OnFrame() {
    if (!m_hasGameStarted) return;
    Poll();
    const bool isToSettle = m_pendingSide == Side::Cloud || m_pendingSide == Side::Ask;
    if (!isToSettle || m_paused || VorlaPlayerPrefs::IsHeld() || !IsSaveLoaded()) return;
    const bool isToAsk = std::exchange(m_pendingSide, Side::Here) == Side::Ask;
    VorlaSaveManager::SettleConflict(isToAsk ? ConflictResolution::Prompt : ConflictResolution::TakeServer,
                                     Store().GetString(k_save));
}

void ICloudProfileManager::ServerProfileLoaded() {
    VorlaPlayerPrefs::SetConflictInProgress(true);
    if (m_version != 0 && LocalVersion() < m_version)
        CopyServerToLocal(m_profile, true);
    else
        ResolveConflictTakeLocalPrefs();
}

// --- To the cloud

void ICloudProfileManager::Sync() {
    if (m_paused || m_isDeleting || VorlaPlayerPrefs::IsHeld() || VorlaPlayerPrefs::ConflictInProgress()) return;
    if (!m_initialSyncComplete) {  // until now nobody could be reached
        if (!std::exchange(m_syncInProgress, true)) Store().Synchronise([this](bool) { m_syncInProgress = false; });
        return;
    }
    if (Prefs* local = VorlaPlayerPrefs::LocalPrefs()) local->Save();  // none at the very end
    Push();  // also while an exchange runs: should the game end now, the last one takes it along
    m_isSyncWanted = m_syncInProgress;
    if (std::exchange(m_syncInProgress, true)) return;
    Store().Synchronise([this](bool isDone) {
        m_syncInProgress = false;
        if (isDone) ServerProfileSaved(Store().IntInCloud(k_version));
        Synchronised(isDone);
        if (std::exchange(m_isSyncWanted, false) && isDone) Sync();
    });
}

void ICloudProfileManager::Push() {
    CloudStore& store = Store();
    if (const auto& user = store.ActiveUser())
        m_profile["userId"] = user->id;
    else
        VorlaLoggingController::LogError("CLOUDPREFS WriteToCloud No active user!");
    m_profile["device"] = VorlaCore::VendorIdentifier();
    m_profile["timeStamp"] = FormatDouble(UtcNow().ToUnixSeconds());  // asking the file would wait for the disk
    m_profile["saveId"] = m_saveId;
    m_profile[k_phone] = PhoneName();
    m_profile[k_game] = VorlaCore::GetBundleVersion();
    m_profile[k_hasSeen + PhoneName()] = MarkOf(GetString(k_save, ""), [this](const char* key) { return GetInt(key, 0); });
    m_version = std::max({m_version, store.GetInt(k_version), 0});
    m_version = m_version == INT32_MAX ? 1 : m_version + 1;  // or others would take ours for an old one
    m_profile[k_version] = m_version;

    for (const auto& [key, value] : store.Snapshot()) {
        if (!m_profile.Has(key)) store.Remove(key);
    }
    for (const auto& [key, value] : m_profile) {
        switch (value.GetKind()) {
            case Value::Kind::Int32:
            case Value::Kind::Int64:
            case Value::Kind::Double:
                store.SetInt(key, value.AsInt());
                break;
            case Value::Kind::Float:
                store.SetFloat(key, value.AsFloat());
                break;
            case Value::Kind::Text:
                store.SetString(key, *value.Text());
                break;
            case Value::Kind::Bool:
                store.SetBool(key, value.AsBool());
                break;
            default:
                VorlaLoggingController::LogError("CLOUDPREFS can't write " + key);
        }
    }
}

// --- Goodbye

void ICloudProfileManager::DeleteCloudAndLocalData(std::function<void()> onFailure) {
    if (!std::exchange(m_isDeleting, true)) StartRoutine(EmptyCloud(std::move(onFailure)));
}

// Who has signed out of the cloud would have it all back at the next sign-in, so he is refused.
Routine ICloudProfileManager::EmptyCloud(std::function<void()> onFailure) {
    const double latest = GetWorld().Time().real + k_longestEmptying;
    for (int tries = 0; tries < k_emptyingTries && CanUseCloudSave(); ++tries) {
        for (const auto& [key, value] : Store().Snapshot()) Store().Remove(key);
        const auto answer = std::make_shared<std::optional<bool>>();
        Store().Synchronise([answer](bool isDone) { *answer = isDone; });
        co_await Until([&] { return *answer || GetWorld().Time().real >= latest; });
        if (!*answer) break;
        if (!**answer || !Store().Snapshot().IsEmpty()) continue;
        if (VorlaNotifications::Exists()) VorlaNotifications::Get()->RemoveAllLocalNotifications();
        DeletedAccount::Mark();
        GetWorld().AskToQuit();
        co_return;
    }
    m_isDeleting = false;
    Push();  // or the next exchange would empty it all the same
    if (onFailure) onFailure();
}

// --- Values

const Value* ICloudProfileManager::Find(const std::string& key) const { return m_profile.Find(key); }

int32_t ICloudProfileManager::GetInt(const std::string& key, int32_t def) {
    const Value* value = Find(key);
    return value ? value->AsInt(def) : def;
}
bool ICloudProfileManager::GetBool(const std::string& key, bool def) {
    const Value* value = Find(key);
    return value ? value->AsBool(def) : def;
}
float ICloudProfileManager::GetFloat(const std::string& key, float def) {
    const Value* value = Find(key);
    return value ? value->AsFloat(def) : def;
}
std::string ICloudProfileManager::GetString(const std::string& key, const std::string& def) {
    const Value* value = Find(key);
    return value && value->IsText() ? *value->Text() : def;
}

void ICloudProfileManager::Delete(const std::string& key) {
    m_profile.Remove(key);
    Store().Remove(key);
}

void ICloudProfileManager::DeleteAll() {
    m_profile = {};
    for (const auto& [key, value] : Store().Snapshot()) Store().Remove(key);
    Store().Synchronise();
}
