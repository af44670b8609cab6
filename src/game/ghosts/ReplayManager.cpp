/*
 * Keeps the ghosts of each stage in slots, stores the social and best ones as files, and picks the
 * one to race next. Loading fills the slots at game start; finished runs and fetched ghosts then
 * replace a slot's pointer and write the stage's files. The challenge slots live in memory alone,
 * and the baked ghosts are read from the game's resources. Slots share their records with whoever
 * asked for them, so a slot gets a new record instead of having its old one edited.
 */
#include "game/ghosts/ReplayManager.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <limits>

#include "engine/base/Codes.h"
#include "engine/base/Files.h"
#include "engine/base/Numbers.h"
#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "game/ghosts/RaceData.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(ReplayManager)

namespace {

// None when no stage has that id.
const StageInfo* FindStage(int stageId) {
    const SetLibrary* stages = Game::SetLibrary();
    const StageInfo* stage = stages ? stages->FindStageById(stageId) : nullptr;
    // The id is compared once more, so that a stage with another id counts as none.
    return stage && stage->m_id == stageId ? stage : nullptr;
}

void ReadSlot(ReplayManager::Description& slot, const std::string& file) {
    // Replay files are written through WriteLater, so what is still pending must reach the disk
    // before the file is looked for.
    FinishWriting();
    std::error_code ignored;
    // Without a file the slot keeps what it holds, while a file that can't be read empties it
    // below.
    if (!std::filesystem::exists(file, ignored)) return;
    auto replay = std::make_shared<ReplayDescription>();
    // Somebody who can't be raced must not be chosen, or nobody drives beside the player.
    const bool isWhole = replay->Serialise(false, file) && RaceData::Read(replay->m_ghostData, true);
    slot = isWhole ? replay : nullptr;
}

}  // namespace

void ReplayManager::Subscribe() {
    SubscribeTo(BootCodes::BOOT_GameInitialized, [this] { LoadReplays(); });
}

// --- The replays of one stage

ReplayManager::Description ReplayManager::TrackReplays::GetReplayDescription(int trackVersion, ReplayType type,
                                                                             int index, PlayerType playerType) const {
    // Social is the fallback for types not named below. The index matters for Vorla alone, where
    // at() throws if it is outside 0 to 2; the player type matters for Replay alone.
    const Description* slot = &m_socialReplayDesc;
    if (type == ReplayType::Vorla) slot = &m_VorlaReplayDesc.at(static_cast<size_t>(index));
    if (type == ReplayType::Best) slot = &m_bestReplayDesc;
    if (type == ReplayType::Replay) {
        slot = playerType == PlayerType::Opponent ? &m_challengeOpponentReplayDesc : &m_challengePlayerReplayDesc;
    }
    // A run made on another version of the stage is reported but still handed out, so callers
    // can't take a result as proof that the versions match.
    if (*slot && (*slot)->m_trackVersion != trackVersion) {
        VorlaLoggingController::LogWarning(
            FormatText("Incorrect track version for replay, replay version: {0} current version: {1} type: {2}",
                       {(*slot)->m_trackVersion, trackVersion, EnumName(type)}));
    }
    return *slot;
}

void ReplayManager::TrackReplays::SetReplayDescription(ReplayType type, Description desc, int index,
                                                       PlayerType playerType) {
    switch (type) {
        case ReplayType::Vorla: m_VorlaReplayDesc.at(static_cast<size_t>(index)) = std::move(desc); break;
        case ReplayType::Best: m_bestReplayDesc = std::move(desc); break;
        case ReplayType::Replay:
            // A player type that is neither of the two stores nothing.
            if (playerType == PlayerType::Opponent)
                m_challengeOpponentReplayDesc = std::move(desc);
            else if (playerType == PlayerType::Player)
                m_challengePlayerReplayDesc = std::move(desc);
            break;
        default: m_socialReplayDesc = std::move(desc);
    }
}

ReplayManager::Description ReplayManager::TrackReplays::GetEasiestVorlaGhost(int trackVersion) const {
    return GetReplayDescription(trackVersion, ReplayType::Vorla, 0, PlayerType::Opponent);
}

void ReplayManager::TrackReplays::ClearChallengeDescriptions() {
    ClearPlayerChallengeDescription();
    ClearOpponentChallengeDescription();
}

