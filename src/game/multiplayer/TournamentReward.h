/*
 * Holds what a finished season brought the player and wraps it as the data for the popup that
 * shows the season's end.
 */
#pragma once

#include <cstdint>

#include "foundation/Guid.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/ScreenNames.h"

// The service sends these as numbers.
ENUM(League, Wood, Stone, Bronze, Silver, Gold, Platinum, Ruby, Diamond)
ENUM(Medals, None = -1, Gold, Silver, Bronze)

// What a season brought, until the player has taken it.
struct TournamentReward {
    GUID m_claimId;
    int32_t m_rank = -1;  // from 1
    Medals m_medal = Medals::None;
    int32_t m_premiumCurrency = 0, m_workshopCurrency = 0, m_prestigeCurrency = 0;
    League m_oldLeague = League::Wood, m_newLeague = League::Wood;

    // Keeps rank and medal in step, so set the rank through this. Ranks 1 to 3 become the values 0
    // to 2, so rank 2 gives Silver; the default -1, 0 and 4 upwards give None.
    void SetRank(int32_t rank) {
        m_rank = rank;
        m_medal = rank >= 1 && rank <= 3 ? static_cast<Medals>(rank - 1) : Medals::None;
    }
    FIELDS(m_claimId, m_rank, m_medal, m_premiumCurrency, m_workshopCurrency, m_prestigeCurrency, m_oldLeague,
           m_newLeague)
};

// PopupNames::Popup_TournamentEnd
struct TournamentEndPopupData : VorlaPopupData {
    TournamentEndPopupData() = default;
    explicit TournamentEndPopupData(const TournamentReward& reward)
        : VorlaPopupData(LocalisationKeys::None, LocalisationKeys::None), m_tournamentReward(reward) {}

    TournamentReward m_tournamentReward;
    FIELDS_AFTER(VorlaPopupData, m_tournamentReward)
};
