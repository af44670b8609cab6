/*
 * Decides which buttons of the home bar are shown, pressable or rocking, and what a press on them
 * opens. Events, refreshes and a routine that looks once a second lead to the same few methods,
 * which ask the managers anew instead of keeping a copy of their state. The routine runs from the
 * transition in to the transition out and also presents the special offer. A pressed notification
 * waits for the menu before it opens the gift, the highway or the help desk.
 */
#include "ui/screens/menu/UIHomeOverlay.h"

#include "engine/animation/Animator.h"
#include "engine/scene/World.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "platform/backend/LoginManager.h"
#include "platform/campaigns/VorlaCampaigns.h"
#include "platform/consent/ConsentManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/store/VorlaStore.h"
#include "platform/support/VorlaSupport.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"
#include "ui/screens/highway/UIHighwayButton.h"
#include "ui/screens/menu/UIMainMenu.h"

COMPONENT(UIHomeOverlay)

namespace {

constexpr int k_firstStateWithQuests = 16;

bool IsConnected() { return Game::CheckConnection(true, UINoNetworkPopupData::k_defaultTimeout, {}, {}); }

}  // namespace

void UIHomeOverlay::OnWake() {
    m_inbox.push_back(Subscribe(
        EventRouter::Global(), [this] { SetShown(m_messageNotification, true); },
        std::vector<EnumValue>{UIEventCode::NewMessageAvailable}));
    m_inbox.push_back(Subscribe(
        EventRouter::Global(), [this] { SetShown(m_messageNotification, false); },
        std::vector<EnumValue>{UIEventCode::NoNewMessages}));
    // Gain and loss of the connection, and success and failure of the login, share one answer:
    // ShowButtons asks for the state itself, so what the events carry is ignored.
    VorlaBackend::Get()->ConnectionStateChanged.Add(this, [this](bool) { ShowButtons(); });
    if (Brakkon2LoginManager* login = Game::LoginManager()) {
        login->ServerLoginSuccess.Add(this, [this](const Value&) { ShowButtons(); });
        login->ServerLoginFail.Add(this, [this] { ShowButtons(); });
    }
    if (auto* notifications = VorlaNotifications::Existing())
        notifications->NotificationPressed.Add(this, [this](const auto& data) { OpenWhatReminds(data); });
    UIStandardOverlay::OnWake();
    SetShown(m_fbButton, false);
}

void UIHomeOverlay::RefreshContent(const Value& payload) {
    UIStandardOverlay::RefreshContent(payload);
    // Until the login has synced, a refresh leaves the buttons alone. The transition in, the login
    // events and the routine call ShowButtons without this test.
    if (Game::LoginManager() && Game::LoginManager()->HasSynced()) ShowButtons();
}

void UIHomeOverlay::ShowButtons() {
    ShowQuests();
    ShowCampaigns();
}

void UIHomeOverlay::ShowQuests() {
    const QuestManager* quests = Game::QuestManager();
    // State 15 still hides the button, 16 shows it.
    SetShown(m_questButton, static_cast<int>(Game::State()) >= k_firstStateWithQuests);
    if (m_questButton) {
        // Pressable only while there is something to do: the first quests have come and not all
        // are claimed. Without a manager it stays off.
        m_questButton->SetInteractable(quests && !quests->AreQuestsAllClaimed() && quests->HasGotFirstQuests());
    }
    SetShown(m_questNotification, quests && quests->IsAnyQuestClaimable());
}

void UIHomeOverlay::ShowCampaigns() {
    if (m_campaignbutton) m_campaignbutton->SetInteractable(VorlaCore::IsInternetAvailable());
}

// --- Coming and going