void ReplayManager::TrackReplays::Serialise(bool write, const std::string& replayDirectory, bool serialiseSocial,
                                            bool serialiseBest) {
    // Each stage has its own folder: stage 12 keeps its friend's ghost in ReplayManager/12/Social
    // below the data path.
    const std::string folder = replayDirectory + std::to_string(m_stageId) + "/";
    if (write) {
        // An empty slot is skipped, not written as empty, so a file from before stays on disk and
        // comes back with the next load.
        if (m_socialReplayDesc && serialiseSocial) m_socialReplayDesc->Serialise(true, folder + "Social");
        if (m_bestReplayDesc && serialiseBest) m_bestReplayDesc->Serialise(true, folder + "Best");
        return;
    }
    if (serialiseSocial) ReadSlot(m_socialReplayDesc, folder + "Social");
    if (serialiseBest) ReadSlot(m_bestReplayDesc, folder + "Best");
    // Baked ghosts are refreshed with every read, whichever of the two files was asked for, and
    // are left out when writing.
    ReadVorlaGhosts();
}

void ReplayManager::TrackReplays::ReadVorlaGhosts() {
    const StageInfo* stage = FindStage(m_stageId);
    if (!stage || !stage->IsAvailableInCurrentGameState()) return;  // hidden stages have no ghosts yet
    const std::vector<std::string>& names = Game::GhostNames();
    // A stage may list more ghosts than there are slots; those beyond the third are ignored. A
    // ghost whose resource doesn't load leaves its slot as it was.
    for (size_t i = 0; i < std::min(stage->m_ghosts.size(), k_numVorlaGhosts); ++i) {
        const auto baked = LoadResource<ReplayDescription>(stage->m_ghosts[i].m_resourceName);
        if (!baked) continue;
        // A copy, because type, name and index are set per slot and the loaded resource must stay
        // as it is.
        auto replay = std::make_shared<ReplayDescription>(*baked);
        replay->m_replayType = ReplayType::Vorla;
        replay->m_displayName = i < names.size() ? Game::Localise(names[i]) : std::string();
        replay->m_avatarInfo = std::to_string(i);
        m_VorlaReplayDesc[i] = replay;
    }
}

// --- Files

std::string ReplayManager::GetStoragePath() { return Game::DataPath() + "ReplayManager/"; }

ReplayManager::TrackReplays& ReplayManager::GetTrackReplaysForTrack(int stageId) {
    // Creates an empty entry for a stage not seen before, so asking is enough to add one. The
    // reference survives later additions, as std::map doesn't move its entries, but not
    // ClearReplays.
    TrackReplays& replays = m_TrackReplayDictionary[stageId];
    // Serialise builds the folder's name from this id, which is -1 in a new entry.
    replays.m_stageId = stageId;
    return replays;
}

void ReplayManager::LoadReplays() {
    const SetLibrary* stages = Game::SetLibrary();
    if (!stages) return;
    for (const Ref<StageInfo>& stage : stages->Stages()) LoadReplays(stage->m_id);
}

void ReplayManager::LoadReplays(int stageId) {
    GetTrackReplaysForTrack(stageId).Serialise(false, GetStoragePath(), true, true);
}

void ReplayManager::SaveReplays() {
    for (auto& [stageId, replays] : m_TrackReplayDictionary) replays.Serialise(true, GetStoragePath(), true, true);
}

void ReplayManager::ClearReplays() {
    // A write still pending could otherwise bring a file back after the folder is gone.
    FinishWriting();
    std::error_code error;
    std::filesystem::remove_all(GetStoragePath(), error);
    if (error) VorlaLoggingController::LogError("The stored replays can't be deleted: " + error.message());
    // The memory is emptied even if deleting failed. The baked ghosts go with it, until
    // LoadReplays runs again.
    m_TrackReplayDictionary.clear();
}

// --- New runs

void ReplayManager::UpdateLocalReplay(const StageInfo& stage, const std::string& /*truckType*/, bool isNewRecord,
                                      int distanceCovered, float timeTaken, const std::string& ghostData) {
    TrackReplays& replays = GetTrackReplaysForTrack(stage.m_id);
    if (isNewRecord) {
        // A new record is made, so whoever still races against the old best keeps it unchanged.
        // Distance and time come from the caller, not from the ghost's head.
        auto best = std::make_shared<ReplayDescription>();
        best->m_distanceCovered = distanceCovered;
        best->m_timeTaken = timeTaken;
        best->m_displayName = "PB";
        best->m_replayType = ReplayType::Best;
        best->m_trackVersion = stage.m_version;
        best->m_ghostData = ghostData;
        replays.m_bestReplayDesc = best;
    }
    replays.Serialise(true, GetStoragePath(), true, true);
}

