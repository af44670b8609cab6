/*
 * Keeps a copy of the player's profile in memory and carries it to and from the server, one
 * exchange at a time. m_state is the gate: a load or save leaves Idle, and its answer handler
 * decides when Idle returns. Requests that must wait are left as flags, which Poll picks up frame
 * by frame once the game has started. Versions decide which side counts, and the derived class
 * supplies the copying between server keys and local preferences. The first load has to be asked
 * for directly, since Poll does nothing in Init.
 */
#include "platform/backend/BackendProfile.h"

#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"

// The component is passed in because this class isn't one itself, yet subscriptions and routines
// need an owner. The conflict handler is added at GameInitialized, before Poll begins at
// GameStarted. Both lambdas hold plain pointers, so the component and this object must live
// equally long; in CloudProfileManager they are the same object.
void BackendProfile::Subscribe(Component& component) {
    SubscribeTo(component, BootCodes::BOOT_GameInitialized, [this, &component] {
        VorlaPlayerPrefs::Get()->CloudPrefsConflictEvent.Add(&component, [this] { OnConflict(); });
    });
    SubscribeTo(component, BootCodes::BOOT_GameStarted, [this, &component] { component.StartRoutine(Poll()); });
}

bool BackendProfile::IsSignedIn() const { return VorlaBackend::IsLoggedIn(); }
// The length is counted in UTF-16 units, not in bytes: an "é" counts as one, most emoji as two.
bool BackendProfile::IsValidKey(const std::string& key) const {
    return Utf16Length(key) <= ProfileEntries::k_maxKeyLength;
}

void BackendProfile::Log(const std::string& message) { VorlaCore::Log("CloudProfileManager: " + message); }

void BackendProfile::SetState(State state) {
    Log("changing state from " + EnumName(m_state) + " to " + EnumName(state));
    m_state = state;
}

// 0 when no version was ever stored, which makes the local side older than any numbered profile of
// the server.
int32_t BackendProfile::LocalVersion() { return VorlaPlayerPrefs::GetInt("version", 0, false); }

double BackendProfile::LastLocalWrite() {
    const Prefs* local = VorlaPlayerPrefs::LocalPrefs();
    return local ? local->LastWriteAccessUTC().ToUnixSeconds() : 0;
}

void BackendProfile::LogVersions(const std::string& what) const {
    Log(what + " - local v" + std::to_string(LocalVersion()) + " vs server v" + std::to_string(m_version));
}

// Call this after the local preferences are complete, because listeners run inside the call.
void BackendProfile::TellOfUpdate() {
    if (!VorlaPlayerPrefs::Exists() || VorlaPlayerPrefs::Get()->PrefsUpdatedEvent.IsEmpty()) return;
    Log("firing PrefsUpdatedEvent...");
    VorlaPlayerPrefs::Get()->PrefsUpdatedEvent();
}

// Version 0 means that the server has no profile yet. ServerProfileLoaded and OnConflict then take
// the local side, and the first save goes out as version 1.
void BackendProfile::CreateProfile() {
    m_profile = {};
    m_version = 0;
    m_isProfileAvailable = true;
}

// Leaves a flag, so it may be called in the middle of an exchange; Poll loads when the state is
// Idle and no conflict is open.
void BackendProfile::ReloadProfile() {
    VorlaCore::Log("Requesting reload profile");
    m_reloadProfile = true;
}

Routine BackendProfile::Poll() {
    while (true) {
        // Waiting comes first in the loop, so that the "continue" below still gives up the frame.
        co_await NextFrame();
        if (m_state != State::Idle || VorlaPlayerPrefs::ConflictInProgress()) continue;
        // The request is cleared before the load starts, so one that arrives during the load
        // counts as a new one. A reload goes ahead of a waiting save, which keeps its flag until a
        // later frame.
        if (std::exchange(m_reloadProfile, false)) {
            Log("Reload profile requested, triggering load");
            LoadProfile();
        } else if (m_resaveProfile && !m_paused) {
            SaveProfile();
        }
    }
}

