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
    const auto part = [level](const TruckController& truck) {
        return std::clamp(truck.CourseDistance() / level->GetLevelDistance(), 0.0f, 1.0f);
    };
    const auto put = [](RectTransform& mark, float place) { mark.SetAnchors({place, 0.5f}, {place, 0.5f}); };

    m_way->SetFillAmount(part(*player));
    if (m_playerMark) put(*m_playerMark, part(*player));
    if (!m_ghostMark) return;
    const TruckController* ghost = level->OpponentTruckController();
    if (m_ghostMark->GetObject().IsActive() != (ghost != nullptr)) m_ghostMark->GetObject().SetActive(ghost != nullptr);
    if (ghost) put(*m_ghostMark, part(*ghost));
}
