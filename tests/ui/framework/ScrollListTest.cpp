/*
 * Plays a scrolling list with touches, a wheel and keys, and compares what its viewport shows with
 * plain arithmetic, in which entry i lies i pitches from an origin. The fixture's Open writes a
 * cell and a screen as XML, starts the screens and finds the list; a test then sets the item count
 * and acts through the player. The origin is worked out from the front item, and the other items
 * are measured against it. TestItem notes the index it was last told of, so that an item in the
 * right place with old content is caught too.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <random>

#include "engine/ui/EventSystem.h"
#include "engine/ui/UISelectable.h"
#include "ui/framework/TestScreens.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaText.h"

namespace {

// Shows its index and hears clicks.
class TestItem : public VorlaScrollerItem {
public:
    void OnIndexChanged(int index) override {
        VorlaScrollerItem::OnIndexChanged(index);
        // Kept apart from Index() so that a check can tell an item that was renumbered from one
        // that was also told so.
        m_shown = index;
        ++g_count;
    }
    void Click() { g_heard.push_back("click " + std::to_string(m_shown)); }
    int m_shown = -1;
    // Shared by all items and not reset between tests, so a test that reads it sets it to 0 first.
    static inline int g_count = 0;
    FIELDS_AFTER(VorlaScrollerItem)
    METHODS(Click)
};
COMPONENT(TestItem)

class ScrollListTest : public testing::Test, protected TestScreens {
protected:
    // These must agree with the markup in Open: the cell is 100 by 100 and the padding 20. One
    // pitch is 110 units.
    static constexpr float k_length = 100, k_spacing = 10, k_padding = 20, k_pitch = k_length + k_spacing;

    // The attributes are pasted into the list element, so they must be valid XML attributes. The
    // list pointer is null until this has run, and both files must be written before Start.
    void Open(const std::string& attributes) {
        Add("cell", R"xml(<part name="cell" as="image" size="100 100" class="TestItem">
            <text id="itemText" at="fill" style="ink40"/>
            <button at="fill 10 10 10 10" call="Click"><image at="fill" color="sky/0.3"/></button></part>)xml");
        Add("Options", R"xml(<screen class="VorlaScreenBase" overlays=""><image at="fill" color="navy"/>
            <list id="list" item="cell" padding="20" )xml" +
                           attributes + "/></screen>");
        Start();
        Route(VorlaUIEventCode::GoToScreen, ScreenNames::Options);
        player.Wait(0.5);
        list = player.Find("list").Find<VorlaScrollRect>();
        isRow = list->m_type == VorlaScrollRect::ScrollerType::Horizontal;
    }

    // Along the list's way from its start, in canvas units.
    float NearEdge(const VorlaScrollerItem& item) const {
        const Rect viewport = RectOf(list->GetObject()).ScreenRect(), place = RectOf(item.GetObject()).ScreenRect();
        // y grows upwards, so a column is measured down from the viewport's top: with the
        // viewport's top at 500 and the item's top at 480, the result is 20.
        return isRow ? place.x - viewport.x : viewport.Max().y - place.Max().y;
    }
    float Length() const { return isRow ? RectOf(list->GetObject()).Size().x : RectOf(list->GetObject()).Size().y; }
    // Where entry 0 would lie if all entries were there.
    float Origin() const {
        // Needs at least one item. With entry 3 in front at 130, the origin is 130 - 3 * 110 =
        // -200. In a looped list the front index wraps, so the origin can leap by a whole round.
        const VorlaScrollerItem& first = *list->Items().front();
        return NearEdge(first) - static_cast<float>(first.Index()) * k_pitch;
    }

    // The plain list: entry i lies i steps from the origin. Whatever of it the viewport shows must be there.
    void ExpectSameAsPlainList(const std::string& when) const {
        const float origin = Origin();
        const auto entryAt = [&](int step) {
            const int count = list->ItemCount();
            // A remainder keeps the sign of its left side in C++, hence the second round: with 12
            // entries, step -1 gives -1, then 11, which is the last entry.
            return list->m_isLooped ? (step % count + count) % count : step;
        };
        // Only entries with at least one unit in view are asked for. With an origin of -200 the
        // first is ceil(101 / 110) = 1, which ends at 10, while entry 0 ended at -100.
        int from = static_cast<int>(std::ceil((1 - origin - k_length) / k_pitch));
        int to = static_cast<int>(std::floor((Length() - 1 - origin) / k_pitch));
        if (!list->m_isLooped) {
            from = std::max(from, 0);
            to = std::min(to, list->ItemCount() - 1);
        }
        for (int step = from; step <= to; ++step) {
            const float at = origin + static_cast<float>(step) * k_pitch;
            // Items out of use may stay in the list, so an item must be active as well as in
            // place, with the right index and the right content.
            const auto isThere = [&](const VorlaScrollerItem* item) {
                return item->GetObject().IsActive() && std::abs(NearEdge(*item) - at) < 0.5f &&
                       item->Index() == entryAt(step) && static_cast<const TestItem*>(item)->m_shown == entryAt(step);
            };
            // A failed ASSERT leaves only this function, so a caller that must stop as well wraps
            // the call in ASSERT_NO_FATAL_FAILURE.
            ASSERT_TRUE(std::ranges::any_of(list->Items(), isThere)) << when << ": entry " << step << " at " << at;
        }
    }

    VorlaScrollRect* list = nullptr;
    bool isRow = true;
};

struct ListCase {
    // Becomes the end of the test's name, so it may hold only letters, digits and underscores.
    const char* name;
    const char* attributes;
    int count;
};
class RandomDrags : public ScrollListTest, public testing::WithParamInterface<ListCase> {};

TEST_P(RandomDrags, ShowWhatAPlainListWould) {
    Open(GetParam().attributes);
    list->SetItemCount(GetParam().count);
    // The fixed seed repeats the same drags on each run. The distribution's results may still
    // differ from one standard library to another.
    std::mt19937 random(7);
    const auto pick = [&](int low, int high) { return std::uniform_int_distribution(low, high)(random); };
    // The origin at which the last entry ends one padding before the far edge. For 40 entries in
    // 1280 units it is 1280 - 20 - 4400 + 10 = -3130.
    const float lowest = Length() - k_padding - static_cast<float>(GetParam().count) * k_pitch + k_spacing;

    for (int drag = 0; drag < 120; ++drag) {
        const std::string when = "drag " + std::to_string(drag);
        const Vec2 from = player.MiddleOf("list");
        const int finger = player.Hands().HoldTouch(from);
        player.Frames();
        Vec2 at = from;
        for (int frame = pick(2, 12); frame > 0; --frame) {
            const auto step = static_cast<float>(pick(-90, 90));
            // A positive step raises the origin in both directions: to the right in a row,
            // downwards in a column, where y has to fall.
            at += isRow ? Vec2(step, 0) : Vec2(0, -step);
            // Taken anew each frame, so that small differences don't add up over a drag.
            const float before = Origin();
            player.Hands().MoveTouch(finger, at);
            player.Frames();
            ASSERT_NO_FATAL_FAILURE(ExpectSameAsPlainList(when));
            // It follows the finger, but for the ends, beyond which it gives way a little.
            const float wanted = before + step;
            // The origin of a loop leaps when the front index wraps, so it can't be compared from
            // frame to frame.
            if (list->m_isLooped) continue;
            // Beyond either end the list may give way by 150 units. At the start, an origin of 160
            // and a step of 40 want 200, but 170 is expected.
            ASSERT_NEAR(Origin(), std::clamp(wanted, lowest - 150, k_padding + 150), 0.5f) << when;
        }
        player.Hands().ReleaseTouch(finger);
        // The pause varies from 1 to 60 frames, so the next finger may land on a list that still
        // moves.
        for (int frame = pick(1, 60); frame > 0; --frame) {
            player.Frames();
            ASSERT_NO_FATAL_FAILURE(ExpectSameAsPlainList(when + " after"));
        }
    }
    player.Wait(10);
    if (!list->m_isLooped) {
        EXPECT_GT(Origin(), lowest - 2);
        EXPECT_LT(Origin(), k_padding + 2);
    }
    // Items are reused: 1280 units allow fewer than 1280 / 110 + 6 = 17.6 items, though there are
    // 40 entries.
    EXPECT_LT(static_cast<float>(list->Items().size()), Length() / k_pitch + 6);  // however many entries
    EXPECT_THAT(Phone().Logged(), testing::IsEmpty());
}
INSTANTIATE_TEST_SUITE_P(
    Lists, RandomDrags,
    testing::Values(ListCase{"Row", R"(at="bottom 100 120")", 40},
                    ListCase{"Column", R"(at="left 300 200" type="Vertical")", 40},
                    ListCase{"Loop", R"(at="l 300 0 500 120" isLooped="true")", 12},
                    ListCase{"LoopedColumn", R"(at="c 300 500" type="Vertical" isLooped="true")", 30},
                    ListCase{"HardEnds", R"(at="bottom 100 120" advanced.movementType="Elastic")", 15},
                    ListCase{"FewButLong", R"(at="l 100 0 360 120")", 4}),
    [](const auto& row) { return row.param.name; });

TEST_F(ScrollListTest, ADragIsNoClick) {
    Open(R"(at="bottom 100 120")");
    list->SetItemCount(40);
    player.Tap(player.MiddleOf("list"));
    // Heard() empties the record, so each count below belongs to the one gesture before it.
    ASSERT_EQ(Heard().size(), 1u);
    player.Wait(0.5);
    player.Drag("list", {-30, 0});
    EXPECT_EQ(Heard().size(), 1u);  // a thumb isn't steady
    player.Wait(0.5);
    player.Drag("list", {-60, 0});
    EXPECT_THAT(Heard(), testing::IsEmpty());
    player.Wait(2);
    player.Tap(player.MiddleOf("list"));
    EXPECT_EQ(Heard().size(), 1u);
}

TEST_F(ScrollListTest, GoesToAnEntry) {
    Open(R"(at="bottom 100 120")");
    list->SetItemCount(200);
    // The entry whose middle is nearest the viewport's. In 1280 units a centred entry starts at
    // 590, so an origin of -4910 gives 5500 / 110 = 50.
    const auto middleEntry = [&] { return std::round((Length() / 2 - k_length / 2 - Origin()) / k_pitch); };
    list->Snap(50);
    // No frame has passed since Snap, so it has to take effect at once, unlike AutoScroll.
    EXPECT_EQ(middleEntry(), 50);
    list->AutoScroll(70);
    player.Wait(5);
    EXPECT_FALSE(list->IsAutoScrolling());
    EXPECT_EQ(middleEntry(), 70);
    list->AutoScroll(199);  // too far to run there
    player.Frames(2);
    // From entry 70 it is 129 * 110 = 14190 units to the last one. Two frames are enough only if
    // the list leaps most of the way.
    EXPECT_EQ(list->Items().back()->Index(), 199);
    list->AutoScroll(0);
    player.Wait(10);
    EXPECT_FALSE(list->IsAutoScrolling());
    EXPECT_EQ(list->Items().front()->Index(), 0);
    ExpectSameAsPlainList("at the start");
}

TEST_F(ScrollListTest, ShortAndEmptyListsStandStill) {
    Open(R"(at="bottom 100 120" advanced.shortAlignment="Middle")");
    list->SetItemCount(3);
    const auto shown = [&] {
        return std::ranges::count_if(list->Items(), [](auto* item) { return item->GetObject().IsActive(); });
    };
    EXPECT_EQ(shown(), 3);
    // Three entries take 320 units with their gaps, which leaves 960, so the first starts at 480.
    EXPECT_NEAR(NearEdge(*list->Items()[0]), (1280 - 3 * k_pitch + k_spacing) / 2, 1);
    const float before = Origin();
    list->Snap(2);
    list->AutoScroll(2);
    player.Drag("list", {300, 0});
    EXPECT_EQ(Origin(), before);
    EXPECT_FALSE(list->IsAutoScrolling());

    // Filling the three entries has counted already; from here on a count means that an empty list
    // asked for an entry.
    TestItem::g_count = 0;
    list->SetItemCount(0);
    list->Snap(4);
    list->AutoScroll(4);
    list->RefreshContent();
    player.Wait(1);
    EXPECT_EQ(shown(), 0);
    EXPECT_EQ(TestItem::g_count, 0);  // nobody asks for entries that don't exist

    list->SetItemCount(60);
    player.Wait(1);
    ExpectSameAsPlainList("grown");
}

TEST_F(ScrollListTest, FillsAWindowThatGrewWhileItsTabWasHidden) {
    Open(R"(at="bottom 100 120")");
    list->SetItemCount(60);
    const size_t before = list->Items().size();
    const Vec2 usual = world.Service<UISystem>().ScreenSize();
    // While the list is inactive the window grows, so the list has to notice the new size when it
    // comes back.
    list->GetObject().SetActive(false);
    world.Service<UISystem>().SetScreenSize({2400, 720});
    player.Wait(0.2);
    list->GetObject().SetActive(true);
    player.Wait(0.2);
    EXPECT_GT(list->Items().size(), before);
    ExpectSameAsPlainList("grown");
    world.Service<UISystem>().SetScreenSize(usual);
}

TEST_F(ScrollListTest, AFewTurnsOfTheWheelShowFiftyRows) {
    Open(R"(at="left 300 200" type="Vertical")");
    list->SetItemCount(50);
    player.Hands().MoveMouse(player.MiddleOf("list"));
    for (int notch = 0; notch < 45; ++notch) {
        // Fifty rows with padding take 5530 units. The 45 turns together must cover that, less the
        // viewport's height.
        player.Hands().TurnWheel(-1);
        player.Frames(2);
    }
    EXPECT_EQ(list->Items().back()->Index(), 49);
    ExpectSameAsPlainList("at the end");
}

TEST_F(ScrollListTest, KeepsOneSelected) {
    Open(R"(at="bottom 100 120")");
    list->SetItemCount(50);
    list->SetSelectedIndex(2);
    list->Snap(40);
    // The items that showed the first entries may now serve others, and must not bring the
    // selection along.
    for (auto* item : list->Items()) EXPECT_FALSE(item->IsSelected());
    list->Items()[3]->ToggleSelected();
    const int chosen = list->Items()[3]->Index();
    EXPECT_EQ(list->SelectedIndex(), chosen);
    list->Snap(0);
    list->Snap(40);
    // The selection belongs to the entry's index, not to the item object, so it must survive the
    // way to the start and back.
    for (auto* item : list->Items()) EXPECT_EQ(item->IsSelected(), item->Index() == chosen);
}

TEST_F(ScrollListTest, KeysReachEveryEntry) {
    const auto go = [&](Key key) {
        // Nineteen strikes cross 20 entries; the twentieth checks that the selection stays on the
        // last one.
        for (int i = 0; i < 20; ++i) {
            player.Strike(key);
            player.Wait(0.3);
        }
        // What is selected is the button inside the cell, so the item is looked for among its
        // parents.
        const auto* item = EventSystem::Current()->Selected()->FindInParents<VorlaScrollerItem>();
        ASSERT_TRUE(item);
        EXPECT_EQ(item->Index(), key == Key::Right ? 19 : 0);
        EXPECT_GE(NearEdge(*item), 0);
        EXPECT_LE(NearEdge(*item) + k_length, Length());
    };
    Open(R"(at="bottom 100 120")");
    list->SetItemCount(20);
    // The keys move on from what is selected, so something in the list must be selected first.
    list->Items().front()->GetObject().FindInChildren<UISelectable>()->Select();
    go(Key::Right);
    go(Key::Left);
}

}  // namespace
