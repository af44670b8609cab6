/*
 * Shows a long list with a small pool of cloned items, which get new indexes and places as the
 * list scrolls. Build measures the viewport, makes the parts that are lacking, fits the template
 * and clones the pool; CheckItemCount then finds out whether the entries fill it. m_itemList is
 * kept in the order of places, so its front and back are the anchors from which Rebuild numbers
 * and places what CheckWrapping, Snap or LayOutFrom hands it. Places grow to the right in a
 * horizontal list and fall below zero in a vertical one. A changed viewport length replaces the
 * whole pool at the end of a frame.
 */
#include "ui/framework/VorlaScrollRect.h"

#include <algorithm>
#include <cmath>

#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Masks.h"
#include "engine/ui/UIGraphic.h"

COMPONENT(VorlaScrollRect)

namespace {

constexpr float k_minViewportSize = 5, k_smallestItem = 5;  // canvas units
constexpr float k_smallestFit = 0.1f, k_largestFit = 100;   // items in the viewport

}  // namespace

// --- Places along the list's own axis

float VorlaScrollRect::ViewportLength() const {
    // Build measures before MakeComponents has filled in a missing viewport, so the list's own
    // rectangle stands in for it until then.
    const RectTransform* viewport = m_components.m_viewport.Get();
    const Vec2 size = viewport ? viewport->Size() : GetRectTransform().Size();
    return IsHorizontal() ? size.x : size.y;
}
float VorlaScrollRect::PositionOf(const VorlaScrollerItem& item) const {
    const Vec2 at = item.GetRectTransform().AnchoredPosition();
    return IsHorizontal() ? at.x : at.y;
}
// The scale counts too: in the mode Scale an item keeps the size of its rectangle, so 100 units at
// a scale of 1.4 take up 140.
float VorlaScrollRect::LengthOf(const VorlaScrollerItem& item) const {
    const Vec2 size = item.GetRectTransform().Size();
    const Vec3 scale = item.GetObject().LocalScale();
    return IsHorizontal() ? size.x * scale.x : size.y * scale.y;
}
// Turns a place in the content into one in the viewport: in a horizontal list, an item at 220 in
// content that stands at -250 has its near edge at -30, so 30 units are out of view. In a vertical
// list the near edge is the upper one.
float VorlaScrollRect::NearEdge(const VorlaScrollerItem& item) const { return PositionOf(item) + ContentAt(); }
float VorlaScrollRect::FarEdge(const VorlaScrollerItem& item) const {
    return NearEdge(item) + (IsHorizontal() ? LengthOf(item) : -LengthOf(item));
}
float VorlaScrollRect::ContentAt() const {
    if (!m_components.m_content) return 0;
    const Vec2 at = m_components.m_content->AnchoredPosition();
    return IsHorizontal() ? at.x : at.y;
}
// Needs m_content, which ContentAt can do without. The other axis is set to zero, so the content
// can't drift across the list.
void VorlaScrollRect::SetContentAt(float along) {
    m_components.m_content->SetAnchoredPosition(IsHorizontal() ? Vec2(along, 0) : Vec2(0, along));
}
void VorlaScrollRect::Place(VorlaScrollerItem& item, float along) {
    item.GetRectTransform().SetAnchoredPosition(IsHorizontal() ? Vec2(along, m_crossPosition)
                                                               : Vec2(m_crossPosition, along));
}

// --- Building

Object* VorlaScrollRect::Content() const {
    return m_components.m_content ? &m_components.m_content->GetObject() : nullptr;
}