void ReplayManager::UpdateServerReplay(const StageInfo& stage, VehicleType vehicleType, int distanceCovered,
                                       float timeTaken, int prestigeLevel, const std::string& upgrades,
                                       const std::string& ghostData, bool ignorePvp) {
    if (!VorlaBackend::Exists()) return;
    ValueMap metadata;
    metadata["level"] = std::to_string(stage.m_id);
    metadata["vehicle"] = vehicleType;
    metadata["distance"] = distanceCovered;
    metadata["prestige"] = prestigeLevel;
    metadata["upgradeLevel"] = upgrades;
    metadata["ignorePvP"] = ignorePvp;
    // The time goes out in hundredths, 61.5 s as 6150. Without a time to tell, the key is left out
    // altogether.
    if (timeTaken < StageInfo::k_noBestTimeValue) metadata["time"] = ToInt(timeTaken * 100.0f);
    VorlaBackend::Execute("api/game/finishrace", metadata, ghostData, {}, {}, VorlaBackend::k_maxRetries);
}

void ReplayManager::UpdateExternalReplay(const std::string& userId, int levelId, int slotIndex,
                                         const std::string& region, ReplayType type,
                                         const std::function<void(bool)>& callback) {
    // User and region come from a server's list: neither may change what is asked for.
    const std::string path = FormatText("api/cloudsave/loadbinaryindex/ghosts/level{0}/{1}/{2}/{3}",
                                        {levelId, ToUrl(userId), slotIndex, ToUrl(region)});
    // The answer may come after this component is gone. Then self is empty and the callback hears
    // false, just as when the ghost can't be read.
    const auto onGhost = [=, self = Ref<ReplayManager>(this)](const std::string& ghost) {
        callback(self && self->TakeExternalReplay(levelId, type, ghost));
    };
    // A source that was set replaces the backend completely and gets the same path and the same
    // two outcomes.
    if (m_ghostSource) return m_ghostSource(path, onGhost, [callback] { callback(false); });
    VorlaBackend::Execute(
        path, onGhost, [=](int, const std::string&) { callback(false); }, VorlaBackend::k_maxRetries);
}

bool ReplayManager::TakeExternalReplay(int levelId, ReplayType type, const std::string& ghostData) {
    // Samples are read too, before anything is touched, so a damaged ghost leaves the old one in
    // its slot and on disk.
    if (!RaceData::Read(ghostData, true)) return false;
    auto replay = std::make_shared<ReplayDescription>();
    replay->SetGhostData(ghostData);
    TrackReplays& replays = GetTrackReplaysForTrack(levelId);
    replays.SetReplayDescription(type, replay, 0, PlayerType::Opponent);
    const bool isSocial = type == ReplayType::Social;
    // Social rewrites the social file alone; for other types it is the best file that is written.
    replays.Serialise(true, GetStoragePath(), isSocial, !isSocial);
    return true;
}

void ReplayManager::SetTrackReplay(int stageId, const std::string& /*truckType*/, const Description& description,
                                   PlayerType playerType) {
    TrackReplays& replays = GetTrackReplaysForTrack(stageId);
    // The description must not be null. Its own type chooses the slot, and the player type counts
    // only when that type is Replay.
    replays.SetReplayDescription(description->m_replayType, description, 0, playerType);
    replays.Serialise(true, GetStoragePath(), true, true);
}

void ReplayManager::ClearChallengeReplays(int stageId, bool playerOnly) {
    // Uses find, since GetTrackReplaysForTrack would add an entry for a stage that has nothing to
    // clear.
    const auto found = m_TrackReplayDictionary.find(stageId);
    if (found == m_TrackReplayDictionary.end()) return;
    if (!playerOnly) found->second.ClearOpponentChallengeDescription();
    found->second.ClearPlayerChallengeDescription();
}

void ReplayManager::ClearAllChallengeReplays() {
    for (auto& [stageId, replays] : m_TrackReplayDictionary) replays.ClearChallengeDescriptions();
}

