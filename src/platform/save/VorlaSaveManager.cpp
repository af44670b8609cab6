/*
 * Keeps the player's one current record in g_state, fills it from the local files or the cloud
 * copy, and writes it back to both. Init must come first, as it sets the folder and the member
 * table. LoadSave chooses between the local and the cloud copy, while LoadLocal and LoadLocalAsync
 * read the file alone. SaveLocal raises the version, refreshes the dictionary, queues the save
 * file together with the preferences, and then stages the same record for the cloud. Work from the
 * loader thread comes back through ExecuteOnMainThread and runs in OnFrame.
 */
#include "platform/save/VorlaSaveManager.h"

#include <filesystem>

#include "engine/base/Codes.h"
#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/base/UnknownWords.h"
#include "engine/device/Ids.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/PaidPurchases.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* k_cloudKey = "dat";

std::string SaveFile(const std::string& folder, const std::string& name) { return folder + "/" + name + ".dat"; }
std::string TemporaryFile(const std::string& folder, const std::string& name) {
    return folder + "/" + name + "_temp.dat";
}

// The save before the last one.
std::string PreviousFile(const std::string& folder, const std::string& name) {
    return folder + "/" + name + "_previous.dat";
}

// An empty file counts as none, as a write that was cut off may leave one.
bool HasContent(const std::string& path) {
    std::error_code none;
    return fs::is_regular_file(path, none) && fs::file_size(path, none) > 0;
}

// Tells only that the text is a JSON object; its values may still not fit the record, which
// FromJson finds out.
bool IsRecord(const std::string& text) {
    try {
        return ParseJson(text).IsMap();
    } catch (const std::exception&) {
        return false;
    }
}

std::string PaidInto(const std::string& save) { return IsRecord(save) ? ParseJson(save)["_paid"].AsText() : ""; }

// Before the next save replaces it: the player's progress may still be rescued by hand.
void PutAside(const std::string& file) {
    // "a.dat" is copied to "a.dat.damaged", over an earlier one. A failure is ignored, since
    // loading has to go on either way.
    std::error_code ignored;
    fs::copy_file(file, file + ".damaged", fs::copy_options::overwrite_existing, ignored);
}

// The twin takes the place of a save file that is gone or empty: the last save
// was cut off before the two were swapped. Gives what went wrong.
std::optional<std::string> Recover(const std::string& saveFile, const std::string& temporary) {
    // Queued writes come first, or a save still under way would look like one that was cut off.
    FinishWriting();
    // Nothing to do gives the same answer as a successful rename: no error.
    if (HasContent(saveFile) || !HasContent(temporary)) return std::nullopt;
    std::error_code error;
    fs::rename(temporary, saveFile, error);
    if (!error) return std::nullopt;
    return "VorlaSave: Exception clearing corrupted save or restoring temp save to location " + saveFile + ": " +
           error.message();
}

}  // namespace

// --- Life

void VorlaSaveManager::Init() {
    State& state = *g_state;
    state.instance = this;
    state.rootType = &RootType();
    state.table = CacheTypeData(RootType().record());
    // Serializing never removes keys, so whatever an earlier instance left in the maps would
    // otherwise go on living there.
    state.currentMap = {};
    state.syncingMap = {};
    state.localName.clear();
    state.isBackgroundRunning = false;
    state.localSavePath = VorlaCore::GetPictureStorageDirectory();
    state.encryptionIV = Md5(NewId());
}

void VorlaSaveManager::OnPause(bool isPaused) {
    if (isPaused) SaveLocal();
}

void VorlaSaveManager::OnDestroy() {
    // The loader thread uses this object, so it has to end first; destroying a std::thread that is
    // still joinable would also terminate the program.
    if (m_loader.joinable()) m_loader.join();
    SaveLocal();
}

void VorlaSaveManager::ExecuteOnMainThread(std::function<void()> action) {
    const std::lock_guard lock(m_mutex);
    m_actions.push_back(std::move(action));
}

