#pragma once

#include "engine/base/Maths.h"
#include "ui/framework/VorlaScrollerItem.h"
#include "ui/framework/VorlaText.h"

class Texture;
class UIButton;
class UIImage;
class UIRawImage;

std::string PrestigeBadge(int prestigeLevel);  // "GT", "SX"

// A row of a stage's ranking. View 0 are friends and ghosts, view 1 the
// player's own trucks.
class UILeaderboardScrollerItem : public VorlaScrollerItem {
public:
    UILeaderboardScrollerItem() { m_itemTextFormat = "{0}"; }  // the rank alone
    void OnIndexChanged(int index) override;
    void OnRewardButtonClicked();

    Ref<VorlaText> m_nameText, m_scoreText, m_rewardText, m_prestigeText;
    Ref<UIImage> m_rewardSymbol, m_bkgImage, m_positionBkgImage, m_carImage;
    Ref<UIRawImage> m_profileImage;
    Ref<UIButton> m_rewardButton;
    Ref<Object> m_prestigeObject, m_profileObject;  // each with its ground
    Colour m_playerTextColour, m_playerBkgColour;
    FIELDS_AFTER(VorlaScrollerItem, m_nameText, m_scoreText, m_rewardText, m_prestigeText, m_rewardSymbol, m_bkgImage,
                 m_positionBkgImage, m_carImage, m_profileImage, m_rewardButton, m_prestigeObject, m_profileObject,
                 m_playerTextColour, m_playerBkgColour)
    MARKS({"m_positionBkgImage", FieldMark::Optional})
    METHODS(OnRewardButtonClicked)

protected:
    void Setup() override;

private:
    struct Row;  // what it shows now
    void ShowColours(bool isPlayer);
    void ShowAvatar(const Row& row);
    void ShowReward(const Row& row);
    void SetPicture(const std::shared_ptr<Texture>& picture);

    Colour m_bkgColor, m_textColor;  // of the others' rows
};