void VorlaScrollRect::OnStart() {
    if (!m_itemTemplate) {
        LogError(
            "No item template was set for Vorla Scroll Rect searching for a valid template!\nSearching is expensive! "
            "It is much better to assign the template in the Vorla Scroll Rect directly.",
            this);
        m_itemTemplate = GetObject().FindInChildren<VorlaScrollerItem>(Inactive::Include);
        if (!m_itemTemplate) {
            LogError("No valid template found!", this);
            SetEnabled(false);
            return;
        }
    }
    if (m_advanced.m_setupAtEndOfFrame) {
        StopRoutine(m_routine);
        m_routine = StartRoutine(BuildAtEndOfFrame());
    } else {
        Build();
    }
    // This builds the list at once even if the build was put off to the end of the frame, since
    // SetSelectedIndex calls Build; the routine then finds m_isBuilt set and changes nothing.
    if (m_advanced.m_selectedIndex >= 0) SetSelectedIndex(m_advanced.m_selectedIndex);
}

Routine VorlaScrollRect::BuildAtEndOfFrame() {
    co_await FrameEnd();
    // Zero means that no build is waiting. Otherwise OnDisable would take the finished routine for
    // one that was cut off.
    m_routine = 0;
    Build();
}

void VorlaScrollRect::MakeComponents() {
    // Stretched over its parent with no difference in size, the new rectangle follows the parent's
    // changes.
    const auto make = [](const char* name, RectTransform& parent) {
        RectTransform& rect = RectOf(Object::Create(name, {.parent = &parent.GetObject()}));
        rect.SetAnchors({0, 0}, {1, 1});
        rect.SetSizeDelta({0, 0});
        rect.SetAnchoredPosition({0, 0});
        return &rect;
    };
    if (!m_components.m_viewport) m_components.m_viewport = &GetRectTransform();
    if (!m_components.m_maskRect) {
        m_components.m_maskRect = make("Mask", *m_components.m_viewport);
        // Locks and badges may stand out of their items.
        constexpr float k_overhang = 16;
        // Widens the mask across the list only, by 32 units in all; along the list it still cuts
        // at the ends of the viewport.
        m_components.m_maskRect->SetSizeDelta(2 * k_overhang * (IsHorizontal() ? Vec2(0, 1) : Vec2(1, 0)));
        m_components.m_maskRect->GetObject().Add<RectMask>();
    }
    if (!m_components.m_content) m_components.m_content = make("Content", *m_components.m_viewport);
    m_group = m_components.m_content->Find<CanvasGroup>();
    if (!m_group) m_group = &m_components.m_content->GetObject().Add<CanvasGroup>();
    // New content was made under the viewport and moves under the mask here if m_isMasked says so.
    // This also carries out a SetIsMasked that came before the parts existed.
    ApplyMask();
}

void VorlaScrollRect::Build() {
    if (m_isBuilt || !m_itemTemplate) return;
    m_viewportLength = ViewportLength();
    // Remembered so that CheckSize tries again once the length changes, although nothing is built
    // yet. A length of exactly 5 is still too small.
    m_hasBadViewport = m_viewportLength <= k_minViewportSize;
    if (m_hasBadViewport) {
        LogWarning("Unable to build Scroll Rect because the viewport is too small!", this);
        return;
    }
    MakeComponents();
    // Set before the cloning, since Snap, called below and from CheckItemCount, calls Build again;
    // that inner call has to return at once.
    m_isBuilt = true;
    PrepareTemplate();
    CloneItems();
    m_graphic = GetObject().FindInChildren<UIGraphic>(Inactive::Include);
    m_movedFrom = ContentAt();
    // Counts from one: 3 brings the third entry to the middle through Snap(2), while 1 or less
    // leaves the list at its start.
    if (m_startingFocus > 1) Snap(m_startingFocus - 1);
}

