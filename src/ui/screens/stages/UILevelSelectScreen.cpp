/*
 * Drives the screen on which a stage is chosen, bought and entered. The choice is held twice:
 * m_levelIndex is its place among the available stages, and the player's selected stage is the
 * object itself. Select moves both, and UpdateUI redraws the panels from the selected stage.
 * RefreshContent settles the first choice, letting a newly earned stage override it.
 * OnContinueButton and GoToGarage lead on, but for a locked stage both offer the purchase instead.
 */
#include "ui/screens/stages/UILevelSelectScreen.h"

#include <algorithm>
#include <utility>

#include "engine/render/Texture.h"
#include "engine/scene/Template.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UILayout.h"
#include "foundation/ResourceManager.h"
#include "game/ghosts/Leaderboard.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/StageLoading.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/save/VorlaSaveManager.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/stages/StageItems.h"

COMPONENT(UILevelSelectScreen)

namespace {

std::vector<StageInfo*> AvailableStages() {
    return Game::SetLibrary() ? Game::SetLibrary()->AvailableStages() : std::vector<StageInfo*>();
}
// A stage that is not in the list, or null, gives the list's size: with 5 stages the answer is 5,
// one past the last place. Select then leaves the player's stage alone, and UpdateUI falls back to
// the first.
int PlaceOf(const StageInfo* stage) {
    const std::vector<StageInfo*> stages = AvailableStages();
    return static_cast<int>(std::ranges::find(stages, stage) - stages.begin());
}

StageInfo* SelectedStage() { return Game::Player() ? Game::Player()->SelectedStage() : nullptr; }
StageInfo* LoadedStage() { return Game::Player() ? Game::Player()->LastLoadedStage() : nullptr; }

// This and SetPicture skip a reference that is not set, so a layout may do without the part.
void SetText(VorlaText* text, const std::string& words) {
    if (text) text->SetText(words);
}
void SetPicture(UIImage* image, std::shared_ptr<Sprite> sprite) {
    if (image) image->SetSprite(std::move(sprite));
}

}  // namespace

// Loads the large picture ahead of time. It uses nothing of this screen and runs the routine on
// the opener. A stage waiting to be unlocked comes first, because RefreshContent will switch to
// that one.
void UILevelSelectScreen::Prepare(Component& opener) {
    const StageInfo* stage = Game::SetLibrary() ? Game::SetLibrary()->GetPendingStageUnlock() : nullptr;
    if (!stage) stage = LoadedStage();
    if (!stage) return;
    const auto prepare = [](const std::shared_ptr<Texture>& picture) {
        // The picture may be null here, so it is tested before use.
        if (picture) picture->Prepare();
    };
    opener.StartRoutine(ResourceManager::LoadResourceAsync<Texture>(stage->LevelImageName(), false, prepare));
}

void UILevelSelectScreen::RefreshContent(const Value& payload) {
    Player* player = Game::Player();
    if (player && Game::SetLibrary()) {
        // The first stage found wins: the payload, then the one left to be loaded, then the
        // player's last loaded one, and at last the game's.
        StageInfo* stage = payload.AsObject<StageInfo>();
        if (!stage) stage = player->StageToLoad();
        if (!stage) stage = LoadedStage();
        player->SetSelectedStage(stage ? stage : Game::LastLoadedStage());
        // Used up here, or a later refresh without a payload would jump back to it.
        player->SetStageToLoad(nullptr);
        // Has to come before the row is counted, since it changes the selected stage and may
        // change which ones are available.
        OpenEarnedStage();

        m_scrollRect->SetItemCount(static_cast<int>(AvailableStages().size()));
        // Set directly, so the Select below sees no change: it redraws without the selection
        // feedback or a slow scroll, and Snap then jumps to the place.
        m_levelIndex = PlaceOf(player->SelectedStage());
        m_scrollRect->RefreshContent();
        Select(m_levelIndex, nullptr);
        m_scrollRect->Snap(static_cast<float>(m_levelIndex));
    }
    if (Game::State() == Game::GameState::Beta) {
        for (const Ref<Object>& object : m_nonBetaUI) SetShown(object, false);
    }
    VorlaScreenBase::RefreshContent(payload);
}

