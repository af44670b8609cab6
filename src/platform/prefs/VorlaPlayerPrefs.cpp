/*
 * Gives the game one set of player values, kept in the local store "user" and, when one is
 * available, in a cloud store too. Writes go to both, while reads choose one. The local store only
 * notes changes; a routine saves them at the frame's end, and pausing or quitting forces a save.
 * Hold suspends all of these saves until the matching Release, and an unresolved conflict switches
 * the cloud off. Before OnWake there is no local store, so it has to run first.
 */
#include "platform/prefs/VorlaPlayerPrefs.h"

#include <utility>

#include "platform/core/VorlaCore.h"
#include "platform/save/VorlaSaveManager.h"

COMPONENT(VorlaPlayerPrefs)

namespace {
void Log(const std::string& message) { VorlaCore::Log("VorlaPlayerPrefs: " + message, {"PlayerPrefs"}); }
}  // namespace

void VorlaPlayerPrefs::OnWake() {
    // Has to precede the next line, since the constructor of Prefs reads the file at once and a
    // replacement left halfway must be dealt with by then.
    FinishTogether(Prefs::MarkOfTogether());
    // False means that a setter doesn't save by itself: SaveChanges writes all changes of a frame
    // together.
    g_state->local = std::make_unique<Prefs>("user", false);
    VorlaSaveManager::StepBackIfDamaged(*g_state->local);
    StartRoutine(SaveChanges());
    g_state->requestCloudPrefsInstance();
    const auto provider = g_state->provider;
    Log(std::string("Cloud storage is ") + (provider && provider->IsAvailable() ? "AVAILABLE" : "UNAVAILABLE"));
}

Routine VorlaPlayerPrefs::SaveChanges() {
    while (true) {
        co_await FrameEnd();
        // Unforced, so during a race it does nothing and the store stays dirty; this check then
        // tries again each frame until saving is allowed.
        if (g_state->local->Dirty() && !IsHeld()) g_state->local->Save();
    }
}

void VorlaPlayerPrefs::OnPause(bool isPaused) {
    // Forced, since the game may not come back from a pause: this saves even during a race, though
    // not during a hold.
    if (isPaused && !IsHeld()) g_state->local->Save(true);
}

// A closed window ends the game without a pause, perhaps in the middle of a race.
void VorlaPlayerPrefs::OnQuit() {
    if (!IsHeld()) g_state->local->Save(true);
}

Prefs* VorlaPlayerPrefs::LocalPrefs() { return Get() ? g_state->local.get() : nullptr; }

// Gives null unless the caller wants the cloud, no conflict has switched it off, and a provider is
// there and available. Callers take null as "local only".
VorlaPlayerPrefs::ICloudPrefsProvider* VorlaPlayerPrefs::Cloud(bool isWanted) {
    ICloudPrefsProvider* provider = g_state->provider.Get();
    return isWanted && g_state->useCloud && provider && provider->IsAvailable() ? provider : nullptr;
}

// --- Values

namespace {

using Provider = VorlaPlayerPrefs::ICloudPrefsProvider;

// The callback gets stores of two unrelated types, hence the generic lambdas below. A key the
// cloud doesn't accept is still stored locally, so the local store has every value the cloud gets
// from here.
template <class F>
void SetBoth(Prefs* local, Provider* cloud, const std::string& key, const F& set) {
    if (!local) return;
    if (cloud && cloud->IsValidKey(key)) set(*cloud);
    set(*local);
}

template <class T, class F>
T GetEither(Prefs* local, Provider* cloud, const std::string& key, const T& def, const F& get) {
    if (!local) return def;
    // With the fall-through on, a key missing from the cloud is read locally. With it off, an
    // available cloud answers for all keys, also for those it lacks.
    if (cloud && (!VorlaPlayerPrefs::UseLocalFallThru() || cloud->HasKey(key))) return get(*cloud);
    return get(*local);
}

}  // namespace

void VorlaPlayerPrefs::SetInt(const std::string& key, int32_t value, bool useCloud) {
    SetBoth(LocalPrefs(), Cloud(useCloud), key, [&](auto& store) { store.SetInt(key, value); });
}
void VorlaPlayerPrefs::SetBool(const std::string& key, bool value, bool useCloud) {
    SetBoth(LocalPrefs(), Cloud(useCloud), key, [&](auto& store) { store.SetBool(key, value); });
}
void VorlaPlayerPrefs::SetFloat(const std::string& key, float value, bool useCloud) {
    SetBoth(LocalPrefs(), Cloud(useCloud), key, [&](auto& store) { store.SetFloat(key, value); });
}
void VorlaPlayerPrefs::SetString(const std::string& key, const std::string& value, bool useCloud) {
    SetBoth(LocalPrefs(), Cloud(useCloud), key, [&](auto& store) { store.SetString(key, value); });
}

