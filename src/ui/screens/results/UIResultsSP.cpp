/*
 * Shows how a run ended: the stage, the time or distance reached, the best result, the next goal
 * and the ranking, and then leads on to the menus. RefreshContent fills the panels from the loaded
 * level, while animation steps play the sounds. The continue button goes on directly, or first
 * through a timed offer or an interstitial advert; these ways meet in GoOn. On leaving, the raced
 * stage is remembered, as its rewards and the truck hint are dealt with after the transition, when
 * another level may be loaded.
 */
#include "ui/screens/results/UIResultsSP.h"

#include <algorithm>

#include "engine/base/TextForms.h"
#include "engine/render/Sprite.h"
#include "engine/ui/UIImage.h"
#include "game/ghosts/Leaderboard.h"
#include "game/presentation/SoundEvents.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/progression/UnlockCriterion.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/progression/recording/RecordingManager.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/ads/VorlaAds.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/race/UIRaceScreen.h"
#include "ui/screens/results/UITimedOfferPopup.h"
#include "ui/screens/stages/UILevelSelectScreen.h"

COMPONENT(UIResultsSP)

namespace {

void SetLine(const Ref<VorlaText>& text, const std::string& words) {
    if (!text) return;
    text->SetText(words);
    text->GetObject().SetActive(!words.empty());  // an empty one takes no room
}

}  // namespace

// Levels other than 1 and 2 have no badge and give an empty text, which SetLine hides.
std::string PrestigeBadge(int prestigeLevel) { return prestigeLevel == 1 ? "GT" : prestigeLevel == 2 ? "SX" : ""; }

void UIResultsSP::RefreshContent(const Value& payload) {
    const Level* level = Game::Level();
    // Without a level, its stage and a truck there is no run to show, and the panels keep what
    // they had.
    if (level && level->StageInfo() && level->PlayerTruckController()) {
        m_leaderboardTab1->SetIsOn(true);  // and the other one off, as they are a group
        OnLeaderboardTabClicked(0);
        ShowStage(*level->StageInfo());
        ShowRun(*level, *level->PlayerTruckController());
        ShowBest(*level->StageInfo(), *level->PlayerTruckController());
        ShowGoal(*level->StageInfo());
    }
    VorlaScreenBase::RefreshContent(payload);
}

void UIResultsSP::ShowStage(const StageInfo& stage) {
    SetLine(m_levelNameText, stage.LocalisedName());
    // Called on the spot, so logo holds a sprite or null. Day, night and sunset variants of a
    // landscape share one logo.
    const auto logo = [&]() -> std::shared_ptr<Sprite> {
        switch (stage.m_environmentType) {
            case EnvironmentType::Tropical:
            case EnvironmentType::TropicalNight:
            case EnvironmentType::TropicalSunset: return m_tropicalLogo;
            case EnvironmentType::Snow:
            case EnvironmentType::SnowNight:
            case EnvironmentType::SnowSunset: return m_arcticLogo;
            case EnvironmentType::Canyon:
            case EnvironmentType::CanyonNight: return m_canyonLogo;
        }
        LogError("Undefined level type!", this);
        return nullptr;
    }();
    // An unknown landscape or an unset sprite leaves the former logo in place.
    if (m_levelLogo && logo) m_levelLogo->SetSprite(logo);
    SetShown(m_logoSubtitle, stage.IsNight());
    SetShown(m_logoSubtitleSunset, stage.IsSunset());
    // Both get the picture, though at most the fitting one is visible, so it needn't be known here
    // which that is.
    for (const Ref<UIImage>& hour : {m_logoSubtitle, m_logoSubtitleSunset})
        if (hour) hour->SetSprite(Sprite::Find(stage.LevelImageName()));
}

