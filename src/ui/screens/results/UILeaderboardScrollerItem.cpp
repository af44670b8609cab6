/*
 * Fills one row of the results ranking whenever the scroller gives it another index. The view
 * index picks the stage's ranking of friends and ghosts or that of the player's trucks, and with
 * it which row is highlighted and whether an avatar is shown. Rows are reused, so what depends on
 * the entry is set anew, and a picture that arrives late is checked against the row's current
 * index and view. Tapping the reward button issues the entry's reward and saves the leaderboard of
 * the loaded level's stage.
 */
#include "ui/screens/results/UILeaderboardScrollerItem.h"

#include "engine/render/Sprite.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UIImage.h"
#include "game/ghosts/Leaderboard.h"
#include "game/presentation/SoundEvents.h"
#include "game/progression/StageInfo.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "platform/backend/LoginManager.h"
#include "platform/social/VorlaSocial.h"
#include "ui/screens/race/UIRaceScreen.h"

COMPONENT(UILeaderboardScrollerItem)

struct UILeaderboardScrollerItem::Row {
    // A reference, so a Row must not outlive the call to OnIndexChanged that builds it.
    const Leaderboard::LeaderboardEntry& entry;
    bool isOfFriends;
};

namespace {

// Gives null when there is no player or no selected stage, so callers check before they use it.
Leaderboard* ShownLeaderboard(int view) {
    const StageInfo* stage = Game::Player() ? Game::Player()->SelectedStage() : nullptr;
    if (!stage) return nullptr;
    return view == 1 ? stage->RosterLeaderboard() : stage->Leaderboard();
}

// A finisher is ranked by time and the others by distance: 75.456 s gives "1:15.46", 350 gives
// "350" with the unit behind it, and 0 or less gives "--".
std::string ScoreOf(const Leaderboard::LeaderboardEntry& entry) {
    if (entry.m_isFinished) return UIRaceScreen::TimeAsString(entry.m_timeInSeconds);
    if (entry.m_distance <= 0) return "--";
    return std::to_string(entry.m_distance) + Player::GetDistanceCharacterString();
}

}  // namespace

void UILeaderboardScrollerItem::Setup() {
    VorlaScrollerItem::Setup();
    // The colours set in the scene are kept before ShowColours can overwrite them, so that a row
    // can go back to them after it was highlighted.
    if (m_bkgImage) m_bkgColor = m_bkgImage->GetColour();
    if (m_nameText) m_textColor = m_nameText->GetColour();
}

void UILeaderboardScrollerItem::OnIndexChanged(int index) {
    VorlaScrollerItem::OnIndexChanged(index);
    const Leaderboard* leaderboard = ShownLeaderboard(ViewIndex());
    // An index outside the ranking leaves the row's contents as they were.
    if (!leaderboard || index < 0 || index >= leaderboard->NumEntries()) return;
    const Row row{leaderboard->GetEntry(index), ViewIndex() == 0};
    const Leaderboard::LeaderboardEntry& entry = row.entry;

    const Truck* driven = Game::Player()->LoadedTruck();
    // The prestige level has to match as well, because the same truck at another level is a
    // different entry.
    const bool isDriven = driven && entry.m_item == driven && entry.m_prestigeLevel == driven->SelectedPrestigeLevel();
    ShowColours(row.isOfFriends ? entry.m_isPlayer : isDriven);
    m_nameText->SetText(entry.m_name);
    m_scoreText->SetText(ScoreOf(entry));
    if (m_carImage) {
        if (entry.m_item) m_carImage->SetSprite(entry.m_item->GetThumbnail(entry.m_prestigeLevel));
        // In the friends' view a truck is hidden for somebody who has not driven any distance; the
        // view of the player's trucks shows it regardless.
        m_carImage->SetEnabled(entry.m_distance > 0 || !row.isOfFriends);
    }
    m_prestigeObject->SetActive(entry.m_prestigeLevel > 0);
    m_prestigeText->SetText(PrestigeBadge(entry.m_prestigeLevel));
    ShowAvatar(row);
    ShowReward(row);
}

void UILeaderboardScrollerItem::ShowColours(bool isPlayer) {
    const Colour text = isPlayer ? m_playerTextColour : m_textColor;
    const Colour ground = isPlayer ? m_playerBkgColour : m_bkgColor;
    m_nameText->SetColour(text);
    m_scoreText->SetColour(text);
    m_bkgImage->SetColour(ground);
    if (m_positionBkgImage) m_positionBkgImage->SetColour(ground);
}

