#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/base/Rect.h"
#include "engine/base/Types.h"
#include "engine/render/Pen.h"
#include "engine/scene/Component.h"

class World;
struct ImGuiContext;

struct DebugStyle {
    Colour text{1, 1, 1, 1}, back{0.16f, 0.32f, 0.55f, 1};
    FIELDS(text, back)
};

struct DebugButton {
    float width = 0, height = 0;  // 0: as large as its text
    bool isEnabled = true;
    DebugStyle style = {};
};

// Plain panels for developers, over everything else. Nothing is kept: whoever
// wants to be seen says so anew in every frame.
//
//   gui.OnDraw(*this, [&] {
//       gui.Label("Coins: " + std::to_string(coins));
//       if (gui.Button("100 more")) coins += 100;
//   });
//
// All places and sizes are units from the TOP left of the screen; a unit is a
// pixel unless `SetScale` says more. Texts know <b> and <color=#00ff00ff>.
// Runs without a window too: tests read what was written and press buttons.
class DebugGui final : public Overlay {
public:
    explicit DebugGui(World& world);
    ~DebugGui() override;

    // Called once a frame for as long as the component runs.
    void OnDraw(Component& owner, std::function<void()> draw);
    void SetScale(float pixels) { m_wantedScale = pixels; }  // a unit's, from the next frame on
    Vec2 Size() const;                                       // of the screen

    // --- One below the other; in a row, side by side
    void BeginRow();
    void EndRow();
    void BeginGroup(float indent = 0);         // a block that stands in a row like one thing
    void BeginFrame(const DebugStyle& style);  // one with a background, as wide as there is room
    void BeginScroll(const std::string& name,
                     float height);  // a view into something longer; 0: as high as there is room
    void End();                      // of the last group, frame or view
    void Space(float units);
    void ScrollHere();  // what comes next goes to the top of its view

    void Label(const std::string& text, float width = 0);                // in several lines if it is long
    bool Button(const std::string& text, const DebugButton& look = {});  // true in the frame it is pressed
    bool Toggle(const std::string& text, bool isOn);                     // what it is from now on
    // Side by side, one of them chosen: its place from now on.
    int Toolbar(const std::vector<std::string>& texts, int chosen);
    float Slider(const std::string& name, float value, float low, float high, float width = 200);
    bool TextField(const std::string& name, std::string& text, float width = 300);  // true when it was changed
    void TextArea(const std::string& text);                                         // to read and copy from

    // --- At a place of your own
    void BeginArea(const Rect& area, const DebugStyle& style);  // until End
    bool ButtonAt(const Rect& place, const std::string& text, const DebugStyle& style);
    void LabelAt(const Rect& place, const std::string& text, float size, const DebugStyle& style);  // in its middle
    bool HiddenButtonAt(const Rect& place, const std::string& name);

    // Runs something whose errors must leave the rest of the picture whole: what it left open is ended.
    void Try(const std::function<void()>& draw, const std::function<void(const std::exception&)>& onError);

    // --- For tests and the automation server
    // What was written, and what could be pressed, in the last frame. A second "Reset" is "Reset #2".
    const std::vector<std::string>& Texts() const { return m_texts; }
    const std::vector<std::string>& Controls() const { return m_controls; }
    bool Press(const std::string& control);  // in the next frame; a slider goes to its end. False: there is none

    int OverlayOrder() const override { return 1'000'000; }
    void DrawOverlay(Pen& pen) override;

private:
    struct Drawer {
        Ref<Component> owner;
        std::function<void()> draw;
    };
    enum class Kind { Row, Group, Frame, Scroll, Area };
    struct Open {
        Kind kind;
        bool isFirst = true;  // of a row: nothing stands in it yet
        float indent = 0;
        uint32_t frame = 0;  // under which its height is kept
    };
    void Run();
    void Cover(bool isCovered);
    void StartFrame();
    void MakeLetters();
    void Close();  // what was opened last
    bool IsInRow() const { return !m_open.empty() && m_open.back().kind == Kind::Row; }
    void Place(float width = 0);  // the next thing's, which may start a new line of a row
    std::string Named(const std::string& text);
    bool IsPressed(const std::string& control);
    void Write(const std::string& text, Vec2 at, const Colour& colour);

    World& m_world;
    ImGuiContext* m_context = nullptr;
    std::shared_ptr<Texture> m_letters;
    float m_scale = 0, m_wantedScale = 1;
    bool m_isDrawn = false, m_isTyping = false;
    std::vector<Drawer> m_drawers;
    std::vector<Open> m_open;
    std::map<std::string, int> m_names;  // how often each was given in this frame
    std::vector<std::string> m_texts, m_controls;
    std::string m_pressed;
};