void UIHomeOverlay::OnWillTransitionIn() {
    ShowButtons();
    // A payload that is not an enum value is passed over.
    SubscribeToEvent(UIEventCode::TopBar_SwitchTabClicked, [this](const EnumValue&, const Value& screen) {
        if (const EnumValue* name = screen.Enumeration()) GoToScreen(static_cast<ScreenNames>(name->number), nullptr);
    });
    SubscribeToEvent(QuestManager::QuestEventCode::QuestStatesUpdated, [this] { ShowQuests(); });
    // New quests open their popup by the same way as a press, which also takes down a loading
    // overlay.
    SubscribeToEvent(QuestManager::QuestEventCode::QuestsRefreshed, [this] { OnQuestClicked(); });
    SubscribeToEvent(GameEventCode::Network_BootSyncComplete, [this] { ShowQuests(); });
    m_timer = StartRoutine(LookEverySecond());

    const VorlaCampaigns* campaigns = VorlaCampaigns::Existing();
    // The two events heard since OnWake only report changes; this sets the mark by what is unseen
    // now.
    SetShown(m_messageNotification.Get(),
             campaigns && campaigns->HasUnseenCampaigns(Campaign::IntentType::InboxMessage));
    if (campaigns && campaigns->HasUnseenCampaigns(Campaign::IntentType::Interstitial))
        VorlaScreenManager::OpenPopup(PopupNames::CampaignInterstitial);
    UIStandardOverlay::OnWillTransitionIn();
}

void UIHomeOverlay::OnWillTransitionOut() {
    // LookEverySecond has no end of its own, so it has to be stopped here, or it would go on
    // looking and opening offers behind a closed bar.
    StopRoutine(m_timer);
    UIStandardOverlay::OnWillTransitionOut();
}

Routine UIHomeOverlay::LookEverySecond() {
    while (true) {
        // Comes before the buttons are shown, so that they are drawn from the quests as they stand
        // after a refresh. The wait is last, so the first look is not a second late.
        if (QuestManager* quests = Game::QuestManager()) quests->RefreshIfDue();
        ShowButtons();  // a network comes and goes, which nobody tells
        ShowRewards();
        PresentOffer();
        co_await RealSeconds(1);
    }
}

void UIHomeOverlay::ShowRewards() {
    SetShown(m_adButton, AdsManager::HasAdverts());
    if (AdsManager* ads = Game::AdsManager(); ads && m_adButton)
        m_adButton->UpdateStatus(ads->m_w2eReward, ads->TimeToNextAd(), !ads->IsRewardedAdReadyToPlay(),
                                 !ads->IsW2EAvailable());
    if (GiftManager* gifts = Game::Player() ? Game::Player()->GiftManager() : nullptr; gifts && m_giftButton) {
        const bool isAvailable = gifts->IsGiftAvailable();
        const LootBundle* gift = isAvailable ? gifts->CurrentGift() : nullptr;
        // The claim ends when the gift is gone. Until then the flag keeps the button still, though
        // the gift taken up by the press may count as available for some seconds more; after that
        // the next gift can rock again.
        if (!gift) m_isClaimingGift = false;
        m_giftButton->UpdateStatus(gift ? gift->Quantity(Currency::k_premium) : 0, gifts->TimeToNextConsecutiveGift(),
                                   false, !isAvailable);
        Rock(isAvailable && !m_isClaimingGift);
    }
    SetShown(m_appleButton, false);
}

void UIHomeOverlay::Rock(bool isReady) {
    // Called every second, so the trigger is set only on a change. Otherwise "Ready" or "Idle"
    // would be set anew with each look.
    if (isReady == m_isRocking) return;
    m_isRocking = isReady;
    if (m_giftAnimator) m_giftAnimator->SetTrigger(isReady ? "Ready" : "Idle");
}