void UIResultsSP::ShowRun(const Level& level, const TruckController& truck) {
    // Whole metres on both sides: who reaches the last one has reached the finish.
    const int reached = static_cast<int>(truck.CourseDistance()), goal = static_cast<int>(level.GetLevelDistance());
    const bool hasSucceeded = reached >= goal;
    m_coinsPanel->SetActive(level.NormalCurrencyCollected() > 0);
    m_coinsText->SetText("+" + std::to_string(level.NormalCurrencyCollected()));
    SetShown(m_successText, hasSucceeded);
    SetShown(m_failText, !hasSucceeded);
    if (hasSucceeded) {
        SetLine(m_scoreText, UIRaceScreen::TimeAsString(level.RaceTime()));
        // The distance lines are emptied, so that they vanish and nothing from an earlier failure
        // stands beside the time.
        SetLine(m_metresText, "");
        SetLine(m_maxDistanceText, "");
        return;
    }
    ShowFailure(truck);
    const std::string metres = Player::GetDistanceCharacterString();
    // A failure at 350 of 1200 m is split over three texts: "350", the unit, and "/1200" with the
    // unit, so that each can have its own size.
    SetLine(m_scoreText, std::to_string(reached));
    SetLine(m_metresText, metres);
    SetLine(m_maxDistanceText, "/" + std::to_string(goal) + metres);
}

void UIResultsSP::ShowFailure(const TruckController& truck) {
    const Truck* driven = Game::Player()->LoadedTruck();
    // Fills the placeholder in the texts that name the truck; it is empty when no truck is loaded.
    const ValueList name{driven ? driven->LocalisedName() : std::string()};
    switch (truck.CauseOfDeath()) {
        case CauseOfDeath::Mascot: SetLine(m_failText, VorlaCore::LocaliseFormat("RESULT_LOST_MASCOT", name)); break;
        case CauseOfDeath::NoFuel: SetLine(m_failText, VorlaCore::Localise("RESULT_OUT_OF_FUEL")); break;
        case CauseOfDeath::Fell: SetLine(m_failText, VorlaCore::Localise("RESULT_FELL_OUT")); break;
        case CauseOfDeath::Exploded: SetLine(m_failText, VorlaCore::LocaliseFormat("RESULT_EXPLODED", name)); break;
        default: break;  // given up: the words stay
    }
    Save& save = *SaveManager::Current();
    // The tip about the mascot is opened once per save, at the first run lost that way. The flag
    // is set before the popup opens, so refreshing this screen again doesn't bring a second one.
    if (truck.CauseOfDeath() != CauseOfDeath::Mascot || save.m_seenMascotWarning) return;
    save.m_seenMascotWarning = true;
    VorlaScreenManager::OpenPopup(PopupNames::TutorialMascotPopup);
    AnalyticsCollector::Get()->Report("Flow.MascotTip");
}

void UIResultsSP::ShowBest(const StageInfo& stage, const TruckController& truck) {
    // "1:23.45" stands as a large "1:23" and a small ".45".
    const std::string best = stage.PbAsString();
    const size_t cut = best.find('.');
    // Without a dot, cut is npos: the whole text goes into the large part, and the small one is
    // empty and hidden.
    SetLine(m_pbText, best.substr(0, cut));
    SetLine(m_pbText2, cut == best.npos ? "" : best.substr(cut));

    // A stage without a best vehicle has none to show, so the Micro stands in for the picture.
    const VehicleType type = stage.BestVehicle() == VehicleType::None ? VehicleType::Micro : stage.BestVehicle();
    const int prestige = stage.BestVehiclePrestigeLevel();
    const Truck* bestTruck = Game::TruckLibrary()->GetTruckByType(type);
    if (m_vehicleImage && bestTruck) m_vehicleImage->SetSprite(bestTruck->GetThumbnail(prestige));
    m_newRecordObject->SetActive(truck.HasSetNewRecord());
    m_prestigeObject->SetActive(prestige > 0);
    SetLine(m_prestigeText, PrestigeBadge(prestige));
}

// How to go on: with what there is to win here, else with what opens the next stage,
// unless that waits behind the key already.
void UIResultsSP::ShowGoal(const StageInfo& stage) {
    const IUnlockable* goal = stage.NextGoal();
    // A goal on this stage comes first, and the search below is skipped when there is one.
    std::string words = goal ? goal->FirstUnlockCriterion()->GoalString(goal->LocalisedName()) : "";
    if (!goal && !Game::SetLibrary()->GetPendingStageUnlock()) {
        const std::vector<StageInfo*> stages = Game::SetLibrary()->AvailableStages();
        // The first locked stage in the library's order is the next one; with none left, goal
        // stays null and the panel is hidden.
        const auto next = std::ranges::find_if(stages, [](const StageInfo* locked) { return !locked->IsUnlocked(); });
        goal = next == stages.end() ? nullptr : *next;
        // A locked stage without a criterion leaves the words empty, and so hides the panel as
        // well.
        if (goal && goal->FirstUnlockCriterion())
            words = goal->LocalisedName() + ": " + goal->FirstUnlockCriterion()->ToString();
    }
    m_goalPanel->SetActive(!words.empty());
    m_goalText->SetText(words);
    if (goal) m_goalIcon->SetSprite(goal->DefaultIcon());
}

