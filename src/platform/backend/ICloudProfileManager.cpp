#include "platform/backend/ICloudProfileManager.h"

#include <algorithm>
#include <array>
#include <map>

#include "engine/base/Clock.h"
#include "engine/base/Codes.h"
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
#include "platform/save/PaidPurchases.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/store/VorlaStore.h"

COMPONENT(ICloudProfileManager)

namespace {

constexpr const char* k_save = "dat";
constexpr const char* k_version = "version";
constexpr const char* k_game = "game";        // the version of the game that wrote last
constexpr const char* k_history = "history";  // see SaveCopy
constexpr const char* k_timeStamp = "timeStamp";

// Only here
constexpr const char* k_taken = "takenFromCloud";  // the mark of what was last taken from there
constexpr const char* k_noted = "notedProgress";   // the mark to which the time stamp belongs

constexpr std::array k_money{"Premium", "Workshop", "Prestige", "LifetimeEarnings"};

constexpr int k_emptyingTries = 3;        // other phones may write at the same moment
constexpr double k_longestEmptying = 15;  // s

// What the profile itself keeps, and what must never get into the cloud.
bool IsPreference(const std::string& key) {
    for (const char* own : {k_save, k_game, k_history, k_taken, k_noted, "saveId"}) {
        if (key == own) return false;
    }
    return !key.starts_with("RESTAPIToken");
}

// What the player would miss: money, looks and the run on the card road. All else is in the save, or is no loss.
bool IsProgress(const std::string& key) {
    return std::ranges::find(k_money, key) != k_money.end() || key.starts_with("OwnsCosmetic_") || key == "H2WState";
}

// A save and the preferences beside it.
template <class Entries>
SaveCopy Describe(const std::string& save, const Entries& preferences) {
    SaveCopy copy = VorlaSaveManager::Describe(save);
    std::map<std::string, std::string> progress;
    for (const auto& [key, value] : preferences) {
        if (IsProgress(key)) progress[key] = value.AsText();
    }
    std::string all = copy.mark;
    for (const auto& [key, value] : progress) all += "/" + key + "=" + value;
    constexpr size_t k_length = 12;  // of a mark; a hundred of them are kept
    copy.mark = ToHex(Md5(all)).substr(0, k_length);
    return copy;
}

// What the player has agreed to and his parents have said. It holds for him, whichever save he keeps.
constexpr const char *k_acceptedTerms = "TermsOfServiceAcceptanceKey", *k_parentsId = "KwsUserId",
                     *k_parentEmail = "KwsParentEmail", *k_parentsAnswer = "HasParentalPermission";

template <class Entries>
Value Answers(const Entries& preferences) {
    ValueMap answers;
    for (const auto& [key, value] : preferences) {
        if (key == k_acceptedTerms || key == k_parentsId || key == k_parentEmail || key == k_parentsAnswer)
            answers[key] = value;
    }
    return answers;
}

void KeepAnswers(Prefs& kept, const Value& givenUp) {
    const int terms = givenUp[k_acceptedTerms].AsInt();
    if (terms > kept.GetInt(k_acceptedTerms)) kept.SetInt(k_acceptedTerms, terms);

    const bool isAllowed = givenUp[k_parentsAnswer].AsBool() && !kept.GetBool(k_parentsAnswer);
    const std::string parent = givenUp[k_parentsId].AsText();
    if (parent.empty() || (!kept.GetString(k_parentsId).empty() && !isAllowed)) return;
    kept.SetString(k_parentsId, parent);
    kept.SetString(k_parentEmail, givenUp[k_parentEmail].AsText());
    if (isAllowed) kept.SetBool(k_parentsAnswer, true);
}

bool IsSaveLoaded() { return VorlaSaveManager::Instance() && VorlaSaveManager::Current(); }

}  // namespace

CloudStore& ICloudProfileManager::Store() const { return GetWorld().Service<Phone>().Get<CloudStore>(); }

std::string ICloudProfileManager::Account() const {
    const auto& user = Store().ActiveUser();
    return user ? user->id : "";
}

bool ICloudProfileManager::CanUseCloudSave() const { return Store().IsAvailable(); }
bool ICloudProfileManager::IsAvailable() const { return m_isProfileAvailable && Store().IsAvailable(); }

void ICloudProfileManager::OnWake() {
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized,
                [this] { VorlaPlayerPrefs::Get()->CloudPrefsConflictEvent.Add(this, [this] { OnConflict(); }); });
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
    const SaveChoice choice = Choose();
    if (!CanReadCloud() || choice == SaveChoice::Ask || (choice == SaveChoice::Cloud && IsSaveLoaded()))
        Postpone(choice);
    else if (choice == SaveChoice::Cloud)
        TakeCloudFiles();
    else
        TakeLocalCopy();
    m_isProfileAvailable = m_initialSyncComplete = true;
    TellOfUpdate();
    if (m_hasGameStarted) VorlaStore::GiveOwed();
}