void VorlaScrollRect::PrepareTemplate() {
    const RectTransform& model = m_itemTemplate->GetRectTransform();
    m_itemSize = model.Size();
    m_crossPosition = IsHorizontal() ? model.AnchoredPosition().y : model.AnchoredPosition().x;
    // Rebuilds come through here too, and the factors for the old viewport no longer hold.
    m_sizeFactor = Vec2(1);
    m_itemScale = 1;

    const auto fit = [this](float value) { return FormatNumber(value, "#0.0"); };
    // Switches the mode off for later rebuilds as well, which then keep the template's size
    // without another warning. The lower bound also keeps the division below away from zero.
    if (m_itemScalingMode != ItemScalingMode::None && m_scaleItemsToFit < k_smallestFit) {
        LogWarning("Target item scale too small! <b>" + fit(m_scaleItemsToFit) + " < " + fit(k_smallestFit) +
                       "</b>\nItem scaling disabled!",
                   this);
        m_itemScalingMode = ItemScalingMode::None;
    } else if (m_itemScalingMode != ItemScalingMode::None && m_scaleItemsToFit > k_largestFit) {
        LogWarning("Target item scale too large! <b>" + fit(m_scaleItemsToFit) + " > 100</b>\nItem scaling disabled!",
                   this);
        m_itemScalingMode = ItemScalingMode::None;
    }
    if (m_itemScalingMode != ItemScalingMode::None) {
        // The spacing is part of each item's share: a viewport of 600 with 4 items to fit and a
        // spacing of 10 leaves 600 / 4 - 10 = 140, so a template of 100 gets the factor 1.4. Scale
        // applies it to the object, KeepAspectRatio to both sides of the rectangle, the remaining
        // mode only along the list.
        const float target = m_viewportLength / m_scaleItemsToFit - m_spacing;
        const float factor = target / (IsHorizontal() ? m_itemSize.x : m_itemSize.y);
        if (target < k_smallestItem) {
            LogWarning("Unable to fit items due to item spacing!\nItem scaling disabled!", this);
            m_itemScalingMode = ItemScalingMode::None;
        } else if (m_itemScalingMode == ItemScalingMode::Scale) {
            m_itemScale = factor;
        } else if (m_itemScalingMode == ItemScalingMode::KeepAspectRatio) {
            m_sizeFactor = Vec2(factor);
        } else {
            (IsHorizontal() ? m_sizeFactor.x : m_sizeFactor.y) = factor;
        }
    }

    RectTransform& content = *m_components.m_content;
    // The content hangs with its pivot at the start of the viewport, left or top, so that position
    // 0 is that edge and the items reach out from it. The padding is negative in a vertical list
    // because that moves the content down.
    if (IsHorizontal()) {
        content.SetAnchors({0, 0}, {0, 1});
        content.SetPivot({0, 0.5f});
        content.SetSizeDelta({m_viewportLength, 0});
        SetContentAt(m_padding);
    } else {
        content.SetAnchors({0, 1}, {1, 1});
        content.SetPivot({0.5f, 1});
        content.SetSizeDelta({0, m_viewportLength});
        SetContentAt(-m_padding);
    }
}

void VorlaScrollRect::CloneItems() {
    const Vec2 size = m_itemSize * m_sizeFactor;
    // From here on m_itemSize includes the scale, as CheckWrapping needs it for its margin. The
    // rectangles get the size without it, since the object's scale comes on top.
    m_itemSize = size * m_itemScale;
    const float length = IsHorizontal() ? m_itemSize.x : m_itemSize.y;
    // A viewport of 600, items of 100 and a spacing of 10 give 600 / 120 = 5; a buffer of 1 at
    // both ends makes it a pool of 7. Halves round to the even number by default, so 4.5 becomes
    // 4.
    const double fitting = std::nearbyint(static_cast<double>(m_viewportLength / (length + 2 * m_spacing)));
    m_itemCount = std::max(3, static_cast<int>(fitting) + 2 * m_advanced.m_itemBuffer);

    for (int k = 0; k < m_itemCount; ++k) {
        Object& object = Clone(m_itemTemplate->GetObject(), {.parent = Content()});
        object.SetActive(true);
        auto& item = *object.Find<VorlaScrollerItem>();
        RectTransform& rect = item.GetRectTransform();
        const Vec2 edge = IsHorizontal() ? Vec2(0, 0.5f) : Vec2(0.5f, 1);
        rect.SetAnchors(edge, edge);
        rect.SetPivot(edge);
        rect.SetSizeDelta(size);
        object.SetLocalScale(Vec3(m_itemScale));
        Place(item, 0);
        item.m_viewIndex = m_itemViewIndex;
        item.SetDimensionChangedCallback([this](VorlaScrollerItem& changed) { ItemSizeChanged(changed); });
        item.SetExpandCallback([this](VorlaScrollerItem& expanded) { ItemExpanded(expanded); });
        item.SetSelectCallback([this](int index) { OnItemSelected(index); });
        m_itemList.push_back(&item);
        OnItemInstantiated(item);
    }
    if (!m_itemTemplate->GetObject().IsTemplate()) m_itemTemplate->GetObject().SetActive(false);
    // CheckItemCount lays out a full list only if it was partial before, so a fresh pool has to
    // get its first places here.
    LayOutFrom(0);
    CheckItemCount();
}

