/*
 * Walks a newcomer through four steps laid over the garage. Opening the overlay starts at step
 * one; each later step swaps the words, moves the input blocker's target and turns the garage to
 * the matching tab. Stepping past the fourth closes the overlay, which records in the save that
 * the lesson was seen.
 */
#include "ui/screens/garage/UIFtueCustomisationOverlay.h"

#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "ui/framework/FTUEInputBlocker.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/screens/garage/UIVehicleSelectScreen.h"

COMPONENT(UIFtueCustomisationOverlay)

void UIFtueCustomisationOverlay::OnWillTransitionIn() {
    VorlaScreenBase::OnWillTransitionIn();
    const VorlaScreenManager* manager = Game::ScreenManager();
    // Null when some other screen is current; the steps then still advance, but no tab is turned.
    m_screen = manager ? dynamic_cast<UIVehicleSelectScreen*>(manager->CurrentScreen()) : nullptr;
    m_step = 1;
    ShowWords();
}

void UIFtueCustomisationOverlay::GoToNextStep() {
    using Category = CustomisationItem::Category;
    switch (++m_step) {
        case 2: return ShowStep("Customisation", Category::PaintJobs);
        case 3: return ShowStep("Score", Category::Mascots);
        case 4: return ShowStep("Customisation", Category::Hubs);
        default: return Close();
    }
}

void UIFtueCustomisationOverlay::ShowStep(const char* spotlight, CustomisationItem::Category tab) {
    ShowWords();
    m_ftueBlocker->ChangeTarget(UITagNames::Custom, spotlight);
    if (m_screen) m_screen->SwitchTab(tab);
}

void UIFtueCustomisationOverlay::ShowWords() {
    int step = 0;
    // step counts along with the list, so at m_step 3 just m_onboard3 is active.
    for (const auto& words : {m_onboard1, m_onboard2, m_onboard3, m_onboard4}) words->SetActive(++step == m_step);
}

void UIFtueCustomisationOverlay::Close() {
    if (!IsOpen()) return;
    if (Save* save = SaveManager::Current()) save->m_hasSeenCustomisationFtue = true;
    // The light goes out over what pays for all this.
    if (m_screen && m_screen->IsOpen()) m_ftueBlocker->ChangeTarget(UITagNames::Custom, "Workshop");
    VorlaScreenBase::Close();
}
