/*
 * Fills the league table from the multiplayer manager. The list is told how many entries there are
 * and moves to the player's own, and a row looks up its entry when it is given an index. A row can
 * get a new index at any time, so what one entry shows must be hidden again for the next.
 */
#include "ui/screens/tournament/UIMultiplayerLeaderboard.h"

#include "engine/render/Sprite.h"
#include "engine/ui/UIImage.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "platform/core/VorlaCore.h"
#include "ui/screens/tournament/Faces.h"

COMPONENT(UIMultiplayerLeaderboardScrollerItem)
COMPONENT(UIMultiplayerLeaderboard)

void UIMultiplayerLeaderboardScrollerItem::OnIndexChanged(int index) {
    VorlaScrollerItem::OnIndexChanged(index);
    const MultiplayerManager* manager = Game::MultiplayerManager();
    if (!manager || index >= MultiplayerManager::k_maxLeaderboardEntries) return;
    const auto entry = manager->GetLeaderboardEntry(index);
    if (!entry) return;
    m_nameText->SetText(entry->m_isPlayer ? VorlaCore::Localise("MP_YOU") : entry->m_name);
    m_scoreText->SetText(std::to_string(entry->m_score));
    ShowFace(m_profileImage, entry->m_isPlayer ? OwnSocialId() : entry->m_socialId);
    m_playerHighlight->GetObject().SetActive(entry->m_isPlayer);

    const int rank = entry->m_rank;  // from 0
    // The rank is cast straight to a medal, so the values of Medals must follow the places from 0
    // on. A rank without a sprite shows its number instead.
    const auto medal = MultiplayerManager::GetMedalSprite(static_cast<Medals>(rank));
    m_medalObject->SetActive(medal != nullptr);
    if (medal) m_medalImage->SetSprite(medal);
    m_itemText->GetObject().SetActive(!medal);
    const auto& status = manager->m_status;
    const bool isPromoted = rank >= 0 && rank < status.m_promotionSlots;
    // Promotion wins where the two zones overlap. With 12 entries, 10 promotion slots and 5
    // demotion slots, ranks 0 to 9 rise and only 10 and 11 fall, although the lower zone begins at
    // 12 - 5 = 7.
    const bool isDemoted = !isPromoted && rank >= manager->NumLeaderboardEntries() - status.m_demotionSlots;
    m_promotionIcon->GetObject().SetActive(isPromoted);
    m_demotionIcon->GetObject().SetActive(isDemoted);

    const auto showReward = [](const Ref<Object>& object, VorlaText& text, UIImage& icon, int amount,
                               std::string_view currency) {
        object->SetActive(amount > 0);
        text.SetText("x" + std::to_string(amount));
        icon.SetSprite(Currency::GetCurrencyIcon(currency));
    };
    showReward(m_premiumCurrencyObject, *m_premiumCurrencyText, *m_premiumRewardIcon, entry->m_premiumCurrency,
               Currency::k_premium);
    showReward(m_workshopCurrencyObject, *m_workshopCurrencyText, *m_workshopRewardIcon, entry->m_workshopCurrency,
               Currency::k_workshop);
    showReward(m_prestigeCurrencyObject, *m_prestigeCurrencyText, *m_prestigeRewardIcon, entry->m_prestigeCurrency,
               Currency::k_prestige);
}

void UIMultiplayerLeaderboard::RefreshEntries() {
    auto* list = Find<VorlaScrollRect>();
    const MultiplayerManager* manager = Game::MultiplayerManager();
    if (!list || !manager) return;
    list->SetItemCount(manager->NumLeaderboardEntries());
    list->RefreshContent();
    // Comes last, since the player's index only makes sense once the list has its new count.
    list->Snap(static_cast<float>(manager->m_playerLeaderboardIndex));
}

void UIMultiplayerLeaderboard::RemoveEntries() {
    // Empties the list alone. The manager keeps its entries, and RefreshEntries brings the rows
    // back.
    if (auto* list = Find<VorlaScrollRect>()) list->SetItemCount(0);
}
