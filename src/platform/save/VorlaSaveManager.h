#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

#include "foundation/Multicast.h"
#include "foundation/PerRun.h"
#include "foundation/VorlaSingleton.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSave.h"
#include "platform/save/WhichSave.h"

ENUM(ConflictResolution, Prompt, TakeServer, TakeLocal, Auto)  // Auto: the one saved more often

// Keeps the root record: in the save file, as one JSON object, and as a copy in
// the player's cloud profile. WhichSave tells which of the two counts. The
// profile asks it first, for the preferences and the save at once, and puts what
// it takes from the cloud into the files.
//
// With each save the player's preferences are written, too, both or neither:
// money stands in the one file, and what it buys in the other. The two before
// them are kept for the day on which one of the new ones can't be read.
//
// The game derives its manager from VorlaSaveManagerOf<Save>. Everything here is
// static and works on the one manager, which Create makes.
class VorlaSaveManager : public Component {
public:
    MEMBER_ENUM(SerializerType, Json, Binary, EncryptedBinary)  // only Json is written

    template <class Manager>
    static Manager& Create() {
        Object& object = Object::Create("SaveManager");
        object.GetWorld().KeepAcrossScenes(object);
        Manager& manager = object.Add<Manager>();
        manager.Init();
        return manager;
    }
    static VorlaSaveManager* Instance() { return g_state->instance.Get(); }
    static VorlaSaveRoot* Current() { return g_state->current.get(); }  // none before LoadSave

    static bool LoadSave(const std::string& name);
    static void SaveLocal(const std::string& name = {});
    static void SaveLocalAsync(const std::string& name = {});  // prepares only; writes no file
    static void SaveServer();                                  // the cloud copy alone, same version
    static void ResetLocal(const std::string& name, bool loadFromCloudCopy);
    static bool LoadCloudCopy();  // into the current record
    static void ClearLocal() { g_state->current = nullptr; }

    // The local file alone. The second form reads on a thread of its own and tells AsyncLoadComplete.
    static bool LoadLocal(const std::string& name);
    static bool LoadLocalAsync(const std::string& name);
    static bool HasSave(const std::string& name);
    static bool SaveExists(const std::string& name) { return HasSave(name); }

    static Multicast<bool>& AsyncLoadComplete() { return g_state->asyncLoadComplete; }
    static Multicast<bool>& AsyncSaveComplete() { return g_state->asyncSaveComplete; }
    static Multicast<>& SaveFailed() { return g_state->saveFailed; }  // the first time since one succeeded
    // The copy on the server: whether it was read, and whether it replaced the one here;
    // whether it was written, and the answer; both records, when the player must choose.
    static Multicast<bool, bool>& CloudLoadComplete() { return g_state->cloudLoadComplete; }
    static Multicast<bool, const Value&>& CloudSaveComplete() { return g_state->cloudSaveComplete; }
    static Multicast<const std::shared_ptr<VorlaSaveRoot>&, const std::shared_ptr<VorlaSaveRoot>&>& CloudConflict() {
        return g_state->cloudConflict;
    }
    static SerializerType SerializerFormat() { return g_state->serializer; }
    static void SetSerializerFormat(SerializerType type) { g_state->serializer = type; }
    static const std::string& LocalSavePath() { return g_state->localSavePath; }
    static void SetLocalSavePath(std::string folder) { g_state->localSavePath = std::move(folder); }
    static void Serialize();                                             // the current record into CurrentMap
    static const ValueMap& CurrentMap() { return g_state->currentMap; }  // the dictionary form of the last save

    static void SaveCloudCopy();

    // --- Another copy of the save: the server's, or what another phone left in the cloud.
    // A choice of Prompt asks the player through CloudConflict, and ResolveConflict answers.
    // Preferences that are in conflict with the cloud's follow the same choice.
    static void LoadServer(ConflictResolution choice);  // asks the server, which may never answer
    static void LoadServer(ConflictResolution choice, const std::string& text);
    static void SettleConflict(ConflictResolution choice, const std::string& serverText);  // knowing that there is one
    static void ResolveConflict(ConflictResolution choice) { g_state->choice = choice; }
    static bool IsInConflict() { return g_state->isInConflict; }  // the player hasn't chosen yet
    static void UpdateServer();                                   // sends what has changed since the last time
    static void OnServerUpdateSuccess(const Value& answer);
    static void OnServerUpdateFailed(int statusCode, const std::string& text);
    static void TestDiffGeneration(const ValueMap& current, const ValueMap& previous, ValueMap& changes,
                                   std::vector<std::string>& removals);

    // The server, as far as saves need it; installed by whoever can reach it.
    struct Server {
        std::function<void(const std::function<void(const std::string&)>& onSuccess,
                           const std::function<void(int, const std::string&)>& onFailure)>
            load;
        std::function<void(const Value& changes, const std::vector<std::string>& removals,
                           const std::function<void(bool)>& onComplete)>
            update;
    };
    static void SetServer(Server server) { g_state->server = std::move(server); }