// Relies on its caller having checked the player and the library. It replaces the choice
// RefreshContent has just made, whatever the payload asked for.
void UILevelSelectScreen::OpenEarnedStage() {
    StageInfo* earned = Game::SetLibrary()->GetPendingStageUnlock();
    if (!earned) return;
    {
        // The inner braces matter: the grouping ends with them, before the popup is opened.
        const SavedAsOne together;  // whoever ends the game now finds it open and loaded
        earned->SetIsUnlocked(true);
        Game::SetLastLoadedStage(earned);
    }
    Game::Player()->SetSelectedStage(earned);
    OpenPopupWithPayload(PopupNames::LevelUnlockPopUp, Value(earned));
}

void UILevelSelectScreen::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    if (m_bannerHolder) m_bannerHolder->SetEnabled(true);
    // A tab press brings no truck, so an empty value goes on to the garage; the other event passes
    // its truck along.
    SubscribeToEvent(UIEventCode::TopBar_SwitchTabClicked, [this] { GoToGarage({}); });
    SubscribeToEvent(UIEventCode::SelectVehicle, [this](const EnumValue&, const Value& truck) { GoToGarage(truck); });
}

void UILevelSelectScreen::OnWillTransitionOut() {
    VorlaScreenBase::OnWillTransitionOut();
    if (m_bannerHolder) m_bannerHolder->SetEnabled(false);
}

// The row's items and the panels hold words already translated, so both have to be filled again.
void UILevelSelectScreen::ChangedLanguage(std::string) {
    m_scrollRect->RefreshContent();
    UpdateUI();
}

// --- Choosing

void UILevelSelectScreen::Select(int index, Object* source) {
    // Also called with the index unchanged, just to redraw. An index outside the list still moves
    // m_levelIndex but not the player's stage; UpdateUI then puts right an index past the end.
    const std::vector<StageInfo*> stages = AvailableStages();
    if (index != m_levelIndex) {
        m_levelIndex = index;
        if (index >= 0 && index < static_cast<int>(stages.size())) {
            Game::Player()->SetSelectedStage(stages[static_cast<size_t>(index)]);
            EventRouter::Global().RouteEvent(FeedbackEventCode::LevelSelect);
        }
        m_scrollRect->AutoScroll(static_cast<float>(index));  // so that its neighbours can be reached, too
    }
    UpdateUI();
    VorlaScreenBase::Select(index, source);
}

// Next and Prev stop at the ends of the row; they do not wrap round.
void UILevelSelectScreen::Next(Object* source) {
    if (m_levelIndex + 1 < m_scrollRect->ItemCount()) Select(m_levelIndex + 1, source);
}
void UILevelSelectScreen::Prev(Object* source) {
    if (m_levelIndex > 0) Select(m_levelIndex - 1, source);
}

// --- What is shown of the chosen one

void UILevelSelectScreen::UpdateUI() {
    // Also catches the past-the-end answer of PlaceOf. Index 0 counts along the available stages
    // but the stage comes from the full list, so the two must begin with the same stage.
    if (m_levelIndex >= m_scrollRect->ItemCount() && Game::SetLibrary()) {  // no longer among the available ones
        m_levelIndex = 0;
        Game::Player()->SetSelectedStage(Game::SetLibrary()->Stages().front().Get());
    }
    const StageInfo* stage = SelectedStage();
    if (!stage) return;
    SetPicture(m_levelImage.Get(), Sprite::Find(stage->LevelImageName()));
    size_t icon = 0;
    // Icons are handed out in the order of the enum's members. The member with value 0 takes none,
    // so the first real surface gets icon 0, the next icon 1, and surfaces beyond the last icon
    // are left out. Reordering the enum therefore means reordering m_surfaceIcons.
    for (const auto& [name, surface] : EnumTypeOf(SurfaceTypeFlags::None).Members()) {
        if (surface == 0 || icon == m_surfaceIcons.size()) continue;
        SetShown(m_surfaceIcons[icon++], stage->HasSurface(static_cast<SurfaceTypeFlags>(surface)));
    }
    ShowBanner(*stage);
    SetText(m_levelDistance.Get(), std::to_string(stage->m_levelDistance));
    SetText(m_levelDistanceCharacter.Get(), Player::GetDistanceCharacterString());
    ShowGoal(stage->NextGoal());
    ShowBest(*stage);
    ShowLock(*stage);
    // Waits until here because m_levelIndex may have been corrected above.
    m_scrollRect->SetSelectedIndex(m_levelIndex);
    if (m_leaderboardTab1) m_leaderboardTab1->SetIsOn(true);  // and the other one off, as they are a group
    // Called directly, so the board is filled for the new stage even if the first tab was on
    // already.
    OnLeaderboardTabClicked(0);
}

