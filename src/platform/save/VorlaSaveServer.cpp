// Copies of the save that come from elsewhere, what is sent to the server, and the encrypted form.

#include "engine/base/Codes.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/save/VorlaSaveManager.h"

namespace {

constexpr size_t k_saltSize = 8, k_keySize = 32;  // bytes
constexpr int k_derivationRounds = 1000;

bool IsOwn(std::string_view key) { return key.starts_with('_'); }  // the root's version, flags and device

}  // namespace

// --- Loading and choosing

void VorlaSaveManager::LoadServer(ConflictResolution choice) {
    // Without an installed server this ends quietly; CloudLoadComplete isn't told either.
    if (!g_state->server.load) return;
    g_state->server.load([choice](const std::string& text) { LoadServer(choice, text); },
                         [](int, const std::string&) { g_state->cloudLoadComplete(false, false); });
}

void VorlaSaveManager::LoadServer(ConflictResolution choice, const std::string& text) {
    State& state = *g_state;
    VorlaSaveManager& manager = *Instance();
    Record server;
    Guarded("the server's copy of the save", &manager, [&] {
        // An empty answer, or one that FromServer can't read, leaves the record null and is
        // reported below as not read.
        if (!text.empty()) server = manager.FromServer(text);
    });
    if (!server) return state.cloudLoadComplete(false, false);
    if (!state.current) {
        // With no record here there is nothing to lose, so the server's is taken without a check
        // or a question.
        state.current = server;
        state.cloudLoadComplete(true, true);
    } else if (manager.ConflictCheck(*state.current, *server)) {
        // Settle may wait many frames for the player, so the manager runs it as a routine. It
        // tells CloudLoadComplete itself when it is through.
        manager.StartRoutine(manager.Settle(server, choice));
    } else {
        state.cloudLoadComplete(true, false);
    }
}

// ConflictCheck isn't asked here, as the caller already knows of the conflict. A copy that can't
// be read loses: the local preferences stay, and SaveServer puts the local record in its place.
void VorlaSaveManager::SettleConflict(ConflictResolution choice, const std::string& serverText) {
    VorlaSaveManager& manager = *Instance();
    Record server;
    Guarded("the other copy of the save", &manager, [&] { server = manager.FromServer(serverText); });
    if (server) {
        manager.StartRoutine(manager.Settle(server, choice));
        return;
    }
    VorlaPlayerPrefs::ResolveConflictTakeLocalPrefs();  // nobody can want the other one
    SaveServer();
}

VorlaSaveManager::Record VorlaSaveManager::FromServer(const std::string& text) const {
    try {
        // The JSON form is tried first. What fails there may still be the older dictionary form,
        // which the handler reads.
        return FromJson(text);
    } catch (const std::exception&) {
        const Value map = ParseJson(text);
        // Still inside the handler, so this passes on the error that FromJson raised.
        if (!map.IsMap()) throw;
        // The server holds just this dictionary, so it becomes the base for the next UpdateServer,
        // which then sends the differences alone.
        g_state->cloudMap = *map.Map();
        Record record = NewRoot();
        DeserializeFromDictionary(*map.Map(), *record, *g_state->table);
        return record;
    }
}

// The record comes by value because the routine outlives the call that started it. A current
// record must exist, as its progress and version are read.
Routine VorlaSaveManager::Settle(Record server, ConflictResolution choice) {
    State& state = *g_state;
    // Nobody is asked about nothing.
    if (server->_force || (choice == ConflictResolution::Prompt && !HasProgress(*state.current)))
        choice = ConflictResolution::TakeServer;
    // The choice goes into the shared state before the event below, so that a listener may call
    // ResolveConflict at once, inside the event, without its answer being overwritten.
    state.choice = choice;
    if (choice == ConflictResolution::Prompt) {
        state.isInConflict = true;
        state.cloudConflict(state.current, server);
        // ResolveConflict ends the wait by storing anything but Prompt. From here on the stored
        // choice counts and no longer the parameter, which may still say Prompt.
        co_await Until([&state] { return state.choice != ConflictResolution::Prompt; });
        state.isInConflict = false;
    }
    if (state.choice == ConflictResolution::TakeServer) TakeServer(server);
    if (state.choice == ConflictResolution::TakeLocal) TakeLocal(server);
    // On equal versions the server's record wins: 7 there and 7 here takes the server's, 7 there
    // and 8 here keeps the local one.
    if (state.choice == ConflictResolution::Auto && server->_version >= state.current->_version) state.current = server;
    state.cloudLoadComplete(true, state.choice == ConflictResolution::TakeServer);
}

