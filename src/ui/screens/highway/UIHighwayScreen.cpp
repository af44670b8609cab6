/*
 * Leads the player through a run, mile by mile, and then takes his prizes home. The rules popup
 * starts the run, ShowCards lays the backs, and OnCardSelected deals out the faces and reports the
 * pick. Continue then leads to the next mile, to the roadblock popup or, at the last mile, to the
 * bank. Once the bank is ready the rewards popup opens, followed by one popup for each look, and
 * OnBackButton loads a stage. The run's state lives in the manager and is read through Run(); this
 * screen changes it mainly by telling events, so the order of display and event matters.
 */
#include "ui/screens/highway/UIHighwayScreen.h"

#include "engine/animation/Animator.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/highway/HighwayCalculator.h"
#include "game/progression/highway/HighwayEventCode.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/shell/StageLoading.h"
#include "game/track/Level.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/save/VorlaSaveManager.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/highway/Highway.h"
#include "ui/screens/highway/HighwayCards.h"
#include "ui/screens/highway/HighwayPopups.h"

COMPONENT(UIHighwayScreen)

namespace {

constexpr int k_jackpotMiles = 5, k_superJackpotMiles = 30;

void ClosePopup(PopupNames popup) { EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, popup); }

}  // namespace

// --- Coming and going

void UIHighwayScreen::OnWake() {
    VorlaScreenBase::OnWake();
    // These three are heard from waking on. The network events are subscribed to when the screen
    // comes in.
    SubscribeTo(*this, HighwayEventCode::ShowCards, [this] { ShowCardBacks(); });
    SubscribeTo(*this, HighwayEventCode::QueryReady_Bank, [this] { OpenRewardsPopup(); });
    SubscribeTo(*this, HighwayEventCode::FailExit, [this] { OnBackButton(); });
}

void UIHighwayScreen::RefreshContent(const Value& payload) {
    VorlaScreenBase::RefreshContent(payload);
    if (!Game::HighwayManager()) return;
    FirstMileUISetup();
    UIHighwayHelpPopupData help;
    // The run starts only when the rules are confirmed, and the help popup's back button confirms
    // as well.
    help.ConfirmAction = [] { Tell(HighwayEventCode::Start); };
    VorlaScreenManager::OpenPopup(PopupNames::HighwayHelpPopup, help);
}

void UIHighwayScreen::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    if (!Game::HighwayManager()) return;
    if (Save* save = SaveManager::Current()) save->m_hasSeenHtwFtue = true;
    // On the first mile with playing time already on the clock, the flag is left as it is. In
    // every other case the player counts as playing from here on.
    if (Run().currentStep != 1 || AnalyticsCollector::GetHtwTime() == 0) Highway().m_isPlayingHtw = true;
    SubscribeToEvent(VorlaBackend::Get()->ConnectionStateChanged,
                     [this](bool isConnected) { OnConnectionStateChanged(isConnected); });
    SubscribeToEvent(GameEventCode::Network_RequestRetried, [this] { OnNetworkRequestRetried(); });
    SubscribeToEvent(GameEventCode::Network_RequestFailed, [this] { OnBackButton(); });
}

void UIHighwayScreen::OnWillTransitionOut() {
    // A screen that goes out without ever having been open has nothing to save and leaves the
    // playing flag alone.
    if (Game::HighwayManager() && WasEverOpen()) {
        Highway().m_isPlayingHtw = false;
        VorlaSaveManager::SaveLocal();
        VorlaSaveManager::SaveServer();
    }
    VorlaScreenBase::OnWillTransitionOut();
}

// Back to the races: the last stage that is open, behind the loading screen.
void UIHighwayScreen::OnBackButton() {
    // The curtain doubles as the sign that leaving has begun. The back button, a failed request
    // and FailExit can all arrive here, and without this test a second one would load the stage
    // again. FirstMileUISetup lifts it for the next visit.
    if (m_curtain->IsActive()) return;  // on the way already
    m_curtain->SetActive(true);
    Highway().ResetAndGetState();
    LoadStageThen(Game::SetLibrary()->GetLastUnlockedStage(), true, true,
                  [this](bool) { VorlaScreenBase::OnBackButton(); });
}