void UILevelSelectScreen::ShowBanner(const StageInfo& stage) {
    if (!m_bannerHolder) return;
    const std::string name = "LevelBanner" + EnumName(stage.m_environmentType);
    // A banner carries the name of its template, so comparing names tells whether the environment
    // has changed. Between two stages of one environment the banner stays and only its number is
    // set.
    if (!m_currentBanner || m_currentBanner->GetObject().Name() != name) {
        if (m_currentBanner) Destroy(&m_currentBanner->GetObject());
        const Object* banner = FindTemplate("Components/" + name);
        // An environment without a template simply gets no banner.
        if (!banner) return;
        Object& made = Clone(*banner, {.parent = &m_bannerHolder->GetObject()});
        made.SetName(name);
        m_currentBanner = made.Find<UILevelBanner>();
    }
    m_currentBanner->SetLevelText(stage.DisplayNameShort());
}

void UILevelSelectScreen::ShowGoal(const IUnlockable* reward) {
    SetShown(m_goalPanel, reward != nullptr);
    if (!reward) return;
    SetText(m_goalText.Get(), reward->FirstUnlockCriterion()->GoalString(reward->LocalisedName()));
    // Whatever is not a stage is shown in the truck half of the panel.
    const auto* stage = dynamic_cast<const StageInfo*>(reward);
    SetShown(m_goalStage, stage != nullptr);
    SetShown(m_goalTruck, stage == nullptr);
    SetPicture(stage ? m_goalStageIcon.Get() : m_goalTruckIcon.Get(), reward->DefaultIcon());
    if (stage) SetText(m_goalStageNumber.Get(), std::to_string(stage->LevelIndex()));
}

void UILevelSelectScreen::ShowBest(const StageInfo& stage) {
    SetShown(m_pbObject, stage.Runs() > 0);
    if (stage.Runs() <= 0) return;
    // A time speaks for itself; a distance says how far which truck came.
    const bool isCompleted = stage.IsCompleted();
    SetText(m_bestDistance.Get(), isCompleted ? stage.PbAsString() : std::to_string(stage.BestDistance()));
    SetText(m_bestDistanceM.Get(), isCompleted ? "" : Player::GetDistanceCharacterString());
    // Null for a completed stage, which also hides the truck's picture below.
    const Truck* truck = isCompleted ? nullptr : Game::TruckLibrary()->GetTruckByType(stage.BestVehicle());
    SetShown(m_bestDistanceTruck, truck != nullptr);
    if (truck) SetPicture(m_bestDistanceTruck.Get(), truck->GetThumbnail(0));
}

void UILevelSelectScreen::ShowLock(const StageInfo& stage) {
    const bool isUnlocked = stage.IsUnlocked();
    // Each object belongs to one of two opposite sets, so switching both here leaves nothing over
    // from the stage shown before.
    for (const auto& object : {m_unlockedPanel, m_continueButtonIcon}) SetShown(object, isUnlocked);
    for (const auto& object : {m_lockedPanel, m_buyButtonText}) SetShown(object, !isUnlocked);
    if (UIKey* key = m_continueButton ? m_continueButton->Find<UIKey>() : nullptr)
        key->m_look = isUnlocked ? "lime" : "teal";
    // True just while the button buys instead of going on.
    if (m_continueButton) m_continueButton->m_isOnPurpose = !isUnlocked;
    // For an open stage the cost, description and condition keep their old words; they are set
    // again at the next locked one.
    if (isUnlocked) return;
    SetText(m_costText.Get(), std::to_string(stage.m_cost));
    SetText(m_levelDetailText.Get(), stage.DescriptionText());
    if (const UnlockCriterion* criterion = stage.FirstUnlockCriterion())
        SetText(m_unlockText.Get(), criterion->ToString());
}