void VorlaSaveManager::OnFrame() {
    std::vector<std::function<void()>> processing;
    {
        // Only the swap happens under the lock. The actions run outside it, so one of them may
        // queue another, which then has its turn in the next frame.
        const std::lock_guard lock(m_mutex);
        processing.swap(m_actions);
    }
    for (const auto& action : processing) Guarded("VorlaSaveManager", this, action);
    if (g_state->saveFailed.IsEmpty()) return;  // the start saves, too: told as soon as somebody listens
    const bool isSaved = *g_state->isSaved;
    // Raised when a good save is followed by a failed one, not for each failure: good, failed,
    // failed, good, failed raises it twice. While nobody listens wasSaved isn't touched, so a
    // failure during the start is still noticed later.
    if (std::exchange(g_state->wasSaved, isSaved) && !isSaved) g_state->saveFailed();
}

// --- The record as text

VorlaSaveManager::Record VorlaSaveManager::FromJson(const std::string& text) const {
    // Begins with a new root, so fields that the text lacks keep their defaults. Throws on text
    // that can't be used; the callers catch that and turn to another source.
    Record record = NewRoot();
    const Value value = ParseJson(text);
    // Text such as "[]" or "3" is valid JSON, too, but no record.
    if (!value.IsMap()) throw std::runtime_error("it is no JSON object");
    record->m_unknown = WriteKnown(RootType(), record.get(), value);
    return record;
}

std::string VorlaSaveManager::CurrentAsJson() {
    const State& state = *g_state;
    // Changes the record itself, just before it is read: the list of paid orders has to be the one
    // that belongs to the balances saved with it. StepBackIfDamaged relies on it when the
    // preferences are lost. Without the service, the list stays as it was loaded.
    if (VorlaPlayerPrefs::Exists()) state.current->_paid = VorlaPlayerPrefs::GetString(PaidPurchases::k_given);
    Value value = ReadValue(*state.rootType, state.current.get());
    // Puts back what FromJson couldn't place, so saving here doesn't drop the fields of a newer
    // version.
    AddUnknown(*state.rootType, value, state.current->m_unknown);
    return ToJson(value);
}

// --- Loading

bool VorlaSaveManager::LoadSave(const std::string& name) {
    State& state = *g_state;
    const VorlaSaveManager& manager = *Instance();
    state.localName = name;
    // Has to come before any file is read: save and preferences are written as a pair, and a pair
    // left half done would be read as two that don't match.
    FinishTogether(Prefs::MarkOfTogether());

    // While the player hasn't chosen, or the cloud isn't ours to judge, the preferences are this phone's, too.
    const Record cloud = VorlaPlayerPrefs::ConflictInProgress() ? nullptr : manager.ReadCloudCopy();
    const Record local = manager.ReadFiles(name);
    const auto copy = [](const Record& record) {
        return record ? std::optional(SaveCopy{.version = record->_version}) : std::nullopt;
    };
    // A copy that is missing or unreadable goes in as nullopt. If the chosen one is null, the
    // player starts with a new root, so there is a record after this in any case.
    const Record& counts = WhichSave(copy(local), copy(cloud)) == SaveChoice::Here ? local : cloud;
    state.current = counts ? counts : manager.NewRoot();
    return true;
}

// Null stands for no profile, no text or text that can't be read; only the last is logged. It asks
// the provider directly and doesn't look at a conflict, which is left to the caller.
VorlaSaveManager::Record VorlaSaveManager::ReadCloudCopy() const {
    auto* profile = VorlaPlayerPrefs::CloudPrefsInstance();
    const std::string text = profile ? profile->GetString(k_cloudKey, "") : "";
    Record record;
    try {
        if (!text.empty()) record = FromJson(text);
    } catch (const std::exception& error) {
        LogError(std::string("No Cloud Save Data found! ") + error.what());
    }
    return record;
}

