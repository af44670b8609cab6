/*
 * Runs the garage screen: a scrolling list of trucks, the chosen one on the plinth, and panels
 * that depend on whether it is locked, resting or ready. Choices go through Select, which moves
 * the previewed truck and, if it is unlocked, the selected one too; SetVehicle then puts it on the
 * plinth and ShowCorrectPanel redraws the rest. Changed looks belong to the previewed truck, so
 * they are sent off before another takes its place. Racing and the level tab wait for that, other
 * ways out do not. The turntable at the end passes drags to the screen and lets the truck swing on
 * afterwards.
 */
#include "ui/screens/garage/UIVehicleSelectScreen.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UILayout.h"
#include "engine/ui/UISystem.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/presentation/RenderTextureArea.h"
#include "game/progression/StageInfo.h"
#include "game/progression/UnlockCriterion.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/shell/StageLoading.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/support/VorlaSupport.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"
#include "ui/screens/garage/Garage.h"
#include "ui/screens/garage/GaragePopups.h"
#include "ui/screens/menu/CurrencyOverlays.h"
#include "ui/screens/tournament/UIMultiplayerCooldownPanel.h"

COMPONENT(UIVehicleSelectScreen)
COMPONENT(UITurntable)

namespace {

constexpr Colour k_restingGround{142 / 255.0f, 142 / 255.0f, 142 / 255.0f, 1};

// The truck to race with. Previewed() may differ from it, since a locked truck can be looked at
// but does not become the selection in Select.
Truck* Selected() { return Game::Player() ? Game::Player()->LastValidSelectedTruck() : nullptr; }
RenderTextureArea* Plinth() { return Game::RenderTextureArea(); }
int EntryCount() { return Game::TruckLibrary() ? Game::TruckLibrary()->NumberTrucksAvailable() : 0; }

}  // namespace

// --- Opening and closing

void UIVehicleSelectScreen::RefreshContent(const Value& payload) {
    Player* player = Game::Player();
    if (player && Game::TruckLibrary() && Plinth()) {
        // Picks out a truck that was earned but not yet handed over, so that the screen opens on
        // it. OnWillTransitionIn does the handing over.
        m_pendingTruckUnlock = Game::TruckLibrary()->GetPendingTruckUnlock();
        if (m_pendingTruckUnlock) player->SetLastValidSelectedTruck(m_pendingTruckUnlock.Get());
        m_backgroundImage->SetTexture(Plinth()->BackgroundRenderTexture());
        FitTruckPicture();
        if (Truck* truck = Selected()) {
            player->SetLastPreviewedTruck(truck);
            SetVehicle(*truck);
        } else if (Truck* previewed = Previewed()) {
            // Without a valid selection, the truck looked at last takes the plinth.
            SetVehicle(*previewed);
        }
        Truck* wished = payload.AsObject<Truck>();
        // A truck in the payload outranks the previewed one; Select then moves the plinth on to
        // it.
        const int index = GetIndex(wished ? wished : Previewed());
        m_vehicleScrollRect->SetItemCount(EntryCount());
        // Select skips most of its work if this entry is already the previewed one, so the updates
        // below are made here in any case.
        Select(index, nullptr);
        m_vehicleScrollRect->RefreshContent();
        m_vehicleScrollRect->SetSelectedIndex(index);
        m_vehicleScrollRect->Snap(static_cast<float>(index));
        UpdateAdButton();
        UpdateLockedPanel(nullptr);
        UpdateMultipliers();
        SetW2EUpgradeUI();
    }
    // Runs even when the player, the library or the plinth isn't there yet and nothing above was
    // done.
    VorlaScreenBase::RefreshContent(payload);
}

