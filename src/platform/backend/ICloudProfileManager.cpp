#include "platform/backend/ICloudProfileManager.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "phone/Phone.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/core/DeletedAccount.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/notifications/VorlaNotifications.h"
#include "platform/save/PaidPurchases.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/store/VorlaStore.h"

COMPONENT(ICloudProfileManager)

using namespace ProfileEntries;

namespace {

constexpr int k_emptyingTries = 3;        // other phones may write at the same moment
constexpr double k_longestEmptying = 15;  // s

bool IsSaveLoaded() { return VorlaSaveManager::Instance() && VorlaSaveManager::Current(); }
std::string LocalSave() { return VorlaSaveManager::LocalCopy(VorlaSaveManager::k_saveName); }
void LogProfile(const std::string& message) { VorlaCore::Log("CloudProfileManager: " + message); }

}  // namespace

CloudStore& ICloudProfileManager::Store() const { return GetWorld().Service<Phone>().Get<CloudStore>(); }

std::string ICloudProfileManager::Account() const {
    const auto& user = Store().ActiveUser();
    return user ? user->id : "";
}

// --- News from another phone

void ICloudProfileManager::Initialize() {
    m_paused = false;
    Look();
}

void ICloudProfileManager::Look() {
    if (!m_isDeleting && !m_isSending) Store().Synchronise();
}

void ICloudProfileManager::OnEnable() {
    CloudStore& store = Store();
    store.m_onUserChanged = [this](const CloudStore::User&) {
        m_isProfileAvailable = false;  // another player's cloud, perhaps
        m_profile = {};
        if (CanUseCloudSave()) Look();
    };
    store.m_onDataChanged = [this](CloudChange change, const std::vector<std::string>&) {
        if (change == CloudChange::QuotaViolation)
            VorlaLoggingController::LogError("Unable to sync iCloud data, the profile has exceeded the allowed size.");
        if (change == CloudChange::ServerChange && m_isProfileAvailable) Meet(false);
    };
    store.m_onSynchronised = [this](bool isDone) {
        if (isDone && !m_isProfileAvailable) MeetFirst();
        m_isAnswered = true;
    };
}

void ICloudProfileManager::OnDisable() {
    CloudStore& store = Store();
    store.m_onUserChanged = {};
    store.m_onDataChanged = {};
    store.m_onSynchronised = {};
}

void ICloudProfileManager::MeetFirst() {
    VorlaPlayerPrefs::Create();
    if (std::exchange(m_beginsAnew, false)) DeleteAll();
    m_isProfileAvailable = true;
    Meet(false);
    TellOfUpdate();
}

void ICloudProfileManager::Settle() {
    if (VorlaPlayerPrefs::ConflictInProgress()) Meet(true);
}

// --- The copy here meets the cloud's

// At the start, whenever another phone has left something there, and once more when there is a good moment.
void ICloudProfileManager::Meet(bool isGoodMoment) {
    if (m_isDeleting || VorlaSaveManager::IsInConflict()) return;  // the player is about to decide
    const Verdict verdict = Judge();
    if (verdict == Verdict::Keep) return KeepLocalCopy();
    if (verdict == Verdict::Take && !IsSaveLoaded()) return TakeCloudCopy();

    // A running game waits for that, and sends nothing until then.
    m_conflictData = Summarise(*VorlaPlayerPrefs::LocalPrefs(), CloudEntries());
    VorlaPlayerPrefs::MarkUnresolved();
    if (verdict == Verdict::LeaveAlone) return;
    if (!isGoodMoment) return NewsCame();
    if (verdict == Verdict::BeginAnew) return WasDeleted();
    VorlaSaveManager::SettleConflict(
        verdict == Verdict::Ask ? ConflictResolution::Prompt : ConflictResolution::TakeServer,
        Store().GetString(k_save));
}

// Deleted is deleted, on all phones. Who has begun anew since, or is somebody else, isn't meant.
bool ICloudProfileManager::IsCopyOfDeletedAccount() const {
    const Prefs& local = *VorlaPlayerPrefs::LocalPrefs();
    return local.GetString(PaidPurchases::k_account) == Account() &&
           local.GetInt(k_deletions) < Store().GetInt(k_deletions);
}