// --- Indexes

// An entry that doesn't exist is not asked for: its data would be missing.
void VorlaScrollRect::SetItemIndex(VorlaScrollerItem& item, int index) const {
    if (index >= 0 && index < m_numberOfItems)
        item.SetIndex(index);
    else
        item.m_index = index;
}

// Index first, selection second: a recycled item passes from one entry to another, and the mark
// has to stay with the entry.
void VorlaScrollRect::GiveIndex(VorlaScrollerItem& item, int index) {
    SetItemIndex(item, index);
    if (m_selectedIndex < 0) return;
    if (index == m_selectedIndex)
        item.Select(true, true);
    else if (item.IsSelected())
        item.Select(false, true);
}

// Gives each item the index that it already has, so that it goes through SetIndex again. The loop
// runs over a copy, which stays valid if a callback reorders m_itemList.
void VorlaScrollRect::RefreshContent() {
    if (!m_isBuilt) return;
    for (VorlaScrollerItem* item : ItemList(m_itemList)) GiveIndex(*item, item->Index());
}

void VorlaScrollRect::SetItemViewIndex(int index) {
    m_itemViewIndex = index;
    for (VorlaScrollerItem* item : m_itemList) item->m_viewIndex = index;
}

void VorlaScrollRect::SetItemCount(int count) {
    m_numberOfItems = std::max(0, count);
    if (m_isBuilt) CheckItemCount();
}

void VorlaScrollRect::SetCellCount(int count) {
    // If the template is a row, cells are counted in rows: 10 cells in 4 columns need (10 + 3) / 4
    // = 3. Another template, or none, counts as one column; a row without columns leaves the count
    // as it was.
    const auto* row = dynamic_cast<const VorlaScrollRectRow*>(m_itemTemplate.Get());
    const int columns = row ? row->m_columns : 1;
    if (columns > 0) SetItemCount((count + columns - 1) / columns);
}