void UIVehicleSelectScreen::OnWillTransitionIn() {
    if (Game::AdsManager()) SubscribeToEvent(Game::AdsManager()->W2ERewardChanged, [this](int) { UpdateAdButton(); });
    if (VorlaBackend::Exists()) {
        SubscribeToEvent(VorlaBackend::Get()->ConnectionStateChanged, [this](bool) { UpdateAdButton(); });
    }
    m_adButtonTimer = StartRoutine(UpdateAdButtonEverySecond());

    // Emptied as it is read, so that the truck is given once, however often the screen opens. List
    // and panel were drawn before the gift and are therefore drawn again.
    if (Truck* won = std::exchange(m_pendingTruckUnlock, nullptr).Get()) {
        GiveEarnedTruck(*won);
        SetVehicle(*won);
        m_vehicleScrollRect->RefreshContent();
    }
    SwitchTab(Category::None);
    if (Looks() && Previewed()) Looks()->SelectEquippedItems();
    if (const Player* player = Game::Player()) {
        // A stage waiting to be loaded outranks the selected one; with neither, the background is
        // the tropical one.
        const StageInfo* stage = player->StageToLoad() ? player->StageToLoad() : player->SelectedStage();
        if (Plinth()) Plinth()->ShowBackground(EnumName(stage ? stage->m_environmentType : EnvironmentType::Tropical));
    }

    if (VorlaAnalytics::Exists()) {  // prices may change from afar
        SubscribeToEvent(VorlaAnalytics::Get()->ABTestDataReceived, [this] { ShowCorrectPanel(); });
    }
    SubscribeToEvent(UIEventCode::SelectVehicle,
                     [this](const EnumValue&, const Value& truck) { SelectEntry(GetIndex(truck.AsObject<Truck>())); });
    SubscribeToEvent(UIEventCode::TopBar_SwitchTabClicked, [this] { OnTopBarTab(); });
    SubscribeToEvent(std::string(UIUpgrade::k_upgradeComplete), [this] { OnUpgradeComplete(); });
    SubscribeToEvent(GameEventCode::Truck_Unlocked, [this](const EnumValue&, const Value& truck) {
        // Selected before the refresh, because RefreshContent puts the selected truck on the
        // plinth.
        Game::Player()->SetLastValidSelectedTruck(truck.AsObject<Truck>());
        RefreshContent({});
    });
    VorlaScreenBase::OnWillTransitionIn();
}

void UIVehicleSelectScreen::OnWillTransitionOut() {
    // The routine has no end of its own, so it must be stopped here. The handle is cleared with
    // it, so a second call has no old handle to stop.
    StopRoutine(std::exchange(m_adButtonTimer, 0));
    Route(VorlaUIEventCode::CloseOverlay, OverlayNames::FTUE_TryUpgradeSpeed);
    Route(VorlaUIEventCode::CloseOverlay, OverlayNames::FTUE_TryUpgrading);
    if (Plinth()) Plinth()->Hide();  // also when it is made ahead of time, which readies the truck
    // A screen that was just made ahead of time holds no choice of the player's.
    if (WasEverOpen()) KeepChosenLooks();
    VorlaScreenBase::OnWillTransitionOut();
}

void UIVehicleSelectScreen::OnHasTransitionedOut() {
    VorlaScreenBase::OnHasTransitionedOut();
    // Looks that were merely tried on come off once the screen is out of sight.
    // OnWillTransitionOut has by then sent off those to be kept.
    if (Looks()) Looks()->RemoveSelectedItems();
}

void UIVehicleSelectScreen::OnOverlaysRefreshed() {
    VorlaScreenBase::OnOverlaysRefreshed();
    OpenOverlay(IsInTournament() ? OverlayNames::TopBarBack : OverlayNames::TopBar3, false);
    StartLesson();  // not before: overlays that a screen doesn't ask for are closed as it opens
}

void UIVehicleSelectScreen::StartLesson() {
    const Save* save = SaveManager::Current();
    Truck* truck = Previewed();  // it may have been won just now, and have no coins yet
    if (!save || !truck || !truck->IsUnlocked()) return;
    if (save->m_onboardingStep == OnBoardingStep::Upgrade) {
        // Comes before the overlay opens: UIUpgrade::Upgrade ends this lesson just when the level
        // is paid without gems.
        truck->EnsureSufficientFundsForFirstUpgrade();
        OpenOverlay(OverlayNames::FTUE_TryUpgradeSpeed, false);
        if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->FtueUpgrade(true);
    } else if (Player::IsOnboardingComplete() && !save->m_hasSeenCustomisationFtue &&
               Game::Currency()->GetBalance(Currency::k_workshop) > 0 && !Game::ScreenManager()->IsAnyPopupOpen()) {
        OpenOverlay(OverlayNames::FTUE_Customisation, false);  // the first nuts: there is something to buy with them
    }
}

void UIVehicleSelectScreen::ChangedLanguage(std::string) {
    m_vehicleScrollRect->RefreshContent();
    // A closed screen can wait, as RefreshContent draws the panel when it opens.
    if (IsOpen()) ShowCorrectPanel();
}