// --- Whom to race

uint32_t ReplayManager::GetReplaySortRank(int distanceCovered, float timeTaken) {
    constexpr int32_t k_slowest = 262143, k_furthest = 8191;  // hundredths, metres
    // An unfinished run's 99999 s is clamped to the slowest value as well; infinity is caught
    // before it is turned into an integer.
    const int32_t hundredths = std::isinf(timeTaken) ? k_slowest : ToInt(timeTaken * 100.0f);
    const auto slowness = static_cast<uint32_t>(std::clamp(hundredths, 0, k_slowest));
    const auto distance = static_cast<uint32_t>(std::clamp(distanceCovered, 0, k_furthest));
    // Distance fills the bits above the lowest 18, time those 18, so one metre outweighs any time:
    // 100 m in 0 s gives 26476543, 101 m at the slowest 26476544. The highest rank is 2147483647,
    // which fits.
    return distance * (k_slowest + 1) + k_slowest - slowness;
}

bool ReplayManager::IsReplayInReach(const ReplayDescription& replay, int distanceCovered, float timeTaken) {
    // For a player at 1000 m, a ghost at 1750 m is still in reach and one at 1751 m is not.
    if (replay.m_distanceCovered > distanceCovered + k_validationDistance) return false;
    // With a best time of 60 s, ghosts of 45 s or slower pass. A player without a time is judged
    // by distance alone.
    return timeTaken == StageInfo::k_noBestTimeValue || replay.m_timeTaken >= timeTaken - k_validationTime;
}

ReplayManager::Description ReplayManager::GetNextReplay(int stageId, int distanceCovered, float timeTaken,
                                                        ReplayType replayType, PlayerType playerType,
                                                        bool removeReplay) {
    TrackReplays& replays = GetTrackReplaysForTrack(stageId);
    const StageInfo* stage = FindStage(stageId);
    const int trackVersion = stage ? stage->m_version : 0;
    const auto find = [&](ReplayType type, int index) {
        return replays.GetReplayDescription(trackVersion, type, index, playerType);
    };
    constexpr int k_hardest = static_cast<int>(k_numVorlaGhosts) - 1;

    if (replayType == ReplayType::Replay) {
        // A challenge is raced whatever its result; reach and rank don't count here. This branch
        // returns before removeReplay is looked at, so the challenge slots stay filled.
        if (replays.m_challengeOpponentReplayDesc) return replays.m_challengeOpponentReplayDesc;
        // Without a challenge the hardest baked ghost comes first, then the easier ones if it is
        // missing.
        for (int i = k_hardest; i >= 0; --i) {
            if (Description ghost = find(ReplayType::Vorla, i)) return ghost;
        }
        return nullptr;
    }

    // Entries may be null, and with type Vorla the easiest ghost is listed twice. The loop below
    // skips both the nulls and the repeat.
    std::vector<Description> candidates{find(replayType, 0)};
    for (int i = 0; i <= k_hardest; ++i) candidates.push_back(find(ReplayType::Vorla, i));
    const uint32_t playerRank = GetReplaySortRank(distanceCovered, timeTaken);
    // Above the highest possible rank, so the first suitable candidate is taken.
    uint32_t nextRank = std::numeric_limits<uint32_t>::max();
    Description next;
    for (const Description& candidate : candidates) {
        if (!candidate || !IsReplayInReach(*candidate, distanceCovered, timeTaken)) continue;
        const uint32_t rank = GetReplaySortRank(candidate->m_distanceCovered, candidate->m_timeTaken);
        // Keeps the lowest rank that still beats the player. A player at 500 m without a time,
        // with ghosts at 480, 600 and 900 m, gets the one at 600. On equal ranks the earlier
        // candidate stays, so the requested type goes before the baked ghosts.
        if (rank <= playerRank || rank >= nextRank) continue;
        nextRank = rank;
        next = candidate;
    }
    // Neither fallback is tested for reach or rank, so a player ahead of all candidates still gets
    // somebody to race. The result is null only if these slots are empty too.
    if (!next) next = find(ReplayType::Best, 0);
    if (!next) next = replays.GetEasiestVorlaGhost(trackVersion);
    // Clearing comes last, and next holds its own share of the record, so the chosen ghost
    // outlives its slot.
    if (next && removeReplay) replays.ClearChallengeDescriptions();
    return next;
}