// --- What the miles look like

void UIHighwayScreen::FirstMileUISetup() {
    m_curtain->SetActive(false);
    const int mile = Run().currentStep;
    for (const auto& card : m_notSelectedCards) {
        card->GetObject().SetActive(true);
        card->AddCardToHand();
    }
    // Inactive rows and cards are included, so one that was hidden at the end of an earlier visit
    // doesn't come back in its old pose.
    for (auto* row : GetObject().FindAllInChildren<HighwayCardAnimHandler>(Inactive::Include)) row->ResetAnim();
    for (auto* card : GetObject().FindAllInChildren<HighwaySelectedCardAnimHandler>(Inactive::Include))
        card->ResetAnim();
    // Whoever was interrupted can still go home, unless he has seen what this mile brings.
    SetClaimable(!Run().cumulativePreviousPrizes.IsEmpty() && !HighwayManager::HasFlippedLatest());
    ShowContinue(false);
    ShowAnswers(true);

    // The label counts down to the next multiple of 30: on mile 12 it shows 18, on mile 30 it says
    // that the jackpot is here. From the last mile on, a mile that is no multiple leaves the label
    // unchanged.
    if (mile % k_superJackpotMiles == 0)
        m_superJackpotLabel->SetLocalisationKey(LocalisationKeys::HTW_HERE);
    else if (mile < HighwayCalculator::k_lastMile)
        m_superJackpotLabel->SetText(std::to_string(k_superJackpotMiles - mile % k_superJackpotMiles));
    m_exchangeNotice->SetActive(false);
    m_noRoadblockNotice->SetActive(mile % k_jackpotMiles == 0);
    // The first sign shows the mile before, the second the present one and the rest those ahead:
    // on mile 5 they read 4, 5, 6 and so on.
    for (size_t i = 0; i < m_mileNums.size(); ++i) m_mileNums[i]->SetUI(mile + static_cast<int>(i) - 1);
    m_prizeManager->Reset();
    m_prizeManager->UpdatePrizeUIs(false);
}

// Before the manager draws the next mile: the present one is still the old one.
void UIHighwayScreen::NextMileUISetup() {
    // The run still stands on the old mile, so the coming one is worked out here. Going from 29 to
    // 30 shows "00", going from 30 to 31 shows 29.
    const int next = Run().currentStep + 1;
    if (next % k_superJackpotMiles == 0)
        m_superJackpotLabel->SetText("00");
    else if (next < HighwayCalculator::k_lastMile)
        m_superJackpotLabel->SetText(std::to_string(k_superJackpotMiles - next % k_superJackpotMiles));
    m_exchangeNotice->SetActive(false);
    m_noRoadblockNotice->SetActive(next % k_jackpotMiles == 0);
    for (size_t i = 0; i < m_mileNums.size(); ++i) m_mileNums[i]->SetUI(next + static_cast<int>(i) - 1);
    m_mileAnimator->SetTrigger("Next");
    // True adds the prize of the mile being left to what is shown, which works only while that
    // prize is still the run's current one.
    m_prizeManager->UpdatePrizeUIs(true);
}

void UIHighwayScreen::ShowContinue(bool isShown) {
    m_continueButton->GetObject().SetActive(isShown);
    m_tapToContinue->SetActive(isShown);
}

void UIHighwayScreen::SetClaimable(bool isClaimable) { m_claimButton->SetInteractable(isClaimable); }

// Transparency alone would leave the group pressable, so rays and interaction are switched along
// with it.
void UIHighwayScreen::ShowAnswers(bool areShown) {
    m_answers->SetAlpha(areShown ? 1 : 0);
    m_answers->SetBlocksRays(areShown);
    m_answers->SetInteractable(areShown);
}