int32_t VorlaPlayerPrefs::GetInt(const std::string& key, int32_t def, bool useCloud) {
    return GetEither(LocalPrefs(), Cloud(useCloud), key, def, [&](auto& store) { return store.GetInt(key, def); });
}
bool VorlaPlayerPrefs::GetBool(const std::string& key, bool def, bool useCloud) {
    return GetEither(LocalPrefs(), Cloud(useCloud), key, def, [&](auto& store) { return store.GetBool(key, def); });
}
float VorlaPlayerPrefs::GetFloat(const std::string& key, float def, bool useCloud) {
    return GetEither(LocalPrefs(), Cloud(useCloud), key, def, [&](auto& store) { return store.GetFloat(key, def); });
}
std::string VorlaPlayerPrefs::GetString(const std::string& key, const std::string& def, bool useCloud) {
    return GetEither(LocalPrefs(), Cloud(useCloud), key, def, [&](auto& store) { return store.GetString(key, def); });
}

bool VorlaPlayerPrefs::HasKey(const std::string& key, bool useCloud) {
    const Prefs* local = LocalPrefs();
    if (const ICloudPrefsProvider* cloud = Cloud(useCloud); local && cloud) return cloud->HasKey(key);
    return local && local->HasKey(key);
}

void VorlaPlayerPrefs::DeleteKey(const std::string& key, bool useCloud) {
    Prefs* local = LocalPrefs();
    if (!local) return;
    if (ICloudPrefsProvider* cloud = Cloud(useCloud)) cloud->Delete(key);
    local->DeleteKey(key);
}

void VorlaPlayerPrefs::DeleteAll(bool useCloud) {
    Prefs* local = LocalPrefs();
    if (!local) return;
    if (ICloudPrefsProvider* cloud = Cloud(useCloud)) cloud->DeleteAll();
    // Unlike the deletion of one key, this asks for a save at once and also removes the copy of a
    // damaged file.
    local->Clear();
}

// --- Whole stores

void VorlaPlayerPrefs::CloudSync() {
    Prefs* local = LocalPrefs();
    if (!local || IsHeld()) return;
    static const std::string k_called = "VorlaPlayerPrefs: CloudSync called";  // by each coin
    VorlaCore::Log(k_called);
    // Saved before the provider syncs. This doesn't look at the dirty flag, so each call writes
    // unless saving is blocked.
    local->Save();
    if (ICloudPrefsProvider* cloud = Cloud(true)) cloud->Sync();
}

void VorlaPlayerPrefs::Hold() {
    // Holds may be nested; only the first one remembers whether saving was blocked already, as in
    // a race, and blocks it. A second would otherwise remember the first one's block.
    if (g_state->holds++ == 0) g_state->wasSavingBlocked = std::exchange(*Prefs::m_blockAutoSave, true);
}

// Each Hold needs exactly one Release. After two holds the first Release returns false and changes
// nothing; the second puts back the remembered state and returns true.
bool VorlaPlayerPrefs::Release() {
    if (--g_state->holds > 0) return false;
    Prefs::m_blockAutoSave = g_state->wasSavingBlocked;
    return true;
}

void VorlaPlayerPrefs::BackupTo(const std::string& storeName) {
    const Prefs* local = LocalPrefs();
    if (!local) return;
    Prefs store(storeName, false);
    // Replaces all that the named store held before; nothing is merged.
    store.Copy(*local);
    store.Save();
}

void VorlaPlayerPrefs::RestoreFrom(const std::string& storeName) {
    Prefs* local = LocalPrefs();
    if (!local) return;
    // The named store should exist: one without a file loads empty, and Copy takes over that
    // emptiness too.
    local->Copy(Prefs(storeName, false));
    local->Save();
}

// --- Conflicts

void VorlaPlayerPrefs::MarkUnresolved() {
    Log("cloud-local prefs conflict - disabling cloud until resolved.");
    // From here on Cloud returns null, so values are read and written only locally until
    // MarkResolved.
    g_state->useCloud = false;
    g_state->conflictInProgress = true;
}

void VorlaPlayerPrefs::MarkResolved() {
    Log("conflict resolved - re-enabling cloud.");
    g_state->useCloud = true;
    g_state->conflictInProgress = false;
}

void VorlaPlayerPrefs::ResolveConflictTakeCloudPrefs() {
    Log("resolving conflict by taking CLOUD prefs.");
    // Has to come before Cloud(true), which gives null while the conflict keeps the cloud off; the
    // provider would never hear of the choice.
    MarkResolved();
    if (ICloudPrefsProvider* cloud = Cloud(true)) cloud->ResolveConflictTakeCloudPrefs();
}

void VorlaPlayerPrefs::ResolveConflictTakeLocalPrefs() {
    Log("resolving conflict by taking LOCAL prefs.");
    MarkResolved();
    if (ICloudPrefsProvider* cloud = Cloud(true)) cloud->ResolveConflictTakeLocalPrefs();
}
