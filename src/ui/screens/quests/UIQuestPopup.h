#pragma once

#include "game/progression/quests/QuestManager.h"
#include "ui/framework/ScreenTransitionListener.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaText.h"

class Animator;
class UIImage;

// One quest of the day: how far it is, what it pays, and the way to where it is done.
class UIQuestPanel : public ScreenTransitionListener {
public:
    void UpdateQuestUI(std::shared_ptr<QuestManager::Quest> quest);
    void ClaimQuest();
    void QuestClaimed();

    // Where its key leads; each closes the popup first.
    void Ad();
    void Home();
    void Htw();
    void Pvp();
    void Store();

    Ref<VorlaButton> m_goButton;
    Ref<Animator> m_animator;
    Ref<VorlaText> m_description, m_rewardAmount;
    Ref<UIImage> m_icon;
    FIELDS_AFTER(ScreenTransitionListener, m_goButton, m_animator, m_description, m_rewardAmount, m_icon)
    METHODS(ClaimQuest)

private:
    std::string Description() const;

    std::shared_ptr<QuestManager::Quest> m_quest;
};

// The quests of the day, and when the next ones come.
class UIQuestPopup : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void Open() override;
    void OnWillTransitionIn() override;
    void OnFrame() override;

    std::vector<Ref<UIQuestPanel>> m_panels;  // as many as there are quests a day, or it stays closed
    Ref<VorlaText> m_timeRemaining;
    FIELDS_AFTER(VorlaScreenBase, m_panels, m_timeRemaining)

private:
    bool m_hasAllQuests = true;
};