ICloudProfileManager::Verdict ICloudProfileManager::Judge() const {
    if (IsCopyOfDeletedAccount()) return Verdict::BeginAnew;

    // What our own version can't read is damaged, and may be replaced. A newer one's may not.
    const std::string save = Store().GetString(k_save);
    const bool isReadable = save.empty() || m_hasProgress(save);
    if (!isReadable && Store().GetString(k_game) != VorlaCore::GetBundleVersion()) return Verdict::LeaveAlone;

    auto here = Here();
    const auto cloud = Cloud();
    // Whoever has kept this player's copy as his own goes on with it for himself: that is never her newer one.
    const std::string account = VorlaPlayerPrefs::LocalPrefs()->GetString(PaidPurchases::k_account);
    const bool isSomebodyElses = !account.empty() && account != Account();
    if (here && isSomebodyElses) here = SaveCopy{.mark = here->mark};
    // A phone that only looks in writes, too. No game starts anew for that.
    if (IsSaveLoaded() && !isSomebodyElses && here && cloud && here->mark == cloud->mark) return Verdict::Keep;
    switch (WhichSave(here, cloud)) {
        case SaveChoice::Cloud: return Verdict::Take;
        case SaveChoice::Ask:  // but nobody about nothing
            return m_hasProgress(LocalSave()).value_or(false) ? Verdict::Ask : Verdict::Take;
        default: return Verdict::Keep;
    }
}

// What can't be read isn't there.
std::optional<SaveCopy> ICloudProfileManager::Here() const {
    const Prefs& local = *VorlaPlayerPrefs::LocalPrefs();
    const std::string save = LocalSave();
    if (save.empty() || (local.IsDamaged() && !IsSaveLoaded())) return std::nullopt;
    return Describe(save, Of(local));
}

std::optional<SaveCopy> ICloudProfileManager::Cloud() const {
    const std::string save = Store().GetString(k_save);
    if (save.empty() || !m_hasProgress(save)) return std::nullopt;
    return Describe(save, CloudEntries());
}

ValueMap ICloudProfileManager::CloudEntries() const {
    ValueMap entries = Store().Snapshot();
    RemoveWhatIsNoMoney(entries);
    return entries;
}

// --- One takes the other's place

// What is here came from the cloud's copy, or takes its place.
void ICloudProfileManager::KeepLocalCopy() {
    Prefs& local = *VorlaPlayerPrefs::LocalPrefs();
    if (const auto cloud = Cloud()) local.SetString(k_history, WithMark(cloud->history, cloud->mark));
    KeepAnswers(local, Store().Snapshot());
    PaidPurchases::Hear(local, PaidPurchases::KnownTo(Store()), Account());
    local.SetInt(k_deletions, Store().GetInt(k_deletions));
    Mirror(LocalSave());
    VorlaPlayerPrefs::MarkResolved();
    VorlaStore::GiveOwed();
}

// Before the save is loaded: it will find the cloud's in its file.
void ICloudProfileManager::TakeCloudCopy() {
    VorlaPlayerPrefs::Hold();
    CopyServerToLocal();
    VorlaPlayerPrefs::Release();
    VorlaSaveManager::ReplaceLocal(VorlaSaveManager::k_saveName, GetString(k_save, ""));
}

// In a running game VorlaSaveManager takes one of the two saves, and has the preferences follow by one of these.
void ICloudProfileManager::ResolveConflictTakeLocalPrefs() {
    if (Judge() == Verdict::BeginAnew) return Meet(true);  // deleted while the player was thinking
    LogProfile("ResolveConflictTakeLocal");
    KeepLocalCopy();
    m_paused = false;
    NoteProgress();
    Push();
}

void ICloudProfileManager::ResolveConflictTakeCloudPrefs() {
    if (Judge() == Verdict::BeginAnew) return Meet(true);
    LogProfile("ResolveConflictTakeCloud");
    CopyServerToLocal();
    m_paused = false;
}

