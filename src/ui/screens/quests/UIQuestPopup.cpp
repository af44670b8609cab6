/*
 * Fills one panel for each quest of the day, with state, text, reward and a button that leads to
 * where the quest is done. UIQuestPopup takes the quests from the QuestManager, gives them to its
 * panels by position and decides which panels are shown; it does so again whenever the quest
 * states change. Each panel keeps its quest for the later claim, which the manager carries out and
 * answers through QuestClaimed. If quests and panels differ in number, the popup closes and
 * refuses to open.
 */
#include "ui/screens/quests/UIQuestPopup.h"

#include <utility>

#include "engine/animation/Animator.h"
#include "engine/base/Clock.h"
#include "engine/base/TextForms.h"
#include "engine/ui/UIImage.h"
#include "foundation/TimeUtils.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/highway/UIHighwayButton.h"
#include "ui/screens/store/UIStore.h"
#include "ui/screens/tournament/UIMultiplayerButton.h"

COMPONENT(UIQuestPanel)
COMPONENT(UIQuestPopup)

using QuestType = QuestManager::QuestType;
using QuestState = QuestManager::QuestState;

// --- A quest

void UIQuestPanel::UpdateQuestUI(std::shared_ptr<QuestManager::Quest> quest) {
    m_quest = std::move(quest);
    // The state's enum name is the name of the trigger, so renaming a QuestState breaks the
    // animation unless its trigger is renamed too.
    m_animator->SetTrigger(EnumName(Game::QuestManager()->GetQuestState(*m_quest)));
    m_description->SetText(Description());
    m_rewardAmount->SetText(m_quest->actualReward.AsString());
    m_icon->SetSprite(Game::QuestManager()->GetQuestIcon(m_quest->questType));

    EventList& onGo = m_goButton->m_onClick;
    // The panel is filled again on each refresh; without this the handlers would pile up and one
    // click would run several of them.
    onGo.RemoveListeners();
    switch (m_quest->questType) {
        case QuestType::PVP: onGo.Add([this] { Pvp(); }); break;
        case QuestType::HTW: onGo.Add([this] { Htw(); }); break;
        case QuestType::Home: onGo.Add([this] { Home(); }); break;
        case QuestType::Ad: onGo.Add([this] { Ad(); }); break;
        case QuestType::Store: onGo.Add([this] { Store(); }); break;
        // Has no place to lead to, so the button does nothing; its own case keeps it from being
        // logged as an error.
        case QuestType::Meta: break;
        default: VorlaLoggingController::LogError("[UIQuestPanel] Quest has no action type associated with it.");
    }
}

std::string UIQuestPanel::Description() const {
    const QuestManager::Quest& quest = *m_quest;
    const std::string text = FormatText(VorlaCore::Localise(quest.data.description), {quest.actualGoal});
    // Progress is added only where there is something to count: a goal of 5 with 2 done ends in "
    // (2/5)", while a goal of 1, a Home quest or a claimed one shows the text alone.
    const bool isCounted = quest.questType != QuestType::Home && quest.actualGoal >= 2 &&
                           Game::QuestManager()->GetQuestState(quest) != QuestState::Claimed;
    return isCounted ? text + FormatText(" ({0}/{1})", {quest.goalProgress, quest.actualGoal}) : text;
}

void UIQuestPanel::ClaimQuest() {
    // The reward isn't celebrated here but in QuestClaimed, once the manager calls back.
    if (m_quest) Game::QuestManager()->ClaimReward(m_quest->data.questId, [this] { QuestClaimed(); });
}

void UIQuestPanel::QuestClaimed() {
    if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->QuestClaimed(m_quest->data.description);
    const int gems = m_quest->actualReward.Quantity();
    VorlaAnalytics::LogCurrencyGiven(std::string(Currency::k_premium), gems, "QUEST_PREMIUM_" + std::to_string(gems),
                                     0);
    // A trigger of its own, apart from those named after the states, for the moment of claiming.
    m_animator->SetTrigger("JustClaimed");
}

// --- The way to it

void UIQuestPanel::Home() { ParentScreen()->Close(); }
void UIQuestPanel::Htw() {
    ParentScreen()->Close();
    EventRouter::Global().RouteEvent(UIHighwayButton::Events::SelectHighwayButton);
}
void UIQuestPanel::Pvp() {
    ParentScreen()->Close();
    EventRouter::Global().RouteEvent(UIMultiplayerButton::Events::SelectMultiplayerButton);
}

void UIQuestPanel::Ad() {
    ParentScreen()->Close();
    // Asked after the popup has closed, so the network message doesn't end up with the quests
    // still open.
    if (!VorlaCore::IsInternetAvailable()) {
        VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork);
        return;
    }
    Game::AdsManager()->ShowAdIfRequired(AdsManager::ZoneType::Quest, true);
}

void UIQuestPanel::Store() {
    ParentScreen()->Close();
    UIStore::Enter();
}

// --- All of the day

void UIQuestPopup::RefreshContent(const Value& payload) {
    VorlaScreenBase::RefreshContent(payload);
    if (!Game::QuestManager()) return;
    const QuestManager::Quests& quests = Game::QuestManager()->CurrentQuests();
    // Panels are filled by index below, so the numbers must be equal; Open reads the result too.
    m_hasAllQuests = quests.size() == m_panels.size();
    if (!m_hasAllQuests) {
        VorlaLoggingController::LogWarning("[UIQuestPopup] Number of quests is not as expected!");
        Close();
        return;
    }
    const HighwayManager* highway = Game::HighwayManager();
    for (size_t i = 0; i < quests.size(); ++i) {
        m_panels[i]->UpdateQuestUI(quests[i]);
        Object& panel = m_panels[i]->GetObject();
        switch (quests[i]->questType) {
            // Asked anew at each refresh, because an advert may become ready or be used up in
            // between.
            case QuestType::Ad: panel.SetActive(Game::AdsManager()->IsRewardedAdReadyToPlay()); break;
            case QuestType::HTW:
                // Hidden only from a player who is under age and has no permission, and only while
                // EnableABTest is off; any one of the three the other way shows it.
                panel.SetActive(!highway->m_isUnderAge || highway->m_hasParentalPermission || highway->EnableABTest);
                break;
            case QuestType::PVP: panel.SetActive(false); break;
            default: break;
        }
    }
}

void UIQuestPopup::Open() {
    // Goes by the last RefreshContent; before the first one the flag is true and doesn't hold the
    // popup back.
    if (m_hasAllQuests) VorlaScreenBase::Open();
}

void UIQuestPopup::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    // An empty payload will do, for RefreshContent reads the quests from the manager.
    SubscribeToEvent(QuestManager::QuestEventCode::QuestStatesUpdated, [this] { RefreshContent({}); });
}

void UIQuestPopup::OnFrame() {
    QuestManager* quests = Game::QuestManager();
    if (!quests) return;
    // Comes before the text is built, so that the countdown already runs to the next refresh time
    // when the old one has just passed.
    quests->RefreshIfDue();  // while it is open
    const auto label = [](const char* key) { return VorlaCore::Localise(key); };
    m_timeRemaining->SetText(label("QUEST_WARNING") + " " +
                             TimeUtils::BuildTimeString(UtcNow(), quests->RefreshTime(), label("TIME_D"),
                                                        label("TIME_H"), label("TIME_M"), label("TIME_S")));
}