    // --- For preferences and cloud profile, which come before this manager
    static constexpr const char* k_saveName = "save";
    // Puts both files back to how they were before the last save, if one of them can't be read.
    static void StepBackIfDamaged(Prefs& preferences);
    static std::string LocalCopy(const std::string& name);  // the save as text; empty when there is none
    static void ReplaceLocal(const std::string& name, const std::string& text);  // together with the preferences
    static SaveCopy Describe(const std::string& text);  // its version, and the mark of its progress

    // --- As cipher text: 8 bytes of salt, then AES-256. Whoever reads it needs the same key and
    // start vector. Until a key is set nothing is written or read.
    static std::optional<std::string> SaveEncrypted(const std::string& content, const std::string& salt);
    static std::optional<std::string> LoadEncrypted(const std::string& stream);
    static const std::string& EncryptionKey() { return g_state->encryptionKey; }
    static void SetEncryptionKey(std::string key) { g_state->encryptionKey = std::move(key); }
    static const std::string& EncryptionIV() { return g_state->encryptionIV; }
    static void SetEncryptionIV(std::string vector) { g_state->encryptionIV = std::move(vector); }

    void Init();
    void ExecuteOnMainThread(std::function<void()> action);  // from any thread; runs in the next frame

    void OnFrame() override;
    void OnPause(bool isPaused) override;
    void OnDestroy() override;

protected:
    virtual const Type& RootType() const = 0;
    virtual std::shared_ptr<VorlaSaveRoot> NewRoot() const = 0;
    virtual bool ConflictCheck(VorlaSaveRoot& local, const VorlaSaveRoot& server) const = 0;
    virtual bool HasProgress(const VorlaSaveRoot& save) const = 0;  // something that the player would miss

private:
    using Record = std::shared_ptr<VorlaSaveRoot>;
    struct State {
        Ref<VorlaSaveManager> instance;
        const Type* rootType = nullptr;
        Record current;
        std::shared_ptr<const SaveTypeData> table;
        ValueMap currentMap;
        ValueMap cloudMap, syncingMap;  // what the server has, and what is on its way there
        SerializerType serializer = SerializerType::Json;
        std::string localName, localSavePath;
        bool isBackgroundRunning = false;
        Multicast<bool> asyncLoadComplete, asyncSaveComplete;
        Multicast<> saveFailed;
        std::shared_ptr<std::atomic<bool>> isSaved = std::make_shared<std::atomic<bool>>(true);  // as the writer says
        bool wasSaved = true;
        Multicast<bool, bool> cloudLoadComplete;
        Multicast<bool, const Value&> cloudSaveComplete;
        Multicast<const Record&, const Record&> cloudConflict;
        bool isInConflict = false;
        ConflictResolution choice = ConflictResolution::Prompt;
        Server server;
        std::string encryptionKey, encryptionIV;
    };
    static constexpr PerRun<State, VorlaSaveManager> g_state{};

    // What reading the local file came to; made on any thread, taken over on the main one.
    struct LocalRead {
        Record record;  // none when that failed
        std::optional<ValueMap> map;
        std::vector<std::string> errors;
    };
    LocalRead ReadLocal(const std::string& path, const std::string& name, Record current) const;
    bool TakeOver(LocalRead read, const std::string& name);

    Record FromJson(const std::string& text) const;    // throws
    Record ReadCloudCopy() const;                      // none when there is none, or none that can be read
    Record ReadFiles(const std::string& name) const;   // likewise
    Record FromServer(const std::string& text) const;  // likewise; older servers have the dictionary form
    Routine Settle(Record server, ConflictResolution choice);
    static void TakeServer(const Record& server);
    static void TakeLocal(const Record& server);
    static std::string CurrentAsJson();
    static void WriteSaveFiles();
    static void StampDevice();

    std::mutex m_mutex;
    std::vector<std::function<void()>> m_actions;
    std::thread m_loader;
};

// What belongs together, such as paying and getting, or all that a race brings.
// While one lives nothing is written, whoever asks; its end writes all at once.
class SavedAsOne {
public:
    SavedAsOne() { VorlaPlayerPrefs::Hold(); }
    ~SavedAsOne() {
        if (VorlaPlayerPrefs::Release()) VorlaSaveManager::SaveLocal();
    }
    SavedAsOne(const SavedAsOne&) = delete;
    SavedAsOne& operator=(const SavedAsOne&) = delete;
};

template <class Save>
class VorlaSaveManagerOf : public VorlaSaveManager {
public:
    static Save* Current() { return static_cast<Save*>(VorlaSaveManager::Current()); }

protected:
    const Type& RootType() const override { return TypeOf<Save>(); }
    std::shared_ptr<VorlaSaveRoot> NewRoot() const override { return std::make_shared<Save>(); }
    bool ConflictCheck(VorlaSaveRoot& local, const VorlaSaveRoot& server) const override {
        return Save::ConflictCheck(static_cast<Save&>(local), static_cast<const Save&>(server));
    }
    bool HasProgress(const VorlaSaveRoot& save) const override { return static_cast<const Save&>(save).HasProgress(); }
};
