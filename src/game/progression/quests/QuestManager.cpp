/*
 * Keeps the quests of the day: takes them from a remote JSON value, counts their progress and
 * stores the day as one JSON text in the player prefs. JoinWithTable has to fill the master list
 * before a day is read, since SetListOfCurrentQuests finds quests there by id and shares them with
 * the current list. The first sync loads the stored day if there is one; once its refresh time has
 * passed, a later sync or RefreshIfDue starts a new one. Completion and claims are bits in two
 * integers, which progress and ClaimReward set and GetQuestState reads.
 */
#include "game/progression/quests/QuestManager.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/render/Sprite.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/TimeUtils.h"
#include "game/shell/Game.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/analytics/RemoteConfiguration.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(QuestManager)

namespace {

// The names of the states and of the refresh time serve both the stored day and the server's user
// profile. Changing one makes days that are already stored unreadable in that part, and
// SyncQuestStates blind to it.
constexpr const char* k_questsPlayerPrefKey = "Quests";
constexpr const char* k_questsActiveKey = "activeQuests";
constexpr const char* k_questsCompleteKey = "completedQuests";
constexpr const char* k_questsClaimedKey = "claimedQuests";
constexpr const char* k_questsRefreshTimeKey = "nextQuestActiveAt";
constexpr const char* k_coinsCollected = "coinsCollected";
constexpr const char* k_numCoins = "numCoins";

// None for what is no JSON object.
Value ReadDay(const std::string& text) {
    try {
        const Value day = ParseJson(text);
        // A list or a bare number parses without an error but can't be a day, so it ends up as
        // none, just like text that makes the parser throw.
        return day.IsMap() ? day : Value();
    } catch (const std::exception&) {
        return {};
    }
}

// Takes the keys of an object or the entries of a list: {"hardCurrency1": 0} gives hardCurrency1
// and ["numCoins"] gives numCoins. The result is kept in `names`, so the text is parsed once and a
// later change to the text alone goes unnoticed. Empty text gives no names.
const std::vector<std::string>& NamesIn(const std::string& json, std::optional<std::vector<std::string>>& names) {
    if (names) return *names;
    names.emplace();
    const Value content = json.empty() ? Value() : ParseJson(json);
    if (const ValueMap* map = content.Map()) {
        for (const auto& [name, value] : *map) names->push_back(name);
    } else if (const ValueList* list = content.List()) {
        for (const Value& name : *list) names->push_back(name.AsText());
    }
    return *names;
}

// Keeps the low 32 bits of a 64-bit number, as the sets of states are 32 bits wide: 4294967299,
// which is 2^32 + 3, becomes 3.
int32_t LowerHalf(const Value& number) { return static_cast<int32_t>(number.AsInt64()); }

}  // namespace

const std::vector<std::string>& QuestData::Reward() const { return NamesIn(reward, m_reward); }
const std::vector<std::string>& QuestData::Metadata() const { return NamesIn(metadata, m_metadata); }
const std::vector<std::string>& QuestData::ProgressType() const { return NamesIn(progressType, m_progressType); }

// --- Life

QuestManager::QuestManager() : m_refreshTime(UtcNow() + TimeSpan::FromDays(1)) {}

// The master list is completed before anything is subscribed, because each sync that follows looks
// quests up in it.
void QuestManager::OnWake() {
    JoinWithTable();
    SubscribeTo(*this, BootCodes::BOOT_PlatformInitialized, [this] {
        VorlaBackend::Get()->ConnectionStateChanged.Add(
            this, [this](bool isConnected) { OnConnectionStateChanged(isConnected); });
    });
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] { SyncOrRefreshQuests(); });
    VorlaAnalytics::Get()->ABTestDataReceived.Add(this, [this] { SyncOrRefreshQuests(); });
}

