#pragma once

#include "ui/screens/race/UIRaceScreen.h"

class UIRawImage;

// The race screen of a tournament: both faces, and how far the rival has come.
class UIPVPHudScreen : public UIRaceScreen {
public:
    void RefreshContent(const Value& payload) override;

    Ref<UIRawImage> m_playerProfilePicture, m_opponentProfilePicture;
    Ref<VorlaText> m_opponentProgressText;
    FIELDS_AFTER(UIRaceScreen, m_playerProfilePicture, m_opponentProfilePicture, m_opponentProgressText)

protected:
    void UpdateText(const Level& level) override;
};
