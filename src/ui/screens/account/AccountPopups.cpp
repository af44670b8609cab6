/*
 * Runs the popups around a player's account: typing a code before deletion, giving an age range,
 * linking a social account and choosing between two saves. They collect a choice and hand the work
 * to managers or to an action in their data. Linking goes round in a loop: Link shows the overlay
 * and starts the association, an event hides it again, and a failure can offer a retry that calls
 * Link once more. The conflict popup fills one column for each save and pauses the game while it
 * is open.
 */
#include "ui/screens/account/AccountPopups.h"

#include <array>

#include "engine/base/Random.h"
#include "engine/base/TextForms.h"
#include "engine/ui/UIControls.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "platform/backend/LoginManager.h"
#include "platform/core/AppSettings.h"
#include "platform/core/VorlaCore.h"
#include "platform/social/VorlaSocial.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

COMPONENT(UIAccountDeletionCodePopup)
COMPONENT(UIAccountDeletionConfirmPopup)
COMPONENT(UIAgeGatePopup)
COMPONENT(UIFacebookPopup)
COMPONENT(UIConflictPopup)

// --- Deleting the account

void UIAccountDeletionCodePopup::OnWillTransitionIn() {
    VorlaPopupBase::OnWillTransitionIn();
    // Drawn anew at each opening. The range starts at 100000, so the code has six digits and no
    // leading zero to lose as text.
    m_generatedNumber = std::to_string(TheRandom().Int(100000, 999999));
    m_generatedCodeText->SetText(m_generatedNumber);
    m_inputText->SetText("");
    if (m_data && m_data->m_closeIfNoConnection && VorlaBackend::Exists())
        SubscribeToEvent(VorlaBackend::Get()->ConnectionStateChanged, [this](bool) { Close(); });
}

void UIAccountDeletionCodePopup::Confirm(Object* source) {
    // Compared as text, so a blank or an extra digit fails too. A wrong code leaves the popup open
    // for another try.
    if (m_inputText->GetText() != m_generatedNumber) return;
    // Read before the base's Confirm, so that the action afterwards doesn't depend on m_data still
    // being set.
    const auto data = m_data;
    VorlaPopupBase::Confirm(source);
    if (data && data->ConfirmAction) data->ConfirmAction();
}

void UIAccountDeletionConfirmPopup::OnDeleteURLPressed() {
    VorlaCore::ShowWebPage(AppSettings::Get().m_accountDeletionPage);
}

// --- How old the player is

void UIAgeGatePopup::OnStart() {
    UIConfirmPopup::OnStart();
    AnalyticsCollector::Get()->AgeGateStart();
    if (const Save* save = SaveManager::Current()) VorlaCore::Log("Ads Consent " + EnumName(save->m_gdprConsent));
}

void UIAgeGatePopup::OnAgeRangeClicked(int level) {
    constexpr int k_mayBeAsked = 2, k_grownUp = 3;
    constexpr std::array k_ranges{"0-12", "13-15", "16-17", "18+"};
    // Levels outside 1 to 3 are logged as the youngest range. Level 2 logs "16-17", marks the
    // player as under age and still requests tracking; level 7 logs "0-12", marks under age and
    // requests nothing.
    const bool isKnown = level > 0 && level <= k_grownUp;
    VorlaCore::Log(std::string("[Age Gate] Age Range: ") + k_ranges[isKnown ? level : 0]);
    Game::HighwayManager()->SetIsUnderAge(level != k_grownUp);
    if (level == k_mayBeAsked || level == k_grownUp) Game::Get()->RequestAdTracking();
    // Sends the level as it came, even one that the log line has put into the first range.
    AnalyticsCollector::Get()->AgeGateComplete(std::to_string(level));
    Close();
}

// --- Linking accounts

void UIFacebookPopup::OnWillTransitionIn() {
    UIConfirmPopup::OnWillTransitionIn();
    Brakkon2LoginManager* login = Game::LoginManager();
    if (!login) return;
    SubscribeToEvent(login->AssociateSuccess, [this](ESocialProvider, const Value&) {
        UILoadingOverlay::Hide();
        // Names the base on purpose: this class's own Confirm would start linking again instead of
        // finishing.
        UIConfirmPopup::Confirm(nullptr);
    });
    SubscribeToEvent(login->AssociateFail,
                     [this, login](ESocialProvider provider, VorlaBackend::AssociationError error) {
                         UILoadingOverlay::Hide();
                         const bool isKnown = error == VorlaBackend::AssociationError::SameAccount ||
                                              error == VorlaBackend::AssociationError::AlreadyAssociated;
                         // A retry is left out only if the error is one of these two and Facebook
                         // is already linked.
                         if (!isKnown || !login->IsAssociated(ESocialProvider::k_eFacebook)) OfferRetry(provider);
                     });
    SubscribeToEvent(VorlaSocial::Get()->NetworkLogInFail, [this](ESocialProvider provider) {
        // The log-in with the network can fail as well as the association, so the overlay that
        // Link put up must come off here too.
        UILoadingOverlay::Hide();
        OfferRetry(provider);
    });
}

void UIFacebookPopup::Confirm(Object*) { Link(ESocialProvider::k_eFacebook); }
void UIFacebookPopup::OnAppleClicked() { Link(ESocialProvider::k_eApple); }

