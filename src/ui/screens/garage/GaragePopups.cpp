/*
 * Tells of won stages and trucks, recommends a truck, and sells crowns. The unlock and signpost
 * popups get a stage or truck as payload in RefreshContent and keep it for their closing or
 * confirmation. After a won stage closes, a pending truck gets its own popup first, and only then
 * do the lesson, the review question and the highway news follow. A crown goes from OnImport
 * through the confirm popup to OnPrestige and on to OnPrestigeComplete, with the previewed truck
 * looked up anew at each step. Trucks are drawn by the shared RenderTextureArea, so each picture
 * must pair the target it draws to with that target's texture.
 */
#include "ui/screens/garage/GaragePopups.h"

#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/base/Text.h"
#include "engine/scene/World.h"
#include "engine/ui/UIImage.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/presentation/RenderTextureArea.h"
#include "game/progression/StageInfo.h"
#include "game/progression/UnlockCriterion.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/store/VorlaCurrency.h"
#include "platform/support/VorlaSupport.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"
#include "ui/screens/garage/Garage.h"

COMPONENT(UIUnlockPopup)
COMPONENT(UILevelUnlockPopup)
COMPONENT(UIVehicleSignpostPopup)
COMPONENT(UIPrestigeVehicle)
COMPONENT(UIPrestigePopup)

namespace {

using Target = RenderTextureArea::RenderTarget;

// What follows the news once it is read: a lesson, a question, or more news.
void GoOnAfterUnlock(const StageInfo* stage) {
    EventRouter& events = EventRouter::Global();
    const Save* save = SaveManager::Current();
    // The lesson depends on the save alone, so it also opens when no stage was passed in.
    if (save && save->m_onboardingStep == OnBoardingStep::Level1) {
        events.RouteEvent(VorlaUIEventCode::OpenOverlay, OverlayNames::FTUE);
    }
    // News of a truck alone ends here; the review and the highway belong to a stage.
    if (!stage) return;
    // Tied to the stage with index 4 exactly, so other stages never ask.
    if (stage->LevelIndex() == 4 && Game::Player()) Game::Player()->AskForReview();
    if (Game::HighwayManager() && Game::HighwayManager()->ShowUnlocked()) {
        events.RouteEvent(VorlaUIEventCode::OpenPopup, ValueList{PopupNames::HighwayUnlockPopup, Value(false)});
    }
}

}  // namespace

// --- A truck is won

void GiveEarnedTruck(Truck& truck) {
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup, ValueList{PopupNames::UnlockPopUp, Value(&truck)});
    truck.Unlock();
    // Must follow Unlock, because the reported name is built from the unlocked prestige level.
    ReportTruckUnlock(truck, false);
}

void ReportTruckUnlock(const Truck& truck, bool purchased) {
    using Location = Truck::TruckPurchaseLocation;
    auto* collector = AnalyticsCollector::Existing();
    if (!collector) return;
    collector->TruckUnlock(
        {.name = truck.NameForPrestigeLevel(truck.UnlockedPrestigeLevel()),
         .purchased = purchased,
         .purchaseLocation = EnumName(IsInTournament() ? Location::MPVehicleScreen : Location::VehicleScreen)});
}

void UIUnlockPopup::RefreshContent(const Value& payload) {
    VorlaScreenBase::RefreshContent(payload);
    // OnWillTransitionOut switched this object off, so it has to be active again before it can
    // play.
    m_popupAnim->GetObject().SetActive(true);
    m_popupAnim->Play("Show");  // anew: after the last truck it stands at its end
    // Without a payload the animation runs again over the content from before.
    if (payload.IsNone()) return;
    if (auto* stage = payload.AsObject<StageInfo>()) {
        m_unlockedStage = stage;
        // If no picture is found, the previous texture stays in place rather than an empty one.
        if (const auto picture = Sprite::Find(stage->LevelImageName())) m_image->SetTexture(picture->m_texture);
        m_bodyText->SetLocalisationParameter(stage->LocalisedName());
    } else if (auto* truck = payload.AsObject<Truck>()) {
        m_unlockedTruck = truck;
        if (RenderTextureArea* plinth = Game::RenderTextureArea()) {
            // The three empty strings stand where the signpost popup passes paint job, mascot and
            // hub, so no equipped look is named here.
            plinth->ShowVehicle(truck->Name(), truck->SelectedPrestigeLevel(), "", "", "", true, Target::Opponent);
            m_image->SetTexture(plinth->OpponentRenderTexture());
        }
        m_bodyText->SetLocalisationParameter(truck->LocalisedName());
    } else {
        VorlaLoggingController::LogError("UiUnlockPopup: Invalid Payload");
        m_bodyText->SetLocalisationParameter("");
    }
}

