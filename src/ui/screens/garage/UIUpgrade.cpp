/*
 * Draws one upgradable part of the previewed truck and raises its level, for currency or for a
 * watched film. A click leads either to the popup or straight to CheckCanAfford, which goes on to
 * Upgrade or first asks whether gems may fill the gap. A film started in the popup ends in
 * OnUpgradeFromW2EConfirmed instead. Both ways redraw the panel and then announce
 * k_upgradeComplete, which the garage screen listens to. The truck is looked up afresh in each
 * method, so a price is worked out for whichever truck is previewed at that moment.
 */
#include "ui/screens/garage/UIUpgrade.h"

#include <algorithm>

#include "engine/base/Text.h"
#include "engine/ui/UIImage.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/vehicle/Truck.h"
#include "platform/ads/VorlaAds.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UINotEnoughPopup.h"
#include "ui/screens/garage/Garage.h"

COMPONENT(UIUpgrade)
COMPONENT(UIUpgradePopup)

namespace {

bool IsInFirstLesson() {
    const Save* save = SaveManager::Current();
    return save && save->m_onboardingStep == OnBoardingStep::Upgrade;
}

// Each truck has a terrain of its own: "UPGRADES_TERRAIN_MICRO".
std::string TextKey(UpgradePart part, const Truck& truck) {
    const std::string key = "UPGRADES_" + UpperCase(EnumName(part));
    return part == UpgradePart::Terrain ? key + "_" + UpperCase(truck.Name()) : key;
}

}  // namespace

// --- What it shows

void UIUpgrade::RefreshContent(const Value& payload) {
    ScreenTransitionListener::RefreshContent(payload);
    UpdateUI();
}

void UIUpgrade::OnWillTransitionIn() {
    ScreenTransitionListener::OnWillTransitionIn();
    // RefreshPips draws from this list, and until it is filled there are fewer pips than levels,
    // so an earlier UpdateUI leaves them alone. Inactive pips are collected too.
    m_pips.clear();
    for (UIImage* pip : m_pipContainer->FindAllInChildren<UIImage>(Inactive::Include)) m_pips.push_back(pip);
    RefreshPips();
}

void UIUpgrade::UpdateUI() {
    const Truck* truck = Previewed();
    if (!truck) return;
    // The truck counts levels from zero, the label from one. With a maximum of 5, a stored level
    // of 4 reads "5 / 5", which counts as complete and locks the button.
    const int level = truck->CurrentUpgradeLevel(m_upgradePart) + 1, most = truck->MaxUpgradeLevel();
    m_upgradeName->SetText(VorlaText::Localise(TextKey(m_upgradePart, *truck)));
    m_levelText->SetText(std::to_string(level) + " / " + std::to_string(most));
    m_truckCurrencyIcon->SetSprite(truck->CurrencyIcon());
    const bool isComplete = level >= most;
    m_truckCurrencyIcon->GetObject().SetActive(!isComplete);
    m_button->SetInteractable(!isComplete);
    m_upgradeCost->SetText(isComplete ? VorlaText::Localise(LocalisationKeys::MAX)
                                      : std::to_string(truck->GetCostOfNextUpgrade(m_upgradePart)));
    RefreshPips();
}

void UIUpgrade::RefreshPips() {
    const Truck* truck = Previewed();
    const int most = truck ? truck->MaxUpgradeLevel() : 0;
    // With fewer pips than levels nothing is drawn at all, rather than a row that would show too
    // low a maximum.
    if (!truck || static_cast<int>(m_pips.size()) < most) return;
    const int level = truck->CurrentUpgradeLevel(m_upgradePart);
    for (int i = 0; i < static_cast<int>(m_pips.size()); ++i) {
        UIImage& pip = *m_pips[static_cast<size_t>(i)];
        pip.SetSprite(i < most ? m_pipAvailableSprite : m_pipUnavailableSprite);
        // The stored level starts at zero, hence i <= level. With 8 pips, a maximum of 5 and level
        // 2, pips 0 to 2 are filled, 3 and 4 unfilled, 5 to 7 unavailable.
        pip.SetColour(i >= most ? m_pipUnavailableColor : i <= level ? m_pipFilledColour : m_pipUnfilledColour);
    }
}

