#pragma once

#include <vector>

#include "engine/base/Rect.h"
#include "engine/render/Pen.h"
#include "engine/scene/World.h"

class Canvas;
class EventSystem;
class UIArranger;

// The interface of one world: the size of the screen, the canvases that are
// shown, and the parts of the frame that belong to them.
class UISystem : public Overlay {
public:
    explicit UISystem(World& world);
    ~UISystem() override;

    // --- The screen, in pixels
    Vec2 ScreenSize() const { return m_size; }
    Rect SafeArea() const;  // free of notches and round corners
    // For the window: lists rebuild themselves at every new size, so one that
    // is being dragged is followed only when it has stood still for a moment.
    void OfferScreenSize(Vec2 pixels);
    void SetScreenSize(Vec2 pixels);                                            // at once
    void SetSafeArea(Vec2 min, Vec2 max) { m_safeMin = min, m_safeMax = max; }  // as parts of the screen

    // Pixels of a canvas unit. The canvas is 1280 x 720 and grows on the longer side.
    float Scale() const;

    const std::vector<Canvas*>& Canvases() const { return m_canvases; }  // running ones, back to front

    int OverlayOrder() const override { return 0; }
    void DrawOverlay(Pen& pen) override;

private:
    friend class Canvas;
    friend class EventSystem;
    friend class UIArranger;
    void Add(UIArranger& arranger) { m_arrangers.push_back(&arranger); }
    void Remove(UIArranger& arranger);
    void ArrangeAll();
    void Add(Canvas& canvas);
    void Remove(Canvas& canvas);
    void Sort();

    World& m_world;
    Vec2 m_size{1280, 720};
    Vec2 m_offered{0};
    double m_offeredAt = 0;
    Vec2 m_safeMin{0}, m_safeMax{1};
    std::vector<Canvas*> m_canvases;
    std::vector<UIArranger*> m_arrangers;      // running ones; null where one has just left
    std::vector<EventSystem*> m_eventSystems;  // running ones; the first counts
};
