#pragma once

#include <vector>

#include "engine/ui/RectTransform.h"
#include "ui/framework/VorlaScrollerItem.h"

class CanvasGroup;

// A list of any length from a few items: those that leave on one side come back
// on the other with the next index.
//
//   <list id="scrollRect" at="bl 28 24 762 104" item="stage" spacing="11"/>
//
//   m_scrollRect->SetItemCount(levels.size());
//   m_scrollRect->RefreshContent();   // the data has changed
//   m_scrollRect->AutoScroll(7);      // runs there; Snap jumps
//
// Horizontal lists measure to the right, vertical ones upwards, so that their
// items lie at negative places. Positions are those of an item's left or upper
// edge in the content, which moves within the viewport. VorlaScrollRect.cpp
// holds the items, ScrollMotion.cpp what moves them.
class VorlaScrollRect : public UIComponent {
public:
    MEMBER_ENUM(ScrollerType, Horizontal, Vertical)
    MEMBER_ENUM(ItemScalingMode, None, KeepAspectRatio, BreakAspectRatio, Scale)
    MEMBER_ENUM(ShortAlignment, LeftOrTop, Middle, RightOrBottom)
    MEMBER_ENUM(MovementType, Unrestricted, Elastic, Clamped)

    struct ScrollerComponentsBlock {  // made when the file leaves them out
        Ref<RectTransform> m_viewport, m_maskRect, m_content;
        FIELDS(m_viewport, m_maskRect, m_content)
    };
    struct AutoscrollBlock {
        float m_autoscrollForce = 5000;        // units/s²
        float m_autoscrollNearLimit = 100;     // units from the target, under which the force fades
        float m_autoscrollNearDamping = 0.2f;  // of the speed, each frame near the target
        int m_autoscrollTeleportThresh = 100;  // items; what is farther is jumped to. 0: never
        FIELDS(m_autoscrollForce, m_autoscrollNearLimit, m_autoscrollNearDamping, m_autoscrollTeleportThresh)
    };
    struct ScrollerAdvancedBlock {
        int m_itemBuffer = 1;               // items kept beyond each end of what is seen
        float m_dragDisableThreshold = 40;  // units of drag after which the items can't be pressed
        MovementType m_movementType = MovementType::Elastic;
        float m_elasticBuffer = 150;  // units that it can be pulled past an end
        float m_elasticConstant = 10;
        bool m_inertia = true;
        float m_decelerationRate = 0.135f;                              // a quarter of it is lost each frame
        float m_scrollSensitivity = 1, m_scrollWheelSensitivity = 120;  // the latter in units a notch
        bool m_resetFocusOnShow = false;
        bool m_setupAtEndOfFrame = true;
        bool m_allowMultipleExpaned = false;
        float m_itemExpansionTime = 0.5f;  // s for which a newly expanded item is kept in view
        Ref<RectTransform> m_overrideHitZone;
        ShortAlignment m_shortAlignment = ShortAlignment::LeftOrTop;  // of a list that doesn't fill its viewport
        int m_selectedIndex = -1;
        AutoscrollBlock m_autoscroll;
        FIELDS(m_itemBuffer, m_dragDisableThreshold, m_movementType, m_elasticBuffer, m_elasticConstant, m_inertia,
               m_decelerationRate, m_scrollSensitivity, m_scrollWheelSensitivity, m_resetFocusOnShow,
               m_setupAtEndOfFrame, m_allowMultipleExpaned, m_itemExpansionTime, m_overrideHitZone, m_shortAlignment,
               m_selectedIndex, m_autoscroll)
    };

    int ItemCount() const { return m_numberOfItems; }
    void SetItemCount(int count);
    void SetCellCount(int count);                          // of a grid: so many rows as they fill
    int SelectedIndex() const { return m_selectedIndex; }  // -1: none
    void SetSelectedIndex(int index);
    int ItemViewIndex() const { return m_itemViewIndex; }
    void SetItemViewIndex(int index);
    bool IsMasked() const { return m_isMasked; }
    void SetIsMasked(bool isMasked);
    void RefreshContent();  // every item reads its data again
    Object* Content() const;
    const std::vector<VorlaScrollerItem*>& Items() const { return m_itemList; }  // as displayed, from the start

    // To item `focus`, counted from 0; the fraction says where in it the middle is.
    void Snap(float focus);
    void SnapNormalized(float part) { Snap(static_cast<float>(m_numberOfItems) * part - 1); }
    void ResetPosition() { Snap(m_startingFocus - 1); }
    void AutoScroll(float focus);
    void AutoScrollNormalized(float part) { AutoScroll(static_cast<float>(m_numberOfItems) * part - 1); }
    bool IsAutoScrolling() const { return m_isAutoScrolling; }
    bool IsDragging() const { return m_isDragging; }