bool UIUpgrade::WatchToEarnActive() const { return m_watchToEarnLabel->IsActiveInHierarchy(); }
void UIUpgrade::SetWatchToEarnActive(bool isActive) { m_watchToEarnLabel->SetActive(isActive); }

bool UIUpgrade::DontShowUpgradePrompt() const {
    // Kept for each part, not for each truck: turning the prompt off for one part silences it on
    // every truck.
    return VorlaPlayerPrefs::GetInt("DontShowUpgradePrompt" + EnumName(m_upgradePart), 0) == 1;
}
void UIUpgrade::SetDontShowUpgradePrompt(bool dontShow) {
    VorlaPlayerPrefs::SetInt("DontShowUpgradePrompt" + EnumName(m_upgradePart), dontShow ? 1 : 0);
}

// --- Buying the next level

void UIUpgrade::OnUpgradeClicked() {
    if (IsInFirstLesson()) Route(VorlaUIEventCode::CloseOverlay, OverlayNames::FTUE_TryUpgradeSpeed);
    Route(VorlaUIEventCode::CloseOverlay, OverlayNames::FTUE_TryUpgrading);
    // While a film is on offer the popup opens even if the player has turned the prompt off,
    // because the button that starts the film is in there.
    if (!DontShowUpgradePrompt() || WatchToEarnActive())
        VorlaScreenManager::OpenPopup(PopupNames::UpgradePopup, UIUpgradePopupData(*this));
    else
        CheckCanAfford();
}

void UIUpgrade::CheckCanAfford() {
    const Truck* truck = Previewed();
    if (!truck) return;
    const Currency& currency = *Game::Currency();
    const int cost = truck->GetCostOfNextUpgrade(m_upgradePart);
    if (currency.CanAfford({truck->CurrencyName(), cost})) return Upgrade();

    // The gap that gems would have to fill: a cost of 500 with a balance of 320 leaves 180.
    const int missing = cost - currency.GetBalance(truck->CurrencyName());
    // The popup answers later, when this panel may be gone, so the callback tests the reference
    // before using it.
    const Ref<UIUpgrade> self(this);
    NotEnoughPopupData data(LocalisationKeys::NOT_ENOUGH_CASH, LocalisationKeys::USE_GEMS, false, missing,
                            [self] {
                                if (self) self->Upgrade();
                            },
                            {});
    // The callback is the same whether or not the gems suffice; Upgrade checks again and opens the
    // store itself if they fall short.
    data.m_goToStore = !currency.CanAfford({Currency::k_premium, missing});
    data.m_confirmationButtonText =
        data.m_goToStore ? LocalisationKeys::BUTTON_GOTO_STORE : LocalisationKeys::BUTTON_USE;
    VorlaScreenManager::OpenPopup(PopupNames::NotEnoughPopup, data);
}