void ICloudProfileManager::OnDataChanged(CloudChange change) {
    if (change == CloudChange::QuotaViolation)
        VorlaLoggingController::LogError("Unable to sync iCloud data, the profile has exceeded the allowed size.");
    if (change != CloudChange::ServerChange || !m_initialSyncComplete || m_isDeleting) return;
    const SaveChoice choice = Choose();
    if (!CanReadCloud() || choice == SaveChoice::Ask || choice == SaveChoice::Cloud) return Postpone(choice);
    PaidPurchases::Hear(*VorlaPlayerPrefs::LocalPrefs(), PaidPurchases::KnownTo(Store()), Account());
    MirrorPreferences();
    if (m_hasGameStarted) VorlaStore::GiveOwed();
}

// Until the game has a moment for it. Meanwhile nothing is sent.
void ICloudProfileManager::Postpone(SaveChoice choice) {
    FillConflictData(Store().Snapshot());
    VorlaPlayerPrefs::MarkUnresolved();
    if (!CanReadCloud()) return;
    m_postponed = choice;
    NewsCame();
}

SaveChoice ICloudProfileManager::Choose() const {
    const auto here = Here(), cloud = Cloud();
    // A phone that only looks in writes, too. No game starts anew for that.
    if (IsSaveLoaded() && here && cloud && here->mark == cloud->mark) return SaveChoice::Same;
    const SaveChoice choice = WhichSave(here, cloud);
    if (choice != SaveChoice::Ask || !m_hasProgress) return choice;
    const bool isAnythingHere =
        m_hasProgress(VorlaSaveManager::LocalCopy(VorlaSaveManager::k_saveName)).value_or(false);
    return isAnythingHere ? choice : SaveChoice::Cloud;  // nobody is asked about nothing
}

// What can't be read isn't there.
std::optional<SaveCopy> ICloudProfileManager::Here() const {
    const Prefs& local = *VorlaPlayerPrefs::LocalPrefs();
    const std::string save = VorlaSaveManager::LocalCopy(VorlaSaveManager::k_saveName);
    if (save.empty() || (local.IsDamaged() && !IsSaveLoaded())) return std::nullopt;
    SaveCopy copy = Describe(save, local);
    copy.history = local.GetString(k_history);
    return copy;
}

std::optional<SaveCopy> ICloudProfileManager::Cloud() const {
    const CloudStore& store = Store();
    const std::string save = store.GetString(k_save);
    if (save.empty() || !IsCloudWhole()) return std::nullopt;
    SaveCopy copy = Describe(save, store.Snapshot());
    const Prefs& local = *VorlaPlayerPrefs::LocalPrefs();
    copy.history = store.GetString(k_history);
    // It has had what came from there, also when it was emptied since. Another account's has not.
    if (local.GetString(PaidPurchases::k_account) == Account())
        copy.history = WithMark(copy.history, local.GetString(k_taken));
    return copy;
}

bool ICloudProfileManager::IsCloudWhole() const {
    const ValueMap cloud = Store().Snapshot();
    const auto isNumber = [&](const char* key) {
        const Value* value = cloud.Find(key);
        return !value || value->IsNumber();
    };
    const std::string save = Store().GetString(k_save);
    return std::ranges::all_of(k_money, isNumber) && (save.empty() || !m_hasProgress || m_hasProgress(save));
}

// What our own version can't read is damaged, and may be replaced.
bool ICloudProfileManager::CanReadCloud() const {
    return IsCloudWhole() || Store().GetString(k_game) == VorlaCore::GetBundleVersion();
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
    VorlaSaveManager::ReplaceLocal(VorlaSaveManager::k_saveName, GetString(k_save, ""));
}

// Whoever reads a preference asks the copy first, so it must know what was changed without it.
void ICloudProfileManager::TakeLocalCopy() {
    Prefs& local = *VorlaPlayerPrefs::LocalPrefs();
    const auto cloud = Cloud();  // what is here came from it, or takes its place
    if (cloud) local.SetString(k_history, WithMark(cloud->history, cloud->mark));
    KeepAnswers(local, Answers(Store().Snapshot()));
    PaidPurchases::Hear(local, PaidPurchases::KnownTo(Store()), Account());
    ValueMap profile;
    for (const auto& [key, value] : m_profile) {
        if (!IsPreference(key)) profile[key] = value;
    }
    m_profile = std::move(profile);
    MirrorPreferences();
    TakeLocalSave();
}

void ICloudProfileManager::MirrorPreferences() {
    for (const auto& [key, value] : *VorlaPlayerPrefs::LocalPrefs()) {
        if (IsPreference(key) && IsValidKey(key)) m_profile[key] = value;
    }
}

void ICloudProfileManager::TakeLocalSave() {
    const std::string save = VorlaSaveManager::LocalCopy(VorlaSaveManager::k_saveName);
    if (!save.empty()) m_profile[k_save] = save;
}

