#pragma once

#include <functional>
#include <mutex>
#include <thread>

#include "foundation/Multicast.h"
#include "foundation/PerRun.h"
#include "foundation/VorlaSingleton.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSave.h"

// Keeps the root record: in the save file, as one JSON object, and as a copy in
// the player's cloud profile. Of the two, the one saved more often wins at the
// start; the file is always swapped in whole.
//
// With each save the player's preferences are written, too, both or neither:
// money stands in the one file, and what it buys in the other.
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
    static void ForgetPrevious();  // the save before the last one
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
    static const ValueMap& CurrentMap() { return g_state->currentMap; }  // the dictionary form of the last save

    static void SaveCloudCopy();

    void Init();
    void ExecuteOnMainThread(std::function<void()> action);  // from any thread; runs in the next frame

    void OnFrame() override;
    void OnPause(bool isPaused) override;
    void OnDestroy() override;

protected:
    virtual const Type& RootType() const = 0;
    virtual std::shared_ptr<VorlaSaveRoot> NewRoot() const = 0;
    virtual bool ConflictCheck(VorlaSaveRoot& local, const VorlaSaveRoot& server) const = 0;

private:
    using Record = std::shared_ptr<VorlaSaveRoot>;
    struct State {
        Ref<VorlaSaveManager> instance;
        const Type* rootType = nullptr;
        Record current;
        std::shared_ptr<const SaveTypeData> table;
        ValueMap currentMap;
        ValueMap syncingMap;
        SerializerType serializer = SerializerType::Json;
        std::string localName, localSavePath;
        bool isBackgroundRunning = false;
        Multicast<bool> asyncLoadComplete, asyncSaveComplete;
        Multicast<bool, bool> cloudLoadComplete;
        Multicast<bool, const Value&> cloudSaveComplete;
        Multicast<const Record&, const Record&> cloudConflict;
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

    Record FromJson(const std::string& text) const;  // throws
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
};
