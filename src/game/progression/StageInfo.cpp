/*
 * Ties the fixed data of a stage to the player's progress on it. Init and Reset fetch the stage's
 * entry in the current save and build two leaderboards from it; without that entry most queries
 * answer as if nothing had been driven. Records are kept per truck and prestige level, and the
 * saved pair of best vehicle and its prestige picks the one that speaks for the stage, so
 * completion, best time and the player's rank all follow from it. OnRunCompleted feeds a run
 * through coins, signpost, records, ranks, ghost and saving, where later steps rely on earlier
 * ones.
 */
#include "game/progression/StageInfo.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <utility>

#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "engine/render/Sprite.h"
#include "game/ghosts/Leaderboard.h"
#include "game/ghosts/ReplayManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/money/Currency.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

COMPONENT(StageInfo)

namespace {

constexpr const char* k_numFailuresUntilSignpostKey = "NumFailuresUntilSignpost";
// With nothing stored the counter starts at 1, so the first counted failure brings it to 0 and the
// signpost is due. ResetFailureCount then asks for 10 more.
constexpr int k_numFailuresBeforeFirstSignpost = 1, k_numFailuresBetweenSignposts = 10;

}  // namespace

// --- Life

void StageInfo::Init(int levelIndex) {
    m_levelIndex = levelIndex;
    const UnlockCriterion* criterion = FirstUnlockCriterion();
    // The stage named by the first criterion lists this one as a goal and keeps a plain pointer to
    // it, so this object must stay where it is. AddGoal doesn't look for duplicates: a second Init
    // would list it twice.
    if (StageInfo* opener = criterion ? criterion->Stage() : nullptr) opener->AddGoal(this);
    Reset();
}

void StageInfo::Reset() {
    Save* save = SaveManager::Current();
    m_save = save ? save->GetDataForStage(m_id) : nullptr;
    // Returning here leaves m_save null, so Initialized() is false and no leaderboards are built.
    if (!m_save) {
        VorlaCore::LogError("[StageInfo] Error: Expected SaveData for " + std::to_string(m_id) + " but got none!");
        return;
    }
    // Old saves wrote the level 0 into the key, too: "Monster0". What stands under today's key wins.
    for (const auto& [type, number] : EnumTypeOf(VehicleType{}).Members()) {
        // Taking out the whole node lets its key change without copying the record. If the new key
        // exists already, insert does nothing and the old record goes away with its node. A second
        // pass finds nothing to move.
        auto old = m_save->m_records.extract(type + "0");
        if (!old) continue;
        old.key() = type;
        m_save->m_records.insert(std::move(old));
    }
    CreateLeaderboards();
}

// --- Goals

void StageInfo::AddGoal(IUnlockable* goal) {
    m_goalRewards.push_back(goal);
    // NextGoal returns the first match, so the list must be in order after each addition. The
    // stable sort keeps goals of equal difficulty in the order they were added.
    std::stable_sort(m_goalRewards.begin(), m_goalRewards.end(), [](const IUnlockable* a, const IUnlockable* b) {
        return UnlockCriterion::CompareUnlockDifficulty(*a, *b) < 0;
    });
}

IUnlockable* StageInfo::NextGoal() const {
    for (IUnlockable* goal : m_goalRewards) {
        const UnlockCriterion* criterion = goal->FirstUnlockCriterion();
        // Only the first criterion counts here: once it is met the goal is passed over, even if
        // its other criteria are still open. A goal without criteria is never offered.
        if (criterion && !criterion->IsSatisfied() && !goal->IsUnlocked() && goal->IsAvailableInCurrentGameState()) {
            return goal;
        }
    }
    return nullptr;
}

const UnlockCriterion* StageInfo::FirstUnlockCriterion() const {
    return m_unlockCriteria.empty() ? nullptr : &m_unlockCriteria.front();
}

// --- Unlocking

bool StageInfo::IsUnlocked() const {
    // The last two tests don't need a save, so a free stage or one without criteria is open even
    // before Reset has found its record.
    return (m_save && m_save->m_isUnlocked) || m_cost == 0 || m_unlockCriteria.empty();
}

