/*
 * Keeps the bar over the menus in step with the current screen, the backend connection, the offers
 * and the chosen truck and stage. RefreshContent sets everything once; while the bar is open,
 * events and a routine that runs once a second repeat the parts that can change by themselves.
 * Connection and login events all go through OnConnectionStateChanged, which also starts the
 * server sync when it is still due. Clicks on the tabs only send an event with the wanted screen,
 * while the shop is entered directly.
 */
#include "ui/screens/menu/UITopBar.h"

#include "engine/animation/Animator.h"
#include "engine/scene/World.h"
#include "engine/ui/UIImage.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "platform/backend/LoginManager.h"
#include "platform/store/VorlaStore.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/store/UIStore.h"

COMPONENT(UITopBar)

void UITopBar::RefreshContent(const Value& payload) {
    UICurrencyOverlay::RefreshContent(payload);
    // The payload may name the screen that is open; its own tab then can't be pressed and the
    // other one can. Without a name both tabs stay as they were.
    if (const auto screen = payload.AsEnum(ScreenNames::None); screen != ScreenNames::None) {
        if (m_levelsButton) m_levelsButton->SetInteractable(screen != ScreenNames::LevelSelect);
        if (m_vehiclesButton) m_vehiclesButton->SetInteractable(screen != ScreenNames::VehicleSelect);
    }
    if (m_highwayButton) m_highwayButton->Setup();
    const MultiplayerManager* tournaments = Game::MultiplayerManager();
    // A missing manager counts as closed tournaments, so the sign is shown then too.
    if (m_pvpComingSoon) m_pvpComingSoon->GetObject().SetActive(!tournaments || !tournaments->IsEnabled());
    UpdateShopNotification();
    UpdateVehicleAndLevelButtons();
}

void UITopBar::OnWillTransitionIn() {
    // The subscriptions below tell only of later changes, so the state that already holds is
    // handled here by hand.
    OnConnectionStateChanged(VorlaBackend::IsConnected());
    SubscribeToEvent(VorlaBackend::Get()->ConnectionStateChanged,
                     [this](bool isConnected) { OnConnectionStateChanged(isConnected); });
    if (Brakkon2LoginManager* login = Game::LoginManager()) {
        SubscribeToEvent(login->ServerLoginSuccess,
                         [this](const Value&) { OnConnectionStateChanged(VorlaBackend::IsConnected()); });
        SubscribeToEvent(login->ServerLoginFail, [this] { OnConnectionStateChanged(VorlaBackend::IsConnected()); });
    }
    for (const auto event : {GameEventCode::PlayerOffers_OfferTriggered, GameEventCode::PlayerOffers_OfferClaimed,
                             GameEventCode::Network_BootSyncComplete}) {
        SubscribeToEvent(event, [this] { UpdateShopNotification(); });
    }
    // The same event also refreshes the shop icon through the loop above; this one is for the
    // highway popup, which has to wait for the synced state.
    SubscribeToEvent(GameEventCode::Network_BootSyncComplete, [this] { CheckForForceHTW(); });
    SubscribeToEvent(VorlaStore::Get()->StoreSetup, [this] { UpdateShopNotification(); });
    StartRoutine(KeepNotificationFresh());
    UICurrencyOverlay::OnWillTransitionIn();
}

void UITopBar::OnWillTransitionOut() {
    // KeepNotificationFresh loops without an end, so it has to be stopped here, or it would go on
    // while the bar is closed.
    StopAllRoutines();
    UICurrencyOverlay::OnWillTransitionOut();
}

// Offers end by the clock, which tells nobody, and the card road opens by it.
Routine UITopBar::KeepNotificationFresh() {
    while (true) {
        if (m_highwayButton) m_highwayButton->Setup();
        UpdateShopNotification();
        // Real seconds, since the game's own time may stand still while offers run out.
        co_await RealSeconds(1);
    }
}

void UITopBar::OnConnectionStateChanged(bool isConnected) {
    Brakkon2LoginManager* login = Game::LoginManager();
    // A sync needs the connection, the backend login and the game's own login, and these may
    // arrive in different orders. That is why each of their events leads here and all are asked
    // again; HasSynced keeps a later event from starting another sync after a finished one.
    if (isConnected && VorlaBackend::IsLoggedIn() && login && login->m_loginSucceeded && !login->HasSynced())
        login->SyncServer();
    UpdateShopNotification();
    if (m_highwayButton) m_highwayButton->Setup();
}

// Whoever hasn't seen the card road yet is led there, unless something else is new.
void UITopBar::CheckForForceHTW() {
    const HighwayManager* highway = Game::HighwayManager();
    const VorlaScreenManager* screens = Game::ScreenManager();
    const VorlaScreenBase* current = screens ? screens->CurrentScreen() : nullptr;
    const Save* save = SaveManager::Current();
    // Leaves when there is nothing to show yet: no manager, screen or save, the road was already
    // seen, it is still locked, or the parental permission is lacking.
    if (!highway || !current || !save || save->m_hasSeenHtwFtue || !highway->IsUnlocked() ||
        !highway->HasParentalPermission())
        return;
    const bool isAtHome =
        current->ScreenName() == ScreenNames::MainScreen || current->ScreenName() == ScreenNames::VehicleSelect;
    // The popup must not cover another one or push aside a stage unlock that is waiting, and it
    // comes up only on the main or the truck screen.
    if (!isAtHome || screens->IsAnyPopupOpen() || Game::SetLibrary()->GetPendingStageUnlock() ||
        !Game::LoginManager()->HasSynced())
        return;
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup,
                                     ValueList{PopupNames::HighwayUnlockPopup, Value(true)});
    AnalyticsCollector::Get()->HighwayStart();
}

void UITopBar::UpdateShopNotification() {
    if (!m_shopNotificationIcon) return;
    const PlayerOffers* offers = Game::Player() ? Game::Player()->PlayerOffers() : nullptr;
    // The icon shows only while the shop can really be entered: an offer alone isn't enough when
    // the button is missing or can't be pressed.
    m_shopNotificationIcon->SetActive(offers && offers->HasAnyAvailableOffers() && m_shopButton &&
                                      m_shopButton->IsInteractable());
}

void UITopBar::UpdateVehicleAndLevelButtons() {
    const Player* player = Game::Player();
    const StageInfo* loaded = Game::Level() ? Game::Level()->StageInfo() : nullptr;
    // The player's choice goes before the stage that is loaded, for the two may differ while a new
    // one is being chosen. With neither, icon and number keep what they had.
    const StageInfo* stage = player && player->SelectedStage() ? player->SelectedStage() : loaded;
    if (m_levelIcon && stage) m_levelIcon->SetSprite(Sprite::Find(stage->LevelIconName()));
    if (m_levelNumber && stage) m_levelNumber->SetText(std::to_string(stage->LevelIndex()));
    if (m_vehicleIcon && player && player->LoadedTruck())
        m_vehicleIcon->SetSprite(player->LoadedTruck()->GetThumbnail(0));
}

void UITopBar::OnVehicleTabClicked() {
    EventRouter::Global().RouteEvent(UIEventCode::TopBar_SwitchTabClicked, ScreenNames::VehicleSelect);
}
void UITopBar::OnLevelTabClicked() {
    EventRouter::Global().RouteEvent(UIEventCode::TopBar_SwitchTabClicked, ScreenNames::LevelSelect);
}

void UITopBar::OnStoreClicked() { UIStore::Enter(); }