VorlaSaveManager::Record VorlaSaveManager::ReadFiles(const std::string& name) const {
    const std::string& folder = g_state->localSavePath;
    // The newest comes first. If "a.dat" is cut short and "a_previous.dat" is whole, the first is
    // logged and put aside, and the second is returned.
    for (const std::string& file : {SaveFile(folder, name), PreviousFile(folder, name)}) {
        if (!HasContent(file)) continue;
        try {
            return FromJson(ReadFile(file).value_or(""));
        } catch (const std::exception& error) {
            LogError("'" + file + "' is damaged: " + error.what());
            PutAside(file);
        }
    }
    LogError("No Local Save Data found!");
    return nullptr;
}

// The result tells whether the cloud copy was taken. Without one the present record stays, or a
// new root is made, so current is never null afterwards.
bool VorlaSaveManager::LoadCloudCopy() {
    State& state = *g_state;
    const Record cloud = Instance()->ReadCloudCopy();
    if (cloud) state.current = cloud;
    if (!state.current) state.current = Instance()->NewRoot();
    return cloud != nullptr;
}

// Changes the record in memory alone; the files keep their content until the next save.
void VorlaSaveManager::ResetLocal(const std::string& name, bool loadFromCloudCopy) {
    if (loadFromCloudCopy && LoadCloudCopy()) return;
    if (!loadFromCloudCopy) g_state->current = Instance()->NewRoot();
    g_state->localName = name;
}

// A record in memory goes first, with changes that no file has yet. Otherwise the text of the
// first readable file is given as it stands, or an empty string. The folder is asked for anew, so
// this doesn't depend on Init.
std::string VorlaSaveManager::LocalCopy(const std::string& name) {
    if (g_state->current) return CurrentAsJson();
    const std::string folder = VorlaCore::GetPictureStorageDirectory();
    for (const std::string& file : {SaveFile(folder, name), PreviousFile(folder, name)}) {
        const std::string text = HasContent(file) ? ReadFile(file).value_or("") : "";
        if (IsRecord(text)) return text;
    }
    return {};
}

// Money with another day's progress would buy things twice, or not at all.
void VorlaSaveManager::StepBackIfDamaged(Prefs& preferences) {
    const std::string folder = VorlaCore::GetPictureStorageDirectory();
    const std::string saveFile = SaveFile(folder, k_saveName);
    const std::string last = ReadFile(saveFile).value_or(""),
                      save = ReadFile(PreviousFile(folder, k_saveName)).value_or("");
    // Previous preferences are fetched only if one of the pair is damaged. With both whole, before
    // is null and the branch below is the normal way out.
    const auto before = IsRecord(last) && !preferences.IsDamaged() ? nullptr : preferences.Previous();
    if (!IsRecord(save) || !before) {
        // Each does what it can by itself: lost balances come from the save, and what was paid into them, too.
        const std::string paid = PaidInto(IsRecord(last) ? last : save);
        // Only a missing list is filled in; one that is there may know more than the save does.
        if (!paid.empty() && !preferences.HasKey(PaidPurchases::k_given))
            preferences.SetString(PaidPurchases::k_given, paid);
        return;
    }
    LogError("The last save can't be read; the one before takes its place");
    if (!IsRecord(last)) PutAside(saveFile);
    // Must be gathered before Copy overwrites the preferences. A space separates orders in these
    // lists, so the two can simply be joined, and an order named in both counts once.
    const std::string paid = PaidPurchases::KnownTo(preferences) + " " + PaidInto(last);
    preferences.Copy(*before);
    // Orders that the older preferences weren't given become ones they have heard of. If the lost
    // state lists T1 and T2 and the older one T1 alone, T2 is noted as heard of, and Owed can find
    // it.
    PaidPurchases::Hear(preferences, paid, preferences.GetString(PaidPurchases::k_account));
    NewFile user = preferences.TakeForWriting();
    // Neither file names an old one here: the pair being replaced must not push out the previous
    // files, which are the good ones.
    user.old.clear();
    WriteTogether(Prefs::MarkOfTogether(), {{.path = saveFile, .content = save}, user});
}