void StageInfo::SetIsUnlocked(bool isUnlocked) {
    // Must come before the flag is written, as it reports only the change from locked to unlocked.
    // Unlocking an open stage again saves but reports nothing.
    if (isUnlocked && !m_save->m_isUnlocked && AnalyticsCollector::Exists()) {
        AnalyticsCollector::Get()->StageUnlock(m_id, true);
    }
    m_save->m_isUnlocked = isUnlocked;
    VorlaSaveManager::SaveLocal();
    VorlaSaveManager::SaveServer();
}

bool StageInfo::CanUnlock() const {
    const auto isOwned = [](VehicleType type) {
        const TruckLibrary* library = Game::TruckLibrary();
        const Truck* truck = library ? library->GetTruckByType(type) : nullptr;
        return truck && truck->IsUnlocked();
    };
    // all_of is true for an empty list, so without the first test a stage that names only required
    // vehicles could be unlocked by everyone.
    const bool criteriaMet = !m_unlockCriteria.empty() &&
                             std::all_of(m_unlockCriteria.begin(), m_unlockCriteria.end(),
                                         [](const UnlockCriterion& criterion) { return criterion.IsSatisfied(); });
    // One owned vehicle from the list makes up for all unmet criteria, but nothing makes up for a
    // game state in which the stage isn't available.
    return (criteriaMet || std::any_of(m_requiredVehicles.begin(), m_requiredVehicles.end(), isOwned)) &&
           IsAvailableInCurrentGameState();
}

bool StageInfo::IsAvailableInCurrentGameState() const {
    return (static_cast<int32_t>(Game::State()) & m_availableGameStates) != 0;
}

StageInfo::StagePurchaseResult StageInfo::CanPurchase() const {
    return Game::Currency()->CanAfford({Currency::k_premium, m_cost}) ? StagePurchaseResult::ReadyToProcess
                                                                      : StagePurchaseResult::NotEnoughCurrency;
}

// --- Records

std::string StageInfo::RecordKey(VehicleType type, int prestige) {
    // Level 0 adds no number: "Monster" at level 0, "Monster2" at level 2. Reset renames old keys
    // to match, and a change here would cut saved records off from their trucks.
    return prestige > 0 ? EnumName(type) + std::to_string(prestige) : EnumName(type);
}

std::shared_ptr<StageInfo::VehicleRecord> StageInfo::FindRecord(VehicleType type, int prestige) const {
    if (!m_save) return nullptr;
    // Looks up with find, since operator[] would add an empty entry for each truck merely asked
    // about.
    const auto found = m_save->m_records.find(RecordKey(type, prestige));
    return found == m_save->m_records.end() ? nullptr : found->second;
}

std::shared_ptr<StageInfo::VehicleRecord> StageInfo::GetRecordForType(VehicleType type, int prestige) const {
    const auto record = FindRecord(type, prestige);
    return record ? record : std::make_shared<VehicleRecord>();
}

std::shared_ptr<StageInfo::VehicleRecord> StageInfo::BestVehicleRecord() const {
    return GetRecordForType(BestVehicle(), BestVehiclePrestigeLevel());
}

std::string StageInfo::PbAsString() const {
    const auto record = FindRecord(BestVehicle(), BestVehiclePrestigeLevel());
    return AsString(record ? *record : VehicleRecord());
}

Truck* StageInfo::PlayerTruck() const { return Game::Player() ? Game::Player()->LoadedTruck() : nullptr; }

std::shared_ptr<StageInfo::VehicleRecord> StageInfo::CurrentVehicleRecord() const {
    const Truck* truck = PlayerTruck();
    // Uses the prestige level selected on the loaded truck, which may differ from that of the
    // stage's best run.
    return truck ? GetRecordForType(truck->Type(), truck->SelectedPrestigeLevel()) : std::make_shared<VehicleRecord>();
}