void UIUnlockPopup::OnWillTransitionIn() {
    PopupTexts::PlayOpening();
    VorlaScreenBase::OnWillTransitionIn();
}

void UIUnlockPopup::OnWillTransitionOut() {
    // A popup can be told to go out before it was ever open; then there is no sound to play and no
    // news to follow.
    if (WasEverOpen()) {
        PopupTexts::PlayClosing();
        GoOnAfterUnlock(m_unlockedStage.Get());
        RenderTextureArea* plinth = m_unlockedTruck && !m_unlockedStage ? Game::RenderTextureArea() : nullptr;
        if (plinth) plinth->TriggerTruckUnlockAnim(*m_unlockedTruck);
    }
    m_popupAnim->GetObject().SetActive(false);
    VorlaScreenBase::OnWillTransitionOut();
}

// --- A stage is won

void UILevelUnlockPopup::RefreshContent(const Value& payload) {
    VorlaScreenBase::RefreshContent(payload);
    m_panelAnim->GetObject().SetActive(true);
    m_panelAnim->Play("Show");
    // The checks come before anything is stored: with no payload or a wrong one, the former stage
    // and its texts stay.
    if (payload.IsNone()) return;
    auto* stage = payload.AsObject<StageInfo>();
    if (!stage) return VorlaLoggingController::LogError("UiUnlockPopup: Invalid Payload");
    m_unlockedStage = stage;
    m_image->SetSprite(Sprite::Find(stage->LevelImageName()));
    for (const auto& number : {m_levelNum1, m_levelNum2}) number->SetText(std::to_string(stage->LevelIndex()));
    m_levelNameText->SetText(stage->EnvironmentName());

    const bool isSpecial = stage->m_levelType != StageInfo::LevelType::Standard;
    // The type line and the two subtitles exclude each other: a special stage names its time of
    // day within the type line, so both subtitles go off.
    m_levelTypeObject->SetActive(isSpecial);
    m_nightLevelSubTitleObject->SetActive(!isSpecial && stage->IsNight());
    m_sunsetLevelSubTitleObject->SetActive(!isSpecial && stage->IsSunset());
    if (isSpecial) {
        // The key is made from the enum's name in capitals, so a new level type needs a text under
        // "UI_" plus that name.
        const std::string kind = VorlaText::Localise("UI_" + UpperCase(EnumName(stage->m_levelType)));
        const char* time = stage->IsNight() ? "UI_NIGHT" : stage->IsSunset() ? "UI_SUNSET" : nullptr;
        // At night this gives the word for night, a space and the kind; by day the kind stands
        // alone. Night wins if both times were reported.
        m_levelTypeText->SetText(time ? VorlaText::Localise(std::string(time)) + " " + kind : kind);
    }

    const std::string environment = EnumName(stage->m_environmentType);
    // Only the start of the name counts, so variants of one environment share a logo; whatever is
    // neither Tropical nor Snow gets the canyon logo.
    const auto& logo = environment.starts_with("Tropical") ? m_tropicalLogo
                       : environment.starts_with("Snow")   ? m_arcticLogo
                                                           : m_canyonLogo;
    for (const Ref<UIImage>& image : m_logos) image->SetSprite(logo);
    // By day there is no time of day to add, so the overlay is hidden, though its sprite is still
    // set below.
    SetShown(m_logoSubtitle, stage->IsNight() || stage->IsSunset());
    m_logoSubtitle->SetSprite(Sprite::Find(stage->LevelIconName()));
}

