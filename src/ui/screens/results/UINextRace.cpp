#include "ui/screens/results/UINextRace.h"

#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"

COMPONENT(UINextRace)

void UINextRace::OnHasTransitionedIn() {
    VorlaScreenBase::OnHasTransitionedIn();
    if (!Game::SetLibrary()) return;
    StageInfo* earned = Game::SetLibrary()->GetPendingStageUnlock();
    if (earned) earned->SetIsUnlocked(true);
    StageInfo* next = earned ? earned : Game::SelectedStage();
    if (!next) next = Game::LastLoadedStage();
    m_onLoaded = Game::OnLevelLoaded().Add(this, [this](bool) { StartRace(); });
    Game::Get()->LoadStage(next, true, false);
}

void UINextRace::StartRace() {
    Game::OnLevelLoaded().Remove(m_onLoaded);
    if (Game::Level()) Game::Level()->SetupRace();
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::RaceScreen);
}
