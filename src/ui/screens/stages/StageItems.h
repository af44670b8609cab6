#pragma once

#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScrollerItem.h"
#include "ui/framework/VorlaText.h"

class UIImage;

// A stage in the row of stages.
class UILevelScrollerItem : public VorlaScrollerItem {
public:
    void OnIndexChanged(int index) override;
    void Select(bool isSelected, bool fromScrollRect) override;

    Ref<Object> m_lock;
    Ref<UIImage> m_thumbnail;
    Ref<VorlaText> m_itemText2;  // its number; the name is m_itemText
    Ref<VorlaButton> m_button;
    FIELDS_AFTER(VorlaScrollerItem, m_lock, m_thumbnail, m_itemText2, m_button)
};

// Says where a stage lies, and its number. There is a template for each environment.
class UILevelBanner : public UIComponent {
public:
    void SetLevelText(const std::string& levelNumber);  // empty: no number
    void SetPlace(const std::string& name);             // more exactly than its template does

    Ref<VorlaText> m_levelText, m_levelNumberText, m_placeText;
    FIELDS_AFTER(UIComponent, m_levelText, m_levelNumberText, m_placeText)
};
