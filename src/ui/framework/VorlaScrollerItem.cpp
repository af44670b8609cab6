/*
 * Runs one reusable entry of a scrolling list: it shows the index it is given, grows or shrinks
 * when expanded and marks itself when selected. Setup runs once, from waking or from the first
 * index, whichever comes first. Size, expansion and selection are reported through callbacks,
 * which an index change silences for sizes. A row is an entry that passes its index on to several
 * cells.
 */
#include "ui/framework/VorlaScrollerItem.h"

#include <algorithm>

#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "engine/ui/RectTransform.h"
#include "ui/framework/VorlaAnimatedUI.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

COMPONENT(VorlaScrollerItem)
COMPONENT(VorlaScrollRectRow)

void VorlaScrollerItem::OnWake() {
    if (!m_isSetup) Setup();
    ShowGlow();
}

void VorlaScrollerItem::OnDestroy() {
    // A resize or selection that still comes after this reaches no listener.
    m_onDimensions = m_onExpanded = nullptr;
    m_onSelected = nullptr;
}

void VorlaScrollerItem::Setup() {
    m_isSetup = true;
    m_animator = Find<VorlaAnimatedUI>();
    if (!m_selectionGlow) m_useProceduralSelection = false;
}

void VorlaScrollerItem::ShowGlow() {
    if (m_useProceduralSelection && m_selectionGlow) m_selectionGlow->SetEnabled(m_isSelected);
}

void VorlaScrollerItem::OnSizeChanged() {
    if (m_onDimensions && !m_ignoreCallbacks) m_onDimensions(*this);
}

void VorlaScrollerItem::SetIndex(int index) {
    m_ignoreCallbacks = true;
    // The destructor lifts the silence on every way out of SetIndex, so an exception can't leave
    // the item mute.
    struct Heard {
        bool& isIgnored;
        ~Heard() { isIgnored = false; }
    } again{m_ignoreCallbacks};
    OnIndexChanged(index);
    // Set last: during OnIndexChanged m_index still holds the previous index.
    m_index = index;
}

void VorlaScrollerItem::OnIndexChanged(int index) {
    if (!m_isSetup) Setup();
    if (m_itemText) {
        m_itemText->SetText(m_itemTextFormat.empty() ? std::to_string(index)
                                                     : FormatText(m_itemTextFormat, {index + 1}));
    }
    m_baseSize = GetRectTransform().Size();
    if (!m_isExpanded) return;
    Expand(false);
    if (m_animator) m_animator->FastForward("Normal");
}

// --- Expanding

void VorlaScrollerItem::Expand(bool isExpanded) {
    if (m_isExpanded == isExpanded) return;
    m_isExpanded = isExpanded;
    // Only opening is reported, and before the size begins to change.
    if (isExpanded && m_onExpanded) m_onExpanded(*this);
    if (m_useProceduralExpansion) {
        // Two routines would both write the size. m_expansion is kept, so an item closed at 0.6
        // shrinks from there, not from 1.
        StopRoutine(m_expanding);
        // The routine divides by m_expansionTime, so zero has to be handled here.
        if (m_expansionTime <= 0) {
            m_expansion = isExpanded ? 1 : 0;
            GetRectTransform().SetSize(m_baseSize + Vec2(m_expansionDeltaX, m_expansionDeltaY) * m_expansion);
        } else {
            m_expanding = StartRoutine(ExpansionRoutine(isExpanded ? 1 : 0));
        }
    }
    if (m_useAnimator && m_animator) m_animator->SetTrigger(isExpanded ? "Expanded" : "Normal");
}

Routine VorlaScrollerItem::ExpansionRoutine(float targetExpansion) {
    const float direction = targetExpansion >= m_expansion ? 1.0f : -1.0f;
    for (bool isDone = false; !isDone;) {
        // Real time: with 0.5 s and frames of 0.1 s, each adds about 0.2.
        m_expansion += direction * static_cast<float>(GetWorld().Time().realDelta) / m_expansionTime;
        isDone = m_expansion <= 0 || m_expansion >= 1;
        m_expansion = std::clamp(m_expansion, 0.0f, 1.0f);
        // A curve that overshoots is cut off at the base and the full size.
        const float eased = std::clamp(CurveUtils::ApplyCurve(m_expansionCurve, m_expansion), 0.0f, 1.0f);
        GetRectTransform().SetSize(m_baseSize + Vec2(m_expansionDeltaX, m_expansionDeltaY) * eased);
        co_await NextFrame();
    }
}

// --- Selecting

void VorlaScrollerItem::Select(bool isSelected, bool fromScrollRect) {
    if (m_isSelected != isSelected) {
        m_isSelected = isSelected;
        // The list's own choice isn't reported back to it. Deselecting is reported too, with the
        // same index.
        if (m_onSelected && !fromScrollRect) m_onSelected(m_index);
        ShowGlow();
    }
    // Reached even if the selection is unchanged, so a call from the list also puts the animator
    // in the matching state, without a transition.
    if (!m_useAnimator || !m_animator) return;
    const char* state = m_isSelected ? "Selected" : "Normal";
    if (fromScrollRect)
        m_animator->FastForward(state);
    else
        m_animator->SetTrigger(state);
}

void VorlaScrollerItem::ToggleSelected() {
    if (!m_isSelected || m_allowDeselection) Select(!m_isSelected, false);
}

// --- Rows

void VorlaScrollRectRow::Setup() {
    VorlaScrollerItem::Setup();
    // Buttons that are already there are kept; their number must then equal m_columns, or
    // OnIndexChanged logs an error and leaves the cells alone.
    if (!m_buttons.empty() || !m_buttonTemplate) return;
    for (int i = 0; i < m_columns; ++i) m_buttons.emplace_back(GetRowItem());
}

VorlaScrollRectRow::RowItem* VorlaScrollRectRow::GetRowItem() {
    Object& cell = Clone(m_buttonTemplate->GetObject(), {.parent = &GetObject()});
    cell.SetActive(true);
    auto* toggle = cell.Find<VorlaToggle>();
    if (toggle && m_toggleGroup) toggle->SetGroup(m_toggleGroup.Get());
    // A cell without a RowItem gives null, which still counts as a column and is skipped when
    // indices are dealt out.
    return cell.Find<RowItem>();
}

void VorlaScrollRectRow::OnIndexChanged(int index) {
    VorlaScrollerItem::OnIndexChanged(index);
    if (m_buttons.empty()) return;
    if (static_cast<int>(m_buttons.size()) != m_columns) {
        LogError(FormatText("Something went wrong when setting up a multi-column scroller. Expected {0} buttons but "
                            "found {1}",
                            {m_columns, static_cast<int>(m_buttons.size())}),
                 this);
        return;
    }
    for (int i = 0; i < m_columns; ++i) {
        // Row 2 of 4 columns gives its cells 8 to 11.
        if (RowItem* cell = m_buttons[static_cast<size_t>(i)].Get()) cell->OnIndexChanged(index * m_columns + i);
    }
}