// Makes the master list match the table by id. With quests A and B and rows B and C, A is removed,
// B gets its row again and C is added, so each count is 1. Quests that stay remain the same
// objects and keep their type, goal and progress; a new one starts with the defaults of Quest.
QuestManager::Rebuilt QuestManager::JoinWithTable() {
    Rebuilt rebuilt;
    const auto rowOf = [this](const std::string& id) {
        const auto& rows = m_questDataList.Quests();
        const auto row = std::ranges::find(rows, id, &QuestData::questId);
        return row == rows.end() ? nullptr : &*row;
    };
    // Removal has to come first: the update below dereferences rowOf without a check, and it is
    // null for a quest that has no row.
    rebuilt.removed = static_cast<int>(
        std::erase_if(m_masterQuestList, [&](const auto& quest) { return !rowOf(quest->data.questId); }));
    for (const auto& quest : m_masterQuestList) {
        quest->data = *rowOf(quest->data.questId);
        ++rebuilt.updated;
    }
    for (const QuestData& row : m_questDataList.Quests()) {
        const auto isOfRow = [&](const auto& quest) { return quest->data.questId == row.questId; };
        if (std::ranges::any_of(m_masterQuestList, isOfRow)) continue;
        m_masterQuestList.push_back(std::make_shared<Quest>());
        m_masterQuestList.back()->data = row;
        ++rebuilt.added;
    }
    return rebuilt;
}

void QuestManager::InspectorCreateQuestList() {
    const Rebuilt rebuilt = JoinWithTable();
    VorlaLoggingController::LogWarning(FormatText("Rebuilt list: quests added {0} updated {1} removed {2}",
                                                  {rebuilt.added, rebuilt.updated, rebuilt.removed}));
}

// --- The day

DateTime QuestManager::RefreshTime() {
    return Game::EndOfPause(m_refreshTime, TimeUtils::NextDay(UtcNow()), [this](DateTime end) {
        m_refreshTime = end;
        // Before a day is known there is nothing worth storing, and saving then would write an
        // empty list over the stored day.
        if (m_questsActive >= 0) SaveQuests();
    });
}
// While nothing is known the active set is -1 and no day counts as over. That makes the first
// SyncOrRefreshQuests read the stored day instead of replacing it.
bool QuestManager::IsDayOver() { return m_questsActive >= 0 && UtcNow() >= RefreshTime(); }

void QuestManager::SyncOrRefreshQuests() {
    if (IsDayOver())
        RefreshQuests();
    else
        SyncQuests();
}

// The new day's quests stand in values that may not have come yet. Without an answer the last ones must do.
void QuestManager::RefreshIfDue() {
    if (!IsDayOver()) return;
    RemoteConfiguration& values = RemoteConfiguration::Get();
    // The first call after a day has ended finds another time noted, notes this one and fetches.
    // Later calls find the same time, so they wait while the fetch runs and then refresh with
    // whatever values are there. A refresh moves the time on, which arms this for the next day.
    if (std::exchange(m_configurationAskedFor, m_refreshTime) != m_refreshTime)
        values.Fetch();
    else if (!values.IsFetching())
        RefreshQuests();
}

void QuestManager::RefreshQuests() {
    const Value day = ReadDay(VorlaAnalytics::GetABTestAttributeString("QuestManagerConfig", ""));
    if (day.IsNone()) return;  // it hasn't arrived yet; an empty day would last for ever

    // Set before the list is read, since it decides there whether goals grow with the number of
    // trucks.
    m_isRefreshingQuests = true;
    SetListOfCurrentQuests(day);
    m_questsComplete = m_questsClaimed = m_questsActive = 0;
    // Masks 1 and 4 give an active set of 5. A meta quest is kept outside the list, so its bit
    // isn't included.
    for (const auto& quest : m_currentQuestList) m_questsActive |= quest->data.mask;
    m_refreshTime = TimeUtils::NextDay(UtcNow());
    TellStatesChanged();
    SaveQuests();
}

// Reads the stored day back, with its states and refresh time. If none is stored, or it can't be
// read as an object, a new day is tried; an empty text leaves all as it was.
void QuestManager::SyncQuests() {
    m_isRefreshingQuests = false;
    if (!VorlaPlayerPrefs::HasKey(k_questsPlayerPrefKey)) return RefreshQuests();
    const std::string text = VorlaPlayerPrefs::GetString(k_questsPlayerPrefKey);
    if (text.empty()) return;
    const Value day = ReadDay(text);
    if (day.IsNone()) return RefreshQuests();  // damaged

    SetListOfCurrentQuests(day);
    m_questsActive = day[k_questsActiveKey].AsInt();
    m_questsComplete = day[k_questsCompleteKey].AsInt();
    m_questsClaimed = day[k_questsClaimedKey].AsInt();
    m_refreshTime = ParseDate(day[k_questsRefreshTimeKey].AsText()).value_or(DateTime());
}

