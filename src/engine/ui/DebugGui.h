#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/base/Rect.h"
#include "engine/render/Pen.h"
#include "engine/scene/Component.h"

class Font;
class World;

struct DebugStyle {
    float size = 24;  // of the letters, pixels
    Colour text{1, 1, 1, 1};
    Colour back{0.07f, 0.1f, 0.22f, 0.8f};  // of boxes and buttons
    bool isCentred = false;
};
inline const DebugStyle k_debugButton{.back = {0.2f, 0.4f, 0.65f, 0.9f}, .isCentred = true};

// Plain panels for developers, over everything else. Nothing is kept: whoever
// wants to be seen says so anew in every frame.
//
//   gui.OnDraw(*this, [&] {
//       gui.Label("Coins: " + std::to_string(coins));
//       if (gui.Button("100 more")) coins += 100;
//   });
//
// All places are pixels from the TOP left of the screen. Runs without a window
// too: tests read what was written and press buttons by their text.
class DebugGui final : public Overlay {
public:
    explicit DebugGui(World& world);
    ~DebugGui() override;

    // Called once a frame for as long as the component runs.
    void OnDraw(Component& owner, std::function<void()> draw);

    // --- At a place of your own
    void Box(const Rect& place, const DebugStyle& style = {});
    void Label(const Rect& place, const std::string& text, const DebugStyle& style = {});
    bool Button(const Rect& place, const std::string& text,
                const DebugStyle& style = k_debugButton);  // true in the frame it is pressed

    // --- One below the other, from the top of an area; in a row, side by side
    void BeginArea(const Rect& area);
    void EndArea();
    void BeginRow();
    void EndRow();
    void Space(float pixels);
    void Label(const std::string& text, const DebugStyle& style = {});
    bool Button(const std::string& text, const DebugStyle& style = k_debugButton);
    bool Toggle(const std::string& text, bool isOn);                                // what it is from now on
    void TextField(const std::string& name, std::string& text, float width = 300);  // typed into after a press
    void BeginScroll(float height, float& scroll);  // a view into something longer; `scroll` is the caller's to keep
    void EndScroll();

    // --- For tests and the automation server
    const std::vector<std::string>& Texts() const { return m_texts; }  // of labels and buttons, in the last frame
    void Press(std::string button) { m_pressed = std::move(button); }  // in the next frame

    int OverlayOrder() const override { return 1'000'000; }
    void DrawOverlay(Pen& pen) override;

private:
    struct Drawer {
        Ref<Component> owner;
        std::function<void()> draw;
    };
    struct Piece {
        Rect place;
        std::string text;  // none: a box
        DebugStyle style;
        Rect clip;
    };
    struct Column {
        Rect area, clip;  // the clip is what can be seen of it
        float* scroll = nullptr;
        Vec2 next{0};          // where the next thing goes
        float rowHeight = -1;  // below 0: not in a row
    };
    void Run();
    bool IsPressed(const Rect& place) const;
    Rect Take(const std::string& text, const DebugStyle& style, float padding);  // room for it in the column

    World& m_world;
    std::shared_ptr<Font> m_font;
    std::vector<Drawer> m_drawers;
    std::vector<Piece> m_pieces;
    std::vector<Column> m_columns;
    std::vector<std::string> m_texts;
    std::string m_pressed;
    std::string m_typedInto;  // the text field with the cursor
};
