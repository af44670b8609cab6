/*
 * Fills the tournament hub from the manager's state and keeps it in step with the service. Opening
 * runs in a fixed order: RefreshContent blanks the page, OnWillTransitionIn enters multiplayer
 * mode, and OnOverlaysRefreshed sends the request that OnSynced answers. A good answer paints the
 * sections, reveals the content and sets m_synced, which lets OnFrame run the countdown. The Show
 * methods read the manager directly, so they need a finished sync first. Asking for another rival
 * repaints only ShowOpponent's part, through a pair of event subscriptions that are dropped on the
 * first outcome or on leaving.
 */
#include "ui/screens/tournament/UIMultiplayerScreen.h"

#include <algorithm>
#include <numeric>

#include "engine/animation/Animator.h"
#include "engine/render/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"
#include "foundation/TimeUtils.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/presentation/RenderTextureArea.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"
#include "ui/screens/results/UILeaderboardScrollerItem.h"
#include "ui/screens/stages/StageItems.h"
#include "ui/screens/tournament/Faces.h"
#include "ui/screens/tournament/TournamentPopups.h"
#include "ui/screens/tournament/UIMultiplayerLeaderboard.h"

COMPONENT(UIMultiplayerScreen)

namespace {

// None while tournaments are closed; then the screen says what its file says.
MultiplayerManager* OpenTournaments() {
    // A missing manager and a disabled one both come out as null, so callers need a single test.
    MultiplayerManager* manager = Game::MultiplayerManager();
    return manager && manager->IsEnabled() ? manager : nullptr;
}

// The id must be one that the set library can find, because the result is dereferenced at once.
StageInfo& StageOf(int id) { return *Game::SetLibrary()->FindStageById(id); }

}  // namespace

// --- Coming and going

void UIMultiplayerScreen::RefreshContent(const Value& payload) {
    VorlaScreenBase::RefreshContent(payload);
    if (!OpenTournaments()) return;
    // Stops OnFrame from writing over the placeholder clock until a new answer has come.
    m_synced = false;
    m_timeLeftText->SetText("--:--:--");
    // Hides what an earlier visit painted; OnSynced sets the alpha back to 1 once everything is
    // filled in.
    m_content->SetAlpha(0);
    m_leaderboard->RemoveEntries();
}

void UIMultiplayerScreen::OnWillTransitionIn() {
    if (MultiplayerManager* manager = OpenTournaments()) {
        manager->ClearMultiplayerInfo();
        manager->SetIsInMultiplayer(true);
        manager->SetAllowTutorial(true);
        const Level* level = Game::Level();
        // Written only if no stage is remembered yet and a level is loaded, so a later visit keeps
        // the stage recorded first.
        if (!manager->LastPlayedSinglePlayerLevel() && level)
            manager->SetLastPlayedSinglePlayerLevel(level->StageInfo());
    }
    VorlaScreenBase::OnWillTransitionIn();
}

// Not before: overlays that a screen doesn't ask for are closed as it opens, and asking shows one.
void UIMultiplayerScreen::OnOverlaysRefreshed() {
    VorlaScreenBase::OnOverlaysRefreshed();
    if (OpenTournaments()) Sync();
}

void UIMultiplayerScreen::OnWillTransitionOut() {
    m_synced = false;
    // Without this, an answer about a new rival could still repaint the screen after it has
    // closed.
    StopWaitingForOpponent();
    m_leaderboard->RemoveEntries();
    VorlaScreenBase::OnWillTransitionOut();
}

void UIMultiplayerScreen::OnBackButton() {
    VorlaScreenBase::OnBackButton();
    // Cleared before leaving, so that OnFrame returns early and doesn't test for the season's end
    // on the way out.
    m_synced = false;
    if (MultiplayerManager* manager = OpenTournaments()) manager->ReturnToMainScreen();
}

// --- What the service says

void UIMultiplayerScreen::Sync() {
    m_synced = false;
    // The answer may come after the screen is gone, so the callback holds a Ref and tests it
    // instead of using a bare this.
    OpenTournaments()->Sync([self = Ref<UIMultiplayerScreen>(this)](bool success) {
        if (self) self->OnSynced(success);
    });
}