void VorlaSaveManager::TakeServer(const Record& server) {
    // Holds back all writing until the function ends, so that record and preferences from the
    // cloud reach the files together.
    const SavedAsOne together;
    g_state->current = server;
    if (VorlaPlayerPrefs::ConflictInProgress()) {
        VorlaPlayerPrefs::ResolveConflictTakeCloudPrefs();
        LoadCloudCopy();  // the one beside them; it may have changed while the player was thinking
    }
    // Must come after LoadCloudCopy, which loads into the current record, and before the hold
    // ends, so that the flag is part of what is written.
    g_state->current->_resolved = true;
}

void VorlaSaveManager::TakeLocal(const Record& server) {
    g_state->current->_resolved = true;
    // The local progress goes on under the server's number: with 5 here and 9 there the record
    // becomes 9. This has to happen before SaveServer, which sends the record with the version it
    // has.
    g_state->current->_version = server->_version;
    if (VorlaPlayerPrefs::ConflictInProgress()) VorlaPlayerPrefs::ResolveConflictTakeLocalPrefs();
    SaveServer();
}

namespace {

// Without its clocks, which run on while nobody plays.
Value WithoutTimes(const Value& value) {
    // The key stays with an empty value, so a changed time makes no difference to the mark, but a
    // missing one does.
    if (value.IsText() && ParseIsoDate(*value.Text())) return {};
    // A list comes back whole, so a time inside a list still counts as progress.
    if (!value.IsMap()) return value;
    ValueMap map;
    for (const auto& [key, item] : *value.Map()) map[key] = WithoutTimes(item);
    return map;
}

}  // namespace

// The mark is a hash of the progress alone. Two saves that differ just in version, flags, device
// or times get the same mark, and WhichSave then treats them as the same progress.
SaveCopy VorlaSaveManager::Describe(const std::string& text) {
    try {
        const Value save = ParseJson(text);
        ValueMap progress;
        if (!save.IsMap()) return {};
        for (const auto& [key, value] : *save.Map()) {
            if (!IsOwn(key)) progress[key] = WithoutTimes(value);
        }
        return {.version = static_cast<uint32_t>(save["_version"].AsInt64()), .mark = ToHex(Md5(ToJson(progress)))};
    } catch (const std::exception&) {
        // Text that can't be parsed gives version 0 and an empty mark, which WithMark doesn't add
        // to a history.
        return {};
    }
}

// --- Sending changes

namespace {

// Changes keep the nesting, while removals are full paths with dots. From {"cars": {"a": 1, "b":
// 1}} to {"cars": {"a": 2}} the change is {"cars": {"a": 2}} and the removal "cars.b".
void GenerateDiff(const ValueMap& current, const ValueMap& previous, const std::string& prefix, ValueMap& changes,
                  std::vector<std::string>& removals) {
    for (const auto& [key, value] : current) {
        // Keys with a leading underscore are passed over at each depth, here and in the removals,
        // so the record's own fields don't count as progress.
        if (IsOwn(key)) continue;
        const Value* before = previous.Find(key);
        if (value.IsMap() && before && before->IsMap()) {
            ValueMap inner;
            GenerateDiff(*value.Map(), *before->Map(), prefix + key + ".", inner, removals);
            changes[key] = std::move(inner);
        } else if (!before || !(*before == value)) {
            // A value that is new, differs, or was a map on one side only is sent whole.
            changes[key] = value;
        }
    }
    for (const auto& [key, value] : previous) {
        if (!IsOwn(key) && !current.Has(key)) removals.push_back(prefix + key);
    }
}

}  // namespace