// --- Loading

void BackendProfile::LoadProfile() {
    // Starts from Idle, or from Init for the first load. A call during another exchange is
    // dropped, whereas SaveProfile remembers its own.
    if (m_state != State::Idle && m_state != State::Init) return;
    SetState(State::Loading);
    m_lastUserId = VorlaBackend::UserId();
    const Ref<BackendProfile> self(this);  // answers end with it
    VorlaBackend::Execute(
        "GetUserProfile", ValueMap(),
        [this, self](const Value& response) {
            if (!self) return;
            // The state is still Loading in here, so whatever OnLoaded settles can't send at once
            // and has to leave m_resaveProfile for Poll.
            Guarded("the loaded profile", nullptr, [&] { OnLoaded(response); });
            m_autoResolutionEnabled = true;
            SetState(State::Idle);
        },
        [](int code, const std::string& message) {
            VorlaLoggingController::LogError(
                "CloudProfileManager: error loading user profile, code=" + std::to_string(code) + " error=" + message);
        },
        VorlaBackend::k_maxRetries);
}

void BackendProfile::OnLoaded(const Value& response) {
    // An answer that is no map changes nothing; one without a "userProfile" map means a player
    // whom the server doesn't know.
    if (!response.IsMap()) return;
    const Value& profile = response["userProfile"];
    if (!profile.IsMap()) {
        CreateProfile();
        return ServerProfileLoaded();
    }
    m_profile = *profile.Map();
    m_version = profile["version"].AsInt();
    // Written back as an integer, whatever kind of number the server sent.
    m_profile["version"] = m_version;
    m_isProfileAvailable = true;
    Log("loaded user profile with version: " + std::to_string(m_version));
    // With "force" the server's profile wins without a look at the versions.
    if (response["force"].AsBool())
        ResolveConflictTakeCloudPrefs();
    else
        ServerProfileLoaded();
}

// Local 3 against server 5 takes the server's copy. Local 5 against server 5 keeps what is here,
// as does version 0.
void BackendProfile::ServerProfileLoaded() {
    LogVersions("ServerProfileLoaded");
    VorlaPlayerPrefs::SetConflictInProgress(true);
    if (m_version != 0 && LocalVersion() < m_version)
        CopyServerToLocal(m_profile, true);
    else
        ResolveConflictTakeLocalPrefs();
}

