#pragma once

#include "game/progression/money/Currency.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

class UIImage;

// After a death behind a checkpoint: go on from there, for gems or an advert,
// or give up and see the results.
class UIRespawn : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;
    void OnBackButton() override;
    void Close() override;

    void OnSeen();  // called by the animation
    void OnBuyRespawnClicked();
    void OnWatchAdClicked();

    Ref<VorlaButton> m_purchaseRespawnButton, m_adRespawnButton;
    Ref<VorlaText> m_respawnCostText, m_deathText, m_pedalHint;
    Ref<UIImage> m_deathIcon;
    std::shared_ptr<Sprite> m_explosionSprite, m_fallingSprite, m_outOfFuelSprite;
    FIELDS_AFTER(VorlaScreenBase, m_purchaseRespawnButton, m_adRespawnButton, m_respawnCostText, m_deathText,
                 m_pedalHint, m_deathIcon, m_explosionSprite, m_fallingSprite, m_outOfFuelSprite)
    METHODS(OnSeen, OnBuyRespawnClicked, OnWatchAdClicked)

private:
    void CheckRespawnState();
    void ShowDeath();
    void Respawn();
    void EndAdvert();  // back to what was there before it
    void StopListening();

    Currency::Amount m_respawnCost{Currency::k_premium, 0};
    bool m_isWatching = false;
    int m_onPaid = 0, m_onClosed = 0, m_onError = 0;  // handlers of the adverts
};