void UIResultsSP::OnLeaderboardTabClicked(int index) {
    const StageInfo* stage = Game::Player() ? Game::Player()->SelectedStage() : nullptr;
    if (!stage || !m_leaderboardScrollRect) return;
    // The choice has to agree with the one the rows make from their view index, or the number of
    // rows would belong to the other ranking.
    const Leaderboard* leaderboard = index == 0 ? stage->Leaderboard() : stage->RosterLeaderboard();
    // The view is set ahead of the count and the refresh, as the rows read it to find their
    // entries. A missing ranking gives no rows.
    m_leaderboardScrollRect->SetItemViewIndex(index);
    m_leaderboardScrollRect->SetItemCount(leaderboard ? leaderboard->NumEntries() : 0);
    m_leaderboardScrollRect->RefreshContent();
}

void UIResultsSP::OnInviteButton() { Player::InviteFriends("ResultsScreen"); }

// --- Sounds of its appearing

void UIResultsSP::OnShowLevelTitle() { PlaySound(SoundClipNames::ResultsLand); }
void UIResultsSP::OnShowLevelStatus() { PlaySound(SoundClipNames::ResultsLand); }
void UIResultsSP::OnShowLevelScore() {
    const TruckController* truck = Game::Level() ? Game::Level()->PlayerTruckController() : nullptr;
    // A new record is announced as the score lands, in place of the usual thud.
    PlaySound(truck && truck->HasSetNewRecord() ? SoundClipNames::NewRecord : SoundClipNames::ResultsLand);
}
void UIResultsSP::OnShowLevelPersonalBest() { PlaySound(SoundClipNames::ResultsLand); }
void UIResultsSP::OnShowLevelLeaderboard() { PlaySound(SoundClipNames::ResultsWhoosh); }
void UIResultsSP::OnShowExtraActions() { PlaySound(SoundClipNames::ResultsWhoosh); }

// --- Coming and going

void UIResultsSP::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    UILevelSelectScreen::Prepare(*this);
    // The preview stays disabled until the recorder reports that it has stopped with success. That
    // may come later, so the callback checks that the screen and its button are still there.
    if (m_previewRecordingButton) m_previewRecordingButton->SetEnable(false, 0);
    if (RecordingManager* recorder = RecordingManager::Active()) {
        recorder->StopRecording(RecordingManager::StopRecordingAction::None,
                                [self = Ref<UIResultsSP>(this)](bool success) {
                                    if (self && self->m_previewRecordingButton)
                                        self->m_previewRecordingButton->SetEnable(success, success ? 1 : 0);
                                });
    }
    if (Game::Level() && Game::Level()->PlayerHasFinished())
        PlaySound(SoundClipNames::ResultsFanfare);
    else
        EventRouter::Global().RouteEvent(AudioEventCode::RaceLost);
    PlayerOffers* offers = Game::Player() ? Game::Player()->Find<PlayerOffers>() : nullptr;
    // Offers hold back while another popup is open, so that they don't pile up on it.
    if (offers && Game::ScreenManager() && !Game::ScreenManager()->IsAnyPopupOpen()) offers->TriggerAnyNewOffers();
}

void UIResultsSP::OnWillTransitionOut() {
    VorlaScreenBase::OnWillTransitionOut();
    // Stays null for a screen that was never open, which makes OnHasTransitionedOut do nothing.
    m_raced = WasEverOpen() && Game::Level() ? Game::Level()->StageInfo() : nullptr;
    RecordingManager* recorder = WasEverOpen() ? RecordingManager::Active() : nullptr;
    if (!recorder) return;
    // The recording can be previewed from this screen, so it is dropped on leaving.
    recorder->DiscardRecording();
    EventRouter::Global().RouteEvent(UIEventCode::ToggleRecordButton);
}

