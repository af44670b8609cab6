#pragma once

#include "engine/scene/Component.h"

// Offers made to this player. There are none yet.
class PlayerOffers : public Component {
public:
    bool m_30StageTankOffer = false;
    bool HasAnyAvailableOffers() const { return false; }
    bool HasShownOfferThisSession() const { return false; }
    void SetHasShownOfferThisSession(bool /*hasShown*/) {}
    bool IsAnyOfferTriggered() const { return false; }
    bool TriggerAnyNewOffers() { return false; }
    void TriggerLeagueOffer(int /*league*/) {}  // of the tournaments
};