// Rebuilds today's list in the order of the entries, from a remote day and a stored one alike. An
// entry with an unknown id is logged and passed over. Goal, reward and progress are written into
// the quest of the master list itself, so both lists show the same values. A name that the entry
// lacks leaves the quest's value untouched.
void QuestManager::SetListOfCurrentQuests(const Value& day) {
    m_currentQuestList.clear();
    // Calls `take` with what `values` holds under any of these names, the last one last.
    const auto each = [](const Value& values, const std::vector<std::string>& names, const auto& take) {
        if (!values.IsMap()) return;
        for (const std::string& name : names) {
            if (const Value* value = values.Map()->Find(name)) take(name, value->AsInt());
        }
    };
    for (size_t i = 0; i < day["quests"].Size(); ++i) {
        const Value& entry = day["quests"][i];
        const std::string id = entry["questId"].AsText();
        const auto found =
            std::ranges::find_if(m_masterQuestList, [&](const auto& quest) { return quest->data.questId == id; });
        if (found == m_masterQuestList.end()) {
            VorlaLoggingController::LogError("[QuestManager] Quest ID " + id +
                                             " sent from server isn't in the client!");
            continue;
        }
        Quest& quest = **found;
        each(entry["reward"], quest.data.Reward(), [&](const std::string&, int32_t quantity) {
            quest.actualReward = Currency::Amount(Currency::k_premium, quantity);
        });
        each(entry["metadata"], quest.data.Metadata(), [&](const std::string& name, int32_t goal) {
            // A garage full of trucks earns faster. Stored goals have grown already. The very
            // first day may begin before the player has got the first truck.
            const bool grows = m_isRefreshingQuests && name == k_numCoins;
            // A goal of 500 becomes 1500 with three trucks and stays 500 with none. SaveQuests
            // stores the 1500, which SyncQuests then takes as it is.
            quest.actualGoal = grows ? goal * std::max(1, Game::TruckLibrary()->NumOwnedVehicles()) : goal;
        });
        each(entry["progress"], quest.data.ProgressType(),
             [&](const std::string&, int32_t progress) { quest.goalProgress = progress; });

        if (quest.questType == QuestType::Store) return;  // it ends the list
        if (quest.questType == QuestType::Meta)
            m_currentMetaQuest = *found;
        else
            m_currentQuestList.push_back(*found);
    }
}

// Writes the shape that SetListOfCurrentQuests reads, with a quest's one goal under each of its
// metadata names and its one progress under each of its progress names. The reward goes under the
// server's name for the premium currency, and is read back only if the quest's own reward names
// include that name.
void QuestManager::SaveQuests() const {
    ValueList quests;
    for (const auto& quest : m_currentQuestList) {
        ValueMap goals, progress;
        for (const std::string& name : quest->data.Metadata()) goals[name] = quest->actualGoal;
        for (const std::string& name : quest->data.ProgressType()) progress[name] = quest->goalProgress;
        quests.push_back(ValueMap{{"questId", quest->data.questId},
                                  {"reward", ValueMap{{std::string(Currency::ServerName(Currency::k_premium)),
                                                       quest->actualReward.Quantity()}}},
                                  {"metadata", goals},
                                  {"progress", progress}});
    }
    VorlaPlayerPrefs::SetString(k_questsPlayerPrefKey,
                                ToJson(ValueMap{{"quests", quests},
                                                {k_questsCompleteKey, m_questsComplete},
                                                {k_questsActiveKey, m_questsActive},
                                                {k_questsClaimedKey, m_questsClaimed},
                                                {k_questsRefreshTimeKey, FormatDate(m_refreshTime)}}));
}

// Replaces the three sets and the refresh time with the server's, but leaves the list, goals and
// progress alone. A date that can't be read puts the refresh one day from now.
void QuestManager::SyncQuestStates(const Value& userProfile) {
    if (!userProfile.IsMap() || !userProfile.Map()->Has(k_questsActiveKey)) return;  // a server without quests
    m_questsActive = LowerHalf(userProfile[k_questsActiveKey]);
    m_questsComplete = LowerHalf(userProfile[k_questsCompleteKey]);
    m_questsClaimed = LowerHalf(userProfile[k_questsClaimedKey]);
    m_refreshTime = ParseDate(userProfile[k_questsRefreshTimeKey].AsText()).value_or(UtcNow() + TimeSpan::FromDays(1));
    TellStatesChanged();
}

void QuestManager::TellStatesChanged() const { EventRouter::Global().RouteEvent(QuestEventCode::QuestStatesUpdated); }