void VorlaSaveManager::TestDiffGeneration(const ValueMap& current, const ValueMap& previous, ValueMap& changes,
                                          std::vector<std::string>& removals) {
    GenerateDiff(current, previous, "", changes, removals);
}

void VorlaSaveManager::UpdateServer() {
    State& state = *g_state;
    if (!state.current) return;
    // Built afresh for each update. cloudMap stays untouched until the server confirms, so after a
    // failure the next call finds the same differences again.
    state.syncingMap = {};
    SerializeToDictionary(state.syncingMap, *state.current, *state.table);
    ValueMap changes;
    std::vector<std::string> removals;
    // While cloudMap is empty, everything but the record's own fields counts as changed.
    GenerateDiff(state.syncingMap, state.cloudMap, "", changes, removals);
    if (changes.IsEmpty() && removals.empty()) {
        state.syncingMap = {};
    } else if (state.server.update) {
        state.server.update(changes, removals, [](bool isDone) {
            if (isDone) ++g_state->current->_version;
        });
    }
}

void VorlaSaveManager::OnServerUpdateSuccess(const Value& answer) {
    State& state = *g_state;
    // What was on its way is now what the server has, and the next diff starts from it.
    state.cloudMap = std::exchange(state.syncingMap, {});
    const Value& version = answer["version"];
    const int64_t number = version.AsInt64(-1);
    // The server's number counts if it fits the 32-bit field. 4294967296 is one too many, so the
    // local version goes up by one instead, as it does when the answer has no number.
    if (number >= 0 && number <= UINT32_MAX) {
        state.current->_version = static_cast<uint32_t>(number);
    } else {
        ++state.current->_version;
        if (!version.IsNone())
            VorlaLoggingController::LogError("Failed to parse version returned from server save: " + version.AsText());
    }
    state.current->_force = false;
    state.cloudSaveComplete(true, answer);
}

void VorlaSaveManager::OnServerUpdateFailed(int statusCode, const std::string& text) {
    constexpr int k_conflict = 409;
    // HTTP 409 means conflict, and the text is then read as the server's copy. Other failures
    // change nothing here.
    if (statusCode == k_conflict) SettleConflict(ConflictResolution::Prompt, text);
}

// --- The encrypted form

std::optional<std::string> VorlaSaveManager::SaveEncrypted(const std::string& content, const std::string& salt) {
    if (g_state->encryptionKey.empty() || salt.size() != k_saltSize) {
        VorlaLoggingController::LogError("VorlaSave: without a key and 8 bytes of salt nothing can be encrypted");
        return std::nullopt;
    }
    const std::string key = DeriveKey(g_state->encryptionKey, salt, k_derivationRounds, k_keySize);
    // The salt goes in front in clear, since LoadEncrypted needs it to derive the same key.
    return salt + Encrypt(content, key, g_state->encryptionIV);
}

std::optional<std::string> VorlaSaveManager::LoadEncrypted(const std::string& stream) {
    // Exactly 8 bytes pass this test: a salt with empty cipher text behind it.
    if (g_state->encryptionKey.empty() || stream.size() < k_saltSize) {
        VorlaLoggingController::LogError("VorlaSave: without a key, or cut short, nothing can be decrypted");
        return std::nullopt;
    }
    const std::string key =
        DeriveKey(g_state->encryptionKey, stream.substr(0, k_saltSize), k_derivationRounds, k_keySize);
    return Decrypt(std::string_view(stream).substr(k_saltSize), key, g_state->encryptionIV);
}
