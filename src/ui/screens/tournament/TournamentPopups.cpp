/*
 * Fills the tournament popups from their data and from the multiplayer manager, and turns their
 * confirm keys into the next step. The end of a season is the fullest: its data sets place, medal,
 * prizes and league, and confirming goes on to the tournament screen only after the manager has
 * reported a successful claim. The others page through the help, lead towards the stage that opens
 * tournaments, or lower the manager's flags once the player has seen the news. Texts are set when
 * data arrives or the content is refreshed, so a later change in the manager doesn't show by
 * itself.
 */
#include "ui/screens/tournament/TournamentPopups.h"

#include <algorithm>
#include <cctype>

#include "engine/render/Sprite.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(UIMultiplayerFreeStaminaPopup)
COMPONENT(UIMultiplayerHelpPopup)
COMPONENT(UIMultiplayerTournamentEndPopup)
COMPONENT(UIMultiplayerUnlockCriteriaPopup)
COMPONENT(UIMultiplayerUnlockedPopup)

void UIMultiplayerFreeStaminaPopup::OnDataReceived(Data& data) {
    UIConfirmPopupOf::OnDataReceived(data);
    m_staminaCountText->SetText(VorlaCore::LocaliseFormat("POPUP_PVP_FREE_STAMINA_BODY2", {data.m_staminaCount}));
}

// --- Help

void UIMultiplayerHelpPopup::RefreshContent(const Value& payload) {
    VorlaPopupBase::RefreshContent(payload);
    // Going back by the whole index returns to the first page, since the popup keeps its index:
    // from page 2 it is 2 - 2 = 0.
    ChangePage(-m_pageIndex);
}

void UIMultiplayerHelpPopup::ChangePage(int pageModifier) {
    // Kept within 0 to 2, so a step beyond either end stays on that page.
    m_pageIndex = std::clamp(m_pageIndex + pageModifier, 0, k_maxPages - 1);
    for (size_t i = 0; i < m_pageObjects.size(); ++i) m_pageObjects[i]->SetActive(static_cast<int>(i) == m_pageIndex);
    // The object stays active; it only turns transparent and takes no presses.
    const auto show = [](class CanvasGroup& group, bool isShown) {
        group.SetAlpha(isShown ? 1 : 0);
        group.SetInteractable(isShown);
    };
    show(*m_prevButtonCanvasGroup, m_pageIndex > 0);
    show(*m_nextButtonCanvasGroup, m_pageIndex < k_maxPages - 1);
    // The index counts from 0 but the player from 1: index 0 is given as 1 of 3.
    m_infoText->SetText(VorlaCore::LocaliseFormat("PVP_HELP_PAGES", {m_pageIndex + 1, k_maxPages}));
}

// --- The end of a season

void UIMultiplayerTournamentEndPopup::OnDataReceived(Data& data) {
    VorlaPopupBase::OnDataReceived(data);
    const TournamentReward& reward = data.m_tournamentReward;
    // AddReward fills slots from this count on, so data that arrives again must start from 0.
    m_numRewards = 0;
    m_placeText->SetText("#" + std::to_string(reward.m_rank));
    const auto medal = MultiplayerManager::GetMedalSprite(reward.m_medal);
    m_medalImage->SetEnabled(medal != nullptr);
    m_comfort->SetActive(!medal);
    if (medal) {
        m_medalImage->SetSprite(medal);
        // The medal takes a slot like a prize. A medal without any currency therefore still counts
        // as a reward, and the key says claim.
        AddReward(1, medal);
    }
    for (const auto& [currency, amount] : {std::pair(Currency::k_premium, reward.m_premiumCurrency),
                                           std::pair(Currency::k_workshop, reward.m_workshopCurrency),
                                           std::pair(Currency::k_prestige, reward.m_prestigeCurrency)}) {
        // An amount of 0 takes no slot, so the prizes stay packed: a medal, no premium and 5
        // workshop fill slots 0 and 1.
        if (amount > 0) AddReward(amount, Currency::GetCurrencyIcon(currency));
    }
    // Slots past the count may still hold a picture from earlier data and are switched off.
    for (size_t i = 0; i < m_rewards.size(); ++i) m_rewards[i]->SetActive(i < m_numRewards);
    const bool hasRewards = m_numRewards > 0;
    m_noRewardsText->GetObject().SetActive(!hasRewards);
    m_confirmText->SetLocalisationKey(hasRewards ? LocalisationKeys::PVP_BUTTON_CLAIM
                                                 : LocalisationKeys::BUTTON_CONTINUE);
    ShowLeague(reward);
}