// --- Choosing

int UIVehicleSelectScreen::GetIndex(const Truck* truck) {
    // The list has one entry for each unlocked prestige level, counted from zero, of each
    // available truck. If truck A has levels 0 to 2 and truck B just 0, A fills entries 0 to 2 and
    // B entry 3; A at prestige 1 gives -1 + 1 + 1 = 1. Null or an unlisted truck gives the last
    // entry, here 3, and an empty list gives 0.
    int index = -1;
    if (!Game::TruckLibrary()) return 0;
    for (const Ref<Truck>& other : Game::TruckLibrary()->Trucks()) {
        if (!other->IsAvailableInCurrentGameState()) continue;
        if (other.Get() == truck) return std::max(index + truck->SelectedPrestigeLevel() + 1, 0);
        index += other->UnlockedPrestigeLevel() + 1;
    }
    return std::max(index, 0);
}

void UIVehicleSelectScreen::SetVehicleButtonHighlight() {
    m_vehicleScrollRect->SetSelectedIndex(GetIndex(Previewed()));
}

void UIVehicleSelectScreen::SelectEntry(int index) {
    m_vehicleScrollRect->SetSelectedIndex(index);
    m_vehicleScrollRect->AutoScroll(static_cast<float>(index));
    Select(index, nullptr);
}

void UIVehicleSelectScreen::Select(int index, Object* source) {
    // Turns a list entry back into a truck and its prestige level, the reverse of GetIndex. An
    // index outside the list is ignored.
    int prestige = 0;
    Truck* truck = Game::TruckLibrary() && index >= 0 && index < EntryCount()
                       ? Game::TruckLibrary()->GetAvailableTruckByIndex(index, prestige)
                       : nullptr;
    if (!truck || !Plinth()) return;
    // Another prestige level of the same truck counts as another choice, as it has an entry of its
    // own.
    if (truck != Previewed() || prestige != truck->SelectedPrestigeLevel()) {
        // Sent while the old truck is still the previewed one. The code below does not wait for
        // the answer; the loading overlay covers the screen until it comes.
        if (Looks()->HasUnsentCustomisationChanges()) {
            UILoadingOverlay::Show();
            Looks()->SendCustomisationChanges([] { UILoadingOverlay::Hide(); });
        }
        Route(VorlaUIEventCode::CloseOverlay, OverlayNames::FTUE_TryUpgrading);  // it spoke of the other truck
        // Has to precede SetVehicle, which reads the prestige level from the truck.
        truck->SetSelectedPrestigeLevel(prestige);
        Game::Player()->SetLastPreviewedTruck(truck);
        // A locked truck is just looked at, and the last unlocked choice remains the one to race
        // with.
        if (truck->IsUnlocked()) Game::Player()->SetLastValidSelectedTruck(truck);
        SetVehicle(*truck);
        Looks()->SelectEquippedItems();
        SwitchTab(Category::None);
        UpdateLockedPanel(nullptr);
        UpdateMultipliers();
        SetW2EUpgradeUI();
        m_vehicleScrollRect->SetSelectedIndex(index);
        m_vehicleScrollRect->AutoScroll(static_cast<float>(index));  // so that its neighbours can be reached, too
        Route(UICurrencyOverlay::Events::ChangeTruckCurrency);
        Route(FeedbackEventCode::VehicleSelect);
    }
    VorlaScreenBase::Select(index, source);
}

void UIVehicleSelectScreen::Next(Object*) {
    // Wraps round: with 6 entries, entry 5 is followed by 0. The test for an empty list also keeps
    // the remainder from dividing by zero.
    if (EntryCount() > 0) SelectEntry((GetIndex(Previewed()) + 1) % EntryCount());
}
void UIVehicleSelectScreen::Prev(Object*) {
    // Adding the count keeps the sum from going negative: with 6 entries, entry 0 gives (0 + 6 -
    // 1) % 6 = 5.
    if (EntryCount() > 0) SelectEntry((GetIndex(Previewed()) + EntryCount() - 1) % EntryCount());
}