// Writes the text unchecked and leaves the record in memory alone, so a later SaveLocal replaces
// it again. The preferences service must be awake, as LocalPrefs is used without a test.
void VorlaSaveManager::ReplaceLocal(const std::string& name, const std::string& text) {
    const std::string folder = VorlaCore::GetPictureStorageDirectory();
    std::vector<NewFile> files{{.path = SaveFile(folder, name),
                                .content = text,
                                .beside = TemporaryFile(folder, name),
                                .old = PreviousFile(folder, name)},
                               VorlaPlayerPrefs::LocalPrefs()->TakeForWriting()};
    // The contents were taken above, on the calling thread; the queued task holds its own copy,
    // and later changes don't get into it.
    WriteLater(SaveFile(folder, name),
               [mark = Prefs::MarkOfTogether(), files = std::move(files)] { WriteTogether(mark, files); });
}

// --- Saving

void VorlaSaveManager::StampDevice() {
    const std::string id = VorlaCore::VendorIdentifier();
    if (g_state->current->_deviceId != id) g_state->current->_deviceId = id;
}

// Goes into the same map each time, so keys that came with an old dictionary file and have no
// member are kept.
void VorlaSaveManager::Serialize() { SerializeToDictionary(g_state->currentMap, *g_state->current, *g_state->table); }

void VorlaSaveManager::SaveLocal(const std::string& name) {
    State& state = *g_state;
    if (!state.current) return;
    if (!name.empty()) state.localName = name;
    // While the preferences are held, a new name is still remembered, but the version stays and
    // nothing is written.
    if (VorlaPlayerPrefs::IsHeld()) return;
    // Raised before anything is written, so file and cloud copy carry the same number: after
    // version 7 both say 8. PreSave follows before the record is read, so its changes get into
    // both.
    ++state.current->_version;
    state.current->PreSave();
    StampDevice();
    Serialize();
    WriteSaveFiles();
    SaveCloudCopy();
}

void VorlaSaveManager::WriteSaveFiles() {
    const State& state = *g_state;
    if (state.serializer != SerializerType::Json) return;
    const std::string saveFile = SaveFile(state.localSavePath, state.localName);
    std::vector<NewFile> files{{.path = saveFile,
                                .content = CurrentAsJson(),
                                .beside = TemporaryFile(state.localSavePath, state.localName),
                                .old = PreviousFile(state.localSavePath, state.localName)}};
    // In the same group as the save, so that balances and progress can't drift apart if writing is
    // cut short.
    if (VorlaPlayerPrefs::Exists()) files.push_back(VorlaPlayerPrefs::LocalPrefs()->TakeForWriting());
    // The task reports through its own handle to the flag, which OnFrame looks at, and doesn't
    // touch g_state while it runs.
    WriteLater(saveFile, [mark = Prefs::MarkOfTogether(), files = std::move(files), isSaved = state.isSaved] {
        *isSaved = WriteTogether(mark, files);
    });
}

void VorlaSaveManager::SaveCloudCopy() {
    auto* profile = VorlaPlayerPrefs::CloudPrefsInstance();
    if (!g_state->current || !profile) return;
    profile->SetString(k_cloudKey, CurrentAsJson());
    // SetString only stages the text; without this it would wait for somebody else's sync.
    profile->Sync();
}

void VorlaSaveManager::SaveLocalAsync(const std::string& name) {
    State& state = *g_state;
    // While a load is running its result will replace the record, so there is nothing worth
    // serializing.
    if (state.isBackgroundRunning || !state.current) return;
    if (!name.empty()) state.localName = name;
    state.current->PreSave();
    Serialize();
}

void VorlaSaveManager::SaveServer() {
    State& state = *g_state;
    if (!state.current || VorlaPlayerPrefs::IsHeld()) return;  // the save that follows has its copy
    StampDevice();
    // Emptied first, unlike currentMap: this one holds just what the record has now, without
    // leftovers. The version isn't raised here.
    state.syncingMap = {};
    SerializeToDictionary(state.syncingMap, *state.current, *state.table);
    SaveCloudCopy();
}