void ICloudProfileManager::ResolveConflictTakeLocalPrefs() {
    Log("ResolveConflictTakeLocal");
    m_version = std::max(m_version, Store().GetInt(k_version));
    TakeLocalCopy();
    VorlaPlayerPrefs::SetInt(k_version, m_version, false);
    VorlaPlayerPrefs::MarkResolved();
    m_conflictPopupPending = m_paused = false;
    m_postponed.reset();
    m_resaveProfile = true;
    NoteProgress();
    Push();
}

void ICloudProfileManager::ResolveConflictTakeCloudPrefs() {
    Log("ResolveConflictTakeCloud");
    TakeSnapshot();
    CopyServerToLocal(m_profile, true);
    m_conflictPopupPending = m_paused = false;
    m_postponed.reset();
}

void ICloudProfileManager::CopyServerToLocal(const Value& profile, bool clearLocal) {
    Prefs* local = VorlaPlayerPrefs::LocalPrefs();
    const ValueMap entries = profile.IsMap() ? *profile.Map() : m_profile;
    const std::string paid = PaidPurchases::KnownTo(*local);
    const Value answers = Answers(*local);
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
    const auto text = [&](const char* key) {
        const Value* value = entries.Find(key);
        return value ? value->AsText() : "";
    };
    const std::string mark = Describe(text(k_save), entries).mark;
    local->SetString(k_taken, mark);
    local->SetString(k_noted, mark);
    local->SetString(k_history, WithMark(text(k_history), mark));
    PaidPurchases::Hear(*local, paid, Account());
    KeepAnswers(*local, answers);
    MirrorPreferences();  // with what is owed
    local->Save();
    VorlaPlayerPrefs::MarkResolved();
    TellOfUpdate();
}

void ICloudProfileManager::CopyCloudToLocalPrefs(bool clearLocal) {
    Prefs* local = VorlaPlayerPrefs::LocalPrefs();
    if (clearLocal) local->Clear();
    for (const auto& [key, value] : m_profile) {
        switch (value.GetKind()) {
            case Value::Kind::Int32: local->SetInt(key, value.AsInt()); break;
            case Value::Kind::Int64:
                local->SetInt(key, static_cast<int32_t>(value.AsInt64()));
                break;  // its lower half
            case Value::Kind::Double: local->SetInt(key, value.AsInt()); break;
            case Value::Kind::Float: local->SetFloat(key, value.AsFloat()); break;
            case Value::Kind::Bool: local->SetBool(key, value.AsBool()); break;
            case Value::Kind::Text: local->SetString(key, *value.Text()); break;
            default: break;
        }
    }
    local->Save();
    VorlaPlayerPrefs::MarkResolved();
    TellOfUpdate();
}

void ICloudProfileManager::OnFrame() {
    if (m_hasGameStarted) Poll();
}

void ICloudProfileManager::Look() {
    if (!m_isDeleting && !m_syncInProgress) Exchange();
}

void ICloudProfileManager::Settle() {
    const auto choice = std::exchange(m_postponed, std::nullopt);
    if (!choice) return;
    // The race that the news waited for may have been won: then there is something to lose here, too.
    const bool mustAsk = *choice == SaveChoice::Ask || Choose() == SaveChoice::Ask;
    VorlaSaveManager::SettleConflict(mustAsk ? ConflictResolution::Prompt : ConflictResolution::TakeServer,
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
    if (m_paused || m_isDeleting || VorlaPlayerPrefs::IsHeld()) return;
    NoteProgress();
    if (VorlaPlayerPrefs::ConflictInProgress()) return;
    if (!m_initialSyncComplete) {  // until now nobody could be reached
        if (!std::exchange(m_syncInProgress, true)) Store().Synchronise([this](bool) { m_syncInProgress = false; });
        return;
    }
    if (Prefs* local = VorlaPlayerPrefs::LocalPrefs()) local->Save();  // none at the very end
    TakeLocalSave();                                                   // as it is now, with the preferences of now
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

// When the player last achieved something here, and what the cloud is about to have had. It is kept here first:
// else what we sent ourselves might come back as somebody else's.
void ICloudProfileManager::NoteProgress() {
    Prefs* local = VorlaPlayerPrefs::LocalPrefs();
    if (!local || !IsSaveLoaded()) return;  // none at the very end
    const std::string mark = Here()->mark;
    if (mark != local->GetString(k_noted)) {
        local->SetString(k_noted, mark);
        local->SetString(k_timeStamp, FormatDouble(UtcNow().ToUnixSeconds()));
    }
    if (!m_initialSyncComplete || VorlaPlayerPrefs::ConflictInProgress()) return;
    local->SetString(k_history, WithMark(Store().GetString(k_history), mark));
    for (const char* key : {k_timeStamp, k_history}) m_profile[key] = local->GetString(key);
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
