#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/DateTime.h"
#include "engine/scene/Component.h"
#include "game/progression/money/Currency.h"

struct Sprite;

ENUM(QuestGenerationType, NeverGenerate, RandomGenerate, AlwaysGenerate)

// What a quest is like on every day that has it. The lists are JSON texts, as
// the sheet that they come from has them.
struct QuestData {
    std::string questId;
    int32_t mask = 0;          // its bit in the sets of states; each quest has its own
    std::string description;   // text key
    std::string reward;        // {"hardCurrency1": 0}: under which names the day may say what it pays
    std::string metadata;      // ["numCoins"]: the same for its goal
    std::string progressType;  // ["coinsCollected"]: what it counts
    QuestGenerationType generationType = QuestGenerationType::NeverGenerate;
    FIELDS(questId, mask, description, reward, metadata, progressType, generationType)

    const std::vector<std::string>& Reward() const;  // the names alone
    const std::vector<std::string>& Metadata() const;
    const std::vector<std::string>& ProgressType() const;

private:
    mutable std::optional<std::vector<std::string>> m_reward, m_metadata, m_progressType;  // once they were read
};

struct QuestList {
    std::vector<QuestData> m_quests;
    FIELDS(m_quests)

    void SetEntries(std::vector<QuestData> entries) { m_quests = std::move(entries); }
    const std::vector<QuestData>& Quests() const { return m_quests; }
};

// The quests of the day. Once a day the remote value "QuestManagerConfig" says
// which they are; races, adverts and card runs bring them on, and the player
// collects what they pay.
//
// A state is a sum of masks: of the quests that there are today, of the
// completed and of the claimed ones. The day is stored with every change.
class QuestManager : public Component {
public:
    MEMBER_ENUM(QuestType, PVP, HTW, Home, Ad, Store, Meta)
    MEMBER_ENUM(QuestState, Active, Complete, Claimed)
    MEMBER_ENUM(QuestEventCode, QuestsRefreshed, QuestStatesUpdated)

    struct Quest {
        QuestData data;
        int32_t actualGoal = 0;  // of today, as are the next two
        Currency::Amount actualReward;
        int32_t goalProgress = 0;  // counts on past the goal
        QuestType questType = QuestType::Home;
        FIELDS(data, actualGoal, actualReward, goalProgress, questType)
    };
    struct QuestIcon {
        std::shared_ptr<Sprite> sprite;
        QuestType questType = QuestType::Home;
        FIELDS(sprite, questType)
    };
    using Quests = std::vector<std::shared_ptr<Quest>>;

    // --- The day
    void SyncOrRefreshQuests();  // a new day if it is time, else the stored one
    void RefreshIfDue();         // for whoever shows quests while a day ends
    void RefreshQuests();
    void SyncQuests();
    void SetListOfCurrentQuests(const Value& day);
    void SaveQuests() const;
    void SyncQuestStates(const Value& userProfile);  // what a server knows of them
    void ApplyLatestABTestData() {}                  // it hears of them itself

    const Quests& CurrentQuests() const { return m_currentQuestList; }
    DateTime RefreshTime();  // compared with the UTC clock

    // --- Progress
    void ApplyCoinsCollected(int coins);
    void ApplyAdWatched();
    void ApplyH2WPlayed();
    void ClaimReward(std::string_view questId, const std::function<void()>& onClaimed);

    // --- States
    QuestState GetQuestState(const Quest& quest) const;
    std::shared_ptr<Sprite> GetQuestIcon(QuestType type) const;
    bool HasGotFirstQuests() const { return m_questsActive > 0; }
    bool AreQuestsAllClaimed() const { return m_questsClaimed == m_questsActive; }
    bool IsAnyQuestClaimable() const { return m_questsClaimed < m_questsComplete; }
    int NumQuestsClaimed() const;

    void OnConnectionStateChanged(bool isConnected);
    void FailGetQuests();
    void FailClaimQuest();
    void RenderDebug();
    void DebugRefreshQuests() { RefreshQuests(); }
    void DebugCompleteQuest(const std::string& questId);  // only a server can do it

    QuestManager();
    void OnWake() override;

    // --- Content
    QuestList m_questDataList;
    Quests m_masterQuestList;  // one for each row of the table, which it names by id
    std::vector<QuestIcon> m_questIcons;
    FIELDS_AFTER(Component, m_questDataList, m_masterQuestList, m_questIcons)
    METHODS(InspectorCreateQuestList)
    void InspectorCreateQuestList();  // gives each its row, and every row a quest

private:
    struct Rebuilt {
        int added = 0, updated = 0, removed = 0;
    };
    Rebuilt JoinWithTable();
    bool IsDayOver();
    void AddProgress(Quest& quest, int amount);
    void TellStatesChanged() const;

    int32_t m_questsActive = -1;  // nothing known yet
    int32_t m_questsComplete = 0, m_questsClaimed = 0;
    DateTime m_refreshTime, m_configurationAskedFor;  // the latter as it was when that was asked for
    Quests m_currentQuestList;
    std::shared_ptr<Quest> m_currentMetaQuest;  // not in the list
    bool m_isRefreshingQuests = false;          // the list that is read comes from afar
};