float StageInfo::GetVehicleBestTime(VehicleType type, int prestige) const {
    const auto record = FindRecord(type, prestige);
    return record ? record->m_time : k_noBestTimeValue;
}

int StageInfo::GetVehicleBestDistance(VehicleType type, int prestige) const {
    const auto record = FindRecord(type, prestige);
    return record ? record->m_distance : 0;
}

bool StageInfo::IsCompletedInVehicle(VehicleType type, int prestige) const {
    // Exact comparison of floats works because the marker is stored as it is and never calculated.
    return GetVehicleBestTime(type, prestige) != k_noBestTimeValue;
}

std::shared_ptr<StageInfo::VehicleRecord> StageInfo::FirstRecord(VehicleType type) const {
    // The bound is included: level 0 stands for no prestige and k_numPrestiges is the last level.
    for (int prestige = 0; prestige <= Truck::k_numPrestiges; ++prestige) {
        if (auto record = FindRecord(type, prestige)) return record;
    }
    return nullptr;
}

float StageInfo::GetVehicleBestTimeAnyPrestige(VehicleType type) const {
    const auto record = FirstRecord(type);
    return record ? record->m_time : k_noBestTimeValue;
}

// This isn't the maximum over the levels: with 300 m at level 0 and 500 m at level 1 the answer is
// 300.
int StageInfo::GetVehicleBestDistanceAnyPrestige(VehicleType type) const {
    const auto record = FirstRecord(type);
    return record ? record->m_distance : 0;
}

bool StageInfo::IsCompletedInVehicleAnyPrestige(VehicleType type) const {
    for (int prestige = 0; prestige <= Truck::k_numPrestiges; ++prestige) {
        // Has to try each level rather than use FirstRecord, because the lowest record may be
        // unfinished while a higher one is complete.
        if (IsCompletedInVehicle(type, prestige)) return true;
    }
    return false;
}

void StageInfo::OnRunCompleted(const RunResult& run) {
    if (!m_save) return;
    // Needs a name to live until the method returns; a temporary would end on this line, before
    // any of the steps.
    const SavedAsOne together;  // coins, records and rewards
    TruckController& controller = *run.truck.TruckController();

    CountCoins(run.coins);
    UpdateSignpost(run);
    // Ranks are read back from the stored records and the ghost depends on this result, so both
    // must come later.
    const bool isNewRecord = UpdateRecords(run);
    controller.SetHasSetNewRecord(isNewRecord);
    UpdateRanks(run);
    KeepGhost(run, isNewRecord);
    Game::IncNumRacesThisSession();
    if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->RaceFinished(controller.CauseOfDeath());
    SaveRun();
}

void StageInfo::CountCoins(int collected) {
    SaveManager::Current()->m_coinsCollectedThisRun += collected;
    if (QuestManager* quests = Game::QuestManager()) quests->ApplyCoinsCollected(collected);
}

bool StageInfo::UpdateRecords(const RunResult& run) {
    const VehicleType type = run.truck.Type();
    const int prestige = run.truck.SelectedPrestigeLevel();
    const auto makeBest = [&] {
        SetBestVehicle(type);
        SetBestVehiclePrestigeLevel(prestige);
    };
    // For a first run with this truck and level, operator[] adds an empty pointer, which the next
    // line fills.
    auto& record = m_save->m_records[RecordKey(type, prestige)];
    if (!record) record = std::make_shared<VehicleRecord>();
    // Without this, a first run that beats nothing, such as one of 0 m, would leave the stage with
    // no best vehicle.
    if (m_save->m_bestVehicle == VehicleType::None) makeBest();

    // Asked before anything changes: the best may be this very record.
    const bool isNewRecord = run.hasFinished ? run.time < BestTime() : run.distance > BestDistance();
    // Measured against this truck's own record, not the stage's. If it holds 400 m and the best
    // truck 900 m, a run of 500 m improves the record but isn't a new best for the stage.
    const bool hasImproved = run.hasFinished ? run.time < record->m_time : run.distance > record->m_distance;
    if (isNewRecord) makeBest();
    if (hasImproved) record->m_distance = run.distance;
    // An unfinished run brings k_noBestTimeValue, so the minimum leaves an earlier finishing time
    // alone.
    record->m_time = std::min(record->m_time, run.time);

    ++record->m_numRuns;
    ++m_save->m_totalRuns;
    SaveManager::Current()->m_metresTravelled += run.distance;
    return isNewRecord;
}