void UIHighwayScreen::ShowCardBacks() {
    // One card more than there are lost prizes, the extra one being the pick: two lost prizes show
    // cards 0 to 2 and hide the rest.
    for (size_t i = 0; i < m_notSelectedCards.size(); ++i)
        m_notSelectedCards[i]->GetObject().SetActive(i < Run().lostPrizesThisStep.size() + 1);
}

// --- A mile

void UIHighwayScreen::OnCardSelected(int index) {
    const HighwayManager::HighwayState& run = Run();
    UIHighwayCard& picked = *m_selectedCards.front();
    // Counts the lost prizes handed out, apart from the card number, because the picked card takes
    // none. With three lost prizes and card 1 picked, cards 0, 2 and 3 get lost prizes 0, 1 and 2.
    size_t other = 0;
    for (size_t i = 0; i <= run.lostPrizesThisStep.size() && i < m_notSelectedCards.size(); ++i) {
        UIHighwayCard& card = *m_notSelectedCards[i];
        if (static_cast<int>(i) == index) {
            // The prize was drawn before the pick, so whichever card is chosen shows currentPrize.
            // The face goes on a separate card, which is moved to where the chosen one lies.
            picked.FlipPrize(run.currentPrize);
            picked.GetObject().Parent()->SetPosition(card.GetObject().Position());  // it rises from where it lay
        } else if (other < run.lostPrizesThisStep.size() && card.GetObject().IsActive() && card.IsEnabled()) {
            card.FlipNotPrize(run.lostPrizesThisStep[other++]);
        }
    }
    // The answers stay hidden while the card turns, so the result can't be acted on before it is
    // seen. OnCardTurned brings them back.
    ShowAnswers(false);
    ShowContinue(true);
    // At a roadblock nothing can be claimed; the way on is through the continue popup.
    SetClaimable(!run.currentStepIsRoadblock);
    HighwayManager::SetHasFlippedLatest(true);
    VorlaSaveManager::SaveLocal();  // before the card is turned: nobody gets round a roadblock by ending the game
    // Told last, so those who listen find the flip already recorded and saved.
    Tell(HighwayEventCode::CardSelected);
}

void UIHighwayScreen::OnCardTurned() {
    ShowAnswers(true);
    if (!Run().IsJackpot()) return;
    // Among jackpots, a mile that divides by 30 gets the greater cheer: mile 60 does, mile 25
    // doesn't.
    m_cheerText->SetLocalisationKey(Run().currentStep % k_superJackpotMiles == 0 ? LocalisationKeys::HTW_SUPER_JACKPOT
                                                                                 : LocalisationKeys::HTW_JACKPOT);
    m_cheer->SetTrigger("Cheer");
}

void UIHighwayScreen::OnPrizeExchanged() {
    // The two notices take turns. The next mile's setup hides the exchange notice again and
    // decides anew about the other.
    m_noRoadblockNotice->SetActive(false);
    m_exchangeNotice->SetActive(true);
}

void UIHighwayScreen::OnContinueButton() {
    ShowContinue(false);
    // The last mile is tested first, so there the run is banked and no further mile is asked for.
    // Claiming is switched off as well, so the same prizes can't be asked for a second time.
    if (Run().currentStep >= HighwayCalculator::k_lastMile) {
        SetClaimable(false);
        Highway().m_isPlayingHtw = false;
        Highway().BankLastPrizes();
    } else if (Run().currentStepIsRoadblock) {
        // Nothing moves on yet. Whether the mile is dealt again or the run abandoned is settled in
        // that popup, and claiming stays off meanwhile.
        VorlaScreenManager::OpenPopup(PopupNames::HighwayContinuePopup);
    } else {
        StartNewMile();
        SetClaimable(true);
    }
}

void UIHighwayScreen::StartNewMile() {
    // This must come before the event. If the manager had already moved on, the setup would count
    // one mile too far and show the wrong prize as won.
    NextMileUISetup();
    Tell(HighwayEventCode::NextMile);
}