void UIVehicleSelectScreen::SetVehicle(const Truck& truck) {
    // Needs a plinth; the callers here have found one before they get this far.
    RenderTextureArea& plinth = *Plinth();
    plinth.SetCallback([&plinth] { plinth.SetCallback({}); });
    plinth.ShowVehicle(truck.Name(), truck.SelectedPrestigeLevel(), truck.EquippedPaintJobID(),
                       truck.EquippedMascotID(), truck.EquippedHubID(), false, RenderTextureArea::RenderTarget::Player);
    ShowCorrectPanel();
}

void UIVehicleSelectScreen::ShowCorrectPanel() {
    const Truck* truck = Previewed();
    if (!truck) return;
    const bool isLocked = !truck->IsUnlocked();
    // Locked outranks resting, so at most one of the two flags is set and the panels below don't
    // compete.
    const bool isResting = !isLocked && UIMultiplayerCooldownPanel::IsResting(*truck);
    if (auto* details = m_detailsPanelCanvasGroup->Find<class CanvasGroup>()) {
        // The details are made transparent, not inactive, so input has to be turned off as well or
        // an unseen panel would still catch taps.
        details->SetAlpha(isLocked || isResting ? 0 : 1);
        details->SetInteractable(!isLocked && !isResting);
        details->SetBlocksRays(!isLocked && !isResting);
    }
    m_cooldownPanel->GetObject().SetActive(isResting);
    m_backgroundImage->SetColour(isResting ? k_restingGround : Colour{1, 1, 1, 1});
    // A locked truck leaves the button enabled, because OnRaceButton then offers to buy the truck.
    m_raceButton->SetEnable(!isResting, isResting ? 0.5f : 1);
    m_raceButton->m_isOnPurpose = isLocked;
    SetShown(m_lockedPanel, isLocked);
    SetShown(m_buyButtonText, isLocked);
    SetShown(m_continueButtonIcon, !isLocked);
    for (const Category category : {Category::None, Category::PaintJobs, Category::Hubs, Category::Mascots}) {
        TabOf(category)->GetObject().SetActive(!isLocked && !isResting);  // there is nothing to tune now
    }
    if (UIKey* key = m_raceButton->Find<UIKey>()) key->m_look = isLocked ? "teal" : "lime";
    m_nameText->SetText(truck->LocalisedName());
    if (isLocked) {
        m_costText->SetText(std::to_string(truck->m_cost));
        const UnlockCriterion* goal = truck->FirstUnlockCriterion();
        m_unlockText->SetText(goal ? goal->ToString() : "");
        m_descriptionText->SetText(truck->DescriptionText());
    } else {
        m_boostUpgradeBar->GetObject().SetActive(truck->SelectedPrestigeLevel() > 0);
        SetShown(m_importBar, truck->CanBeImported());
        if (truck->CanBeImported()) UpdateImportUI();
        // The rows must be shown or hidden before SpreadUpgrades, which counts the active ones.
        for (const Ref<UIUpgrade>& upgrade : m_upgradeUIs) upgrade->UpdateUI();
        SpreadUpgrades();
    }

    // Icons are matched to surfaces by order: each non-zero member of the enum takes the next
    // icon, and members beyond the last icon are skipped. With members 0, 1, 2 and 4 and
    // specialties of 5, the first and third icons show.
    const auto specialties = static_cast<int64_t>(truck->TerrainSpecialties());
    size_t icon = 0;
    for (const auto& [name, surface] : EnumTypeOf(SurfaceTypeFlags::None).Members()) {
        if (surface == 0 || icon == m_terrainIcons.size()) continue;
        SetShown(m_terrainIcons[icon++], (specialties & surface) != 0);
    }
    UpdateSignPosts();
    VorlaScreenManager::RefreshTopBar();
    // Names the base class on purpose: this class's own RefreshContent leads through SetVehicle
    // back here and would go round without end.
    VorlaScreenBase::RefreshContent({});
}

// Over the height of the card, which is larger on some screens, and has a row or two more for a truck with a crown.
void UIVehicleSelectScreen::SpreadUpgrades() {
    constexpr float k_most = 28;  // canvas units between two rows
    auto& rows = *m_upgradesPanel->Find<UILayout>();
    // Spacing left over from the last call would count towards the preferred size and make the
    // room look smaller than it is.
    rows.m_spacing.y = 0;
    float count = 0;
    for (const Object* row : m_upgradesPanel->Children()) count += row->IsActive();
    const float room = m_upgradesPanel->Find<RectTransform>()->Size().y - rows.PreferredSize().y;
    // One share more than there are rows, so some room is left outside them and a count of zero is
    // no problem. With 5 rows, 120 units of room give 120 / 6 = 20, while 240 would give 40 and
    // are held at 28.
    rows.m_spacing.y = std::min(room / (count + 1), k_most);
}