void UIMultiplayerScreen::OnSynced(bool success) {
    // Comes before the IsOpen test, so the overlay goes away even if the player has already left
    // this screen.
    UILoadingOverlay::Hide();
    if (!IsOpen()) return;
    // After a season's end the main menu asks anew how it went.
    if (!success) return OpenTournaments()->ReturnToMainScreen(OpenTournaments()->HasTournamentEnded());
    const StageInfo& stage = StageOf(OpenTournaments()->m_stageId);
    ShowSeason();
    ShowStage(stage);
    ShowNextStages();
    ShowPlayer(stage);
    ShowOpponent();
    m_content->SetAlpha(1);
    // Set last, so the clock starts only after every section has been painted.
    m_synced = true;
    // With the season over there is no greeting; the clock is running now, so the next OnFrame
    // reaches HasEnded, which handles the leaving.
    if (!OpenTournaments()->HasTournamentEnded()) Greet();
}

void UIMultiplayerScreen::ShowSeason() {
    const MultiplayerManager& manager = *OpenTournaments();
    // The league's enum name is also the trigger for the leaderboard's animator below, so renaming
    // a league means renaming its trigger too.
    const std::string league = EnumName(manager.m_league);
    m_seasonText->SetText(VorlaCore::LocaliseFormat("UI_SEASON", {manager.m_season}));
    m_leagueText->SetText(VorlaCore::LocaliseFormat("UI_LEAGUE", {LeagueName(manager.m_league)}));
    m_leagueImage->SetSprite(MultiplayerManager::GetLeagueSprite(manager.m_league));
    m_goldText->SetText("x" + std::to_string(manager.m_goldMedals));
    m_silverText->SetText("x" + std::to_string(manager.m_silverMedals));
    m_bronzeText->SetText("x" + std::to_string(manager.m_bronzeMedals));
    m_leaderboard->RefreshEntries();
    m_leaderboardAnimator->SetTrigger(league);
    // Lights the tabs from the front: a streak of 3 turns on tabs 0, 1 and 2 and turns off the
    // rest. A streak longer than the row lights all of it.
    for (size_t i = 0; i < m_winStreakTabs.size(); ++i) {
        m_winStreakTabs[i]->SetTrigger(static_cast<int>(i) < manager.m_winStreak ? "On" : "Off");
    }
}

void UIMultiplayerScreen::ShowStage(const StageInfo& stage) {
    m_stagePicture->SetSprite(Sprite::Find(stage.LevelImageName()));
    ShowBanner(stage);
    const auto& surfaces = EnumTypeOf(SurfaceTypeFlags::None).Members();  // the first is none
    // Icon i belongs to enum member i + 1, so icon 0 shows surfaces[1]. The icons must stand in
    // the enum's order; the loop stops at the end of the shorter list.
    for (size_t i = 0; i < m_surfaceIcons.size() && i + 1 < surfaces.size(); ++i) {
        m_surfaceIcons[i]->SetActive(stage.HasSurface(static_cast<SurfaceTypeFlags>(surfaces[i + 1].second)));
    }
}

void UIMultiplayerScreen::ShowBanner(const StageInfo& stage) {
    const std::string name = "LevelBanner" + EnumName(stage.m_environmentType);
    // The clone is given the template's name, so comparing names tells whether the present banner
    // already suits this environment. If so, only its texts change.
    if (!m_currentBanner || m_currentBanner->GetObject().Name() != name) {
        if (m_currentBanner) Destroy(&m_currentBanner->GetObject());
        const Object* banner = FindTemplate("Components/" + name);
        // With no template for this environment the old banner is already gone, and the holder
        // stays without one.
        if (!banner) return;
        Object& made = Clone(*banner, {.parent = m_bannerHolder.Get(), .name = name});
        m_currentBanner = made.Find<UILevelBanner>();
    }
    m_currentBanner->SetLevelText(stage.DisplayNameShort());
    m_currentBanner->SetPlace(stage.EnvironmentName());
}