void ICloudProfileManager::CopyServerToLocal() {
    Prefs& local = *VorlaPlayerPrefs::LocalPrefs();
    const ValueMap entries = CloudEntries(), before = Of(local);
    const std::string paid = PaidPurchases::KnownTo(local);
    local.Clear();
    for (const auto& [serverKey, value] : entries) {
        if (!IsPreference(serverKey)) continue;
        // "~" for a dot, and a double for any number, are a server's way to write them.
        std::string key = serverKey;
        std::ranges::replace(key, '~', '.');
        const bool isWhole = value.GetKind() == Value::Kind::Int32 || value.GetKind() == Value::Kind::Int64;
        const bool isDouble = value.GetKind() == Value::Kind::Double;
        if (isWhole || (isDouble && key.starts_with('i')))
            local.SetInt(key, value.AsInt());
        else if (value.GetKind() == Value::Kind::Float || (isDouble && key.starts_with('f')))
            local.SetFloat(key, value.AsFloat());
        else if (value.IsText())
            local.SetString(key, *value.Text());
        else if (value.GetKind() == Value::Kind::Bool)
            local.SetBool(key, value.AsBool());
        else if (!isDouble)
            VorlaCore::LogWarning("CloudProfileManager: Could not get the type for server key: " + serverKey);
    }
    const Value* save = entries.Find(k_save);
    const SaveCopy copy = Describe(save ? save->AsText() : LocalSave(), entries);
    local.SetString(k_noted, copy.mark);
    local.SetString(k_history, WithMark(copy.history, copy.mark));
    PaidPurchases::Hear(local, paid, Account());
    KeepAnswers(local, before);
    Mirror(save ? save->AsText() : LocalSave());
    local.Save();
    VorlaPlayerPrefs::MarkResolved();
    TellOfUpdate();
}

// Whoever reads a preference asks the copy first, so it must know what was changed without it.
void ICloudProfileManager::Mirror(const std::string& save) {
    m_profile = {};
    for (const auto& [key, value] : *VorlaPlayerPrefs::LocalPrefs()) {
        if (IsPreference(key) && IsValidKey(key)) m_profile[key] = value;
    }
    if (!save.empty()) m_profile[k_save] = save;
}

void ICloudProfileManager::TellOfUpdate() {
    if (!VorlaPlayerPrefs::Exists() || VorlaPlayerPrefs::Get()->PrefsUpdatedEvent.IsEmpty()) return;
    LogProfile("firing PrefsUpdatedEvent...");
    VorlaPlayerPrefs::Get()->PrefsUpdatedEvent();
}

// --- To the cloud

void ICloudProfileManager::Sync() {
    if (m_paused || m_isDeleting || VorlaPlayerPrefs::IsHeld()) return;
    NoteProgress();
    if (VorlaPlayerPrefs::ConflictInProgress()) return;
    if (!m_isProfileAvailable) return Look();                          // until now nobody could be reached
    if (Prefs* local = VorlaPlayerPrefs::LocalPrefs()) local->Save();  // none at the very end
    m_profile[k_save] = LocalSave();                                   // as it is now, with the preferences of now
    Push();  // also while an exchange runs: should the game end now, the last one takes it along
    if (std::exchange(m_isSending, true)) return;
    Store().Synchronise([this](bool isDone) {
        m_isSending = false;
        const int32_t version = Store().IntInCloud(k_version);
        if (isDone) ServerProfileSaved(version);
        Synchronised(isDone);
        if (isDone && version != m_version) Sync();  // there was more meanwhile
    });
}

void ICloudProfileManager::ServerProfileSaved(int32_t version) {
    const bool isTaken = !VorlaPlayerPrefs::ConflictInProgress();
    if (isTaken) VorlaPlayerPrefs::SetInt(k_version, version, false);
    LogProfile("ServerProfileSaved - server v" + std::to_string(version) +
               (isTaken ? "" : " NOT taken due to conflict!"));
}