void UILevelUnlockPopup::OnWillTransitionIn() {
    PopupTexts::PlayOpening();
    VorlaScreenBase::OnWillTransitionIn();
}

void UILevelUnlockPopup::OnWillTransitionOut() {
    if (WasEverOpen()) {
        PopupTexts::PlayClosing();
        // A routine, because GoOn may have to wait many frames for the truck's popup while this
        // one is already leaving.
        StartRoutine(GoOn());
    }
    m_panelAnim->GetObject().SetActive(false);
    VorlaScreenBase::OnWillTransitionOut();
}

// One joy after the other. The truck is ready for the stage that has just opened: hop in!
Routine UILevelUnlockPopup::GoOn() {
    // Without a library or a pending truck the whole block is skipped and GoOnAfterUnlock runs at
    // once. With a truck, the routine checks each frame until the unlock popup has closed, so that
    // its ceremony is over before the review question or the highway news come up. A player must
    // exist whenever a truck is pending, since it is used untested.
    Truck* won = Game::TruckLibrary() ? Game::TruckLibrary()->GetPendingTruckUnlock() : nullptr;
    if (won) {
        GiveEarnedTruck(*won);
        Game::Player()->SetLastValidSelectedTruck(won);
        Game::Player()->LoadTruck(won->Name(), true);
        VorlaScreenManager::RefreshTopBar();
        while (Game::ScreenManager()->IsPopupOpen(PopupNames::UnlockPopUp)) co_await NextFrame();
    }
    GoOnAfterUnlock(m_unlockedStage.Get());
}

// --- A truck would help

void UIVehicleSignpostPopup::RefreshContent(const Value& payload) {
    VorlaScreenBase::RefreshContent(payload);
    if (payload.IsNone()) return;
    auto* truck = payload.AsObject<Truck>();
    if (!truck) return VorlaLoggingController::LogError("UIVehicleSignpostPopup: Invalid Payload");
    m_truck = truck;
    if (RenderTextureArea* plinth = Game::RenderTextureArea()) {
        // Shown with the looks it has equipped. The target and the texture read below must name
        // the same one, here the opponent's, or the image would show another truck.
        plinth->ShowVehicle(truck->Name(), truck->SelectedPrestigeLevel(), truck->EquippedPaintJobID(),
                            truck->EquippedMascotID(), truck->EquippedHubID(), true, Target::Opponent);
        m_image->SetTexture(plinth->OpponentRenderTexture());
    }
    // A truck may have no criterion; its text is then emptied, so that none is left over from the
    // last truck.
    const UnlockCriterion* goal = truck->FirstUnlockCriterion();
    m_nameText->SetText(truck->LocalisedName());
    m_unlockText->SetText(goal ? goal->ToString() : "");
    m_detailsText->SetText(truck->DescriptionText());
}

void UIVehicleSignpostPopup::Confirm(Object* source) {
    // Sends the truck kept by RefreshContent; a payload that was refused leaves the earlier one in
    // place.
    EventRouter::Global().RouteEvent(UIEventCode::SelectVehicle, Value(m_truck.Get()));
    VorlaScreenBase::Confirm(source);
}
void UIVehicleSignpostPopup::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    PopupTexts::PlayOpening();
}
void UIVehicleSignpostPopup::OnWillTransitionOut() {
    VorlaScreenBase::OnWillTransitionOut();
    if (WasEverOpen()) PopupTexts::PlayClosing();
}

// --- Crowns