void UIMultiplayerScreen::ShowNextStages() {
    const int next[] = {OpenTournaments()->m_previewStageId1, OpenTournaments()->m_previewStageId2};
    // Bounded by the icons alone: the number and name lists are read at the same index, so they
    // must be at least as long as the part of the icon list in use.
    for (size_t i = 0; i < std::min(std::size(next), m_previewStageIcons.size()); ++i) {
        const StageInfo& stage = StageOf(next[i]);
        m_previewStageIcons[i]->SetSprite(Sprite::Find(stage.LevelIconName()));
        m_previewLevelNumber[i]->SetText(stage.DisplayNameShort());
        m_previewLevelName[i]->SetText(stage.EnvironmentName());
    }
}

void UIMultiplayerScreen::ShowPlayer(const StageInfo& stage) {
    m_playerNameText->SetText(VorlaCore::Localise("MP_YOU"));
    ShowFace(m_playerAvatar, OwnSocialId());
    // A best distance of 0 means there is no result on this stage yet, shown as dashes.
    m_playerBestText->SetText(stage.BestDistance() > 0 ? stage.PbAsString() : "--");
    const Truck* truck = Game::TruckLibrary()->GetTruckByType(stage.BestVehicle());
    // Covers a best vehicle that the library can't resolve, as may happen before a first run, so
    // there is a thumbnail to show.
    if (!truck) truck = Game::TruckLibrary()->DefaultTruck();
    m_playerTruckIcon->SetSprite(truck->GetThumbnail(stage.BestVehiclePrestigeLevel()));
}

// Runs after a sync and again after each successful change of rival, so whatever depends on the
// rival, including the price of the next change, has to be set here.
void UIMultiplayerScreen::ShowOpponent() {
    const MultiplayerManager& manager = *OpenTournaments();
    const Truck* truck = Game::TruckLibrary()->GetTruck(manager.m_opponentVehicle);
    const int prestige = manager.m_opponentPrestigeLevel;
    // The 3D preview is optional: without a render area the texts, avatar and price are still
    // filled in.
    if (RenderTextureArea* plinth = Game::RenderTextureArea()) {
        plinth->ShowVehicle(truck->Name(), prestige, manager.m_opponentPaintJobGuid, manager.m_opponentMascotGuid,
                            manager.m_opponentHubGuid, true, RenderTextureArea::RenderTarget::Opponent);
        m_opponentTruckPreview->SetTexture(plinth->OpponentRenderTexture());
        m_opponentTruckPreview->GetObject().SetActive(true);
    }
    m_opponentNameText->SetText(manager.OpponentAliasName());
    m_opponentTruckName->SetText(truck->LocalisedNameForPrestigeLevel(prestige));
    m_opponentPrestigeObject->SetActive(prestige > 0);
    m_opponentPrestigeText->SetText(PrestigeBadge(prestige));
    const auto& upgrades = manager.m_opponentUpgrades;
    // Multiplies before dividing, to keep the integer result from collapsing to 0: levels adding
    // up to 12 of 40 give 1200 / 40 = 30. The floor of 1 prevents division by zero. Results round
    // down, so 1 of 200 gives 0 and hides the upgrade lines.
    const int percent =
        std::accumulate(upgrades.begin(), upgrades.end(), 0) * 100 / std::max(truck->MaxTotalUpgradeLevel(), 1);
    SetShown(m_opponentUpgradeTitle, percent > 0);
    SetShown(m_opponentUpgradePercentage, percent > 0);
    m_opponentUpgradePercentage->SetText(std::to_string(percent) + "%");
    ShowFace(m_opponentAvatar, manager.m_opponentFBId);
    m_refreshCostText->SetText(std::to_string(manager.m_refreshOpponentCost));
}

void UIMultiplayerScreen::Greet() {
    MultiplayerManager& manager = *OpenTournaments();
    if (manager.ShowTutorial()) OpenOverlay(OverlayNames::PVPHelpTutorialPopup, false);
    if (manager.m_freeStaminaToAward <= 0) return;
    UIMultiplayerFreeStaminaPopupData data(LocalisationKeys::POPUP_PVP_FREE_STAMINA_TITLE,
                                           LocalisationKeys::POPUP_PVP_FREE_STAMINA_BODY,
                                           [this] { OnClaimFreeStamina(); });
    // Takes the count and zeroes it in one step, so another sync doesn't announce the same present
    // again unless the manager has been given a new amount.
    data.m_staminaCount = std::exchange(manager.m_freeStaminaToAward, 0);
    data.m_confirmButtonText = LocalisationKeys::BUTTON_COLLECT;
    data.m_isOneButton = true;
    VorlaScreenManager::OpenPopup(PopupNames::PopupFreeStamina, data);
}

