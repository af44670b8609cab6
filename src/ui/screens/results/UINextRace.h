#pragma once

#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"

class StageInfo;
class UIImage;

// Leads from one race into the next while there is no screen to choose stages
// and trucks: onto the stage that was just earned, else the same one again.
class UINextRace : public VorlaScreenBase {
public:
    void OnWillTransitionIn() override;
    void OnHasTransitionedIn() override;

    Ref<VorlaText> m_levelNameText;
    Ref<UIImage> m_levelImage;
    Ref<Object> m_newLevelObject;  // says that it was just earned
    FIELDS_AFTER(VorlaScreenBase, m_levelNameText, m_levelImage, m_newLevelObject)

private:
    void ChooseStage();
    Routine StartRace();

    Ref<StageInfo> m_stage;
    bool m_isNew = false;
    int m_onLoaded = 0;
};
