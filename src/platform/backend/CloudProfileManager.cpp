/*
 * Translates between the game's preference names and the server's keys, and copies whole sets of
 * values in both directions. The setters and getters work on m_profile in memory; sending and
 * loading are left to BackendProfile. Taking the local side rebuilds m_profile and asks for a
 * save, taking the cloud's side rewrites the local store.
 */
#include "platform/backend/CloudProfileManager.h"

#include <algorithm>

#include "platform/core/VorlaCore.h"

COMPONENT(CloudProfileManager)

namespace {

std::string Escaped(std::string key) {
    // A name must not contain "~" itself, as it would come back from the server as a dot.
    std::ranges::replace(key, '.', '~');
    return key;
}

}  // namespace

// The first call has nothing to save onto, so it loads; later ones save.
void CloudProfileManager::Sync() {
    if (m_isProfileAvailable)
        SaveProfile();
    else
        LoadProfile();
}

// --- Values

void CloudProfileManager::SetInt(const std::string& key, int32_t value) {
    // "version" stays bare because BackendProfile reads and writes it under that very key.
    m_profile[key == "version" ? key : "i" + Escaped(key)] = value;
}
void CloudProfileManager::SetBool(const std::string& key, bool value) { m_profile["b" + Escaped(key)] = value; }
void CloudProfileManager::SetFloat(const std::string& key, float value) { m_profile["f" + Escaped(key)] = value; }
void CloudProfileManager::SetString(const std::string& key, const std::string& value) {
    m_profile[Escaped(key)] = value;
}

int32_t CloudProfileManager::GetInt(const std::string& key, int32_t def) {
    const Value* value = m_profile.Find("i" + Escaped(key));
    // Any kind of number will do, since the server may return 3 as 3.0.
    return value && value->IsNumber() ? value->AsInt() : def;
}
bool CloudProfileManager::GetBool(const std::string& key, bool def) {
    const Value* value = m_profile.Find("b" + Escaped(key));
    return value && value->GetKind() == Value::Kind::Bool ? value->AsBool() : def;
}
float CloudProfileManager::GetFloat(const std::string& key, float def) {
    const Value* value = m_profile.Find("f" + Escaped(key));
    return value && value->IsNumber() ? value->AsFloat() : def;
}
std::string CloudProfileManager::GetString(const std::string& key, const std::string& def) {
    const Value* value = m_profile.Find(Escaped(key));
    return value && value->IsText() ? *value->Text() : def;
}

// --- Between the server's profile and the preferences

void CloudProfileManager::CopyLocalToServer() {
    // This also drops "userId", "device" and "timeStamp"; SaveProfile sets them anew before
    // sending.
    m_profile = {};
    for (const auto& [key, value] : *VorlaPlayerPrefs::LocalPrefs()) {
        if (value.IsText()) SetString(key, *value.Text());
        if (value.GetKind() == Value::Kind::Int32) SetInt(key, value.AsInt());
        if (value.GetKind() == Value::Kind::Float) SetFloat(key, value.AsFloat());
    }
}

void CloudProfileManager::CopyServerToLocal(const Value& profile, bool clearLocal) {
    Prefs* local = VorlaPlayerPrefs::LocalPrefs();
    // A copy of its own, so the loop doesn't depend on m_profile. When the argument is no map, the
    // copy in memory is used instead.
    const ValueMap entries = profile.IsMap() ? *profile.Map() : m_profile;
    if (clearLocal) local->Clear();
    for (const auto& [serverKey, value] : entries) {
        std::string key = serverKey;
        std::ranges::replace(key, '~', '.');
        // Numbers lose their kind on the way through the server, but the key tells it.
        if (value.IsText())
            local->SetString(key, *value.Text());
        else if (value.IsNumber() && key == "version")
            local->SetInt(key, value.AsInt());
        else if (value.IsNumber() && key.starts_with('i'))
            local->SetInt(key.substr(1), value.AsInt());
        else if (value.IsNumber() && key.starts_with('f'))
            local->SetFloat(key.substr(1), value.AsFloat());
        else if (!value.IsNumber())
            VorlaCore::LogWarning("CloudProfileManager: Could not get the type for server key: " + serverKey);
    }
    // Saved and marked as resolved before listeners hear of it, so they find the new values in
    // place.
    local->Save();
    VorlaPlayerPrefs::MarkResolved();
    TellOfUpdate();
}

// --- Conflicts

void CloudProfileManager::ResolveConflictTakeCloudPrefs() {
    Log("ResolveConflictTakeCloud");
    // Clearing removes local entries that the server's profile lacks.
    CopyServerToLocal(m_profile, true);
}

void CloudProfileManager::ResolveConflictTakeLocalPrefs() {
    Log("ResolveConflictTakeLocal");
    CopyLocalToServer();
    VorlaPlayerPrefs::MarkResolved();
    // A flag instead of a call to SaveProfile, because this may run while a load is still being
    // answered; Poll sends it when the state is Idle.
    m_resaveProfile = true;
}
