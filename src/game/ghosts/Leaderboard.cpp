/*
 * Keeps the ranking of one stage, with the player, friends and Vorla ghosts in a single list.
 * Changes to the rows end in SortEntries, which renumbers the ranks and finds the player again,
 * because m_playerIndex is only a position in that list. When the player's new result moves up,
 * the rows passed are flagged and their rewards promised; IssueAllRewards hands these over later.
 * Friends' rows come from the server's reply, and Save and Load keep the list in a file between
 * runs.
 */
#include "game/ghosts/Leaderboard.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "engine/base/Bytes.h"
#include "engine/base/Files.h"
#include "foundation/ResponseHelper.h"
#include "game/ghosts/ReplayManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/backend/LoginManager.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/save/VorlaSaveManager.h"

using Entry = Leaderboard::LeaderboardEntry;

namespace {

// Null without a library too. A row may thus lack a truck; it is still ranked, but Save leaves it
// out.
Truck* FindTruck(std::string_view name) {
    const TruckLibrary* trucks = Game::TruckLibrary();
    return trucks ? trucks->GetTruck(name) : nullptr;
}

// Worked out anew at the promise, at the handover and for OwedGems, so nothing about the amount is
// stored in the row. Rows other than ghosts pay coins named after the player's current truck; a
// ghost pays premium currency by its index, or 0 when the list of rewards is shorter.
Currency::Amount RewardFor(const Entry& entry) {
    if (!entry.IsVorlaGhost()) {
        const Player* player = Game::Player();
        return player ? Currency::Amount(player->TruckName() + "Coins", Game::OvertakeFriendReward())
                      : Currency::Amount::Zero();
    }
    const std::vector<int32_t>& rewards = Game::OvertakeVorlaReward();
    const auto index = static_cast<size_t>(entry.m_vorlaGhostIndex);
    return {Currency::k_premium, index < rewards.size() ? rewards[index] : 0};
}

std::string Folder() { return Game::DataPath() + "Leaderboards/"; }

}  // namespace

// --- Rows

Entry::LeaderboardEntry(const Facts& facts)
    : m_name(facts.name),
      m_timeInSeconds(facts.isFinished ? facts.timeInSeconds : k_notFinished),
      m_distance(facts.distance),
      m_isPlayer(facts.isPlayer),
      m_vorlaGhostIndex(facts.vorlaGhostIndex),
      m_isFinished(facts.isFinished),
      m_socialId(facts.socialId),
      m_item(facts.truck),
      m_prestigeLevel(facts.prestigeLevel),
      m_serverSlot(facts.serverSlot),
      m_vorlaId(facts.vorlaId),
      m_region(facts.region) {}

// The index must have a name, as at() throws otherwise; RankGhosts limits its indexes for that
// reason.
Entry::LeaderboardEntry(const StageInfo::Ghost& ghost, int ghostIndex)
    : LeaderboardEntry({.name = Game::Localise(Game::GhostNames().at(static_cast<size_t>(ghostIndex))),
                        .distance = ghost.m_distance,
                        .vorlaGhostIndex = ghostIndex,
                        .isFinished = ghost.m_completedStage,
                        .truck = FindTruck(ghost.m_truckType),
                        .timeInSeconds = ghost.m_time,
                        .prestigeLevel = ghost.m_prestigeLevel}) {}

void Entry::FlagOvertaken() {
    // The flag keeps one row from being promised twice before it is paid.
    if (m_wasOvertaken) return;
    m_wasOvertaken = true;
    Currency::Promise(RewardFor(*this));
}

void Entry::IssueReward() {
    if (!m_wasOvertaken) return;
    // Cleared before paying, so a second call hands over nothing.
    m_wasOvertaken = false;
    if (Currency* currency = Game::Currency()) currency->HandOver(RewardFor(*this));
}

// --- The list

void Leaderboard::AddEntry(LeaderboardEntry entry) {
    // The row is about to be appended, so the present count is its index. It holds until the next
    // sorting.
    if (entry.m_isPlayer) m_playerIndex = NumEntries();
    m_entries.push_back(std::move(entry));
}

