/*
 * Adds the rival to the race screen: both profile pictures when content is refreshed, and a text
 * with the distance the other truck has covered, which gives way to its time once it reaches the
 * level's length. Both overrides run the base class first. The opponent's id and time come from
 * the multiplayer manager, the distance from the level's opponent truck.
 */
#include "ui/screens/tournament/UIPVPHudScreen.h"

#include "engine/animation/Animator.h"
#include "engine/ui/UIImage.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "ui/framework/VorlaAnimatedUI.h"
#include "ui/screens/race/UIGhostLabel.h"
#include "ui/screens/tournament/Faces.h"

COMPONENT(UIPVPHudScreen)

void UIPVPHudScreen::RefreshContent(const Value& payload) {
    UIRaceScreen::RefreshContent(payload);
    ShowFace(m_playerProfilePicture, OwnSocialId());
    if (Game::MultiplayerManager()) ShowFace(m_opponentProfilePicture, Game::MultiplayerManager()->m_opponentFBId);
}

void UIPVPHudScreen::UpdateText(const Level& level) {
    UIRaceScreen::UpdateText(level);
    const Truck* opponent = level.OpponentTruck();
    // Without an opponent truck the distance counts as 0. The cast below drops the fraction, so
    // 431.8 is shown as 431 and the unit.
    const float distance = opponent ? opponent->CourseDistance() : 0;
    m_opponentProgressText->SetText(distance >= level.GetLevelDistance()
                                        ? TimeAsString(Game::MultiplayerManager()->m_opponentTime)
                                        : std::to_string(static_cast<int>(distance)) +
                                              Player::GetDistanceCharacterString());
}