// --- Taking the prizes home

void UIHighwayScreen::CheckForClaim() {
    // The question is answered later, so the callback tests its Ref before claiming. An empty bank
    // gets its own wording, which warns that there is nothing to take.
    const Ref<UIHighwayScreen> self(this);
    const auto question = Run().cumulativePreviousPrizes.IsEmpty() ? LocalisationKeys::HTW_CLAIM_NOTHING
                                                                   : LocalisationKeys::HTW_CLAIM_CHECK;
    UIConfirmPopupData data(LocalisationKeys::ARE_YOU_SURE, question, [self] {
        if (self) self->Claim();
    });
    data.m_isOnPurpose = true;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

void UIHighwayScreen::Claim() {
    // Switched off at once so that a second press can't claim again. The rewards popup isn't
    // opened here but waits for QueryReady_Bank.
    SetClaimable(false);
    Highway().m_isPlayingHtw = false;
    Tell(HighwayEventCode::AwardAllPrizes);
}

void UIHighwayScreen::OpenRewardsPopup() {
    // With nothing in the bank there is nothing to show, so the player goes straight back.
    if (Run().cumulativePreviousPrizes.IsEmpty()) return OnBackButton();
    UIHighwayRewardsPopupData data;
    const Ref<UIHighwayScreen> self(this);
    data.ConfirmAction = [self] {
        if (self) self->ShowNextCustomisationSetPopup();
    };
    VorlaScreenManager::OpenPopup(PopupNames::HighwayRewardPopup, data);
}

// One for each look that was won; the last one leads back to the races.
void UIHighwayScreen::ShowNextCustomisationSetPopup() {
    // This is a reference into the run's own list, which is used up popup by popup. The rewards
    // popup counts the same list, so it has to be shown before this begins.
    auto& won = Run().cumulativePreviousPrizes.customisationItems;
    if (won.empty()) return OnBackButton();
    UIHighwaySetCompletionPopupData data;
    const Ref<UIHighwayScreen> self(this);
    data.item = won.front();
    data.ConfirmAction = [self] {
        if (self) self->ShowNextCustomisationSetPopup();
    };
    // The look was copied into the data above and is removed before its popup opens, otherwise
    // confirming would show it again. With two looks won, the third call finds the list empty and
    // leaves.
    won.erase(won.begin());
    VorlaScreenManager::OpenPopup(PopupNames::SetCompletion_Popup, data);
}

// --- Trouble on the line

void UIHighwayScreen::OnConnectionStateChanged(bool isConnected) {
    // Only a lost connection matters here; one that returns changes nothing on the screen.
    if (isConnected) return;
    const Ref<UIHighwayScreen> self(this);
    VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork, UINoNetworkPopupData(LocalisationKeys::BUTTON_RETRY,
                                                                                    LocalisationKeys::None, {}, [self] {
                                                                                        if (self) self->OnBackButton();
                                                                                    }));
}

void UIHighwayScreen::OnNetworkRequestRetried() {
    const Ref<UIHighwayScreen> self(this);
    VorlaScreenManager::OpenPopup(
        PopupNames::HighwayRequestRetryPopup,
        UIHighwayRequestRetryPopupData(
            LocalisationKeys::HTW_REQUEST_RETRY_TITLE, LocalisationKeys::HTW_REQUEST_RETRY_BODY,
            [] { ClosePopup(PopupNames::ConfirmPopup); },
            [self] {
                if (self) self->ClosePopupAndExit();
            }));
}

void UIHighwayScreen::ClosePopupAndExit() {
    // The question and prize popups are closed before leaving, so that none of them is left lying
    // over the race.
    for (const auto popup : {PopupNames::ConfirmPopup, PopupNames::HighwayRewardPopup, PopupNames::SetCompletion_Popup})
        ClosePopup(popup);
    OnBackButton();
}