// The result points into the list and is valid only until rows are added, removed or sorted.
Entry* Leaderboard::FindEntry(const Truck& truck, int prestigeLevel) {
    const auto found = std::ranges::find_if(m_entries, [&](const LeaderboardEntry& entry) {
        return entry.m_item == &truck && entry.m_prestigeLevel == prestigeLevel;
    });
    return found == m_entries.end() ? nullptr : &*found;
}

Entry* Leaderboard::PlayerEntry() { return m_playerIndex < 0 ? nullptr : &GetEntry(m_playerIndex); }

// Negative when a ranks above b. Equal times are decided by the lower prestige level, then by the
// lower unlock ID, with rows without a truck last.
int Leaderboard::CompareResults(const LeaderboardEntry& a, const LeaderboardEntry& b) {
    const auto order = [](auto x, auto y) { return x < y ? -1 : x > y ? 1 : 0; };
    // Between two unfinished runs the longer one wins, hence the swapped arguments: 300 against
    // 200 gives order(200, 300), which is -1. Equal distances fall through to the later rules.
    if (!a.m_isFinished && !b.m_isFinished && a.m_distance != b.m_distance) return order(b.m_distance, a.m_distance);
    if (a.m_timeInSeconds != b.m_timeInSeconds) return order(a.m_timeInSeconds, b.m_timeInSeconds);
    if (a.m_prestigeLevel != b.m_prestigeLevel) return order(a.m_prestigeLevel, b.m_prestigeLevel);
    const auto unlockId = [](const LeaderboardEntry& entry) {
        return entry.m_item ? entry.m_item->UnlockID() : std::numeric_limits<int>::max();
    };
    return order(unlockId(a), unlockId(b));
}

void Leaderboard::RankGhosts(const std::vector<StageInfo::Ghost>& ghosts) {
    // The old ghosts go first, so that calling this again doesn't double them.
    std::erase_if(m_entries, [](const LeaderboardEntry& entry) { return entry.IsVorlaGhost(); });
    // Only as many as have names, the strongest first.
    for (size_t i = std::min(ghosts.size(), Game::GhostNames().size()); i-- > 0;) {
        m_entries.emplace_back(ghosts[i], static_cast<int>(i));
    }
    SortEntries();
}

// Must follow each change of the rows. A friend met before the player's row means that the player
// doesn't beat all friends; without a player's row, one friend is enough for that.
void Leaderboard::SortEntries() {
    // Stable, as it bears a damaged file whose rows fit no order.
    std::ranges::stable_sort(m_entries, [](const auto& a, const auto& b) { return a.BeatsEntry(b); });
    m_playerIndex = -1;
    m_playerBeatsAllFriends = true;
    for (int i = 0; i < NumEntries(); ++i) {
        LeaderboardEntry& entry = GetEntry(i);
        entry.m_rank = i + 1;
        if (entry.m_isPlayer)
            m_playerIndex = i;
        else if (entry.IsFriend() && m_playerIndex == -1)
            m_playerBeatsAllFriends = false;
    }
}

// The given entry must be marked as the player's, since both AddEntry and SortEntries recognise
// the row by that mark.
void Leaderboard::UpdatePlayerEntry(const LeaderboardEntry& playerEntry, bool shouldFlagOvertaken) {
    if (LeaderboardEntry* old = PlayerEntry())
        *old = playerEntry;
    else
        AddEntry(playerEntry);
    // Taken before sorting; a new player's row starts at the very end, so it counts as having
    // passed all that it lands above.
    const int oldIndex = m_playerIndex;
    SortEntries();
    if (!shouldFlagOvertaken) return;
    // Moving from index 4 to 1 pushes the passed rows to 2, 3 and 4, and exactly these are
    // flagged. After a worse result the loop doesn't run.
    for (int i = m_playerIndex + 1; i <= oldIndex; ++i) GetEntry(i).FlagOvertaken();
}

// Counts rewards promised but not yet handed over, and of these only the premium ones.
int Leaderboard::OwedGems() const {
    int gems = 0;
    for (const LeaderboardEntry& entry : m_entries) {
        const Currency::Amount reward = entry.m_wasOvertaken ? RewardFor(entry) : Currency::Amount::Zero();
        if (reward.IsPremium()) gems += reward.Quantity();
    }
    return gems;
}