void UIPrestigeVehicle::Setup(Truck& truck) {
    static constexpr const char* k_caps[] = {"10", "12", "14"};
    // This must come before k_caps is indexed. The array has an entry for levels 0, 1 and 2, so
    // raising k_numPrestiges above 2 needs more caps as well.
    if (m_level < 0 || m_level > Truck::k_numPrestiges) {
        return VorlaLoggingController::LogError("Incorrect prestige level set in popup!");
    }
    const int unlocked = truck.UnlockedPrestigeLevel(), cost = Truck::CostForPrestigeLevel(m_level);
    m_name->SetText(UpperCase(truck.LocalisedNameForPrestigeLevel(m_level)));
    m_nitroNumber->SetText("x" + std::to_string(m_level));
    m_upgradeCap->SetText(k_caps[m_level]);
    m_button->SetInteractable(true);
    // The body text names the truck one level down, the one to be traded in; level 0 has none
    // below it, so its text is left alone.
    if (m_level > 0) {
        m_bodyText->SetText(VorlaText::Localise(LocalisationKeys::POPUP_PRESTIGE_BODY,
                                                UpperCase(truck.LocalisedNameForPrestigeLevel(m_level - 1))));
    }
    // Not every card has a price label, hence the test.
    if (m_cost) m_cost->SetText(std::to_string(cost));
    const bool canPay = Game::Currency()->GetBalance(Currency::k_prestige) >= cost;
    // Levels already reached show how far they are; those above show whether they can be bought.
    if (m_level <= unlocked) {
        ShowProgress(truck);
    } else {
        // Only the next level up can be ready. With nothing unlocked and all upgrades bought,
        // level 1 passes (0 == 1 - 1) while level 2 does not (0 != 2 - 1).
        const bool isReady = truck.IsAtMaxUpgrades() && unlocked == m_level - 1;
        m_button->SetInteractable(isReady && canPay);
        m_animator->Play(isReady && (m_level == 1 || canPay) ? "Ready" : "Locked");
    }

    RenderTextureArea& plinth = *Game::RenderTextureArea();
    // Each level has a target of its own, because the cards stand side by side and would overwrite
    // one another's truck on a shared one. The texture chosen below follows the same order.
    const Target target = m_level == 0 ? Target::Player : m_level == 1 ? Target::Opponent : Target::Prestige;
    m_truckImage->SetTexture(m_level == 0   ? plinth.PlayerRenderTexture()
                             : m_level == 1 ? plinth.OpponentRenderTexture()
                                            : plinth.PrestigeRenderTexture());
    plinth.ShowVehicle(truck.Name(), m_level, truck.EquippedPaintJobID(), truck.EquippedMascotID(),
                       truck.EquippedHubID(), true, target);
}

void UIPrestigeVehicle::ShowProgress(const Truck& truck) {
    // A level below the unlocked one must have been finished to get past it, so only the current
    // level can still show a bar.
    if (m_level < truck.UnlockedPrestigeLevel() || truck.IsAtMaxUpgrades()) return m_animator->Play("Complete");
    m_animator->Play("Level");
    const int total = truck.TotalUpgradeLevel(), most = truck.MaxTotalUpgradeLevel();
    m_upgradeRatio->SetText(std::to_string(total) + " / " + std::to_string(most));
    // With 12 of 30 upgrades the bar is filled to 0.4. The casts keep the division from cutting to
    // 0, and the max keeps a truck without upgrades from dividing by zero.
    m_upgradeBar->SetFillAmount(static_cast<float>(total) / static_cast<float>(std::max(most, 1)));
}

void UIPrestigePopup::SetUpVehicles() {
    Truck* truck = Game::Player() ? Game::Player()->LastPreviewedTruck() : nullptr;
    if (!truck) return;
    for (const Ref<UIPrestigeVehicle>& vehicle : m_prestigeVehicles) vehicle->Setup(*truck);
}

void UIPrestigePopup::RefreshContent(const Value& payload) {
    VorlaPopupBase::RefreshContent(payload);
    const Truck* truck = Game::Player() ? Game::Player()->LastPreviewedTruck() : nullptr;
    // Without a previewed truck the balance and the cards keep what they showed before.
    if (!truck) return;
    m_currency->SetText(std::to_string(Game::Currency()->GetBalance(Currency::k_prestige)));
    if (m_bodyText) {  // its record has no words
        m_bodyText->GetObject().SetActive(true);
        m_bodyText->SetText(VorlaText::Localise(LocalisationKeys::POPUP_PRESTIGE_BODY, truck->LocalisedName()));
    }
    SetUpVehicles();
}

