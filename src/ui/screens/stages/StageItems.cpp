/*
 * Fills an item in the row of stages from its index, and sets the words on a stage's banner. An
 * item looks its stage up in the library's available stages on each index change, so its index has
 * to count along that same list.
 */
#include "ui/screens/stages/StageItems.h"

#include "engine/ui/UIImage.h"
#include "game/progression/SetLibrary.h"
#include "game/shell/Game.h"

COMPONENT(UILevelScrollerItem)
COMPONENT(UILevelBanner)

void UILevelScrollerItem::OnIndexChanged(int index) {
    VorlaScrollerItem::OnIndexChanged(index);
    const std::vector<StageInfo*> stages =
        Game::SetLibrary() ? Game::SetLibrary()->AvailableStages() : std::vector<StageInfo*>();
    // Without a library the list is empty, so the item keeps what it showed before.
    if (index < 0 || index >= static_cast<int>(stages.size())) return;
    const StageInfo& stage = *stages[static_cast<size_t>(index)];
    if (m_itemText) m_itemText->SetText(stage.EnvironmentName());
    if (m_itemText2) m_itemText2->SetText(stage.DisplayNameShort());
    if (m_lock) m_lock->SetActive(!stage.IsUnlocked());
    if (m_thumbnail) m_thumbnail->SetSprite(Sprite::Find(stage.LevelIconName()));
    GetObject().SetName("LevelButton" + std::to_string(index));
}

void UILevelScrollerItem::Select(bool isSelected, bool fromScrollRect) {
    VorlaScrollerItem::Select(isSelected, fromScrollRect);
    // Asks for the state after the base class has handled the call, not for the argument.
    if (m_button) m_button->SetInteractable(!IsSelected());  // a second press would choose nothing
}

void UILevelBanner::SetLevelText(const std::string& levelNumber) {
    if (m_levelText) m_levelText->GetObject().SetActive(!levelNumber.empty());
    if (m_levelNumberText) m_levelNumberText->SetText(levelNumber);
}

void UILevelBanner::SetPlace(const std::string& name) {
    // Comes first, so the name is taken as it stands and not as a key to translate.
    m_placeText->SetIsLocalised(false);
    m_placeText->SetText(name);
}
