/*
 * Picks a stage, shows its name and picture, loads it and then moves on to the race screen. The
 * stage is chosen before the transition in, and loading starts once that has ended; the loaded
 * event then starts the routine that sets up the race.
 */
#include "ui/screens/results/UINextRace.h"

#include "engine/ui/UIImage.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"

COMPONENT(UINextRace)

namespace {

constexpr double k_secondsToRead = 1.8;  // what was earned; known stages start at once

}  // namespace

void UINextRace::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    if (Game::SetLibrary()) ChooseStage();
    if (!m_stage) return;
    if (m_levelNameText) m_levelNameText->SetText(m_stage->LocalisedName());
    if (m_levelImage) m_levelImage->SetSprite(Sprite::Find(m_stage->LevelImageName()));
    if (m_newLevelObject) m_newLevelObject->SetActive(m_isNew);
}

void UINextRace::ChooseStage() {
    // A stage waiting to be unlocked comes first and is unlocked here, then the selected one, then
    // the last loaded.
    m_stage = Game::SetLibrary()->GetPendingStageUnlock();
    m_isNew = m_stage != nullptr;
    if (m_isNew) m_stage->SetIsUnlocked(true);
    if (!m_stage) m_stage = Game::SelectedStage();
    if (!m_stage) m_stage = Game::LastLoadedStage();
}

void UINextRace::OnHasTransitionedIn() {
    VorlaScreenBase::OnHasTransitionedIn();
    if (!m_stage) return;
    // Added before the load begins, so that a load ending inside the call is noticed too.
    m_onLoaded = Game::OnLevelLoaded().Add(this, [this](bool) { StartRoutine(StartRace()); });
    Game::Get()->LoadStage(m_stage.Get(), true, false);
}

Routine UINextRace::StartRace() {
    // Later loads from elsewhere must not start this routine again.
    Game::OnLevelLoaded().Remove(m_onLoaded);
    if (m_isNew) co_await RealSeconds(k_secondsToRead);
    if (Game::Level()) Game::Level()->SetupRace();
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::RaceScreen);
}