// Gems make up for missing coins, one for one.
void UIUpgrade::Upgrade() {
    Truck* truck = Previewed();
    // Checked anew, since this may run long after the popup was opened.
    if (!truck || truck->IsMaxUpgraded(m_upgradePart)) return;
    Route(VorlaUIEventCode::ClosePopup, PopupNames::NotEnoughPopup);
    Currency& currency = *Game::Currency();
    const int cost = truck->GetCostOfNextUpgrade(m_upgradePart), coins = currency.GetBalance(truck->CurrencyName());
    // Zero when the coins suffice: a cost of 500 gives 180 gems with 320 coins, and 0 with 600.
    const int gems = std::max(cost - coins, 0);
    if (gems > currency.GetBalance(Currency::k_premium)) return VorlaScreenManager::OpenPopup(PopupNames::Store);

    // Buy takes a single currency. In a mixed payment it is charged with the gems, and the coins
    // are dealt with in give.
    const Currency::Amount price =
        gems > 0 ? Currency::Amount(Currency::k_premium, gems) : Currency::Amount(truck->CurrencyName(), cost);
    // Holds the locals by reference, so it must not outlive this call. With gems involved the
    // whole coin balance is part of the price, 320 coins and 180 gems for 500, which is why it is
    // reset rather than reduced.
    const auto give = [&] {
        if (gems > 0) currency.ResetBalance(truck->CurrencyName());  // the coins go first
        truck->IncrementUpgradeLevel(m_upgradePart);
        // The lesson moves on just for an upgrade paid wholly in coins. This comes before
        // SaveLocal so that the new onboarding step is saved along with the level.
        if (gems == 0) FinishOnboarding();
        VorlaSaveManager::SaveLocal();
        if (gems > 0) VorlaSaveManager::SaveServer();
    };
    // After a refused purchase nothing is reported, redrawn or announced.
    if (!currency.Buy(price, Currency::PurchaseType::Upgrade, "Upgrade", give, false)) return;
    VorlaScreenManager::RefreshTopBar();
    if (auto* collector = AnalyticsCollector::Existing()) {
        collector->CurrencySpent({.purchaseType = EnumName(Currency::PurchaseType::Upgrade),
                                  .item = truck->Name(),
                                  .coinCurrency = truck->CurrencyName(),
                                  .coins = cost - gems,
                                  .gems = gems,
                                  .upgradePart = EnumName(m_upgradePart)});
    }
    UpdateUI();
    // Comes last, so that listeners find the new level in place and this panel already redrawn.
    EventRouter::Global().RouteEvent(std::string(k_upgradeComplete));
}

void UIUpgrade::FinishOnboarding() {
    if (!IsInFirstLesson()) return;
    Route(VorlaUIEventCode::OpenOverlay, OverlayNames::FTUE);
    // These two cohorts are done with onboarding here; other players go on to the pedals.
    const bool isDone = Player::IsInIntroLevelCohort() || Player::IsInCombinedPedalTutorialCohort();
    // The save needs no test of its own, as IsInFirstLesson is false without one.
    SaveManager::Current()->m_onboardingStep = isDone ? OnBoardingStep::Complete : OnBoardingStep::Pedals1;
}

// --- Or with a film

void UIUpgrade::OnUpgradeFromW2EConfirmed() {
    Truck* truck = Previewed();
    if (!truck) return;
    // One level as the reward for a film: no currency is touched, but the redraw and the event are
    // the same as for a bought level.
    Game::Player()->ResetCooldownTime();
    truck->IncrementUpgradeLevel(m_upgradePart);
    UpdateUI();
    EventRouter::Global().RouteEvent(std::string(k_upgradeComplete));
    VorlaSaveManager::SaveLocal();
}

// Not a pure question despite the const: a cooldown found to have run out is stopped on the way.
bool UIUpgrade::IsEligibleForWatchToEarn() const {
    const Truck* truck = Previewed();
    const auto* collector = AnalyticsCollector::Existing();
    if (!collector || collector->RunsThisSession() <= 0) return false;
    // Compared with the stored level, which starts at zero: at the default limit of 4, a part
    // labelled level 5 still qualifies and one labelled 6 does not.
    if (!truck || !truck->IsUnlocked() || truck->CurrentUpgradeLevel(m_upgradePart) > m_maxUpgradeForW2E) return false;
    if (!VorlaCore::IsInternetAvailable() || !Player::IsOnboardingComplete()) return false;
    const auto cooldown = Game::Player()->W2UpgradeCooldownTime();
    if (!cooldown) return true;
    // The cooldown is a moment in server time, not a duration; while it lies ahead, no film is
    // offered.
    if (*cooldown > Game::ServerTime()) return false;
    Player::StopCooldownNow();
    return true;
}

// --- The popup before it

void UIUpgradePopup::RefreshContent(const Value& payload) {
    VorlaPopupBase::RefreshContent(payload);
    m_ftueHand->SetActive(IsInFirstLesson());
    // Without the close button the player isn't invited to leave, which MayLeave would refuse
    // anyway until the upgrade is confirmed.
    m_closeButton->SetActive(!IsInFirstLesson());
}