// Failures count only on a stage not yet completed whose recommended truck is still locked. The
// counter may go on falling below 0, where the signpost stays due.
void StageInfo::UpdateSignpost(const RunResult& run) const {
    const Truck* recommended = RecommendedTruck();
    if (run.hasFinished)
        SetNumFailuresUntilSignpost(-1);
    else if (!IsCompleted() && recommended && !recommended->IsUnlocked())
        SetNumFailuresUntilSignpost(NumFailuresUntilSignpost() - 1);
}

void StageInfo::UpdateRanks(const RunResult& run) {
    UpdatePlayerLeaderboardEntry(true);
    // Only the truck just driven can have a changed record, so one roster entry is enough.
    UpdateRosterLeaderboardEntry(run.truck, run.truck.SelectedPrestigeLevel());
}

void StageInfo::KeepGhost(const RunResult& run, bool isNewRecord) const {
    ReplayManager* replays = Game::ReplayManager();
    if (!replays) return;
    replays->UpdateLocalReplay(*this, run.truck.Name(), isNewRecord, run.distance, run.time, run.ghost);
    // The local replay hears of each run, but the server gets only a new stage record that has a
    // recording and may be uploaded.
    if (!isNewRecord || run.ghost.empty() || !run.mayUpload) return;
    replays->UpdateServerReplay(*this, run.truck.Type(), run.distance, run.time, run.truck.SelectedPrestigeLevel(),
                                run.truck.UpgradeStringCommaSeparated(), run.ghost, run.respawns > 0);
}

void StageInfo::SaveRun() {
    VorlaSaveManager::SaveLocal();
    // Zero means that no handler is waiting. If a second run ends before the answer to the first,
    // the waiting handler is kept; another one would sync the quests twice and overwrite the only
    // id by which the first can be removed.
    if (m_onCloudSave == 0) {
        m_onCloudSave = VorlaSaveManager::CloudSaveComplete().Add(
            this, [this](bool success, const Value& response) { OnCloudSaveSuccess(success, response); });
    }
    VorlaSaveManager::SaveServer();
}

// What the server knows by now needn't be told again.
void StageInfo::OnCloudSaveSuccess(bool success, const Value& response) {
    // Clears the id even when saving failed, so that the next SaveRun can register again.
    VorlaSaveManager::CloudSaveComplete().Remove(std::exchange(m_onCloudSave, 0));
    // After a failure the coins stay counted: 30 from this run and 20 from the next make 50 for
    // the next attempt.
    if (!success) return;
    SaveManager::Current()->m_coinsCollectedThisRun = 0;
    const Value& user = response["user"];
    if (QuestManager* quests = user.IsMap() ? Game::QuestManager() : nullptr) quests->SyncQuestStates(user);
}

std::string StageInfo::AsString(const VehicleRecord& record) {
    if (!record.IsFinished()) return std::to_string(record.m_distance) + Player::GetDistanceCharacterString();
    // For 65.5 s the whole minutes are 65 / 60 = 1 and the remainder is 5.5, giving "1:05.50".
    return FormatText("{0}:{1:00.00}", {static_cast<int>(record.m_time) / 60, std::fmod(record.m_time, 60.0f)});
}

// --- The signpost

int StageInfo::NumFailuresUntilSignpost() {
    return VorlaPlayerPrefs::GetInt(k_numFailuresUntilSignpostKey, k_numFailuresBeforeFirstSignpost);
}

void StageInfo::SetNumFailuresUntilSignpost(int failures) {
    VorlaPlayerPrefs::SetInt(k_numFailuresUntilSignpostKey, failures);
}