void UIVehicleSelectScreen::FitTruckPicture() {
    constexpr float k_square = 720;     // canvas units
    constexpr Vec2 k_middle{-256, 44};  // of the room that card and row leave to the truck
    const Vec2 size = m_truckPicture->GetRectTransform().Size();
    const float scale = GetWorld().Service<UISystem>().Scale();
    // Sizes go from canvas units to pixels, so at a scale of 1.5 the square is 1080 wide. The
    // middle is passed as a fraction of the picture: at a width of 1280, -256 becomes -0.2.
    m_truckPicture->SetTexture(Plinth()->LivePicture(size * scale, k_square * scale, k_middle / size));
}

void UIVehicleSelectScreen::OnFrame() {
    if (!IsOpen() || !Plinth()) return;
    FitTruckPicture();  // the window may have changed
    // A truck that rests may wake at any moment.
    const bool wasResting = m_cooldownPanel->GetObject().IsActive();
    // The panel's own state remembers that the truck was resting, so the full redraw happens as it
    // wakes and not on every frame.
    if (wasResting && Previewed() && !UIMultiplayerCooldownPanel::IsResting(*Previewed())) ShowCorrectPanel();
}

// --- Buying a truck

void UIVehicleSelectScreen::TryUnlockSelected() {
    const Truck* truck = Previewed();
    // Both answers arrive later, when the screen may be gone. The first buys the truck, the second
    // goes back to the loaded one.
    const Ref<UIVehicleSelectScreen> self(this);
    UIConfirmPurchasePopupData data(
        VorlaText::Localise(LocalisationKeys::POPUP_UNLOCK_TITLE, truck->LocalisedName()),
        VorlaText::Localise(LocalisationKeys::POPUP_UNLOCK_BODY, truck->LocalisedName()), truck->m_cost,
        [self] {
            if (self) self->UnlockPreviewed();
        },
        [self] {
            if (self) self->ReturnToLoadedTruck();
        });
    data.m_confirmButtonText = LocalisationKeys::UNLOCK_NOW;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPurchasePopup, data);
}

void UIVehicleSelectScreen::UnlockPreviewed() {
    Truck& truck = *Previewed();
    const Currency::Amount cost(Currency::k_premium, truck.m_cost);
    // Unlocking and reporting are handed to Buy as part of the purchase; if it is refused, the
    // popup and the refresh are skipped too.
    const bool isPaid = Game::Currency()->Buy(cost, Currency::PurchaseType::Vehicle, truck.Name(), [&] {
        truck.Unlock();
        ReportTruckUnlock(truck, true);
    });
    if (!isPaid) return;
    OpenPopupWithPayload(PopupNames::UnlockPopUp, Value(&truck));
    RefreshContent({});
}

void UIVehicleSelectScreen::ReturnToLoadedTruck() { SelectEntry(GetIndex(Game::Player()->LoadedTruck())); }

// --- Leaving

void UIVehicleSelectScreen::SendChangesThen(void (UIVehicleSelectScreen::*next)()) {
    UILoadingOverlay::Show();
    // next is the method that called this one, run again from its top. It gets past its own test
    // once no changes are left unsent.
    Looks()->SendCustomisationChanges([this, next] {
        UILoadingOverlay::Hide();
        (this->*next)();
    });
}

// For the truck on the plinth, so before another one takes its place.
void UIVehicleSelectScreen::KeepChosenLooks() const {
    // Sends without waiting or covering the screen, for moments when the player is already on the
    // way out.
    if (Looks() && Looks()->HasUnsentCustomisationChanges()) Looks()->SendCustomisationChanges([] {});
}

// Who puts the phone away or closes the window has chosen, too.
void UIVehicleSelectScreen::OnPause(bool isPaused) {
    if (isPaused && IsOpen()) KeepChosenLooks();
}
void UIVehicleSelectScreen::OnQuit() { OnPause(true); }

// Who only looked around goes on with the truck that he came with.
void UIVehicleSelectScreen::ForgetPreviewed() const {
    Truck* loaded = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    if (!loaded) return;
    // Must come before the previewed truck is replaced, since the unsent looks belong to that one.
    KeepChosenLooks();
    Game::Player()->SetLastPreviewedTruck(loaded);
    Game::Player()->SetLastValidSelectedTruck(loaded);
}