void UIPrestigePopup::OnWillTransitionIn() {
    VorlaPopupBase::OnWillTransitionIn();
    if (!VorlaCurrency::Exists()) return;
    SubscribeToEvent(VorlaCurrency::Get()->CurrencyBalanceChanged,
                     [this](const std::string& name, int32_t balance, int32_t) {
                         // Other currencies change neither a price nor a button here.
                         if (name != Currency::k_prestige) return;
                         // What can be paid for has changed, so the cards set their buttons and
                         // animations again.
                         SetUpVehicles();
                         m_currency->SetText(std::to_string(balance));
                     });
}

void UIPrestigePopup::OnHelp() { VorlaSupport::ShowFAQQuestion("517"); }

void UIPrestigePopup::OnImport() {
    const Truck& truck = *Game::Player()->LastPreviewedTruck();
    // The answer may come after this popup has gone, so both callbacks test self before they use
    // it.
    const Ref<UIPrestigePopup> self(this);
    UIConfirmPopupData data(LocalisationKeys::POPUP_CONFIRMATION_QUESTION,
                            VorlaText::Localise(LocalisationKeys::POPUP_PRESTIGE_CONFIRMATION_BODY,
                                                truck.LocalisedName(), std::to_string(truck.NextPrestigeCost())),
                            [self] {
                                if (!self) return;
                                // The purchase is a routine of this popup, started only once the
                                // player has confirmed.
                                self->StartRoutine(self->OnPrestige([self](bool success) {
                                    if (self) self->OnPrestigeComplete(success);
                                }));
                            });
    data.m_isOnPurpose = true;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

// The callback is taken by value, so the coroutine keeps its own copy across the wait.
Routine UIPrestigePopup::OnPrestige(std::function<void(bool success)> onComplete) {
    Truck& truck = *Game::Player()->LastPreviewedTruck();
    const int next = truck.UnlockedPrestigeLevel() + 1;
    const Currency::Amount cost(Currency::k_prestige, truck.NextPrestigeCost());
    // Read before the purchase, because give resets this balance and the analytics report still
    // needs the amount.
    m_coinsCollected = Game::Currency()->GetBalance(truck.CurrencyName());
    // Handed to Buy to deliver the goods: the crown, then the truck's emptied currency, then the
    // save, last so that it holds both changes. It refers to locals of this routine and must not
    // be called after the routine has ended.
    const auto give = [&] {
        Game::TruckLibrary()->PerformPrestigeUpgrade(truck.Type(), next);
        Game::Currency()->ResetBalance(truck.CurrencyName());  // it starts again
        VorlaSaveManager::SaveLocal();
    };
    // The order protects the player's money: a truck already at the highest level has next one
    // above k_numPrestiges and stops before Buy, and so does one with upgrades missing.
    const bool isDone =
        next <= Truck::k_numPrestiges && truck.IsAtMaxUpgrades() &&
        Game::Currency()->Buy(cost, Currency::PurchaseType::Prestige, EnumName(truck.Type()) + " Prestiged", give);
    co_await NextFrame();
    onComplete(isDone);
}

void UIPrestigePopup::OnPrestigeComplete(bool success) {
    UILoadingOverlay::Hide();
    if (!success) {
        return ShowMessage({LocalisationKeys::CONNECTION_ERROR_TITLE, LocalisationKeys::CONNECTION_TO_SERVER_FAILED});
    }
    EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::Prestige);
    const Truck& truck = *Game::Player()->LastPreviewedTruck();
    // The crown has been given by now, so this is the new level: 1 after the first crown, and the
    // cost below is the one of that level.
    const int level = truck.UnlockedPrestigeLevel();
    if (auto* collector = AnalyticsCollector::Existing()) {
        collector->TruckUnlock({.name = truck.NameForPrestigeLevel(level),
                                .prestiged = true,
                                .premiumSpent = Truck::CostForPrestigeLevel(level),
                                .purchaseLocation = EnumName(Truck::TruckPurchaseLocation::PrestigePopup),
                                .numberPrestiges = level,
                                .currencyCollected = m_coinsCollected});
    }
    // Copied before Close, so the call below doesn't depend on m_data still being there. It runs
    // last, so whoever opened the popup refreshes after it was told to close.
    const auto done = m_data ? m_data->OnPrestigeComplete : std::function<void()>();
    Close();
    if (done) done();
}