void UILevelSelectScreen::OnLeaderboardTabClicked(int index) {
    const StageInfo* stage = SelectedStage();
    if (!stage || !m_leaderboardScrollRect) return;
    // Index 0 is the stage's own board, any other the roster's. Either may be null, which gives an
    // empty list.
    const Leaderboard* leaderboard = index == 0 ? stage->Leaderboard() : stage->RosterLeaderboard();
    // View and count are set before the refresh, so that it works with both.
    m_leaderboardScrollRect->SetItemViewIndex(index);
    m_leaderboardScrollRect->SetItemCount(leaderboard ? leaderboard->NumEntries() : 0);
    m_leaderboardScrollRect->RefreshContent();
}

// --- Buying

void UILevelSelectScreen::TryUnlockSelectedStage() {
    const StageInfo& stage = *SelectedStage();
    // Turns a method into a callback that holds a Ref to the screen and tests it when called, so
    // an answer given after the screen is gone does nothing.
    const auto run = [self = Ref<UILevelSelectScreen>(this)](void (UILevelSelectScreen::*action)()) {
        return [self, action] {
            if (self) (self.Get()->*action)();
        };
    };
    UIConfirmPurchasePopupData data(VorlaText::Localise(LocalisationKeys::POPUP_UNLOCK_TITLE, stage.LocalisedName()),
                                    VorlaText::Localise(LocalisationKeys::POPUP_UNLOCK_BODY, stage.LocalisedName()),
                                    stage.m_cost, run(&UILevelSelectScreen::UnlockStage),
                                    run(&UILevelSelectScreen::ScrollToLastLoadedLevel));
    data.m_confirmButtonText = LocalisationKeys::UNLOCK_NOW;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPurchasePopup, data);
}

// Runs when the popup is answered, and takes the stage selected at that moment.
void UILevelSelectScreen::UnlockStage() {
    StageInfo& stage = *SelectedStage();
    const Currency::Amount cost(Currency::k_premium, stage.m_cost);
    // Purchase is handed to Buy as a callback. If Buy returns false, the popup and the refresh are
    // both left out.
    if (!Game::Currency()->Buy(cost, Currency::PurchaseType::Track, stage.LocalisedName(), [&] { stage.Purchase(); }))
        return;
    OpenPopupWithPayload(PopupNames::LevelUnlockPopUp, Value(&stage));
    // Passing the stage as payload keeps it selected, unless an earned one is waiting, and brings
    // the row and panels up to date.
    RefreshContent(Value(&stage));
}

void UILevelSelectScreen::ScrollToLastLoadedLevel() { Select(PlaceOf(LoadedStage()), nullptr); }

// --- Going on

void UILevelSelectScreen::OnContinueButton() {
    StageInfo* stage = SelectedStage();
    if (!stage) return;
    if (!stage->IsUnlocked()) return TryUnlockSelectedStage();
    // A stage that is already loaded needs no second loading.
    if (stage == LoadedStage()) return Leave(true);
    // Leaving waits for the load to finish, so the next screen does not open on the old stage.
    LoadStageThen(stage, true, false, [this](bool) {
        VorlaScreenManager::RefreshTopBar();
        Leave(true);
    });
}

void UILevelSelectScreen::OnBackButton() { Leave(false); }

void UILevelSelectScreen::Leave(bool isToRace) {
    // The base class has to be named: this class's own OnBackButton calls Leave, and the two would
    // call each other without end.
    VorlaScreenBase::OnBackButton();
    if (Game::Player()) Game::Player()->ForgetChosenStage();
    // Until onboarding is far enough, both continuing and going back lead to the race screen, and
    // isToRace plays no part.
    if (!Player::IsOnboardingCompleteExceptReminder()) return GoToScreen(ScreenNames::RaceScreen, nullptr);
    UIMainMenuData data;
    data.m_isStartLine = isToRace;
    GoToScreenWithPayload(ScreenNames::MainScreen, Payload(data));
}

// Whatever tab was pressed: the stage is chosen, the truck comes next.
void UILevelSelectScreen::GoToGarage(const Value& truck) {
    StageInfo* stage = SelectedStage();
    if (stage && !stage->IsUnlocked()) return TryUnlockSelectedStage();
    // The stage is only noted here, not loaded. If this screen is refreshed without a payload
    // before that note is used, RefreshContent picks the stage up again.
    if (stage && stage != LoadedStage()) Game::Player()->SetStageToLoad(stage);
    GoToScreenWithPayload(ScreenNames::VehicleSelect, truck);
}