void VorlaScrollRect::CheckItemCount() {
    const int pool = static_cast<int>(m_itemList.size());
    // Read before both values are set anew: tells whether some items sat out until now, because
    // the list was short or because a few long entries filled the viewport.
    const bool wasPartial = m_isShort || m_itemCount < pool;
    m_itemCount = pool;
    for (int k = 0; k < pool; ++k) m_itemList[static_cast<size_t>(k)]->GetObject().SetActive(k < m_numberOfItems);
    m_isShort = m_numberOfItems < pool;
    const float rest = IsHorizontal() ? m_padding : -m_padding;
    if (!m_isShort) {
        if (wasPartial) {  // what took no part has no place yet
            SetContentAt(rest);
            LayOutFrom(0);
        } else if (m_itemList.back()->Index() >= m_numberOfItems) {
            Snap(static_cast<float>(m_numberOfItems - 1));  // the list has lost the entries that it showed
        }
        return;
    }

    // With fewer entries than items the pool is laid out by hand from the start. The surplus items
    // are numbered too, but SetItemIndex just notes an index that has no entry.
    SetContentAt(rest);
    float next = 0, end = 0;
    for (int k = 0; k < pool; ++k) {
        VorlaScrollerItem& item = *m_itemList[static_cast<size_t>(k)];
        GiveIndex(item, k);
        Place(item, next);
        next += IsHorizontal() ? LengthOf(item) + m_spacing : -LengthOf(item) - m_spacing;
        // The end of the last real entry, without the spacing behind it: after three items of 100
        // with a spacing of 10, next is 330 and end is 320. In a vertical list both are negative.
        if (k < m_numberOfItems) end = next - (IsHorizontal() ? m_spacing : -m_spacing);
    }
    const float length = m_viewportLength;
    // Entries that overrun the viewport have to scroll, so the list no longer counts as short; the
    // lowered m_itemCount keeps the surplus items out of the recycling.
    if (IsHorizontal() ? end > length - m_padding : end < m_padding - length) {
        m_isShort = false;  // few, but long
        m_itemCount = m_numberOfItems;
    } else if (m_advanced.m_shortAlignment == ShortAlignment::RightOrBottom) {
        // With a viewport of 600, an end of 320 and a padding of 20 the content starts at 260, or
        // at -260 in a vertical list, where end is -320. Middle would give 140 or -140.
        SetContentAt(IsHorizontal() ? length - end - m_padding : -end - length + m_padding);
    } else if (m_advanced.m_shortAlignment == ShortAlignment::Middle) {
        SetContentAt(IsHorizontal() ? length / 2 - end / 2 : -end / 2 - length / 2);
    }
}

// --- Recycling

void VorlaScrollRect::LayOutFrom(int index) {
    // Takes the first m_itemCount items only, as Rebuild appends the others itself. The first one
    // is the anchor at 0, the rest line up behind it, or before it where the entries run out.
    ItemList back(m_itemList.begin() + 1, m_itemList.begin() + m_itemCount);
    GiveIndex(*m_itemList[0], index);
    Place(*m_itemList[0], 0);
    Rebuild({m_itemList[0]}, std::move(back), {});
}

// What has left the viewport by more than the buffer comes back on the other side.
void VorlaScrollRect::CheckWrapping() {
    ItemList unclipped(m_itemList.begin(), m_itemList.begin() + m_itemCount), back, front;
    const auto buffer = static_cast<float>(m_advanced.m_itemBuffer);
    const float length = IsHorizontal() ? m_itemSize.x : m_itemSize.y;
    // With a buffer of 1, items of 100 and a spacing of 10 the margin is 50. In a horizontal
    // viewport of 600 an item then goes to the back once its far edge is below -60, and to the
    // front once its near edge is above 650.
    const float margin = (buffer - 0.5f) * length;

    for (size_t i = 0; i < unclipped.size();) {
        VorlaScrollerItem& item = *unclipped[i];
        // Asked anew for each item, because unclipped shrinks during the loop. Without looping,
        // nothing moves to an end that already shows the outermost entry.
        const bool mayGoBack = m_isLooped || unclipped.back()->Index() < m_numberOfItems - 1;
        const bool mayGoFront = m_isLooped || unclipped.front()->Index() > 0;
        bool goesBack, goesFront;
        if (IsHorizontal()) {
            goesBack = m_speed <= 0 && FarEdge(item) < -margin - m_spacing * buffer && mayGoBack;
            goesFront = m_speed >= 0 && NearEdge(item) > m_viewportLength + margin && mayGoFront;
        } else {
            goesFront = m_speed <= 0 && NearEdge(item) < -m_viewportLength - margin - m_spacing * buffer && mayGoFront;
            goesBack = m_speed >= 0 && FarEdge(item) > m_spacing * buffer + margin && mayGoBack;
        }
        if (!goesBack && !goesFront) {
            ++i;
            continue;
        }
        (goesBack ? back : front).push_back(&item);
        unclipped.erase(unclipped.begin() + static_cast<std::ptrdiff_t>(i));
        // Rebuild needs at least one item in place as its anchor. After a jump that left none, the
        // list starts again from the first index of its last layout.
        if (unclipped.empty()) {
            ResetToLastSafeIndex();
            return;
        }
    }
    if (!back.empty() || !front.empty()) Rebuild(std::move(unclipped), std::move(back), std::move(front));
}