void StageInfo::ResetFailureCount() { SetNumFailuresUntilSignpost(k_numFailuresBetweenSignposts); }

bool StageInfo::ShouldShowVehicleSignpost() const {
    const Truck* truck = RecommendedTruck();
    // Only asks and changes nothing: the counter stays at 0 or below until ResetFailureCount is
    // called, so the same question gets the same answer.
    return NumFailuresUntilSignpost() <= 0 && !IsCompleted() && truck && !truck->IsUnlocked();
}

Truck* StageInfo::RecommendedTruck() const {
    return Game::TruckLibrary() ? Game::TruckLibrary()->GetTruckByType(m_recommendedVehicle) : nullptr;
}

// --- Ranks

void StageInfo::CreateLeaderboards() {
    // The word class is needed because the method Leaderboard() hides the type's name inside this
    // class.
    m_leaderboard = std::make_shared<class Leaderboard>(*this);
    m_leaderboard->Load();
    m_leaderboard->RankGhosts(m_ghosts);
    UpdatePlayerLeaderboardEntry(false);  // the file may be older than the last run, which then passed ghosts again

    m_rosterLeaderboard = std::make_shared<class Leaderboard>(*this);
    // Without a truck library the roster stays empty but exists, so later updates can still add to
    // it.
    if (!Game::TruckLibrary()) return;
    for (const Ref<Truck>& truck : Game::TruckLibrary()->Trucks()) {
        if (!truck->IsAvailableInCurrentGameState()) continue;
        // Adds a line for each level, driven or not; one without a record gets distance 0 and no
        // time.
        for (int prestige = 0; prestige <= Truck::k_numPrestiges; ++prestige) AddRosterEntry(*truck, prestige);
    }
    m_rosterLeaderboard->SortEntries();
}

void StageInfo::AddRosterEntry(Truck& truck, int prestige) {
    // Finished is judged by distance here: on a stage of 1200 m a record of 1200 counts and 1199
    // doesn't. The player's entry on the other board goes by time, through IsCompleted().
    const int distance = GetVehicleBestDistance(truck.Type(), prestige);
    m_rosterLeaderboard->AddEntry(
        ::Leaderboard::LeaderboardEntry({.name = truck.LocalisedNameForPrestigeLevel(prestige),
                                         .distance = distance,
                                         .isPlayer = true,
                                         .isFinished = distance >= m_levelDistance,
                                         .truck = &truck,
                                         .timeInSeconds = GetVehicleBestTime(truck.Type(), prestige),
                                         .prestigeLevel = prestige}));
}

void StageInfo::UpdatePlayerLeaderboardEntry(bool updateOvertakeFlags) {
    const TruckLibrary* library = Game::TruckLibrary();
    Truck* truck = library ? library->GetTruckByType(BestVehicle()) : nullptr;
    // Before the first run the best vehicle is None and may find no truck, so the default one
    // stands in.
    if (library && !truck) truck = library->DefaultTruck();
    m_leaderboard->UpdatePlayerEntry(::Leaderboard::LeaderboardEntry({.name = VorlaCore::Localise("LEADERBOARD_YOU"),
                                                                      .distance = BestDistance(),
                                                                      .isPlayer = true,
                                                                      .isFinished = IsCompleted(),
                                                                      .truck = truck,
                                                                      .timeInSeconds = BestTime(),
                                                                      .prestigeLevel = BestVehiclePrestigeLevel()}),
                                     updateOvertakeFlags);
}

void StageInfo::UpdateRosterLeaderboardEntry(Truck& truck, int prestige) {
    // The roster may lack this truck, for instance if it wasn't available when the board was
    // built; then the entry is added now.
    if (::Leaderboard::LeaderboardEntry* entry = m_rosterLeaderboard->FindEntry(truck, prestige)) {
        entry->m_distance = GetVehicleBestDistance(truck.Type(), prestige);
        entry->m_timeInSeconds = GetVehicleBestTime(truck.Type(), prestige);
        entry->m_isFinished = entry->m_distance >= m_levelDistance;
    } else {
        AddRosterEntry(truck, prestige);
    }
    // Sorting may move entries, so the pointer found above mustn't be used after this.
    m_rosterLeaderboard->SortEntries();
}