bool UIVehicleSelectScreen::IsUpgradeReminderDue() const {
    const Save* save = SaveManager::Current();
    // Previewed() is used without a test here; OnRaceButton has made sure of it beforehand.
    return save && m_upgradesPanel->IsActiveInHierarchy() && Previewed()->HasLotsOfUpgradesAvailable() &&
           save->m_racesWithoutUpgrading >= m_upgradeReminderFrequency;
}

void UIVehicleSelectScreen::OnRaceButton() {
    VorlaScreenManager::RefreshTopBar();
    const Truck* truck = Previewed();
    if (!truck) return;
    // Each condition from here on takes over the press and returns: buying first, then sending
    // looks, then the reminder. The race starts when none applies.
    if (!truck->IsUnlocked()) return TryUnlockSelected();
    if (Looks()->HasUnsentCustomisationChanges()) return SendChangesThen(&UIVehicleSelectScreen::OnRaceButton);
    if (IsUpgradeReminderDue()) {
        // Starts the count over; otherwise the next press would bring up the reminder again
        // instead of the race.
        SaveManager::Current()->m_racesWithoutUpgrading = 0;
        return Route(VorlaUIEventCode::OpenOverlay, OverlayNames::FTUE_TryUpgrading);
    }
    StartRace();
}

void UIVehicleSelectScreen::StartRace() {
    if (IsInTournament()) {
        // In a tournament the manager takes over, and neither the truck nor a stage is loaded
        // here.
        return Game::MultiplayerManager()->UpdateChallengeReplays(Game::MultiplayerManager()->m_stageId, {});
    }
    Player& player = *Game::Player();
    Truck* truck = Selected();
    if (truck && truck->IsUnlocked()) player.LoadTruck(truck->Name(), true);
    player.SetLastPreviewedTruck(truck);
    StageInfo* stage = player.StageToLoad();
    // If a level is already there and no stage is waiting, stage stays null and OnLevelLoaded
    // follows at once.
    if (!stage && !Game::Level()) stage = Game::LastLoadedStage();  // the last try to load one has failed
    if (stage)
        LoadStageThen(stage, true, false, [this](bool) { OnLevelLoaded(); });
    else
        OnLevelLoaded();
    Plinth()->Hide();
}

void UIVehicleSelectScreen::OnLevelLoaded() {
    Game::Player()->ForgetChosenStage();
    // Players still in onboarding go straight to the race; the rest stop at the main screen, set
    // to its start line.
    if (!Player::IsOnboardingCompleteExceptReminder()) return GoToScreen(ScreenNames::RaceScreen, nullptr);
    UIMainMenuData data;
    data.m_isStartLine = true;
    GoToScreenWithPayload(ScreenNames::MainScreen, Payload(data));
}

void UIVehicleSelectScreen::OnTopBarTab() {
    const Truck* truck = Previewed();
    if (!truck) return;
    if (!truck->IsUnlocked()) return TryUnlockSelected();
    // Comes back here once the looks are sent, as in OnRaceButton, but without an upgrade
    // reminder.
    if (Looks()->HasUnsentCustomisationChanges()) return SendChangesThen(&UIVehicleSelectScreen::OnTopBarTab);
    Game::Player()->LoadTruck(truck->Name(), true);
    Plinth()->Hide();
    GoToScreen(ScreenNames::LevelSelect, nullptr);
}

void UIVehicleSelectScreen::OnBackButton() {
    const VorlaScreenManager* manager = Game::ScreenManager();
    // The first upgrade lesson can't be left with the back button.
    if (manager && manager->IsOverlayOpen(OverlayNames::FTUE_TryUpgradeSpeed)) return;
    VorlaScreenBase::OnBackButton();
    if (!Game::Player()) return;
    ForgetPreviewed();
    // Leaves before ForgetChosenStage, so a tournament keeps its stage.
    if (IsInTournament()) return GoToScreen(ScreenNames::Pvp, nullptr);
    Game::Player()->ForgetChosenStage();
    GoToScreen(Player::IsOnboardingComplete() ? ScreenNames::MainScreen : ScreenNames::RaceScreen, nullptr);
}