// Without clearLocal this is a merge: entries that the copy lacks stay as they are. The local
// store must exist.
void BackendProfile::CopyCloudToLocalPrefs(bool clearLocal) {
    Prefs* local = VorlaPlayerPrefs::LocalPrefs();
    if (clearLocal) local->Clear();
    for (const auto& [key, value] : m_profile) {
        switch (value.GetKind()) {
            case Value::Kind::Int32: local->SetInt(key, value.AsInt()); break;
            case Value::Kind::Int64:
                // 4294967301, which is 2^32 + 5, is stored as 5.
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

// --- Saving

void BackendProfile::SaveProfile() {
    // A save that can't go now is remembered for Poll; one that can go clears the flag, so it
    // isn't sent twice.
    m_resaveProfile = m_state != State::Idle || m_paused;
    if (m_resaveProfile) return;
    SetState(State::Saving);
    // Kept for the answer, since another user may have signed in by then; OnSaved logs both.
    const std::string userId = VorlaBackend::UserId();
    VorlaCore::Log("VorlaPlayerPrefs[Server]: SaveProfile userId=" + userId +
                   " deviceId=" + VorlaCore::DeviceIdentifier() + " ...");
    SetString("userId", userId);
    SetString("device", VorlaCore::DeviceIdentifier());
    SetString("timeStamp", FormatDouble(LastLocalWrite()));
    // m_version itself rises in OnSaved, once the server has agreed. At 4 the profile goes out as
    // 5, and after an error the next try is 5 again.
    m_profile["version"] = m_version + 1;
    Log("Non-delta save...");
    const Ref<BackendProfile> self(this);  // answers end with it
    VorlaBackend::Execute(
        "SetUserProfile", ValueMap{{"userProfile", m_profile}},
        [this, self, userId](const Value& response) {
            if (!self) return;
            Guarded("the saved profile", nullptr, [&] { OnSaved(response, userId); });
            SetState(State::Idle);
        },
        [this, self](int, const std::string& message) {
            if (!self) return;
            Log("user profile save error: " + message);
            SetState(State::Idle);
        },
        VorlaBackend::k_maxRetries);
}

void BackendProfile::OnSaved(const Value& response, const std::string& userId) {
    if (!response.IsMap()) return;
    const std::string result = response["result"].AsText();
    Log("user profile save response was: " + result + " userId1=" + userId + " userId2=" + VorlaBackend::UserId());
    if (result == "success" || result == "force") {
        ++m_version;
        // The copy comes before ServerProfileSaved: with "force" it clears the local store, and a
        // version written earlier would be lost.
        if (response["forceBack"].IsMap()) CopyServerToLocal(response["forceBack"], result == "force");
        ServerProfileSaved(m_version);
    }
    const Value& current = response["currentProfile"];
    // "sync" means that the server holds another version than expected. Its profile replaces the
    // copy here, so that OnConflict compares with what is really there.
    if (result != "sync" || !current.IsMap()) return;
    Log("user profile version " + std::to_string(m_version + 1) + " save failed as version " +
        current["version"].AsText() + " found on the server.");
    m_profile = *current.Map();
    m_version = current["version"].AsInt();
    RaiseConflict("ServerProfileConflict");
}

void BackendProfile::ServerProfileSaved(int32_t version) {
    // During a conflict the local version stays behind, so the preferences aren't labelled with a
    // version that they may not match.
    const bool isTaken = !VorlaPlayerPrefs::ConflictInProgress();
    if (isTaken) VorlaPlayerPrefs::SetInt("version", version, false);
    Log("ServerProfileSaved - server v" + std::to_string(version) + (isTaken ? "" : " NOT taken due to conflict!"));
}

// --- Conflicts

void BackendProfile::RaiseConflict(const std::string& why) {
    LogVersions(why);
    // Set before the event, because a listener may settle the conflict inside the call. The second
    // look at the flag marks as unresolved just what is still open.
    VorlaPlayerPrefs::SetConflictInProgress(true);
    if (VorlaPlayerPrefs::Exists()) VorlaPlayerPrefs::Get()->CloudPrefsConflictEvent();
    if (VorlaPlayerPrefs::ConflictInProgress()) VorlaPlayerPrefs::MarkUnresolved();
}

void BackendProfile::OnConflict() {
    const int32_t local = LocalVersion();
    Log("resolve conflict between local version " + std::to_string(local) + " and cloud version " +
        std::to_string(m_version));
    const Value* device = m_profile.Find("device");
    const bool isOurs = device && device->AsText() == VorlaCore::DeviceIdentifier();
    // Settled without the player when the server has nothing, or when its profile came from this
    // device and isn't newer. Local 7 against server 7 from this device passes; local 6, or
    // another device, leaves the conflict open with a summary of both sides.
    if (m_version == 0 || (m_autoResolutionEnabled && local >= m_version && isOurs)) {
        Log("auto-resolving");
        return ResolveConflictTakeLocalPrefs();
    }
    ValueMap cloud;  // under the names that the game knows; the server may have others
    for (const char* key : {"Premium", "LifetimeEarnings", "NumCarsOwned"}) cloud[key] = GetInt(key, 0);
    cloud[ProfileEntries::k_timeStamp] = GetString(ProfileEntries::k_timeStamp, "");
    m_conflictData = ProfileEntries::Summarise(*VorlaPlayerPrefs::LocalPrefs(), cloud);
    m_conflictPopupPending = true;
    VorlaPlayerPrefs::MarkUnresolved();
}