void UIFacebookPopup::Link(ESocialProvider provider) {
    constexpr float k_loginTimeout = 10;  // s
    // May run much later, when the popup is closed or gone; the Ref and IsOpen() make it do
    // nothing then.
    const auto again = [self = Ref<UIFacebookPopup>(this), provider] {
        if (self && self->IsOpen()) self->Link(provider);
    };
    // Returns before the overlay is shown, since no event would follow to hide it.
    if (!Game::CheckConnection(true, k_loginTimeout, again, {}) || !Game::LoginManager()) return;
    // Shown before the call, so that an answer arriving during Associate still finds it up and
    // hides it.
    UILoadingOverlay::Show();
    Game::LoginManager()->Associate(provider, "");
}

void UIFacebookPopup::OfferRetry(ESocialProvider provider) {
    UIConfirmPopupData data(LocalisationKeys::POPUP_SORRY, LocalisationKeys::CONNECTION_TO_SERVER_FAILED,
                            [self = Ref<UIFacebookPopup>(this), provider] {
                                // This popup links to two providers only, so whatever isn't Apple
                                // is tried again as Facebook.
                                const bool isApple = provider == ESocialProvider::k_eApple;
                                if (self && self->IsOpen())
                                    self->Link(isApple ? provider : ESocialProvider::k_eFacebook);
                            });
    data.m_confirmButtonText = LocalisationKeys::BUTTON_RETRY;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

// --- Two saves

namespace {

// With those that are open from the start, of which a save says nothing.
int CountLevels(const Save& save) {
    int count = save.CountNumLevelsUnlocked();
    // Without the library the stages can't be walked, so the save's own count has to do.
    if (!Game::SetLibrary()) return count;
    for (const auto& stage : Game::SetLibrary()->Stages()) {
        const auto known = save.m_stageData.find(stage->m_id);
        const bool isCounted = known != save.m_stageData.end() && known->second && known->second->m_isUnlocked;
        // Adds one for a stage that the save doesn't hold as unlocked but that costs nothing or
        // has no criteria. A free stage missing from the save adds 1; one already unlocked there
        // adds 0, so it isn't counted twice.
        count += !isCounted && (stage->m_cost == 0 || stage->m_unlockCriteria.empty());
    }
    return count;
}

int64_t CountCoins(const Save& save) {  // of all trucks
    int64_t count = 0;
    // Balances are kept under several names with the same ending; 300 and 450 under two such names
    // give 750.
    for (const auto& [name, balance] : save.m_currencyBalances)
        count += name.ends_with(Currency::k_coins) ? balance : 0;
    return count;
}

// "12-24 09:21": in no language's own order, so that nobody takes the month for the day.
std::string AsDayAndTime(DateTime time) {
    const std::string iso = FormatIsoDate(time);
    // In the ISO form, characters 5 to 9 are month and day, and 11 to 15 hour and minute. A text
    // shorter than 11 characters would make substr throw.
    return iso.substr(5, 5) + " " + iso.substr(11, 5);
}

}  // namespace

void UIConflictPopup::OnDataReceived(UIConflictPopupData& data) {
    VorlaPopupBase::OnDataReceived(data);
    // Fills one column. The order of the texts is fixed: metres, levels, trucks, coins, gems, last
    // played.
    const auto show = [](const VorlaSaveRoot* record, DateTime lastPlayed, const std::array<VorlaText*, 6>& texts) {
        const auto* save = static_cast<const Save*>(record);
        // Emptied first, so that a missing save leaves a blank column and not the words from
        // before.
        for (VorlaText* text : texts) text->SetText("");
        if (!save) return;
        const auto gems = save->m_currencyBalances.find(std::string(Currency::k_premium));
        // A save without an entry for gems counts as 0.
        const std::array<int64_t, 5> counts{save->m_metresTravelled, CountLevels(*save), save->CountNumTrucksUnlocked(),
                                            CountCoins(*save),
                                            gems == save->m_currencyBalances.end() ? 0 : gems->second};
        // The five counts go into the first five texts; the sixth is left for the time below.
        for (size_t i = 0; i < counts.size(); ++i) texts[i]->SetText(std::to_string(counts[i]));
        texts.back()->SetText(lastPlayed.IsSet() ? AsDayAndTime(lastPlayed) : "?");
    };
    show(data.LocalSave.get(), data.LocalTime,
         {m_localMetresTravelledText.Get(), m_localLevelsUnlockedText.Get(), m_localVehiclesOwnedText.Get(),
          m_localCoinsText.Get(), m_localGemsText.Get(), m_localLastPlayedText.Get()});
    show(data.CloudSave.get(), data.CloudTime,
         {m_cloudMetresTravelledText.Get(), m_cloudLevelsUnlockedText.Get(), m_cloudVehiclesOwnedText.Get(),
          m_cloudCoinsText.Get(), m_cloudGemsText.Get(), m_cloudLastPlayedText.Get()});
}

void UIConflictPopup::OnHasTransitionedIn() {
    Game::Pause();
    VorlaPopupBase::OnHasTransitionedIn();
}

void UIConflictPopup::OnHasTransitionedOut() {
    // The pause is taken only once the popup has come in, so one that never opened must not lift a
    // pause it didn't take.
    if (WasEverOpen()) Game::Unpause();
    VorlaPopupBase::OnHasTransitionedOut();
}

void UIConflictPopup::OnUseCloud() {
    VorlaSaveManager::ResolveConflict(ConflictResolution::TakeServer);
    // The server's save brings other balances, which the top bar has to show; keeping the local
    // one changes nothing there.
    VorlaScreenManager::RefreshTopBar();
    Close();
}

void UIConflictPopup::OnUseLocal() {
    VorlaSaveManager::ResolveConflict(ConflictResolution::TakeLocal);
    Close();
}
