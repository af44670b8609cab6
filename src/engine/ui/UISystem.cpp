/*
 * Ties a world's interface to its frame: the constructor hooks pointer handling into one phase,
 * and following the window and arranging into another. A new screen size goes through
 * SetScreenSize, which tells Gfx first and then refits the canvases. Canvases and arrangers are
 * held as bare pointers that are not owned, so each has to be removed before it is destroyed.
 */
#include "engine/ui/UISystem.h"

#include <algorithm>

#include "engine/input/Input.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Window.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/UILayout.h"

namespace {

constexpr Vec2 k_reference{1280, 720};
constexpr double k_settleTime = 0.2;  // s

// Whether `a` comes before `b` in a walk through all trees.
bool IsBefore(const Object& a, const Object& b) {
    const auto depth = [](const Object* object) {
        int levels = 0;
        while ((object = object->Parent())) ++levels;
        return levels;
    };
    const Object *first = &a, *second = &b;
    const int firstDepth = depth(first), secondDepth = depth(second);
    // Lifts the deeper one to the other's level: with depths 3 and 1, first climbs two parents. If
    // they meet there, the one that holds the other comes first; an object compared with itself
    // gives false, as a sort needs.
    for (int i = firstDepth; i > secondDepth; --i) first = first->Parent();
    for (int i = secondDepth; i > firstDepth; --i) second = second->Parent();
    if (first == second) return firstDepth < secondDepth;  // one stands in the other
    // Both climb in step until they are siblings, or two roots, whose parents are both null.
    while (first->Parent() != second->Parent()) {
        first = first->Parent();
        second = second->Parent();
    }
    return first->ChildIndex() < second->ChildIndex();
}

}  // namespace

UISystem::UISystem(World& world) : m_world(world) {
    m_size = m_wanted = {Gfx::ScreenWidth(), Gfx::ScreenHeight()};
    world.Service<Graphics>().Add(*this);
    world.Service<Input>().SetPointerMap(Window::ToScreen);
    world.OnPhase(Phase::Pointer, 0, [this] {
        Input& input = m_world.Service<Input>();
        EventSystem* events = EventSystem::Current();
        const bool takesAll = events && events->TakesAll();
        // Lifted for Process, which would otherwise still meet the cover set in the last frame.
        input.SetCovered(false);
        if (events) events->Process(input);
        input.SetCovered(takesAll);  // also for the rest of the frame in which the last press closed it
    });
    world.OnPhase(Phase::Layout, -10, [this] { FollowWindow(); });
    world.OnPhase(Phase::Layout, 0, [this] { ArrangeAll(); });
}

UISystem::~UISystem() {
    if (Graphics* graphics = m_world.ServiceIfMade<Graphics>()) graphics->Remove(*this);
}

Rect UISystem::SafeArea() const { return Rect::Between(m_safeMin * m_size, m_safeMax * m_size); }

// Lists rebuild themselves at every new size, so a window that is being dragged
// is followed only when it has stood still for a moment.
void UISystem::FollowWindow() {
    const Vec2 fitting = Window::FittingPicture();
    const double now = m_world.Time().real;
    if (fitting != m_wanted) m_wantedSince = now;
    m_wanted = fitting;
    if (m_wanted != m_size && now - m_wantedSince >= k_settleTime) SetScreenSize(m_wanted);
}

void UISystem::SetScreenSize(Vec2 pixels) {
    if (pixels.x <= 0 || pixels.y <= 0) return;  // a minimised window
    m_wanted = m_size = pixels;
    Gfx::SetScreenSize(static_cast<int>(pixels.x), static_cast<int>(pixels.y));
    for (Canvas* canvas : m_world.FindAll<Canvas>(Inactive::Include)) canvas->FitToScreen();
}

// The smaller ratio, so that 1280 x 720 units fit whole: 2560 x 1080 pixels give min(2, 1.5) =
// 1.5.
float UISystem::Scale() const { return std::min(m_size.x / k_reference.x, m_size.y / k_reference.y); }

void UISystem::Remove(UIArranger& arranger) {
    // Leaves a null instead of erasing, since ArrangeAll may be in the middle of its loop and the
    // later ones must keep their index.
    std::ranges::replace(m_arrangers, &arranger, static_cast<UIArranger*>(nullptr));
}

void UISystem::ArrangeAll() {
    // By index and with the size read anew each time, as Arrange may add arrangers and so move the
    // vector's memory; those are arranged in the same pass.
    for (size_t i = 0; i < m_arrangers.size(); ++i) {
        UIArranger* arranger = m_arrangers[i];
        if (arranger && arranger->IsOnShownCanvas()) Guarded("Arrange", arranger, [&] { arranger->Arrange(); });
    }
    std::erase(m_arrangers, nullptr);
}

void UISystem::Add(Canvas& canvas) { m_canvases.push_back(&canvas); }
void UISystem::Remove(Canvas& canvas) { std::erase(m_canvases, &canvas); }

void UISystem::Sort() {
    const auto isBehind = [](const Canvas* a, const Canvas* b) {
        const bool isOverlayA = a->GetMode() == Canvas::Mode::Overlay,
                   isOverlayB = b->GetMode() == Canvas::Mode::Overlay;
        // Overlays go last, in front of the others, whatever their sorting order.
        if (isOverlayA != isOverlayB) return isOverlayB;
        if (a->SortingOrder() != b->SortingOrder()) return a->SortingOrder() < b->SortingOrder();
        return IsBefore(a->GetObject(), b->GetObject());
    };
    if (!std::ranges::is_sorted(m_canvases, isBehind)) std::ranges::sort(m_canvases, isBehind);
}