void Leaderboard::IssueAllRewards() {
    if (std::ranges::any_of(m_entries, &Entry::m_wasOvertaken)) {
        // Lives until the loop is done, so it spans all the handovers; it is made only when at
        // least one row has something to pay.
        const SavedAsOne together;
        for (LeaderboardEntry& entry : m_entries) entry.IssueReward();
    }
    Save();
}

void Leaderboard::ClearPlayerEntry() {
    if (m_playerIndex < 0) return;
    m_entries.erase(m_entries.begin() + m_playerIndex);
    // Also sets m_playerIndex back to -1 and closes the gap in the ranks.
    SortEntries();
    Save();
}

// Leaves the number of friends and m_playerBeatsAllFriends alone, which is why Load resets them
// itself.
void Leaderboard::Clear() {
    m_entries.clear();
    m_playerIndex = -1;
}

// --- Friends

void Leaderboard::ParseServerResponse(const std::vector<Value>& list) {
    // Friends are replaced as a whole, so one that the reply omits disappears. Until SortEntries
    // below, m_playerIndex may be out of date.
    std::erase_if(m_entries, [](const LeaderboardEntry& entry) { return entry.IsFriend(); });
    m_numFriends = static_cast<int>(list.size());
    // The player's number of friends only grows here: a shorter reply doesn't lower it.
    if (Player* player = Game::Player()) player->SetNumFriends(std::max(player->NumFriends(), m_numFriends));
    for (const Value& item : list) {
        const ResponseHelper friendsRun(item);
        // The server counts in hundredths of a second: 6543 becomes 65.43. A run without a time
        // counts as unfinished.
        const float time = friendsRun.ContainsKey("time") ? friendsRun.GetFloat("time", 0) / 100 : k_notFinished;
        m_entries.emplace_back(LeaderboardEntry::Facts{.name = friendsRun.GetString("socialDisplayName", {}),
                                                       .distance = friendsRun.GetInt("distance", 0),
                                                       .isFinished = time != k_notFinished,
                                                       .socialId = friendsRun.GetString("socialId", {}),
                                                       .truck = FindTruck(friendsRun.GetString("vehicle", {})),
                                                       .timeInSeconds = time,
                                                       .prestigeLevel = friendsRun.GetInt("prestige", 0),
                                                       .serverSlot = friendsRun.GetInt("slot", 0),
                                                       .vorlaId = friendsRun.GetString("vorlaId", {}),
                                                       .region = friendsRun.GetString("region", {})});
    }
    SortEntries();

    const LeaderboardEntry* next = nullptr;  // the friend just above the player
    // The last friend found is the nearest one above. Without a player's row the index is -1 and
    // none is found.
    for (int i = 0; i < m_playerIndex; ++i) {
        if (GetEntry(i).IsFriend()) next = &GetEntry(i);
    }
    m_playerBeatsAllFriends = !next;
    m_lastLeaderboardGetTime = Game::ServerTime();

    ReplayManager* replays = Game::ReplayManager();
    if (!next || !replays) return;
    const int stageId = m_stage->m_id;
    const auto known = replays->GetSocialReplay(stageId);
    // The replay already stored shows the same run, so it needn't be fetched again.
    if (known && known->m_distanceCovered == next->m_distance && known->m_timeTaken == next->m_timeInSeconds) return;
    // Name and avatar are copied, because next points into a list that may have changed when this
    // runs. The manager is looked up again for the same reason.
    const auto take = [stageId, name = next->m_name, avatar = "FB:" + next->m_socialId](bool isThere) {
        ReplayManager* manager = Game::ReplayManager();
        const auto replay = isThere && manager ? manager->GetSocialReplay(stageId) : nullptr;
        if (!replay) return;
        replay->m_displayName = name;
        replay->m_avatarInfo = avatar;
        manager->GetTrackReplaysForTrack(stageId).Serialise(true, ReplayManager::GetStoragePath(), true, false);
    };
    replays->UpdateExternalReplay(next->m_vorlaId, stageId, next->m_serverSlot, next->m_region, ReplayType::Social,
                                  take);
}

// Negative once the waiting time has passed: one minute after its end this is minus one minute.
TimeSpan Leaderboard::TimeToNextGet() const {
    return m_lastLeaderboardGetTime + TimeSpan::FromSeconds(k_minutesBetweenLeaderboardGets * 60) - Game::ServerTime();
}

