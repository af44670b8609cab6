#include "ui/screens/menu/UIMainMenu.h"

#include "engine/scene/World.h"
#include "engine/ui/EventSystem.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/stages/UILevelSelectScreen.h"

COMPONENT(UIMainMenu)

namespace {

// The last lesson is due when Zest has hit the ground for the first time. Who drives so well that he never
// does needs no lesson, but shall not stay a beginner for ever.
bool IsTiltTipDue(const Save& save) {
    constexpr int k_races = 5;
    if (save.m_onboardingStep != OnBoardingStep::Pedals3Pending)
        return save.m_onboardingStep == OnBoardingStep::Pedals3;
    return Game::SetLibrary() && Game::SetLibrary()->TotalNumRuns() >= k_races;
}

}  // namespace

void UIMainMenu::RefreshContent(const Value& payload) {
    const auto data = PayloadAs<UIMainMenuData>(payload);
    m_isStartLine = data && data->m_isStartLine;
    VorlaScreenBase::RefreshContent(payload);
}

void UIMainMenu::OnWillTransitionIn() {
    if (Level* level = Game::Level()) {
        if (level->HasRaceStarted()) {
            level->PlayerTruckController()->RefillFuel();
            level->Reset(false);
        } else {
            level->SetupRace();
        }
    }
    Save* save = SaveManager::Current();
    if (save && IsTiltTipDue(*save)) {
        VorlaScreenManager::OpenPopup(PopupNames::TutorialTiltPopup);
        save->m_onboardingStep = OnBoardingStep::Complete;
        AnalyticsCollector::Get()->Report("Flow.TiltTip");
    }
    VorlaScreenBase::OnWillTransitionIn();
}

void UIMainMenu::OnHasTransitionedIn() {
    VorlaScreenBase::OnHasTransitionedIn();
    UILevelSelectScreen::Prepare(*this);
}

// There is nothing behind the menu, but the pedals get the arrow keys back.
void UIMainMenu::OnBackButton() {
    VorlaScreenBase::OnBackButton();
    if (EventSystem* events = EventSystem::Current()) events->Select(nullptr);
}