void UIMultiplayerTournamentEndPopup::AddReward(int amount, const std::shared_ptr<Sprite>& picture) {
    // Only the display loses this prize: the claim takes no list from here.
    if (m_numRewards == m_rewards.size()) {
        VorlaLoggingController::LogError(
            "[UIMultiplayerTournamentEndPopup] - There is no more slots to display anymore "
            "rewards on the tournament end popup!");
        return;
    }
    const Object& slot = *m_rewards[m_numRewards++];
    slot.FindInTree("text")->Find<VorlaText>()->SetText("x" + std::to_string(amount));
    slot.FindInTree("image")->Find<UIImage>()->SetSprite(picture);
}

void UIMultiplayerTournamentEndPopup::ShowLeague(const TournamentReward& reward) {
    // Leagues are compared by their enum values, so the enumerators must stay in order from the
    // lowest to the highest. The same order decides below whether there is an offer.
    const char* key = reward.m_newLeague < reward.m_oldLeague   ? "PVP_TOURNAMENT_RESULT_5"
                      : reward.m_newLeague > reward.m_oldLeague ? "PVP_TOURNAMENT_RESULT_3"
                                                                : "PVP_TOURNAMENT_RESULT_4";
    m_leagueText->SetText(VorlaCore::LocaliseFormat(key, {LeagueName(reward.m_newLeague)}));
    m_leagueImage->SetSprite(MultiplayerManager::GetLeagueSprite(reward.m_newLeague));
    PlayerOffers* offers = Game::Player() ? Game::Player()->PlayerOffers() : nullptr;
    // Only a rise triggers an offer, for the league just reached; staying or falling doesn't.
    if (offers && reward.m_newLeague > reward.m_oldLeague)
        offers->TriggerLeagueOffer(static_cast<int>(reward.m_newLeague));
}

// Without data or a manager there is nothing to claim, and the popup just confirms. Otherwise it
// waits for the manager's answer, and the back button takes the same way.
void UIMultiplayerTournamentEndPopup::Confirm(Object* source) {
    if (!m_data || !Game::MultiplayerManager()) return VorlaPopupBase::Confirm(source);
    Game::MultiplayerManager()->ClaimRewards(
        [self = Ref<UIMultiplayerTournamentEndPopup>(this)](bool success, const std::optional<TournamentReward>&) {
            // After a failed claim the popup stays open, so that the player can confirm again.
            if (!self || !success) return;
            self->VorlaPopupBase::Confirm(nullptr);
            EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::Pvp);
        });
}
void UIMultiplayerTournamentEndPopup::OnBackButton() { Confirm(nullptr); }

std::string LeagueName(League league) {
    // The key is built from the enumerator's own name, so renaming one needs a new text key: an
    // enumerator called Gold would give PVP_LEAGUE_GOLD.
    std::string key = "PVP_LEAGUE_" + EnumName(league);
    // The parameter is unsigned because toupper is undefined for negative characters.
    std::ranges::transform(key, key.begin(), [](unsigned char c) { return std::toupper(c); });
    return VorlaCore::Localise(key);
}

// --- Closed and open

void UIMultiplayerUnlockCriteriaPopup::RefreshContent(const Value& payload) {
    VorlaPopupBase::RefreshContent(payload);
    const MultiplayerManager* manager = Game::MultiplayerManager();
    if (!manager) return;
    m_criteriaText->SetText(VorlaCore::LocaliseFormat("POPUP_TOURNAMENT_UNLOCK_CRITERIA_BODY2",
                                                      {manager->m_status.m_unlockedMultiplayerLevelIndex}));
}

void UIMultiplayerUnlockCriteriaPopup::Confirm(Object* source) {
    VorlaPopupBase::Confirm(source);
    const SetLibrary* stages = Game::SetLibrary();
    if (!stages || !Game::MultiplayerManager()) return;
    StageInfo* furthest = nullptr;  // that is open, on the way there
    for (const Ref<StageInfo>& stage : stages->Stages()) {
        const bool isOnTheWay = stage->m_id <= Game::MultiplayerManager()->m_status.m_unlockedMultiplayerLevelIndex;
        // The greatest id wins, whatever the order of the list. If stage 8 opens the tournaments
        // and 3, 5 and 9 are unlocked, it is 5, as 9 lies beyond the goal.
        if (isOnTheWay && stage->IsUnlocked() && (!furthest || stage->m_id > furthest->m_id)) furthest = stage.Get();
    }
    // When no stage on the way is unlocked, the level select gets a null stage.
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen,
                                     ValueList{ScreenNames::LevelSelect, Value(furthest)});
}

void UIMultiplayerUnlockedPopup::OnWillTransitionIn() {
    UIConfirmPopup::OnWillTransitionIn();
    if (Game::MultiplayerManager()) Game::MultiplayerManager()->SetAllowTutorial(false);
}
void UIMultiplayerUnlockedPopup::Confirm(Object* source) {
    // Confirming lowers this flag, not the mere showing, and it does so before the base class goes
    // on.
    if (Game::MultiplayerManager()) Game::MultiplayerManager()->SetShowPVPUnlocked(false);
    UIConfirmPopup::Confirm(source);
}