// --- The clock

bool UIMultiplayerScreen::HasEnded() {
    // Asking may also leave the tournament. Clearing m_synced then keeps OnFrame from asking again
    // on later frames.
    const bool hasEnded = OpenTournaments()->LeaveIfEnded();
    if (hasEnded) m_synced = false;
    return hasEnded;
}

void UIMultiplayerScreen::OnFrame() {
    if (!m_synced || !OpenTournaments()) return;
    // On the frame that finds the season over, an empty span is shown in place of the remaining
    // time.
    const TimeSpan left = HasEnded() ? TimeSpan() : OpenTournaments()->TimeRemaining();
    m_timeLeftText->SetText(
        VorlaCore::LocaliseFormat("UI_TIME_LEFT", {TimeUtils::BuildShortTimeRemainingString(left)}));
}

// --- Its keys

void UIMultiplayerScreen::OnShowHelp() {
    VorlaScreenManager::OpenPopup(PopupNames::Popup_PvPHelp);
    // Opening the help counts as taking the lesson: its overlay closes, and the cleared flag keeps
    // Greet from showing it next time.
    if (!OpenTournaments() || !OpenTournaments()->ShowTutorial()) return;
    EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::PVPHelpTutorialPopup);
    OpenTournaments()->SetShowTutorial(false);
}

void UIMultiplayerScreen::OnClaimFreeStamina() {
    OpenTournaments()->ClaimFreeStamina([this](bool success) {
        if (!OpenTournaments()->IsInMultiplayer()) return;  // the season has ended meanwhile, and he has left
        UILoadingOverlay::Hide();
        if (success) return;
        // Confirming calls this method again, so a failed claim can be retried repeatedly;
        // declining leaves for the main screen.
        UIConfirmPopupData data(
            LocalisationKeys::CONNECTION_ERROR_TITLE, LocalisationKeys::PVP_FAIL_TO_CLAIM_FREE_STAMINA,
            [this] { OnClaimFreeStamina(); }, [] { OpenTournaments()->ReturnToMainScreen(true); });
        data.m_confirmButtonText = LocalisationKeys::BUTTON_RETRY;
        VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, std::move(data));
    });
}

void UIMultiplayerScreen::OnRefreshOpponent() {
    if (!OpenTournaments() || HasEnded()) return;
    // Drops the pair from an earlier press, whose ids would otherwise be overwritten and their
    // handlers left subscribed.
    StopWaitingForOpponent();
    // Both handlers are added before the request goes out, so even an immediate outcome is heard.
    // Each removes the pair, itself included, while its event is being raised.
    m_onRefreshed = OpenTournaments()->OnRefreshOpponentComplete.Add(this, [this](bool success) {
        StopWaitingForOpponent();
        if (success) ShowOpponent();
    });
    m_onCancelled = OpenTournaments()->OnRefreshOpponentCancelled.Add(this, [this] { StopWaitingForOpponent(); });
    OpenTournaments()->RefreshOpponent();
}

void UIMultiplayerScreen::StopWaitingForOpponent() {
    if (!OpenTournaments()) return;
    // Swapping in 0 forgets each id as it is handed over, so the same id isn't removed twice.
    OpenTournaments()->OnRefreshOpponentComplete.Remove(std::exchange(m_onRefreshed, 0));
    OpenTournaments()->OnRefreshOpponentCancelled.Remove(std::exchange(m_onCancelled, 0));
}

void UIMultiplayerScreen::OnRaceSelected() {
    // The end is tested at the press itself; if the season is over, HasEnded deals with leaving
    // and no vehicle is chosen.
    if (OpenTournaments() && !HasEnded()) GoToScreen(ScreenNames::VehicleSelect, nullptr);
}