void VorlaScrollRect::ResetToLastSafeIndex() {
    SetContentAt(0);
    LayOutFrom(m_lastSafeIndex);
}

// Puts the items of both lists before and after those that stay.
void VorlaScrollRect::Rebuild(ItemList unclipped, ItemList back, ItemList front) {
    const auto moveRest = [](ItemList& from, int kept, ItemList& to) {
        const auto rest = from.begin() + std::clamp(kept, 0, static_cast<int>(from.size()));
        to.insert(to.end(), rest, from.end());
        from.erase(rest, from.end());
    };
    // Without looping each side has only so many entries, and the surplus goes to the other. With
    // 20 entries and 17 as the last index that stays, back keeps 19 - 17 = 2 items. In an empty
    // list the difference is negative, hence the clamp in moveRest.
    if (!m_isLooped) {
        moveRest(front, unclipped.front()->Index(), back);
        moveRest(back, m_numberOfItems - 1 - unclipped.back()->Index(), front);
    }
    for (VorlaScrollerItem* item : front) {
        const VorlaScrollerItem& first = *unclipped.front();
        int index = first.Index() - 1;
        // With 20 entries the one before 0 is 19; in the loop for the back, the one after 19 is 0.
        if (index < 0 && m_isLooped) index += m_numberOfItems;
        if (index < 0) {
            index = 0;
            // With fewer entries than items this is no error: the surplus gets 0 for the moment,
            // and CheckItemCount, which follows in CloneItems, numbers it anew.
            if (m_numberOfItems >= m_itemCount) LogError("Bad index detected!", this);
        }
        // The index comes before the place, because new data can change the length, and an item
        // put in front is placed by its own length.
        GiveIndex(*item, index);
        Place(*item, PositionOf(first) + (IsHorizontal() ? -LengthOf(*item) - m_spacing : LengthOf(*item) + m_spacing));
        unclipped.insert(unclipped.begin(), item);
    }
    for (VorlaScrollerItem* item : back) {
        const VorlaScrollerItem& last = *unclipped.back();
        int index = last.Index() + 1;
        if (index >= m_numberOfItems && m_isLooped) index -= m_numberOfItems;
        if (index >= m_numberOfItems) {
            index = m_numberOfItems - 1;
            LogError("Bad index detected!", this);
        }
        GiveIndex(*item, index);
        Place(*item, PositionOf(last) + (IsHorizontal() ? LengthOf(last) + m_spacing : -LengthOf(last) - m_spacing));
        unclipped.push_back(item);
    }
    // Those beyond a list of few, long items take no part.
    unclipped.insert(unclipped.end(), m_itemList.begin() + m_itemCount, m_itemList.end());
    m_itemList = std::move(unclipped);
    m_lastSafeIndex = m_itemList.front()->Index();
}