void StageInfo::ClearPlayerLeaderboardEntry() {
    // Drops the records of all trucks, not just the best one. The best vehicle keeps its name in
    // the save, but its lookup finds nothing, so the stage no longer counts as completed.
    m_save->m_records.clear();
    m_leaderboard->ClearPlayerEntry();
}

// --- How it is shown

std::string StageInfo::LocalisedName() const {
    const std::string level = VorlaCore::Localise(std::string(SetLibrary::k_levelNumberTextKey));
    // Only the pattern is put in capitals, before the name goes in, so the name keeps its own
    // spelling.
    return FormatText(UpperCase(level), {VorlaCore::Localise(m_displayName)});
}

std::string StageInfo::DescriptionText() const { return VorlaCore::Localise(m_displayName + "_DESC"); }

std::string StageInfo::DisplayNameShort() const {
    const std::string name = VorlaCore::Localise(m_displayName);
    const size_t start = name.find_first_not_of(" \t\n");
    // In "3 Coconut Bridge" the word starts at 0 and the next blank is at 1, so one character is
    // taken. With no blank after it the length is huge and substr stops at the end of the text.
    return start == name.npos ? std::string() : name.substr(start, name.find_first_of(" \t\n", start) - start);
}

std::string StageInfo::EnvironmentName() const {
    const std::string name = VorlaCore::Localise(m_displayName);
    // For "3 Coconut Bridge" the blank is at 1 and the rest starts at 2. When none is found, npos
    // + 1 wraps round to 0, which keeps the whole name.
    return name.substr(name.find(' ') + 1);  // all of it without a blank
}

std::string StageInfo::DisplayLevelNumber() const { return VorlaCore::LocaliseFormat("LEVEL_NUMBER", {m_id}); }

std::string StageInfo::LevelIconName() const {
    // A standard stage adds no suffix: "Icon_Snow" where the dash has "Icon_SnowDash". Renaming a
    // value of either enum changes which sprite is looked up.
    return "Icon_" + EnumName(m_environmentType) + (m_levelType == LevelType::Standard ? "" : EnumName(m_levelType));
}

std::string StageInfo::LevelImageName() const { return "LevelBackground_" + EnumName(m_environmentType); }

std::shared_ptr<Sprite> StageInfo::DefaultIcon() const { return Sprite::Find(LevelIconName()); }

// Decided by the spelling of the enum value, so a new night environment must end in exactly
// "Night" to be recognised.
bool StageInfo::IsNight() const { return EnumName(m_environmentType).ends_with("Night"); }

bool StageInfo::IsSunset() const { return EnumName(m_environmentType).ends_with("Sunset"); }

void StageInfo::DebugSetCompleted(bool isCompleted) {
    // Both None and the closing value NumVehicleTypes count as having no best vehicle.
    const bool hasBest = BestVehicle() != VehicleType::None && BestVehicle() != VehicleType::NumVehicleTypes;
    const Truck* truck = PlayerTruck();
    // Both directions take their key from the loaded truck, so without one nothing is changed.
    if (!truck) return;
    const std::string key = EnumName(truck->Type());
    if (isCompleted) {
        if (!hasBest) {
            m_save->m_records[key] = std::make_shared<VehicleRecord>();
            SetBestVehicle(truck->Type());
            SetBestVehiclePrestigeLevel(truck->SelectedPrestigeLevel());
        }
        BestVehicleRecord()->m_time = 120;
        return;
    }
    if (hasBest) m_save->m_records.erase(key);
    SetBestVehicle(VehicleType::Micro);
    SetBestVehiclePrestigeLevel(0);
    BestVehicleRecord()->m_distance = 0;
    BestVehicleRecord()->m_time = k_noBestTimeValue;
}
