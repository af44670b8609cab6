#pragma once

#include <optional>
#include <set>
#include <string>

#include "game/progression/looks/CustomisationItem.h"
#include "ui/framework/ScreenTransitionListener.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

class UIImage;

// A truck in the garage's row. One with a crown stands there once for each level of it.
class UIVehicleScrollerItem : public VorlaScrollerItem {
public:
    void OnIndexChanged(int index) override;
    void Select(bool isSelected, bool fromScrollRect) override;

    Ref<UIImage> m_thumbnail;
    Ref<Object> m_lock;
    Ref<VorlaButton> m_button;
    Ref<Object> m_prestigeObject;
    Ref<VorlaText> m_prestigeText;
    FIELDS_AFTER(VorlaScrollerItem, m_thumbnail, m_lock, m_button, m_prestigeObject, m_prestigeText)
};

// A paint job, a hub or a mascot that can be tried on.
class UICustomisationButton : public VorlaScrollRectRow::RowItem {
public:
    void OnWake() override;
    void OnIndexChanged(int index) override;
    void SetItem(std::optional<CustomisationItem> item);
    void UpdateButton();
    void ShowSelection();  // is it the one that the truck shows?

    CustomisationItem::Category m_category = CustomisationItem::Category::None;
    Ref<VorlaText> m_nameLabel, m_priceLabel;
    Ref<UIImage> m_thumbnail;
    Ref<Object> m_costObject, m_locked, m_signPost;
    FIELDS_AFTER(VorlaScrollRectRow::RowItem, m_category, m_nameLabel, m_priceLabel, m_thumbnail, m_costObject,
                 m_locked, m_signPost)

private:
    void OnToggled(bool isOn);
    bool m_ignoreToggle = false;
    int m_index = 0;
    std::optional<CustomisationItem> m_item;
    Ref<VorlaToggle> m_toggle;
};

// The list on one of the tabs with looks.
class UICustomisationPanel : public ScreenTransitionListener {
public:
    void OnEnable() override;
    void OnWillTransitionIn() override;
    void SetRowCount(int itemCount);
    void Reset();  // to its start, with what the truck has now
    void UpdateButtons();
    void ShowSelection();
    bool IsNew(const CustomisationItem& item);  // until it is worn or the garage is left

    Ref<VorlaScrollRect> m_scrollRect;
    FIELDS_AFTER(ScreenTransitionListener, m_scrollRect)

private:
    template <class F>
    void EachButton(const F& call);
    int ItemCount() const;

    std::set<std::string> m_newItems;  // by id, once they were seen: the manager tells only once
};