// When the player last achieved something here, and what the cloud is about to have had. It is kept here first:
// else what we sent ourselves might come back as somebody else's.
void ICloudProfileManager::NoteProgress() {
    if (!VorlaPlayerPrefs::LocalPrefs() || !IsSaveLoaded()) return;  // none at the very end
    const std::string mark = Here()->mark;
    if (mark != VorlaPlayerPrefs::GetString(k_noted, "", false)) {
        VorlaPlayerPrefs::SetString(k_noted, mark, false);
        VorlaPlayerPrefs::SetString(k_timeStamp, FormatDouble(UtcNow().ToUnixSeconds()));
    }
    if (m_isProfileAvailable && !VorlaPlayerPrefs::ConflictInProgress())
        VorlaPlayerPrefs::SetString(k_history, WithMark(VorlaPlayerPrefs::GetString(k_history), mark));
}

void ICloudProfileManager::Push() {
    CloudStore& store = Store();
    if (const auto& user = store.ActiveUser())
        m_profile["userId"] = user->id;
    else
        VorlaLoggingController::LogError("CLOUDPREFS WriteToCloud No active user!");
    m_profile["device"] = VorlaCore::VendorIdentifier();
    m_profile["saveId"] = m_saveId;
    m_profile[k_game] = VorlaCore::GetBundleVersion();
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
            case Value::Kind::Double: store.SetInt(key, value.AsInt()); break;
            case Value::Kind::Float: store.SetFloat(key, value.AsFloat()); break;
            case Value::Kind::Text: store.SetString(key, *value.Text()); break;
            case Value::Kind::Bool: store.SetBool(key, value.AsBool()); break;
            default: VorlaLoggingController::LogError("CLOUDPREFS can't write " + key);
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
        ClearCloud();
        const auto answer = std::make_shared<std::optional<bool>>();
        Store().Synchronise([answer](bool isDone) { *answer = isDone; });
        co_await Until([&] { return *answer || GetWorld().Time().real >= latest; });
        if (!*answer) break;
        if (!**answer || Store().Snapshot().Size() > 1) continue;
        DeleteLocalData();
        GetWorld().AskToQuit();
        co_return;
    }
    m_isDeleting = false;
    Push();  // or the next exchange would empty it all the same
    if (onFailure) onFailure();
}

// All but a word for the player's other phones.
void ICloudProfileManager::ClearCloud() {
    const int32_t before = Store().IntInCloud(k_deletions);
    for (const auto& [key, value] : Store().Snapshot()) Store().Remove(key);
    Store().SetInt(k_deletions, before + 1);
}

void ICloudProfileManager::DeleteLocalData() {
    if (VorlaNotifications::Exists()) VorlaNotifications::Get()->RemoveAllLocalNotifications();
    // What another player has paid for on this phone may be known nowhere else.
    const std::string others = PaidPurchases::OfOthers();
    Prefs next("next", false);
    next.SetString(PaidPurchases::k_heardOf, others);
    DeletedAccount::Mark(others.empty() ? "" : next.ToString());
}

// --- Values

bool ICloudProfileManager::IsSignedIn() const { return VorlaBackend::IsLoggedIn(); }
bool ICloudProfileManager::IsValidKey(const std::string& key) const { return Utf16Length(key) <= k_maxKeyLength; }

int32_t ICloudProfileManager::GetInt(const std::string& key, int32_t def) {
    const Value* value = m_profile.Find(key);
    return value ? value->AsInt(def) : def;
}
bool ICloudProfileManager::GetBool(const std::string& key, bool def) {
    const Value* value = m_profile.Find(key);
    return value ? value->AsBool(def) : def;
}
float ICloudProfileManager::GetFloat(const std::string& key, float def) {
    const Value* value = m_profile.Find(key);
    return value ? value->AsFloat(def) : def;
}
std::string ICloudProfileManager::GetString(const std::string& key, const std::string& def) {
    const Value* value = m_profile.Find(key);
    return value && value->IsText() ? *value->Text() : def;
}

void ICloudProfileManager::Delete(const std::string& key) {
    m_profile.Remove(key);
    Store().Remove(key);
}

void ICloudProfileManager::DeleteAll() {
    m_profile = {};
    ClearCloud();
    Store().Synchronise();
}
