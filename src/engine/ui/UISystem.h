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
    // It follows the window by itself. This is for tests and for screens of another shape.
    void SetScreenSize(Vec2 pixels);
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
    void FollowWindow();
    void Add(Canvas& canvas);
    void Remove(Canvas& canvas);
    void Sort();

    World& m_world;
    Vec2 m_size{1280, 720};
    Vec2 m_wanted{0};  // by the window
    double m_wantedSince = 0;
    Vec2 m_safeMin{0}, m_safeMax{1};
    std::vector<Canvas*> m_canvases;
    std::vector<UIArranger*> m_arrangers;      // running ones; null where one has just left
    std::vector<EventSystem*> m_eventSystems;  // running ones; the first counts
};