// --- The local file alone

bool VorlaSaveManager::HasSave(const std::string& name) {
    // A first save that is still queued has to count as well.
    FinishWriting();
    std::error_code none;
    return fs::is_regular_file(SaveFile(g_state->localSavePath, name), none);
}

// May run on the loader thread, so it leaves g_state alone and collects errors for TakeOver to
// log. A dictionary is filled into the record passed as current, where members that it lacks keep
// their values; JSON always makes a new record.
VorlaSaveManager::LocalRead VorlaSaveManager::ReadLocal(const std::string& folder, const std::string& name,
                                                        Record current) const {
    LocalRead read;
    const std::string saveFile = SaveFile(folder, name);
    if (const auto error = Recover(saveFile, TemporaryFile(folder, name))) read.errors.push_back(*error);
    const auto text = ReadFile(saveFile);
    // No file at all is no error, just a read without a record.
    if (!text) return read;
    try {
        read.record = FromJson(*text);
        return read;
    } catch (const std::exception&) {
        // Older versions wrote the dictionary form into the second line.
    }
    try {
        const size_t second = text->find('\n');
        // Cuts out the second line: in "v1\n{"a":1}\nx" the breaks are at 2 and 10, which gives 7
        // characters from 3. Without a second break the count becomes huge, and substr stops at
        // the end of the text.
        const Value map =
            ParseJson(second == text->npos ? "" : text->substr(second + 1, text->find('\n', second + 1) - second - 1));
        if (!map.IsMap()) throw std::runtime_error("it is no JSON object");
        if (!current) current = NewRoot();
        DeserializeFromDictionary(*map.Map(), *current, *CacheTypeData(RootType().record()));
        // Set only for the old form, and only after every value has fitted. TakeOver makes it the
        // current map, so its unknown keys live on.
        read.map = *map.Map();
        read.record = current;
    } catch (const std::exception& error) {
        read.errors.push_back("VorlaSave: exception loading local save '" + name + "': " + error.what());
    }
    return read;
}

bool VorlaSaveManager::TakeOver(LocalRead read, const std::string& name) {
    for (const std::string& error : read.errors) VorlaLoggingController::LogError(error);
    // On failure the record and the name in use stay as they were.
    if (!read.record) return false;
    State& state = *g_state;
    state.current = read.record;
    if (read.map) state.currentMap = *read.map;
    state.current->PostLoad();
    state.localName = name;
    return true;
}

bool VorlaSaveManager::LoadLocal(const std::string& name) {
    VorlaSaveManager& manager = *Instance();
    return manager.TakeOver(manager.ReadLocal(g_state->localSavePath, name, g_state->current), name);
}

bool VorlaSaveManager::LoadLocalAsync(const std::string& name) {
    State& state = *g_state;
    // True means only that loading has begun; asyncLoadComplete tells how it ended. A record
    // already there is never replaced this way.
    if (state.current || state.isBackgroundRunning) return false;
    state.isBackgroundRunning = true;
    VorlaSaveManager& manager = *Instance();
    // A thread that has finished stays joinable until it is joined, and assigning to a joinable
    // one terminates the program.
    if (manager.m_loader.joinable()) manager.m_loader.join();
    // Name and folder are copied, so the thread needs nothing from g_state; the manager outlives
    // it because OnDestroy joins it.
    manager.m_loader = std::thread([&manager, name, folder = state.localSavePath] {
        auto read = std::make_shared<LocalRead>(manager.ReadLocal(folder, name, nullptr));
        manager.ExecuteOnMainThread([&manager, name, read] {
            const bool succeeded = manager.TakeOver(std::move(*read), name);
            // Cleared before the event, so that a listener may start the next load at once after a
            // failure.
            g_state->isBackgroundRunning = false;
            g_state->asyncLoadComplete(succeeded);
        });
    });
    return true;
}