// Forcing skips only the waiting time; the login and the link to Facebook are needed in either
// case.
void Leaderboard::GetSocialLeaderboard(bool force) {
    const LoginManager* login = Game::LoginManager();
    if (!VorlaBackend::IsLoggedIn() || !login || !login->IsAssociated(ESocialProvider::k_eFacebook)) return;
    if (!force && TimeToNextGet().ticks >= 0) return;
    // Holds the stage instead of this leaderboard and asks it again when the reply comes, which is
    // dropped if there is no leaderboard by then.
    const auto take = [stage = m_stage](const Value& response) {
        if (!stage || !stage->HasLeaderboard()) return;
        stage->Leaderboard()->ParseServerResponse(ResponseHelper(response).GetList<Value>("leaderboard"));
    };
    VorlaBackend::Execute("api/social/leaderboard/" + std::to_string(m_stage->m_id), {}, take, {}, 10);
}

// --- The file

std::string Leaderboard::GetFileName() const { return Folder() + m_stage->m_name + std::to_string(m_stage->m_id); }

void Leaderboard::DeleteAllSaves() {
    // Writes still waiting from Save could otherwise bring files back after the deletion.
    FinishWriting();
    std::error_code error;
    std::filesystem::remove_all(Folder(), error);
    if (error) VorlaLoggingController::LogError("The leaderboards can't be deleted: " + error.message());
}

// The order of the fields must match Load, and a new field needs a higher version. Overtaken
// flags, server slots, Vorla IDs and regions aren't stored.
void Leaderboard::Save() {
    int32_t count = 0;
    // Rows are gathered apart because their count stands before them in the file and is known only
    // after the skipping.
    ByteWriter rows;
    for (const LeaderboardEntry& entry : m_entries) {
        if (entry.m_name.empty() || !entry.m_item) continue;
        ++count;
        rows.I32(entry.m_rank);
        rows.Text(entry.m_name);
        rows.Float(entry.m_timeInSeconds);
        rows.I32(entry.m_distance);
        rows.Bool(entry.m_isPlayer);
        rows.I32(entry.m_vorlaGhostIndex);
        rows.Bool(entry.m_isFinished);
        rows.Text(entry.m_socialId);
        rows.Text(entry.m_item->Name());
        rows.I32(entry.m_prestigeLevel);
    }
    ByteWriter file;
    file.I32(k_version);
    file.I32(count);
    file.Raw(rows.Bytes());
    WriteLater(GetFileName(), [path = GetFileName(), bytes = std::string(file.Bytes())] { WriteFile(path, bytes); });
}

// All refusals come before Clear, so a false result leaves the present list as it was. Ranks and
// order are taken from the file without sorting.
bool Leaderboard::Load() {
    const auto bytes = ReadFile(GetFileName());
    if (!bytes) return false;
    ByteReader in(*bytes);
    if (in.Left() < 2 * sizeof(int32_t)) return false;
    const int32_t version = in.I32();
    if (version > k_version) return false;
    const int32_t count = in.I32();

    Clear();
    m_numFriends = 0;
    m_playerBeatsAllFriends = true;
    // Running out of bytes ends the loop too, whatever count the file claims.
    for (int32_t i = 0; i < count && in.Left() > 0; ++i) {
        LeaderboardEntry entry;
        try {
            entry.m_rank = in.I32();
            entry.m_name = in.Text();
            entry.m_timeInSeconds = in.Float();
            entry.m_distance = in.I32();
            entry.m_isPlayer = in.Bool();
            entry.m_vorlaGhostIndex = in.I32();
            entry.m_isFinished = in.Bool();
            entry.m_socialId = in.Text();
            entry.m_item = FindTruck(in.Text());
            // Files of version 1 have no prestige level, so the row keeps its default.
            if (version >= 2) entry.m_prestigeLevel = in.I32();
        } catch (const BytesError&) {
            in = ByteReader({});  // cut short: what was read of this row stays, and no other follows
        }
        // Relies on the rows being stored in ranked order: friends counted so far are those above
        // the player.
        if (entry.m_isPlayer) m_playerBeatsAllFriends = m_numFriends == 0;
        if (entry.IsFriend()) ++m_numFriends;
        AddEntry(std::move(entry));
    }
    return true;
}