void UIResultsSP::OnHasTransitionedOut() {
    VorlaScreenBase::OnHasTransitionedOut();
    StageInfo* stage = m_raced.Get();  // the next one may be loading by now
    if (!stage) return;
    // Rewards that the player didn't collect row by row are issued here, so leaving early costs
    // him nothing.
    if (stage->Leaderboard()) stage->Leaderboard()->IssueAllRewards();
    const VorlaScreenBase* next = Game::ScreenManager()->CurrentScreen();
    const bool isInMenu = next && next->DisableGameRendering();  // quick hands are on the start line by now
    // The hint towards a better truck waits for a screen that doesn't render the game, as a popup
    // would get in the way of a starting race.
    if (!isInMenu || !stage->ShouldShowVehicleSignpost()) return;
    OpenPopupWithPayload(PopupNames::VehicleSignPostPopup, Value(stage->RecommendedTruck()));
    // Counting starts afresh, so the hint doesn't return at once after the next failure.
    stage->ResetFailureCount();
}

// The level has paid for all overtaken ghosts as the pause began.
void UIResultsSP::OnPause(bool isPaused) {
    // Redrawing the rows on return takes away the reward buttons of entries that are already paid.
    if (!isPaused && IsOpen() && WasEverOpen()) m_leaderboardScrollRect->RefreshContent();
}

void UIResultsSP::OnContinueButton() {
    if (m_previewRecordingButton) m_previewRecordingButton->SetEnable(false, 0);
    AdsManager* ads = Game::AdsManager();
    const bool isInterstitialDue = ads->ShouldShowInterstitial();
    // A due interstitial goes before the timed offer, even if it turns out not to be ready. The
    // offer also needs a loaded video and no other popup in its way.
    const bool hasOffer = ads->CanShowTimeRewardPopup() && !isInterstitialDue &&
                          !Game::ScreenManager()->IsAnyPopupOpen() &&
                          ads->IsAdCached(AdsManager::ZoneType::RewardPopup);
    if (hasOffer) {
        // The offer's end is handled like a closed interstitial, and that leads on to the next
        // screen.
        VorlaScreenManager::OpenPopup(PopupNames::TimedOfferPopup, UITimedOfferPopupData([this] { OnAdClosed(); }));
        return;
    }
    // An advert that isn't due or isn't loaded must not hold the player up.
    if (!isInterstitialDue || !ads->IsInterstitialReadyToPlay()) return GoOn();
    // Before it is shown, for it may end inside the call.
    m_onClosed = VorlaAds::Get()->AdClosed.Add(this, [this] { OnAdClosed(); });
    m_onError =
        VorlaAds::Get()->ErrorOccured.Add(this, [this](VorlaAds::ShowAdResult, const VorlaAds::ErrorDescription&) {
            if (!AdsManager::IsAdShowing()) LeaveAdvert();  // else it is about the next video
        });
    // A false result with m_onClosed still set means that no handler has moved on yet, so it is
    // done here. If one already ran inside the call, LeaveAdvert has set the id to 0, and GoOn
    // isn't called twice.
    if (!ads->ShowAdIfRequired(AdsManager::ZoneType::AfterRace, true) && m_onClosed) LeaveAdvert();
}

// An offer counts as well, so that nobody gets both after one race.
void UIResultsSP::OnAdClosed() {
    AnalyticsCollector::Get()->InterstitialShown();
    Game::AdsManager()->InterstitialViewed();
    LeaveAdvert();
}

void UIResultsSP::LeaveAdvert() {
    // The ids are zeroed as the handlers are removed, which is what OnContinueButton tests after
    // its call.
    VorlaAds::Get()->AdClosed.Remove(std::exchange(m_onClosed, 0));
    VorlaAds::Get()->ErrorOccured.Remove(std::exchange(m_onError, 0));
    GoOn();
}

void UIResultsSP::GoOn() {
    // A stage waiting to be unlocked is shown on the stage selection first; otherwise the player
    // goes straight to choosing a truck.
    const bool isStageWaiting = Game::SetLibrary()->GetPendingStageUnlock() != nullptr;
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen,
                                     isStageWaiting ? ScreenNames::LevelSelect : ScreenNames::VehicleSelect);
}