    void OnStart() override;
    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnSizeChanged() override;
    void OnCanvasChanged() override;

    FIELDS_AFTER(UIComponent, m_type, m_isLooped, m_isMasked, m_itemTemplate, m_spacing, m_padding, m_numberOfItems,
                 m_itemScalingMode, m_scaleItemsToFit, m_startingFocus, m_components, m_advanced)

    ScrollerType m_type = ScrollerType::Horizontal;
    bool m_isLooped = false;                // the first comes after the last, and the reverse
    Ref<VorlaScrollerItem> m_itemTemplate;  // in a file: item="stage", a part
    float m_spacing = 10, m_padding = 10;
    ItemScalingMode m_itemScalingMode = ItemScalingMode::None;
    float m_scaleItemsToFit = 3.5f;  // so many fill the viewport
    float m_startingFocus = 1;       // counted from 1
    ScrollerComponentsBlock m_components;
    ScrollerAdvancedBlock m_advanced;

protected:
    virtual void OnItemInstantiated(VorlaScrollerItem&) {}
    virtual void OnItemDestroyed(VorlaScrollerItem&) {}
    virtual void OnItemSelected(int index);

private:
    using ItemList = std::vector<VorlaScrollerItem*>;

    // --- Items
    bool IsHorizontal() const { return m_type == ScrollerType::Horizontal; }
    void Build();
    void MakeComponents();
    void PrepareTemplate();
    void CloneItems();
    void GiveIndex(VorlaScrollerItem& item, int index);
    void SetItemIndex(VorlaScrollerItem& item, int index) const;
    void CheckItemCount();
    void CheckWrapping();
    void Rebuild(ItemList unclipped, ItemList back, ItemList front);
    void ResetToLastSafeIndex();
    void LayOutFrom(int index);  // the first item shows that one, the others those after it
    void Place(VorlaScrollerItem& item, float along);
    void ItemSizeChanged(VorlaScrollerItem& item);
    void ItemExpanded(VorlaScrollerItem& item);
    void KeepExpandingInView();
    void CheckSize();
    Routine BuildAtEndOfFrame();
    Routine RebuildAtEndOfFrame();
    void ApplyMask();
    float ViewportLength() const;
    float PositionOf(const VorlaScrollerItem& item) const;
    float LengthOf(const VorlaScrollerItem& item) const;
    float NearEdge(const VorlaScrollerItem& item) const;  // left or upper, in the viewport
    float FarEdge(const VorlaScrollerItem& item) const;
    float ContentAt() const;
    void SetContentAt(float along);

    // --- Motion
    bool IsLive() const;
    void FollowHand();
    void StartDrag(int pointer, Vec2 pixel);
    void StopDrag();
    bool MayDragFrom(Vec2 pixel) const;
    void ApplyInertia();
    void FollowChoice();
    void FollowTarget();
    void StopAutoScroll();
    void CheckBounds();
    void Drag(float distance);
    void SetTakesPresses(bool takes);
    bool TakesPresses() const;
    bool IsInHitZone(Vec2 pixel) const;

    bool m_isMasked = false;
    int m_numberOfItems = 10;

    ItemList m_itemList;
    int m_itemCount = 0;  // how many of them take part
    bool m_isBuilt = false, m_hasBadViewport = false, m_isShort = false;
    bool m_rebuildOnEnable = false;
    Ref<UIGraphic> m_graphic;  // its canvas decides whether the list is live
    Ref<CanvasGroup> m_group;
    float m_viewportLength = 0;
    Vec2 m_itemSize{0}, m_sizeFactor{1};
    float m_itemScale = 1;
    float m_crossPosition = 0;
    int m_lastSafeIndex = 0;
    int m_selectedIndex = -1, m_itemViewIndex = 0;
    Ref<VorlaScrollerItem> m_expandingItem;
    double m_expandingUntil = 0;
    RoutineId m_routine = 0;

    bool m_isDragging = false;
    float m_speed = 0;  // units/s
    int m_pointer = 0;  // the finger, or the mouse, that drags it
    Vec2 m_lastPlace{0};
    float m_totalDrag = 0;
    double m_wheelUntil = 0;  // real time before which the wheel alone moves it
    float m_elasticForce = 0;
    bool m_hasHitMin = false, m_hasHitMax = false;
    bool m_isFocusMovement = false;  // set by Snap and keys: the ends are hard until a hand moves it
    Ref<Object> m_chosen;            // by keys
    float m_toChoice = 0;            // how far the content still goes to show it
    bool m_isAutoScrolling = false;
    float m_targetFocus = 0;
    Ref<VorlaScrollerItem> m_targetItem;
    float m_movedFrom = 0;  // the content's place at the last check
};