Value UIVehicleSelectScreen::CreateScreenPayload(ScreenNames target, Object* source) {
    if (target != ScreenNames::LevelSelect || !Previewed()) return VorlaScreenBase::CreateScreenPayload(target, source);
    Value payload;
    // Recognised by the object's name, so renaming the button in the scene would open the level
    // list without its stage.
    if (source && source->Name() == "GoToLevelButton") {
        StageInfo* stage = Previewed()->RequiredStage();
        if (stage)
            payload = Value(stage);
        else
            VorlaLoggingController::LogWarning("Truck " + Previewed()->Name() + " has no required stage.");
    }
    // Sent before the previewed truck is set back to the selected one, which leaves behind a
    // locked truck that was just looked at.
    KeepChosenLooks();
    Game::Player()->SetLastPreviewedTruck(Selected());
    return payload;
}

void UIVehicleSelectScreen::ReturnToMainMenu() { GoToScreen(ScreenNames::MainScreen, nullptr); }
void UIVehicleSelectScreen::OnCustomisationHelp() { VorlaSupport::ShowFAQQuestion("514"); }

// --- Gems for a film

void UIVehicleSelectScreen::UpdateAdButton() {
    AdsManager* ads = Game::AdsManager();
    if (!ads) return;
    m_adButton->GetObject().SetActive(AdsManager::HasAdverts());
    m_adButton->UpdateStatus(ads->m_w2eReward, ads->TimeToNextAd(), !ads->IsRewardedAdReadyToPlay(),
                             !ads->IsW2EAvailable());
}

Routine UIVehicleSelectScreen::UpdateAdButtonEverySecond() {
    // Keeps the remaining time on the button current between events. Runs until
    // OnWillTransitionOut stops it.
    while (true) {
        UpdateAdButton();
        co_await RealSeconds(1);
    }
}

void UIVehicleSelectScreen::OnW2EButtonClicked() {
    AdsManager* ads = Game::AdsManager();
    // A press does nothing while there is no reward to give or the wait for the next film isn't
    // over.
    if (!ads || ads->m_w2eReward == 0 || ads->TimeToNextAd() > TimeSpan()) return;
    if (!Game::CheckConnection(true, 10, {}, {})) return;
    ads->ShowAdIfRequired(AdsManager::ZoneType::RainbowReward, true);
}

// --- Turning the truck

void UIVehicleSelectScreen::OnVehicleDrag(float units) {
    constexpr float k_degrees = 0.1f;  // at a gain of 1: a whole hand's way is then one turn
    if (Plinth()) Plinth()->Drag(units * k_degrees * m_dragGain);
}

void UITurntable::OnDrag(PointerEvent& event) {
    const Canvas* canvas = GetObject().FindInParents<Canvas>();
    // From pixels to canvas units, so that the same way across the screen turns the truck equally
    // far at any resolution: 30 pixels at a scale of 1.5 are 20 units.
    const float units = event.delta.x / (canvas ? canvas->Scale() : 1);
    const auto seconds = static_cast<float>(GetWorld().Time().realDelta);
    // Speed in units a second, averaged half and half with the previous value so that one jerky
    // frame doesn't decide the swing: 400 before and 20 units in 0.02 seconds, that is 1000, give
    // 700. A frame without duration is left out to avoid dividing by zero.
    if (seconds > 0) m_swing = glm::mix(m_swing, units / seconds, 0.5f);
    m_idleFrames = 0;
    Turn(units);
}

void UITurntable::OnFrame() {
    constexpr float k_brake = 4, k_least = 5;  // part of the speed lost a second; units a second
    // Swinging on begins with the third frame since the last drag event, as a drag need not report
    // on every frame. Below 5 units a second the truck counts as standing.
    if (++m_idleFrames < 3 || std::abs(m_swing) < k_least) return;
    const auto seconds = static_cast<float>(GetWorld().Time().realDelta);
    // The exponential makes the slowing independent of the frame rate. From 400 units a second it
    // falls to about 54 after half a second and below 5 after about 1.1.
    m_swing *= std::exp(-k_brake * seconds);
    Turn(m_swing * seconds);
}

void UITurntable::Turn(float units) {
    // Looks for the screen among its parents; placed outside one, the turntable does nothing.
    if (auto* screen = GetObject().FindInParents<UIVehicleSelectScreen>()) screen->OnVehicleDrag(units);
}
