/*
 * Offers a dead player a way back into the run, paid with premium currency or by watching an
 * advert, and shows the cause of death with a matching hint. Both ways end in Respawn, which
 * resets the level and closes the screen; the back button finishes the race and shows the results
 * instead. While an advert runs, the game is paused and the canvas is off, with m_isWatching
 * telling that both must be undone. The advert handlers live from the opening transition until
 * Close.
 */
#include "ui/screens/race/UIRespawn.h"

#include <algorithm>

#include "engine/render/Sprite.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"
#include "platform/ads/VorlaAds.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UINotEnoughPopup.h"

COMPONENT(UIRespawn)

void UIRespawn::RefreshContent(const Value& payload) {
    if (Game::Level()) {
        CheckRespawnState();
        ShowDeath();
    }
    VorlaScreenBase::RefreshContent(payload);
}

void UIRespawn::CheckRespawnState() {
    const std::vector<int32_t>& costs = Game::RespawnCosts();
    // Without a price list the earlier cost and its text stay as they are.
    if (costs.empty()) return;
    const size_t respawns = static_cast<size_t>(Game::Level()->NumRespawns());
    // The price rises with the respawns already used and stays at the last entry. With costs of 5,
    // 10 and 20, the first respawn costs 5, the third 20, and so does the tenth.
    m_respawnCost = Currency::Amount(Currency::k_premium, costs[std::min(respawns, costs.size() - 1)]);
    m_respawnCostText->SetText(m_respawnCost.AsString());
}

void UIRespawn::ShowDeath() {
    const TruckController* truck = Game::Level()->PlayerTruckController();
    // A truck that isn't dead leaves the text, icon and hint untouched.
    if (!truck || !truck->IsDead()) return;
    const auto show = [this](const char* key, const std::shared_ptr<Sprite>& icon) {
        m_deathText->SetText(VorlaCore::Localise(key));
        m_deathIcon->SetSprite(icon);
    };
    // Running dry has nothing to do with tilting, so the hint is hidden for it.
    m_pedalHint->GetObject().SetActive(truck->CauseOfDeath() != CauseOfDeath::NoFuel);
    // Who had let go came down on his nose, and needs to know the other half.
    m_pedalHint->SetText(VorlaCore::Localise(truck->HasDiedOnGas() ? "POPUP_TILT_REMINDER_BODY" : "FTUE_TILTTIP"));
    switch (truck->CauseOfDeath()) {
        case CauseOfDeath::Mascot:
        case CauseOfDeath::Exploded: show("RESULT_EXPLOSION", m_explosionSprite); break;
        case CauseOfDeath::NoFuel: show("RESULT_OUT_OF_FUEL", m_outOfFuelSprite); break;
        case CauseOfDeath::Fell: show("RESULT_FELL_OUT", m_fallingSprite); break;
        default: LogError("UIRespawn:  Unsupported death type: " + EnumName(truck->CauseOfDeath()), this);
    }
}

void UIRespawn::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    CanvasGroup()->SetBlocksRays(false);  // nobody pays with a key that he doesn't see yet
    if (VorlaAds* ads = VorlaAds::Existing()) {
        m_onPaid = ads->IncentivePerformed.Add(this, [this](const std::string& reward, int) {
            // The reward is matched to its zone, as one earned elsewhere must not bring the truck
            // back.
            if (AdsManager::StringToZoneType(reward) == AdsManager::ZoneType::Checkpoint) Respawn();
        });
        m_onClosed = ads->AdClosed.Add(this, [this] { EndAdvert(); });
        m_onError = ads->ErrorOccured.Add(
            this, [this](VorlaAds::ShowAdResult, const VorlaAds::ErrorDescription&) { EndAdvert(); });
    }
    PlaySound(SoundClipNames::PopupOpening1);
    const AdsManager* adverts = Game::AdsManager();
    // Without a loaded rewarded video the button is hidden, leaving the purchase and the back
    // button.
    m_adRespawnButton->GetObject().SetActive(adverts && adverts->IsRewardedAdReadyToPlay());
    EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::OutOfFuel);
    // The race goes on while the pause opens, and may end there.
    EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, PopupNames::PausePopup);
}

void UIRespawn::OnSeen() { CanvasGroup()->SetBlocksRays(true); }

void UIRespawn::OnWillTransitionOut() {
    VorlaScreenBase::OnWillTransitionOut();
    // The time scale is left alone if this screen was never open, since it would otherwise be
    // changed for a race that it had no part in.
    if (!WasEverOpen()) return;
    PlaySound(SoundClipNames::PopupClosing1);
    GetWorld().SetTimeScale(1);
}

void UIRespawn::OnBackButton() {
    VorlaScreenBase::OnBackButton();
    Level* level = Game::Level();
    if (!level) return;
    level->FinishRace();
    level->ShowResults();
}

void UIRespawn::Close() {
    // The handlers capture this screen, so they go before it closes; a late reward would otherwise
    // reset a race that is already running again.
    StopListening();
    VorlaScreenBase::Close();
}

void UIRespawn::StopListening() {
    if (!VorlaAds::Exists()) return;
    VorlaAds::Get()->IncentivePerformed.Remove(m_onPaid);
    VorlaAds::Get()->AdClosed.Remove(m_onClosed);
    VorlaAds::Get()->ErrorOccured.Remove(m_onError);
}

void UIRespawn::OnBuyRespawnClicked() {
    Currency* currency = Game::Currency();
    // The respawn hangs on the purchase callback, while the returned value just decides whether to
    // show what is missing. A cost of 20 with a balance of 12 asks for 8 gems.
    const bool isPaid = currency->Buy(m_respawnCost, Currency::PurchaseType::HotState, "Respawn", [this] {
        Currency::SpentInRun(m_respawnCost);
        Respawn();
    });
    if (isPaid) return;
    UINotEnoughPopup::OpenForGems(m_respawnCost.Quantity() - currency->GetBalance(Currency::k_premium));
}

void UIRespawn::OnWatchAdClicked() {
    if (!VorlaCore::IsInternetAvailable()) {
        VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork);
        return;
    }
    m_isWatching = true;  // first, for it may end inside the call
    EnableCanvas(false);
    Game::Pause();
    // A false result means that no advert was shown and no closing event can be counted on, so the
    // pause and the hidden canvas are undone here.
    if (!Game::AdsManager()->ShowAdIfRequired(AdsManager::ZoneType::Checkpoint, true)) EndAdvert();
}

// However the advert ends, with a reward or without.
void UIRespawn::EndAdvert() {
    // A reward, a closing event, an error and a false result may follow one another for the same
    // advert. The first one restores the game and the rest find the flag cleared.
    if (!m_isWatching) return;
    m_isWatching = false;
    Game::Unpause();
    EnableCanvas(true);
}

void UIRespawn::Respawn() {
    EndAdvert();
    // After a purchase EndAdvert returns at once, so the game is unpaused here for that way too.
    Game::Unpause();
    Game::Level()->Reset(true);
    Close();
}