void VorlaScrollRect::Snap(float focus) {
    Build();
    if (!m_isBuilt || m_numberOfItems == 0 || m_isShort) return;
    // An empty list has returned above; for it the upper bound would lie below the lower one,
    // which clamp doesn't allow.
    focus = std::clamp(focus, 0.0f, static_cast<float>(m_numberOfItems) - 0.5f);
    const int index = static_cast<int>(std::floor(focus));
    VorlaScrollerItem* first = m_itemList[0];
    GiveIndex(*first, index);
    Place(*first, 0);
    // Splits the other items around the anchor: of 7, three go before it and three behind. Near an
    // end of the list Rebuild shifts the surplus over.
    const auto middle = m_itemList.begin() + 1 + (m_itemCount - 1) / 2;
    Rebuild({first}, {middle, m_itemList.begin() + m_itemCount}, {m_itemList.begin() + 1, middle});
    if (index == 0) {
        SetContentAt(0);
        return;
    }
    // A whole focus brings the middle of its entry to the middle of the viewport: with items of
    // 100 and a viewport of 600, into is 50 and the content stands at 250. A focus of 3.5 brings
    // the far edge of entry 3 there.
    const float into = (focus - static_cast<float>(index) + 0.5f) * LengthOf(*m_itemList[0]);
    SetContentAt(IsHorizontal() ? m_viewportLength / 2 - into : into - m_viewportLength / 2);
    m_isFocusMovement = true;
}

// --- Selection

void VorlaScrollRect::SetSelectedIndex(int index) {
    if (index == m_selectedIndex) return;
    Build();
    // An index that no item shows is only remembered; GiveIndex selects the item that takes it on
    // later.
    const auto shown = std::ranges::find(m_itemList, index, &VorlaScrollerItem::Index);
    if (shown != m_itemList.end()) (*shown)->Select(true, true);
    OnItemSelected(index);
}

void VorlaScrollRect::OnItemSelected(int index) {
    m_selectedIndex = index;
    for (VorlaScrollerItem* item : ItemList(m_itemList)) {
        if (item->Index() == index) {
            // The item's own state decides: when the one reported is no longer selected, the
            // selection is cleared.
            if (!item->IsSelected()) m_selectedIndex = -1;
        } else if (item->GetObject().IsActive()) {
            item->Select(false, true);
        }
    }
}

// --- Items that change their size

void VorlaScrollRect::ItemSizeChanged(VorlaScrollerItem& item) {
    const auto changed = std::ranges::find(m_itemList, &item);
    if (changed == m_itemList.end()) return;
    // Each item takes its place from the one before it, which has already moved, so this has to
    // run from front to back. Items ahead of the changed one stay, and the list grows or shrinks
    // towards its end.
    for (auto next = changed + 1; next != m_itemList.end(); ++next) {
        const VorlaScrollerItem& before = **(next - 1);
        Place(**next,
              PositionOf(before) + (IsHorizontal() ? LengthOf(before) + m_spacing : -LengthOf(before) - m_spacing));
    }
}

void VorlaScrollRect::ItemExpanded(VorlaScrollerItem& item) {
    for (VorlaScrollerItem* other : ItemList(m_itemList)) {
        if (other != &item && !m_advanced.m_allowMultipleExpaned) other->Expand(false);
    }
    if (m_advanced.m_itemExpansionTime <= 0) return;
    m_expandingItem = &item;
    m_expandingUntil = GetWorld().Time().real + static_cast<double>(m_advanced.m_itemExpansionTime);
}

void VorlaScrollRect::KeepExpandingInView() {
    if (!m_expandingItem || m_isDragging) return;
    if (GetWorld().Time().real > m_expandingUntil) {
        m_expandingItem = nullptr;
        return;
    }
    // In a horizontal viewport of 600, a near edge at -30 drags by 30 and a far edge at 650 by
    // -50. If an item sticks out at both ends, the near edge wins in a horizontal list and the far
    // edge in a vertical one.
    const float near = NearEdge(*m_expandingItem), far = FarEdge(*m_expandingItem), length = m_viewportLength;
    if (IsHorizontal())
        Drag(near < 0 ? -near : far > length ? length - far : 0);
    else
        Drag(far < -length ? -length - far : near > 0 ? -near : 0);
}

// --- Changes around the list

void VorlaScrollRect::SetIsMasked(bool isMasked) {
    m_isMasked = isMasked;
    ApplyMask();
}