void UIUpgradePopup::OnDataReceived(Data& data) {
    VorlaPopupBase::OnDataReceived(data);
    m_uiUpgrade = data.m_uiUpgrade;
    const Truck* truck = Previewed();
    if (!m_uiUpgrade || !truck) return;
    const UpgradePart part = m_uiUpgrade->m_upgradePart;
    const std::string key = TextKey(part, *truck);
    m_title->SetText(VorlaText::Localise(key));
    m_body->SetText(VorlaText::Localise(key + "_DESC"));
    ShowCost();
    m_truckCoinIcon->SetSprite(truck->CurrencyIcon());
    const bool isFilmOffered = m_uiUpgrade->WatchToEarnActive();
    m_watchAdToUpgradeButton->GetObject().SetActive(isFilmOffered);
    m_watchAdToUpgradeButton->SetInteractable(isFilmOffered);
    // The toggle would have no effect while a film is offered, since OnUpgradeClicked then opens
    // the popup regardless.
    m_dontShowToggle->GetObject().SetActive(!isFilmOffered);
    m_dontShowToggle->SetIsOn(m_uiUpgrade->DontShowUpgradePrompt());
}

void UIUpgradePopup::ShowCost() {
    if (m_uiUpgrade && Previewed())
        m_cost->SetText(std::to_string(Previewed()->GetCostOfNextUpgrade(m_uiUpgrade->m_upgradePart)));
}

void UIUpgradePopup::Confirm(Object* source) {
    // Set before the calls below, because in the first lesson MayLeave refuses to close the popup
    // until it is true.
    m_clickedFTUEConfirm = true;
    if (m_uiUpgrade) m_uiUpgrade->CheckCanAfford();
    VorlaPopupBase::Confirm(source);
}

bool UIUpgradePopup::MayLeave() const { return !IsInFirstLesson() || m_clickedFTUEConfirm; }

void UIUpgradePopup::Cancel(Object* source) {
    if (!MayLeave()) return;
    if (m_uiUpgrade) m_uiUpgrade->UpdateUI();
    VorlaPopupBase::Cancel(source);
}
void UIUpgradePopup::Close() {
    if (!MayLeave()) return;
    if (m_uiUpgrade) m_uiUpgrade->UpdateUI();
    VorlaPopupBase::Close();
}

// However a film ends, another one may follow.
void UIUpgradePopup::OnWillTransitionIn() {
    VorlaPopupBase::OnWillTransitionIn();
    if (VorlaAnalytics::Exists()) {  // prices may change from afar
        SubscribeToEvent(VorlaAnalytics::Get()->ABTestDataReceived, [this] { ShowCost(); });
    }
    if (!VorlaAds::Exists()) return;
    // Undoes the lock that OnWatchAdvertClicked puts on the button.
    const auto offerAgain = [this] { m_watchAdToUpgradeButton->SetInteractable(true); };
    SubscribeToEvent(VorlaAds::Get()->AdClosed, offerAgain);
    SubscribeToEvent(VorlaAds::Get()->ErrorOccured,
                     [offerAgain](VorlaAds::ShowAdResult, const VorlaAds::ErrorDescription&) { offerAgain(); });
}

void UIUpgradePopup::OnWatchAdvertClicked() {
    if (!VorlaCore::IsInternetAvailable()) return VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork);
    m_watchAdToUpgradeButton->SetInteractable(false);
    VorlaAds& ads = *VorlaAds::Get();
    // Drops the handler of an earlier click first; otherwise two clicks could leave two handlers
    // and one film would give two levels. Zero stands for no handler.
    ads.IncentivePerformed.Remove(std::exchange(m_onAdWatched, 0));
    m_onAdWatched = ads.IncentivePerformed.Add(this, [this](const std::string& reward, int) {
        // Removes itself on the first reward of whatever kind, so one click yields at most one
        // level.
        VorlaAds::Get()->IncentivePerformed.Remove(std::exchange(m_onAdWatched, 0));
        if (UpperCase(reward) != "UPGRADE") return;
        Close();
        if (m_uiUpgrade) m_uiUpgrade->OnUpgradeFromW2EConfirmed();
    });
    Game::AdsManager()->ShowAdIfRequired(AdsManager::ZoneType::Upgrade, true);
}

void UIUpgradePopup::OnToggleDontShowAgain(bool value) {
    if (m_uiUpgrade) m_uiUpgrade->SetDontShowUpgradePrompt(value);
}
