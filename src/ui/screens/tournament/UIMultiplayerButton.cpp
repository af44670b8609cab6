/*
 * Decides whether the main menu's tournament key is there, tells the player that tournaments are
 * open, and works out where a press leads. A press first needs tournaments enabled and a
 * connection; then it enters an available season, explains a status already known, or asks the
 * service and decides by the answer. The manager's status is what all of this shares: frames
 * refresh it when the manager allows, and the messages about a season clear it when they are
 * confirmed. The press event is heard only between coming in and going out.
 */
#include "ui/screens/tournament/UIMultiplayerButton.h"

#include "game/multiplayer/MultiplayerManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UIMultiplayerButton)

namespace {

using Status = MultiplayerManager::Status;

MultiplayerManager* Tournaments() { return Game::MultiplayerManager(); }
// Looks the manager up when it runs, not when it is handed out as a callback, and needs it to be
// there.
void ForgetSeason() { Tournaments()->ClearStatus(); }

void Say(LocalisationKeys title, LocalisationKeys body, std::function<void()> confirm, bool canClose = true) {
    UIConfirmPopupData data(title, body, std::move(confirm));
    data.m_showCloseButton = canClose;
    ShowMessage(std::move(data));
}

}  // namespace

void UIMultiplayerButton::OnWillTransitionIn() {
    ScreenTransitionListener::OnWillTransitionIn();
    const bool areOpen = Tournaments() && Tournaments()->IsEnabled();
    if (areOpen) Tournaments()->ClearMultiplayerInfo();  // whatever led here
    m_key->SetActive(areOpen);
    SetEnabled(areOpen);  // its frames ask for news
    // Emptied first, so that coming in twice can't leave two subscriptions and turn one event into
    // two presses.
    m_subscriptions.clear();
    m_subscriptions.push_back(Subscribe(
        EventRouter::Global(), [this](const EnumValue&, const Value&) { OnPressed(); },
        std::vector<EnumValue>{Events::SelectMultiplayerButton}));
}

void UIMultiplayerButton::OnHasTransitionedIn() {
    ScreenTransitionListener::OnHasTransitionedIn();
    TellThatOpen();
}

void UIMultiplayerButton::OnWillTransitionOut() {
    m_subscriptions.clear();
    ScreenTransitionListener::OnWillTransitionOut();
}

void UIMultiplayerButton::OnFrame() {
    // The manager decides when news is due, so most frames may end here.
    if (!Tournaments() || !Tournaments()->CanRefreshStatus()) return;
    Tournaments()->SyncStatus([self = Ref<UIMultiplayerButton>(this)](bool) {
        // The answer can come after the menu has gone or the key has been disabled, and then
        // nothing may pop up.
        if (self && self->IsEnabled()) self->TellThatOpen();
    });
}

// Once a run, until the player has gone there. Then a hint stays at the key until he has read the rules.
void UIMultiplayerButton::TellThatOpen() {
    if (!Tournaments() || !Tournaments()->IsEnabled()) return;
    // Nothing is told during the onboarding or over another popup. The next status answer or the
    // next visit to the menu tries again.
    if (!Player::IsOnboardingComplete() || Game::ScreenManager()->IsAnyPopupOpen()) return;
    // First comes the popup, while ShowPVPUnlocked holds; once it doesn't, the hint, as long as
    // ShowTutorial holds.
    if (!Tournaments()->ShowPVPUnlocked()) {
        if (Tournaments()->ShowTutorial())
            EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenOverlay, OverlayNames::PVPTutorialPopup);
        return;
    }
    // Lowered before the popup opens, because status answers keep calling this method.
    Tournaments()->SetAllowUnlockedPopup(false);
    // The popup's key sends the event this class subscribes to, so it takes the same checks as a
    // real press.
    UIConfirmPopupData data(LocalisationKeys::TOURNAMENTS_TITLE, LocalisationKeys::PVP_UNLOCKED_BODY,
                            [] { EventRouter::Global().RouteEvent(Events::SelectMultiplayerButton); });
    data.m_confirmButtonText = LocalisationKeys::BUTTON_SHOW_ME;
    VorlaScreenManager::OpenPopup(PopupNames::Popup_PvPUnlocked, data);
}

void UIMultiplayerButton::OnPressed() {
    if (!Tournaments()->IsEnabled())
        return Say(LocalisationKeys::COMING_SOON_TITLE, LocalisationKeys::PVP_COMING_SOON_BODY, {});
    // Handed to the connection check, to go through the whole press again rather than resume in
    // the middle.
    const auto tryAgain = [self = Ref<UIMultiplayerButton>(this)] {
        if (self) self->OnPressed();
    };
    if (!Game::CheckConnection(true, 10, tryAgain, {})) return;
    if (Tournaments()->IsAvailable()) return Enter();
    // A status other than None is already an answer and is shown without asking the service again.
    if (Tournaments()->CurrentStatus() != Status::None) return ShowStatus();
    UILoadingOverlay::Show();
    Tournaments()->SyncStatus([self = Ref<UIMultiplayerButton>(this)](bool success) {
        UILoadingOverlay::Hide();
        if (!self) return;
        // Starts over only when the season is available, which then leads to Enter and not to
        // another request. A failure or any other status is shown instead, so a press can't ask in
        // circles.
        if (success && Tournaments()->IsAvailable())
            self->OnPressed();
        else
            self->ShowStatus();
    });
}

void UIMultiplayerButton::Enter() {
    if (!Tournaments()->IsUnlocked()) {
        VorlaScreenManager::OpenPopup(PopupNames::PopupTournamentUnlockCriteria,
                                      VorlaPopupData(LocalisationKeys::None, LocalisationKeys::None));
        return;
    }
    Tournaments()->SetShowPVPUnlocked(false);  // he knows
    if (Tournaments()->ShowTutorial())
        EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::PVPTutorialPopup);
    // Prizes still owed come before anything else. After them a season found to have ended also
    // keeps the player off the tournament screen, and ForgetSeason goes along as its callback.
    if (Tournaments()->HasEndOfTournamentRewards()) {
        Tournaments()->DisplayRewards();
    } else if (!Tournaments()->CheckTournamentHasEnded(&ForgetSeason)) {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::Pvp);
    }
}

void UIMultiplayerButton::ShowStatus() {
    switch (Tournaments()->CurrentStatus()) {
        case Status::Awarding:
            // Without a close button, what the popup offers is the confirm key, and that clears
            // the status.
            return Say(LocalisationKeys::PVP_POPUP_AWARDING_TITLE, LocalisationKeys::PVP_POPUP_AWARDING_BODY,
                       &ForgetSeason, false);
        case Status::Cooldown:
            // ForgetSeason is given for both answers, so confirming and cancelling alike clear the
            // status.
            return VorlaScreenManager::OpenPopup(
                PopupNames::Popup_TournamentNotStarted,
                UIConfirmPopupData(LocalisationKeys::PVP_TOURNAMENT_NOT_STARTED_TITLE,
                                   LocalisationKeys::PVP_TOURNAMENT_NOT_STARTED_BODY, &ForgetSeason, &ForgetSeason));
        // Also where a failed request ends up that left the status at None.
        default:
            return Say(LocalisationKeys::CONNECTION_ERROR_TITLE, LocalisationKeys::PVP_SERVER_UNAVAILABLE,
                       &ForgetSeason);
    }
}