void VorlaScrollRect::ApplyMask() {
    if (!m_components.m_content || !m_components.m_maskRect || !m_components.m_viewport) return;
    Object& mask = m_components.m_maskRect->GetObject();
    Object& parent = m_isMasked ? mask : m_components.m_viewport->GetObject();
    // A mask cuts what lies below its object, so unmasked content moves out to the viewport
    // itself.
    if (Content()->Parent() != &parent) Content()->SetParent(&parent, false);
    if (auto* rectangle = mask.Find<RectMask>())
        rectangle->SetEnabled(m_isMasked);
    else if (auto* stencil = mask.Find<StencilMask>())
        stencil->SetEnabled(m_isMasked);
}

void VorlaScrollRect::OnSizeChanged() { CheckSize(); }

void VorlaScrollRect::CheckSize() {
    // While a rebuild waits, m_isBuilt is false and further changes are passed over, as Build
    // measures afresh anyway. A viewport that was too small is let through, since it may be large
    // enough now.
    if ((!m_isBuilt && !m_hasBadViewport) || ViewportLength() == m_viewportLength) return;
    if (!GetObject().IsActiveInHierarchy()) {
        m_rebuildOnEnable = true;
        return;
    }
    StopRoutine(m_routine);
    m_routine = StartRoutine(RebuildAtEndOfFrame());
}

Routine VorlaScrollRect::RebuildAtEndOfFrame() {
    // Cleared before the wait, so that SetItemCount and RefreshContent leave the old items alone
    // until they are replaced.
    m_isBuilt = false;
    m_expandingItem = nullptr;
    m_speed = m_elasticForce = 0;
    co_await FrameEnd();
    m_routine = 0;
    LogWarning(
        "Scroll Rect Dimensions have changed! Destroying and resetting the item list.\nThis is expensive! Size changes "
        "should be done before the Scroll Rect is enabled.",
        this);
    // The member is emptied first, so that nothing called from OnItemDestroyed finds items there
    // that are about to go.
    for (VorlaScrollerItem* item : std::exchange(m_itemList, {})) {
        OnItemDestroyed(*item);
        Destroy(&item->GetObject());
    }
    Build();
}

void VorlaScrollRect::OnCanvasChanged() {
    if (!HasStarted() || !m_itemTemplate) return;
    if (!m_graphic) m_graphic = GetObject().FindInChildren<UIGraphic>(Inactive::Include);
    if (!m_graphic) return;
    const Canvas* canvas = FindCanvas();
    SetEnabled(canvas && canvas->IsShown());
    if (!IsEnabled()) {
        StopDrag();
        return;
    }
    if (m_rebuildOnEnable) {
        m_rebuildOnEnable = false;
        CheckSize();
    }
    if (m_isBuilt && m_advanced.m_resetFocusOnShow) ResetPosition();
    // The indexes stay, but the items take their data anew, which may have changed while the
    // canvas was hidden.
    RefreshContent();
}

// A tab comes back with its object, a screen with its canvas.
void VorlaScrollRect::OnEnable() {
    // The flag is taken last in the chain, so it survives a call that comes before the start or
    // without a template.
    if (!HasStarted() || !m_itemTemplate || !std::exchange(m_rebuildOnEnable, false)) return;
    // No items and no bad viewport mean that the first build was cut off. Otherwise CheckSize
    // decides, and keeps the old items if the old length is back.
    if (m_itemList.empty() && !m_hasBadViewport)
        m_routine = StartRoutine(BuildAtEndOfFrame());
    else
        CheckSize();
}

void VorlaScrollRect::OnDisable() {
    if (m_routine == 0) return;
    StopRoutine(m_routine);
    m_routine = 0;
    m_isBuilt = !m_itemList.empty();  // for the old size, until it comes back
    m_rebuildOnEnable = true;
}

void VorlaScrollRect::OnDestroy() {
    // Lets go of the items without calling OnItemDestroyed, as the rebuild does.
    m_expandingItem = m_targetItem = nullptr;
    m_itemList.clear();
}
