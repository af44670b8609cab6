#pragma once

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/prefs/Prefs.h"

// The player's preferences, reached from everywhere: kept in the store "user"
// and, for the keys that it takes, mirrored into the player's cloud profile.
// Changes reach the file at the end of their frame, but not during a race.
//
// With the cloud in use, reads prefer it where it has the key and HasKey asks
// it alone; writes always go to both.
class VorlaPlayerPrefs : public VorlaSingleton<VorlaPlayerPrefs> {
public:
    class ICloudPrefsProvider {
    public:
        virtual ~ICloudPrefsProvider() = default;
        virtual bool IsAvailable() const = 0;
        virtual bool IsSignedIn() const = 0;
        virtual bool IsValidKey(const std::string& key) const = 0;
        virtual bool HasKey(const std::string& key) const = 0;
        // Staged; they reach the cloud with the next Sync.
        virtual void SetInt(const std::string& key, int32_t value) = 0;
        virtual void SetBool(const std::string& key, bool value) = 0;
        virtual void SetFloat(const std::string& key, float value) = 0;
        virtual void SetString(const std::string& key, const std::string& value) = 0;
        virtual int32_t GetInt(const std::string& key, int32_t def) = 0;
        virtual bool GetBool(const std::string& key, bool def) = 0;
        virtual float GetFloat(const std::string& key, float def) = 0;
        virtual std::string GetString(const std::string& key, const std::string& def) = 0;
        virtual void Delete(const std::string& key) = 0;
        virtual void DeleteAll() = 0;
        virtual void Sync() = 0;
        virtual void ResolveConflictTakeCloudPrefs() = 0;
        virtual void ResolveConflictTakeLocalPrefs() = 0;
    };

    static void SetInt(const std::string& key, int32_t value, bool bUseCloudIfAvailable = true);
    static void SetBool(const std::string& key, bool value, bool bUseCloudIfAvailable = true);
    static void SetFloat(const std::string& key, float value, bool bUseCloudIfAvailable = true);
    static void SetString(const std::string& key, const std::string& value, bool bUseCloudIfAvailable = true);
    static int32_t GetInt(const std::string& key, int32_t def = 0, bool bUseCloudIfAvailable = true);
    static bool GetBool(const std::string& key, bool def = false, bool bUseCloudIfAvailable = true);
    static float GetFloat(const std::string& key, float def = 0, bool bUseCloudIfAvailable = true);
    static std::string GetString(const std::string& key, const std::string& def = {}, bool bUseCloudIfAvailable = true);
    static bool HasKey(const std::string& key, bool bUseCloudIfAvailable = true);
    static void DeleteKey(const std::string& key, bool bUseCloudIfAvailable = true);
    static void DeleteAll(bool bUseCloudIfAvailable = true);

    static void CloudSync();
    // For SavedAsOne: until it is released, nothing is written, here or in the cloud.
    static void Hold();
    static bool Release();  // whether that was the last one
    static bool IsHeld() { return g_state->holds > 0; }
    static void BackupTo(const std::string& storeName);
    static void RestoreFrom(const std::string& storeName);

    // A conflict between cloud and device switches the cloud off until it is resolved.
    static void MarkUnresolved();
    static void MarkResolved();
    static void ResolveConflictTakeCloudPrefs();
    static void ResolveConflictTakeLocalPrefs();

    // May be installed before this service exists. Reads as none once it is destroyed.
    static void SetCloudPrefsInstance(Ref<ICloudPrefsProvider> provider) { g_state->provider = provider; }
    static ICloudPrefsProvider* CloudPrefsInstance() { return g_state->provider.Get(); }
    static Prefs* LocalPrefs();

    static bool UseCloud() { return g_state->useCloud; }
    static void SetUseCloud(bool use) { g_state->useCloud = use; }
    static bool UseLocalFallThru() { return g_state->useLocalFallThru; }
    static void SetUseLocalFallThru(bool use) { g_state->useLocalFallThru = use; }
    static bool ConflictInProgress() { return g_state->conflictInProgress; }
    static void SetConflictInProgress(bool inProgress) { g_state->conflictInProgress = inProgress; }
    static Multicast<>& RequestCloudPrefsInstance() { return g_state->requestCloudPrefsInstance; }

    Multicast<> CloudPrefsConflictEvent;  // raised by a profile on the game's server
    Multicast<> PrefsUpdatedEvent;        // by the cloud profile, after it has changed the local store

    void OnWake() override;
    void OnPause(bool isPaused) override;
    void OnQuit() override;

private:
    struct State {
        std::unique_ptr<Prefs> local;  // none until this service wakes
        Ref<ICloudPrefsProvider> provider;
        bool useCloud = true, useLocalFallThru = true, conflictInProgress = false;
        Multicast<> requestCloudPrefsInstance;
        int holds = 0;
        bool wasSavingBlocked = false;  // before the first of them
    };
    static constexpr PerRun<State, VorlaPlayerPrefs> g_state{};

    static ICloudPrefsProvider* Cloud(bool isWanted);  // null when it isn't to be used now
    Routine SaveChanges();
};