// Once a session, and only to a player who is doing nothing else.
void UIHomeOverlay::PresentOffer() {
    PlayerOffers* offers = Game::Player() ? Game::Player()->PlayerOffers() : nullptr;
    const VorlaScreenManager* screens = Game::ScreenManager();
    if (!offers || !screens || !offers->HasAnyAvailableOffers() || offers->HasShownOfferThisSession()) return;
    // The cast gives null both for another screen and for none at all.
    const auto* home = dynamic_cast<const UIMainMenu*>(screens->CurrentScreen());
    if (!home || !home->IsOpen() || home->IsStartLine()) return;  // he may be on his way to a screen that still loads
    // Something that still waits for the menu counts as busy too, so a pressed reminder goes
    // before the offer.
    const bool isBusy = screens->IsAnyPopupOpen() || VorlaScreenManager::IsAnyWaitingForMenu() ||
                        screens->IsOverlayOpen(OverlayNames::FTUE_HTW) ||
                        screens->IsOverlayOpen(OverlayNames::PVPTutorialPopup);
    const bool isChild = ConsentManager::Get()->AgeRestrictions().isAgeRestricted;
    if (isBusy || isChild || !VorlaStore::IsStoreSetup() || !offers->IsAnyOfferTriggered()) return;
    VorlaScreenManager::OpenPopup(PopupNames::SpecialOffer_Popup);
    // Set along with the opening: the routine comes by again in a second and would otherwise bring
    // the offer back as soon as the popup is closed.
    offers->SetHasShownOfferThisSession(true);
}

// Reminders of ours say what they speak of, answers of the help desk where they come from. A race goes on first.
void UIHomeOverlay::OpenWhatReminds(const VorlaNotifications::Parameters& data) {
    // A key that is missing counts as not matching.
    const auto says = [&](const char* key, const char* value) {
        const std::string* text = data.Find(key);
        return text && *text == value;
    };
    if (says("origin", "Helpshift")) return VorlaScreenManager::WhenInMenu(&VorlaSupport::ShowConversation);
    const bool isGift = says("opens", "Gift");
    // Notifications that open neither of the two are left without an answer.
    if (!isGift && !says("opens", "CardRoad")) return;
    // Two waits, one in the other. The outer one lets a race finish; the inner one is registered
    // before the call for the main screen, so that PresentOffer finds it waiting and holds back.
    // The overlay is tested only when the gift is to be opened, for it may be gone by then; the
    // highway is reached through the router and does not need it.
    VorlaScreenManager::WhenInMenu([self = Ref<UIHomeOverlay>(this), isGift] {
        VorlaScreenManager::WhenInMenu([self, isGift] {
            if (!isGift)
                EventRouter::Global().RouteEvent(UIHighwayButton::Events::SelectHighwayButton);
            else if (self)
                self->OnGiftButtonClicked();
        });
        // Only now, for the main menu greets with an offer when nothing waits for it.
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::MainScreen);
    });
}

// --- Its keys

void UIHomeOverlay::OnInboxButtonClicked() {
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenOverlay, ValueList{OverlayNames::UICampaignOverlay});
}

void UIHomeOverlay::OnW2EButtonClicked() {
    AdsManager* ads = Game::AdsManager();
    // The connection is asked for last, and so only when there is a reward and no time left to
    // wait.
    if (ads->m_w2eReward == 0 || ads->TimeToNextAd() > TimeSpan() || !IsConnected()) return;
    ads->ShowAdIfRequired(AdsManager::ZoneType::RainbowReward, true);
}

void UIHomeOverlay::OnGiftButtonClicked() {
    GiftManager* gifts = Game::Player()->GiftManager();
    if (!gifts->CurrentGift() || gifts->TimeToNextConsecutiveGift() > TimeSpan()) return;
    // Raised before the popup opens, so that the next look of the routine does not set the button
    // rocking again behind it.
    m_isClaimingGift = true;
    Rock(false);
    VorlaScreenManager::OpenPopup(PopupNames::GiftPopup);
}

void UIHomeOverlay::OnQuestClicked() {
    UILoadingOverlay::Hide();
    VorlaScreenManager::OpenPopup(PopupNames::DailyQuestsPopup);
}

void UIHomeOverlay::OnAppleClicked() {
    if (IsConnected()) Game::AppleLoginAndAssociate();
}
void UIHomeOverlay::OnFacebookClicked() {
    if (IsConnected()) Game::FacebookLoginAndAssociate();
}
