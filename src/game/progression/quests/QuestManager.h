#pragma once

#include "engine/scene/Component.h"

// The tasks of the day. There are none yet.
class QuestManager : public Component {
public:
    MEMBER_ENUM(QuestEventCode, QuestsRefreshed, QuestStatesUpdated)
    int NumQuestsClaimed() const { return 0; }
    bool IsAnyQuestClaimable() const { return false; }
    bool AreQuestsAllClaimed() const { return true; }
    bool HasGotFirstQuests() const { return false; }
    void ApplyCoinsCollected(int /*numCoins*/) {}
    void ApplyAdWatched() {}
    void SyncQuestStates(const Value& /*userProfile*/) {}
    void ApplyLatestABTestData() {}
    void RenderDebug() {}
};
