/*
 * Each frame turns distances along the course into shares of its length, and shows them as the
 * filled part of the way and as marks for the player and the ghost. It keeps no state of its own
 * between frames.
 */
#include "ui/screens/race/UIRaceTrack.h"

#include <algorithm>

#include "engine/ui/RectTransform.h"
#include "engine/ui/UIImage.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"

COMPONENT(UIRaceTrack)

void UIRaceTrack::OnFrame() {
    const Level* level = Game::Level();
    const TruckController* player = level ? level->PlayerTruckController() : nullptr;
    if (!player || level->GetLevelDistance() <= 0) return;
    // At 250 m of 1000 m this gives 0.25; overshooting the flag stays at 1. The length check above
    // keeps the divisor positive.
    const auto part = [level](float metres) { return std::clamp(metres / level->GetLevelDistance(), 0.0f, 1.0f); };
    const auto put = [&](RectTransform& mark, const TruckController& truck) {
        const float place = part(truck.PlayerPosition());  // back at a checkpoint that isn't the furthest one
        mark.SetAnchors({place, 0.5f}, {place, 0.5f});
    };

    m_way->SetFillAmount(part(player->CourseDistance()));
    if (m_playerMark) put(*m_playerMark, *player);
    if (!m_ghostMark) return;
    const TruckController* ghost = level->OpponentTruckController();
    // The object is switched on or off just when a ghost comes or goes.
    if (m_ghostMark->GetObject().IsActive() != (ghost != nullptr)) m_ghostMark->GetObject().SetActive(ghost != nullptr);
    if (ghost) put(*m_ghostMark, *ghost);
}