// --- Progress

void QuestManager::AddProgress(Quest& quest, int amount) {
    // The bit is set only by the step that crosses the goal. With a goal of 100, going from 90 to
    // 110 sets it, and going on from 110 to 130 doesn't touch it again.
    const bool wasReached = quest.goalProgress >= quest.actualGoal;
    quest.goalProgress += amount;
    if (!wasReached && quest.goalProgress >= quest.actualGoal) m_questsComplete |= quest.data.mask;
}

void QuestManager::ApplyCoinsCollected(int coins) {
    for (const auto& quest : m_currentQuestList) {
        // What counts here is the progress names of the quest, not its type, so quests of
        // different types can gain from the same coins.
        if (std::ranges::count(quest->data.ProgressType(), k_coinsCollected)) AddProgress(*quest, coins);
    }
    SaveQuests();
}

void QuestManager::ApplyAdWatched() {
    for (const auto& quest : m_currentQuestList) {
        if (quest->questType == QuestType::Ad) AddProgress(*quest, 1);
    }
    SaveQuests();
}

void QuestManager::ApplyH2WPlayed() {
    for (const auto& quest : m_currentQuestList) {
        // One play completes such a quest whatever its goal says, and its progress isn't changed.
        if (quest->questType == QuestType::HTW) m_questsComplete |= quest->data.mask;
    }
    SaveQuests();
}

void QuestManager::ClaimReward(std::string_view questId, const std::function<void()>& onClaimed) {
    const auto found =
        std::ranges::find_if(m_currentQuestList, [&](const auto& quest) { return quest->data.questId == questId; });
    // A quest that isn't on today, isn't complete or has been claimed already pays nothing, and
    // onClaimed isn't called.
    if (found == m_currentQuestList.end() || GetQuestState(**found) != QuestState::Complete) return;
    {
        // The payment and the claimed bit belong together: with just one of them stored, the
        // reward could be paid twice or lost. The inner block ends this scope before onClaimed
        // runs.
        const SavedAsOne together;
        Game::Currency()->AddToBalance(Currency::Amount((*found)->actualReward), false);
        m_questsClaimed |= (*found)->data.mask;
        SaveQuests();
    }
    if (onClaimed) onClaimed();
}

// --- States

QuestManager::QuestState QuestManager::GetQuestState(const Quest& quest) const {
    // Claimed is tested first because the completed bit stays set after a claim. With completed 6
    // and claimed 2, mask 2 is claimed, mask 4 is complete and mask 1 is active.
    if (m_questsClaimed & quest.data.mask) return QuestState::Claimed;
    return m_questsComplete & quest.data.mask ? QuestState::Complete : QuestState::Active;
}

// The first icon listed for the type wins; a type without one gives null, which callers have to
// expect.
std::shared_ptr<Sprite> QuestManager::GetQuestIcon(QuestType type) const {
    const auto icon = std::ranges::find(m_questIcons, type, &QuestIcon::questType);
    return icon == m_questIcons.end() ? nullptr : icon->sprite;
}

int QuestManager::NumQuestsClaimed() const {
    return static_cast<int>(std::ranges::count_if(
        m_currentQuestList, [this](const auto& quest) { return GetQuestState(*quest) == QuestState::Claimed; }));
}

// --- A server that fails

void QuestManager::OnConnectionStateChanged(bool isConnected) {
    if (!isConnected) FailGetQuests();
}

// Takes away the loading overlay and the quests popup before it opens the message, so that the
// player isn't left waiting for an answer that won't come.
void QuestManager::FailGetQuests() {
    EventRouter& events = EventRouter::Global();
    events.RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::LoadingOverlay);
    events.RouteEvent(VorlaUIEventCode::ClosePopup, PopupNames::DailyQuestsPopup);
    VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork);
}
void QuestManager::FailClaimQuest() { FailGetQuests(); }

// --- For developers

void QuestManager::DebugCompleteQuest(const std::string& questId) {
    // No state changes here; the quest stays as it is until the states are synced. A call that
    // fails is logged and then handled like a lost connection.
    Game::NetworkRequest("debug/api/user/forcecompletequest", ValueMap{{"questId", questId}}, {},
                         [this](int, const std::string&) {
                             VorlaLoggingController::LogError(
                                 "[QuestManager] Quest debug server call failed! Please "
                                 "consult log for error detail.");
                             FailGetQuests();
                         });
}