void UILeaderboardScrollerItem::SetPicture(const std::shared_ptr<Texture>& picture) {
    m_profileImage->SetTexture(picture);
}

void UILeaderboardScrollerItem::ShowAvatar(const Row& row) {
    if (!m_profileImage) return;
    // The ranking of the player's own trucks has no faces, so the picture and its ground are both
    // hidden there.
    m_profileImage->GetObject().SetActive(row.isOfFriends);
    m_profileObject->SetActive(row.isOfFriends);
    if (!row.isOfFriends) return;
    const Leaderboard::LeaderboardEntry& entry = row.entry;
    if (entry.IsVorlaGhost()) {
        const auto& avatars = Game::GhostAvatars();
        const auto ghost = static_cast<size_t>(entry.m_vorlaGhostIndex);
        if (ghost < avatars.size()) return SetPicture(avatars[ghost]->m_texture);
        LogWarning(
            "There are too many ghosts for the amount of vorla ghost avatars we have! Check you don't have too "
            "many ghosts for this level.",
            this);
        return;
    }
    // The player's own row takes the id from the Facebook login when there is one. Other rows, and
    // his own without a login, use the id stored in the entry.
    const VorlaUser* user =
        entry.m_isPlayer && VorlaSocial::Exists() && VorlaSocial::IsLoggedIn(ESocialProvider::k_eFacebook)
            ? VorlaSocial::PlayerUser(ESocialProvider::k_eFacebook)
            : nullptr;
    const std::string id = user ? user->SocialID : entry.m_socialId;
    // Set before the fetch, so that the face of the row's former entry is gone while the new one
    // loads. It also stays when there is no id or no picture comes.
    SetPicture(Game::DefaultAvatar());
    if (id.empty()) return;
    // The row may show somebody else by the time the picture comes.
    Game::LoginManager()->FetchFacebookProfilePicture(id, [self = Ref<UILeaderboardScrollerItem>(this), index = Index(),
                                                           view = ViewIndex()](std::shared_ptr<Texture> picture) {
        if (self && self->Index() == index && self->ViewIndex() == view && picture) self->SetPicture(picture);
    });
}

void UILeaderboardScrollerItem::ShowReward(const Row& row) {
    if (!m_rewardButton) return;
    const Leaderboard::LeaderboardEntry& entry = row.entry;
    m_rewardButton->GetObject().SetActive(entry.m_wasOvertaken);
    if (!entry.m_wasOvertaken) return;
    const auto& ghostRewards = Game::OvertakeVorlaReward();
    const auto ghost = static_cast<size_t>(entry.m_vorlaGhostIndex);
    // A friend brings one fixed reward, a ghost the one at its own index. With three ghost
    // rewards, index 2 takes the last and index 3 gives 0.
    const int reward = !entry.IsVorlaGhost()         ? Game::OvertakeFriendReward()
                       : ghost < ghostRewards.size() ? ghostRewards[ghost]
                                                     : 0;
    const Truck* driven = Game::Player()->LoadedTruck();
    if (m_rewardSymbol) {
        // Rewards for ghosts bear the premium icon, those for friends the icon of the driven
        // truck's currency. Without a truck the premium icon stands in.
        m_rewardSymbol->SetSprite(entry.IsVorlaGhost() || !driven ? Currency::GetCurrencyIcon(Currency::k_premium)
                                                                  : driven->CurrencyIcon());
    }
    m_rewardText->SetText(std::to_string(reward));
}

void UILeaderboardScrollerItem::OnRewardButtonClicked() {
    Leaderboard* leaderboard = ShownLeaderboard(ViewIndex());
    if (!leaderboard || Index() < 0 || Index() >= leaderboard->NumEntries()) return;
    // Hidden before the reward is issued, so that a second tap finds no button.
    m_rewardButton->GetObject().SetActive(false);
    leaderboard->GetEntry(Index()).IssueReward();
    EventRouter::Global().RouteEvent(AudioEventCode::GiftCoins);
    const Level* level = Game::Level();
    if (level && level->StageInfo() && level->StageInfo()->Leaderboard()) level->StageInfo()->Leaderboard()->Save();
}
