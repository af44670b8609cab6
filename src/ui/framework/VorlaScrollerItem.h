#pragma once

#include <functional>
#include <string>

#include "engine/ui/UIComponent.h"
#include "foundation/CurveUtils.h"
#include "ui/framework/ScreenEvents.h"

class UIGraphic;
class UIToggleGroup;
class VorlaAnimatedUI;
class VorlaText;

// Base of everything that a VorlaScrollRect shows. The list keeps a few of them
// and gives each another index as it scrolls; then OnIndexChanged writes anew
// whatever the item shows, from the data at that index.
//
//   class UILevelSelectItem : public VorlaScrollerItem {
//       void OnIndexChanged(int index) override {
//           VorlaScrollerItem::OnIndexChanged(index);
//           m_nameText->SetText(LevelAt(index).name);
//       }
//   };
class VorlaScrollerItem : public UIComponent, public IItemEventListener {
public:
    using ItemCallback = std::function<void(VorlaScrollerItem& item)>;
    using SelectCallback = std::function<void(int index)>;

    int Index() const override { return m_index; }
    void SetIndex(int index);
    int ViewIndex() const { return m_viewIndex; }  // which of several data sets, as the list says
    void SetViewIndex(int index) { m_viewIndex = index; }
    bool IsSelected() const override { return m_isSelected; }
    bool IsExpanded() const { return m_isExpanded; }
    void ToggleExpanded() override { Expand(!m_isExpanded); }
    void ToggleSelected() override;

    virtual void OnIndexChanged(int index);
    virtual void Expand(bool isExpanded);
    virtual void Select(bool isSelected, bool fromScrollRect);

    void SetDimensionChangedCallback(ItemCallback callback) { m_onDimensions = std::move(callback); }
    void SetExpandCallback(ItemCallback callback) { m_onExpanded = std::move(callback); }
    void SetSelectCallback(SelectCallback callback) { m_onSelected = std::move(callback); }

    void OnWake() override;
    void OnDestroy() override;
    void OnSizeChanged() override;

    FIELDS_AFTER(UIComponent, m_itemText, m_itemTextFormat, m_useProceduralExpansion, m_useAnimator, m_expansionDeltaX,
                 m_expansionDeltaY, m_expansionTime, m_expansionCurve, m_useProceduralSelection, m_selectionGlow,
                 m_allowDeselection)
    METHODS(ToggleExpanded, ToggleSelected)

    Ref<VorlaText> m_itemText;  // shows the index, counted from 1
    std::string m_itemTextFormat = "Item {0}";
    bool m_useProceduralExpansion = false;  // grows when it is expanded
    bool m_useAnimator = false;             // plays "Normal", "Expanded" and "Selected"
    float m_expansionDeltaX = 100, m_expansionDeltaY = 0;
    float m_expansionTime = 0.2f;  // s
    CurveUtils::CurveType m_expansionCurve = CurveUtils::CurveType::kExpoInOut;
    bool m_useProceduralSelection = false;
    Ref<UIGraphic> m_selectionGlow;  // seen while it is selected
    bool m_allowDeselection = false;

protected:
    virtual void Setup();  // once, before the first index

private:
    friend class VorlaScrollRect;
    void ShowGlow();
    Routine ExpansionRoutine(float targetExpansion);

    ItemCallback m_onDimensions, m_onExpanded;
    SelectCallback m_onSelected;
    bool m_ignoreCallbacks = false;  // while the index is being set
    bool m_isExpanded = false, m_isSelected = false, m_isSetup = false;
    int m_index = 0, m_viewIndex = 0;
    Ref<VorlaAnimatedUI> m_animator;
    Vec2 m_baseSize{0};
    float m_expansion = 0;
    RoutineId m_expanding = 0;
};

// An item of several cells side by side: a grid. Cell i of row r shows entry
// r x columns + i; cells past the last entry hide themselves.
class VorlaScrollRectRow : public VorlaScrollerItem {
public:
    class RowItem : public UIComponent {
    public:
        virtual void OnIndexChanged(int index) = 0;
        FIELDS_AFTER(UIComponent)
    };

    void OnIndexChanged(int index) override;
    const std::vector<Ref<RowItem>>& Buttons() const { return m_buttons; }

    Ref<UIToggleGroup> m_toggleGroup;
    Ref<RowItem> m_buttonTemplate;  // in a file: cell="custom", a part
    int m_columns = 0;
    FIELDS_AFTER(VorlaScrollerItem, m_toggleGroup, m_buttonTemplate, m_columns)
    MARKS({"m_toggleGroup", FieldMark::Optional})

protected:
    void Setup() override;

private:
    RowItem* GetRowItem();
    std::vector<Ref<RowItem>> m_buttons;
};
